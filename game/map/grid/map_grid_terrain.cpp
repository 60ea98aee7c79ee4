// The ground of a map.
#include "game/map/blocks/block_info_kinds.h"
#include "game/map/document/challenge.h"
#include "game/map/grid/map_grid.h"
#include "game/map/patterns.h"
#include "game/map/terrain/genealogy_relations.h"
#include "game/map/terrain/zone_transition.h"

#include <algorithm>
#include <unordered_set>

// Answers questions about the ground of a map, keeps the look of blocks in step with terrain
// modifiers, and builds the zones of each column. The ground is known in two ways: by the terrain
// block of a column, and by its CGameCtnZoneGenealogy in the map's TerrainCells, which this method
// looks up and which is null outside the map. InitTerrainCells first reduces the terrain blocks to
// one per column, then either rebuilds the stored columns or derives them one after another
// through SetTerrainCellFromModel and CNextColumn. The queries on zones and heights depend on
// those columns. Modifier updates read the blocks now in the grid and queue a rebuild in the scene
// where a look changes.
CGameCtnZoneGenealogy* CMapGrid::GetTerrainCell(const GmNat3& cell) const
{
    return IsInSize(cell) ? m_Map.GetTerrainCell(cell.x, cell.z) : nullptr;
}

CGameCtnZone* CMapGrid::GetZoneAt(const GmNat3& cell) const
{
    const CGameCtnZoneGenealogy* const column = GetTerrainCell(cell);
    return column ? column->CurrentZone : nullptr;
}

// Outside the map there is no ground: `column` is null there.
static SGameCtnTerrainColumn DescribeColumn(const CGameCtnZoneGenealogy* column, u32 side = kNoDir)
{
    return column ? column->DescribeGround(0, side) : SGameCtnTerrainColumn();
}

EHeightRelation CMapGrid::GetHeightClassAt(const GmNat3& cell) const
{
    return HeightRelation(DescribeColumn(GetTerrainCell(cell)), s32(cell.y));
}

bool CMapGrid::HasGroundSurface(const GmNat3& cell) const
{
    const EHeightRelation relation = GetHeightClassAt(cell);
    return relation == EHeightRelation::OnGround || relation == EHeightRelation::Inside;
}

// Describes the column as seen from `face`, whereas GetHeightClassAt asks without a side. The
// ground of a frontier can differ from side to side.
bool CMapGrid::IsFreeClipOnGround(const GmNat3& cell, u32 face) const
{
    return IsOnClipHeight(DescribeColumn(GetTerrainCell(cell), face), face, s32(cell.y));
}

s32 CMapGrid::GetTerrainHeightAt(u32 x, u32 z) const
{
    const CGameCtnBlock* const block = GetTerrainBlockAt(x, z);
    return block ? s32(block->Coord.y) : -1;
}

// Adds the zone's height to the level of the terrain block: level 3 and height 2 give 5. Returns
// -1 without a terrain block or if its model has no zone.
s32 CMapGrid::GetTerrainTopAt(u32 x, u32 z) const
{
    const CGameCtnBlock* const block = GetTerrainBlockAt(x, z);
    const CGameCtnZone* const zone = block ? block->BlockInfo->ZoneLink.Get() : nullptr;
    return zone ? s32(block->Coord.y + zone->Height) : -1;
}

CGameCtnBlock* CMapGrid::GetBlockOnTerrainAt(u32 x, u32 z) const
{
    const CGameCtnZoneGenealogy* const column = GetTerrainCell({ x, 0, z });
    // A negative BottomHeight is raised to 0, because as an unsigned level it would become a huge
    // number.
    CGameCtnBlock* const block = column ? GetBlockAt({ x, u32(std::max(column->BottomHeight, 0)), z }) : nullptr;
    return block ? block : GetTerrainBlockAt(x, z);
}

