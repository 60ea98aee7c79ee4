/*
 * Tests the online scores against a master server that runs inside the test. A test sets the
 * answers in Server.Answers, lets frames pass so that the game's routines advance, and then
 * compares the requests sent and the scores stored. The fixture connects, places Ann in France and
 * loads the title T1, while Offer selects the features that the server announces. Taking the
 * requests also empties their list, so a test that expects exact names has to discard earlier ones
 * first.
 */
#include "game/application/online_scores.h"

#include "core/text/encode.h"
#include "game/application/profiles/local_scores.h"
#include "game/application/profiles/profiles.h"
#include "game/flow/scores/official_records.h"
#include "game/map/document/challenge.h"
#include "game/map/lists/campaign.h"
#include "game/map/lists/map_info_cache.h"
#include "game/menus/ctn_menus_drova_sphere.h"
#include "game/menus/menu_frame.h"
#include "game/online/official_record.h"
#include "game/players/player_info.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/chunks/game_scores.h"
#include "game/profile/identity.h"
#include "game/scores/league_manager.h"
#include "game/scores/scores.h"
#include "game/scores/skill_score_computer.h"
#include "tests/web_game.h"

namespace {

using FNames = std::vector<std::string>;

// Ann of France plays the title T1. The tests add maps to its campaign C.
struct OnlineScores : CWebGame {
    OnlineScores()
    {
        Profile->Init();
        Profile->BindTitle("T1");
        Profile->ProfileName = "ann";
        App->Game.Profile = Profile.Get();
        App->Game.MasterServer = Client.get();
        App->Game.WorldZones = Client->LeaguesManager.Get();
        Scores.Downloads = Downloads;
        // The leagues must have arrived before the next line can find France among them.
        Run(AskMasterServer(Client->GetLeagues()));
        Account.SetLeague(Client->LeaguesManager->FindLeagueByZonePath(u"World|Europe|France"));
        Offer("");
        App->OfficialCampaigns.push_back(Campaign);
        Campaign->Type = CGameCtnCampaign::EType::Race;
        Campaign->CampaignId = CMwId("C");
        // AddMap puts its maps into this group.
        Campaign->AddChallengeGroup();
        Scores.SetUpTitle("T1");
        Scores.RefreshForTitle();
    }
    ~OnlineScores() override { Scores.CloseTitleDependents(); }

    void Offer(const std::string& features)
    {
        std::string values;
        // Each word becomes a named value of 1, so "SoloSkillsScores OfficialRecords" switches on
        // two features.
        for (const CFastString& feature : Split(features, " ", true)) values += "<i><n>" + feature + "</n><v>1</v></i>";
        Server.Answers["Connect"] =
            "<c><l>ann</l><s>S1</s><nv>" + values + "</nv><dates><so>20121227100509</so></dates></c>";
        // Connects anew, because the client learns of the features from the answer to Connect. The
        // request is then discarded, so that tests count just their own.
        Run(AskMasterServer(Client->Connect("")));
        Client->IsConnected = true;
        Server.TakeRequests();
    }
    // Gives the title skill points, which `script` computes. The campaign's rankings of France count as fetched.
    void OfferSkill(const char* script)
    {
        Offer("SoloSkillsScores");
        ASSERT_TRUE(Scores.CampaignsScoresManager->SkillComputer->CompileScript(script));
        SGameZoneScores& zone = Campaign->CampaignScores->List.Get(u"World|Europe|France");
        zone.Fetch.Kinds = 3;
        SetPackedTimeUtcNow(zone.Fetch.ServerDataDate);
    }
    CGameCtnChallengeInfo& AddMap(const CFastString& uid)
    {
        const CMwNodRef<CGameCtnChallengeInfo> map(new CGameCtnChallengeInfo);
        map->MapIdent.Id = CMwId::FromUniqueName(uid);
        map->MapType = u"Race";
        Campaign->GetGroup(0)->AddChallenge(*map, false);
        // Links the map to the stored scores of the same uid. AddMapRecordsRequest ignores a map
        // without them.
        map->SetGeneralOfficialScores(&Scores.CampaignsScoresManager->GetMap(uid));
        return *map;
    }
    // Puts a file on the server and returns the answer that points to it, with the matching
    // SHA-256 checksum. Tests that need a failed download write such an answer by hand, with a
    // path that has no file.
    std::string Serve(const std::string& name, const std::string& content)
    {
        Server.Files["/" + name] = content;
        const SSha256 checksum = ComputeSha256(content);
        const std::string hex = BytesToHex({ reinterpret_cast<const char*>(checksum.data()), checksum.size() });
        return "<c><d><i><u>" + GetUrl("/" + name) + "</u><h>" + hex + "</h></i></d></c>";
    }
    // Returns a file of scores in which the zone "World" has 7 players.
    static std::string ZoneFile(CGameZoneScoresList::EFile kind, bool hasCampaignEnded = false)
    {
        using namespace std::string_literals;
        // The suffix `s` keeps the whole literal. As a plain C string, it would end at the first
        // zero byte.
        return std::string{ char(kind), char(hasCampaignEnded) } + "\1\0\0\0\5\0\0\0World\7\0\0\0\0\0\0\0\0\0\0\0"s;
    }
    void Frames(int count)
    {
        while (count--) Frame();
    }
    // Starts one update, gives it 100 frames to finish, and returns what it has asked for, in
    // order.
    FNames UpdateSolo()
    {
        Scores.StartUpdateSoloScores();
        Frames(100);
        return Server.TakeRequestNames();
    }

