#pragma once

#include "control/base.h"
#include "control/text/text_edition.h"
#include "script/compilation.h"

// Edits the text of a script, in which each word is coloured by its kind.
class CControlScriptEditor : public CControlBase {
    MW_CLASS(CControlScriptEditor, CControlBase)

    // Colours a script by the tokens that CScriptScanner finds.
    class CTextFormatter : public CControlTextEdition::CTextFormatter {
    public:
        void Format(std::u32string_view text, std::u32string* shown,
                    std::vector<CControlTextEdition::SRun>* runs) const override;

        // The colours of the kinds in EScriptToken, from Keyword on. The last colour is for all kinds that have none.
        std::array<GmVec4, 10> Colors = { {
            { 0.7f, 0.7f, 1, 1 },
            { 0.8f, 1, 1, 1 },
            { 1, 1, 0.5f, 1 },
            { 0.7f, 0.7f, 0.7f, 1 },
            { 0.5f, 1, 0.5f, 1 },
            { 1, 1, 1, 1 },
            { 0.7f, 0.7f, 0.7f, 1 },
            { 1, 0.8f, 1, 1 },
            { 0.5f, 1, 0.5f, 1 },
            { 1, 0, 0, 1 },
        } };
        std::span<const SScriptClassAlias> ClassAliases; // the names that scripts use for classes
    };

    CControlScriptEditor() { IsFocusCaptured = true; }
    ~CControlScriptEditor() override;
    void OnCreate() override;
    void Draw() override;
    void Clean() override;
    void SetSize(GmVec2 size) override;

    CFastStringInt GetText() const { return m_Edition ? m_Edition->GetText() : m_TextWithoutEdition; }
    bool SetText(const CFastStringInt& text) override;
    void SetTextReadOnly(bool isReadOnly); // the user can still move the cursor
    // GoToLine, SelectLine and Find do nothing until the editor has been drawn. Lines and columns count from 1.
    bool GoToLine(u32 line, u32 column);
    void SelectLine(u32 line);
    bool Find(std::u16string_view text, bool backwards, bool ignoreCase);
    CFastStringInt GetSelection() const { return m_Edition ? m_Edition->GetSelectedText() : CFastStringInt(); }
    CControlTextEdition::SPlace GetCursorPosition() const;

    bool AcceptsMemberBinding() const override;
    void UpdateFromBoundValue() override;
    void OnFocusGained() override;
    void OnFocusLost() override;
    void UpdateHover() override;
    bool OnInputEvent(const SInputValue& event) override;

    CTextFormatter SyntaxColoring; // new ClassAliases show only when the text changes next
    bool EditRefused = false;      // the user has tried to edit a read-only text since code last cleared this

private:
    void SetTextMember(const CFastStringInt& text) { SetText(text); }
    void SetShowLineNumbers(bool isShown);
    template <u32 kind> const GmVec4& GetColor() const { return SyntaxColoring.Colors[kind]; }
    template <u32 kind> void SetColor(const GmVec4& color);
    CFastString GetColorBytes() const;
    void SetColorBytes(const CFastString& bytes);
    void Rebuild();
    void DrawIfChanged();

    CFastStringInt m_TextWithoutEdition; // the edited text, as long as there is no m_Edition
    CFastStringInt m_BoundText; // the text that was last set, read or written; the user may have changed it since
    bool ShowLineNumbers = true, m_IsTextReadOnly = false;
    std::unique_ptr<CControlTextEdition> m_Edition;
};
