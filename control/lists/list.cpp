/*
 * Shows the rows of a bound list of nodes as pages of cells, with controls to turn the pages. The
 * paging methods set FirstLineIndex and call Draw, which scales the columns, aligns the first line
 * to a page, ends an edition whose row changes, and updates the lines and then the navigation.
 * Cells are created when a row first needs them and are bound to other rows as the pages turn.
 * m_Cells holds them line by line, NbColumns + 1 to a line, where column 0 stands for the line as
 * a whole.
 */
#include "control/lists/list.h"

#include "control/button.h"
#include "control/entry.h"
#include "control/label.h"
#include "control/lists/list_item.h"
#include "control/lookup.h"
#include "control/member_control.h"
#include "control/style/style.h"
#include "core/chunk_rows.h"
#include "core/members/member_kind.h"
#include "core/members/member_tags.h"
#include "core/text/format.h"
#include "input/desc.h"
#include "input/keys.h"

#include <algorithm>
#include <numeric>
#include <unordered_map>

// clang-format off
MW_CLASS_TABLE(CControlList) = {
    .ClassId = 0x0700F000,
    .Factory = MwNew<CControlList>,
    .Members = {
        FIELD(NbColumns, SET(SetNbColumns)),
        FIELD(NbLinesPerPage, SET(SetNbLinesPerPage)),
        FIELD(NbColumnsPerPage, SET(SetNbColumnsPerPage)),
        FIELD(Transpose),
        FIELD(FastPageStep),
        FIELD(ColumnStacks, .Access = kReadWrite | kFixedLength, .ElementName = "ColumnStack", SET(OnStacksWritten)),
        ACTION(ClearList),
        FIELD(LinesHeight),
        FIELD(HorizontalSpacing),
        FIELD(MarginLeft),
        FIELD(MarginRight),
        FIELD(AutoHideNavigationButtons),
        FIELD(ColumnsWidth, .Access = kReadWrite | kFixedLength, .ElementName = "ColumnWidth"),
        NODE(ColumnStyles, CControlStyle, .Access = kReadWrite | kFixedLength, .ElementName = "ColumnStyle",
            SET(OnStylesWritten)),
        ROW(ColumnReadOnly, EMwParam(u8(EMwParam::Bool) + 1), .Offset = offsetof(Self, ColumnReadOnly),
            .Array = ArrayOps<CFastArray<u32>>, .Access = kReadWrite | kFixedLength, .ElementName = "ColumnReadOnly"),
        ACTION(NextPage),
        ACTION(PrevPage),
        ACTION(NextPageFast),
        ACTION(PrevPageFast),
        VALUE(u32, CurLine, .Access = kRead, GET(GetFocusedOrTopLine)),
        VALUE(u32, CurPage, .Access = kRead, GET(GetCurrentPage)),
        VALUE(u32, NbLines, .Access = kRead, GET(GetLineCount)),
        VALUE(u32, NbPages, .Access = kRead, GET(GetPageCount)),
        VALUE(CFastArray<u32>, ChildIndexes, .Access = kRead, GET(GetChildIndexes)),
        FIELD(LineSelectionZOffset),
        VALUE(CControlStyle*, StyleLineSelected, GET(GetStyleLineSelected), SET(SetStyleLineSelected)),
    },
    .Chunks = {
        {0x000, kReadOnly, RUNS(DoFields(archive, it.NbColumns, it.NbLinesPerPage, it.LinesHeight, OldNod(), CFastString());
                                it.ArchiveColumns(archive, EColumnForm::First))},
        {0x001, kReadOnly, RUNS(DoFields(archive, it.NbColumns, it.NbLinesPerPage, it.FastPageStep, it.LinesHeight);
                                it.ArchiveColumns(archive, EColumnForm::Plain))},
        {0x002, kReadOnly, RUNS(archive.DoArray(&it.ColumnReadOnly))},
        {0x003, kReadOnly, RUNS(DoFields(archive, it.NbColumns, it.NbLinesPerPage, it.FastPageStep, it.LinesHeight);
                                it.ArchiveColumns(archive, EColumnForm::WithStyleIds))},
        {0x004, kReadOnly, RUNS(it.ReadStyleLineSelected(archive))},
        {0x005, kReadOnly, RUNS(it.ReadStyleLineSelected(archive);
                                DoFields(archive, it.LineSelectionZOffset))},
        {0x006, kReadOnly, RUNS(it.ReadOldLineSettings(archive, 6))},
        {0x007, kSaved, RUNS(DoFields(archive, it.NbColumns, it.NbLinesPerPage, it.NbColumnsPerPage);
                             it.ArchiveColumns(archive, EColumnForm::WithStyleIds))},
        {0x008, kReadOnly, RUNS(it.ReadOldLineSettings(archive, 8))},
        {0x009, kReadOnly, RUNS(it.ReadOldLineSettings(archive, 9))},
        {0x00A, kSaved, STORES(it.LinesHeight, it.LineSelectionZOffset, it.HorizontalSpacing, it.FastPageStep,
            it.Transpose, it.StyleLineSelected, it.MarginRight, it.MarginLeft, it.AutoHideNavigationButtons)},
    },
};
// clang-format on

