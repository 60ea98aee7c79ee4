#pragma once

#include "core/text/i18n.h"
#include "game/menus/dialog_answers.h"
#include "game/online/master_server.h"

// Sends `request` to the master server, and shows `message` until the answer has come.
inline CMwRoutineOf<SGameMasterResult> AskBehindMessage(CMwNodRef<CGameDialogs> dialogs,
                                                        CMwNodRef<CGameMasterServerRequest> request,
                                                        std::u16string_view message = u"Please wait...")
{
    const CFastStringInt text(CClassicI18n::s_Instance.Translate(message));
    const CShownDialog waiting(*dialogs, dialogs->DoMessage(text, {}));
    co_return co_await AskMasterServer(request);
}

// Sends `request` to the master server, and shows `message` until the answer has come. The button "Cancel" ends the
// request with the error kNetCancelled.
inline CMwRoutineOf<SGameMasterResult> AskUntilCancelled(CMwNodRef<CGameDialogs> dialogs, CFastStringInt message,
                                                         CMwNodRef<CGameMasterServerRequest> request)
{
    const CShownDialog waiting(*dialogs, dialogs->DoWaitMessage({ .Message = message, .Abort = u"Cancel" }));
    auto asking = AskMasterServer(request);
    while (asking.Resume()) {
        if (waiting.IsWaitCancelled()) request->Cancel();
        co_await NextFrame();
    }
    co_return co_await std::move(asking);
}

// Sends `request` to the master server. If it fails, shows the error to the player, and returns false. A success is not
// shown.
inline CMwRoutineOf<bool> AskAndTellError(CMwNodRef<CGameDialogs> dialogs, CMwNodRef<CGameMasterServerRequest> request)
{
    const SGameMasterResult end = co_await AskBehindMessage(dialogs, request);
    if (!end) co_await ShowMessage(dialogs, end.Text);
    co_return bool(end);
}
