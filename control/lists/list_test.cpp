/*
 * Tests a list control that shows the rows of an object, a page at a time, with one child control
 * per cell. The fixture binds a list to the Rows of an owner; tests then change the rows or the
 * list, let it draw, and look up its children by id or by line and column. State without an
 * accessor is read by member name. One test makes random changes and compares the page with a
 * plain calculation of which row belongs in each line. The file tests load old and damaged chunks
 * and watch the memory that loading takes. A page has 5 lines unless a test changes it.
 */
#include "control/lists/list.h"

#include "control/button.h"
#include "control/entry.h"
#include "control/label.h"
#include "control/lists/list_item.h"
#include "control/text/text_edition.h"
#include "control/values/slider.h"
#include "input/desc.h"
#include "input/keys.h"
#include "tests/allocations.h"
#include "tests/controls.h"
#include "tests/fixtures.h"

#include <random>

namespace {

// A row, and an object that owns rows.
struct CRow : CControlListItem {
    MW_CLASS(CRow, CControlListItem)

    bool IsOn = false;
    float Share = 0;
};
struct CRows : CMwNod {
    MW_CLASS(CRows, CMwNod)

    CFastBuffer<CMwNodRef<CRow>> Rows;
};

} // namespace
// Stands outside the unnamed namespace because a specialisation must be declared in a namespace
// that encloses its template. The number is that of the table below.
template <> inline constexpr u32 ClassIdOf<CRow> = 0x07FFC000;

// clang-format off
MW_CLASS_TABLE(CRow) = { .ClassId = 0x07FFC000, .Members = { FIELD(IsOn), FIELD(Share) } };
MW_CLASS_TABLE(CRows) = { .ClassId = 0x07FFD000, .Members = { NODE(Rows, CRow) } };
// clang-format on

namespace {

struct ControlLists : ControlScene {
    ControlLists()
    {
        Frame();
        EXPECT_TRUE(List->BindMember(Owner.Get(), "Rows"));
    }
    void Fill(u32 count)
    {
        Owner->Rows.clear();
        while (count--) Owner->Rows.emplace_back(new CRow);
        List->Draw();
        Frame();
    }
    CControlBase* Child(const char* name) const { return List->FindControlById(CMwId(name), false); }
    CFastStringInt PageText() const { return static_cast<CControlLabel&>(*Child("ListLabelPage")).Label; }
    // Returns a cell; column 0 is the button of the line.
    CControlBase* Cell(u32 pageLine, u32 column) const
    {
        const auto& indices = Member<CFastArray<u32>>(*List, "ChildIndexes");
        const u32 index = indices[5 + pageLine * (Member<u32>(*List, "NbColumns") + 1) + column];
        return index < List->GetChilds().size() ? List->GetChilds()[index].Get() : nullptr;
    }

    const CMwNodRef<CRows> Owner = new CRows;
    const CMwNodRef<CControlList> List = Add<CControlList>("List");
};

} // namespace

TEST_F(ControlLists, TurnTheirPages)
{
    Fill(12);
    EXPECT_TRUE(Child("ListButtonPrev")->IsReadOnly);
    // 12 rows make 3 pages of 5. The label is read before each press, so the second 3/3 shows that
    // a press on the last page changes nothing.
    for (const char16_t* page : { u"1/3", u"2/3", u"3/3", u"3/3" }) {
        EXPECT_EQ(PageText(), page);
        Child("ListButtonNext")->OnAction();
    }
    for (u32 i = 0; i < 3; ++i) List->PrevPage();
    EXPECT_EQ(PageText(), u"1/3");

    // Page 2 starts at row 5. With 10 lines, the list must show the page that contains this row,
    // which is the first of two.
    List->NextPage();
    List->SetNbLinesPerPage(10);
    List->Draw();
    EXPECT_EQ(PageText(), u"1/2") << "rows 0 to 9";
    Fill(3);
    EXPECT_EQ(PageText(), u" ");
    EXPECT_FALSE(Child("ListButtonNext")->GetIsVisible());

    List->SetNbLinesPerPage(5);
    List->FastPageStep = 2;
    Fill(60);
    // Row 50 starts a page. Two pages further would be row 60, past the end, so the fast step
    // stops at the last page, which starts at row 55. Two pages back from there is 55 - 10 = 45.
    List->GoToLine(50, false);
    Child("ListButtonNextFast")->OnAction();
    EXPECT_EQ(Member<u32>(*List, "CurLine"), 55u);
    List->PrevPageFast();
    EXPECT_EQ(Member<u32>(*List, "CurLine"), 45u);
}