CControlList::CControlList()
{
    IsReadOnly = AddFocusArea = false;
    IsStackNeeded = true;
}

void CControlList::OnCreate()
{
    CControlFrame::OnCreate();
    Resize({ 1, 5, 1 });
    // Resize has made the entries for column 0 and one more column. Column 0 then gets its own
    // values, as new columns start with a width of 0.2 and read-only.
    ColumnsWidth[0] = 0.5f;
    ColumnReadOnly[0] = 0;
}

// Reading and writing files.

void CControlList::ArchiveColumns(CClassicArchive& archive, EColumnForm form)
{
    const bool hasIds = form == EColumnForm::WithStyleIds;
    constexpr u32 kSmallestColumn = 3 * sizeof(u32);
    archive.DoCount(&ColumnStacks, kSmallestColumn);
    const u32 count = u32(ColumnStacks.size());
    // The chunk has read the numbers of columns and lines just before this call, so the shape is
    // already that of the file.
    const SSize size = GetShape();
    if (!archive.IsWriting && (!size.IsWithinLimit() || (count != 0 && count != NbColumns + 1)))
        archive.ThrowCorrupted("The list is too large, or its number of columns is wrong");
    // The file repeats the count before each list of column values. With style ids there are five
    // such lists, otherwise three, and the first count was read by DoCount above.
    for (u32 i = 1; i < (hasIds ? 5 : 3); ++i) {
        u32 other = count;
        DoFields(archive, other);
        if (other != count) archive.ThrowCorrupted("Some columns of the list are not complete");
    }
    if (form == EColumnForm::First) DoFields(archive, u32());
    if (!archive.IsWriting) {
        // Must run while m_Cells still holds the old cells, because it takes them out of the
        // children. Clearing m_Cells first would leave them there without an owner in the list.
        ClearList();
        ColumnsWidth.resize(count);
        ColumnStyles.resize(count);
        ColumnStyleIds.assign(count, CMwId());
        if (hasIds) ColumnReadOnly.resize(count);
        m_Cells.clear();
        m_Rows.clear();
    }
    for (u32 i = 0; i < count; ++i) {
        // A style that has an id is written as null, since the id is enough for GetColumnStyle to
        // find it again. On reading, the ids were emptied above, so this takes the other branch.
        CMwNodRef<CControlStyle> style = ColumnStyleIds[i].IsAssigned() ? nullptr : ColumnStyles[i];
        DoFields(archive, ColumnStacks[i], ColumnsWidth[i], style);
        if (hasIds) DoFields(archive, ColumnStyleIds[i], ColumnReadOnly[i]);
        if (!archive.IsWriting) ColumnStyles[i] = style;
    }
}

void CControlList::ReadStyleLineSelected(CClassicArchive& archive)
{
    StyleLineSelected.Set(*this, ReadField<CMwNodRef<CControlStyle>>(archive).Get());
}

void CControlList::ReadOldLineSettings(CClassicArchive& archive, u32 version)
{
    DoFields(archive, LinesHeight, LineSelectionZOffset, HorizontalSpacing, FastPageStep, Transpose);
    ReadStyleLineSelected(archive);
    // Each later form only adds fields at the end: 6 stops after the style, 8 adds the margins and
    // 9 also the hiding of the buttons.
    if (version >= 8) DoFields(archive, MarginRight, MarginLeft);
    if (version >= 9) DoFields(archive, AutoHideNavigationButtons);
}

// The order must match that of kControls in UpdateNavigation, because both are indexed by the same
// number. OnArchiveRead uses these ids to find the controls among the children that were read.
static constexpr const char* kNavigationIds[] = { "ListButtonPrev", "ListButtonNext", "ListLabelPage",
                                                  "ListButtonPrevFast", "ListButtonNextFast" };

