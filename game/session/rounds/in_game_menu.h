#pragma once

#include "core/commands/routine.h"
#include "core/nod.h"

class CGameCtnNetwork;

// What the round has to do after the player has used the menu over it.
enum class EInGameAction : u32 {
    None,
    RestartMap,
    NextMap,
    RestartDeclined,
    NextMapDeclined,
    Leave,
    BindingsDone,
    BalanceTeams,
    Retire,
};

// Shows the menu over the round, and carries out what the player chooses there. Returns what the round has to do then,
// or `Leave` if there is no menu.
CMwRoutineOf<EInGameAction> RunInGameMenu(CMwNodRef<CGameCtnNetwork> session);

// Carries out what the player has chosen in the menu over the round. `answer` is an EInGameAnswer. Most questions are
// dropped if they are not answered within a minute.
CMwRoutineOf<EInGameAction> ProcessInGameAnswer(CMwNodRef<CGameCtnNetwork> session, u32 answer);
