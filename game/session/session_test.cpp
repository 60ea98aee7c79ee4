#include "core/log.h"
#include "game/session/file_transfer.h"
#include "game/session/messages/admin_form.h"
#include "game/session/messages/ctn_form.h"
#include "game/session/messages/tunnel_form.h"
#include "game/session/sending.h"
#include "game/session/server_lists.h"
#include "net/transfer/form.h"
#include "system/config/config.h"
#include "tests/net_machines.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <set>

namespace {

using CMachine = CNetMachine<>;

class GameSession : public testing::Test {
protected:
    GameSession() { Host.Host(); }

    CMachine& Add(const CFastString& login) { return *Clients.emplace_back(std::make_unique<CMachine>(login)); }
    CMachine& Join(const CFastString& login, EGameRole role = EGameRole::Player, const CFastString& password = {})
    {
        CMachine& client = Add(login);
        client.Join(Host, role, password);
        return client;
    }
    // Connects a client to the host. Without `request`, the client does not become a player.
    CMwNodRef<CNetConnection> Connect(CMachine& client, std::shared_ptr<CNetRequestData> request = nullptr)
    {
        client.Enable();
        return client.Do([&] {
            const CMwNodRef<CNetServerInfo> server(new CNetServerInfo);
            const SSockAddr& address = Host->Server->Info->LocalTcp;
            server->SetAddresses(address.Ip, address.Port, address.Port);
            const bool isMain = request && request->Kind != CNetRequestData::kGameIdentity;
            return CMwNodRef(&client->Client->Connect(*server, std::move(request), { .IsMain = isMain }));
        });
    }
    void Run(int frames)
    {
        while (frames--) {
            Host.Frame();
            for (const auto& client : Clients) client->Frame();
        }
    }
    static u8 IdOf(const CMachine& machine) { return machine->LocalPlayer->GetPlayerId(); }
    CGameNetPlayerInfo* OnHost(const CMachine& machine) { return FindPlayerInfoById(*Host, IdOf(machine)); }

    CMachine Host{ "host" };
    std::vector<std::unique_ptr<CMachine>> Clients;
};

} // namespace

TEST(GameSessions, AllMachinesListTheSamePlayers)
{
    CMachine host("host");
    host.Do([&] {
        const CMwNodRef<CSystemConfig> config(new CSystemConfig);
        host->ApplySystemConfig(*config);
        host->Config.TcpPort = host->Config.UdpPort = host->Config.P2PPort = 0;
        host->Config.BindAddress = { kLoopbackAddress };
    });
    host.Host(8, 8);
    CMachine clients[] = { CMachine("ada"), CMachine("bob"), CMachine("eve") };
    u8 id = 20;
    for (CMachine& client : clients) {
        client.Join(host);
        for (int i = 0; i < 10; ++i) {
            host.Frame();
            client.Frame();
        }
        EXPECT_EQ(client->LocalPlayer->GetPlayerId(), id--);
    }
    for (int i = 0; i < 100; ++i) {
        host.Frame();
        for (CMachine& client : clients) client.Frame();
    }
    using FPlayers = std::vector<std::pair<u8, CFastString>>;
    const FPlayers all = { { 0, "host" }, { 18, "eve" }, { 19, "bob" }, { 20, "ada" } };
    EXPECT_EQ(host.ListPlayers(), all);
    for (CMachine& client : clients) {
        EXPECT_EQ(client.ListPlayers(), all);
        EXPECT_TRUE(client.Do([&] { return IsPlaying(*client); }));
    }
}

