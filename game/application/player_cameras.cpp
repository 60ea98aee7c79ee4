/*
 * Builds the cameras of a player, or of a clip that shows a run. Four standard cameras are added
 * first, and those of the map's vehicle then take the places of the ones with the same id.
 * `ManagedCams` and `CamTypes` are filled side by side, so an entry of one belongs to the entry
 * with the same index in the other.
 */
#include "game/application/player_cameras.h"

#include "game/application/ctn_app.h"
#include "game/application/module.h"
#include "game/cameras/camera_behind.h"
#include "game/cameras/free_camera.h"
#include "game/cameras/player_camera_set.h"
#include "game/map/document/challenge.h"
#include "game/map/object_info.h"
#include "game/mobils/skinned_mobils.h"
#include "game/players/terminal.h"
#include "system/archive_nod.h"

// Needs the standard cameras in the list already: it replaces entries in place, which keeps their
// indices in step with `CamTypes`. A vehicle's camera with an unknown id is left out.
static void ReplaceByCamerasOfVehicle(const CGameCtnApp& app, bool replacesSeat, CGameControlCameraMaster& cameras)
{
    const auto vehicle = app.MobilFactory->GetVehicleOfMap(app.GetChallenge());
    if (!vehicle) return;
    for (const auto& nod : vehicle->Cameras) {
        auto* const model = NodAs<CGameControlCamera>(nod.Get());
        if (!model || model->Id == kCameraFree || (model->Id == kCameraFirstPerson && !replacesSeat)) continue;
        const u32 index = cameras.IndexOfCamById(model->Id);
        // Takes a copy, because the model stays with the vehicle while the camera gets a scene of
        // its own. If copying fails, the standard camera remains.
        const auto camera = index != kNoCam ? CloneNodViaArchive(*model) : nullptr;
        if (!camera) continue;
        camera->GameScene = app.GameScene;
        cameras.ManagedCams[index] = camera;
    }
}

void AddPlayerCameras(const CGameCtnApp& app, const GmVec3& eyes, CGamePlayerCameraSet* cameras)
{
    const auto add = [&](CMwId id, u32 type, CMwNodRef<CGameControlCamera> camera) {
        camera->Id = id;
        camera->GameScene = app.GameScene;
        cameras->CamsMaster->ManagedCams.push_back(camera);
        cameras->CamTypes.push_back(type);
    };
    add(kCameraThirdPerson, 1, new CCameraBehind);
    const CMwNodRef<CGameControlCamera> seat = new CGameControlCameraFirstPerson;
    seat->RelativeFollowedPos = eyes;
    add(kCameraFirstPerson, 2, seat);
    add(kCameraThirdPersonTop, 3, new CCameraBehind(2));
    const CMwNodRef<CGameControlCameraFree> free = new CGameControlCameraFree;
    free->UseSmoothMotion();
    add(kCameraFree, CGameTerminal::kFreeCamType, free.Get());
    cameras->CamsMaster->DefaultCameraId = kCameraThirdPerson;
    // Comes last, since it searches the list made above. The vehicle's seat camera would bring its
    // own position, so it may only replace the standard one if `eyes` is the usual seat.
    ReplaceByCamerasOfVehicle(app, eyes == CGameControlCameraFirstPerson::kSeat, *cameras->CamsMaster);
}

CMwNodRef<CGamePlayerCameraSet> GetPlayerCamerasForClips(const CGameCtnApp& app)
{
    const auto* const playground = static_cast<CGamePlaygroundModule*>(app.CurrentPlayground.Nod());
    // Hands out the game's own set and not a copy, so changes to it also reach the game.
    if (CGamePlayerCameraSet* const played = playground ? playground->GetCameraSet() : nullptr) return played;
    const CMwNodRef<CGamePlayerCameraSet> cameras = new CGamePlayerCameraSet;
    AddPlayerCameras(app, CGameControlCameraFirstPerson::kSeat, cameras.Get());
    return cameras;
}
