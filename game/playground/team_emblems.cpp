/*
 * Collects the emblem files of the server's teams and hands their pictures to the game scene.
 * Update runs each frame, so it compares the coloring manager and the files with those it applied
 * last, and loads pictures only when something differs. An emblem whose file is not there yet is
 * requested and stays null until a later call finds it.
 */
#include "game/playground/team_emblems.h"

#include "game/application/ctn_app.h"
#include "game/online/ctn_server_info.h"
#include "game/players/team_profile.h"
#include "game/scene/game_scene.h"
#include "game/session/network.h"
#include "plug/file/file_img.h"
#include "scene/map_coloring.h"
#include "scene/scene3d.h"
#include "system/archive_nod.h"
#include "system/packs/pack_manager.h"

CTeamEmblems::FFiles CTeamEmblems::GetCustomEmblems(const CGameCtnApp& app)
{
    FFiles files;
    const auto* const server = NodAs<CGameCtnNetServerInfo>(app.Network ? app.Network->ServerInfo.Get() : nullptr);
    if (!server) return files;
    for (u32 team = 0; team < files.size(); ++team) {
        const auto& profile = server->GetTeamProfile(team);
        CSystemPackDesc* const emblem = profile.GetEmblem();
        if (!emblem) continue;
        files[team] = emblem->GetFid();
        if (!files[team]) CSystemPackManager::s_Instance->RequestFid(emblem, ".", 0xFFFFFFFF); // asks for a download
    }
    return files;
}

void CTeamEmblems::Update(const CGameCtnApp& app)
{
    CScene3d* const scene = app.GameScene ? app.GameScene->GetScene() : nullptr;
    auto* const colors = scene ? scene->GetManager<CSceneMgrMapColoring>() : nullptr;
    if (!colors) return; // this scene has no bases, which show the emblems
    const FFiles custom = GetCustomEmblems(app);
    if (m_Colors.Get() == colors && m_ShownCustomEmblems == custom) return;
    m_Colors = colors;
    // Noted before the pictures are loaded: a file that yields no picture leaves its team at null
    // and is not tried again in each frame.
    m_ShownCustomEmblems = custom;
    std::array<CSystemFid*, 3> pictures = {};
    for (u32 team = 0; team < custom.size(); ++team)
        if (custom[team] && LoadNodRefFromFid<CPlugFileImg>(*custom[team])) pictures[team] = custom[team].Get();
    app.GameScene->SetTeamEmblems(pictures);
}