TEST_F(GameSession, LeavingPlayerDisappearsFromAllLists)
{
    CMachine &ada = Join("ada"), &bob = Join("bob");
    Run(100);
    const auto all = bob.ListPlayers();
    ASSERT_EQ(all.size(), 3u);
    ada.Do([&] { LeaveServer(*ada); });
    Run(10);
    EXPECT_EQ(Host.ListPlayers(), bob.ListPlayers());
    EXPECT_EQ(bob.ListPlayers().size(), 2u);
    EXPECT_EQ(ada.ListPlayers().size(), 1u);
    bob.Do([&] { EXPECT_TRUE(IsInGame(*bob)); });
    ada.Join(Host);
    Run(100);
    EXPECT_EQ(bob.ListPlayers(), all) << "she has her id again";
}

// Players may come back before their old connections end. If a line was cut, the server notices it a minute later.
TEST_F(GameSession, PlayerIdsAndLoginsAreUniqueOnAllMachines)
{
    constexpr int kSteps = 200, kLogins = 5;
    for (int i = 0; i < 8; ++i) Add("player" + std::to_string(i % kLogins));
    std::mt19937 random(1);
    CLogCapture log;
    for (int step = 0; step < kSteps; ++step) {
        CMachine& client = *Clients[random() % Clients.size()];
        if (random() % 3 == 0)
            client.Do([&] { LeaveServer(*client); });
        else
            client.Join(Host);
        Run(int(random() % 4));
        for (const CMachine* machine : [&] {
                 std::vector<const CMachine*> all{ &Host };
                 for (const auto& each : Clients) all.push_back(each.get());
                 return all;
             }()) {
            std::set<u8> ids;
            std::set<CFastString> logins;
            for (const auto& [id, login] : machine->ListPlayers()) {
                ASSERT_TRUE(ids.insert(id).second) << "step " << step << ": id " << int(id);
                ASSERT_TRUE(logins.insert(login).second) << "step " << step << ": " << login;
            }
        }
    }
    Run(200);
    std::set<CFastString> there;
    for (const auto& client : Clients)
        if (client->Do([&] { return IsInGame(**client); })) {
            EXPECT_EQ(client->ListPlayers(), Host.ListPlayers());
            there.insert((*client)->LocalPlayer->GetLogin());
        }
    EXPECT_EQ(there.size() + 1, Host.ListPlayers().size());
}

TEST_F(GameSession, SpectatorCannotDeclareItselfAPlayer)
{
    CMachine& ada = Join("ada", EGameRole::Spectator);
    Run(60);
    ada.Do([&] {
        ada->LocalPlayer->HasPlayerPlace = ada->LocalPlayer->IsReferee = true;
        ada->LocalPlayer->WishSpectator = false;
        SendLocalPlayerInfo(*ada, kPlayerAll);
    });
    Run(60);
    CGameNetPlayerInfo* const player = OnHost(ada);
    ASSERT_TRUE(player);
    EXPECT_FALSE(player->HasPlayerPlace);
    EXPECT_TRUE(player->WishSpectator);
    CLogCapture log;
    Host.Do([&] { EXPECT_TRUE(BanPlayer(*Host, *player, u"Rude")); });
    Run(10);
    EXPECT_EQ(ToUtf8(ada->ErrorText), "|notrad|You were banned.\n(Rude)");
    EXPECT_EQ(Host.ListPlayers().size(), 1u);
    ada.Join(Host);
    Run(10);
    EXPECT_EQ(ToUtf8(ada->ErrorText), "Could not connect: \nYour IP was banned from this server.");
}

// A player cannot hide from the others by sending a record of an unknown kind.
TEST_F(GameSession, PlayerCannotHideWithAnUnknownRecordKind)
{
    CMachine &ada = Join("ada"), &bob = Join("bob");
    for (int i = 0; i < 100 && !OnHost(bob); ++i) Run(1);
    bob.Do([&] {
        CGameNetFormAdmin form(CGameNetFormAdmin::PlayerInfos);
        CClassicArchive archive(form.Payload, CClassicArchive::Writes);
        u8 unknown = kPlayerAll + 1;
        DoFields(archive, IdOf(bob), unknown);
        bob->LocalPlayer->NetArchive(archive, unknown);
        bob->Client->Send(form);
    });
    Run(100);
    EXPECT_EQ(ada.ListPlayers(), Host.ListPlayers());
}