s32 CMapGrid::GetZoneGroundHeight(const CGameCtnBlockInfo& model, s32 y)
{
    const CGameCtnZone* const zone = model.ZoneLink.Get();
    if (!zone) return -1;
    // The level of a frontier block is that of its lowest cell, but the result is the height of
    // the child's ground. At level 4, a height change of 2 gives 6. With a change of -2 the
    // child's ground is the lower one, so the result stays 4.
    return zone->IsKindOf(ClassIdOf<CGameCtnZoneFrontier>) ? WrappingSum(y, std::max(zone->GetHeightChange(), 0)) : y;
}

bool CMapGrid::IsGroundPlacement(const CGameCtnBlockInfo* model, const GmNat3& cell, u32 dir) const
{
    if (!model || !IsInSize(cell)) return false;
    const CGameCtnBlockInfoVariantGround& ground = *model->VariantBaseGround;
    const bool hasGround = !ground.BlockUnitInfos.empty(), hasAir = !model->VariantBaseAir->BlockUnitInfos.empty();
    if (model->IsTerrain()) return true;
    // A model without any units counts as standing on the ground if GroundUsableFromAutoTerrains
    // says so. One that has units for the air alone does not.
    if (!hasGround) return !hasAir && model->GroundUsableFromAutoTerrains;
    if (!hasAir) return true;
    // With both variants available, the cells decide: one unit on or inside the ground is enough.
    // Units outside the map have no say, and `cell` itself is asked only if all units are outside.
    bool isAnyInside = false;
    for (u32 i = 0; i < ground.BlockUnitInfos.size(); ++i) {
        const GmNat3 unitCell = GetUnitCell(ground, i, cell, dir);
        if (!IsInSize(unitCell)) continue;
        if (HasGroundSurface(unitCell)) return true;
        isAnyInside = true;
    }
    return !isAnyInside && HasGroundSurface(cell);
}

s32 CMapGrid::FindReplacementZone(CMwId baseZoneId, CMwId replacementZoneId) const
{
    const auto& bases = m_Collection->BaseZoneIds;
    const auto& replacements = m_Collection->ReplacementZoneIds;
    // The two lists form pairs by index, and entries beyond the shorter list are ignored. With
    // bases A, A and replacements B, C, the pair A and C gives 1.
    for (u32 i = 0; i < std::min(bases.size(), replacements.size()); ++i)
        if (bases[i] == baseZoneId && replacements[i] == replacementZoneId) return s32(i);
    return -1;
}

// Terrain modifiers: blocks can change the look of the ground and of the blocks below them.

CMwId CMapGrid::GetColumnTerrainModifierId(u32 x, u32 z) const
{
    const CGameCtnZoneGenealogy* const column = GetTerrainCell({ x, 0, z });
    if (!column) return {};
    // Searches upwards from the ground, so the lowest unit with a modifier wins. With a TopHeight
    // of 2 and a column height of 5, it looks at levels 2, 3 and 4.
    for (u32 y = u32(std::max(column->TopHeight, 0)); y < m_Columns.GetHeight(x, z); ++y)
        if (const CGameCtnBlockUnitInfo* unit = GetBlockUnitInfoAt({ x, y, z }))
            if (unit->TerrainModifierId.IsAssigned()) return unit->TerrainModifierId;
    return {};
}

// Returns the modifier by which blocks in the columns of `block` change its look. Empty if there is none, if `block` is
// in the air, or if its own model has modifiers.
CMwId CMapGrid::FindTerrainModifierId(const CGameCtnBlock& block) const
{
    CMwId found;
    const CGameCtnBlockInfoVariant* const variant = block.GetVariant();
    if (!variant || !variant->IsGround() || block.BlockInfo->VariantBaseGround->HasTerrainModifierUnits()) return found;
    for (u32 i = 0; i < variant->BlockUnitInfos.size(); ++i) {
        const GmNat3 cell = GetUnitCell(*variant, i, block.Coord, block.Dir);
        const CMwId id = GetColumnTerrainModifierId(cell.x, cell.z);
        // Does not stop at the first find: if the columns under the block have different
        // modifiers, that of the last unit counts.
        if (id.IsAssigned()) found = id;
    }
    return found;
}

