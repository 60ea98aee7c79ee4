/*
 * Plays short races in the frames of the game and checks what a player would see, hear or find
 * recorded. A fixture begins a playground for its tests, which send keys, mouse events, pad
 * buttons or page scripts, let frames pass, and then read the car, the camera, the controls, the
 * sound port or the replay. The frames in between matter, because events, settings and pages take
 * effect in them and not in the call itself. A test that switches the game to the mode None ends
 * the playground, so it takes what it still needs from there first. Some plain tests need no race
 * at all: they call the helpers for chat pages, names and screens directly.
 */
#include "game/playground/playground.h"

#include "audio/sound_kinds.h"
#include "control/lists/grid.h"
#include "core/text/i18n.h"
#include "core/text/user_text.h"
#include "game/application/media_context.h"
#include "game/cameras/character_cameras.h"
#include "game/clips/cameras/camera_simple.h"
#include "game/clips/clip_player.h"
#include "game/clips/clip_viewer.h"
#include "game/clips/media_context.h"
#include "game/clips/replay_clip.h"
#include "game/hud/hud3d.h"
#include "game/hud/ui_config_mgr.h"
#include "game/map/decoration/audio.h"
#include "game/play_actions.h"
#include "game/players/avatar.h"
#include "game/players/player_services.h"
#include "game/players/team_profile.h"
#include "game/playground/analyzer.h"
#include "game/playground/chat.h"
#include "game/playground/interface.h"
#include "game/playground/terminals.h"
#include "game/profile/chunks/game_settings.h"
#include "game/profile/chunks/vehicles_settings.h"
#include "game/replays/scene_ghosts.h"
#include "game/scene/stage/map_stage.h"
#include "game/scene/stage/scene_grids.h"
#include "game/session/play/chat.h"
#include "game/session/play/players_ui.h"
#include "hms/view/viewport.h"
#include "input/bindings_config.h"
#include "input/device.h"
#include "input/keys.h"
#include "input/sdl/port.h"
#include "plug/file/bitmap_atlas.h"
#include "plug/file/file_gen.h"
#include "plug/font/text_state.h"
#include "plug/sound/sound_multi.h"
#include "scene/map_coloring.h"
#include "scene/particles/mgr_particle.h"
#include "scene/pocs/listener.h"
#include "scene/pocs/picker_manager.h"
#include "scene/pocs/sound_source.h"
#include "system/packs/pack_desc.h"
#include "tests/fixtures.h"
#include "tests/menus.h"
#include "tests/net_machines.h"
#include "tests/pad.h"
#include "tests/played_clip.h"
#include "tests/playground.h"
#include "tests/scenes.h"

#include <cstring>
#include <gtest/gtest.h>

namespace {

// The playground runs in the frames of the game, as it does for players.
struct Playground : testing::Test, SPlayedGame<> {
    // The chat tests need a session that counts as a network game, so the flag is set by hand once
    // the network is enabled. The caller has to undo this before the test ends: first disable the
    // network, then shut it down.
    CGameNetwork& GoOnline() const
    {
        CGameNetwork& session = *Game->Network;
        SetUpNetwork(session);
        EXPECT_TRUE(EnableNetwork(session, true));
        session.IsInNetworkGame = true;
        return session;
    }
    // Clicks a control, as if the renderer had found it under the pointer.
    void Click(CControlBase& control)
    {
        // The result of the picker names the control that is hit. The coordinates below are
        // therefore the same for all controls and say nothing about where a control is.
        CHmsPicker::SPick& found = CSceneEngine::FindPickerManager()->Picker->Result;
        found.Corpus = control.Item->GetCorpora()[0];
        found.Tree = control.GetDisplayTree();
        SDL_Event event = {};
        event.type = SDL_MOUSEMOTION;
        event.motion.x = event.motion.y = 100;
        GetSdl()->PushEvent(&event);
        Frames(2);
        // Press and release get frames of their own, so that the game sees a button that is held
        // for a while and then let go, which makes a click.
        for (const bool isPressed : { true, false }) {
            event = {};
            event.type = isPressed ? SDL_MOUSEBUTTONDOWN : SDL_MOUSEBUTTONUP;
            event.button.button = SDL_BUTTON_LEFT;
            event.button.state = isPressed;
            GetSdl()->PushEvent(&event);
            Frames(2);
        }
    }
    // The base class has made the game before this member is initialised, so Play can begin the
    // race here, before the body of the test runs. The reference is good until the game is
    // switched to another mode. A test that goes on after that works with the result of a new
    // Play, or holds the playground itself.
    CTestPlayground& Running = Play();
    // Owns the users that a test adds, so that they live as long as the fixture, whatever the
    // players do with the plain pointers they are given.
    std::vector<CMwNodRef<CGamePlayerInfo>> Users;
};

} // namespace

// The key stays down to the end, so the camera is measured while the car is still moving. A camera
// that had stayed at the start would fail the last check as soon as the car is far enough away.
TEST_F(Playground, KeysDriveACar)
{
    const GmVec3 start = Running.Car->GetLocationPtr()->Transl;
    Key(SDL_SCANCODE_UP, true);
    Frames(300);
    const GmVec3 end = Running.Car->GetLocationPtr()->Transl;
    EXPECT_GT(Length(end - start), 5);
    const GmVec3 camera = Running.GameTerminals[0]->GameCamera->SceneCamera->GetLocation().Transl;
    EXPECT_LT(Length(camera - end), 12);
}

TEST_F(Playground, KeysAndMouseFlyTheFreeCamera)
{
    // Returns the whole location, with the rotation as well as the place, because some of the
    // checks below are about turning and others about moving.
    const auto getView = [&] { return Game->GameCamera->SceneCamera->GetLocation(); };
    Press(SDL_SCANCODE_7);
    const GmIso4 before = getView();
    // Without any input the view must stay exactly equal, not just close. A free camera that
    // drifted would also spoil the comparisons that follow.
    Frames(10);
    EXPECT_EQ(getView(), before);
    // The 20 frames after the key is released let any remaining motion end, so that the next
    // location is one at rest.
    Key(SDL_SCANCODE_PAGEUP, true), Frames(50), Key(SDL_SCANCODE_PAGEUP, false), Frames(20);
    const GmIso4 above = getView();
    EXPECT_GT(above.Transl.y, before.Transl.y + 1);
    Key(SDL_SCANCODE_PAGEDOWN, true), Frames(50), Key(SDL_SCANCODE_PAGEDOWN, false), Frames(20);
    // Compares with the upper place, not with the first one: going down for as long as the camera
    // went up must take it at least 1 lower again.
    EXPECT_LT(getView().Transl.y, above.Transl.y - 1);

    // The event carries an absolute position and leaves the relative motion at 0. A turn of the
    // camera can thus only come from the difference between two positions, which is why a place
    // must be known before a drag begins.
    const auto move = [&](s32 x) {
        SDL_Event event = {};
        event.type = SDL_MOUSEMOTION;
        event.motion.x = x, event.motion.y = 100;
        GetSdl()->PushEvent(&event);
        Frames(2);
    };
    // The first move gives the pointer a known place and the second shifts it by 20 with no button
    // held. The view must not turn from this.
    move(100), move(120);
    EXPECT_EQ(getView().GetAxisZ(), before.GetAxisZ());
    const auto press = [&](u8 button, bool isPressed) {
        SDL_Event event = {};
        event.type = isPressed ? SDL_MOUSEBUTTONDOWN : SDL_MOUSEBUTTONUP;
        event.button.button = button;
        event.button.state = isPressed;
        GetSdl()->PushEvent(&event);
        Frames(2);
    };
    // With the right button held, the pointer goes from 120 to 150 and the view turns. The
    // threshold is small because only the fact of turning counts, not the speed.
    press(SDL_BUTTON_RIGHT, true), move(150), press(SDL_BUTTON_RIGHT, false);
    const GmIso4 turned = getView();
    EXPECT_GT(Length(turned.GetAxisZ() - before.GetAxisZ()), 0.01f);
    // The middle button shifts the view from 150 to 180 without turning it: the axis must be
    // exactly that of the turned view, while the place changes.
    press(SDL_BUTTON_MIDDLE, true), move(180), press(SDL_BUTTON_MIDDLE, false);
    EXPECT_EQ(getView().GetAxisZ(), turned.GetAxisZ());
    EXPECT_GT(Length(getView().Transl - turned.Transl), 0.01f);

    // Leaves the free camera by choosing another one, and asks the camera set of the terminal
    // which one is current now.
    Press(SDL_SCANCODE_1);
    EXPECT_EQ(Running.GameTerminals[0]->CameraSet->GetCurrentCam()->Id, kCameraThirdPerson);
}

TEST_F(Playground, FirstPersonViewHidesThePlayersCar)
{
    // Each row has a key, whether the car is visible, and the farthest distance allowed. The
    // nearest distance follows as half of it minus 1: for key 1 it is 12 / 2 - 1 = 5, for key 3 it
    // is 11. For key 2 it is negative and demands nothing. The ranges keep the near and the far
    // outside view apart.
    for (const auto& [key, isSeen, farthest] :
         { std::tuple(SDL_SCANCODE_2, false, 1.5f), { SDL_SCANCODE_1, true, 12.f }, { SDL_SCANCODE_3, true, 24.f } }) {
        Press(key);
        EXPECT_EQ(Running.Car->Item->Groups.IsVisible, isSeen);
        const GmVec3 way = Game->GameCamera->SceneCamera->GetLocation().Transl - Running.Car->GetLocationPtr()->Transl;
        EXPECT_GT(way.y, 0.5f) << "not on the road";
        const float distance = Length(way);
        EXPECT_LE(distance, farthest);
        EXPECT_GE(distance, farthest / 2 - 1);
    }
}

