/*
 * Places child controls in cells and shows or hides them by pages. Each child has a square, which
 * GetCell turns into a column and a row; FindBorders derives the sizes of columns and rows from
 * the children's boxes, and LayOut makes cells of them and sets the children's locations.
 * ChildsSquares, ChildsSquaresParam and m_Places run parallel to Childs, so adding, removing or
 * moving a child must change them all together. UpdateChildren runs the layout if there is a
 * sector, and Draw sets the visibility of the children before the base class draws.
 */
#include "control/lists/grid.h"

#include "control/text.h"
#include "core/chunk_rows.h"
#include "core/gm/gm_real.h"
#include "core/members/member_tags.h"
#include "core/text/format.h"

#include <algorithm>
#include <charconv>
#include <cmath>

// clang-format off
MW_CLASS_TABLE(CControlGrid) = {
    .ClassId = 0x07015000,
    .Factory = MwNew<CControlGrid>,
    .Members = {
        FIELD(ChildsSquares, .Access = kReadWrite | kFixedLength, .ElementName = "Square", SET(OnSquaresWritten)),
        FIELD(ChildsSquaresParam, .Access = kReadWrite | kFixedLength, .ElementName = "Square",
            SET(OnSquareTextsWritten)),
        NODE(MainLayout, CControlLayout),
        FIELD(PackEmptyRows),
        FIELD(ResizeTextWidth),
        FIELD(ResizeTextHeight),
        FIELD(ForceColumnsUniformWidth),
        FIELD(ForceRowsUniformHeight),
        FIELD(ForceColumnsWidths, .Access = kReadWrite | kFixedLength, .ElementName = "Width"),
        FIELD(HorizontalSkewOffset),
        FIELD(VerticalSkewOffset),
        FIELD(PagedGrid_Enable),
        FIELD(PagedGrid_NbLinesPerPage),
        FIELD(PagedGrid_FastPageStep),
        FIELD(CurrentPage, SET(SetPageMember)),
        FIELD(PageCount, .Access = kRead),
        ACTION(OnNextPage),
        ACTION(OnPrevPage),
        ACTION(OnFastPrevPage),
        ACTION(OnFastNextPage),
        ACTION(OnFirstPage),
        ACTION(OnLastPage),
    },
    .Chunks = {
        {0x000, kReadOnly, RUNS(for (GmVec2& square : it.ChildsSquares) DoFields(archive, square))},
        {0x001, kSaved, STORES(it.MainLayout, bool(), bool(), it.ForceColumnsUniformWidth, it.ForceRowsUniformHeight)},
        {0x002, kReadOnly, RUNS(archive.DoArray(&it.ForceColumnsWidths))},
        {0x003, kSaved, RUNS(archive.DoArray(&it.ForceColumnsWidths); DoFields(archive, it.PackEmptyRows))},
        {0x004, kSaved, STORES(it.ResizeTextWidth, it.ResizeTextHeight)},
        {0x005, kSaved, STORES(it.HorizontalSkewOffset, it.VerticalSkewOffset)},
        {0x006, kSaved, VERSIONED(0, DoFields(archive, it.PagedGrid_Enable, it.PagedGrid_FastPageStep,
                                              it.PagedGrid_NbLinesPerPage))},
    },
};
// clang-format on

void CControlGrid::OnCreate()
{
    CControlContainer::OnCreate();
    MainLayout = new CControlLayout;
}

void CControlGrid::OnArchiveRead()
{
    CControlContainer::OnArchiveRead();
    // Marks the box from the file as the grid's own result. Otherwise the first LayOut would take
    // it for a box that others have set and align the cells in it.
    m_OwnBox = Box;
    UpdateFromSquares();
}

// Squares: the column and the row of each child. GetCell rounds and limits them, because files and tools can set them
// to any numbers.

CControlGrid::SCell CControlGrid::GetCell(u32 index) const
{
    constexpr float kLast = 0xFFFF;
    const GmVec2 square = ChildsSquares[index];
    // Adding 0.5 before the cut to an integer rounds to the nearest cell: 2.4 gives 2, 2.6 gives
    // 3, -3 gives 0 and 1e9 gives 65535. The limit also keeps column + 1 from overflowing.
    return { u32(ClampReal(square.x + 0.5f, 0, kLast)), u32(ClampReal(square.y + 0.5f, 0, kLast)) };
}

