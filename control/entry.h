#pragma once

#include "control/text.h"
#include "control/text/entry_value.h"

class CControlTextEdition;

// Shows the value of a member as a text. The user edits a copy, which can be written back at the end.
class CControlEntry : public CControlText {
    MW_CLASS(CControlEntry, CControlText)

    CControlEntry();
    ~CControlEntry() override;
    void Draw() override;
    void Clean() override;
    bool SetText(const CFastStringInt& text) override;
    // Sets the text and the cursor, and gives the entry the focus, so that the user can go on typing. If the entry
    // cannot take the focus, only its member gets the text.
    void SetText(const CFastStringInt& text, u32 cursor);
    CFastStringInt GetText() const override { return String; }
    CControlTextEdition* GetEdition() const { return m_Edition.get(); } // null while the entry is not edited
    std::vector<CPlugTree*> GetTreesForEffects() const override;
    void SetReadOnly(bool isReadOnly) override; // an entry whose member cannot be written becomes read-only in any case

    bool AcceptsMemberBinding() const override { return IsEntryValue(GetMemberPath().GetTargetInfo().Type); }
    void UpdateFromBoundValue() override;
    // Gives the entry the focus without starting to edit. Editing starts with the next Return or click. Until then, the
    // entry leaves other keys to the menu.
    void FocusWithoutEditing();
    bool HasCapturedFocus() const override { return CControlText::HasCapturedFocus() && !m_IsFocusedWithoutEditing; }
    bool CapturesFocus() const override
    {
        return IsFocusCaptured && !SelectAllOnFocusGained && !m_IsFocusedWithoutEditing;
    }
    void OnFocusGained() override;
    void OnFocusLost() override;
    void UpdateHover() override;
    bool OnInputEvent(const SInputValue& event) override;
    void OnAction() override;

    EEntryType Type = EEntryType::Unknown;
    bool ValidateOnLostFocus = true; // if false, only the return key writes the text back
    bool SelectAllOnFocusGained = false;
    // For a new password, set both flags. The colour of the text then tells how strong the password is.
    bool IsPassword = false, IsNewPassword = false;
    CFastStringInt String; // the text that is shown while nobody edits it
    u32 MaxLength = 0xFFFFFFFF;
    bool IsEditable = true, LosesFocusAfterAction = false;
    // Called when the user stops editing, while the text can still be read, so that code can keep it as a draft.
    SMwBoundMethod<void, CControlEntry*> OnEditionEnds;
    static inline u32 s_EditedCount = 0;   // how many entries and script editors of the program are being edited
    static inline u32 s_EditionsSoFar = 0; // counts how often the user has begun to edit one

private:
    void StartEdition();
    void DiscardEdition();
    void ShowInputMethodAtCursor() const;
    CFastStringInt FormatBoundValue();
    void Commit(bool isForced);
    void SetStringMember(const CFastStringInt& text);

    std::unique_ptr<CControlTextEdition> m_Edition;
    bool m_IsEditionEnding = false, m_IsFocusedWithoutEditing = false;
    std::optional<CFastString> m_ShownValue; // the bytes of the value that was last shown
    u32 m_ShownSettings = 0;
};

void SetEntryText(CControlEntry* entry, const CFastStringInt& text, u32 cursor); // does nothing for null