    // The order of these members matters: Account refers into Profile, so Profile has to be
    // initialised first.
    const CMwNodRef<CGamePlayerProfile> Profile = new CGamePlayerProfile;
    CGamePlayerProfileChunk_AccountSettings& Account = Profile->EnsureAccountSettings();
    const CMwNodRef<CGameCtnCampaign> Campaign = new CGameCtnCampaign;
    CGameOnlineScores& Scores = *App->Scores;
};

// Keeps the summary instead of showing it. The dialog ends at once, so ShowPlaygroundResult runs
// through without a player.
class CSummaryApp : public CGameCtnApp {
public:
    CMwRoutine DialogEndRaceSummary(SRaceSummary summary) override
    {
        Summary = summary;
        co_return;
    }
    SRaceSummary Summary = {};
};

} // namespace

TEST_F(OnlineScores, AreSavedSeparatelyForEachTitle)
{
    const std::filesystem::path user = Files.Disk.Host / "user",
                                file = user / "CampaignsScores/T1.CampaignScoresManager.Manager.Kvz";
    // A value that differs from the default, by which the test recognises the scores after loading
    // them again.
    Scores.CampaignsScoresManager->GetCampaign(CMwId("C")).HasCampaignEnded = true;
    EXPECT_TRUE(Scores.SaveCampaignScores() && Scores.SaveLadderScores() && Scores.SaveLeagues());
    EXPECT_TRUE(std::filesystem::exists(user / "LadderScores/T1.LadderScores.LadderScores.Kvz"));
    EXPECT_TRUE(std::filesystem::exists(user / "Leagues/LeaguesManager.Manager.Kvz"));
    // The file gets a very old date. If a save without changes wrote it again, the date would jump
    // to the present.
    const auto former = std::filesystem::file_time_type() + std::chrono::hours(1);
    std::filesystem::last_write_time(file, former);
    Scores.SaveCampaignScores();
    EXPECT_EQ(std::filesystem::last_write_time(file), former) << "nothing has changed";

    Scores.ReleaseTitle();
    // A file of T1 under the name of T2 must be refused, which leaves no scores manager at all.
    // The scores of T1 still load afterwards.
    std::filesystem::copy(file, user / "CampaignsScores/T2.CampaignScoresManager.Manager.Kvz");
    EXPECT_FALSE(Scores.LoadCampaignScores("T2"));
    EXPECT_FALSE(Scores.CampaignsScoresManager);
    Scores.SetUpTitle("T1");
    EXPECT_TRUE(Scores.CampaignsScoresManager->GetCampaign(CMwId("C")).HasCampaignEnded);

    // A title whose name contains path characters must not lead out of the folder: its file is the
    // third there, beside those of T1 and T2.
    Scores.SetUpTitle("..\\x");
    EXPECT_TRUE(Scores.SaveCampaignScores());
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(user / "CampaignsScores"), {}), 3);
    // Without a name there is no file to save to, and saving reports failure.
    Scores.CampaignsScoresManager->Name.clear();
    EXPECT_FALSE(Scores.SaveCampaignScores());
}

TEST_F(OnlineScores, AreKeptWhereTheServerCannotBeReached)
{
    Offer("SoloSkillsScores");
    const CMwNodRef<CGamePlayerOfficialScores>& record = Profile->GameScores->SoloRecord =
        new CGamePlayerOfficialScores;
    record->Value.SetNew(12);
    record->Value.Commit();
    // The connection closes without an answer, so nothing is learned about the points, and the
    // stored 12 must stay.
    Server.Mischief["GetPlayerScores"] = CStandInMasterServer::Closes;
    EXPECT_FALSE(UpdateSolo().empty());
    EXPECT_EQ(record->Value.Current, 12u);
    // Forgets the failed attempt, so that the next update asks at once instead of waiting for the
    // retry time.
    record->Fetch = {};
    Server.Mischief.clear();
    // Unlike a broken connection, this is an answer, though an error. It makes the points unknown.
    Server.Answers["GetPlayerScores"] = "<e><v>9</v></e>";
    EXPECT_EQ(UpdateSolo(), FNames{ "GetPlayerScores" });
    EXPECT_EQ(record->Value.Current, kNoScore) << "it knows of none";
}

