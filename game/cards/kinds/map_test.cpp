/*
 * Checks the map card from outside: the tests put named controls on a card, show it a map and read
 * back texts, visibility and bound members. MapCards supplies a map, a player with the login ann
 * and, on request, two zones of records. Many tests change the map and then show it again, because
 * that makes the card read the new values. The numbers in the fixture are chosen to fit together,
 * so a change to one of them can affect the expectations of several tests.
 */
#include "game/cards/kinds/map.h"

#include "game/current_game.h"
#include "game/map/lists/replay_record_info.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/profile.h"
#include "game/scores/scores.h"
#include "system/fids.h"
#include "tests/cards.h"
#include "tests/installation.h"

namespace {

// Shared by all tests here. It places its profile in the global current game, and the destructor
// takes it out again so that the next test does not find a profile that is gone. The medal times
// fall from bronze to author, as the check of the next medal requires.
struct MapCards : CardScene {
    MapCards()
    {
        Map->Name = u"Hills";
        Map->MapIdent = { CMwId("uid"), CMwId("Orvast"), CMwId("bob") };
        Map->MapType = u"Race";
        Map->BronzeTime = 40000, Map->SilverTime = 30000, Map->GoldTime = 20000, Map->AuthorTime = 10000;
        CurrentGame().Profile = Profile.Get();
        // The same login is given to one record in NewZone, which is how the card recognises the
        // player's own row.
        Profile->EnsureAccountSettings().OnlineLogin = "ann";
    }
    ~MapCards() override { CurrentGame().Profile = nullptr; }

    // Returns the grid of records, with ten records on each page.
    CGameControlGridCard& GetRecords(CControlBase& card, const char* name = "GridAllOfficialRecords")
    {
        auto& grid = *FindNamed<CGameControlGridCard>(&card, name);
        // A grid that already has its manager is returned unchanged, so tests can call this
        // repeatedly just to reach the grid.
        if (grid.GetCardManager()) return grid;
        const CMwNodRef<CGameControlCardManager> manager = new CGameControlCardManager;
        manager->DataTypes.emplace_back(new CGameControlDataType);
        // Must be the name that the card gives to rows with a record, otherwise the template would
        // not be found for them.
        manager->DataTypes[0]->Name = "Record";
        manager->DataTypes[0]->CardTemplate = NewCard({ "EntryNat1", "ButtonSelection" }).Get();
        grid.SetCardManager(manager.Get());
        return grid;
    }
    // Returns a zone with the records of `count` players.
    static CGameChallengeScores::SZone NewZone(const CFastStringInt& key, u32 count = 25)
    {
        CGameChallengeScores::SZone zone{ .Key = key };
        for (u32 i = 0; i < count; ++i) {
            CGameHighScore& score = *zone.Scores.emplace_back(new CGameHighScore);
            // Index 12 is the third row of page 1 when a page has ten rows. A zone with three
            // records never reaches it, so the player is missing there.
            score.Login = i == 12 ? "ann" : std::to_string(i);
            // The time reveals the index: the row at index 3 shows 0:03.00.
            score.Time = 1000 * i;
            score.SetRank(i + 1);
        }
        return zone;
    }
    void GiveRecords()
    {
        Map->GeneralOfficialScores = new CGameChallengeScores;
        // World comes first and is therefore shown when no league is chosen. The second key is
        // what a league with the path World and the name France looks for.
        Map->GeneralOfficialScores->Zones = { NewZone(u"World"), NewZone(u"World|France", 3) };
    }

    const CMwNodRef<CGamePlayerProfile> Profile = new CGamePlayerProfile;
    const CMwNodRef<CGameCtnChallengeInfo> Map = new CGameCtnChallengeInfo;
};

using CCard = CGameControlCardCtnChallengeInfo;

} // namespace

