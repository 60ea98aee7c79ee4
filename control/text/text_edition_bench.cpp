/*
 * Times two edits of a long text that wraps at blanks, one big paste and ten typed letters, and
 * sets the cost at two lengths against each other. The text is prepared before the clock starts,
 * so the edits alone are measured.
 */
#include "control/text/text_edition.h"
#include "plug/font/font_bitmap.h"
#include "system/machine/shell.h"
#include "tests/processor_time.h"

#include <benchmark/benchmark.h>

static CControlTextEdition MakeEdition()
{
    const CMwNodRef<CPlugFontBitmap> font = new CPlugFontBitmap;
    for (char16_t letter = ' '; letter <= 'z'; ++letter) font->Glyphs[letter] = { 1, { 0, 0, 1, 1 }, { 0, 0, 1, 1 } };
    CControlTextEdition edition(
        { .MaxLineFeeds = 0, .Font = font.Get(), .Size = { 0.1f, 1 }, .Wrap = CControlTextEdition::EWrap::AtBlanks });
    edition.SetArea({ {}, { 5, 5, 0 } });
    return edition;
}

static double Paste(u32 length)
{
    CFastStringInt text;
    while (text.size() < length) text += text.size() % 1000 == 999 ? u"\n" : u"word ";
    SetClipboardText(text);
    CControlTextEdition edition = MakeEdition();
    // The key code goes in the upper 16 bits; a typed character, as in `Type`, goes in the lower
    // ones.
    return MeasureProcessorTime([&] { edition.OnInputEvent({ Input("_TextChar"), 150 << 16 }, {}); });
}

static double Type(u32 length)
{
    CControlTextEdition edition = MakeEdition();
    edition.SetText(CFastStringInt(length, u'a'));
    return MeasureProcessorTime([&] {
        for (u32 i = 0; i < 10; ++i) edition.OnInputEvent({ Input("_TextChar"), u'b' }, {});
    });
}

// "growth" is how many times longer the work takes with 100,000 characters than with 10,000.
template <double (*Run)(u32)> static void TextEdition(benchmark::State& state)
{
    for (auto _ : state) {
        const double large = Run(100000);
        state.SetIterationTime(large);
        // About 10 means that the time grows in proportion to the length, about 100 that it grows
        // with its square.
        state.counters["growth"] = large / Run(10000);
    }
}
BENCHMARK(TextEdition<Paste>)->UseManualTime()->Repetitions(5)->ReportAggregatesOnly();
BENCHMARK(TextEdition<Type>)->UseManualTime()->Repetitions(5)->ReportAggregatesOnly();
