/*
 * Tests a paged list of cards, and a pager that turns the pages of card lists, grids and labels,
 * in a small scene. The first fixture hands the list a factory that counts its calls and stamps
 * each card's index into its id, so tests can read from the list's children which cards are shown,
 * and from the counter how many were made. The second fixture adds a pager, which its tests bind
 * to the CurrentPage of a control. The file tests load hex text, partly edited by hand. Unless a
 * test changes it, a page holds 5 cards.
 */
#include "control/lists/list_card.h"

#include "control/label.h"
#include "control/lists/grid.h"
#include "control/lists/pager.h"
#include "control/quad.h"
#include "core/log.h"
#include "tests/controls.h"
#include "tests/fixtures.h"

namespace {

struct ControlCards : ControlScene {
    ControlCards()
    {
        List->GridSize = { 1, 1 };
        Frame();
    }
    void Fill(u32 count)
    {
        List->SetListCards(count, [this](u32 index) -> CMwNodRef<CControlBase> {
            ++MadeCount;
            const CMwNodRef<CTestControl> card = CreateControl<CTestControl>();
            card->Id = CMwId::FromNumber(index);
            return card.Get();
        });
    }
    std::vector<u32> Shown() const
    {
        std::vector<u32> cards;
        for (const auto& child : List->GetChilds()) cards.push_back(child->Id.Value);
        return cards;
    }

    const CMwNodRef<CControlListCard> List = Add<CControlListCard>("List");
    u32 MadeCount = 0;
};

} // namespace

// Page 4 needs more than 20 cards. With 12 there are 3 pages of 5, so the list falls back to page
// 2 with its two cards, 10 and 11. From there a step forward changes nothing, and a fast step
// back, 2 - 10 = -8, ends at page 0.
TEST_F(ControlCards, RefilledListShowsTheLastPageIfItsPageIsGone)
{
    Fill(30);
    List->SetCurrentPage(4);
    EXPECT_EQ(Shown(), (std::vector<u32>{ 20, 21, 22, 23, 24 }));
    List->ClearListCards();
    EXPECT_TRUE(Shown().empty());
    Fill(12);
    Frame();
    EXPECT_EQ(List->GetCurrentPage(), 2u);
    EXPECT_EQ(Shown(), (std::vector<u32>{ 10, 11 }));
    List->OnNextPage();
    EXPECT_EQ(List->GetCurrentPage(), 2u);
    List->OnFastPrevPage();
    EXPECT_EQ(List->GetCurrentPage(), 0u);
}