// An empty id is applied like any other, which is how a block loses its modifier after the block
// that caused it has gone. The comparison saves a rebuild if nothing changes.
void CMapGrid::UpdateTerrainModifier(CGameCtnBlock& block)
{
    const CMwId id = FindTerrainModifierId(block);
    if (id == block.AppliedTerrainModifierId) return;
    block.AppliedTerrainModifierId = id;
    Scene.QueueBlockToRebuild(&block);
}

void CMapGrid::ApplyTerrainModifiers()
{
    for (const auto& block : m_Map.Blocks) UpdateTerrainModifier(*block);
}

// Updates the terrain modifiers in the columns of a block that was added or removed. Does nothing if the block has no
// modifiers itself.
void CMapGrid::UpdateTerrainModifiersBelow(const CGameCtnBlock& changed)
{
    // The grid must already reflect the change, because the new modifiers are searched for in it.
    // A removed block that was still there would be found again. Its BlockUnits are still needed
    // here to know the columns.
    const CGameCtnBlockInfoVariant* const variant = changed.GetVariant();
    if (!variant || !variant->HasTerrainModifierUnits()) return;
    // A set, because a block that fills several cells is met several times but needs one update.
    std::unordered_set<CGameCtnBlock*> blocks;
    for (const auto& unit : changed.BlockUnits) {
        const auto [x, top, z] = unit->GetAbsoluteCoord();
        blocks.insert(GetTerrainBlockAt(x, z)); // the ground, even where a block covers it
        for (u32 y = 1; y < m_Columns.GetHeight(x, z); ++y) blocks.insert(GetBlockAt({ x, y, z }));
    }
    // Empty cells have put a null pointer into the set, which must go before the loop dereferences
    // the entries.
    blocks.erase(nullptr);
    for (CGameCtnBlock* const block : blocks) UpdateTerrainModifier(*block);
}

// What lies below the ground, for a view of it. In this program, only a test asks for this.

bool CMapGrid::IsSolidCell(const GmNat3& cell) const
{
    // A block in the cell decides alone, whatever the ground is. Without one, the cells below a
    // flat ground are solid: for a BottomHeight of 3, these are levels 0 to 2.
    if (const CGameCtnBlock* block = GetBlockAt(cell)) return block->IsKind(EBlockKind::RectAsym) && !block->Mobil;
    const CGameCtnZoneGenealogy* const column = GetTerrainCell(cell);
    return column && column->IsCurrentFlat() && s32(cell.y) < column->BottomHeight;
}

bool CMapGrid::IsCellFaceOpen(const GmNat3& cell, u32 side) const
{
    const CGameCtnBlockUnit* const unit = GetBlockUnitAt(cell);
    if (!unit) return false;
    const CGameCtnBlock* const neighbour = GetBlockAt(MoveBySide(cell, side));
    // A side with a clip is open if no block stands beyond it and the clip is made entirely for
    // underground.
    if (const ClipRef clip = unit->GetClip(side)) return !neighbour && clip->VariantBaseAir->IsAllUnderground();
    const GmNat3 below = MoveBySide(cell, kDown);
    // A closed side closes the same side of the block's cells above it. For a block on levels 1 to
    // 3, a side closed at level 1 is also closed at 2 and 3. The recursion ends at level 1.
    if (cell.y >= 2 && GetBlockAt(below) == unit->Block && !IsCellFaceOpen(below, side)) return false;
    return neighbour != unit->Block;
}

bool CMapGrid::IsCellAtBlockBoundary(const GmNat3& cell, u32 side) const
{
    const CGameCtnBlock* const block = GetBlockAt(cell);
    // The underside at level 1 counts as a boundary even if the same block continues at level 0.
    return block && ((side == kDown && cell.y == 1) || GetBlockAt(MoveBySide(cell, side)) != block);
}