TEST_F(MapCards, ShowTheBestTimeAndTheNextMedal)
{
    const auto card = AddCard<CCard>({ "EntryName", "EntryPlayerRecord", "EntryNextMedalTime", "ButtonRemove",
                                       "FrameGold", "FrameNone", "EntryPlayerLeagueRanking" });
    // Titles may make EntryNextMedalTime an entry for numbers.
    FindNamed<CControlEntry>(card.Get(), "EntryNextMedalTime")->Type = EEntryType::Natural;
    const CMwNodRef<CGameCtnReplayRecordInfo> replay = new CGameCtnReplayRecordInfo;
    // A replay is no map, so the card ignores it, even before it has looked for its controls.
    card->SetDisplayedNod(replay.Get());
    EXPECT_FALSE(card->GetDisplayed());
    card->SetDisplayedNod(Map.Get());
    Frame();
    EXPECT_EQ(TextOf(*card, "EntryName"), u"Hills");
    EXPECT_EQ(TextOf(*card, "EntryPlayerRecord"), u"--:--.--");
    // No medal has been won yet, so the next one is bronze.
    EXPECT_EQ(Member<u32>(*card, "NextMedalTime"), 40000u);
    EXPECT_EQ(TextOf(*card, "EntryNextMedalTime"), u"0:40.00");
    EXPECT_TRUE(IsShown(*card, "FrameNone") && IsShown(*card, "ButtonRemove"));
    // The map has no known rank so far, and the entry for it stays hidden.
    EXPECT_FALSE(IsShown(*card, "EntryPlayerLeagueRanking"));
    EXPECT_EQ(Member<CFastStringInt>(*card, "StrGoldScore"), u"0:20.00");

    Map->Medal = EMedal::Gold;
    // Lies between the gold time of 20000 and the author time of 10000, so the author time is the
    // next goal.
    Map->BestTime = 15000;
    // Maps of the campaign cannot be removed, so the button has to disappear.
    Map->Kind = EMapKind::Campaign;
    Map->OfficialSecondRankCount = 12;
    card->SetDisplayedNod(Map.Get());
    Frame();
    EXPECT_EQ(TextOf(*card, "EntryPlayerRecord"), u"0:15.00");
    EXPECT_EQ(Member<u32>(*card, "NextMedalTime"), 10000u);
    EXPECT_TRUE(IsShown(*card, "FrameGold") && !IsShown(*card, "FrameNone") && !IsShown(*card, "ButtonRemove"));
    EXPECT_EQ(TextOf(*card, "EntryPlayerLeagueRanking"), u"12");
}

// A rescan of the files may destroy the CGameCtnChallengeInfo that a card shows. The card then shows nothing of this
// map.
TEST_F(MapCards, ShowNothingOfAMapThatIsGone)
{
    GiveRecords();
    Map->OfficialBestRecord = 12000;
    // A map of its own, to which the test holds the sole reference. It shares its scores with the
    // fixture's map, so they outlive it: the records must vanish because the map is gone, not
    // because the scores are.
    CMwNodRef<CGameCtnChallengeInfo> map = new CGameCtnChallengeInfo;
    map->Name = u"Gone";
    map->MapType = u"Race";
    map->OfficialBestRecord = 12000;
    map->GeneralOfficialScores = Map->GeneralOfficialScores;
    const auto card = AddCard<CCard>({ "EntryName", "GridAllOfficialRecords", "CardPlayerRecord", "ButtonRemove" });
    GetRecords(*card);
    card->SetDisplayedNod(map.Get());
    Frame();
    // Makes sure that there is something to lose, or the checks after the map's end would prove
    // nothing.
    EXPECT_TRUE(IsShown(*card, "CardPlayerRecord"));
    EXPECT_EQ(GetRecords(*card).GetItemCount(), 25u);
    // Destroys the map, which shows that the card does not keep it alive.
    map = nullptr;
    Frame(), Frame();
    EXPECT_EQ(TextOf(*card, "EntryName"), u"???");
    EXPECT_EQ(GetRecords(*card).GetItemCount(), 0u);
    EXPECT_FALSE(IsShown(*card, "CardPlayerRecord") || IsShown(*card, "ButtonRemove"));
}

TEST_F(MapCards, ShowRecordTimesAgainWhenReopened)
{
    GiveRecords();
    const auto card = AddCard<CCard>({ "GridAllOfficialRecords" });
    CGameControlGridCard& records = GetRecords(*card);
    card->SetDisplayedNod(Map.Get());
    Frame();
    // Only the card leaves the scene; the test's own reference keeps it, so the same object comes
    // back below with its map.
    Root->RemoveControl(*card);
    Frame();
    Root->AddControl(*card);
    Frame();
    records.Draw();
    Frame();
    ASSERT_TRUE(records.GetCard(3));
    // The record holds 3000. If the entry lost its time type on reopening, the text would not have
    // this form.
    EXPECT_EQ(TextOf(*records.GetCard(3), "EntryNat1"), u"0:03.00");
}

TEST_F(MapCards, ShowTheCopperPrice)
{
    const auto card = AddCard<CCard>({ "QuadIconChallengePerf" });
    const struct {
        u32 Price;
        const char16_t* Shown;
        // The icon and this second text begin at a price of 2, while the ordinary text already
        // appears at 1.
        const char* High;
    } cases[] = { { 0, u"", "" }, { 1, u"1C", "" }, { 2, u"2C", "2C" } };
    for (const auto& [price, shown, high] : cases) {
        Map->CopperPrice = price;
        card->SetDisplayedNod(Map.Get());
        EXPECT_EQ(Member<CFastStringInt>(*card, "StrCopperPrice"), shown);
        EXPECT_EQ(Member<CFastString>(*card, "StrCopperString"), high);
        EXPECT_EQ(IsShown(*card, "QuadIconChallengePerf"), price > 1);
    }
}

