/*
 * Tests the solo menus from the outside: presses buttons and cards on pages built from a short
 * text, then checks which page, cards and menu result come out. The fixture SoloPages sets up
 * pages, card types, grids and one official campaign without maps, so a test that needs maps calls
 * AddMaps first and then Open. A few tests call SMapWindow, BuildMedalLadder and BuildSkillLadder
 * directly, and one follows a menu result into the game flow.
 */
#include "game/application/flow.h"
#include "game/application/online_scores.h"
#include "game/cards/kinds/ladder_ranking.h"
#include "game/cards/kinds/league.h"
#include "game/cards/kinds/map.h"
#include "game/dialogs/editing/map_browser.h"
#include "game/local_game.h"
#include "game/map/lists/campaign.h"
#include "game/menu_pages/solo/campaign_page.h"
#include "game/menu_pages/solo/map_window.h"
#include "game/menu_pages/solo/solo_scores.h"
#include "game/players/buddy.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/chunks/game_settings.h"
#include "game/scores/high_score.h"
#include "game/scores/league_manager.h"
#include "game/scores/scores.h"
#include "tests/online_menus.h"

namespace {

struct SoloPages : testing::Test, SOnlineMenus {
    SoloPages()
    {
        Menus->Menus = NewMenu(R"(FrameMain:
            FramePlayChallenge2: Button CardBack
            FrameSoloCampaign: Button CardBack, Button CardBrowse
            FrameGroupCampaign: Button CardBack
            FrameSolo: Button CardBack, Button CardDifficultyStart, Button ButtonPrev, Button ButtonNext)");
        for (const char* picture :
             { "ChallengeInfoPicture", "ChallengeInfoPictureLocked", "ChallengeInfoPictureEmpty" })
            AddCardType(picture, ClassIdOf<CGameControlCardCtnChallengeInfo>, { "ButtonSelection", "ButtonRemove" });
        AddCardType("Campaign", ClassIdOf<CGameControlCardGeneric>, { "ButtonSelection" });
        Campaign->CampaignId = CMwId("C");
        Campaign->Name = u"Green";
        Campaign->AddChallengeGroup();
        Game->OfficialCampaigns = { Campaign };
        Grid = &AddGrid(Menus->FindPage("FrameSolo"), "GridChallenges");
        // Gives the grid 3 x 5 = 15 cells, which SMapWindow splits into three pages of 5 maps.
        Grid->TryToSetPageSize(3, 5);
        Campaigns = &AddGrid(Menus->FindPage("FrameSoloCampaign"), "GridCampaigns");
        Groups = &AddGrid(Menus->FindPage("FrameGroupCampaign"), "GridCampaigns");
    }
    void AddMaps(int count)
    {
        for (int i = 0; i < count; ++i) {
            const CMwNodRef<CGameCtnChallengeInfo> map(new CGameCtnChallengeInfo);
            map->Name = Widen(std::to_string(i));
            map->MapIdent.Id = CMwId("M" + std::to_string(i));
            Campaign->GetGroup(0)->AddChallenge(*map, false);
        }
    }
    // Opens the campaign as from the main page, because `isFromList` keeps its default of false.
    // OpenCampaign alone doesn't choose a group, so the press on the card is what makes the maps
    // appear.
    void Open()
    {
        Menus->Part<CCampaignPage>().OpenCampaign(Campaign.Get(), CCampaignPage::EForm::Solo);
        Press(Menus->Menus, "CardDifficultyStart");
    }
    // Lists the nods in the order of the cells, with a dash for an empty cell, so a test can
    // compare a whole grid as one text.
    std::string GetShownMaps() const
    {
        std::string maps;
        for (const auto& map : Grid->GetNodsToDisplay())
            maps += map ? ToUtf8(static_cast<const CGameFid&>(*map).Name) + ' ' : "- ";
        return maps;
    }

    const CMwNodRef<CGameCtnCampaign> Campaign = new CGameCtnCampaign;
    CGameControlGridCard *Grid, *Campaigns, *Groups;
};

} // namespace

