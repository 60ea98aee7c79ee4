#pragma once

#include "core/text/format.h"
#include "game/application/translated.h"
#include "game/current_game.h"
#include "game/menus/dialog_answers.h"

// Returns the dialogs of the game. If there are none, returns new ones, which show nothing.
inline CMwNodRef<CGameDialogs> GetDialogs()
{
    const CMwNodRef<CGameDialogs> dialogs = CurrentGame().Dialogs.Get();
    return dialogs ? dialogs : CMwNodRef<CGameDialogs>(new CGameDialogs);
}

// Asks for the password of a server, which can have any length. Names the server, because links of pages can lead here.
// Players could otherwise type the password of their account, and the server would get it.
inline CGameDialogs::CAnswer AskServerPassword(CGameDialogs& dialogs, const CFastStringInt& serverName)
{
    constexpr u32 kAnyLength = 0x7FFFFFFF;
    const CFastStringInt server = FormatArgs(Translated(u"Server: $<%1$>"), { serverName });
    return dialogs.DoAskString({ .Message = Translated(u"Please enter the password:") + u'\n' + server,
                                 .IsPassword = true,
                                 .MaxLength = kAnyLength });
}
