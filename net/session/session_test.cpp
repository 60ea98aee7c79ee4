/*
 * Plays servers and clients against each other over loopback sockets in one process, and checks
 * how connections begin, carry messages, meet their limits and end. The fixture owns the core, one
 * server and a list of clients. Its Run method moves the clock by a fixed step and then lets both
 * sides receive before they send, so that waits of many seconds pass quickly. The test server and
 * test client note what their callbacks report, and the tests compare these notes. A server must
 * be started before Join, which reads the server's ports.
 */
#include "core/commands/cmd_buffer_core.h"
#include "core/log.h"
#include "net/form/timed.h"
#include "net/session/client.h"
#include "net/session/server.h"
#include "net/socket/address.h"
#include "tests/fixtures.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace {

// Binds to loopback, so that the tests do not depend on the network of the machine. TcpPort and
// UdpPort keep their defaults. Tests that need a certain port set both in their own copy.
SNetSessionConfig LoopbackConfig(bool useUdp = true)
{
    SNetSessionConfig config;
    config.UseUdp = useUdp;
    config.P2PPort = 0;
    config.BindAddress = { kLoopbackAddress };
    return config;
}

// Notes the reason of each ended connection and counts pings. The tests change its behaviour by
// setting the public fields, also while it runs.
class CTestServer : public CNetServer {
public:
    CTestServer() : CNetServer("DrovaSphere", "3.3.0") {}
    // Ends the connections while the object is still a CTestServer. In the destructor of the base
    // class, virtual calls would no longer reach the overrides here, and Ends would already be
    // destroyed.
    ~CTestServer() override { DisconnectAll(); }

    using CNetServer::SendForm;
    std::vector<CFastString> Ends;
    u32 Pings = 0;
    // An empty text accepts each request. Any other text refuses it and is given as the answer.
    CFastString Refusal;
    // If set, any form that reaches HandleFormAtOnce ends all connections, not only a ping. Tests
    // therefore set it after the clients have joined.
    bool EndsWithPing = false;

protected:
    void OnDisconnected(SNetServerConnection&, const CFastString& reason) override { Ends.push_back(reason); }
    void HandleFormAtOnce(CNetNod& form, SNetServerConnection& client) override
    {
        Pings += form.IsKindOf(ClassIdOf<CNetFormPing>);
        CNetServer::HandleFormAtOnce(form, client);
        // This comes last, because neither the form nor the client may be used once all
        // connections have been ended.
        if (EndsWithPing) DisconnectAll();
    }
    bool CheckRequest(CNetConnection&, const CNetRequestData&, CFastString* answer) override
    {
        *answer = Refusal;
        return Refusal.empty();
    }
};

// Notes ended connections and found sessions, and can name another protocol version than the
// current one.
class CTestClient : public CNetClient {
public:
    explicit CTestClient(u32 version = CNetFormConnectionAdmin::kVersion)
        : CNetClient("DrovaSphere", "3.3.0"), Version(version)
    {
    }

    const u32 Version; // the version of the protocol that the client names in its request
    std::vector<CFastString> Ends, Sessions;
    bool PingsAtOnce = false;

protected:
    void OnConnected(CNetConnection& connection) override
    {
        CNetClient::OnConnected(connection);
        CNetFormPing ping;
        // Sends from within the callback, which is the earliest moment at which the client knows
        // that it is connected.
        if (PingsAtOnce) Send(ping, &connection);
    }
    // With the current version, the base class does all the work. For another version, the request
    // is built here by hand, because the version has to be replaced before the form is sent. The
    // state must then be set here too.
    void OnTcpConnected(CNetConnection& connection) override
    {
        if (Version == CNetFormConnectionAdmin::kVersion) return CNetClient::OnTcpConnected(connection);
        connection.State = CNetConnection::Requested;
        CNetFormConnectionAdmin request(ENetAdmin::Request);
        request.Version = Version;
        request.Request = connection.RequestData;
        Send(request, &connection);
    }
    void OnConnectionFailed(CNetConnection& connection, const CFastString& message) override
    {
        // Failed attempts and ended connections go to the same list, so a test can check with the
        // size of Ends that exactly one of them was reported.
        OnDisconnected(connection, message);
    }
    void OnDisconnected(CNetConnection& connection, const CFastString& message) override
    {
        EXPECT_EQ(GetMainConnection(), &connection) << "the game tells the server's end from others";
        Ends.push_back(message);
    }
    void OnSessionFound(CNetServerInfo& server, u32) override
    {
        Sessions.push_back(server.GameID + ' ' + SockAddrToString(server.RemoteTcp));
    }
};

