/*
 * Loads and saves the settings of cyclic functions and turns the clock into the input that shader
 * functions run on. Update gets that input from GetCyclicInput and hands it to ApplyAt, which
 * makes a missing cache and calls the derived class's Apply. The caller holds the cache and has to
 * pass the same one again for its state to last. Periods and phases from files go through the
 * setters, which bring them into range.
 */
#include "curve/func.h"

#include "core/archive.h"
#include "curve/input_values.h"

#include <algorithm>
#include <cmath>

// Reads or writes the first `count` fields. Later versions of the chunk have more of them.
static void ArchiveFields(CFuncPlug& func, CClassicArchive& archive, u32 count)
{
    archive.DoReal(&func.Period);
    if (count > 1) archive.DoReal(&func.Phase);
    func.SetPeriod(func.Period);
    func.SetPhase(func.Phase);
    if (count > 2) archive.DoBool(&func.AutoCreateMotion);
    if (count > 3) archive.DoBool(&func.RandomizePhase);
    if (count > 4) func.InputVal.Archive(archive);
}

MW_CLASS_TABLE(CFunc) = { .ClassId = 0x05010000 };

// clang-format off
MW_CLASS_TABLE(CFuncPlug) = {
    .ClassId = 0x0500B000,
    .Members = {
        FIELD(Period, SET(SetPeriod)),
        FIELD(Phase, SET(SetPhase)),
        FIELD(AutoCreateMotion),
        FIELD(RandomizePhase),
        FIELD(InputVal),
    },
    .Chunks = {
        {0x000, kReadOnly, [](Self& func, CClassicArchive& archive) { ArchiveFields(func, archive, 1); }},
        {0x001, kReadOnly, [](Self& func, CClassicArchive& archive) {
            ArchiveFields(func, archive, 1);
            // This chunk ends with an id, which is read only to move past it and is then dropped.
            CMwId().Archive(archive);
        }},
        {0x002, kReadOnly, [](Self& func, CClassicArchive& archive) { ArchiveFields(func, archive, 2); }},
        {0x003, kReadOnly, [](Self& func, CClassicArchive& archive) { ArchiveFields(func, archive, 3); }},
        {0x004, kReadOnly, [](Self& func, CClassicArchive& archive) { ArchiveFields(func, archive, 4); }},
        {0x005, kSaved, [](Self& func, CClassicArchive& archive) { ArchiveFields(func, archive, 5); }},
    },
};
// clang-format on

MW_CLASS_TABLE(CFuncShader) = { .ClassId = 0x05011000 };
MW_CLASS_TABLE(CFuncTree) = { .ClassId = 0x0501C000 };
MW_CLASS_TABLE(CFuncVisual) = { .ClassId = 0x0501B000 };

// The test is `> 0` so that NaN also becomes 0, here and in SetPhase.
void CFuncPlug::SetPeriod(float seconds) { Period = seconds > 0 ? seconds : 0; }
void CFuncPlug::SetPhase(float phase) { Phase = phase > 0 ? std::min(phase, 1.f) : 0; }

float CFuncPlug::GetCyclicInput(u32 timeMs) const
{
    // A named value is returned as it is, without wrapping, so 1 stays 1 here.
    if (const float* value = FindFuncInputValue(InputVal)) return *value;
    if (Period <= 0) return 0;
    // At 2500 ms, a period of 2 gives 1.25 cycles and so an input of 0.25.
    const double cycles = double(timeMs) / 1000 / Period; // a float would be too coarse after some days
    const float input = float(cycles - std::trunc(cycles));
    // A fraction just below 1 can round up to 1 as a float. It then counts as the start of the
    // next cycle.
    return input < 1 ? input : 0;
}

CFuncStateRef CFuncShader::NewCache(CPlugShader&) const { return std::make_unique<CFuncState>(); }

void CFuncShader::ApplyAt(float x, CPlugShader& shader, CFuncStateRef& cacheOrNull)
{
    if (!cacheOrNull) cacheOrNull = NewCache(shader);
    Apply(x, shader, cacheOrNull);
}

void CFuncShader::Update(u32 timeMs, CPlugShader& shader, CFuncStateRef& cache)
{
    ApplyAt(GetCyclicInput(timeMs), shader, cache);
}

void CFuncShader::Restore(CPlugShader& shader, CFuncStateRef& cache)
{
    if (!cache) cache = NewCache(shader);
}

bool CFuncShader::RemoveLayerFuncs(CMwNodRef<CFuncShader>* holder, CMwId layer)
{
    if (!*holder) return false;
    if (const CFastString* name = (*holder)->GetLayerName(); name && *name == layer.GetText()) {
        *holder = nullptr;
        return true;
    }
    CFastArray<CMwNodRef<CFuncShader>>* const funcs = (*holder)->GetFuncs();
    for (u32 i = 0; funcs && i < funcs->size(); ++i) {
        if (!RemoveLayerFuncs(&(*funcs)[i], layer)) continue;
        // The slot is null only if the entry itself drove the layer. A nested list that lost a
        // function stays, even if it is now empty.
        if (!(*funcs)[i]) funcs->erase(funcs->begin() + i);
        return true;
    }
    return false;
}
