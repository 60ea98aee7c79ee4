/*
 * Checks how the medals and skill points on a campaign's maps become the player's points, for the
 * campaign and for all solo games. The fixture builds a profile, a score manager and a campaign in
 * memory and ties them together through the id "C". A test adds maps, calls one of the update
 * functions, and then reads the results back from the campaign's player scores, from the map or
 * from the profile.
 */
#include "game/flow/scores/points.h"

#include "game/current_game.h"
#include "game/map/lists/campaign.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/chunks/game_scores.h"
#include "game/profile/profile.h"
#include "game/scores/league.h"
#include "game/scores/scores.h"
#include "game/scores/skill_score_computer.h"
#include "system/fids.h"

#include <gtest/gtest.h>

namespace {

// Ann of France, and a campaign whose rankings of France count as fetched. The tests add its maps.
struct Points : testing::Test {
    Points()
    {
        Profile->Init();
        Profile->BindTitle("T");
        CGamePlayerProfileChunk_AccountSettings& account = Profile->EnsureAccountSettings();
        const CMwNodRef<CGameLeague> france(new CGameLeague);
        france->Path = u"World";
        france->Name = u"France";
        account.SetLeague(france.Get());
        account.NickName = u"Ann";
        // The update functions take no player as an argument, so the profile has to be in the
        // current game before a test calls them.
        Game.Profile = Profile.Get();
        Game.MakeCurrent();

        Campaign->Type = CGameCtnCampaign::EType::Race;
        Campaign->CampaignId = CMwId("C");
        Campaign->AddChallengeGroup();
        // Both lookups use the campaign's own id, so a test sees the same scores whether it goes
        // through the campaign or through the profile.
        Campaign->CampaignScores = &Scores->GetCampaign(CMwId("C"));
        Campaign->CampaignPlayerScores = &Profile->GameScores->GetCampaignPlayerScores(CMwId("C"));
        SGameZoneScores& zone = Campaign->CampaignScores->List.Get(u"World|France");
        // 3 is kMedalScores | kSkillScores, so this one zone serves the tests of medals and those
        // of skill points.
        zone.Fetch.Kinds = 3;
        SetPackedTimeUtcNow(zone.Fetch.ServerDataDate);
    }

    CGameCtnChallengeInfo& AddMap(const char* uid, EMedal medal, const char16_t* type = u"Race")
    {
        const CMwNodRef<CGameCtnChallengeInfo> map(new CGameCtnChallengeInfo);
        map->MapIdent.Id = CMwId(uid);
        map->Medal = medal;
        map->MapType = type;
        Campaign->GetGroup(0)->AddChallenge(*map, false);
        // The group holds the map from here on. The returned reference is good until the group's
        // `Maps` are cleared.
        return *map;
    }

    // Adds a map on which two players are faster than Ann.
    CGameCtnChallengeInfo& AddRankedMap(const char* uid, u32 skill)
    {
        CGameCtnChallengeInfo& map = AddMap(uid, EMedal::None);
        CGameChallengeScores& records = Scores->GetMap(uid);
        records.WorldZone = u"World";
        // Replaces the zones instead of adding to them, because the skill test calls this again
        // and again with the uid "M" and the old times must not pile up.
        records.Zones = { { .Key = u"World", .PlayersCount = 100 } };
        for (const u32 time : { 1000, 2000, 3000 })
            records.Zones[0].Scores.emplace_back(new CGameHighScore)->Time = time;
        map.SetGeneralOfficialScores(&records);
        // Ann's record equals the slowest of the three times, so 1000 and 2000 are ahead of her
        // and her place is 3.
        map.OfficialBestRecord = 3000;
        // This field holds the skill points that the map gave her before the update, despite its
        // name.
        map.OfficialRankCount = skill;
        return map;
    }

    SCurrentGame Game;
    const CMwNodRef<CGamePlayerProfile> Profile{ new CGamePlayerProfile };
    const CMwNodRef<CGameCampaignsScoresManager> Scores{ new CGameCampaignsScoresManager };
    // Members are destroyed in reverse order, so the campaign, which refers to scores in `Scores`
    // and `Profile`, goes before both.
    const CMwNodRef<CGameCtnCampaign> Campaign{ new CGameCtnCampaign };
};

} // namespace

