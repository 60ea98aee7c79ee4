#pragma once

#include "core/commands/routine.h"
#include "game/menus/dialogs.h"

// Takes a dialog down with it, unless that was answered or another one took its place.
class CShownDialog {
public:
    CShownDialog(CGameDialogs& dialogs, CGameDialogs::CAnswer answer);
    CShownDialog(const CShownDialog&) = delete;
    ~CShownDialog();

    EDialogAnswer GetAnswer() const { return *m_Answer; }
    // Of whoever waits. Who takes the dialog down for another reason has not cancelled.
    bool IsCancelled() const { return IsCancelled(m_Answer); }
    static bool IsCancelled(const CGameDialogs::CAnswer& wait) { return wait && *wait == EDialogAnswer::Yes; }
    void SetMessage(const CFastStringInt& message) const { m_Dialogs->SetWaitMessage(m_Answer, message); }
    void SetProgress(float progress, const CFastStringInt& detail = {}) const
    {
        m_Dialogs->SetWaitProgress(m_Answer, progress, detail);
    }

private:
    const CMwNodRef<CGameDialogs> m_Dialogs;
    const CGameDialogs::CAnswer m_Answer;
};

// For routines: the answer to a dialog, once there is one. None when the time was over first.
constexpr u32 kNoTimeLimit = 0xFFFFFFFF;
CMwRoutineOf<EDialogAnswer> WaitForAnswer(CMwNodRef<CGameDialogs> dialogs, CGameDialogs::CAnswer answer,
                                          u32 timeLimitMs = kNoTimeLimit);

CMwRoutineOf<bool> AskYesNo(CMwNodRef<CGameDialogs> dialogs, CGameDialogs::SQuestion question);
// For what costs money, uses up a limited change, publishes, writes to others or deletes for good: only the player's
// own "Yes" counts. So the question begins on "No", for he may be typing just then, and is answered by it where nobody
// sits.
CMwRoutineOf<bool> AskConsent(CMwNodRef<CGameDialogs> dialogs, CGameDialogs::SQuestion question);
void DoAskConsent(CGameDialogs& dialogs, const CGameDialogs::SQuestion& question); // for screens
CMwRoutine ShowMessage(CMwNodRef<CGameDialogs> dialogs, CFastStringInt message, CFastStringInt button = u"OK");
