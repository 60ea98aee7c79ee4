// Reading a torus of so many triangles. "ToNumbers" is the time for the numbers of a Collada file alone.
#include "importer/collada_document.h"
#include "importer/reader_3ds.h"
#include "importer/reader_collada.h"
#include "tests/write_3ds.h"
#include "tests/write_collada.h"

#include <benchmark/benchmark.h>

#include <ctime>

// Times the 3DS and the Collada reader on torus files made in memory before the loop, so making
// them does not count. For Collada, the numbers of the same text are also read alone, while the
// benchmark's timer is paused.
static void Read3ds(benchmark::State& state)
{
    const std::vector<u8> file = Make3dsTorus(u32(state.range(0)));
    for (auto _ : state) benchmark::DoNotOptimize(Read3dsModel(file, true));
    state.SetBytesProcessed(s64(state.iterations() * file.size()));
}
BENCHMARK(Read3ds)->Arg(100000)->Arg(1000000)->Unit(benchmark::kMillisecond);

static void ReadCollada(benchmark::State& state)
{
    const std::string file = MakeColladaTorus(u32(state.range(0)));
    CFastStringInt error;
    std::clock_t ours = 0, numbers = 0;
    for (auto _ : state) {
        const std::clock_t start = std::clock();
        benchmark::DoNotOptimize(ReadColladaModel(file, &error));
        ours += std::clock() - start;
        state.PauseTiming();
        const std::clock_t again = std::clock();
        // When no number follows, goes on behind the next '>'. If there is none, the minimum turns
        // npos into size - 1, so the whole rest is removed and the loop ends.
        for (std::string_view text = file; !text.empty();
             text.remove_prefix(std::min(text.find('>'), text.size() - 1) + 1))
            for (float number; TakeNumber(&text, &number);) benchmark::DoNotOptimize(number);
        numbers += std::clock() - again;
        state.ResumeTiming();
    }
    // A ratio: 3 means that the whole reading took three times the processor time of the numbers
    // alone.
    state.counters["ToNumbers"] = double(ours) / double(numbers);
    state.SetBytesProcessed(s64(state.iterations() * file.size()));
}
BENCHMARK(ReadCollada)->Arg(100000)->Arg(1000000)->Unit(benchmark::kMillisecond);
