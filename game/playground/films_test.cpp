#include "core/gm/gm_real.h"
#include "game/application/flow.h"
#include "game/application/media_context.h"
#include "game/cameras/game_camera.h"
#include "game/clips/blocks/coloring.h"
#include "game/clips/blocks/depth_of_field.h"
#include "game/clips/blocks/ghost.h"
#include "game/clips/blocks/time.h"
#include "game/clips/cameras/camera_custom.h"
#include "game/clips/cameras/camera_game.h"
#include "game/clips/cameras/effect_shake.h"
#include "game/clips/cameras/effect_tracking.h"
#include "game/clips/clip_viewer.h"
#include "game/clips/media_context.h"
#include "game/clips/replay_clip.h"
#include "game/clips/tracker_context.h"
#include "game/hud/ui_config_mgr.h"
#include "game/local_game.h"
#include "game/map/grid/map_grid.h"
#include "game/media_tracker/editor.h"
#include "game/media_tracker/shoot_params.h"
#include "game/media_tracker/video_shooter.h"
#include "game/replays/scene_ghosts.h"
#include "game/session/play/players_ui.h"
#include "hms/zone.h"
#include "system/archive_nod.h"
#include "tests/media_tracker.h"
#include "tests/played_clip.h"
#include "tests/playground.h"
#include "tests/video_viewport.h"

#include <gtest/gtest.h>
#include <random>

namespace {

// What the player sees in one frame of a film.
struct SSeen {
    float GetDistance(const SSeen& other) const
    {
        const GmIso4 &a = View.Location, &b = other.View.Location;
        return Length(a.Transl - b.Transl) + 10 * Length(a.GetAxisZ() - b.GetAxisZ()) +
               std::fabs(View.Lens.Fov - other.View.Lens.Fov) +
               std::fabs(View.Lens.DofFocusZ - other.View.Lens.DofFocusZ) + 10 * std::fabs(Hue - other.Hue);
    }

    SCameraDesc View;
    float Hue; // the hue of the map's first base, which films can change
};
using FFilm = std::vector<SSeen>;

struct CFilmedGame : CTestPlayground {
    using CTestPlayground::StartNewReplayRecord;
};

// A running game, with functions that make films at random and watch them in the game, in a replay and in the editor.
struct Films : testing::Test, SPlayedGame<CFilmedGame> {
    static constexpr u32 kFrames = 100, kFrameMs = 20;

    Films()
    {
        g_SceneGhostServices.CreateMobil = [](auto&&...) -> CMwNodRef<CSceneMobil> {
            return CTestPlayground::NewCar().Get();
        };
        Core->SetFixedStep(true, kFrameMs);
    }
    ~Films() override { g_SceneGhostServices = m_FormerServices; }

    template <class Block> static Block& Add(CGameCtnMediaClip& film, float start, float end)
    {
        const CMwNodRef<Block> block = new Block;
        block->OnCreate();
        block->SetEnd(end);
        block->SetStart(start);
        film.AddTrack(MakeClip(*block)->Tracks[0].Get());
        return *block;
    }
    static CMwNodRef<CGameCtnMediaClip> MakeFilm(u32 seed)
    {
        constexpr float kEnd = 5, kCut = 0.8f;
        std::mt19937 random(seed);
        const auto choose = [&](s32 from, s32 to) { return std::uniform_int_distribution(from, to)(random); };
        const auto number = [&](float from, float to) { return std::uniform_real_distribution(from, to)(random); };
        const CMwNodRef<CGameCtnMediaClip> film = new CGameCtnMediaClip;
        const CMwNodRef<CGameCtnGhost> author = SMediaTrackerStage::NewGhost();
        Add<CGameCtnMediaBlockGhost>(*film, 0, kEnd).GhostModel = author.Get();
        for (const auto& [start, end] : { std::pair(0.f, kCut), { kCut, kEnd } }) {
            auto& camera = Add<CGameCtnMediaBlockCameraCustom>(*film, start, end);
            const s32 anchor = choose(-1, 1);
            for (auto& key : camera.Keys.Keys) {
                key.Anchor = anchor;
                key.Value.Pos = { number(-20, 20), number(5, 20), number(-20, 20) };
                key.Value.Yaw = number(-1, 1);
                key.Value.Fov = number(40, 80);
            }
        }
        auto& speed = Add<CGameCtnMediaBlockTimeSpeed>(*film, 0, kEnd);
        for (auto& key : speed.Keys.Keys) key.Speed = number(0.3f, 1.5f);
        auto& focus = Add<CGameCtnMediaBlockDOF>(*film, 0, kEnd);
        for (auto& key : focus.Keys.Keys) key.GhostId = choose(0, 1);
        auto& color = Add<CGameCtnMediaBlockColoringBase>(*film, 0, kEnd);
        for (auto& key : color.Keys.Keys) key.State.Hue = number(0.5f, 0.9f);
        if (choose(0, 1)) Add<CGameCtnMediaBlockCameraEffectShake>(*film, 0, kEnd).Keys.Keys[0].Intensity = 3;
        if (choose(0, 1)) Add<CGameCtnMediaBlockCameraEffectInertialTracking>(*film, 0, kEnd);
        return film;
    }

