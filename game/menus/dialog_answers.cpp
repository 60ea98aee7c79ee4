#include "game/menus/dialog_answers.h"

#include "core/commands/clock.h"

CShownDialog::CShownDialog(CGameDialogs& dialogs, CGameDialogs::CAnswer answer)
    : m_Dialogs(&dialogs), m_Answer(std::move(answer))
{
}
CShownDialog::~CShownDialog() { m_Dialogs->HideDialog(m_Answer); }

CMwRoutineOf<EDialogAnswer> WaitForAnswer(CMwNodRef<CGameDialogs> dialogs, CGameDialogs::CAnswer answer,
                                          u32 timeLimitMs)
{
    const CShownDialog dialog(*dialogs, std::move(answer));
    const u32 start = MwGetTime(EMwClock::Computer);
    while (dialog.GetAnswer() == EDialogAnswer::None && MwGetTime(EMwClock::Computer) - start < timeLimitMs)
        co_await NextFrame();
    co_return dialog.GetAnswer();
}

CMwRoutineOf<bool> AskYesNo(CMwNodRef<CGameDialogs> dialogs, CGameDialogs::SQuestion question)
{
    co_return co_await WaitForAnswer(dialogs, dialogs->DoAskYesNo(question)) == EDialogAnswer::Yes;
}

CMwRoutine ShowMessage(CMwNodRef<CGameDialogs> dialogs, CFastStringInt message, CFastStringInt button)
{
    co_await WaitForAnswer(dialogs, dialogs->DoMessage(message, button));
}
