/*
 * Checks the card grid with local rows, and the card manager, ladder, files and page buttons that
 * work with it. Most tests push rows into the grid and compare the text that `Shown` makes of the
 * cells: a row appears as its number, an empty cell as a dot and a default card as a dash. With
 * the default size a page has ten cells. Cards are compared by address where the grid must use
 * them again.
 */
#include "game/cards/grid.h"

#include "control/lists/list_card.h"
#include "control/lists/pager.h"
#include "core/log.h"
#include "game/cards/frame_ladder_ranking.h"
#include "tests/cards.h"
#include "tests/fixtures.h"
#include "tests/members.h"

#include <random>

TEST_F(PagedCardGrids, TurnTheirPages)
{
    struct CCounter : CMwNod {
        void OnPage() { ++Count; }
        u32 Count = 0;
    };
    const CMwNodRef<CCounter> turns = new CCounter;
    EXPECT_EQ(Counter(), u"1");
    EXPECT_EQ(Buttons(), "");
    Grid->AddNodsToDisplay(GetFirstRows(25), true);
    Grid->SetPageChangedCallback({ *turns, &CCounter::OnPage });
    EXPECT_EQ(Counter(), u"1/3");
    EXPECT_EQ(Buttons(), ">>>!");
    Press("ButtonNextPage");
    EXPECT_EQ(Buttons(), "|<<<>>>!");
    Press("ButtonLastPage");
    EXPECT_EQ(Shown(), "20 21 22 23 24 .....");
    EXPECT_EQ(Grid->GetItemCountOnCurrentPage(), 5u);
    EXPECT_EQ(Buttons(), "|<<<");
    EXPECT_EQ(turns->Count, 2u);
    Grid->OnNextPage();
    EXPECT_EQ(turns->Count, 3u) << "though it stays";
    Press("ButtonFastPreviousPage");
    EXPECT_EQ(Shown(), "0 1 2 3 4 5 6 7 8 9 ");

    // The entry counts pages from 1, the grid from 0, so "2/3" leads to page 1. A number past the
    // end, such as 40, leads to the last page, and 0 or a text without a number to the first.
    for (const auto& [text, page] : { std::pair("2/3", 1u), { "40", 2 }, { "0", 0 }, { "x", 0 }, { " 2 ", 1 } }) {
        WriteMember<CFastString>(*Grid, "StrPageCounter", text);
        EXPECT_EQ(Grid->GetCurrentPage(), page) << text;
    }
    Grid->ForceHideArrows = Grid->ForceHidePageCounter = true;
    Grid->Draw();
    EXPECT_EQ(Buttons(), "");
    EXPECT_FALSE(FindControlByName(Root.Get(), "EntryPageCounter")->GetIsVisible());
    // The forced count takes the place of the three pages that 25 rows make, until `kUnknown`
    // hands the count back to the rows.
    Grid->ForcedPageCount = 1234;
    Grid->ForceHidePageCounter = false;
    Grid->UpdateFromDatas();
    Grid->OnFirstPage();
    EXPECT_EQ(Counter(), u"1/1 234");
    Grid->PopNodsToDisplay(CGameControlGrid::kUnknown, true);
    Grid->ForcedPageCount = CGameControlGrid::kUnknown;
    Grid->UpdateFromDatas();
    EXPECT_EQ(Counter(), u"1");
}

TEST_F(CardGrids, LimitTheNumberOfItemsPerPage)
{
    const auto write = [&](const char* member, u32 value) {
        SMwMemberPath path;
        path.SetFromText(*Grid, member);
        return Grid->ParamSetByPath(path, &value);
    };
    EXPECT_EQ(write("MaxPerColumn", 0x10000), kParamDone);
    // One column of 0x10000 cells is accepted. Two of them would make 0x20000 cells, so this write
    // is refused and the size stays as it was.
    EXPECT_EQ(write("MaxPerRow", 2), kParamNotPossible);
    EXPECT_EQ(Grid->GetItemsPerPage(), 0x10000u);
    // A column without cells gives zero items per page, but the pages are counted as if each held
    // one item, so three rows make three pages.
    EXPECT_EQ(write("MaxPerColumn", 0), kParamDone);
    Grid->AddNodsToDisplay(GetFirstRows(3), true);
    EXPECT_EQ(Grid->GetPageCount(), 3u);
    std::string file = ToHex(Save(*CMwNodRef<CMwNod>(new CGameControlGrid)));
    // In the hex text a byte takes three characters: 12 skip the four bytes searched for, and 24
    // cover the two sizes, 10 and 1.
    const size_t size = file.find("00 90 0B 03 ") + 12;
    ASSERT_EQ(file.substr(size, 24), "0A 00 00 00 01 00 00 00 ");
    // Both sizes become 0x10000. Their product, 2^32, is 0 in 32 bits, so a check of a 32-bit
    // product would let this file pass.
    file.replace(size, 24, "00 00 01 00 00 00 01 00 ");
    EXPECT_FALSE(Load(*CMwNodRef<CMwNod>(new CGameControlGrid), file));
}

