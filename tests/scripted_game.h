#pragma once

#include "core/log.h"
#include "game/application/flow.h"
#include "game/application/module.h"
#include "game/application/switcher.h"
#include "game/menus/ctn_menus_drova_sphere.h"
#include "game/menus/dialogs.h"
#include "game/online/master_server.h"
#include "tests/application.h"

#include <functional>

// The main loop of a game whose player does what a test has written down.

// Menus in which the player chooses one thing after the other, and then nothing.
class CScriptedMenus : public CGameCtnMenusDrovaSphere {
public:
    CMwRoutineOf<EMenuResult> DoMenus() override
    {
        ++VisitCount;
        if (ThrowsAt == VisitCount) throw std::runtime_error("a page is broken");
        while (Next == Results.size()) co_await NextFrame();
        co_return Results[Next++];
    }
    std::vector<EMenuResult> Results;
    size_t Next = 0;
    u32 VisitCount = 0, ThrowsAt = 0;
};

class CLoggingFlow : public CGameFlow {
public:
    using CGameFlow::CGameFlow;
    void SetGameState(EGameState state) override
    {
        CGameFlow::SetGameState(state);
        if (!States.empty()) States += ' ';
        States += std::to_string(state);
    }
    enum class EInternet { None, Waits, Answers, Breaks, BreaksLater } Internet = EInternet::None;
    CMwRoutineOf<bool> ConnectToInternet(std::function<bool()> isCancelled) override
    {
        while (Internet == EInternet::Waits && !isCancelled()) co_await NextFrame();
        if (Internet == EInternet::Breaks) throw std::runtime_error("no such network");
        const bool answers = Internet == EInternet::Answers || Internet == EInternet::BreaksLater;
        if (answers) App.Game.MasterServer->IsEnabled = true;
        co_return answers;
    }
    CMwRoutineOf<bool> IdentifyOnInternet() override
    {
        ++IdentifyCount; // the test only counts the calls, and asks no master server
        if (Internet == EInternet::BreaksLater) throw std::runtime_error("the line is dead");
        co_return true;
    }
    u32 IdentifyCount = 0;
    CMwRoutineOf<bool> AfterStartUp() override
    {
        if (OnStarted) OnStarted();
        co_return false;
    }
    std::function<void()> OnStarted; // called at the end of the start, when all files have been looked through
    std::string States;
};

class CScriptedApp : public CGameCtnApp {
public:
    CScriptedApp() { Switcher = new CGameSwitcher(*this); }
    ~CScriptedApp() override { Switcher = {}; }
    void TerminateGame() override
    {
        ++TerminateCount;
        CGameCtnApp::TerminateGame();
    }
    CMwNodRef<CGameEditorModule> CreateEditorModule(u32) override { return MakeEditor ? MakeEditor() : nullptr; }
    CMwNodRef<CGamePlaygroundModule> CreatePlaygroundModule() override
    {
        return MakePlayground ? MakePlayground() : nullptr;
    }

    CMwRoutineOf<SProfileAnswer> DialogChooseProfile(SProfileQuestion) override
    {
        const bool isNew = ++ChooserCount <= ProfilesToAdd;
        co_return { .Kind = isNew ? SProfileAnswer::Add : SProfileAnswer::Select, .Profile = PlayerProfiles[0] };
    }

    u32 ChooserCount = 0;
    u32 ProfilesToAdd = 0; // how often the player wants to make a new profile, before choosing one that exists
    std::function<CMwNodRef<CGameEditorModule>()> MakeEditor;
    std::function<CMwNodRef<CGamePlaygroundModule>()> MakePlayground;
    u32 TerminateCount = 0;
};

struct SScriptedGame : SGameProgram {
    ~SScriptedGame() { Close(); }
    // Starts the game. In its menus, the player chooses one of `results` after the other. `prepare` is called before
    // the first frame, and can change the application.
    void Open(std::vector<EMenuResult> results, bool isServer = false, const std::function<void()>& prepare = {})
    {
        Close();
        Game = new CScriptedApp;
        SetDevicesAndConfig(*Game);
        Game->Game.IsDedicatedServer = isServer;
        const auto flow = std::make_shared<CLoggingFlow>(*Game);
        Flow = flow.get();
        Game->Flow = flow;
        Menus = new CScriptedMenus;
        Menus->Results = std::move(results);
        Game->Menus = Menus.Get();
        if (prepare) prepare();
        Game->Start();
    }
    void Close()
    {
        if (Game) Game->Shutdown();
        Game = nullptr;
    }
    // Runs frames until the player has nothing more to choose, but at most `frames`. Then runs 3 more.
    void Play(u32 frames = 200)
    {
        for (u32 i = 0; i < frames && Menus->VisitCount <= Menus->Results.size(); ++i) Frame();
        Frames(3);
    }

    const CLogCapture Lines;
    CMwNodRef<CScriptedApp> Game;
    CMwNodRef<CScriptedMenus> Menus;
    CLoggingFlow* Flow = nullptr;
};