// The server refuses a login of blanks, because the record that the player sends next could turn it into the login of
// somebody else. It also refuses logins with markup, which would act in the pages of all players.
TEST_F(GameSession, InvalidLoginsAreRefused)
{
    for (const char* login : { " ", "\"/><script>main(){}</script>", "a&b", "a\nb", "$l[http://a]b", "other\xE2" }) {
        CMachine& ada = Add("ada");
        const auto request = std::make_shared<SGameRequestData>();
        request->Login = login;
        request->NetVersion = "392";
        request->ExeBuild = "v2012-12-20 (3.3.0)";
        Connect(ada, request);
        Run(10);
        EXPECT_EQ(ToUtf8(ada->ErrorText), "Could not connect: \nCorrupted login.") << login;
    }
}

TEST_F(GameSession, LeavingWhileJoiningShowsNoError)
{
    CMachine& ada = Join("ada");
    ada.Do([&] { LeaveServer(*ada); });
    EXPECT_EQ(ToUtf8(ada->ErrorText), "");
}

// The host also sends away players who are still joining.
TEST_F(GameSession, HostDisconnectsJoiningPlayersToo)
{
    CMachine &ada = Join("ada"), &bob = Add("bob");
    Run(60);
    bob.Join(Host);
    const auto isAccepted = [&] {
        const auto& clients = Host->Server->GetClients();
        return clients.size() == 2 && InfoOf(*clients.back()).PlayerId != SNetPlayerIdPool::kNone;
    };
    for (int i = 0; i < 100 && !isAccepted(); ++i) Run(1);
    ASSERT_EQ(Host->Server->Players.size(), 1u) << "the player's datagrams are still tested";
    Host.Do([&] { DisconnectAllPlayers(*Host); });
    Run(60);
    EXPECT_TRUE(Host->Server->Players.empty());
    for (CMachine* client : { &ada, &bob }) client->Do([&] { EXPECT_FALSE(IsInGame(**client)); });
}

// The referee joins and leaves before the host takes part in the round.
TEST_F(GameSession, RefereeListIsEmptyAfterTheRefereeLeaves)
{
    ++Host->ServerInfo->ChallengeSequenceNumber;
    Host->ServerInfo->SetRefereePassword("whistle");
    CMachine& ada = Join("ada", EGameRole::Referee, "whistle");
    Run(60);
    EXPECT_EQ(Host->RefereeIds, std::vector<u8>{ IdOf(ada) });
    ada.Do([&] { LeaveServer(*ada); });
    Run(60);
    EXPECT_TRUE(Host->RefereeIds.empty());
    EXPECT_EQ(Host->ServerInfo->RefereesCount, 0u);
}

TEST_F(GameSession, VersionsHaveToBeTheSame)
{
    const struct {
        const char *Game, *Version, *Reason;
    } clients[] = {
        { "DrovaSphere", "391", "Please upgrade: your exe version does not match the server version." },
        { "DrovaSphere", "393", "This server has not been upgraded to the current version." },
        { "TavokGame", "392", "This is a server for:DrovaSphere" },
    };
    for (const auto& [game, version, reason] : clients) {
        CMachine& client = Add("ada");
        client->GameName = game;
        client->GameVersion = version;
        client.Join(Host);
        Run(10);
        EXPECT_EQ(ToUtf8(client->ErrorText), CFastString("Could not connect: \n") + reason);
    }
}

