#pragma once

#include "game/map/cells.h"
#include "hms/mgr_vis_dyna_decal_2d.h"
#include "scene/decals/decal_grid.h"

class CHmsLightMap;

// How a map's scenery is divided for renderers: into a few large cells, which reach as far beyond the map on both
// sides.
struct SMapPackingGrid {
    GmNat3 CellSize; // in blocks
    GmNat3 Powers;   // of two: the cells along each axis
    GmNat3 Margins;  // in blocks
    bool operator==(const SMapPackingGrid&) const = default;
};
SMapPackingGrid GetPackingGrid(const GmNat3& mapSize, const SGameCtnGrid& cells);
SDecalGrid GetDecalGrid(const GmNat3& mapSize, const SGameCtnGrid& cells);
CHmsMgrVisDynaDecal2d::SGrid GetDynamicDecalGrid(const GmNat3& mapSize, const SGameCtnGrid& cells);

// An empty collision zone, in which the far surroundings that lie within the map are passed through, and what shows and
// moves cars, characters and shots.
void SetUpPhysics(CScene3d& scene, const CGameCtnChallenge& map);

// What collection and mood of a map say about light, water and effects in its scene, which then takes blocks. The light
// map may be null.
void SetUpZone(CScene3d& scene, const CGameCtnChallenge& map, CHmsLightMap* lightMap);
