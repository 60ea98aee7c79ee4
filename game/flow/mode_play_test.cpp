/*
 * Drives PlayMapByMode by hand and checks which script rules the game, which state follows a map,
 * and what the script is given. The fixture writes a short mode script to the disk and starts a
 * playground; a test then adapts the playlist, the kind of game or the map type, makes a
 * CModeRules and resumes the routine. The CModeRules must be made before the routine and outlive
 * it, since the routine holds a reference to it.
 */
#include "game/flow/mode_play.h"

#include "game/clips/clip.h"
#include "game/local_game.h"
#include "game/map/lists/replay_record_info.h"
#include "game/replays/race_ghost.h"
#include "game/replays/replay_record.h"
#include "game/session/ctn_network.h"
#include "game/session/mode_script/mode_rules.h"
#include "game/session/tools/mode_settings.h"
#include "game/user_folders.h"
#include "script/setting.h"
#include "system/archive_nod.h"
#include "system/engine.h"
#include "tests/playground.h"

#include <gtest/gtest.h>

namespace {

struct SRuledGame : SPlayedGame<> {
    explicit SRuledGame(const char* script)
    {
        CreateUserFolders();
        // The file must exist before a test asks for the mode, and its name must fit
        // SoloModeScriptName below: "Short" is found as Short.Script.txt.
        Environment.Files.Disk.Write("user/Scripts/Modes/Short.Script.txt", script);
        Game->LocalGame.Kind = kLocalMap;
        Game->SoloModeScriptName = u"Short";
        Game->Network->InitNetwork(nullptr, 0);
        Play();
    }
    const CGameCtnNetwork& GetSession() const { return static_cast<const CGameCtnNetwork&>(*Game->Network); }
};

} // namespace

// A mode script also rules the games of a single player. One script runs from the first map to the last, and each map
// is a round.
TEST(ModeRules, OneScriptRunsThroughAllMapsOfASoloGame)
{
    const struct {
        const char* Script;
        size_t MapCount;
        // 5 is the state that loads another map, and 12 is what a default SPlayed holds when the
        // game is over. In the third case the script asks for three maps: the first two give 5,
        // and the end of main() after the third gives 12.
        const char* States; // the game states that follow the maps
    } cases[] = {
        { "main() { RequestLoadMap(); yield; yield; }", 1, "12 " },
        { "main() { RequestLoadMap(); yield; RequestUnloadMap(); while (True) yield; }", 1, "12 " },
        { "main() { declare Integer N; while (N < 3) { N = N + 1; RequestLoadMap(); yield; RequestUnloadMap(); yield; "
          "} }",
          2, "5 5 12 " },
        // A map that was chosen alone is in no playlist. The mode can still repeat it.
        { "main() { RequestLoadMap(); yield; NextMapIndex = 0; RequestUnloadMap(); yield; RequestLoadMap(); yield; }",
          0, "5 12 " },
    };
    for (const auto& [script, mapCount, states] : cases) {
        SRuledGame game(script);
        // PlayMapByMode reads only the size of the playlist, so empty entries will do.
        game.Game->Flow->Playlist.resize(mapCount);
        const CGameCtnNetwork& session = game.GetSession();
        std::string seen;
        {
            // The inner block destroys the rules before the last checks, which expect the session
            // to have let go of the script by then.
            CModeRules rules(*game.Game);
            CMwNodRef<CGamePlaygroundScript> ruling;
            // The routine reads its captures through this closure, so the closure is declared
            // outside the loop and outlives each routine.
            const auto play = [&]() -> CMwRoutine {
                seen += std::to_string((co_await PlayMapByMode(*game.Game, rules, 0)).Next) + " ";
            };
            // The limits of 5 maps and 20 frames make a script that never ends fail the test
            // instead of hanging it.
            for (u32 maps = 0; maps < 5 && !seen.ends_with("12 "); ++maps) {
                CMwRoutine playing = play();
                for (u32 frames = 0; playing.Resume() && frames < 20; ++frames) {
                    // Holding a reference to the first script keeps its address from being used
                    // again, so equal pointers do mean the same script.
                    if (!ruling) ruling = session.ModeScript;
                    EXPECT_EQ(session.ModeScript, ruling) << "tools reach it";
                    game.Frame();
                }
                EXPECT_EQ(game.Player->PlaygroundRoundNum, maps + 1);
            }
        }
        EXPECT_EQ(seen, states) << script;
        EXPECT_FALSE(session.ModeScript);
        EXPECT_FALSE(game.Player->ForcedSpectator);
    }
}