// The records of many players may change at once. The other players get all changed records, in several messages.
TEST_F(GameSession, ManyChangedPlayerRecordsReachAllPlayers)
{
    CMachine &ada = Join("ada"), &bob = Join("bob");
    Run(60);
    Host.Do([&] {
        for (int i = 0; i < 200; ++i) {
            const CMwNodRef<CGamePlayerInfo> player(new CGamePlayerInfo);
            player->SetLogin("robot" + std::to_string(i));
            player->Description = CFastStringInt(1000, 'x');
            player->SetPlayerId(u8(30 + i));
            player->NetLevel = kPlayerAll;
            Host->PlayerInfos.push_back(player.Get());
        }
    });
    Run(60);
    EXPECT_EQ(ada.ListPlayers(), Host.ListPlayers());
    EXPECT_EQ(bob.ListPlayers(), Host.ListPlayers());
    EXPECT_EQ(Host.ListPlayers().size(), 203u);
}

// Servers also answer a program that is not a player.
TEST_F(GameSession, ServerAnswersQueriesFromNonPlayers)
{
    CMachine& seeker = Add("ada");
    seeker.Enable();
    u32 place = 0;
    seeker.Do([&] {
        place = seeker->Browser->AddServerAddress(Host->Server->Info->LocalTcp);
        seeker->Browser->QueryServer(*seeker->OnlineServers[place]);
    });
    CGameCtnNetServerInfo& asked = Host->GetCtnServerInfo();
    asked.SetServerName(u"Rock");
    asked.Comment = u"No crashing!";
    Run(10);
    const auto& server = static_cast<const CGameCtnNetServerInfo&>(*seeker->OnlineServers.at(place));
    EXPECT_TRUE(server.QuickInfoReceived);
    EXPECT_LT(server.RoundTrip, 200u);
    EXPECT_EQ(ToUtf8(server.ServerName), "Rock");
    EXPECT_EQ(ToUtf8(server.Comment), "No crashing!");
    EXPECT_EQ(Host.ListPlayers().size(), 1u);
    EXPECT_TRUE(Host->Server->GetClients().empty()) << "the question is answered";
}

TEST_F(GameSession, GameMessageFromANonPlayerEndsItsConnection)
{
    CMachine& stranger = Add("ada");
    const CMwNodRef<CNetConnection> connection = Connect(stranger);
    Run(10);
    ASSERT_EQ(connection->State, CNetConnection::Connected);
    stranger.Do([&] {
        CGameNetFormTunnel message;
        message.Sender = 0;
        stranger->Client->Send(message, connection.Get());
    });
    Run(10);
    EXPECT_NE(connection->State, CNetConnection::Connected);
    EXPECT_TRUE(Host->Server->GetClients().empty());
}

// A program that connects and asks for nothing is disconnected, because others may need the connection.
TEST_F(GameSession, ConnectionWithoutARequestTimesOut)
{
    CMachine& stranger = Add("ada");
    Connect(stranger);
    Run(10);
    EXPECT_EQ(Host->Server->GetClients().size(), 1u);
    Host.Frame(g_NetSettings.HandshakeTimeout + 1);
    Run(10);
    EXPECT_TRUE(Host->Server->GetClients().empty());
}

// Connections for file transfers may be silent for long. Even so, one stranger cannot take all connections of a server
// with them.
TEST_F(GameSession, OneAddressCannotTakeAllConnections)
{
    const u32 most = std::exchange(g_NetSettings.MaxPending, 20);
    CMachine &stranger = Add("eve"), &player = Add("ada"), &neighbour = Add("bob");
    player->Config.BindAddress = SockAddrFromOctets(127, 0, 0, 2);
    stranger->Config.BindAddress = neighbour->Config.BindAddress = SockAddrFromOctets(127, 0, 0, 3);
    const auto transfer = [&](CMachine& client) {
        auto request = std::make_shared<CNetRequestData>();
        request->Kind = CNetRequestData::kGameIdentity;
        const CMwNodRef<CNetConnection> connection = Connect(client, std::move(request));
        Run(5);
        return connection;
    };
    neighbour.Join(Host);
    Run(20);
    const CMwNodRef<CNetConnection> ofNeighbour = transfer(neighbour);
    neighbour.Do([&] {
        CNetFileTransferForm request(CNetFileTransferForm::Request);
        request.Address = neighbour->FileTransfer->Address;
        request.SenderKey = neighbour->FileTransfer->P2PKey;
        request.DestKey = Host->FileTransfer->P2PKey;
        neighbour->Client->Send(request, ofNeighbour.Get());
    });
    Run(5);
    for (u32 i = 0; i < 2 * g_NetSettings.MaxPending; ++i) transfer(stranger);
    EXPECT_EQ(Host->Server->GetClients().size(), g_NetSettings.MaxPending + 2);
    EXPECT_EQ(ofNeighbour->State, CNetConnection::Connected) << "somebody plays, and has the same address";
    const CMwNodRef<CNetConnection> first = transfer(player);
    for (int i = 0; i < 3; ++i) transfer(stranger);
    EXPECT_EQ(first->State, CNetConnection::Connected) << "only those of the stranger are lost";
    g_NetSettings.MaxPending = most;
}