TEST_F(ControlLists, HaveTheirPageButtonsAsFirstChildren)
{
    const CMwNodRef<CControlList> bound = Add<CControlList>("Bound before its first picture");
    Owner->Rows.assign(12, new CRow);
    bound->BindMember(Owner.Get(), "Rows");
    bound->FastPageStep = 5;
    Fill(12);
    for (const CControlList* list : { List.Get(), bound.Get() }) {
        EXPECT_EQ(list->GetChilds()[0]->GetIdName(), "ListButtonPrev");
        EXPECT_EQ(list->GetChilds()[1]->GetIdName(), "ListButtonNext");
    }
}

TEST_F(ControlLists, GoToALineAndMarkSelectedLines)
{
    List->GoToLine(23, true);
    List->SetNbLinesPerPage(10);
    List->GoToLine(23, true);
    EXPECT_FALSE(List->HasFocus());
    Fill(40);
    List->GoToLine(23, true);
    ASSERT_TRUE(List->HasFocus());
    EXPECT_EQ(List->GetChilds()[List->GetFocusedIndex()]->GetIdName(), "#300");
    EXPECT_EQ(Member<u32>(*List, "CurLine"), 23u);

    const CMwNodRef<CControlStyle> selected = new CControlStyle;
    List->StyleLineSelected.Set(*List, selected.Get());
    Owner->Rows[21]->IsSelected = true;
    List->Draw();
    EXPECT_EQ(&Cell(1, 0)->GetStyleOrDefault(), selected.Get());
    EXPECT_NE(&Cell(2, 0)->GetStyleOrDefault(), selected.Get());
    List->IsLineSelected = [](u32 line) { return line == 22; };
    List->Draw();
    EXPECT_NE(&Cell(1, 0)->GetStyleOrDefault(), selected.Get());
    EXPECT_EQ(&Cell(2, 0)->GetStyleOrDefault(), selected.Get());

    // A key is passed in the bits from 16 upwards, while a typed character is passed as the plain
    // value. NEXT turns from page 2 to page 3.
    EXPECT_TRUE(List->OnInputEvent({ Input("_TextChar"), SInputKey("NEXT") << 16 }));
    EXPECT_EQ(List->GetCurrentPage(), 3u);
}

// Applies 400 random changes and checks the whole page after each. The fixed seed gives the same
// sequence on each run, so a failure can be repeated and found by the step number in its message.
TEST_F(ControlLists, ShowTheirRowsWhateverChanges)
{
    constexpr const char* kMembers[] = { "IsOn", "Share" };
    std::mt19937 random(1);
    CControlList& list = *List;
    list.ColumnStacks[1] = kMembers[1];
    for (u32 i = 0; i < 400; ++i) {
        switch (random() % 8) {
        case 0:
            list.SetNbColumns(random() % 4);
            // Columns that have just been added may have no member yet. Odd columns get Share and
            // even ones IsOn, the rule by which the check below knows what to expect.
            for (u32 column = 1; column < list.ColumnStacks.size(); ++column)
                if (list.ColumnStacks[column].empty()) list.ColumnStacks[column] = kMembers[column % 2];
            break;
        case 1:
            list.SetNbLinesPerPage(random() % 7);
            break;
        case 2:
            list.SetNbColumnsPerPage(random() % 3);
            break;
        case 3:
            Add(list, "Foreign");
            break;
        case 4:
            if (CControlBase* foreign = Child("Foreign")) list.RemoveControl(*foreign);
            break;
        case 5:
            Fill(random() % 30);
            break;
        case 6:
            if (!Owner->Rows.empty()) Owner->Rows.erase(Owner->Rows.begin() + random() % Owner->Rows.size());
            Frame();
            break;
        case 7:
            list.MoveControl(random() % 8, random() % 8);
            list.NextPage();
            break;
        }
        list.Draw();
        const u32 first = list.GetCurrentPage() * list.GetPageSize(), columns = Member<u32>(list, "NbColumns");
        for (u32 line = 0; line < list.GetPageSize(); ++line)
            for (u32 column = 1; column <= columns; ++column) {
                const CControlBase* const cell = Cell(line, column);
                CRow* const row = first + line < Owner->Rows.size() ? Owner->Rows[first + line].Get() : nullptr;
                // A line past the last row may have no cell or a hidden one, but not a visible
                // one.
                ASSERT_EQ(row != nullptr, cell && cell->GetIsVisible()) << i << ' ' << line << ' ' << column;
                if (!row) continue;
                ASSERT_EQ(cell->GetMemberOwner(), row);
                ASSERT_EQ(cell->GetStackText(), kMembers[column % 2]);
            }
    }
    // The random steps may have left the list without lines or rows. This makes sure that the cell
    // used below exists.
    list.SetNbLinesPerPage(1);
    list.SetNbColumnsPerPage(1);
    Fill(1);
    EXPECT_EQ(Root->AddControl(*Cell(0, 0)), kNoPlace) << "the list keeps its own";
}

