/*
 * Maps are saved as files in the user's folder, the page is opened on them, and the tests then
 * work it as a player would: by buttons on cards, by menu actions, and by members that are written
 * by name. What they check is the listed items, the selection, the text of the current dialog and
 * the menu result. Maps must be added before Open(), which refreshes the map cache and only then
 * shows the page. Later changes on the disk are seen once MenuChooseChallenge_OnRefresh has run.
 */
#include "control/label.h"
#include "game/cards/kinds/league.h"
#include "game/cards/kinds/map.h"
#include "game/dialogs/editing/map_browser.h"
#include "game/map/document/challenge.h"
#include "game/map/lists/campaign.h"
#include "game/map/lists/map_info_cache.h"
#include "game/online/master_server.h"
#include "game/profile/profile.h"
#include "game/resources.h"
#include "game/scores/league_manager.h"
#include "game/scores/scores.h"
#include "game/session/ctn_network.h"
#include "game/session/rounds/map_list.h"
#include "tests/cards.h"
#include "tests/fixtures.h"
#include "tests/game_menus.h"

#include <filesystem>

namespace {

struct MapBrowser : testing::Test, SGameMenus {
    MapBrowser()
    {
        Game->SetResources(new CGameResources);
        Game->Resources->GeneralCardManager = new CGameControlCardManager;
        for (const char* name : { "ClassicChallengeInfo", "ClassicChallengeInfoDir" }) {
            const CMwNodRef<CGameControlDataType> type = new CGameControlDataType;
            type->Name = name;
            // Pick() finds these buttons by name in the card of an item, so a template without
            // them would make it fail.
            type->CardTemplate =
                NewCardOfClass(ClassIdOf<CGameControlCardCtnChallengeInfo>, { "ButtonSelection", "ButtonRemove" })
                    .Get();
            Game->Resources->GeneralCardManager->DataTypes.push_back(type);
        }
        Menus->Menus = NewMenu("FramePlayChallenge2: Button CardBack, Button ButtonOk, Button ButtonUp");
        Grid->Id = CMwId("GridChallenges");
        // Pick() uses the index of an item as the index of its card, so all items must fit on one
        // page. The largest list here has 30 maps.
        Grid->TryToSetPageSize(40, 1);
        Menus->FindPage("FramePlayChallenge2")->AddControl(*Grid);
    }
    // The cache is global and would otherwise carry the maps of one test into the next.
    ~MapBrowser() override { MapInfoCache().ClearCache(); }

    // `path` is relative to the user's Maps folder. The map's id is derived from `name` alone, so
    // two maps of the same name would share an id. Tests with several folders therefore put the
    // folder into the name.
    void AddMap(const std::string& path, const CFastStringInt& name, const CFastStringInt& type = u"Race")
    {
        const CMwNodRef<CGameCtnChallenge> map = new CGameCtnChallenge;
        map->OnCreate();
        map->Identifier = { CMwId::FromUniqueName("uid_" + ToUtf8(name)), CMwId("Vorrit"), CMwId("ada") };
        map->MapName = name;
        map->ChallengeParameters->MapType = type;
        const std::vector<u8> file = SaveFile(*map);
        Disk.Write("user/Maps/" + path, { reinterpret_cast<const char*>(file.data()), file.size() });
    }
    // The order matters: the cache must know the files, and the menus must have the parameters,
    // before the page is shown.
    void Open(SMenuChooseChallengeParams params = {})
    {
        MapInfoCache().RefreshCache();
        Menus->MapBrowserParams = std::move(params);
        Menus->Part<CMapBrowser>().SetSource(CMapBrowser::kDefaultMaps);
        Menus->RunAction("MenuChooseChallenge_Show");
        Frame();
    }
    // Returns the names of the listed items, without the folders that are always there.
    CFastStringInt Shown() const
    {
        // Each name is looked up with a space on either side, so that a part such as "paigns\" is
        // not taken for "Campaigns\". Folder names end with a backslash, which keeps maps apart
        // from folders.
        constexpr std::u16string_view kOfAll = u" Campaigns\\ Downloaded\\ MatchSettings\\ My Maps\\ ";
        CFastStringInt names;
        for (u32 i = 0; i < Grid->GetItemCount(); ++i)
            if (const CFastStringInt name = static_cast<CGameFid*>(Grid->GetNodToDisplay(i))->Name;
                kOfAll.find(u' ' + name + u' ') == kOfAll.npos)
                names += name + u' ';
        return names;
    }
    // Lists the names in the order of choice, each followed by a space, as Shown() does.
    CFastStringInt Selected()
    {
        CFastStringInt names;
        for (const auto& map : Menus->Part<CMapBrowser>().GetSelection()) names += map->Name + u' ';
        return names;
    }
    // Presses a button on the card of the first item called `name`, with the focus set first as a
    // click would do. Returns nothing because ASSERT_TRUE and FAIL need a void function; they end
    // only this call, not the test that made it.
    void Pick(const char16_t* name, const char* buttonName = "ButtonSelection")
    {
        for (u32 cell = 0; cell < Grid->GetItemCount(); ++cell) {
            if (static_cast<CGameFid*>(Grid->GetNodToDisplay(cell))->Name != name) continue;
            CControlBase* const button = FindControlByName(Grid->GetCard(cell), buttonName);
            ASSERT_TRUE(button && FocusControl(*button));
            button->OnAction();
            Frame();
            return;
        }
        FAIL() << ToUtf8(name);
    }
    void Filter(const CFastStringInt& text) { WriteMember(*Menus, "MenuChooseChallenge_FilterString", text); }
    CFastStringInt GetMessage() { return TextOf(*Game->BasicDialogs->Dialogs->GetCurrentFrame(), "LabelMessage"); }

