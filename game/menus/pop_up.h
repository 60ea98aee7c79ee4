#pragma once

#include "core/nod.h"
#include "core/text/text.h"

#include <functional>
#include <memory>
#include <optional>

enum class EDialogAnswer : u32;

// Lets the user choose one of a few texts, each a button of a dialog.
class CGamePopUp : public CMwNod {
    MW_CLASS(CGamePopUp, CMwNod)

    static constexpr s32 kCancelled = -1;
    // Called with the index and the id of the chosen item, or with kCancelled and 0: once, or never if the pop-up is
    // destroyed before. The call may end the pop-up.
    using FAnswer = std::function<void(s32 index, u32 id)>;

    CGamePopUp(CGameDialogs& dialogs, FAnswer onAnswer);
    ~CGamePopUp() override;

    void AddItem(const CFastStringInt& text, u32 id, bool isDisabled = false);
    void SetMessage(const CFastStringInt& message) { m_Message = message; }
    bool Show(); // returns false, and answers kCancelled, if the dialog or the style of its buttons is missing

private:
    struct SItem {
        u32 Id;
        CFastStringInt Text;
        bool IsDisabled;
    };
    void OnSelect(s32 index) { m_Selected = index; } // may be called several times: the last choice counts
    void OnCancel() { OnSelect(kCancelled); }
    void CloseIfAnswered();
    void Close();
    void Answer();

    const CMwNodRef<CGameDialogs> m_Dialogs;
    const FAnswer m_OnAnswer;
    std::vector<SItem> m_Items;
    CFastStringInt m_Message;
    std::vector<CMwNodRef<CControlButton>> m_Buttons; // the commands of the buttons call this object
    std::shared_ptr<const EDialogAnswer> m_DialogAnswer;
    const CMwNodRef<CMwCmdFastCall> m_CloseCommand;
    std::optional<s32> m_Selected;
};
