// Changes the ground of the edited map, and removes what stands in the way.
#include "game/map_editor/placement/terrain.h"

#include "core/scoped_value.h"
#include "game/map/blocks/block_info_kinds.h"
#include "game/map/document/challenge.h"
#include "game/map/terrain/genealogy_relations.h"
#include "game/map/terrain/zone_transition.h"
#include "game/map_editor/placement/placement.h"
#include "game/map_editor/placement/terrain_search.h"
#include "game/map_editor/placement/terrain_units.h"

#include <algorithm>

using BlockRefs = std::vector<CMwNodRef<CGameCtnBlock>>;

// Returns the blocks that have to go when a cell gets other ground. If the cell has a pillar, or a block that pillars
// pass, these are the blocks that the pillars hold up.
static BlockRefs GetBlocksInTheWay(const CMapGrid& grid, const GmNat3& cell)
{
    // An empty cell or bare ground has nothing to remove. A clip is returned like any other block,
    // so callers have to tell it apart.
    CGameCtnBlock* const block = grid.GetBlockAt(cell);
    if (!block || block->IsTerrain()) return {};
    BlockRefs blocks;
    // Adds nothing if no owner is found. One block can be added several times, if it owns more
    // than one of the units.
    const auto addOwner = [&](CGameCtnBlockUnit& unit) {
        if (const CGameCtnBlockUnit* const owner = FindColumnOwner(grid, unit)) blocks.emplace_back(owner->Block);
    };
    if (block->Flags.IsPillar)
        addOwner(*grid.GetBlockUnitAt(cell));
    else if (block->Flags.HasReplacementUnits) {
        for (const auto& unit : block->BlockUnits)
            if (unit->HasReplacement()) addOwner(*unit);
    } else
        blocks.emplace_back(block);
    return blocks;
}

// Removes blocks until a round removes nothing, then takes away a clip that is left. Blocks that
// refuse to go end the loop, too, because only successful removals start another round.
static void RemoveBlockForTerrain(CEditedMap& map, const GmNat3& cell)
{
    CMapGrid& grid = GetGrid(map);
    // Blocks can share the cell, or stand on one pillar. So when one is gone, another may be in the way.
    for (bool hasRemoved = true; hasRemoved;) {
        hasRemoved = false;
        for (const auto& block : GetBlocksInTheWay(grid, cell)) hasRemoved |= map.RemoveBlock(*block, false);
    }
    // Read again, because the removals above may have changed what is in the cell.
    CGameCtnBlock* const clip = grid.GetBlockAt(cell);
    if (!clip || !clip->IsClip()) return;
    // Blocks beside the clip that have a clip of their own towards this cell are marked as dirty,
    // while the clip is still in the grid.
    for (u32 side = 0; side < 4; ++side) {
        const CGameCtnBlock* const neighbour = grid.GetBlockAt(MoveBySide(cell, side));
        if (neighbour && !neighbour->IsClip() && !neighbour->IsTerrain() && grid.GetFacingClip(cell, side))
            MarkBlockDirty(map, *neighbour, true);
    }
    grid.RemoveBlock(clip);
}

// Whether the player who solves the puzzle has made this ground. What the author has shaped stays the author's, even if
// the player changes it.
static bool IsOwnGround(const CMapGrid& grid, u32 x, u32 z)
{
    // A column without a ground block does not count as the player's.
    const CGameCtnBlock* const block = grid.GetTerrainBlockAt(x, z);
    return block && block->Flags.Editable;
}

// Takes the model and the direction from the ground that the grid holds now. So the column must
// have its new ground before this is called.
static void PlaceTerrainBlock(CEditedMap& map, const GmNat3& column, bool isOwn)
{
    const CGameCtnZoneGenealogy& ground = *GetGrid(map).GetTerrainCell(column);
    const CMwNodRef<CGameCtnBlockInfo> model = ground.CurrentZone->GetBlockInfo();
    if (!model) return;
    // The bottom can lie below the map. It is raised to 0 before the cast, because -1 would become
    // 4294967295 as an unsigned height.
    map.PlaceBlockRaw(*model, nullptr,
                      { .Coord = { column.x, u32(std::max(ground.BottomHeight, 0)), column.z },
                        .Dir = ground.Dir,
                        .MobilIndex = ground.CurrentIndex,
                        .MobilVariantIndex = CMapGrid::kAnyMobilVariant,
                        .IsGround = true,
                        .Editable = isOwn },
                      false);
}

