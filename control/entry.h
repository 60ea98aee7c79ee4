#pragma once

#include "control/text.h"
#include "control/text/entry_value.h"

class CControlTextEdition;

// Shows the value of a member as a text. While it has the focus the user edits a copy, which is written back at the end
// when it has changed.
class CControlEntry : public CControlText {
    MW_CLASS(CControlEntry, CControlText)

    CControlEntry();
    ~CControlEntry() override;
    void Draw() override;
    void Clean() override;
    bool SetText(const CFastStringInt& text) override;
    void SetText(const CFastStringInt& text, u32 cursor); // to go on with; it takes the focus
    CFastStringInt GetText() const override { return String; }
    CControlTextEdition* GetEdition() const { return m_Edition.get(); } // null while it is not edited
    std::vector<CPlugTree*> GetVisualTrees() const override;
    void SetReadOnly(bool isReadOnly) override; // it stays so while it shows what nobody can write

    bool AcceptsMemberBinding() const override { return IsEntryValue(GetMemberPath().GetTarget().Type); }
    void UpdateFromBoundValue() override;
    // It shows the focus, and writes from the next Return or click on. Other keys are for the screen.
    void FocusAtRest();
    bool HasCapturedFocus() const override { return CControlText::HasCapturedFocus() && !m_IsAtRest; }
    bool CapturesFocus() const override { return IsFocusCaptured && !SelectAllOnFocusGained && !m_IsAtRest; }
    void OnFocusGained() override;
    void OnFocusLost() override;
    void UpdateHover() override;
    bool OnInputEvent(const SInputValue& event) override;
    void OnAction() override;

    EEntryType Type = EEntryType::Unknown;
    bool ValidateOnLostFocus = true; // else by the return key alone
    bool SelectAllOnFocusGained = false;
    bool IsPassword = false, IsNewPassword = false; // a new one shows its strength
    CFastStringInt String;                          // as it is shown
    u32 MaxLength = 0xFFFFFFFF;
    bool IsEditable = true, LosesFocusAfterAction = false;
    SMwBound<void, CControlEntry*> OnEditionEnds; // whoever keeps drafts reads them here

private:
    void StartEdition();
    void EndEdition();
    CFastStringInt FormatBoundValue();
    void Commit(bool isForced);
    void SetStringByHand(const CFastStringInt& text);

    std::unique_ptr<CControlTextEdition> m_Edition;
    bool m_IsEditionEnding = false, m_IsAtRest = false;
    std::optional<CFastString> m_ShownValue; // the bytes of the member
    u32 m_ShownForm = 0;
};

void SetEntryText(CControlEntry* entry, const CFastStringInt& text, u32 cursor); // null: nothing
