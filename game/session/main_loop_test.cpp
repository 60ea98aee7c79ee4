#include "core/commands/frame_moments.h"
#include "core/log.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/profile.h"
#include "game/session/play/chat.h"
#include "game/session/server_lists.h"
#include "game/session/tools/votes.h"
#include "tests/menus.h"
#include "tests/messages.h"
#include "tests/net_machines.h"
#include "tests/web_server.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace {

// A network whose main loop needs no game: its steps only let some frames pass, and it leaves the game after two
// rounds.
class CScriptedNetwork : public CGameCtnNetwork {
public:
    using CGameCtnNetwork::CGameCtnNetwork;

    CMwRoutineOf<SMenuChoice> MainLoop_Menus() override
    {
        co_await NextFrame();
        SMenuChoice choice;
        if (!Choices.empty()) {
            choice = Choices.back();
            Choices.pop_back();
        }
        co_return choice;
    }
    CMwRoutineOf<SSetUp> MainLoop_SetUp() override
    {
        co_await NextFrame();
        co_return SSetUp();
    }
    CMwRoutineOf<ENext> MainLoop_RoundPrepare(bool) override
    {
        co_await NextFrame();
        co_return ENext::GoOn;
    }
    CMwRoutineOf<ENext> MainLoop_PlayRound() override
    {
        for (u32 i = 0; i < RoundFrames; ++i) co_await NextFrame();
        co_return ENext::GoOn;
    }
    CMwRoutineOf<ENext> MainLoop_RoundEnd() override
    {
        co_await NextFrame();
        co_return ++RoundEnds == 2 ? ENext::Leave : ENext::GoOn;
    }
    CMwRoutine MainLoop_Clean() override
    {
        co_await NextFrame();
        ++Cleans;
        co_await CGameCtnNetwork::MainLoop_Clean();
    }

    std::vector<SMenuChoice> Choices; // what the player chooses in the menus, the last choice first
    u32 RoundFrames = 1;
    int RoundEnds = 0, Cleans = 0;
};
using CPlayer = CNetMachine<CScriptedNetwork>;
struct GameMainLoopScreen : ControlScene {};

} // namespace

TEST(GameMainLoop, DestroyedLoopStillEndsRoundAndCleansUp)
{
    CLogCapture log;
    bool isOver = false;
    for (int waits = 0; !isOver; ++waits) {
        SCOPED_TRACE(waits);
        CPlayer player("host");
        player->Choices = { { .Action = CGameNetwork::EMenuAction::Host } };
        std::vector<u32> states;
        bool hasHosted = false;
        CMwRoutine loop = player.Do([&] { return player->MainLoop(); });
        for (int i = 0; i <= waits && !isOver; ++i) {
            player.Frame();
            isOver = !player.Do([&] { return loop.Resume(); });
            if (states.empty() || states.back() != player->LocalPlayer->State)
                states.push_back(player->LocalPlayer->State);
            hasHosted |= player->IsHosting;
        }
        player.Do([&] { loop = {}; });
        const auto rounds = std::ranges::count(states, u32(kNetRoundStart));
        EXPECT_EQ(player->RoundEnds, isOver ? rounds : std::max<long>(rounds, 1));
        EXPECT_EQ(player->Cleans, int(hasHosted));
        if (!isOver) continue;
        const std::vector<u32> expected = { 0x100, 0x200, 0x400, 0x800, 0x1000, 0x400, 0x800, 0x1000, 0x100 };
        EXPECT_EQ(states, expected);
        EXPECT_EQ(player->ServerInfo->ChallengeSequenceNumber, player->LocalPlayer->ChallengeSequenceNumber);
    }
}

