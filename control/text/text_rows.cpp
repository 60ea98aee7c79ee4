// Lays out the edited text in its area, and draws it there.
#include "control/text/text_edition.h"

#include "control/base.h"
#include "core/text/format.h"
#include "plug/geometry/visuals/visual_2d.h"

#include <algorithm>
#include <cmath>

// Adds a character as the font shall show it. A dollar is doubled, because a single one begins a style code.
static void AddShown(CFastStringInt& text, char32_t character)
{
    text += FromCharacters({ &character, 1 });
    if (character == U'$') text += u'$';
}

// Rows.

void CControlTextEdition::Refresh()
{
    // The shown text starts as the text itself, and the formatter may replace its characters and
    // fill the runs of colour.
    m_Shown = m_Text;
    m_Runs.clear();
    if (m_Params.Formatter) m_Params.Formatter->Format(m_Text, &m_Shown, &m_Runs);
    // Layout and drawing use one position for both strings, so the shown text must be as long as
    // the edited one. What the formatter left out becomes blanks, and what it added is cut.
    m_Shown.resize(m_Text.size(), U' ');
    if (m_Runs.empty()) m_Runs.emplace_back();
    Layout();
}

// Returns the width that `character` adds behind `before`: the width of the pair less that of `before`, because fonts
// move some letters together.
float CControlTextEdition::MeasureKernedWidth(char32_t before, char32_t character)
{
    // The key holds `before` in its upper 32 bits and `character` in its lower ones; a `before` of
    // 0 stands for the start of a row. Each pair is measured once. If "A" is 0.10 wide and "AV" is
    // 0.18, the V adds 0.08.
    const auto [place, isNew] = m_KernedWidths.try_emplace(u64(before) << 32 | character);
    if (!isNew || !m_Params.Font) return place->second;
    CFastStringInt pair;
    float width = 0;
    if (before) {
        AddShown(pair, before);
        width = -m_Params.Font->MeasureText(pair, m_Params.Size);
    }
    AddShown(pair, character);
    // The result is at least 0, so that the left edges in a row never run backwards.
    return place->second = std::max(0.f, width + m_Params.Font->MeasureText(pair, m_Params.Size));
}

// Returns the width of a character that stands `x` behind the start of its row. The same character
// can be wider or narrower elsewhere: letters depend on the one before them in the row, and tabs
// on `x`. A line break takes no width, and no letter is moved towards a tab.
float CControlTextEdition::MeasureCharacter(u32 position, u32 rowStart, float x)
{
    const char32_t c = m_Shown[position];
    if (c == U'\n') return 0;
    if (c != U'\t') {
        const char32_t before = position > rowStart ? m_Shown[position - 1] : 0;
        return MeasureKernedWidth(before == U'\t' ? 0 : before, c);
    }
    const float blank = MeasureKernedWidth(0, U' ');
    float tab = MeasureKernedWidth(0, U'\t');
    if (tab <= 0) tab = 4 * blank; // the font has no tab
    if (!m_Params.HasTabStops || tab <= 0) return tab;
    // The tab reaches to the next multiple of its width. With a tab of 0.4, an `x` of 0.5 gives
    // 0.3. If less than half a blank would be left, the tab goes on to the stop after it: with a
    // blank of 0.1, an `x` of 0.78 gives 0.42 instead of 0.02.
    const float toStop = tab - std::fmod(x, tab);
    return toStop < blank / 2 ? toStop + tab : toStop;
}

