/*
 * Measures two operations on long recordings: finding the clip triggers that a car passes, and
 * turning a scene recording into ghosts. Both benchmarks build their input outside the measured
 * part and report processor time by hand. Beside the time itself they give a ratio of two
 * measurements from the same run, which depends less on the speed of the machine.
 */
#include "game/clips/clip_group.h"
#include "game/clips/replay_clip.h"
#include "game/map/decoration/decoration.h"
#include "game/map/document/challenge.h"
#include "game/map/grid/map_grid.h"
#include "game/players/player_info.h"
#include "game/replays/ghosts_of_players.h"
#include "game/replays/replay_record.h"
#include "scene/vehicles/visuals/car_samples.h"
#include "tests/processor_time.h"

#include <benchmark/benchmark.h>

#include <cmath>
#include <malloc.h>
#include <random>

// Returns the recording of a car that drove for an hour.
static SGhostSamples MakeLongRun()
{
    SGhostSamples samples;
    samples.ClassId = ClassIdOf<CSceneVehicleCar>;
    samples.Format = u32(ECarSampleFormat::Full);
    samples.Period = 100;
    // 36000 samples of 100 ms make 3600 seconds, which is the hour.
    for (u32 i = 0; i < 36000; ++i) {
        const float angle = float(i) * 0.001f;
        SVehicleState place;
        // The car stays between 200 and 3800 in x and between 500 and 3500 in z, at a constant
        // height, and goes round several times.
        place.Position = { 2000 + 1800 * std::sin(angle), 100, 2000 + 1500 * std::cos(angle * 3) };
        CClassicBufferMemory state;
        WriteCarSample(state, ECarSampleFormat::Full, place, {}, {}, {});
        samples.Add(state.Bytes);
    }
    return samples;
}

// "toReading" is the time that it takes to find the clip triggers on the car's way, divided by the time that it takes
// just to read the car's positions.
static void TriggerHitsOfAGhost(benchmark::State& state)
{
    const SGhostSamples samples = MakeLongRun();
    const CMwNodRef<CGameCtnChallenge> map = new CGameCtnChallenge;
    map->Size = { 128, 32, 128 };
    map->Collection = new CGameCtnCollection;
    map->Decoration = new CGameCtnDecoration;
    map->Decoration->OnCreate();
    const CMapGrid grid(*map);
    const CMwNodRef<CGameCtnMediaClipGroup> group = new CGameCtnMediaClipGroup;
    group->Triggers.resize(100);
    // The fixed seed gives the same cells in each run, so that results can be compared. The 100
    // triggers get 400 cells each.
    std::mt19937 random(5);
    for (u32 i = 0; i < 40000; ++i)
        group->Triggers[i % 100].Coords.push_back({ u32(random() % 128), u32(random() % 32), u32(random() % 128) });
    for (auto _ : state) {
        // DoNotOptimize keeps the compiler from dropping a loop whose results nobody uses.
        const double reading = MeasureProcessorTime([&] {
            for (u32 i = 0; i < samples.GetCount(); ++i) benchmark::DoNotOptimize(samples.GetPosition(i));
        });
        const double hits =
            MeasureProcessorTime([&] { benchmark::DoNotOptimize(FindTriggerHits(*group, samples, grid)); });
        state.SetIterationTime(hits);
        state.counters["toReading"] = hits / reading;
    }
}
BENCHMARK(TriggerHitsOfAGhost)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond)
    ->Iterations(1)
    ->Repetitions(15)
    ->ReportAggregatesOnly();

// Returns the time to convert a recording of two players with a frame every 50 ms. 72,000 frames
// are one hour, and 7,200 are six minutes.
static double Convert(u32 frameCount)
{
    const CMwNodRef<CGamePlayerInfo> players[] = { new CGamePlayerInfo, new CGamePlayerInfo };
    SSceneRecording recording;
    for (u32 i = 0; i < frameCount; ++i) {
        SSceneRecording::SFrame& frame = recording.Frames.emplace_back();
        frame.Time = i * 50 + 50;
        // The player number stands above the lowest 20 bits. It matches the ids 0 and 1 that the
        // players get below.
        for (u32 player = 0; player < 2; ++player) frame.Characters.emplace_back().Id = player << 20;
        SSceneEvent& event = recording.CharacterEvents.emplace_back();
        event.Type = 4;
        event.Time = frame.Time;
        // `%` binds tighter than `<<`, so the events go to the two players in turn.
        event.Id = i % 2 << 20;
    }
    std::vector<CGamePlayerInfo*> infos;
    for (u8 i = 0; i < 2; ++i) {
        players[i]->SetPlayerId(i);
        infos.push_back(players[i].Get());
    }
    const CMwNodRef<CGameCtnReplayRecord> replay = new CGameCtnReplayRecord;
    return MeasureProcessorTime([&] { ConvertReplayToGhosts(recording, infos, {}, {}, 0, *replay); });
}

// "growth" is how many times as long 72,000 frames take as 7,200.
static void GhostsOfARecording(benchmark::State& state)
{
    // The program keeps the memory that it frees, because getting memory from the system again takes longer than
    // filling it.
    mallopt(M_TRIM_THRESHOLD, 1 << 30);
    mallopt(M_MMAP_THRESHOLD, 1 << 30);
    for (auto _ : state) {
        const double longest = Convert(72000);
        state.SetIterationTime(longest);
        // The long recording has ten times as many frames, so a growth near 10 means that the time
        // rises in proportion.
        state.counters["growth"] = longest / Convert(7200);
    }
}
BENCHMARK(GhostsOfARecording)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond)
    ->Iterations(1)
    ->Repetitions(9)
    ->ReportAggregatesOnly();