// A player who has paused the game can still fly the free camera.
TEST_F(Playground, FreeCameraFliesWhileTheGameIsPaused)
{
    // The free camera is chosen before the pause, so the key held below has to reach it while the
    // game stands still.
    Press(SDL_SCANCODE_7);
    Press(SDL_SCANCODE_PAUSE);
    const GmVec3 start = Game->GameCamera->SceneCamera->GetLocation().Transl;
    Key(SDL_SCANCODE_UP, true), Frames(100), Key(SDL_SCANCODE_UP, false);
    EXPECT_GT(Length(Game->GameCamera->SceneCamera->GetLocation().Transl - start), 1);
}

// Players cannot enter the space that the map leaves out of its play zone, but rays go through it.
TEST_F(Playground, CarsCannotLeaveThePlayZone)
{
    // Where the closed space begins for a car that drives along z. A car that is stopped ends
    // below this value, and one that gets through ends more than 5 beyond it.
    constexpr float kEdge = 64;
    CGameScene& scene = *Game->GameScene;
    Map->OutOfZoneVolume.Boxes = { { { 0, 0, 6 }, { 23, 15, 8 } } }; // a box from one side of the map to the other
    // Begins a new game for each drive, so that the car starts from the same place each time, and
    // returns how far it has come along z. The car is held by a reference of its own and is read
    // before the game ends.
    const auto drive = [&] {
        const CMwNodRef<CSceneVehicleCar> car = Play().Car;
        Key(SDL_SCANCODE_UP, true), Frames(400), Key(SDL_SCANCODE_UP, false);
        // A ray of length 250 along the same axis must find nothing in any of the three drives,
        // also in the one in which the car is stopped.
        EXPECT_FALSE(scene.GetMgrCollision()->FindFirstContact({}, { { 50, 110, 1 }, { 0, 0, 250 } }));
        const float way = car->GetLocationPtr()->Transl.z;
        Game->Switcher->SwitchModule(CGameSwitcher::EMode::None);
        return way;
    };
    // Ends the race of the fixture, since each drive begins its own. From here on `Running` must
    // not be used.
    Game->Switcher->SwitchModule(CGameSwitcher::EMode::None);
    EXPECT_GT(drive(), kEdge + 5);
    // The boxes have been in the map during the first drive too, and have not stopped the car. It
    // is this mesh in the stage that does, and it stays there while games begin and end.
    scene.Stage->OffZoneMesh = BuildChallengeOffZone(scene, *Map, nullptr);
    ASSERT_TRUE(scene.Stage->OffZoneMesh);
    EXPECT_LT(drive(), kEdge);
    // Without the mesh the way is free again, although the boxes are still in the map. This shows
    // that nothing else was left behind that blocks cars.
    scene.Stage->OffZoneMesh = {};
    EXPECT_GT(drive(), kEdge + 5);
}

// The same keys drive the car or fly the free camera, whichever the player has chosen.
TEST_F(Playground, KeysMoveTheCarOrTheFreeCamera)
{
    // The first number of the result is the way of the car, the second that of the view. Measuring
    // both for the same key shows that it moves one of them and leaves the other alone.
    const auto getWays = [&] { // how far the car and the view move while a key is held
        const auto getPlaces = [&] {
            return std::pair(Running.Car->GetLocationPtr()->Transl,
                             Game->GameCamera->SceneCamera->GetLocation().Transl);
        };
        const auto before = getPlaces();
        Key(SDL_SCANCODE_UP, true), Frames(100), Key(SDL_SCANCODE_UP, false), Frames(2);
        const auto after = getPlaces();
        return std::pair(Length(after.first - before.first), Length(after.second - before.second));
    };
    Frames(100); // waits until the car stands still
    Press(SDL_SCANCODE_7);
    const auto flying = getWays();
    EXPECT_LT(flying.first, 0.1f);
    EXPECT_GT(flying.second, 1);
    // The same key gives the controls back to the car. The view must then stand exactly still
    // where it was left, so the car drives while the free camera keeps its place.
    Press(SDL_SCANCODE_7);
    const auto driving = getWays();
    EXPECT_GT(driving.first, 0.5f);
    EXPECT_EQ(driving.second, 0);
    Press(SDL_SCANCODE_7);
    EXPECT_GT(getWays().second, 1);

    // Static, because its address goes into the bindings of the profile, which the fixture keeps
    // after the body of the test has ended.
    static const SInputDesc s_Gas{ .Name = "Accelerate", .DeviceIndex = 0, .ObjectIndex = 0x201 };
    const auto keys = Profile->GetInputBindings("PlaygroundCommon", false);
    keys->AddAction(&s_Gas);
    // Binds the key that also flies the camera. The free camera is chosen at this moment, so
    // flying must win over the player's own binding, just as it does over the standard one.
    keys->Bind(&s_Gas, *Input->FindDeviceByKind(EInputDeviceKind::Keyboard, 0).Device, 0, SInputKey("UP"));
    Running.OnInputSettingsChanged();
    // New bindings need some frames until the game uses them. Measuring at once could still show
    // the old ones.
    Frames(20);
    EXPECT_GT(getWays().second, 1) << "with a key that the player has chosen for driving";
}

TEST_F(Playground, GameControllersFollowThePlayersSettings)
{
    CInputDevice& device = *Game->InputPort->ConnectedDevices[0];
    device.CanRumble = true;
    // Lifts the car by 8, lets it fall for 300 frames and returns the strongest rumble that was
    // asked for in that time, or 0 if there was none.
    const auto fall = [&] {
        Running.Car->SetLocation({ {}, Running.Car->GetLocationPtr()->Transl + GmVec3{ 0, 8, 0 } });
        float strongest = 0;
        for (u32 i = 0; i < 300; ++i, Frame())
            for (const SInputRumbleRequest& request : device.RumbleRequests)
                strongest = std::max(strongest, request.Intensity);
        // Empties the list, because the requests of the first fall would otherwise count in the
        // second one, which must find nothing.
        device.RumbleRequests.clear();
        return strongest;
    };
    EXPECT_GT(fall(), 0.5f);
    Profile->Get<CGamePlayerProfileChunk_GameSettings>()->RumbleIntensity = 0;
    // The new intensity is read from the profile in this call. The next fall must then ask for no
    // rumble at all, not just for a weak one.
    Running.OnInputSettingsChanged();
    EXPECT_EQ(fall(), 0);

    EXPECT_FALSE(Running.IsPlayedByMouse());
    // Raw axis values, counted from the middle at 32767. The distance 2600 gives 30167, which is
    // rest for a stick but already a small turn for a wheel. The distance 16000 gives 16767, about
    // 0.49 of the way to the end.
    constexpr s32 kMiddle = 32767, kBelowHalf = 16000, kNearMiddle = 2600;
    EXPECT_EQ(CInputPortDx8::ShapeAxis(kMiddle - kNearMiddle), 0) << "many sticks rest there";
    EXPECT_GT(CInputPortDx8::ShapeAxis(kMiddle - kNearMiddle, true), 0) << "wheels rest in the middle";
    auto& vehicle = Profile->Get<CGamePlayerProfileChunk_VehiclesSettings>()->GetVehicle(Map->GetEffectiveVehicle());
    // At 0.49 of its way the axis lies just inside a dead zone of 0.5, so its value must not
    // exceed 0.4. Without a dead zone it must. This holds for sticks and wheels alike, and the
    // setting belongs to the vehicle that the map uses.
    for (const float deadZone : { 0.5f, 0.f }) {
        vehicle.AnalogDeadZone = deadZone;
        Running.OnInputSettingsChanged();
        for (const bool isOfWheel : { false, true })
            EXPECT_EQ(CInputPortDx8::ShapeAxis(kMiddle - kBelowHalf, isOfWheel) > 0.4f, deadZone == 0);
    }
}

TEST_F(Playground, KeysDoNotDriveTheCarInAMenuOrWhileSpectating)
{
    // Waits 100 frames first, so that speed left over from an earlier drive does not count, and
    // then returns the way along z in either direction.
    const auto drive = [&] {
        Frames(100);
        const float start = Running.Car->GetLocationPtr()->Transl.z;
        Key(SDL_SCANCODE_UP, true);
        Frames(200);
        Key(SDL_SCANCODE_UP, false);
        Frames(2);
        return std::fabs(Running.Car->GetLocationPtr()->Transl.z - start);
    };
    // Takes the player out of the race or lets the player back in, as the script of a game mode can do.
    const auto takeOut = [&](bool isOut) {
        Game->Network->UIConfigMgr->GetLocalPlayerConfig().Set<&SGameUIValues::ForceSpectator>(isOut);
    };
    // Being taken out of the race is the first of two independent reasons to ignore the key. It is
    // lifted again before the menu opens, so that the menu alone is tested next.
    takeOut(true);
    EXPECT_LT(drive(), 1);
    takeOut(false);
    const CMwNodRef<CGameMenu> question = NewMenu("A: Button ButtonYes");
    Game->ShowMenu(question.Get(), false);
    EXPECT_LT(drive(), 1);
    Game->HideMenu(question.Get(), false);
    // With both reasons gone the car must drive again. This also proves that the small ways before
    // were not due to a car that could not move.
    EXPECT_GT(drive(), 10);
    Window.Keys[SDL_SCANCODE_LALT] = 1; // the left Alt key is held, too, as players do to see some pages of the mode
    EXPECT_GT(drive(), 10);
}

