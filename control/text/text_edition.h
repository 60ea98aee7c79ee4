#pragma once

#include "control/layout.h"
#include "input/desc.h"
#include "plug/font/font.h"
#include "plug/geometry/tree.h"

#include <unordered_map>

// Whole characters, where a 16-bit text has some in two halves.
std::u32string ToCharacters(std::u16string_view text);
CFastStringInt FromCharacters(std::u32string_view characters);

// A text that is being edited: its cursor, selection and undo steps, and the rows in which it is drawn. It ends with a
// line feed that is not part of the content, so that the cursor always stands on a character.
class CControlTextEdition {
public:
    struct SRun {
        u32 Start = 0; // up to the start of the next one
        GmVec4 Color{ 1, 1, 1, 1 };
    };
    // Says which characters are seen, and in which colours.
    class CTextFormatter {
    public:
        // As many characters as the text has. Without any run all are white.
        virtual void Format(std::u32string_view text, std::u32string* shown, std::vector<SRun>* runs) const = 0;

    protected:
        ~CTextFormatter() = default;
    };
    static const CTextFormatter& PasswordFormatter();
    static const CTextFormatter& NewPasswordFormatter(); // coloured by its strength

    enum class EWrap { None, AtBlanks, Anywhere };
    static constexpr u32 kNoLimit = 0xFFFFFFFF;
    struct SParams {
        std::string_view AllowedCharacters = {}; // of a number, in whatever form they are typed; empty: all
        bool IsAscii = false;
        u32 MaxLength = kNoLimit;
        s32 MaxLines = -1; // line feeds; 0: any number, -1: a single line
        CMwNodRef<CPlugFont> Font = {};
        SPlugFontSize Size = {}; // the height is that of a row
        EWrap Wrap = EWrap::None;
        bool HasLineNumbers = false, IsDynamic = false;
        bool NoCopy = false; // a password never reaches the clipboard
        bool ExpandTabs = true;
        s32 VisibleLines = -1; // -1: all
        const CTextFormatter* Formatter = nullptr;
        EAlignHorizontal AlignHorizontal = EAlignHorizontal::Left;
        EAlignVertical AlignVertical = EAlignVertical::Top;
    };
    // What is held while an event comes.
    struct SHeld {
        bool Control = false, Shift = false, Pointer = false;
        bool IsOnText = false; // the pointer, also where letters stand out of the area
        static SHeld Now();
    };

    explicit CControlTextEdition(SParams params);

    void SetText(std::u16string_view text); // forgets the steps
    void Replace(std::u16string_view text); // as if the user had typed it
    CFastStringInt GetText() const;
    CFastStringInt GetSelectedText() const;
    void SetArea(const GmBoxAligned& box);
    void SetFont(CPlugFont* font, SPlugFontSize size); // of a new style
    void SetVisibleLines(s32 count) { m_Params.VisibleLines = count; }
    static s32 CountLines(const GmBoxAligned& area, float rowHeight); // that fit, at least one
    void SetReadOnly(bool isReadOnly) { m_IsReadOnly = isReadOnly; }
    void SetShowCursor(bool isShown) { m_ShowsCursor = isShown; }
    bool IsDirty() const { return m_IsDirty; } // to be drawn
    bool IsEdited() const { return m_Text != m_SetText; }

    u32 GetCursor() const { return m_View.Cursor; }
    struct SPlace {
        u32 Line, Column; // from 1; the column counts in the row
    };
    SPlace GetCursorPlace() const;
    void SetCursor(u32 position);
    bool HasSelection() const { return m_View.Cursor != m_View.Anchor; }
    void MoveToStart() { Select(0, 0); }
    void MoveToEnd() { SetCursor(GetLast()); }
    void SelectAll() { Select(0, GetLast()); }
    void Select(u32 start, u32 count);
    bool GoToLine(u32 line, u32 column); // both from 1; false for one that is not there
    void SelectLine(u32 line, bool centre);
    bool FindText(std::u16string_view text, bool backwards, bool ignoreCase);
    void EnsureCursorVisible(bool centre = false);
    std::vector<u32> GetRowStarts() const;