// A guest joins the host, and both play. Whenever the game ends, no dialog stays on the guest's screen.
TEST_F(GameMainLoopScreen, ShowsNoDialogAfterTheLoopIsDestroyed)
{
    CLogCapture log;
    bool hasPlayed = false;
    for (int waits = 0; !hasPlayed; waits += 3) {
        ASSERT_LT(waits, 600);
        SCOPED_TRACE(waits);
        CTestMenuContext context;
        const CMwNodRef<CGameDialogs> dialogs(new CGameDialogs);
        dialogs->MenuContext = &context;
        dialogs->Dialogs = NewMenu(R"(
            FrameMessage: Label LabelMessage, Button ButtonOk
            FrameWaitMessage: Label LabelMessage, UiRange Progress, Button ButtonAbort)");
        CPlayer host("host"), guest("ada");
        guest.Game.Dialogs = dialogs.Get();
        host->RoundFrames = guest->RoundFrames = 1000;
        // The host has joined a server with 30 players before. Its own server must not seem full because of this
        // number.
        static_cast<CGameCtnNetServerInfo&>(*host->ServerInfo).Places.Players = 30;
        host->Choices = { { .Action = CGameNetwork::EMenuAction::Host } };
        CMwRoutine hostLoop = host.Do([&] { return host->MainLoop(); });
        for (int i = 0; i < 10; ++i) {
            host.Frame();
            host.Do([&] { hostLoop.Resume(); });
        }
        const CMwNodRef<CGameNetServerInfo> server = guest->CreateServerInfo();
        server->SetAddress(host->Server->Info->LocalTcp);
        server->UpdateServerInfo();
        guest->Choices = { { .Action = CGameNetwork::EMenuAction::Join, .Server = server } };
        CMwRoutine loop = guest.Do([&] { return guest->MainLoop(); });
        for (int i = 0; i <= waits; ++i) {
            host.Frame();
            host.Do([&] { hostLoop.Resume(); });
            guest.Frame();
            guest.Do([&] { loop.Resume(); });
        }
        hasPlayed = guest->LocalPlayer->State == kNetPlaying;
        guest.Do([&] { loop = {}; });
        EXPECT_FALSE(dialogs->IsDialogShown());
        host.Do([&] { hostLoop = {}; });
    }
}

// The web server that has the black list is slow. After half a minute, the game's server starts without the list, which
// counts as soon as it comes.
TEST(GameMainLoop, ServersStartBeforeALateBlackList)
{
    CNetTcpUnconnectedServerSocket silent;
    u16 port = 0;
    ASSERT_TRUE(silent.Open(true, &port, { kLoopbackAddress }));
    silent.Listen(1);
    CLogCapture log;
    CPlayer player("host", true);
    player->Settings.BlackListUrl = "http://127.0.0.1:" + std::to_string(port) + "/list";
    player->Choices = { { .Action = CGameNetwork::EMenuAction::Host } };
    CMwRoutine loop = player.Do([&] { return player->MainLoop(); });
    u32 seconds = 0;
    for (; player->LocalPlayer->State != kNetRoundStart; ++seconds) {
        ASSERT_LT(seconds, 100u);
        player.Frame(1000);
        player.Do([&] { loop.Resume(); });
    }
    EXPECT_GE(seconds, 30u);
    EXPECT_LE(seconds, 35u);
    CNetTcpConnectedSocket request;
    SSockAddr peer;
    ASSERT_TRUE(silent.Accept(true, &request, &peer));
    const std::string answer = WebAnswer("200 OK", "<blacklist><player><login>bob</login></player></blacklist>");
    request.Send({ reinterpret_cast<const u8*>(answer.data()), answer.size() });
    for (int i = 0; i < 100 && log.Text.find("...OK") == log.Text.npos; ++i) player.Frame(10);
    EXPECT_TRUE(player->Lists->Black.Has("bob"));
    player.Do([&] { loop = {}; });
}

// The player chooses a server of another title. The loop ends, so that the application can change the title. If the
// title is still another one after that, the player is told so.
TEST(GameMainLoop, JoiningSwitchesTheTitleAtMostOnce)
{
    CLogCapture log;
    CPlayer player("ada");
    const CMwNodRef<CGameNetServerInfo> server = player->CreateServerInfo();
    server->TitleIdName = "Other";
    player->Choices = { { .Action = CGameNetwork::EMenuAction::Join, .Server = server } };
    const auto run = [&] {
        CMwRoutine loop = player.Do([&] { return player->MainLoop(); });
        for (int frames = 0; player.Do([&] { return loop.Resume(); }); ++frames) {
            player.Frame();
            if (frames == 100) return false;
        }
        return true;
    };
    ASSERT_TRUE(run());
    EXPECT_TRUE(player->PendingJoin);
    ASSERT_TRUE(run());
    EXPECT_FALSE(player->PendingJoin);
    EXPECT_NE(log.Text.find("Wrong title."), log.Text.npos);
    EXPECT_EQ(player->RoundEnds, 0) << "there was none";
}