TEST_F(Playground, KeysOfTheDesktopCanBeSwitchedOffInTheRace)
{
    Frames(2);
    EXPECT_FALSE(Window.IsKeyboardGrabbed);
    // The setting alone changes nothing: the keyboard is grabbed after the playground has been
    // told to read the settings again.
    Game->Config->InputsCaptureKeyboard = true;
    Running.OnInputSettingsChanged();
    const CMwNodRef<CGameMenu> question = NewMenu("A: Button ButtonYes");
    // The second round shows that the grab comes back when the menu has closed, without a new call
    // for the settings.
    for (u32 i = 0; i < 2; ++i) {
        Frames(2);
        EXPECT_TRUE(Window.IsKeyboardGrabbed);
        Game->ShowMenu(question.Get(), false);
        Frames(2);
        EXPECT_FALSE(Window.IsKeyboardGrabbed) << "in a menu";
        Game->HideMenu(question.Get(), false);
    }
}

TEST_F(Playground, AGameControllerMayComeLater)
{
    // Packs two counts into one number: ten times the number of binding tables, plus how many
    // inputs of the last table open the menu. With two tables and one such input it returns 21.
    const auto countBound = [&] {
        u32 count = 0;
        const auto* const map = Input->CurrentActionMap;
        for (const auto& [input, object] : map->Bindings.back()) count += input == GetCommonPlayAction("Menu");
        return map->Bindings.size() * 10 + count;
    };
    Frames(2);
    // Dividing by 10 drops the second count and keeps the number of tables.
    const u32 before = u32(countBound()) / 10;
    // The pad appears while the race is running. Its table must come by itself within a few
    // frames, as the last one, with exactly one input for the menu.
    const SPad pad;
    Frames(5);
    EXPECT_EQ(countBound(), (before + 1) * 10 + 1);
}

// The replay is also right if the car begins anew at another place.
TEST_F(Playground, ReplayFollowsThePathOfTheCar)
{
    std::vector<GmVec3> way;
    Key(SDL_SCANCODE_UP, true);
    for (int i = 0; i < 300; ++i) {
        // About halfway, the car is reset and put down 200 to the side of its first place. The
        // recorded path therefore has a gap that no car has driven through.
        if (i == 155) {
            Running.Car->ResetState(false);
            Running.Car->SetLocation({ {}, way[0] + GmVec3{ 200, 0, 0 } });
        }
        Frame();
        way.push_back(Running.Car->GetLocationPtr()->Transl);
    }
    // Held here because the playground, which has recorded it, ends in the next step.
    const CMwNodRef<CGameCtnReplayRecord> replay = Running.ReplayRecord;
    Game->Switcher->SwitchModule(CGameSwitcher::EMode::None);

    // These services are global, so the former ones are kept and put back at the end. Otherwise
    // later tests would get the cars of this one as ghosts.
    const SSceneGhostServices former = g_SceneGhostServices;
    g_SceneGhostServices.CreateMobil = [](auto&&...) -> CMwNodRef<CSceneMobil> {
        return CTestPlayground::NewCar().Get();
    };
    // Plays the film in short and in long steps. 2800 ms are 700 frames of 4 ms, but only 56 of 50
    // ms, and the ghost must be right in both cases.
    for (const u32 frameMs : { 4u, 50u }) {
        SCOPED_TRACE(frameMs);
        Core->SetFixedStep(true, frameMs);
        const CMwNodRef<CGameCtnMediaClipViewer> viewer = new CGameCtnMediaClipViewer;
        viewer->Init(CreateMediaContext(*Game).Get(), GetReplayClip(*replay, { .WithCamera = true }).Get(), nullptr,
                     true);
        viewer->Start(1);
        // `farthest` shows whether the ghost has reached the second place at all. `worst` is its
        // largest distance from the nearest recorded point, over all frames.
        float farthest = 0, worst = 0;
        for (u32 ms = 0; ms < 2800 && viewer->GetStatus() == CGameCtnMediaClipViewer::EStatus::Running; ms += frameMs) {
            Frame();
            const CGameMobil* const ghost = viewer->GetClipPlayer()->FindEntryOfGhostIndex(1);
            // There may be frames in which the film has no ghost with this index, and these count
            // for nothing.
            if (!ghost) continue;
            const GmVec3 at = ghost->SceneMobil->GetLocationPtr()->Transl;
            farthest = std::max(farthest, Length(at - way[0]));
            float nearest = 1000;
            for (const GmVec3& point : way) nearest = std::min(nearest, Length(at - point));
            worst = std::max(worst, nearest);
        }
        viewer->Release();
        // The first check needs the jump to be played. The second forbids a ghost that glides
        // across the gap: halfway through, it would be about 100 from the nearest point, far more
        // than 0.5.
        EXPECT_GT(farthest, 200);
        EXPECT_LT(worst, 0.5f);
    }
    g_SceneGhostServices = former;
}

// A car's sounds and dust are the same in the race, in the film of the race, and in a video of this film.
TEST(PlayedCar, HasTheSameSoundsAndParticlesInItsReplay)
{
    using enum CPlugVehicleVisModel::ESound;
    // New cars take their look from this static member, so it must be set before the race begins.
    // The car in the race and the ghosts in the film then share the same sound objects, which is
    // what makes them comparable.
    const CMwNodRef<STestCarLook> look = CTestPlayground::s_Look = new STestCarLook;
    // Puts the globals back when the test is left, in whatever way. It is declared before the
    // game, so its destructor runs after the game and its cars are gone.
    const struct SAtEnd {
        ~SAtEnd() { CTestPlayground::s_Look = nullptr, g_SceneGhostServices = Former; }
        SSceneGhostServices Former = g_SceneGhostServices;
    } atEnd;
    // Each kind gets a sound object of its own. The kind can then be told from the object that is
    // heard.
    for (auto& sound : look->Sounds) sound = STestCarLook::NewSound();
    const CMwNodRef<CPlugParticleEmitterModel> dust = new CPlugParticleEmitterModel;
    // A single model of puffs serves all wheels. Its address later finds the group of particles
    // whose puffs are counted.
    CPlugParticleEmitterSubModel& puffs =
        *dust->ParticleEmitterSubModels.emplace_back(new CPlugParticleEmitterSubModel);
    puffs.SpawnCond = CPlugParticleEmitterSubModel::ESpawnCond::Active;
    puffs.MaxParticleCount = 1000;
    puffs.Life = 0.5f;
    // One emitter for each of the wheels 0 to 3. All its slots hold the same dust, so it does not
    // matter which of them the car uses on this ground.
    for (s32 wheel = 0; wheel < 4; ++wheel) {
        const CMwNodRef<CPlugVehicleVisEmitterModel> model = new CPlugVehicleVisEmitterModel;
        model->ParticleModels.fill(dust);
        model->Wheel = wheel;
        look->VisModelShared->EmitterModels.emplace_back(model.Get());
    }

    // What an observer has noticed over many frames: the kinds of sounds heard, the most emitters
    // running at once, and the highest speed given to the sound of the wheels. Two drives are
    // alike if these agree, even if their frames do not match one to one.
    struct SImpression {
        std::set<u32> Sounds;
        u32 Emitters = 0;
        float Fastest = 0;
    };
    // Makes the game here and not through the fixture, which would have begun a race before the
    // look was set.
    SPlayedGame<> played;
    CGameCtnApp& game = *played.Game;
    const auto watch = [&](const CSceneVehicleCar& car, SImpression& impression) {
        // Sounds are compared by identity with those of the look, so other sounds in the game do
        // not count.
        for (const CMwNodRef<CAudioSound>& heard : game.AudioPort->Sounds)
            for (u32 sound = 0; sound < kSoundCount; ++sound)
                if (heard->PlugSound == look->Sounds[sound]->Sound) impression.Sounds.insert(sound);
        const SVehicleVis& vis = *car.GetVis();
        u32 emitters = 0;
        // An emitter counts while it has a start time. Its mere presence on the car says nothing,
        // because an idle one is in the list, too.
        for (u32 i = 0; i < vis.GetEmitters()->GetCount(); ++i)
            emitters += vis.GetEmitters()->GetEmitter(i).StartTime != kNoTime;
        impression.Emitters = std::max(impression.Emitters, emitters);
        const float speed = vis.GetSounds()->GetSource(kWheelSurface)->GetHmsSource().RpmOrSpeed;
        impression.Fastest = std::max(impression.Fastest, speed);
    };

    CTestPlayground& race = played.Play();
    const CMwNodRef<CSceneVehicleCar> car = race.Car;
    SImpression driven;
    // Looks after each single frame, since a short sound such as the horn could begin and end
    // between two looks that are farther apart.
    const auto drive = [&](u32 frames) {
        while (frames-- > 0) played.Frame(), watch(*car, driven);
    };
    // A frozen car still stands on its wheels. If it counted as airborne, the ground under it
    // could not have its effect before the start.
    car->SetPhysicsFrozen(true);
    drive(100);
    EXPECT_FALSE(car->GetVis()->CurState.IsAirborne) << "it waits for the start";
    car->SetPhysicsFrozen(false);
    played.Key(SDL_SCANCODE_UP, true);
    drive(200);
    car->RequestHorn();
    drive(10);
    const auto countPuffs = [&] {
        return game.GameScene->GetScene()->GetManager<CSceneMgrParticle>()->FindGroup(puffs)->GetShownCount();
    };
    // The puffs live for half a second, so some would vanish or appear within 50 frames if their
    // time went on during the pause. The count must stay exactly the same.
    played.Press(SDL_SCANCODE_PAUSE);
    const u32 puffCount = countPuffs();
    played.Frames(50);
    EXPECT_EQ(countPuffs(), puffCount) << "nothing happens while the game stands";
    played.Press(SDL_SCANCODE_PAUSE);
    played.Key(SDL_SCANCODE_UP, false);
    drive(50); // without gas, until the engine has hardly any load
    // Brakes without gas, so that the sound of the brakes is added to those of the horn and of
    // driving.
    car->SetInputBrake(1);
    drive(50);
    EXPECT_TRUE(driven.Sounds.contains(kHorn) && driven.Sounds.contains(kVibrations) &&
                driven.Sounds.contains(kBrakes));
    // All four wheels must have raised dust at the same moment. Without this check and the next, a
    // film in which nothing happens could equal a drive in which nothing happened.
    EXPECT_EQ(driven.Emitters, 4u);
    EXPECT_GT(driven.Fastest, 20);

    const CMwNodRef<CGameCtnReplayRecord> replay = race.ReplayRecord;
    game.Switcher->SwitchModule(CGameSwitcher::EMode::None);
    // Ghosts are made as cars with the same look. This is also what permits the cast to a car
    // further down.
    g_SceneGhostServices.CreateMobil = [](const SGameMobilSkinDesc& desc, CGameScene&) -> CMwNodRef<CSceneMobil> {
        const CMwNodRef<CSceneVehicleCar> ghost = CTestPlayground::NewCar();
        ghost->VisParams.UsesParticlesForVideos = desc.Usage == 9; // Usage 9 is for videos
        return ghost.Get();
    };
    // Plays the film at half speed first, then as a video at full speed. The speed in the
    // impression must be the recorded one both times: one derived from the movement on the screen
    // would be only half as high in the first round.
    for (const auto& [speed, isVideo] : { std::pair(0.5f, false), { 1, true } }) {
        SCOPED_TRACE(speed);
        const CMwNodRef<CGameCtnMediaContext> context = CreateMediaContext(game);
        context->IsShooting = isVideo;
        const CMwNodRef<CGameCtnMediaClipViewer> viewer = new CGameCtnMediaClipViewer;
        viewer->Init(context.Get(), GetReplayClip(*replay, { .WithCamera = true }).Get(), nullptr, true);
        viewer->Start(speed);
        SImpression seen;
        // The limit ends the loop if the film should not stop by itself. The drive has a little
        // over 400 frames and takes about twice as many at half speed, so a normal film ends long
        // before 3000.
        for (u32 i = 0; i < 3000 && viewer->GetStatus() == CGameCtnMediaClipViewer::EStatus::Running; ++i) {
            played.Frame();
            if (const CGameMobil* const ghost = viewer->GetClipPlayer()->FindEntryOfGhostIndex(1))
                watch(static_cast<const CSceneVehicleCar&>(*ghost->SceneMobil), seen);
        }
        viewer->Release();
        EXPECT_EQ(seen.Sounds, driven.Sounds);
        EXPECT_EQ(seen.Emitters, driven.Emitters);
        EXPECT_NEAR(seen.Fastest, driven.Fastest, 1);
    }
}