// Works in fixed steps: list the columns that differ, check, remove the blocks, swap the ground,
// place the new ground blocks. Returns false only from the check, when nothing has changed yet.
// Callers run FixTransitions afterwards, because it is held back in here.
bool ApplyTerrainTargets(CEditedMap& map, const TerrainTargets& targets)
{
    CMapGrid& grid = GetGrid(map);
    // `Ground` refers to an object that `targets` holds, so `targets` must stay unchanged until
    // the end.
    struct SChange {
        GmNat3 Column;
        const CGameCtnZoneGenealogy& Ground;
        std::vector<GmNat3> Cells;
        bool IsOwn;
    };
    std::vector<SChange> changes;
    for (const auto& [place, target] : targets) {
        const GmNat3 column{ place.first, 0, place.second };
        const CGameCtnZoneGenealogy* const now = grid.GetTerrainCell(column);
        // Leaves out columns without ground, targets without a current zone or index, and columns
        // that already have the wanted ground. In editors with fixed ground, new ground belongs to
        // the player if the column was a single flat zone or was the player's before.
        if (now && target->CurrentZone && target->CurrentIndex != CGameCtnZoneGenealogy::kNoIndex &&
            !IsSameGenealogy(*now, *target))
            changes.push_back(
                { column, *target, grid.CollectTerrainChangeCells(column.x, column.z, target.Get()),
                  IsOriginalGroundFixed(map) && (now->IsSingleFlat() || IsOwnGround(grid, column.x, column.z)) });
    }
    // Clips are no reason to refuse, even if they came with the map.
    const auto isKept = [](const auto& block) { return !block->Flags.Editable && !block->IsClip(); };
    if (map.IsPuzzleOrSimple()) // in these editors, the blocks that came with the map must stay
        for (const SChange& change : changes)
            for (const GmNat3& cell : change.Cells)
                if (std::ranges::any_of(GetBlocksInTheWay(grid, cell), isKept)) return false;

    {
        // Holds until the end of this block. `together` is declared later and so ends first, while
        // the flag is still set.
        const CScopedValue skipsFixTransitions(map.SkipsFixTransitions, true);
        const CBlockLeftoversRemoval together(map);
        // Climbs through the units above the four neighbours of each column, and notes what fits
        // there before the first block is removed.
        for (const SChange& change : changes)
            for (u32 side = 0; side < 4; ++side) {
                const GmNat3 column = MoveBySide(change.Column, side);
                const CGameCtnBlockUnit* unit = grid.IsInSize(column) ? grid.GetBlockUnitAbove(column) : nullptr;
                for (; unit; unit = grid.GetBlockUnitAbove(unit->GetAbsoluteCoord()))
                    NoteWhatFits(map, unit->GetAbsoluteCoord());
            }
        // All blocks go before any ground changes, so each removal still finds the old ground.
        for (const SChange& change : changes)
            for (const GmNat3& cell : change.Cells) RemoveBlockForTerrain(map, cell);
        std::vector<CGameCtnBlock*> former;
        for (const SChange& change : changes) {
            // The column gets its new zones while its old ground block still stands. The block is
            // reported here and removed below, together with the others.
            grid.GetTerrainCell(change.Column)->CopyFrom(change.Ground);
            CGameCtnBlock* const block = grid.GetTerrainBlockAt(change.Column.x, change.Column.z);
            if (!block) continue;
            MarkCellsBeforeRemoval(map, *block);
            map.OnBlockPlacedOrRemoved(*block, false);
            former.push_back(block);
        }
        grid.RemoveBlocks(former);
        // Starts only when all former ground blocks are gone. Clips above the column are marked as
        // dirty, because the ground below them is new.
        for (const SChange& change : changes) {
            PlaceTerrainBlock(map, change.Column, change.IsOwn);
            for (const CGameCtnBlockUnit* unit = grid.GetBlockUnitAbove(change.Column); unit;
                 unit = grid.GetBlockUnitAbove(unit->GetAbsoluteCoord()))
                if (unit->Block->IsClip()) map.DirtyCells.Add(unit->GetAbsoluteCoord());
        }
    }
    map.Memo = {};
    // A call that finds nothing to change succeeds as well, but does not set the flag.
    map.Changes.Ground |= !changes.empty();
    return true;
}