namespace {

// One player hosts a game, and the other one joins it from the menus.
struct SHostAndGuest {
    explicit SHostAndGuest(bool isServer = false)
    {
        Host.Game.IsDedicatedServer = isServer;
        Host->RoundFrames = Guest->RoundFrames = 1000;
        Host->Choices = { { .Action = CGameNetwork::EMenuAction::Host } };
        m_HostLoop = Host.Do([&] { return Host->MainLoop(); });
        for (int i = 0; i < 10; ++i) Step();
        const CMwNodRef<CGameNetServerInfo> server = Guest->CreateServerInfo();
        server->SetAddress(Host->Server->Info->LocalTcp);
        server->UpdateServerInfo();
        Guest->Choices = { { .Action = CGameNetwork::EMenuAction::Join, .Server = server } };
    }
    ~SHostAndGuest()
    {
        Guest.Do([&] { m_GuestLoop = {}; });
        Host.Do([&] { m_HostLoop = {}; });
    }
    void Join(u32 state = kNetPlaying)
    {
        m_GuestLoop = Guest.Do([&] { return Guest->MainLoop(); });
        ASSERT_TRUE(StepUntil([&] { return Guest->LocalPlayer->State == state; }));
    }
    void Step()
    {
        StepHost();
        StepGuest();
    }
    void StepHost()
    {
        Host.Frame();
        Host.Do([&] { m_HostLoop.Resume(); });
    }
    void StepGuest(u32 ms = 10)
    {
        Guest.Frame(ms);
        Guest.Do([&] { m_GuestLoop.Resume(); });
    }
    template <class F> bool StepUntil(F isTrue)
    {
        for (int i = 0; i < 2000 && !isTrue(); ++i) Step();
        return isTrue();
    }
    CGameNetPlayerInfo* FindGuest() { return FindPlayerInfoByLogin(*Host, "ada"); }
    // Messages to the guest are shown in `Dialogs` from now on. Otherwise, they are only written to the log.
    void ShowMessages()
    {
        Dialogs->MenuContext = &m_Context;
        AddMessageFrame(*Dialogs);
        Guest.Game.Dialogs = Dialogs.Get();
    }

    CLogCapture Log;
    const CMwNodRef<CGameDialogs> Dialogs = new CGameDialogs;
    CPlayer Host{ "host" }, Guest{ "ada" };

private:
    CTestMenuContext m_Context;
    CMwRoutine m_HostLoop, m_GuestLoop;
};

} // namespace

// When a player leaves a server, the settings of the player's own server are as they were before, the clock starts
// anew, and the chat is empty.
TEST(GameMainLoop, LeavingAServerRestoresOwnSettingsAndClearsTheChat)
{
    SHostAndGuest game;
    auto& own = game.Guest->GetCtnServerInfo();
    own.ServerName = u"Mine";
    own.AllowDownload = true;
    game.Host.Do([&] {
        auto& server = game.Host->GetCtnServerInfo();
        server.ServerName = u"Hers";
        server.CallVoteEnabled = server.AllowDownload = false;
        server.IsWarmUp = server.IsTeamMode = true;
        server.UpgradeInfoLevel(EServerInfoUpdate::All);
    });
    ASSERT_NO_FATAL_FAILURE(game.Join());
    game.Host.Do([&] { SendChatMessage(*game.Host, { .Text = u"Hello" }); });
    const auto hasHeard = [&] { return !game.Guest->Chat.Lines.empty() && own.ServerName == u"Hers"; };
    ASSERT_TRUE(game.StepUntil(hasHeard));
    EXPECT_FALSE(own.CallVoteEnabled);
    const auto getTime = [&] { return game.Guest.Do([] { return CMwCmdBufferCore::s_Instance->GetGameTime(); }); };
    // A player's clock follows that of the server, but not if both run in one program, as here. So the test itself sets
    // the player's clock to the time of another server.
    game.Guest.Do([&] { CMwCmdBufferCore::s_Instance->InitSimulationSchedule(3600000); });
    game.Guest->Chat.Draft = u"What I wanted to s";

    game.Guest.Do([&] { LeaveServer(*game.Guest); });
    ASSERT_TRUE(game.StepUntil([&] { return !game.Guest->IsInNetworkGame; }));
    EXPECT_EQ(own.ServerName, u"Mine");
    EXPECT_TRUE(own.CallVoteEnabled && own.AllowDownload);
    EXPECT_FALSE(own.IsWarmUp || own.IsTeamMode);
    EXPECT_TRUE(game.Guest->Chat.Lines.empty() && game.Guest->Chat.Draft.empty());
    EXPECT_LT(getTime(), 60000u);
}

