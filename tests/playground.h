/*
 * Runs a whole game in a test: an application with a local player, a staged map and a simple
 * driving mode. `SPlayedGame` sets up the program and loads the map, and `Play` switches to the
 * playground, which lays a floor and gives each player a car. Key presses then reach the cars
 * through the input bindings as frames go by. The interface is built in code and attached to a
 * file entry, so the game finds it as if it had been loaded.
 */
#pragma once

#include "control/entry.h"
#include "control/label.h"
#include "core/commands/frame_moments.h"
#include "game/application/maps/map_start.h"
#include "game/application/profiles/input_bindings.h"
#include "game/application/switcher.h"
#include "game/hud/control_messages.h"
#include "game/hud/control_scores.h"
#include "game/players/terminal.h"
#include "game/playground/playground_basic.h"
#include "game/profile/profile.h"
#include "game/replays/replay_record.h"
#include "game/resources.h"
#include "game/scene/game_scene.h"
#include "game/session/ctn_network.h"
#include "game/session/players.h"
#include "input/port.h"
#include "scene/engine.h"
#include "scene/pocs/camera.h"
#include "scene/scene2d.h"
#include "tests/application.h"
#include "tests/car_scene.h"
#include "tests/members.h"
#include "tests/staged_map.h"

// A kind of game for tests, in which the arrow keys drive cars on a wide floor.
class CTestPlayground : public CGamePlaygroundBasic {
public:
    struct CDriver : CGamePlayer {
        bool IsParticipating() const override { return true; }
        CMwNodRef<CSceneVehicleCar> Car;
    };

    void Begin(const SStart& start) override
    {
        CGamePlaygroundBasic::Begin(start);
        const CMwNodRef<CHmsCollZone> ground = App->GameScene->GetMgrCollision();
        // The item is kept so that `End` can take this floor out of the collision manager again.
        m_Floor = ground->AddItem(Floor(5000), 0, nullptr, EHmsCollCategory::Static, SHmsCollItem::Build,
                                  { {}, { 0, kFloor, 0 } });
        // The floor is a static item, so the static part of the collision zone is brought up to
        // date after it is added.
        ground->UpdateStatic();
        // Read after the base class has begun, so drivers made during that call count. With no
        // driver yet, `Car` is null.
        Car = Drivers.empty() ? nullptr : Drivers[0]->Car;
    }
    CMwNodRef<CGamePlayer> NewPlayer(CGamePlayerInfo&, const SStart&) override
    {
        // The driver joins the list first, so the count used for its place below already includes
        // it.
        const CMwNodRef<CDriver> driver = Drivers.emplace_back(NewDriver());
        driver->Car = NewCar();
        driver->Car->SetControlKind(CSceneMobil::EControl::Physics);
        driver->Mobil = new CGameMobil;
        driver->Mobil->SceneMobil = driver->Car.Get();
        // Cars stand in a row, 10 apart and 1 above the floor: the first at (50, 101, 20), the
        // second at (60, 101, 20).
        App->GameScene->AddGameMobil(*driver->Mobil, { {}, { 50 + 10 * float(Drivers.size() - 1), kFloor + 1, 20 } });
        // The car is let go only once it has its place in the scene.
        driver->Car->SetPhysicsFrozen(false);
        return driver.Get();
    }
    // A derived playground overrides this to add its own data to each driver; `NewPlayer` still
    // equips the result with a car.
    virtual CMwNodRef<CDriver> NewDriver() { return new CDriver; }
    void MovePlayers() override
    {
        // forgets the drivers whose players have left
        std::erase_if(Drivers, [](const auto& each) { return !each->GetUser(); });
        for (const auto& driver : Drivers) {
            const auto isHeld = [&](SInputName key) { return GetInputState(*driver, Input(key)).Value != 0; };
            driver->Car->SetInputGas(isHeld("_Up"));
            // Right alone gives 1, left alone gives -1, and both or neither give 0.
            driver->Car->SetInputSteer(float(isHeld("_Right")) - float(isHeld("_Left")));
        }
    }
    void End() override
    {
        CGamePlaygroundBasic::End();
        if (SHmsCollItem* const floor = std::exchange(m_Floor, nullptr)) // `End` may be called more than once
            App->GameScene->GetMgrCollision()->RemoveItem(floor);
        // Dropped after the floor is gone; with `Car` reset too, the playground keeps no cars past
        // its end.
        Drivers.clear();
        Car = nullptr;
    }

    static CMwNodRef<CSceneVehicleCar> NewCar()
    {
        // Without a shared look, each call makes a new one. `s_Look` is static, so a look that a
        // test sets stays in use for later playgrounds until it is reset.
        const CMwNodRef<STestCarLook> look = s_Look ? s_Look : CMwNodRef(new STestCarLook);
        auto& engine = static_cast<CSceneEngine&>(*CMwEngineMain::s_Instance->GetEngine(0x0A));
        const CMwNodRef<CSceneVehicleCar> car = new CSceneVehicleCar;
        car->PhyModel = new STestCarModel;
        car->VehicleVisModelhandle = engine.GetGlobalMgrVehicleVis().GetModelHandle(*look);
        return car;
    }

    static inline CMwNodRef<STestCarLook> s_Look; // the look of all cars, if a test has made one
    std::vector<CMwNodRef<CDriver>> Drivers;      // one for each player
    CMwNodRef<CSceneVehicleCar> Car;              // the car of the first player

private:
    static constexpr float kFloor = 100; // the height of the floor, above all that stands on the map

    SHmsCollItem* m_Floor = nullptr;
};

