/*
 * Measures how long a server's relay takes to pass one fresh record of each player to the others,
 * and how that time grows with the number of players. Relay hosts a session, starts a relay for
 * 13-byte records and adds silent players. It then hands in one record per player through Receive
 * and times a single call of RelayRecords. RelayInputs does this for 100 and for 250 players, and
 * reports the second time and the ratio of both.
 */
#include "game/session/play/input_relay.h"

#include "core/log.h"
#include "game/players/input_source.h"
#include "game/players/player.h"
#include "game/session/messages/playground_sync_form.h"
#include "tests/net_machines.h"
#include "tests/processor_time.h"

#include <benchmark/benchmark.h>

namespace {

struct CRunningPlayer : CGamePlayer, CGameInputSource {
    bool IsParticipating() const override { return true; }
    CGameInputSource* GetInputSource() override { return this; }
    bool IsActive() const override { return true; }
    bool HasNewInput() const override { return true; }
    u32 GetTime() const override { return CMwCmdBufferCore::s_Instance->GetGameTime(); }
    std::vector<u8> WriteRecord(u32) override { return std::vector<u8>(13); }
    void OnRecordArrived(u32, std::span<const u8>) override {}
    void ReplayRecord(u32, std::span<const u8>) override {}
    // The players stand in a row, one unit apart, so their distances from each other range from 1
    // to at most 249.
    GmVec3 GetPosition() const override { return { float(GetUser()->GetPlayerId()), 0, 0 }; }
};
struct CLongRecords : CGameInputRelay {
    using CGameInputRelay::CGameInputRelay;
    u32 GetRecordSize() const override { return 13; }
    using CGameInputRelay::RelayRecords;
};

} // namespace

// Returns how long the server takes to pass on a new record of each player to all others, in seconds of processor time.
static double Relay(u32 playerCount)
{
    CLogCapture log;
    CNetMachine<> host("host");
    host.Host();
    // Declared after the host, so these references are dropped before the machine is destroyed.
    std::vector<CMwNodRef<CRunningPlayer>> players;
    for (int i = 0; i < 200; ++i) host.Frame();
    host.Do([&] {
        SetGameState(*host, kNetPlaying, true);
        CMwCmdBufferCore::s_Instance->IsSimulationEnabled = true;
        host->InputRelay = std::make_unique<CLongRecords>(*host);
        host->InputRelay->Start();
        CGameNetFormPlaygroundSync::s_RecordSize = 13;
    });
    for (u32 i = 1; i <= playerCount; ++i) {
        host.AddSilentPlayer("player" + std::to_string(i), u8(i));
        auto& info = static_cast<CGamePlayerInfo&>(*host->PlayerInfos.back());
        info.State = kNetPlaying;
        players.emplace_back(new CRunningPlayer)->SetUser(&info);
    }
    return host.Do([&] {
        const u32 now = CMwCmdBufferCore::s_Instance->GetGameTime() + 100;
        for (u32 i = 1; i <= playerCount; ++i) {
            CGameNetFormPlaygroundSync form;
            form.Time = now;
            form.Records = { u8(i), 0xFF, 0x7F };
            // 3 bytes of header and 13 zeros as the record make 16.
            form.Records.resize(16);
            host->InputRelay->Receive(form, u8(i));
        }
        const double time =
            MeasureProcessorTime([&] { static_cast<CLongRecords&>(*host->InputRelay).RelayRecords(now); });
        host->Server->Players.clear();
        return time;
    });
}

// "growth" is how many times as long the server takes for 250 players as for 100.
static void RelayInputs(benchmark::State& state)
{
    for (auto _ : state) {
        const double few = Relay(100), many = Relay(250);
        state.SetIterationTime(many);
        // If the time followed the pairs of players, this would be about 6.3: 250 * 249 = 62,250
        // pairs against 100 * 99 = 9,900.
        state.counters["growth"] = many / few;
    }
}
// Manual time keeps the setup of the sessions out of the result.
BENCHMARK(RelayInputs)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond)
    ->Iterations(1)
    ->Repetitions(15)
    ->ReportAggregatesOnly();