// A server and its clients in one process, 10 ms a frame.
class NetSession : public testing::Test {
protected:
    NetSession()
    {
        Core->IsEnabled = true;
        Core->SetFixedStep(true, 10);
        Core->StartSimulation(true);
        Core->Frame();
    }

    // In a frame, both sides receive before either sends. What a client sends in frame 1 is thus
    // dispatched by the server in frame 2 at the earliest, and the answer reaches the client's
    // dispatch in frame 3. Clients that a test keeps outside Clients are not served here.
    void Run(int frames)
    {
        for (int i = 0; i < frames; ++i) {
            Core->Frame();
            for (const auto& client : Clients) client->ReceiveAndDispatch();
            if (Server) Server->ReceiveAndDispatch();
            for (const auto& client : Clients) client->SendAndMaintain();
            if (Server) Server->SendAndMaintain();
        }
    }
    // Runs up to 1,000 frames until `isDone` returns true, because packets may come late on a busy machine.
    template <class F> void RunUntil(F isDone)
    {
        // The condition is checked before each frame, so nothing runs if it already holds. Giving
        // up is silent: tests must check the condition again afterwards.
        for (int i = 0; i < 1000 && !isDone(); ++i) Run(1);
    }

    CTestServer& StartServer(bool useUdp = true)
    {
        // The assignment destroys an earlier server before the new one starts.
        Server = std::make_unique<CTestServer>();
        EXPECT_TRUE(Server->Start(false, LoopbackConfig(useUdp)));
        return *Server;
    }

    CTestClient& Join(bool useUdp = true, u32 version = CNetFormConnectionAdmin::kVersion,
                      u8 kind = CNetRequestData::kAnonymous)
    {
        Clients.push_back(std::make_unique<CTestClient>(version));
        // The reference stays valid when Clients grows, because the vector moves only the
        // pointers.
        CTestClient& client = *Clients.back();
        EXPECT_TRUE(client.Start(LoopbackConfig(useUdp)));
        auto request = std::make_shared<CNetRequestData>();
        request->Kind = kind;
        const CMwNodRef<CNetServerInfo> address(new CNetServerInfo);
        // Takes the ports that the server really got, so the server must have started
        // successfully.
        address->SetAddresses(kLoopbackAddress, Server->Info->LocalTcp.Port, Server->Info->LocalUdp.Port);
        client.Connect(*address, request, { .TestUdp = useUdp, .IsMain = true });
        return client;
    }

    // Members are destroyed in reverse order: first the clients, then the server, and the core
    // last. Keep Core in front, so that it outlives those that run on it.
    CMwNodRef<CMwCmdBufferCore> Core = CMwCmdBufferCore::CreateGlobal();
    std::unique_ptr<CTestServer> Server;
    std::vector<std::unique_ptr<CTestClient>> Clients;
};

// Returns 0 if there is no main connection, so that tests may ask at any time, also before
// connecting and after the end.
u32 StateOf(const CTestClient& client) { return client.GetMainConnection() ? client.GetMainConnection()->State : 0; }

} // namespace

