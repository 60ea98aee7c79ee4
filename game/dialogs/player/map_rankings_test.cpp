/*
 * Checks how a map's rankings give places to players, follow the picked zone and mark the local
 * player. One test feeds scores straight to `BuildRankingRows` and compares the places as one
 * string. The others run on a fixture that builds the dialog, two grids and the zones World and
 * World|Europe in memory, open a dialog or fill a grid, press cards and read the grids back. The
 * fixture's profile belongs to World|Europe, which matters wherever a zone is chosen without the
 * player.
 */
#include "game/dialogs/player/map_rankings.h"

#include "game/cards/kinds/league.h"
#include "game/dialogs/player/zone_grid.h"
#include "game/map/lists/challenge_info.h"
#include "game/profile/chunks/account_settings.h"
#include "game/scores/league_manager.h"
#include "game/scores/scores.h"
#include "tests/online_menus.h"

// Logins count from "p1" in the order of the times, because the size is read after the new score
// is in the list. The case with "p3" below relies on this.
static std::vector<CMwNodRef<CGameHighScore>> NewScores(std::initializer_list<u32> times)
{
    std::vector<CMwNodRef<CGameHighScore>> scores;
    for (const u32 time : times) {
        CGameHighScore& score = *scores.emplace_back(new CGameHighScore);
        score.Login = "p" + std::to_string(scores.size());
        score.Time = time;
    }
    return scores;
}

// The rows have room for 4 and a lower time is better. Equal times share a place and the next
// place is skipped: 10, 10, 12 gives 1, 1, 3. An own time of 10 comes after its equals but still
// has place 1, which pushes 12 to place 4. With five better times, the own 99 takes the last row
// and shows its true place 6, not 4.
TEST(Rankings, PlayerIsPlacedByScore)
{
    const struct {
        std::initializer_list<u32> Best;
        SRankedPlayer Own;
        std::u16string Ranks;
    } cases[] = {
        { { 10, 10, 12 }, {}, u"1 1 3 " },
        { { 10, 10, 12 }, { "me", u"", 11 }, u"1 1 $08f3$z 4 " },
        { { 10, 10, 12 }, { "me", u"", 10 }, u"1 1 $08f1$z 4 " },
        { { 10, 10, 12 }, { "p3", u"", 12 }, u"1 1 $08f3$z " },
        { { 10, 10, 12 }, { "me", u"", 20 }, u"1 1 3 $08f4$z " },
        { { 10, 20, 30, 40, 50 }, { "me", u"", 5 }, u"$08f1$z 2 3 4 " },
        { { 10, 20, 30, 40, 50 }, { "me", u"", 99 }, u"1 2 3 $08f6$z " },
    };
    for (const auto& [best, own, ranks] : cases) {
        const auto scores = NewScores(best);
        std::u16string shown;
        // Adds a space after each place, hence the space at the end of the expected strings.
        for (const auto& row : BuildRankingRows(scores, own, true, 4)) shown += row->StrInt1 + u' ';
        EXPECT_EQ(shown, ranks);
    }
}

namespace {

struct MapRankings : testing::Test, SOnlineMenus {
    MapRankings()
    {
        Menus->Dialogs = NewMenu("FrameDialogChallengeRankings: Button ButtonOk, Label LabelNotAvailable");
        AddCardType("League", ClassIdOf<CGameControlCardLeague>, { "ButtonSelection" });
        AddCardType("Ranking", ClassIdOf<CGameControlCardGeneric>, { "EntryStrInt1" });
        // The grids go into the dialog made above, so the menu has to exist first.
        Zones = &AddGrid(Menus->FindDialog("FrameDialogChallengeRankings"), "GridZones");
        Rankings = &AddGrid(Menus->FindDialog("FrameDialogChallengeRankings"), "GridRankings");
        // A zone's path names its parent, so Europe has the path "World" and its full path is
        // "World|Europe". The parent is added first.
        for (const auto& [path, name] : { std::pair(u"", u"World"), std::pair(u"World", u"Europe") }) {
            const CMwNodRef<CGameLeague> zone = new CGameLeague;
            zone->Path = path;
            zone->Name = name;
            Client.LeaguesManager->AddLeague(zone);
        }
        Profile->EnsureAccountSettings().OnlinePath = u"World|Europe";
    }

