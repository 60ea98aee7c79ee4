#include "tests/map_files.h"

#include <benchmark/benchmark.h>

// What the game does whenever its lists of maps are shown: "PerMap" should hardly grow.
static void RefreshKnownMaps(benchmark::State& state)
{
    const u32 count = u32(state.range(0));
    CMapFiles maps;
    const CMwNodRef<CGameCtnChallenge> map = maps.MakeMap("", u"");
    for (u32 i = 0; i < count; ++i) {
        const std::string name = std::to_string(i);
        map->MapName = Widen("Map " + name);
        map->Identifier.Id = CMwId::FromUniqueName(name);
        maps.Write("user/Maps/" + std::to_string(i / 100) + '/' + name + ".Map.Kvz", *map);
    }
    MapInfoCache().RefreshCache();
    for (auto _ : state) MapInfoCache().RefreshCache();
    if (!MapInfoCache().FindByUid(map->Identifier.Id)) state.SkipWithError("not listed");
    state.counters["PerMap"] =
        benchmark::Counter(count, benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}
BENCHMARK(RefreshKnownMaps)->Arg(10'000)->Arg(50'000)->Unit(benchmark::kMillisecond);