CControlGrid::SCell CControlGrid::GetGridSize() const
{
    // Even a grid without children counts as one column and one row, so FindBorders has sizes to
    // work with and Draw can subtract 1 from the number of rows.
    SCell size{ 1, 1 };
    for (u32 i = 0; i < ChildsSquares.size(); ++i) {
        const auto [column, row] = GetCell(i);
        size = { std::max(size.Column, column + 1), std::max(size.Row, row + 1) };
    }
    return size;
}

CFastString CControlGrid::GetSquareText(u32 index) const
{
    const auto [column, row] = GetCell(index);
    const float depth = m_Places[index].Depth;
    // A depth of nearly 0 is left out of the text, and OnSquareTextsWritten reads a text without a
    // depth as depth 0.
    return std::fabs(depth) > 1e-5f ? Format("%u,%u,%g", column, row, depth) : Format("%u,%u", column, row);
}

void CControlGrid::UpdateFromSquares()
{
    for (u32 i = 0; i < ChildsSquares.size(); ++i) ChildsSquaresParam[i] = GetSquareText(i);
    // Cuts the widths of columns that are no longer used, and gives new columns an automatic
    // width.
    ForceColumnsWidths.resize(GetGridSize().Column, kAutomatic);
    MarkLayoutDirty();
}

void CControlGrid::OnSquareTextsWritten(const CFastArray<CFastString>& texts)
{
    for (u32 i = 0; i < texts.size(); ++i) {
        // An unchanged text is skipped, because parsing it would replace the stored square and
        // depth by the rounded numbers of the text.
        if (texts[i] == GetSquareText(i)) continue;
        float values[3] = {};
        const char *at = texts[i].data(), *const end = at + texts[i].size();
        for (float& value : values) {
            while (at != end && (*at == ' ' || *at == ',')) ++at;
            // If no number can be read, from_chars leaves the value at 0 and does not advance.
            // "2;5" therefore gives column 2 and row 0, because the semicolon is not skipped.
            at = std::from_chars(at, end, value).ptr;
        }
        ChildsSquares[i] = { values[0], values[1] };
        m_Places[i].Depth = values[2];
    }
    // Writes the texts anew from the parsed numbers, so that they show the limited cell and not
    // what was typed.
    UpdateFromSquares();
}

void CControlGrid::SetChildSquare(u32 index, u32 column, u32 row)
{
    if (index >= Childs.size()) return;
    // Must be read before the square is overwritten, because DropUnusedColumnWidths needs the
    // column that the child has left.
    const u32 formerColumn = GetCell(index).Column;
    ChildsSquares[index] = { float(column), float(row) };
    ChildsSquaresParam[index] = GetSquareText(index);
    EnsureColumnHasWidth(GetCell(index).Column);
    DropUnusedColumnWidths(formerColumn);
    MarkLayoutDirty();
}

u32 CControlGrid::FindChildAt(u32 column, u32 row) const
{
    for (u32 i = 0; i < ChildsSquares.size(); ++i)
        if (const SCell cell = GetCell(i); cell.Column == column && cell.Row == row) return i;
    return kNoPlace;
}

// Children.

void CControlGrid::InsertChildSquare(u32 index, const GmVec3& square)
{
    ChildsSquares.insert(ChildsSquares.begin() + index, GmVec2{ square.x, square.y });
    m_Places.insert(m_Places.begin() + index, SPlace{ square.z });
    // GetSquareText reads the square and the depth at this index, so both must be inserted before
    // the text.
    ChildsSquaresParam.insert(ChildsSquaresParam.begin() + index, GetSquareText(index));
    EnsureColumnHasWidth(GetCell(index).Column);
}

void CControlGrid::EnsureColumnHasWidth(u32 column)
{
    if (column >= ForceColumnsWidths.size()) ForceColumnsWidths.resize(column + 1, kAutomatic);
}

// Must be called after a child has left `formerColumn`. Drops the last columns if they are empty.
void CControlGrid::DropUnusedColumnWidths(u32 formerColumn)
{
    // The list can become shorter only if the last column was left. With children in columns 0 and
    // 3, removing the one in column 3 cuts the list from four widths to one.
    if (formerColumn + 1 < ForceColumnsWidths.size()) return;
    for (u32 i = 0; i < ChildsSquares.size(); ++i)
        if (GetCell(i).Column == formerColumn) return;
    ForceColumnsWidths.resize(GetGridSize().Column, kAutomatic);
}