// A child that is bound to this list, such as a button that turns the pages, is written without its owner, because the
// list itself is still being written. After reading, `UpdateNavigation` binds these buttons again.
void CControlList::ArchiveChild(CClassicArchive& archive, u32 index, CMwNodRef<CControlBase>* child)
{
    // On reading, the child does not exist yet, so there is nothing to unbind.
    CControlBase* const control = archive.IsWriting ? child->Get() : nullptr;
    const bool isBound = control && control->GetMemberOwner() == this;
    // A copy, because the binding is changed before the text is needed again to restore it.
    const CFastString action = isBound ? control->GetStackText() : "";
    if (isBound) control->BindMember(nullptr, action);
    CControlFrame::ArchiveChild(archive, index, child);
    if (isBound) control->BindMember(this, action);
}

void CControlList::OnArchiveRead()
{
    for (u32 i = 0; i < kNavigationCount; ++i) m_Navigation[i] = FindControlById(CMwId(kNavigationIds[i]), false);
    // Forms without style ids do not fill this list along with the other columns. If its size
    // doesn't fit, all columns become read-only.
    if (ColumnReadOnly.size() != ColumnStacks.size()) ColumnReadOnly.assign(ColumnStacks.size(), 1);
    // Column 0 is left out, because it spans the others. Draw later scales the columns to this
    // sum, so it must be taken from the widths as they were read.
    if (!ColumnsWidth.empty()) m_ColumnsTotalWidth = std::accumulate(ColumnsWidth.begin() + 1, ColumnsWidth.end(), 0.f);
    CControlFrame::OnArchiveRead();
}

// Columns and lines: their numbers, sizes and styles.

void CControlList::ResizeColumns(u32 count)
{
    ColumnStacks.resize(count);
    ColumnsWidth.resize(count, 0.2f);
    ColumnStyles.resize(count);
    ColumnStyleIds.resize(count);
    ColumnReadOnly.resize(count, 1);
}

// Changes the numbers of columns, lines and blocks of lines. The cells whose column, line and block still exist stay.
void CControlList::Resize(SSize size)
{
    // A shape beyond the limit is ignored, and the list stays as it was.
    if (!size.IsWithinLimit()) return;
    const auto held = Hold(this);
    const SSize old = GetShape();
    auto cells = std::exchange(m_Cells, {});
    m_Cells.resize(size.GetCellCount());
    for (size_t i = 0; i < cells.size(); ++i) {
        const u32 column = u32(i % (old.Columns + 1)), pageLine = u32(i / (old.Columns + 1));
        const u32 line = pageLine % old.LinesPerBlock, block = pageLine / old.LinesPerBlock;
        if (column <= size.Columns && line < size.LinesPerBlock && block < size.BlocksSideBySide)
            std::swap(cells[i], m_Cells[(size_t(line) + block * size.LinesPerBlock) * (size.Columns + 1) + column]);
    }
    if (size.Columns != old.Columns || ColumnStacks.empty()) ResizeColumns(size.Columns + 1);
    NbColumns = size.Columns;
    NbLinesPerPage = size.LinesPerBlock;
    NbColumnsPerPage = size.BlocksSideBySide;
    // The swaps have left null in the places of the cells that stay, so this releases just those
    // that have no place in the new shape.
    for (CMwNodRef<CControlBase>& cell : cells) Release(cell);
    MarkLayoutDirty();
}

void CControlList::OnStacksWritten(const CFastArray<CFastString>&)
{
    // The new members may need other kinds of controls, so `Draw` creates the cells anew.
    for (CMwNodRef<CControlBase>& cell : m_Cells) Release(cell);
    MarkLayoutDirty();
}

void CControlList::SetColumnStyle(u32 column, CControlStyle* style)
{
    if (column >= ColumnStyles.size()) return;
    ColumnStyles[column] = style;
    // With an id left here, ReleaseStyle would drop the style that was set, and GetColumnStyle
    // would fetch the one with that id instead.
    ColumnStyleIds[column] = {};
}

void CControlList::OnStylesWritten(const CFastArray<CMwNodRef<CControlStyle>>&)
{
    // An id is kept only while it still leads to the style in the same column; otherwise the
    // written style would be lost at the next release.
    for (u32 i = 0; i < ColumnStyles.size(); ++i)
        if (ColumnStyles[i].Get() != FindStyleInSheet(ColumnStyleIds[i])) ColumnStyleIds[i] = {};
    MarkLayoutDirty();
}

