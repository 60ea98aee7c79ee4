#include "input/event_store.h"

#include <benchmark/benchmark.h>

// Plays a frame of a replay: reads its events, and the states that the game asks for. A frame should take hardly longer
// in a recording of a million events than in one of 10,000.
static void PlayFrame(benchmark::State& state)
{
    const SInputDesc inputs[] = { { EInputValueKind::Axis, "x" }, { EInputValueKind::Axis, "y" }, {}, {} };
    SInputEventStore store(0, true);
    for (u32 i = 0; i < 4; ++i) store.RegisterInput(&inputs[i], CMwId::FromNumber(i));
    const u32 count = u32(state.range(0));
    for (u32 i = 0; i < count; ++i) store.AddEvent(RealInput(&inputs[i % 2], float(i)), i / 4 + 1);
    u32 frame = 1;
    for (auto _ : state) {
        SInputEvent event;
        for (SInputEventIterator events = store.Iterate(frame - 1, frame); events.Next(&event);)
            benchmark::DoNotOptimize(event);
        for (const SInputDesc& input : inputs) benchmark::DoNotOptimize(store.GetState(&input, frame));
        frame = frame % (count / 4) + 1;
    }
}
BENCHMARK(PlayFrame)->Arg(10000)->Arg(1000000);
