#include "core/log.h"
#include "game/session/sending.h"
#include "game/session/server_lists.h"
#include "tests/net_machines.h"
#include "tests/processor_time.h"

#include <benchmark/benchmark.h>

// Returns the processor time for sending the records of all players after each of them has changed.
static double NotifyListener(u32 playerCount)
{
    CLogCapture log;
    CNetMachine<> host("host");
    host.Host();
    for (u32 i = 0; i < playerCount; ++i) host.AddSilentPlayer("player" + std::to_string(i), u8(i + 1));
    return host.Do([&] {
        const double time = MeasureProcessorTime([&] { SendChangedPlayerInfos(*host); });
        host->Server->Players.clear();
        return time;
    });
}

// "growth" is the time for many players or logins, divided by the time for few.
static void TellPlayerInfos(benchmark::State& state)
{
    for (auto _ : state) {
        const double few = NotifyListener(100), many = NotifyListener(250);
        state.SetIterationTime(many);
        state.counters["growth"] = many / few;
    }
}
static double ReadLogins(u32 count)
{
    CFastString text = "<blacklist>";
    for (u32 i = 0; i < count; ++i) text += "<player><login>player" + std::to_string(i) + "</login></player>";
    text += "</blacklist>";
    SGameServerLists lists;
    return MeasureProcessorTime([&] { lists.Black.AddFromXml(text); });
}
static void ReadBlackList(benchmark::State& state)
{
    for (auto _ : state) {
        const double few = ReadLogins(10000), many = ReadLogins(100000);
        state.SetIterationTime(many);
        state.counters["growth"] = many / few;
    }
}
// Returns the processor time for finding players among `count` records. A server also keeps the records of players who
// have left.
static double FindKeptPlayers(u32 count)
{
    CNetMachine<> host("host");
    return host.Do([&] {
        for (u32 i = 0; i < count; ++i) host->GetKeptPlayerInfo("player" + std::to_string(i), true);
        return MeasureProcessorTime([&] {
            for (u32 i = 0; i < 100000; ++i)
                benchmark::DoNotOptimize(host->GetKeptPlayerInfo("player" + std::to_string(i % count), false));
        });
    });
}
static void FindKeptPlayer(benchmark::State& state)
{
    for (auto _ : state) {
        const double few = FindKeptPlayers(1000), many = FindKeptPlayers(100000);
        state.SetIterationTime(many);
        state.counters["growth"] = many / few;
    }
}
BENCHMARK(TellPlayerInfos)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond)
    ->Iterations(1)
    ->Repetitions(15)
    ->ReportAggregatesOnly();
BENCHMARK(ReadBlackList)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond)
    ->Iterations(1)
    ->Repetitions(15)
    ->ReportAggregatesOnly();
BENCHMARK(FindKeptPlayer)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond)
    ->Iterations(1)
    ->Repetitions(15)
    ->ReportAggregatesOnly();
