#pragma once

#include "game/current_game.h"
#include "game/menus/dialog_answers.h"

// Where there is no screen they are answered at once.
inline CMwNodRef<CGameDialogs> GetDialogs()
{
    const CMwNodRef<CGameDialogs> dialogs = CurrentGame().Dialogs.Get();
    return dialogs ? dialogs : CMwNodRef<CGameDialogs>(new CGameDialogs);
}
