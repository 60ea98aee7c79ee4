/*
 * Edits a text that is held as one char32_t for each character, so that a surrogate pair counts as
 * one position. `SetText` ends the text with a line feed, which `GetText` leaves out and behind
 * which the cursor cannot go. `OnInputEvent` sends pointer events to `OnPointer` and typed ones to
 * `OnTextChar`, which hands key numbers on to `OnKey`. An edit has a fixed order: `BeginEdit`
 * stores the state before it, `Erase`, `Insert` or `Indent` changes the text, and `Update` brings
 * the view up to date. Undo steps hold differences between neighbouring texts, so they depend on
 * this order.
 */
#include "control/text/text_edition.h"

#include "core/text/format.h"
#include "input/held_inputs.h"
#include "input/keys.h"
#include "platform/text.h"
#include "system/machine/shell.h"

#include <algorithm>
#include <cmath>

std::u32string ToCharacters(std::u16string_view text)
{
    std::u32string characters;
    characters.reserve(text.size());
    for (size_t i = 0; i < text.size(); ++i) {
        // A half without its partner stays a character of its own. The pair D83D DE00 gives
        // 0x10000 + (0x3D << 10) + 0x200, which is 0x1F600.
        const bool isPair = text[i] >> 10 == 0xD800 >> 10 && i + 1 < text.size() && text[i + 1] >> 10 == 0xDC00 >> 10;
        characters += isPair ? char32_t(0x10000 + ((text[i] & 0x3FF) << 10) + (text[i + 1] & 0x3FF)) : text[i];
        i += isPair;
    }
    return characters;
}

CFastStringInt FromCharacters(std::u32string_view characters)
{
    CFastStringInt text;
    text.reserve(characters.size());
    // The reverse of `ToCharacters`: 0x1F600 gives D83D and DE00 again. Halves that stood alone
    // are below 0x10000 and pass through unchanged.
    for (char32_t c : characters)
        if (c < 0x10000)
            text += char16_t(c);
        else
            text += { char16_t(0xD800 + ((c - 0x10000) >> 10)), char16_t(0xDC00 + (c & 0x3FF)) };
    return text;
}

CControlTextEdition::SHeld CControlTextEdition::SHeld::Now()
{
    return { IsInputHeld(Input("_LControl")), IsInputHeld(Input("_LShift")), IsInputHeld(Input("_MouseButLeft")) };
}

CControlTextEdition::CControlTextEdition(SParams params) : m_Params(std::move(params)) { SetText({}); }

void CControlTextEdition::SetText(std::u16string_view text)
{
    m_Text = ToCharacters(text);
    // With the carriage returns gone, each line ends with a single character, which the searches
    // for line starts and ends rely on.
    std::erase(m_Text, U'\r');
    m_Text += U'\n';
    m_View = {};
    m_OriginalText = m_Text;
    m_IsDragging = false;
    m_Steps.clear();
    m_Step = 0;
    Refresh();
    EnsureCursorVisible();
    // Comes last, because the first step stores the view as well, and this has to be the finished
    // one.
    PushUndo();
}

void CControlTextEdition::ReplaceWholeText(std::u16string_view text)
{
    // Unlike `SetText`, this keeps the undo history, and the text passes the limits of `Insert`.
    // It is marked as blank, so that a letter typed afterwards begins a step of its own.
    BeginEdit(true, true);
    SelectAll();
    Insert(ToCharacters(text));
    Update();
}

CFastStringInt CControlTextEdition::GetText() const { return FromCharacters({ m_Text.data(), GetLast() }); }

CFastStringInt CControlTextEdition::GetSelectedText() const
{
    return FromCharacters({ m_Text.data() + GetSelectionStart(), GetSelectionEnd() - GetSelectionStart() });
}

void CControlTextEdition::SetArea(const GmBoxAligned& box)
{
    m_Area = box;
    Layout();
}

void CControlTextEdition::SetFont(CPlugFont* font, SPlugFontSize size)
{
    const SPlugFontSize& now = m_Params.Size;
    if (font == m_Params.Font.Get() && size.Height == now.Height && size.RatioXY == now.RatioXY) return;
    m_Params.Font = font;
    m_Params.Size = size;
    // These widths belong to the former font, so they are dropped before the new layout.
    m_KernedWidths.clear();
    Layout();
}

// The cursor.

