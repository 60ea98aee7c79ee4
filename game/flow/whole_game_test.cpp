// The game as a player has it, from its start to its end. The player and the map have Japanese names.
#include "control/label.h"
#include "control/lookup.h"
#include "game/application/flow.h"
#include "game/application/profiles/profiles.h"
#include "game/cameras/game_camera.h"
#include "game/flow/quick_save.h"
#include "game/hud/hud3d.h"
#include "game/map/catalog/collection.h"
#include "game/map/lists/map_info_cache.h"
#include "game/map/lists/replay_record_info.h"
#include "game/menus/ctn_menus_drova_sphere.h"
#include "game/online/advertising/advertising.h"
#include "game/profile/chunks/game_scores.h"
#include "game/profile/profile.h"
#include "game/replays/scene_ghosts.h"
#include "game/scene/game_scene.h"
#include "scene/objects/mobil.h"
#include "tests/fixtures.h"
#include "tests/menus.h"
#include "tests/short_race.h"

#include <gtest/gtest.h>

namespace {

// Answers the dialogs that would otherwise wait for a player, so the flow runs through with no one
// at the screen, and keeps what the test looks at afterwards.
class CShortGame : public CPlayingApp<CShortRace> {
public:
    CMwRoutineOf<SProfileAnswer> DialogCreateProfile(CFastStringInt) override
    {
        co_return { .Kind = SProfileAnswer::Create, .NickName = u"田中" };
    }
    CMwRoutine DialogEndRaceSummary(SRaceSummary summary) override
    {
        Summary = summary;
        co_return;
    }
    void OnTerminated() { HasEnded = true; }
    SRaceSummary Summary = {};
    bool HasEnded = false;
};

class CShortFlow : public CGameFlow {
public:
    using CGameFlow::CGameFlow;
    // Runs the usual loop first, then waits for the quick save before handing on the result, so
    // the flow cannot go on while the save is still running.
    CMwRoutineOf<SPlayed> LocalLoopAfterPlay() override
    {
        const SPlayed played = co_await CGameFlow::LocalLoopAfterPlay();
        co_await QuickSavePlayerBestGhost(App, false, false);
        co_return played;
    }
    CMwRoutineOf<u32> DialogViewReplay() override { co_return kWatch; }
};

struct WholeGame : testing::Test, SGameProgram {
    WholeGame()
    {
        SetDevicesAndConfig(*Game);
        Game->TerminateTarget = { *Game, &CShortGame::OnTerminated };
        Game->Flow = std::make_shared<CShortFlow>(*Game);
        Game->Game.LocalPlayer = Player.Get();
        Menus->Menus = NewMenu("FrameMain:");
        Menus->Dialogs = NewMenu("");
        Menus->SystemDialogs = NewMenu("");
        Game->Menus = Menus.Get();
        Game->Advertising = new CGameAdvertising;
        Game->BasicDialogs->Dialogs = NewMenu("FrameMessage: Label LabelMessage, Button ButtonOk");
    }
    // Runs before the members below are destroyed, so the game shuts down while its menus, player
    // and environment still exist. After a full run this is the second Shutdown, because the test
    // calls it too.
    ~WholeGame() override { Game->Shutdown(); }

    // Looks at the condition before each frame, so no frame runs if it already holds, and at most
    // the given number otherwise. The condition may be asked twice in a row and must not change
    // anything.
    template <class F> bool RunUntil(F isDone, u32 frames = 3000)
    {
        while (frames-- > 0 && !isDone()) Frame();
        return isDone();
    }
    // Tells why a wait failed: the log so far, then the message the game was showing, if there was
    // one.
    std::string GetState() const
    {
        const auto* const label =
            FindNamed<CControlLabel>(Game->BasicDialogs->Dialogs->GetCurrentFrame(), "LabelMessage");
        return Lines.Text + (label ? ToUtf8(label->GetText()) : "no message");
    }
    // Wants exactly one traversal of the scene's zone, so drawing the map twice fails as well.
    // Clear the zones and run a single frame first, or earlier frames are counted too.
    bool IsMapDrawn() const
    {
        return std::ranges::count(Viewport.Zones, Game->GameScene->GetScene()->GetDefaultZone(),
                                  &CHmsViewport::STraversal::Zone) == 1;
    }
    std::string GetAdvertisingZone() const { return Member<CFastString>(*Game->Advertising, "ZoneName"); }
    bool IsMainMenuShown() const
    {
        return Menus->Menus->IsDisplayed && Menus->Menus->GetCurrentFrame() == Menus->FindPage("FrameMain");
    }

    // Declared first, so it exists before the other members and outlives them.
    const CLogCapture Lines;
    SStagedEnvironment Environment;
    const CMwNodRef<CGameCtnObjectInfo> Car = new CGameCtnObjectInfo;
    const CMwNodRef<CGamePlayerInfo> Player = new CGamePlayerInfo;
    const CMwNodRef<CShortGame> Game = new CShortGame;
    const CMwNodRef<CGameCtnMenusDrovaSphere> Menus = new CGameCtnMenusDrovaSphere;
};

} // namespace

