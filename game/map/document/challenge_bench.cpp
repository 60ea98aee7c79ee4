#include "game/map/blocks/block.h"
#include "game/map/document/challenge.h"

#include <benchmark/benchmark.h>
#include <malloc.h>

// Loads maps of different sizes. "PerBlock", the time for each block, should hardly grow with the map.
static void LoadMap(benchmark::State& state)
{
    // Keeps freed memory in the program, because getting it from the system again for each map takes long.
    mallopt(M_TRIM_THRESHOLD, 1 << 30);
    mallopt(M_MMAP_THRESHOLD, 1 << 30);
    const u32 count = u32(state.range(0));
    const CMwNodRef<CGameCtnChallenge> map = new CGameCtnChallenge;
    map->OnCreate();
    for (u32 i = 0; i < count; ++i) {
        CGameCtnBlock& block = *map->Blocks.emplace_back(new CGameCtnBlock);
        block.Identifier = { CMwId("Road" + std::to_string(i % 500)), {}, kMakerId };
        block.Coord = { i % 250, i / 62500, i / 250 % 250 };
    }
    CClassicBufferMemory file;
    CSystemArchiveNod::SaveNodToBuffer(file, *map);
    for (auto _ : state) {
        file.SetPosition(0);
        benchmark::DoNotOptimize(CSystemArchiveNod::LoadNodFromBuffer(file));
    }
    state.counters["PerBlock"] =
        benchmark::Counter(double(count), benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}
BENCHMARK(LoadMap)->Arg(6000)->Arg(60000)->Unit(benchmark::kMillisecond);