void CControlTextEdition::MoveTo(u32 position, bool isSelecting)
{
    m_View.Cursor = std::min(position, GetLast());
    if (!isSelecting) m_View.Anchor = m_View.Cursor;
    m_View.PreferredX = GetCursorX();
    m_IsDirty = true;
}

void CControlTextEdition::SetCursor(u32 position) { MoveTo(position, false); }

void CControlTextEdition::Select(u32 start, u32 count)
{
    MoveTo(start + count, false);
    // Set after `MoveTo`, which has just put the anchor on the cursor. The selection thus runs
    // from its start to a cursor at its end.
    m_View.Anchor = std::min(start, GetLast());
}

void CControlTextEdition::MoveRows(s32 count, bool isSelecting)
{
    const u32 row = FindRow(m_View.Cursor);
    const u32 target = u32(std::clamp(s64(row) + count, s64(0), s64(m_Rows.size()) - 1));
    // `MoveTo` replaces the preferred place by the one it reaches. Putting the old one back lets
    // the cursor return to its column after it has crossed a short row.
    const float x = m_View.PreferredX;
    MoveTo(FindAtX(target, x), isSelecting);
    m_View.PreferredX = x;
}

void CControlTextEdition::ScrollRows(s32 count)
{
    if (m_Params.MaxVisibleRows < 0) return;
    // With 20 rows of which 8 are visible, the first row is at most 12. Centring can leave the
    // view further down; scrolling up from 15 then goes to 14 instead of jumping to 12.
    const s64 last = std::max(s64(m_Rows.size()) - m_Params.MaxVisibleRows, s64(m_View.FirstRow) * (count < 0));
    m_View.FirstRow = u32(std::clamp(s64(m_View.FirstRow) + count, s64(0), std::max(last, s64(0))));
    m_IsDirty = true;
}

static bool IsWordCharacter(char32_t c)
{
    // All characters from 128 on count as parts of words, so accented letters and other scripts do
    // not break a word.
    return (c >= U'a' && c <= U'z') || (c >= U'A' && c <= U'Z') || (c >= U'0' && c <= U'9') || c == U'_' || c >= 128;
}

u32 CControlTextEdition::FindWordStart(u32 position) const
{
    while (position > 0 && IsWordCharacter(m_Text[position - 1])) --position;
    return position;
}

u32 CControlTextEdition::FindWordEnd(u32 position) const
{
    while (position < GetLast() && IsWordCharacter(m_Text[position])) ++position;
    return position;
}

u32 CControlTextEdition::FindLineStart(u32 position) const
{
    while (position > 0 && m_Text[position - 1] != U'\n') --position;
    return position;
}

// The line feed at the end of the text makes sure that there is something to find, even in the
// last line.
u32 CControlTextEdition::FindLineEnd(u32 position) const { return u32(m_Text.find(U'\n', position)); }

bool CControlTextEdition::GoToLine(u32 line, u32 column)
{
    // Lines and columns count from 1. If a line is wrapped, its first row is found, and the column
    // is limited to that row.
    const auto row = std::ranges::find(m_Rows, line, [](const SRow& each) { return each.Line + 1; });
    if (row == m_Rows.end() || column == 0) return false;
    const u32 length = GetRowEnd(u32(row - m_Rows.begin())) - row->Start;
    const u32 position = row->Start + std::min(column, length) - 1;
    if (position > GetLast()) return false;
    SetCursor(position);
    EnsureCursorVisible(true);
    return true;
}

void CControlTextEdition::SelectLine(u32 line, bool centre)
{
    if (!GoToLine(line, 1)) return;
    MoveTo(FindLineEnd(m_View.Cursor), true);
    EnsureCursorVisible(centre);
}