// Without accounts, copies of a computer have the same login. If a guest has the same login as the host, the guest
// plays under another one, and gets the own login back afterwards.
TEST(GameMainLoop, GuestWithTheHostsLoginPlaysUnderAnotherLogin)
{
    SHostAndGuest game;
    const CMwNodRef<CGamePlayerProfile> profile(new CGamePlayerProfile);
    game.Guest.Game.Profile = profile.Get();
    const auto getLogin = [&] { return game.Guest->LocalPlayer->GetLogin(); };
    const CFastString own = game.Guest.Do([&] { return profile->EnsureAccountSettings().GetLogin(); });
    for (auto* const machine : { &game.Host, &game.Guest })
        machine->Do([&] { (*machine)->LocalPlayer->SetLogin(own); });
    ASSERT_NO_FATAL_FAILURE(game.Join());
    EXPECT_NE(getLogin(), own);
    EXPECT_EQ(game.Host->PlayerInfos.size(), 2u);
    EXPECT_TRUE(game.Guest.Do([&] { return profile->AccountSettings->IsOwnLogin(getLogin()); }));
    game.Guest.Do([&] { LeaveServer(*game.Guest); });
    ASSERT_TRUE(game.StepUntil([&] { return !game.Guest->IsInNetworkGame; }));
    EXPECT_EQ(getLogin(), own);
    EXPECT_EQ(game.Guest.Do([&] { return profile->AccountSettings->GetLogin(); }), own);
}

// Only players on the guest list have places on this server. From a new address, such a player must type the server's
// password.
TEST(GameMainLoop, GuestListPlayerNeedsThePasswordFromANewAddress)
{
    SHostAndGuest game;
    game.Host->RoundFrames = 1'000'000;
    const CMwNodRef<CGamePlayerProfile> profile(new CGamePlayerProfile);
    game.Guest.Game.Profile = profile.Get();
    const CFastString own = game.Guest.Do([&] { return profile->EnsureAccountSettings().GetLogin(); });
    game.Guest.Do([&] { game.Guest->LocalPlayer->SetLogin(own); });
    CGameCtnNetServerInfo& server = game.Host->GetCtnServerInfo();
    server.Places.MaxPlayers = 0;
    game.Host->Lists->Guests.Add(own);
    CGameNetwork::SMenuChoice choice = game.Guest->Choices[0];
    const auto visit = [&](u8 place, const char* password) {
        game.Host->ServerInfo->SetPlayerPassword(password);
        game.Guest.Do([&] { EnableNetwork(*game.Guest, false); });
        game.Guest->Config.BindAddress = SockAddrFromOctets(127, 0, 0, place);
        choice.Password = password;
        game.Guest->Choices = { choice };
        game.Log.Text.clear();
        game.Join(kNetMenus);
        const auto isRefused = [&] { return game.Log.Text.find("There are too many players.") != CFastString::npos; };
        EXPECT_TRUE(game.StepUntil([&] { return isRefused() || game.Guest->LocalPlayer->State == kNetPlaying; }));
        const bool isIn = !isRefused();
        EXPECT_EQ(server.Places.Players, 1u) << "the host's: guests take none from others";
        if (isIn) game.Guest.Do([&] { LeaveServer(*game.Guest); });
        EXPECT_TRUE(game.StepUntil([&] { return !game.Guest->IsInNetworkGame; }));
        return isIn;
    };
    EXPECT_TRUE(visit(3, ""));
    EXPECT_FALSE(visit(4, "")) << "nothing tells that it is the same player";
    for (const u8 place : { 4, 5, 4 }) EXPECT_TRUE(visit(place, "secret")) << int(place);
}