TEST_F(CardGrids, BindTheirCardsToTheObjectsOfThePage)
{
    Grid->AddNodsToDisplay(GetFirstRows(12), true);
    EXPECT_EQ(Shown(), "0 1 2 3 4 5 6 7 8 9 ");
    // These references keep the cards alive, so that a card made later cannot get the address of
    // an old one and be taken for it.
    std::vector<CMwNodRef<CMwNod>> cards;
    for (u32 cell = 0; cell < 10; ++cell) cards.emplace_back(Card(cell));
    Grid->OnNextPage();
    EXPECT_EQ(Shown(), "10 11 ........");
    // A card is bound to the place of its object in the list, not to its cell: cell 0 of page 1
    // shows object 10.
    EXPECT_EQ(Card(0)->GetStackText(), "NodsToDisplay[10]");
    EXPECT_EQ(Card(1)->GetStackText(), "NodsToDisplay[11]");
    Grid->FillWithDefault = true;
    Grid->UpdateFromDatas();
    EXPECT_EQ(Shown(), "10 11 --------");
    Grid->FillWithDefault = false;
    Grid->OnPreviousPage();
    EXPECT_EQ(Shown(), "0 1 2 3 4 5 6 7 8 9 ");
    for (u32 cell = 0; cell < 10; ++cell) EXPECT_EQ(cards[cell].Get(), Card(cell));

    Rows[1]->Str1 = "Picture"; // this row needs a card of another type
    Rows[2]->Str1 = "Unknown";
    Grid->UpdateFromDatas();
    EXPECT_EQ(Shown(), "0 1 .3 4 5 6 7 8 9 ");
    EXPECT_NE(Card(1), cards[1].Get());
    EXPECT_TRUE(Card(1)->GetIdName().starts_with("Picture"));
    // The text card was put aside, not deleted, when the picture took its cell, and it comes back
    // when the type fits again.
    Rows[1]->Str1 = "Text";
    Grid->UpdateFromDatas();
    EXPECT_EQ(Card(1), cards[1].Get());
}

TEST_F(CardGrids, FillTheirCellsInTheChosenDirection)
{
    Grid->TryToSetPageSize(2, 5);
    Grid->AddNodsToDisplay(GetFirstRows(10), true);
    const struct {
        const char* Member;
        u32 Column, Row;
    } cases[] = { { nullptr, 1, 1 }, { "PushByColumns", 3, 0 }, { "LeftToRight", 3, 1 }, { "UpToDown", 1, 0 } };
    // Item 6 on a page of two rows and five columns: filled by rows, 6 = 1 * 5 + 1 gives column 1,
    // row 1; filled by columns, 6 = 3 * 2 + 0 gives column 3, row 0. Flipping `LeftToRight`
    // mirrors the column, 4 - 1 = 3, and flipping `UpToDown` mirrors the row, 1 - 1 = 0.
    for (const auto& [member, column, row] : cases) {
        const bool before = member && Member<bool>(*Grid, member);
        if (member) WriteMember(*Grid, member, !before);
        EXPECT_EQ(Grid->GetChilds()[Grid->FindChildAt(column, row)].Get(), Card(6)) << (member ? member : "");
        if (member) WriteMember(*Grid, member, before);
    }
}