u32 CMapGrid::GetUndergroundCellFaces(const GmNat3& cell) const
{
    // The value 0x40 stands alone for a solid cell. Otherwise each open face or boundary adds its
    // own bit: a cell open to the North with a boundary below gives 0x20 + 0x04 = 0x24. Blocks on
    // the ground, or not made entirely for underground, give 0.
    if (IsSolidCell(cell)) return 0x40;
    const CGameCtnBlock* const block = GetBlockAt(cell);
    if (!block || block->Flags.IsGround || !block->BlockInfo->VariantBaseAir->IsAllUnderground()) return 0;
    return IsCellFaceOpen(cell, kNorth) * 0x20u | IsCellFaceOpen(cell, kSouth) * 0x10u |
           IsCellAtBlockBoundary(cell, kUp) * 0x08u | IsCellAtBlockBoundary(cell, kDown) * 0x04u |
           IsCellFaceOpen(cell, kEast) * 0x02u | IsCellFaceOpen(cell, kWest) * 0x01u;
}

// Makes the columns of zones for maps whose files lack them, from East to West: each column follows from its own ground
// and from the column before it.

namespace {

// Calculates without sign, so that extreme heights wrap around instead of overflowing. Below(5, 2)
// is 3 and Below(5, -2) is 7.
s32 Below(s32 height, s32 change) { return s32(u32(height) - u32(change)); }

// Works out the zones of a column from those of the column before it, and from how the ground changes between the two.
class CNextColumn {
public:
    CNextColumn(const CGameCtnCollection& collection, const CGameCtnZoneGenealogy& previous,
                CGameCtnZoneGenealogy& column)
        : m_Collection(collection), m_Previous(previous), m_Column(column)
    {
        // The column starts with the zones of the one before it, and the other methods change only
        // the end of that list. m_Previous must be a different object, as it is still read for the
        // former state.
        m_Column.CopyZonesFrom(previous);
    }

    // Going from the child's ground back to the parent's takes one frontier off. If the last
    // ground is at 5 and its frontier rises by 2, a flat piece of the parent zone at 3 does this.
    // Any other flat piece leaves the zones as copied.
    void FollowFlat(CMwId zoneId, s32 height)
    {
        const CGameCtnZoneFrontier& last = *m_Previous.GetLastZone();
        if (zoneId == last.ParentZoneId && height == Below(m_Previous.GetLastHeight(), last.GetHeightChange()))
            RemoveLast();
    }

    void FollowFrontier(CMwId zoneId, s32 height)
    {
        CGameCtnZoneFrontier* const zone = m_Collection.FindFrontierZone(zoneId);
        if (!zone) return;
        const CGameCtnZoneFrontier& last = *m_Previous.GetLastZone();
        const s32 before = m_Previous.GetLastHeight(), parentBefore = Below(before, last.GetHeightChange());
        const s32 parent = Below(height, zone->GetHeightChange());
        // The same child's ground at the same height: the column is still at, or within, the last
        // frontier. The cases below compare heights as well as zones, since the same zone can
        // occur at several levels. Take a last ground at 5 over a parent at 3. A frontier that
        // starts from 5 is added, one that leads up to 3 takes the last one off, and one that also
        // starts from 3 replaces it.
        if (zone->ChildZoneId == last.ChildZoneId && height == before) return;
        if (zone->ChildZoneId == last.ParentZoneId && height == parentBefore)
            RemoveLast();
        else if (zone->ParentZoneId == last.ChildZoneId && parent == before)
            m_Column.AddZone(*zone);
        else if (zone->ParentZoneId == last.ParentZoneId && parent == parentBefore) {
            RemoveLast();
            m_Column.AddZone(*zone);
        }
    }