// Outside of the Internet, nothing proves that somebody who comes from another address is the same player. So the
// player gets another login there, with or without an account, and can join all the same.
TEST(GameMainLoop, PlayerJoinsWithADifferentLoginFromEachAddress)
{
    SHostAndGuest game;
    game.Host->RoundFrames = 1'000'000;
    const CMwNodRef<CGamePlayerProfile> profile(new CGamePlayerProfile);
    game.Guest.Game.Profile = profile.Get();
    const auto getLogin = [&] { return game.Guest->LocalPlayer->GetLogin(); };
    const CGameNetwork::SMenuChoice choice = game.Guest->Choices[0];
    const auto visit = [&](u8 place) {
        game.Guest.Do([&] { EnableNetwork(*game.Guest, false); });
        game.Guest->Config.BindAddress = SockAddrFromOctets(127, 0, 0, place);
        game.Guest->Choices = { choice };
        game.Join();
        const CFastString login = getLogin();
        EXPECT_TRUE(FindPlayerInfoByLogin(*game.Host, login)) << int(place);
        game.Guest.Do([&] { LeaveServer(*game.Guest); });
        EXPECT_TRUE(game.StepUntil([&] { return !game.Guest->IsInNetworkGame; }));
        return login;
    };
    for (const CFastString own : { "the_bob", "bob_12345678" }) {
        game.Guest.Do([&] {
            profile->EnsureAccountSettings().OnlineLogin = own == "the_bob" ? own : "";
            game.Guest->LocalPlayer->SetLogin(own);
        });
        EXPECT_EQ(visit(3), own);
        const CFastString second = visit(4), third = visit(5);
        EXPECT_EQ(second.substr(0, second.rfind('.')), own);
        EXPECT_NE(second, own);
        EXPECT_NE(third, second);
        EXPECT_EQ(visit(4), second) << "with all that the mode knows of the player there";
        EXPECT_EQ(visit(3), own);
        EXPECT_EQ(getLogin(), own);
    }
}

TEST(GameMainLoop, DedicatedServerIsNotCountedAsAPerson)
{
    for (const bool isServer : { true, false }) {
        SHostAndGuest game(isServer);
        ASSERT_NO_FATAL_FAILURE(game.Join());
        for (const auto* const machine : { &game.Host, &game.Guest })
            EXPECT_EQ(std::ranges::count_if((*machine)->PlayerInfos, [](const auto& each) { return each->IsPerson(); }),
                      isServer ? 1 : 2);
    }
}

// A player who is sent away reads why, although the message and the end of the connection arrive together, in the
// middle of a frame.
TEST(GameMainLoop, KickedPlayerSeesTheReason)
{
    SHostAndGuest game;
    ASSERT_NO_FATAL_FAILURE(game.Join());
    struct SPoll {
        void Run() { CMwCmdBufferCore::s_Instance->HighFreqTick(0); }
    } poll;
    game.Guest.Do(
        [&] { CMwCmdBufferCore::s_Instance->GetBuffer(kMomentUpdate).AddFastCall(MwBind<&SPoll::Run>(poll)); });
    game.Host.Do([&] { KickPlayer(*game.Host, *game.FindGuest(), u"Too slow" + CFastStringInt(600, u'\u0416')); });
    const auto isTold = [&] { return game.Log.Text.find("Too slow") != CFastString::npos; };
    EXPECT_TRUE(game.StepUntil(isTold)) << game.Log.Text;
    EXPECT_FALSE(game.Guest->IsInNetworkGame);
}

TEST(GameMainLoop, GuestsWaitForAServerThatIsBusy)
{
    SHostAndGuest game;
    game.ShowMessages();
    ASSERT_NO_FATAL_FAILURE(game.Join(kNetSetUp));
    ASSERT_FALSE(IsPlaying(*game.Guest));
    // The datagrams of all guests who wait fill the server's buffer, so that the latest ones get lost.
    for (int i = 0; i < 1000; ++i) game.Guest->Client->QuerySessions(game.Host->Server->Info->LocalUdp);
    for (int i = 0; i < 600; ++i) game.StepGuest(100);
    EXPECT_TRUE(game.StepUntil([&] { return game.Guest->LocalPlayer->State == kNetPlaying; })) << game.Log.Text;
    EXPECT_TRUE(game.StepUntil([&] { return game.Guest->Client->GetMainConnection()->UdpOk; }));
    EXPECT_FALSE(game.Dialogs->IsDialogShown()) << "datagrams only came late";
}

