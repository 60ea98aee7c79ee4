#pragma once

#include "game/map/cells.h"
#include "hms/mgr_vis_dyna_decal_2d.h"
#include "scene/decals/decal_grid.h"

class CHmsLightMap;

// How a map's scenery is divided for renderers: into a few large cells. Together, the cells reach beyond the map, about
// equally far on both sides.
struct SVertexPackerGrid {
    GmNat3 CellSize;           // in blocks
    GmNat3 CellCountExponents; // the number of cells along each axis is 2 to the power of this
    GmNat3 Margins;            // in blocks: how far the cells begin before the map, on each axis
    bool operator==(const SVertexPackerGrid&) const = default;
};
SVertexPackerGrid GetVertexPackerGrid(const GmNat3& mapSize, const SCellGeometry& cells);
SDecalGrid GetDecalGrid(const GmNat3& mapSize, const SCellGeometry& cells);
CHmsMgrVisDynaDecal2d::SGrid GetDynamicDecalGrid(const GmNat3& mapSize, const SCellGeometry& cells);

// Gives the scene a collision zone, and the managers that show and move cars, characters and shots. At first, the zone
// only holds the landscape around the map, with which objects inside the map do not collide.
void SetUpPhysics(CScene3d& scene, const CGameCtnChallenge& map);

// Sets up light, water and effects of a scene as the map's collection and mood say. After that the scene can take
// blocks. The light map may be null.
void SetUpLightAndEffects(CScene3d& scene, const CGameCtnChallenge& map, CHmsLightMap* lightMap);
