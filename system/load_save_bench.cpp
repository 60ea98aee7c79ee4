#include "core/buffer.h"
#include "core/gm_random.h"
#include "system/archive_nod.h"

#include <benchmark/benchmark.h>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <fstream>

namespace {

// One of 50,000 objects that fill a file of 100 MB.
class CBenchPart : public CMwNod {
    MW_CLASS(CBenchPart, CMwNod)

    CFastBuffer<float> Values;
    CFastBuffer<CMwNodRef<CBenchPart>> Parts;
};

} // namespace
template <> inline constexpr u32 ClassIdOf<CBenchPart> = 0x01FF4000;

MW_CLASS_TABLE(CBenchPart) = {
    .ClassId = ClassIdOf<CBenchPart>,
    .Factory = MwNew<CBenchPart>,
    .Chunks = {
        {0x000, kSaved, [](Self& part, CClassicArchive& archive) {
            archive.DoArray(&part.Values);
            archive.DoNodList(&part.Parts);
        }},
    },
};

static CMwNodRef<CBenchPart> MakePart()
{
    static u32 s_State = 1;
    CMwNodRef<CBenchPart> part(new CBenchPart);
    part->Values.resize(496);
    for (float& value : part->Values) value = std::round(GmRandRealSeeded(&s_State, 0, 0x4000)) / 256; // on a grid
    return part;
}

static CMwNodRef<CBenchPart> MakeParts()
{
    CMwNodRef<CBenchPart> root = MakePart();
    while (root->Parts.size() < kMaxNodeCount - 1) root->Parts.push_back(MakePart());
    return root;
}

// The most memory that the process had since the last call, in bytes.
static double PeakMemory()
{
    double kilobytes = 0;
    std::string word;
    for (std::ifstream status("/proc/self/status"); status >> word;)
        if (word == "VmHWM:") status >> kilobytes;
    std::ofstream("/proc/self/clear_refs") << 5;
    return kilobytes * 1024;
}

static double Seconds()
{
    return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

// Times are those of the compression library alone; memory is that of the whole process, as a multiple of the body.
static void Report(benchmark::State& state, std::vector<double> ratios, double memory, double bodySize)
{
    std::ranges::sort(ratios);
    state.counters["times_library"] = ratios[ratios.size() / 2];
    state.counters["times_body_memory"] = memory / bodySize;
}

static void Save50000Objects(benchmark::State& state)
{
    const CMwNodRef<CBenchPart> parts = MakeParts();
    std::vector<double> ratios;
    double memory = 0, bodySize = 0;
    for (auto _ : state) {
        PeakMemory();
        const double start = Seconds();
        CClassicBufferMemory file;
        CSystemArchiveNod::SaveNodToBuffer(file, *parts, kSaveCompressed | kSaveForReading);
        const double saved = Seconds() - start;
        memory = std::max(memory, PeakMemory());

        file.SetPosition(25); // the body follows a header without chunks and references
        const std::unique_ptr<CClassicBufferMemory> body = ReadLzoBlock(file);
        bodySize = body->GetSize();
        const double libraryStart = Seconds();
        benchmark::DoNotOptimize(CompressLzoBlock(body->Bytes));
        ratios.push_back(saved / (Seconds() - libraryStart));
    }
    Report(state, ratios, memory, bodySize);
}
BENCHMARK(Save50000Objects)->Unit(benchmark::kMillisecond)->Iterations(5);

static void Load50000Objects(benchmark::State& state)
{
    CClassicBufferMemory file;
    CSystemArchiveNod::SaveNodToBuffer(file, *MakeParts(), kSaveCompressed | kSaveForReading);
    std::vector<double> ratios;
    double memory = 0, bodySize = 0;
    for (auto _ : state) {
        file.SetPosition(25);
        const double libraryStart = Seconds();
        bodySize = ReadLzoBlock(file)->GetSize();
        const double alone = Seconds() - libraryStart;

        file.SetPosition(0);
        PeakMemory();
        const double start = Seconds();
        const CMwNodRef<CMwNod> parts = CSystemArchiveNod::LoadNodFromBuffer(file);
        ratios.push_back((Seconds() - start) / alone);
        memory = std::max(memory, PeakMemory());
        if (!parts) state.SkipWithError("does not load");
    }
    Report(state, ratios, memory, bodySize);
}
BENCHMARK(Load50000Objects)->Unit(benchmark::kMillisecond)->Iterations(5);
