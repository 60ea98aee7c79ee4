#include "game/application/profiles/local_scores.h"

#include "game/application/ctn_app.h"
#include "game/map/lists/map_info_cache.h"
#include "game/profile/profile.h"
#include "tests/installation.h"
#include "tests/processor_time.h"

#include <benchmark/benchmark.h>

// Returns the processor time for listing the scores of three players, who have all driven `count` maps.
static double ListScores(u32 count)
{
    const CInstallation files;
    const CMwNodRef<CGameCtnApp> app = new CGameCtnApp;
    std::vector<SGamePlayerMapScore> scores(count);
    for (u32 i = 0; i < count; ++i) {
        scores[i].Map.Id = CMwId("Map" + std::to_string(i));
        const CMwNodRef<CGameCtnChallengeInfo> map = new CGameCtnChallengeInfo;
        map->MapIdent = scores[i].Map;
        MapInfoCache().AddToCache(*map);
    }
    for (const char* name : { "ann", "bob", "eve" }) {
        const CMwNodRef<CGamePlayerProfile> profile = new CGamePlayerProfile;
        profile->Init();
        profile->ProfileName = name;
        profile->BindTitle("T");
        for (SGamePlayerMapScore& score : scores) score.BestTime = 50000 - u32(app->PlayerProfiles.size());
        profile->MergeScoreRecords(scores);
        app->PlayerProfiles.push_back(profile);
    }
    app->Game.Profile = app->PlayerProfiles[0].Get();
    // The first call gets memory from the system, so that the measured call need not.
    RefreshChallengeInfos(*app);
    for (const auto& map : MapInfoCache().GetInfos()) static_cast<CGameCtnChallengeInfo&>(*map).ReleaseScores();
    const double time = MeasureProcessorTime([&] { RefreshChallengeInfos(*app); });
    MapInfoCache().ClearCache();
    return time;
}

// "growth" is the time for all maps, divided by the time for a tenth of them.
static void LocalScores(benchmark::State& state)
{
    for (auto _ : state) {
        const double large = ListScores(20'000);
        state.SetIterationTime(large);
        state.counters["growth"] = large / ListScores(2'000);
    }
}
BENCHMARK(LocalScores)->UseManualTime()->Repetitions(5)->ReportAggregatesOnly();
