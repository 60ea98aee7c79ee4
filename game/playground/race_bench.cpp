#include "game/clips/cameras/effect_shake.h"
#include "game/clips/clip_group.h"
#include "game/map/lists/map_info_cache.h"
#include "game/map/lists/replay_record_info.h"
#include "game/user_folders.h"
#include "plug/traffic/spline_3d.h"
#include "plug/traffic/traffic_graph.h"
#include "plug/vehicle/vehicle_vis_model.h"
#include "tests/played_clip.h"
#include "tests/playground.h"
#include "tests/processor_time.h"
#include "tests/title_game.h"

#include <algorithm>
#include <benchmark/benchmark.h>

namespace {

class CEndlessRaces : public CGameDrovaTitleCore {
public:
    CMwNodRef<CGamePlaygroundModule> CreatePlaygroundModule() override { return new CTestPlayground; }
};

// A title with two maps. On one, the player drives alone. The other one has traffic, a clip that plays all the time,
// and a replay to race against.
struct SRaces : STitleGame {
    SRaces() : STitleGame(new CEndlessRaces)
    {
        Dialogs += "\nFrameDialogViewReplay2: Button ButtonPlay";
        Car->PhyModel = new STestCarModel;
        Car->VisModel = new CPlugVehicleVisModel;
        Environment.SetSize({ 32, 16, 32 });
        Viewport.DrawsItems = true; // so that a frame has the work of a real one, but for the drawing itself
        Environment.SaveRaceMap(u"Alone");
        const CMwNodRef<CGameCtnChallenge> map = Environment.SaveRaceMap(u"Company");
        const CMwNodRef<CPlugSpline3D> lane = new CPlugSpline3D;
        for (const float z : { 10, 250, 500 }) lane->AddPoint({ 100, 90, z }); // long enough for nine cars
        map->Traffic.Graph->AddSpline(lane.Get(), CMwNodRef(new CPlugTrafficFlowDescriptor).Get());
        const CMwNodRef<CGameCtnMediaBlockCameraEffectShake> shake = new CGameCtnMediaBlockCameraEffectShake;
        shake->OnCreate();
        shake->SetEnd(60);
        map->ClipGroupInGame = new CGameCtnMediaClipGroup;
        map->ClipGroupInGame->AddClip(MakeClip(*shake).Get()); // without trigger cells, the clip starts anywhere
        CSystemArchiveNod::SaveNodToFile(u"Maps\\Company.Map.Kvz", *map, Environment.Files->GetUserFolder());
        Open();
        if (!Launch()) throw std::runtime_error(GetState());
        ChooseMap(MapInfoCache().FindByStrippedName(u"Company"));
        Drive([this](CGameCtnReplayRecord& replay) {
            replay.Ghosts[0]->Result.RaceTime = replay.GetDuration();
            CSystemArchiveNod::SaveNodToFile(u"Replays\\Run.Replay.Kvz", replay, Environment.Files->GetUserFolder());
        });
    }

    // Drives for ten seconds, and leaves the race. Returns the processor time of a frame, in seconds.
    double Drive(const std::function<void(CGameCtnReplayRecord&)>& onEnd = [](auto&) {})
    {
        constexpr u32 kFrames = 1000;
        if (!RunUntil([&] { return IsIn(CGameSwitcher::EMode::Playground); })) throw std::runtime_error(GetState());
        Frames(20);
        Key(SDL_SCANCODE_UP, true);
        const double time = MeasureProcessorTime([this] { Frames(kFrames); });
        Key(SDL_SCANCODE_UP, false);
        onEnd(*Game->CurrentPlayground->ReplayRecord);
        Press(SDL_SCANCODE_ESCAPE);
        if (!RunUntil([&] { return GetPage() == "FrameMain"; })) throw std::runtime_error(GetState());
        return time / kFrames;
    }
    double DriveAlone()
    {
        ChooseMap(MapInfoCache().FindByStrippedName(u"Alone"));
        return Drive();
    }
    double DriveInCompany()
    {
        CSystemFid* const replay = UserFolders().FindFid(kReplaysFolder, u"Run.Replay.Kvz");
        Game->Menus->ChosenReplays = { &ReplayRecordInfos().GetOrCreateReplayInfo(*replay, false) };
        Choose(EMenuResult::WatchReplays);
        if (!RunUntil([&] { return bool(Game->Menus->Dialogs->GetCurrentFrame()); }))
            throw std::runtime_error(GetState());
        Answer(Game->Menus->Dialogs, "ButtonPlay");
        return Drive([this](auto&) { HasCompany = Game->GameScene->GetGameMobils().size() == 2; });
    }

    bool HasCompany = false;
};

} // namespace

// "ratio" is how many times as long a frame takes if there is traffic, a clip of the map and an opponent beside the
// player. It is the median of several pairs of races.
static void RaceInCompany(benchmark::State& state)
{
    SRaces game;
    std::vector<double> ratios;
    for (auto _ : state) {
        const double alone = game.DriveAlone(), time = game.DriveInCompany();
        state.SetIterationTime(time);
        ratios.push_back(time / alone);
    }
    if (!game.HasCompany) state.SkipWithError("the opponent has not come");
    std::ranges::nth_element(ratios, ratios.begin() + s64(ratios.size() / 2));
    state.counters["ratio"] = ratios[ratios.size() / 2];
}
BENCHMARK(RaceInCompany)->Iterations(15)->UseManualTime()->Unit(benchmark::kMicrosecond);
