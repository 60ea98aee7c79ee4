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
};

// The menu over the round, until he has chosen. Without one he leaves.
CMwRoutineOf<EInGameAction> UseInGameMenu(CMwNodRef<CGameCtnNetwork> session);

// Carries out what he has chosen there: an EInGameAnswer. Who does not answer a question for a minute has changed his
// mind.
CMwRoutineOf<EInGameAction> ProcessInGameAnswer(CMwNodRef<CGameCtnNetwork> session, u32 answer);