TEST_F(SoloPages, ThreePagesOfMapsLieSideBySide)
{
    AddMaps(20);
    Open();
    // With 20 maps there are 4 pages, more than the grid holds, so First is (Page - 1) * 5: -5, 0,
    // 5 and 10 for the four pages. The dashes are the cells before the first map and after the
    // last one.
    const char* const pages[] = { "- - - - - 0 1 2 3 4 5 6 7 8 9 ", "0 1 2 3 4 5 6 7 8 9 10 11 12 13 14 ",
                                  "5 6 7 8 9 10 11 12 13 14 15 16 17 18 19 ",
                                  "10 11 12 13 14 15 16 17 18 19 - - - - - " };
    for (const char* page : pages) {
        EXPECT_EQ(GetShownMaps(), page);
        // Cells 5 to 9 are the page that the player sees. Cells 4 and 10 belong to its neighbours
        // and must not react.
        EXPECT_TRUE(Grid->GetCard(4)->IsReadOnly && !Grid->GetCard(5)->IsReadOnly && Grid->GetCard(10)->IsReadOnly);
        EXPECT_EQ(Find(Menus->Menus, "ButtonPrev")->IsReadOnly, page == pages[0]);
        EXPECT_EQ(Find(Menus->Menus, "ButtonNext")->IsReadOnly, page == pages[3]);
        // The fourth press comes on the last page, where the button is read-only, so the page
        // stays.
        Press(Menus->Menus, "ButtonNext");
    }
    // When the player comes back, the group still shows the page that was left.
    Press(Menus->Menus, "CardBack");
    Open();
    EXPECT_EQ(GetShownMaps(), pages[3]);

    while (Campaign->GetMapCount() > 15) Campaign->GetGroup(0)->RemoveChallenge(*Campaign->GetMapByGlobalIndex(15));
    // The 15 maps left make three pages, so First is 0 and the grid holds them all. The remembered
    // page, index 3, is cut to 2, which is cells 10 to 14.
    Open();
    EXPECT_EQ(GetShownMaps(), "0 1 2 3 4 5 6 7 8 9 10 11 12 13 14 ");
    EXPECT_TRUE(Grid->GetCard(9)->IsReadOnly && !Grid->GetCard(10)->IsReadOnly) << "the last page is seen";
}

// Cards show the player's league on each visit, not only when scores have just come.
TEST_F(SoloPages, MapCardsShowThePlayersLeague)
{
    AddMaps(1);
    const CMwNodRef<CGameLeague> league = new CGameLeague;
    league->Name = u"France";
    Profile->EnsureAccountSettings().League = league;
    for (int visit = 0; visit < 2; ++visit) {
        Open();
        EXPECT_EQ(Member<CFastStringInt>(*Grid->GetCard(0), "StrFullLeagueName"), u"France");
        Press(Menus->Menus, "CardBack");
    }
}

TEST_F(SoloPages, HeaderTitleDependsOnTheCampaignForm)
{
    const auto header = NewCard({ "EntryStrInt1", "QuadGameLogo" });
    header->Id = CMwId("CardHeader");
    header->SetUseOwnData(true);
    Menus->FindPage("FrameSolo")->AddControl(*header);
    using enum CCampaignPage::EForm;
    for (const auto& [form, title] : { std::pair(Solo, u"Play Solo"), { Coop, u"" }, { Group, u"Group Play" } }) {
        Menus->Part<CCampaignPage>().OpenCampaign(Campaign.Get(), form);
        EXPECT_EQ(header->GetOwnData().StrInt1, title);
        EXPECT_FALSE(FindControlByName(header.Get(), "QuadGameLogo")->GetIsVisible()) << "there is no scene";
    }
}

TEST(MapWindows, StayValidWithFewCellsOrMaps)
{
    // Two cells make 2 / 3 = 0 maps per page, raised to 1, so 20 maps have 20 pages; First is 18
    // for page 19 and -1 for page 0. No cells also give 1 map per page, and page 9 of 3 is cut to
    // 2, but First stays 0 because three pages fit. No maps give 0 pages, and `Page` must then be
    // 0 instead of wrapping below zero.
    const struct {
        u32 Cells, Maps, Page, PageCount;
        s32 First;
    } cases[] = { { 2, 20, 19, 20, 18 }, { 2, 20, 0, 20, -1 }, { 0, 3, 9, 3, 0 }, { 15, 0, 4, 0, 0 } };
    for (const auto& [cells, maps, page, pageCount, first] : cases) {
        const SMapWindow window(cells, maps, page);
        EXPECT_EQ(window.PageCount, pageCount);
        EXPECT_EQ(window.First, first);
        EXPECT_LE(window.Page, page);
    }
}

