// What the pages of the menus show in the course of an evening: answers come while they are open, maps are driven, and
// titles take turns.
#include "control/entry.h"
#include "control/style/style.h"
#include "control/style/style_sheet.h"
#include "control/text/text_edition.h"
#include "core/text/encode.h"
#include "game/application/online_scores.h"
#include "game/application/profiles/profiles.h"
#include "game/cards/kinds/league.h"
#include "game/cards/kinds/map.h"
#include "game/drovalink/elements/control.h"
#include "game/drovalink/page.h"
#include "game/map/lists/campaign.h"
#include "game/map/lists/map_info_cache.h"
#include "game/menus/load_progress.h"
#include "game/menus/system_overlay.h"
#include "game/profile/chunks/game_scores.h"
#include "game/profile/chunks/interface_settings.h"
#include "game/replays/replay_record.h"
#include "game/resources.h"
#include "game/scores/scores.h"
#include "game/skinned_nod.h"
#include "plug/file/file_img.h"
#include "system/crypto/digest.h"
#include "tests/cards.h"
#include "tests/fixtures.h"
#include "tests/hands.h"
#include "tests/short_race.h"
#include "tests/title_game.h"

#include <gtest/gtest.h>

namespace {

// Both titles of these tests run on this core. It differs from the usual one only in its
// playground module, so whatever map is started in a title, the race is a CShortRace.
class CEveningCore : public CGameDrovaTitleCore {
public:
    CMwNodRef<CGamePlaygroundModule> CreatePlaygroundModule() override { return new CShortRace; }
};

// Ann is online, and plays a title with a campaign of two maps.
struct MenuEvening : testing::Test, STitleGame {
    // Everything here must be in place before the game is opened: the texts of the pages, the maps
    // on the disk, and the answers of Ann's server.
    MenuEvening() : STitleGame(new CEveningCore)
    {
        // FramePlayChallenge2 has to stay the last entry of this text, as TwoTitles goes on with
        // its list of controls. The frames named here are the ones that Furnish looks up and
        // fills.
        Pages += "\nFrameSoloCampaign: Button CardBack, Frame FrameLadderSkillPoints, Frame SubFrameZones\n"
                 "FramePlayChallenge2: Button CardBack";
        for (const char16_t* const name : { u"Cup\\A\\Bay", u"Cup\\A\\Oasis" }) SaveFinishedMap(name);
        // A test that needs other settings replaces this whole answer, so it has to repeat the
        // login and the session as well.
        Ann.Server.Answers["Connect"] = R"(<c><l>ann</l><s>S1</s><nv><i><n>SoloSkillsScores</n><v>1</v></i>
            <i><n>Messenger</n><v>1</v></i></nv><dates><so>20121227100509</so></dates></c>)";
        Account = &Ann;
        // A test that sets its own OnCreate replaces this one and must call Furnish itself.
        // Otherwise the grids stay null.
        OnCreate = [this] { Furnish(); };
    }
    // Closing cannot be left to the base class. Ann is a member of this struct and is destroyed
    // before the base is, while Account still points to her. The campaign is dropped first, while
    // the game is still open.
    ~MenuEvening() override
    {
        Title->GeneratedCampaign = {};
        Close();
    }

    // The controls on a card of a map. TwoTitles uses the same list for its cards of the selected
    // map, and there it looks up GridAllRecords as a grid.
    static constexpr std::initializer_list<const char*> kMapControls = {
        "ButtonSelection", "EntryName",       "EntryPlayerRecord", "EntryPlayerOfficialRecord",
        "EntryAuthorTime", "EntryLeagueName", "EntryComments",     "GridAllRecords"
    };
    // Writes a map that has an author time to the user folder. The name may contain folders:
    // Cup\A\Bay becomes Maps\Cup\A\Bay.Map.Kvz, and the cache of maps then finds it by its
    // stripped name, Bay.
    void SaveFinishedMap(const CFastStringInt& name) const
    {
        const CMwNodRef<CGameCtnChallenge> map = Environment.SaveRaceMap(name);
        // Times are in milliseconds, so this is a minute and a half. It is set before the kind is
        // worked out from the validation, and both before the map is saved.
        map->ChallengeParameters->AuthorTime = 90000;
        map->GetKindFromValidation();
        CSystemArchiveNod::SaveNodToFile(u"Maps\\" + name + u".Map.Kvz", *map,
                                         CSystemEngine::s_Instance->GetUserFolder());
    }
    // Adds the cards, overlays and grids that the game's own files would bring.
    void Furnish()
    {
        const CMwNodRef<CGameResources> resources = new CGameResources;
        resources->GeneralCardManager = new CGameControlCardManager;
        // A grid chooses the card for an item by the name of a data type, so each name gets a
        // template here with just the controls that the tests and the game reach for.
        const auto addCard = [&](const char* name, u32 cardClass, std::initializer_list<const char*> childs) {
            const CMwNodRef<CGameControlDataType> type = new CGameControlDataType;
            type->Name = name;
            type->CardTemplate = NewCardOfClass(cardClass, childs).Get();
            resources->GeneralCardManager->DataTypes.push_back(type);
        };
        for (const char* const name :
             { "ChallengeInfoPicture", "ChallengeInfoPictureEmpty", "ClassicChallengeInfo", "ClassicChallengeInfoDir" })
            addCard(name, ClassIdOf<CGameControlCardCtnChallengeInfo>, kMapControls);
        for (const char* const name : { "Ranking", "SkillRanking", "Record", "Campaign" })
            addCard(name, ClassIdOf<CGameControlCardGeneric>,
                    { "ButtonSelection", "EntryStrInt1", "EntryStrInt2", "EntryStrInt3", "EntryNat1" });
        addCard("ChallengeInfoPictureGetNew", ClassIdOf<CGameControlCardGeneric>, { "ButtonSelection" });
        addCard("League", ClassIdOf<CGameControlCardLeague>, { "ButtonSelection" });
        // MakeLayer puts FrameTips before each tip, so this overlay has the frames FrameTipsSolo
        // and FrameTipsEditor. The tests of the loading screen look for these names.
        resources->ProgressOverlayFid.Set(
            Attach(*MakeLayer("InterfaceRoot", "FrameTips", { "Solo", "Editor" }), u"Progress.Scene2d.Kvz").Nod.Nod());
        resources->SystemOverlayFid.Set(
            Attach(*MakeLayer("FrameSystemOverlay", "FrameToolBar", {}), u"Bars.Scene2d.Kvz").Nod.Nod());
        // The first object of the scene is the root control that MakeLayer has added. The news
        // page needs a container below it.
        auto& bars = static_cast<CControlContainer&>(*resources->SystemOverlayFid.GetOrLoad()->Mobils[0]);
        Add<CControlFrame>(Add<CControlFrame>(bars, "FrameTavokLive"), "FrameDrovalinkPageContainer");
        // The first style stands for the usual logos. The second one is only used when a title
        // brings it as its own.
        resources->StyleDefaultTitleLogos = Logos[0];
        Game->SetResources(resources.Get());

        CControlContainer& solo = *Game->Menus->FindPage("FrameSolo");
        Maps = &Add<CGameControlGridCard>(solo, "GridChallenges");
        // Click looks only at the cells of the page that is shown, so the page must be large
        // enough for the few maps of a folder.
        Maps->TryToSetPageSize(3, 5);
        CControlContainer& rankings = Add<CControlFrame>(solo, "FrameChallengeRankings");
        Add<CGameControlGridCard>(rankings, "GridZones");
        Rankings = &Add<CGameControlGridCard>(rankings, "GridRankings");
        CGameMenuFrame* const campaigns = Game->Menus->FindPage("FrameSoloCampaign");
        // FrameLadderSkillPoints and SubFrameZones come from the text in the constructor. If a
        // name differs there, the lookup yields null and the next step crashes.
        Ladder =
            &Add<CGameControlGridCard>(*FindNamed<CControlFrame>(campaigns, "FrameLadderSkillPoints"), "GridLadder");
        Add<CGameControlGridCard>(*FindNamed<CControlFrame>(campaigns, "SubFrameZones"), "GridZones");
    }
    // Builds a scene with one root control, one frame within it, and in that frame one more for
    // each tip. The root is the first object of the scene, which Furnish relies on.
    CMwNodRef<CScene2d> MakeLayer(const char* root, const char* frame, std::initializer_list<const char*> tips)
    {
        const CMwNodRef<CScene2d> scene = new CScene2d;
        scene->OnCreate();
        const CMwNodRef<CControlFrame> control = CreateControl<CControlFrame>();
        control->Id = CMwId(root);
        scene->AddObject(*control);
        CControlFrame& within = Add<CControlFrame>(*control, frame);
        for (const char* const tip : tips) Add<CControlFrame>(within, CFastString("FrameTips") + tip);
        return scene;
    }
    // The reference stays valid after the local pointer has gone, because the container keeps the
    // control. It ends with the container, at the latest when the game is closed.
    template <class T> static T& Add(CControlContainer& container, const CFastString& name)
    {
        const CMwNodRef<T> control = CreateControl<T>();
        control->Id = CMwId(name);
        container.AddControl(*control);
        return *control;
    }