u32 CControlGrid::AddControl(CControlBase& control, const GmVec3& square)
{
    const u32 index = CControlContainer::AddControl(control, square);
    if (index != kNoPlace) InsertChildSquare(index, square);
    return index;
}

u32 CControlGrid::RemoveControl(CControlBase& control, bool keepInScene)
{
    const u32 index = CControlContainer::RemoveControl(control, keepInScene);
    if (index >= ChildsSquares.size()) return index;
    // Must be read before the erase, which moves the squares of later children to this index.
    const u32 column = GetCell(index).Column;
    ChildsSquares.erase(ChildsSquares.begin() + index);
    ChildsSquaresParam.erase(ChildsSquaresParam.begin() + index);
    m_Places.erase(m_Places.begin() + index);
    DropUnusedColumnWidths(column);
    return index;
}

void CControlGrid::MoveControl(u32 from, u32 to)
{
    if (from == to || from >= Childs.size() || to >= Childs.size()) return;
    CControlContainer::MoveControl(from, to);
    // Moves one element and shifts those between by one place. In a b c d e, moving 1 to 3 gives a
    // c d b e, and moving 3 to 1 gives a d b c e.
    const auto move = [=](auto& list) {
        if (from < to)
            std::rotate(list.begin() + from, list.begin() + from + 1, list.begin() + to + 1);
        else
            std::rotate(list.begin() + to, list.begin() + from, list.begin() + from + 1);
    };
    move(ChildsSquares);
    move(ChildsSquaresParam);
    move(m_Places);
    MarkLayoutDirty();
}

void CControlGrid::ArchiveChild(CClassicArchive& archive, u32 index, CMwNodRef<CControlBase>* child)
{
    // Written as 1. On reading, the value from the file replaces it, and with 0 no depth follows
    // the square.
    u32 hasDepth = 1;
    DoFields(archive, hasDepth);
    CControlContainer::ArchiveChild(archive, index, child);
    GmVec3 square;
    if (archive.IsWriting) square = { ChildsSquares[index].x, ChildsSquares[index].y, m_Places[index].Depth };
    DoFields(archive, square.x, square.y);
    if (hasDepth) DoFields(archive, square.z);
    // The square has been read in any case, so that the archive stands at the next child, but it
    // is kept only if there is a control for it.
    if (!archive.IsWriting && *child) InsertChildSquare(index, square);
}

// Layout. Columns and rows run towards the negative side.

struct CControlGrid::SBorders {
    std::vector<float> X, Y; // edges of the columns and rows: 0, then the end of each

    GmVec2 GetSize() const { return { -X.back(), -Y.back() }; }
    GmBoxAligned GetBox(SCell cell) const
    {
        // The borders fall from 0, so the end of a cell is its minimum. Widths of 1 and 2 give the
        // borders 0, -1, -3, and column 1 reaches from -3 to -1.
        return GmBoxAligned().SetMinMax({ X[cell.Column + 1], Y[cell.Row + 1], 0 }, { X[cell.Column], Y[cell.Row], 0 });
    }
};

CControlLayout& CControlGrid::GetChildLayout(u32 index)
{
    if (CControlLayout* own = Childs[index]->Layout.Get()) return *own;
    if (!MainLayout) MainLayout = new CControlLayout;
    return *MainLayout;
}

// Turns the sizes of columns or rows into their borders. There is one more border than there are sizes, so the last
// element of `sizes` is not a size: it only makes room.
static void SumUp(std::vector<float>& sizes)
{
    float sum = 0;
    // The exchange stores the sum so far and returns the size that stood there: 1, 2 and the spare
    // 0 become 0, -1, -3.
    for (float& size : sizes) sum -= std::exchange(size, sum);
}