TEST_F(SoloPages, AMapIsPlayedByItsSecondClick)
{
    AddMaps(3);
    Campaign->GetMapByGlobalIndex(1)->Unlocked = false;
    Open();
    EXPECT_EQ(Member<CFastBuffer<CMwNodRef<CGameCtnChallengeInfo>>>(*Menus, "ChallengeInfosCampaign").size(), 3u);
    PressOnCard(*Grid, 3); // this cell is empty, because there are only three maps
    // Map 1 is locked, so even its second click starts nothing; both clicks are counted in the
    // profile instead.
    PressOnCard(*Grid, 1);
    PressOnCard(*Grid, 1);
    EXPECT_EQ(Menus->MenuResult, EMenuResult::None);
    EXPECT_EQ(Profile->Get<CGamePlayerProfileChunk_GameSettings>()->UnlockClickCount, 2u);
    // These clicks fall on different maps. Each one moves the selection, so the click on map 2 is
    // its first.
    PressOnCard(*Grid, 0);
    PressOnCard(*Grid, 2);
    EXPECT_EQ(Menus->MenuResult, EMenuResult::None);
    EXPECT_TRUE(Grid->GetCard(2)->IsCardSelected());
    PressOnCard(*Grid, 2);
    EXPECT_EQ(Menus->MenuResult, EMenuResult::PlayMap);
    EXPECT_EQ(Menus->SelectedChallengeInfo.Get(), Campaign->GetMapByGlobalIndex(2));
    EXPECT_EQ(Grid->GetItemCount(), 0u);
}

TEST_F(SoloPages, OpenWithTheFocusOnAVisibleControl)
{
    CGameMenuFrame& page = *Menus->FindPage("FrameSolo");
    // The reference keeps the button alive while it is out of the page. One map makes a single
    // page, so the button must be hidden later.
    const CMwNodRef<CControlBase> next = FindControlByName(&page, "ButtonNext");
    page.RemoveControl(*next);
    page.AddControl(*next, { 0.9f, 0.9f, 0 });
    AddMaps(1);
    Open();
    Frame();
    EXPECT_FALSE(next->GetIsVisible());
    const CControlBase* const focused = Menus->Menus->GetCurrentFocusedControl();
    EXPECT_TRUE(focused && focused->CanTakeFocus());
}

// The pages need no mouse. After a game, the player sees the same place as before.
TEST_F(SoloPages, CanBeUsedWithKeysAlone)
{
    AddMaps(1);
    CGameMenuFrame& page = *Menus->FindPage("FrameSolo");
    float y = 0.9f;
    // Loops over a separate array, because the body removes children and adds them again.
    for (const CMwNodRef<CControlBase>& control : CFastArray(page.GetChilds())) {
        page.RemoveControl(*control);
        // Puts the controls in one column, at 0.7, 0.5, 0.3 and so on, so that the down key can go
        // from one to the next.
        page.AddControl(*control, { 0, y -= 0.2f, 0 });
    }
    Menus->CurrentPage = EMenuPage::Campaign;
    Game->CurrentCampaign = Campaign;
    for (const int visit : { 1, 2 }) {
        EMenuResult result = EMenuResult::None;
        // The coroutine keeps its parameters in its own frame, while captures would stay behind in
        // the lambda object. The counted reference also keeps the menus alive while the routine
        // runs.
        const auto run = [](CMwNodRef<CGameCtnMenus> menus, EMenuResult* result) -> CMwRoutine {
            *result = co_await menus->DoMenus();
        };
        CMwRoutine routine = run(Menus.Get(), &result);
        bool isPressed = false;
        // Stops after 60 frames at the latest, so that a menu that gives no result fails the test
        // instead of hanging it.
        for (int frame = 0; frame < 60 && routine.Resume(); ++frame) {
            EXPECT_EQ(GetShown(Menus->Menus), "FrameSolo");
            const CControlBase* const focused = Menus->Menus->GetCurrentFocusedControl();
            const std::string name = focused ? focused->GetIdName() : "";
            const bool isMapShown = Grid->GetItemCount() != 0;
            // The first goal is the card that chooses the group. Once the grid has items, the goal
            // is the button of the map's card, which takes two clicks as with the mouse.
            const bool isThere = name == (isMapShown ? "ButtonSelection" : "CardDifficultyStart");
            Key(isThere ? SDL_SCANCODE_RETURN : SDL_SCANCODE_DOWN, isPressed = !isPressed);
            Frame();
        }
        EXPECT_EQ(result, EMenuResult::PlayMap) << visit;
        EXPECT_EQ(Menus->SelectedChallengeInfo.Get(), Campaign->GetMapByGlobalIndex(0));
        EXPECT_TRUE(Menus->Part<CMapBrowser>().GetSelection().empty());
        Game->HideMenu(Menus->Menus.Get(), false);
    }
}

