#pragma once

#include "game/map/blocks/block_info_variant.h"
#include "game/map/terrain/genealogy.h"

#include <map>
#include <optional>

class CGameCtnEditorCommon;
class CMapGrid;

// The ground that columns are to get, by x and z. Nobody changes these: several columns may share one.
using TerrainTargets = std::map<std::pair<u32, u32>, CMwNodRef<CGameCtnZoneGenealogy>>;

struct SGroundPlacement {
    const CGameCtnBlockInfoVariantGround& Variant;
    GmNat3 Coord;
    u32 Dir = kNorth;
};

// For blocks that bring their ground along. Without destruction only the columns below and beside them change, and no
// block has to go.
bool CheckTerrainZones(const CGameCtnEditorCommon& editor, const SGroundPlacement& placed, CFastStringInt* message);
bool CheckTerrainNoDestruction(const CGameCtnEditorCommon& editor, const SGroundPlacement& placed,
                               CFastStringInt* message);
std::optional<TerrainTargets> ComputeTerrainTargetsForBlock(const CGameCtnEditorCommon& editor,
                                                            const SGroundPlacement& placed);
// All units: also those beside the block.
bool ShapeTerrainForBlock(CGameCtnEditorCommon& editor, const SGroundPlacement& placed, bool noDestruction,
                          bool allUnits = false);
// The level on which the ground carries a block.
u32 SnapGroundHeight(const CMapGrid& grid, const SGroundPlacement& placed, bool allUnits);

// False when something stands there that may not be removed: then nothing has changed. The neighbours wait to be fixed.
bool ApplyTerrainTargets(CGameCtnEditorCommon& editor, const TerrainTargets& targets);

struct STerrainResult {
    bool HasChanged = false, IsAsWanted = false; // the latter also when it was before
};
// Ground as users draw it: a rectangle of a frontier's child zone, on the way from the ground of the first corner.
bool CanPlaceTerrainBlocks(const CGameCtnEditorCommon& editor, const CGameCtnBlockInfo& model, const GmNat3& start,
                           const GmNat3& end, bool refusesLines);
STerrainResult PlaceTerrainBlocks(CGameCtnEditorCommon& editor, const CGameCtnBlockInfo& model, const GmNat3& start,
                                  const GmNat3& end, bool noDestruction);
// What a column would have then; null when it does not fit there.
CMwNodRef<CGameCtnZoneGenealogy> GetGroundWith(const CMapGrid& grid, const CGameCtnBlockInfo& model,
                                               const GmNat3& column);
// One step lower than the first corner.
bool CanRemoveTerrainBlocks(const CGameCtnEditorCommon& editor, const GmNat3& start, const GmNat3& end);
STerrainResult RemoveTerrainBlocks(CGameCtnEditorCommon& editor, const GmNat3& start, const GmNat3& end);
CMwNodRef<CGameCtnZoneGenealogy> GetCommonGround(const CMapGrid& grid, std::span<const GmNat3> cells); // null: none
// The ground of a column, for what brings it along: counted from what all its columns have in common, so that it can
// also stand on other levels.
CMwNodRef<CGameCtnAutoTerrain> MakeAutoTerrain(const CGameCtnZoneGenealogy& column, const CGameCtnZoneGenealogy& common,
                                               const GmInt3& offset);
// Columns whose ground reaches into one of the cells.
bool TerraformCells(CGameCtnEditorCommon& editor, std::span<const GmNat3> cells, const CGameCtnZoneGenealogy& ground);
