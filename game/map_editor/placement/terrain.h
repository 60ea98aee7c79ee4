#pragma once

#include "game/map/blocks/block_info_variant.h"
#include "game/map/terrain/genealogy.h"

#include <map>
#include <optional>

class CEditedMap;
class CMapGrid;

// The ground that columns are to get, by x and z. Several columns may share one object, so code that gets the targets
// must not change them.
using TerrainTargets = std::map<std::pair<u32, u32>, CMwNodRef<CGameCtnZoneGenealogy>>;

struct SGroundPlacement {
    const CGameCtnBlockInfoVariantGround& Variant;
    GmNat3 Coord;
    u32 Dir = kNorth;
};

// Functions for blocks that bring their ground along. CheckTerrainZones returns whether this ground can stand on the
// ground that is there. CheckTerrainNoDestruction refuses if another block would be destroyed, or if more than the
// columns below and beside the block would have to change.
bool CheckTerrainZones(const CEditedMap& map, const SGroundPlacement& placed, CFastStringInt* message);
bool CheckTerrainNoDestruction(const CEditedMap& map, const SGroundPlacement& placed, CFastStringInt* message);
std::optional<TerrainTargets> ComputeTerrainTargetsForBlock(const CEditedMap& map, const SGroundPlacement& placed);
// Gives the ground the shape that a block needs below it and beside its clips. With `allTerrainUnits`, further columns
// get the ground that the block brings along for them, too.
bool ShapeTerrainForBlock(CEditedMap& map, const SGroundPlacement& placed, bool noDestruction,
                          bool allTerrainUnits = false);
// Returns the level on which a block stands if it brings its own ground along. For any other block, returns the level
// of `placed`.
u32 SnapGroundHeight(const CMapGrid& grid, const SGroundPlacement& placed, bool allTerrainUnits);

// Gives columns the ground in `targets`. Returns false, and changes nothing, if something stands there that may not be
// removed. Neighbouring blocks only adapt to the new ground when FixTransitions is called.
bool ApplyTerrainTargets(CEditedMap& map, const TerrainTargets& targets);

struct STerrainResult {
    // IsAsWanted: the ground is now as wanted, even if nothing had to change
    bool HasChanged = false, IsAsWanted = false;
};
// Functions for a rectangle of ground that the user draws from `start` to `end`. `model` is a frontier, which leads
// from one zone to another. The rectangle gets the zone to which `model` leads from the ground at `start`. Flat columns
// that already have this zone, with further zones on top, stay as they are. CanPlaceTerrainBlocks only looks at the
// ground at `start`, so PlaceTerrainBlocks can still fail.
bool CanPlaceTerrainBlocks(const CEditedMap& map, const CGameCtnBlockInfo& model, const GmNat3& start,
                           const GmNat3& end, bool refusesLinesOfLargeZones);
STerrainResult PlaceTerrainBlocks(CEditedMap& map, const CGameCtnBlockInfo& model, const GmNat3& start,
                                  const GmNat3& end, bool noDestruction);
// Returns the ground that a column would have if `model` was placed there, or null if it does not fit.
CMwNodRef<CGameCtnZoneGenealogy> GetGroundWith(const CMapGrid& grid, const CGameCtnBlockInfo& model,
                                               const GmNat3& column);
// Removing takes the last zone off the ground at `start`, and gives the ground below it to the whole rectangle.
bool CanRemoveTerrainBlocks(const CEditedMap& map, const GmNat3& start, const GmNat3& end);
STerrainResult RemoveTerrainBlocks(CEditedMap& map, const GmNat3& start, const GmNat3& end);
// The ground of a column is a stack of zones. Returns flat ground with the lowest zones, as far as they are the same in
// the columns of all cells. Returns null if none of the cells has ground.
CMwNodRef<CGameCtnZoneGenealogy> GetCommonGround(const CMapGrid& grid, std::span<const GmNat3> cells);
// Returns the ground of a column in the form in which blocks and macroblocks bring it along. The zones in `common`,
// which all columns of the block or macroblock share, are left out, so that the ground can also stand on other levels.
CMwNodRef<CGameCtnAutoTerrain> MakeAutoTerrain(const CGameCtnZoneGenealogy& column, const CGameCtnZoneGenealogy& common,
                                               const GmInt3& offset);
// Gives `ground` to each column whose ground block takes up one of the cells. Cells above or below that block do not
// count. Returns false if there is no such column, or if `ground` cannot be placed there.
bool TerraformCells(CEditedMap& map, std::span<const GmNat3> cells, const CGameCtnZoneGenealogy& ground);
