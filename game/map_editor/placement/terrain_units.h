#pragma once

#include "game/map_editor/placement/terrain.h"

// A block can bring its own ground along, in units. The places of these units count from the block's corner, and their
// steps from the ground below the block.
GmNat3 GetTerrainUnitColumn(const SGroundPlacement& placed, const CGameCtnAutoTerrain& unit);
inline bool HasGround(const CGameCtnAutoTerrain& unit) { return unit.Genealogy && unit.Genealogy->HasZones(); }
// Returns whether further steps from zone to zone lead from `ground` to `than`.
bool IsEarlierGround(const CGameCtnZoneGenealogy& ground, const CGameCtnZoneGenealogy& than);
// Returns the index in `column.Zones` of the zone on which the ground of `unit` begins, or -1 if there is none.
s32 FindTerrainUnitBaseZone(const CGameCtnAutoTerrain& unit, const SGroundPlacement& placed,
                            const CGameCtnZoneGenealogy& column);
// Returns the steps of the ground at the block's corner, up to the one on which its units begin, or null if the block
// does not fit there.
CMwNodRef<CGameCtnZoneGenealogy> GetBaseOfTerrainUnits(const CGameCtnEditorCommon& editor,
                                                       const SGroundPlacement& placed);
CMwNodRef<CGameCtnZoneGenealogy> GetTerrainUnitTarget(const CGameCtnAutoTerrain& unit, const SGroundPlacement& placed,
                                                      const CGameCtnZoneGenealogy& base);
