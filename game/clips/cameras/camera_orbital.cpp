/*
 * Shows a clip from a camera on an orbit. Apply gets the view for the current time from the keys,
 * turns it into a location and hands it to the context as the camera shot.
 */
#include "game/clips/cameras/camera_orbital.h"

#include "core/chunk_rows.h"
#include "game/clips/block_context.h"

// clang-format off
MW_CLASS_TABLE(CGameCtnMediaBlockCameraOrbital) = {
    .ClassId = 0x030A0000,
    .Factory = MwNew<CGameCtnMediaBlockCameraOrbital>,
    .Members = {
        FIELD(BaseLocation),
    },
    .Chunks = {
        {0x000, kSaved, RUNS(it.ArchiveKeys(archive))},
    },
};
// clang-format on

void SMediaOrbitalKey::SetInterpolated(const SMediaOrbitalKey& a, const SMediaOrbitalKey& b, float t)
{
    Value.Key.SetInterpolated(a.Value.Key, b.Value.Key, t);
    Value.Lens.SetInterpolated(a.Value.Lens, b.Value.Lens, t);
}

void SMediaOrbitalKey::Archive(CClassicArchive& archive) { DoFields(archive, Time, Value); }

void CGameCtnMediaBlockCameraOrbital::Apply(const SMediaBlockTime& time)
{
    if (!GetContext()) return;
    const SCameraOrbital view = GetKeyAt(time.Time).Value;
    SGameCameraState shot;
    // BaseLocation comes on top of the key's own location, so changing it moves the whole orbit.
    shot.Desc = { view.Key.GetLocation().MultLeft(BaseLocation), view.Lens };
    GetContext()->SetCameraShot(shot);
}