    SSeen See() const
    {
        return { Game->GameCamera->GetCameraState().Desc, Game->GameScene->GetZone()->LightingState.Groups[1].Hue };
    }
    template <class F> FFilm Watch(F frame)
    {
        FFilm seen;
        for (u32 i = 0; i < kFrames; ++i) frame(), seen.push_back(See());
        return seen;
    }
    FFilm WatchPodium()
    {
        LetModeScriptRuleUI(*Game->Network, true);
        CGamePlaygroundUIConfig& ui = Game->Network->UIConfigMgr->GetUIAll();
        ui.SetUISequence(EUISequence::Podium);
        FFilm seen = Watch([this] { Frame(); });
        ui.SetUISequence(EUISequence::Playing);
        Frames(5);
        return seen;
    }
    FFilm WatchReplay(CGameCtnReplayRecord& replay)
    {
        const CMwNodRef<CGameCtnMediaClipViewer> viewer = new CGameCtnMediaClipViewer;
        viewer->Init(CreateMediaContext(*Game).Get(), GetReplayClip(replay, { .WithCamera = true }).Get(), nullptr,
                     true);
        viewer->Start(1);
        FFilm seen = Watch([this] { Frame(); });
        viewer->Release();
        return seen;
    }
    // Returns the film as it is seen in the editor, in its preview and in the video that the editor makes.
    std::array<FFilm, 3> WatchInEditor(const std::function<void(CGameCtnZizuzUzevedaContext&)>& choose)
    {
        const CMwNodRef<CGameCtnZizuzUzevedaContext> context = CreateZizuzUzevedaContext(*Game);
        choose(*context);
        const CMwNodRef<CGameCtnZizuzUzeveda> editor = new CGameCtnZizuzUzeveda;
        editor->SetContext(context.Get());
        editor->InitEditor(*Game);
        editor->Activate();
        auto run = editor->RunEditor();
        const auto frame = [&] { run.Resume(), Frame(); };
        const auto set = [&](const char* action) { WriteMember(*editor, action, static_cast<CMwNod*>(nullptr)); };
        frame();
        set("TimePlayFromStart");
        std::array<FFilm, 3> seen = { Watch(frame) };
        set("TimeStop"), frame();
        set("ButPreview"), run.Resume();
        seen[1] = Watch(frame);
        EXPECT_TRUE(editor->ClipViewer);
        run = {};

        CVideoViewport recorder;
        context->MediaContext->Viewport = &recorder;
        const CMwNodRef<CGameCtnMediaShootParams> params = new CGameCtnMediaShootParams;
        params->VideoFps = 1000 / kFrameMs;
        params->HqMB = false;
        editor->MediaClipPlayer->UninstallAll();
        auto video =
            ShootClip({ .Clip = editor->BuildShootClip(), .Context = context->MediaContext, .Params = params });
        seen[2] = Watch([&] { video.Resume(), Frame(); });
        video = {};
        Core->SetFixedStep(true, kFrameMs);
        editor->Deactivate();
        editor->UninitEditor();
        return seen;
    }