    CGameControlGridCard *Zones, *Rankings;
};

} // namespace

TEST_F(MapRankings, AreThoseOfTheChosenZone)
{
    const CMwNodRef<CGameCtnChallengeInfo> map = new CGameCtnChallengeInfo;
    map->GeneralOfficialScores = new CGameChallengeScores;
    map->GeneralOfficialScores->Zones = { { u"World|Europe", 2, NewScores({ 10, 20 }) } };
    const auto answer = Menus->Part<CMapRankings>().DialogChallengeRankings({ .Map = map });
    EXPECT_EQ(Zones->GetItemCount(), 2u);
    EXPECT_EQ(Rankings->GetItemCount(), 0u);
    EXPECT_TRUE(Find(Menus->Dialogs, "LabelNotAvailable")->GetIsVisible());
    // Set while the dialog is open: the next pick has to read the map again to find this score.
    map->SoloScores = { NewScores({ 30 })[0] };
    PressOnCard(*Zones, 0);
    EXPECT_EQ(Rankings->GetItemCount(), 1u) << "who plays here, in the whole world";
    PressOnCard(*Zones, 1);
    EXPECT_EQ(Rankings->GetItemCount(), 2u);
    EXPECT_FALSE(Find(Menus->Dialogs, "LabelNotAvailable")->GetIsVisible());
    Press(Menus->Dialogs, "ButtonOk");
    EXPECT_EQ(*answer, u32(CDialogLayer::kOk));
    // Closing the dialog has to empty the grid too.
    EXPECT_EQ(Rankings->GetItemCount(), 0u);
}

// Players at this machine are known by the names of their profiles, whatever accounts they have.
TEST_F(MapRankings, MarkTheLocalPlayerByProfileName)
{
    const CMwNodRef<CGameCtnChallengeInfo> map = new CGameCtnChallengeInfo;
    map->MapType = u"Race";
    map->BestTime = 42000;
    Profile->ProfileName = "a";
    map->AddSoloScore(u"A", 42000, "a");
    map->AddSoloScore(u"B", 43000, "b");
    for (const char* const login : { "", "a.online" }) {
        Profile->EnsureAccountSettings().OnlineLogin = login;
        Menus->Part<CMapRankings>().DialogChallengeRankings({ .Map = map });
        PressOnCard(*Zones, 0);
        // Two rows also mean that the local player was found in the list and not added a third
        // time. The check stops the test before row 0 is read from an empty grid.
        ASSERT_EQ(Rankings->GetItemCount(), 2u) << login;
        EXPECT_TRUE(static_cast<const CControlListItem*>(Rankings->GetNodToDisplay(0))->IsSelected) << login;
        Press(Menus->Dialogs, "ButtonOk");
    }
}

// Of two zones, index 7 is out of range and Europe is chosen. A chosen path wins over an index:
// index 1 alone would mean Europe, but the path "World" gives World.
TEST_F(MapRankings, ZoneGridSelectsAZoneWhenItIsFilled)
{
    auto& grid = Menus->Part<CZoneGrid>();
    const struct {
        CZoneGrid::SZones Zones;
        const char16_t* Chosen;
    } cases[] = { { { .ChosenIndex = 7 }, u"Europe" },
                  { { .ChosenIndex = 0 }, u"World" },
                  { { .ChosenIndex = 1, .ChosenPath = u"World" }, u"World" },
                  { { .ZonePath = u"World" }, u"World" } };
    for (const auto& [zones, chosen] : cases) {
        ASSERT_TRUE(grid.ZoneGrid_Fill(Menus->FindDialog("FrameDialogChallengeRankings"), zones, {}));
        ASSERT_TRUE(grid.ZoneGrid_GetSelected());
        EXPECT_EQ(grid.ZoneGrid_GetSelected()->Name, chosen);
    }
    EXPECT_FALSE(grid.ZoneGrid_Fill(nullptr, {}, {}));
    EXPECT_FALSE(grid.ZoneGrid_GetSelected()) << "that was on another screen";
}
