#pragma once

#include "audio/engine.h"
#include "core/commands/cmd_buffer_core.h"
#include "game/application/ctn_app.h"
#include "game/user_folders.h"
#include "hms/view/vision_engine.h"
#include "importer/importer.h"
#include "input/engine.h"
#include "input/sdl/port.h"
#include "script/engine.h"
#include "system/archive_nod.h"
#include "system/config/config.h"
#include "system/engine.h"
#include "tests/input_window.h"
#include "tests/recording_viewport.h"
#include "tests/temporary_folder.h"

// The engines of a game, and the devices of an application. The screen draws nothing, but notes what it is asked for.
// The audio port plays nothing. SDL pretends to have a keyboard and a mouse.
struct SGameProgram {
    SGameProgram()
    {
        Core->SetFixedStep(true, 10);
        Engines->RegisterEngine(std::make_unique<CAudioEngine>()).Port = new CAudioPortNull;
        setenv("SDL_VIDEODRIVER", "dummy", 1);
        Engines->RegisterEngine(std::make_unique<CInputEngine>()).Port = Input.Get();
        Engines->RegisterEngine(std::make_unique<CScriptEngine>());
        Engines->RegisterEngine(std::make_unique<CVisionEngine>()).Viewports = { &Viewport };
        CSystemEngine& system = *CSystemEngine::s_Instance;
        system.CreateDrives({ Disk.Path + u"app\\Resource\\", Disk.Path + u"app\\", Disk.Path + u"user\\", u"" });
        system.SetDataFolder(u"GameData\\");
        CreateUserFolders();
        // The settings are saved first, because CSystemFids::Browse drops a file that is neither on the disk nor held.
        CSystemArchiveNod::SaveNodToFile(u"Config\\User.SystemConfig.Kvz", *Config, system.GetUserFolder());
        Config->NeedsSave = false;
        if (!Input->Init(&Window)) throw std::runtime_error(Input->ErrorText);
    }

    // Gives the application its devices and settings. To be called before the application is started.
    void SetDevicesAndConfig(CGameApp& app)
    {
        app.Viewport = &Viewport;
        app.AudioPort = CAudioEngine::GetPort();
        app.InputPort = CInputEngine::GetPort();
        app.SetConfig(Config.Get());
    }
    void Frame()
    {
        Core->Frame();
        Viewport.Frame();
    }
    void Frames(u32 count)
    {
        while (count--) Frame();
    }

    // Presses or releases a key, as SDL reports it.
    void Key(SDL_Scancode code, bool isPressed)
    {
        Window.Keys[code] = isPressed;
        SDL_Event event = {};
        event.type = isPressed ? SDL_KEYDOWN : SDL_KEYUP;
        event.key.state = isPressed;
        event.key.keysym = { .scancode = code, .sym = 0, .mod = 0, .unused = 0 };
        GetSdl()->PushEvent(&event);
    }

    CTemporaryFolder Disk;
    CTestWindow Window;
    const std::unique_ptr<CMwEngineMain> Engines = StartEngines();
    const CMwNodRef<CMwCmdBufferCore> Core = CMwCmdBufferCore::s_Instance;
    CRecordingViewport& Viewport = *new CRecordingViewport; // the CVisionEngine owns it
    const CMwNodRef<CInputPortDx8> Input = new CInputPortDx8;
    const CMwNodRef<CSystemConfig> Config = new CSystemConfig;
};

// A program whose application runs.
template <class App = CGameCtnApp> struct SRunningGame : SGameProgram {
    SRunningGame()
    {
        SetDevicesAndConfig(*Game);
        Game->Start();
        Frames(20); // input counts only 150 ms after the window has got the focus
    }
    ~SRunningGame() { Game->Shutdown(); }

    const CMwNodRef<App> Game = new App;
};
