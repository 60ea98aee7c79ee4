#include "game/clips/cameras/camera_simple.h"

#include "core/chunk_rows.h"
#include "game/clips/block_context.h"

// clang-format off
MW_CLASS_TABLE(CGameCtnMediaBlockCameraSimple) = {
    .ClassId = 0x0309F000,
    .Factory = MwNew<CGameCtnMediaBlockCameraSimple>,
    .Members = {
        VALUE(s32, KeyCache, .Access = kRead, GET(GetLastFoundKeyIndex)),
    },
    // the numbers of these chunks begin with the class id of another class, CGameCtnMediaBlockCameraPath
    .Chunks = {
        {0x030A1000, kSaved, RUNS(it.ArchiveKeys(archive))},
        {0x030A1001, kSaved, STORES(it.TargetIndex)},
    },
};
// clang-format on

void SMediaViewKey::SetInterpolated(const SMediaViewKey& a, const SMediaViewKey& b, float t)
{
    const float eased = EaseFactor(t);
    View.Location.SetInterpolated(a.View.Location, b.View.Location, eased);
    // of the lens, only the field of view is used, although files also hold other values
    View.Lens.Fov = (1 - eased) * a.View.Lens.Fov + eased * b.View.Lens.Fov;
}

void SMediaViewKey::Archive(CClassicArchive& archive) { DoFields(archive, Time, View); }

void CGameCtnMediaBlockCameraSimple::Apply(const SMediaBlockTime& time)
{
    if (!GetContext()) return;
    SGameCameraState shot;
    shot.Desc = GetKeyAt(time.Time).View;
    shot.FollowedMobilId = TargetIndex;
    GetContext()->SetCameraShot(shot);
}