    // Takes off as many frontiers as lead to the ground beyond the piece's East side, where the
    // previous column lies, then adds the frontier that stands for the whole transition. `kEast -
    // dir` converts the side to the piece's own directions. It may wrap below zero, which the
    // remainder by 4 in GetWayBeyond absorbs: 1 - 3 ends as side 2.
    void EnterTransition(const CGameCtnZoneTransition& zone, u32 index, u32 dir)
    {
        for (size_t count = GetWayBeyond(zone, index, kEast - dir).size(); count > 0; --count) RemoveLast();
        AddReplacement(zone);
    }

    void LeaveTransition(const CGameCtnZone& next)
    {
        // Takes off the last zone, which is where AddReplacement puts the frontier for a
        // transition. Another transition then adds its own, and any other ground gets the
        // frontiers that lead out of the West side of the former piece.
        RemoveLast();
        if (const auto* const transition = NodAs<CGameCtnZoneTransition>(&next)) return AddReplacement(*transition);
        // The cast holds because SetTerrainCellFromModel calls this method only if the previous
        // column is in a transition.
        const auto& former = static_cast<const CGameCtnZoneTransition&>(*m_Previous.CurrentZone);
        for (CGameCtnZoneFrontier* zone : GetWayBeyond(former, m_Previous.CurrentIndex, kWest - m_Previous.Dir))
            m_Column.AddZone(*zone);
    }

private:
    // Returns the frontiers that lead to the ground beyond one side of the piece `index`. They start at the outermost
    // ground of the transition.
    static std::span<CGameCtnZoneFrontier* const> GetWayBeyond(const CGameCtnZoneTransition& zone, u32 index, u32 side)
    {
        const CGameCtnZoneTransition* const piece = zone.GetPiece(index);
        if (!piece) return {};
        const std::span<CGameCtnZoneFrontier* const> way = piece->Borders[side % 4].Genealogy->Zones;
        // Leaves out the first entry, which is the outermost ground: three zones give two
        // frontiers. The limit keeps an empty list from being cut beyond its end.
        return way.subspan(std::min<size_t>(way.size(), 1));
    }
    void RemoveLast()
    {
        // At least one zone stays, because the next column dereferences GetLastZone of this one.
        if (m_Column.Zones.size() > 1) m_Column.RemoveLastZone();
    }
    void AddReplacement(const CGameCtnZoneTransition& zone)
    {
        if (CGameCtnZoneFrontier* frontier = m_Collection.FindFrontierZone(zone.ReplacementZoneId))
            m_Column.AddZone(*frontier);
    }

    const CGameCtnCollection& m_Collection;
    const CGameCtnZoneGenealogy& m_Previous;
    CGameCtnZoneGenealogy& m_Column;
};

} // namespace

void CMapGrid::SetTerrainCellFromModel(CGameCtnZoneGenealogy& column, const CGameCtnZoneGenealogy& neighbourColumn,
                                       const SGround& ground) const
{
    CGameCtnZone& zone = *ground.Zone;
    CNextColumn next(*m_Collection, neighbourColumn, column);
    // This case must come first. After a transition, the last zone is its replacement frontier,
    // from which FollowFlat and FollowFrontier could not tell the ground beyond it.
    if (neighbourColumn.IsCurrentTransition())
        next.LeaveTransition(zone);
    else if (const auto* const transition = NodAs<CGameCtnZoneTransition>(&zone))
        next.EnterTransition(*transition, ground.MobilIndex, ground.Dir);
    else if (zone.IsKindOf(ClassIdOf<CGameCtnZoneFrontier>))
        next.FollowFrontier(zone.ZoneId, ground.Height);
    else
        next.FollowFlat(zone.ZoneId, ground.Height);
    // The next column reads this zone, index and direction to find its way out of a transition. A
    // flat zone always gets index 0.
    column.SetCurrentZone(&zone, zone.IsKindOf(ClassIdOf<CGameCtnZoneFlat>) ? 0 : ground.MobilIndex, ground.Dir);
}