CControlGrid::SBorders CControlGrid::FindBorders()
{
    const SCell size = GetGridSize();
    SBorders borders{ std::vector<float>(size.Column + 1), std::vector<float>(size.Row + 1) };
    // The spans leave out the spare last element, so that the steps below treat only real columns
    // and rows.
    const std::span widths(borders.X.data(), size.Column), heights(borders.Y.data(), size.Row);
    for (u32 i = 0; i < Childs.size(); ++i) {
        GmBoxAligned box = Childs[i]->IsActuallyHidden() ? GmBoxAligned() : Childs[i]->ComputeBox();
        // Hidden and empty children add nothing to their column or row, which stays at 0 if it has
        // no others.
        if (box.IsEmpty()) continue;
        box = GetChildLayout(i).AddPadding(box);
        float &width = widths[GetCell(i).Column], &height = heights[GetCell(i).Row];
        width = std::max(width, 2 * box.HalfDiag.x);
        height = std::max(height, 2 * box.HalfDiag.y);
    }
    // With UseTableLayout, a wanted size of 0 or less stands for that of the largest column or row.
    const auto makeUniform = [this](std::span<float> sizes, float wanted, bool withEmpty) {
        if (UseTableLayout && wanted <= 0) wanted = *std::ranges::max_element(sizes);
        for (float& each : sizes)
            if (withEmpty || each >= 1e-5f) each = wanted;
    };
    // With PackEmptyRows, rows below 1e-5 keep their size instead of getting the uniform height.
    // Empty columns are treated like that in any case, but a width from ForceColumnsWidths also
    // applies to an empty column.
    if (ForceRowsUniformHeight != kAutomatic) makeUniform(heights, ForceRowsUniformHeight, !PackEmptyRows);
    if (ForceColumnsUniformWidth != kAutomatic)
        makeUniform(widths, ForceColumnsUniformWidth, false);
    else
        for (u32 i = 0; i < std::min(widths.size(), ForceColumnsWidths.size()); ++i)
            if (const float forced = ForceColumnsWidths[i]; UseTableLayout ? forced >= 0 : forced != kAutomatic)
                widths[i] = forced;
    SumUp(borders.X);
    SumUp(borders.Y);
    return borders;
}

void CControlGrid::LayOut(CSceneSector& sector)
{
    // Must come first, because FindBorders measures the boxes that this changes.
    ShrinkHeightsToTexts();
    // A Box that differs from the last result was set by others and becomes the box to align in.
    // Without this distinction, the grid would align itself in its own result at the next layout.
    if (Box != m_OwnBox) m_GivenBox = Box;
    const SBorders borders = FindBorders();
    const GmVec2 start = GetAlignmentOffset(borders.GetSize(), AlignHorizontal, AlignVertical);
    const GmVec2 skew = UseTableLayout ? GmVec2() : GmVec2{ HorizontalSkewOffset, VerticalSkewOffset };
    GmBoxAligned all;
    std::vector<GmBoxAligned> cells;
    for (u32 i = 0; i < Childs.size(); ++i) {
        const SCell cell = GetCell(i);
        // Counts the cells from 1, row by row: with 3 columns, column 2 of row 1 is number 6. The
        // product is taken in float, because the last possible cell has number 2^32, which u32
        // cannot hold.
        const float number = float(cell.Row) * float(borders.X.size() - 1) + float(cell.Column) + 1;
        GmBoxAligned& box = cells.emplace_back(borders.GetBox(cell));
        box.Center += { start.x + number * skew.x, start.y + number * skew.y, 0 };
        all.AddBox(box);
    }

    GmVec3 toGivenBox;
    if (!m_GivenBox.IsEmpty()) {
        CMwNodRef<CControlLayout> layout = Layout;
        // Without a layout of its own, the grid is aligned by its own two alignments, with full
        // ratios and no padding. This layout is temporary and is not stored in the grid.
        if (!layout) {
            layout = new CControlLayout;
            layout->AlignHorizontal = AlignHorizontal;
            layout->AlignVertical = AlignVertical;
        }
        layout->ComputeOffset(&toGivenBox, m_GivenBox, all);
    }
    all.Center += toGivenBox;
    m_OwnBox = all;
    // In a table layout, Box keeps what others have set, and ComputeBox adds m_OwnBox to it
    // instead.
    if (!UseTableLayout) Box = m_OwnBox;

    const GmIso4 grid = GetLocation();
    const auto children = Childs; // a copy, because OnChildPlaced and SetLocation may change Childs
    for (u32 i = 0; i < children.size() && i < Childs.size(); ++i) {
        if (Childs[i] != children[i]) continue;
        GmBoxAligned box = children[i]->ComputeBox();
        // An empty child is placed as if it were a point, so that it also gets a location.
        if (box.IsEmpty()) box = { {}, {} };
        GmVec3 offset;
        GetChildLayout(i).ComputeOffset(&offset, cells[i], box);
        // The shift to the given box was added to `all` but not to the cells, so it is added here.
        // m_Places keeps the location relative to the grid, and the grid's own location is applied
        // to a copy.
        m_Places[i].Location.Transl = offset + GmVec3{ toGivenBox.x, toGivenBox.y, m_Places[i].Depth - 0.01f };
        GmIso4 location = m_Places[i].Location;
        location.MultLeft(grid);
        OnChildPlaced(location, i);
        children[i]->SetLocation(location, &sector);
    }
}