void CControlTextEdition::EnsureCursorVisible(bool centre)
{
    const u32 current = FindRow(m_View.Cursor);
    const SRow& row = m_Rows[current];
    const float width = GetAreaWidth();
    if (m_Params.Wrap != EWrap::None || row.Width < width)
        m_View.FirstColumn = 0;
    else {
        // If the cursor is left of the view, the view begins at the cursor. Otherwise the loop
        // drops characters on the left until the distance to the cursor fits in the width.
        u32 start = std::min(row.Start + m_View.FirstColumn, m_View.Cursor);
        for (float x = GetWidth(start, m_View.Cursor); start < m_View.Cursor && x > width; ++start)
            x -= m_Widths[start];
        m_View.FirstColumn = start - row.Start;
    }
    m_IsDirty = true;
    if (m_Params.MaxVisibleRows < 0) return;
    const u32 visible = u32(std::max(m_Params.MaxVisibleRows, 1)), count = u32(m_Rows.size());
    u32& first = m_View.FirstRow;
    // Avoids empty rows below the text: with 10 rows and 4 visible, the first is at most 6. The
    // lines below may go beyond this when they centre.
    first = std::min(first, count > visible ? count - visible : 0);
    // With 9 visible rows and the cursor in row 20, a view that comes from above begins at 12, so
    // that row 20 is the last one; centred, it begins at 16.
    if (current < first)
        first = centre ? current - std::min(current, visible / 2) : current;
    else if (current >= first + visible)
        first = current + 1 + (centre ? visible / 2 : 0) - visible;
}

// Editing.

// Converts a character of a number to ASCII, because people type numbers in their own way: with a comma, with the
// digits of their script, or in wide forms.
static char32_t ToNumberCharacter(char32_t c)
{
    constexpr char32_t kWide = U'\uFF01' - U'!';
    // The wide forms are a fixed distance from ASCII: U+FF11 minus 0xFEE0 is 0x31, the digit 1.
    // This comes first, so that a wide comma is turned into a point by the signs below.
    if (c >= U'\uFF01' && c <= U'\uFF5E') c -= kWide;
    // the zeros of Arabic, Persian, Devanagari, Bengali, Gujarati, Tamil, Telugu and Thai
    for (const char32_t zero : { 0x0660, 0x06F0, 0x0966, 0x09E6, 0x0AE6, 0x0BE6, 0x0C66, 0x0E50 })
        if (c >= zero && c <= zero + 9) return U'0' + c - zero;
    constexpr std::pair<char32_t, char32_t> kSigns[] = {
        { U',', U'.' }, { U'\u066B', U'.' }, { U'\u3002', U'.' }, { U'\u2212', U'-' }, { U'\u066A', U'%' },
    };
    for (const auto& [typed, meant] : kSigns)
        if (c == typed) return meant;
    return c;
}

bool CControlTextEdition::IsAllowed(char32_t c) const
{
    // Of the control characters below 32, the tab and the line feed can pass, the latter unless
    // `MaxLineFeeds` is negative.
    if (c < 9 || (c > 10 && c < 32) || c == 127 || c == 145 || (c == U'\n' && m_Params.MaxLineFeeds < 0)) return false;
    if (m_Params.IsAscii && c >= 128) return false;
    const std::string_view allowed = m_Params.AllowedCharacters;
    // The range is checked before the cast, which would otherwise turn U+0131 into 0x31, the digit
    // 1.
    return allowed.empty() || (c < 128 && allowed.find(char(c)) != allowed.npos);
}

// Begins an undo step. Letters or blanks that follow each other share a step, unless `isOwnStep` is set.
void CControlTextEdition::BeginEdit(bool isOwnStep, bool isBlank)
{
    // Typing "ab cd" begins a step at the blank and another at the "c". After an undo, `PushUndo`
    // is needed in any case, to drop the steps that could be redone.
    if (isOwnStep || isBlank != m_View.LastWasBlank || m_Step < m_Steps.size() || m_Steps.empty()) PushUndo();
    m_View.LastWasBlank = isBlank;
}

void CControlTextEdition::Erase(u32 start, u32 count)
{
    // The limit keeps the final line feed, so deleting at the end of the text removes nothing.
    // `start` must not lie behind that line feed.
    m_Text.erase(start, std::min(count, GetLast() - start));
    m_View.Cursor = m_View.Anchor = start;
}

