/*
 * Drives the join path of the game through MainLoop_Menus and checks which messages, requests and
 * waiting times come out of it. Most cases share a fixture with one online player on the loopback
 * interface, whose master server is a local web server with canned answers. A case sets
 * Network->Command, runs the menus until they end, and then looks at the recorded messages and
 * requests. The measurement of the round trip needs two machines instead, a host and a guest,
 * whose frames the test advances by hand. Several cases build on what earlier steps have left
 * behind, so the order of their steps matters.
 */
#include "game/session/rounds/joining.h"

#include "core/log.h"
#include "core/text/encode.h"
#include "game/application/pending_action.h"
#include "game/application/pending_actions.h"
#include "game/session/role.h"
#include "game/session/rounds/screen_interfaces.h"
#include "game/session/visit.h"
#include "tests/net_machines.h"
#include "tests/web_game.h"

#include <algorithm>
#include <array>
#include <numeric>

namespace {

// A player who is online, but has not opened the menus for network games yet.
class NetJoining : public CWebGame {
protected:
    NetJoining()
    {
        // Both ports lead to the local web server, so that requests to the master server end in
        // Server, where the cases set the answers and read what was asked.
        Online->ServerNonSecurePort = Online->ServerSecurePort = Server.Web.Port;
        Online->AddServer("127.0.0.1", "/online_game");
        Online->SetServer("127.0.0.1", "/online_game");
        Online->SetCredentials("bob", "secret", "", "");
        Online->IsEnabled = Online->IsConnected = Online->IsPlayingOnline = true;
        App->Game.MasterServer = Online.Get();
        Dialogs->Dialogs = NewMenu(R"(
            FrameMessage: Label LabelMessage, Button ButtonOk
            FrameAskString: Label LabelMessage, Entry Entry, Button ButtonOk, Button ButtonCancel
            FrameAskYesNo: Label LabelMessage, Button ButtonYes, Button ButtonNo)");
        // Port 0 lets the system choose free ports, so that test runs side by side do not collide.
        Network->Config.TcpPort = Network->Config.UdpPort = Network->Config.P2PPort = 0;
        Network->Config.BindAddress = { kLoopbackAddress };
        Network->InitNetwork(nullptr, 0);
        const CMwNodRef<CGamePlayerInfo> player(new CGamePlayerInfo);
        player->SetLogin("bob");
        SetLocalPlayer(*Network, player.Get());
        // Throws because a constructor cannot use the ASSERT macros, which return from the
        // function.
        if (!EnableNetwork(*Network, true)) throw std::runtime_error("no port is free");
    }
    ~NetJoining() override { Network->ShutdownNetwork(); }

    CGameNetwork::SMenuChoice Choose(const SGameServerRequest& command,
                                     std::vector<const char*> buttons = { "ButtonOk" })
    {
        Network->Command = command;
        return CWebGame::Run(Network->MainLoop_Menus(), buttons);
    }

    // Must be declared before Network, whose initializer already uses Online. Members are created
    // in the order of their declaration.
    const CMwNodRef<CGameCtnMasterServer> Online = new CGameCtnMasterServer;
    const CMwNodRef<CGameCtnNetwork> Network = new CGameCtnNetwork(Online.Get(), App.Get());
};

} // namespace

TEST_F(NetJoining, ServerNamesAreLookedUpAtTheMasterServer)
{
    Server.Answers["Search"] = Server.Answers["Find"] = "<c><n>0</n></c>";
    EXPECT_EQ(Choose({ .Server = "##bestserver##", .SkipsRoleQuestion = false }).Action,
              CGameNetwork::EMenuAction::Quit);
    EXPECT_EQ(Server.TakeRequestNames(), std::vector<std::string>{ "Search" });
    EXPECT_EQ(GetMessage(), "No server available...");
    EXPECT_TRUE(Network->LocalPlayer->PlaysOnInternet) << "the player's avatar counts";
    // None of these is a valid address: a port ends at 65535, and a part of an IPv4 address at
    // 255. So each text is looked up as a server's name.
    for (const char* name : { "1.2.3.4:70000", "1.2.3.256", "Rock" }) {
        EXPECT_EQ(Choose({ .Server = name }).Action, CGameNetwork::EMenuAction::Quit);
        const auto asked = Server.TakeRequests();
        ASSERT_EQ(asked.size(), 1u) << name;
        EXPECT_EQ(asked[0].Name, "Find");
        EXPECT_NE(asked[0].Body.find("<ns>" + std::string(name)), std::string::npos) << asked[0].Body;
        EXPECT_EQ(GetMessage(), "Cannot join server...");
    }
}

