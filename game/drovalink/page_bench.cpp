/*
 * Compares the processor time of 10,000 lookups by id on a page of 500 labels with that on a page
 * of 50,000. A ratio near 1 means that the page's size hardly matters, while a linear search would
 * push it towards 100.
 */
#include "core/text/xml_tree.h"
#include "game/drovalink/elements/frame.h"
#include "game/drovalink/page.h"
#include "tests/processor_time.h"

#include <benchmark/benchmark.h>

static double FindElements(u32 count)
{
    std::string text = "<drovalink version='1'>";
    for (u32 i = 0; i < count; ++i) text += "<label id='" + std::to_string(i) + "'/>";
    CXmlTree document;
    document.LoadFromMemory(text + "</drovalink>");
    const CMwNodRef<CGameDrovalinkPage> page = new CGameDrovalinkPage({});
    page->LoadFromXml(document.RootElement());
    return MeasureProcessorTime([&] {
        // 7 shares no factor with either count, so the large page is asked for 10,000 different
        // labels: i = 8000 gives 56000 % 50000 = 6000.
        for (u32 i = 0; i < 10'000; ++i) benchmark::DoNotOptimize(page->GetFirstChild(std::to_string(i * 7 % count)));
    });
}

// Finds elements by their ids, as scripts do in each frame.
static void GetFirstChildOfFiftyThousand(benchmark::State& state)
{
    for (auto _ : state) {
        const double seconds = FindElements(500);
        state.counters["seconds"] = seconds;
        state.counters["ratio"] = FindElements(50'000) / seconds;
    }
}
BENCHMARK(GetFirstChildOfFiftyThousand)->Iterations(5);
