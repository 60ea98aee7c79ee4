#pragma once

#include "control/layout.h"
#include "input/desc.h"
#include "plug/font/font.h"
#include "plug/geometry/tree.h"

#include <unordered_map>

// Convert a 16-bit text, in which some characters consist of two halves, into whole characters, and back.
std::u32string ToCharacters(std::u16string_view text);
CFastStringInt FromCharacters(std::u32string_view characters);

// A text that is being edited: its cursor, selection and undo steps, and the rows in which it is drawn. The text ends
// with a line feed that is not part of the content, so that the cursor always stands on a character.
class CControlTextEdition {
public:
    struct SRun {
        u32 Start = 0; // the run reaches from here to the start of the next one
        GmVec4 Color{ 1, 1, 1, 1 };
    };
    // Says which characters are seen, and in which colours.
    class CTextFormatter {
    public:
        // Changes characters of `shown`, which begins as a copy of `text` and keeps its length. Fills `runs` with the
        // colours: without runs, all characters are white.
        virtual void Format(std::u32string_view text, std::u32string* shown, std::vector<SRun>* runs) const = 0;

    protected:
        ~CTextFormatter() = default;
    };
    static const CTextFormatter& PasswordFormatter();
    static const CTextFormatter& NewPasswordFormatter(); // colours a password by its strength

    enum class EWrap { None, AtBlanks, Anywhere };
    static constexpr u32 kNoLimit = 0xFFFFFFFF;
    struct SParams {
        // The characters that can be typed; empty: all. Unless this list is empty, commas first become points, and the
        // digits of other scripts become ASCII: see `ToNumberCharacter`.
        std::string_view AllowedCharacters = {};
        bool IsAscii = false;
        u32 MaxLength = kNoLimit;
        s32 MaxLineFeeds = -1; // the most line feeds: 3 allow four lines; 0: any number, -1: a single line
        CMwNodRef<CPlugFont> Font = {};
        SPlugFontSize Size = {}; // the height is that of a row
        EWrap Wrap = EWrap::None;
        bool HasLineNumbers = false, IsDynamic = false;
        bool NoCopy = false; // for passwords, which must never reach the clipboard
        bool HasTabStops = true;
        s32 MaxVisibleRows = -1; // -1: all
        const CTextFormatter* Formatter = nullptr;
        EAlignHorizontal AlignHorizontal = EAlignHorizontal::Left;
        EAlignVertical AlignVertical = EAlignVertical::Top;
    };
    // The keys and the button that are held while an event comes.
    struct SHeld {
        bool Control = false, Shift = false, Pointer = false;
        // True if the event is a click on the control. Such a click counts even outside the text area, because letters
        // can reach beyond it.
        bool IsClickOnControl = false;
        static SHeld Now();
    };

    explicit CControlTextEdition(SParams params);

    void SetText(std::u16string_view text);          // also forgets the undo steps
    void ReplaceWholeText(std::u16string_view text); // replaces the whole text; the user can undo this
    CFastStringInt GetText() const;
    CFastStringInt GetSelectedText() const;
    void SetArea(const GmBoxAligned& box);
    void SetFont(CPlugFont* font, SPlugFontSize size); // call it after a change of the style
    void SetMaxVisibleRows(s32 count) { m_Params.MaxVisibleRows = count; }
    static s32 CountFittingRows(const GmBoxAligned& area, float rowHeight); // at least one
    void SetReadOnly(bool isReadOnly) { m_IsReadOnly = isReadOnly; }
    void SetShowCursor(bool isShown) { m_ShowsCursor = isShown; }
    bool IsDirty() const { return m_IsDirty; } // the text must be drawn again
    bool IsDragging() const { return m_IsDragging; }
    bool HasChanges() const { return m_Text != m_OriginalText; }

    u32 GetCursor() const { return m_View.Cursor; }
    struct SPlace {
        u32 Line, ColumnInRow; // both from 1
    };
    SPlace GetCursorPlace() const;
    void SetCursor(u32 position);
    bool HasSelection() const { return m_View.Cursor != m_View.Anchor; }
    void MoveToStart() { Select(0, 0); }
    void MoveToEnd() { SetCursor(GetLast()); }
    void SelectAll() { Select(0, GetLast()); }
    void Select(u32 start, u32 count);
    bool GoToLine(u32 line, u32 column); // `line` and `column` count from 1; returns false if there is no such line
    void SelectLine(u32 line, bool centre);
    bool FindText(std::u16string_view text, bool backwards, bool ignoreCase);
    void EnsureCursorVisible(bool centre = false);
    std::vector<u32> GetRowStarts() const;

    void Undo();
    void Redo();