void CControlTextEdition::Insert(std::u32string_view text)
{
    // The selection goes first, so that its characters and line feeds make room for the new ones.
    Erase(GetSelectionStart(), GetSelectionEnd() - GetSelectionStart());
    u32 room = m_Params.MaxLength - std::min(m_Params.MaxLength, GetLast());
    // Without a limit, the length of the new text is enough, since it cannot hold more line feeds
    // than characters.
    u64 lines = text.size();
    if (m_Params.MaxLineFeeds > 0) {
        // The line feed that ends the text does not count. With a limit of 4 and 3 present, one
        // more can be added.
        const u64 present = u64(std::ranges::count(m_Text, U'\n')) - 1;
        lines = u64(m_Params.MaxLineFeeds) - std::min(u64(m_Params.MaxLineFeeds), present);
    }
    std::u32string fitting;
    // Characters that do not fit the rules are left out one by one, while a full text ends the
    // loop.
    for (char32_t c : text) {
        if (room == 0) break;
        if (!m_Params.AllowedCharacters.empty()) c = ToNumberCharacter(c);
        if (!IsAllowed(c) || (c == U'\n' && lines == 0)) continue;
        fitting += c;
        --room;
        lines -= c == U'\n';
    }
    m_Text.insert(m_View.Cursor, fitting);
    m_View.Cursor = m_View.Anchor = m_View.Cursor + u32(fitting.size());
}

void CControlTextEdition::Update()
{
    Refresh();
    // Up and down then go on from the place of the edit, not from the column that an earlier move
    // remembered.
    m_View.PreferredX = GetCursorX();
    EnsureCursorVisible();
}

// Begins a new line. Without a selection, the new line gets the tabs that the present line has at its start.
void CControlTextEdition::TypeReturn()
{
    std::u32string text = U"\n";
    // Tabs behind the cursor are not counted: between the two tabs of a line, the new line gets
    // one.
    if (!HasSelection())
        for (u32 i = FindLineStart(m_View.Cursor); i < m_View.Cursor && m_Text[i] == U'\t'; ++i) text += U'\t';
    Insert(text);
}

// Indents the lines of the selection as far as `MaxLength` allows, or takes a tab away from each. The selection stays
// on its characters.
void CControlTextEdition::Indent(bool isOut)
{
    const u32 start = GetSelectionStart(), end = GetSelectionEnd(), first = FindLineStart(start);
    u32 room = m_Params.MaxLength - std::min(m_Params.MaxLength, GetLast());
    std::u32string block;
    u32 newStart = start, newEnd = end;
    // A line that begins exactly at the end of the selection is not touched.
    for (u32 i = first; i < end; ++i) {
        const bool isLineStart = i == first || m_Text[i - 1] == U'\n';
        if (isLineStart && isOut && m_Text[i] == U'\t') {
            // The start moves back if the removed tab was before it; a tab inside the selection
            // just shortens it.
            newStart -= i < start;
            --newEnd;
            continue;
        }
        if (isLineStart && !isOut && room > 0) {
            block += U'\t';
            --room;
            // With "b", the line feed and "c" selected in the lines "ab" and "cd" (1 to 4), the
            // first tab moves both ends to 2 and 5, and the second moves the end to 6.
            newStart += i <= start;
            ++newEnd;
        }
        block += m_Text[i];
    }
    m_Text.replace(first, end - first, block);
    m_View.Anchor = newStart;
    m_View.Cursor = newEnd;
}

// Undo steps.

void CControlTextEdition::PushUndo()
{
    // Step i holds its view and the change that leads to step i + 1; `m_StepText` is the full text
    // of the last stored step. If `m_Step` equals the number of steps, the present text may have
    // changes that no step holds yet.
    if (m_IsReadOnly) return;
    if (m_Step < m_Steps.size()) // the present state is stored already, so only the steps after it are dropped
        m_Steps.resize(m_Step + 1);
    else if (m_Steps.empty() || m_StepText != m_Text) {
        if (!m_Steps.empty()) {
            SStep& last = m_Steps.back();
            const auto [from, to] = std::ranges::mismatch(m_StepText, m_Text);
            last.Start = u32(from - m_StepText.begin());
            // Keeps the common end from running into the common start. From "aa" to "aaa" the
            // texts differ at 2, and one character is left to compare, the line feed. Without this
            // limit, the "a"s would be counted twice and the lengths below would wrap.
            const size_t room = std::min(m_StepText.size(), m_Text.size()) - last.Start;
            size_t same = 0; // how many characters at the end of the text have not changed
            while (same < room && m_StepText[m_StepText.size() - 1 - same] == m_Text[m_Text.size() - 1 - same]) ++same;
            // From "abc" to "abXc", `Start` is 2 and two characters at the end are the same, so
            // `Before` is empty and `After` is "X".
            last.Before = m_StepText.substr(last.Start, m_StepText.size() - same - last.Start);
            last.After = m_Text.substr(last.Start, m_Text.size() - same - last.Start);
        }
        m_Steps.emplace_back();
    }
    m_Steps.back().View = m_View;
    m_Step = u32(m_Steps.size());
    m_StepText = m_Text;
}

