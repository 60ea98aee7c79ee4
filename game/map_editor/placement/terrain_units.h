#pragma once

#include "game/map_editor/placement/terrain.h"

// The ground that a block brings along, by its units. They count from the block's corner, and from the ground below it.
GmNat3 GetTerrainUnitColumn(const SGroundPlacement& placed, const CGameCtnAutoTerrain& unit);
inline bool HasGround(const CGameCtnAutoTerrain& unit) { return unit.Genealogy && unit.Genealogy->HasZones(); }
// Whether a column's ground could be raised to that of the other.
bool IsLower(const CGameCtnZoneGenealogy& ground, const CGameCtnZoneGenealogy& than);
// On which step of a column's ground the unit begins; -1 for none.
s32 FindTerrainUnitBase(const CGameCtnAutoTerrain& unit, const SGroundPlacement& placed,
                        const CGameCtnZoneGenealogy& column);
// The ground below the block, up to where its units begin; null when it does not fit there.
CMwNodRef<CGameCtnZoneGenealogy> GetCommonBase(const CGameCtnEditorCommon& editor, const SGroundPlacement& placed);
CMwNodRef<CGameCtnZoneGenealogy> GetTerrainUnitTarget(const CGameCtnAutoTerrain& unit, const SGroundPlacement& placed,
                                                      const CGameCtnZoneGenealogy& base);
