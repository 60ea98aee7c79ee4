#include "game/asset_editors/skins/skin_archive.h"
#include "plug/file/file_tga.h"
#include "tests/installation.h"
#include "tests/processor_time.h"
#include "tests/write_zip.h"

#include <benchmark/benchmark.h>

#include <ctime>

static std::string MakePicture(u32 side)
{
    CPlugFileTga image;
    std::vector<u8> pixels(size_t(side) * side * 4);
    for (size_t i = 0; i < pixels.size(); ++i) pixels[i] = u8(i / 64 * 7 + i % 4 * 50 + (i * 2654435761u >> 29));
    image.SetPixels({ .Format = EPlugImgFormat::Bgra, .NbComp = 4, .Width = side, .Height = side }, std::move(pixels));
    CClassicBufferMemory buffer;
    image.WriteToBuffer(buffer);
    return { buffer.Bytes.begin(), buffer.Bytes.end() };
}

static double GetOwnTime() // returns the processor time that this thread has used, in seconds
{
    timespec time;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return double(time.tv_sec) + double(time.tv_nsec) / 1e9;
}

// Exports a skin of 20 large pictures. "threads" is the processor time of all threads, divided by that of the calling
// thread. If "threads" is lower than the number of cores, some cores stood idle.
static void ExportSkin(benchmark::State& state)
{
    CInstallation installation;
    const std::string picture = MakePicture(2048);
    CZipWriter zip;
    for (u32 i = 0; i < 20; ++i)
        zip.AddFile("Skin" + std::to_string(i) + ".tga", { (const u8*)picture.data(), picture.size() });
    std::vector<u8> archive;
    zip.Close(&archive);
    installation.Disk.Write("user/#Red.zip", { (const char*)archive.data(), archive.size() });
    CSystemFid& draft = *installation->GetUserFolder()->GetFidByPath(u"#Red.zip");
    for (auto _ : state) {
        const double start = GetOwnTime();
        const double all = MeasureProcessorTime([&] { ExportSkinAsDds(draft, nullptr); });
        state.SetIterationTime(all);
        state.counters["threads"] = all / (GetOwnTime() - start);
    }
}
BENCHMARK(ExportSkin)->UseManualTime()->Iterations(1)->Repetitions(3)->ReportAggregatesOnly();
