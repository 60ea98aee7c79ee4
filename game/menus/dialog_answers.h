#pragma once

#include "core/commands/routine.h"
#include "game/menus/dialogs.h"

// Closes its dialog at the end of a scope, if the dialog is still open.
class CShownDialog {
public:
    CShownDialog(CGameDialogs& dialogs, CGameDialogs::CAnswer answer);
    CShownDialog(const CShownDialog&) = delete;
    ~CShownDialog();

    EDialogAnswer GetAnswer() const { return *m_Answer; }
    // For wait messages: whether the player has pressed the button that aborts. A dialog that other code closes is not
    // cancelled.
    bool IsWaitCancelled() const { return IsWaitCancelled(m_Answer); }
    static bool IsWaitCancelled(const CGameDialogs::CAnswer& wait) { return wait && *wait == EDialogAnswer::Yes; }
    void SetMessage(const CFastStringInt& message) const { m_Dialogs->SetWaitMessage(m_Answer, message); }
    void SetProgress(float progress, const CFastStringInt& detail = {}) const
    {
        m_Dialogs->SetWaitProgress(m_Answer, progress, detail);
    }

private:
    const CMwNodRef<CGameDialogs> m_Dialogs;
    const CGameDialogs::CAnswer m_Answer;
};

constexpr u32 kNoTimeLimit = 0xFFFFFFFF;
// Waits for the answer to a dialog and returns it. If the time is over first, closes the dialog and returns None.
CMwRoutineOf<EDialogAnswer> WaitForAnswer(CMwNodRef<CGameDialogs> dialogs, CGameDialogs::CAnswer answer,
                                          u32 timeLimitMs = kNoTimeLimit);

CMwRoutineOf<bool> AskYesNo(CMwNodRef<CGameDialogs> dialogs, CGameDialogs::SQuestion question);
// Asks before something that is hard to undo, costs money or reaches other people. The button "No" has the focus at
// first, so that a player who is typing just then agrees to nothing. On a dedicated server the answer is "No", because
// nobody sits there.
CMwRoutineOf<bool> AskConsent(CMwNodRef<CGameDialogs> dialogs, CGameDialogs::SQuestion question);
// Asks the same question as AskConsent, but returns at once. The answer runs `question.OnYes` or `question.OnNo`, and
// WaitForAnswer can wait for it. Not for dedicated servers, where the answer would be "Yes".
CGameDialogs::CAnswer DoAskConsent(CGameDialogs& dialogs, const CGameDialogs::SQuestion& question);
CMwRoutine ShowMessage(CMwNodRef<CGameDialogs> dialogs, CFastStringInt message, CFastStringInt button = u"OK");