// A player who connects but never sends a record is disconnected, because others may need the place.
TEST_F(GameSession, PlayerWhoSendsNoRecordIsDisconnected)
{
    CMachine& silent = Add("bob");
    const auto request = std::make_shared<SGameRequestData>();
    request->Login = "bob";
    request->NetVersion = "392";
    request->ExeBuild = "v2012-12-20 (3.3.0)";
    silent.Enable();
    const auto connect = [&] { silent->Client->Connect(*Host->Server->Info, request); };
    silent.Do(connect);
    Run(10);
    ASSERT_EQ(Host->Server->Players.size(), 1u);

    // A player who has sent a record is not sent away, even if the server's next frame comes very late.
    CMachine& ada = Join("ada");
    for (int i = 0; i < 100 && Host->Server->Players.size() < 2; ++i) Run(1);
    Host.Frame(g_NetSettings.HandshakeTimeout + 1);
    Run(10);
    EXPECT_TRUE(OnHost(ada));
    EXPECT_EQ(Host->Server->Players.size(), 1u);
    Host.Frame(g_NetSettings.HandshakeTimeout + 1);
    Run(10);
    EXPECT_TRUE(OnHost(ada));

    // A silent player who connects again and again loses the place each time.
    for (int i = 0; i < 20; ++i) {
        Host.Frame(g_NetSettings.HandshakeTimeout + 1);
        silent.Do(connect);
        Run(4);
    }
    EXPECT_EQ(Host->Server->Players.size(), 2u);
}

// A player who sends the same record 2,000 times loses the connection. Reading records takes time, and the server needs
// that for all players.
TEST_F(GameSession, PlayerWhoSendsTooManyRecordsIsDisconnected)
{
    CMachine& ada = Join("ada");
    for (int i = 0; i < 500 && Host->PlayerInfos.size() != 2; ++i) Run(1);
    const auto tell = [&](int times) {
        ada.Do([&] {
            while (times--) SendLocalPlayerInfo(*ada, kPlayerAll);
        });
        for (int i = 0; i < 500 && Host->PlayerInfos.size() == 2; ++i) Run(1);
        return Host->PlayerInfos.size();
    };
    EXPECT_EQ(tell(200), 2u) << "the server had loaded a map";
    EXPECT_EQ(tell(2000), 1u);
}

// A server tells the address that its computer has now, even if the program was started without a network, or in
// another one.
TEST(GameSessions, ServerTellsTheCurrentAddressOfItsComputer)
{
    CMachine host("ada");
    host->Config.BindAddress = {};
    host.Enable();
    const SSockAddr place = host->Server->Info->LocalTcp;
    host->Server->Info->SetAddresses(SockAddrFromOctets(198, 51, 100, 1).Ip, place.Port, place.Port);
    host.Host();
    EXPECT_EQ(host->ServerInfo->Address.Ip, place.Ip);
}