    // Opens the game and enters the first title. The campaign is made in between: it needs the
    // open game's folders, and the title should have it when it is launched. A failure throws, so
    // the test ends at once, even when Start is called from a helper.
    void Start()
    {
        Open();
        CSystemFids* const maps = CSystemEngine::s_Instance->GetUserFolder()->GetFolderByPath(u"Maps\\Cup\\");
        Title->GeneratedCampaign = CGameCtnCampaign::CreateFromFolder(maps, {}, Title->Id);
        if (!Launch()) throw std::runtime_error(GetState());
        // Looked up only now, as the tests need the very map infos that the running game uses.
        // Before Start, both are null.
        Bay = MapInfoCache().FindByStrippedName(u"Bay");
        Oasis = MapInfoCache().FindByStrippedName(u"Oasis");
    }
    // Finds the card that shows the item and presses its button, as a mouse click would. An item
    // on another page of the grid, or a null item, is a failure. That failure ends only this
    // method, and the caller goes on unless it checks.
    void Click(const CGameControlGridCard& grid, const CMwNod* item)
    {
        for (u32 cell = 0; cell < grid.GetItemsPerPage(); ++cell) {
            CGameControlCard* const card = grid.GetCard(cell);
            if (!card || !item || card->GetDisplayedNod() != item) continue;
            CControlBase* const button = FindControlByName(card, "ButtonSelection");
            // The button takes the focus before it acts, as it does for a player who clicks on it.
            ASSERT_TRUE(button && FocusControl(*button));
            return button->OnAction();
        }
        FAIL() << "it is not there: " << GetState();
    }
    // Offers a file for download. The answer to the request does not hold the file but its address
    // and its SHA-256 in hexadecimal, and the same server then hands out the bytes under the name
    // of the request.
    void Serve(const CFastString& request, const std::string& file)
    {
        const SSha256 checksum = ComputeSha256(file);
        Ann.Server.Files["/" + request] = file;
        Ann.Server.Answers[request] = "<c><d><i><u>" + Ann.Server.Web.GetUrl() + "/" + request + "</u><h>" +
                                      BytesToHex({ reinterpret_cast<const char*>(checksum.data()), checksum.size() }) +
                                      "</h></i></d></c>";
    }
    // Offers the ladder of skill points: the world has 7 players, and the player Two has 500 points.
    void ServeLadder()
    {
        using namespace std::string_literals;
        // The text contains zero bytes, so it needs the suffix s. As a plain literal it would be
        // cut off at the first of them.
        Serve("GetGeneralScores", "\5\0\1\0\0\0\5\0\0\0World\7\0\0\0\0\0\0\0\1\0\0\0\3\0\0\0Two\3\0\0\0two\xF4\1\0\0"s);
    }
    // Puts the second and third text of each row into one string, such as "Two=500 Ann=99 ". It
    // covers the rows of all pages of the grid. An empty result means that the grid has no rows or
    // that it is hidden.
    std::string GetRows(const CGameControlGridCard& grid) const
    {
        std::string rows;
        for (u32 i = 0; grid.GetIsVisible() && i < grid.GetItemCount(); ++i) {
            const auto& row = static_cast<const CControlListItem&>(*grid.GetNodToDisplay(i));
            rows += ToUtf8(row.StrInt2 + u'=' + row.StrInt3 + u' ');
        }
        return rows;
    }
    // Waits until the rows are exactly these, since rankings come from the server some frames
    // later. The space after the last row is part of the comparison.
    bool Shows(const CGameControlGridCard& grid, const char* rows)
    {
        return RunUntil([&] { return GetRows(grid) == rows; });
    }

    // Her server keeps its answers and files when the game is closed, so a restarted game meets
    // the same server.
    SAccount Ann{ u"ann" };
    // The usual style of logos, and that of the title.
    const CMwNodRef<CControlStyle> Logos[2] = { new CControlStyle, new CControlStyle };
    // These point into the pages of the open game and are not owned here. After a close they must
    // not be used until Furnish has set them again.
    CGameControlGridCard *Maps = nullptr, *Rankings = nullptr, *Ladder = nullptr;
    // Set by Start. The tests of TwoTitles do not call it and look maps up by name instead.
    CMwNodRef<CGameCtnChallengeInfo> Bay, Oasis;
};

