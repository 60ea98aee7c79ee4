// Removes blocks from the edited map, with what belongs to them, and brings back the blocks that they had replaced.
#include "game/map/blocks/block_info_kinds.h"
#include "game/map/document/challenge.h"
#include "game/map_editor/placement/items.h"
#include "game/map_editor/placement/placement.h"
#include "game/map_editor/tools/map_extras.h"
#include "plug/traffic/spline_3d.h"
#include "plug/traffic/traffic_graph.h"
#include "system/archive_nod.h"

#include <algorithm>

// Finding the block that a pillar supports.

static CGameCtnBlockUnit* FindUnitOfPillar(const CMapGrid& grid, const GmNat3& cell, const CGameCtnBlockInfo* pillar)
{
    if (!pillar) return nullptr;
    for (CGameCtnBlockUnit* unit = grid.GetBlockUnitAbove(cell); unit;
         unit = grid.GetBlockUnitAbove(unit->GetAbsoluteCoord()))
        if (unit->BlockUnitModel && unit->BlockUnitModel->PillarBlockInfo.Get() == pillar) return unit;
    return nullptr;
}

CGameCtnBlockUnit* FindSupportedUnit(const CMapGrid& grid, const CGameCtnBlockUnit& unit)
{
    return FindUnitOfPillar(grid, unit.GetAbsoluteCoord(), unit.Block->BlockInfo.Get());
}

static CGameCtnBlockUnit* FindUnitAboveReplaced(const CMapGrid& grid, const CGameCtnBlockUnit& unit)
{
    return FindUnitOfPillar(grid, unit.GetAbsoluteCoord(), unit.BlockUnitModel->ReplacementBlockInfo.Get());
}

CGameCtnBlockUnit* FindColumnOwner(const CMapGrid& grid, CGameCtnBlockUnit& unit)
{
    CGameCtnBlockUnit* owner = unit.Block->Flags.IsPillar ? FindSupportedUnit(grid, unit) : &unit;
    while (owner && owner->HasReplacement()) owner = FindUnitAboveReplaced(grid, *owner);
    return owner;
}

// Rectangles that several blocks form together.

static const CGameCtnBlock* GetRectPiece(const CMapGrid& grid, const GmNat3& cell)
{
    const CGameCtnBlock* const block = grid.GetBlockAt(cell);
    return block && block->IsKind(EBlockKind::RectAsym) ? block : nullptr;
}

// Several blocks can form a rectangle. Returns whether the rectangle ends with `piece` on `side`: 0 is the south, 1 the
// west, 2 the north, and 3 the east. It ends with an edge piece on the side whose number is `Dir`, and with a corner
// piece also on the next side.
static bool ClosesGroup(const CGameCtnBlock& piece, u32 side)
{
    const u32 index = piece.Flags.MobilIndex;
    return (index != 0 && piece.Dir == side) || (index > 4 && piece.Dir == (side + 3) % 4);
}

std::optional<SRectGroup> GetRectGroupBounds(const CMapGrid& grid, const CGameCtnBlock& piece)
{
    const CGameCtnBlock* block = &piece;
    if ((piece.Flags.IsPillar || piece.Flags.HasReplacementUnits) && !piece.BlockUnits.empty()) {
        const CGameCtnBlockUnit* const owner = FindColumnOwner(grid, *piece.BlockUnits[0]);
        if (owner) block = owner->Block;
    }
    constexpr u32 kWays[4] = { kSouth, kWest, kNorth, kEast }; // the direction in which each side of a piece lies
    GmNat3 reached[4];
    for (u32 side = 0; side < 4; ++side) {
        GmNat3 cell = block->Coord;
        for (const CGameCtnBlock* next = block; !ClosesGroup(*next, side);) {
            cell = MoveBySide(cell, kWays[side]);
            next = GetRectPiece(grid, cell);
            if (!next || ClosesGroup(*next, (side + 2) % 4)) return {};
        }
        reached[side] = cell;
    }
    const CGameCtnZoneGenealogy* const ground = grid.GetTerrainCell(block->Coord);
    const CGameCtnBlockInfoVariant* const variant = block->GetVariant();
    const u32 bottom = ground ? u32(std::max(ground->BottomHeight, 0)) : block->Coord.y;
    return SRectGroup{ { reached[3].x, std::min(bottom, block->Coord.y), reached[0].z },
                       { reached[1].x, block->Coord.y + (variant ? variant->Size.y : 1) - 1, reached[2].z } };
}