TEST_F(NetSession, ClientsConnect)
{
    for (const bool useUdp : { true, false }) {
        SCOPED_TRACE(useUdp);
        StartServer(useUdp);
        for (int i = 0; i < 3; ++i) Join(useUdp);
        RunUntil([&] {
            return std::ranges::all_of(
                Clients, [](const auto& client) { return StateOf(*client) == CNetConnection::Connected; });
        });
        // The loop above waits only for the clients' side. The server may learn a little later
        // that a client is connected, so it gets 20 more frames.
        Run(20);
        ASSERT_EQ(Server->GetClients().size(), 3u);
        for (const auto& client : Server->GetClients()) EXPECT_EQ(client->Connection->State, CNetConnection::Connected);
        for (const auto& client : Clients) {
            ASSERT_EQ(StateOf(*client), CNetConnection::Connected);
            EXPECT_EQ(client->GetMainConnection()->UdpOk, useUdp);
        }
        Clients.front()->Disconnect();
        RunUntil([&] { return Server->GetClients().size() == 2; });
        EXPECT_EQ(Server->GetClients().size(), 2u);
        Server->DisconnectAll();
        const auto areGone = [&] {
            // The first client has left by itself, and the others are sent away by the server.
            // Each must hear of exactly one end, so the first must not get a second report from
            // DisconnectAll.
            return std::ranges::all_of(Clients, [](const auto& client) { return client->Ends.size() == 1; });
        };
        RunUntil(areGone);
        EXPECT_TRUE(areGone());
        // The next round counts the clients and looks at all of them, so it must begin with an
        // empty list.
        Clients.clear();
    }
}

// The answer to the client's UDP test comes while the client is busy for 5 s. Datagrams must be used all the same.
TEST_F(NetSession, BusyClientStillPassesTheUdpTest)
{
    StartServer();
    const CTestClient& client = Join();
    // Returns whether the UDP test has begun. In a long frame, the client receives twice, so that the test can begin
    // and end in the same frame. The state is then already Connected.
    const auto hasBegunTest = [&] {
        return StateOf(client) == CNetConnection::Connected ||
               (StateOf(client) == CNetConnection::TestingUdp && client.GetMainConnection()->DisconnectDeadline != 0);
    };
    RunUntil(hasBegunTest);
    ASSERT_TRUE(hasBegunTest());
    // Only one frame has the long step. The ten short ones after it add just 100 ms for the rest
    // of the exchange.
    Core->SetFixedStep(true, 5000);
    Run(1);
    Core->SetFixedStep(true, 10);
    Run(10);
    ASSERT_EQ(StateOf(client), CNetConnection::Connected);
    EXPECT_TRUE(client.GetMainConnection()->UdpOk);
}

TEST_F(NetSession, ServerRefusesAClientWithAReason)
{
    // Set before the client joins, so that CheckRequest finds it when the request arrives.
    StartServer().Refusal = "Full.";
    const CTestClient& client = Join();
    Run(10);
    EXPECT_EQ(client.Ends, std::vector<CFastString>{ "Full." });
    // The client hears the reason first. The server needs some more frames until the connection
    // has left its list.
    Run(10);
    EXPECT_TRUE(Server->GetClients().empty());
}

TEST_F(NetSession, FailedConnectionReportsItsAddressAndError)
{
    // The port is copied here, because the server that chose it is destroyed in the next line.
    // Nothing listens there afterwards, so connecting must fail.
    const SSockAddr address = { kLoopbackAddress, StartServer().Info->LocalTcp.Port };
    Server = nullptr;
    CTestClient client;
    ASSERT_TRUE(client.Start(LoopbackConfig()));
    const CMwNodRef<CNetServerInfo> info(new CNetServerInfo);
    info->RemoteTcp = info->RemoteUdp = address;
    client.Connect(*info, std::make_shared<CNetRequestData>(), { .TestUdp = true, .IsMain = true });
    // This client is not in Clients, so Run does not serve it and the loop calls SendAndMaintain
    // itself. ReceiveAndDispatch is not called: the failure must be reported without it.
    for (int i = 0; i < 5; ++i) {
        Run(1);
        client.SendAndMaintain();
    }
    EXPECT_EQ(client.Ends, std::vector<CFastString>{ "Connection to " + SockAddrToString(address) +
                                                     " failed or disconnected from server (10061)" });
}

TEST_F(NetSession, OldProgramsAreToldToUpgrade)
{
    StartServer();
    // Version 8 makes CTestClient build the request itself. The server's answer then arrives as
    // the reason of the end.
    const CTestClient& client = Join(true, 8);
    Run(20);
    EXPECT_EQ(client.Ends, std::vector<CFastString>{ "Please upgrade your application." });
}

