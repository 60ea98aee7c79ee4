/*
 * Keeps a label above each ghost and each named player of a game scene. The constructor adds the
 * overlay to the camera and starts a command that calls UpdateLabels after the cameras have moved;
 * the destructor takes both back. Each update marks all names as gone, marks again those whose
 * owners it finds, and removes the rest with their markers. Only then does it set the pictures and
 * let the base class place the labels.
 */
#include "game/hud/name_labels.h"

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

#include <algorithm>

CNameLabels::CNameLabels(CGameScene& game, CGameCamera& camera, CPlugFont* font)
    : CGameHud3d(*game.GetScene()), m_Game(&game), m_Camera(&camera),
      m_UpdateCommand(new CMwCmdFastCall(MwBind<&CNameLabels::UpdateLabels>(*this)))
{
    constexpr u32 kPriority = 1; // the names are drawn below the overlays that inform about the game
    SetFont(font);
    camera.SceneCamera->AddOverlay(GetOverlay(), kPriority);
    m_UpdateCommand->SelectBuffer(kMomentAfterCameras);
    m_UpdateCommand->Start();
}

CNameLabels::~CNameLabels()
{
    // The command is bound to this object, so it has to stop before anything else is taken down.
    m_UpdateCommand->Stop();
    if (m_Camera) m_Camera->SceneCamera->RemoveOverlay(GetOverlay());
}

// Updates all labels in each frame, because names and pictures change, or come later than their owners.
void CNameLabels::UpdateLabels()
{
    if (!m_Game || !m_Camera) return;
    for (SName& name : m_Names) name.IsThere = false;
    if (m_Game->Ghosts)
        for (const CMwNodRef<CGameCtnGhost>& ghost : m_Game->Ghosts->GetGhosts()) {
            // A ghost without a mobil in the scene gets null here. Its name stays marked as gone,
            // and its label is removed below.
            SName* const name = GetOrAddName(*ghost, ghost->SceneGhost ? ghost->SceneGhost->SceneMobil.Get() : nullptr);
            if (!name) continue;
            name->Label->Text = ghost->Driver.Nickname;
            // Looked up once for each label; a result without an avatar is kept too, so the search
            // is not repeated in every frame.
            if (!name->Avatar) name->Avatar = g_PlayerServices.FindAvatar(ghost->Driver.AvatarName);
        }
    for (const auto& [driver, color, visibility] : NamedPlayers) {
        const CGamePlayerInfo* const user = driver ? driver->GetUser() : nullptr;
        SName* const name = user && driver->Mobil ? GetOrAddName(*driver, driver->Mobil->SceneMobil.Get()) : nullptr;
        if (!name) continue;
        name->Label->Text = user->Name;
        name->Label->Color = color;
        name->Label->Visibility = visibility;
        name->Avatar = user->Avatar;
    }
    std::erase_if(m_Names, [this](const SName& name) {
        if (!name.IsThere) RemoveObjectMarker(*name.Label);
        return !name.IsThere;
    });
    const bool isPictured = g_PlayerServices.ShowsAvatars();
    // Every name that is left was found by one of the loops above, which also fill Avatar, so the
    // optional may be dereferenced.
    for (SName& name : m_Names)
        name.Label->Avatar = isPictured && *name.Avatar ? (*name.Avatar)->GetImage(CGameAvatar::Normal) : nullptr;
    // An editor shows the scene in a part of the screen, beside its controls.
    const GmRect& rect = m_Camera->SceneCamera->GetHmsCamera().DrawRect;
    GetOverlay().SetOverlayRect({ rect.XMin, rect.YMin }, { rect.XMax, rect.YMax });
    Update(*m_Camera->SceneCamera);
}

CNameLabels::SName* CNameLabels::GetOrAddName(CMwNod& who, CSceneMobil* mobil)
{
    if (!mobil || !mobil->IsInScene) return nullptr;
    // Both have to match: an owner who gets another mobil gets a new label, and the old one goes
    // in the same update.
    const auto isHis = [&](const SName& name) { return name.Who.Get() == &who && name.Label->Mobil.Get() == mobil; };
    const auto known = std::ranges::find_if(m_Names, isHis);
    // Adding a name may move the others in the vector, so a returned pointer only holds until the
    // next call.
    SName& name = known != m_Names.end() ? *known : m_Names.emplace_back(SName{ &who, &AddObjectMarker(*mobil) });
    name.IsThere = true;
    return &name;
}