void CControlTextEdition::Restore(u32 step)
{
    // Works for a neighbouring step only, as `Undo` and `Redo` ask for. Going back reverts the
    // change stored in the target; going forward applies the one stored in the present step.
    if (step < m_Step)
        m_Text.replace(m_Steps[step].Start, m_Steps[step].After.size(), m_Steps[step].Before);
    else
        m_Text.replace(m_Steps[m_Step].Start, m_Steps[m_Step].Before.size(), m_Steps[m_Step].After);
    m_Step = step;
    m_View = m_Steps[step].View;
    Refresh();
    EnsureCursorVisible();
}

void CControlTextEdition::Undo()
{
    if (m_IsReadOnly || m_Steps.empty()) return;
    if (m_Step == m_Steps.size()) { // the present state becomes a step too, so that `Redo` can come back to it
        PushUndo();
        // `PushUndo` leaves `m_Step` behind the last step. The present text is that last step, so
        // the way back has to begin there.
        --m_Step;
    }
    if (m_Step > 0 && m_Step < m_Steps.size()) Restore(m_Step - 1);
}

void CControlTextEdition::Redo()
{
    if (!m_IsReadOnly && m_Step + 1 < m_Steps.size()) Restore(m_Step + 1);
}

// Searching.

bool CControlTextEdition::FindText(std::u16string_view text, bool backwards, bool ignoreCase)
{
    std::u32string pattern = ToCharacters(text);
    std::erase(pattern, U'\r');
    return Find(std::move(pattern), backwards, ignoreCase);
}

// Searches from the selection to the end of the text, or to its beginning if `backwards` is set, and then goes on from
// the other end. The selected text itself comes last.
bool CControlTextEdition::Find(std::u32string pattern, bool backwards, bool ignoreCase)
{
    // Kept even if nothing is found, because F3 searches for it again.
    m_LastSearch = std::move(pattern);
    const u32 length = u32(m_LastSearch.size());
    if (length == 0) return true;
    // Also keeps the subtraction below from wrapping.
    if (length > GetLast()) return false;
    const auto isEqual = [=](char32_t a, char32_t b) {
        return a == b || (ignoreCase && a < 0x10000 && b < 0x10000 && FoldCase(char16_t(a)) == FoldCase(char16_t(b)));
    };
    const u32 count = GetLast() - length + 1, present = GetSelectionStart();
    for (u32 i = 1; i <= count; ++i) {
        // With "abab", a pattern of 2 and `count` 3, a search from 0 tries 1, 2 and 0; backwards
        // from 2 it tries 1, 0 and 2. The two limits differ so that a cursor at the end begins
        // with the last place backwards and with the first one forwards.
        const u32 start =
            backwards ? (std::min(present, count) + count - i) % count : (std::min(present, count - 1) + i) % count;
        if (!std::equal(m_LastSearch.begin(), m_LastSearch.end(), m_Text.begin() + start, isEqual)) continue;
        Select(start, length);
        EnsureCursorVisible();
        return true;
    }
    return false;
}

// Input.

// Returns true for letters, digits and most other keys. The edition takes these keys while the user writes, because
// other controls would use them as commands.
static bool IsWritingKey(const SInputDesc* input)
{
    constexpr SInputName kOthers[] = { "_Capital",   "_Escape", "_LControl", "_LMenu", "_LShift",
                                       "_LWin",      "_Mail",   "_Next",     "_Pause", "_MediaSelect",
                                       "_MediaStop", "_Prior",  "_Return",   "_Tab" };
    // Compares pointers, so it depends on the order in which the input descriptions are stored,
    // not on their names.
    const bool isKey = Input("_1") <= input && input <= Input("_Z");
    const bool isFunction = Input("_F1") <= input && input <= Input("_F15");
    return isKey && !isFunction &&
           std::ranges::none_of(kOthers, [input](SInputName name) { return input == Input(name); });
}

