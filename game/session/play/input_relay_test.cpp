#include "game/session/play/input_relay.h"

#include "game/players/input_source.h"
#include "game/players/player.h"
#include "game/session/drova_sphere_network.h"
#include "game/session/messages/playground_sync_form.h"
#include "game/session/messages/tunnel_form.h"
#include "game/session/sending.h"
#include "game/update_rates.h"
#include "tests/net_machines.h"

#include <gtest/gtest.h>

#include <map>

namespace {

constexpr u32 kSize = 2; // in bytes: one record, without its header

struct CSmallRecords : CGameInputRelay {
    using CGameInputRelay::CGameInputRelay;
    u32 GetRecordSize() const override { return kSize; }
    u32 GetCaptureSize() const override { return kSize; }
};

// The inputs of this player are the player's id, and a number that grows.
struct CTestPlayer : CGamePlayer, CGameInputSource {
    bool IsParticipating() const override { return true; }
    CGameInputSource* GetInputSource() override { return this; }

    bool IsActive() const override { return true; }
    bool HasNewInput() const override { return true; }
    u32 GetTime() const override { return CMwCmdBufferCore::s_Instance->GetGameTime(); }
    std::vector<u8> WriteRecord(u32) override { return { GetUser()->GetPlayerId(), ++Written }; }
    void OnRecordArrived(u32, std::span<const u8> record) override
    {
        EXPECT_EQ(record[0], GetUser()->GetPlayerId());
        ++Applied;
    }
    void ReplayRecord(u32 time, std::span<const u8>) override
    {
        EXPECT_GT(time, LastReplayed);
        LastReplayed = time;
        ++Replayed;
    }
    GmVec3 GetPosition() const override { return Position; }

    GmVec3 Position;
    u8 Written = 0;
    u32 Applied = 0, Replayed = 0, LastReplayed = 0;
};

struct CPlayingMachine : CNetMachine<CGameDrovaSphereNetwork> {
    explicit CPlayingMachine(const CFastString& login) : CNetMachine(login)
    {
        (*this)->InputRelay = std::make_unique<CSmallRecords>(**this);
    }
    CTestPlayer& PlayerOf(u8 id)
    {
        CMwNodRef<CTestPlayer>& player = Players[id];
        if (!player) {
            player = new CTestPlayer;
            player->SetUser(static_cast<CGamePlayerInfo*>(FindPlayerInfoById(**this, id)));
        }
        return *player;
    }
    void StartRound()
    {
        Do([&] {
            SetGameState(**this, kNetPlaying, true);
            CMwCmdBufferCore::s_Instance->IsSimulationEnabled = true;
            (*this)->InputRelay->Start();
        });
    }
    void Receive(u32 time, std::vector<u8> records, u8 sender)
    {
        Do([&] {
            CGameNetFormPlaygroundSync::s_RecordSize = kSize;
            CGameNetFormPlaygroundSync form;
            form.Time = time;
            form.Records = std::move(records);
            (*this)->OnPlaygroundSyncForm(form, sender);
        });
    }
    u32 GetTime()
    {
        return Do([] { return CMwCmdBufferCore::s_Instance->GetGameTime(); });
    }
    std::map<u8, CMwNodRef<CTestPlayer>> Players;
};

void RunFrames(std::initializer_list<CPlayingMachine*> machines, int frames)
{
    while (frames--)
        for (CPlayingMachine* const machine : machines) machine->Frame();
}

// Three machines in the same round.
struct SRound {
    SRound()
    {
        Host.Host();
        Ada.Join(Host);
        Bob.Join(Host);
        Run(50);
        for (CPlayingMachine* const machine : Machines) machine->StartRound();
        Run(100);
        for (int i = 0; i < 3; ++i) Ids[i] = (*Machines[i])->LocalPlayer->GetPlayerId();
        for (CPlayingMachine* const machine : Machines)
            for (const u8 id : Ids) machine->PlayerOf(id);
    }
    void Run(int frames) { RunFrames({ &Host, &Ada, &Bob }, frames); }

    CPlayingMachine Host{ "host" }, Ada{ "ada" }, Bob{ "bob" };
    CPlayingMachine* const Machines[3] = { &Host, &Ada, &Bob };
    u8 Ids[3];
};

} // namespace