TEST_F(NetJoining, GivesUpServersThatAcceptNoConnection)
{
    CNetTcpUnconnectedServerSocket silent;
    u16 port = 0;
    ASSERT_TRUE(silent.Open(true, &port, { kLoopbackAddress }));
    silent.Listen(0);
    std::array<CNetTcpConnectedSocket, 2> others; // these sockets fill the server's queue, so that it accepts no other
    for (CNetTcpConnectedSocket& other : others) {
        CNetTcpUnconnectedClientSocket socket;
        u16 any = 0;
        ASSERT_TRUE(socket.Open(true, &any, { kLoopbackAddress }));
        other = socket.Connect({ kLoopbackAddress, port });
    }
    const u32 start = Core->Timer.NowMs;
    Choose({ .Server = "127.0.0.1:" + std::to_string(port) });
    // This is kPatience in MeasureServer. No connection comes about, so the longer wait for a
    // server that is loading a map does not begin.
    EXPECT_NEAR(Core->Timer.NowMs - start, 5000, 100);
    EXPECT_EQ(Messages, std::vector<std::string>{ "Could not contact server." });
    EXPECT_FALSE(Dialogs->IsDialogShown());
}

// Hanging servers still take connections, but never answer. A tool's request gives up after a while.
TEST_F(NetJoining, JoinRequestOfAToolEndsIfTheServerNeverAnswers)
{
    CNetTcpUnconnectedServerSocket hanging;
    u16 port = 0;
    ASSERT_TRUE(hanging.Open(true, &port, { kLoopbackAddress }));
    // Here the queue has room, so the system completes the connection although nobody accepts it.
    // To the joining player, this looks like a server that is busy loading a map.
    hanging.Listen(5);
    const SGameServerRequest command{ .Kind = SGameServerRequest::Join,
                                      .Server = "127.0.0.1:" + std::to_string(port),
                                      .IsOfTool = true };
    const u32 start = Core->Timer.NowMs;
    Choose(command);
    // 5000 ms of kPatience, then 60000 ms of kLongestLoad. The second limit counts because
    // IsOfTool is set; a player who can cancel would wait without limit.
    EXPECT_NEAR(Core->Timer.NowMs - start, 65000, 200);
    EXPECT_EQ(Messages, std::vector<std::string>{ "Could not contact server." });

    CMwRoutine contacting;
    const auto contact = [&] {
        Network->Command = command;
        // The session is a parameter and not a capture, because parameters are copied into the
        // routine's frame, while the closure is gone after this statement.
        contacting = [](CMwNodRef<CGameCtnNetwork> network) -> CMwRoutine {
            co_await network->MainLoop_Menus();
        }(Network);
    };
    // Returns true if the routine is still waiting after 600 frames, and false as soon as it has
    // ended.
    const auto run = [&] {
        for (int i = 0; i < 600; ++i) {
            if (!contacting.Resume()) return false;
            Frame();
        }
        return true;
    };
    contact();
    ASSERT_TRUE(run());
    App->PendingDrovaCodeActions.push_back({ .Kind = SGamePendingAction::AddFavourite }); // the player clicks a link
    ASSERT_TRUE(run()) << "that can wait";
    EXPECT_EQ(RequestNetworkGameForTool(*App, { .Kind = SGameServerRequest::Start }), "");
    EXPECT_FALSE(run());
    // Clears both leftovers, so that nothing but the action added below can interrupt the second
    // attempt.
    App->ServerRequest = {};
    App->PendingDrovaCodeActions.clear();
    contact();
    ASSERT_TRUE(run());
    // as if the player had opened a map on the desktop
    App->PendingDrovaCodeActions.push_back({ .Kind = SGamePendingAction::PlayDownloadedMap });
    EXPECT_FALSE(run());
    App->PendingDrovaCodeActions.clear();
}

