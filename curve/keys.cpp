#include "curve/keys.h"

#include "core/archive.h"
#include "core/gm/gm_real.h"

#include <algorithm>
#include <cfloat>
#include <cmath>

// clang-format off
MW_CLASS_TABLE(CFuncKeys) = {
    .ClassId = 0x05002000,
    .Factory = MwNew<CFuncKeys>,
    .Members = {
        FIELD(Xs, .Access = kReadWrite | kAdd, .ElementName = "X", ADD(AddKey), SUB(RemoveKey)),
        ACTION(Reset),
    },
    .Chunks = {
        {0x000, kReadOnly, [](Self&, CClassicArchive& archive) {
            CFastString unused;
            archive.DoString(&unused);
        }},
        {0x001, kSaved, [](Self& keys, CClassicArchive& archive) { archive.DoArray(&keys.Xs); }},
        {0x002, kReadOnly, [](Self&, CClassicArchive& archive) {
            float unused = 0;
            archive.DoReal(&unused);
            archive.DoReal(&unused);
        }},
        {0x003, kSaved, [](Self& keys, CClassicArchive& archive) { keys.Id.Archive(archive); }},
    },
};

MW_CLASS_TABLE(CFuncKeysReal) = {
    .ClassId = 0x0501A000,
    .Factory = MwNew<CFuncKeysReal>,
    .Members = {
        FIELD(RealInterp),
        FIELD(ForceTangentMinX),
        FIELD(ForcedTangentMinX),
        FIELD(ForceTangentMaxX),
        FIELD(ForcedTangentMaxX),
        KEY_VALUES(Ys),
    },
    .Chunks = {
        {0x000, kReadOnly, [](Self& keys, CClassicArchive& archive) { archive.DoArray(&keys.Values); }},
        {0x001, kReadOnly, [](Self& keys, CClassicArchive& archive) {
            archive.DoArray(&keys.Values);
            bool isOff = false;
            archive.DoBool(&isOff);
            keys.RealInterp = isOff ? EFuncRealInterp::None : EFuncRealInterp::Linear;
        }},
        {0x002, kSaved, [](Self& keys, CClassicArchive& archive) {
            archive.DoArray(&keys.Values);
            archive.DoEnum(&keys.RealInterp);
            archive.DoBool(&keys.ForceTangentMinX);
            archive.DoBool(&keys.ForceTangentMaxX);
            archive.DoReal(&keys.ForcedTangentMinX);
            archive.DoReal(&keys.ForcedTangentMaxX);
        }},
    },
};

MW_CLASS_TABLE(CFuncKeysNatural) = {
    .ClassId = 0x05030000,
    .Factory = MwNew<CFuncKeysNatural>,
    .Members = {KEY_VALUES(Naturals, .ElementName = "N")},
    .Chunks = {{0x000, kSaved, [](Self& keys, CClassicArchive& archive) { archive.DoArray(&keys.Values); }}},
};

MW_CLASS_TABLE(CFuncKeysReals) = {
    .ClassId = 0x0502A000,
    .Factory = MwNew<CFuncKeysReals>,
    .Chunks = {
        {0x000, kSaved, [](Self& keys, CClassicArchive& archive) {
            archive.DoNat32(&keys.RealCount);
            archive.DoArray(&keys.Values);
        }},
    },
};

MW_CLASS_TABLE(CFuncKeysCmd) = {
    .ClassId = 0x05008000,
    .Factory = MwNew<CFuncKeysCmd>,
    .Chunks = {{0x000, kSaved, [](Self& keys, CClassicArchive& archive) { archive.DoNodRefs(&keys.Values); }}},
};

MW_CLASS_TABLE(CFuncKeysVisual) = {
    .ClassId = 0x05012000,
    .Factory = MwNew<CFuncKeysVisual>,
    .Chunks = {{0x000, kSaved, [](Self& keys, CClassicArchive& archive) { archive.DoNodRefs(&keys.Values); }}},
};
// clang-format on

void CFuncKeys::Archive(CClassicArchive& archive)
{
    CFunc::Archive(archive);
    if (archive.IsWriting) return;
    if (GetValueCount() != Xs.size()) archive.ThrowCorrupted("Keys without values");
    if (!std::ranges::all_of(Xs, IsRealValid)) archive.ThrowCorrupted("Keys without time");
}

u32 CFuncKeys::InsertKeyTime(float time)
{
    u32 index = 0;
    if (!Xs.empty() && !(Xs[0] > time)) {
        index = u32(Xs.size());
        for (u32 k = 0; k + 1 < Xs.size(); ++k)
            if (Xs[k] <= time && time <= Xs[k + 1]) {
                index = time - Xs[k] < kKeyTolerance ? k : k + 1;
                break;
            }
        const bool isEqualToLast = index == Xs.size() && !(Xs.back() < time);
        if (isEqualToLast) --index;
        if (index < Xs.size() && std::fabs(Xs[index] - time) < kKeyTolerance) RemoveKey(index);
    }
    Xs.insert(Xs.begin() + index, time);
    InsertValue(index);
    return index;
}

