// Converts all the small meshes of a folder with one command. "TimesThousand" compares the processor time with that of
// a thousand meshes: for four thousand, it should be about 4. "TimesThousandAgain" does the same for a second run of
// the command.
#include "importer/importer.h"
#include "tests/processor_time.h"
#include "tests/temporary_folder.h"
#include "tests/write_3ds.h"

#include <benchmark/benchmark.h>

static void ConvertFolder(benchmark::State& state)
{
    const CTemporaryFolder folder;
    const std::vector<u8> mesh = Write3ds({ Make3dsBox("Box", { 0, 0, 0 }, { 1, 1, 1 }) }, { { .Name = "Box" } });
    const std::filesystem::path before = std::filesystem::current_path();
    setenv("HOME", (folder.Host / "home").c_str(), 1);
    std::FILE* const output = std::fopen("/dev/null", "w");
    double first = 0, again = 0;
    for (int round = 0; auto _ : state) {
        const std::string work = std::to_string(round++);
        for (int i = 0; i < state.range(0); ++i)
            folder.Write(work + "/" + std::to_string(i) + ".3ds",
                         { reinterpret_cast<const char*>(mesh.data()), mesh.size() });
        std::filesystem::current_path(folder.Host / work);
        const auto convert = [&] {
            if (ImporterMain(std::array{ "Solid", "*.3ds" }, output) != 0) state.SkipWithError("not converted");
        };
        first += MeasureProcessorTime(convert);
        again += MeasureProcessorTime(convert);
    }
    std::fclose(output);
    std::filesystem::current_path(before);

    static double s_FirstOfThousand, s_AgainOfThousand;
    if (state.range(0) == 1000) s_FirstOfThousand = first / double(state.iterations());
    if (state.range(0) == 1000) s_AgainOfThousand = again / double(state.iterations());
    state.counters["Seconds"] = first / double(state.iterations());
    state.counters["TimesThousand"] = first / double(state.iterations()) / s_FirstOfThousand;
    state.counters["TimesThousandAgain"] = again / double(state.iterations()) / s_AgainOfThousand;
}
BENCHMARK(ConvertFolder)->Arg(1000)->Arg(4000)->Iterations(3)->Unit(benchmark::kMillisecond);