void CControlGrid::UpdateChildren()
{
    const auto held = Hold(this);
    CControlContainer::UpdateChildren();
    CSceneSector* const sector = GetSector();
    // Without a sector nothing can be placed, so this function does not clear IsLayoutDirty.
    if (!sector) return;
    if (IsSubSolid) SetBoxFromVisual(false);
    if (!Childs.empty()) LayOut(*sector);
    IsLayoutDirty = false;
}

// Shrinks labels and entries to the height of their texts if `ResizeTextHeight` is set, but not in a table layout.
// Controls that were shrunk before first get their former boxes back, because their texts may have become longer.
void CControlGrid::ShrinkHeightsToTexts()
{
    for (const auto& [control, formerBox, shrunkBox] : std::exchange(m_ShrunkControls, {})) {
        // A box that others have changed since the last shrinking is kept, and so is forgotten as
        // a shrunk one. As this loop runs before the check of ResizeTextHeight, switching that off
        // gives the boxes back.
        if (!control || control->Box != shrunkBox) continue;
        control->Box = formerBox;
        control->Draw();
    }
    if (!ResizeTextHeight || UseTableLayout) return;
    const auto children = Childs;
    for (const CMwNodRef<CControlBase>& child : children) {
        if (!child->IsKindOf(ClassIdOf<CControlLabel>) && !child->IsKindOf(ClassIdOf<CControlEntry>)) continue;
        child->Draw();
        const GmBoxAligned text = static_cast<CControlText&>(*child).GetTextBox(), box = child->ComputeBox();
        if (text.IsEmpty() || box.IsEmpty() || box.HalfDiag.y <= text.HalfDiag.y) continue;
        // Scales both edges towards y = 0, not towards the box's centre. A box from -0.2 to 0.8
        // with a text of half height 0.25 gets the ratio 0.5 and reaches from -0.1 to 0.4.
        const float ratio = text.HalfDiag.y / box.HalfDiag.y;
        GmVec3 min = box.Min(), max = box.Max();
        min.y *= ratio;
        max.y *= ratio;
        child->Box.SetMinMax(min, max);
        child->FitToVisual();
        child->Draw();
        // Stores the box as it is after FitToVisual and Draw, because the next call compares with
        // it.
        m_ShrunkControls.push_back({ child.Get(), box, child->Box });
    }
}

GmIso4 CControlGrid::ComputeChildRelativeLocation(u32 index, const GmBoxAligned*) { return m_Places[index].Location; }

GmBoxAligned CControlGrid::ComputeBox(bool excludeBackground)
{
    if (IsActuallyHidden()) return {};
    if (!UseTableLayout) return Box;
    GmBoxAligned box = CControlContainer::ComputeBox(excludeBackground);
    if (!m_OwnBox.IsEmpty()) box.AddBox(m_OwnBox);
    return box;
}

// Pages. With `PagedGrid_Enable`, only the rows of the current page are visible.

void CControlGrid::Draw()
{
    const auto held = Hold(this);
    if (PagedGrid_Enable) {
        // Both numbers are at least 1 from here on; 0 lines on a page would make the divisions
        // below divide by zero.
        PagedGrid_NbLinesPerPage = std::max(PagedGrid_NbLinesPerPage, 1u);
        PagedGrid_FastPageStep = std::max(PagedGrid_FastPageStep, 1u);
        // With 25 rows and 10 on a page, 24 / 10 gives 2, the index of the third and last page.
        PageCount = (GetGridSize().Row - 1) / PagedGrid_NbLinesPerPage;
        CurrentPage = std::min(CurrentPage, PageCount);
        const auto children = Childs;
        for (u32 i = 0; i < children.size() && i < Childs.size(); ++i)
            if (Childs[i] == children[i])
                children[i]->SetIsVisible(GetCell(i).Row / PagedGrid_NbLinesPerPage == CurrentPage);
    }
    CControlContainer::Draw();
}

void CControlGrid::SetCurrentPage(s64 page, bool force)
{
    // The page is signed and 64 bits wide, so that stepping back from page 0 gives -1 and is
    // limited to 0 instead of wrapping. The upper limit is the PageCount from the last Draw with
    // pages.
    const u32 next = u32(std::clamp<s64>(page, 0, PageCount));
    if (std::exchange(CurrentPage, next) != next || force) Draw();
}
