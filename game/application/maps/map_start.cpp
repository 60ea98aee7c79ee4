#include "game/application/maps/map_start.h"

#include "core/commands/clock.h"
#include "core/commands/cmd_buffer_core.h"
#include "game/application/ctn_app.h"
#include "game/application/maps/undo_stack.h"
#include "game/application/menu_sounds.h"
#include "game/application/switcher.h"
#include "game/cameras/game_camera.h"
#include "game/map/catalog/catalog.h"
#include "game/map/document/challenge.h"
#include "game/menus/ctn_menus.h"
#include "game/menus/dialogs.h"
#include "game/menus/system_overlay.h"
#include "game/players/player_info.h"
#include "game/profile/chunks/held_objects.h"
#include "game/profile/profile.h"
#include "hms/view/viewport.h"
#include "scene/pocs/camera.h"
#include "script/traits/containers.h"

static CScriptTraitsPersistent* GetPlayerVariables(const CGameCtnApp& app)
{
    const CGamePlayerProfile* const profile = app.Game.Profile.Get();
    if (!profile) return nullptr;
    const auto* const ofTitle = profile->ScriptPersistentTraits.Get();
    return ofTitle && ofTitle->ScriptPersistentTraits ? ofTitle->ScriptPersistentTraits.Get()
                                                      : profile->ScriptPersistentTraits_NoTitle.Get();
}

// While a map is edited, its terrain follows from the blocks; else the file has it ready.
static bool UsesBakedBlocks(const CGameCtnApp& app)
{
    constexpr u32 kEditor = 6, kPlayingInEditor = 7; // see GetGameStateName
    const CGamePlayerInfo* const player = app.Game.LocalPlayer.Get();
    return !player || (player->State != kEditor && player->State != kPlayingInEditor);
}

void InitChallengeForGame(CGameCtnApp& app, CGameCtnChallenge& map)
{
    if (app.GetChallenge() && app.GetChallenge() != &map) app.UnloadChallenge();
    map.InitChallenge(app.MapOverrides ? *app.MapOverrides : SGameCtnMapOverrides(), UsesBakedBlocks(app));
    app.MapVariables = { GetPlayerVariables(app), map.Identifier.Id.GetText() };
    if (const auto& player = app.MapVariables.Player)
        map.GetScriptTraits()->Persistent = &player->GetContainer(app.MapVariables.MapId);
}

// They follow the map when it was saved as another one, and are gone with one that has no id.
static void ReleaseVariables(CGameCtnApp& app, CGameCtnChallenge& map)
{
    const CGameCtnApp::SMapVariables former = std::exchange(app.MapVariables, {});
    CScriptTraitStorage* const variables = std::exchange(map.GetScriptTraits()->Persistent, nullptr);
    if (!variables || !former.Player) return;
    const CFastString id = map.Identifier.Id.GetText();
    if (map.Identifier.Id.IsAssigned() && id == former.MapId) return;
    if (map.Identifier.Id.IsAssigned()) former.Player->GetContainer(id).CopyFrom(*variables);
    variables->Clear();
}

void ReleaseChallengeData(CGameCtnApp& app, CGameCtnChallenge& map)
{
    ReleaseVariables(app, map);
    map.ClearBlocks(false);
}

static void AllowLag()
{
    if (CMwCmdBufferCore* const core = CMwCmdBufferCore::s_Instance) core->IsLagForbidden = false;
}

void CGameCtnApp::OnChallengeEntered()
{
    AllowLag();
    CreateChallengeScene();
    ResetModules();
    UndoStack->Reset();
}

void CGameCtnApp::UnloadChallenge()
{
    AllowLag();
    if (Switcher) Switcher->LeaveModules();
    UndoStack->Clear();
    DestroyChallengeScene(); // which may have outlived its map
    if (!Challenge) return;
    ReleaseChallengeData(*this, *Challenge);
    SetChallenge(nullptr);
}

void StartChallenge(CGameCtnApp& app, CGameCtnChallenge& map, CGameCtnLoadProgress::ETips tips, CMwNod* background)
{
    constexpr u32 kToolBarOfOverlay = 2;
    app.SystemOverlay->SetToolBarForced(false, kToolBarOfOverlay);
    static_cast<CGameCtnLoadProgress&>(*app.LoadProgress).ShowForMap(map, tips, background);
    InitChallengeForGame(app, map);
}

namespace {

// A start that is given up leaves nothing behind, and none leaves its load screen.
class CMapStart {
public:
    CMapStart(CGameCtnApp& app, CMwNodRef<CGameCtnChallenge> map) : m_App(app), m_Map(std::move(map)) {}
    CMapStart(const CMapStart&) = delete;
    ~CMapStart()
    {
        if (m_Map) m_App.GetChallenge() == m_Map.Get() ? m_App.UnloadChallenge() : ReleaseChallengeData(m_App, *m_Map);
        m_App.LoadProgress->Finish();
    }
    void Succeed() { m_Map = nullptr; }

private:
    CGameCtnApp& m_App;
    CMwNodRef<CGameCtnChallenge> m_Map;
};

CMwRoutine AnnounceStart(CGameCtnApp& app)
{
    if (app.Menus) app.Menus->RunAction("LoadingChallenge_Show");
    constexpr u32 kOnStartChallenge = 17, kLengthMs = 200;
    app.Sounds->PlayInterfaceSound(kOnStartChallenge);
    co_await NextFrame();
    const u32 start = MwGetTime(EMwClock::Computer);
    while (CMwCmdBufferCore::s_Instance && MwGetTime(EMwClock::Computer) - start < kLengthMs) co_await NextFrame();
}

} // namespace

CMwRoutine StartChallengeMinimal(CGameCtnApp& app, CMwNodRef<CGameCtnChallenge> map, bool showsLoadScreen,
                                 SLightMapRequest lightMap)
{
    if (!map) co_return;
    if (app.GetChallenge()) app.UnloadChallenge();
    const bool hasScreen = showsLoadScreen && app.Viewport && !app.Game.IsServer;
    if (hasScreen) co_await AnnounceStart(app);
    CMapStart start(app, map);
    if (hasScreen) {
        app.CloseMenus();
        if (app.Menus) app.Menus->RunAction("LoadingChallenge_Hide");
        StartChallenge(app, *map, CGameCtnLoadProgress::ETips::OnlyPages);
    } else
        InitChallengeForGame(app, *map);
    app.SetChallenge(map.Get());
    app.BasicDialogs->HideDialogs();
    app.CloseMenus();
    app.CreateChallengeScene();
    if (!app.GameScene) co_return;
    co_await HmsLightMapComputeCurrent(app, lightMap);
    app.GlobalCatalog->ApplyArticleAvailability({}); // only editors limit it
    if (app.Viewport && app.GameCamera)              // for its textures
        app.Viewport->RenderCameraAlone(app.GameCamera->SceneCamera->GetHmsCamera());
    start.Succeed();
}
