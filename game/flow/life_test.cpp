/*
 * Runs a whole game on simulated devices and checks how it starts, saves, signs out and ends. The
 * tests advance it by running frames, and some also perform web transfers between them.
 * CLoggingGame writes a word to its log at the steps of the main loop, the outro, the saves and
 * the end, so one string shows both which steps ran and in what order. Life builds and starts such
 * a game, and a test then quits it with TerminateGame, shuts it down directly, or does both in
 * this order.
 */
#include "core/commands/clock.h"
#include "game/application/profiles/profiles.h"
#include "game/application/remote_control.h"
#include "game/menus/ctn_menus_drova_sphere.h"
#include "game/menus/dialogs.h"
#include "game/menus/menu.h"
#include "game/online/ctn_master_server.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/profile.h"
#include "game/resources.h"
#include "game/session/ctn_network.h"
#include "game/session/web/web_resources.h"
#include "net/remote/ipc.h"
#include "net/socket/address.h"
#include "platform/web.h"
#include "tests/application.h"
#include "tests/fixtures.h"
#include "tests/master_server_stand_in.h"
#include "tests/menus.h"
#include "tests/tiny_picture.h"

#include <gtest/gtest.h>

namespace {

// Replaces the main loop and wraps other steps of the real application. The flags choose a path
// through the quitting code and are read only when that step runs, so a test can set HasSlides or
// BreaksOnTheWay after Start.
class CLoggingGame : public CGameCtnApp {
public:
    CMwRoutine UpdateGame() override
    {
        co_await NextFrame();
        if (!QuitsByItself) co_return;
        // This aborts the main loop from inside itself. The coroutine still runs on to its next
        // co_await and is not resumed there, so "loop " gets into the log and "never " must not.
        TerminateGame();
        Log += "loop ";
        co_await NextFrame();
        Log += "never ";
    }
    CMwRoutine QuitGameInternal_DoOutro() override
    {
        Log += "outro ";
        if (HasSlides) co_await CGameCtnApp::QuitGameInternal_DoOutro();
        // Thrown after "outro " is logged, so the log shows that the outro had begun before it
        // failed.
        if (BreaksOnTheWay) throw std::runtime_error("no such scene");
        co_return;
    }
    bool SaveCurrentProfile() override
    {
        Log += "save ";
        return CGameCtnApp::SaveCurrentProfile();
    }
    void UpdatePacksAvailabilityAndUse(bool releaseUnused) override
    {
        // Both branches need the same type. Since push_back returns void, the increment is cast to
        // void as well.
        releaseUnused ? FullUpdates.push_back(CMwCmdBufferCore::s_Instance->GetComputerTime()) : void(++LightUpdates);
        CGameCtnApp::UpdatePacksAvailabilityAndUse(releaseUnused);
    }
    void OnTerminated() { Log += "end "; }

    bool QuitsByItself = false, BreaksOnTheWay = false, HasSlides = false;
    std::string Log;
    std::vector<u32> FullUpdates;
    u32 LightUpdates = 0;
};

struct Life : testing::Test {
    CMwNodRef<CLoggingGame> StartGame(bool quitsByItself = false)
    {
        const CMwNodRef<CLoggingGame> game = new CLoggingGame;
        Program.SetDevicesAndConfig(*game);
        // QuitTask calls this target as its last step, so "end " in the log means that the quit
        // task has run through.
        game->TerminateTarget = { *game, &CLoggingGame::OnTerminated };
        game->QuitsByItself = quitsByItself;
        game->Start();
        return game;
    }

    SGameProgram Program;
};

} // namespace

TEST_F(Life, QuittingTwiceEndsTheGameOnce)
{
    const CMwNodRef<CLoggingGame> game = StartGame(true);
    Program.Frames(2);
    game->TerminateGame();
    Program.Frames(10);
    // The loop's own call has set m_IsQuitting, so the second TerminateGame returns at once. One
    // pass through ResetSessionForProfile gives "save outro save ", and the target adds "end ".
    EXPECT_EQ(game->Log, "loop save outro save end ");
    game->Shutdown();
    EXPECT_EQ(game->Log, "loop save outro save end ") << "all is saved already";
}

