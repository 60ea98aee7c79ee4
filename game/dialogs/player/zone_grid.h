#pragma once

#include "game/cards/grid_card.h"
#include "game/menus/menus_part.h"

// Zones of the world to choose from, in the grid "GridZones" of a page or a dialog. One such grid is in use at a time.
class CZoneGrid : public CGameMenusPart {
    MW_PART(CZoneGrid, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;

    struct SZones {
        CFastStringInt ZonePath = {}; // with all around it; empty: where the player lives, and the outermost ones
        CMwNodRef<CGameLeague> Further = {}; // at the end
        u32 First = 0;                       // that is chosen to begin with,
        CFastStringInt Chosen = {};          // unless there is one with this path
    };
    bool ZoneGrid_Fill(CControlBase* root, const SZones& zones,
                       const CMwNodCall<>& onChosen); // false: there is no grid
    CGameLeague* ZoneGrid_GetSelected() const;

private:
    void ZoneGrid_OnSelect();

    CMwNodLink<CGameControlGridCard> m_Grid;
    CMwNodCall<> m_OnChosen;
};
