#pragma once

#include "core/commands/routine.h"
#include "game/menus/menus_part.h"

// Asks for the player's vote. The dialog closes after a minute, which is the usual time for a vote.
class CVoteDialog : public CGameMenusPart {
    MW_PART(CVoteDialog, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;

    using CCast = CMwNodCall<bool>; // sends the vote; true: yes
    static CMwRoutine DialogVote(CMwNodRef<CGameCtnMenus> menus, CFastStringInt question, CCast cast);

private:
    template <bool Vote> void OnVote();

    CCast m_Cast;
};
