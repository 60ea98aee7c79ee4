#include "core/buffer.h"
#include "core/gm/gm_random.h"
#include "system/archive_nod.h"
#include "system/engine.h"

#include <benchmark/benchmark.h>

#include <algorithm>
#include <chrono>
#include <filesystem>
#include <fstream>

#include <malloc.h>

namespace {

// One of 50,000 objects in a file that has 100 MB before it is compressed.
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

// Makes the vertices of a piece of ground, each with position, normal and texture coordinates. A quarter of them have a
// height.
static CMwNodRef<CBenchPart> MakePart()
{
    static u32 s_State = 1;
    CMwNodRef<CBenchPart> part(new CBenchPart);
    for (u32 i = 0; i < 62; ++i) {
        const float height = i % 4 == 0 ? GmRandRealSeeded(&s_State, 0, 10) : 0;
        part->Values.insert(part->Values.end(),
                            { float(i % 8), height, float(i / 8), 0, 1, 0, float(i % 8) / 8, float(i / 8) / 8 });
    }
    return part;
}

static CMwNodRef<CBenchPart> MakeParts()
{
    CMwNodRef<CBenchPart> root = MakePart();
    while (root->Parts.size() < kMaxNodeCount - 1) root->Parts.push_back(MakePart());
    return root;
}

// Returns the most memory that the process had since the last call, in bytes.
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

// A file in a new temporary folder, which the engine shows as a drive.
struct SBenchFile {
    SBenchFile()
    {
        std::string name = std::filesystem::temp_directory_path() / "tavok_XXXXXX";
        Host = mkdtemp(name.data());
        Engine.CreateDrives({ {}, FromUtf8(name), {}, {} });
        Fid = Engine.CreateFidByPath(u":data:\\Parts.Kvz");
    }
    ~SBenchFile() { std::filesystem::remove_all(Host); }

    std::unique_ptr<CClassicBufferMemory> ReadBody() const
    {
        const std::unique_ptr<CClassicBuffer> file = Fid->OpenForReading();
        file->SetPosition(25); // behind the header, which has no chunks and no references
        return ReadLzoBlock(*file);
    }

    CSystemEngine Engine;
    CSystemFid* Fid;
    std::filesystem::path Host;
};

// Reports the time as a multiple of what the compression library takes alone, and the memory of the whole process as a
// multiple of the body's size.
static void Report(benchmark::State& state, std::vector<double> ratios, double memory, double bodySize)
{
    std::ranges::sort(ratios);
    state.counters["times_library"] = ratios[ratios.size() / 2];
    state.counters["times_body_memory"] = memory / bodySize;
}

static void Save50000Objects(benchmark::State& state)
{
    const SBenchFile file;
    const CMwNodRef<CBenchPart> parts = MakeParts();
    std::vector<double> ratios;
    double memory = 0, bodySize = 0;
    for (auto _ : state) {
        PeakMemory();
        const double start = Seconds();
        if (!CSystemArchiveNod::SaveNodToFid(*file.Fid, *parts)) state.SkipWithError("does not save");
        const double saved = Seconds() - start;
        memory = std::max(memory, PeakMemory());

        const std::unique_ptr<CClassicBufferMemory> body = file.ReadBody();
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
    const SBenchFile file;
    CSystemArchiveNod::SaveNodToFid(*file.Fid, *MakeParts());
    malloc_trim(0);
    std::vector<double> ratios;
    double memory = 0, bodySize = 0;
    for (auto _ : state) {
        const double libraryStart = Seconds();
        bodySize = file.ReadBody()->GetSize();
        const double alone = Seconds() - libraryStart;

        PeakMemory();
        const double start = Seconds();
        const CMwNodRef<CMwNod> parts = CSystemArchiveNod::LoadNodFromFid(*file.Fid);
        ratios.push_back((Seconds() - start) / alone);
        memory = std::max(memory, PeakMemory());
        if (!parts) state.SkipWithError("does not load");
    }
    Report(state, ratios, memory, bodySize);
}
BENCHMARK(Load50000Objects)->Unit(benchmark::kMillisecond)->Iterations(5);
