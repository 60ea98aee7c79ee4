#include "game/hud/ghost_names.h"

#include "core/commands/cmd.h"
#include "core/commands/frame_moments.h"
#include "game/cameras/game_camera.h"
#include "game/players/avatar.h"
#include "game/players/player.h"
#include "game/players/player_services.h"
#include "game/replays/scene_ghosts.h"
#include "game/scene/game_scene.h"
#include "plug/file/bitmap.h"
#include "scene/pocs/camera.h"
#include "scene/scene2d.h"
#include "scene/scene3d.h"
#include "scene/sector.h"
#include "system/packs/pack_desc.h"

CGhostNames::CGhostNames(CGameScene& game, CGameCamera& camera, CPlugFont* font)
    : CGameHud3d(*game.GetScene()), m_Game(&game), m_Camera(&camera),
      m_ShowCommand(new CMwCmdFastCall(MwBind<&CGhostNames::Show>(*this)))
{
    constexpr u32 kPriority = 1; // below all that tells of the game
    SetFont(font);
    camera.SceneCamera->AddOverlay(GetOverlay(), kPriority);
    m_ShowCommand->SelectBuffer(kMomentAfterCameras);
    m_ShowCommand->Start();
}

CGhostNames::~CGhostNames()
{
    m_ShowCommand->Stop();
    if (m_Camera) m_Camera->SceneCamera->RemoveOverlay(GetOverlay());
}

void CGhostNames::Show()
{
    if (!m_Game || !m_Camera) return;
    for (SName& name : m_Names) name.IsThere = false;
    if (m_Game->Ghosts)
        for (const CMwNodRef<CGameCtnGhost>& ghost : m_Game->Ghosts->GetGhosts()) {
            SHud3dMarker* const label =
                AddName(*ghost, ghost->SceneGhost ? ghost->SceneGhost->SceneMobil.Get() : nullptr);
            if (!label) continue;
            label->Text = ghost->Driver.Nickname;
            const bool isShown = PlayerServices.ShowsAvatars();
            if (const auto avatar = isShown ? PlayerServices.FindAvatar(ghost->Driver.AvatarName) : nullptr)
                label->Avatar = avatar->GetImage(CGameAvatar::Normal);
        }
    for (const auto& driver : Drivers) {
        const CGamePlayerInfo* const user = driver ? driver->GetUser() : nullptr;
        SHud3dMarker* const label = user && driver->Mobil ? AddName(*driver, driver->Mobil->SceneMobil.Get()) : nullptr;
        if (!label) continue;
        label->Text = user->Name;
        if (user->Avatar && PlayerServices.ShowsAvatars()) label->Avatar = user->Avatar->GetImage(CGameAvatar::Normal);
    }
    std::erase_if(m_Names, [this](const SName& name) {
        if (!name.IsThere) RemoveObjectMarker(*name.Label);
        return !name.IsThere;
    });
    Update(*m_Camera->SceneCamera);
}

SHud3dMarker* CGhostNames::AddName(CMwNod& who, CSceneMobil* mobil)
{
    if (!mobil || !mobil->IsInScene) return nullptr;
    for (SName& name : m_Names)
        if (name.Who.Get() == &who && name.Label->Mobil.Get() == mobil) {
            name.IsThere = true;
            return nullptr;
        }
    return m_Names.emplace_back(SName{ &who, &AddObjectMarker(*mobil), true }).Label;
}