    // Returns true if the edition took the event. Sets `isEditRefused` if the event would change a read-only text.
    bool OnInputEvent(const SInputValue& event, SHeld held, const GmVec3& pointer = {}, bool* isEditRefused = nullptr);

    void Draw(CPlugTree& root);
    void ReleaseTrees();
    CPlugTree* GetTextTree() const { return m_TextTree.Get(); }
    CPlugTree* GetCursorTree() const { return m_CursorTree.Get(); }

private:
    struct SRow {
        u32 Start = 0, Line = 0, Column = 0;
        float Width = 0, Offset = 0; // `Offset`: the gap before a centred or right-aligned row
    };
    struct SView {
        u32 Cursor = 0, Anchor = 0;
        float PreferredX = 0;              // the x that the cursor keeps when it moves up and down
        u32 FirstRow = 0, FirstColumn = 0; // the first row in view; in the cursor's row, the first character in view
        bool LastWasBlank = true;
    };
    // The state before an edit. The edit replaces the characters `Before`, which begin at `Start`, by `After`.
    struct SStep {
        SView View;
        u32 Start = 0;
        std::u32string Before, After;
    };

    u32 GetLast() const { return u32(m_Text.size()) - 1; } // the place of the closing line feed
    u32 GetSelectionStart() const { return std::min(m_View.Cursor, m_View.Anchor); }
    u32 GetSelectionEnd() const { return std::max(m_View.Cursor, m_View.Anchor); }
    bool IsAllowed(char32_t character) const;
    float GetAreaWidth() const { return 2 * std::abs(m_Area.HalfDiag.x); }
    float GetAreaHeight() const { return 2 * std::abs(m_Area.HalfDiag.y); }

    // Edits. `BeginEdit` comes before a change that the user can undo, and `Update` after it.
    void BeginEdit(bool isOwnStep, bool isBlank);
    // Replaces the selection by the characters of `text` that are allowed and fit.
    void Insert(std::u32string_view text);
    void Erase(u32 start, u32 count);
    void Update();
    void TypeReturn();
    void Indent(bool isOut);
    bool OnTextChar(u32 code, SHeld held, bool* isEditRefused);
    bool OnKey(u32 key, SHeld held, bool* isEditRefused);
    bool OnPointer(const GmVec3& pointer, SHeld held);

    void PushUndo();
    void Restore(u32 step);

    void MoveTo(u32 position, bool isSelecting);
    void MoveRows(s32 count, bool isSelecting);
    void ScrollRows(s32 count);
    u32 FindWordStart(u32 position) const;
    u32 FindWordEnd(u32 position) const;
    u32 FindLineStart(u32 position) const;
    u32 FindLineEnd(u32 position) const;
    bool Find(std::u32string pattern, bool backwards, bool ignoreCase);

    // Rows.
    void Refresh();
    void Layout();
    float MeasureCharacter(u32 position, u32 rowStart, float x);
    float MeasureKernedWidth(char32_t before, char32_t character);
    u32 FindRow(u32 position) const;
    u32 GetRowEnd(u32 row) const { return row + 1 < m_Rows.size() ? m_Rows[row + 1].Start : u32(m_Text.size()); }
    float GetWidth(u32 from, u32 to) const;
    float GetCursorX() const { return GetWidth(m_Rows[FindRow(m_View.Cursor)].Start, m_View.Cursor); }
    u32 FindAtX(u32 row, float x) const;

    void DrawRow(u32 row, float baseLine);
    void DrawString(CPlugTree& tree, std::u16string_view text, GmVec2 place, EAlignHorizontal align,
                    const GmVec4& color) const;

    SParams m_Params;
    std::u32string m_Text = U"\n", m_Shown = U"\n";
    std::u32string m_OriginalText;
    std::vector<SRun> m_Runs;
    std::vector<SRow> m_Rows;
    std::vector<float> m_Widths; // for each character of m_Text; the width depends on what stands before it in the row
    std::unordered_map<u64, float> m_KernedWidths;
    GmBoxAligned m_Area;
    float m_OffsetY = 0; // how far the vertical alignment shifts the rows
    SView m_View;
    bool m_IsReadOnly = false, m_ShowsCursor = true, m_IsDirty = true;
    bool m_IsDragging = false;
    bool m_IsDoubleClickHeld = false; // a double click has selected a word, and the button is still held
    u32 m_HighHalf = 0;               // the first half of a typed character that comes as two UTF-16 units
    std::u32string m_LastSearch;

    std::vector<SStep> m_Steps;
    // After an undo or a redo, the index in `m_Steps` of the present state of the text. After an edit, the size of
    // `m_Steps`.
    u32 m_Step = 0;
    std::u32string m_StepText; // the text at the last undo step, from which `PushUndo` finds what has changed since

    CMwNodRef<CPlugTree> m_TextTree, m_CursorTree;
};