static bool RemoveRectGroup(CEditedMap& map, CGameCtnBlock& block)
{
    const CMapGrid& grid = GetGrid(map);
    const std::optional<SRectGroup> group = GetRectGroupBounds(grid, block);
    if (!group) return map.RemoveBlockRaw(block, true, true);
    const u32 level = block.Coord.y;
    bool isAll = true;
    for (u32 y = group->Min.y; y <= group->Max.y; ++y)
        for (u32 x = group->Min.x; x <= group->Max.x; ++x)
            for (u32 z = group->Min.z; z <= group->Max.z; ++z) {
                CGameCtnBlock* const piece = grid.GetBlockAt({ x, y, z });
                if (!piece || !piece->IsKind(EBlockKind::RectAsym)) continue;
                // Pieces below `block` are only removed if they are pillars, or have replaced a part of a pillar. All
                // other pieces there belong to another rectangle.
                if (y < level && !piece->Flags.IsPillar && !piece->Flags.HasReplacementUnits) continue;
                isAll &= map.RemoveBlockRaw(*piece, true, true);
            }
    FixTransitions(map);
    return isAll;
}

// Removing blocks.

// Removes the blocks below `block` through which its pillars go, as far as these pillars reach.
static void RemoveReplacingBlocksBelow(CEditedMap& map, const CGameCtnBlock& block)
{
    const CMapGrid& grid = GetGrid(map);
    for (const auto& unit : block.BlockUnits) {
        const CMwNodRef<CGameCtnBlockInfo>& pillar = unit->BlockUnitModel->PillarBlockInfo;
        GmNat3 cell = unit->GetAbsoluteCoord();
        while (pillar && cell.y > 1) {
            --cell.y;
            const CGameCtnBlockUnit* const there = grid.GetBlockUnitAt(cell);
            const CMwNodRef<CGameCtnBlock> below = there ? there->Block : nullptr;
            if (!below || below.Get() == &block) continue;
            if (there->BlockUnitModel->ReplacementBlockInfo != pillar) {
                if (below->Flags.IsGround) break;
                continue;
            }
            const bool isLast = below->GetVariant()->HasPillarUnits();
            map.RemoveBlock(*below, false);
            if (isLast) break;
        }
    }
}

// Brings back the blocks that the units of the removed `block` had replaced. A unit with a pillar of its own may have
// stood in the pillar of a higher block: this whole pillar is then placed anew. Returns the units with pillars that had
// replaced something.
static std::vector<const CGameCtnBlockUnit*> RestoreReplacedBlocks(CEditedMap& map, const CGameCtnBlock& block)
{
    std::vector<const CGameCtnBlockUnit*> carried;
    const CMapGrid& grid = GetGrid(map);
    for (const auto& unit : block.BlockUnits) {
        if (!unit->HasReplacement()) continue;
        if (!unit->BlockUnitModel->PillarBlockInfo) {
            RestoreReplacedBlock(map, block, *unit);
            continue;
        }
        carried.push_back(unit.Get());
        const CGameCtnBlockUnit* const above = FindUnitAboveReplaced(grid, *unit);
        if (!above) continue;
        const CGameCtnBlock& owner = *above->Block;
        const auto index = std::ranges::find(owner.BlockUnits, above, &CMwNodRef<CGameCtnBlockUnit>::Get);
        if (CGameCtnBlockInfoVariantAir* const air = owner.BlockInfo->GetVariantAir(owner.Flags.VariantIndex))
            PlacePillars(map, *air, owner.Skin.Get(),
                         { .Coord = owner.Coord, .Dir = owner.Dir, .MobilIndex = owner.Flags.MobilIndex },
                         u32(index - owner.BlockUnits.begin()));
    }
    return carried;
}

void MarkCellsBeforeRemoval(CEditedMap& map, const CGameCtnBlock& block)
{
    if (!block.IsTerrain())
        for (const auto& unit : block.BlockUnits) NoteWhatFits(map, unit->GetAbsoluteCoord());
    // Where GetBlockAt returns another block, that one was placed later or, if `block` is ground, stands on it. The
    // items and lanes in such a cell stay.
    for (const auto& unit : block.BlockUnits)
        if (const GmNat3 cell = unit->GetAbsoluteCoord(); GetGrid(map).GetBlockAt(cell) == &block)
            map.CellsLosingItemsAndLanes->insert(GetCellKey(cell));
    MarkBlockDirty(map, block, false);
}

// Brings back the clips of blocks that shared cells with the removed block `former`. Clips of the kind FreeClip come
// back at once, all others when FixTransitions runs next.
static void ShowSharedCells(CEditedMap& map, const CGameCtnBlock& former)
{
    CMapGrid& grid = GetGrid(map);
    for (const auto& unit : former.BlockUnits) {
        const CGameCtnBlock* const there = grid.GetBlockAt(unit->GetAbsoluteCoord());
        if (!there || there->IsTerrain()) continue;
        MarkClipsDirty(map, *there);
        grid.AddFreeClips(*there);
        if (there->IsClip() || former.IsClip()) continue;
        // The block that comes to light here has stood beside its neighbours before, so none of them has to fit now.
        map.MustFit[GetCellKey(unit->GetAbsoluteCoord())] = false;
        for (u32 side = 0; side < 4; ++side)
            map.MustFit[GetCellKey(MoveBySide(unit->GetAbsoluteCoord(), side))] = false;
    }
}