TEST_F(MapCards, FoldersShowOnlyTheirName)
{
    CInstallation files;
    // Gives the Maps folder some content, so that it exists when the data folder is browsed and
    // GetFolderByPath can find it.
    files.Disk.Write("app/GameData/Maps/A.txt", "");
    files->GetDataFolder()->Browse(true);
    // The folder item is itself a CGameCtnChallengeInfo, so the card accepts it by type and has to
    // notice in another way that it is no map.
    const CMwNodRef<CGameFid> folder =
        CGameFid::NewFolderItem(*files->GetDataFolder()->GetFolderByPath(u"Maps\\"), u"",
                                [] { return static_cast<CGameFid*>(new CGameCtnChallengeInfo); });
    ASSERT_TRUE(folder->IsFolder());
    GiveRecords();
    const auto card = AddCard<CCard>({ "GridAllOfficialRecords", "ContainerNotDirectory", "EntryName" });
    GetRecords(*card);
    // A real map comes first, so that the test sees the records and the container go away instead
    // of never having been there.
    card->SetDisplayedNod(Map.Get());
    EXPECT_TRUE(IsShown(*card, "ContainerNotDirectory"));
    EXPECT_EQ(GetRecords(*card).GetItemCount(), 25u);
    card->SetDisplayedNod(folder.Get());
    Frame();
    EXPECT_FALSE(IsShown(*card, "ContainerNotDirectory"));
    EXPECT_EQ(GetRecords(*card).GetItemCount(), 0u);
    EXPECT_EQ(TextOf(*card, "EntryName"), folder->Name);
    // The name of the folder is shown, but texts that need a map fall back to question marks.
    EXPECT_EQ(Member<CFastStringInt>(*card, "StrPlayerName"), u"???");
}

TEST_F(MapCards, ShowTheRecordsOfTheChosenLeague)
{
    GiveRecords();
    Map->OfficialBestRecord = 12000;
    const auto card = AddCard<CCard>({ "GridAllOfficialRecords", "CardPlayerOfficialRecord", "CardPlayerRecord",
                                       "ButtonDownloadReplay", "EntryLeagueName" });
    CGameControlGridCard& records = GetRecords(*card);
    card->SetDisplayedNod(Map.Get());
    Frame();
    // 25 records with ten on a page make two full pages and one of five.
    EXPECT_EQ(records.GetPageCount(), 3u);
    EXPECT_EQ(TextOf(*records.GetCard(3), "EntryNat1"), u"0:03.00");
    // Page 0 holds the rows 0 to 9 and the player is at index 12, so the own record is shown apart
    // as well.
    EXPECT_TRUE(IsShown(*card, "CardPlayerOfficialRecord") && IsShown(*card, "CardPlayerRecord"));
    auto& own = *FindNamed<CGameControlCardGeneric>(card.Get(), "CardPlayerRecord");
    EXPECT_EQ(own.GetDisplayed()->StrInt2, u"0:12.00");
    // The button stays locked until a record of the list is selected.
    EXPECT_TRUE(FindControlByName(card.Get(), "ButtonDownloadReplay")->IsReadOnly);

    records.OnNextPage();
    EXPECT_FALSE(IsShown(*card, "CardPlayerOfficialRecord")) << "it is in the list";
    // Card 2 on page 1 stands for index 12, that is 1 * 10 + 2.
    CControlBase* const button = FindControlByName(records.GetCard(2), "ButtonSelection");
    ASSERT_TRUE(FocusControl(*button));
    button->OnAction();
    // Showing the same map again must not lose the selection.
    card->SetDisplayedNod(Map.Get());
    EXPECT_EQ(records.GetSelectedIndex(), 12u);
    EXPECT_TRUE(records.GetCard(2)->IsCardSelected());
    EXPECT_FALSE(FindControlByName(card.Get(), "ButtonDownloadReplay")->IsReadOnly);
    card->SetLeague(nullptr); // the same league again, because new records have come: the player stays on the same page
    EXPECT_EQ(records.GetCurrentPage(), 1u);

    const CMwNodRef<CGameLeague> league = new CGameLeague;
    league->Path = u"World";
    league->Name = u"France";
    card->SetLeague(league.Get());
    // The three records come from the zone World|France. None of them has the player's login, so
    // the separate card returns.
    EXPECT_EQ(records.GetItemCount(), 3u);
    EXPECT_EQ(records.GetSelectedIndex(), kNoPlace) << "that was a record of another list";
    EXPECT_TRUE(IsShown(*card, "CardPlayerOfficialRecord"));
    EXPECT_EQ(own.GetDisplayed()->Nat2, 0u) << "the player's place has not come yet";
    EXPECT_EQ(own.GetDisplayed()->StrInt3, u"");
    // An unknown record hides both cards, even though the league and its rows remain the same.
    Map->OfficialBestRecord = kNoScore;
    card->SetLeague(league.Get());
    EXPECT_FALSE(IsShown(*card, "CardPlayerOfficialRecord") || IsShown(*card, "CardPlayerRecord"));
    const struct {
        size_t Length;
        u32 Limit;
        size_t Shown;
    } cases[] = { { 20, 8, 11 }, { 8, 8, 8 }, { 20, 0xFFFFFFFF, 20 } };
    for (const auto& [length, limit, shown] : cases) {
        league->Name = CFastStringInt(length, u'L');
        WriteMember(*card, "LeagueNameMaxCharsCount", limit);
        const auto name = Member<CFastStringInt>(*card, "StrLeagueName");
        EXPECT_EQ(name.size(), shown);
        EXPECT_EQ(name.ends_with(u"..."), length > limit);
    }
}

