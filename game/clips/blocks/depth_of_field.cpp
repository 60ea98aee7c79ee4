/*
 * Turns the key at the current time into a focus distance and a lens size. Apply switches the
 * shared effect on, asks GetFocus for the distance and leaves both values in the block context,
 * with HasFocus set. The effect object itself gets nothing from here but its on and off state.
 */
#include "game/clips/blocks/depth_of_field.h"

#include "core/chunk_rows.h"
#include "game/cameras/game_camera.h"
#include "game/clips/block_context.h"
#include "scene/effects/fx_nod.h"

// clang-format off
MW_CLASS_TABLE(CGameCtnMediaBlockDOF) = {
    .ClassId = 0x03126000,
    .Factory = MwNew<CGameCtnMediaBlockDOF>,
    .Members = {
        VALUE(float, FocusZ, GET(GetOfFirstKey<&SMediaFocusKey::FocusZ>), SET(SetOfKeys<&SMediaFocusKey::FocusZ>)),
        VALUE(float, LensSize, GET(GetOfFirstKey<&SMediaFocusKey::LensSize>), SET(SetOfKeys<&SMediaFocusKey::LensSize>)),
        VALUE(s32, GhostId, GET(GetOfFirstKey<&SMediaFocusKey::GhostId>), SET(SetOfKeys<&SMediaFocusKey::GhostId>)),
    },
    .Chunks = {
        {0x000, kReadOnly, RUNS(it.ArchiveKeys(archive, 0u))},
        {0x001, kReadOnly, RUNS(it.ArchiveKeys(archive, 1u))},
        {0x002, kSaved, RUNS(it.ArchiveKeys(archive, 2u))},
    },
};
// clang-format on

void SMediaFocusKey::SetInterpolated(const SMediaFocusKey& a, const SMediaFocusKey& b, float t)
{
    using K = SMediaFocusKey;
    *this = a;
    // GhostId cannot be blended and stays as copied from a: between keys for players 2 and 5,
    // player 2 is followed all the way, never 3 or 4.
    BlendMembers<&K::FocusZ, &K::LensSize, &K::TargetPos>(*this, a, b, EaseFactor(t));
}

void SMediaFocusKey::Archive(CClassicArchive& archive, u32 layout)
{
    DoFields(archive, Time, FocusZ, LensSize);
    // Keys of layout 0 keep the GhostId they have, -1 in a new key, so FocusZ counts for them.
    if (layout >= 1) DoFields(archive, GhostId);
    if (layout >= 2) DoFields(archive, TargetPos);
}

void CGameCtnMediaBlockDOF::SetFxActive(bool isActive) const
{
    CSceneFxNod* nod = nullptr;
    if (GetContext() && GetContext()->FindFx(ClassIdOf<CSceneFxDepthOfField>, &nod)) nod->SetIsActive(isActive);
}

// Needs a context, which Apply has checked. A camera shot takes priority over the owner's camera;
// without either, or without the player, the key's FocusZ is used.
float CGameCtnMediaBlockDOF::GetFocus(const SMediaFocusKey& key) const
{
    const SMediaBlockContext& context = *GetContext();
    const CGameCamera* const camera = context.Owner ? context.Owner->Camera.Get() : nullptr;
    GmIso4 player;
    if ((!context.HasCameraShot && !camera) || !context.GetPlayerLocation(u32(key.GhostId), &player)) return key.FocusZ;
    const SGameCameraState& view = context.HasCameraShot ? context.CameraShot : camera->GetCameraState();
    // For an unturned player at (10, 0, 0), a TargetPos of (0, 1, 0) is the point (10, 1, 0) in
    // the scene. From a camera at (10, 1, -5) the focus is then 5.
    return Length(GmVec3(key.TargetPos).MultIso4(player) - view.Desc.Location.Transl);
}

void CGameCtnMediaBlockDOF::Apply(const SMediaBlockTime& time)
{
    SMediaBlockContext* const context = GetContext();
    if (!context) return;
    SetFxActive(true); // another block may have switched the effect off when it ended
    const SMediaFocusKey key = GetKeyAt(time.Time);
    const float focus = GetFocus(key);
    // Both values are tested before any is written, so a bad key leaves the context's focus as it
    // was.
    if (!IsRealValid(focus) || !IsRealValid(key.LensSize)) return; // files may hold infinite numbers
    context->HasFocus = true;
    context->DofFocusZ = focus;
    context->DofLensSize = key.LensSize;
}
