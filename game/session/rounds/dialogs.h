#pragma once

#include "game/current_game.h"
#include "game/menus/dialog_answers.h"

// Returns the dialogs of the game. Where there is no screen, it returns others, which are answered at once.
inline CMwNodRef<CGameDialogs> GetDialogs()
{
    const CMwNodRef<CGameDialogs> dialogs = CurrentGame().Dialogs.Get();
    return dialogs ? dialogs : CMwNodRef<CGameDialogs>(new CGameDialogs);
}
