#pragma once

#include "core/text/i18n.h"
#include "game/menus/dialog_answers.h"
#include "game/online/master_server.h"

// The player is told to wait until the master server has answered.
inline CMwRoutineOf<SGameMasterEnd> AskBehindMessage(CMwNodRef<CGameDialogs> dialogs,
                                                     CMwNodRef<CGameMasterServerRequest> request,
                                                     std::u16string_view message = u"Please wait...")
{
    const CFastStringInt text(CClassicI18n::s_Instance.Translate(message));
    const CShownDialog waiting(*dialogs, dialogs->DoMessage(text, {}));
    co_return co_await AskMasterServer(request);
}