    // Initialized before the constructor's body runs, which names the grid and puts it on the
    // page.
    const CMwNodRef<CGameControlGridCard> Grid = CreateControl<CGameControlGridCard>();
};

} // namespace

TEST_F(MapBrowser, ListsMapsByFolderSearchTextAndMapType)
{
    const char16_t* const names[] = { u"A", u"B", u"C", u"D", u"E", u"F" };
    // Makes 5 * 6 = 30 maps with names such as "Cup$f00A". The F of each folder is the only one
    // with another map type.
    for (const char* folder : { "Red", "Blue", "Cup", "Cup/Old", "My Maps" })
        for (const char16_t* name : names)
            AddMap(std::string(folder) + '/' + ToUtf8(name) + ".Map.Kvz", FromUtf8(folder) + u'$' + u"f00" + name,
                   name == names[5] ? u"Arena" : u"Race");
    Open();
    // "My Maps\" has maps too, but Shown() leaves it out as one of the folders that are always
    // there.
    EXPECT_EQ(Shown(), u"Blue\\ Cup\\ Red\\ ");
    Pick(u"Cup\\");
    EXPECT_EQ(Shown(), u"Old\\ Cup$f00A Cup$f00B Cup$f00C Cup$f00D Cup$f00E Cup$f00F ");
    // Counts the maps directly in Cup, neither the folder Old nor the six maps in it.
    EXPECT_EQ(Member<u32>(*Menus, "MenuChooseChallenge_ChallengesCount"), 6u);
    // Matches "Cup$f00B": case and the colour code "$f00" are ignored. Folders stay listed
    // whatever the text is.
    Filter(u"cupB");
    EXPECT_EQ(Shown(), u"Old\\ Cup$f00B ");
    Filter(u"UID_CUP$F00C"); // searches for the map's id
    EXPECT_EQ(Shown(), u"Old\\ Cup$f00C ");
    Filter(u"");
    Press(Menus->Menus, "ButtonUp");
    Press(Menus->Menus, "ButtonUp"); // does nothing, because the highest folder is already shown
    EXPECT_EQ(Member<CFastStringInt>(*Menus, "HierarchyPath"), u"");
    WriteMember(*Menus, "MenuChooseChallenge_Flatten", true);
    // In the flat list, picking a map moves the path to the folder of that map.
    Pick(u"Red$f00A");
    EXPECT_EQ(Member<CFastStringInt>(*Menus, "HierarchyPath"), u"Red\\");
    Menus->RunAction("MenuChooseChallenge_OnRefresh");
    // Still all 30 maps: the flat list does not shrink to the folder in HierarchyPath, which is
    // Red by now.
    EXPECT_EQ(Member<u32>(*Menus, "MenuChooseChallenge_ChallengesCount"), 30u);
    Grid->TryToSetPageSize(4, 1);
    // With 4 items on a page, page 5 starts at item 20. Only the 6 maps of Red match the text
    // below, so the grid has to go back to a page that exists.
    Grid->SetCurrentPage(5);
    Filter(u"red");
    EXPECT_EQ(Grid->GetCurrentPage(), 0u) << "of what is found";
    Grid->TryToSetPageSize(40, 1);

    // The type is given in lower case, yet finds the maps of type "Arena". The search for "red" no
    // longer applies after reopening, so the F of each folder is listed.
    Open({ .MapTypeNames = { u"arena" } });
    WriteMember(*Menus, "MenuChooseChallenge_Flatten", true);
    EXPECT_EQ(Shown(), u"Blue$f00F Cup$f00F Cup/Old$f00F My Maps$f00F Red$f00F ");
}