// A replay is full after hours. Then a new one begins, unless a player has reached the finish in the full one.
TEST_F(Playground, FullReplayIsReplacedUnlessItHasAFinishedRace)
{
    // The ghost must have at least one sample before it can be filled, because that one is
    // repeated.
    Frames(50);
    // fills the replay, as if the car had stood there for hours, and returns the message on the screen
    const auto fill = [&] {
        // Add returns false once nothing more fits, which ends the loop below. The sample is
        // copied first, because adding to the same storage could move it.
        SGhostSamples& samples = Running.ReplayRecord->Ghosts[0]->EditSamples();
        const std::vector<u8> last(samples.Get(0).begin(), samples.Get(0).end());
        while (samples.Add(last)) {
        }
        Frames(20);
        return ToUtf8(static_cast<CControlLabel*>(Find("LabelMessage"))->Label);
    };
    const CMwNodRef<CGameCtnReplayRecord> full = Running.ReplayRecord;
    EXPECT_EQ(fill(), "The replay is full: a new one begins.");
    // The full record is no longer written to, but it is kept as the previous one, so the race
    // driven so far is not lost.
    ASSERT_NE(Running.ReplayRecord, full);
    EXPECT_EQ(Running.PrevReplayRecord, full);
    Frames(50);
    const CMwNodRef<CGameCtnReplayRecord> driven = Running.ReplayRecord;
    const SGhostSamples& samples = driven->Ghosts[0]->GetSamples();
    // The new record has run for about 70 frames: 20 within `fill` and 50 after it. The 5 to 9
    // samples show that it began empty and that recording goes on, at one sample in roughly 8 to
    // 14 frames.
    EXPECT_GT(samples.GetCount(), 4u);
    EXPECT_LT(samples.GetCount(), 10u);
    // A race time marks the ghost as one that has finished. Filling this record must therefore end
    // the recording and not replace it.
    driven->Ghosts[0]->Result.RaceTime = 500;
    EXPECT_EQ(fill(), "The replay is full: it ends here.");
    const u32 count = samples.GetCount();
    // Nothing may be added any more, and the record must still be the same object with the
    // finished race in it.
    Frames(50);
    EXPECT_EQ(Running.ReplayRecord, driven);
    EXPECT_EQ(samples.GetCount(), count);
}

TEST_F(Playground, ShowsNamesAndAvatarsOverGhosts)
{
    const SSceneGhostServices former = g_SceneGhostServices;
    // The service captures this flag by reference and reads it at each call. The second round of
    // the loop thus gets a ghost that is no car.
    bool isCar = true;
    g_SceneGhostServices.CreateMobil = [&](auto&&...) {
        return isCar ? CMwNodRef<CSceneMobil>(CTestPlayground::NewCar().Get()) : NewMobil();
    };
    const CMwNodRef<CPlugBitmap> picture = new CPlugBitmap;
    picture->InitAsGenerated(4, 4, EPlugImgFormat::Bgra, 4);
    // A plain generated picture is enough as the standard avatar. The marker only needs some
    // picture, for the checks without a name.
    Game->Game.DefaultAvatar = picture.Get();
    const auto findAvatar =
        std::exchange(g_PlayerServices.FindAvatar, [](auto&&...) { return CGameAvatar::CreateFromPack(nullptr); });
    const CMwNodRef<CGameCtnGhost> best = new CGameCtnGhost;
    best->Driver.Nickname = u"Bob";
    CGameScene& scene = *Game->GameScene;
    Frames(50);
    // Runs once with a car and once with another object. The loop ends by the break at its end,
    // after the second round.
    for (;; isCar = false) {
        SCOPED_TRACE(isCar);
        CGameCtnGhost& ghost = CSceneGhosts::Of(scene).Add(*best, 0);
        // Puts the ghost 50 ahead of the camera before each count, so that its marker cannot be
        // missing merely because it is out of view. The frame then updates the markers.
        const auto count = [&] {
            GmIso4 ahead = Game->GameCamera->SceneCamera->GetLocation();
            ahead.Transl += ahead.GetAxisZ() * 50;
            ghost.SceneGhost->SceneMobil->SetLocation(ahead);
            Frame();
            return scene.Hud3d->GetShownCount();
        };
        // Adding the ghost to the list does not show it yet. Its marker appears once the ghost is
        // in the scene.
        EXPECT_EQ(count(), 0u);
        ghost.AddToScene(0);
        EXPECT_EQ(count(), 1u);
        // The first press hides the names, the second brings them back.
        for (const size_t shown : { 0u, 1u }) {
            Press(SDL_SCANCODE_GRAVE);
            EXPECT_EQ(count(), shown);
        }
        // The marker over a ghost without a name shows only a picture of the player. The marker disappears when the
        // user turns such pictures off.
        const CFastStringInt name = std::exchange(ghost.Driver.Nickname, u"");
        for (const bool isPictured : { false, true, false, true }) {
            Profile->GetGameSettings().EnableAvatars = isPictured;
            EXPECT_EQ(count(), isPictured);
        }
        // The name comes back before the ghost leaves the scene, so that the last count is 0
        // because of the removal and not because there is nothing to show.
        ghost.Driver.Nickname = name;
        ghost.RemoveFromScene();
        EXPECT_EQ(count(), 0u);
        if (!isCar) break;
    }
    g_SceneGhostServices = former;
    g_PlayerServices.FindAvatar = findAvatar;
}

TEST_F(Playground, KeysPauseTheGameAndRequestTheMenu)
{
    // Tells from the game clock whether the game runs. Frames still pass during a pause, but this
    // clock stands.
    const auto runs = [&] {
        const u32 before = Core->GetGameTime();
        Frames(5);
        return Core->GetGameTime() != before;
    };
    EXPECT_TRUE(runs());
    Press(SDL_SCANCODE_PAUSE);
    EXPECT_FALSE(runs());
    Press(SDL_SCANCODE_PAUSE);
    EXPECT_TRUE(runs());
    // Pauses once more, so that Escape is tested in a paused game, and makes sure that the pause
    // itself has not asked for the menu.
    Press(SDL_SCANCODE_PAUSE);
    EXPECT_FALSE(Running.IsMenuRequested);
    Press(SDL_SCANCODE_ESCAPE);
    EXPECT_TRUE(Running.IsMenuRequested);
}

