/*
 * Polls a dialog once per program frame until the player answers or the time is over.
 */
#include "game/menus/menu_answers.h"

#include "core/commands/clock.h"

CMwRoutineOf<u32> WaitForAnswer(CMwNodRef<CGameCtnMenus> menus, CGameCtnMenus::CAnswer answer, u32 timeLimitMs)
{
    const CShownMenuDialog dialog(*menus, std::move(answer));
    const u32 start = MwGetTime(EMwClock::Computer);
    while (dialog.GetAnswer() == CDialogLayer::kNoAnswer && MwGetTime(EMwClock::Computer) - start < timeLimitMs)
        co_await NextFrame();
    // The answer is read before `dialog` goes out of scope and closes the dialog.
    co_return dialog.GetAnswer();
}