TEST_F(ControlLists, ShowAndEditTexts)
{
    List->SetNbColumns(2);
    List->ColumnStacks = { "", "Str1", "Nat2" };
    List->ColumnReadOnly[1] = 0;
    for (u32 i = 0; i < 12; ++i) {
        Owner->Rows.emplace_back(new CRow);
        Owner->Rows[i]->Str1 = "row " + std::to_string(i);
        Owner->Rows[i]->Nat2 = 100 * i;
    }
    List->Draw();
    Frame();
    auto* const entry = NodAs<CControlEntry>(Cell(0, 1));
    ASSERT_TRUE(entry);
    const auto& number = static_cast<CControlEntry&>(*Cell(0, 2));
    EXPECT_EQ(entry->String, u"row 0");
    EXPECT_FALSE(entry->IsReadOnly);
    EXPECT_TRUE(number.IsReadOnly);
    EXPECT_FLOAT_EQ(entry->ClipLength, 0.2f * 0.98f);
    List->NextPage();
    // The cells stay and are bound to other rows when the page turns, so `entry` and `number` can
    // still be used here.
    EXPECT_EQ(entry->String, u"row 5");
    EXPECT_EQ(number.String, u"500");

    // The user types into a row and turns the page. The text stays in its row, and the focus goes to the row that takes
    // its place.
    ASSERT_TRUE(FocusControl(*entry));
    // With the whole text selected, the typed x replaces "row 5" instead of being added to it.
    entry->GetEdition()->SelectAll();
    EXPECT_TRUE(Root->OnInputEvent({ Input("_TextChar"), 'x' }));
    EXPECT_TRUE(Root->OnInputEvent({ Input("_TextChar"), SInputKey("NEXT") << 16 }));
    EXPECT_EQ(List->GetCurrentPage(), 2u);
    EXPECT_TRUE(entry->HasFocus());
    // Losing the focus must not write the x into row 10, which the entry shows by now.
    Unfocus(entry);
    EXPECT_EQ(Owner->Rows[5]->Str1, "x");
    EXPECT_EQ(Owner->Rows[10]->Str1, "row 10");
    EXPECT_EQ(entry->String, u"row 10");
    EXPECT_TRUE(entry->AddFocusArea);
    List->IsReadOnly = true;
    List->Draw();
    EXPECT_FALSE(entry->AddFocusArea) << "it also looks so";
}

TEST_F(ControlLists, HideRowsThatAreDeleted)
{
    Fill(2);
    ASSERT_TRUE(Cell(1, 0)->GetIsVisible());
    ASSERT_TRUE(FocusControl(*Cell(0, 0)));
    // The test does not call Draw after this. The next frame has to notice the missing row by
    // itself, even while the focus is in the list.
    Owner->Rows.pop_back();
    Frame();
    EXPECT_FALSE(Cell(1, 0)->GetIsVisible());
    EXPECT_TRUE(Cell(0, 0)->GetIsVisible());
}

TEST_F(ControlLists, SaveTheirColumns)
{
    Fill(20);
    List->SetNbColumns(2);
    List->ColumnStacks = { "", "Str1", "Nat2" };
    List->ColumnReadOnly[2] = 0;
    const CMwNodRef<CControlList> loaded = LoadFile<CControlList>(SaveFile(*List));
    ASSERT_TRUE(loaded);
    EXPECT_EQ(loaded->ColumnStacks, List->ColumnStacks);
    EXPECT_EQ(loaded->ColumnReadOnly, List->ColumnReadOnly);
    EXPECT_EQ(Member<u32>(*loaded, "NbLinesPerPage"), 5u);
    ASSERT_TRUE(loaded->BindMember(Owner.Get(), "Rows"));
    loaded->Draw();
    loaded->FindControlById(CMwId("ListButtonNext"))->OnAction();
    EXPECT_EQ(loaded->GetCurrentPage(), 1u);
    EXPECT_EQ(loaded->GetChilds().size(), 18u) << "15 cells, and the buttons that were saved";
}

TEST(ControlListFiles, ReadOldListsAndRefuseDamagedLists)
{
    const CMwNodRef<CControlList> list = new CControlList;
    const std::string columns = "01 F0 00 07  01 00 00 00  05 00 00 00  00 00 00 00  00 00 80 3F  02 00 00 00 ";
    const std::string cells = "00 00 00 00  00 00 00 3F  FF FF FF FF  01 00 00 00 61  00 00 80 3E  FF FF FF FF ";
    ASSERT_TRUE(Load(*list, columns + "02 00 00 00  02 00 00 00 " + cells + "01 DE CA FA"));
    EXPECT_EQ(list->ColumnStacks, (CFastArray<CFastString>{ "", "a" }));
    EXPECT_EQ(list->ColumnReadOnly.size(), 2u);
    EXPECT_FALSE(
        Load(*CMwNodRef<CMwNod>(new CControlList), columns + "02 00 00 00  01 00 00 00 " + cells + "01 DE CA FA"));
    EXPECT_FALSE(Load(*CMwNodRef<CMwNod>(new CControlList),
                      "07 F0 00 07  FF FF FF 0F  01 00 00 00  01 00 00 00  00 00 00 10  00 00 00 10  00 00 00 10"));
    EXPECT_EQ(Save(*CMwNodRef<CMwNod>(new CControlList)).size(), 240u);
}