static void RemovePillarColumn(CEditedMap& map, CGameCtnBlockUnit& supportedUnit, bool fixesNeighbours)
{
    const CGameCtnBlock& block = *supportedUnit.Block;
    const CGameCtnBlockInfoVariant* const variant = block.GetVariant();
    if (map.BlockEditor_PreviewBlockInfo || !variant) return;
    const auto index = std::ranges::find(block.BlockUnits, &supportedUnit, &CMwNodRef<CGameCtnBlockUnit>::Get);
    const CMapGrid& grid = GetGrid(map);
    const auto [bottom, end, dir] =
        GetPillarColumn(grid, { *variant, block.Coord, block.Dir }, u32(index - block.BlockUnits.begin()));
    for (u32 y = end; y > bottom.y;) {
        --y;
        const CGameCtnBlockUnit* const unit = grid.GetBlockUnitAt({ bottom.x, y, bottom.z });
        CGameCtnBlock* const pillar = unit ? unit->Block : nullptr;
        if (!pillar || pillar->BlockInfo != supportedUnit.BlockUnitModel->PillarBlockInfo) continue;
        // From here down, the pillar also holds up another block, unless that has pillars of its own in these cells.
        if (FindSupportedUnit(grid, *unit) && !grid.IsShared({ bottom.x, y, bottom.z }, pillar->BlockInfo.Get()))
            return;
        // A pillar that came with the map stays, because it supports another block. But if `block` came with the map,
        // too, the pillar belongs to `block`, and goes.
        if (IsBlockFixed(map, block) || !IsBlockFixed(map, *pillar))
            map.RemoveBlockRaw(*pillar, fixesNeighbours, false);
    }
}

struct SRemoval {
    bool FixesNeighbours = false;
    // also brings back the blocks that the removed one had replaced, and removes the pillars below
    bool RestoresReplaced = false;
    bool WithPillarsBelow = false;
};
static bool RemoveBlockCore(CEditedMap& map, CGameCtnBlock& block, const SRemoval& removal)
{
    using enum CEditedMap::EReplaceQueue;
    const CMwNodRef<CGameCtnBlock> held = &block; // keeps the block alive until the end, with its units and its skin
    const bool takesPillars = removal.RestoresReplaced || removal.WithPillarsBelow;
    if (map.ReplaceState == AfterFirst)
        map.ReplaceState = Collecting;
    else if (map.ReplaceState == Collecting && block.IsKind(EBlockKind::Classic) && !block.Flags.IsPillar)
        map.ReplaceQueue.push_back(held);
    // While blocks may share cells, the blocks through which the pillars go stay.
    if (takesPillars && !map.HackMixMapping) RemoveReplacingBlocksBelow(map, block);

    CMapGrid& grid = GetGrid(map);
    if (!grid.HasBlock(block)) return true; // the block was already removed, together with a block below it
    {
        const CBlockLeftoversRemoval together(map);
        MarkCellsBeforeRemoval(map, block);
    }
    grid.RemoveFreeClips(block);
    grid.RemoveBlock(&block);
    ShowSharedCells(map, block);
    map.OnBlockPlacedOrRemoved(block, false);
    if (removal.FixesNeighbours) FixTransitions(map);

    std::vector<const CGameCtnBlockUnit*> carried;
    if (removal.RestoresReplaced && block.Flags.HasReplacementUnits && !map.BlockEditor_PreviewBlockInfo)
        carried = RestoreReplacedBlocks(map, block);
    for (const auto& unit : block.BlockUnits)
        if (takesPillars && unit->BlockUnitModel->PillarBlockInfo && !std::ranges::count(carried, unit.Get()))
            RemovePillarColumn(map, *unit, removal.RestoresReplaced || removal.FixesNeighbours);
    return true;
}

bool CEditedMap::RemoveBlock(CGameCtnBlock& block, bool restoresOthers)
{
    if (block.IsClip() || block.IsTerrain() || !GetGrid(*this).HasBlock(block) || IsBlockFixed(*this, block))
        return false;
    if (block.IsKind(EBlockKind::RectAsym) && !block.Flags.HasReplacementUnits && !block.Flags.IsPillar)
        return RemoveRectGroup(*this, block);
    if (block.Flags.IsPillar && !BlockEditor_PreviewBlockInfo) {
        const CGameCtnBlockUnit* const supported = FindSupportedUnit(GetGrid(*this), *block.BlockUnits[0]);
        return supported && RemoveBlock(*supported->Block, restoresOthers);
    }
    std::optional<CReplacedBlocksRestorer> replaced;
    if (restoresOthers) replaced.emplace(*this, true);
    return RemoveBlockCore(*this, block, { .FixesNeighbours = true, .RestoresReplaced = true });
}