TEST_F(MapBrowser, SeveralMapsKeepTheOrderOfTheirChoice)
{
    for (const char16_t* name : { u"A", u"B", u"C", u"D" }) AddMap(ToUtf8(name) + ".Map.Kvz", name);
    Open({ .MultiSelect = true });
    Press(Menus->Menus, "ButtonOk");
    EXPECT_EQ(GetMessage(), u"You must select at least 1 map!\n");
    Game->BasicDialogs->HideDialogs();
    // The second A takes back the first: C, C A, C A D, C D.
    for (const char16_t* name : { u"C", u"A", u"D", u"A" }) Pick(name);
    EXPECT_EQ(Selected(), u"C D ");
    // A was pressed last, but only to unselect it, so the last map still selected counts.
    EXPECT_EQ(Menus->SelectedChallengeInfo->Name, u"D");
    // Keeps C and D in their places and appends the missing maps in the order of the list, A and
    // then B.
    WriteMember(*Menus, "SelectAll", true);
    EXPECT_EQ(Selected(), u"C D A B ");

    std::filesystem::remove(Disk.Host / "user/Maps/D.Map.Kvz");
    Menus->RunAction("MenuChooseChallenge_OnRefresh");
    EXPECT_EQ(Shown(), u"A B C ");
    // Only the deleted D drops out; the others keep the order of their choice.
    EXPECT_EQ(Selected(), u"C A B ");
    Press(Menus->Menus, "ButtonOk");
    EXPECT_EQ(Menus->MenuResult, EMenuResult::CreateServer);

    // The selected map outlasts a reopening, so it is cleared to let the page open with nothing
    // chosen.
    Menus->SelectedChallengeInfo = {};
    Open();
    Press(Menus->Menus, "ButtonOk");
    EXPECT_EQ(GetMessage(), u"You must select a map!");
    Game->BasicDialogs->HideDialogs();
    // Without MultiSelect, a second choice replaces the first instead of joining it.
    Pick(u"B"), Pick(u"C");
    EXPECT_EQ(Selected(), u"C ");
    Press(Menus->Menus, "ButtonOk");
    EXPECT_EQ(Menus->MenuResult, EMenuResult::PlayMap);
}

TEST_F(MapBrowser, AMapWhoseFolderGetsAnotherNameStaysSelectedAndInItsCampaign)
{
    AddMap("Red/A.Map.Kvz", u"A");
    Open({ .MultiSelect = true });
    Game->Game.Profile = new CGamePlayerProfile;
    CGameCtnChallengeGroup& group = *Game->Game.Profile->GetOwnCampaign(CMwId("Vorrit"))->GetGroup(0);
    CGameCtnChallengeInfo& map = *MapInfoCache().FindByStrippedName(u"A");
    const CMwNodRef<CSystemFid> held = map.GetFid(); // a server holds the file of the map that it plays
    // The campaign remembers the map by its file name, which the renaming below makes out of date.
    group.AddChallenge(map, false);
    WriteMember(*Menus, "MenuChooseChallenge_Flatten", true);
    Pick(u"A");
    // Only the disk changes here. The refresh has to recognize the map under its new path, rather
    // than see one map deleted and another added.
    std::filesystem::rename(Disk.Host / "user/Maps/Red", Disk.Host / "user/Maps/Green");
    Menus->RunAction("MenuChooseChallenge_OnRefresh");
    EXPECT_EQ(Selected(), u"A ");
    EXPECT_TRUE(group.MapEntries[0].FileName.ends_with(u"Green\\A.Map.Kvz"));
}