// Returns the ground of each column: the first terrain block there. Removes from the map the other terrain blocks of a
// column, and terrain blocks that do not fit on the map.
std::vector<CGameCtnBlock*> CMapGrid::CollectGroundAndDropOthers()
{
    std::vector<CGameCtnBlock*> blocks(size_t(m_Size.x) * m_Size.z);
    std::erase_if(m_Map.Blocks, [&](const auto& block) {
        if (!block->IsTerrain()) return false;
        // Also protects the index below, which is valid only for cells within the size.
        if (!IsInSize(block->Coord) || !FitsOnMap(*block)) {
            m_Map.MarkIncomplete();
            return true;
        }
        // The same order as in TerrainCells, z running fastest: with a Size.z of 10, the cell at x
        // 2 and z 3 is entry 23.
        CGameCtnBlock*& ground = blocks[size_t(block->Coord.x) * m_Size.z + block->Coord.z];
        // A second terrain block in a column is dropped without marking the map as incomplete,
        // unlike a block that does not fit.
        if (ground) return true;
        ground = block.Get();
        return false;
    });
    return blocks;
}

void CMapGrid::InitTerrainCells()
{
    // Comes first even if the columns are stored, because it also cleans up the terrain blocks in
    // the map's list.
    const std::vector<CGameCtnBlock*> blocks = CollectGroundAndDropOthers();
    auto& columns = m_Map.TerrainCells;
    // Stored columns are used only if there is one for every cell and none is null. Otherwise all
    // of them are made anew.
    const bool areStored = columns.size() == blocks.size() &&
                           std::ranges::all_of(columns, [](const auto& column) { return bool(column); });
    if (areStored) {
        // Neighbouring columns may share one CGameCtnZoneGenealogy, which is only rebuilt once.
        const CGameCtnZoneGenealogy* last = nullptr;
        for (const auto& column : columns)
            if (std::exchange(last, column.Get()) != column.Get())
                m_Collection->RebuildGenealogy(*column, m_GroundLevel, true);
        return;
    }
    columns.clear();
    for (size_t i = 0; i < blocks.size(); ++i) columns.push_back(new CGameCtnZoneGenealogy);
    // Stands for the ground outside the map, as the column before the first one of each row.
    CGameCtnZoneGenealogy border;
    border.BaseHeight = m_GroundLevel;
    if (m_Collection->DefaultZoneVoidFrontier) border.AddZone(*m_Collection->DefaultZoneVoidFrontier);
    border.SetCurrentZone(m_Collection->DefaultZone.Get(), 0, kNorth);
    // Without a zone at the border there is no last zone to continue from, so the new columns stay
    // empty.
    if (!border.HasZones()) return;
    for (u32 z = 0; z < m_Size.z; ++z) {
        const CGameCtnZoneGenealogy* previous = &border;
        // Steps through one row by x: for z 3 and a Size.z of 10, the entries are 3, 13, 23 and so
        // on. Each column must be finished before the next one, which is derived from it.
        for (size_t i = z; i < blocks.size(); i += m_Size.z) {
            CGameCtnZoneGenealogy& column = *columns[i];
            const CGameCtnBlock* const block = blocks[i];
            // A column without a terrain block, or whose model has no zone, is treated as the
            // default zone at ground level.
            CGameCtnZone* const zone = block ? block->BlockInfo->ZoneLink.Get() : nullptr;
            if (zone)
                SetTerrainCellFromModel(column, *previous,
                                        { zone, GetZoneGroundHeight(*block->BlockInfo, s32(block->Coord.y)),
                                          block->Flags.MobilIndex, block->Dir });
            else
                SetTerrainCellFromModel(column, *previous, { m_Collection->DefaultZone.Get(), m_GroundLevel });
            previous = &column;
        }
    }
}