TEST_F(SoloPages, CampaignsOpenFromTheListAndLeadBack)
{
    const CMwNodRef<CGameCtnCampaign> ofTwo = new CGameCtnCampaign;
    // This campaign must stay out of the list, which takes SoloOnly and All for one player.
    ofTwo->RequiredPlayersCount = CGameCtnCampaign::EPlayers::DuoOnly;
    Game->OfficialCampaigns.push_back(ofTwo);
    Menus->ShowPage(EMenuPage::Campaigns);
    EXPECT_EQ(GetShown(Menus->Menus), "FrameSoloCampaign");
    ASSERT_EQ(Campaigns->GetItemCount(), 2u) << "and the player's own";
    PressOnCard(*Campaigns, 0);
    EXPECT_EQ(GetShown(Menus->Menus), "FrameSolo");
    EXPECT_EQ(Game->CurrentCampaign.Get(), Campaign.Get());
    Press(Menus->Menus, "CardBack");
    EXPECT_EQ(GetShown(Menus->Menus), "FrameSoloCampaign");
    PressOnCard(*Campaigns, 1);
    EXPECT_EQ(GetShown(Menus->Menus), "FrameSolo");
    EXPECT_GE(Profile->IndexOfCampaign(*Game->CurrentCampaign), 0);
    Press(Menus->Menus, "CardBack");
    Press(Menus->Menus, "CardBack");
    EXPECT_EQ(GetShown(Menus->Menus), "FrameMain");
    Open(); // Open skips the list of campaigns, so "CardBack" leads to the main page
    Press(Menus->Menus, "CardBack");
    EXPECT_EQ(GetShown(Menus->Menus), "FrameMain");
}

TEST_F(SoloPages, EachGroupHasACampaign)
{
    AddCardType("GroupWithSettings", ClassIdOf<CGameControlCardLeague>, { "ButtonSelection" });
    // The groups share a name and differ in their login, so a campaign found by name alone would
    // be the wrong one for one of them.
    for (const auto& [name, login] : { std::pair(u"Friends", "school"), { u"Friends", "work" } }) {
        const CMwNodRef<CGameLeague> group = new CGameLeague;
        group->Name = name;
        group->Login = login;
        Client.SubscribedGroupsManager->AddLeague(group);
    }
    std::vector<CMwNodRef<CGameCtnCampaign>> opened;
    // Group 0 is picked twice: the second time must give the same campaign object, not a new one.
    for (const u32 picked : { 0, 1, 0 }) {
        Menus->ShowPage(EMenuPage::GroupCampaigns);
        PressOnCard(*Groups, picked);
        EXPECT_EQ(GetMessage(), "");
        EXPECT_EQ(GetShown(Menus->Menus), "FrameSolo");
        opened.emplace_back(Game->CurrentCampaign.Get());
    }
    EXPECT_NE(opened[1]->CampaignId, opened[0]->CampaignId);
    EXPECT_EQ(opened[2], opened[0]);
}

