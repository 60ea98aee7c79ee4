#pragma once

#include "core/commands/routine.h"
#include "game/menus/menus_part.h"

// Asks for the player's vote. The server has counted those that are there after a minute.
class CVoteDialog : public CGameMenusPart {
    MW_PART(CVoteDialog, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;

    using CCast = CMwNodCall<bool>; // to whoever sends the vote
    static CMwRoutine DialogVote(CMwNodRef<CGameCtnMenus> menus, CFastStringInt question, CCast cast);

private:
    template <bool Vote> void OnVote();

    CCast m_Cast;
};
