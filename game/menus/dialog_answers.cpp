/*
 * Turns the answers of CGameDialogs, shared values that change later, into results that a
 * coroutine can await. WaitForAnswer and AskConsent check the answer once per frame and hold a
 * CShownDialog meanwhile, so the dialog closes however the coroutine ends. AskYesNo and
 * ShowMessage go through WaitForAnswer.
 */
#include "game/menus/dialog_answers.h"

#include "control/lookup.h"
#include "core/commands/clock.h"
#include "game/current_game.h"
#include "game/menus/menu_frame.h"

CShownDialog::CShownDialog(CGameDialogs& dialogs, CGameDialogs::CAnswer answer)
    : m_Dialogs(&dialogs), m_Answer(std::move(answer))
{
}
CShownDialog::~CShownDialog() { m_Dialogs->CloseDialog(m_Answer); }

CMwRoutineOf<EDialogAnswer> WaitForAnswer(CMwNodRef<CGameDialogs> dialogs, CGameDialogs::CAnswer answer,
                                          u32 timeLimitMs)
{
    const CShownDialog dialog(*dialogs, std::move(answer));
    const u32 start = MwGetTime(EMwClock::Computer);
    while (dialog.GetAnswer() == EDialogAnswer::None && MwGetTime(EMwClock::Computer) - start < timeLimitMs)
        co_await NextFrame();
    // Read before the destructor of `dialog` runs. After a timeout this gives None, although
    // closing then sets the shared answer to No.
    co_return dialog.GetAnswer();
}

CMwRoutineOf<bool> AskYesNo(CMwNodRef<CGameDialogs> dialogs, CGameDialogs::SQuestion question)
{
    co_return co_await WaitForAnswer(dialogs, dialogs->DoAskYesNo(question)) == EDialogAnswer::Yes;
}

static void FocusNo(const CGameDialogs& dialogs)
{
    FocusControlOrCardContent(FindControlByName(dialogs.FindDialogFrame("FrameAskYesNo"), "ButtonNo"));
}

CGameDialogs::CAnswer DoAskConsent(CGameDialogs& dialogs, const CGameDialogs::SQuestion& question)
{
    const CGameDialogs::CAnswer answer = dialogs.DoAskYesNo(question);
    FocusNo(dialogs);
    return answer;
}

CMwRoutineOf<bool> AskConsent(CMwNodRef<CGameDialogs> dialogs, CGameDialogs::SQuestion question)
{
    // Without this test, DoAskYesNo would answer Yes on a dedicated server and run OnYes.
    if (!dialogs || CurrentGame().IsDedicatedServer) co_return question.OnNo(), false;
    const CShownDialog dialog(*dialogs, dialogs->DoAskYesNo(question));
    // Null if the question cannot be shown, but then DoAskYesNo has answered already, so the loop
    // below does not touch it.
    const CMwNodRef<CGameMenuFrame> frame = dialogs->FindDialogFrame("FrameAskYesNo");
    const auto isAsked = [&] { return dialog.GetAnswer() == EDialogAnswer::None; };
    while (isAsked() && !frame->GetIsVisible()) co_await NextFrame(); // another dialog may have to close first
    if (isAsked()) FocusNo(*dialogs);
    while (isAsked()) co_await NextFrame();
    co_return dialog.GetAnswer() == EDialogAnswer::Yes;
}

CMwRoutine ShowMessage(CMwNodRef<CGameDialogs> dialogs, CFastStringInt message, CFastStringInt button)
{
    co_await WaitForAnswer(dialogs, dialogs->DoMessage(message, button));
}
