// The main loop: the game's life from its first frame until it quits.
#include "game/flow/main_loop.h"

#include "core/archive.h"
#include "core/commands/cmd_buffer_core.h"
#include "core/log.h"
#include "core/text/format.h"
#include "game/application/advertising.h"
#include "game/application/ctn_app.h"
#include "game/application/menu_sounds.h"
#include "game/application/settings.h"
#include "game/application/translated.h"
#include "game/drovalink/browser.h"
#include "game/flow/bench/bench.h"
#include "game/flow/replays.h"
#include "game/flow/start_up.h"
#include "game/menus/ctn_menus.h"
#include "game/menus/dialog_answers.h"
#include "game/players/player_info.h"
#include "game/session/network.h"
#include "game/session/role.h"

void CGameFlow::SetGameState(EGameState state)
{
    if (App.Network && App.Network->LocalPlayer)
        ::SetGameState(*App.Network, state, false);
    else if (App.Game.LocalPlayer)
        App.Game.LocalPlayer->State = state;
}

CMwRoutine QuitGame(CGameCtnApp& app)
{
    app.TerminateGame(); // ends the main loop, and this routine with it, at the next wait
    for (;;) co_await NextFrame();
}

CMwRoutine Tell(CGameCtnApp& app, std::u16string_view text, std::u16string_view argument)
{
    // "||" is left out when the text is shown. Without it, a text that begins with a name like "|A|Bob" would lose the
    // "|A|", which looks like a note for translators.
    co_await ShowMessage(app.BasicDialogs, u"||" + FormatArgs(Translated(text), { argument }));
}

CMwRoutine RunGuarded(CMwRoutine branch, const char* logPrefix)
{
    try {
        co_await std::move(branch);
    } catch (const std::exception& error) {
        Log(CFastString("[GameCtnApp] ") + logPrefix + " after an error: " + error.what());
    } catch (const CClassicBufferException& error) {
        Log(CFastString("[GameCtnApp] ") + logPrefix + " after an error: " + ToUtf8(error.Text));
    }
}

static void EnterMainMenu(CGameCtnApp& app)
{
    CGameFlow& flow = *app.Flow;
    flow.SetGameState(kStateMenus);
    Log("[GameCtnApp] main menu.");
    app.Sounds->PlayMenuMusic(CGameMenuSounds::Menus, false);
    app.CurrentReplay = {};
    app.LocalGame = {};
    flow.InputsReplayMode = CGameFlow::EInputsReplay::None;
    if (CMwCmdBufferCore* const core = CMwCmdBufferCore::s_Instance) {
        core->StartSimulation(false);
        core->IsSimulationEnabled = true;
    }
    SaveAudioVolumesToConfig(app);
    // The browser needs the session, which did not exist yet when the overlay was set up.
    if (const auto& browser = app.SystemOverlay->GetDrovalinkBrowser()) browser->UpdateEnabled();
}

// Runs the menus of a dedicated server, where nobody sits: the menus wait for requests, such as those of tools. Keeps
// the server signed in meanwhile.
static CMwRoutineOf<EMenuResult> WaitForTools(CGameCtnApp& app)
{
    CMwRoutineOf<EMenuResult> menus = app.Menus->DoMenus();
    CMwRoutine signIn = RunGuarded(KeepServerSignedIn(app));
    for (; menus.Resume(); co_await NextFrame()) signIn.Resume();
    co_return co_await std::move(menus);
}

static CMwRoutine RunMainMenu(CGameCtnApp& app)
{
    EnterMainMenu(app);
    SetAdvertisingContext(app, nullptr, true);
    const CMwNodRef<CGameCtnMenus> menus = app.Menus;
    EMenuNext next = EMenuNext::NextResult;
    EMenuResult result = co_await (app.Game.IsDedicatedServer ? WaitForTools(app) : menus->DoMenus());
    SetAdvertisingContext(app, nullptr);
    for (; result != EMenuResult::None; result = std::exchange(menus->MenuResult, EMenuResult::None)) {
        menus->MenuResult = EMenuResult::None;
        next = co_await app.Flow->UpdateGame_ExecMenuResult(result);
        if (next == EMenuNext::NotHandled) next = co_await RunMenuResult(app, result);
        if (next != EMenuNext::NextResult) break;
    }
    // a tool may have asked for a networked game meanwhile
    const bool isAsked = app.ServerRequest.Kind != SGameServerRequest::None;
    if (next == EMenuNext::LocalPlay && !isAsked) co_await PlayOrEditLocally(app);
}

static CMwRoutine RunGame(CGameCtnApp& app)
{
    struct CSilenceAfterwards {
        CGameCtnApp& App;
        ~CSilenceAfterwards() { App.Sounds->StopMenuMusic(); }
    };
    const CSilenceAfterwards silence{ app };
    Log("[GameCtnApp] starting game.");
    CGameFlow& flow = *app.Flow;
    flow.SetGameState(kStateNone);
    ReadJoinAndOpenOptions(app);
    const auto& bench = flow.Bench;
    const bool needsPlayer = !bench.Replay.empty() || !bench.ReplayList.empty();
    if (!bench.IsWanted || needsPlayer) co_await RunGuarded(RunStartUp(app));
    if (bench.IsWanted || !app.BenchLoadingFolderName.empty()) {
        flow.SetGameState(kStateBench);
        app.Sounds->StopMenuMusic();
        co_await RunGuarded(RunBench(app));
        co_await QuitGame(app);
    }
    if (!flow.ReplaysForVideos.empty()) co_await RunGuarded(ShootReplaysAndQuit(app));
    for (;; co_await NextFrame()) co_await RunGuarded(RunMainMenu(app));
}

// Returns an empty routine if there are no menus, because the main loop asks the menus what comes next.
CMwRoutine CGameCtnApp::UpdateGame() { return Menus ? RunGame(*this) : CMwRoutine(); }