    CFilmedGame& Running = Play();

private:
    const SSceneGhostServices m_FormerServices = g_SceneGhostServices;
};

// Compares two films frame by frame, and returns the largest difference. One film may begin some frames earlier than
// the other. Subtracts how much the film changes from the previous to the next frame, so that small shifts in time do
// not count.
float Compare(const FFilm& a, const FFilm& b)
{
    constexpr s32 kMaxAhead = 15;
    float best = 1e9f;
    for (s32 ahead = -kMaxAhead; ahead <= kMaxAhead; ++ahead) {
        float worst = 0;
        for (s32 i = kMaxAhead; i < s32(a.size()) - kMaxAhead; ++i) {
            const float step = a[size_t(i - 1)].GetDistance(a[size_t(i + 1)]);
            worst = std::max(worst, a[size_t(i)].GetDistance(b[size_t(i + ahead)]) - step);
        }
        best = std::min(best, worst);
    }
    return best;
}

} // namespace

TEST_F(Films, LookTheSameWhereverTheyAreShown)
{
    Game->GameScene->UpdateMapColoringBases(1, {});
    Frames(100); // long enough for the car to come to a stop
    Running.StartNewReplayRecord();
    std::vector<CMwNodRef<CGameCtnMediaClip>> films;
    std::vector<FFilm> podiums;
    for (u32 seed = 1; seed <= 4; ++seed) {
        Map->ClipPodium = films.emplace_back(MakeFilm(seed));
        podiums.push_back(WatchPodium());
    }
    const CMwNodRef<CGameCtnReplayRecord> replay = Running.ReplayRecord;
    Game->Switcher->SwitchModule(CGameSwitcher::EMode::None);
    ASSERT_EQ(replay->Ghosts.size(), 1u);
    Map->ChallengeParameters->RaceValidateGhost = replay->Ghosts[0];
    for (u32 i = 0; i < films.size(); ++i) {
        SCOPED_TRACE(i + 1);
        Map->ClipPodium = films[i];
        const auto [editor, preview, video] =
            WatchInEditor([](CGameCtnZizuzUzevedaContext& context) { context.Clip = EMapClip::Podium; });
        Map->ClipGroupEndRace = new CGameCtnMediaClipGroup;
        Map->ClipGroupEndRace->AddClip(CloneNodViaArchive(*films[i]).Get());
        Map->ClipGroupEndRace->ExcludedClipIndex = 0;
        const FFilm inReplay = WatchReplay(*replay);
        EXPECT_LT(Compare(podiums[i], editor), 0.05f) << "editor";
        EXPECT_LT(Compare(podiums[i], preview), 0.05f) << "preview";
        EXPECT_LT(Compare(podiums[i], video), 0.05f) << "video";
        EXPECT_LT(Compare(podiums[i], inReplay), 0.05f) << "replay";
        Map->ClipGroupEndRace = nullptr;
    }
}

// If a film plays behind the menus, its camera follows the driver in the same way as in the editor.
TEST_F(Films, CameraFollowsTheDriverBehindTheMenus)
{
    Game->Switcher->SwitchModule(CGameSwitcher::EMode::None);
    const CMwNodRef<CGameCtnMediaClip> film = new CGameCtnMediaClip;
    Add<CGameCtnMediaBlockGhost>(*film, 0, 5).GhostModel = SMediaTrackerStage::NewGhost().Get();
    Add<CGameCtnMediaBlockCameraGame>(*film, 0, 5).GhostId = 1;
    PlayClipInScene(*Game, film);
    Frames(5);
    EXPECT_LT(Length(See().View.Location.Transl - GmVec3{ 0, 3, -8 }), 0.1f);
}