TEST_F(NetSession, ServerDisconnectsClientsThatSendNoRequest)
{
    StartServer();
    // A bare TCP socket without a client on top, so nothing answers for it. It has to stay open
    // during the whole test, or the server would see a closed connection instead of a silent one.
    CNetTcpUnconnectedClientSocket socket;
    u16 port = 0;
    // Open stores the chosen port in `port`, which is part of the expected message below.
    ASSERT_TRUE(socket.Open(true, &port, { kLoopbackAddress }));
    const CNetTcpConnectedSocket silent = socket.Connect({ kLoopbackAddress, Server->Info->LocalTcp.Port });
    Run(5);
    ASSERT_EQ(Server->GetClients().size(), 1u);
    const SNetServerConnectionRef client = Server->GetClients().front();
    // Together with the 5 frames above, 1,495 frames of 10 ms make 14.95 s, and the server must
    // still be waiting. The frame of 200 ms then leads to 15.15 s, where it must have given up.
    Run(1490);
    EXPECT_EQ(client->Connection->State, CNetConnection::Greeting);
    Core->SetFixedStep(true, 200);
    Core->Frame();
    // The server's own methods are not called between the long frame and the check, so the overdue
    // connection must be noticed in the frame or in this tick.
    MwHighFreqTick(0);
    EXPECT_EQ(client->Connection->DisconnectReason,
              "Connection from 127.0.0.1:" + std::to_string(port) + " disconnected from client (10904)");
    Run(50);
    EXPECT_TRUE(Server->GetClients().empty());
}

TEST_F(NetSession, ClientGivesUpOnAServerThatDoesNotAnswer)
{
    StartServer();
    const CTestClient& client = Join();
    // The server stays alive with its sockets open, but Run no longer finds it in the fixture. The
    // client can connect by TCP, and then waits in vain.
    const std::unique_ptr<CTestServer> silent = std::move(Server);
    Run(5);
    EXPECT_EQ(StateOf(client), CNetConnection::Requested);
    Core->SetFixedStep(true, 1000);
    // After 58 s the client must still wait, and after 63 s it must have given up.
    Run(58);
    EXPECT_TRUE(client.Ends.empty());
    Run(5);
    EXPECT_EQ(client.Ends, std::vector<CFastString>{ "Server is unreachable." });
}

TEST_F(NetSession, QueryFindsOnlyServersOfTheSameGame)
{
    StartServer();
    CTestClient client, other;
    // Must be changed before the query, which the server compares with its own game.
    other.Info.GameID = "DrovaSphere2";
    const SSockAddr address = { kLoopbackAddress, Server->Info->LocalUdp.Port };
    for (CTestClient* seeker : { &client, &other }) {
        ASSERT_TRUE(seeker->Start(LoopbackConfig()));
        seeker->QuerySessions(address);
    }
    // The condition also does work: both seekers are outside Clients, so they receive here, once
    // before each frame. Only the first one can end the wait, because the other must find nothing.
    RunUntil([&] {
        client.ReceiveAndDispatch();
        other.ReceiveAndDispatch();
        return !client.Sessions.empty();
    });
    // The session text contains the TCP address, while `address` has the UDP port. They are equal
    // because the server takes the same number for both.
    EXPECT_EQ(client.Sessions, std::vector<CFastString>{ "DrovaSphere " + SockAddrToString(address) });
    EXPECT_TRUE(other.Sessions.empty());
}

TEST_F(NetSession, ServerTakesTheSameFreePortForTcpAndUdp)
{
    CNetTcpUnconnectedServerSocket taken;
    u16 port = 0;
    // Occupies a free TCP port until the end of the test.
    ASSERT_TRUE(taken.Open(true, &port, { kLoopbackAddress }));
    SNetSessionConfig config = LoopbackConfig();
    config.TcpPort = config.UdpPort = port;
    {
        CTestServer server;
        // With false as the first argument, the server may move on to a higher port. If 50000 is
        // taken, it may get 50001, and must then use it for TCP and UDP alike.
        ASSERT_TRUE(server.Start(false, config));
        EXPECT_GT(server.Info->LocalTcp.Port, port);
        EXPECT_EQ(server.Info->LocalUdp.Port, server.Info->LocalTcp.Port);
    }
    CLogCapture log;
    CTestServer server;
    // With true, only the given port will do, so the start must fail and say why in the log.
    EXPECT_FALSE(server.Start(true, config));
    EXPECT_EQ(log.Text, "TCP initialization failed. (port already in use)\n");
}

