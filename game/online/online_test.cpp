/*
 * Checks parts of the online code that need no server: event dates, ladder ranking entries read
 * from XML, and the snapshot of a page's document. The ranking test puts a map into the shared map
 * cache and clears the cache afterwards, so that other tests do not find it.
 */
#include "core/text/xml_tree.h"
#include "game/map/lists/map_info_cache.h"
#include "game/online/drova_net_resource.h"
#include "game/online/ladder_rankings.h"
#include "game/online/online_event.h"
#include "tests/fixtures.h"

#include <gtest/gtest.h>

TEST(OnlineEvent, AcceptsOnlyCompleteStartDates)
{
    CGameNetOnlineEvent event;
    EXPECT_TRUE(event.SetStartDate("20121227093000"));
    // This text has 13 digits, one too few. Its year differs from that of the first date, so the
    // next check would show if the refused text had changed the year.
    EXPECT_FALSE(event.SetStartDate("2013122709300"));
    EXPECT_EQ(Member<CFastString>(event, "StartDate"), "27/12/2012 09:30");
}

TEST(LadderRankings, ReadTheFieldsOfTheirKind)
{
    CXmlTree xml;
    ASSERT_TRUE(xml.LoadFromMemory("<i><n>Bob</n><x>12345</x><y>Gold</y><l>3</l><u>map</u><m>4</m></i>"));
    const TiXmlElement& entry = *xml.RootElement();
    CGameLadderRankingSkill skill;
    ASSERT_TRUE(skill.ReadXml(entry));
    EXPECT_EQ(skill.ScoreStr, "12 345sp");
    EXPECT_EQ(skill.DynamicLeagueName, u"Gold");
    CGameLadderRankingLeague league;
    ASSERT_TRUE(league.ReadXml(entry));
    EXPECT_EQ(league.Level, 3u);

    // The map "map" is not in the cache yet, so the first read succeeds but leaves MapInfo null.
    // Once the map is in the cache, reading the same entry finds it.
    CGameLadderRankingCtnChallengeAchievement achievement;
    ASSERT_TRUE(achievement.ReadXml(entry));
    EXPECT_FALSE(achievement.MapInfo);
    EXPECT_EQ(achievement.UnusedM, 4u);
    const CMwNodRef<CGameCtnChallengeInfo> map(new CGameCtnChallengeInfo);
    map->MapIdent.Id = CMwId("map");
    MapInfoCache().AddToCache(*map);
    ASSERT_TRUE(achievement.ReadXml(entry));
    EXPECT_EQ(achievement.MapInfo.Get(), map.Get());
    MapInfoCache().ClearCache();

    // If the entry has an <h>, its text is the score, and the number in <x> is not used.
    ASSERT_TRUE(xml.LoadFromMemory("<i><n>Bob</n><h>7 points</h><x>12345</x></i>"));
    ASSERT_TRUE(skill.ReadXml(*xml.RootElement()));
    EXPECT_EQ(skill.ScoreStr, "7 points");
}

TEST(DrovaNetResource, SnapshotRestoresTheFormerDocument)
{
    EXPECT_EQ(DrovaNetResourceKindFromName("DrovaNet"), EDrovaNetKind::Page);
    EXPECT_EQ(DrovaNetResourceKindFromName("page"), EDrovaNetKind::Unknown);
    CGameDrovaNetResource resource(u"a", "http://a/");
    resource.Content.Document = std::make_shared<CXmlTree>();
    const CXmlTree* const document = resource.Content.Document.get();
    resource.TakeSnapshot();
    resource.Content = { .Url = "http://b/" };
    resource.TakeSnapshot(); // a request may take several snapshots, but only the first one counts
    resource.RestoreSnapshot();
    EXPECT_EQ(Member<CFastString>(resource, "Url"), "http://a/");
    EXPECT_EQ(resource.Content.Document.get(), document);
    // The first restore has used up the snapshot, so a second one brings nothing back and the
    // document stays null.
    resource.Content.Document = nullptr;
    resource.RestoreSnapshot();
    EXPECT_FALSE(resource.Content.Document);
}
