/*
 * Feeds a series of script records to StoreScriptMedal and checks after each one which medal the
 * profile holds.
 */
#include "game/flow/scores/script_record.h"

#include "game/local_game.h"
#include "game/map/document/challenge.h"
#include "game/profile/chunks/game_scores.h"
#include "game/session/mode_script/score.h"
#include "tests/playground.h"

#include <gtest/gtest.h>

TEST(ScriptRecord, TheBestMedalOfThePlayerIsKept)
{
    const SPlayedGame played;
    CGameCtnApp& app = *played.Game;
    played.Profile->BindTitle("T");
    // The medal is kept under the map's identifier, and the lookup below uses the same one.
    played.Map->CreateUid();
    const CMwNodRef<CGamePlayerInfo> other = new CGamePlayerInfo;
    using enum CGamePlaygroundScript::EMedal;
    // All rows work on one profile, so their order matters. Silver stores 3, the next four rows
    // must leave it alone, and only Gold raises it to 4. The Author rows would win by their medal,
    // but fail because of another player, no player, or a game in the editor.
    const struct {
        CGamePlayerInfo* User;
        CGamePlaygroundScript::EMedal Medal;
        ELocalGame GameKind;
        u32 Kept;
    } cases[] = {
        { played.Player.Get(), Silver, kLocalMap, 3 },
        { played.Player.Get(), Bronze, kLocalMap, 3 },
        { other.Get(), Author, kLocalMap, 3 },
        { nullptr, Author, kLocalMap, 3 },
        { played.Player.Get(), Author, kLocalTestEditor, 3 },
        { played.Player.Get(), Gold, kLocalMap, 4 },
    };
    for (const auto& [user, medal, kind, kept] : cases) {
        const CMwNodRef<CGamePlaygroundScore> score = new CGamePlaygroundScore;
        score->User = user;
        app.LocalGame.Kind = kind;
        StoreScriptMedal(app, { score, medal });
        const SGamePlayerMapScore* const record = played.Profile->GameScores->Maps.Find(played.Map->Identifier.Id);
        ASSERT_TRUE(record);
        EXPECT_EQ(record->Medal, kept);
        EXPECT_TRUE(record->IsUnsent);
    }
}
