#include "motion/test_scene.h"
#include "motion/tracks/mobil_rotate.h"
#include "motion/wind/manager_meteo.h"
#include "motion/wind/wind_blocker.h"

#include <benchmark/benchmark.h>

#include <chrono>
#include <deque>

using Clock = std::chrono::steady_clock;

static double Median(std::vector<double> values)
{
    std::ranges::sort(values);
    return values[values.size() / 2];
}

// Measures frames in which each of many mobils is turned by a CMotionPlayer of its own. "ToRotation" is the time of
// such a frame, divided by the time of a plain loop that only computes as many rotations.
static void PlayRotations(benchmark::State& state)
{
    constexpr u32 kCount = 10'000, kFrameMs = 16;
    CTestScene scene;
    std::deque<CTestMobil> mobils;
    std::vector<CMwNodRef<CMotionPlayer>> players;
    for (u32 i = 0; i < kCount; ++i) players.push_back(mobils.emplace_back(scene).Play(new CMotionTrackMobilRotate));
    const CMotionTrackMobilRotate rotation;
    std::vector<GmIso4> places(kCount);
    std::vector<double> times, ratios;
    for (auto _ : state) {
        const Clock::time_point start = Clock::now();
        scene.Frame(kFrameMs);
        const Clock::time_point middle = Clock::now();
        for (GmIso4& place : places) place = rotation.Turn(place, kFrameMs * 0.001f);
        benchmark::DoNotOptimize(places.data());
        const std::chrono::duration<double, std::nano> frame = middle - start, bare = Clock::now() - middle;
        times.push_back(frame.count() / kCount);
        ratios.push_back(frame / bare);
    }
    state.counters["NsPerPlayer"] = Median(times);
    state.counters["ToRotation"] = Median(ratios);
}
BENCHMARK(PlayRotations)->Unit(benchmark::kMillisecond);

// Measures how fast the wind is found at points among a fleet of boats, whose sails take wind from each other.
static void AskForWind(benchmark::State& state)
{
    const u32 count = u32(state.range(0));
    CTestScene scene;
    std::deque<CTestMobil> boats;
    std::vector<CMwNodRef<CMotionWindBlocker>> sails;
    for (u32 i = 0; i < count; ++i) {
        boats.emplace_back(scene).SetLocation(
            { GmMat3().RotateY(float(i)), { float(i % 10 * 20), 0, float(i / 10 * 20) } });
        sails.emplace_back(boats.back().AddMotion(new CMotionWindBlocker))->Height = 10;
    }
    auto& meteo = static_cast<CMotionManagerMeteo&>(*sails[0]->GetManager());
    const auto field = std::make_shared<GmField2>();
    field->Default = { 1, 1 };
    meteo.StreamFields[0] = meteo.AxisWindFields[0] = field;

    constexpr u32 kQueries = 400;
    std::vector<double> times;
    for (auto _ : state) {
        const Clock::time_point start = Clock::now();
        for (u32 i = 0; i < kQueries; ++i)
            benchmark::DoNotOptimize(meteo.GetWindAt({ float(i % 20) * 11 - 20, float(i / 20) * 11 - 20 }));
        times.push_back(std::chrono::duration<double>(Clock::now() - start).count() / kQueries);
    }
    state.counters["QueriesPerSecond"] = 1 / Median(times);
    state.counters["NsPerBlocker"] = Median(times) * 1e9 / count;
}
BENCHMARK(AskForWind)->ArgName("blockers")->Arg(1)->Arg(100);
