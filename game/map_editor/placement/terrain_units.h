#pragma once

#include "game/map_editor/placement/terrain.h"

// A block can bring its own ground along, such as a hill on which it stands. Each unit holds this ground for one
// column, whose place counts from the block's corner. The unit's zones are added to those of the map at that corner.
GmNat3 GetTerrainUnitColumn(const SGroundPlacement& placed, const CGameCtnAutoTerrain& unit);
inline bool HasGround(const CGameCtnAutoTerrain& unit) { return unit.Genealogy && unit.Genealogy->HasZones(); }
// Returns whether `ground` becomes `than` when further zones are added to it.
bool IsEarlierGround(const CGameCtnZoneGenealogy& ground, const CGameCtnZoneGenealogy& than);
// Returns the index in `column.Zones` of the zone to which the zones of `unit` can be added, or -1 if there is none.
s32 FindTerrainUnitBaseZone(const CGameCtnAutoTerrain& unit, const SGroundPlacement& placed,
                            const CGameCtnZoneGenealogy& column);
// Returns the map's zones at the block's corner, up to the one to which the zones of the units can be added. Returns
// null if the block does not fit there.
CMwNodRef<CGameCtnZoneGenealogy> GetBaseOfTerrainUnits(const CEditedMap& map, const SGroundPlacement& placed);
CMwNodRef<CGameCtnZoneGenealogy> GetTerrainUnitTarget(const CGameCtnAutoTerrain& unit, const SGroundPlacement& placed,
                                                      const CGameCtnZoneGenealogy& base);
