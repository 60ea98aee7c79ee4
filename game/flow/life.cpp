// The life of the game: how it starts, quits and ends.
#include "core/commands/clock.h"
#include "core/commands/cmd_buffer_core.h"
#include "game/application/content/caches.h"
#include "game/application/ctn_app.h"
#include "game/application/menu_sounds.h"
#include "game/application/online_scores.h"
#include "game/application/profiles/profiles.h"
#include "game/application/settings.h"
#include "game/menus/ctn_menus.h"
#include "game/online/master_server.h"
#include "game/session/network.h"
#include "game/session/start.h"

#include <chrono>
#include <thread>

void CGameCtnApp::Start()
{
    if (IsStarted()) return;
    m_IsQuitting = m_IsSessionOver = HasScannedContent = false;
    LoadInterfaceResources();
    CGameApp::Start();
    if (Menus) StartNetwork(*this); // from them players go there
    Scores->LoadLeagues();
    LoadPlayerProfiles(*this);
    if (Menus) {
        Menus->App = this;
        Menus->BasicDialogs = BasicDialogs;
    }
    if (!Network) StartNetwork(*this);
    m_MainLoop.Start(UpdateGame(), kMomentMainLoop);
}

// Quitting.

void CGameCtnApp::TerminateGame()
{
    if (std::exchange(m_IsQuitting, true)) return;
    if (Network) Network->IsQuitting = true;
    m_MainLoop.Abort();
    m_Quit.Start(QuitTask(), kMomentMainLoop);
}

CMwRoutine CGameCtnApp::QuitTask()
{
    UnloadChallenge();
    CloseMenus();
    CloseMenusDialogs();
    co_await ResetSessionForProfile();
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

static CMwRoutine Disconnect(CMwNodLink<CGameMasterServer> server)
{
    if (server && server->IsConnected) co_await server->Disconnect();
}

// What the player has reached is saved before anybody is waited for.
CMwRoutine CGameCtnApp::ResetSessionForProfile()
{
    constexpr u32 kPatience = 10000;
    m_MainLoop.Abort();
    if (HasScannedContent && m_IsQuitting) {
        SaveAudioVolumesToConfig(*this);
        UpdateUserFidCache(*this);
    }
    Scores->StopScoreTasksAndSaveScores();
    SaveCurrentProfile();
    m_Disconnection.Start(Disconnect(Game.MasterServer));
    co_await CloseMenusAndReset();
    if (!Game.IsServer && m_IsQuitting) co_await QuitGameInternal_DoOutro();
    const u32 start = MwGetTime(EMwClock::Computer);
    while (!m_Disconnection.IsIdle() && MwGetTime(EMwClock::Computer) - start < kPatience) co_await NextFrame();
    m_Disconnection.Abort();
    SaveCurrentProfile();
    m_IsSessionOver = true;
}

// Without a quit the session ends here, in a hurry.
void CGameCtnApp::EndSession()
{
    constexpr u32 kPatience = 5000, kMostFrames = 5000;
    CMwCmdBufferCore* const core = CMwCmdBufferCore::s_Instance;
    const u32 start = MwGetTime(EMwClock::Computer);
    CMwRoutine end = ResetSessionForProfile();
    for (u32 frame = 0; frame < kMostFrames && MwGetTime(EMwClock::Computer) - start < kPatience; ++frame) {
        if (!end.Resume() || !core) return;
        core->Frame();
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    SaveCurrentProfile();
}

void CGameCtnApp::Shutdown()
{
    m_MainLoop.Abort();
    m_Quit.Abort();
    if (IsStarted() && !m_IsSessionOver) EndSession();
    for (CGameTask* const task : { &m_Disconnection, &BuddiesTask, &BuddySwitchTask, &RemoveSkinTask }) task->Abort();
    if (IsStarted()) UnloadChallenge();
    CurrentReplay = {};
    EndNetwork(*this);
    CGameApp::Shutdown();
}