TEST_F(OnlineScores, AreAskedForWhenTheyAreOld)
{
    Offer("SoloSkillsScores");
    const std::string file = ZoneFile(CGameZoneScoresList::EFile::General);
    Server.Answers["GetPlayerScores"] = "<c><v>12</v><c><i><c>C</c><v>12</v></i></c></c>";
    // This path has no file, so the general scores fail to arrive while the player's own scores
    // come through.
    Server.Answers["GetGeneralScores"] =
        "<c><d><i><u>" + GetUrl("/none") + "</u><h>" + std::string(64, 'A') + "</h></i></d></c>";
    EXPECT_EQ(UpdateSolo(), (FNames{ "GetPlayerScores", "GetGeneralScores" }));
    EXPECT_EQ(Profile->GameScores->SoloRecord->Value.Current, 12u);
    EXPECT_FALSE(IsPackedTimeZero(Profile->GameScores->GetCampaignPlayerScores(CMwId("C")).ServerDataDate));

    // File times count in steps of 100 ns, so a second has ten million of them.
    constexpr u64 kSecond = 10'000'000;
    std::vector<SGameZoneScores>& zones = Scores.CampaignsScoresManager->General->List.Zones;
    // Lets time pass by moving the stored times back instead of the clock forward. Times that are
    // zero are left alone, because they stand for something that has not happened.
    const auto letPass = [&](u32 seconds) {
        for (SGameZoneScores& zone : zones) {
            if (zone.Fetch.FailureTime != 0) zone.Fetch.FailureTime -= seconds * kSecond;
            if (!IsPackedTimeZero(zone.Fetch.FetchDate)) PackedTimeAddSeconds(zone.Fetch.FetchDate, -s64(seconds));
        }
    };
    // After 590 s the failed scores are not asked for yet, but after 601 s they are, so the retry
    // time lies between the two.
    letPass(590);
    EXPECT_EQ(UpdateSolo(), FNames());
    letPass(11);
    Server.Answers["GetGeneralScores"] = Serve("general", file);
    EXPECT_EQ(UpdateSolo(), FNames{ "GetGeneralScores" });
    EXPECT_EQ(Scores.CampaignsScoresManager->General->List.Get(u"World").PlayersCount, 7u);
    EXPECT_TRUE(std::filesystem::is_empty(Files.Disk.Host / "user/Cache/Online")) << "each day brings another file";
    // The file has scores for the world alone. With the other zones gone and the player moved to
    // the root, nothing else can cause a request, and the age of this one entry decides.
    std::erase_if(zones, [](const SGameZoneScores& zone) { return zone.Key != u"World"; });
    Account.SetLeague(Client->LeaguesManager->FindRootLeague());
    // The same method for the age of good scores: 86000 s are too few and 86500 s are enough, with
    // a day of 86400 s between them.
    letPass(86000);
    EXPECT_EQ(UpdateSolo(), FNames());
    letPass(500);
    EXPECT_EQ(UpdateSolo(), FNames{ "GetGeneralScores" });
    // A later date from the server makes the scores outdated at once, however recently they were
    // fetched.
    ASSERT_TRUE(ParsePackedTimeDigits(Client->SoloScoresTime, "20121228000000"));
    EXPECT_EQ(UpdateSolo(), (FNames{ "GetPlayerScores", "GetGeneralScores" })) << "there is something new";
}

