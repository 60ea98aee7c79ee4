#pragma once

#include "game/application/translated.h"
#include "game/current_game.h"
#include "game/menus/dialog_answers.h"

// Returns the dialogs of the game. If there are none, returns new ones, which show nothing.
inline CMwNodRef<CGameDialogs> GetDialogs()
{
    const CMwNodRef<CGameDialogs> dialogs = CurrentGame().Dialogs.Get();
    return dialogs ? dialogs : CMwNodRef<CGameDialogs>(new CGameDialogs);
}

// Asks for the password of a server, which can have any length.
inline CGameDialogs::CAnswer AskServerPassword(CGameDialogs& dialogs)
{
    constexpr u32 kAnyLength = 0x7FFFFFFF;
    return dialogs.DoAskString(
        { .Message = Translated(u"Please enter the password:"), .IsPassword = true, .MaxLength = kAnyLength });
}