TEST_F(MapBrowser, RefreshRemovesDeletedMapsFromTheServerMapList)
{
    const CMwNodRef<CGameCtnNetwork> session = new CGameCtnNetwork(nullptr, Game.Get());
    Menus->Network = session.Get();
    for (const char16_t* name : { u"A", u"B" }) AddMap(ToUtf8(name) + ".Map.Kvz", name);
    Open({ .MultiSelect = true, .CheckPlayable = true });
    // The server's list is filled by the selection itself, without a press of ButtonOk.
    WriteMember(*Menus, "SelectAll", true);
    ASSERT_EQ(session->Maps->Get().size(), 2u);
    std::filesystem::remove(Disk.Host / "user/Maps/A.Map.Kvz");
    Menus->RunAction("MenuChooseChallenge_OnRefresh");
    // Stops the test here if the list is empty, because its first entry is read next.
    ASSERT_EQ(session->Maps->Get().size(), 1u);
    EXPECT_EQ(session->Maps->Get()[0].Info->Name, u"B");
    // `session` is released at the end of this test, before the fixture's menus, so the link is
    // cut first.
    Menus->Network = nullptr;
}

TEST_F(MapBrowser, DeselectsAMapOnlyIfItsFileIsDeleted)
{
    AddMap("A.Map.Kvz", u"A");
    Open();
    Pick(u"A");
    // Asks to delete the map, agrees, and returns the message that follows. Hides the dialogs so
    // that it can be called again.
    const auto remove = [&] {
        Pick(u"A", "ButtonRemove");
        Menus->SelectedChallengeInfo = {}; // other code may unselect the map before the player answers
        Press(Game->BasicDialogs->Dialogs, "ButtonYes");
        const CFastStringInt message = GetMessage();
        Game->BasicDialogs->HideDialogs();
        return message;
    };
    const std::filesystem::path file = Disk.Host / "user/Maps/A.Map.Kvz";
    std::filesystem::permissions(file, std::filesystem::perms::owner_read);
    EXPECT_EQ(remove(), u"\"$<A$>\"\n is read-only.");
    EXPECT_TRUE(std::filesystem::exists(file));
    // The browser's own selection is separate from SelectedChallengeInfo, which was cleared above,
    // and a failed deletion leaves it alone.
    EXPECT_EQ(Selected(), u"A ");
    std::filesystem::permissions(file, std::filesystem::perms::owner_all);
    EXPECT_EQ(remove(), u"Map deleted");
    EXPECT_FALSE(std::filesystem::exists(file));
    EXPECT_EQ(Shown() + Selected(), u"");
    EXPECT_FALSE(Menus->SelectedChallengeInfo);
}

TEST_F(MapBrowser, CancellingADeletionKeepsTheSelectedMap)
{
    for (const char16_t* name : { u"A", u"B" }) AddMap(ToUtf8(name) + ".Map.Kvz", name);
    Open();
    Pick(u"A");
    Pick(u"B", "ButtonRemove");
    Press(Game->BasicDialogs->Dialogs, "ButtonNo");
    // The button on B's card was pressed, but asking about a map must not select it.
    EXPECT_EQ(Menus->SelectedChallengeInfo->Name, u"A");
}

// The player may have raced on the map, or edited it, since the last visit.
TEST_F(MapBrowser, ReopeningShowsNewRecordsOfTheSelectedMap)
{
    const auto card = NewCard<CGameControlCardCtnChallengeInfo>({ "GridAllRecords" });
    card->Id = CMwId("SelectedChallengeCard");
    Menus->FindPage("FramePlayChallenge2")->AddControl(*card);
    AddMap("A.Map.Kvz", u"A");
    // The map is picked only in the first round and stays selected in the later ones. Each round
    // ends by adding a record, so the next one must list one more.
    for (const u32 recordCount : { 0, 1, 2 }) {
        Open();
        if (recordCount == 0) Pick(u"A");
        EXPECT_EQ(FindNamed<CGameControlGridCard>(card.Get(), "GridAllRecords")->GetItemCount(), recordCount);
        Press(Menus->Menus, "ButtonOk");
        Menus->SelectedChallengeInfo->AddSoloScore(u"Ann", 1000, "ann" + std::to_string(recordCount));
    }
}