// Only players who know the password get the address of a hidden server. A dedicated server does not ask for another
// password.
TEST_F(NetJoining, HiddenServersWantAPassword)
{
    Server.Answers["CheckServerPassword"] = "<e><v>7</v><m>Wrong</m></e>";
    const CMwNodRef<CGameNetServerInfo> hidden = Network->CreateServerInfo();
    hidden->SetAddress({ 0xFFFFFFFF });
    hidden->NetHostName = "rock";
    // The command has no password, so the player is asked before anything is sent. Cancelling
    // there sends no request, which the count of requests below also proves.
    Choose({ .SkipsRoleQuestion = false, .Found = hidden }, { "ButtonCancel" });
    EXPECT_EQ(Messages, std::vector<std::string>{ "Please enter the password:\nServer: $<rock$>" });
    Messages.clear();
    // With a password given, the first question is skipped and the master server is asked at once.
    // Its error leaves the address hidden, which leads to the question whether to retry.
    const SGameServerRequest command{ .Password = "guess", .SkipsRoleQuestion = false, .Found = hidden };
    EXPECT_EQ(Choose(command, { "ButtonNo", "ButtonOk" }).Action, CGameNetwork::EMenuAction::Quit);
    ASSERT_EQ(Messages.size(), 1u);
    EXPECT_TRUE(Messages[0].starts_with("An error occurred:\n")) << Messages[0];
    const auto asked = Server.TakeRequests();
    ASSERT_EQ(asked.size(), 1u);
    EXPECT_NE(asked[0].Body.find("<l>rock</l><pw>guess</pw>"), std::string::npos) << asked[0].Body;

    App->Game.IsDedicatedServer = true;
    EXPECT_EQ(Choose(command).Action, CGameNetwork::EMenuAction::Quit);
    EXPECT_EQ(Server.TakeRequestNames().size(), 1u);
    // Still the one message from before: the dedicated server has asked the master server once,
    // and then given up without a question.
    EXPECT_EQ(Messages.size(), 1u);

    // Has to come last, because the answer gives `hidden` a real address. Later attempts would no
    // longer ask for a password.
    Server.Answers["CheckServerPassword"] = "<c><a>127.0.0.1:9</a></c>";
    Choose(command);
    EXPECT_EQ(hidden->Address.Port, 9u);
}

// Friends follow the player to the server of this login. Those of other services may be long, and have an "@".
TEST_F(NetJoining, FriendsLearnTheLoginOfTheServer)
{
    for (const char* login : { "rock", "anna.maria.schmidt@othernet" }) {
        const CMwNodRef<CGameNetServerInfo> server = Network->CreateServerInfo();
        server->NetHostName = login;
        EXPECT_EQ(CGameVisit(*Network, *server).ServerLogin, login);
    }
}

// The master server's list of banned content is known before the game. Without this list, the game starts all the same.
TEST_F(NetJoining, BannedContentIsKnownBeforeTheGame)
{
    const CFastString list = "AAAA\n";
    const SSha256 digest = ComputeSha256(list);
    const CFastString checksum = BytesToHex({ reinterpret_cast<const char*>(digest.data()), digest.size() });
    Network->Downloads = Downloads;
    Server.Files["/banned"] = list;
    // The missing file comes first, because both passes share Online, and a list that is already
    // known could hide the failed download.
    for (const bool isThere : { false, true }) {
        Server.Answers["GetBannedCryptedChecksumsList"] =
            "<c><d><i><u>" + GetUrl(isThere ? "/banned" : "/nothing") + "</u><h>" + checksum + "</h></i></d></c>";
        CWebGame::Run(Network->MainLoop_SetUp());
        EXPECT_EQ(Online->KnowsBannedChecksums, isThere);
        EXPECT_EQ(Online->IsTokenUsed("AAAA"), isThere);
    }
    const std::string told = "Ladder disabled.\nYou won't be able to play in official mode.";
    EXPECT_EQ(Messages, std::vector<std::string>(2, told));
}