TEST_F(NetSession, PortIsFreeAgainAfterTheServerStops)
{
    StartServer();
    Join();
    // Lets the client connect first, so that the port is tested after it has carried a connection.
    Run(20);
    SNetSessionConfig config = LoopbackConfig();
    config.TcpPort = config.UdpPort = Server->Info->LocalTcp.Port;
    Server = nullptr;
    CTestServer next;
    EXPECT_TRUE(next.Start(true, config));
    // The same object must be able to start again on its old port, not just a new one.
    next.DisconnectAll();
    EXPECT_TRUE(next.Start(true, config));
    EXPECT_EQ(next.Info->LocalTcp.Port, config.TcpPort);
}

// Rubbish reaches the server from a stranger, and from a player's own address among the player's good messages.
TEST_F(NetSession, GoodMessagesArriveAmongBadOnes)
{
    CLogCapture log;
    StartServer();
    CTestClient& client = Join();
    // The second client gets no ConnectionId. The forged UDP test below has none either, but must not count as this
    // client's.
    Join(true, CNetFormConnectionAdmin::kVersion, CNetRequestData::kGameIdentity);
    Run(400);
    std::vector<SSockAddr> addresses;
    // The addresses as the server sees them. They are compared at the end, because a forged packet
    // must not redirect a player's connection.
    for (const auto& known : Server->GetClients()) addresses.push_back(known->Connection->GetPeerAddress());
    ASSERT_EQ(addresses.size(), 2u);

    CNetUDP stranger;
    u16 port = 0;
    ASSERT_TRUE(stranger.Open(&port, { kLoopbackAddress }));
    const SSockAddr server = { kLoopbackAddress, Server->Info->LocalUdp.Port };
    CNetFormConnectionAdmin test(ENetAdmin::UdpTest);
    // A UDP test in a correct packet, but built without a connection.
    const FNetPacket forged = CNetForm::BuildPackets(*CNetForm::Encode(test, LoopbackConfig()), nullptr, false)[0];
    FNetPacket damaged = forged;
    // Flips a single bit, so that the packet keeps its length and nearly all of its content.
    damaged[100] ^= 1;
    // Contains an empty packet, packets of 1, 1,401 and 3,000 bytes, the forged one, its damaged
    // copy, and one of two bytes.
    const std::vector<FNetPacket> bad = { {},     FNetPacket(1), FNetPacket(1401), FNetPacket(3000, 0x80),
                                          forged, damaged,       { 0x80, 3 } };
    constexpr u32 kPings = 300;
    // Starts from zero, so that only the pings of the loop below count.
    Server->Pings = 0;
    for (u32 i = 0; i < kPings; ++i) {
        for (const FNetPacket& packet : bad) {
            stranger.SendTo(server, packet);
            // Uses the client's own socket, so that the bad packet has the same sender address as
            // the good ones.
            client.Udp.SendTo(server, packet);
        }
        CNetFormPing ping;
        ASSERT_TRUE(client.Send(ping));
        // Four rounds put up to 4 * 7 * 2 = 56 bad packets on the way. Running a frame after so
        // few keeps the queues short, because datagrams may be lost when a queue is full.
        if (i % 4 == 0) Run(1);
    }
    RunUntil([&] { return Server->Pings == kPings; });
    // Leaves time for surplus pings. Without it, a ping that is handled twice could go unnoticed.
    Run(50);
    EXPECT_EQ(Server->Pings, kPings);
    for (size_t i = 0; i < addresses.size(); ++i)
        EXPECT_EQ(Server->GetClients()[i]->Connection->GetPeerAddress(), addresses[i]);
    EXPECT_EQ(log.Text, "");
}