TEST_F(CardGrids, KnowWhichCardIsSelected)
{
    struct CPicker : CMwNod {
        void OnPick() { ++Count; }
        u32 Count = 0;
    };
    const CMwNodRef<CPicker> picker = new CPicker;
    Grid->AddNodsToDisplay(GetFirstRows(30), true);
    EXPECT_TRUE(FindControlByName(Card(2), "ButtonSelection")->IsReadOnly) << "nobody wants to know";
    Grid->SetSelectCallback({ *picker, &CPicker::OnPick });
    Grid->UpdateFromDatas();
    Frame();
    Pick(2);
    EXPECT_EQ(picker->Count, 1u);
    // With custom selection the grid reports the pick but keeps no index of it.
    EXPECT_EQ(Grid->GetSelectedIndex(), kNoPlace);

    Grid->UseCustomSelection = false;
    Grid->SetCurrentPage(2);
    Pick(2);
    EXPECT_EQ(picker->Count, 2u);
    // The index belongs to the list: cell 2 of page 2 is 2 * 10 + 2 = 22. That is why the mark
    // goes away with its page and comes back with it.
    EXPECT_EQ(Grid->GetSelectedIndex(), 22u);
    EXPECT_EQ(SelectedCells(), std::vector<u32>{ 2 });
    Grid->OnPreviousPage();
    EXPECT_TRUE(SelectedCells().empty());
    Grid->OnNextPage();
    EXPECT_EQ(SelectedCells(), std::vector<u32>{ 2 });
    Grid->SetSelectedIndex(kNoPlace);
    EXPECT_TRUE(SelectedCells().empty());
    // A card marked from outside keeps its mark when the grid draws, though the grid itself has no
    // selected index.
    Card(4)->SetCardSelected(true);
    Grid->Draw();
    EXPECT_EQ(SelectedCells(), std::vector<u32>{ 4 }) << "by somebody else";
}

TEST_F(CardGrids, RestoreTheirCardsWhenTheirFrameReturns)
{
    Grid->AddNodsToDisplay(GetFirstRows(3), true);
    Frame();
    // Leaving the scene drops the cards but not the list of rows, so the first frame after the
    // return can show them again.
    Root->RemoveFromScene();
    EXPECT_TRUE(Grid->GetChilds().empty());
    Scene->AddObject(*Root);
    Frame();
    EXPECT_EQ(Shown(), "0 1 2 .......");
    EXPECT_FALSE(Card(0)->IsActuallyHidden());
}

TEST_F(CardGrids, ShowTheRightCardsAfterRandomChanges)
{
    constexpr u32 kSteps = 1500;
    // The fixed seed repeats the same steps in each run, so the step named in a failure can be
    // reached again. `rows`, `page`, `height` and `width` model what the grid should hold and must
    // change along with it.
    std::mt19937 random(1);
    std::vector<u32> rows;
    u32 page = 0, height = 2, width = 2;
    Grid->TryToSetPageSize(height, width);
    const auto any = [&](u32 count) { return u32(random() % count); };
    for (u32 step = 0; step < kSteps; ++step) {
        switch (any(8)) {
        case 0:
            rows.push_back(any(100));
            Grid->AddNodToDisplay(Rows[rows.back()].Get(), true);
            break;
        case 1: {
            const u32 first = any(90), last = first + any(10);
            for (u32 i = first; i <= last; ++i) rows.push_back(i);
            Grid->AddNodsRangeToDisplay(Rows, first, last, true);
            break;
        }
        case 2: {
            const u32 count = any(12);
            rows.resize(rows.size() - std::min<size_t>(count, rows.size()));
            Grid->PopNodsToDisplay(count, true);
            break;
        }
        case 3:
            height = any(4), width = any(4);
            Grid->TryToSetPageSize(height, width);
            break;
        case 4:
            Grid->SetDataMode(any(2));
            Grid->Setup(CGameControlGrid::kLocalItems, Manager.Get());
            rows.clear();
            page = 0;
            break;
        case 5:
            // The type of a row decides which card shows it, not which number appears, so the
            // model stays as it is.
            Rows[any(100)]->Str1 = any(4) ? "Picture" : "Text";
            Grid->UpdateFromDatas();
            break;
        case 6:
            Grid->CacheAtCreation = any(2);
            Grid->PushByColumns = any(2);
            break;
        default:
            page = any(6);
            Grid->SetCurrentPage(page);
        }
        // With 7 rows and pages of 2 * 2 cells there are (7 + 3) / 4 = 2 pages, so page 5 becomes
        // 1 and shows the last three rows and a dot. The clamp runs after each step, because fewer
        // rows or larger pages can also move the grid back. The divisor keeps a page size of 0
        // from dividing by zero.
        const u32 pageSize = height * width, divisor = std::max(pageSize, 1u);
        const u32 pageCount = (u32(rows.size()) + divisor - 1) / divisor;
        page = std::min(page, std::max(pageCount, 1u) - 1);
        CFastString expected;
        for (u32 i = page * pageSize; i < (page + 1) * pageSize; ++i)
            expected += i < rows.size() ? std::to_string(rows[i]) + ' ' : ".";
        ASSERT_EQ(Grid->GetCurrentPage(), page) << step;
        ASSERT_EQ(Shown(), expected) << step;
    }
    Grid->Clean();
    EXPECT_TRUE(Grid->GetChilds().empty());
    Grid->SetCardManager(nullptr);
    // `Clean` and the loss of the manager must have let go of the cards already, so removing them
    // again frees nothing.
    const s32 before = CMwNod::s_LiveCount;
    Grid->RemoveCards();
    Grid->CleanCaches();
    EXPECT_EQ(CMwNod::s_LiveCount, before);
}