CControlStyle* CControlList::GetColumnStyle(u32 column)
{
    if (column >= ColumnStyles.size()) return nullptr;
    // Styles with an id are looked up on first use and kept until ReleaseStyle. If none is found,
    // the next call looks again.
    if (!ColumnStyles[column] && ColumnStyleIds[column].IsAssigned())
        ColumnStyles[column] = FindStyleInSheet(ColumnStyleIds[column]);
    return ColumnStyles[column].Get();
}

void CControlList::ReleaseStyle()
{
    CControlFrame::ReleaseStyle();
    StyleLineSelected.ReleaseIfById();
    // Only styles that can be found again by their id are dropped; one that was set directly has
    // no other source.
    for (u32 i = 0; i < ColumnStyles.size(); ++i)
        if (ColumnStyleIds[i].IsAssigned()) ColumnStyles[i] = nullptr;
}

// The cells of the list, and the buttons and the label of its pages. `RemoveControl` leaves them where they are: only
// the list itself takes them out.

void CControlList::Release(CMwNodRef<CControlBase>& own)
{
    // Empties the slot before the control is removed, while the local reference keeps it alive.
    // Calls the base class directly, because the override below refuses to remove the list's own
    // controls.
    if (const CMwNodRef<CControlBase> control = std::exchange(own, nullptr)) CControlFrame::RemoveControl(*control);
}

u32 CControlList::RemoveControl(CControlBase& control, bool keepInScene)
{
    const bool isOwn =
        std::ranges::find(m_Navigation, &control, &CMwNodRef<CControlBase>::Get) != std::end(m_Navigation) ||
        std::ranges::find(m_Cells, &control, &CMwNodRef<CControlBase>::Get) != m_Cells.end();
    return isOwn ? kNoPlace : CControlFrame::RemoveControl(control, keepInScene);
}

void CControlList::ClearList()
{
    const auto held = Hold(this);
    UnfocusGone(*this);
    for (CMwNodRef<CControlBase>& cell : m_Cells) Release(cell);
    // The navigation controls stay when the list is cleared, unless the list is to have none.
    if (WithoutNavigation)
        for (CMwNodRef<CControlBase>& control : m_Navigation) Release(control);
    MarkLayoutDirty();
}

void CControlList::Clean()
{
    ClearList();
    CControlFrame::Clean();
}

const CFastArray<u32>& CControlList::GetChildIndexes() const
{
    // Slots without a control map to kNoPlace through the null entry. The map avoids a search
    // through all children for each cell.
    std::unordered_map<const CControlBase*, u32> indices = { { nullptr, kNoPlace } };
    for (u32 i = 0; i < Childs.size(); ++i) indices.emplace(Childs[i].Get(), i);
    m_ChildIndexes.clear();
    for (const CMwNodRef<CControlBase>& control : m_Navigation) m_ChildIndexes.push_back(indices[control.Get()]);
    for (const CMwNodRef<CControlBase>& control : m_Cells) m_ChildIndexes.push_back(indices[control.Get()]);
    // Until Draw has run, m_Cells can be shorter than the shape asks for; the rest is filled with
    // kNoPlace. The result is kept in a member, so the next call overwrites it.
    m_ChildIndexes.resize(kNavigationCount + GetShape().GetCellCount(), kNoPlace);
    return m_ChildIndexes;
}

// Pages, the page keys, and clicks on lines.

bool CControlList::AcceptsMemberBinding() const
{
    const EMwParam type = GetMemberPath().GetTargetInfo().Type;
    return IsList(type) && ElementKind(type) == EMwParam::Class;
}

u32 CControlList::GetPageCount() const
{
    const u32 lineCount = GetLineCount(), pageSize = GetPageSize();
    if (lineCount == kUnknown) return kUnknown;
    // Rounds up, so 11 lines on pages of 5 make 3 pages. The sum is taken in 64 bits because it
    // could overflow u32.
    return pageSize ? u32((u64(lineCount) + pageSize - 1) / pageSize) : 0;
}

