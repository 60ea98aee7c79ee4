#include "tests/map_files.h"

#include <benchmark/benchmark.h>

// Reads the list of maps again, as the map browser does when the player presses "Refresh". "PerMap", the time for each
// map, should hardly grow with the list.
static void RefreshKnownMaps(benchmark::State& state)
{
    const u32 count = u32(state.range(0));
    CMapFiles maps;
    const std::string stem = "0000000";
    const std::vector<u8> file = SaveFile(*maps.MakeMap(stem.c_str(), Widen(stem)));
    std::string name = stem;
    for (u32 i = 0; i < count; ++i) {
        std::string bytes(file.begin(), file.end());
        name = std::to_string(1'000'000 + i);
        for (size_t at; (at = bytes.find(stem)) != bytes.npos;) bytes.replace(at, stem.size(), name);
        maps.Files.Disk.Write("user/Maps/" + name.substr(0, 5) + '/' + name + ".Map.Kvz", bytes);
    }
    MapInfoCache().RefreshCache();
    for (auto _ : state) MapInfoCache().RefreshCache();
    if (!MapInfoCache().FindByUid(CMwId::FromUniqueName(name))) state.SkipWithError("not listed");
    state.counters["PerMap"] =
        benchmark::Counter(count, benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}
BENCHMARK(RefreshKnownMaps)->Arg(10'000)->Arg(50'000)->Unit(benchmark::kMillisecond);
