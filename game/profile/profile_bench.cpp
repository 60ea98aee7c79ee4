#include "game/profile/profile.h"

#include "game/profile/chunks/game_scores.h"
#include "game/scores/league_manager.h"
#include "system/archive_nod.h"
#include "tests/processor_time.h"

#include <benchmark/benchmark.h>

// Loading a profile with so many records of maps, and finding each.
static double FindMaps(u32 count)
{
    const auto uid = [](u32 i) { return CMwId("Map" + std::to_string(i)); };
    CClassicBufferMemory file;
    {
        CGamePlayerProfile profile;
        profile.Init();
        profile.BindTitle("T");
        std::vector<SGamePlayerMapScore> scores(count);
        for (u32 i = 0; i < count; ++i) scores[i].Map.Id = uid(i);
        profile.MergeScoreRecords(scores);
        CSystemArchiveNod(file, CClassicArchive::Writes).DoRoot(profile);
    }
    file.SetPosition(0);
    return ProcessorTime([&] {
        CGamePlayerProfile profile;
        CSystemArchiveNod(file, CClassicArchive::Reads).DoRoot(profile);
        profile.BindTitle("T");
        for (u32 i = 0; i < count; ++i) benchmark::DoNotOptimize(profile.GameScores->Maps.Find(uid(i)));
    });
}

// An update with so many zones, and finding each.
static double FindZones(u32 count)
{
    std::vector<CMwNodRef<CGameLeague>> zones;
    for (u32 i = 0; i < count; ++i) {
        zones.emplace_back(new CGameLeague);
        zones.back()->Path = u"World";
        zones.back()->Name = WidenLatin1(std::to_string(i));
    }
    return ProcessorTime([&] {
        CGameLeagueManager manager;
        manager.BeginUpdate();
        for (const auto& zone : zones) manager.AddLeague(zone);
        manager.EndUpdate();
        for (const auto& zone : zones) benchmark::DoNotOptimize(manager.FindLeagueByZonePath(zone->GetPathAndName()));
    });
}

// "growth" is how many times as long 20,000 take as 2,000.
static void Grow(benchmark::State& state, double (*run)(u32 count))
{
    for (auto _ : state) {
        const double large = run(20000);
        state.SetIterationTime(large);
        state.counters["growth"] = large / run(2000);
    }
}
BENCHMARK_CAPTURE(Grow, MapRecords, FindMaps)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond)
    ->Iterations(1)
    ->Repetitions(15)
    ->ReportAggregatesOnly();
BENCHMARK_CAPTURE(Grow, Zones, FindZones)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond)
    ->Iterations(1)
    ->Repetitions(15)
    ->ReportAggregatesOnly();