// Measures all characters and splits the text into rows in one pass. A row is stored only when a
// line break or a wrap ends it; the line break itself belongs to the row that it ends.
void CControlTextEdition::Layout()
{
    const float width = GetAreaWidth(), height = GetAreaHeight();
    const u32 count = u32(m_Text.size());
    m_Rows.clear();
    m_Widths.resize(count);
    SRow row;
    const auto endRow = [&](u32 next, u32 line, u32 column) {
        // Only a row that is narrower than the area is moved. In an area of 1, a row of 0.6 gets
        // an offset of 0.2 if centred and 0.4 if aligned to the right; a row that is too wide
        // keeps its beginning in view.
        if (row.Width < width && m_Params.AlignHorizontal == EAlignHorizontal::HCenter)
            row.Offset = (width - row.Width) / 2;
        if (row.Width < width && m_Params.AlignHorizontal == EAlignHorizontal::Right) row.Offset = width - row.Width;
        m_Rows.push_back(row);
        row = { next, line, column };
    };
    for (u32 i = 0; i < count; ++i) {
        const float wide = m_Widths[i] = MeasureCharacter(i, row.Start, row.Width);
        if (m_Text[i] == U'\n') {
            endRow(i + 1, row.Line + 1, 0);
            continue;
        }
        // The first character of a row is accepted even if it is wider than the area. Otherwise
        // the row would end where it began, and the loop would not advance.
        if (m_Params.Wrap == EWrap::None || row.Width + wide <= width || i == row.Start) {
            row.Width += wide;
            continue;
        }
        // With AtBlanks, the row ends behind its last blank, if it has one. This blank may stand beyond the area.
        u32 next = i;
        // If four characters fit, "ab cd" fails at the "d". The search goes back to the blank, so
        // `next` is 3 and the rows are "ab " and "cd". Without a blank behind the row's first
        // character, the row is cut before the character that did not fit.
        if (m_Params.Wrap == EWrap::AtBlanks)
            for (u32 blank = i; blank > row.Start; --blank)
                if (m_Text[blank] == U' ') {
                    next = blank + 1;
                    break;
                }
        // The width collected so far may include characters that now go to the next row, so it is
        // summed again.
        row.Width = GetWidth(row.Start, next);
        endRow(next, row.Line, row.Column + next - row.Start);
        // The loop goes back to `next`, because the moved characters must be measured again from
        // the start of their new row.
        i = next - 1;
    }
    // The vertical alignment of the rows in the area.
    const float rows = float(m_Rows.size()) * m_Params.Size.Height;
    // There is no room if the rows are higher than the area, so such a text begins at the top.
    // With an area of 1 and rows of 0.6 together, the room is 0.4: VCenter moves the text down by
    // 0.2, Bottom by 0.4.
    const float room = height - std::min(height, rows);
    m_OffsetY = 0;
    if (m_Params.AlignVertical == EAlignVertical::VCenter) m_OffsetY = -room / 2;
    if (m_Params.AlignVertical == EAlignVertical::Bottom) m_OffsetY = -room;
    // This mode counts only the part of the height that the ascent ratio gives, and it is not
    // limited by the room: a text that is too high also moves up beyond the top of the area.
    if (m_Params.AlignVertical == EAlignVertical::VCenter2 && m_Params.Font)
        m_OffsetY = (rows * m_Params.Font->GetAscentRatio() - height) / 2;
    m_IsDirty = true;
}

// Takes the row before the first one that starts behind the position. With starts 0, 5 and 9,
// position 4 is in row 0 and position 5 in row 1. There must be a row that starts at or before the
// position, or the subtraction wraps around.
u32 CControlTextEdition::FindRow(u32 position) const
{
    const auto after = std::ranges::upper_bound(m_Rows, position, {}, &SRow::Start);
    return u32(after - m_Rows.begin()) - 1;
}

s32 CControlTextEdition::CountFittingRows(const GmBoxAligned& area, float rowHeight)
{
    // Half a row is taken off before rounding, so that a row that fits only in part is not
    // counted: 3.33 rows become 2.83 and then 3, and 3.6 become 3.1 and then 3. An empty area or a
    // row without height counts as 1.
    const float rows = rowHeight > 0 && !area.IsEmpty() ? 2 * area.HalfDiag.y / rowHeight - 0.5f : 1;
    // The limit of a million keeps the conversion to an integer from overflowing.
    return rows > 1 ? s32(std::min(std::nearbyint(rows), 1e6f)) : 1;
}

CControlTextEdition::SPlace CControlTextEdition::GetCursorPlace() const
{
    const SRow& row = m_Rows[FindRow(m_View.Cursor)];
    return { row.Line + 1, m_View.Cursor - row.Start + 1 };
}