// The groups are World, Rocks, Seas and Winds. The card lists them from the chosen one on, so
// that this one is always the first.
TEST_F(MapBrowser, MapCardShowsTheChosenGroupFirst)
{
    const CMwNodRef<CGameMasterServer> server = new CGameMasterServer;
    Game->Game.MasterServer = server.Get();
    server->SubscribedGroupsManager = new CGameLeagueManager;
    for (const char16_t* name : { u"Rocks", u"Seas", u"Winds" }) {
        const CMwNodRef<CGameLeague> group = new CGameLeague;
        group->Name = name;
        server->SubscribedGroupsManager->AddLeague(group);
    }
    const CMwNodRef<CGameControlCard> card =
        NewCardOfClass(ClassIdOf<CGameControlCardCtnChallengeInfo>, { "ContainerGroups1234", "EntryLeagueName" });
    card->Id = CMwId("SelectedChallengeCard");
    auto& container = *FindNamed<CControlContainer>(card.Get(), "ContainerGroups1234");
    std::vector<CMwNodRef<CGameControlCardLeague>> groups;
    for (const char* name : { "CardGroup1", "CardGroup2", "CardGroup3", "CardGroup4" }) {
        groups.push_back(NewCard<CGameControlCardLeague>({ "ButtonSelection" }));
        groups.back()->Id = CMwId(name);
        container.AddControl(*groups.back());
    }
    Menus->FindPage("FramePlayChallenge2")->AddControl(*card);
    AddMap("a.Map.Kvz", u"Alp");
    Open();
    Pick(u"Alp");
    const auto shown = [&] {
        Frame();
        return TextOf(*card, "EntryLeagueName");
    };
    const auto pick = [&](u32 index) {
        CControlBase* const button = FindControlByName(groups[index].Get(), "ButtonSelection");
        ASSERT_TRUE(FocusControl(*button));
        button->OnAction();
    };
    EXPECT_EQ(shown(), u"World");
    // The cards show World, Rocks, Seas, Winds, so index 2 is Seas.
    pick(2);
    EXPECT_EQ(shown(), u"Seas");
    EXPECT_TRUE(groups[0]->IsCardSelected());
    // The cards now start at Seas and do not wrap around: Seas, Winds and two unused ones. Index 1
    // is therefore Winds, after which no group is left for the second card.
    pick(1);
    EXPECT_EQ(shown(), u"Winds");
    EXPECT_FALSE(groups[1]->GetIsVisible()) << "it is the last one";
    // Unlike the cards, this action goes on from the last group to the first.
    Menus->RunAction("MenuChooseChallenge_OnChangeLeague");
    EXPECT_EQ(shown(), u"World");
    Game->Game.MasterServer = nullptr;
}

TEST_F(MapBrowser, DownloadButtonRequestsTheReplayOfTheSelectedRecord)
{
    const CMwNodRef<CGameControlCard> card = NewCardOfClass(ClassIdOf<CGameControlCardCtnChallengeInfo>,
                                                            { "GridAllOfficialRecords", "ButtonDownloadReplay" });
    card->Id = CMwId("SelectedChallengeCard");
    Menus->FindPage("FramePlayChallenge2")->AddControl(*card);
    auto* const records = FindNamed<CGameControlGridCard>(card.Get(), "GridAllOfficialRecords");
    records->SetCardManager(CMwNodRef<CGameControlCardManager>(new CGameControlCardManager).Get());
    AddMap("a.Map.Kvz", u"Alp");
    Open();
    Pick(u"Alp");
    CGameChallengeScores::SZone world{ .Key = u"World" };
    for (const char* login : { "ann", "bob" }) world.Scores.emplace_back(new CGameHighScore)->Login = login;
    Menus->SelectedChallengeInfo->GeneralOfficialScores = new CGameChallengeScores;
    Menus->SelectedChallengeInfo->GeneralOfficialScores->Zones = { world };
    // The scores were set after Pick() had shown the map, so the card must list its records again
    // before one can be selected.
    static_cast<CGameControlCardCtnChallengeInfo&>(*card).SetLeague(nullptr);
    // The second of "ann" and "bob", whose login is expected below.
    records->SetSelectedIndex(1);
    Frame();
    FindControlByName(card.Get(), "ButtonDownloadReplay")->OnAction();
    EXPECT_EQ(Menus->MenuResult, EMenuResult::FetchReplay);
    EXPECT_EQ(Menus->SelectedName, "bob");
}