bool CControlTextEdition::OnInputEvent(const SInputValue& event, SHeld held, const GmVec3& pointer, bool* isEditRefused)
{
    bool unused;
    if (!isEditRefused) isEditRefused = &unused;
    *isEditRefused = false;
    const bool isPointer =
        event.Input == Input("_MouseX") || event.Input == Input("_MouseY") || event.Input == Input("_MouseButLeft");
    // a press is read from `event`, because the button may be released by now and missing in `held`
    const bool isPress = event.Input == Input("_MouseButLeft") && event.Value != 0;
    if (isPress) m_IsDoubleClickHeld = false;
    // Moves of the pointer during a double click are swallowed; they would turn the selected word
    // into a dragged selection.
    if (isPointer && held.Pointer && m_IsDoubleClickHeld) return true;
    if (isPointer && (held.Pointer || isPress)) return OnPointer(pointer, held);
    if (event.Input == Input("_MouseZ")) {
        const float notches = event.BitsAsReal();
        // The quarter is a whole number: 22 visible rows give 5 for a notch, and 3 give 0, which
        // the next line raises to 1.
        const float rows = float(m_Params.MaxVisibleRows < 0 ? 5 : m_Params.MaxVisibleRows / 4) * std::fabs(notches);
        const s32 count = rows > 1 ? s32(std::min(rows, 1e6f)) : 1;
        ScrollRows(notches > 0 ? -count : count);
        return true;
    }
    if (event.Input == Input("_MouseDoubleClick")) {
        m_IsDoubleClickHeld = event.Value != 0;
        if (!m_IsDoubleClickHeld) return true;
        // The word is looked for around the cursor, which `OnPointer` moves to the pointer on a
        // press.
        const u32 start = FindWordStart(m_View.Cursor);
        Select(start, FindWordEnd(m_View.Cursor) - start);
        return true;
    }
    // Reached by the release of the button too, which ends a drag. The wheel returns earlier, so
    // one can scroll while dragging.
    m_IsDragging = m_IsDoubleClickHeld = false;
    // The arrow keys move the cursor by their `_TextChar` events. Takes their presses, too, so that no other control
    // uses them.
    for (const SInputName name : { SInputName("_Left"), SInputName("_Right"), SInputName("_Up"), SInputName("_Down") })
        if (event.Input == Input(name) && event.Value != 0) return true;
    if (event.Value != 0 && !held.Control && !m_IsReadOnly && IsWritingKey(event.Input)) return true;
    return event.Input == Input("_TextChar") && OnTextChar(event.Value, held, isEditRefused);
}

bool CControlTextEdition::OnPointer(const GmVec3& pointer, SHeld held)
{
    // Both are measured from the corner with the greatest coordinates, so x grows along a row and
    // y grows down the rows.
    const float x = m_Area.Max().x - pointer.x, y = m_Area.Max().y - pointer.y;
    const float width = GetAreaWidth(), height = GetAreaHeight();
    const bool isInside = held.IsClickOnControl || (x >= 0 && x <= width && y >= 0 && y <= height);
    if (!m_IsDragging && !isInside) return false;
    if (m_IsDragging && !isInside) {
        // Each event outside moves the cursor by one row or character, and the view follows it.
        if (y < 0) MoveRows(-1, true);
        if (y > height) MoveRows(1, true);
        if (m_Params.Wrap == EWrap::None && x < 0 && m_View.Cursor > 0) MoveTo(m_View.Cursor - 1, true);
        if (m_Params.Wrap == EWrap::None && x > width) MoveTo(m_View.Cursor + 1, true);
        EnsureCursorVisible();
        return true;
    }
    const float rowHeight = m_Params.Size.Height;
    const float row = rowHeight > 0 ? (std::max(y, 0.f) + m_OffsetY) / rowHeight : 0;
    u32 position = GetLast();
    // A pointer below the last row leaves the position at the end of the text.
    if (const u32 index = m_View.FirstRow + (row > 0 ? u32(std::min(row, 1e6f)) : 0); index < m_Rows.size()) {
        // Without wrapping, the row of the cursor is the one that is shown from `FirstColumn` on;
        // the others begin with their first character.
        const bool isScrolled = m_Params.Wrap == EWrap::None && index == FindRow(m_View.Cursor);
        position = m_Rows[index].Start + (isScrolled ? m_View.FirstColumn : 0);
        // The loop passes a character once the pointer has reached its middle. It stops before the
        // last one of the row, so that the cursor stays in this row.
        float left = m_Rows[index].Offset;
        while (position + 1 < GetRowEnd(index) && left + m_Widths[position] / 2 <= x) left += m_Widths[position++];
    }
    // The press sets the anchor, unless Shift is held; the moves that follow extend the selection
    // from it.
    MoveTo(position, m_IsDragging || held.Shift);
    m_IsDragging = true;
    return true;
}

