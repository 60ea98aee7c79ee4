#include "xml/script.h"

#include "core/members/member_path.h"
#include "tests/processor_time.h"

#include <benchmark/benchmark.h>

// Returns the seconds of processor time that the engine needs when a script looks at each of `count` elements.
static double Walk(u32 count)
{
    CFastString text = "<a>";
    for (u32 i = 1; i < count; ++i) text += "<b/>";
    CXmlScriptManager xml;
    const CXmlScriptDocument* const document = xml.Create(text + "</a>");
    return MeasureProcessorTime([&] {
        for (const auto& node : document->Nodes) {
            SMwMemberPath path;
            SMwParamValue value;
            xml.FindChildPath(*node, &path);
            xml.ParamGetByPath(path, &value);
            benchmark::DoNotOptimize(value.Ptr);
        }
    });
}

// "growth" is how many times as long 100,000 elements take as 10,000.
static void WalkDocument(benchmark::State& state)
{
    for (auto _ : state) {
        const double large = Walk(100000);
        state.SetIterationTime(large);
        state.counters["growth"] = large / Walk(10000);
    }
}
BENCHMARK(WalkDocument)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond)
    ->Iterations(1)
    ->Repetitions(15)
    ->ReportAggregatesOnly();
