/*
 * Replaces the current map by another one, or takes the application back to having none. StartMap
 * does the main work: it unloads the former map, shows a load screen if one is wanted, makes the
 * new map current, creates its scene and waits for its light. The public start routines only
 * choose its arguments. Before the new map becomes current, a CMapStart begins to guard the
 * routine, so that leaving it before the last step leads through UnloadChallenge.
 */
#include "game/application/maps/map_start.h"

#include "audio/sound.h"
#include "core/commands/clock.h"
#include "core/commands/cmd_buffer_core.h"
#include "game/application/advertising.h"
#include "game/application/content/catalog.h"
#include "game/application/ctn_app.h"
#include "game/application/maps/running_map.h"
#include "game/application/maps/undo_stack.h"
#include "game/application/menu_sounds.h"
#include "game/application/switcher.h"
#include "game/cameras/game_camera.h"
#include "game/map/catalog/catalog.h"
#include "game/map/document/challenge.h"
#include "game/menus/ctn_menus.h"
#include "game/menus/dialogs.h"
#include "hms/view/viewport.h"
#include "plug/sound/sound_multi.h"
#include "scene/pocs/camera.h"

#include <malloc.h>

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
    // After SetChallenge below, the map may be gone, so from there on this pointer may only be
    // tested for null. The comparison with the map's music has to come before.
    const CGameCtnChallenge* const hadMap = GetChallenge();
    const CAudioSound* const music = Sounds->GetMainMusic().Get();
    if (hadMap && music && music->PlugSound.Get() == hadMap->CustomMusic.Get()) Sounds->StopMenuMusic();
    SetChallenge(nullptr);
    if (hadMap) malloc_trim(0); // else the process keeps the memory of a large map
}

void SetCurrentChallengeForEditor(CGameCtnApp& app, CGameCtnChallenge& map)
{
    app.SetChallenge(nullptr); // otherwise the next call does nothing if `map` is already the current map
    app.SetChallenge(&map, true);
}

void StartChallenge(CGameCtnApp& app, CGameCtnChallenge& map, bool isForEditor, CGameCtnLoadProgress::ETips tips,
                    CMwNod* background)
{
    SetAdvertisingContext(app, &map);
    static_cast<CGameCtnLoadProgress&>(*app.LoadProgress).ShowForMap(map, tips, background);
    isForEditor ? SetCurrentChallengeForEditor(app, map) : app.SetChallenge(&map);
}

namespace {

// Unloads the map if its start is given up, and ends the load screen in any case.
class CMapStart {
public:
    explicit CMapStart(CGameCtnApp& app) : m_App(app) {}
    CMapStart(const CMapStart&) = delete;
    // A coroutine that is destroyed while it waits destroys its local variables, so this also runs
    // when nobody resumes the start any more.
    ~CMapStart()
    {
        if (!m_HasSucceeded) m_App.UnloadChallenge();
        m_App.LoadProgress->Finish();
    }
    void Succeed() { m_HasSucceeded = true; }

private:
    CGameCtnApp& m_App;
    bool m_HasSucceeded = false;
};

CMwRoutine AnnounceStart(CGameCtnApp& app)
{
    if (app.Menus) app.Menus->RunAction("LoadingChallenge_Show");
    constexpr u32 kLengthMs = 200;
    app.Sounds->PlayInterfaceSound(kSoundOnStartChallenge);
    co_await NextFrame();
    // The time counts only from the frame after the sound was started. Without a command buffer
    // there is no further wait.
    const u32 start = MwGetTime(EMwClock::Computer);
    while (CMwCmdBufferCore::s_Instance && MwGetTime(EMwClock::Computer) - start < kLengthMs) co_await NextFrame();
}

// Shown creates only the scene. Played and Edited also reset the modules and the undo stack, and
// Edited makes the map current in the way that editors need.
enum class EUse { Shown, Played, Edited };

// Makes `map` the current map, and sets up its scene. Shows a load screen only if there are `tips`.
CMwRoutine StartMap(CGameCtnApp& app, CMwNodRef<CGameCtnChallenge> map, EUse use,
                    std::optional<CGameCtnLoadProgress::ETips> tips, SLightMapRequest lightMap)
{
    // Without a map to start, the current one stays as it is.
    if (!map) co_return;
    if (app.GetChallenge()) app.UnloadChallenge();
    // Stands between the two maps: the former one is already unloaded, and the new one is not yet
    // current.
    ReleaseModelsIfChangedOnDisk(app);
    const bool hasScreen = tips && app.Viewport && !app.Game.IsDedicatedServer;
    if (hasScreen) co_await AnnounceStart(app);
    // Begins only after the announcement. Until then no map is current and ShowForMap has not been
    // called, so a start given up there has nothing to undo.
    CMapStart start(app);
    if (hasScreen) {
        app.CloseMenus();
        if (app.Menus) app.Menus->RunAction("LoadingChallenge_Hide");
        StartChallenge(app, *map, use == EUse::Edited, *tips);
    } else
        use == EUse::Edited ? SetCurrentChallengeForEditor(app, *map) : app.SetChallenge(map.Get());
    app.BasicDialogs->CloseAllDialogs();
    app.CloseMenus();
    use == EUse::Shown ? app.CreateChallengeScene() : app.OnChallengeEntered();
    // Leaves without Succeed, so that `start` unloads the map again.
    if (!app.GameScene) co_return;
    co_await HmsLightMapComputeCurrent(app, lightMap);
    app.GlobalCatalog->ApplyArticleAvailability({}); // forgets how many blocks of each kind an earlier map allowed
    if (app.Viewport && app.GameCamera) // renders one picture in advance, so that the scene's textures are loaded
        app.Viewport->RenderCameraAlone(app.GameCamera->SceneCamera->GetHmsCamera());
    start.Succeed();
}

} // namespace

CMwRoutine StartChallengeMinimal(CGameCtnApp& app, CMwNodRef<CGameCtnChallenge> map, bool showsLoadScreen,
                                 SLightMapRequest lightMap)
{
    std::optional<CGameCtnLoadProgress::ETips> tips;
    if (showsLoadScreen) tips = CGameCtnLoadProgress::ETips::OnlyPages;
    return StartMap(app, map, EUse::Shown, tips, lightMap);
}

CMwRoutine StartChallengeToPlay(CGameCtnApp& app, CMwNodRef<CGameCtnChallenge> map, bool isForEditor,
                                CGameCtnLoadProgress::ETips tips)
{
    return isForEditor ? StartMap(app, map, EUse::Edited, CGameCtnLoadProgress::ETips::Editor, {})
                       : StartMap(app, map, EUse::Played, tips, {});
}

void PlayChallengeMusic(CGameCtnApp& app, u32 fallbackSlot, bool force)
{
    CGameCtnChallenge* const map = app.GetChallenge();
    // Has to come first, because CustomMusic may be filled only by this call. `force` matters only
    // for the fallback.
    if (map) map->LoadCustomMusic(GetMapOverrides(app));
    if (map && map->CustomMusic)
        app.Sounds->PlayMusicResource(map->CustomMusic.Get());
    else
        app.Sounds->PlayMenuMusic(fallbackSlot, force);
}
