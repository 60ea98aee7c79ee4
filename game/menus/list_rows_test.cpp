/*
 * Checks the functions that fill rows, through what a player would see and click. ListRows sets up
 * a list in a scene, AddModel gives it card models made of named controls, and the tests then read
 * and click the rows by index and control name. CScreen stands for the code that fills a list: it
 * writes its calls as lines into Clicks, so one comparison checks which calls came, in which order
 * and how often. Entries bound to a member are read only after two frames have run.
 */
#include "game/menus/list_rows.h"

#include "control/button.h"
#include "control/entry.h"
#include "control/label.h"
#include "control/lookup.h"
#include "control/quad.h"
#include "core/text/i18n.h"
#include "tests/controls.h"
#include "tests/fixtures.h"

namespace {

class CScreen : public CMwNod {
public:
    void OnSelect(u32 index) { Clicks += "select " + std::to_string(index) + "\n"; }
    void OnRemove(u32 index) { Clicks += "remove " + std::to_string(index) + "\n"; }
    // Refills the list while one of its rows is still handling a click, then records the new
    // number of cards, which is 0.
    void OnRefill(u32)
    {
        FillFileRows(*List, {}, {});
        OnSelect(List->GetListCardCount());
    }

    CFastString Clicks;
    CControlListCard* List = nullptr;
};

struct ListRows : ControlScene {
    // Adds a card model. The name of each control begins with its class.
    void AddModel(std::initializer_list<const char*> names)
    {
        const CMwNodRef<CControlFrame> model = CreateControl<CControlFrame>();
        for (const std::string_view name : names) {
            if (name.starts_with("Entry")) Add<CControlEntry>(*model, name.data());
            if (name.starts_with("Button")) Add<CControlButton>(*model, name.data());
            if (name.starts_with("Quad")) Add<CControlQuad>(*model, name.data());
            if (name.starts_with("Label")) Add<CControlLabel>(*model, name.data());
            if (name.starts_with("Frame")) Add<CControlFrame>(*model, name.data());
        }
        List->CardsModels.emplace_back(model.Get());
    }
    // Click and IsVisible use the result of Find without a check, so the model must have the
    // control that they name.
    CControlBase* Find(u32 row, const char* name) const { return FindControlByName(List->GetListCard(row), name); }
    void Click(u32 row, const char* button = "ButtonSelection") { Find(row, button)->OnAction(); }
    CFastStringInt Text(u32 row, const char* entry) const
    {
        return FindNamed<CControlEntry>(List->GetListCard(row), entry)->String;
    }
    bool IsVisible(u32 row, const char* name) const { return Find(row, name)->GetIsVisible(); }

    const CMwNodRef<CControlListCard> List = Add<CControlListCard>("List");
    // Not const, unlike `List`, so that a test can let the screen go while the rows still hold
    // calls to it.
    CMwNodRef<CScreen> Screen = new CScreen;
};

CGameFid::List NewFiles(u32 count)
{
    CGameFid::List files;
    for (u32 i = 0; i < count; ++i) {
        files.emplace_back(new CGameFid);
        files[i]->Name = u"File " + Widen(std::to_string(i));
    }
    return files;
}

} // namespace

TEST_F(ListRows, ClicksCallTheScreenWhileItExists)
{
    AddModel({ "EntryFileName", "ButtonSelection" });
    const CGameFid::List files = NewFiles(5);
    FillFileRows(*List, files, { *Screen, &CScreen::OnSelect });
    Frame(), Frame();
    EXPECT_EQ(Text(2, "EntryFileName"), u"File 2");
    EXPECT_TRUE(Find(2, "EntryFileName")->IsReadOnly);
    Click(2);
    EXPECT_EQ(Screen->Clicks, "select 2\n");
    // The rows still hold calls to the screen. No screen is left to record the second click, so
    // the test passes if the click does no harm.
    Screen = {};
    Click(2);
}

TEST_F(ListRows, WorkWithoutControlsThatTheirModelLacks)
{
    const CGameFid::List files = NewFiles(5);
    // Without a model, NewRow returns null for a row, yet the list must still count its cards.
    FillFileRows(*List, files, {});
    EXPECT_EQ(List->GetListCardCount(), 5u) << "no model at all";
    AddModel({ "ButtonSelection" });
    FillFileRows(*List, files, {});
    EXPECT_EQ(List->GetListCardCount(), 5u);
    Click(4);
}