// There is a second title with its own maps. Whatever the player has done, each page must look as after a fresh start.
struct TwoTitles : MenuEvening {
    // Runs after the constructor of MenuEvening, so it can add to the pages and replace the
    // OnCreate that were set there.
    TwoTitles()
    {
        // Begins with a comma because it continues the line of FramePlayChallenge2. The next line
        // then begins a new page.
        Pages += R"(, Button ButtonOk
            FrameLoadingChallengeInfo: Button CardBack)";
        // Reef lies in the folder from which the second title makes its campaign. Built lies
        // outside the folders of both campaigns, so it is the player's own map in either title.
        for (const char16_t* const name : { u"Regatta\\A\\Reef", u"My Maps\\Built" }) SaveFinishedMap(name);
        Second->Id = CMwId("Sailing");
        Second->Name = u"Sailing";
        Second->RootTitleIdText = "Sailing";
        Second->TitleCoreFid = Attach(*SecondCore, u"Sailing.TitleCore.Kvz");
        // The second title uses the same collection and car as the fixture provides for the first,
        // so one environment is enough for the maps of both.
        Second->CollectionFids.emplace_back(Environment.Chapter->CollectionFid.Get());
        Second->VehicleIdent = Car->Ident;
        // Replaces the hook of MenuEvening, and therefore calls Furnish first. The cards for the
        // selected map are added to the two pages that show a single map in detail.
        OnCreate = [this] {
            Furnish();
            for (const char* const page : { "FramePlayChallenge2", "FrameLoadingChallengeInfo" }) {
                const CMwNodRef<CGameControlCard> card =
                    NewCardOfClass(ClassIdOf<CGameControlCardCtnChallengeInfo>, kMapControls);
                card->Id = CMwId("SelectedChallengeCard");
                FindNamed<CGameControlGridCard>(card.Get(), "GridAllRecords")->TryToSetPageSize(1, 5);
                Game->Menus->FindPage(page)->AddControl(*card);
            }
            // Both the list of the player's maps and the list of maps to edit appear in this grid,
            // so Look can use it for either way.
            Found = &Add<CGameControlGridCard>(*Game->Menus->FindPage("FramePlayChallenge2"), "GridChallenges");
            Found->TryToSetPageSize(3, 5);
        };
    }
    // Leaves while the second title and its core still exist. The destructor of MenuEvening closes
    // once more afterwards, so Close has to bear a second call.
    ~TwoTitles() override { Leave(); }
    // Ends the game but keeps the fixture, the disk and the server, so that the game can be opened
    // again. The references to campaigns and maps go first, or they would carry nodes of the old
    // game into the next one.
    void Leave()
    {
        Second->GeneratedCampaign = Title->GeneratedCampaign = {};
        Bay = Oasis = {};
        Close();
    }
    // Makes the campaign of the title from its own folder, adds a station for the title to the
    // profile, and launches it. The game must be open. It serves for the first title after a start
    // as well as for a change of titles.
    void Enter(CGameDrovaTitle& title)
    {
        CSystemFids* const maps = CSystemEngine::s_Instance->GetUserFolder()->GetFolderByPath(u"Maps\\");
        const bool isFirst = &title == Title.Get();
        title.GeneratedCampaign =
            CGameCtnCampaign::CreateFromFolder(maps->GetFolderByPath(isFirst ? u"Cup\\" : u"Regatta\\"), {}, title.Id);
        // The game learns of the station only by the refresh that follows, and both have to happen
        // before the launch.
        Game->Game.Profile->Get<CGamePlayerProfileChunk_DrovaSphereStations>()->AddOrUpdateStation(7, 0, title.Id, {},
                                                                                                   0);
        Game->RefreshStations();
        if (!STitleProgram::Launch(&title)) throw std::runtime_error(GetState());
        // Set only after a successful launch, since FindOwnMap, Look and ChangeTitle decide by it
        // which title is running.
        Current = &title;
    }
    // Starts the game afresh with what is on the disk and on the server. The title may be
    // *Current, because the titles belong to the fixture and outlive the game.
    void Restart(CGameDrovaTitle& title)
    {
        Leave();
        Open();
        Enter(title);
    }
    CMwNodRef<CGameCtnChallengeInfo> FindMap(const char16_t* name) { return MapInfoCache().FindByStrippedName(name); }
    // The map of the running title's campaign: Bay for the first title and Reef for the second.
    CMwNodRef<CGameCtnChallengeInfo> FindOwnMap() { return FindMap(Current == Title.Get() ? u"Bay" : u"Reef"); }

    // Describes what is seen of a control.
    static void Describe(CControlBase& control, std::string& seen)
    {
        // A card without an item is left out together with its children, as the empty cells of a
        // grid are no content. A hidden control hides its children too.
        const auto* const card = NodAs<CGameControlCard>(&control);
        if (!control.GetIsVisible() || (card && !card->GetDisplayedNod())) return;
        // One line for each control: its name, a star if it is selected, a minus if it is
        // read-only, and its text. A read-only entry with the name of the map Built gives
        // "EntryName-=Built", which TakeTurns searches for.
        seen += control.GetIdName();
        if (control.IsSelected) seen += '*';
        if (control.IsReadOnly) seen += '-';
        if (const auto* const text = NodAs<CControlText>(&control)) seen += '=' + ToUtf8(text->GetText());
        seen += '\n';
        if (!control.IsContainer()) return;
        for (const auto& child : static_cast<CControlContainer&>(control).GetChilds()) Describe(*child, seen);
    }
    // Walks through the pages in a fixed order and returns a description of them all, so that two
    // walks can be compared as text. It begins and ends on the main page. What it clicks on is
    // only marked, and no race is started.
    std::string Look()
    {
        std::string seen;
        const auto look = [&](const char* name) {
            // The frames give the page time to settle, so that two descriptions do not differ
            // merely by the moment at which they were made.
            Frames(20);
            seen += "--- " + std::string(name) + '\n';
            Describe(*Game->Menus->Menus->GetCurrentFrame(), seen);
        };
        Game->Menus->ShowPage(EMenuPage::Main);
        look("main");
        Do("MenuDrovaSphere_OnCardSolo");
        look("solo");
        Game->Menus->RunAction("MenuSolo_SetModeStart");
        look("group");
        // A single click marks the map and shows its details. A second one would start the race,
        // as in DriveCampaign.
        Click(*Maps, FindOwnMap().Get());
        look("map");
        Game->Menus->RunAction("MenuCampaign_OnBack");
        Game->Menus->ShowPage(EMenuPage::Campaigns);
        // The server has points for Ann in Racing only, so she has no row in the ladder of the
        // second title. The wait is needed because the ladder may still be on its way, and the
        // description would then depend on chance.
        const char* const ladder = Current == Title.Get() ? "Two=500 Ann=99 " : "Two=500 ";
        EXPECT_TRUE(Shows(*Ladder, ladder)) << GetRows(*Ladder);
        look("campaigns");
        Game->Menus->RunAction("MenuSolo_OnBack");
        for (const char* const way : { "MenuPlayChallenge_OnMyMaps", "MenuEditors_LoadChallenge" }) {
            Game->Menus->ShowPage(EMenuPage::Main);
            Game->Menus->RunAction(way);
            look(way);
            Click(*Found, FindMap(u"Built").Get());
            look("picked");
            Game->Menus->RunAction("MenuChooseChallenge_OnBack");
        }
        Game->Menus->ShowPage(EMenuPage::Main);
        look("main");
        return seen;
    }
    // Waits until neither a race nor an editor is open and the menus are on the screen. The steps
    // of a test may end earlier than that, so the next one must not begin before this holds.
    bool IsBack()
    {
        return RunUntil([&] { return !Game->CurrentPlayground && !Game->Editor && Game->Menus->Menus->IsDisplayed; });
    }

    // Takes the way of a player through the solo page. The first click marks the map, and the
    // second one, on the map now marked, starts it.
    void DriveCampaign()
    {
        Do("MenuDrovaSphere_OnCardSolo");
        Game->Menus->RunAction("MenuSolo_SetModeStart");
        const auto map = FindOwnMap();
        Click(*Maps, map.Get());
        Frames(5);
        Click(*Maps, map.Get());
        ASSERT_TRUE(Drive()) << GetState();
    }
    void DriveBuilt()
    {
        ChooseMap(FindMap(u"Built"));
        ASSERT_TRUE(Drive()) << GetState();
    }
    // Changes the map in the editor, saves it under its old name and asks to leave. Leaving takes
    // more frames, for which the caller waits with IsBack.
    void EditBuilt()
    {
        // The page from which a map is chosen decides what happens to it. From this one it opens
        // in the editor, and from the page of the hot seat, in TakeTurns, it begins a game in
        // turns.
        Game->Menus->CurrentPage = EMenuPage::Editors;
        ChooseMap(FindMap(u"Built"));
        ASSERT_TRUE(RunUntil([&] { return IsIn(CGameSwitcher::EMode::Editor); })) << GetState();
        Frames(10);
        // The text is a new one each time, "Step 1" and then "Step 2", so each save really changes
        // the map and the pages have a new comment to show.
        Game->GetChallenge()->Comments = u"Step " + Widen(std::to_string(++m_Edits));
        ASSERT_TRUE(SaveMap(u"Built")) << GetState();
        static_cast<CGameCtnEditorCommon&>(*Game->Editor.Nod()).Press(EMapAction::Menu);
    }
    // Two players share the computer and drive one round each. Before a turn, a message with the
    // player's name has to be confirmed.
    void TakeTurns()
    {
        CGamePlayerProfile& ann = *Game->Game.Profile;
        // The profile is created only if it is missing, because it stays on the disk.
        if (!FindPlayerProfile(*Game, "bob")) CreatePlayerProfile(*Game, u"Bob");
        ann.HotSeat.Players = { "ann", "bob" };
        ann.HotSeat.Mode = 1;
        ann.HotSeat.Rounds = 1;
        Game->Menus->CurrentPage = EMenuPage::HotSeat;
        ChooseMap(FindMap(u"Built"));
        std::string loading;
        for (const char* const name : { "Ann", "Bob" }) {
            ASSERT_TRUE(RunUntil([&] {
                // The loading page is gone when the message appears, so it is described during the
                // wait. Only the first sight of it is kept.
                if (GetPage() == "FrameLoadingChallengeInfo" && loading.empty())
                    Describe(*Game->Menus->Menus->GetCurrentFrame(), loading);
                return GetDialog() == "FrameMessage" && GetMessage() == name;
            })) << GetState();
            Answer(Game->BasicDialogs->Dialogs, "ButtonOk");
            Frames(5);
            Key(SDL_SCANCODE_UP, true);
            // The key is held for long enough that the turn comes to its end, after which the
            // message for the next player can appear.
            Frames(600);
            Key(SDL_SCANCODE_UP, false);
        }
        EXPECT_NE(loading.find("EntryName-=Built"), std::string::npos) << loading;
    }
    // The answer stays on the server, so the game finds the same letter there after a restart. The
    // frames give the running game time to ask for it.
    void ReadLetters()
    {
        Ann.Server.Answers["GetBuddies"] = "<c><mail><i><f>joe</f><s>Hi</s><t>There</t><q>5</q></i></mail></c>";
        Frames(500);
    }
    // Goes to the other title without closing the game. Anything that the pages keep from the
    // first title would then show up in Look.
    void ChangeTitle()
    {
        Choose(EMenuResult::LeaveTitle);
        Enter(Current == Title.Get() ? *Second : *Title);
    }
    // Look returns a text, so it does not fit into the table of steps. This one does, and drops
    // the text.
    void Visit() { Look(); }

    const CMwNodRef<CGameDrovaTitle> Second = new CGameDrovaTitle;
    const CMwNodRef<CGameDrovaTitleCore> SecondCore = new CEveningCore;
    // The title that was launched last, or null before the first call of Enter.
    CGameDrovaTitle* Current = nullptr;
    CGameControlGridCard* Found = nullptr;