TEST_F(OnlineScores, OfMapsComeAFewAtATime)
{
    std::vector<CGameCtnChallengeInfo*> maps;
    std::string answer;
    for (int i = 0; i < 10; ++i) {
        const CFastString uid = "M" + std::to_string(i);
        maps.push_back(&AddMap(uid));
        answer += "<i><u>" + uid +
                  "</u><z><i><k>World</k><c>5</c><h><i><n>Bob</n><t>1000</t></i></h></i></z><r><r>2000</r></r></i>";
    }
    Server.Answers["GetChallengesScoresAndPlayerRecords"] = "<c><m>" + answer + "</m></c>";
    // A frame now takes 100 ms, so that the pauses between requests fit into few frames.
    Core->SetFixedStep(true, 100);
    const auto ask = [&] {
        // Each map is requested twice, to show that the queue takes it once.
        for (int i = 0; i < 2; ++i)
            for (CGameCtnChallengeInfo* const map : maps) Scores.AddMapRecordsRequest(*map);
        Frames(150); // 15 s
        std::vector<s64> counts;
        // Each uid has one M, so the number of Ms in a request is the number of maps it asks for.
        for (const auto& asked : Server.TakeRequests()) counts.push_back(std::ranges::count(asked.Body, 'M'));
        return counts;
    };
    // Ten maps go out as 4, 4 and 2. All three requests fit into the 15 s, pauses included.
    EXPECT_EQ(ask(), (std::vector<s64>{ 4, 4, 2 }));
    for (const CGameCtnChallengeInfo* const map : maps) {
        ASSERT_TRUE(map->GeneralOfficialScores->FindZone(u"World"));
        EXPECT_EQ(map->OfficialBestRecord, 2000u);
    }
    EXPECT_EQ(ask(), std::vector<s64>()) << "within the hour";
}

// The same records may come again each time the player looks at a campaign. They must not count twice.
TEST_F(OnlineScores, CountEachMapOnce)
{
    // The script gives 45 points whatever the record is, so 45 in a result shows that the script
    // has decided, and any other number that it has not.
    OfferSkill("main() { SkillScore = 45; }");
    CGameCtnChallengeInfo& map = AddMap("M");
    Scores.BindToPlayer();
    Core->SetFixedStep(true, 100);
    // The first answer tells 40 points, but 900 beats the best time of 1000, so the script's 45
    // count, and they stay 45 on later visits. The 2000 among 5000 players takes the told 1, which
    // also stays when an answer tells nothing. With a single player in the zone, the script's 45
    // count again.
    const struct {
        const char *Record, *Players;
        u32 Points;
    } visits[] = {
        { "<r>900</r><c>40</c>", "5000", 45 }, { "<r>900</r><c>40</c>", "5000", 45 }, { "<r>900</r>", "5000", 45 },
        { "<r>2000</r><c>1</c>", "5000", 1 }, // the place of this record is unknown, so the points in <c> count
        { "<r>2000</r>", "5000", 1 },          { "<r>2000</r><c>1</c>", "1", 45 }
    };
    // On a new computer, the game has fetched the player's points for the campaign and the title, but not yet those for
    // each map.
    for (const bool hasEnded : { false, true }) {
        SCOPED_TRACE(hasEnded);
        if (hasEnded) Offer("SoloSkillsScores OfficialRecords");
        Campaign->CampaignScores->HasCampaignEnded = hasEnded;
        Profile->GameScores->WantCampaignPlayerRecords(CMwId("C"));
        // The sums already contain the map's 40 points, while the map itself has no ranking.
        // Adding its 45 points on top would give 85; the test wants 45.
        Campaign->CampaignPlayerScores->Skill = { .Current = 40, .Server = 40 };
        Profile->GameScores->SoloRecord = new CGamePlayerOfficialScores;
        Profile->GameScores->SoloRecord->Value.Current = 40;
        // The second round starts from a map without results again, as the first did.
        map.SetOfficialRanking({});
        for (const auto& [record, players, points] : visits) {
            Server.Answers["GetChallengesScoresAndPlayerRecords"] =
                std::string("<c><m><i><u>M</u><z><i><k>World</k><c>") + players +
                "</c><h><i><n>Bob</n><t>1000</t></i></h></i></z><r>" + record + "</r></i></m></c>";
            map.GeneralOfficialScores->FetchDate = {}; // makes the game ask for the scores again
            Scores.AddMapRecordsRequest(map);
            Frames(100);
            EXPECT_EQ(Profile->GameScores->SoloRecord->Value.Current, points) << record;
            EXPECT_EQ(Campaign->CampaignPlayerScores->Skill.Current, points);
            EXPECT_EQ(map.OfficialRankCount, points);
        }
    }
}

