/*
 * Measures how long it takes to turn the master server's list of servers into records. MakeAnswer
 * builds the XML once, and each run parses it and reads every element into a new record, timing
 * the two steps apart.
 */
#include "game/online/ctn_server_info.h"

#include "core/text/xml_tree.h"
#include "tests/processor_time.h"

#include <benchmark/benchmark.h>

// Returns an answer of the master server that lists `count` servers.
static CFastString MakeAnswer(u32 count)
{
    CFastString answer = "<r>";
    for (u32 i = 0; i < count; ++i) {
        const CFastString number = std::to_string(i);
        // The number makes the host names, logins and server names differ between records.
        answer += "<s><hn>host" + number + "</hn><p>10.0.0.5</p><q>2350</q><ti>SkVorrit</ti><lo>server" + number +
                  "</lo><b>Somebody</b><c>A description of the server</c><i>$f00Server $fffnumber " + number +
                  "</i><sl>server</sl><f>50000</f><n>1</n><lp>25000</lp><u>0</u><d>0</d><e>0</e><h>0</h><o>1</o>"
                  "<r>1</r><ll>90000</ll><lm>0</lm><lt>3</lt><j>12</j><k>32</k><l>2</l><m>32</m><g>Vorrit</g></s>";
    }
    return answer + "</r>";
}

// The counter "share" is the time for reading the records, divided by the time for parsing their XML.
static void ReadServers(benchmark::State& state)
{
    const CFastString answer = MakeAnswer(10000);
    for (auto _ : state) {
        CXmlTree xml;
        const double parsing = MeasureProcessorTime([&] { xml.LoadFromMemory(answer); });
        std::vector<CMwNodRef<CGameCtnNetServerInfo>> servers;
        // Creating the records and growing the vector count as reading.
        const double reading = MeasureProcessorTime([&] {
            for (auto* host = xml.RootElement()->FirstChildElement(); host; host = host->NextSiblingElement())
                servers.emplace_back(new CGameCtnNetServerInfo)->ReadXml(*host);
        });
        // Only the reading is reported as the benchmark's time; parsing enters through the counter
        // alone.
        state.SetIterationTime(reading);
        state.counters["share"] = reading / parsing;
    }
}
// Each of the 15 repetitions runs the loop once, and only their aggregates are printed.
BENCHMARK(ReadServers)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond)
    ->Iterations(1)
    ->Repetitions(15)
    ->ReportAggregatesOnly();
