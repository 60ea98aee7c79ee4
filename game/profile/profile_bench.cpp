#include "game/profile/profile.h"

#include "game/profile/chunks/game_scores.h"
#include "game/scores/league_manager.h"
#include "system/archive_nod.h"
#include "tests/growth.h"

// Returns how long it takes to load a profile with `count` records of maps, and to find each of them.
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
    return MeasureProcessorTime([&] {
        CGamePlayerProfile profile;
        CSystemArchiveNod(file, CClassicArchive::Reads).DoRoot(profile);
        profile.BindTitle("T");
        for (u32 i = 0; i < count; ++i) benchmark::DoNotOptimize(profile.GameScores->Maps.Find(uid(i)));
    });
}

// "growth" is how many times as long 20,000 records take as 2,000.
static void MapRecords(benchmark::State& state)
{
    for (auto _ : state) {
        const double large = FindMaps(20000);
        state.SetIterationTime(large);
        state.counters["growth"] = large / FindMaps(2000);
    }
}
BENCHMARK(MapRecords)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond)
    ->Iterations(1)
    ->Repetitions(15)
    ->ReportAggregatesOnly();

struct SZones {
    explicit SZones(u32 count)
    {
        for (u32 i = 0; i < count; ++i) {
            All.emplace_back(new CGameLeague);
            All.back()->Path = u"World";
            All.back()->Name = WidenLatin1(std::to_string(i));
        }
    }

    std::vector<CMwNodRef<CGameLeague>> All;
    CGameLeagueManager Manager;
};

// Measures how long CGameLeagueManager takes to receive a list of all zones, and to find each of them.
static void Zones(benchmark::State& state)
{
    TellGrowth<SZones>(state, 20000, 10, [](auto& updates) {
        for (auto& [zones, manager] : updates) {
            manager.BeginUpdate();
            for (const auto& zone : zones) manager.AddLeague(zone);
            manager.EndUpdate();
            for (const auto& zone : zones)
                benchmark::DoNotOptimize(manager.FindLeagueByZonePath(zone->GetPathAndName()));
        }
    });
}
BENCHMARK(Zones)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond)
    ->Iterations(1)
    ->Repetitions(15)
    ->ReportAggregatesOnly();