// The player's rank in a campaign is updated as soon as a medal is won. The type Stunts is tested, too, because
// campaigns that are made from folders have it.
TEST_F(OnlineScores, UpdateTheCampaignRankWhenAMedalIsWon)
{
    CGameCtnChallengeInfo& map = AddMap("M");
    map.BronzeTime = 4000, map.SilverTime = 3000, map.GoldTime = 2000, map.AuthorTime = 1000;
    App->PlayerProfiles = { Profile };
    for (const auto type : { CGameCtnCampaign::EType::Race, CGameCtnCampaign::EType::Stunts }) {
        const u32 kind = CampaignTypeToMapTypeCode(type);
        Campaign->Type = type;
        Scores.BindToPlayer();
        // The curve gives place 12 for 0 points and place 8 for 4, which are the places expected
        // for a finished run and for the author medal.
        Campaign->CampaignScores->List.Get(u"World").Curves = { { kind, { { { 0, 12 }, { 4, 8 } } } } };
        for (const auto& [medal, rank] : { std::pair(EMedal::Finished, 12u), { EMedal::Author, 8u } }) {
            // The medal is written straight into the profile. The next call has to carry it into
            // the campaign's record and rank, without any answer from the server.
            Profile->GameScores->Maps.Get(map.MapIdent)->Medal = u32(medal);
            UpdateChallengeInfoLocalScores(*App, map); // the game does this after each run
            const CGamePlayerOfficialScores* const record = Profile->GameScores->FindPlayerScores(CMwId("C"), kind);
            ASSERT_TRUE(record && record->FindZone(u"World"));
            EXPECT_EQ(record->FindZone(u"World")->GetRank(), rank);
            // The entry for Europe must exist even so, with 0 as its place.
            EXPECT_EQ(record->FindZone(u"World|Europe")->GetRank(), 0u) << "no list of it has come";
        }
    }
}

// The scores belong to the player who has signed in, also if a friend takes a turn while they come.
TEST_F(OnlineScores, BelongToThePlayerWhoHasSignedIn)
{
    OfferSkill("main() { SkillScore = 40; }");
    CGameCtnChallengeInfo& map = AddMap("M");
    // The map must be in the cache so that the change of profile below reaches it.
    MapInfoCache().AddToCache(map);
    const CMwNodRef<CGamePlayerProfile> bob = CreatePlayerProfile(*App, u"Bob");
    bob->BindTitle("T1");
    SGamePlayerMapScore& record = *bob->GameScores->Maps.Get(map.MapIdent);
    record.Medal = 4;
    record.OfficialBestRecord = 1000;
    // From here on the map shows Bob's medal and record. If the answer were stored together with
    // them, they would end up in Ann's profile.
    SetCurrentProfile(*App, bob.Get());
    EXPECT_EQ(map.Medal, EMedal::Gold);

    Server.Answers["GetChallengesScoresAndPlayerRecords"] =
        "<c><m><i><u>M</u><z><i><k>World</k><c>5</c><h><i><n>Bob</n><t>1000</t></i></h></i></z></i></m></c>";
    Scores.AddMapRecordsRequest(map);
    Frames(100);
    ASSERT_TRUE(map.GeneralOfficialScores->FindZone(u"World"));
    const SGamePlayerMapScore* const own = Profile->GameScores->Maps.Find(map.MapIdent.Id);
    // Ann may have no entry for the map at all, or an empty one. Either way nothing of Bob's is in
    // it.
    EXPECT_TRUE(!own || (own->Medal == 0 && own->OfficialBestRecord == kNoScore));
}

TEST_F(OnlineScores, OfCampaignsComeInFiles)
{
    Campaign->GetGroup(0)->Maps.clear();
    AddMap("M");
    CGamePlayerProfileChunk_GameScores& own = *Profile->GameScores;
    // A campaign that is known by its id alone: the title has no campaign object for it.
    const CMwId other("D");
    for (const CMwId id : { CMwId("C"), other }) own.WantCampaignPlayerRecords(id);
    Scores.RequestCampaignScores(other);
    Frames(100);
    EXPECT_EQ(Server.TakeRequestNames(), FNames()) << "there are none of any kind";

    Offer("SoloMedalsScores OfficialRecords");
    Server.Answers["GetCampaignPlayerRecords"] = "<c><m><i><u>M</u><r>3000</r></i></m></c>";
    Server.Answers["GetCampaignScores"] = Serve("campaign", ZoneFile(CGameZoneScoresList::EFile::Campaign));
    Scores.RequestCampaignScores(CMwId("C"));
    // The second call must not lead to a second request. The two GetCampaignScores expected below
    // are for C and for D, whose scores were wanted before the server offered any.
    Scores.RequestCampaignScores(CMwId("C"));
    Frames(100);
    EXPECT_EQ(Server.TakeRequestNames(),
              (FNames{ "GetCampaignScores", "GetCampaignPlayerRecords", "GetCampaignScores" }));
    EXPECT_EQ(Campaign->GetGroup(0)->Maps[0]->OfficialBestRecord, 3000u);
    EXPECT_EQ(Scores.CampaignsScoresManager->GetCampaign(other).List.Get(u"World").PlayersCount, 7u);

    // The checksum fits, so the download succeeds, but the content is not a file of scores.
    Server.Answers["GetCampaignScores"] = Serve("campaign", "damaged");
    // The later date makes the scores of C outdated. The first request then fails on the damaged
    // file, and the second round must not repeat it at once.
    ASSERT_TRUE(ParsePackedTimeDigits(Client->SoloScoresTime, "20121228000000"));
    for (const FNames& expected : { FNames{ "GetCampaignScores" }, FNames() }) {
        Scores.RequestCampaignScores(CMwId("C"));
        Frames(100);
        EXPECT_EQ(Server.TakeRequestNames(), expected);
    }
}

