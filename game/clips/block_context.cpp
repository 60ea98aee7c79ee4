/*
 * Lets blocks set the camera shot and look up players and picture effects, with false or null as
 * the answer where the scene lacks them.
 */
#include "game/clips/block_context.h"

#include "core/gm/gm_finite.h"
#include "game/scene/game_mobil.h"
#include "scene/objects/mobil.h"
#include "scene/scene3d.h"

void SMediaBlockContext::SetCameraShot(const SGameCameraState& shot)
{
    const GmIso4& place = shot.Desc.Location;
    const SCameraLens& lens = shot.Desc.Lens;
    if (!AreFinite(place.GetAxisX(), place.GetAxisY(), place.GetAxisZ(), place.Transl) ||
        !AreFinite(GmVec3{ lens.Fov, lens.DofFocusZ, lens.DofLensSize },
                   GmVec3{ lens.StereoScreenDist, lens.NearZ, lens.FarZ }))
        return;
    // Reached only by a finite shot, so a rejected one leaves an earlier block's shot and its
    // CameraShotBlock together as they were.
    CameraShot = shot;
    CameraShotBlock = Applied;
    HasCameraShot = true;
}

bool SMediaBlockContext::GetPlayerLocation(u32 ghostIndex, GmIso4* location) const
{
    const CGameMobil* const entry = FindEntry.Function ? FindEntry(ghostIndex) : nullptr;
    // A player can have an entry without an object in the scene. `location` is then left
    // unwritten.
    if (!entry || !entry->SceneMobil) return false;
    *location = entry->SceneMobil->GetEyeLocation();
    return true;
}

CSceneFx* SMediaBlockContext::FindFx(u32 classId, CSceneFxNod** nod) const
{
    const CScene3d* const scene = GetScene3d();
    return scene ? scene->GetSceneFx(classId, nod) : nullptr;
}