TEST_F(Playground, ThePagesOfTheModeAreShown)
{
    CGameNetwork& session = *Game->Network;
    LetModeScriptRuleUI(session, true);
    CGamePlaygroundUIConfigMgr& manager = *session.UIConfigMgr;
    CGamePlaygroundUILayer* layer = nullptr;
    ASSERT_EQ(manager.UILayerCreate(layer), kParamDone);
    layer->SetPage("<label id=\"Hello\" text=\"Go!\"/>");
    manager.GetUIAll().AddLayer(layer);
    // Counts the pages that are shown, which are the direct children of this container.
    const auto count = [&] {
        return static_cast<CControlContainer*>(Find("FrameDrovalinkPageContainer"))->GetChilds().size();
    };
    // A page is not built in the frame in which its text is set. Each change below therefore gets
    // 30 frames before its result is read.
    Frames(30);
    EXPECT_EQ(count(), 1u);

    // Action key 2 is F6 here. F5 is pressed first and must give no answer, which shows that the
    // page does not react to just any of these keys.
    layer->SetPage("<quad bgcolor=\"F00\" action=\"Ready\" actionkey=\"2\"/>");
    Frames(30);
    // Looks for the answer under the id of the layer and returns an empty text if there is none.
    const auto getAnswer = [&] {
        const SPlayerPageAnswer* const answer = Player->PageAnswers.FindPageAnswer(layer->GetId().GetText());
        return answer ? answer->Answer : "";
    };
    Press(SDL_SCANCODE_F5);
    EXPECT_EQ(getAnswer(), "");
    Press(SDL_SCANCODE_F6);
    EXPECT_EQ(getAnswer(), "Ready");
    // Forgets the answer of the key. The same text can then only come from the click.
    Player->PageAnswers.Layers.clear();
    std::vector<CControlBase*> buttons;
    static_cast<CControlContainer*>(Find("FrameDrovalinkPageContainer"))
        ->CollectDescendantsOfClass(ClassIdOf<CControlQuad>, buttons);
    ASSERT_EQ(buttons.size(), 1u);
    Click(*buttons[0]);
    EXPECT_EQ(getAnswer(), "Ready");

    Player->ZonePath = u"World|France|Paris";
    layer->SetPage("<playerlist lines=\"3\" columns=\"1\" status=\"Playing\"/>");
    Frames(30);
    std::vector<CControlBase*> names;
    static_cast<CControlContainer*>(Find("FrameDrovalinkPageContainer"))
        ->CollectDescendantsOfClass(ClassIdOf<CControlLabel>, names);
    // A list of three lines has labels for all of them, but only one player is there. The parent
    // must be visible, so that a hidden spare line does not count.
    const auto isPlayer = [&](CControlBase* name) {
        return static_cast<CControlLabel*>(name)->Label == Player->Name && name->GetParent()->GetIsVisible();
    };
    EXPECT_EQ(std::ranges::count_if(names, isPlayer), 1);
    // The zone path goes from large to small. The list shows its second part, the country, and not
    // the city.
    EXPECT_TRUE(std::ranges::any_of(
        names, [](CControlBase* each) { return static_cast<CControlLabel*>(each)->Label == u"France"; }));

    // A variable that a page writes for the network must arrive in the values of the local
    // player's configuration.
    layer->SetPage("<script>main() { declare netwrite Integer Net_Seen for UI; Net_Seen = 5; }</script>");
    Frames(30);
    EXPECT_TRUE(manager.GetLocalPlayerConfig().GetScriptTraits()->NetWrite->Find("Net_Seen")) << "for the mode";
    // A text that is rejected also removes the page that was there before, so the count falls to 0
    // and does not stay at 1.
    layer->SetPage("<?xml version='1.0'?><page version='1'><label text='hi'/></page>");
    Frames(30);
    EXPECT_EQ(count(), 0u) << "it is no page";
    layer->SetPage("<label text='hi'/>");
    Frames(30);
    // A hidden layer keeps its page: the child is still in the container and is just not visible.
    // Destroying the layer is what removes it.
    layer->SetIsVisible(false);
    Frames(30);
    EXPECT_FALSE(static_cast<CControlContainer*>(Find("FrameDrovalinkPageContainer"))->GetChilds()[0]->GetIsVisible());
    manager.UILayerDestroy(layer);
    Frames(30);
    EXPECT_EQ(count(), 0u);
}

TEST_F(Playground, NowInPageScriptsIsTheGameTime)
{
    LetModeScriptRuleUI(*Game->Network, true);
    CGamePlaygroundUIConfigMgr& manager = *Game->Network->UIConfigMgr;
    CGamePlaygroundUILayer* layer = nullptr;
    ASSERT_EQ(manager.UILayerCreate(layer), kParamDone);
    // The page is XML, so the operator `<=>` must be written with entities. The script writes the
    // time again in each frame, which keeps the label up to date.
    layer->SetPage(
        "<label id=\"out\"/><script>main() { declare Out &lt;=&gt; (Page.GetFirstChild(\"out\") as CYvLabel); "
        "while (True) { Out.Value = \"\" ^ Now; yield; } }</script>");
    manager.GetUIAll().AddLayer(layer);
    Frames(30);
    // The pause comes before the long wait. The game clock stands during these 200 frames while
    // any other clock would run on, so equal numbers at the end prove which one the script reads.
    Press(SDL_SCANCODE_PAUSE);
    Frames(200);
    std::vector<CControlBase*> labels;
    static_cast<CControlContainer*>(Find("FrameDrovalinkPageContainer"))
        ->CollectDescendantsOfClass(ClassIdOf<CControlLabel>, labels);
    ASSERT_EQ(labels.size(), 1u);
    EXPECT_EQ(ToUtf8(static_cast<CControlLabel*>(labels[0])->Label), std::to_string(Core->GetGameTime()));
}

TEST_F(Playground, PagesCanSetTeamAndSpectatorModeOnlyAfterAClick)
{
    LetModeScriptRuleUI(*Game->Network, true);
    CGamePlaygroundUIConfigMgr& manager = *Game->Network->UIConfigMgr;
    CGamePlaygroundUILayer* layer = nullptr;
    ASSERT_EQ(manager.UILayerCreate(layer), kParamDone);
    manager.GetUIAll().AddLayer(layer);
    // Each wish comes with its own check. Their order matters for the first two: the first leaves
    // team 2 requested, so the check of the second, for team 1, is false until its own click.
    const std::pair<const char*, std::function<bool()>> wishes[] = {
        { "JoinTeam2();", [&] { return Player->PlaygroundTeamRequested == 2; } },
        { "LocalPlayerInfo.PlaygroundTeamRequested = 1;", [&] { return Player->PlaygroundTeamRequested == 1; } },
        { "UI.ForceSpectator = True;", [&] { return Running.IsSpectating(*Running.GameTerminals[0]); } },
    };
    for (const auto& [wish, isFulfilled] : wishes) {
        // The script repeats the wish in each frame. It is thus refused for 30 frames and granted
        // after the click, although the script itself does nothing different. The quad is there to
        // be clicked.
        layer->SetPage("<quad bgcolor=\"F00\" scriptevents=\"1\"/><script>main() { while (True) { " +
                       CFastString(wish) + " yield; } }</script>");
        Frames(30);
        EXPECT_FALSE(isFulfilled()) << wish;
        std::vector<CControlBase*> buttons;
        static_cast<CControlContainer*>(Find("FrameDrovalinkPageContainer"))
            ->CollectDescendantsOfClass(ClassIdOf<CControlQuad>, buttons);
        ASSERT_EQ(buttons.size(), 1u);
        Click(*buttons[0]);
        Frames(3);
        EXPECT_TRUE(isFulfilled()) << wish;
    }
}

// The map has a clip for the podium. The clip's camera takes the place of the player's camera.
TEST_F(Playground, PodiumSequencePlaysThePodiumClipOfTheMap)
{
    const CMwNodRef<CGameCtnMediaBlockCameraSimple> camera = new CGameCtnMediaBlockCameraSimple;
    camera->OnCreate();
    // All keys of the camera are at a height of 500, where the player's own cameras do not come.
    // The height alone then tells which camera is in use, at whatever time of the clip.
    for (auto& key : camera->Keys.Keys) key.View.Location.Transl = { 0, 500, 0 };
    Map->ClipPodium = MakeClip(*camera);
    LetModeScriptRuleUI(*Game->Network, true);
    CGamePlaygroundUIConfig& ui = Game->Network->UIConfigMgr->GetUIAll();
    const auto getHeight = [&] { return Game->GameCamera->SceneCamera->GetLocation().Transl.y; };
    Press(SDL_SCANCODE_2); // the view through the player's eyes, in which the player's own car is hidden
    ui.SetUISequence(EUISequence::Podium);
    Frames(30);
    // sets the clock back, as can happen on the machine of a guest
    Core->InitSimulationSchedule(Core->GetGameTime() - 200);
    Frames(5);
    EXPECT_FLOAT_EQ(getHeight(), 500);
    // The clip looks from outside, so the car that the first-person view had hidden must be
    // visible again.
    EXPECT_TRUE(Running.Car->Item->Groups.IsVisible);
    // The clip must stand still while the game is paused. If its time went on, 3000 frames would
    // be more than enough to complete the sequence, since the 450 below are.
    Press(SDL_SCANCODE_PAUSE), Frames(3000), Press(SDL_SCANCODE_PAUSE);
    EXPECT_FALSE(Member<bool>(ui, "UISequenceIsCompleted"));
    Frames(450);
    EXPECT_TRUE(Member<bool>(ui, "UISequenceIsCompleted"));
    // When the mode goes on to another sequence, the view must return to the player's camera, far
    // below 500.
    ui.SetUISequence(EUISequence::Playing);
    Frames(30);
    EXPECT_LT(getHeight(), 400);
}

