#include "game/players/player_ids.h"

#include "game/players/player_info.h"

#include <gtest/gtest.h>

#include <random>

TEST(PlayerIds, AreHandedOutFromTheHighestDown)
{
    SNetPlayerIdPool ids;
    EXPECT_EQ(ids.TakeId(), 255) << "no range";
    ids.SetDefaultRange();
    for (const u32 id : { 250, 249 }) EXPECT_EQ(ids.TakeId(), id);
    EXPECT_EQ(ids.TakeId(17), 17);

    ids.ReleaseId(250);
    std::vector<u8> left;
    for (u8 id = 0; (id = ids.TakeId()) != 255;) left.push_back(id);
    EXPECT_EQ(left.size(), 248u) << "a released one waits";
    ids.FlushReleasedIds();
    EXPECT_EQ(ids.TakeId(), 250);

    u8 first = 0, last = 0;
    ids.SetRange(0, 63);
    ids.GetUpperRange(&first, &last);
    EXPECT_EQ(first * 1000 + last, 64250);
}

TEST(PlayerIds, StayWithinTheRangeThatWasSet)
{
    SNetPlayerIdPool ids;
    ids.SetRange(10, 255);
    std::vector<u8> offered;
    for (u8 id = 0; (id = ids.TakeId()) != 255;) offered.push_back(id);
    ASSERT_EQ(offered.size(), 243u);
    EXPECT_EQ(offered.front(), 252);
    EXPECT_EQ(offered.back(), 10);
    ids.SetRange(9, 3);
    EXPECT_EQ(ids.TakeId(), 255);
    EXPECT_EQ(ids.GetRangeSize(), 0u);
}

// Each connection takes an id, which then passes to the player's record. While the record has the id, nothing else can
// release it.
TEST(PlayerIds, BelongToOnePlayerAtATime)
{
    std::mt19937 random(7);
    g_PlayerIds.SetRange(0, 20);
    std::vector<CMwNodRef<CGamePlayerInfo>> players;
    std::vector<u8> gone;
    for (u32 i = 0; i < 5000; ++i) {
        if (const u8 id = random() % 2 ? g_PlayerIds.TakeId() : 255; id != 255) {
            for (const auto& other : players) ASSERT_NE(other->GetPlayerId(), id) << i;
            players.emplace_back(new CGamePlayerInfo)->SetPlayerId(id);
        }
        if (!players.empty() && random() % 2) {
            const auto leaving = players.begin() + random() % players.size();
            gone.push_back((*leaving)->GetPlayerId());
            if (random() % 2) g_PlayerIds.ReleaseId(gone.back()); // changes nothing, because the record has the id
            players.erase(leaving);
        }
        if (!gone.empty()) g_PlayerIds.ReleaseId(gone[random() % gone.size()]);
        g_PlayerIds.FlushReleasedIds();
    }
    // Without a range, as on a guest of another machine's server, no id is handed out, even after players have left.
    g_PlayerIds.ClearRange();
    players.clear();
    g_PlayerIds.FlushReleasedIds();
    EXPECT_EQ(g_PlayerIds.TakeId(), 255);
}
