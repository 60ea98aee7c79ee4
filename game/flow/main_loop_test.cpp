#include "game/profile/profile.h"
#include "tests/scripted_game.h"

#include <gtest/gtest.h>

namespace {

struct MainLoop : testing::Test, SScriptedGame {};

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
        { 33, " 256 2" },    { 39, " 256 2" },    { 45, " 2" },   { 56, " 2" },   { 99, " 2" }, // unknown
    };
    for (const auto& [result, states] : cases) {
        SCOPED_TRACE(result);
        Open({ result });
        Play();
        EXPECT_EQ(Flow->States, CFastString("0 1 2") + states);
        EXPECT_EQ(Game->TerminateCount, result == 9);
        EXPECT_EQ(Menus->VisitCount, result == 9 ? 1u : 2u);
    }
}

TEST_F(MainLoop, GoesOnAfterAnError)
{
    Open({ 99, 99 });
    Menus->ThrowsAt = 2;
    Play();
    EXPECT_EQ(Flow->States, "0 1 2 2 2 2");
    EXPECT_NE(Lines.Text.find("Back to the main menu: a page is broken\n"), CFastString::npos);
}

// Nobody sits before it: no profile, no network.
TEST_F(MainLoop, AServerComesToItsMenusByItself)
{
    Open({}, true);
    Play();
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