private:
    // Counts the edits of the whole test, over restarts too, so that no comment is repeated.
    int m_Edits = 0;
};

} // namespace

// After each part, the pages of the game that has been running are compared with those of a game
// started afresh on the same disk and server. What differs is something that a page has kept, or
// has failed to bring up to date.
TEST_F(TwoTitles, PagesLookTheSameAfterARestart)
{
    ServeLadder();
    Ann.Server.Answers["GetPlayerScores"] = "<c><c><i><c>Racing</c><v>99</v></i></c></c>";
    using FStep = void (TwoTitles::*)();
    // The parts build on one another. The first one runs in the first title, the second changes to
    // the other and stays there, and the third goes back, over once more and back again, so it
    // ends in the first title.
    const std::vector<FStep> parts[] = {
        { &TwoTitles::DriveCampaign, &TwoTitles::DriveBuilt, &TwoTitles::TakeTurns, &TwoTitles::EditBuilt,
          &TwoTitles::ReadLetters },
        { &TwoTitles::ChangeTitle, &TwoTitles::DriveCampaign, &TwoTitles::EditBuilt },
        { &TwoTitles::ChangeTitle, &TwoTitles::Visit, &TwoTitles::ChangeTitle, &TwoTitles::Visit,
          &TwoTitles::ChangeTitle },
    };
    Open();
    Enter(*Title);
    Look(); // the player has seen all pages before the first step
    for (const auto& part : parts) {
        for (const FStep step : part) {
            (this->*step)();
            // An ASSERT within a step only leaves that step, so the test has to ask whether one
            // has failed.
            if (HasFatalFailure()) return;
            ASSERT_TRUE(IsBack()) << GetState();
        }
        // Taken before the restart, which destroys the pages.
        const std::string seen = Look();
        Restart(*Current);
        EXPECT_EQ(seen, Look()) << ToUtf8(Current->Name);
    }
}

// The player adds a map to "My Campaign" and drives it there. The next day, the map and its medal are still there.
TEST_F(TwoTitles, OwnCampaignKeepsItsMapsAndMedals)
{
    CGameControlGridCard* campaigns = nullptr;
    // The present hook is copied into the new one before it is replaced. If the new one called
    // OnCreate instead, it would call itself without end. The pointer to the grid is captured by
    // reference, so it is right again after the restart.
    OnCreate = [&, furnish = OnCreate] {
        furnish();
        campaigns = &Add<CGameControlGridCard>(*Game->Menus->FindPage("FrameSoloCampaign"), "GridCampaigns");
    };
    Open();
    Enter(*Title);
    const auto open = [&] {
        Game->Menus->ShowPage(EMenuPage::Campaigns);
        // The player's own campaign is the last one in the list.
        Click(*campaigns, campaigns->GetNodToDisplay(campaigns->GetItemCount() - 1));
        Do("MenuSolo_SetModeEasy");
    };
    open();
    // The first round cancels the choice of a map and the second one confirms it. Both must lead
    // back to the solo page, and after the cancelled one, the first cell must still offer to add a
    // map.
    for (const char* const way : { "MenuChooseChallenge_OnBack", "MenuChooseChallenge_OnOk" }) {
        Click(*Maps, Maps->GetNodToDisplay(0));
        ASSERT_EQ(GetPage(), "FramePlayChallenge2");
        WriteMember(*Game->Menus, "MenuChooseChallenge_Flatten", true);
        Click(*Found, FindMap(u"Built").Get());
        Do(way);
        ASSERT_EQ(GetPage(), "FrameSolo");
    }
    // The first click marks the map and the second starts it, with some frames before each.
    for (int click = 0; click < 2; ++click) Frames(5), Click(*Maps, FindMap(u"Built").Get());
    ASSERT_TRUE(Drive()) << GetState();
    ASSERT_TRUE(IsBack()) << GetState();
    EXPECT_EQ(Game->CurrentCampaign->NbGoldMedals, 1u);

    Restart(*Title);
    open();
    EXPECT_EQ(Game->CurrentCampaign->NbGoldMedals, 1u);
    Click(*Maps, FindMap(u"Built").Get());
    // Reads the profile as it is on the disk, not as the game has it in memory. The removal of the
    // map has to reach the file at once, without waiting for the game to be closed.
    const auto readProfile = [this] { return Environment.Files.Disk.Read("user/Config/ann.Profile.Kvz"); };
    const std::string before = readProfile();
    // The added map has taken the first cell, so this is its card. The removal asks for
    // confirmation first.
    static_cast<CGameControlCardCtnChallengeInfo*>(Maps->GetCard(0))->RemoveHook();
    Answer(Game->BasicDialogs->Dialogs, "ButtonYes");
    EXPECT_EQ(Game->CurrentCampaign->NbGoldMedals, 0u);
    EXPECT_TRUE(readProfile() != before) << "otherwise, the map would be back after a crash";
}