TEST_F(NetSession, RemoteCallsAreAnswered)
{
    StartServer();
    CTestClient& client = Join();
    std::vector<CFastString> answers;
    client.OnRemoteAnswer = [&](u32 id, bool isSuccess, const CFastString& text) {
        // Keeps the start of long texts only. The expected ones all fit into 40 characters.
        answers.push_back(std::to_string(id) + (isSuccess ? " " : " failed: ") + text.substr(0, 40));
    };
    Run(20);
    // Waits until there are as many answers as the id says. The ids must therefore count up from
    // 1, and each call must get one answer.
    const auto call = [&](u32 id, const char* text) {
        client.CallRpc(id, text);
        RunUntil([&] { return answers.size() == id; });
    };
    call(1, "<call/>");
    // For "long", the handler succeeds with 2 << 20 = 2,097,152 characters. The client must still
    // hear of a failure, because the answer is too long to send.
    Server->OnRemoteCall = [](SNetServerConnection&, const CFastString& request, CFastString* response) {
        *response = request == "long" ? CFastString(2 << 20, 'x') : "re: " + request;
        return true;
    };
    call(2, "<call/>");
    call(3, "long");
    CLogCapture log;
    // The literal is in two parts because "\x01b" would be read as the single character 0x1B. The
    // control character must vanish on the way, so that "ab" arrives, and nothing may be logged.
    Server->OnRemoteCall = [](SNetServerConnection&, const CFastString&, CFastString* response) {
        *response = "a\x01"
                    "b";
        return true;
    };
    call(4, "<call/>");
    EXPECT_EQ(log.Text, "");
    // No frame runs after this call. Disconnect itself must report the open call as failed, or its
    // caller would wait forever.
    client.CallRpc(5, "<call/>");
    client.Disconnect();
    EXPECT_EQ(answers, (std::vector<CFastString>{ "1 failed: Remote calls are not available.", "2 re: <call/>",
                                                  "3 failed: Answer too long.", "4 ab", "5 failed: Disconnected" }));
}

TEST_F(NetSession, ServerMayDisconnectAllWhileHandlingAMessage)
{
    StartServer();
    for (int i = 0; i < 3; ++i) Join();
    Run(20);
    // Set only now, because otherwise the first form that is handled while joining would end
    // everything.
    Server->EndsWithPing = true;
    for (const auto& client : Clients) {
        CNetFormPing byUdp, byTcp(false, true);
        client->Send(byTcp);
        client->Send(byUdp);
        client->CallRpc(1, "<call/>");
        // Sends at once without running a frame, so that messages of all three clients by both
        // channels lie ready when the server begins to receive.
        client->SendAndMaintain();
    }
    // The first handled form ends all connections while others still wait. The server must get
    // through its loops although the clients vanish beneath it.
    Server->ReceiveAndDispatch();
    EXPECT_TRUE(Server->GetClients().empty());
    Run(10);
    for (const auto& client : Clients) EXPECT_EQ(client->Ends.size(), 1u);
}

TEST_F(NetSession, OnSentCallbackMayDisconnectTheClient)
{
    StartServer();
    Join();
    Run(20);
    CNetFormConnectionAdmin notice(ENetAdmin::Value);
    std::vector<int> heard;
    // The callback owns a vector and reads it after ending its own connection. If the connection
    // destroyed the callback while it runs, `own` would be gone by then.
    const auto end = [&, own = std::vector{ 1, 2, 3 }](u32, ENetChannel) {
        Server->DisconnectAll();
        heard = own;
    };
    // Queues three messages with a copy of the callback each, so that others are still waiting
    // when the first callback ends the connection.
    for (int i = 0; i < 3; ++i) Server->GetClients().front()->Connection->Send(notice, end);
    Server->SendAndMaintain();
    EXPECT_TRUE(Server->GetClients().empty());
    EXPECT_EQ(heard.size(), 3u);
}

// A client reports by TCP that its UDP test has succeeded. Its first datagram may overtake this report. The server then
// ignores the datagram, and keeps the client.
TEST_F(NetSession, ClientsMaySendAsSoonAsTheyAreConnected)
{
    StartServer();
    CTestClient& client = Join();
    // Set after Join but before the first frame, so it is in place when OnConnected comes.
    client.PingsAtOnce = true;
    Run(20);
    EXPECT_EQ(StateOf(client), CNetConnection::Connected);
    EXPECT_TRUE(Server->Ends.empty());
}

