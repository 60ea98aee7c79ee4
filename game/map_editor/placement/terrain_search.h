#pragma once

#include "game/map_editor/placement/terrain.h"

// Searches for ground that fits wherever columns meet. `wishes` says which ground some columns are to get. Columns near
// them may change, too. In each column, the ground that changes the map the least is tried first.

struct SColumnRect {
    GmNat3 Min, Max; // the corners of the rectangle; y does not count
};
std::optional<TerrainTargets> SearchTerrainRect(const CEditedMap& map, const GmNat3& start, const SColumnRect& inner,
                                                const TerrainTargets& wishes);
struct SColumnWish {
    GmNat3 Coord;
    CMwNodRef<CGameCtnZoneGenealogy> Ground;
};
std::optional<TerrainTargets> SearchTerrainCells(const CEditedMap& map, std::span<const SColumnWish> wishes);