    void Undo();
    void Redo();

    // True when it took the event. It refuses edits of a text that is only read.
    bool OnInputEvent(const SInputValue& event, SHeld held, const GmVec3& pointer = {}, bool* isRefused = nullptr);

    void Draw(CPlugTree& root);
    void ReleaseTrees();
    CPlugTree* GetTextTree() const { return m_TextTree.Get(); }
    CPlugTree* GetCursorTree() const { return m_CursorTree.Get(); }

private:
    struct SRow {
        u32 Start = 0, Line = 0, Column = 0;
        float Width = 0, Offset = 0; // of the alignment
    };
    struct SView {
        u32 Cursor = 0, Anchor = 0;
        float PreferredX = 0;         // for moves up and down
        u32 FirstRow = 0, Scroll = 0; // by rows, and by characters in the cursor's row
        bool LastWasBlank = true;
    };
    // The state before an edit. What lies between it and the next one is one changed part.
    struct SStep {
        SView View;
        u32 Start = 0;
        std::u32string Here, Next;
    };

    u32 GetLast() const { return u32(m_Text.size()) - 1; } // the closing line feed
    u32 GetSelectionStart() const { return std::min(m_View.Cursor, m_View.Anchor); }
    u32 GetSelectionEnd() const { return std::max(m_View.Cursor, m_View.Anchor); }
    bool IsAllowed(char32_t character) const;
    float GetAreaWidth() const { return 2 * std::abs(m_Area.HalfDiag.x); }
    float GetAreaHeight() const { return 2 * std::abs(m_Area.HalfDiag.y); }

    // Edits, each of which ends with Update.
    void BeginEdit(bool isForced, bool isBlank);
    void Insert(std::u32string_view text); // in place of the selection; as far as it fits
    void Erase(u32 start, u32 count);
    void Update();
    void TypeReturn();
    void Indent(bool isOut);
    bool OnTextChar(u32 code, SHeld held, bool* isRefused);
    bool OnKey(u32 key, SHeld held, bool* isRefused);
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
    float MeasurePair(char32_t before, char32_t character);
    u32 FindRow(u32 position) const;
    u32 GetRowEnd(u32 row) const { return row + 1 < m_Rows.size() ? m_Rows[row + 1].Start : u32(m_Text.size()); }
    float GetX(u32 from, u32 to) const;
    float GetCursorX() const { return GetX(m_Rows[FindRow(m_View.Cursor)].Start, m_View.Cursor); }
    u32 FindAtX(u32 row, float x) const;

    void DrawRow(u32 row, float baseLine);
    void DrawString(CPlugTree& tree, std::u16string_view text, GmVec2 place, EAlignHorizontal align,
                    const GmVec4& color) const;

    SParams m_Params;
    std::u32string m_Text = U"\n", m_Shown = U"\n";
    std::u32string m_SetText;
    std::vector<SRun> m_Runs;
    std::vector<SRow> m_Rows;
    std::vector<float> m_Widths; // of each character where it stands
    std::unordered_map<u64, float> m_PairWidths;
    GmBoxAligned m_Area;
    float m_OffsetY = 0; // of the vertical alignment
    SView m_View;
    bool m_IsReadOnly = false, m_ShowsCursor = true, m_IsDirty = true;
    bool m_IsDragging = false;
    bool m_HoldsWord = false; // as long as the button that chose it
    u32 m_HighHalf = 0;       // of a character that comes in two
    std::u32string m_LastSearch;

    std::vector<SStep> m_Steps;
    u32 m_Step = 0;            // how many lie before the present state; less than all: it is that step
    std::u32string m_StepText; // of the last one

    CMwNodRef<CPlugTree> m_TextTree, m_CursorTree;
};