TEST_F(MenuEvening, RecordsComeToTheMapThatIsMarked)
{
    // The answer names the map by its id, which is known only after the start.
    Start();
    Ann.Server.Answers["GetChallengesScoresAndPlayerRecords"] =
        "<c><m><i><u>" + CFastString(Bay->MapIdent.Id.GetText()) +
        "</u><z><i><k>World</k><c>5</c><h><i><n>Two</n><t>1000</t></i></h></i></z></i></m></c>";
    Do("MenuDrovaSphere_OnCardSolo");
    Game->Menus->RunAction("MenuSolo_SetModeStart");
    Click(*Maps, Bay.Get());
    // No frame has run since the click, so the answer cannot have come yet. The list must be empty
    // at first and fill up while the page stays open.
    EXPECT_EQ(GetRows(*Rankings), "");
    // The record of 1000 milliseconds is shown as 0:01.00.
    EXPECT_TRUE(Shows(*Rankings, "Two=0:01.00 ")) << GetRows(*Rankings);
    EXPECT_TRUE(Bay->Selected) << "and it stays the marked one";
}

// The player clicks on a record, on the page of the campaign and then over a race, and gets the replay of the record.
TEST_F(MenuEvening, AClickOnARecordFetchesItsReplay)
{
    // Needed for the second half of the test, in which the rankings are opened from the menu of a
    // race. The dialogs have to be described before the game is opened.
    Dialogs += "\nFrameDialogInGameMenu: Button ButtonResume\nFrameDialogChallengeRankings: Button ButtonOk";
    CGameControlGridCard* overRace = nullptr;
    OnCreate = [&] {
        Furnish();
        CControlContainer& dialog = *Game->Menus->FindDialog("FrameDialogChallengeRankings");
        Add<CGameControlGridCard>(dialog, "GridZones");
        overRace = &Add<CGameControlGridCard>(dialog, "GridRankings");
    };
    const CMwNodRef<CGameCtnGhost> ghost = new CGameCtnGhost;
    // The same time as in the record that the server lists below.
    ghost->Result.RaceTime = 1000;
    const std::vector<u8> file = SaveFile(*ghost);
    Serve("GetReplay", { file.begin(), file.end() });
    Start();
    const CFastString uid = Bay->MapIdent.Id.GetText();
    // Unlike a record that is only shown, this one needs the login of its player, because the
    // request for the replay names it.
    Ann.Server.Answers["GetChallengesScoresAndPlayerRecords"] =
        "<c><m><i><u>" + uid +
        "</u><z><i><k>World</k><c>5</c><h><i><n>Two</n><l>two</l><t>1000</t></i></h></i></z></i></m></c>";
    // Waits for the record, clicks on it, and checks both the message to the player and the
    // request to the server. It leaves the message closed, so it can be used several times.
    const auto fetch = [&](const CGameControlGridCard& rankings) {
        ASSERT_TRUE(Shows(rankings, "Two=0:01.00 ")) << GetRows(rankings);
        // Forgets the earlier requests, so that the GetReplay found below must come from this
        // click.
        Ann.Server.TakeRequests();
        Click(rankings, rankings.GetNodToDisplay(0));
        EXPECT_TRUE(RunUntil([&] {
            // From the second time on, the replay is already on the disk and the game may ask
            // before it replaces it. The question is answered within the wait, because it need not
            // come.
            if (GetDialog() == "FrameAskYesNo") Answer(Game->BasicDialogs->Dialogs, "ButtonYes"); // to overwrite it
            return GetMessage().starts_with("A new replay was successfully downloaded.");
        })) << GetState();
        Answer(Game->BasicDialogs->Dialogs, "ButtonOk");
        const auto requests = Ann.Server.TakeRequests();
        const auto asked = std::ranges::find(requests, "GetReplay", &CStandInMasterServer::SReceivedRequest::Name);
        ASSERT_NE(asked, requests.end());
        EXPECT_NE(asked->Body.find("<uid>" + uid + "</uid><l>two</l>"), std::string::npos) << asked->Body;
    };
    Do("MenuDrovaSphere_OnCardSolo");
    Game->Menus->RunAction("MenuSolo_SetModeStart");
    Click(*Maps, Bay.Get());
    fetch(*Rankings);
    ASSERT_TRUE(RunUntil([&] { return GetPage() == "FrameSolo"; })) << GetState();
    fetch(*Rankings); // the map is still marked
    ASSERT_TRUE(RunUntil([&] { return GetPage() == "FrameSolo"; })) << GetState();
    Frames(5);
    // The map is still marked, so a single click starts the race.
    Click(*Maps, Bay.Get());
    ASSERT_TRUE(RunUntil([&] { return IsIn(CGameSwitcher::EMode::Playground); })) << GetState();
    Press(SDL_SCANCODE_ESCAPE);
    Do("DialogInGameMenu_OnTrackRankings");
    fetch(*overRace);
    EXPECT_TRUE(Drive()) << "the race goes on: " << GetState();
}