TEST_F(ListRows, CanBeRefilledByAClickOnARow)
{
    AddModel({ "ButtonSelection" });
    Screen->List = List.Get();
    FillFileRows(*List, NewFiles(5), { *Screen, &CScreen::OnRefill });
    // Row 3 is replaced while its own command is still running. The recorded number is the new
    // count, 0, and not the index 3.
    Click(3);
    EXPECT_EQ(Screen->Clicks, "select 0\n");
}

TEST_F(ListRows, SelectTheRowsOfSelectedListItems)
{
    AddModel({ "EntryFileName", "ButtonSelection" });
    CControlListItems items;
    for (u32 i = 0; i < 12; ++i) items.emplace_back(new CControlListItem);
    items[7]->IsSelected = true;
    FillListItemFileRows(*List, items);
    // Item 7 lies on the second page, so selecting it must also turn the list to page 1.
    EXPECT_TRUE(List->IsCardSelected(7));
    EXPECT_EQ(List->GetCurrentPage(), 1u);
}

TEST_F(ListRows, MarkTheGlobalObject)
{
    AddModel({ "EntryName", "QuadIsGlobal", "ButtonSelection" });
    const CGameFid::List objects = NewFiles(3);
    const CRowCall select(*Screen, &CScreen::OnSelect), turnPage(*Screen, &CScreen::OnRemove);
    // There is no row 5 among 3 objects, so no card gets selected.
    FillNamedRowsWithGlobal(*List, objects, 1, 5, select, turnPage);
    EXPECT_FALSE(IsVisible(0, "QuadIsGlobal"));
    EXPECT_TRUE(IsVisible(1, "QuadIsGlobal"));
    EXPECT_FALSE(IsVisible(2, "QuadIsGlobal"));
    EXPECT_EQ(List->GetSelectedCardIndex(), kNoPlace);
    FillNamedRowsWithGlobal(*List, objects, 1, 2, select, turnPage);
    EXPECT_EQ(List->GetSelectedCardIndex(), 2u);
    // The single line in Clicks shows that neither filling nor selecting has called `turnPage`
    // before this. OnRemove serves as the page call only to tell it apart from `select`.
    List->SetCurrentPage(0, true);
    EXPECT_EQ(Screen->Clicks, "remove 0\n");
}

TEST_F(ListRows, ShowTheMainPropertyOfABlock)
{
    using SBlock = SArticleRow::SBlockModel;
    using enum SArticleRow::EShape;
    // Only the start has a translation, so the other cases show what a text without one looks
    // like.
    CClassicI18n::s_Instance.SetDictionary({ { u"|BlockInfo|Start", u"Départ" } }, "fr");
    // The cases climb the order of precedence: the shape alone, Turbo over the shape, a waypoint
    // over Turbo, and ProdState over a waypoint. The last has values past the tables, 5 and 9,
    // which leave the shape.
    const struct {
        SBlock Block;
        const char16_t* Infos;
    } cases[] = {
        { { .Shape = Road }, u"Road" },
        { { .Name = CMwId("RoadTurbo"), .Shape = Road }, u"Turbo" },
        { { .Name = CMwId("RoadTurbo"), .Shape = Road, .WayPointType = 0 }, u"Départ" },
        { { .Shape = Road, .WayPointType = 0, .ProdState = 1 }, u"Corvane" },
        { { .Shape = Large, .WayPointType = 5, .ProdState = 9 }, u"Large" },
    };
    // Collectors use model 1, so model 0 must exist, although no row here is a copy of it.
    AddModel({});
    AddModel(
        { "EntryInfos", "EntryFlag1", "EntryFlag2", "EntryAmount", "ButtonSelection", "ButtonSub", "FrameRemove" });
    std::vector<SArticleRow> articles;
    for (const auto& [block, infos] : cases)
        articles.push_back({ .Article = new CGameCtnArticle, .Kind = SArticleRow::Collector, .Block = block });
    articles[1].Article->Name = u"Ramp";
    articles[1].Article->NbAvailableMax = 12;
    articles[1].Block->Stats = u"2 x 3";
    articles[1].Block->IsUnderground = true;
    FillArticleRows(*List, articles, { .Sub = { *Screen, &CScreen::OnSelect } }, { .HasAmount = true });
    Frame(), Frame();
    for (u32 i = 0; i < std::size(cases); ++i) EXPECT_EQ(Text(i, "EntryInfos"), cases[i].Infos);
    EXPECT_EQ(Text(1, "EntryAmount"), u"0/12");
    EXPECT_EQ(Text(1, "EntryFlag1"), u"U");
    EXPECT_EQ(Text(1, "EntryFlag2"), u"");
    EXPECT_EQ(Find(1, "ButtonSelection")->ToolTip, u"Ramp 2 x 3");
    EXPECT_FALSE(IsVisible(1, "FrameRemove"));
    Click(1, "ButtonSub");
    EXPECT_EQ(Screen->Clicks, "select 1\n");
    // The dictionary belongs to a shared instance, so later tests would otherwise see "Départ"
    // too.
    CClassicI18n::s_Instance.SetDictionary({}, "xx");
}