// In a film, the race camera follows a recorded car as softly as the player's own car. After the film, it is behind the
// player's car again.
TEST_F(Films, RaceCameraFollowsARecordedCar)
{
    Key(SDL_SCANCODE_UP, true), Frames(150);
    Key(SDL_SCANCODE_RIGHT, true), Frames(200);
    const CMwNodRef<CGameCtnReplayRecord> replay = Running.ReplayRecord;
    Running.StartNewReplayRecord();
    for (const SDL_Scancode key : { SDL_SCANCODE_UP, SDL_SCANCODE_RIGHT }) Key(key, false);
    const CMwNodRef<CGameCtnMediaClip> film = new CGameCtnMediaClip;
    Add<CGameCtnMediaBlockGhost>(*film, 0, 7).GhostModel = replay->Ghosts[0].Get();
    Add<CGameCtnMediaBlockCameraGame>(*film, 0, 7).GhostId = 1;
    film->LocalPlayerGhostId = film->kNone;
    Map->ClipPodium = film;
    LetModeScriptRuleUI(*Game->Network, true);
    CGamePlaygroundUIConfig& ui = Game->Network->UIConfigMgr->GetUIAll();
    ui.SetUISequence(EUISequence::Podium);
    Frames(300);
    const auto getTurn = [&](const CSceneMobil& car) { // in degrees, between the view and the car
        return AcosClamped(Dot(See().View.Location.GetAxisX(), car.GetLocation().GetAxisX())) * 180 / kPi;
    };
    EXPECT_NEAR(getTurn(*Game->GameScene->GetGameMobils().back()->SceneMobil), 24, 10);
    ui.SetUISequence(EUISequence::Playing);
    Frames(20);
    EXPECT_LT(getTurn(*Running.Car), 5);
}

// In each race, the player's former run drives along, although it was given up before the finish. It is where the
// player was as long after the start of the replay.
TEST_F(Films, OpponentsStartWithTheReplay)
{
    Game->LocalGame.Kind = kLocalReplayOpponent;
    Key(SDL_SCANCODE_UP, true);
    GmVec3 former;
    for (u32 race = 0; race < 5; ++race) {
        Game->Switcher->SwitchModule(CGameSwitcher::EMode::None);
        Frames(race);
        const CMwNodRef<CGameCtnReplayRecord> replay = Play().ReplayRecord;
        while (Core->GetGameTime() < replay->GetRecordStartTime() + 1800) Frame();
        const auto& cars = Game->GameScene->GetGameMobils();
        ASSERT_EQ(cars.size(), race == 0 ? 1u : 2u);
        if (race > 0) EXPECT_LT(Length(cars[1]->SceneMobil->GetLocation().Transl - former), 0.1f) << race;
        former = cars[0]->SceneMobil->GetLocation().Transl;
        Frames(10);
        Game->Flow->Opponent = replay;
    }
}

// A film keeps its speed also if frames take long, because its sounds do not wait.
TEST_F(Films, KeepTheirSpeedAtLowFrameRates)
{
    const CMwNodRef<CGameCtnMediaClip> film = new CGameCtnMediaClip;
    Add<CGameCtnMediaBlockTime>(*film, 0, 20);
    for (const u32 frameMs : { 10u, 250u }) {
        Core->SetFixedStep(true, frameMs);
        const CMwNodRef<CGameCtnMediaClipViewer> viewer = new CGameCtnMediaClipViewer;
        viewer->Init(CreateMediaContext(*Game).Get(), film.Get(), nullptr, true);
        viewer->Start(1);
        Frames(5000 / frameMs);
        EXPECT_NEAR(viewer->GetClipPlayer()->GetTime(), 5, 0.3f) << frameMs;
        viewer->Release();
    }
}

// Returns a film whose camera stands at this height.
static CMwNodRef<CGameCtnMediaClip> MakeShot(float height, float seconds)
{
    const CMwNodRef<CGameCtnMediaClip> film = new CGameCtnMediaClip;
    for (auto& key : Films::Add<CGameCtnMediaBlockCameraCustom>(*film, 0, seconds).Keys.Keys)
        key.Value.Pos = { 0, height, 0 };
    return film;
}