// False without targets, and false if each column already has its target. The target columns must
// lie in the grid, since their ground is used without a check.
static bool ChangesGround(const CMapGrid& grid, const std::optional<TerrainTargets>& targets)
{
    return targets && std::ranges::any_of(*targets, [&](const auto& target) {
               return !IsSameGenealogy(*grid.GetTerrainCell({ target.first.first, 0, target.first.second }),
                                       *target.second);
           });
}

// Gives the map the ground that a search has found. Classic blocks that are destroyed come back where they still fit.
static bool ApplyColumnGenealogies(CEditedMap& map, const std::optional<TerrainTargets>& targets, bool noDestruction)
{
    if (!targets) return false;
    const CMapGrid& grid = GetGrid(map);
    const auto isBlocked = [&](const auto& target) {
        return grid.IsTerrainChangeBlocked(target.first.first, target.first.second, *target.second);
    };
    // All columns are checked before the first one changes, so a refusal leaves the map as it was.
    if (noDestruction && std::ranges::any_of(*targets, isBlocked)) return false;
    // Must exist before blocks are destroyed, and ends after ApplyTerrainTargets has returned.
    const CReplacedBlocksRestorer replaced(map);
    return ApplyTerrainTargets(map, *targets);
}

// Ground below blocks.

// Adds to `wishes` the ground that the block needs in the columns beside its clips. Leaves out a column if its present
// ground does not reach up or down to the clip. But the column counts if a block connects to the clip there, or if the
// wanted ground is flat and level with the clip.
static void AddWishesBesideClips(const CEditedMap& map, const SGroundPlacement& placed,
                                 const CGameCtnZoneGenealogy& base, std::vector<SColumnWish>& wishes)
{
    const CMapGrid& grid = GetGrid(map);
    // The index is needed as well as the unit, because GetUnitCell finds the cell on the map by
    // it.
    for (u32 i = 0; i < placed.Variant.BlockUnitInfos.size(); ++i) {
        const CGameCtnBlockUnitInfo& unit = *placed.Variant.BlockUnitInfos[i];
        for (u32 side = 0; side < 4; ++side) {
            const CMapGrid::ClipRef clip = unit.GetClip(side);
            // A side without a clip, or with a free one, asks nothing of the ground beside it.
            if (!clip || clip->IsFreeClip()) continue;
            const GmNat3 next = MoveBySide(unit.Offset, side);
            // The offset is unsigned. One step below 0 is stored as 4294967295, and the cast turns
            // it back into -1, so terrain units outside the block can be found.
            const CGameCtnAutoTerrain* const terrain = placed.Variant.FindAutoTerrainAt(s32(next.x), s32(next.z));
            if (!terrain || !HasGround(*terrain)) continue;
            // `side` belongs to the block as its variant describes it. On the map, the direction
            // of the block is added.
            const u32 worldSide = AddCardinal(side, placed.Dir);
            const GmNat3 cell =
                MoveBySide(CMapGrid::GetUnitCell(placed.Variant, i, placed.Coord, placed.Dir), worldSide);
            const CGameCtnZoneGenealogy* const column = grid.GetTerrainCell(cell);
            if (!column) continue;
            const CMwNodRef<CGameCtnZoneGenealogy> target = GetTerrainUnitTarget(*terrain, placed, base);
            // The step back leads to the cell of the unit itself. From there, this looks for a
            // clip that faces it from `cell`.
            const CMapGrid::ClipRef facing = grid.GetFacingClip(MoveBySide(cell, OppositeSide(worldSide)), worldSide);
            const bool isFlatThere = target->IsCurrentFlat() && target->GetLastHeight() == s32(cell.y);
            if (!(facing && clip->IsCompatibleClip(facing.Get())) && !isFlatThere) {
                // A clip of height 2 at level 3 reaches up to level 4. If it is underground and
                // the column starts at 5, it is out of reach, as 4 < 5. Any other clip is out of
                // reach if it starts at the top of the column or higher.
                const s32 height = s32(clip->VariantBaseGround->Size.y);
                const bool isOutOfReach = clip->VariantBaseGround->IsPartUnderground()
                                              ? height + s32(cell.y) - 1 < column->BottomHeight
                                              : s32(cell.y) >= column->TopHeight;
                if (isOutOfReach) continue;
            }
            wishes.push_back({ { cell.x, 0, cell.z }, target });
        }
    }
}