TEST_F(Life, AKeyEndsTheExitSlides)
{
    Program.Disk.Write("app/GameData/ExitSlides/a.tga", TinyPicture());
    const CMwNodRef<CLoggingGame> game = StartGame();
    game->HasSlides = true;
    Program.Frames(20); // waits, because the game ignores keys for a moment after its window has got the focus
    game->TerminateGame();
    Program.Frames(50);
    // The second save comes after the outro, so its absence after 50 frames shows that the slides
    // are still waiting for the key.
    EXPECT_EQ(game->Log, "save outro ");
    Program.Key(SDL_SCANCODE_ESCAPE, true);
    Program.Frames(10);
    EXPECT_EQ(game->Log, "save outro save end ");
    game->Shutdown();

    const CMwNodRef<CLoggingGame> unattended = StartGame();
    unattended->HasSlides = true;
    unattended->CommandLine.Options.push_back({ "/silent", u"" });
    unattended->TerminateGame();
    Program.Frames(50);
    EXPECT_EQ(unattended->Log, "save outro save end ") << "there may be nobody who could press a key";
    unattended->Shutdown();
}

TEST_F(Life, DrovaCodesFromTheWebAreExecuted)
{
    const CMwNodRef<CLoggingGame> game = StartGame();
    const auto& web = *static_cast<const CGameCtnNetwork&>(*game->Network).WebResources;
    // The handler has to be in place once Start has returned, without any further call.
    ASSERT_TRUE(web.ProcessDrovaCodeActionsList);
    CMwRoutine run = web.ProcessDrovaCodeActionsList(
        { .Actions = { { .Kind = SDrovaCodeAction::JoinServer, .Login = "home" } }, .NoConfirmation = true }, false);
    while (run.Resume()) Program.Frame();
    ASSERT_EQ(game->PendingDrovaCodeActions.size(), 1u);
    EXPECT_EQ(game->PendingDrovaCodeActions[0].Server.Server, "home");
    game->Shutdown();
}

TEST_F(Life, EndsEvenIfTheOutroFails)
{
    const CMwNodRef<CLoggingGame> game = StartGame();
    game->BreaksOnTheWay = true;
    game->TerminateGame();
    Program.Frames(10);
    EXPECT_EQ(game->Log, "save outro end ");
    game->Shutdown();
    // The exception skips the rest of ResetSessionForProfile, so m_IsQuitComplete is still false
    // after "end ". Shutdown therefore runs the routine again with m_IsQuitting off: it saves
    // twice, leaves out the outro, and needs no third save because it completes.
    EXPECT_EQ(game->Log, "save outro end save save ");
}

TEST_F(Life, QuittingSendsStatsAndProfileToTheMasterServer)
{
    CStandInMasterServer server;
    const CMwNodRef<CLoggingGame> game = StartGame();
    CGameCtnMasterServer client;
    client.ServerNonSecurePort = client.ServerSecurePort = server.Web.Port;
    client.SetServer("127.0.0.1", "/online_game");
    client.IsEnabled = client.IsConnected = true;
    client.Title = "T1";
    CGamePlayerProfile& profile = *CreatePlayerProfile(*game, u"Ann");
    SetCurrentProfile(*game, &profile);
    profile.BindTitle("T1");
    server.Mischief["UpdateOnlineProfile"] = CStandInMasterServer::Silence; // stands for a slow line
    const u32 start = Program.Core->GetComputerTime();
    game->TerminateGame();
    while (!game->Log.ends_with("end ")) {
        PerformWebTransfers(1);
        Program.Frame();
    }
    // More than the 10000 ms of patience in ResetSessionForProfile, because WaitForUpload comes
    // before that countdown and goes on until the upload is over or the player cancels.
    EXPECT_GT(Program.Core->GetComputerTime() - start, 20000u) << "the upload has all the time that it may take";
    EXPECT_EQ(server.TakeRequestNames(),
              (std::vector<std::string>{ "SendPlayerStats", "UpdateOnlineProfile", "Disconnect" }));
    EXPECT_FALSE(client.IsConnected);
    game->Shutdown();
}

