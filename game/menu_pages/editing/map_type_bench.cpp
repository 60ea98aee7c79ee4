#include "core/text/format.h"
#include "game/application/ctn_app.h"
#include "game/map/lists/map_info_cache.h"
#include "game/menu_pages/editing/map_type_dialog.h"
#include "system/fids.h"
#include "tests/processor_time.h"

#include <benchmark/benchmark.h>

// Returns how long it takes to suggest map types if there are `count` maps, of which a hundred each have the same type.
static double MeasureSuggestions(u32 count)
{
    const CMwNodRef<CGameCtnApp> app = new CGameCtnApp;
    const CMwNodRef<CGameCtnMenus> menus = new CGameCtnMenus;
    menus->App = app.Get();
    for (u32 i = 0; i < count; ++i) {
        const CMwNodRef<CGameCtnChallengeInfo> info = new CGameCtnChallengeInfo;
        info->Name = Widen(Format("Map %u", i));
        info->MapType = info->MapStyle = Widen(Format("Type%u", i % (count / 100)));
        MapInfoCache().AddToCache(*info);
    }
    const double time = MeasureProcessorTime([&] { menus->Part<CMapTypeDialog>().MakeSuggestions(); });
    MapInfoCache().ClearCache();
    return time;
}

// "growth" is how many times as long it takes with ten times as many maps.
static void SuggestMapTypes(benchmark::State& state)
{
    for (auto _ : state) {
        const double large = MeasureSuggestions(100000);
        state.SetIterationTime(large);
        state.counters["growth"] = large / MeasureSuggestions(10000);
    }
}
BENCHMARK(SuggestMapTypes)->UseManualTime()->Repetitions(5)->ReportAggregatesOnly();
