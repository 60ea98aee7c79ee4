#include "game/flow/mode_rules.h"

#include "game/application/local_game.h"
#include "game/user_folders.h"
#include "tests/playground.h"

#include <gtest/gtest.h>

// Who plays alone has rounds, too: his mode's script rules each from its start to its end.
TEST(ModeRules, AScriptRulesWhoPlaysAlone)
{
    SPlayedGame game;
    CreateUserFolders();
    game.Environment.Files.Disk.Write("user/Scripts/Modes/Short.Script.txt", "main() { yield; yield; }");
    game.Game->LocalGameKind = kLocalMap;
    game.Game->SoloModeScriptName = u"Short";
    game.Game->Network->InitNetwork(nullptr, 0);
    game.Play();
    std::optional<CGameFlow::SPlayed> played;
    const auto play = [&]() -> CMwRoutine { played = co_await PlayByScript(*game.Game); };
    CMwRoutine playing = play();
    u32 frames = 0;
    while (playing.Resume() && ++frames < 20) game.Frame();
    EXPECT_EQ(frames, 3u);
    ASSERT_TRUE(played);
    EXPECT_EQ(played->Next, kStateLocalEnd);
    EXPECT_EQ(game.Player->PlaygroundRoundNum, 1u);
    EXPECT_FALSE(game.Player->ForcedSpectator);
}