bool CControlTextEdition::OnTextChar(u32 code, SHeld held, bool* isEditRefused)
{
    if (code >= 0x10000) return OnKey(code >> 16, held, isEditRefused);
    if (code < 32) return false;
    if (m_IsReadOnly) return *isEditRefused = true;
    char32_t character = code;
    // A character beyond 0xFFFF arrives as two events, and the first half waits here. Any other
    // character in between discards it, and a second half alone is swallowed.
    const u32 high = std::exchange(m_HighHalf, 0);
    if (code >> 10 == 0xD800 >> 10) {
        m_HighHalf = code;
        return true;
    }
    if (code >> 10 == 0xDC00 >> 10) {
        if (!high) return true;
        character = 0x10000 + ((high & 0x3FF) << 10) + (code & 0x3FF);
    }
    if (!m_Params.AllowedCharacters.empty()) character = ToNumberCharacter(character);
    if (!IsAllowed(character)) return true; // a character that is not allowed does not replace the selection
    BeginEdit(false, character == U' ');
    Insert({ &character, 1 });
    Update();
    return true;
}

// The numbers that stand for Control + X, C, V, Z, Y and A. They are sent like the numbers of keys, and come after
// these.
enum ETextCommand : u32 { kCut = kKeyCount + 1, kCopy, kPaste, kUndo, kRedo, kSelectAll = kRedo + 2 };
// The numbers run from 148 to 152 for `kCut` to `kRedo`, then 154. A change of `kKeyCount` stops
// the build here, instead of silently giving the commands other numbers.
static_assert(kCut == 148 && kSelectAll == 154);

bool CControlTextEdition::OnKey(u32 key, SHeld held, bool* isEditRefused)
{
    // Three quarters of the visible rows, so that some stay in view: 10 give 7, and a single one
    // gives 1.
    const s32 page = m_Params.MaxVisibleRows < 0 ? 5 : std::max(1, 3 * m_Params.MaxVisibleRows / 4);
    const auto moveTo = [&](u32 position) {
        MoveTo(position, held.Shift);
        EnsureCursorVisible();
        return true;
    };
    const auto moveRows = [&](s32 count, bool isSelecting) {
        MoveRows(count, isSelecting);
        EnsureCursorVisible();
        return true;
    };
    const u32 cursor = m_View.Cursor;
    switch (key) {
    case SInputKey("LEFT"): {
        // Steps back first, to get over the character before a word: from the "c" of "ab cd",
        // Control goes to the "a".
        const u32 before = cursor - (cursor > 0);
        return moveTo(held.Control ? FindWordStart(before) : before);
    }
    case SInputKey("RIGHT"): {
        const u32 after = std::min(cursor + 1, GetLast());
        return moveTo(held.Control ? FindWordEnd(after) : after);
    }
    case SInputKey("HOME"):
        return moveTo(held.Control ? 0 : FindLineStart(cursor));
    case SInputKey("END"):
        return moveTo(held.Control ? GetLast() : FindLineEnd(cursor));
    case SInputKey("UP"):
        if (!held.Control) return moveRows(-1, held.Shift);
        ScrollRows(-1);
        return true;
    case SInputKey("DOWN"):
        if (!held.Control) return moveRows(1, held.Shift);
        ScrollRows(1);
        return true;
    case SInputKey("PRIOR"):
        return moveRows(-page, false);
    case SInputKey("NEXT"):
        return moveRows(page, false);
    case SInputKey("F3"):
        if (m_Params.NoCopy) return false;
        // Control searches for the selected text instead of the last pattern, and Shift searches
        // backwards.
        Find(held.Control ? ToCharacters(GetSelectedText()) : m_LastSearch, held.Shift, true);
        return true;
    case kSelectAll:
        SelectAll();
        return true;
    case kCopy:
    case kCut:
        if (!m_Params.NoCopy && HasSelection()) SetClipboardText(GetSelectedText());
        if (key == kCopy) return true;
        break;
    case SInputKey("RETURN"):
        // Left to other controls if the text has a single line.
        if (m_Params.MaxLineFeeds < 0) return false;
        break;
    case SInputKey("BACK"):
    case SInputKey("DELETE"):
    case SInputKey("TAB"):
    case kPaste:
    case kUndo:
    case kRedo:
        break;
    default:
        return false;
    }
    // Moves, searches and copies have returned above, so they work in a read-only text; a cut has
    // copied its selection by now, but erases nothing.
    if (m_IsReadOnly) return *isEditRefused = true;

    const u32 start = GetSelectionStart(), end = GetSelectionEnd();
    switch (key) {
    case kUndo:
        Undo();
        return true;
    case kRedo:
        Redo();
        return true;
    case SInputKey("BACK"):
        // Each deletion is a step of its own, and the kind of the last typed character stays as it
        // was.
        BeginEdit(true, m_View.LastWasBlank);
        if (HasSelection())
            Erase(start, end - start);
        else if (cursor > 0)
            Erase(cursor - 1, 1);
        break;
    case SInputKey("DELETE"):
        BeginEdit(true, m_View.LastWasBlank);
        Erase(start, std::max(end - start, 1u));
        break;
    case kCut:
        BeginEdit(true, m_View.LastWasBlank);
        Erase(start, end - start);
        break;
    case kPaste:
        BeginEdit(true, m_View.LastWasBlank);
        Insert(ToCharacters(GetClipboardText()));
        break;
    case SInputKey("RETURN"):
        // The count includes the final line feed, so a limit of 2 is reached at 3. Returning here
        // keeps the selection, which `Insert` would erase without adding a line.
        if (m_Params.MaxLineFeeds > 0 && std::ranges::count(m_Text, U'\n') > m_Params.MaxLineFeeds) return true;
        BeginEdit(!m_View.LastWasBlank, true);
        TypeReturn();
        break;
    case SInputKey("TAB"):
        // Like a line feed, a tab counts as a blank: after a letter it begins a step, after
        // another blank it joins that step.
        BeginEdit(!m_View.LastWasBlank, true);
        // A selection across a line feed is indented as a block; within one line, the tab replaces
        // it.
        if (std::u32string_view(m_Text).substr(start, end - start).find(U'\n') != m_Text.npos)
            Indent(held.Shift);
        else
            Insert(U"\t");
        break;
    }
    // Undo and redo have returned before this, since `Restore` refreshes the view itself.
    Update();
    return true;
}