TEST_F(Playground, CarsFlashOnThePodium)
{
    LetModeScriptRuleUI(*Game->Network, true);
    CGamePlaygroundUIConfig& ui = Game->Network->UIConfigMgr->GetUIAll();
    // A reference to the state of the car, so that the loop below sees each change of the lights.
    const SVehicleVisState& car = Running.Car->GetVis()->CurState;
    ui.SetUISequence(EUISequence::Podium);
    const auto waitFor = [&](bool areOn) { // returns how long it has taken, in ms
        const u32 start = Core->GetGameTime();
        // The limit of 500 frames ends the wait if the lights do not change. The caller then gets
        // the length of the whole wait.
        for (int i = 0; i < 500 && car.LightsOn != areOn; ++i) Frame();
        return Core->GetGameTime() - start;
    };
    // The lights go on after about 3000 ms and off again about 500 ms later. The last wait is
    // expected to run out, and its 500 frames must last more than 4000 ms, longer than the first
    // flash took to come.
    EXPECT_NEAR(waitFor(true), 3000, 200);
    EXPECT_NEAR(waitFor(false), 500, 30);
    EXPECT_GT(waitFor(true), 4000u) << "once";
}

TEST_F(Playground, NoticesAreSeenAndHeard)
{
    CGamePlaygroundInterface& interface = *Running.GetInterface();
    // Makes one sound for each value, including the last, so that a notice finds its own at the
    // matching index and can be recognised by it.
    for (u32 i = 0; i <= u32(EUISound::Last); ++i) interface.NoticeSounds.emplace_back(new CPlugSoundMulti);
    Game->Network->UIConfigMgr->QueueNotice({ .Text = u"Half time", .Level = ENoticeLevel::MapWarning });
    Frames(2);
    const auto* const text = static_cast<CControlLabel*>(Find("LabelMessage"));
    EXPECT_EQ(text->Label, u"Half time");
    const auto& sounds = Game->AudioPort->Sounds;
    // A warning about the map plays the sound at index 12 and, as checked below, its variant 4.
    const auto heard = std::ranges::find(sounds, interface.NoticeSounds[12], &CAudioSound::PlugSound);
    ASSERT_NE(heard, sounds.end());
    EXPECT_EQ(static_cast<CAudioSoundMulti&>(**heard).Variant, 4u);
    Game->Network->UIConfigMgr->QueueNotice({ .Text = u"|UD|A wins", .Level = ENoticeLevel::MapWarning });
    Frames(2);
    // The text begins with what looks like a mark for translators. It is compared after it has
    // been resolved, because that is what the label shows, and must come out unchanged.
    EXPECT_EQ(CClassicI18n::s_Instance.ResolveText(text->Label), u"|UD|A wins") << "as the label shows it";
    // This notice is queued between two games, and is too old when the second one begins.
    Game->Switcher->SwitchModule(CGameSwitcher::EMode::None);
    Game->Network->UIConfigMgr->QueueNotice({ .Text = u"The last one has won" });
    // The notice waits through 600 frames without a game. The next one must not show it as if it
    // were news.
    Frames(600);
    Play();
    Frames(2);
    EXPECT_NE(static_cast<CControlLabel*>(Find("LabelMessage"))->Label, u"The last one has won");
}

TEST_F(Playground, BasesCarryTheEmblemsOfTheTeams)
{
    Game->GameScene->UpdateMapColoringBases(1, {});
    CSystemFids& data = *Environment.Files->GetDataFolder();
    // Attaches a generated picture of the given width to a file in the data folder. The width
    // serves as a mark by which the picture is recognised later.
    const auto add = [&](const char16_t* name, u32 width) {
        CSystemFid& file = *data.GetOrCreateFidByPath(name);
        const CMwNodRef<CPlugFileGen> picture =
            new CPlugFileGen(CPlugFileGen::kPlain, { EPlugImgFormat::Bgra, 4, width, 4 });
        file.AttachNod(*picture);
        return picture;
    };
    // The standard emblems are 4 wide and the team's own is 8 wide, so a width of 8 can only come
    // from the own one. The array holds the pictures for the whole test.
    const CMwNodRef<CPlugFileGen> pictures[] = { add(u"Teams\\Emblem_Trelm.dds", 4), add(u"Teams\\Emblem_Blue.dds", 4),
                                                 add(u"Teams\\Emblem_Red.dds", 4), add(u"Own.dds", 8) };
    // Returns the width of the team's picture in the atlas, or 0 while there is no atlas. The two
    // frames before it let a changed emblem arrive.
    const auto width = [&](u32 team) {
        Frames(2);
        const auto& colors = *Game->GameScene->GetScene()->GetManager<CSceneMgrMapColoring>();
        return colors.EmblemBitmap && colors.EmblemBitmap->Atlas ? colors.EmblemBitmap->Atlas->Sprites[team].Width : 0;
    };
    EXPECT_EQ(width(1), 4u);
    CGameCtnNetwork& session = static_cast<CGameCtnNetwork&>(*Game->Network);
    if (!session.ServerInfo) session.ServerInfo = session.CreateServerInfo();
    const CMwNodRef<CSystemPackDesc> own = new CSystemPackDesc({}, u"Own.dds", data.GetFidByPath(u"Own.dds"), nullptr);
    session.GetCtnServerInfo().GetTeamProfile(1).SetEmblem(own.Get());
    // The emblem changes for team 1 while its base already stands. Team 2 keeps the standard one.
    EXPECT_EQ(width(1), 8u);
    EXPECT_EQ(width(2), 4u);
    EXPECT_EQ(Game->GameScene->GetZone()->LightingState.Groups[1].Hue, 1 / 3.f) << "its own, as everywhere";

    Game->GameScene->UpdateMapColoringBases(0, {}); // removes all bases, and the next line builds one again
    Game->GameScene->UpdateMapColoringBases(1, {});
    EXPECT_EQ(width(1), 8u);
    // The emblem belongs to the session and not to the map. Without a game the bases show the
    // standard one again, and the next game brings the own one back.
    Game->Switcher->SwitchModule(CGameSwitcher::EMode::None);
    EXPECT_EQ(width(1), 4u) << "in the map editor, after a test drive";
    Play();
    EXPECT_EQ(width(1), 8u);
}

TEST_F(Playground, CtrlInsertShowsTheSoundSwitcher)
{
    // Builds the frame and its label under the ids by which they are looked up. The frame starts
    // hidden, so that being visible later is the effect of the keys.
    const auto frame = CreateControl<CControlFrame>();
    const auto label = CreateControl(ClassIdOf<CControlLabel>);
    auto& root = static_cast<CControlContainer&>(*Screen->GetInterfaceRoot());
    frame->Id = CMwId("FrameMusicInfo");
    label->Id = CMwId("EntryMusicAuthorName");
    frame->AddControl(*label);
    root.AddControl(*frame);
    frame->SetIsVisible(false);
    // Ctrl is set directly in the key state of the window and stays down, while the other key is
    // pressed and released as usual.
    Window.Keys[SDL_SCANCODE_LCTRL] = true;
    Press(SDL_SCANCODE_INSERT);
    EXPECT_TRUE(frame->GetIsVisible());
    EXPECT_EQ(static_cast<CControlLabel&>(*label).Label, u"(sound switcher)");
}

TEST_F(Playground, CtrlF9MutesAllSoundsForThreeSeconds)
{
    const CMwNodRef<CPlugSound> sound = new CPlugSound;
    // A looping sound does not end by itself, so silence can only mean that it is muted.
    sound->IsLooping = true;
    Game->AudioPort->CreateSound(sound.Get(), EAudioBalanceGroup::Menus)->Play();
    const auto isHeard = [&] { return Member<float>(*Game->AudioPort, "CurSoundVolumeRms") > 0; };
    Frames(2);
    EXPECT_TRUE(isHeard());
    Window.Keys[SDL_SCANCODE_LCTRL] = true;
    // The two rounds take 280 frames and the presses, and the sound is still muted after them. It
    // is back 20 frames later. If the second press had begun a new period, that would be too
    // early.
    for (u32 i = 0; i < 2; ++i) { // pressing the keys again makes no difference
        Press(SDL_SCANCODE_F9);
        EXPECT_FALSE(isHeard());
        Frames(140);
    }
    EXPECT_FALSE(isHeard());
    Frames(20);
    EXPECT_TRUE(isHeard());
}

TEST_F(Playground, DebugKeySwitchesThroughTheVehicleHelperViews)
{
    constexpr u32 kVehicles = 5;
    const auto& helpers = Game->GameScene->GetScene()->Helpers;
    Window.Keys[SDL_SCANCODE_LCTRL] = true;
    // The key leads through two views and then to none: the helper of the vehicles is there after
    // the first and the second press and gone after the third.
    for (const bool isShown : { true, true, false }) {
        Press(SDL_SCANCODE_4);
        EXPECT_EQ(bool(helpers.Managers[kVehicles]), isShown);
    }
}