TEST_F(NetSession, ReceiveBudgetLimitsAFloodingClient)
{
    StartServer();
    CTestClient& client = Join();
    Run(20);
    std::vector<u8> frames;
    // 100,000 times six bytes make 600,000 bytes.
    for (u32 i = 0; i < 100000; ++i) frames.insert(frames.end(), { 2, 0, 0, 0, 0, 0 });
    u32 sent = 0;
    while (const u32 count = client.GetMainConnection()->Tcp.Send(frames)) sent += count;
    // Without clearly more data than the budget, the limit below would hold by itself and prove
    // nothing.
    ASSERT_GT(sent, 2 * CNetConnection::kReceiveBudget);
    MwHighFreqTick(0);
    // One tick may exceed the budget slightly, so 1,000 bytes are allowed on top.
    EXPECT_LE(Member<u32>(*Server, "TCPReceivingDataRate"), CNetConnection::kReceiveBudget + 1000);
}

TEST_F(NetSession, ClientSendingOnlyInvalidMessagesIsDisconnected)
{
    StartServer();
    CTestClient& client = Join();
    Run(20);
    std::vector<u8> frames;
    for (u32 i = 0; i < 100; ++i) frames.insert(frames.end(), { 2, 0, 0, 0, 0, 0 });
    // The same six bytes as in the test above, but only 600 bytes in all. The content must cause
    // the end here, not the amount.
    client.GetMainConnection()->Tcp.Send(frames);
    Run(10);
    EXPECT_EQ(Server->Ends.size(), 1u);
}

TEST_F(NetSession, LimitsPendingConnectionsPerAddressAndInTotal)
{
    StartServer();
    std::vector<CNetTcpConnectedSocket> silent;
    // Connects from 127.0.0.`address`, so that the server sees different senders on one machine.
    // The sockets stay in `silent`, because a closed one would no longer be pending.
    const auto connect = [&](u8 address) {
        CNetTcpUnconnectedClientSocket socket;
        u16 port = 0;
        ASSERT_TRUE(socket.Open(true, &port, SockAddrFromOctets(127, 0, 0, address)));
        silent.push_back(socket.Connect({ kLoopbackAddress, Server->Info->LocalTcp.Port }));
        // Lets the server accept now and then, before too many connections wait in the queue of
        // the system.
        if (silent.size() % 50 == 0) Run(1);
    };
    for (u32 i = 0; i < 2 * g_NetSettings.MaxPendingOfAddress; ++i) connect(2);
    RunUntil([&] { return Server->GetClients().size() == g_NetSettings.MaxPendingOfAddress; });
    // The wait above ends as soon as the limit is reached. Five more frames show that the other
    // half of the attempts does not push the count beyond it.
    Run(5);
    EXPECT_EQ(Server->GetClients().size(), g_NetSettings.MaxPendingOfAddress);
    const CTestClient& client = Join();
    RunUntil([&] { return StateOf(client) == CNetConnection::Connected; });
    EXPECT_EQ(StateOf(client), CNetConnection::Connected);
    for (u8 address = 3; address < 10; ++address)
        for (u32 i = 0; i < g_NetSettings.MaxPendingOfAddress; ++i) connect(address);
    RunUntil([&] { return Server->GetClients().size() == g_NetSettings.MaxPending + 1; });
    Run(5);
    // The one more is the client that is connected: it no longer counts as pending.
    EXPECT_EQ(Server->GetClients().size(), g_NetSettings.MaxPending + 1);
}

TEST_F(NetSession, ClientThatNeverReadsAnswersIsDisconnected)
{
    StartServer();
    CTestClient& client = Join();
    Run(20);
    Server->OnRemoteCall = [](SNetServerConnection&, const CFastString&, CFastString* response) {
        response->assign(CNetFormRpcCall::kMaxText, 'x');
        return true;
    };
    // Sets the limit to 8,388,608 bytes for this test. The setting is global, so it is restored
    // below, and no ASSERT may return in between.
    const u32 limit = std::exchange(g_NetSettings.MaxUnsentBytes, 0x800000);
    for (u32 i = 0; i < 20 && Server->Ends.empty(); ++i) {
        client.CallRpc(i, "<call/>");
        // Sends the call without letting the client receive, so the answers pile up on the
        // server's side. The loop ends early once the server has given up.
        client.FlushConnection(*client.GetMainConnection(), 4096);
        Server->ReceiveAndDispatch();
        Server->SendAndMaintain();
    }
    g_NetSettings.MaxUnsentBytes = limit;
    EXPECT_EQ(Server->Ends.size(), 1u);
}