std::vector<u32> CControlTextEdition::GetRowStarts() const
{
    std::vector<u32> starts;
    for (const SRow& row : m_Rows) starts.push_back(row.Start);
    return starts;
}

float CControlTextEdition::GetWidth(u32 from, u32 to) const
{
    float x = 0;
    for (u32 i = from; i < to; ++i) x += m_Widths[i];
    return x;
}

// Returns the position in a row whose left edge is nearest to `x`. The last possible position is that of the row's last
// character, because the next position belongs to the next row.
u32 CControlTextEdition::FindAtX(u32 row, float x) const
{
    // With widths of 0.1, an `x` of 0.16 passes the middles at 0.05 and 0.15 but not the one at
    // 0.25, so the result is the third character, whose edge is at 0.2.
    const u32 last = GetRowEnd(row) - 1;
    u32 position = m_Rows[row].Start;
    for (float left = 0; position < last && left + m_Widths[position] / 2 < x; ++position) left += m_Widths[position];
    return position;
}

// Drawing.

void CControlTextEdition::ReleaseTrees()
{
    CControlBase::ReleaseTree(m_TextTree);
    CControlBase::ReleaseTree(m_CursorTree);
}

// Needs a font. Along a row, x falls, so a text that shall end at `place` has to begin its whole
// width further up in x, and a centred one half its width.
void CControlTextEdition::DrawString(CPlugTree& tree, std::u16string_view text, GmVec2 place, EAlignHorizontal align,
                                     const GmVec4& color) const
{
    const float width = align == EAlignHorizontal::Left ? 0 : m_Params.Font->MeasureText(text, m_Params.Size);
    const CMwNodRef<CPlugTree> node = new CPlugTree;
    node->SetLocation({ {}, { place.x + (align == EAlignHorizontal::HCenter ? width / 2 : width), place.y, 0 } });
    m_Params.Font->BuildTextOnce(node.Get(), text, { .Size = m_Params.Size, .IsDynamic = m_Params.IsDynamic }, color);
    tree.AddChild(node.Get());
}

void CControlTextEdition::Draw(CPlugTree& root)
{
    m_IsDirty = false;
    if (!m_Params.Font || m_Params.Size.Height <= 0) return;
    // The trees are made anew if they do not hang below this root.
    if (!m_TextTree || m_TextTree->GetParent() != &root) {
        ReleaseTrees();
        root.AddChild((m_TextTree = new CPlugTree).Get());
        root.AddChild((m_CursorTree = new CPlugTree).Get());
    }
    m_TextTree->DeleteChilds();
    m_CursorTree->DeleteChilds();
    const u32 first = std::min(m_View.FirstRow, u32(m_Rows.size()) - 1);
    // A negative limit shows all rows from the first visible one on. The sum has 64 bits, so that
    // a large limit cannot wrap around.
    const u64 end = m_Params.MaxVisibleRows < 0 ? m_Rows.size() : u64(first) + u32(m_Params.MaxVisibleRows);
    // The base line lies three quarters of a row below the row's top. With a top of 1 and a height
    // of 0.2, the base lines are 0.85, 0.65 and so on.
    const float height = m_Params.Size.Height, top = m_Area.Max().y + m_OffsetY;
    for (u32 row = first; row < m_Rows.size() && row < end; ++row)
        DrawRow(row, top - height * (float(row - first) + 0.75f));
    for (CPlugTree* tree : { m_TextTree.Get(), m_CursorTree.Get() }) {
        tree->UpdateBBox();
        tree->Flags.IsVisible = !tree->GetChilds().empty();
        for (CPlugTree* each : tree->GetHierarchy()) each->Flags.IsPickable = false;
    }
}

