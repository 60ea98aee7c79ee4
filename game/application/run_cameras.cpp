#include "game/application/run_cameras.h"

#include "game/application/ctn_app.h"
#include "game/application/module.h"
#include "game/cameras/character_cameras.h"
#include "game/cameras/free_camera.h"
#include "game/cameras/player_camera_set.h"
#include "game/cameras/target_camera.h"

namespace {

// A character turns with his head, and walks where walls are: the camera that is made for him follows him.
class CCameraBehind : public CGameControlCameraTarget {
public:
    void GetDesc(SCameraDesc* desc) const override
    {
        CGameControlCameraTarget::GetDesc(desc);
        m_OfCharacter->GameScene = GameScene;
        m_OfCharacter->FollowedGameMobilId = FollowedGameMobilId;
        m_OfCharacter->GetDesc(desc); // which leaves others alone
    }

private:
    const CMwNodRef<CGameControlCameraThirdPerson> m_OfCharacter = new CGameControlCameraThirdPerson;
};

} // namespace

CMwNodRef<CGamePlayerCameraSet> GetRunCameras(const CGameCtnApp& app)
{
    const auto* const playground = static_cast<CGamePlaygroundModule*>(app.CurrentPlayground.Nod());
    if (CGamePlayerCameraSet* const played = playground ? playground->GetCameraSet() : nullptr) return played;
    const CMwNodRef<CGamePlayerCameraSet> cameras = new CGamePlayerCameraSet;
    const auto add = [&](CMwId id, CMwNodRef<CGameControlCamera> camera) {
        camera->Id = id;
        camera->GameScene = app.GameScene;
        cameras->CamsMaster->ManagedCams.push_back(camera);
    };
    const CMwNodRef<CCameraBehind> behind = new CCameraBehind;
    behind->IsFollowing = true;
    behind->RelativeFollowedPos = { 0, 3, -7 };
    behind->RelativeTargetLocation.Transl = { 0, 1, 0 };
    add(kCameraThirdPerson, behind.Get());
    add(kCameraFirstPerson, new CGameControlCameraFirstPerson);
    const CMwNodRef<CGameControlCameraFree> free = new CGameControlCameraFree;
    free->StartGently();
    add(kCameraFree, free.Get());
    cameras->CamsMaster->DefaultCameraId = kCameraThirdPerson;
    return cameras;
}
