/*
 * Times one manager step for a crowd of characters and, in the same iteration, the bare sampling
 * of the clips that those characters have just played. The setup builds a file with 100 baked
 * clips and two graphs over the same states, then creates the characters. Update runs before the
 * layers are asked for their clips, so the sampling covers the clips as this step left them. The
 * two durations add up separately over the iterations and end up as counters.
 */
#include "scene/characters/animation/mgr_anim.h"
#include "tests/animated_character.h"

#include <benchmark/benchmark.h>

#include <chrono>

// A crowd of characters of 42 joints with two layers. "ToClips" is how many times as long a step takes as sampling the
// same clips alone.
static void StepCharacters(benchmark::State& state)
{
    using Clock = std::chrono::steady_clock;
    constexpr u32 kClips = 100, kFrames = 25;
    const CMwNodRef<CPlugAnimFile> file = new CPlugAnimFile;
    std::vector<SPlugAnimGraphState> states;
    for (u32 i = 0; i < kClips; ++i) {
        const std::string name = std::to_string(i);
        SPlugAnimBakedClip& clip = AddRestClip(*file, name.c_str(), kFrames, true);
        float angle = 0;
        // The angle starts again in each clip, so the clips hold equal keys, sin(1), sin(2) and so
        // on, while neighbouring elements differ.
        for (GmTransQuat& pose : clip.Frames) pose.Rot.SetRotX(std::sin(++angle));
        states.push_back(MakeClipState(name.c_str(), name.c_str(), name.c_str()));
    }
    AddGraph(*file, states);
    AddGraph(*file, states);

    const u32 count = u32(state.range(0));
    const CMwNodRef<CSceneMgrAnim> manager = new CSceneMgrAnim;
    const auto binding = CSceneGlobalMgrAnim::Get().GetSkelBinding(*file, *file->Skels[0]);
    std::vector<std::array<GmIso4, 42>> joints(count);
    for (u32 i = 0; i < count; ++i) {
        SAnimCharInputs inputs;
        // Characters share clips: with 1000 of them, characters 0, 100, 200 and so on play clip
        // "0".
        inputs.Actions[0] = { CMwId(std::to_string(i % kClips)), 1 };
        manager->CreateAnimChar(*binding, nullptr, joints[i], inputs);
    }
    u32 time = 1000;
    GmTransQuat poses[42];
    const std::span<const u16> tracks = binding->FindLevel(0, 0)->Tracks;
    Clock::duration stepping{}, sampling{};
    for (auto _ : state) {
        const Clock::time_point start = Clock::now();
        // Both arguments must advance together: 25 milliseconds are 0.025 seconds.
        manager->Update(time += 25, 0.025f);
        const Clock::time_point middle = Clock::now();
        for (const std::unique_ptr<SAnimChar>& character : manager->GetAnimChars())
            for (u32 layer = 0; layer < 2; ++layer) {
                SAnimClipList clips;
                character->Layers[layer].CollectClips(&clips);
                for (const SAnimClipContribution& clip : clips)
                    file->BakedClips[clip.Clip].SampleJoints(clip.Time, tracks, poses);
                // Nothing reads the poses, so without this the compiler could drop the sampling
                // and spoil the ratio.
                benchmark::DoNotOptimize(poses);
            }
        stepping += middle - start;
        sampling += Clock::now() - middle;
    }
    state.counters["ToClips"] = double(stepping.count()) / double(sampling.count());
    // A step of 2 ms with 1000 characters gives 2.
    state.counters["UsPerCharacter"] =
        std::chrono::duration<double, std::micro>(stepping).count() / double(state.iterations()) / count;
}
BENCHMARK(StepCharacters)->Arg(1000)->Arg(2000)->Unit(benchmark::kMillisecond);