TEST_F(CardGrids, MakeOnlyTheCardsThatTheyNeed)
{
    Rows[3]->Str1 = "Picture";
    Grid->Setup(CGameControlGrid::kLocalItems, Manager.Get(), GetFirstRows(20));
    EXPECT_EQ(Grid->GetChilds().size(), 10u);
    const CGameControlCard* const text = Grid->GetCard(0);
    Grid->OnNextPage();
    // Page 0 uses nine texts and a picture, page 1 ten texts. The picture stays in the grid beside
    // the tenth text, so later turns between the two pages make no new card.
    EXPECT_EQ(Grid->GetChilds().size(), 11u) << "a text in the place of the picture";
    EXPECT_EQ(Grid->GetCard(0), text);
    const s32 before = CMwNod::s_LiveCount;
    Grid->OnFirstPage();
    Grid->OnNextPage();
    EXPECT_EQ(CMwNod::s_LiveCount, before);
}

TEST_F(CardGrids, ShowLocalDataOnASeparateCard)
{
    const auto own = NewCard({});
    Root->AddControl(*own);
    Grid->BaseLocalData = own.Get();
    Grid->Draw();
    EXPECT_FALSE(own->GetIsVisible());
    Grid->SetLocalData(Rows[5].Get());
    EXPECT_TRUE(own->GetIsVisible());
    EXPECT_EQ(own->GetDisplayed(), Rows[5].Get());
    Grid->SetLocalDataControlHidden(true);
    Grid->Draw();
    EXPECT_FALSE(own->GetIsVisible());
    Grid->SetLocalDataControlHidden(false);
    // A change of the data mode drops the local data too, so the card hides again although the
    // flag no longer asks for it.
    Grid->SetDataMode(CGameControlGrid::kLocalItems);
    EXPECT_FALSE(Grid->HaveLocalData || own->GetIsVisible());
}

TEST_F(CardGrids, ShowTheRankingsOfALadder)
{
    // The ladder finds its grid by this id. Binding and unbinding both empty the grid, so the
    // three rows added here must not remain.
    Grid->Id = CMwId("GridRankings");
    Grid->AddNodsToDisplay(GetFirstRows(3), true);
    const CMwNodRef<CGameControlFrameLadderRanking> ladder = new CGameControlFrameLadderRanking;
    Manager->TypeNameCallback = {};
    ladder->Bind(*Root, { *TypeNamer, &CTypeNamer::NameType });
    EXPECT_FALSE(Root->GetIsVisible());
    EXPECT_EQ(Grid->GetItemCount(), 0u);
    ladder->GridRankings->AddNodsToDisplay(GetFirstRows(2), true);
    EXPECT_EQ(Shown(), "0 1 ........");
    ladder->Unbind();
    EXPECT_EQ(Grid->GetItemCount(), 0u);
    const CMwNodRef<CControlFrame> root = CreateControl<CControlFrame>();
    CMwNodRef<CGameControlGridCard> grid = CreateControl<CGameControlGridCard>();
    grid->Id = CMwId("GridRankings");
    root->AddControl(*grid);
    ladder->Bind(*root, {});
    // The grid leaves the frame while the ladder is bound to it, and `Unbind` must cope with that.
    root->RemoveControl(*grid);
    grid = nullptr;
    ladder->Unbind();
}

// The card manager.

