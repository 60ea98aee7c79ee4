#pragma once

#include "game/current_game.h"
#include "game/menus/dialog_answers.h"

// Returns the dialogs of the game. If there are none, returns new ones, which show nothing.
inline CMwNodRef<CGameDialogs> GetDialogs()
{
    const CMwNodRef<CGameDialogs> dialogs = CurrentGame().Dialogs.Get();
    return dialogs ? dialogs : CMwNodRef<CGameDialogs>(new CGameDialogs);
}