u32 CControlList::GetFocusedOrTopLine() const
{
    auto& list = const_cast<CControlList&>(*this);
    const u32 focused = GetFocusedIndex();
    const CControlBase* const child = focused == kNoPlace ? nullptr : list.Childs[focused].Get();
    const auto cell = std::ranges::find(m_Cells, child, &CMwNodRef<CControlBase>::Get);
    // The null check matters, because a null child would otherwise match the first empty slot in
    // m_Cells. A focused control that is not a cell, such as a page button, also leads to the top
    // line.
    if (!child || cell == m_Cells.end()) return FirstLineIndex;
    return FirstLineIndex + u32(cell - m_Cells.begin()) / (NbColumns + 1);
}

void CControlList::NextPage()
{
    const u32 pageCount = GetPageCount();
    // With an unknown number of pages there is no last page to stop at.
    if (pageCount != kUnknown && GetCurrentPage() + 1 >= pageCount) return;
    FirstLineIndex += GetPageSize();
    Draw();
}

void CControlList::PrevPage()
{
    // FirstLineIndex is unsigned, so stepping back from the first page would wrap it.
    if (GetCurrentPage() == 0) return;
    FirstLineIndex -= GetPageSize();
    Draw();
}

void CControlList::NextPageFast()
{
    const u32 pageCount = GetPageCount();
    if (pageCount != kUnknown && GetCurrentPage() + 1 >= pageCount) return;
    const u64 next = u64(GetCurrentPage()) + FastPageStep;
    // Stops at the last page: from page 8 of 10 with a step of 5, 13 is limited to 9.
    FirstLineIndex = u32(std::min<u64>(next, pageCount - 1)) * GetPageSize();
    Draw();
}

void CControlList::PrevPageFast()
{
    if (FirstLineIndex == 0) return;
    FirstLineIndex -= u32(std::min<u64>(FirstLineIndex, u64(FastPageStep) * GetPageSize()));
    Draw();
}

void CControlList::GoToLine(u32 line, bool focus)
{
    const u32 lineCount = GetLineCount(), pageSize = GetPageSize();
    if (lineCount == 0 || pageSize == 0) return;
    const auto held = Hold(this);
    line = std::min(line, lineCount - 1);
    FirstLineIndex = line / pageSize * pageSize;
    Draw();
    // Draw may have changed FirstLineIndex, so the place is worked out from its new value. If the
    // line is no longer on the page, the check below skips the focus.
    const u32 pageLine = line - FirstLineIndex;
    if (focus && pageLine < GetPageSize())
        if (const CMwNodRef<CControlBase> cell = GetCell(pageLine, 0)) FocusChild(cell.Get());
}

bool CControlList::OnInputEvent(const SInputValue& event)
{
    const auto held = Hold(this);
    if (CControlFrame::OnInputEvent(event)) return true;
    // The page keys are read as text input, because a held key repeats there.
    constexpr u32 kNext = SInputKey("NEXT") << 16, kPrior = SInputKey("PRIOR") << 16;
    if (event.Input != Input("_TextChar") || (event.Value != kNext && event.Value != kPrior)) return false;
    event.Value == kNext ? NextPage() : PrevPage();
    return true;
}

void CControlList::OnLineClicked()
{
    if (const CMwNodRef<CMwCmd> command = GetCommand(kCommandLineClicked)) command->Run();
}

// Drawing.

GmBoxAligned CControlList::ComputeBox(bool excludeBackground)
{
    return CControlContainer::ComputeBox(excludeBackground);
}

void CControlList::OnAddedToScene()
{
    // Hides the cells and cuts their bindings until Draw shows rows in them again. Before the
    // first Draw there may be no cells to hide.
    for (u32 line = 0; !m_Cells.empty() && line < GetPageSize(); ++line) HideLine(line);
    CControlFrame::OnAddedToScene();
}

CControlStyle* CControlList::GetLineStyle(u32 line)
{
    CControlStyle* const selected = StyleLineSelected.Resolve(*this);
    const auto isSelected = [&] {
        // A function set from outside decides alone. Without it, a row counts as selected if it is
        // a CControlListItem that says so.
        if (IsLineSelected) return IsLineSelected(line);
        const auto* const row = NodAs<CControlListItem>(GetBoundNodeList().GetNode(line));
        return row && row->IsSelected;
    };
    return selected && isSelected() ? selected : GetColumnStyle(0);
}

