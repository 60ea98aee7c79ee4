// Adapts the surroundings of a change: clips, and the shapes of roads. Ordinary blocks (EBlockKind::Classic) that the
// change has removed come back where they still fit.
#include "core/log.h"
#include "core/scoped_value.h"
#include "game/map/blocks/block_info_kinds.h"
#include "game/map_editor/placement/items.h"
#include "game/map_editor/placement/placement.h"

#include <algorithm>

std::optional<GmNat3> CDirtyCells::Pop()
{
    if (m_Cells.empty()) return {};
    const GmNat3 cell = m_Cells.front();
    m_Cells.pop_front();
    m_Known.erase(GetCellKey(cell));
    return cell;
}

void NoteWhatFits(CEditedMap& map, const GmNat3& cell)
{
    const CMapGrid& grid = GetGrid(map);
    const auto note = [&](const GmNat3& at) {
        const auto [entry, isNew] = map.MustFit.try_emplace(GetCellKey(at));
        if (isNew) entry->second = !grid.ComputeCellClipNeeds(at).Mismatch;
    };
    note(cell);
    for (u32 side = 0; side < 4; ++side)
        if (const GmNat3 next = MoveBySide(cell, side); grid.IsInSize(next)) note(next);
}

// Marks the cells that may have to be adapted because this block is placed or removed. Around ground, and around a
// removed road, these are all neighbouring cells, not only those to which a clip leads.
void MarkBlockDirty(CEditedMap& map, const CGameCtnBlock& block, bool isPlaced)
{
    if (isPlaced && map.HackMixMapping && !block.IsTerrain()) return MarkClipsDirty(map, block);
    const CMapGrid& grid = GetGrid(map);
    CDirtyCells& cells = map.DirtyCells;
    const bool isRoad = block.IsKind(EBlockKind::Road), hasClips = !isRoad && !block.IsClip();
    const auto addNeighbours = [&](auto isMeant) {
        for (const auto& unit : block.BlockUnits)
            for (u32 side = 0; side < 4; ++side)
                if (const GmNat3 cell = MoveBySide(unit->GetAbsoluteCoord(), side);
                    isMeant(*unit, side) && grid.IsInSize(cell))
                    cells.Add(cell);
    };
    addNeighbours([=](const CGameCtnBlockUnit& unit, u32 side) { return hasClips && unit.GetClip(side); });
    for (const auto& unit : block.BlockUnits) cells.Add(unit->GetAbsoluteCoord());
    if ((isRoad && !isPlaced) || block.IsTerrain()) addNeighbours([](const CGameCtnBlockUnit&, u32) { return true; });
}

void MarkClipsDirty(CEditedMap& map, const CGameCtnBlock& block)
{
    CDirtyCells& cells = map.ClipCells;
    for (const auto& unit : block.BlockUnits) {
        cells.Add(unit->GetAbsoluteCoord());
        for (u32 side = 0; side < 4; ++side)
            if (unit->GetClip(side)) cells.Add(MoveBySide(unit->GetAbsoluteCoord(), side));
    }
}

// Keeps the items and lanes that were on a removed block, because `block` has taken its place.
static void KeepWhatIsOn(CEditedMap& map, const CGameCtnBlock& block)
{
    for (const auto& unit : block.BlockUnits) map.CellsLosingItemsAndLanes->erase(GetCellKey(unit->GetAbsoluteCoord()));
}

// Opens or closes a side of a road. Items and lanes on the road stay, because a new piece of road takes its place.
bool ReplaceRoadForSide(CEditedMap& map, const GmNat3& cell, u32 side, bool isOpen)
{
    const CMapGrid& grid = GetGrid(map);
    const auto shape = isOpen ? grid.RoadWithSideOpened(cell, side) : grid.RoadWithSideClosed(cell, side);
    const CMwNodRef<CGameCtnBlock> road = grid.GetBlockAt(cell);
    const CBlockLeftoversRemoval together(map);
    // The new piece stands as the old one did. Other blocks in its cells, and in those of its pillars, stay.
    const CScopedValue mixes(map.HackMixMapping, true), crosses(map.PlacesRoadsOverSameRoads, true);
    if (!shape || !map.RemoveBlockRaw(*road, false, true)) return false;
    CGameCtnBlock::SPlace place = GetPlace(*road);
    place.Dir = shape->Dir;
    place.MobilIndex = shape->MobilIndex;
    place.MobilVariantIndex = CMapGrid::kAnyMobilVariant;
    CGameCtnBlock* const piece = map.PlaceBlockRaw(*shape->BlockInfo, road->Skin.Get(), place, true);
    if (!piece) return true;
    piece->CopySkinAndPropertiesFrom(*road);
    KeepWhatIsOn(map, *piece);
    return true;
}

static void PlaceClip(CEditedMap& map, const GmNat3& cell)
{
    GetGrid(map).PlaceClipFromNeighbours(cell);
    if (!GetGrid(map).GetBlockAt(cell))
        RemoveItemsOnBlocksInCells(map, { GetCellKey(cell) }); // the items that stood on the clip go, too
}