TEST_F(ControlCards, AreMadeWhenTheyAreSeen)
{
    // With multiple selection, SelectCard does not turn the page, so cards 7, 8 and 99,999 are
    // selected without being made.
    List->AllowMultipleSelection = true;
    Fill(100'000);
    List->SelectCard(7), List->SelectCard(8), List->SelectCard(99'999);
    EXPECT_FALSE(List->ToggleCardSelection(8));
    Frame();
    EXPECT_EQ(MadeCount, 5u);
    List->OnNextPage();
    // Page 1 starts at card 5, so card 7 is its child 2. Card 8 would be child 3 had it not been
    // toggled off.
    EXPECT_EQ(List->GetSelectedIndices(), std::vector<u32>{ 2 });
    EXPECT_TRUE(List->IsCardSelected(99'999));
    EXPECT_EQ(MadeCount, 10u);
}

TEST_F(ControlCards, ReappearWhenTheirFrameReturnsToTheScene)
{
    Fill(7);
    List->SelectCard(6);
    Root->RemoveFromScene();
    Scene->AddObject(*Root);
    Frame();
    EXPECT_EQ(Shown(), (std::vector<u32>{ 5, 6 }));
    EXPECT_TRUE(List->IsCardSelected(6));
    EXPECT_FALSE(List->GetChilds()[1]->IsActuallyHidden());
}

TEST_F(ControlCards, ArePlacedByPageSizeAndTranspose)
{
    Fill(12);
    List->SelectCard(5);
    EXPECT_EQ(List->GetCurrentPage(), 1u);
    List->NbColumnsPerPage = 3;
    List->Draw();
    // Page 1 stays while the page size drops from 5 to 3, so it now starts at card 3. Card 5 is
    // child 2 there, and 2 + 1 * 3 gives back 5.
    EXPECT_EQ(Shown(), (std::vector<u32>{ 3, 4, 5 }));
    EXPECT_EQ(List->GetSelectedCardIndex(), 5u);
    // Turns to page 7 / 3 = 2 and must also deselect card 5, which is on another page.
    List->SelectCard(7);
    EXPECT_FALSE(List->IsCardSelected(5));
    EXPECT_EQ(List->GetSelectedCardIndex(), 7u);

    List->NbLinesPerPage = 2;
    for (const auto& [transpose, place] : { std::pair(true, GmVec3{ -1, -1, -0.01f }), { false, { -2, 0, -0.01f } } }) {
        List->Transpose = transpose;
        // In the second round the page is already 0, so the call is forced to make the new order
        // take effect.
        List->SetCurrentPage(0, true);
        EXPECT_EQ(List->ComputeChildRelativeLocation(4).Transl, place);
    }
}

TEST(ControlListCardFiles, OldListsLoadTheirPageSizeAndTranspose)
{
    for (const char* file :
         { "00 60 03 07  0A 00 00 00  01 00 00 00  FF FF FF FF  02 00 00 00  03 00 00 00  01 00 00 00",
           "02 60 03 07  00 00 00 00  0A 00 00 00  01 00 00 00  FF FF FF FF  02 00 00 00  03 00 00 00  "
           "0A 00 00 00  01 00 00 00" }) {
        const CMwNodRef<CControlListCard> list = new CControlListCard;
        ASSERT_TRUE(Load(*list, file + std::string(" 01 DE CA FA")));
        EXPECT_EQ(list->GetPageSize(), 6u);
        EXPECT_TRUE(list->Transpose);
        list->AddListCard(*CreateControl<CTestControl>());
        list->Draw(); // the list has no model for its cards, as if the model's file were missing
        EXPECT_EQ(list->GetChilds().size(), 1u);
    }
}

// Two lists may have the same card model, and this model may be bound to one of them. But a file in which two lists are
// card models of each other must be refused.
TEST(ControlListCardFiles, NoListHoldsItself)
{
    const auto list = CreateControl<CControlListCard>(), other = CreateControl<CControlListCard>();
    const auto card = CreateControl<CTestControl>();
    ASSERT_TRUE(card->BindMember(other.Get(), "CurrentPage"));
    other->CardsModels.emplace_back(card.Get());
    list->CardsModels.emplace_back(card.Get());
    list->CardsModels.emplace_back(other.Get());
    std::string file = ToHex(Save(*list));
    EXPECT_TRUE(Load(*CMwNodRef<CMwNod>(new CControlListCard), file));
    const std::string models = "02 60 03 07 01 00 00 00 0A 00 00 00 01 00 00 00 ", itself = "00 00 00 00 ";
    // If the bytes are not found, npos + 48 wraps around to 47, which the assertion below rejects.
    const size_t model = file.find(models) + models.size();
    ASSERT_GT(model, models.size());
    // Captures from here on, so that the text comes from the refused load and not from the earlier
    // one.
    const CLogCapture log;
    // The replacement is as long as what it overwrites, so nothing behind it moves.
    EXPECT_FALSE(Load(*CMwNodRef<CMwNod>(new CControlListCard), file.replace(model, itself.size(), itself)));
    EXPECT_NE(log.Text.find("holds itself"), log.Text.npos) << log.Text;
}

namespace {

struct ControlPagers : ControlCards {
    ControlPagers()
    {
        Pager->LabelPageCounter = Label.Get();
        Pager->ButtonPrevPage = Prev.Get();
        Pager->ButtonLastPage = Last.Get();
    }
    // Declared before the controls that are added to it, because members are initialised in this
    // order.
    const CMwNodRef<CControlPager> Pager = Add<CControlPager>("Pager");
    const CMwNodRef<CControlLabel> Label = Add<CControlLabel>(*Pager, "Label");
    const CMwNodRef<CTestControl> Prev = Add(*Pager, "Prev"), Last = Add(*Pager, "Last");
};

} // namespace

TEST_F(ControlPagers, ReachEveryPageOfAGrid)
{
    const CMwNodRef<CControlGrid> grid = Add<CControlGrid>("Grid");
    for (u32 row = 0; row < 25; ++row) Add(*grid, "", { 0, float(row), 0 });
    grid->PagedGrid_Enable = true;
    Frame();
    ASSERT_TRUE(Pager->BindMember(grid.Get(), "CurrentPage"));
    Frame();
    EXPECT_EQ(Label->Label, u"1 / 3");
    EXPECT_TRUE(Label->GetIsVisible() && Prev->IsReadOnly && !Last->GetIsVisible());
    Pager->OnNextPage(), Pager->OnNextPage(), Pager->OnNextPage();
    EXPECT_EQ(Label->Label, u"3 / 3");
    EXPECT_TRUE(grid->GetChilds()[24]->GetIsVisible());
    // Here the grid turns its own pages, without the pager. The label must follow both with the
    // focus on Prev and without it.
    for (const bool hasFocus : { false, true }) {
        grid->OnLastPage();
        Frame();
        EXPECT_EQ(FocusControl(*Prev), true);
        EXPECT_EQ(Prev->HasFocus(), true);
        if (!hasFocus) Unfocus(Prev.Get());
        grid->OnFirstPage();
        Frame();
        EXPECT_EQ(Label->Label, u"1 / 3") << "it follows";
    }
}

TEST_F(ControlPagers, TurnThePagesOfCardListsAndLabels)
{
    ASSERT_TRUE(Pager->BindMember(List.Get(), "CurrentPage"));
    Pager->OnLastPage(), Pager->OnFastNextPage();
    EXPECT_EQ(List->GetCurrentPage(), 0u);
    Fill(60);
    Frame();
    EXPECT_TRUE(Last->GetIsVisible());
    Pager->OnFastNextPage();
    // 60 cards make 12 pages: a fast step of 10 from page 0 leads to page 10, and the last page is
    // 11.
    EXPECT_EQ(List->GetCurrentPage(), 10u);
    Pager->OnLastPage();
    EXPECT_EQ(List->GetCurrentPage(), 11u);

    const CMwNodRef<CControlLabel> text = Add<CControlLabel>("Text");
    text->GetControlStyleForEdit().Font = NewFont();
    text->MaxLine = 2;
    text->SetText(u"a\nb");
    Frame(), Frame();
    ASSERT_TRUE(Pager->BindMember(text.Get(), "CurrentPage"));
    Frame();
    EXPECT_FALSE(Label->GetIsVisible());
    text->SetText(u"a\nb\nc");
    text->Draw();
    Frame();
    EXPECT_EQ(Label->Label, u"1 / 2");
    Pager->OnNextPage();
    EXPECT_EQ(text->CurrentPage, 1u);
}

// A newly created pager, card list or grid must always be saved with the same number of bytes. A file in which the
// label of a pager is a quad does not load.
TEST(ControlPagerFiles, RefusePartsOfTheWrongClass)
{
    const CMwNodRef<CControlPager> pager = new CControlPager;
    const CMwNodRef<CControlQuad> button = new CControlQuad;
    EXPECT_EQ(Save(*pager).size(), 244u);
    EXPECT_EQ(Save(*CMwNodRef<CMwNod>(new CControlListCard)).size(), 200u);
    EXPECT_EQ(Save(*CMwNodRef<CMwNod>(new CControlGrid)).size(), 236u);
    pager->ButtonPrevPage = button.Get();
    std::string file = ToHex(Save(*pager));
    const CMwNodRef<CControlPager> loaded = new CControlPager;
    EXPECT_TRUE(Load(*loaded, file));
    const std::string none = "FF FF FF FF ", end = "01 DE CA FA ";
    const size_t label = file.find("00 00 03 07 ") + 12;
    ASSERT_EQ(file.substr(label, none.size()), none);
    // Moves the reference to no object from before the quad to behind it, so that the quad is read
    // as the label. The insertion comes first because it lies behind `label` and leaves that
    // position valid.
    file.insert(file.find(end, label) + end.size(), none);
    file.erase(label, none.size());
    EXPECT_FALSE(Load(*CMwNodRef<CMwNod>(new CControlPager), file));
}