TEST_F(OnlineScores, CampaignsMayHaveTheSameRanking)
{
    Offer("SoloMedalsScores");
    // Both campaigns are given the same address and checksum. The one download has to serve both,
    // not just the campaign that came first.
    Server.Answers["GetCampaignScores"] = Serve("campaign", ZoneFile(CGameZoneScoresList::EFile::Campaign));
    for (const char* const id : { "C", "D" }) Scores.RequestCampaignScores(CMwId(id));
    Frames(100);
    for (const char* const id : { "C", "D" })
        EXPECT_EQ(Scores.CampaignsScoresManager->GetCampaign(CMwId(id)).List.Get(u"World").PlayersCount, 7u) << id;
}

// The scores of a campaign that has ended do not change any more, so the game fetches them only once. After the player
// has moved to another zone, it fetches the scores of that zone.
TEST_F(OnlineScores, OfEndedCampaignsAreRequestedAgainForANewZone)
{
    Offer("SoloMedalsScores");
    // The file itself says that the campaign has ended, and the game takes that over into
    // HasCampaignEnded.
    Server.Answers["GetCampaignScores"] = Serve("campaign", ZoneFile(CGameZoneScoresList::EFile::Campaign, true));
    const auto ask = [&] {
        Scores.RequestCampaignScores(CMwId("C"));
        Frames(100);
        return Server.TakeRequestNames().size();
    };
    EXPECT_EQ(ask(), 1u);
    ASSERT_TRUE(Campaign->CampaignScores->HasCampaignEnded);
    EXPECT_EQ(ask(), 0u) << "that of France has not come, and is not asked for again at once";
    Server.Answers["MoveFromLeague"] = "<c/>";
    EXPECT_TRUE(Run(LaunchMoveFromLeagueRequest(*App, Client->LeaguesManager->FindRootLeague())));
    // Discards the request for the move, so that the next count covers the scores alone.
    Server.TakeRequests();
    // The move has cleared the fetch state of the stored zones, so even an ended campaign is asked
    // for once more, and then not again.
    EXPECT_EQ(ask(), 1u);
    EXPECT_EQ(ask(), 0u);
}

TEST_F(OnlineScores, UseTheNewestSkillScoreScript)
{
    CGameSkillScoreComputer& computer = *Scores.CampaignsScoresManager->SkillComputer;
    ASSERT_TRUE(computer.CompileScript("main() { SkillScore = 1; }"));
    // Returns how many requests were sent and which score results. The score tells which script is
    // in use: script 1 gives 1, script 2 gives 2.
    const auto update = [&] {
        Scores.StartUpdateScoresComputerScripts();
        Frames(100);
        u32 score = 0;
        computer.ComputeSkillScore(1000, 2, 1, 1, 0, &score);
        return std::pair(Server.TakeRequestNames().size(), score);
    };
    using FResult = std::pair<size_t, u32>;
    SPackedDateTime newest;
    ASSERT_TRUE(ParsePackedTimeDigits(newest, "20121227100509"));
    // The server's script is now newer than the one in use, which makes the update ask for it.
    computer.OfferScriptTime(newest);
    Server.Answers["GetSkillScoreScript"] =
        "<c><d><i><u>" + GetUrl("/none") + "</u><h>" + std::string(64, 'A') + "</h></i></d></c>";
    EXPECT_EQ(update(), FResult(1, 1)) << "it does not come";
    // This file arrives but does not compile. The former script must stay in use, and the failure
    // does not keep the next update from asking again.
    Server.Answers["GetSkillScoreScript"] = Serve("script", "no script");
    EXPECT_EQ(update(), FResult(1, 1));
    Server.Answers["GetSkillScoreScript"] = Serve("script", "main() { SkillScore = 2; }");
    EXPECT_EQ(update(), FResult(1, 2));
    EXPECT_EQ(update(), FResult(0, 2));
    // Empties the computer as if the game had just started. The script has to come back from the
    // disk, and be recent enough that no request follows.
    computer.CompileScript("");
    EXPECT_TRUE(Scores.LoadSkillScoreComputerScript()) << "after a start";
    EXPECT_EQ(update(), FResult(0, 2));

    ASSERT_TRUE(ParsePackedTimeDigits(newest, "20121228000000"));
    computer.OfferScriptTime(newest);
    // The answer names no file. The present script stays, and the question counts as settled, so
    // the second update sends nothing.
    Server.Answers["GetSkillScoreScript"] = "<c/>";
    EXPECT_EQ(update(), FResult(1, 2));
    EXPECT_EQ(update(), FResult(0, 2));
}