// An application that plays `Playground`.
template <class Playground> class CPlayingApp : public CGameCtnApp {
public:
    // The switcher takes a reference to the application, so the destructor below drops it while
    // the application's own members still exist.
    CPlayingApp() { Switcher = new CGameSwitcher(*this); }
    ~CPlayingApp() override { Switcher = {}; }
    CMwNodRef<CGamePlaygroundModule> CreatePlaygroundModule() override { return new Playground; }
};

// A running application with a player and a loaded map. `Play` starts the game on this map.
template <class Playground = CTestPlayground> struct SPlayedGame : SGameProgram {
    SPlayedGame()
    {
        // Devices and configuration come first, then the catalogue, player, network and resources;
        // all of these are in place before `Start`.
        SetDevicesAndConfig(*Game);
        Game->LoadProgress->Overlay = NewScene<CScene2d>();
        Game->GlobalCatalog->Chapters.push_back(Environment.Chapter);
        Player->SetLogin("ann");
        Player->Name = u"Ann";
        Player->SetPlayerId(1);
        Game->Game.LocalPlayer = Player.Get();
        Game->Network = new CGameCtnNetwork(nullptr, Game.Get());
        SetLocalPlayer(*Game->Network, Player.Get());
        Game->SetResources(CMwNodRef<CGameResources>(new CGameResources).Get());
        Game->Resources->RaceInterfaceFid.Fid = &Environment.Files->GetDataFolder()->AddFid(u"Race.Scene2d.Kvz");
        // Attaching the screen to the entry lets the game use this very object, so `Find` sees the
        // controls that the game changes.
        Game->Resources->RaceInterfaceFid.Fid->AttachNod(*Screen);
        Game->Start();
        Profile->Init();
        EnsureProfileInputBindings(*Game, *Profile);
        Game->Game.Profile = Profile.Get();
        Frames(20); // the game takes no input until its window has had the focus for 150 ms
        // Loading is a routine that advances in steps. A frame runs between the steps, so work
        // that needs frames can go on until the map is ready.
        CMwRoutine start = StartChallengeMinimal(*Game, Map, false);
        while (start.Resume()) Frame();
    }
    ~SPlayedGame()
    {
        // The map is unloaded while the game still runs, before the shutdown.
        Game->UnloadChallenge();
        Game->Shutdown();
    }
    Playground& Play()
    {
        Game->Switcher->SwitchModule(CGameSwitcher::EMode::Playground);
        // The cast holds because `CPlayingApp` creates a `Playground` for this module. The
        // reference is valid only while that playground stays current.
        return static_cast<Playground&>(*Game->CurrentPlayground.Nod());
    }
    void Press(SDL_Scancode key)
    {
        Key(key, true);
        // The key stays down over two frames, and two more pass after its release, so that the
        // game sees both changes.
        Frames(2);
        Key(key, false);
        Frames(2);
    }

    // Makes the interface that players see in a game, as files hold it.
    static CMwNodRef<CScene2d> MakeScreen()
    {
        const auto screen = NewScene<CScene2d>();
        const auto root = CreateControl<CControlFrame>();
        const auto add = [](CControlContainer& container, const char* id, CMwNodRef<CControlBase> control) {
            control->Id = CMwId(id);
            container.AddControl(*control);
        };
        const auto line = CreateControl<CControlFrame>();
        add(*line, "LabelMessage", CreateControl(ClassIdOf<CControlLabel>));
        const auto messages = CreateControl(ClassIdOf<CGamePlaygroundControlMessages>);
        // Sets a member by its name, as reading a file would, with a frame that serves as the
        // model of a message line.
        WriteMember(*messages, "MessageModel", line.Nod());
        add(*root, "FrameMessages", messages);
        add(*root, "FrameDrovalinkPageContainer", CreateControl(ClassIdOf<CControlFrame>));
        const auto card = CreateControl<CControlFrame>();
        add(*card, "LabelPlayerName", CreateControl(ClassIdOf<CControlLabel>));
        const auto scores = CreateControl(ClassIdOf<CGamePlaygroundControlScores>);
        WriteMember(*scores, "CardModelPlayer", card.Nod());
        add(*root, "FrameScores", scores);
        const auto chat = CreateControl<CControlFrame>();
        add(*root, "FrameChat", chat.Get());
        add(*chat, "LabelChat", CreateControl(ClassIdOf<CControlLabel>));
        add(*chat, "FrameChatPlayer", CreateControl(ClassIdOf<CControlFrame>));
        const auto entry = CreateControl(ClassIdOf<CControlEntry>);
        entry->SetSize({ 1, 0.1f });
        add(*chat, "EntryChat", entry);
        // `Find` starts its search at the interface root, which is this frame.
        root->Id = CMwId("InterfaceRoot");
        screen->AddObject(*root);
        return screen;
    }
    CControlBase* Find(const char* control) const
    {
        return static_cast<CControlContainer&>(*Screen->GetInterfaceRoot()).FindControlById(CMwId(control));
    }

    // Members are initialized in the order of their declaration: `Environment` has to precede
    // `Map`, which is made from it.
    SStagedEnvironment Environment;
    const CMwNodRef<CScene2d> Screen = MakeScreen();
    const CMwNodRef<CGamePlayerProfile> Profile = new CGamePlayerProfile;
    const CMwNodRef<CGamePlayerInfo> Player = new CGamePlayerInfo;
    const CMwNodRef<CPlayingApp<Playground>> Game = new CPlayingApp<Playground>;
    const CMwNodRef<CGameCtnChallenge> Map = Environment.NewMap();
};
