#include "core/log.h"
#include "tests/map_environment.h"

#include <benchmark/benchmark.h>

// Prepares maps of different sizes, in which a tenth of the columns have houses. "PerColumn", the time for each column,
// should hardly grow with the map.
static void InitChallenge(benchmark::State& state)
{
    const CLogCapture quiet;
    const SMapEnvironment environment;
    const u32 side = u32(state.range(0));
    environment.SetSize({ side, 40, side });
    const CMwNodRef<CGameCtnChallenge> map = environment.NewMap();
    for (u32 x = 0; x < side; ++x)
        for (u32 z = x % 10; z < side; z += 10) SMapEnvironment::AddBlock(*map, CMwId("House"), { x, 2, z });
    CClassicBufferMemory file;
    CSystemArchiveNod::SaveNodToBuffer(file, *map);
    CMwNodRef<CMwNod> loaded;
    for (auto _ : state) {
        state.PauseTiming();
        file.SetPosition(0);
        loaded = CSystemArchiveNod::LoadNodFromBuffer(file);
        state.ResumeTiming();
        static_cast<CGameCtnChallenge&>(*loaded).InitChallenge({}, false);
    }
    state.counters["PerColumn"] = benchmark::Counter(
        double(side) * side, benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}
BENCHMARK(InitChallenge)->Arg(96)->Arg(255)->MinTime(2)->Unit(benchmark::kMillisecond);