TEST_F(OnlineScores, OfficialRecordsEarnMoneyForMedals)
{
    const CMwNodRef<CGameCtnMenusDrovaSphere> menus = new CGameCtnMenusDrovaSphere;
    menus->App = App.Get();
    menus->BasicDialogs = Dialogs;
    menus->Dialogs =
        NewMenu("FrameDialogGainMedalMoney: Frame FrameBronze, Frame FrameSilver, Frame FrameGold, Button ButtonOk");
    App->Menus = menus.Get();
    const CMwNodRef<CGameCtnChallengeInfo> map = &AddMap("M");
    Offer("OfficialRecords");
    // The amounts are 0, 0, 5 and 2: nothing for bronze and silver, 5 for gold, and 7 in all.
    Server.Answers["StartOfficialRecord"] =
        "<c><a>1</a><vs>7</vs><mm><i><v>0</v></i><i><v>0</v></i><i><v>5</v></i><i><v>2</v></i></mm></c>";
    menus->SystemDialogs = NewMenu("DialogConfirmOfficialRecord: Button ButtonOk");
    CMwRoutine start = StartOfficialRecordAttempt(*App, false);
    // The condition plays two parts in each frame: it accepts the run once the dialog is open, and
    // it drives the routine on, until Resume reports that it has ended.
    FramesUntil([&] {
        if (menus->SystemDialogs->IsDisplayed) menus->RunAction("DialogConfirmOfficialRecord_OnPlayOfficial");
        return !start.Resume();
    });
    EXPECT_EQ(App->CurrentOfficialRecord->State, CGameOfficialRecord::EState::Running);
    EXPECT_EQ(App->CurrentOfficialRecord->ValidationSeed, 7u);
    CMwRoutine end = OnOfficialRecordEnded(*App, map, false);
    // The first step runs up to the dialog and waits there. The money is already in the account at
    // this point.
    EXPECT_TRUE(end.Resume());
    EXPECT_EQ(Account.OnlineQuenzars, 7u);
    CGameMenuFrame* const frame = menus->FindDialog("FrameDialogGainMedalMoney");
    const auto isShown = [&](const char* name) { return FindControlByName(frame, name)->GetIsVisible(); };
    // Medals that bring nothing are hidden, so of the three just gold is visible.
    EXPECT_TRUE(isShown("FrameGold") && !isShown("FrameSilver") && !isShown("FrameBronze"));
    FindControlByName(frame, "ButtonOk")->OnAction();
    EXPECT_FALSE(end.Resume());
    // A run on a custom server pays nothing, although the terms still hold the amounts of the run
    // before.
    Run(OnOfficialRecordEnded(*App, map, true));
    EXPECT_EQ(Account.OnlineQuenzars, 7u);
}

TEST_F(OnlineScores, OfficialRecordsAreOfferedAgainAfterTraining)
{
    // The two times differ, 2 s for the period and 3 s for training, so that the waits below show
    // which of them applies.
    Server.Answers["Connect"] = R"(<c><l>ann</l><s>S1</s><nv>
        <i><n>OfficialRecords</n><v>1</v></i>
        <i><n>OfficialRecordsPeriod</n><v>2</v></i>
        <i><n>OfficialRecordsKeepTrainingTime</n><v>3</v></i></nv></c>)";
    Server.Answers["StartOfficialRecord"] = "<c><a>1</a></c>";
    Run(AskMasterServer(Client->Connect("")));
    Client->IsConnected = true;
    const CMwNodRef<CGameCtnMenusDrovaSphere> menus = new CGameCtnMenusDrovaSphere;
    menus->App = App.Get();
    menus->BasicDialogs = Dialogs;
    menus->SystemDialogs = NewMenu("DialogConfirmOfficialRecord: Button ButtonCancel");
    App->Menus = menus.Get();
    // Starts an attempt, declines it if the dialog opens, and tells whether it did. Declining
    // begins a new wait, so the calls depend on each other.
    const auto isAsked = [&] {
        bool isAsked = false;
        CMwRoutine start = StartOfficialRecordAttempt(*App, false);
        FramesUntil([&] {
            if (menus->SystemDialogs->IsDisplayed) {
                isAsked = true;
                menus->RunAction("DialogConfirmOfficialRecord_OnKeepTraining");
            }
            return !start.Resume();
        });
        return isAsked;
    };
    EXPECT_TRUE(isAsked());
    // The player has just chosen to keep training, so he is not asked again until 3 s have passed.
    EXPECT_FALSE(isAsked());
    Frames(310); // 3.1 s, because a frame takes 10 ms
    EXPECT_TRUE(isAsked());
    Frames(310);
    // The training time is over, but this call sets a new earliest start 2 s from now. So the next
    // attempt is not offered, and the one after 2.1 s is.
    UpdateOfficialRecordsPeriod(*App); // as when another title is loaded
    EXPECT_FALSE(isAsked());
    Frames(210);
    EXPECT_TRUE(isAsked());
}