GmVec3 CControlList::GetLinePosition(u32 pageLine) const
{
    const float lean = 2 * const_cast<CControlList*>(this)->GetStyleOrDefault().Skew * LinesHeight;
    // Negative as long as the columns are wider than the spacing, because x grows to the left and
    // further blocks go to the right. ColumnsWidth[0] must already hold the sum from
    // ScaleColumnsToTotalWidth.
    const float blockStep = HorizontalSpacing - ColumnsWidth[0];
    const u32 length = Transpose ? NbColumnsPerPage : NbLinesPerPage;
    const float first = float(pageLine / length), second = float(pageLine % length);
    const float block = Transpose ? second : first, line = Transpose ? first : second;
    return { block * blockStep + line * lean, -line * LinesHeight, -0.01f };
}

void CControlList::ScaleColumnsToTotalWidth()
{
    const float sum = std::accumulate(ColumnsWidth.begin() + 1, ColumnsWidth.end(), 0.f);
    // A total of 1 and two columns of 0.2 give a scale of 2.5 and widths of 0.5. At the next Draw
    // the sum equals the total, so the widths stay. Without a total or a sum, the widths are left
    // as they are.
    const float scale = m_ColumnsTotalWidth > 0 && sum > 0 ? m_ColumnsTotalWidth / sum : 1;
    for (u32 i = 1; i < ColumnsWidth.size(); ++i) ColumnsWidth[i] *= scale;
    ColumnsWidth[0] = sum * scale;
}

void CControlList::AlignToPage(u32 lineCount)
{
    const u32 pageSize = GetPageSize();
    if (pageSize == 0) return;
    // If the list has become shorter, goes to its last line, or to 0 if it is empty, before
    // rounding down. With 12 lines and pages of 5, a first line of 15 becomes 11 and then 10.
    if (FirstLineIndex >= lineCount) FirstLineIndex = std::max(lineCount, 1u) - 1;
    FirstLineIndex -= FirstLineIndex % pageSize;
}

// Ends the edition of a cell that is about to show another row, so that what the user has typed is written to the old
// row. Returns the cell, or null if there is none.
CMwNodRef<CControlBase> CControlList::EndEditionIfRowChanges()
{
    const u32 focused = GetFocusedIndex();
    const CMwNodRef<CControlBase> cell = focused == kNoPlace ? nullptr : Childs[focused];
    const auto place = std::ranges::find(m_Cells, cell.Get(), &CMwNodRef<CControlBase>::Get);
    if (!cell || !cell->GetMemberOwner() || place == m_Cells.end()) return nullptr;
    const u32 pageLine = u32(place - m_Cells.begin()) / (NbColumns + 1);
    // FirstLineIndex already belongs to the new page while the cell is still bound to its old row,
    // so this must run after AlignToPage and before UpdateLine. If both rows are the same, the
    // edition goes on.
    if (GetBoundNodeList().GetNode(FirstLineIndex + pageLine) == cell->GetMemberOwner()) return nullptr;
    Unfocus(cell.Get());
    return cell;
}

void CControlList::Draw()
{
    const auto held = Hold(this);
    // Reading a file empties m_Cells, so the slots are made here before anything looks into them.
    m_Cells.resize(GetShape().GetCellCount());
    if (!ColumnStacks.empty()) {
        // Comes before the lines, because their positions and the boxes of the buttons use the
        // scaled widths.
        ScaleColumnsToTotalWidth();
        AlignToPage(GetLineCount());
        const CMwNodRef<CControlBase> edited = EndEditionIfRowChanges();
        const SControlBoundList rows = GetBoundNodeList();
        const u32 pageSize = GetPageSize();
        m_Rows.resize(pageSize);
        CPlaces places;
        for (u32 line = 0; line < pageSize && line < m_Rows.size(); ++line) UpdateLine(line, rows, places);
        // Applied after all lines, by control and not by index, because adding cells changes the
        // list of children.
        for (u32 i = 0; i < Childs.size(); ++i)
            if (const auto place = places.find(Childs[i].Get()); place != places.end())
                ChildsRelativeLocations[i].Transl = place->second;
        // Gives the focus back to the cell, which now edits the new row, unless it was hidden or
        // taken out because that row does not exist.
        if (edited && edited->GetIsVisible() && edited->GetParent() == this) FocusChild(edited.Get());
    }
    UpdateNavigation();
    CControlFrame::Draw();
}

