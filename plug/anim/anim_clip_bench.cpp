#include "core/gm/gm_motion.h"
#include "plug/anim/anim_file.h"
#include "tests/humanoid.h"

#include <benchmark/benchmark.h>

#include <chrono>

static void AddClips(CPlugAnimFile& file, u32 count, u32 frameCount)
{
    file.Skels = { MakeHumanoid() };
    file.JointGroups[file.AddJointGroup({}, 0)].SetFullSkeleton(*file.Skels[0]);
    for (u32 i = 0; i < count; ++i) {
        file.AddClip({}, file.AddBakedClip({ frameCount, 40, true }, {}, 0));
        float angle = 0;
        for (GmTransQuat& pose : file.BakedClips.back().Frames) pose.Rot.SetRotX(std::sin(++angle));
    }
}

// Computes the pose of each clip at one moment, as the game does for a crowd in each frame. "ToBlend" is the time that
// this takes, divided by the time for only blending two stored poses of each clip.
static void SampleClips(benchmark::State& state)
{
    using Clock = std::chrono::steady_clock;
    constexpr u32 kClips = 1000, kFrames = 25;
    CPlugAnimFile file;
    AddClips(file, kClips, kFrames);
    GmTransQuat poses[42];
    Clock::duration sampling{}, blending{};
    u32 frame = 0;
    for (auto _ : state) {
        frame = (frame + 7) % (kFrames - 1); // `frame` changes, so that neither loop finds its frames in the cache
        const Clock::time_point start = Clock::now();
        for (const SPlugAnimBakedClip& clip : file.BakedClips) clip.Sample(float(frame) * 0.04f + 0.01f, poses);
        frame = (frame + 6) % (kFrames - 1);
        const Clock::time_point middle = Clock::now();
        for (const SPlugAnimBakedClip& clip : file.BakedClips)
            GmTransQuatBlendArrays({ &clip.Frames[frame * 42], 42 }, { &clip.Frames[frame * 42 + 42], 42 }, 0.25f,
                                   poses);
        benchmark::DoNotOptimize(poses);
        sampling += middle - start;
        blending += Clock::now() - middle;
    }
    state.counters["ToBlend"] = double(sampling.count()) / double(blending.count());
}
BENCHMARK(SampleClips)->Unit(benchmark::kMillisecond);

// Converts a short clip and a long one. The number of frames per second should be the same for both.
static void ConvertClipToEdition(benchmark::State& state)
{
    CPlugAnimFile file;
    AddClips(file, 1, u32(state.range(0)));
    for (auto _ : state) {
        file.EditionClips.clear();
        file.ConvertClipToEdition(0);
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(ConvertClipToEdition)->ArgName("frames")->Arg(300)->Arg(3000)->Unit(benchmark::kMillisecond);