// Gathers wishes from the terrain units of the block and from its clips, then lets the search find
// ground that meets them. Returns nothing if there is no base for the terrain units.
static std::optional<TerrainTargets> SearchTerrainForBlock(const CEditedMap& map, const SGroundPlacement& placed,
                                                           bool allTerrainUnits)
{
    const CMapGrid& grid = GetGrid(map);
    const CMwNodRef<CGameCtnZoneGenealogy> base = GetBaseOfTerrainUnits(map, placed);
    if (!base) return {};
    std::vector<SColumnWish> wishes;
    // Skips units off the map or without ground. Unless all terrain units are asked for, only
    // those count that lie over a unit of the block.
    for (const auto& unit : placed.Variant.AutoTerrains) {
        const GmNat3 column = GetTerrainUnitColumn(placed, *unit);
        if (grid.GetTerrainCell(column) && HasGround(*unit) &&
            (allTerrainUnits || placed.Variant.IsAutoTerrainOverUnit(*unit)))
            wishes.push_back({ column, GetTerrainUnitTarget(*unit, placed, *base) });
    }
    AddWishesBesideClips(map, placed, *base, wishes);
    return SearchTerrainCells(map, wishes);
}

// There are two ways. If blocks may be destroyed, a search may also shape other columns, and this
// way does not run FixTransitions. Otherwise the targets are computed directly from the block, and
// `allTerrainUnits` plays no part.
bool ShapeTerrainForBlock(CEditedMap& map, const SGroundPlacement& placed, bool noDestruction, bool allTerrainUnits)
{
    if (!noDestruction && placed.Variant.AutoTerrainPlaceType != EAutoTerrainPlace::DoNotDestroy)
        return ApplyColumnGenealogies(map, SearchTerrainForBlock(map, placed, allTerrainUnits), false);
    const auto targets = ComputeTerrainTargetsForBlock(map, placed);
    // Without targets, or if blocks that must stay are in the way, the map is unchanged and the
    // transitions need no fixing.
    if (!targets || !ApplyTerrainTargets(map, *targets)) return false;
    FixTransitions(map);
    return true;
}

// Wishes the same ground for the column of each cell, and lets the search fit the surroundings to
// it. The caller has to run FixTransitions.
bool TerraformCells(CEditedMap& map, std::span<const GmNat3> cells, const CGameCtnZoneGenealogy& ground)
{
    const CMapGrid& grid = GetGrid(map);
    const CMwNodRef<CGameCtnZoneGenealogy> target = new CGameCtnZoneGenealogy;
    target->CopyFrom(ground);
    std::vector<SColumnWish> wishes;
    std::unordered_set<u64> known;
    for (const GmNat3& cell : cells) {
        const CGameCtnZoneGenealogy* const column = grid.GetTerrainCell(cell);
        const GmNat3 place{ cell.x, 0, cell.z };
        // The cell must lie within the height of the ground: from -1 to 2, levels 0 and 1 count,
        // but 2 does not. `insert` comes last, so a cell outside this range does not use up its
        // column, and a column with several cells gives one wish.
        if (column && s32(cell.y) >= std::max(column->BottomHeight, 0) &&
            s32(cell.y) < std::max(column->TopHeight, 0) && known.insert(GetCellKey(place)).second)
            wishes.push_back({ place, target });
    }
    return !wishes.empty() && ApplyColumnGenealogies(map, SearchTerrainCells(map, wishes), false);
}

// Rectangles of ground.

