/*
 * Runs two short scripts for a lone player, frame by frame, and expects the same result from both.
 * The first ends by itself after two yields. The second unloads the map and then yields forever,
 * so only the unload can end the game.
 */
#include "game/flow/mode_rules.h"

#include "game/application/local_game.h"
#include "game/session/ctn_network.h"
#include "game/session/mode_script/playground_script.h"
#include "game/user_folders.h"
#include "tests/playground.h"

#include <gtest/gtest.h>

// Who plays alone has rounds, too: his mode's script rules each from its start to its end.
TEST(ModeRules, AScriptRulesWhoPlaysAlone)
{
    for (const char* const script :
         { "main() { yield; yield; }", "main() { yield; yield; RequestUnloadMap(); while (True) yield; }" }) {
        SPlayedGame game;
        CreateUserFolders();
        game.Environment.Files.Disk.Write("user/Scripts/Modes/Short.Script.txt", script);
        game.Game->LocalGameKind = kLocalMap;
        game.Game->SoloModeScriptName = u"Short";
        game.Game->Network->InitNetwork(nullptr, 0);
        game.Play();
        const auto& session = static_cast<const CGameCtnNetwork&>(*game.Game->Network);
        std::optional<CGameFlow::SPlayed> played;
        const auto play = [&]() -> CMwRoutine { played = co_await PlayByScript(*game.Game); };
        CMwRoutine playing = play();
        u32 frames = 0;
        // The limit of 20 frames makes a script that never ends fail the count below instead of
        // hanging the test. The first frame is exempt from the check of the session.
        for (; playing.Resume() && frames < 20; ++frames) {
            if (frames > 0) EXPECT_TRUE(session.ModeScript) << "tools reach it";
            game.Frame();
        }
        EXPECT_EQ(frames, 3u) << script;
        // The session must let go of the script when the routine has ended.
        EXPECT_FALSE(session.ModeScript);
        ASSERT_TRUE(played);
        EXPECT_EQ(played->Next, kStateLocalEnd);
        EXPECT_EQ(game.Player->PlaygroundRoundNum, 1u);
        EXPECT_FALSE(game.Player->ForcedSpectator);
    }
}
