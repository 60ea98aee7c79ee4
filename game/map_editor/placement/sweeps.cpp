// Empties the edited map of blocks, shaped ground, items or the off-zone, or of all these. Can also empty only the
// selected cells.
#include "game/map/document/challenge.h"
#include "game/map/terrain/genealogy_relations.h"
#include "game/map_editor/placement/items.h"
#include "game/map_editor/placement/placement.h"
#include "game/map_editor/placement/terrain.h"
#include "game/map_editor/tools/map_extras.h"
#include "game/scene/game_scene.h"
#include "game/scene/stage/map_stage.h"
#include "scene/decals/decals_manager.h"
#include "scene/decals/layer.h"
#include "scene/scene3d.h"

#include <algorithm>

// The saved decals go even without a scene. The scene is touched only if it has a stage with
// decals, and its manager only if there is one.
static void ClearDecals(CEditedMap& map)
{
    // Created before the data is cleared. It lives until the function returns, on the early return
    // too.
    const CMapExtrasRecorder decals(map);
    map.Challenge->DecalsData.clear();
    CGameScene* const scene = map.GameScene.Get();
    if (!scene || !scene->Stage || !scene->Stage->Decals) return;
    scene->Stage->Decals->ClearBitmapDecals();
    scene->ChallengeDecals_Models.clear();
    if (auto* const manager = scene->GetScene()->GetManager<CSceneDecalsManager>()) manager->DrawSync();
}

// In the puzzle and the simple editor, only the blocks go that the user has placed.
static void RemoveOwnBlocks(CEditedMap& map)
{
    // The blocks are gathered in a list of their own, so that the loop below does not walk through
    // the list of the map while blocks leave it.
    std::vector<CMwNodRef<CGameCtnBlock>> blocks;
    std::ranges::copy_if(map.Challenge->Blocks, std::back_inserter(blocks),
                         [](const auto& block) { return IsFromStock(*block); });
    const CBlockLeftoversRemoval together(map);
    for (const auto& block : blocks) map.RemoveBlock(*block, false);
}

// The limited editors leave early, so their decals stay. Otherwise every block goes that is not
// ground.
static void SweepBlocks(CEditedMap& map)
{
    if (map.IsPuzzleOrSimple()) return RemoveOwnBlocks(map);
    ClearDecals(map);
    {
        // Both objects span the whole loop. The batch, declared last, ends first, and both have
        // ended before FixTransitions runs.
        const CBlockLeftoversRemoval together(map);
        const CMapGrid::CBlockRemovalBatch removals(GetGrid(map));
        // A copy of the list, because the removals change the one of the map. The loop runs from
        // the last block to the first; with an empty list it does not run.
        const auto blocks = map.Challenge->Blocks;
        for (size_t i = blocks.size(); i-- > 0;)
            if (!blocks[i]->IsTerrain()) map.RemoveBlockRaw(*blocks[i], false, false);
    }
    FixTransitions(map);
}

// Columns with no more than one zone are left alone. The others go straight to
// ApplyTerrainTargets, without a search for ground that fits the neighbours.
static void SweepTerrain(CEditedMap& map)
{
    if (IsOriginalGroundFixed(map)) return;
    const CGameCtnCollection& collection = *map.Challenge->Collection;
    const CMapGrid& grid = GetGrid(map);
    // All targets share this one object. That is why its zone can be added after the loop and
    // still reach each of them.
    const CMwNodRef<CGameCtnZoneGenealogy> flat = new CGameCtnZoneGenealogy;
    TerrainTargets targets;
    for (u32 x = 0; x < grid.GetSize().x; ++x)
        for (u32 z = 0; z < grid.GetSize().z; ++z) {
            const CGameCtnZoneGenealogy* const column = grid.GetTerrainCell({ x, 0, z });
            if (!column || column->Zones.size() <= 1) continue;
            flat->BaseHeight = column->BaseHeight;
            targets.emplace(std::pair(x, z), flat);
        }
    if (targets.empty() || !collection.DefaultZoneVoidFrontier) return;
    flat->AddZone(*collection.DefaultZoneVoidFrontier);
    flat->SetCurrentZone(collection.DefaultZone.Get(), 0, kNorth);
    // Must exist before the ground changes, and lasts until the transitions are fixed.
    const CReplacedBlocksRestorer replaced(map);
    ApplyTerrainTargets(map, targets);
    // ApplyTerrainTargets does not fix transitions itself, so this has to follow it.
    FixTransitions(map);
}

static void SweepOffZone(CEditedMap& map)
{
    auto& boxes = map.Challenge->OutOfZoneVolume.Boxes;
    if (boxes.empty() || map.IsPuzzleOrSimple()) return; // users of limited editors cannot change the off-zone
    boxes.clear();
    map.Changes.OffZone = true;
}

// Emptying the selected cells.

CMwNodRef<CGameCtnZoneGenealogy> GetCommonGround(const CMapGrid& grid, std::span<const GmNat3> cells)
{
    // Starts as a copy of the first column that has zones, and is then cut down to what the
    // columns share. Without such a column, the result is null.
    CMwNodRef<CGameCtnZoneGenealogy> base;
    size_t depth = 0;
    for (const GmNat3& cell : cells) {
        const CGameCtnZoneGenealogy* const column = grid.GetTerrainCell(cell);
        if (!column || column->Zones.empty()) continue;
        if (!base) {
            base = new CGameCtnZoneGenealogy;
            base->CopyZonesFrom(*column);
            depth = column->Zones.size();
        }
        // Where the ground is not flat, the last zone does not count as shared: a sloping column
        // with 3 zones counts as 2.
        const size_t full = column->Zones.size() - (column->IsCurrentFlat() ? 0 : 1);
        // For two flat columns with the zones A, B, C and A, B, D, this gives min(3, 3, 2) = 2, so
        // A and B remain. The depth can drop to 0, but the loop below keeps the base zone.
        depth = std::min({ depth, full, size_t(GetCommonPrefixLength(*base, *column)) });
    }
    if (!base) return {};
    while (base->Zones.size() > std::max<size_t>(depth, 1)) base->RemoveLastZone();
    base->SetCurrentZone(base->GetLastZone()->ChildZone.Get(), 0, kNorth);
    return base;
}