void CFuncKeys::AddKey(float time)
{
    Xs.push_back(time);
    InsertValue(u32(Xs.size()) - 1);
}

void CFuncKeys::RemoveKey(u32 index)
{
    if (index >= Xs.size()) return;
    Xs.erase(Xs.begin() + index);
    RemoveValue(index);
}

void CFuncKeys::ClearKeys()
{
    while (!Xs.empty()) RemoveKey(u32(Xs.size()) - 1);
}

void CFuncKeysReal::OnCreate()
{
    ClearKeys();
    AppendKey(0, 0);
    AppendKey(1, 1);
}

CCurveRef MakeCurve(std::initializer_list<SCurveKey> keys, EFuncRealInterp interp)
{
    const CCurveRef curve(new CFuncKeysReal);
    curve->RealInterp = interp;
    for (const SCurveKey& key : keys) curve->AppendKey(key.Time, key.Value);
    return curve;
}

CCurveRef ScaledCurve(const CCurveRef& curve, float timeFactor, float valueFactor)
{
    if (!curve) return nullptr;
    const CCurveRef copy(new CFuncKeysReal);
    copy->CopyFromByArchive(*curve);
    for (float& time : copy->Xs) time = std::clamp(time * timeFactor, -FLT_MAX, FLT_MAX); // files refuse others
    for (float& value : copy->Values) value *= valueFactor;
    return copy;
}

float CFuncKeysReal::Evaluate(float time, u32* hint) const
{
    SKeySpan span;
    if (hint) span.Prev = *hint;
    float value = 0;
    if (Interpolate(time, &value, &span, RealInterp) && hint) *hint = span.Prev;
    return value;
}

// A cubic between two keys whose slopes follow from their neighbours.
float CFuncKeysReal::Hermite(const SKeySpan& span) const
{
    const u32 i0 = span.Prev, i1 = span.Next;
    if (i0 == i1) return Values[i0];
    const float length = Xs[i1] - Xs[i0];
    const u32 before = i0 ? i0 - 1 : 0, after = i1 + 1 < Xs.size() ? i1 + 1 : i1;
    const float tangent0 = ForceTangentMinX && i0 == 0 ? ForcedTangentMinX
                                                       : (Values[i1] - Values[before]) / (Xs[i1] - Xs[before]) * length;
    const float tangent1 = ForceTangentMaxX && i1 + 1 == Xs.size()
                               ? ForcedTangentMaxX
                               : (Values[after] - Values[i0]) / (Xs[after] - Xs[i0]) * length;
    const float a = Values[i0], b = Values[i1], s = span.Factor;
    return a + s * tangent0 + s * s * (3 * (b - a) - 2 * tangent0 - tangent1) +
           s * s * s * (2 * (a - b) + tangent0 + tangent1);
}

bool CFuncKeysReal::Interpolate(float time, float* value, SKeySpan* span, EFuncRealInterp interp,
                                bool searchForward) const
{
    *value = 0;
    if (!FindKeyFactor(time, span, searchForward)) return false;
    const float from = Values[span->Prev], to = Values[span->Next];
    float factor = span->Factor;
    switch (interp) {
    case EFuncRealInterp::None:
        *value = from;
        return true;
    case EFuncRealInterp::Hermite:
        *value = Hermite(*span);
        return true;
    case EFuncRealInterp::SmoothStep:
        factor = factor <= 0 ? 0 : factor >= 1 ? 1 : 3 * factor * factor - 2 * factor * factor * factor;
        break;
    default:
        break;
    }
    *value = from * (1 - factor) + to * factor;
    return true;
}

u32 CFuncKeysReals::GetValueCount() const
{
    if (RealCount == 0) return Values.empty() ? u32(Xs.size()) : 0xFFFFFFFF;
    return Values.size() % RealCount ? 0xFFFFFFFF : u32(Values.size() / RealCount);
}

void CFuncKeysReals::InsertValue(u32 index)
{
    Values.insert(Values.begin() + size_t(index) * RealCount, RealCount, 0.f);
}

void CFuncKeysReals::RemoveValue(u32 index)
{
    const auto first = Values.begin() + size_t(index) * RealCount;
    Values.erase(first, first + RealCount);
}

std::vector<float> CFuncKeysReals::Evaluate(float time, u32* hint) const
{
    std::vector<float> result(RealCount);
    SKeySpan span;
    if (!FindKeyFactorFrom(hint, time, &span)) return result;
    const float *const from = &Values[size_t(span.Prev) * RealCount], *const to =
                                                                          &Values[size_t(span.Next) * RealCount];
    for (u32 i = 0; i < RealCount; ++i) result[i] = from[i] * (1 - span.Factor) + to[i] * span.Factor;
    return result;
}
