#include "game/clips/blocks/triangles.h"
#include "game/clips/cameras/camera_custom.h"
#include "game/clips/cameras/camera_path.h"
#include "tests/played_clip.h"
#include "tests/processor_time.h"

#include <benchmark/benchmark.h>

// Returns how long it takes to play a minute of a clip with 999 blocks. Each block lasts for the whole minute, and has
// `keyCount` keys.
static double PlayMinute(u32 keyCount)
{
    SPlayedClip clip;
    const auto add = [&]<class Block>(const CMwNodRef<Block>& block) {
        block->Keys.Keys.resize(keyCount);
        for (u32 key = 0; key < keyCount; ++key) block->Keys.Keys[key].Time = float(key) * 60 / float(keyCount - 1);
        clip.Add(*block);
    };
    for (u32 i = 0; i < 1000 / 3; ++i) {
        add(CMwNodRef(new CGameCtnMediaBlockCameraPath));
        add(CMwNodRef(new CGameCtnMediaBlockCameraCustom));
        add(CMwNodRef(new CGameCtnMediaBlockTriangles2D));
    }
    clip.Start(1);
    return MeasureProcessorTime([&] {
        for (u32 frame = 0; frame < 600; ++frame) clip.Frame(0.1f);
    });
}

// The counter "growth" is the time for blocks with 100 keys, divided by the time for blocks with 10 keys.
static void MediaBlocks(benchmark::State& state)
{
    for (auto _ : state) {
        const double usual = PlayMinute(10);
        state.SetIterationTime(usual);
        state.counters["growth"] = PlayMinute(100) / usual;
    }
}
BENCHMARK(MediaBlocks)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond)
    ->Iterations(1)
    ->Repetitions(9)
    ->ReportAggregatesOnly();