TEST_F(SoloPages, MyMapsPageLeadsBackToTheFormerPage)
{
    for (const auto& [id, page] :
         { std::pair(EMenuPage::Campaigns, "FrameSoloCampaign"), { EMenuPage::Campaign, "FrameSolo" } }) {
        Menus->ShowPage(id);
        Menus->RunAction("MenuPlayChallenge_OnMyMaps");
        Menus->ShowPage(Menus->CurrentPage); // shows the same page again, as the menus do after a game
        EXPECT_EQ(GetShown(Menus->Menus), "FramePlayChallenge2");
        Press(Menus->Menus, "CardBack");
        EXPECT_EQ(GetShown(Menus->Menus), page);
    }
}

// Rankings are shown until the player chooses a group of maps, and whenever the player wants to see them.
TEST_F(SoloPages, RankingsTakeThePlaceOfMaps)
{
    // With skill points offered and medals not, MenuSolo_UpdateScoreFrames picks the skill frames.
    Offer("<i><n>SoloSkillsScores</n><v>1</v></i>");
    CGameMenuFrame& page = *Menus->FindPage("FrameSolo");
    for (const char* const name : { "FrameChallenges", "FrameLadderSkillPoints", "FrameScoresSkillPoints" }) {
        const auto frame = CreateControl<CControlFrame>();
        frame->Id = CMwId(name);
        page.AddControl(*frame);
    }
    const auto isShown = [&page](const char* name) { return FindControlByName(&page, name)->GetIsVisible(); };
    AddMaps(1);
    Menus->Part<CCampaignPage>().OpenCampaign(Campaign.Get(), CCampaignPage::EForm::Solo);
    // Goes from rankings to maps and back. FrameScoresSkillPoints stays visible in both states;
    // just the ladder gives way to the maps.
    for (const bool areMaps : { false, true, false }) {
        EXPECT_EQ(isShown("FrameChallenges"), areMaps);
        EXPECT_EQ(isShown("FrameLadderSkillPoints"), !areMaps);
        EXPECT_TRUE(isShown("FrameScoresSkillPoints"));
        areMaps ? Menus->RunAction("MenuCampaign_OnRankings") : Menus->RunAction("MenuSolo_SetModeStart");
    }
}

TEST_F(SoloPages, ClickedAchievementBecomesTheScoreToBeat)
{
    AddMaps(1);
    CGameCtnChallengeInfo& map = *Campaign->GetMapByGlobalIndex(0);
    const CMwNodRef<CGameHighScore> record = new CGameHighScore;
    record->Login = "bob";
    record->SetName(u"Bob");
    record->Time = 31000;
    map.GeneralOfficialScores = new CGameChallengeScores;
    // MenuSolo_OnAchievementSelected takes the time to beat from these scores of the map, by
    // login.
    map.GeneralOfficialScores->Zones.push_back({ .Key = u"World", .Scores = { record } });
    Game->Scores->CampaignsScoresManager = new CGameCampaignsScoresManager;
    Game->Scores->CampaignsScoresManager->General->List.Zones.emplace_back().BestPlayers = { record };
    AddCardType("SkillRanking", ClassIdOf<CGameControlCardGeneric>, { "ButtonSelection" });
    AddCardType("Achievement", ClassIdOf<CGameControlCardLadderRanking>, { "ButtonSelection" });
    Offer("<i><n>SoloSkillsScores</n><v>1</v></i>");
    // The one entry is called 0, like the map that AddMaps made, because an achievement is matched
    // to its map by name.
    Server.Answers["GetRankings"] = "<c><n>1</n><i><i><n>0</n></i></i></c>";
    for (const char* const page : { "FrameSoloCampaign", "FrameSolo" }) {
        SCOPED_TRACE(page);
        const auto ladder = CreateControl<CControlFrame>();
        ladder->Id = CMwId("FrameLadderSkillPoints");
        Menus->FindPage(page)->AddControl(*ladder);
        CGameControlGridCard& players = AddGrid(ladder.Get(), "GridLadder");
        CGameControlGridCard& achievements = AddGrid(ladder.Get(), "GridSoloAchievements");
        Menus->ShowPage(EMenuPage::Campaigns);
        if (CFastString(page) == "FrameSolo") PressOnCard(*Campaigns, 0);
        PressOnCard(players, 0);

        FramesUntil([&] { return achievements.GetNodToDisplay(0); });
        // This card has a ChildsCount of 0, so it can only be selected if DoSelectionOnChildsCount is false.
        WriteMember(*achievements.GetCard(0), "DoSelectionOnChildsCount", false);
        achievements.GetCard(0)->SetSelectionEnabled(true);
        PressOnCard(achievements, 0);
        ASSERT_EQ(Menus->MenuResult, EMenuResult::PlayMap);
        EXPECT_EQ(ResultOf(Game->Flow->UpdateGame_ExecMenuResult(EMenuResult::PlayMap)),
                  CGameFlow::EMenuNext::LocalPlay);
        EXPECT_EQ(Game->LocalGame.Kind, kLocalScoreRequest);
        EXPECT_EQ(Game->LocalGame.Campaign, Campaign) << "its rules hold";
        EXPECT_EQ(Game->Flow->OpponentResult.Name, u"Bob");
        EXPECT_EQ(Game->Flow->OpponentResult.Time, 31000u);
    }

    Menus->SelectedChallengeInfo = &map; // the player now chooses the map itself, not the score of an opponent
    EXPECT_EQ(ResultOf(Game->Flow->UpdateGame_ExecMenuResult(EMenuResult::PlayMap)), CGameFlow::EMenuNext::LocalPlay);
    // The record chosen before must no longer count, or this would be a score request again.
    EXPECT_EQ(Game->LocalGame.Kind, kLocalCampaignMap);
}

