/*
 * Overwrites the colours of one base or one capture pole with the blended key for the current
 * time. Both Apply methods go through SetState, which reaches the right list of the scene's
 * CSceneMgrMapColoring through a pointer to member. As the scene resets the colours in each frame,
 * no method here has to undo them when a block ends.
 */
#include "game/clips/blocks/coloring.h"

#include "core/chunk_rows.h"
#include "game/clips/block_context.h"
#include "scene/scene3d.h"

// clang-format off
MW_CLASS_TABLE(CGameCtnMediaBlockColoringBase) = {
    .ClassId = 0x03172000,
    .Factory = MwNew<CGameCtnMediaBlockColoringBase>,
    .Members = {
        FIELD(BaseIndex),
    },
    .Chunks = {
        {0x000, kSaved, RUNS(
            u32 version = 2;
            if (!CheckChunkVersion(archive, &version)) return;
            if (version >= 2) DoFields(archive, u32()); // the version of the keys; saved as 0, ignored when read
            it.ArchiveKeys(archive, version);
            if (version >= 1) DoFields(archive, it.BaseIndex))},
    },
};
// Laid out like the chunk of the base block: version 0 holds just the keys, version 1 adds the
// index after them, and version 2 puts one more number in front of them. The order must stay, or
// older clips would be misread.
MW_CLASS_TABLE(CGameCtnMediaBlockColoringCapturable) = {
    .ClassId = 0x0316C000,
    .Factory = MwNew<CGameCtnMediaBlockColoringCapturable>,
    .Members = {
        FIELD(CapturableIndex),
    },
    .Chunks = {
        {0x000, kSaved, RUNS(
            u32 version = 2;
            if (!CheckChunkVersion(archive, &version)) return;
            if (version >= 2) DoFields(archive, u32());
            it.ArchiveKeys(archive, version);
            if (version >= 1) DoFields(archive, it.CapturableIndex))},
    },
};
// clang-format on

void SMediaMapBaseColoringKey::SetInterpolated(const SMediaMapBaseColoringKey& a, const SMediaMapBaseColoringKey& b,
                                               float t)
{
    // The state is blended as a whole by LerpState, with t passed on without EaseFactor.
    State = CSceneMgrMapColoring::LerpState(a.State, b.State, t);
}

void SMediaCapturePoleColoringKey::SetInterpolated(const SMediaCapturePoleColoringKey& a,
                                                   const SMediaCapturePoleColoringKey& b, float t)
{
    State = CSceneMgrMapColoring::LerpState(a.State, b.State, t);
}

void SMediaMapBaseColoringKey::Archive(CClassicArchive& archive, u32 version)
{
    DoFields(archive, Time, State.Hue);
    // Versions 0 and 1 hold two values for each key, Time and Hue. Reading a third from them would
    // shift everything that follows.
    if (version >= 2) DoFields(archive, State.Intensity);
}

void SMediaCapturePoleColoringKey::Archive(CClassicArchive& archive, u32 version)
{
    DoFields(archive, Time);
    // Before version 2 the intensity came ahead of the hue, while the base key has the hue first.
    // From version 2 on, ArchiveState decides what is stored.
    if (version >= 2)
        CSceneMgrMapColoring::ArchiveState(State, archive);
    else
        DoFields(archive, State.Intensity, State.Hue);
}

// Sets the colours for this frame, because the scene resets them in each frame.
static void SetState(const SMediaBlockContext* context, CFastBuffer<SSceneMapColoringState> CSceneMgrMapColoring::*list,
                     u32 index, const SSceneMapColoringState& state)
{
    const CScene3d* const scene = context ? context->GetScene3d() : nullptr;
    CSceneMgrMapColoring* const colors = scene ? scene->GetManager<CSceneMgrMapColoring>() : nullptr;
    // The index is saved with the clip and need not fit this map: index 2 in a list of two entries
    // is ignored.
    if (colors && index < (colors->*list).size()) (colors->*list)[index] = state;
}

void CGameCtnMediaBlockColoringBase::Apply(const SMediaBlockTime& time)
{
    SetState(GetContext(), &CSceneMgrMapColoring::BaseStates, BaseIndex, GetKeyAt(time.Time).State);
}

void CGameCtnMediaBlockColoringCapturable::Apply(const SMediaBlockTime& time)
{
    SetState(GetContext(), &CSceneMgrMapColoring::CapturableStates, CapturableIndex, GetKeyAt(time.Time).State);
}