TEST(NetRoundTrip, IsTheMeanOfSomeSamples)
{
    CNetMachine<> host("host"), guest("ada");
    host.Host();
    guest.Enable();
    const CMwNodRef<CGameNetServerInfo> server = guest->CreateServerInfo();
    server->SetAddress(host->Server->Info->LocalTcp);
    server->UpdateServerInfo();
    static_cast<CGameCtnNetServerInfo&>(*server).IsFavourite = true;
    // the host does nothing in the first `busyFrames` frames
    const auto join = [&](u32 longestFrame = 10, int busyFrames = 0) {
        guest->Command = { .Found = server };
        CGameNetwork::SMenuChoice choice;
        // The routine writes its result through a pointer to `choice`, which is declared first and
        // therefore outlives it.
        CMwRoutine routine = guest.Do([&] {
            return [](CMwNodRef<CGameCtnNetwork> session, CGameNetwork::SMenuChoice* out) -> CMwRoutine {
                *out = co_await session->MainLoop_Menus();
            }(&*guest, &choice);
        });
        // The host gets one frame of 30 ms for every three guest frames of 10 ms, which keeps both
        // clocks in step. The limit of 1000 frames ends the loop if the routine hangs.
        for (int i = 0; i < 1000 && guest.Do([&] { return routine.Resume(); }); ++i) {
            guest.Frame(i == 2 ? longestFrame : i < busyFrames ? 100 : 10);
            if (i >= busyFrames && i % 3 == 0) host.Frame(30);
        }
        return choice;
    };
    EXPECT_EQ(join().Server, server);
    const std::vector<u32> trips = guest->Browser->RoundTrips;
    EXPECT_TRUE(guest->GetCtnServerInfo().IsFavourite);
    // MeasureServer stops at kMaxSamples.
    ASSERT_EQ(trips.size(), 6u);
    // Both sides divide integers, so the mean is rounded down: trips that add up to 65 ms give 10
    // ms.
    EXPECT_EQ(server->RoundTrip, std::accumulate(trips.begin(), trips.end(), 0u) / 6);
    // PrepareJoining drops its contact with the server when it has measured. These frames let the
    // host notice that, so that no client remains from the mere measurement.
    for (int i = 0; i < 10; ++i) {
        guest.Frame();
        host.Frame();
    }
    EXPECT_TRUE(host->Server->GetClients().empty());

    // A single frame of 10000 ms is longer than kPatience, yet it must not count as silence of the
    // server.
    EXPECT_EQ(join(10000).Server, server) << "who stood still himself has not waited";

    // 600 frames of 100 ms make 60 s, far beyond kPatience. The guest keeps waiting because it is
    // connected, and has no time limit because it is neither a tool's request nor a dedicated
    // server.
    EXPECT_EQ(join(10, 600).Server, server) << "who loads a map for a minute is there";

    host.Do([&] { SetHosting(*host, false); });
    EXPECT_FALSE(join().Server) << "a player who is back in the menus still hears others";
}

// A routine that is destroyed at any of its waits leaves nothing on the screen.
TEST_F(NetJoining, LeavesNoDialogWhenItsRoutineIsDestroyed)
{
    // The error never gives `hidden` an address, so each new routine takes the same way, through
    // the verification to the question whether to retry.
    Server.Answers["CheckServerPassword"] = "<e><v>7</v><m>Wrong</m></e>";
    const CMwNodRef<CGameNetServerInfo> hidden = Network->CreateServerInfo();
    hidden->SetAddress({ 0xFFFFFFFF });
    AbortAtEachWait([&] {
        Network->Command = { .Password = "guess", .SkipsRoleQuestion = false, .Found = hidden };
        return [](CMwNodRef<CGameCtnNetwork> network) -> CMwRoutine { co_await network->MainLoop_Menus(); }(Network);
    });
}