TEST_F(OnlineScores, AreOfTheZoneThatThePlayerHasChosen)
{
    const CMwNodRef<CGameLeague> world = Client->LeaguesManager->FindRootLeague();
    // Keeps the league, so that the test can compare it after the refusal and move back to it at
    // the end.
    const CMwNodRef<CGameLeague> france = Account.League;
    Server.Answers["MoveFromLeague"] = "<e><v>9</v><m>Too often</m></e>";
    EXPECT_FALSE(Run(LaunchMoveFromLeagueRequest(*App, world)));
    // The server's reason follows the game's own text after a colon and a line break.
    EXPECT_EQ(Messages.back(), "An error occurred when\nupdating your zone:\nToo often");
    EXPECT_EQ(Account.League, france);

    Server.Answers["MoveFromLeague"] = "<c/>";
    EXPECT_TRUE(Run(LaunchMoveFromLeagueRequest(*App, world)));
    EXPECT_EQ(GetZonesForScores(), std::vector<CFastStringInt>{ u"World" });
    EXPECT_TRUE(Run(LaunchMoveFromLeagueRequest(*App, france)));
    // The zones come from the outermost inwards, built from the path of the new league.
    EXPECT_EQ(GetZonesForScores(), (std::vector<CFastStringInt>{ u"World", u"World|Europe", u"World|Europe|France" }));
    EXPECT_EQ(Client->PlayerZonePath, u"World|Europe|France");
}

TEST_F(OnlineScores, TheRaceSummaryShowsNewAndFormerPoints)
{
    // This app is separate from the fixture's own, so it needs the profile set for itself.
    const CMwNodRef<CSummaryApp> app = new CSummaryApp;
    app->Game.Profile = Profile.Get();
    const CMwNodRef<CGameCtnChallengeInfo> map = &AddMap("M");
    app->PlayerProfiles = { Profile };
    // The map's last gain is 70 less 40, which is 30 points.
    map->SetOfficialRanking({ .FormerSkillPoints = 40, .SkillPoints = 70 });
    Profile->GameScores->RecordMapResult(*map);
    UpdateChallengeInfoLocalScores(*app, *map); // as the game does after each run
    Profile->GameScores->SoloRecord = new CGamePlayerOfficialScores;
    // With the gain of 30, 100 points were 70 before. 20 points are fewer than the gain, so the
    // former points stop at 0. Unknown points stay unknown, with or without a map.
    const struct {
        u32 Points, Former;
        bool HasMap = true;
    } cases[] = { { 100, 70 }, { 20, 0 }, { kNoScore, kNoScore }, { kNoScore, kNoScore, false } };
    for (const auto& [points, former, hasMap] : cases) {
        Profile->GameScores->SoloRecord->Value.Current = points;
        Run(ShowPlaygroundResult(*app, { .Map = hasMap ? map : nullptr,
                                         .FormerRecord = 2000,
                                         .RunResult = 1000,
                                         .FormerMedal = EMedal::Bronze,
                                         .Medal = EMedal::Gold }));
        EXPECT_EQ(app->Summary.SkillPoints, points);
        EXPECT_EQ(app->Summary.FormerSkillPoints, former);
    }
}

// The player's scores in a campaign have an entry for each zone of the player, also if the master server has no scores
// of the campaign.
TEST_F(OnlineScores, HaveALineForEachZone)
{
    // The fixture has loaded the title, but no answer with scores has come. The record must exist
    // already, with entries for France and the zones around it.
    const CGamePlayerOfficialScores* const record = Profile->GameScores->FindPlayerScores(CMwId("C"), 0);
    ASSERT_TRUE(record);
    for (const char16_t* const zone : { u"World", u"World|Europe", u"World|Europe|France" })
        EXPECT_TRUE(record->FindZone(zone));
}