TEST(InputRelay, NearPlayersComeFirst)
{
    CPlayingMachine host("host");
    host.Host();
    const auto runTo = [&](u32 ms) {
        while (host.GetTime() % 500 / 10 != ms / 10) host.Frame();
    };
    runTo(0);
    g_NetUpdateRates.SelectUpdateRateSet(2); // the rates for the Internet
    host.StartRound();
    const std::pair<u8, float> players[] = { { 1, 5'000'000 }, { 2, 50'000 }, { 3, 5000 }, { 4, 500 }, { 5, 0 } };
    for (const auto& [id, distance] : players) {
        host.AddSilentPlayer("player" + std::to_string(id), id);
        host.PlayerOf(id).Position.x = std::sqrt(distance);
    }
    CGameNetPlayerInfo& receiver = *FindPlayerInfoById(*host, 5);
    receiver.State = kNetPlaying;
    const auto send = [&](u32 delay) {
        for (const u8 id : { 1, 2, 3, 4 }) host.Receive(host.GetTime() - delay, { id, 0xFF, 0x7F, id, 1 }, id);
    };
    const auto build = [&] {
        CFastString list;
        for (const auto& entry : host.Do([&] { return host->InputRelay->BuildSendList(receiver, host.GetTime()); }))
            list += std::to_string(entry.Player) + ":" + std::to_string(entry.Urgency) + " ";
        return list;
    };
    RunFrames({ &host }, 110);
    runTo(490);
    send(100);
    host.Frame(); // in this frame, the host passes the records on
    EXPECT_EQ(build(), "");
    send(50); // the players had sent these before that frame
    runTo(250);
    EXPECT_EQ(build(), "4:300 3:175 2:112 ");
    RunFrames({ &host }, 150);
    send(3000);
    EXPECT_EQ(build(), "") << "these records came late, and later ones were passed on already";
    host->Server->Players.clear();
}

// Quick guests may have loaded the next map before the host. They must not get inputs of the former map.
TEST(InputRelay, ForgetsTheFormerMap)
{
    CPlayingMachine host("host");
    host.Host();
    host.StartRound();
    for (const u8 id : { 1, 2 }) host.AddSilentPlayer("player" + std::to_string(id), id);
    host.PlayerOf(1);
    RunFrames({ &host }, 110);
    host.Receive(host.GetTime(), { 1, 0xFF, 0x7F, 1, 1 }, 1);
    const auto countToSend = [&] {
        return host.Do(
            [&] { return host->InputRelay->BuildSendList(*FindPlayerInfoById(*host, 2), host.GetTime()).size(); });
    };
    EXPECT_EQ(countToSend(), 1u);
    host.Do([&] { return host->EndRoundPlayground().Resume(); });
    EXPECT_EQ(countToSend(), 0u);
    host->Server->Players.clear();
}

// The inputs of all players reach all machines, which replay them in the order of their times. A client can only send
// the inputs of its own player.
TEST(InputRelay, BringsInputsToEverybody)
{
    SRound round;
    CPlayingMachine& host = round.Host;
    const auto& ids = round.Ids;
    // The machines may send as much as in a local network. Meanwhile, the host and Ada also send 1,000 bytes to Bob in
    // each frame.
    for (int i = 0; i < 500; ++i) {
        for (CPlayingMachine* const machine : { &host, &round.Ada })
            machine->Do([&] {
                CGameNetFormTunnel message;
                message.Data.resize(1000);
                SendGameForm(**machine, message, ids[2]);
            });
        round.Run(1);
    }
    for (CPlayingMachine* const machine : round.Machines)
        for (const u8 id : ids) {
            const bool isLocal = id == (*machine)->LocalPlayer->GetPlayerId();
            const CTestPlayer& player = machine->PlayerOf(id);
            SCOPED_TRACE(testing::Message() << (*machine)->LocalPlayer->GetLogin() << " " << int(id));
            EXPECT_EQ(player.Written > 0, isLocal);
            EXPECT_EQ(player.Applied >= 2 && player.Replayed >= 2, !isLocal);
            EXPECT_LE(player.Applied, 7u); // about one record a second, even though the network is fast
        }

    const u8 idOfAda = ids[1], idOfBob = ids[2];
    const u32 before = host.PlayerOf(idOfBob).Applied;
    host.Receive(host.GetTime(), { idOfBob, 0, 0, idOfBob, 1 }, idOfAda);
    host.Receive(host.GetTime() + 30001, { idOfBob, 0, 0, idOfBob, 1 }, idOfBob);
    EXPECT_EQ(host.PlayerOf(idOfBob).Applied, before);
    host.Receive(host.GetTime() + 30000, { idOfBob, 0, 0, idOfBob, 1 }, idOfBob);
    EXPECT_EQ(host.PlayerOf(idOfBob).Applied, before + 1);
}

// Eve's line takes nothing. Neither what the host sends her, such as a map, nor what Ada sends her, such as a skin,
// keeps the others from seeing each other's moves.
TEST(InputRelay, SlowPlayerDoesNotHoldUpMovesOfOthers)
{
    SRound round;
    CPlayingMachine eve("eve");
    eve.Join(round.Host);
    const auto runAll = [&] { RunFrames({ &round.Host, &round.Ada, &round.Bob, &eve }, 100); };
    runAll();
    ASSERT_TRUE(IsInGame(*eve));
    const CMwNodRef<CNetConnection> fromAda = round.Ada.Do([&] {
        const SSockAddr address = eve->Server->Info->LocalTcp;
        const CMwNodRef<CNetServerInfo> info(new CNetServerInfo("DrovaSphere", "392"));
        info->SetAddresses(address.Ip, address.Port, 0);
        auto identity = std::make_shared<CNetRequestData>();
        identity->Kind = CNetRequestData::kGameIdentity;
        return CMwNodRef(&round.Ada->Client->Connect(*info, identity));
    });
    runAll();
    ASSERT_EQ(fromAda->GetStateClass(), CNetConnection::Established);

    const CMwNodRef<CNetConnection> fromHost =
        round.Host->Server->FindPlayer(eve->LocalPlayer->GetPlayerId())->Connection;
    const auto fill = [](CPlayingMachine& machine, CNetConnection& connection) {
        constexpr u32 kRate = 50000;
        machine.Do([&] {
            machine->LocalPlayer->SetRates(kRate, kRate);
            CGameNetFormTunnel message;
            message.Data.resize(100'000);
            RandomBytes(message.Data);
            while (connection.GetWaiting().Bytes <= 2 * kRate) ASSERT_TRUE(connection.Send(message));
        });
    };
    const CTestPlayer &adaAtBobs = round.Bob.PlayerOf(round.Ids[1]), &bobAtAdas = round.Ada.PlayerOf(round.Ids[2]);
    const u32 ofAda = adaAtBobs.Applied, ofBob = bobAtAdas.Applied;
    for (int i = 0; i < 500; ++i) {
        fill(round.Host, *fromHost);
        fill(round.Ada, *fromAda);
        round.Run(1);
    }
    EXPECT_GE(adaAtBobs.Applied - ofAda, 3u);
    EXPECT_GE(bobAtAdas.Applied - ofBob, 3u);
}

// A router gives Ada's datagrams another port, as it may do after a long silence. Later, the server gets no datagrams
// at all, but still sends them. Each time, Ada and Bob soon see each other's moves again.
TEST(InputRelay, GoesOnWhenDatagramsGetLost)
{
    SRound round;
    const CTestPlayer &adaAtBobs = round.Bob.PlayerOf(round.Ids[1]), &bobAtAdas = round.Ada.PlayerOf(round.Ids[2]);
    const auto countMoves = [&] {
        const u32 ofAda = adaAtBobs.Applied, ofBob = bobAtAdas.Applied;
        round.Run(300);
        return std::pair(adaAtBobs.Applied - ofAda, bobAtAdas.Applied - ofBob);
    };
    const auto isSeen = [&] {
        const auto [ofAda, ofBob] = countMoves();
        return ofAda != 0 && ofBob != 0;
    };
    ASSERT_TRUE(isSeen());
    CNetUDP& datagrams = round.Ada->Client->Udp;
    u16 port = 0;
    datagrams.Close();
    ASSERT_TRUE(datagrams.Open(&port, { kLoopbackAddress }));
    EXPECT_EQ(countMoves(), std::pair(0u, 0u));
    round.Run(1200);
    EXPECT_TRUE(isSeen());
    EXPECT_TRUE(round.Ada->Client->GetMainConnection()->UdpOk);
    round.Host->Server->Config.UseUdp = false;
    round.Run(1200);
    EXPECT_TRUE(isSeen());
}

// The host's computer has stood still for ten seconds, and so has the host's clock. The clocks of the others follow it
// a moment later.
TEST(InputRelay, GoesOnWhenClocksAreSetBack)
{
    SRound round;
    const auto setClock = [](CPlayingMachine& machine, u32 time) {
        machine.Do([&] { CMwCmdBufferCore::s_Instance->InitSimulationSchedule(time); });
        for (const auto& [id, player] : machine.Players) player->LastReplayed = 0;
    };
    for (CPlayingMachine* const machine : round.Machines) setClock(*machine, 20000);
    round.Run(300);
    setClock(round.Host, 13000);
    round.Run(10);
    setClock(round.Ada, 13100), setClock(round.Bob, 13100);
    round.Run(100);
    const u8 ada = round.Ids[1], bob = round.Ids[2];
    CTestPlayer* const seen[] = { &round.Host.PlayerOf(ada), &round.Bob.PlayerOf(ada), &round.Ada.PlayerOf(bob) };
    for (CTestPlayer* const player : seen) player->Replayed = 0;
    round.Run(300);
    for (const CTestPlayer* const player : seen) EXPECT_GE(player->Replayed, 2u);
}
