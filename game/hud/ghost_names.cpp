/*
 * Puts a label with the driver's nickname, and a picture if wanted, on each ghost that is in the
 * scene. The constructor hangs the overlay on the camera and starts a command that keeps calling
 * Show. Show first drops outdated labels, then adds missing ones, and last updates the markers for
 * the camera.
 */
#include "game/hud/ghost_names.h"

#include "core/commands/cmd.h"
#include "core/commands/frame_moments.h"
#include "game/cameras/game_camera.h"
#include "game/players/avatar.h"
#include "game/players/player_services.h"
#include "game/replays/scene_ghosts.h"
#include "game/scene/game_scene.h"
#include "plug/file/bitmap.h"
#include "scene/pocs/camera.h"
#include "scene/scene2d.h"
#include "scene/scene3d.h"
#include "scene/sector.h"
#include "system/packs/pack_desc.h"

#include <algorithm>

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
    // The command is bound to this object and must not call Show once it is gone.
    m_ShowCommand->Stop();
    if (m_Camera) m_Camera->SceneCamera->RemoveOverlay(GetOverlay());
}

static CSceneMobil* FindMobil(const CGameCtnGhost& ghost) // null: it is not there
{
    CSceneMobil* const mobil = ghost.SceneGhost ? ghost.SceneGhost->SceneMobil.Get() : nullptr;
    return mobil && mobil->IsInScene ? mobil : nullptr;
}

void CGhostNames::Show()
{
    if (!m_Game || !m_Camera) return;
    // A label goes when its ghost has left the scene or has got another mobil. In the latter case
    // the loop below makes a new one in the same call, so this must come first.
    std::erase_if(m_Names, [this](const SName& name) {
        const CSceneMobil* const mobil = FindMobil(*name.Ghost);
        if (mobil && mobil == name.Label->Mobil.Get()) return false;
        RemoveObjectMarker(*name.Label);
        return true;
    });
    if (m_Game->Ghosts)
        for (const CMwNodRef<CGameCtnGhost>& ghost : m_Game->Ghosts->GetGhosts()) {
            CSceneMobil* const mobil = FindMobil(*ghost);
            if (!mobil || std::ranges::find(m_Names, ghost, &SName::Ghost) != m_Names.end()) continue;
            SHud3dMarker& label = AddObjectMarker(*mobil);
            label.Text = ghost->Driver.Nickname;
            const bool isShown = PlayerServices.ShowsAvatars();
            if (const auto avatar = isShown ? PlayerServices.FindAvatar(ghost->Driver.AvatarName) : nullptr)
                label.Avatar = avatar->GetImage(CGameAvatar::Normal);
            // The text and picture are set only once. The list keeps the marker's address, so the
            // marker must stay in place until RemoveObjectMarker.
            m_Names.push_back({ ghost, &label });
        }
    Update(*m_Camera->SceneCamera);
}
