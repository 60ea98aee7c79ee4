#include "plug/file/block_compression.h"
#include "plug/file/file_dds.h"

#include <benchmark/benchmark.h>

#include <chrono>

#include <squish.h>

// Compresses a picture of 4096 x 4096 with its mip chain, as the importer does. "ToLibrary" is the time that the
// library squish takes for as many pixels with its own loop over all cores, divided by our time.
static void CompressPicture(benchmark::State& state)
{
    using Clock = std::chrono::steady_clock;
    constexpr u32 kSide = 4096;
    const auto format = EPlugImgFormat(state.range(0));
    const int flags = int(state.range(1)) | squish::kColourRangeFit;
    std::vector<u8> pixels(size_t(kSide) * kSide * 4);
    for (size_t i = 0; i < pixels.size(); ++i) pixels[i] = i % 4 == 3 ? 255 : u8((i >> 2) * (i % 4 + 1) / 16 ^ i >> 14);

    std::vector<u8> blocks(pixels.size());
    const Clock::time_point start = Clock::now();
    squish::CompressImage(pixels.data(), kSide, kSide, blocks.data(), flags);
    const std::chrono::duration<double> library = (Clock::now() - start) * 4 / 3;

    std::chrono::duration<double> ours{};
    for (auto _ : state) {
        state.PauseTiming();
        CPlugFileDds image, target;
        image.SetPixels({ .Format = EPlugImgFormat::Bgra, .NbComp = 4, .Width = kSide, .Height = kSide }, pixels);
        state.ResumeTiming();
        const Clock::time_point begin = Clock::now();
        image.BuildMips();
        CompressToBlocks(image, format, target);
        ours += Clock::now() - begin;
    }
    state.counters["MPixel/s"] = benchmark::Counter(kSide * kSide / 1e6, benchmark::Counter::kIsIterationInvariantRate);
    state.counters["ToLibrary"] = library * double(state.iterations()) / ours;
}
BENCHMARK(CompressPicture)
    ->Args({ s64(EPlugImgFormat::Bc1Dxt1), squish::kDxt1 })
    ->Args({ s64(EPlugImgFormat::Bc3Dxt5), squish::kDxt5 })
    ->Args({ s64(EPlugImgFormat::Bc5Ati2n), squish::kBc5 })
    ->UseRealTime()
    ->Unit(benchmark::kMillisecond);