TEST_F(Playground, ChatEntrySendsMessagesAndRunsCommands)
{
    CGameNetwork& session = GoOnline();
    CMwNod& interface = *Running.GetInterface();
    // Writes the entry as a script would, which sends or runs the text at once. The keys and the
    // control for typing are tested further down.
    const auto enter = [&](const char16_t* text) { WriteMember(interface, "ChatEntry", CFastStringInt(text)); };

    EXPECT_FALSE(Find("FrameChatPlayer")->GetIsVisible()) << "nobody has written yet";
    // The prefix chooses the team as the audience and is cut off. The rest is no known command, so
    // it is sent as a text, slash included. The second byte from the top of the packed header
    // holds the kind of line.
    enter(u"/t /hi");
    ASSERT_EQ(session.Chat.Texts.size(), 1u);
    EXPECT_EQ(session.Chat.Texts[0], u"/hi");
    EXPECT_EQ(session.Chat.PackedHeaders[0] >> 16 & 0xFF, u32(SGameChatLine::Team));
    // A name needs more than two Latin letters, and neither blanks nor format codes count: the
    // last one has six characters but shows just two.
    for (const char16_t* const tooShort : { u"/nick ab", u"/nick    ", u"/nick $f00", u"/nick $f00ab" }) {
        enter(tooShort);
        EXPECT_EQ(Player->Name, u"Ann");
    }
    // Two Chinese characters are accepted, although two Latin letters were too short.
    enter(u"/nick 李雷");
    EXPECT_EQ(Player->Name, u"李雷");
    // With a name behind it this is a command, so the number of texts stays 1 and the answer
    // appears as a message below. Without the name it is sent like any other text, and the newest
    // text is at index 0.
    enter(u"/Param InDialogs");
    EXPECT_EQ(session.Chat.Texts.size(), 1u);
    enter(u"/Param");
    EXPECT_EQ(session.Chat.Texts[0], u"/Param");
    Frames(2);
    EXPECT_EQ(static_cast<CControlLabel*>(Find("LabelMessage"))->Label, u"InDialogs = False");
    EXPECT_TRUE(static_cast<CControlLabel*>(Find("LabelChat"))->Label.ends_with(u"/Param"));

    // The system reports letters apart from keys. The game gets both, and has to decide which
    // letters belong to the entry.
    const auto type = [&](const char* letters) {
        SDL_Event text = {};
        text.type = SDL_TEXTINPUT;
        strcpy(text.text.text, letters);
        GetSdl()->PushEvent(&text);
    };
    type("t"); // the system sends this letter with the key that opens the chat, but it must not appear there
    Press(SDL_SCANCODE_T);
    EXPECT_TRUE(Find("EntryChat")->HasFocus());
    type("yo");
    Press(SDL_SCANCODE_RETURN);
    EXPECT_EQ(session.Chat.Texts[0], u"yo");
    EXPECT_FALSE(Find("EntryChat")->HasFocus());
    // Return opens the entry when it is closed, and sends the line when it is open. Behind the
    // team prefix, a known command still runs.
    Press(SDL_SCANCODE_RETURN);
    type("/t /nick Anna");
    Press(SDL_SCANCODE_RETURN);
    EXPECT_EQ(Player->Name, u"Anna");
    EXPECT_FALSE(Find("EntryChat")->HasFocus());
    // Keys and letters arrive together, before any frame has passed. The first letter belongs to
    // the key that opens the entry and is dropped, while the other two must not be lost.
    for (const auto& [key, letter] :
         { std::pair(SDL_SCANCODE_T, "t"), { SDL_SCANCODE_H, "h" }, { SDL_SCANCODE_I, "i" } })
        Key(key, true), type(letter), Key(key, false);
    Press(SDL_SCANCODE_RETURN);
    Frames(4);
    EXPECT_EQ(session.Chat.Texts[0], u"hi") << "all in one long frame";
    EXPECT_FALSE(Find("EntryChat")->HasFocus());
    Press(SDL_SCANCODE_RETURN);
    EXPECT_TRUE(Find("EntryChat")->HasFocus());
    // Escape has two meanings here: the first press closes the entry, and only the next one, with
    // the entry closed, asks to quit.
    Press(SDL_SCANCODE_ESCAPE);
    EXPECT_FALSE(Running.IsQuitRequested) << "it only ends the line";
    Press(SDL_SCANCODE_ESCAPE);
    EXPECT_TRUE(Running.IsQuitRequested);
    EnableNetwork(session, false);
    session.ShutdownNetwork();
}

TEST_F(Playground, GameControllerCanOpenAndCloseTheChatEntry)
{
    CGameNetwork& session = GoOnline();
    const SPad pad;
    Frames(5);
    const CInputDevice& device = *Input->FindDeviceByKind(EInputDeviceKind::Pad, 0).Device;
    // Binds the chat to button 4 of the pad in the player's profile. The pad must be connected
    // first, because the binding names the device and one of its objects.
    const auto keys = Profile->GetInputBindings("PlaygroundCommon", false);
    keys->Bind(GetCommonPlayAction("Chat"), device, 0, device.FindObject(EInputObjectKind::Button, 4));
    Running.OnInputSettingsChanged();
    Frames(20); // the game takes some frames until it listens to the pad
    // Holds the button for four frames and leaves it up for four, so that the two states are not
    // merged into one.
    const auto press = [&](int button) {
        for (const bool isDown : { true, false }) pad.SetButton(button, isDown), Frames(4);
    };
    // Buttons 0 and 1 both close the entry. After both rounds there must be no request to quit, so
    // the button that closes the entry is not taken for Escape in the game as well.
    for (const int end : { 0, 1 }) {
        press(4);
        EXPECT_TRUE(Find("EntryChat")->HasFocus()) << end;
        press(end);
        EXPECT_FALSE(Find("EntryChat")->HasFocus()) << end;
    }
    EXPECT_FALSE(Running.IsQuitRequested);
    EnableNetwork(session, false);
    session.ShutdownNetwork();
}

TEST(PlaygroundChat, ShowsTheNewestLines)
{
    std::vector<CFastStringInt> lines;
    for (int i = 0; i < 40; ++i) lines.push_back(CFastStringInt(400, char16_t(u'0' + i)));
    u32 scroll = 0;
    EXPECT_TRUE(MakeChatPage(lines, &scroll).ends_with(lines[0]));
    // A value that is too large is brought down to the last one that makes sense, and the caller
    // gets it back. Here it is 33, with the oldest line at the top.
    scroll = 100;
    EXPECT_TRUE(MakeChatPage(lines, &scroll).starts_with(u"$z$s" + lines[39]));
    EXPECT_EQ(scroll, 33u);
    EXPECT_EQ(MakeChatPage({}, &scroll), u".");
}

// The format codes of a chat line must end with this line. Otherwise a guest could turn the host's next line into a
// link, or make the host's line look like the guest's own.
TEST(PlaygroundChat, FormatCodesOfALineDoNotAffectTheNext)
{
    for (const char16_t* said :
         { u"$l[http://h.x]look", u"$l[http://h.x]look$", u"$h[http://h.x", u"look$", u"$l[http://h.x]look$<$l" }) {
        // The newest line comes first in the list but last on the page. Above it stand a line that
        // closes a group it has not opened, and the line under test, which leaves a code open.
        const std::vector<CFastStringInt> lines = { u"[$<Host$>] hello", u"look$>", said };
        u32 scroll = 0;
        const CFastStringInt page = MakeChatPage(lines, &scroll);
        CFastStringInt shown;
        SPlugFontTextState state;
        // Reads the page as a label would: codes change the state and give no character, so
        // `shown` has just what a reader sees. The state at the end tells whether a link is still
        // open.
        for (std::u16string_view rest = page; const std::optional<char16_t> character = state.ReadCharacter(rest);)
            shown += *character;
        EXPECT_TRUE(shown.ends_with(u"\n[Host] hello")) << ToUtf8(page);
        EXPECT_FALSE(state.Link) << ToUtf8(page);
    }
}

// Modes write texts behind the names of players. A name must not turn these texts into a link.
TEST(PlayerNames, CannotTurnTheTextBehindThemIntoALink)
{
    for (const char16_t* const name : { u"$l[http://h.x]Eve", u"$l[http://h.x]Eve$l", u"$lEve", u"$h[http://h.x",
                                        u"$h[[http://h.x", u"$p", u"Eve$" }) {
        // Making a name safe twice must give the same as once, since a name can pass through this
        // more than once on its way to a page.
        CFastStringInt read = name, shown;
        MakeSafeForPages(read);
        CFastStringInt again = read;
        MakeSafeForPages(again);
        EXPECT_EQ(again, read);
        // A `$` left at the end of a name would join the first character of this text and make a
        // code of it. The whole text must still be readable, and outside of any link.
        read += u"[12] won";
        SPlugFontTextState state;
        for (std::u16string_view rest = read; const std::optional<char16_t> character = state.ReadCharacter(rest);)
            shown += *character;
        EXPECT_TRUE(shown.ends_with(u"[12] won") && !state.Link) << ToUtf8(read);
    }
    // Names that end what they begin must not be changed. This includes a closed link, a trailing
    // blank and the doubled `$`, which stands for the sign itself.
    for (const char16_t* const name : { u"$f00Ann$z", u"$s$0f0Bob", u"$l[b.ob]Bob$l ", u"100$$" }) {
        CFastStringInt read = name;
        MakeSafeForPages(read);
        EXPECT_EQ(read, name);
    }
}

TEST_F(Playground, ListenerGetsAnAudioEnvironmentFromTheDecoration)
{
    const CHmsListener& ear = Game->GameCamera->SceneCamera->Listener->GetHmsListener();
    EXPECT_FALSE(ear.AudioEnvironment);
    // The decoration gets its audio during the race. The listener must pick it up within a few
    // frames, without a new start.
    Environment.Decoration->DecoAudio = new CGameCtnDecorationAudio;
    Frames(3);
    EXPECT_TRUE(ear.AudioEnvironment);
}

TEST_F(Playground, NamesStayHiddenInTheNextGame)
{
    const auto areShown = [&] { return Game->GameScene->Hud3d->Settings.Players; };
    Press(SDL_SCANCODE_GRAVE);
    EXPECT_FALSE(areShown());
    // The choice must outlast the game it was made in, so it is read again from the scene after a
    // new one has begun.
    Game->Switcher->SwitchModule(CGameSwitcher::EMode::None);
    Play();
    EXPECT_FALSE(areShown());
    Press(SDL_SCANCODE_GRAVE);
    EXPECT_TRUE(areShown());
    // the key first hides all but the names, then also the names, and then shows everything again
    for (const bool isShown : { true, false, true }) {
        Press(SDL_SCANCODE_KP_MULTIPLY);
        EXPECT_EQ(areShown(), isShown);
    }
    LetModeScriptRuleUI(*Game->Network, true);
    // The names are visible at this point, as the player has chosen. The mode hides them
    // nevertheless, so its wish counts for more.
    WriteMember(Game->Network->UIConfigMgr->GetUIAll(), "OverlayHideOpponentsInfo", true);
    Frames(30);
    EXPECT_FALSE(areShown()) << "as the mode wants it";
}

