// The life of the game: how it starts, quits and ends.
#include "core/commands/clock.h"
#include "core/commands/cmd_buffer_core.h"
#include "game/application/content/caches.h"
#include "game/application/ctn_app.h"
#include "game/application/menu_sounds.h"
#include "game/application/online_scores.h"
#include "game/application/profiles/profiles.h"
#include "game/application/remote_control.h"
#include "game/application/settings.h"
#include "game/application/translated.h"
#include "game/flow/account/friends.h"
#include "game/flow/downloads/drova_code.h"
#include "game/flow/main_loop.h"
#include "game/flow/online.h"
#include "game/menus/ctn_menus.h"
#include "game/menus/dialog_answers.h"
#include "game/menus/dialogs.h"
#include "game/online/advertising/advertising.h"
#include "game/online/master_server.h"
#include "game/session/network.h"
#include "game/session/server_log.h"
#include "game/session/start.h"
#include "game/session/wait.h"
#include "net/remote/ipc.h"
#include "net/socket/address.h"

#include <chrono>
#include <thread>

// Lets tools on this machine control the game, unless the remote control was started before.
static void LetToolsIn(CGameRemoteControl& control)
{
    constexpr u16 kPort = 5000;
    if (!control.GetListener()) control.StartRemoteControl({ kLoopbackAddress }, kPort, {});
}

void CGameCtnApp::Start()
{
    if (IsStarted()) return;
    CMwTimer::s_BeforeEnd = [] {
        const CMwNodRef<CGameCtnApp> app = NodAs<CGameCtnApp>(s_Newest);
        if (!app) return;
        if (app->Network) LogServerLine(*app->Network, {}, "The program ends after 49 days. It can be started again.");
        app->Shutdown(); // saves everything
    };
    m_IsQuitting = m_IsQuitComplete = HasScannedContent = false;
    LoadInterfaceResources();
    CGameApp::Start();
    // The network comes first, because it creates the client of the master server. Loading the zones and the profiles
    // then passes data to this client.
    if (!Network) StartNetwork(*this);
    LetToolsIn(*RemoteControl);
    LetPagesChangeBuddies(*this);
    InstallDrovaCodeHandler(*this);
    Scores->LoadLeagues();
    LoadPlayerProfiles(*this);
    if (Menus) {
        Menus->App = this;
        Menus->BasicDialogs = BasicDialogs;
        Menus->BindNamedMembers();
    }
    m_MainLoop.Start(UpdateGame(), kMomentMainLoop);
}

// Quitting.

void CGameCtnApp::TerminateGame()
{
    if (std::exchange(m_IsQuitting, true)) return;
    if (Network) Network->IsApplicationQuitting = true;
    m_MainLoop.Abort();
    m_Quit.Start(QuitTask(), kMomentMainLoop);
}

static CMwRoutine Leave(CGameCtnApp& app)
{
    app.UnloadChallenge();
    app.CloseMenus();
    app.CloseMenusDialogs();
    co_await app.ResetSessionForProfile();
}

constexpr const char* kGoesOn = "The game ends all the same";

CMwRoutine CGameCtnApp::QuitTask()
{
    co_await RunGuarded(Leave(*this), kGoesOn);
    TerminateTarget();
}

CMwRoutine CGameCtnApp::CloseMenusAndReset()
{
    co_await NextFrame();
    Sounds->StopMenuMusic();
    CloseMenusDialogs();
    CloseMenus();
    if (Menus) Menus->CleanAllPages();
    co_await NextFrame();
}

void CGameCtnApp::SignOut()
{
    if (m_Disconnection.IsIdle()) m_Disconnection.Start(DisconnectFromInternet(*this));
}

// Waits until the master server has the player's profile, which takes long over a slow line. After some seconds, the
// player can cancel this.
static CMwRoutine WaitForUpload(const CGameCtnApp& app, CGameTask& disconnection)
{
    constexpr u32 kQuietTime = 5000; // ms
    const auto isDone = [&] {
        const CGameMasterServer* const server = app.Game.MasterServer.Get();
        return disconnection.IsIdle() || !server || server->IsClosing;
    };
    if (co_await WaitUntil(isDone, kQuietTime)) co_return;
    const CShownDialog shown(
        *app.BasicDialogs,
        app.BasicDialogs->DoWaitMessage({ .Message = Translated(u"Please wait..."), .Abort = Translated(u"Cancel") }));
    co_await WaitUntil([&] { return isDone() || shown.IsWaitCancelled(); });
    if (!isDone()) disconnection.Abort();
}

// Leaves the network and the menus. Scores and profile are saved first. The profile is saved once more at the end,
// because it also notes which data the master server has received meanwhile.
CMwRoutine CGameCtnApp::ResetSessionForProfile()
{
    constexpr u32 kPatience = 10000;
    m_MainLoop.Abort();
    Scores->StopScoreTasksAndSaveScores();
    SaveCurrentProfile();
    if (m_IsQuitting) co_await Flow->WaitForDiskWarning(); // if the disk is full, the player may still make room on it
    if (HasScannedContent && m_IsQuitting) {
        SaveAudioVolumesToConfig(*this);
        UpdateUserFidCache(*this);
    }
    SignOut();
    co_await CloseMenusAndReset();
    if (!Game.IsDedicatedServer && m_IsQuitting) {
        co_await QuitGameInternal_DoOutro();
        co_await WaitForUpload(*this, m_Disconnection);
    }
    const u32 start = MwGetTime(EMwClock::Computer);
    while (!m_Disconnection.IsIdle() && MwGetTime(EMwClock::Computer) - start < kPatience) co_await NextFrame();
    m_Disconnection.Abort();
    SaveCurrentProfile();
    m_IsQuitComplete = true;
}

// Ends the session in a hurry, if the application is shut down before QuitTask has ended it.
void CGameCtnApp::SaveAndDisconnectQuickly()
{
    constexpr u32 kPatience = 5000, kMaxFrames = 5000;
    CMwCmdBufferCore* const core = CMwCmdBufferCore::s_Instance;
    const u32 start = MwGetTime(EMwClock::Computer);
    m_IsQuitting = false; // skips the outro and other steps for which there is no time
    CMwRoutine end = RunGuarded(ResetSessionForProfile(), kGoesOn);
    for (u32 frame = 0; frame < kMaxFrames && MwGetTime(EMwClock::Computer) - start < kPatience; ++frame) {
        if (!end.Resume() || !core) break;
        core->Frame();
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    if (!m_IsQuitComplete) SaveCurrentProfile();
}

void CGameCtnApp::Shutdown()
{
    m_MainLoop.Abort();
    m_Quit.Abort();
    if (IsStarted() && !m_IsQuitComplete) SaveAndDisconnectQuickly();
    for (CGameTask* const task : { &m_Quit, &m_Disconnection, &UpdateBuddiesTask, &BuddySwitchTask, &RemoveSkinTask,
                                   &Flow->DiskWarning, &Flow->SignedOutNotice })
        task->Abort();
    if (IsStarted()) UnloadChallenge();
    if (Advertising) Advertising->Destroy();
    CurrentReplay = {};
    EndNetwork(*this);
    CGameApp::Shutdown();
}