// Passwords.

namespace {

using CRuns = std::vector<CControlTextEdition::SRun>;

struct CPasswordFormatter final : CControlTextEdition::CTextFormatter {
    void Format(std::u32string_view text, std::u32string* shown, CRuns*) const override
    {
        // The text includes its final line feed, so "abc" gives three stars and a line feed, and
        // every position stays the same. An empty `text` would make the length wrap.
        shown->assign(text.size() - 1, U'*');
        *shown += U'\n';
    }
};

struct CNewPasswordFormatter final : CControlTextEdition::CTextFormatter {
    void Format(std::u32string_view text, std::u32string* shown, CRuns* runs) const override
    {
        CPasswordFormatter().Format(text, shown, runs);
        constexpr std::u32string_view kClasses[] = { U"abcdefghijklmnopqrstuvwxyz", U"ABCDEFGHIJKLMNOPQRSTUVWXYZ",
                                                     U"0123456789", U"!@#$%^&*()_+|-={}[]:;',./<>?\\" };
        // Up to 10 points for the length and 5 for each class of characters, 30 at most. "abc1"
        // gets 4 + 5 + 5 = 14, so the run begins with about 0.53 and 0.47.
        float score = float(std::min<size_t>(text.size() - 1, 10));
        for (const std::u32string_view characters : kClasses)
            if (text.find_first_of(characters) != text.npos) score += 5;
        score /= 30;
        *runs = { { 0, { 1 - score, score, 0, 1 } } };
    }
};

} // namespace

const CControlTextEdition::CTextFormatter& CControlTextEdition::PasswordFormatter()
{
    // Formatters hold no data, so all editions can share one, and the reference stays valid after
    // the call.
    static const CPasswordFormatter s_Formatter;
    return s_Formatter;
}

const CControlTextEdition::CTextFormatter& CControlTextEdition::NewPasswordFormatter()
{
    static const CNewPasswordFormatter s_Formatter;
    return s_Formatter;
}
