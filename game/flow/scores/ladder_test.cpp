/*
 * Checks how UpdateLadderPlayerScores turns points into a rank and a gain, in a game that has just
 * a profile, a player and one zone with a curve of two points. All steps share the same player and
 * record, so each sets the points or the former rank that it depends on.
 */
#include "game/flow/scores/ladder.h"

#include "game/current_game.h"
#include "game/players/player_info.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/chunks/game_scores.h"
#include "game/profile/profile.h"
#include "game/scores/league.h"
#include "game/scores/scores.h"

#include <gtest/gtest.h>

TEST(LadderScores, ComputeThePlayersRankAndGain)
{
    SCurrentGame game;
    // The tested code finds the profile and the player through CurrentGame().
    game.MakeCurrent();
    const CMwNodRef<CGamePlayerProfile> profile(new CGamePlayerProfile);
    const CMwNodRef<CGamePlayerInfo> player(new CGamePlayerInfo);
    game.Profile = profile.Get();
    game.LocalPlayer = player.Get();
    profile->Init();
    profile->BindTitle("T");
    const CMwNodRef<CGameLeague> world(new CGameLeague);
    world->Name = u"World";
    profile->EnsureAccountSettings().SetLeague(world.Get());
    const CMwNodRef<CGameLadderScores> scores(new CGameLadderScores);
    scores->List.Get(u"World").Curves.push_back({ .MapTypeCode = 0, .Curve = { { { 1000, 190 }, { 2000, 90 } } } });

    constexpr u32 kNone = SPlayerLadderInfo::kUnknown;
    // 2000 points are on the curve and give place 90, a gain of 10 from 100. 1500 points lie
    // halfway between 190 and 90, so the place is 140, which is no gain. 0 points leave the 100
    // alone.
    const struct {
        float Points;
        u32 Former, Rank, Gain;
    } cases[] = { { 2000, 100, 90, 10 }, { 2000, kNone, 90, 0 }, { 1500, 100, 140, 0 }, { 0, 100, 100, 0 } };
    for (const auto& [points, former, rank, gain] : cases) {
        player->Ladder.LadderScore = points;
        player->Ladder.LadderRank = former;
        EXPECT_EQ(UpdateLadderPlayerScores(*scores, false), gain) << points;
        EXPECT_EQ(player->Ladder.LadderRank, rank) << points;
    }

    player->Ladder.LadderScore = 1234.567f;
    UpdateLadderPlayerScores(*scores, false);
    const CGamePlayerOfficialScores& record = *profile->GameScores->LadderRecord;
    EXPECT_EQ(record.Value.Current, 1235u);
    ASSERT_TRUE(record.FindZone(u"World"));
    EXPECT_EQ(record.FindZone(u"World")->Score, u"1234.57");

    // With no curve left, the place is kNoScore: the 100 outlasts the call with `false` and is
    // given up in the call with `true`.
    scores->List.Zones.clear(); // nobody is ranked
    player->Ladder.LadderRank = 100;
    UpdateLadderPlayerScores(*scores, false);
    EXPECT_EQ(player->Ladder.LadderRank, 100u);
    UpdateLadderPlayerScores(*scores, true);
    EXPECT_EQ(player->Ladder.LadderRank, kNone);
}
