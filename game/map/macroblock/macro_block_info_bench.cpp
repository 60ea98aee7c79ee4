#include "tests/macro_blocks.h"
#include "tests/processor_time.h"

#include <benchmark/benchmark.h>
#include <malloc.h>

// Returns the processor time, in seconds, for making one block model of `unitCount` blocks. The blocks have one cell
// each, and stand side by side and one above the other.
static double Generate(u32 unitCount)
{
    SMacroBlockModels blocks;
    const CMwNodRef<CGameCtnBlockInfoClassic> model = blocks.AddModel("Hut");
    const CMwNodRef<CGameCtnBlockInfoClip> clip = new CGameCtnBlockInfoClip;
    for (u32 side = 0; side < 4; ++side) model->VariantBaseAir->BlockUnitInfos[0]->SetClip(side, clip);
    CGameCtnMacroBlockInfo macroBlock;
    for (u32 i = 0; i < unitCount; ++i)
        macroBlock.Blocks.push_back({ .Ident = model->Ident, .Coord = { i % 20, i / 20 % 20, i / 400 } });
    blocks.Get().ConnectMacroBlock(macroBlock);
    return MeasureProcessorTime([&] { macroBlock.Initialize({ .RegenerateBlockInfo = true }); });
}

// "growth" is the time for 20,000 cells, divided by the time for 2,000.
static void GenerateMacroBlockModel(benchmark::State& state)
{
    // Keeps freed memory in the program, because getting it from the system again would take longer than filling it.
    mallopt(M_TRIM_THRESHOLD, 1 << 30);
    mallopt(M_MMAP_THRESHOLD, 1 << 30);
    for (auto _ : state) {
        const double all = Generate(20'000);
        state.SetIterationTime(all);
        state.counters["growth"] = all / Generate(2'000);
    }
}
BENCHMARK(GenerateMacroBlockModel)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond)
    ->Iterations(1)
    ->Repetitions(5)
    ->ReportAggregatesOnly();
