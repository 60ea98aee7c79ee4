#include "audio/mixer/engine_mixer.h"

#include <benchmark/benchmark.h>

#include <vector>

// Mixing four voices takes less than three times as long as mixing one, because the filter runs only once.
static void MixLoops(benchmark::State& state)
{
    std::vector<s16> samples(44101);
    for (u32 i = 0; i < 44100; ++i) samples[i] = s16(i * 7919 % 20000);
    SEngineLoopBuffer loops[4];
    for (SEngineLoopBuffer& loop : loops) loop = { { samples.data() }, 44100, 0, {}, 256 };
    CAudioSoundEngine_Mixer& mixer = GetEngineMixer(EMixerArithmetic::Integer, true);
    SEngineMixFilterState filter;
    std::vector<s16> out(1024);
    for (auto _ : state) {
        mixer.Reset();
        for (s64 i = 0; i < state.range(0); ++i) mixer.AddVoice(0.5f, 1.1f, loops[i], 0);
        mixer.Mix(out, filter);
        benchmark::DoNotOptimize(out.data());
    }
}
BENCHMARK(MixLoops)->Arg(1)->Arg(4);
