/*
 * Suspends a session routine until the player answers a dialog or a remote condition comes true,
 * while frames go on.
 */
#include "game/session/wait.h"

#include "core/log.h"
#include "core/text/i18n.h"
#include "game/application/translated.h"
#include "game/session/network.h"
#include "game/session/role.h"
#include "game/session/rounds/dialogs.h"

CMwRoutine ShowMessageAndWait(const CGameNetwork& session, CFastStringInt text)
{
    const CMwNodRef<CGameDialogs> dialogs = GetDialogs();
    const bool isUnseen = !CurrentGame().Dialogs || session.IsGameChosenByTool;
    if (isUnseen && !CurrentGame().IsDedicatedServer) // on a dedicated server, DoMessage logs the text
        Log(ToUtf8(I18nSkipContextTag(text)));
    const CGameDialogs::CAnswer answer = dialogs->DoMessage(text, u"OK");
    if (!session.IsGameChosenByTool) co_await WaitForAnswer(dialogs, answer);
}

CMwRoutineOf<bool> WaitForServer(CGameNetwork& session, std::function<bool()> isDone)
{
    constexpr u32 kQuietTime = 5000; // in ms: shorter waits show no message
    const auto isOver = [&] { return isDone() || !IsInGame(session); };
    // The first 5000 ms pass without a dialog. The second wait has no time limit, so only isDone,
    // the end of the game or a cancel ends it.
    if (!co_await WaitUntil(isOver, kQuietTime)) {
        const CMwNodRef<CGameDialogs> dialogs = GetDialogs();
        const CShownDialog shown(*dialogs, dialogs->DoWaitMessage({ .Message = Translated(u"Please wait..."),
                                                                    .Abort = Translated(u"Cancel") }));
        co_await WaitUntil([&] { return isOver() || shown.IsWaitCancelled(); });
    }
    // Tested anew instead of remembering why the wait ended: a cancel still gives true if isDone
    // holds by now.
    co_return IsInGame(session) && isDone();
}
