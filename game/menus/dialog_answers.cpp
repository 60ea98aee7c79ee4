#include "game/menus/dialog_answers.h"

#include "control/lookup.h"
#include "core/commands/clock.h"
#include "game/current_game.h"
#include "game/menus/menu_frame.h"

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

CMwRoutineOf<bool> AskConsent(CMwNodRef<CGameDialogs> dialogs, CGameDialogs::SQuestion question)
{
    if (!dialogs || CurrentGame().IsServer) co_return false;
    const auto answer = dialogs->DoAskYesNo(question);
    FocusControlOrCardContent(FindControlByName(dialogs->FindDialogFrame("FrameAskYesNo"), "ButtonNo"));
    co_return co_await WaitForAnswer(dialogs, answer) == EDialogAnswer::Yes;
}

CMwRoutine ShowMessage(CMwNodRef<CGameDialogs> dialogs, CFastStringInt message, CFastStringInt button)
{
    co_await WaitForAnswer(dialogs, dialogs->DoMessage(message, button));
}