// The game ends after some seconds even if the master server does not answer when the player signs out.
TEST_F(Life, QuittingDoesNotWaitLongForTheMasterServer)
{
    CStandInMasterServer server;
    server.Mischief["Disconnect"] = CStandInMasterServer::Silence;
    // The first round quits through TerminateGame. The second calls Shutdown on a running game,
    // which takes the hurried path of SaveAndDisconnectQuickly.
    for (const bool quits : { true, false }) {
        SCOPED_TRACE(quits);
        const char16_t* const change = quits ? u"one" : u"two";
        CMwNodRef<CLoggingGame> game = StartGame();
        {
            CGameCtnMasterServer client;
            client.ServerNonSecurePort = client.ServerSecurePort = server.Web.Port;
            client.SetServer("127.0.0.1", "/online_game");
            client.IsEnabled = client.IsConnected = true;
            // The first round creates the profile. The second finds it among those that Start has
            // loaded from the disk.
            if (game->PlayerProfiles.empty()) CreatePlayerProfile(*game, u"Ann");
            SetCurrentProfile(*game, game->PlayerProfiles[0].Get());
            game->Game.Profile->AccountSettings->Description = change;
            const u32 start = Program.Core->GetComputerTime();
            if (quits) {
                game->TerminateGame();
                while (!game->Log.ends_with("end ")) PerformWebTransfers(1), Program.Frame();
            }
            game->Shutdown();
            // Signing out gets 10000 ms when quitting and 5000 ms in a hurried shutdown. Each
            // limit leaves one more second for the other steps.
            EXPECT_LE(Program.Core->GetComputerTime() - start, quits ? 11000u : 6000u);
            EXPECT_FALSE(client.IsConnected);
        }
        // A new game reads the profiles from the disk, so this shows that the change was saved
        // although the server kept silent.
        game = StartGame();
        ASSERT_EQ(game->PlayerProfiles.size(), 1u);
        EXPECT_EQ(game->PlayerProfiles[0]->AccountSettings->Description, change);
    }
}

TEST_F(Life, SavesEverythingBeforeItsClockEnds)
{
    const CMwNodRef<CLoggingGame> game = StartGame();
    SetCurrentProfile(*game, CreatePlayerProfile(*game, u"Ann").Get());
    game->Game.Profile->AccountSettings->Description = u"new";
    const auto endClock = [&] {
        Program.Core->SetFixedStep(false);
        // Moves the clock by just what is left of its longest run, so that the next frame reaches
        // the end.
        Program.Core->Timer.AdvanceBy(kLongestRunMs - Program.Core->Timer.NowMs);
        Program.Frame();
    };
    // The statement runs in a child process, which shuts its game down and exits. The game in this
    // process is untouched, so the new description can only have reached the disk through the
    // child. The file is read before Shutdown below, which saves too.
    EXPECT_EXIT(endClock(), testing::ExitedWithCode(2), "");
    const std::string file = Program.Disk.Read("user/Config/ann.Profile.Kvz");
    EXPECT_EQ(LoadFile<CGamePlayerProfile>({ file.begin(), file.end() })->AccountSettings->Description, u"new");
    game->Shutdown();
}