TEST_F(CardGrids, ManagerFindsTheDataTypeOfAnObject)
{
    EXPECT_EQ(Manager->FindDataTypeForNod(Rows[0].Get()), Manager->DataTypes[0].Get());
    EXPECT_FALSE(Manager->FindDataTypeForNod(nullptr));
    Manager->UseFirstAsDefault = true;
    EXPECT_EQ(Manager->FindDataTypeForNod(nullptr), Manager->DataTypes[0].Get());
    // Names are matched by case. The default type serves for a null object, not for a name that is
    // not found, though `UseFirstAsDefault` is still set.
    Rows[0]->Str1 = "text";
    EXPECT_FALSE(Manager->FindDataTypeForNod(Rows[0].Get())) << "a name that nobody has";
    Manager->DataTypes[2]->Name = "Picture";
    EXPECT_EQ(Manager->FindDataTypeByName("Picture"), Manager->DataTypes[1].Get());

    struct CMaker : CMwNod {
        void OnCard(CControlBase* card) { Log += card ? 'c' : '0'; }
        CFastString Log;
    };
    const CMwNodRef<CMaker> maker = new CMaker;
    Manager->CardCreatedCallback = { *maker, &CMaker::OnCard };
    const CMwNodRef<CControlBase> card = Manager->CreateCardByTypeName("Picture");
    EXPECT_TRUE(card && card != Manager->DataTypes[1]->CardTemplate);
    Manager->DataTypes[1]->CardTemplate = nullptr;
    EXPECT_FALSE(Manager->CreateCardByTypeName("Picture"));
    EXPECT_EQ(maker->Log, "c0");
}

TEST(CardFiles, ReadOldLayoutsOfManagersAndGrids)
{
    const CMwNodRef<CGameControlCardManager> manager = new CGameControlCardManager;
    EXPECT_EQ(ToHex(Save(*manager)), ToHex(Hex("01 B0 09 03  0A 00 00 00  00 00 00 00  01 DE CA FA")));
    // These sizes pin down the layouts that are written. If one of them changes, files are written
    // differently, and the older layouts below must still load.
    EXPECT_EQ(Save(*CMwNodRef<CMwNod>(new CGameControlDataType)).size(), 20u);
    EXPECT_EQ(Save(*CMwNodRef<CMwNod>(new CGameControlGrid)).size(), 320u);
    EXPECT_EQ(Save(*CMwNodRef<CMwNod>(new CGameControlGridCard)).size(), 365u);

    const CMwNodRef<CGameControlDataType> type = new CGameControlDataType;
    ASSERT_TRUE(Load(*type, "00 C0 09 03  01 00 00 00 61  FF FF FF FF  01 DE CA FA"));
    EXPECT_TRUE(type->IsNamed("a"));
    ASSERT_TRUE(Load(*manager, "00 B0 09 03  0A 00 00 00  00 00 00 00  01 DE CA FA"));

    // Layouts 2 to 4 share this part, and 3 and 4 each add one number at the end. What a layout
    // lacks keeps its default: the name "Empty", no push by columns, caching on.
    const std::string filled = "FF FF FF FF  01 00 00 00  01 00 00 00 61  07 00 00 00 ";
    const struct {
        std::string File;
        bool HasDefault, PushesByColumns, Caches;
    } cases[] = {
        { "00 A0 0B 03  0A 00 00 00  01 00 00 00  FF FF FF FF ", false, false, true },
        { "01 A0 0B 03  FF FF FF FF ", false, false, true },
        { "02 A0 0B 03 " + filled, true, false, true },
        { "03 A0 0B 03 " + filled + "01 00 00 00 ", true, true, true },
        { "04 A0 0B 03 " + filled + "01 00 00 00  00 00 00 00 ", true, true, false },
    };
    for (const auto& [file, hasDefault, pushesByColumns, caches] : cases) {
        SCOPED_TRACE(file);
        const CMwNodRef<CGameControlGridCard> grid = new CGameControlGridCard;
        ASSERT_TRUE(Load(*grid, file + "01 DE CA FA"));
        EXPECT_EQ(grid->FillWithDefault, hasDefault);
        EXPECT_EQ(grid->DefaultCardName, hasDefault ? "a" : "Empty");
        EXPECT_EQ(grid->PushByColumns, pushesByColumns);
        EXPECT_EQ(grid->CacheAtCreation, caches);
    }
    const CMwNodRef<CGameControlGrid> grid = new CGameControlGrid;
    ASSERT_TRUE(Load(*grid, "04 90 0B 03  FF FF FF FF  01 00 00 00  00 00 00 00  01 DE CA FA"));
    EXPECT_TRUE(grid->HaveLocalData && !grid->HideLocalDataIfNone);
}