TEST_F(SoloPages, RankFriendsByTheirMedals)
{
    auto& account = Profile->EnsureAccountSettings();
    account.NickName = u"Me";
    // A count of -1 stands for a buddy whose medals are unknown: no ladder is made for that one,
    // unlike for the buddy with 0.
    const struct {
        const char* Login;
        int Medals;
    } buddies[] = { { "five", 5 }, { "silent", -1 }, { "twelve", 12 }, { "zero", 0 } };
    for (const auto& [login, medals] : buddies) {
        CGameBuddy& buddy = account.FindOrAddBuddy(login);
        if (medals >= 0) buddy.GetOrAddLadder(Campaign->CampaignId).Points = u32(medals);
    }
    Campaign->NbMedals = 8;
    std::string ladder;
    for (const auto& row : BuildMedalLadder(*Campaign))
        ladder += ToUtf8(row->StrInt1 + u':' + row->StrInt2 + u'=' + row->StrInt3 + u' ');
    // Twelve beats the player's 8, then come 5 and 0. The silent buddy is last, without rank or
    // count, although the buddy with 0 has both.
    EXPECT_EQ(ladder, "1:twelve=12 2:Me=8 3:five=5 4:zero=0 :silent= ");
}

TEST_F(SoloPages, SkillLadderIncludesThePlayersOwnRow)
{
    auto& account = Profile->EnsureAccountSettings();
    account.OnlineLogin = "me";
    std::vector<CMwNodRef<CGameHighScore>> best;
    for (const char* login : { "ann", "bob", "eve" }) best.emplace_back(new CGameHighScore)->Login = login;
    const CMwNodRef<CGameHighScore> own = new CGameHighScore;
    own->SetRank(1234);
    // Any score will do except kNoScore, with which BuildSkillLadder would leave the player out.
    own->Time = 77;
    // Three best players and the player need 4 rows. With room for 5, the player is added as row
    // 3; with room for 3, the player takes eve's place as row 2; with room for 1, that of ann.
    // Without room there is no row.
    const struct {
        size_t Room;
        const char* Logins;
        u32 OwnRow;
    } cases[] = { { 5, "ann bob eve me ", 3 }, { 3, "ann bob me ", 2 }, { 1, "me ", 0 }, { 0, "", kNoPlace } };
    for (const auto& [room, logins, ownRow] : cases) {
        const SSkillLadder ladder = BuildSkillLadder(best, own.Get(), room);
        std::string listed;
        for (const auto& row : ladder.Rows) listed += row->Str1 + ' ';
        EXPECT_EQ(listed, logins);
        EXPECT_EQ(ladder.OwnRow, ownRow);
        if (ownRow != kNoPlace) EXPECT_EQ(ladder.Rows[ownRow]->StrInt1, u"1 234");
    }
    EXPECT_EQ(BuildSkillLadder(best, nullptr, 5).OwnRow, kNoPlace);
}
