/*
 * Measures how the processor time of transfer updates grows with the number of wanted packs. A
 * helper builds a manager that knows 250 players and times 100 updates of it. The benchmark calls
 * the helper once for 200 packs and once for 20, takes the larger case as its time and reports the
 * quotient of the two as a counter.
 */
#include "core/commands/cmd_buffer_core.h"
#include "net/transfer/file_transfer.h"
#include "tests/processor_time.h"

#include <benchmark/benchmark.h>

// Returns the processor time of 100 updates while this player wants `downloads` packs, and knows 250 other players.
static double UpdateWith(u32 downloads)
{
    constexpr u32 kPlayers = 250, kUpdates = 100;
    g_NetTransferParams.ActivationDelay = 0;
    const CMwNodRef<CMwCmdBufferCore> core = CMwCmdBufferCore::CreateGlobal();
    core->IsEnabled = true;
    core->SetFixedStep(true, 30);
    core->Frame();
    CSystemPackManager packs;
    CNetFileTransfer transfer(nullptr);
    transfer.AttachPackManager(packs, nullptr, 100000);
    transfer.SetNetworkRates(1000000, 1000000);
    for (u32 i = 0; i < kPlayers; ++i) transfer.AddIPSource({ .Address = { 0x0A000001 + i, 2350 }, .Key = i + 1 });
    for (u32 i = 0; i < downloads; ++i)
        transfer.RequestDownload(*packs.GetOrCreatePackDesc(ComputeSha256(std::to_string(i)), u"a"), 0);
    return MeasureProcessorTime([&] {
        for (u32 i = 0; i < kUpdates; ++i) {
            core->Frame();
            transfer.SetReceiveBandwidthLimit(100000);
            transfer.SetSendBandwidthLimit(100000);
            transfer.Update();
        }
    });
}

// "growth" is the time for 200 packs, divided by the time for 20.
static void UpdateTransfers(benchmark::State& state)
{
    for (auto _ : state) {
        const double large = UpdateWith(200);
        state.SetIterationTime(large);
        // If the cost follows the number of packs, this gives about 200 / 20 = 10; if it follows
        // the square, about 100.
        state.counters["growth"] = large / UpdateWith(20);
    }
}
BENCHMARK(UpdateTransfers)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond)
    ->Iterations(1)
    ->Repetitions(15)
    ->ReportAggregatesOnly();
