#include "core/log.h"
#include "game/application/flow.h"
#include "game/clips/cameras/camera_custom.h"
#include "game/clips/clip_group.h"
#include "game/local_game.h"
#include "game/replays/scene_ghosts.h"
#include "plug/traffic/spline_3d.h"
#include "plug/traffic/traffic_graph.h"
#include "tests/played_clip.h"
#include "tests/playground.h"
#include "tests/processor_time.h"

#include <algorithm>
#include <benchmark/benchmark.h>

namespace {

constexpr u32 kTraffic = 1, kClip = 2, kOpponent = 4, kAll = 7;

// A race over some seconds, with what `Parts` says beside the player.
struct SRaceWithCompany : SPlayedGame<> {
    SRaceWithCompany()
    {
        g_SceneGhostServices.CreateMobil = [](auto&&...) -> CMwNodRef<CSceneMobil> {
            return CTestPlayground::NewCar().Get();
        };
        Car->PhyModel = new STestCarModel;
        Car->VisModel = new STestCarLook;
        Environment.AddVehicle(*Car);
        Drive(0);
        CGameCtnGhost& run = *Replay->Ghosts[0];
        run.Result.RaceTime = Replay->GetDuration();
    }
    ~SRaceWithCompany() { g_SceneGhostServices = {}; }

    double Drive(u32 parts) // returns the processor time, in seconds
    {
        Map->Traffic.Graph = new CPlugTrafficGraph;
        if (parts & kTraffic) {
            const CMwNodRef<CPlugSpline3D> lane = new CPlugSpline3D;
            for (const float z : { 10, 250, 500 }) lane->AddPoint({ 100, 90, z }); // some ten cars
            Map->Traffic.Graph->AddSpline(lane.Get(), CMwNodRef(new CPlugTrafficFlowDescriptor).Get());
        }
        Map->ClipGroupInGame = new CGameCtnMediaClipGroup;
        if (parts & kClip) {
            const CMwNodRef<CGameCtnMediaBlockCameraCustom> camera = new CGameCtnMediaBlockCameraCustom;
            camera->OnCreate();
            camera->SetEnd(60);
            Map->ClipGroupInGame->AddClip(MakeClip(*camera).Get()); // without trigger cells, the clip starts anywhere
        }
        Game->LocalGame.Kind = parts & kOpponent ? kLocalReplayOpponent : kLocalMap;
        Game->Flow->Opponent = parts & kOpponent ? Replay : nullptr;
        const CTestPlayground& race = Play();
        Frames(20);
        Key(SDL_SCANCODE_UP, true);
        const double time = MeasureProcessorTime([this] { Frames(300); });
        Key(SDL_SCANCODE_UP, false);
        if (!Replay) Replay = race.ReplayRecord;
        Game->Switcher->SwitchModule(CGameSwitcher::EMode::None);
        return time;
    }

    const CLogCapture Quiet;
    const CMwNodRef<CGameCtnObjectInfo> Car = new CGameCtnObjectInfo; // the model for the cars of the traffic
    CMwNodRef<CGameCtnReplayRecord> Replay; // of the first race
};

} // namespace

// "ratio" is how many times as long a frame takes with traffic (1), a clip of the map (2), an opponent (4) or all of
// them (7), compared with a frame in which the player drives alone. It is the median of several races.
static void RaceWithCompany(benchmark::State& state)
{
    SRaceWithCompany game;
    const u32 parts = u32(state.range(0));
    std::vector<double> ratios;
    for (auto _ : state) {
        const double alone = game.Drive(0), time = game.Drive(parts);
        state.SetIterationTime(time / 300);
        ratios.push_back(time / alone);
    }
    std::ranges::nth_element(ratios, ratios.begin() + ratios.size() / 2);
    state.counters["ratio"] = ratios[ratios.size() / 2];
}
BENCHMARK(RaceWithCompany)->Arg(kTraffic)->Arg(kClip)->Arg(kOpponent)->Arg(kAll)->Iterations(15)->UseManualTime();