static void FixCell(CEditedMap& map, const GmNat3& cell)
{
    CMapGrid& grid = GetGrid(map);
    const CMapGrid::SClipNeeds needs = grid.ComputeCellClipNeeds(cell);
    CGameCtnBlock* const block = grid.GetBlockAt(cell);
    const auto mustFit = map.MustFit.find(GetCellKey(cell)); // if it is not there, nothing has changed beside the block
    const bool mayStay =
        map.BlockEditor_PreviewBlockInfo || map.HackMixMapping || mustFit == map.MustFit.end() || !mustFit->second;
    if (needs.Mismatch && block && !mayStay)
        map.RemoveBlock(*block, false); // does nothing if the block may not be removed
    else if (needs.ClipChange)
        PlaceClip(map, cell);
    else if (needs.RoadChange)
        for (u32 side = 0; side < 4; ++side)
            if (needs.RoadSidesToOpen[side] || needs.RoadSidesToClose[side])
                ReplaceRoadForSide(map, cell, side, needs.RoadSidesToOpen[side]);
}

void FixTransitions(CEditedMap& map)
{
    // Limits how often a cell is adapted, because two neighbours could go on changing each other for ever.
    constexpr u32 kMaxVisits = 64;
    if (map.SkipsFixTransitions) return;
    const CScopedValue skipsFixTransitions(map.SkipsFixTransitions, true);
    std::unordered_map<u64, u32> visits;
    for (;;) {
        const auto clip = map.ClipCells.Pop();
        const auto cell = clip ? clip : map.DirtyCells.Pop();
        if (!cell) break;
        const u32 count = ++visits[GetCellKey(*cell)];
        if (clip) {
            if (GetGrid(map).ComputeCellClipNeeds(*cell).ClipChange) PlaceClip(map, *cell);
        } else if (count < kMaxVisits)
            FixCell(map, *cell);
        else if (count == kMaxVisits)
            Log("[Map] The blocks around " + std::to_string(cell->x) + ", " + std::to_string(cell->y) + ", " +
                std::to_string(cell->z) + " do not fit each other");
    }
    if (map.ReplaceState != CEditedMap::EReplaceQueue::Idle) return; // the map is complete after ReplayReplaceQueue
    map.MustFit.clear();
    if (!visits.empty()) ReattachItemsToBlocks(map);
}

// Removed blocks that are placed again.

// Places a removed block in `cell` again. Returns null if it does not fit there any more. While blocks may be placed
// anywhere, the block comes back in the variant that it had.
static CGameCtnBlock* PlaceAgain(CEditedMap& map, const CGameCtnBlock& former, const GmNat3& cell)
{
    CGameCtnBlockInfo& model = *former.BlockInfo;
    if (map.HackMixMapping) {
        CGameCtnBlock::SPlace place = GetPlace(former);
        place.Coord = cell;
        return map.PlaceBlockAt(model, nullptr, place, true, true);
    }
    const SBlockPlacementCheck check = map.FitBlock(model, cell, former.Dir, true);
    if (!check.CanPlace) return nullptr;
    const CGameCtnBlockInfoVariant* const variant = model.GetVariant(check.IsGround, check.VariantIndex);
    const bool isSame = check.IsGround == former.Flags.IsGround && check.VariantIndex == former.Flags.VariantIndex;
    if (variant && variant->VariantFlags.AutoChangeVariantOff && !isSame) return nullptr;
    return map.PlaceBlock(model, cell, former.Dir, true,
                          isSame ? former.Flags.MobilVariantIndex : CGameCtnBlock::kNone);
}

// Places the removed blocks again where they fit, the highest first. Where the ground has risen, they stand on it.
static void ReplayReplaceQueue(CEditedMap& map)
{
    using enum CEditedMap::EReplaceQueue;
    const CMapGrid& grid = GetGrid(map);
    auto queue = std::exchange(map.ReplaceQueue, {});
    map.ReplaceState = Replaying;
    // The block that covered the others in a shared cell was removed first, and has to come back last.
    if (map.HackMixMapping) std::ranges::reverse(queue);
    std::ranges::stable_sort(queue, std::greater(), [](const auto& block) { return block->Coord.y; });
    for (const auto& former : queue) {
        GmNat3 cell = former->Coord;
        const CGameCtnBlock* const ground = grid.GetTerrainBlockAt(cell.x, cell.z);
        // While blocks may be placed anywhere, one that floats above the new ground must not sink to it.
        if (ground && grid.GetHeightClassAt(cell) == EHeightRelation::Inside)
            cell.y = map.HackMixMapping ? std::max(cell.y, ground->Coord.y) : ground->Coord.y;
        CGameCtnBlock* const block = PlaceAgain(map, *former, cell);
        if (!block) continue;
        block->CopySkinAndPropertiesFrom(*former);
        block->Flags.Editable = former->Flags.Editable;
        KeepWhatIsOn(map, *block);
    }
    map.ReplaceState = Idle;
    if (map.DirtyCells.IsEmpty()) map.MustFit.clear();
    ReattachItemsToBlocks(map);
}

CReplacedBlocksRestorer::CReplacedBlocksRestorer(CEditedMap& map, bool skipsFirst)
    : m_Map(map.ReplaceState == CEditedMap::EReplaceQueue::Idle ? &map : nullptr)
{
    using enum CEditedMap::EReplaceQueue;
    if (!m_Map) return;
    map.ReplaceState = skipsFirst ? AfterFirst : Collecting;
    m_DelayedRemoval.emplace(map);
}

CReplacedBlocksRestorer::~CReplacedBlocksRestorer()
{
    if (m_Map) ReplayReplaceQueue(*m_Map);
}