bool CEditedMap::RemoveBlockRaw(CGameCtnBlock& block, bool fixesNeighbours, bool withPillarsBelow)
{
    return GetGrid(*this).HasBlock(block) &&
           RemoveBlockCore(*this, block, { .FixesNeighbours = fixesNeighbours, .WithPillarsBelow = withPillarsBelow });
}

// Traffic.

namespace {

// Tells whether a piece of a lane is cut when some cells are emptied. The piece is cut if one of its ends lies in these
// cells. An end on the border of the cells does not count, but if both ends are on the border, the middle of the piece
// decides.
class CTrafficCut {
public:
    CTrafficCut(const CMapGrid& grid, const CellKeys& cells) : m_Grid(grid), m_Cells(cells) {}
    bool IsInside(const GmVec3& point) const
    {
        return std::ranges::all_of(m_Grid.WorldToCoordCandidates(point),
                                   [&](const GmNat3& cell) { return m_Cells.contains(GetCellKey(cell)); });
    }
    bool IsInside(const GmVec3& from, const GmVec3& to) const
    {
        return IsInside(from) || IsInside(to) || (Touches(from) && Touches(to) && IsInside((from + to) * 0.5f));
    }

private:
    bool Touches(const GmVec3& point) const
    {
        return std::ranges::any_of(m_Grid.WorldToCoordCandidates(point),
                                   [&](const GmNat3& cell) { return m_Cells.contains(GetCellKey(cell)); });
    }

    const CMapGrid& m_Grid;
    const CellKeys& m_Cells;
};

} // namespace

// Removes each piece of a lane that is cut when these cells are emptied. A piece leads from one point of the lane to
// the next.
static void CutTrafficSplines(CEditedMap& map, const CellKeys& cells)
{
    CPlugTrafficGraph* const graph = map.Challenge->Traffic.Graph.Get();
    if (!graph || graph->Splines.empty() || cells.empty()) return;
    const CTrafficCut cut(GetGrid(map), cells);
    // notes the cut for undo; made only if a lane is cut, because making it takes time
    std::optional<CMapExtrasRecorder> change;
    std::vector<std::pair<CMwNodRef<CPlugSpline3D>, CMwNodRef<CPlugTrafficFlowDescriptor>>> added;
    for (u32 i = u32(graph->Splines.size()); i-- > 0;) {
        const CPlugSpline3D& lane = *graph->Splines[i];
        std::vector<CMwNodRef<CPlugSpline3D>> parts;
        // `isCut`: a part of the lane was cut away. `isOpen`: the last of `parts` still gets points.
        bool isCut = false, isOpen = false;
        for (u32 point = 1; point < lane.GetPointCount(); ++point) {
            const GmVec3 from = lane.GetPoint(point - 1), to = lane.GetPoint(point);
            if (cut.IsInside(from, to)) {
                isCut = true;
                isOpen = false;
                continue;
            }
            if (!std::exchange(isOpen, true)) parts.emplace_back(new CPlugSpline3D)->AddPoint(from);
            parts.back()->AddPoint(to);
        }
        if (!isCut) continue;
        if (!change) change.emplace(map);
        if (isOpen && lane.IsClosed() && parts.size() > 1 && parts[0]->GetPoint(0) == lane.GetPoint(0)) {
            // The closed lane was cut elsewhere, so its last part and its first part still meet where the lane begins.
            // These two parts become one.
            parts.back()->AppendSpline(*parts[0], false);
            parts.erase(parts.begin());
        }
        if (parts.empty()) {
            graph->RemoveSpline(i);
            continue;
        }
        graph->Splines[i]->CopyFrom(*parts[0]);
        for (size_t part = 1; part < parts.size(); ++part)
            added.emplace_back(parts[part], CloneNodViaArchive(*graph->FlowDescriptors[i]));
    }
    for (const auto& [lane, flow] : added) graph->AddSpline(lane.Get(), flow.Get());
}

CBlockLeftoversRemoval::CBlockLeftoversRemoval(CEditedMap& map) : m_Map(map)
{
    if (!map.CellsLosingItemsAndLanes) map.CellsLosingItemsAndLanes = &m_Cells;
}

CBlockLeftoversRemoval::~CBlockLeftoversRemoval()
{
    // other code collects the cells, and decides what happens to the items and lanes in them
    if (m_Map.CellsLosingItemsAndLanes != &m_Cells) return;
    m_Map.CellsLosingItemsAndLanes = nullptr;
    if (IsOriginalGroundFixed(m_Map)) return; // in a puzzle, all items and lanes came with the map, and stay
    RemoveItemsOnBlocksInCells(m_Map, m_Cells);
    CutTrafficSplines(m_Map, m_Cells);
}