// Gives a button its box. The button in column 0 covers the whole line and its margins.
void CControlList::SetBoxIfButton(CControlBase& cell, u32 column) const
{
    if (!cell.IsKindOf(ClassIdOf<CControlButton>)) return;
    // Leaves a gap of 5% between columns: a button in a column of 0.2 is 0.19 wide. A single
    // column needs no gap.
    const float spacing = NbColumns == 1 ? 1 : 0.95f;
    const GmVec3 min{ column == 0 ? -ColumnsWidth[0] - MarginRight : -ColumnsWidth[column] * spacing, 0, 0 };
    cell.Box.SetMinMax(min, { column == 0 ? MarginLeft : 0, LinesHeight, 0 });
}

CMwNodRef<CControlBase> CControlList::CreateCell(u32 column, CMwNod& row, CControlStyle* lineStyle)
{
    const CFastString& stack = ColumnStacks[column];
    CControlStyle* const style = column == 0 ? lineStyle : GetColumnStyle(column);
    CMwNodRef<CControlBase> cell;
    if (!stack.empty())
        cell = CreateControlForMemberName(&row, stack, style);
    else if (column == 0) {
        cell = CreateControl(ClassIdOf<CControlButton>);
        cell->SetStyle(style);
        ShowAsIcon(*cell);
    }
    // A column without a member gets no cell, except for column 0, which then gets a plain button.
    if (!cell) return nullptr;
    if (column == 0 && cell->IsKindOf(ClassIdOf<CControlButton>)) {
        cell->SetText({});
        // Replaces what the button would do for its member, so that a click on the line runs the
        // list's command.
        cell->ClearCommand(kCommandAction);
        cell->AddFastCallCommand(kCommandAction, MwBind<&CControlList::OnLineClicked>(*this));
    }
    const bool isText = cell->IsKindOf(ClassIdOf<CControlLabel>) || cell->IsKindOf(ClassIdOf<CControlEntry>);
    cell->AlignHorizontal = EAlignHorizontal::Left;
    cell->AlignVertical = isText ? EAlignVertical::VCenter2 : EAlignVertical::VCenter;
    // Cells are not saved with the list, because Draw creates them again from ColumnStacks.
    cell->IsNotArchived = true;
    cell->Relayout();
    return cell;
}

void CControlList::HideLine(u32 pageLine)
{
    for (u32 column = 0; column <= NbColumns; ++column)
        if (const CMwNodRef<CControlBase> cell = GetCell(pageLine, column)) {
            cell->SetIsVisible(false);
            cell->BindMember(nullptr, {});
        }
}

void CControlList::UpdateLine(u32 pageLine, const SControlBoundList& rows, CPlaces& places)
{
    const u32 line = FirstLineIndex + pageLine;
    CMwNod* const row = rows.GetNode(line);
    const auto held = Hold(row);
    // UpdateFromBoundValue later compares these two: a line marked as shown whose node has become
    // null has lost its row.
    m_Rows[pageLine].IsShown = row;
    m_Rows[pageLine].Nod = row;
    CControlStyle* const lineStyle = GetLineStyle(line);
    const GmVec3 position = GetLinePosition(pageLine);
    if (!row) HideLine(pageLine);
    float x = position.x;
    for (u32 column = 0; column <= NbColumns; ++column) {
        const float width = ColumnsWidth[column];
        CMwNodRef<CControlBase> cell = GetCell(pageLine, column);
        // Creates the cell only once there is a row for it, since the kind of control depends on
        // the row's member. A read-only list creates no button for the line.
        if (!cell && row && !(column == 0 && IsReadOnly) && (cell = CreateCell(column, *row, lineStyle))) {
            if (AddControl(*cell, position) == kNoPlace) continue;
            GetCell(pageLine, column) = cell;
        }
        if (cell && row) {
            cell->Id = CMwId::FromNumber(100 * pageLine + column);
            SetBoxIfButton(*cell, column);
            if (column == 0) cell->SetStyle(lineStyle);
            if (auto* const entry = NodAs<CControlEntry>(cell.Get())) entry->ClipLength = width * 0.98f;
            // A cell can be edited only if the list, the column and the member all allow it. The
            // binding must be set before the member can be asked.
            bool isReadOnly = IsReadOnly || (column != 0 && ColumnReadOnly[column]);
            if (!ColumnStacks[column].empty()) {
                cell->BindMember(row, ColumnStacks[column]);
                isReadOnly |= !cell->CanAccessBoundMember(true);
            }
            cell->SetReadOnly(isReadOnly);
            GmVec3 place{ x, position.y, position.z + (column == 0 ? LineSelectionZOffset : 0) };
            // x is the left edge of the column, so a centred cell moves half a width to the right
            // and a right-aligned one 98% of it: for 0.2 these are 0.1 and 0.196.
            if (column != 0 && cell->AlignHorizontal == EAlignHorizontal::HCenter) place.x -= width / 2;
            if (column != 0 && cell->AlignHorizontal == EAlignHorizontal::Right) place.x -= width * 0.98f;
            places[cell.Get()] = place;
            cell->SetIsVisible(true);
            cell->UpdateFromBoundValue();
            if (column == 0) cell->Draw();
        }
        // Column 0 covers the whole line, so column 1 starts at the same edge.
        if (column != 0) x -= width;
    }
    OnLineUpdated(pageLine, row, line, position);
}