// A button that turns pages is bound to the control with the pages. This binding must stay, whether the button or the
// control comes first in the file.
TEST_F(CardScene, PageButtonsStayBoundInSavedAndCopiedFrames)
{
    for (const u32 classId : { ClassIdOf<CGameControlGrid>, ClassIdOf<CControlPager>, ClassIdOf<CControlListCard> })
        for (const bool isButtonFirst : { false, true }) {
            SCOPED_TRACE(testing::Message() << std::hex << classId << (isButtonFirst ? ", button first" : ""));
            const CMwNodRef<CControlFrame> frame = CreateControl<CControlFrame>();
            const CMwNodRef<CControlBase> pages = CreateControl(classId);
            pages->Id = CMwId("Pages");
            if (!isButtonFirst) frame->AddControl(*pages);
            const CMwNodRef<CControlButton> next = CreateControl<CControlButton>(),
                                            own = CreateControl<CControlButton>();
            next->Id = CMwId("ButtonNextPage");
            own->Id = CMwId("ButtonOwn");
            frame->AddControl(*next);
            frame->AddControl(*own);
            if (isButtonFirst) frame->AddControl(*pages);
            ASSERT_TRUE(next->BindMember(pages.Get(), "OnNextPage"));
            ASSERT_TRUE(own->BindMember(frame.Get(), "Draw"));
            // A class with a `ButtonNextPage` member also gets a reference to the button, so that
            // the two point at each other when the frame is saved and copied.
            if (SMwMemberPath path; path.SetFromText(*pages, "ButtonNextPage") == 0)
                pages->ParamSetByPath(path, next.Get());

            const auto loaded = LoadFile<CControlFrame>(SaveFile(*frame));
            const CMwNodRef<CSceneMobil> copy = frame->Duplicate();
            for (CMwNod* const other : { static_cast<CMwNod*>(loaded.Get()), static_cast<CMwNod*>(copy.Get()) }) {
                ASSERT_TRUE(other);
                auto* const root = static_cast<CControlFrame*>(other);
                // The owner must lie in the loaded or copied frame itself. A binding that still
                // led to the original frame would fail here.
                EXPECT_EQ(FindControlByName(root, "ButtonOwn")->GetMemberOwner(), root);
                const CMwNod* const owner = FindControlByName(root, "ButtonNextPage")->GetMemberOwner();
                EXPECT_TRUE(owner && owner == FindControlByName(root, "Pages"));
            }
        }
}

// In a damaged file, a grid may hold a control that holds the grid in turn. Such a file is not loaded.
TEST(CardGridFiles, GridsThatHoldThemselvesAreNotLoaded)
{
    const auto grid = CreateControl<CGameControlGrid>(), other = CreateControl<CGameControlGrid>();
    const auto card = CreateControl<CTestControl>();
    const auto model = CreateControl<CControlFrame>();
    model->AcceptOwnControls = true;
    const CMwNodRef<CSceneMobil> copy = model->Duplicate();
    static_cast<CControlFrame&>(*copy).AcceptOwnControls = true;
    static_cast<CControlFrame&>(*copy).AddControl(*CreateControl<CTestControl>());
    grid->BaseLocalData = other->BaseLocalData = static_cast<CControlBase*>(copy.Get());
    // Through this binding the card leads to `other`, so the saved grid also holds `other` and,
    // inside it, the copy that both grids share.
    ASSERT_TRUE(card->BindMember(other.Get(), "CurrentPage"));
    grid->AddControl(*card);
    std::string file = ToHex(Save(*grid));
    EXPECT_TRUE(Load(*CMwNodRef<CMwNod>(new CGameControlGrid), file));
    const std::string child = "03 00 00 00 FE FF FF FF ", end = "01 DE CA FA ", itself = "00 00 00 00 ";
    // The second match is wanted. Without one, `npos` + 24 wraps round to 23, which the check on
    // the next line rejects.
    const size_t ofCopy = file.find(child, file.find(child) + 1) + child.size();
    ASSERT_GT(ofCopy, child.size());
    // From there up to and including its end mark, the copy gives way to the number 0, which leads
    // back to the grid being read.
    file.replace(ofCopy, file.find(end, ofCopy) + end.size() - ofCopy, itself);
    const CLogCapture log;
    EXPECT_FALSE(Load(*CMwNodRef<CMwNod>(new CGameControlGrid), file));
    EXPECT_NE(log.Text.find("holds itself"), log.Text.npos) << log.Text;
}