// The driver goes through one trigger after another. Each asks for another condition: 1000 is later, or faster, than
// the driver comes along. The first trigger holds two cells of the way, and starts its clip once.
TEST_F(Films, InGameClipsStartWhereTheDriverComesAlong)
{
    const GmVec3 start = Running.Car->GetLocation().Transl;
    const auto getCell = [&](u32 ahead) {
        const GmVec3 place = start + GmVec3{ 0, 0.6f, 32 * float(ahead) };
        return Map->Grid->GetCellGeometry().WorldToCell(place, Map->Size);
    };
    constexpr u32 kConditions = 7;
    Map->ClipGroupInGame = new CGameCtnMediaClipGroup;
    CGameCtnMediaClipGroup& group = *Map->ClipGroupInGame;
    for (u32 i = 0; i < kConditions; ++i) {
        group.AddClip(MakeShot(200 + 100 * float(i), 0.2f).Get());
        group.Triggers[i].Coords = { getCell(i + 1) };
        group.Triggers[i].Condition = i;
        group.Triggers[i].ConditionValue = 1000;
    }
    group.Triggers[0].Coords.push_back(getCell(0));
    for (auto& trigger : group.Triggers) trigger.UpdateBox();

    std::vector<float> heights = { 100 }; // of the view, rounded
    Key(SDL_SCANCODE_UP, true);
    for (u32 i = 0; i < 2000 && Running.Car->GetLocation().Transl.z < start.z + 240; ++i) {
        Frame();
        const float height = std::round(See().View.Location.Transl.y / 100) * 100;
        if (heights.back() != height) heights.push_back(height);
    }
    Key(SDL_SCANCODE_UP, false);
    EXPECT_EQ(heights, (std::vector<float>{ 100, 200, 100, 300, 100, 600, 100, 800, 100 }));
}

// The driver goes round in circles, through a trigger with two cells on opposite sides. Its clip shows the car from
// afar, each time from behind.
TEST_F(Films, InGameClipsPlayAtEachPassing)
{
    const auto isInTrigger = [&] {
        const GmVec3 place = Running.Car->GetLocation().Transl + GmVec3{ 0, 0.6f, 0 };
        return Map->ClipGroupInGame->Triggers[0].Contains(Map->Grid->GetCellGeometry().WorldToCell(place, Map->Size));
    };
    Map->ClipGroupInGame = new CGameCtnMediaClipGroup;
    const CMwNodRef<CGameCtnMediaClip> film = new CGameCtnMediaClip;
    auto& camera = Add<CGameCtnMediaBlockCameraGame>(*film, 0, 0.2f);
    camera.GameCamId = kCameraThirdPersonTop;
    camera.GhostId = 0;
    Map->ClipGroupInGame->AddClip(film.Get());
    Map->ClipGroupInGame->Triggers[0].Coords = { { 0, 14, 2 }, { 1, 14, 1 } };
    Map->ClipGroupInGame->Triggers[0].UpdateBox();
    u32 passings = 0, shots = 0;
    bool wasInTrigger = false, wasShown = false;
    Key(SDL_SCANCODE_UP, true);
    Frames(150);
    Key(SDL_SCANCODE_RIGHT, true);
    for (u32 i = 0; i < 500; ++i) {
        Frame();
        const GmIso4 view = See().View.Location, car = Running.Car->GetLocation();
        const bool isShown = view.Transl.y > car.Transl.y + 5;
        if (!std::exchange(wasInTrigger, isInTrigger()) && wasInTrigger) ++passings;
        if (std::exchange(wasShown, isShown) || !isShown) continue;
        ++shots;
        EXPECT_GT(Dot(view.GetAxisZ(), car.GetAxisZ()), 0.8f);
    }
    for (const SDL_Scancode key : { SDL_SCANCODE_UP, SDL_SCANCODE_RIGHT }) Key(key, false);
    EXPECT_GT(passings, 2u);
    EXPECT_EQ(shots, passings);
}