// The search asks all ports of a range. Two servers on one computer count as two.
TEST(GameSessions, LanSearchListsEachServerOnce)
{
    CMachine first("ada"), second("bob"), seeker("eve");
    first->Config.TcpPort = first->Config.UdpPort = 2352;
    second->Config.TcpPort = second->Config.UdpPort = 2358;
    first.Host();
    second.Host();
    seeker.Enable();
    const auto search = [&](u16 port) {
        seeker->Config.UdpPort = port;
        CMwRoutine asking = seeker.Do([&] { return seeker->Browser->FindServers({ kLoopbackAddress }); });
        int questions = 0;
        for (; seeker.Do([&] { return asking.Resume(); }); ++questions)
            for (CMachine* machine : { &first, &second, &seeker }) machine->Frame();
        return questions;
    };
    EXPECT_EQ(search(65530), 6);
    EXPECT_EQ(search(2350), 21);
    for (int i = 0; i < 10; ++i)
        for (CMachine* machine : { &first, &second, &seeker }) machine->Frame();
    std::set<u16> ports;
    for (const auto& server : seeker->OnlineServers) ports.insert(server->Address.Port);
    EXPECT_EQ(ports.size(), seeker->OnlineServers.size());
    EXPECT_TRUE(ports.contains(first->Server->Info->LocalTcp.Port));
    EXPECT_TRUE(ports.contains(second->Server->Info->LocalTcp.Port));

    // The player chooses a server, but another search runs before the player joins it. The server is still listed only
    // once.
    const CMwNodRef<CGameNetServerInfo> joined = seeker->OnlineServers[0].Get();
    const size_t count = seeker->OnlineServers.size();
    search(2350);
    seeker.Do([&] { seeker->Browser->QueryServer(*joined); });
    for (int i = 0; i < 10; ++i)
        for (CMachine* machine : { &first, &second, &seeker }) machine->Frame();
    EXPECT_TRUE(joined->QuickInfoReceived);
    EXPECT_EQ(seeker->OnlineServers.size(), count);

    // The server answers the search again, from another address of this computer. The entry that the player has chosen
    // stays, and still gets its details.
    const CMwNodRef<CGameNetServerInfo> chosen = seeker->OnlineServers[0].Get();
    chosen->QuickInfoReceived = false;
    seeker.Do([&] {
        CNetServerInfo answer;
        answer.RemoteTcp = { ListHostAddresses().front(), chosen->Address.Port };
        seeker->Browser->QueryServer(*chosen);
        seeker->Browser->AddLanServer(answer);
    });
    for (int i = 0; i < 10; ++i)
        for (CMachine* machine : { &first, &second, &seeker }) machine->Frame();
    EXPECT_TRUE(chosen->QuickInfoReceived);

    // A server on this computer is listed once, even if it answers at several of the computer's addresses. Each server
    // at another address is listed separately, even if the computers have the same name.
    seeker.Do([&] {
        const auto countWith = [&](u32 ip) {
            CNetServerInfo answer;
            answer.HostName = "desk";
            answer.RemoteTcp = { ip, 2399 };
            seeker->Browser->AddLanServer(answer);
            return std::ranges::count(seeker->OnlinePlayers, 2399, [](const auto& each) { return each->Address.Port; });
        };
        EXPECT_EQ(countWith(SockAddrFromOctets(127, 0, 0, 1).Ip), 1);
        EXPECT_EQ(countWith(ListHostAddresses().front()), 1);
        EXPECT_EQ(countWith(SockAddrFromOctets(198, 51, 100, 1).Ip), 2);
        EXPECT_EQ(countWith(SockAddrFromOctets(198, 51, 100, 2).Ip), 3);
    });

    CNetServerInfo late;
    late.RemoteTcp = { 0x0A000001, 2350 };
    const size_t known = seeker->OnlinePlayers.size();
    seeker.Frame(3001);
    seeker.Do([&] { seeker->Browser->AddLanServer(late); });
    EXPECT_EQ(seeker->OnlinePlayers.size(), known);
}