TEST_F(Points, CountOnlyMedalsOnMapsOfTheCampaignsType)
{
    // These four maps give 8 points together. The author medal on the Battle map below must add
    // nothing to them.
    for (const EMedal medal : { EMedal::Author, EMedal::Gold, EMedal::Bronze, EMedal::Finished }) AddMap("M", medal);
    AddMap("Other", EMedal::Author, u"Battle");
    SGameZoneScores& world = Campaign->CampaignScores->List.Get(u"World");
    // The curve leads from points to a rank: 0 points are rank 101 and 10 points are rank 1, so
    // each point is worth 10 ranks. Ann's 8 points give 101 - 8 * 10 = 21, the rank expected
    // below.
    world.Curves.push_back({ .MapTypeCode = 0, .Curve = { { { 0, 101 }, { 10, 1 } } } });

    EXPECT_TRUE(UpdateCampaignMedalScores(*Scores, *Campaign));
    EXPECT_EQ(Campaign->CampaignPlayerScores->GetValue(0).Current, 8u);
    const CGamePlayerOfficialScores* const record = Profile->GameScores->FindPlayerScores(CMwId("C"), 0);
    ASSERT_TRUE(record);
    EXPECT_EQ(record->Value.Current, 8u);
    ASSERT_TRUE(record->FindZone(u"World") && record->FindZone(u"World|France"));
    EXPECT_EQ(record->FindZone(u"World")->GetRank(), 21u);
    EXPECT_EQ(record->FindZone(u"World")->GetName(), u"Ann");

    Campaign->CampaignScores->HasCampaignEnded = true;
    // One more author medal would raise the sum, so an unchanged 8 shows that the record is
    // frozen. The update still returns true.
    AddMap("N", EMedal::Author);
    EXPECT_TRUE(UpdateCampaignMedalScores(*Scores, *Campaign));
    EXPECT_EQ(record->Value.Current, 8u) << "the campaign has ended";
}

TEST_F(Points, ChangeWithTheSkillScoresOfMaps)
{
    // Points change by the difference between a map's new and former skill points, not by a new
    // sum. From 40 to 40 the campaign keeps its 7. From 5 to 0 a total of 9 falls to 4, while 3
    // and 2 stop at 0 instead of wrapping around. kNoScore counts as 0 when points are added. The
    // last script compiles but divides by 3000 - 3000 when it runs, and then all totals stay.
    const struct {
        const char* Script;
        u32 Former, Campaign, General, NewCampaign, NewGeneral;
    } cases[] = {
        { "SkillScore = 40;", kNoScore, kNoScore, 10, 40, 50 },
        { "SkillScore = 40;", 40, 7, 10, 7, 10 },
        { "SkillScore = 0;", 5, 3, 9, 0, 4 },
        { "SkillScore = 0;", 5, 3, 2, 0, 0 },
        { "SkillScore = 40; log(1 / (Record - 3000));", 5, 7, 10, 7, 10 }, // this script fails
    };
    const CMwNodRef<CGameCtnCampaign> campaigns[] = { Campaign };
    SGameScoreValue& campaign = Campaign->CampaignPlayerScores->Skill;
    CMwNodRef<CGamePlayerOfficialScores>& general = Profile->GameScores->SoloRecord;
    for (const bool isWhole : { false, true })
        for (const auto& [script, former, campaignPoints, generalPoints, newCampaign, newGeneral] : cases) {
            SCOPED_TRACE(std::string(script) + (isWhole ? " campaign" : " map"));
            ASSERT_TRUE(Scores->SkillComputer->CompileScript("main() { " + std::string(script) + " }"));
            // Removes the map of the previous round, which would otherwise count in the update of
            // the whole campaign.
            Campaign->GetGroup(0)->Maps.clear();
            CGameCtnChallengeInfo& map = AddRankedMap("M", former);
            campaign = { .Current = campaignPoints };
            // `general` refers to the profile's own slot, so the update finds this fresh record
            // there.
            general = new CGamePlayerOfficialScores;
            general->Value = { .Current = generalPoints };
            EXPECT_TRUE(isWhole ? UpdateCampaignSkillPoints(*Scores, *Campaign)
                                : UpdateMapSkillPoints(*Scores, campaigns, map));
            EXPECT_EQ(campaign.Current, newCampaign);
            EXPECT_EQ(general->Value.Current, newGeneral);
        }

    // The last case has left a failing script in the computer, so a working one must be compiled
    // first.
    ASSERT_TRUE(Scores->SkillComputer->CompileScript("main() { SkillScore = 40; }"));
    const CGameCtnChallengeInfo& map = AddRankedMap("N", 10);
    EXPECT_TRUE(UpdateCampaignSkillPoints(*Scores, *Campaign));
    EXPECT_EQ(map.GetLastSkillPointGain(), 30u) << "what the player has gained";
    EXPECT_EQ(map.OfficialSecondRankCount, 3u) << "the player's place";
    // Nothing here has added the map "N" to the profile: the update itself creates the entry.
    const SGamePlayerMapScore* const record = Profile->GameScores->Maps.Find(CMwId("N"));
    ASSERT_TRUE(record);
    EXPECT_EQ(record->OfficialSkillPoints, 40u);

    Campaign->CampaignScores->List.Zones.clear();
    EXPECT_FALSE(UpdateCampaignSkillPoints(*Scores, *Campaign)) << "nothing to compare with";
}
