#pragma once

#include "game/cards/grid_card.h"
#include "game/menus/menus_part.h"

// Shows zones of the world in the grid "GridZones" of a page or a dialog, and lets the player choose one. Two grids
// that are used at the same time need two objects of this class.
class CZoneGrid : public CGameMenusPart {
    MW_PART(CZoneGrid, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;

    struct SZones {
        // The path of a zone. The grid lists this zone and the larger ones that contain it. If the path is empty, the
        // grid lists the player's zone, the larger ones that contain it, and all other outermost zones.
        CFastStringInt ZonePath = {};
        CMwNodRef<CGameLeague> ExtraZone = {}; // listed after the others
        u32 ChosenIndex = 0;                   // the index of the zone that is chosen at first
        // path of the zone that is chosen at first; if it is not listed, `ChosenIndex` counts
        CFastStringInt ChosenPath = {};
    };
    // Fills the grid. Returns false if the page has none.
    bool ZoneGrid_Fill(CControlBase* root, const SZones& zones, const CMwNodCall<>& onChosen);
    CGameLeague* ZoneGrid_GetSelected() const;

private:
    void ZoneGrid_OnSelect();

    CMwNodLink<CGameControlGridCard> m_Grid;
    CMwNodCall<> m_OnChosen;
};
