/*
 * Times two parsers on the same generated text and reports the quotient of their durations as a
 * counter. The text is built before the timed loop, so neither duration contains that work.
 */
#include "xml/reader.h"

#include <benchmark/benchmark.h>

#include <chrono>
#include <tinyxml.h>

// Reads 10 MB of messages with XmlReader and with the parser that builds a tree. "ratio" is how many times as long the
// tree takes.
static void XmlStreamAgainstTree(benchmark::State& state)
{
    const auto seconds = [](auto work) {
        const auto start = std::chrono::steady_clock::now();
        work();
        return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
    };
    CFastString text = "<stream>";
    while (text.size() < 10'000'000)
        text += "<message from='ann@localhost/pc' type='chat'><body>See you at the start &amp; good "
                "luck</body></message>\n";
    text += "</stream>";

    for (auto _ : state) {
        const double tree = seconds([&] {
            TiXmlDocument document;
            document.Parse(text.c_str());
            benchmark::DoNotOptimize(document.RootElement());
        });
        const double stream = seconds([&] {
            size_t size = 0;
            XmlReader reader(text);
            reader.ReadElement();
            // The call before this loop has entered the stream element. Each round enters a
            // message, and the inner loop runs until ReadElement returns false, which also leaves
            // the message. ReadText leaves the body in the same way.
            while (reader.ReadElement()) {
                size += reader.GetAttribute("from").size();
                while (reader.ReadElement()) size += reader.ReadText().size();
            }
            // Uses the sum, so that the compiler cannot drop the reading as work without a result.
            benchmark::DoNotOptimize(size);
        });
        state.counters["ratio"] = tree / stream;
    }
}
BENCHMARK(XmlStreamAgainstTree)->Iterations(1)->Unit(benchmark::kMillisecond);