TEST_F(Playground, ReleasesOverlaysTerminalsAndInputAtItsEnd)
{
    // Counted before the analyser opens. After the end there must be two overlays fewer than now,
    // so whatever the analyser adds has to be gone as well.
    const size_t overlays = Viewport.GetLayerSet().Overlays.size();
    // Keeps the playground alive after its end, so that its members can still be read below.
    const CMwNodRef<CTestPlayground> held = &Running;
    for (int i = 0; i < 2; ++i) Press(SDL_SCANCODE_MINUS); // the key of the analyser
    Game->Switcher->SwitchModule(CGameSwitcher::EMode::None);
    EXPECT_EQ(Viewport.GetLayerSet().Overlays.size(), overlays - 2) << "the screen and the labels";
    EXPECT_FALSE(Game->CurrentPlayground);
    // An ended playground must not react to keys, even if something still holds it.
    Press(SDL_SCANCODE_ESCAPE);
    EXPECT_FALSE(held->IsQuitRequested);
    EXPECT_TRUE(held->GameTerminals.empty());
}

TEST_F(Playground, ChoosesWhichPlayerASpectatorWatches)
{
    // Adds a player with a number, a login and an object of its own in the list of the race. The
    // user is kept by the fixture.
    const auto add = [&](u8 number, const char* login) {
        const CMwNodRef<CTestPlayground::CDriver> player = new CTestPlayground::CDriver;
        const CMwNodRef<CGamePlayerInfo> user = Users.emplace_back(new CGamePlayerInfo);
        user->SetLogin(login);
        user->SetPlayerId(number);
        player->SetUser(user.Get());
        player->Mobil = new CGameMobil;
        Running.Players.push_back(player.Get());
        return player;
    };
    // The one with the higher number is added first. The choice of the other one below therefore
    // shows that the number decides, and not the order in the list.
    const auto bob = add(7, "bob"), eve = add(5, "eve");
    Player->WishSpectator = true;
    CGameTerminal& seat = *Running.GameTerminals[0];
    CGamePlaygroundUIConfig& ui = Game->Network->UIConfigMgr->GetLocalPlayerConfig();
    // Computes the choice anew at each call, so a change of the settings is seen without a frame
    // in between.
    const auto watched = [&] { return Running.ComputeSpectatorTarget(&seat).ShownPlayer; };

    EXPECT_EQ(watched(), eve.Get()) << "the lowest id of the others";
    ui.Set<&SGameUIValues::SpectatorAutoTarget>(bob->GetMobilIdBase());
    EXPECT_EQ(watched(), bob.Get());
    bob->GetUser()->PlaygroundTeamRequested = 2;
    // The terminal would go on watching this player, but he is now in the second team and the mode
    // allows just the first. The rule of the mode wins over the user's choice.
    seat.SpectatorTargetId = bob->GetMobilIdBase();
    ui.Set<&SGameUIValues::SpectatorForcedTarget>(SGameUIValues::kFirstClan);
    EXPECT_EQ(watched(), eve.Get()) << "none of the opponents";
    ui.Set<&SGameUIValues::SpectatorForcedTarget>(SGameUIValues::kSecondClan);
    EXPECT_EQ(watched(), bob.Get());
    // With the rule gone, the player chosen at the terminal is watched again. After the next
    // frames his number is also in the user's data.
    ui.Set<&SGameUIValues::SpectatorForcedTarget>(SGameUIValues::kNobody);
    Frames(2);
    EXPECT_EQ(Player->SpectatorTargetId, 7) << "others are told";
    // When the watched player leaves, the remaining one takes his place. When nobody else is left,
    // the spectator's own player is shown.
    std::erase(Running.Players, CMwNodRef<CGamePlayer>(bob.Get()));
    EXPECT_EQ(watched(), eve.Get());
    std::erase(Running.Players, CMwNodRef<CGamePlayer>(eve.Get()));
    EXPECT_EQ(watched(), Running.FindPlayerByLogin("ann"));
}

TEST_F(Playground, AnalyserKeySwitchesThroughItsModes)
{
    // Presses the key and returns the mode that results, or 0 if the analyser is gone.
    const auto mode = [&] {
        Press(SDL_SCANCODE_MINUS);
        const CGameAnalyzer* const analyzer = Member<CMwNodRef<CGameAnalyzer>>(Running, "Analyzer").Get();
        return analyzer ? int(analyzer->GetMode()) : 0;
    };
    EXPECT_EQ(mode(), 1);
    const auto analyzer = Member<CMwNodRef<CGameAnalyzer>>(Running, "Analyzer");
    const auto grid = Member<CMwNodRef<CControlGrid>>(*analyzer, "ContainerLeft");
    // A sample of rows from the whole height of the grid: each must be connected to an object
    // whose value it shows.
    for (const u32 row : { 0u, 10u, 20u })
        EXPECT_TRUE(grid->GetChilds()[grid->FindChildAt(1, row)]->GetMemberOwner()) << row;
    // The second and the third press both give mode 2, and the fourth closes the analyser.
    EXPECT_EQ(mode(), 2);
    EXPECT_EQ(mode(), 2);
    EXPECT_EQ(mode(), 0);
    // Numbers below 10000 are written in full. Larger ones keep three digits and a unit: 12345
    // becomes 12.3k and 1234567 becomes 1.23M.
    for (const auto& [count, text] :
         { std::pair(9999u, "9999"), { 12345u, "12.3k" }, { 123456u, "123k" }, { 1234567u, "1.23M" } })
        EXPECT_EQ(FormatCompactCount(count), text);
    // The 40 characters are cut to 14 at each end with three dots between them, 31 in all. The
    // Japanese name has only 19 characters but 41 bytes in UTF-8, and stays whole, so characters
    // are counted and not bytes.
    EXPECT_EQ(ShortenMiddle("abcdefghijklmnopqrstuvwxyz0123456789abcd"), "abcdefghijklmn...0123456789abcd");
    EXPECT_EQ(ShortenMiddle("日本語のとても長い地図.Map.Kvz"), "日本語のとても長い地図.Map.Kvz");
}

TEST_F(Playground, EachTerminalHasItsOwnCamera)
{
    const auto cameras = [&] { return Viewport.GetLayerSet().Cameras.size(); };
    const size_t before = cameras();
    // The first terminal uses the camera of the map, which was there before it. That one must stay
    // and be usable for picking again.
    DestroyGameTerminals(Running);
    EXPECT_EQ(cameras(), before) << "that of the map stays";
    EXPECT_TRUE(Game->GameCamera->SceneCamera->GetHmsCamera().PickEnable) << "for the editor";
    // Three players get four terminals, as the view is divided into four parts. Three of these
    // need a camera of their own, since the first takes that of the map.
    CreateGameTerminals(Running, { 3 });
    EXPECT_EQ(Running.GameTerminals.size(), 4u);
    EXPECT_EQ(cameras(), before + 3);
    DestroyGameTerminals(Running);
    EXPECT_EQ(cameras(), before);
    // Leaves the race with one terminal, as the fixture had begun it.
    CreateGameTerminals(Running, { 1 });
}

TEST(PlayScreens, CoverTheWholeViewWithoutOverlap)
{
    // Two screens can be divided in two ways, which the flag chooses. Three screens give four
    // parts, because otherwise a quarter of the view would stay empty.
    const struct {
        SPlayScreens Screens;
        size_t Count;
    } cases[] = { { { 1 }, 1 }, { { 2, true }, 2 }, { { 2, false }, 2 }, { { 3 }, 4 }, { { 4 }, 4 } };
    for (const auto& [screens, count] : cases) {
        const std::vector<GmRect> rects = GetScreenRects(screens);
        EXPECT_EQ(rects.size(), count);
        // Tests 10 by 10 points between -1 and 1. They lie at odd tenths such as -0.1 and 0.1, so
        // none is on a border at 0. Exactly one part must contain each point: none would be a gap,
        // and two an overlap.
        for (float x = -0.9f; x < 1; x += 0.2f)
            for (float y = -0.9f; y < 1; y += 0.2f)
                EXPECT_EQ(std::ranges::count_if(rects,
                                                [&](const GmRect& rect) {
                                                    return rect.XMin < x && x < rect.XMax && rect.YMin < y &&
                                                           y < rect.YMax;
                                                }),
                          1);
    }
}

TEST(PlayScreens, ViewDistanceShrinksWithTheVertexCount)
{
    CSystemConfigDisplay display;
    display.ZClip = 1;
    display.ZClipAuto = 1;
    // Few vertices need no limit, so there is no value. Above that the distance falls as the count
    // grows: 21 squares at 50000 vertices and 12 at twice as many.
    EXPECT_EQ(GetViewDistanceInSquares(display, 10000), std::nullopt);
    EXPECT_EQ(GetViewDistanceInSquares(display, 50000), 21);
    EXPECT_EQ(GetViewDistanceInSquares(display, 100000), 12);
    // In this mode the player's own number of squares holds, whatever the count is, even at 0
    // vertices.
    display.ZClip = 2;
    display.ZClipNbBlock = 7;
    EXPECT_EQ(GetViewDistanceInSquares(display, 0), 7);
}