// One game goes through all the stages, and later ones need what earlier ones left: the profile
// receives the score, and the race leaves the replay that is watched. An ASSERT stops the test
// where the following lines would have nothing to work on.
TEST_F(WholeGame, StartsPlaysARaceAndItsReplayAndQuits)
{
    const CMwNodRef<CGameCtnChallenge> map = Environment.SaveRaceMap(u"東京");
    CSystemFid* const file = UserFolders().FindFid(kMapsFolder, u"東京.Map.Kvz");

    Environment.AddVehicle(*Car);
    Environment.Save();

    Game->Start();
    ASSERT_TRUE(RunUntil([&] { return IsMainMenuShown(); })) << GetState();
    ASSERT_TRUE(Game->Game.Profile);
    // The profile is named after the UTF-8 bytes of the nickname in hex: 田 is e7 94 b0 and 中 is e4
    // b8 ad.
    EXPECT_EQ(Game->Game.Profile->ProfileName, "e794b0e4b8ad");
    EXPECT_TRUE(Game->Advertising->IsInitialised());
    EXPECT_EQ(GetAdvertisingZone(), "Menus");
    Game->Game.Profile->BindTitle("T1");

    Menus->SelectedChallengeInfo = MapInfoCache().GetOrCreateForFid(*file);
    Menus->RunAction("MenuChooseChallenge_OnOk");
    ASSERT_TRUE(RunUntil([&] { return Game->Switcher->GetMode() == CGameSwitcher::EMode::Playground; })) << GetState();
    Frames(5);
    EXPECT_EQ(GetAdvertisingZone(), ToUtf8(Game->GetChallenge()->Collection->DisplayName));
    Viewport.Zones.clear();
    Frame();
    EXPECT_TRUE(IsMapDrawn());
    // Stays down until the main menu is back. The race summary answers itself, so no other key is
    // needed to get there.
    Key(SDL_SCANCODE_UP, true);
    ASSERT_TRUE(RunUntil([&] { return IsMainMenuShown(); })) << GetState();
    Key(SDL_SCANCODE_UP, false);
    EXPECT_FALSE(Game->GetChallenge() || Game->GameScene || Game->CurrentPlayground);

    const SGamePlayerMapScore* const score = Game->Game.Profile->GameScores->Maps.Find(map->Identifier.Id);
    ASSERT_TRUE(score);
    EXPECT_GT(score->BestTime, 500u);
    EXPECT_EQ(Game->Summary.Record, score->BestTime);
    EXPECT_EQ(Game->Summary.FormerRecord, kNoScore);

    // The file name is the profile's hex name, an underscore and the name of the map.
    CSystemFid* const replay = UserFolders().FindFid(kReplaysFolder, u"Autosaves\\e794b0e4b8ad_東京.Replay.kvz");
    ASSERT_TRUE(replay && replay->Exists());
    CGameCtnReplayRecordInfo& record = ReplayRecordInfos().GetOrCreateReplayInfo(*replay, false);
    EXPECT_GT(record.Summary.BestTime, 500u);
    record.Selected = true;
    Menus->RunAction("MenuReplay_OnOk");
    // Must be in place before the coming frames build the scene of the replay. The lambda ignores
    // its arguments and gives a test car.
    g_SceneGhostServices.CreateMobil = [](auto&&...) -> CMwNodRef<CSceneMobil> { return CShortRace::NewCar().Get(); };
    ASSERT_TRUE(RunUntil([&] { return bool(Game->ClipViewer); })) << GetState();
    Frames(50);
    ASSERT_TRUE(Game->ClipViewer);
    Viewport.Zones.clear();
    Frame();
    EXPECT_TRUE(IsMapDrawn());
    const SGameCameraState view = Game->GameCamera->GetCameraState();
    const CSceneMobil* const car = Game->GameScene->FindSceneMobil(view.FollowedMobilId);
    ASSERT_TRUE(car);
    EXPECT_LT(Length(view.Desc.Location.Transl - car->GetLocation().Transl), 10) << "whoever watches goes along";
    ASSERT_TRUE(Game->GameScene->Hud3d);
    EXPECT_EQ(Game->GameScene->Hud3d->GetShownCount(), 1u) << "the name of the driver";
    Key(SDL_SCANCODE_ESCAPE, true);
    ASSERT_TRUE(RunUntil([&] { return IsMainMenuShown(); })) << GetState();
    EXPECT_FALSE(Game->GetChallenge() || Game->ClipViewer);

    Menus->RunAction("MenuMain_OnQuit");
    ASSERT_TRUE(RunUntil([&] { return Game->HasEnded; })) << GetState();
    // Called here so that the checks below can see what it leaves behind.
    Game->Shutdown();
    EXPECT_FALSE(Game->Advertising->IsInitialised());
    EXPECT_TRUE(Game->ActiveMenus.empty());
    EXPECT_TRUE(Viewport.GetLayerSet().Cameras.empty());
}