namespace {

// The corners may come in any order: x 5, z 2 and x 3, z 7 give the rectangle from 3, 2 to 5, 7.
// Heights are dropped.
SColumnRect GetRect(const GmNat3& a, const GmNat3& b)
{
    return { { std::min(a.x, b.x), 0, std::min(a.z, b.z) }, { std::max(a.x, b.x), 0, std::max(a.z, b.z) } };
}

// A single cell is a line, too.
bool IsLine(const GmNat3& a, const GmNat3& b) { return a.x == b.x || a.z == b.z; }

// The ground of a column is a stack of zones. Returns the ground that `column` would have with the child zone of
// `wanted` on top. If this zone only fits further down in the stack, the zones above it are left out. Returns null if
// it fits nowhere.
CMwNodRef<CGameCtnZoneGenealogy> FindZonePath(const CMapGrid& grid, const GmNat3& column, CGameCtnZoneFrontier& wanted)
{
    // Works on a copy, so the grid stays as it is. The column must lie in the grid.
    const CMwNodRef<CGameCtnZoneGenealogy> path = new CGameCtnZoneGenealogy;
    path->CopyFrom(*grid.GetTerrainCell(column));
    const s32 top = path->TopHeight, mapHeight = s32(grid.GetSize().y);
    // Measured once against the present top, not again further down. A zone that goes down by 3 is
    // too deep where the top is at 2.
    const bool isTooDeep = wanted.GetHeightChange() < 0 && top > 0 && s32(wanted.GetAbsHeightChange()) > top;
    // Each step takes off the last zone and goes on with the ground that the zone below it leads
    // to. `continue` takes this step, too.
    for (; !path->Zones.empty(); path->RemoveLastZone(), path->EnterLastChildZone()) {
        const bool isThere = path->CurrentZone == &wanted;
        if (!isThere) {
            if (!path->IsCurrentFlat() || path->CurrentZone != wanted.ParentZone.Get() || isTooDeep) continue;
            path->AddZone(wanted);
        }
        // The height is tested twice, once with the frontier itself and once with the zone it
        // leads to. Both must lie between the bottom and the top of the map.
        path->SetCurrentZone(&wanted, 0, kNorth);
        const bool isLow = path->BottomHeight >= 0 && path->TopHeight < mapHeight;
        path->SetCurrentZone(wanted.ChildZone.Get(), 0, kNorth);
        if (isLow && path->BottomHeight >= 0 && path->TopHeight < mapHeight) return path;
        // Takes back the zone added above. Otherwise the next step would remove that one, and not
        // the zone below it.
        if (!isThere) path->RemoveLastZone();
    }
    return {};
}

// Null for a model that is not ground. The functions that place ground refuse such a model because
// of this.
CGameCtnZoneFrontier* GetFrontier(const CGameCtnBlockInfo& model)
{
    return model.GetKind() == EBlockKind::Frontier ? NodAs<CGameCtnZoneFrontier>(model.ZoneLink.Get()) : nullptr;
}

// Returns the zones that the user wants for a column. Returns null if any zones will do that fit the neighbours.
CMwNodRef<CGameCtnZoneGenealogy> GetWish(const CGameCtnCollection& collection, const CGameCtnZoneGenealogy& now,
                                         const CMwNodRef<CGameCtnZoneGenealogy>& path, CGameCtnZoneFrontier& zone)
{
    // Keeps the stack that the column has now, adds `step` if there is one, and makes the result
    // flat at the child zone of `zone`.
    const auto copy = [&](CGameCtnZoneFrontier* step) {
        const CMwNodRef<CGameCtnZoneGenealogy> wish = new CGameCtnZoneGenealogy;
        wish->CopyFrom(now);
        if (step) wish->AddZone(*step);
        wish->SetCurrentZone(zone.ChildZone.Get(), 0, kNorth);
        return wish;
    };
    // The column may already have the zones of `path`, with further zones on top. It then keeps its ground if that is
    // flat. Ground that is not flat may become any that fits the neighbours.
    if (IsEarlierGround(*path, now)) {
        const CMwNodRef<CGameCtnZoneGenealogy> wish = new CGameCtnZoneGenealogy;
        wish->CopyFrom(now);
        return now.IsCurrentFlat() ? wish : nullptr;
    }
    // The first compatible zone that matches one of the cases below decides.
    for (const auto& fusion : zone.CompatibleZones) {
        const CGameCtnZoneFrontier* const other = collection.FindFrontierZone(fusion->CompatibleZoneId);
        const CGameCtnZoneFrontier* const top = now.GetLastZone();
        if (fusion->FusionType == EZoneFusionType::Overlap) {
            // On flat ground of the compatible zone, the wanted zone goes on top. Where the ground
            // is not flat, a column that ends in the wanted zone keeps its stack and becomes flat.
            // One that ends in the compatible zone is left to the search.
            if (now.IsCurrentFlat()) {
                if (other && other->ChildZone.Get() == now.CurrentZone) return copy(&zone);
            } else if (top == &zone)
                return copy(nullptr);
            else if (top && top->ZoneId == fusion->CompatibleZoneId)
                return {};
        } else if (path->Zones.size() > 1)
            for (size_t step = 1; step < std::min(now.Zones.size(), now.ZoneHeights.size()); ++step)
                if (now.Zones[step]->ZoneId == fusion->CompatibleZoneId &&
                    now.ZoneHeights[step] == path->GetParentHeight())
                    return {};
    }
    // Without a special case, the column gets the same zones as the start.
    return path;
}

// Returns the ground of a column without the last zone of its stack. The base zone always stays.
CMwNodRef<CGameCtnZoneGenealogy> GetGroundBelow(const CMapGrid& grid, const GmNat3& column)
{
    const CMwNodRef<CGameCtnZoneGenealogy> ground = new CGameCtnZoneGenealogy;
    ground->CopyFrom(*grid.GetTerrainCell(column));
    if (ground->Zones.size() > 1) ground->RemoveLastZone();
    // The removal leaves the current zone to be chosen, so it is set to the flat zone that the
    // remaining stack leads to.
    if (const CGameCtnZoneFrontier* const last = ground->GetLastZone())
        ground->SetCurrentZone(last->ChildZone.Get(), 0, kNorth);
    return ground;
}

} // namespace

