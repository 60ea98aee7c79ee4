/*
 * Joins a decal set to a collector, and turns on `IconUseAutoRender` for each new object.
 */
#pragma once

#include "game/map/catalog/decal_set.h"
#include "game/map/collector.h"

// Decals that an editor places together.
class CGameCtnMacroDecals : public CGameCtnCollector {
    MW_CLASS(CGameCtnMacroDecals, CGameCtnCollector)

    CGameCtnMacroDecals() { IconUseAutoRender = true; }

    bool Connected = false;
    SGameCtnDecalSet DecalSet;
};