// Saves only the zones that `column` has above `common`, on top of a void frontier. If `common`
// has 2 zones and `column` 4, the ids are the void frontier, zone 2 and zone 3. `common` needs at
// least one zone.
CMwNodRef<CGameCtnAutoTerrain> MakeAutoTerrain(const CGameCtnZoneGenealogy& column, const CGameCtnZoneGenealogy& common,
                                               const GmInt3& offset)
{
    CGameCtnZoneGenealogy::SIds ids = column.GetIdsToSave();
    ids.ZoneIds = { CGameCtnCollection::MakeVoidFrontierId(common.GetLastZone()->ChildZoneId) };
    for (size_t i = common.Zones.size(); i < column.Zones.size(); ++i) ids.ZoneIds.push_back(column.Zones[i]->ZoneId);
    const CMwNodRef<CGameCtnAutoTerrain> terrain = new CGameCtnAutoTerrain;
    terrain->Offset = offset;
    terrain->Genealogy = new CGameCtnZoneGenealogy;
    terrain->Genealogy->SetIds(std::move(ids));
    return terrain;
}

// Boxes cannot lose single cells, so they are turned into a grid of marks, cleared there, and
// built again from the marks that are left.
static void RemoveOffZoneInCells(CEditedMap& map, std::span<const GmNat3> cells)
{
    SGameCtnBoxVolume& volume = map.Challenge->OutOfZoneVolume;
    // Only `size` is a reference. `steps` is a copy.
    const GmNat3 &size = map.Challenge->Size, steps = volume.Steps;
    SGameCtnBoxVolume::SGrid marks = volume.Rasterize({}, { size.x - 1, size.y - 1, size.z - 1 });
    if (volume.Boxes.empty() || marks.Bytes.empty()) return;
    bool hasChanged = false;
    for (const GmNat3& cell : cells) {
        if (!GetGrid(map).IsInSize(cell)) continue;
        // The off-zone is finer than the cells. With 2 steps along x, cell 3 covers the marks 6
        // and 7.
        const GmNat3 min{ cell.x * steps.x, cell.y * steps.y, cell.z * steps.z };
        for (u32 x = 0; x < steps.x; ++x)
            for (u32 y = 0; y < steps.y; ++y)
                for (u32 z = 0; z < steps.z; ++z)
                    hasChanged |= std::exchange(marks.At(min.x + x, min.y + y, min.z + z), u8(0)) != 0;
    }
    // If no mark was set in these cells, the boxes stay exactly as they are.
    if (!hasChanged) return;
    volume.ExtractBoxes(std::move(marks), steps, {});
    map.Changes.OffZone = true;
}

static void SweepSelection(CEditedMap& map, const std::vector<GmNat3>& cells)
{
    CMapGrid& grid = GetGrid(map);
    const bool hasTerrain = !IsOriginalGroundFixed(map) &&
                            std::ranges::any_of(cells, [&](const GmNat3& cell) { return grid.HasGroundSurface(cell); });
    // Found before the blocks go. Null if the ground is fixed or no selected cell has a surface.
    const CMwNodRef<CGameCtnZoneGenealogy> ground = hasTerrain ? GetCommonGround(grid, cells) : nullptr;
    {
        const CBlockLeftoversRemoval together(map);
        const CMapGrid::CBlockRemovalBatch removals(grid);
        constexpr u32 kMaxSharing = 16;      // how many blocks a pass removes from one cell at most
        for (int pass = 0; pass < 2; ++pass) // the second pass removes blocks that came back during the first
            for (const GmNat3& cell : cells)
                for (u32 i = 0; i < kMaxSharing; ++i) {
                    // Asked again after each removal, since blocks can share a cell. A refused
                    // removal ends the loop for this cell, as the same block would only come back.
                    CGameCtnBlock* const block = grid.GetBlockAt(cell);
                    if (!block || block->IsTerrain() || !map.RemoveBlock(*block, false)) break;
                }
    }
    if (!map.IsPuzzleOrSimple()) RemoveOffZoneInCells(map, cells);
    // Uses `ground` without a check, so the condition below tests `ground` first.
    const auto isRaised = [&](const GmNat3& cell) {
        const CGameCtnZoneGenealogy* const column = grid.GetTerrainCell(cell);
        return column && !IsSameGenealogy(*column, *ground);
    };
    if (ground && std::ranges::any_of(cells, isRaised)) {
        TerraformCells(map, cells, *ground);
        FixTransitions(map);
    }
}

// `All` does not include the selection, and `selected` is read only for that. Blocks go before the
// ground is shaped. The result tells whether anything was recorded as changed since the start.
bool CEditedMap::Sweep(ESweep what, const std::vector<GmNat3>& selected)
{
    const SChanges before = Changes;
    const auto isMeant = [=](ESweep part) { return what == part || what == ESweep::All; };
    if (isMeant(ESweep::Blocks)) SweepBlocks(*this);
    if (isMeant(ESweep::Terrain)) SweepTerrain(*this);
    if (isMeant(ESweep::OffZone)) SweepOffZone(*this);
    if (isMeant(ESweep::Objects) && !IsPuzzleOrSimple()) RemoveAllItems(*this);
    if (what == ESweep::Selection) SweepSelection(*this, selected);
    return HasChanged(before);
}
