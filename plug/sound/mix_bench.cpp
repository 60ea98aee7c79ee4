/*
 * Compares mixing WAV files from disk with mixing the same samples from memory. MixFromDisk
 * generates each sound, saves it into a test installation, loads it back through its Fid, and then
 * mixes both sets with equal options.
 */
#include "plug/sound/mix.h"

#include "plug/sound/file_wav.h"
#include "system/archive_nod.h"
#include "tests/installation.h"
#include "tests/processor_time.h"

#include <benchmark/benchmark.h>

// Mixes ten stereo files of one minute each. "ToMemory" tells how many times as long this takes as mixing the same
// sounds from memory.
static void MixFromDisk(benchmark::State& state)
{
    constexpr u32 kRate = 44100, kSeconds = 60;
    CInstallation files;
    std::vector<SPlugMixEntry> onDisk, inMemory;
    for (u32 i = 0; i < 10; ++i) {
        const CMwNodRef<CPlugFileSndGen> sound = new CPlugFileSndGen;
        sound->AllocPcm(kRate * kSeconds, 2, true, kRate);
        // Sets the low byte of each 16-bit sample. The factor makes the files differ: at byte 2,
        // the first file gets 2 and the second gets 4.
        for (size_t at = 0; at < sound->Samples.size(); at += 2) sound->Samples[at] = u8(at * (i + 1));
        const std::string name = std::to_string(i) + ".wav";
        files.Disk.Write("app/GameData/" + name);
        sound->SaveAsWav(files.Disk.Path + u"app\\GameData\\" + Widen(name));
        inMemory.push_back({ sound.Get() });
        onDisk.push_back({ LoadNodRefFromFid<CPlugFileSnd>(*files->GetDataFolder()->GetFidByPath(Widen(name), true)) });
    }
    double fromDisk = 0, fromMemory = 0;
    for (auto _ : state) {
        CMwNodRef<CPlugFileSndGen> a, b;
        fromDisk += MeasureProcessorTime(
            [&] { a = MixSoundFiles(onDisk, 0, kSeconds, { .SamplesPerSec = kRate, .IsStereo = true }); });
        fromMemory += MeasureProcessorTime(
            [&] { b = MixSoundFiles(inMemory, 0, kSeconds, { .SamplesPerSec = kRate, .IsStereo = true }); });
        // The ratio means something only if both mixes gave the same result.
        if (a->Samples != b->Samples) state.SkipWithError("The mixes differ");
    }
    state.counters["ToMemory"] = fromDisk / fromMemory;
}
// Each repetition runs the whole function, so the files are made again, outside the timed loop.
BENCHMARK(MixFromDisk)->Iterations(1)->Repetitions(5)->ReportAggregatesOnly()->Unit(benchmark::kMillisecond);