// Each local game begins with the settings of the mode's script, even if they were changed in the game before.
TEST(ModeRules, ResetTheScriptSettingsForEachGame)
{
    SRuledGame game("#Setting Laps 3\nmain() { while (True) yield; }");
    auto& session = static_cast<CGameCtnNetwork&>(*game.Game->Network);
    for (int match = 0; match < 2; ++match) {
        CModeRules rules(*game.Game);
        auto playing = PlayMapByMode(*game.Game, rules, 0);
        EXPECT_TRUE(playing.Resume());
        const CScriptSettings settings = CollectModeScriptSettings(session);
        ASSERT_EQ(settings.size(), 1u);
        EXPECT_EQ(settings[0]->GetInteger(), 3);
        // The changed value is read back first; otherwise the 3 in the second match would not
        // prove that the settings were reset.
        settings[0]->SetInteger(1);
        SetServerScriptSettings(session, settings);
        EXPECT_EQ(CollectModeScriptSettings(session)[0]->GetInteger(), 1);
    }
}

// Race maps have no script if neither the title nor the campaign names a mode. Split screens have a usual one.
TEST(ModeRules, RaceMapsHaveNoScriptUnlessAModeIsNamed)
{
    const struct {
        const char16_t *MapType, *Mode;
        ELocalGame Kind;
        bool IsRuled;
    } cases[] = {
        { u"Duel", u"Short", kLocalMap, true },
        { u"Race", u"Short", kLocalMap, true },
        { u"Skarnvelde\\Race", u"Short", kLocalMap, true },
        { u"Race", u"", kLocalMap, false },
        { u"Race", u"Short", kLocalSplitScreen, true },
        { u"Race", u"", kLocalSplitScreen, true },
        { u"Duel", u"", kLocalSplitScreen, true },
    };
    for (const auto& [type, mode, kind, isRuled] : cases) {
        const SRuledGame game("main() { while (True) yield; }");
        // This is the usual mode of split screens, needed by the rows that name no mode there.
        game.Environment.Files.Disk.Write("user/Scripts/Modes/SKSplitScreen_Competition.Script.txt",
                                          "main() { while (True) yield; }");
        game.Game->LocalGame.Kind = kind;
        // Both names are set, since the kind of game decides which of them GetModeScriptName
        // reads.
        game.Game->SoloModeScriptName = game.Game->Flow->SplitScreen.ModeScriptName = mode;
        game.Map->ChallengeParameters->MapType = type;
        CModeRules rules(*game.Game);
        auto playing = PlayMapByMode(*game.Game, rules, 0);
        EXPECT_TRUE(playing.Resume());
        EXPECT_EQ(bool(game.GetSession().ModeScript), isRuled) << ToUtf8(type) << ToUtf8(mode) << kind;
    }
}

// Edited replays hold their runs in a clip. The script gets these runs, too.
TEST(ModeRules, GiveTheScriptTheRunsOfSavedReplays)
{
    SRuledGame game("main() { RequestLoadMap(); while (True) yield; }");
    game.Map->CreateUid();
    for (const char16_t* const name : { u"Replays\\Run.Replay.Kvz", u"Replays\\Cut.Replay.Kvz" }) {
        const CMwNodRef<CGameCtnReplayRecord> replay = new CGameCtnReplayRecord;
        replay->SetChallenge(game.Map.Get());
        replay->Ghosts = { CMwNodRef(new CGameCtnGhost) };
        replay->Ghosts[0]->Result.RaceTime = 1234;
        replay->Ghosts[0]->EditSamples().Period = 100;
        for (u32 i = 0; i < 3; ++i) replay->Ghosts[0]->EditSamples().Add(std::vector<u8>(40));
        replay->Ghosts[0]->ComputeGhostUid();
        if (std::u16string_view(name).ends_with(u"Cut.Replay.Kvz")) {
            // The run moves into the clip and the replay's own list is emptied, so this run can
            // only be found through the clip.
            replay->Clip = new CGameCtnMediaClip;
            replay->Clip->AddGhosts(replay->Ghosts);
            replay->Ghosts.clear();
        }
        CSystemArchiveNod::SaveNodToFile(name, *replay, CSystemEngine::s_Instance->GetUserFolder());
    }
    ReplayRecordInfos().RefreshReplayInfos();
    CModeRules rules(*game.Game);
    auto playing = PlayMapByMode(*game.Game, rules, 0);
    for (u32 frames = 0; frames < 3 && playing.Resume(); ++frames) game.Frame();
    ASSERT_TRUE(rules.HasScript());
    // One run comes from each file; if clips were ignored, there would be just one.
    EXPECT_EQ(rules.GetScript().GetReplayGhosts().size(), 2u);
    // The list of replays does not belong to this game, so its entries are removed for the tests
    // that follow.
    ReplayRecordInfos().DeleteAll();
}