// Ann lives in a zone of a zone, and is number 4,000 of 5,000 on Bay. With four medals she is the 8th in the campaign.
TEST_F(MenuEvening, MenusAndRaceSummaryAgreeOnTheRanks)
{
    Dialogs += "\nFrameDialogReward: Label LabelScore, Label LabelRankInc, Frame FrameRanking";
    Ann.Server.Answers["GetOnlineProfile"] = "<c><z>World|Europe|France</z></c>";
    // Replaces the usual answer to switch on the rankings by medals as well.
    Ann.Server.Answers["Connect"] = R"(<c><l>ann</l><s>S1</s><nv><i><n>SoloSkillsScores</n><v>1</v></i>
        <i><n>SoloMedalsScores</n><v>1</v></i></nv><dates><so>20121227100509</so></dates></c>)";
    Ann.Server.Answers["GetPlayerScores"] = "<c/>";
    CGameControlGridCard* strip = nullptr;
    OnCreate = [&] {
        Furnish();
        // This strip on the solo page is a grid of its own. The list of records for the marked
        // map, in Rankings, has the same name but lies in another frame.
        strip = &Add<CGameControlGridCard>(Add<CControlFrame>(*Game->Menus->FindPage("FrameSolo"), "FrameScoresMedals"),
                                           "GridRankings");
    };
    Start();
    const auto open = [&] {
        Game->Menus->ShowPage(EMenuPage::Main);
        Do("MenuDrovaSphere_OnCardSolo");
    };
    open();
    // The server has no answer to GetCampaignScores yet, so the request fails in this time. That
    // is why letPass has to clear the time of the failure before the game asks again.
    Frames(300);
    EXPECT_EQ(GetRows(*strip), "") << "no ranking has come";

    // Gives the four bytes of a number as they lie in memory. The value must be four bytes wide,
    // which is why the calls below write 3u and 0.f.
    const auto number = [](auto value) { return std::string(reinterpret_cast<const char*>(&value), 4); };
    // The length is given because the second byte is zero and would otherwise end the text.
    std::string file = std::string("\x08\0", 2) + number(3u);
    // Each zone gets the same two pairs: 0 points with place 12, and 4 points with place 8. So Ann
    // is 12th before the race and 8th with her four medals, and the summary has to show 12 - 8 = 4
    // places gained.
    for (const std::string zone : { "World", "World|Europe", "World|Europe|France" })
        file += number(u32(zone.size())) + zone + number(5000u) + number(1u) + number(6u) + number(2u) + number(0.f) +
                number(12u) + number(4.f) + number(8u) + number(0u);
    Serve("GetCampaignScores", file);
    std::string best;
    // Ten players share a name but have logins of their own. With a time of 10 they are all ahead
    // of Ann, so her row comes after theirs.
    for (int i = 0; i < 10; ++i) best += "<i><n>Two</n><l>two" + std::to_string(i) + "</l><t>10</t></i>";
    Ann.Server.Answers["GetChallengesScoresAndPlayerRecords"] =
        "<c><m><i><u>" + CFastString(Bay->MapIdent.Id.GetText()) + "</u><z><i><k>World</k><c>5000</c><h>" + best +
        "</h></i></z><r><r>100000</r><c>1</c><c2>4000</c2></r></i></m></c>";
    // Lets the game ask again for rankings that have not come, and for the records of Bay, as if an hour had passed.
    const auto letPass = [&] {
        CGameCampaignsScoresManager& scores = *Game->Scores->CampaignsScoresManager;
        for (SGameZoneScores& zone : scores.GetCampaign(Title->Id).List.Zones) zone.Fetch.FailureTime = 0;
        Bay->GeneralOfficialScores->FetchDate = {};
        Bay->GeneralOfficialScores->FailureTime = 0;
    };
    // Opens the solo page with fresh answers and compares the places there with the one in the
    // list of records for Bay. It can be called repeatedly, as it starts from the main page.
    const auto expectPlaces = [&](const char* place) {
        letPass();
        open();
        // For the place 8th this is "5 000 Players=8th ". The thousands are set apart by a space.
        const std::string row = std::string("5 000 Players=") + place + ' ';
        // The strip has a row for each of the three zones, and slides in a circle: the last row is the first again.
        EXPECT_TRUE(Shows(*strip, (row + row + row + row).c_str())) << GetRows(*strip);
        Game->Menus->RunAction("MenuSolo_SetModeStart");
        Click(*Maps, Bay.Get());
        const auto isLast = [&] { return GetRows(*Rankings).find("Ann=") != std::string::npos; };
        ASSERT_TRUE(RunUntil(isLast)) << GetRows(*Rankings);
        // Ann is not among the ten best, so her own row is added as the last one.
        const CMwNodRef<CMwNod> own = Rankings->GetNodToDisplay(Rankings->GetItemCount() - 1);
        // The place 4000, written as 4 000, with $08f before it and $z after it.
        EXPECT_EQ(static_cast<const CControlListItem&>(*own).StrInt1, u"$08f4 000$z");
        EXPECT_EQ(Bay->OfficialSecondRankCount, 4000u);
        EXPECT_EQ(Game->Game.Profile->GameScores->SoloRecord->Value.Current, 1u);
    };
    // The request made before the file was served has failed, and without this the game would not
    // ask again so soon.
    letPass();
    open();
    EXPECT_TRUE(RunUntil([&] { return GetRows(*strip).find("12th") != std::string::npos; })) << GetRows(*strip);
    Game->Menus->RunAction("MenuSolo_SetModeStart");
    Click(*Maps, Bay.Get());
    Frames(5);
    Click(*Maps, Bay.Get());
    ASSERT_TRUE(RunUntil([&] { return IsIn(CGameSwitcher::EMode::Playground); })) << GetState();
    Frames(5);
    // The key is held until the summary of the race appears, and is then released so that it does
    // not act on what follows.
    Key(SDL_SCANCODE_UP, true);
    EXPECT_TRUE(RunUntil([&] { return Game->Menus->Dialogs->IsDisplayed; })) << GetState();
    Key(SDL_SCANCODE_UP, false);
    const auto* const gain = FindNamed<CControlLabel>(Game->Menus->Dialogs->GetCurrentFrame(), "LabelRankInc");
    ASSERT_TRUE(gain);
    // The label may take some frames to reach its final text, so the test waits for it.
    EXPECT_TRUE(RunUntil([&] { return gain->GetText() == u"+4"; })) << ToUtf8(gain->GetText());
    Do("DialogEndRaceSummary_OnReplay");
    ASSERT_TRUE(RunUntil([&] { return Game->Menus->Menus->IsDisplayed; })) << GetState();
    // The gain must be counted once only. If it were added again to answers that already contain
    // it, the place would change from one round to the next.
    for (int hour = 0; hour < 3; ++hour) expectPlaces("8th");
}

TEST_F(MenuEvening, OpeningTheSoloPageRequestsTheSkillScoreScript)
{
    // The date in sk tells the game that there are scores for skill points.
    Ann.Server.Answers["GetTitlePlayerInfos"] = "<c><dates><sk>20121227100509</sk></dates></c>";
    Start();
    // Drops what the game has asked for during the start, so only requests made by the page count.
    Ann.Server.TakeRequests();
    Do("MenuDrovaSphere_OnCardSolo");
    std::vector<std::string> asked;
    EXPECT_TRUE(RunUntil([&] {
        // Each call empties the server's list, so the names are gathered here over all frames.
        std::ranges::copy(Ann.Server.TakeRequestNames(), std::back_inserter(asked));
        return std::ranges::count(asked, "GetSkillScoreScript") == 1;
    })) << GetState();
}

TEST_F(MenuEvening, RankingsComeToTheListOfCampaigns)
{
    ServeLadder();
    Ann.Server.Answers["GetPlayerScores"] = "<c><c><i><c>Racing</c><v>99</v></i></c></c>";
    Start();
    Game->Menus->ShowPage(EMenuPage::Campaigns);
    EXPECT_TRUE(Shows(*Ladder, "Two=500 Ann=99 ")) << GetRows(*Ladder);
    // The rankings are still known, as if another player had fetched them. Only the player's own points have to come
    // again.
    Game->Menus->CleanAllPages();
    // Without the record, the game has to ask for Ann's points again, although the rankings of the
    // others are still there.
    Game->Game.Profile->GameScores->SoloRecord = {};
    // One point less than before, so that the new answer can be told from the old one in the row.
    Ann.Server.Answers["GetPlayerScores"] = "<c><c><i><c>Racing</c><v>98</v></i></c></c>";
    Game->Menus->ShowPage(EMenuPage::Campaigns);
    EXPECT_TRUE(Shows(*Ladder, "Two=500 Ann=98 ")) << GetRows(*Ladder);
}

TEST_F(MenuEvening, ANewMessageOpensTheToolBar)
{
    Start();
    // The round without a letter comes first, because the bar is still closed then. In that round
    // the wait must run out.
    for (const std::string letter : { "", "<i><f>joe</f><s>Hi</s><t>There</t><q>5</q></i>" }) {
        // The mail comes along with the answer to a request for records, so a message needs no
        // request of its own.
        Ann.Server.Answers["GetChallengesScoresAndPlayerRecords"] = "<c><m/><mail>" + letter + "</mail></c>";
        // Each round asks for another map, so the second request does not meet records that are
        // already there.
        Game->Scores->AddMapRecordsRequest(letter.empty() ? *Oasis : *Bay);
        EXPECT_EQ(RunUntil([&] { return Game->SystemOverlay->IsToolBarActive(); }, 1000), !letter.empty())
            << GetState();
    }
}

