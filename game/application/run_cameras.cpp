/*
 * Picks the cameras that film a run in a clip. If the current playground has a camera set, that
 * very set is returned, so the clip and the game share it. Otherwise a new set is filled with a
 * following, a first-person and a free camera, tied to the application's scene.
 */
#include "game/application/run_cameras.h"

#include "game/application/ctn_app.h"
#include "game/application/module.h"
#include "game/cameras/character_cameras.h"
#include "game/cameras/free_camera.h"
#include "game/cameras/player_camera_set.h"
#include "game/cameras/target_camera.h"

CMwNodRef<CGamePlayerCameraSet> GetPlayerCamerasForClips(const CGameCtnApp& app)
{
    const auto* const playground = static_cast<CGamePlaygroundModule*>(app.CurrentPlayground.Nod());
    // A missing playground and a playground without a set end alike: new cameras are built below.
    if (CGamePlayerCameraSet* const played = playground ? playground->GetCameraSet() : nullptr) return played;
    const CMwNodRef<CGamePlayerCameraSet> cameras = new CGamePlayerCameraSet;
    const auto add = [&](CMwId id, CMwNodRef<CGameControlCamera> camera) {
        camera->Id = id;
        camera->GameScene = app.GameScene;
        cameras->CamsMaster->ManagedCams.push_back(camera);
    };
    const CMwNodRef<CCameraBehind<CGameControlCameraTarget>> behind = new CCameraBehind<CGameControlCameraTarget>;
    behind->IsFollowing = true;
    behind->RelativeFollowedPos = { 0, 3, -7 };
    behind->RelativeTargetLocation.Transl = { 0, 1, 0 };
    add(kCameraThirdPerson, behind.Get());
    const CMwNodRef<CGameControlCameraFirstPerson> eyes = new CGameControlCameraFirstPerson;
    eyes->RelativeFollowedPos = eyes->kSeat;
    add(kCameraFirstPerson, eyes.Get());
    const CMwNodRef<CGameControlCameraFree> free = new CGameControlCameraFree;
    free->UseSmoothMotion();
    add(kCameraFree, free.Get());
    // The default must be the id of a camera added above.
    cameras->CamsMaster->DefaultCameraId = kCameraThirdPerson;
    return cameras;
}