// Null if the model is not ground, the column is off the map, or the zone fits nowhere in the
// stack.
CMwNodRef<CGameCtnZoneGenealogy> GetGroundWith(const CMapGrid& grid, const CGameCtnBlockInfo& model,
                                               const GmNat3& column)
{
    CGameCtnZoneFrontier* const zone = GetFrontier(model);
    return zone && grid.IsInSize(column) ? FindZonePath(grid, column, *zone) : nullptr;
}

// Asks for the maximum and not for what is left, because ground does not count in the stock. A
// model without an article is refused.
static bool IsInStock(const CEditedMap& map, const CGameCtnBlockInfo& model)
{
    const CGameCtnArticle* const article = map.Challenge->Collection->FindBlockInfoArticle(model.Ident);
    return article && article->NbAvailableMax > 0;
}

// A quick check that looks for a path in the start column only. PlaceTerrainBlocks may still fail,
// since the other columns and the search come in there.
bool CanPlaceTerrainBlocks(const CEditedMap& map, const CGameCtnBlockInfo& model, const GmNat3& start,
                           const GmNat3& end, bool refusesLinesOfLargeZones)
{
    const CMapGrid& grid = GetGrid(map);
    CGameCtnZoneFrontier* const zone = GetFrontier(model);
    if (!zone || !grid.IsInSize(start) || !grid.IsInSize(end)) return false;
    if (IsOriginalGroundFixed(map) && !IsInStock(map, model)) return false;
    // PlaceTerrainBlocks refuses such lines in any case.
    if (refusesLinesOfLargeZones && zone->IsLargeZone && IsLine(start, end)) return false;
    const CMwNodRef<CGameCtnZoneGenealogy> path = FindZonePath(grid, start, *zone);
    // A zone that may only lie on the ground can have the base zone below it, which makes 2 zones.
    // With 3 or more it is refused.
    return path && !(path->Zones.size() > 2 && map.Challenge->Collection->IsGroundOnlyZone(zone));
}

