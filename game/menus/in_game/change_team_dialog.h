#pragma once

#include "game/menus/list_rows.h"
#include "game/menus/menus_part.h"

struct STeamsToJoin {
    struct SPlayer {
        CFastStringInt Name;
        // Becomes `Nat1` of the player's list item, which menus can show. No code sets ItemNat1.
        u32 ItemNat1 = 0;
    };
    struct STeam {
        CFastStringInt Name, DisplayName;
        std::vector<SPlayer> Players;
    };
    std::array<STeam, 2> Teams;
};

class CChangeTeamDialog : public CGameMenusPart {
    MW_PART(CChangeTeamDialog, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;

    CGameCtnMenus::CAnswer DialogChangeTeam(const STeamsToJoin& choice); // kInGameJoinTeam1 or 2, or kCancel

private:
    CControlListItems DialogChangeTeam_Players1, DialogChangeTeam_Players2;
};