// For the first maps that a player loads, the loading screen shows advice for the kind of game.
TEST_F(MenuEvening, TheLoadingScreenShowsTipsForTheKindOfGame)
{
    Start();
    // The root that Furnish has made for the loading screen. The frames of the tips keep their
    // state after loading, so they can be checked when the race is over.
    auto* const root = static_cast<CControlBase*>(Game->LoadProgress->Overlay->GetInterfaceRoot());
    for (const CMwNodRef<CGameCtnChallengeInfo>& map : { Bay, Oasis }) {
        ChooseMap(map);
        ASSERT_TRUE(Drive()) << GetState();
        EXPECT_TRUE(FindControlByName(root, "FrameTipsSolo")->GetIsVisible());
        EXPECT_FALSE(FindControlByName(root, "FrameTipsEditor")->GetIsVisible());
    }
}

// Without advice, the loading screen shows pages of this computer in turn. The pages stay when the master server ends
// the session.
TEST_F(MenuEvening, TheLoadingScreenShowsPagesAfterTheSessionHasEnded)
{
    for (const char* const number : { "1", "2" })
        Environment.Files.Disk.Write(CFastString("user/Media/Drovalinks/loadscreens/loadscreen") + number + ".xml",
                                     "<drovalink version='1'><label text='Brake'/></drovalink>");
    // With the buddies switched on, the game asks for them again and again. The test later uses
    // one of these requests to end the session.
    Ann.Server.Answers["Connect"] = R"(<c><l>ann</l><s>S1</s><nv><i><n>Buddies</n><v>1</v></i>
        <i><n>BuddiesPeriod</n><v>1</v></i></nv></c>)";
    Ann.Server.Answers["GetOnlineProfile"] = "<c><b><i><l>joe</l></i></b></c>";
    Start();
    auto& root = *static_cast<CControlContainer*>(Game->LoadProgress->Overlay->GetInterfaceRoot());
    auto& advice = *FindNamed<CControlContainer>(&root, "FrameTips");
    // Takes away the advice for this kind of game, so that the loading screen turns to its pages.
    // They need the container that is added next.
    advice.RemoveControl(*FindControlByName(&advice, "FrameTipsSolo"));
    Add<CControlFrame>(root, "FrameDrovalinkPageContainer");
    // A reference, so it shows the present value after each race. It is the number of the page
    // that comes next: 2 after the first page and 3 after the second.
    const u32& next = Game->Game.Profile->GetInterfaceSettings().DynamicLoadScreenIndex;
    ChooseMap(Bay);
    ASSERT_TRUE(Drive()) << GetState();
    EXPECT_EQ(next, 2u) << "the first page was shown";

    // From now on, the next request for buddies gets an error instead of an answer, and the game
    // has to tell the player that the session is over.
    Ann.Server.Answers["GetBuddies"] = "<e><v>8</v><m>Wrong password</m></e>";
    Game->Menus->ShowPage(EMenuPage::Main);
    ASSERT_TRUE(RunUntil([&] { return GetDialog() == "FrameMessage"; })) << GetState();
    EXPECT_EQ(GetMessage(), "You are not connected to an online account.\nWrong password");
    Answer(Game->BasicDialogs->Dialogs, "ButtonOk");
    ChooseMap(Oasis);
    ASSERT_TRUE(Drive()) << GetState();
    EXPECT_EQ(next, 3u) << "the second page was shown";
}

// The news may be on the screen while the player types a password. The script of the news page must not hear the
// password.
TEST_F(MenuEvening, TheNewsPageGetsNoKeysOfAPassword)
{
    Dialogs += "\nFrameDialogConnect: Entry EntryPassword, Button ButtonConnect";
    // The script adds the character of each key event and a space to the label, so the label shows
    // what the page has heard. The operator is written with &lt; and &gt; because the script is
    // part of an XML text.
    Ann.Server.Files["/news"] =
        "<drovalink version='1'><label id='out'/><script>main() { declare Out &lt;=&gt; "
        "(Page.GetFirstChild(\"out\") as CYvLabel); while (True) { foreach (Event, PendingEvents) "
        "Out.Value = Out.Value ^ Event.CharPressed ^ \" \"; yield; } }</script></drovalink>";
    // This address is for the time before a profile is chosen, so the news can be there while the
    // password is asked for.
    Ann.Server.Answers["GetConnectionAndGameParams"] =
        "<c><nv><i><n>TavokLiveFrameBeforeProfile</n><t>" + Ann.Server.Web.GetUrl() + "/news</t></i></nv></c>";
    OnCreate = [this] {
        Furnish();
        // With a password on the command line, the game would not ask for one.
        std::erase_if(Game->CommandLine.Options,
                      [](const auto& option) { return option.NameWithSlashOrFile == "/password"; });
    };
    bool isTyped = false;
    // The test itself runs in this hook, in the middle of Open, because the dialog is only there
    // during the start. The hook does nothing for other dialogs.
    OnStart = [&] {
        const CMwNodRef<CGameMenu> dialogs = Game->Menus->Dialogs;
        if (isTyped || !dialogs->GetCurrentFrame() || dialogs->GetCurrentFrame()->GetIdName() != "FrameDialogConnect")
            return;
        // Set before the frames below are run, so that a further call of the hook returns at once.
        isTyped = true;
        const auto getNews = [&] { return Game->SystemOverlay->GetTavokLiveSubPage(); };
        ASSERT_TRUE(RunUntil(getNews, 3000)) << GetState();
        Frames(20);
        // Reads the label of the news page, that is, all that the script has heard so far.
        const auto getHeard = [&] {
            CFastStringInt text;
            getNews()->GetFirstChild("out")->GetMemberText("Value", &text);
            return ToUtf8(text);
        };
        const auto typeKeys = [&] {
            for (const SDL_Scancode key : { SDL_SCANCODE_T, SDL_SCANCODE_U, SDL_SCANCODE_L }) Press(key);
        };
        const auto focus = [&](const char* control) {
            ASSERT_TRUE(FocusControl(*FindControlByName(dialogs->GetCurrentFrame(), control)));
        };
        typeKeys(); // although the player has to press Return first, to edit the entry on which the dialog begins
        EXPECT_EQ(getHeard(), "");
        // A check of the check: with the focus on a button, a key must reach the script. Otherwise
        // an empty label would prove nothing.
        focus("ButtonConnect");
        Press(SDL_SCANCODE_F9);
        const std::string heard = getHeard();
        EXPECT_NE(heard, "") << "it hears other keys";
        // From here on, neither the keys, nor the typed text, nor Return may add anything to the
        // label.
        focus("EntryPassword");
        typeKeys();
        SHands<STitleGame>::Type("tulips");
        Press(SDL_SCANCODE_RETURN);
        EXPECT_EQ(getHeard(), heard);
        // Closes the dialog, so that Open can come to its end.
        Answer(dialogs, "ButtonConnect");
    };
    Open();
    // Without this, the test would pass even if the dialog had never appeared.
    EXPECT_TRUE(isTyped);
}

