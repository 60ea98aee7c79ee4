/*
 * Measures how the processor time for colouring a script and for drawing a time line grows with
 * the amount of content. Each benchmark runs the same function with a small and a large amount,
 * reports the time of the large run and puts the ratio of the two into a counter. For the script,
 * a cost in proportion to its length gives about 10. For the time line the number of keys in view
 * stays the same, so a ratio far above 1 means that hidden keys cost time.
 */
#include "control/editors/script_editor.h"
#include "control/editors/time_line.h"
#include "tests/processor_time.h"

#include <benchmark/benchmark.h>

static double ColourScript(u32 length)
{
    std::u32string text;
    while (text.size() < length)
        text += U"declare CMwNod Nod = CGameThing_" + std::u32string(text.size() % 7, U'x') + U"(12, \"text\");\n";
    const CControlScriptEditor::CTextFormatter formatter;
    std::vector<CControlTextEdition::SRun> runs;
    return MeasureProcessorTime([&] { formatter.Format(text, nullptr, &runs); });
}

// Draws a time line with one block of `count` keys, of which a hundred are in view.
static double DrawKeys(u32 count)
{
    struct SKeys : CControlTimeLine2::SIo {
        u32 GetTrackCount() override { return 1; }
        bool IsTrackReadOnly(u32) override { return false; }
        u32 GetBlockCount(u32) override { return 1; }
        float GetBlockStart(u32, u32) override { return 0; }
        float GetBlockEnd(u32, u32) override { return 1; }
        void GetBlockColor(u32, u32, GmColor*) override {}
        u32 GetKeyCount(u32, u32) override { return Count; }
        // Centres the keys on the block, 0.01 apart. With 100 keys, all lie from 0 to 0.99. With
        // 100000, key 49950 is at 0 and key 50049 at 0.99, and the others fall outside the block's
        // range of 0 to 1.
        float GetKeyTime(u32, u32, u32 key) override { return (float(key) - float(Count / 2) + 50) / 100; }
        void ChangeTime(float) override {}
        void SetBlockStart(u32, u32, float) override {}
        void SetKeyTime(u32, u32, u32, float) override {}
        void Select(s32, s32, s32) override {}
        void PickKey(u32, u32, u32) override {}
        void Copy(s32, s32, s32) override {}
        void Paste(s32, s32, s32) override {}
        u32 Count = 0;
    } keys;
    keys.Count = count;
    // Declared after `keys`, so it is destroyed first and its pointer to them stays valid.
    const CMwNodRef<CControlTimeLine2> line = CreateControl<CControlTimeLine2>();
    line->SetIo(&keys);
    return MeasureProcessorTime([&] {
        for (u32 i = 0; i < 1000; ++i) line->Draw();
    });
}

// The counter "growth" tells how many times as long `Run` takes with `Times` times the content.
template <double (*Run)(u32), u32 Count, u32 Times> static void Editor(benchmark::State& state)
{
    for (auto _ : state) {
        const double large = Run(Count * Times);
        // Only the large run counts as the iteration's time; the small run below serves the ratio
        // alone.
        state.SetIterationTime(large);
        state.counters["growth"] = large / Run(Count);
    }
}
BENCHMARK(Editor<ColourScript, 100000, 10>)->UseManualTime()->Repetitions(5)->ReportAggregatesOnly();
BENCHMARK(Editor<DrawKeys, 100, 1000>)->UseManualTime()->Repetitions(5)->ReportAggregatesOnly();
