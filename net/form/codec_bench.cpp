/*
 * Measures the message codec and the send queue as ratios between two timings on the same machine,
 * so that the results depend less on its speed. MedianSeconds does the repeating, and the
 * benchmark library only runs each function once and shows the counter.
 */
#include "net/form/codec.h"
#include "net/session/send_queue.h"
#include "system/crypto/digest.h"
#include "tests/net_message.h"

#include <benchmark/benchmark.h>

#include <algorithm>
#include <chrono>
#include <random>

static double MedianSeconds(int times, auto work)
{
    std::vector<double> seconds;
    for (int i = 0; i < times; ++i) {
        const auto start = std::chrono::steady_clock::now();
        work();
        seconds.push_back(std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
    }
    // Puts just the middle value in its place, which is cheaper than a full sort. With 101 runs it
    // is the one at index 50, so a few slow runs do not matter.
    std::ranges::nth_element(seconds, seconds.begin() + times / 2);
    return seconds[size_t(times / 2)];
}

// Measures how many times longer it takes to encode and decode a message of 64 KB than only to compute its checksum
// twice.
static void NetCodecAgainstChecks(benchmark::State& state)
{
    SNetSessionConfig config = TestMessageConfig();
    CNetTestMessage message(std::vector<u8>(65536, 42));
    const std::string bytes(65536, 42);
    const SMd5 key = {};
    for (auto _ : state) {
        const double checks = MedianSeconds(101, [&] {
            // Twice, because encoding computes the checksum once and decoding computes it again.
            for (int i = 0; i < 2; ++i) benchmark::DoNotOptimize(HmacMd5(key, bytes));
        });
        const double both = MedianSeconds(101, [&] {
            // Created anew in each run, so that every packet has number 0 and is new to the
            // receiver.
            SNetMessageState numbering(2048);
            FNetPacket packet =
                std::move(CNetForm::BuildPackets(*CNetForm::Encode(message, config), &numbering, false)[0]);
            benchmark::DoNotOptimize(CNetForm::DecodePacket(packet, config, &numbering, true));
        });
        state.counters["ratio"] = both / checks;
    }
}
BENCHMARK(NetCodecAgainstChecks)->Iterations(1)->Unit(benchmark::kMillisecond);

// Measures how many times longer it takes to fill and empty a queue of 100,000 messages than one of 10,000.
static void NetSendQueueGrowth(benchmark::State& state)
{
    const auto run = [](u32 count) {
        // The fixed seed gives each run the same sequence of priorities.
        std::mt19937 random(1);
        CNetSendQueue queue;
        for (u32 i = 0; i < count; ++i) queue.Push(random() % 100, std::vector<u8>(20), {});
        while (queue.GetFirst()) queue.PopFirst();
    };
    for (auto _ : state)
        state.counters["ratio"] = MedianSeconds(11, [&] { run(100000); }) / MedianSeconds(11, [&] { run(10000); });
}
BENCHMARK(NetSendQueueGrowth)->Iterations(1)->Unit(benchmark::kMillisecond);