TEST(ControlListFiles, ReadTheLayoutFromOldChunks)
{
    const std::string height = "00 00 00 40 ", none = "FF FF FF FF ", two = "02 00 00 00 ", zero = "00 00 00 00 ";
    const std::string width = "00 00 00 3F ", name = "01 00 00 00 61 ", yes = "01 00 00 00 ";
    const std::string shape = yes + two, cells = zero + width + none + name + width + none;
    const std::string withIds = zero + width + none + "03 00 00 00 " + none + zero + name + width + none + none + yes;
    // what chunks 6, 8 and 9 begin with: height, depth, spacing, fast step, transposed, no style for selected lines
    const std::string lines = height + width + width + two + yes + none;
    // `height` and `width` are read back as 2 and 0.5, so a member that is taken from the wrong
    // one of the two is noticed.
    const struct {
        std::string Chunk;
        const char* Member;
        float Value;
    } cases[] = {
        { "00 F0 00 07 " + shape + height + none + zero + two + two + two + zero + cells, "LinesHeight", 2 },
        { "01 F0 00 07 " + shape + two + height + two + two + two + cells, "LinesHeight", 2 },
        { "03 F0 00 07 " + shape + two + height + two + two + two + two + two + withIds, "LinesHeight", 2 },
        { "05 F0 00 07 " + none + width, "LineSelectionZOffset", 0.5f },
        { "06 F0 00 07 " + lines, "HorizontalSpacing", 0.5f },
        { "08 F0 00 07 " + lines + height + width, "MarginLeft", 0.5f },
        { "09 F0 00 07 " + lines + height + width + zero, "MarginRight", 2 },
    };
    for (const auto& [chunk, member, value] : cases) {
        SCOPED_TRACE(chunk);
        const CMwNodRef<CControlList> list = new CControlList;
        ASSERT_TRUE(Load(*list, chunk + "01 DE CA FA"));
        EXPECT_EQ(Member<float>(*list, member), value);
        if (list->ColumnStacks.empty()) continue;
        EXPECT_EQ(list->ColumnStacks[1], "a");
        EXPECT_EQ(list->ColumnsWidth[1], 0.5f);
        // Compared with its own first entry: this fixes the size and the second entry, and leaves
        // the first one open.
        EXPECT_EQ(list->ColumnReadOnly, (CFastArray<u32>{ list->ColumnReadOnly[0], 1 }));
        // 9 is the 5 leading entries and 4 for cells, none of which has a control yet.
        EXPECT_EQ(Member<CFastArray<u32>>(*list, "ChildIndexes"), CFastArray<u32>(9, kNoPlace));
    }
}

// A list takes no memory for its lines before it is shown, however many lines the file asks for.
TEST(ControlListFiles, LoadingTakesNoMemoryForTheLines)
{
    const std::vector<u8> file = Hex("07 F0 00 07  00 00 00 00  00 00 01 00  01 00 00 00  00 00 00 00  00 00 00 00"
                                     "00 00 00 00  00 00 00 00  00 00 00 00  01 DE CA FA");
    const CMwNodRef<CControlList> list = new CControlList;
    // Counting starts once the file is converted and the list is created, so that neither adds to
    // the bytes of the load.
    const CAllocations allocations;
    ASSERT_TRUE(Load(*list, file));
    EXPECT_LT(allocations.GetRequestedBytes(), 10'000u);
}

TEST(ControlListFiles, KeepTheUnicodeTextsOfRows)
{
    const CMwNodRef<CControlListItem> item = new CControlListItem;
    EXPECT_EQ(Save(*item).size(), 140u);
    item->StrInt1 = u"\u00E9";
    const std::string file = ToHex(Save(*item));
    // The length counts bytes: 3 for the UTF-8 byte order mark and 2 for the letter. Hex and ToHex
    // together bring the pattern into the same spelling as `file`.
    EXPECT_NE(file.find(ToHex(Hex("05 00 00 00 EF BB BF C3 A9"))), std::string::npos);
    const CMwNodRef<CControlListItem> loaded = new CControlListItem;
    ASSERT_TRUE(Load(*loaded, file));
    EXPECT_EQ(loaded->StrInt1, item->StrInt1);
}