namespace {

// Stands in for the page with the card and notes each index that the hook reports, so a test can
// also see that no call came.
struct CGroupsPage : CMwNod {
    void OnGroup(u32 index) { Picked.push_back(index); }

    std::vector<u32> Picked;
};

} // namespace

TEST_F(MapCards, LetThePlayerSelectAGroup)
{
    const auto card = AddCard<CCard>({ "ContainerGroups1234" });
    auto& container = *FindNamed<CControlContainer>(card.Get(), "ContainerGroups1234");
    std::vector<CMwNodRef<CGameControlCardLeague>> cards;
    // The numbers must run from 1 without a gap, since the card stops looking at the first one
    // that is missing.
    for (const char* name : { "CardGroup1", "CardGroup2", "CardGroup3" }) {
        cards.push_back(NewCard<CGameControlCardLeague>({ "EntryPath", "ButtonSelection" }));
        cards.back()->Id = CMwId(name);
        container.AddControl(*cards.back());
    }
    container.Draw();
    std::vector<CMwNodRef<CGameLeague>> leagues;
    for (u32 i = 0; i < 4; ++i) leagues.emplace_back(new CGameLeague);
    const CMwNodRef<CGroupsPage> page = new CGroupsPage;
    card->GroupSelectedHook = { *page, &CGroupsPage::OnGroup };
    card->SetDisplayedNod(Map.Get());
    // Two of the four leagues remain after skipping two, so the third card has none and must be
    // hidden.
    card->SetGroups(leagues, 2);
    Frame();
    EXPECT_EQ(cards[1]->GetDisplayed(), leagues[3].Get());
    EXPECT_TRUE(cards[1]->GetIsVisible() && !cards[2]->GetIsVisible());
    EXPECT_FALSE(cards[2]->GetDisplayed());
    // A choice made by code moves the mark, but Picked stays empty because the page is not called.
    card->SelectGroup(0);
    EXPECT_TRUE(cards[0]->IsCardSelected() && page->Picked.empty());
    CControlBase* const button = FindControlByName(cards[1].Get(), "ButtonSelection");
    ASSERT_TRUE(FocusControl(*button));
    button->OnAction();
    // The second card reports its own index 1, not the 3 of its league in the full list.
    EXPECT_EQ(page->Picked, std::vector<u32>{ 1 });
    EXPECT_TRUE(cards[1]->IsCardSelected() && !cards[0]->IsCardSelected());
    card->ClearGroups();
    EXPECT_FALSE(cards[0]->GetIsVisible());
}

TEST_F(MapCards, ShowAnotherMedalControlInFocus)
{
    const auto card = AddCard<CCard>({ "EnumMedals", "EnumMedalsFocus", "ContainerMedals" });
    card->SetDisplayedNod(Map.Get());
    EXPECT_TRUE(IsShown(*card, "EnumMedals") && !IsShown(*card, "EnumMedalsFocus"));
    card->OnCardFocusGained();
    EXPECT_TRUE(!IsShown(*card, "EnumMedals") && IsShown(*card, "EnumMedalsFocus"));
    // The card has no focus variant of this container. Hiding it in focus would leave an empty
    // space, so it stays visible.
    EXPECT_TRUE(IsShown(*card, "ContainerMedals")) << "nothing takes its place";
    card->OnCardFocusLost();
    // The focus is gone by now, so the focused look must come from the map's own selection.
    Map->Selected = true;
    card->SetDisplayedNod(Map.Get());
    EXPECT_TRUE(IsShown(*card, "EnumMedalsFocus"));
}