TEST_F(NetSession, ConnectionsMayOutliveTheirOwner)
{
    StartServer();
    Join();
    Run(20);
    // These references keep both connections alive after the server and the client are destroyed.
    // The connections must then have let go of their owners' UDP port.
    const CMwNodRef<CNetConnection> ofServer = Server->GetClients().front()->Connection,
                                    ofClient(Clients.front()->GetMainConnection());
    Server = nullptr;
    Clients.clear();
    for (const CMwNodRef<CNetConnection>& connection : { ofServer, ofClient })
        EXPECT_EQ(Member<u32>(*connection, "UDPPort"), 0u);
}

// The game is told of ended connections only in its frames, also if they end between two frames.
TEST_F(NetSession, DisconnectionsAreReportedOnlyInFrames)
{
    StartServer();
    for (int i = 0; i < 3; ++i) Join();
    Run(20);
    Server->EndsWithPing = true;
    CNetFormPing ping;
    Clients.front()->Send(ping);
    // Runs between frames. Even if the ping is handled here and ends all connections, the reports
    // have to wait for the next frame.
    MwHighFreqTick(0);
    EXPECT_TRUE(Server->Ends.empty());
    Run(10);
    EXPECT_EQ(Server->Ends.size(), 3u);
    EXPECT_TRUE(Server->GetClients().empty());
}

// While a map loads, no frame handles what players send. The server then receives only a limited amount, and the rest
// waits at the player's computer.
TEST_F(NetSession, ServerLimitsTheBytesOfUnhandledMessages)
{
    constexpr u32 kCalls = 8;
    StartServer();
    CTestClient& client = Join();
    Run(20);
    u32 answers = 0;
    // Counts failures too. No OnRemoteCall is set, so the calls are answered, but not with
    // success.
    client.OnRemoteAnswer = [&](u32, bool, const CFastString&) { ++answers; };
    for (u32 i = 0; i < kCalls; ++i) client.CallRpc(i, CFastString(1000000, 'x'));
    const SNetServerConnectionRef player = Server->GetClients().front();
    for (int i = 0; i < 100; ++i) MwHighFreqTick(0);
    // The limit may be passed by one whole call: 1,000,000 characters of text and up to 1,000
    // bytes around them.
    EXPECT_LE(player->Connection->UnhandledBytes, CNetConnection::kMaxUnhandledBytes + 1001000);
    // Shows that much data has really arrived. If nothing had, the upper limit would hold as well.
    EXPECT_GT(player->Connection->UnhandledBytes, CNetConnection::kMaxUnhandledBytes / 2);
    for (int i = 0; i < 1000 && answers < kCalls; ++i) Run(1);
    // What was held back must not be lost: once frames run again, all eight calls are answered.
    EXPECT_EQ(answers, kCalls);
}

TEST_F(NetSession, OnlyTheMainConnectionUpdatesTimeSync)
{
    StartServer();
    CTestClient& client = Join();
    Run(20);
    CNetFormPing ping(false, true);
    client.Send(ping);
    Run(5);
    EXPECT_GE(client.TimeSync.HumanPing, 0);
    EXPECT_EQ(client.TimeSync.LatestSynchronization, 0u) << "it is the clock of this process";
    const u32 seen = client.TimeSync.LatestReception;
    const CMwNodRef<CNetServerInfo> address(new CNetServerInfo);
    address->SetAddresses(kLoopbackAddress, Server->Info->LocalTcp.Port, Server->Info->LocalUdp.Port);
    // IsMain is not set, so the first connection remains the main one.
    CNetConnection& second = client.Connect(*address, nullptr); // connects without a request
    Run(20);
    ASSERT_EQ(second.State, CNetConnection::Connected);
    client.Send(ping, &second);
    Run(5);
    // Proves that the ping arrived by the second connection. Otherwise the unchanged time below
    // would mean nothing.
    EXPECT_EQ(second.Traffic.FormsIn.Total, 1u);
    EXPECT_EQ(client.TimeSync.LatestReception, seen);
}