TEST_F(Life, ReleasesUnusedPacksWhileTheMenusAreOpen)
{
    const CMwNodRef<CLoggingGame> game = StartGame();
    Program.Frames(10);
    EXPECT_EQ(game->LightUpdates, 0u);
    const CMwNodRef<CGameMenu> menu = NewMenu("FrameMain:");
    game->ShowMenu(menu.Get(), false);
    Program.Core->SetFixedStep(true, 100);
    // The first frame with the open menu comes one step of 100 ms from now.
    const u32 start = Program.Core->GetComputerTime() + 100;
    Program.Frames(600);
    // 600 frames of 100 ms cover start to start + 59900, so a full update every 15000 ms happens
    // four times. The other 596 frames make light updates. Comparing the whole list also shows
    // that there was no full update before the menu opened.
    EXPECT_EQ(game->FullUpdates, (std::vector{ start, start + 15000, start + 30000, start + 45000 }));
    EXPECT_EQ(game->LightUpdates, 596u);
    game->HideMenu(menu.Get(), false);
    Program.Frame();
    EXPECT_EQ(game->LightUpdates, 596u);
}

TEST_F(Life, TakesMenusAvatarAndMusicFromItsResources)
{
    CSystemFids& data = *CSystemEngine::s_Instance->GetDataFolder();
    const auto save = [&](const char16_t* path, CMwNod& nod) {
        EXPECT_TRUE(CSystemArchiveNod::SaveNodToFile(path, nod, &data));
        return data.GetFidByPath(path);
    };
    const CMwNodRef<CGameResources> resources = new CGameResources;
    resources->MenusFid = save(u"Menus.Menu.Kvz", *NewMenu("FrameMain:"));
    resources->DialogsFid = save(u"Dialogs.Menu.Kvz", *NewMenu("FrameDialog:"));
    resources->BasicDialogsFid = resources->SystemDialogsFid = save(u"Basic.Menu.Kvz", *NewMenu("FrameMessage:"));
    resources->DefaultAvatarBitmapFid = save(u"Avatar.Texture.Kvz", *CMwNodRef<CPlugBitmap>(new CPlugBitmap));
    resources->EmptyChallengeCustomMusicFid = data.GetOrCreateFidByPath(u"Empty.ogg");
    // The second run shows that a new game can load the same resources after the first has
    // released them in Shutdown.
    for (int run = 0; run < 2; ++run) {
        const CMwNodRef<CLoggingGame> game = new CLoggingGame;
        Program.SetDevicesAndConfig(*game);
        // Resources and menus must be set before Start, which loads the interface and binds the
        // named members of the menus.
        game->SetResources(resources.Get());
        game->Menus = new CGameCtnMenusDrovaSphere;
        game->Start();
        EXPECT_TRUE(CurrentGame().DefaultAvatar);
        EXPECT_EQ(CurrentGame().PlaceholderMusic.Get(), resources->EmptyChallengeCustomMusicFid.Fid.Get());
        EXPECT_TRUE(game->Menus->FindPage("FrameMain") && game->Menus->FindDialog("FrameDialog"));
        EXPECT_TRUE(game->Menus->FindSystemDialog("FrameMessage"));
        EXPECT_TRUE(game->BasicDialogs->FindDialogFrame("FrameMessage"));
        game->Shutdown();
        EXPECT_FALSE(CurrentGame().DefaultAvatar || CurrentGame().PlaceholderMusic);
    }
}

TEST_F(Life, ToolsOnTheSameMachineCanConnect)
{
    const CMwNodRef<CLoggingGame> game = StartGame();
    CNetIPC* const listener = game->RemoteControl->GetListener();
    ASSERT_TRUE(listener);
    bool hasCome = false;
    listener->OnConnection = [&](SRpcUser&, bool isClosed) { hasCome |= !isClosed; };
    u16 port = 0;
    CNetTcpUnconnectedClientSocket socket;
    ASSERT_TRUE(socket.Open(true, &port, { kLoopbackAddress }));
    const CNetTcpConnectedSocket tool = socket.Connect({ kLoopbackAddress, u16(listener->Port) });
    for (int i = 0; i < 1000 && !hasCome; ++i) Program.Frame();
    EXPECT_TRUE(hasCome);
    // The handler refers to the local hasCome, which is destroyed before the game, so it must be
    // removed here.
    listener->OnConnection = nullptr;
}
