#include "core/log.h"
#include "game/application/flow.h"
#include "game/application/profiles/profiles.h"
#include "game/menus/ctn_menus_drova_sphere.h"
#include "game/menus/dialogs.h"
#include "game/profile/profile.h"
#include "tests/application.h"
#include "tests/menus.h"

#include <gtest/gtest.h>

namespace {

// Menus in which the player chooses one thing after the other, and then nothing.
class CScriptedMenus : public CGameCtnMenusDrovaSphere {
public:
    CMwRoutineOf<u32> DoMenus() override
    {
        ++VisitCount;
        if (ThrowsAt == VisitCount) throw std::runtime_error("a page is broken");
        while (Next == Results.size()) co_await NextFrame();
        co_return Results[Next++];
    }
    std::vector<u32> Results;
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
    std::string States;
};

class CCountingApp : public CGameCtnApp {
public:
    void TerminateGame() override
    {
        ++TerminateCount;
        CGameCtnApp::TerminateGame();
    }
    u32 TerminateCount = 0;
};

struct MainLoop : testing::Test, SGameProgram {
    ~MainLoop() override { Close(); }
    void Open(std::vector<u32> results, bool isServer = false)
    {
        Close();
        Game = new CCountingApp;
        Equip(*Game);
        Game->Game.IsServer = isServer;
        const auto flow = std::make_shared<CLoggingFlow>(*Game);
        Flow = flow.get();
        Game->Flow = flow;
        Menus = new CScriptedMenus;
        Menus->Results = std::move(results);
        Game->Menus = Menus.Get();
        Game->Start();
    }
    void Close()
    {
        if (Game) Game->Shutdown();
        Game = nullptr;
    }
    // Until the player has nothing more to choose.
    void Run(u32 frames = 200)
    {
        for (u32 i = 0; i < frames && Menus->VisitCount <= Menus->Results.size(); ++i) Frame();
        Frames(3);
    }

    const CLogCapture Lines;
    CMwNodRef<CCountingApp> Game;
    CMwNodRef<CScriptedMenus> Menus;
    CLoggingFlow* Flow = nullptr;
};

} // namespace

TEST_F(MainLoop, DoesWhatTheMenusWant)
{
    const struct {
        u32 Result;
        const char* States; // after the main menu
    } cases[] = {
        { 3, " 11 2" }, // no replay
        { 4, " 16 2" },      { 6, " 13 2" },      { 7, " 14 2" }, { 8, " 15 2" }, { 9, " 4" },
        { 1, " 5 5 12 2" }, // no map
        { 2, " 2" },        // no environment was chosen
        { 17, " 5 5 12 2" }, { 41, " 5 5 12 2" }, { 12, " 2" },   { 29, " 2" },   { 32, " 2" },
        { 33, " 2" },        { 39, " 2" },        { 45, " 2" },   { 56, " 2" },   { 99, " 2" }, // unknown
    };
    for (const auto& [result, states] : cases) {
        SCOPED_TRACE(result);
        Open({ result });
        Run();
        EXPECT_EQ(Flow->States, CFastString("0 1 2") + states);
        EXPECT_EQ(Game->TerminateCount, result == 9);
        EXPECT_EQ(Menus->VisitCount, result == 9 ? 1u : 2u);
    }
}

TEST_F(MainLoop, GoesOnAfterAnError)
{
    Open({ 99, 99 });
    Menus->ThrowsAt = 2;
    Run();
    EXPECT_EQ(Flow->States, "0 1 2 2 2 2");
    EXPECT_NE(Lines.Text.find("Back to the main menu: a page is broken\n"), CFastString::npos);
}

// Nobody sits before it: no profile, no network.
TEST_F(MainLoop, AServerComesToItsMenusByItself)
{
    Open({}, true);
    Run();
    EXPECT_EQ(Flow->States, "0 1 2");
    ASSERT_TRUE(Game->Game.Profile);
    EXPECT_TRUE(Game->Game.Profile->NoSave);
    EXPECT_FALSE(Game->BasicDialogs->IsDialogShown());
}

TEST_F(MainLoop, MayEndAtAnyFrame)
{
    for (u32 frames = 0; frames < 40; ++frames) {
        Open({ 99, 41, 3 });
        Frames(frames);
        Game->Shutdown();
        EXPECT_FALSE(Game->BasicDialogs->IsDialogShown());
        EXPECT_TRUE(Game->ActiveMenus.empty());
    }
}