// Hides the lines whose rows have been deleted since the list was last drawn.
void CControlList::UpdateFromBoundValue()
{
    // The shape may have changed since m_Rows was filled, so the smaller of the two numbers is the
    // limit.
    for (u32 line = 0; line < std::min<size_t>(m_Rows.size(), GetPageSize()); ++line) {
        SRow& row = m_Rows[line];
        if (!row.IsShown || row.Nod) continue;
        row.IsShown = false;
        HideLine(line);
    }
}

void CControlList::UpdateHover()
{
    const auto held = Hold(this);
    // Hides the lines of deleted rows first, so that the hover is worked out without them.
    UpdateFromBoundValue();
    CControlFrame::UpdateHover();
}

void CControlList::UpdateNavigation()
{
    constexpr struct {
        const char *Type, *Text, *Action;
        float Y;
    } kControls[] = {
        { "Button", "Prev", "PrevPage", 0 },
        { "Button", "Next", "NextPage", -0.4f },
        { "Label", "1/1", "", -0.2f },
        { "Button", "<<<", "PrevPageFast", -0.6f },
        { "Button", ">>>", "NextPageFast", -0.8f },
    };
    const u32 pageCount = GetPageCount(), page = GetCurrentPage();
    // Applies only with AutoHideNavigationButtons and when everything fits on one page.
    const bool isHidden = pageCount < 2 && AutoHideNavigationButtons;
    for (u32 i = 0, existing = 0; i < kNavigationCount; ++i) {
        const auto& [type, text, action, y] = kControls[i];
        const bool isFast = i == kPrevFast || i == kNextFast;
        // The fast buttons are created only if there is a step for them. Controls that already
        // exist, such as those read from a file, are updated below in any case.
        if (!m_Navigation[i] && !WithoutNavigation && !ColumnStacks.empty() && (FastPageStep != 0 || !isFast)) {
            m_Navigation[i] = CreateChild({ .Id = kNavigationIds[i],
                                            .Type = type,
                                            .Text = Widen(text),
                                            .MemberOwner = *action ? this : nullptr,
                                            .MemberPath = action });
            // In `Childs`, the navigation controls come first, even if they are created after the cells.
            if (m_Navigation[i] && AddControl(*m_Navigation[i], { 0.2f, y, 0 }) != kNoPlace)
                MoveControl(FindIndex(m_Navigation[i].Get()), existing);
        }
        const CMwNodRef<CControlBase> control = m_Navigation[i];
        if (!control) continue;
        // Counts the navigation controls so far, which is the index in `Childs` where the next new
        // one belongs.
        ++existing;
        // Repeated at each Draw, because buttons read from a file come without their owner.
        if (*action) control->BindMember(this, action);
        if (i == kPageLabel) {
            // A hidden label is made blank and not invisible. An unknown number of pages shows
            // just the current one, and an empty list shows "1/1".
            CFastStringInt number = isHidden                ? u" "
                                    : pageCount == kUnknown ? Widen(Format("%u", page + 1))
                                                            : Widen(Format("%u/%u", page + 1, std::max(pageCount, 1u)));
            if (!isHidden) control->SetIsVisible(true);
            SetControlText(control.Get(), number);
            continue;
        }
        // The two backward buttons end at page 0, the forward ones at the last page. With an
        // unknown number of pages, the forward ones stay usable.
        const bool isEnd = i == kPrev || i == kPrevFast ? page == 0 : pageCount != kUnknown && page + 1 >= pageCount;
        control->SetReadOnly(isEnd || isHidden);
        control->SetIsVisible(!isHidden);
    }
}