// The first value tells whether the map has changed. The second is also true if the search
// succeeded but the ground was already as wanted. If the search fails and nothing else changes,
// both are false.
static STerrainResult ShapeRect(CEditedMap& map, const GmNat3& start, const SColumnRect& rect,
                                const TerrainTargets& wishes, bool noDestruction)
{
    const auto targets = SearchTerrainRect(map, start, rect, wishes);
    const bool isOther = ChangesGround(GetGrid(map), targets);
    // Taken before both steps, so that a change made by FixTransitions counts as well. The result
    // of ApplyColumnGenealogies is not needed for this reason.
    const CEditedMap::SChanges before = map.Changes;
    if (isOther) ApplyColumnGenealogies(map, targets, noDestruction);
    FixTransitions(map);
    const bool hasChanged = map.HasChanged(before);
    return { hasChanged, hasChanged || (targets && !isOther) };
}

// The start column decides which zones the whole rectangle aims for. An empty result means that
// nothing was tried.
STerrainResult PlaceTerrainBlocks(CEditedMap& map, const CGameCtnBlockInfo& model, const GmNat3& start,
                                  const GmNat3& end, bool noDestruction)
{
    const CMapGrid& grid = GetGrid(map);
    const CGameCtnCollection& collection = *map.Challenge->Collection;
    CGameCtnZoneFrontier* const zone = GetFrontier(model);
    if (!zone || !grid.IsInSize(start) || !grid.IsInSize(end)) return {};
    if (zone->IsLargeZone && IsLine(start, end)) return {};
    const CMwNodRef<CGameCtnZoneGenealogy> path = FindZonePath(grid, start, *zone);
    if (!path) return {};

    const SColumnRect rect = GetRect(start, end);
    TerrainTargets wishes;
    // A column without a wish is left out of the map of wishes, and the search then chooses its
    // ground.
    for (u32 x = rect.Min.x; x <= rect.Max.x; ++x)
        for (u32 z = rect.Min.z; z <= rect.Max.z; ++z)
            if (const auto wish = GetWish(collection, *grid.GetTerrainCell({ x, 0, z }), path, *zone))
                wishes.emplace(std::pair(x, z), wish);
    // The setting of the map can forbid destruction even if the caller allows it.
    return ShapeRect(map, start, rect, wishes, noDestruction || map.HackForceTerrainBulldozeForbidden);
}

// Each column must either have the ground below the start within its own stack, or already be flat
// with just these zones. With fixed ground, a column of the first sort must also be the player's
// own.
bool CanRemoveTerrainBlocks(const CEditedMap& map, const GmNat3& start, const GmNat3& end)
{
    const CMapGrid& grid = GetGrid(map);
    if (!grid.IsInSize(start) || !grid.IsInSize(end)) return false;
    // What would be left at the start after the removal. All other columns are compared with this.
    const CMwNodRef<CGameCtnZoneGenealogy> ground = GetGroundBelow(grid, start);
    const SColumnRect rect = GetRect(start, end);
    for (u32 x = rect.Min.x; x <= rect.Max.x; ++x)
        for (u32 z = rect.Min.z; z <= rect.Max.z; ++z) {
            const CGameCtnZoneGenealogy& now = *grid.GetTerrainCell({ x, 0, z });
            if (IsEarlierGround(*ground, now) ? IsOriginalGroundFixed(map) && !IsOwnGround(grid, x, z)
                                              : !(now.IsCurrentFlat() && HasSameZones(now, *ground)))
                return false;
        }
    return true;
}

// Every column gets the same wish, the start column without its last zone. CanRemoveTerrainBlocks
// answers whether the player may do this; it is not asked again here.
STerrainResult RemoveTerrainBlocks(CEditedMap& map, const GmNat3& start, const GmNat3& end)
{
    const CMapGrid& grid = GetGrid(map);
    if (!grid.IsInSize(start) || !grid.IsInSize(end)) return {};
    const CMwNodRef<CGameCtnZoneGenealogy> ground = GetGroundBelow(grid, start);
    const SColumnRect rect = GetRect(start, end);
    TerrainTargets wishes;
    for (u32 x = rect.Min.x; x <= rect.Max.x; ++x)
        for (u32 z = rect.Min.z; z <= rect.Max.z; ++z) wishes.emplace(std::pair(x, z), ground);
    // Blocks in the way may be destroyed, but ApplyTerrainTargets still refuses in the limited
    // editors if one of them came with the map.
    return ShapeRect(map, start, rect, wishes, false);
}