// The news may have an entry, which the player leaves half typed. The keys then go to what has come up since.
TEST_F(MenuEvening, ADialogAndARaceTakeTheKeysFromTheNews)
{
    Dialogs += "\nFrameDialogConnect: Entry EntryPassword";
    Ann.Server.Files["/news"] = "<drovalink version='1'><entry id='name'/></drovalink>";
    Ann.Server.Answers["Connect"] =
        "<c><l>ann</l><s>S1</s><nv><i><n>TavokLiveFrame</n><t>" + Ann.Server.Web.GetUrl() + "/news</t></i></nv></c>";
    Start();
    const auto getNews = [&] { return Game->SystemOverlay->GetTavokLiveSubPage(); };
    ASSERT_TRUE(RunUntil(getNews)) << GetState();
    auto& entry = static_cast<CControlEntry&>(*getNews()->GetFirstChild("name")->Control);
    // Clicks on the entry of the news and types into it. The first round only places the entry
    // under the pointer, and the clicks of the next two rounds then hit it. The control is put
    // there again after each frame, so the next click finds it too.
    const auto clickAndType = [&](const char* text) {
        SHands<STitleGame>::Move({ 0.5f, 0.5f });
        for (const bool isThere : { false, true, true }) {
            if (isThere) SHands<STitleGame>::Click();
            Frame();
            // Stands in for the renderer, which finds the control under the pointer.
            CHmsPicker::SPick& pick = CSceneEngine::FindPickerManager()->Picker->Result;
            pick.Corpus = entry.Item->GetCorpora()[0];
            pick.Tree = entry.GetDisplayTree();
        }
        SHands<STitleGame>::Type(text);
        Frames(3);
        // The entry must still be in use, or the test would not show that something else takes the
        // keys away from it.
        ASSERT_TRUE(entry.GetEdition());
    };

    clickAndType("An");
    CGameMenuFrame* const dialog = Game->Menus->FindDialog("FrameDialogConnect");
    const auto answer = Game->Menus->ShowDialog(dialog);
    Frames(3);
    // Return begins the editing of the password, on which the dialog has its focus.
    Press(SDL_SCANCODE_RETURN);
    SHands<STitleGame>::Type("tulips");
    Frames(3);
    const auto& password = *FindNamed<CControlEntry>(dialog, "EntryPassword");
    ASSERT_TRUE(password.GetEdition());
    // The whole word has to arrive here, with no letter lost to the entry of the news.
    EXPECT_EQ(password.GetEdition()->GetText(), u"tulips");
    Game->CloseMenusDialogs();

    // Completes the name: the entry had An, and now has Ann.
    clickAndType("n");
    ChooseMap(Bay);
    ASSERT_TRUE(RunUntil([&] { return IsIn(CGameSwitcher::EMode::Playground); })) << GetState();
    SHands<STitleGame>::Type("tulips");
    Frames(3);
    // What was typed during the race has not reached the entry, and what was typed before is not
    // lost.
    EXPECT_EQ(entry.String, u"Ann");
    clickAndType("a");
    Press(SDL_SCANCODE_ESCAPE); // ends the typing, and not the race
    EXPECT_TRUE(Drive()) << GetState();
}

// The player has followed a link to a site that does not answer, and then begins a race.
TEST_F(MenuEvening, APageThatCannotBeLoadedDoesNotDisturbARace)
{
    Pages += "\nFrameMenuCustom: Frame FrameDrovalinkPageContainer";
    Environment.Files.Disk.Write("user/Media/Drovalinks/Home.xml", "<drovalink/>");
    Start();
    // This server accepts the request but stays silent, so the page is neither loaded nor refused
    // for as long as the server lives.
    auto site = std::make_unique<CScriptedWebServer>(
        [](const std::string&) { return std::string(CScriptedWebServer::kSilence); });
    // The page on the disk is shown first, so the player is on a working page when following the
    // link.
    for (const CFastString& url : { CFastString("file://Media/Drovalinks/Home.xml"), site->GetUrl() + "/page.xml" }) {
        static_cast<CGameCtnMenusDrovaSphere&>(*Game->Menus).ShowDrovalinkPage(kPageOfTitle, Widen(url));
        Frames(20);
    }
    EXPECT_EQ(GetDialog(), "FrameThrobber");
    ChooseMap(Bay);
    ASSERT_TRUE(RunUntil([&] { return IsIn(CGameSwitcher::EMode::Playground); })) << GetState();
    // With the server gone, the load fails at last, in the middle of the race. No dialog may come
    // up for it.
    site = nullptr;
    EXPECT_FALSE(RunUntil([&] { return Game->BasicDialogs->IsDialogShown(); }, 200)) << GetState();
}

// The pack editor waits for its own buttons, so no other page may cover them.
TEST_F(MenuEvening, ALinkWaitsUntilThePackEditorIsLeft)
{
    Pages += "\nFrameCreatePack: Button CardBack";
    Ann.Server.Answers["GetCreditedPackages"] = "<c/>";
    Open();
    Choose(EMenuResult::EditPacks);
    ASSERT_TRUE(RunUntil([&] { return GetPage() == "FrameCreatePack" && GetDialog().empty(); })) << GetState();
    // A link that cannot be carried out is enough here, because its message shows when the game
    // has turned to it.
    Game->LinkHandler->SetCmdLineUrl("#score=a:b:1:1"); // this link names no title
    Frames(50);
    EXPECT_EQ(GetPage(), "FrameCreatePack");
    // Leaving the editor is what lets the waiting link go on, and the message about the missing
    // title is the sign of it.
    Answer(Game->Menus->Menus, "CardBack");
    EXPECT_TRUE(RunUntil([&] { return GetMessage() == "Could not determine the title to use."; })) << GetState();
}

// The logos of a title go when the player leaves the title. The changes that the title's campaign has made to maps go
// when the title is unloaded.
TEST_F(MenuEvening, LogosAndMapKindsAreRestoredAfterATitle)
{
    // Both styles have the same id, so a control that knows its style by the id gets whichever of
    // the two is in force.
    for (const auto& style : Logos) style->Id = CMwId("Logos");
    const CMwNodRef<CControlStyle>& usual = Logos[0];
    Title->SkinnedLogosStyle = new CGameSkinnedNod;
    Title->SkinnedLogosStyle->BaseNodFid = Attach(*Logos[1], u"Logos.Style.Kvz");
    Open();
    // Puts the usual logos into the sheet on which the menus fall back when no title brings its
    // own.
    Game->TitleMainDefaultStyleSheet = new CControlStyleSheet;
    Game->TitleMainDefaultStyleSheet->SetBuffer(new CMwRefBuffer);
    Game->TitleMainDefaultStyleSheet->GetBuffer()->Add(usual.Get());
    Game->Menus->Menus->StyleSheet = Game->TitleMainDefaultStyleSheet;
    CControlBase& button = *FindControlByName(Game->Menus->FindPage("FrameMain"), "CardBack");
    button.SetStyle(usual.Get()); // from now on, the button knows the style by its id, as controls from files do
    // Start is not used here, because the kind of the map has to be read before the title is
    // launched.
    CSystemFids* const maps = CSystemEngine::s_Instance->GetUserFolder()->GetFolderByPath(u"Maps\\Cup\\");
    Title->GeneratedCampaign = CGameCtnCampaign::CreateFromFolder(maps, {}, Title->Id);
    const CMwNodRef<CGameCtnChallengeInfo> map = MapInfoCache().FindByStrippedName(u"Bay");
    const EMapKind own = map->Kind;
    EXPECT_NE(own, EMapKind::Campaign) << "nobody plays it yet";
    // The second round shows that a title which was unloaded can change the logos and the maps
    // again, and that they are restored again.
    for (int i = 0; i < 2; ++i) {
        ASSERT_TRUE(Launch()) << GetState();
        EXPECT_EQ(&button.GetStyleOrDefault(), Logos[1].Get());
        EXPECT_EQ(map->Kind, EMapKind::Campaign);
        Choose(EMenuResult::LeaveTitle);
        // The logos are checked right after leaving. The kind of the map is checked only further
        // down, since it changes back when the title is unloaded.
        EXPECT_EQ(&button.GetStyleOrDefault(), usual.Get());
        Choose(EMenuResult::EditPacks); // the editor of packs unloads the title
        ASSERT_TRUE(RunUntil([&] { return !Game->LoadedDrovaTitle; })) << GetState();
        Frames(10);
        EXPECT_EQ(map->Kind, own);
    }
}
