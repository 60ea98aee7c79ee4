/*
 * Times CFuncKeysReal::Evaluate, with and without a hint, against plain interpolation. Both loops
 * run the same number of steps in each pass, so the ratio of their summed times compares one step
 * with the other.
 */
#include "curve/keys.h"

#include <benchmark/benchmark.h>

#include <chrono>

// Evaluates a curve over its whole length, in small steps. "ToLerp" tells how many times as long one step takes as a
// plain interpolation between two numbers.
static void EvaluateCurve(benchmark::State& state)
{
    using Clock = std::chrono::steady_clock;
    const u32 keys = u32(state.range(0));
    const bool hasHint = state.range(1);
    const CMwNodRef<CFuncKeysReal> curve(new CFuncKeysReal);
    for (u32 i = 0; i < keys; ++i) curve->AppendKey({ float(i), float(i % 7) });

    constexpr u32 kSteps = 10000;
    // The times end just below `keys`, but the last key stands at keys - 1. With 10 keys, the last
    // tenth of the steps lies beyond it.
    const float step = float(keys) / kSteps;
    Clock::duration inCurve{}, inLerp{};
    for (auto _ : state) {
        float sum = 0;
        // Starts over in each pass, because the times begin at 0 again.
        u32 hint = 0;
        const Clock::time_point start = Clock::now();
        for (u32 i = 0; i < kSteps; ++i) sum += curve->Evaluate(float(i) * step, hasHint ? &hint : nullptr);
        benchmark::DoNotOptimize(sum);
        const Clock::time_point middle = Clock::now();
        for (u32 i = 0; i < kSteps; ++i) {
            const float factor = float(i) * step;
            float value = 3 * (1 - factor) + 4 * factor;
            // Stands inside the loop so that the compiler cannot drop the steps.
            benchmark::DoNotOptimize(value);
        }
        inCurve += middle - start;
        inLerp += Clock::now() - middle;
    }
    state.SetItemsProcessed(s64(state.iterations()) * kSteps);
    state.counters["ToLerp"] = double(inCurve.count()) / double(inLerp.count());
}
BENCHMARK(EvaluateCurve)->ArgNames({ "keys", "hint" })->ArgsProduct({ { 10, 1000 }, { 0, 1 } });
