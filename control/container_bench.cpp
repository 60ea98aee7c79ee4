#include "control/frame.h"
#include "core/commands/cmd_buffer_core.h"
#include "scene/scene2d.h"
#include "scene/sector.h"
#include "tests/processor_time.h"

#include <benchmark/benchmark.h>

// Measures how long a frame takes to compute its box when `depth` frames are nested in it, each with a layout.
static double MeasureNested(u32 depth)
{
    const CMwNodRef<CMwCmdBufferCore> core = CMwCmdBufferCore::CreateGlobal();
    core->IsEnabled = true;
    const CMwNodRef<CScene2d> scene = new CScene2d;
    scene->OnCreate();
    const CMwNodRef<CControlFrame> root = CreateControl<CControlFrame>();
    scene->AddObject(*root);
    CMwNodRef<CControlFrame> innermost = root;
    for (u32 i = 0; i < depth; ++i) {
        const CMwNodRef<CControlFrame> frame = CreateControl<CControlFrame>();
        frame->Layout = new CControlLayout;
        frame->IsBoxFromContent = false;
        frame->Box = { {}, { 1, 1, 0 } };
        innermost->AddControl(*frame);
        innermost = frame;
    }
    for (u32 i = 0; i < depth; ++i) core->Frame();
    return MeasureProcessorTime([&] {
        for (u32 i = 0; i < 10000; ++i) benchmark::DoNotOptimize(root->ComputeBox());
    });
}

// Measures how long it takes to add `count` children of the same name to a CControlFrame.
static double AddNamesakes(u32 count)
{
    const CMwNodRef<CControlFrame> frame = CreateControl<CControlFrame>();
    std::vector<CMwNodRef<CControlFrame>> children(count);
    for (CMwNodRef<CControlFrame>& child : children) {
        child = CreateControl<CControlFrame>();
        child->Id = CMwId("Row");
    }
    return MeasureProcessorTime([&] {
        for (const auto& child : children) frame->AddControl(*child);
    });
}

// The counter "growth" tells how many times as long `Run` takes with twice as many controls.
template <double (*Run)(u32), u32 Count> static void Controls(benchmark::State& state)
{
    for (auto _ : state) {
        const double large = Run(Count);
        state.SetIterationTime(large);
        state.counters["growth"] = large / Run(Count / 2);
    }
}
BENCHMARK(Controls<MeasureNested, 20>)->UseManualTime()->Repetitions(5)->ReportAggregatesOnly();
BENCHMARK(Controls<AddNamesakes, 2000>)->UseManualTime()->Repetitions(5)->ReportAggregatesOnly();