void CControlTextEdition::DrawRow(u32 row, float baseLine)
{
    const SRow& values = m_Rows[row];
    const float right = m_Area.Max().x, width = GetAreaWidth();
    // Only the row with the cursor is scrolled sideways, and only if rows do not wrap. `x` counts
    // from the first character drawn, so a scrolled row still begins at the same edge.
    const bool isScrolled = m_Params.Wrap == EWrap::None && row == FindRow(m_View.Cursor);
    const u32 start = values.Start + (isScrolled ? m_View.FirstColumn : 0), end = GetRowEnd(row);
    const u32 selectionStart = GetSelectionStart(), selectionEnd = GetSelectionEnd();
    constexpr GmVec4 kWhite{ 1, 1, 1, 1 };

    // Characters of one colour are drawn as one text, up to the next tab.
    CFastStringInt text;
    GmVec4 color;
    float x = 0, textX = 0, selectedFrom = 0, selectedTo = 0;
    const auto flush = [&] {
        if (!text.empty())
            DrawString(*m_TextTree, std::exchange(text, {}), { right - values.Offset - textX, baseLine },
                       EAlignHorizontal::Left, color);
    };
    // This is the first run behind `start`; the run before it gives the colour of the first
    // character.
    auto run = std::ranges::upper_bound(m_Runs, start, {}, &SRun::Start);
    bool isCut = false;
    for (u32 i = start; i < end && !isCut; ++i) {
        const bool isNewRun = run != m_Runs.end() && run->Start <= i;
        while (run != m_Runs.end() && run->Start <= i) ++run;
        // The cursor is drawn before the test for the cut, so it also shows in front of a
        // character that no longer fits.
        if (m_ShowsCursor && i == m_View.Cursor)
            DrawString(*m_CursorTree, u"|", { right - values.Offset - x, baseLine }, EAlignHorizontal::HCenter, kWhite);
        isCut = m_Params.Wrap == EWrap::None && x + m_Widths[i] > width;
        if (isCut) break;
        if (isNewRun || m_Shown[i] == U'\t') flush();
        if (text.empty()) {
            textX = x;
            color = run == m_Runs.begin() ? kWhite : std::prev(run)->Color;
        }
        // Tabs and line breaks are not drawn, but the width of a tab still counts. The text stays
        // empty behind a tab, so the next letter sets `textX` again.
        if (m_Shown[i] >= U' ') AddShown(text, m_Shown[i]);
        if (i >= selectionStart && i < selectionEnd) {
            if (selectedTo == selectedFrom) selectedFrom = x;
            selectedTo = x + m_Widths[i];
        }
        x += m_Widths[i];
    }
    flush();
    if (selectedTo > selectedFrom) {
        const float height = m_Params.Size.Height;
        const CMwNodRef<CPlugVisualQuads2D> quad = new CPlugVisualQuads2D;
        quad->SetQuadCount(1);
        // A row reaches from three quarters of its height above the base line to one quarter below
        // it, so its middle is a quarter above.
        quad->SetQuad(0, { right - values.Offset - (selectedFrom + selectedTo) / 2, baseLine + height / 4 },
                      { selectedTo - selectedFrom, height }, { 0.3f, 0.4f, 0.8f, 0.6f });
        quad->ComputeBBox();
        const CMwNodRef<CPlugTree> behind = new CPlugTree;
        behind->SetVisual(quad.Get(), nullptr, nullptr, true);
        behind->SetLocation({ {}, { 0, 0, 0.0005f } });
        m_TextTree->AddChild(behind.Get());
    }
    if (m_Params.HasLineNumbers) {
        // Both ends count, so that an empty selection at the very start of a row marks its number
        // too.
        const bool isMarked = selectionStart < end && selectionEnd >= values.Start;
        const float gap = m_Params.Size.RatioXY > 0 ? m_Params.Size.Height / m_Params.Size.RatioXY : 0;
        DrawString(*m_TextTree, Widen(Format("%04u", values.Line + 1)), { right + gap, baseLine },
                   EAlignHorizontal::Right, isMarked ? GmVec4{ 1, 0.7f, 0.7f, 1 } : GmVec4{ 0.7f, 0.7f, 1, 1 });
    }
    // The two arrows stand just outside the area at either end, so they cover no letters.
    if (isScrolled && m_View.FirstColumn > 0)
        DrawString(*m_TextTree, u"<", { right, baseLine }, EAlignHorizontal::Right, kWhite);
    if (isScrolled && isCut) DrawString(*m_TextTree, u">", { right - width, baseLine }, EAlignHorizontal::Left, kWhite);
}