TEST_F(ListRows, NameFilesWithoutTheirEndings)
{
    // The models for directories, collectors and files, in the order of EKind.
    AddModel({ "ButtonIcon" }), AddModel({}), AddModel({ "EntryInfos", "ButtonRemove" });
    const SArticleRow file = { .Article = new CGameCtnArticle, .Kind = SArticleRow::File };
    file.Article->Name = u"Car.Blue.zip";
    const SArticleRow directory = { .Article = new CGameCtnArticle, .Kind = SArticleRow::Directory };
    FillArticleRows(*List, { file, directory }, { .Remove = { *Screen, &CScreen::OnRemove } }, {});
    EXPECT_EQ(Text(0, "EntryInfos"), u"Car");
    EXPECT_TRUE(FindNamed<CControlButton>(List->GetListCard(1), "ButtonIcon")->GetIcons());
    Click(0, "ButtonRemove");
    EXPECT_EQ(Screen->Clicks, "remove 0\n");
}

TEST_F(ListRows, RankingRowsShowRankNameScoreAndMedal)
{
    AddModel({ "EntryPlayerName", "LabelRank", "LabelPlayerName", "LabelScore", "QuadMedal", "QuadSelected",
               "ButtonFocus" });
    const CMwNodRef<CControlListItem> item = new CControlListItem;
    item->StrInt1 = u"Ann";
    FillPlayerNameRows(*List, { item, item });
    Frame(), Frame();
    EXPECT_EQ(Text(1, "EntryPlayerName"), u"Ann");

    // The index 7 differs from the row's place in the list, which shows that the call gets the
    // index passed to FillRankingRow.
    CControlBase& row = *List->GetListCard(0);
    FillRankingRow(row, { u"2", u"Ben", u"1:02", EMedal::Gold, true }, { *Screen, &CScreen::OnSelect }, 7);
    EXPECT_EQ(FindNamed<CControlLabel>(&row, "LabelRank")->Label, u"2");
    EXPECT_EQ(FindNamed<CControlLabel>(&row, "LabelPlayerName")->Label, u"Ben");
    EXPECT_EQ(FindNamed<CControlLabel>(&row, "LabelScore")->Label, u"1:02");
    EXPECT_EQ(FindNamed<CControlQuad>(&row, "QuadMedal")->IconId, CMwId("MedalGold"));
    EXPECT_TRUE(row.IsSelected && IsVisible(0, "QuadSelected") && IsVisible(0, "QuadMedal"));
    Click(0, "ButtonFocus");
    EXPECT_EQ(Screen->Clicks, "select 7\n");

    // The second fill must undo the first on the same row: the empty rank and the lacking medal
    // hide their controls, and the selection goes. The name has bars like a text to translate, but
    // must be shown as it is.
    FillRankingRow(row, { {}, u"|UD|Ben", u"--" });
    EXPECT_TRUE(FindNamed<CControlLabel>(&row, "LabelPlayerName")->NoTextTranslation);
    EXPECT_FALSE(row.IsSelected || IsVisible(0, "QuadSelected") || IsVisible(0, "QuadMedal") ||
                 IsVisible(0, "LabelRank"));
}