// The guest's program stands still while it joins, so the server ends the connection. The guest then asks again.
TEST(GameMainLoop, GuestAsksToJoinAgainAfterItsProgramStalled)
{
    SHostAndGuest game;
    ASSERT_NO_FATAL_FAILURE(game.Join(kNetMenus));
    const auto hasAsked = [&] {
        const CNetConnection* const server = game.Guest->Client ? game.Guest->Client->GetMainConnection() : nullptr;
        return server && server->State == CNetConnection::Requested;
    };
    for (int i = 0; i < 100 && !hasAsked(); ++i) game.StepGuest();
    ASSERT_TRUE(hasAsked());
    for (const u32 ms : { 10u, 10u, g_NetSettings.HandshakeTimeout + 1, 10u }) game.Host.Frame(ms);
    game.StepGuest(20000);
    EXPECT_TRUE(game.StepUntil([&] { return game.Guest->LocalPlayer->State == kNetPlaying; })) << game.Log.Text;
}

// A player whose datagrams are lost plays by TCP alone. Datagrams are used as soon as they get through.
TEST(GameMainLoop, FallsBackToTcpWhileDatagramsAreLost)
{
    SHostAndGuest game;
    game.ShowMessages();
    game.Host->Server->Config.UseUdp = false; // the server receives no datagrams
    ASSERT_NO_FATAL_FAILURE(game.Join());
    EXPECT_NE(TakeMessage(*game.Dialogs).find("Falling back to TCP only."), std::string::npos);
    game.Host->Server->Config.UseUdp = true;
    const auto hasUdp = [&] {
        return game.Guest->Client->GetMainConnection()->UdpOk && game.Host->Server->Players.at(0)->Connection->UdpOk;
    };
    EXPECT_TRUE(game.StepUntil(hasUdp));
    EXPECT_EQ(game.Guest->LocalPlayer->State, kNetPlaying);
}

// The vote begins while the slow guest still plays the former map, and stays open when the guest comes to the next map.
TEST(GameMainLoop, VoteStaysOpenWhenASlowGuestReachesTheNextMap)
{
    SHostAndGuest game;
    ASSERT_NO_FATAL_FAILURE(game.Join());
    const auto isInSecondRound = [](const CPlayer& player) {
        const CGameNetPlayerInfo& local = *player->LocalPlayer;
        return local.ChallengeSequenceNumber == 2 && local.State == kNetPlaying;
    };
    game.Host->RoundFrames = 0;
    while (game.Host->RoundEnds == 0) game.StepHost();
    game.Host->RoundFrames = 1000;
    while (!isInSecondRound(game.Host)) game.StepHost();
    game.StepHost();
    const CFastString refusal = game.Host.Do([&] {
        return StartCallVote(*game.Host, { .Request = "<methodCall><methodName>NextMap</methodName></methodCall>" });
    });
    ASSERT_EQ(refusal, "");
    ASSERT_TRUE(game.StepUntil([&] { return game.Guest->CallVote.IsOpen; }));
    game.Guest->RoundFrames = 0;
    while (game.Guest->RoundEnds == 0) game.StepGuest();
    game.Guest->RoundFrames = 1000;
    ASSERT_TRUE(game.StepUntil([&] { return isInSecondRound(game.Guest); }));
    EXPECT_TRUE(game.Guest->CallVote.IsOpen);
}

TEST(GameMainLoop, NobodyWaitsForAServerThatIsGone)
{
    SHostAndGuest game;
    ASSERT_NO_FATAL_FAILURE(game.Join(kNetSetUp));
    ASSERT_FALSE(IsPlaying(*game.Guest));
    game.Host.Do([&] { DisconnectAllPlayers(*game.Host); });
    for (int i = 0; i < 100 && game.Guest->IsInNetworkGame; ++i) game.Step();
    EXPECT_FALSE(game.Guest->IsInNetworkGame);
}
