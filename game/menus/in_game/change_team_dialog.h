#pragma once

#include "game/menus/list_rows.h"
#include "game/menus/menus_part.h"

struct STeamsToJoin {
    struct SPlayer {
        CFastStringInt Name;
        u32 ItemNat1 = 0; // copied to `Nat1` of the player's list item, which menus can show; no code sets `Value`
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
