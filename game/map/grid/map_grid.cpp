/*
 * Places and removes the blocks of a map and answers which block stands in a cell or near a point
 * of the world. A new block goes onto the map's list, its units into the cells of m_Columns, and
 * the block into a scene queue; removal undoes this. Ground is recorded twice, in its cells and as
 * the ground of its column, so it can be found again while another block covers it. The order of
 * steps matters: units must exist before they are entered, and they must leave their cells before
 * the ground below is restored.
 */
#include "game/map/grid/map_grid.h"

#include "core/gm/gm_random.h"
#include "game/map/blocks/block_info_kinds.h"
#include "game/map/decoration/decoration.h"
#include "game/map/document/challenge.h"
#include "scene/objects/mobil.h"

#include <algorithm>
#include <bitset>

// A size or height that is not positive leaves the default of SCellGeometry in place. The floor is
// computed last because it uses the height chosen just before: with a SquareHeight of 8 and a
// BaseHeight of 8, GridFloorY becomes -8 * 9 = -72.
static SCellGeometry MakeCellGeometry(const CGameCtnCollection& collection, const CGameCtnDecorationSize& size)
{
    SCellGeometry cells;
    if (collection.SquareSize > 0) cells.SquareSize = collection.SquareSize;
    if (collection.SquareHeight > 0) cells.SquareHeight = collection.SquareHeight;
    if (size.OffsetBlockY) cells.GridFloorY = -cells.SquareHeight * (float(size.BaseHeight) + 1);
    return cells;
}

CMapGrid::CMapGrid(CGameCtnChallenge& map)
    : m_Map(map), m_Collection(map.Collection), m_Size(map.Size),
      m_GroundLevel(s32(map.Decoration->DecoSize->BaseHeight) + 1),
      m_CellGeometry(MakeCellGeometry(*m_Collection, *map.Decoration->DecoSize)), m_Columns(m_Size), m_FreeClips(m_Size)
{
    // The entries belong to the borders between cells, and a row of n cells has n + 1 borders. On
    // a map of 32 x 32 columns, each of the four arrays gets 33 * 32 = 1056 entries.
    for (u32 type = 0; type < m_Pylons.size(); ++type)
        m_Pylons[type].resize(type % 2 ? size_t(m_Size.x + 1) * m_Size.z : size_t(m_Size.x) * (m_Size.z + 1));
    // This global is shared by all grids, so it holds the geometry of the grid constructed last.
    g_CellGeometry = m_CellGeometry;
}

// Clears the pointers from the map's ground to the zones of the collection, because the collection may be destroyed
// before the ground. The ground keeps the ids of the zones.
CMapGrid::~CMapGrid()
{
    for (const auto& column : m_Map.TerrainCells)
        if (column) column->ClearZones();
}

CGameCtnBlock* CMapGrid::CreateBlock(CGameCtnBlockInfo& model, CGameCtnBlock::SPlace place, CGameCtnBlockSkin* skin)
{
    constexpr u32 kDecalIntensity = 1;
    // The pieces 4 and 13 of a frontier look the same in all four directions, and 2 and 11 in two opposite ones.
    // Chooses one of these directions at random.
    if (model.GetKind() == EBlockKind::Frontier) {
        const u32 piece = place.MobilIndex;
        if (piece == 4 || piece == 13) place.Dir = u32(GmRandInt(0, 3));
        // Adding 0 or 2 keeps the axis of the piece: direction 1 stays 1 or becomes 3.
        if (piece == 2 || piece == 11) place.Dir += u32(GmRandInt(0, 1)) * 2;
    }
    const CMwNodRef<CGameCtnBlock> block = new CGameCtnBlock(model, place, skin);
    if (block->IsClip()) block->Flags.Editable = true;
    block->AppliedTerrainModifierId = FindTerrainModifierId(*block);
    m_Map.Blocks.push_back(block);
    if (!AddBlock(*block)) {
        // Undoes the push above. This relies on AddBlock leaving the map's list alone, so that the
        // refused block is still the last entry.
        m_Map.Blocks.pop_back();
        return nullptr;
    }
    UpdateTerrainModifiersBelow(*block);
    if (block->Flags.MobilVariantIndex == kAnyMobilVariant) {
        // The Mobil variant must be set before the decal is chosen, because the decal exclusions
        // count just those neighbours that have the same Mobil variant as this block. A block
        // placed with a definite variant skips both choices.
        block->SetMobilVariantIndex(block->PickMobilVariant(GetNeighbourVariantExclusions(*block, true)));
        block->SetDecal(m_Collection->GetDecalsTypeId(0), kDecalIntensity,
                        GetNeighbourVariantExclusions(*block, false));
    }
    Scene.QueueBlockToAdd(block.Get());
    return block.Get();
}

static bool StandsOnGround(const CGameCtnBlock& block) { return block.Flags.IsGround && !block.IsTerrain(); }

bool CMapGrid::AddBlock(CGameCtnBlock& block, EUpdates updates)
{
    // Refuses the block before the grid is touched. A block that already has units is refused too,
    // so the same block cannot be entered twice this way.
    if (!CreateBlockUnits(block)) return false;
    EnterUnits(block);
    if (StandsOnGround(block)) CoverTerrain(block);
    if (updates == EUpdates::None) return true;
    UpdatePylonMasks(block);
    UpdateBlockPylons(block);
    if (block.IsClip()) GiveClipsToClipBlock(block);
    return true;
}

bool CMapGrid::RemoveFromGridAndScene(CGameCtnBlock* block)
{
    // Runs even if the block turns out to be null or without a model, so a failed removal also
    // ends the hiding.
    ShowHiddenBlocks();
    if (!block || !block->BlockInfo) return false;
    // The unit is passed along with its cell because several blocks may share a cell, and the
    // others must stay.
    for (const auto& unit : block->BlockUnits) m_Columns.ClearGridEntry(unit->GetAbsoluteCoord(), *unit);
    // Must follow the clearing above: EnterUnits leaves ground out of cells where another block is
    // still entered, and would take the removed block for such a one.
    UncoverTerrain(*block);
    UpdateTerrainModifiersBelow(*block);
    Scene.QueueBlockToRemove(block);
    UpdateBlockPylons(*block);
    // The column may already name a newer ground block, which must not be lost when the old one
    // goes.
    if (GetTerrainBlockAt(block->Coord.x, block->Coord.z) == block)
        m_Columns.SetTerrain(block->Coord.x, block->Coord.z, nullptr);
    return true;
}

bool CMapGrid::RemoveBlock(CGameCtnBlock* block)
{
    // Keeps the block alive to the end of the function, as the map's list may hold the last other
    // reference.
    const CMwNodRef<CGameCtnBlock> held = block;
    if ((m_RemovedBlocks && m_RemovedBlocks->contains(block)) || !RemoveFromGridAndScene(block)) return false;
    // The set holds plain pointers. The map's list, which is not shortened during a batch, keeps
    // its blocks alive meanwhile.
    if (m_RemovedBlocks) return m_RemovedBlocks->insert(block).second;
    // Searches from the end, because most blocks that are removed are new.
    const auto found = std::ranges::find(m_Map.Blocks.rbegin(), m_Map.Blocks.rend(), held);
    // The base of a reverse iterator lies one past its element: for a block at index 3, base()
    // points to index 4, hence the - 1. A block that is not on the list counts as removed all the
    // same.
    if (found != m_Map.Blocks.rend()) m_Map.Blocks.erase(found.base() - 1);
    return true;
}

void CMapGrid::RemoveBlocks(std::span<CGameCtnBlock* const> blocks)
{
    const CBlockRemovalBatch removals(*this);
    for (CGameCtnBlock* const block : blocks) RemoveBlock(block);
}

// An inner batch gets a null m_Grid and leaves the work to the outermost one. m_Grid must be set
// before the set is created in the body, since it tests whether a set exists.
CMapGrid::CBlockRemovalBatch::CBlockRemovalBatch(CMapGrid& grid)
    : m_Pylons(grid), m_Grid(grid.m_RemovedBlocks ? nullptr : &grid)
{
    if (m_Grid) grid.m_RemovedBlocks.emplace();
}

// The body shortens the list in one pass. m_Pylons is destroyed after the body, so its pylon
// update comes when the removed blocks have left the list.
CMapGrid::CBlockRemovalBatch::~CBlockRemovalBatch()
{
    if (!m_Grid) return;
    const auto& removed = *m_Grid->m_RemovedBlocks;
    // Each removed block sets a mark, which is chosen by its address. A block whose mark is not set was not removed,
    // and needs no search in `removed`, which takes longer.
    std::bitset<1024> marks;
    // Dividing by 16 drops the low address bits, which hardly differ between allocated objects.
    // Address 0x5230 gives 1315, and 1315 % 1024 is mark 291. Blocks whose addresses are 16384
    // bytes apart share a mark, so a set mark still needs the search in `removed`.
    const auto getMark = [&](const CGameCtnBlock* block) { return uintptr_t(block) / 16 % marks.size(); };
    for (const CGameCtnBlock* const block : removed) marks.set(getMark(block));
    std::erase_if(m_Grid->m_Map.Blocks,
                  [&](const auto& block) { return marks[getMark(block.Get())] && removed.contains(block.Get()); });
    m_Grid->m_RemovedBlocks.reset();
}

// A block without a variant has no units to test and therefore fits.
bool CMapGrid::FitsOnMap(const CGameCtnBlock& block) const
{
    const CGameCtnBlockInfoVariant* const variant = block.GetVariant();
    for (u32 i = 0; variant && i < variant->BlockUnitInfos.size(); ++i)
        if (!IsInSize(GetUnitCell(*variant, i, block.Coord, block.Dir))) return false;
    return true;
}

bool CMapGrid::CreateBlockUnits(CGameCtnBlock& block) const
{
    // All cells are tested before the first unit is made, so a refused block keeps its empty list
    // of units.
    if (!block.BlockUnits.empty() || !block.BlockInfo || !FitsOnMap(block)) return false;
    const CGameCtnBlockInfoVariant* const variant = block.GetVariant();
    for (u32 i = 0; variant && i < variant->BlockUnitInfos.size(); ++i)
        block.BlockUnits.push_back(
            new CGameCtnBlockUnit(block, *variant->BlockUnitInfos[i], GetUnitCell(*variant, i, {}, block.Dir)));
    return true;
}

// Enters the units of a block into the grid. If the block is ground, leaves out the cells where other blocks stand.
void CMapGrid::EnterUnits(CGameCtnBlock& block)
{
    const bool isTerrain = block.IsTerrain();
    for (const auto& unit : block.BlockUnits) {
        const GmNat3 cell = unit->GetAbsoluteCoord();
        const CGameCtnBlock* const other = isTerrain ? GetBlockAt(cell) : nullptr;
        // Ground may replace ground, but a block standing in the cell keeps its entry.
        if (!other || other->IsTerrain()) m_Columns.SetGridEntry(cell, *unit);
    }
    if (!isTerrain || block.BlockUnits.empty()) return;
    // Done even if the cell itself went to another block, so that covered ground can still be
    // found through its column.
    m_Columns.SetTerrain(block.Coord.x, block.Coord.z, block.BlockUnits[0].Get());
    const CGameCtnBlock* const standing = GetBlockAt(block.Coord);
    // If the ground entered its own cell, `standing` is the ground itself, for which
    // StandsOnGround is false, and the mark is cleared.
    block.IsCovered = standing && StandsOnGround(*standing);
}

void CMapGrid::CoverTerrain(const CGameCtnBlock& block)
{
    for (const auto& unit : block.BlockUnits) {
        const GmNat3 cell = unit->GetAbsoluteCoord();
        CGameCtnBlock* const terrain = GetTerrainBlockAt(cell.x, cell.z);
        // A block covers ground on its own level alone: a unit at level 10 leaves ground at level
        // 9 visible.
        if (!terrain || terrain->Coord.y != cell.y) continue;
        Scene.QueueBlockToRemove(terrain);
        terrain->IsCovered = true;
    }
}

// Shows the ground again where a block was removed.
void CMapGrid::UncoverTerrain(const CGameCtnBlock& block)
{
    for (const auto& unit : block.BlockUnits) {
        const GmNat3 cell = unit->GetAbsoluteCoord();
        CGameCtnBlock* const terrain = GetTerrainBlockAt(cell.x, cell.z);
        // When ground itself is removed, its column still names it here, because
        // RemoveFromGridAndScene clears that entry last. Without the second test, the block would
        // be entered and shown again.
        if (!terrain || terrain == &block) continue;
        EnterUnits(*terrain);
        Scene.QueueBlockToAdd(terrain);
    }
}

CGameCtnBlockUnitInfo* CMapGrid::GetBlockUnitInfoAt(const GmNat3& cell) const
{
    const CGameCtnBlockUnit* const unit = GetBlockUnitAt(cell);
    return unit ? unit->BlockUnitModel.Get() : nullptr;
}

CGameCtnBlock* CMapGrid::GetBlockAt(const GmNat3& cell) const
{
    const CGameCtnBlockUnit* const unit = GetBlockUnitAt(cell);
    return unit ? unit->Block : nullptr;
}

bool CMapGrid::HasBlock(const CGameCtnBlock& block) const
{
    // Covered ground may be missing from its cells, so the column is asked instead.
    if (block.IsTerrain()) return GetTerrainBlockAt(block.Coord.x, block.Coord.z) == &block;
    return !block.BlockUnits.empty() &&
           m_Columns.HasUnit(block.BlockUnits[0]->GetAbsoluteCoord(), *block.BlockUnits[0]);
}

CGameCtnBlockUnit* CMapGrid::GetBlockUnitAbove(const GmNat3& cell) const
{
    if (!IsInSize(cell)) return nullptr;
    // The size test above must come first, because the height is looked up by column.
    for (u32 y = cell.y + 1; y < m_Columns.GetHeight(cell.x, cell.z); ++y)
        if (CGameCtnBlockUnit* const unit = GetBlockUnitAt({ cell.x, y, cell.z })) return unit;
    return nullptr;
}

GmNat3 CMapGrid::GetUnitCell(const CGameCtnBlockInfoVariant& variant, u32 unit, const GmNat3& coord, u32 dir)
{
    const GmInt3 offset = variant.GetRotatedUnitOffset(unit, dir);
    // Works for negative offsets through unsigned wrapping: -1 becomes 4294967295, and 5 plus that
    // gives 4. From 0 the result is 4294967295, which lies beyond the map.
    return { coord.x + u32(offset.x), coord.y + u32(offset.y), coord.z + u32(offset.z) };
}

std::vector<u32> CMapGrid::GetNeighbourVariantExclusions(const CGameCtnBlock& block, bool ofMobilsNotDecals) const
{
    std::vector<u32> exclusions;
    for (u32 side = 0; side <= kDown; ++side) {
        const GmNat3 cell = MoveBySide(block.Coord, side);
        // Ground is compared by column, so neighbouring ground counts at whatever level it lies
        // and even if it is covered.
        const CGameCtnBlock* const other = block.IsTerrain() ? GetTerrainBlockAt(cell.x, cell.z) : GetBlockAt(cell);
        const auto getShape = [](const CGameCtnBlock& it) {
            return std::tuple(it.Identifier.Id.Value, it.Identifier.Collection.Value, bool(it.Flags.IsGround),
                              u32(it.Flags.MobilIndex));
        };
        if (!other || getShape(*other) != getShape(block)) continue;
        if (!ofMobilsNotDecals && other->Flags.MobilVariantIndex != block.Flags.MobilVariantIndex) continue;
        const u32 variant = ofMobilsNotDecals ? other->Flags.MobilVariantIndex : other->DecalIndex;
        // Keeps each value once: neighbours with variants 2, 5 and 2 give { 2, 5 }.
        if (std::ranges::find(exclusions, variant) == exclusions.end()) exclusions.push_back(variant);
    }
    return exclusions;
}

std::vector<GmNat3> CMapGrid::WorldToCoordCandidates(const GmVec3& position) const
{
    constexpr float kMargin = 0.02f;
    std::vector<GmNat3> cells;
    m_CellGeometry.CellsTouched(position, cells, m_Size, kMargin);
    return cells;
}

GmVec3 CMapGrid::CoordToWorldCorner(const GmNat3& cell) const
{
    // The cast to s32 turns a coordinate that wrapped below zero back into a negative one:
    // 4294967295 becomes -1, one cell before the origin.
    return { m_CellGeometry.SquareSize * float(s32(cell.x)), m_CellGeometry.SquareHeight * float(s32(cell.y)),
             m_CellGeometry.SquareSize * float(s32(cell.z)) };
}

GmIso4 CMapGrid::GetCoordLocation(const GmNat3& cell, u32 dir) const
{
    GmIso4 location;
    // The remainder accepts directions above 3: 5 turns like 1.
    location.SetRotYQuarterTurns(RotationIndex(dir % 4));
    location.Transl = CoordToWorld(cell);
    return location;
}

CGameCtnBlockUnit* CMapGrid::GetBlockUnitAtWorldPos(const GmVec3& position) const
{
    const auto isOther = [](const CGameCtnBlockUnit* unit) { return unit && !unit->Block->IsTerrain(); };
    const GmNat3 cell = WorldToCoord(position);
    CGameCtnBlockUnit* found = GetBlockUnitAt(cell);
    if (isOther(found)) return found;
    // CoordToWorld gives the middle of the cell's floor, so half the height is added to reach the
    // middle of its volume.
    const GmVec3 fromMiddle = position - CoordToWorld(cell) - GmVec3{ 0, m_CellGeometry.SquareHeight / 2, 0 };
    const float side = m_CellGeometry.SquareSize / 4, height = m_CellGeometry.SquareHeight / 4;
    // The entries follow the numbering of the sides in MoveBySide. With a SquareSize of 32, `side`
    // is 8: a point 10 from the middle towards +z is near side 0, one 5 away is near no side.
    const bool isNear[] = { fromMiddle.z > side, -fromMiddle.x > side,  -fromMiddle.z > side,
                            fromMiddle.x > side, fromMiddle.y > height, -fromMiddle.y > height };
    for (u32 i = 0; i <= kDown; ++i) {
        const GmNat3 neighbour = MoveBySide(cell, i);
        // Neighbours on level 0 are passed over.
        CGameCtnBlockUnit* const unit = isNear[i] && neighbour.y != 0 ? GetBlockUnitAt(neighbour) : nullptr;
        if (isOther(unit)) return unit;
        // Ground is a fallback: that of the cell itself comes first, then that of the first near
        // side, while the search for another block goes on.
        if (!found) found = unit;
    }
    return found;
}

std::optional<CMapGrid::SCoordWithOffset> CMapGrid::GetCoordAtWorldPos(const GmVec3& position) const
{
    const CGameCtnBlockUnit* const unit = GetBlockUnitAtWorldPos(position);
    if (!unit) return {};
    const GmNat3 cell = unit->GetAbsoluteCoord();
    // The offset starts at the cell of the unit found, which may be a neighbour of the cell
    // containing the position.
    return SCoordWithOffset{ cell, position - CoordToWorld(cell) };
}

CGameCtnBlock* CMapGrid::GetBlockAtWorldPos(const GmVec3& position) const
{
    const GmNat3 cell = WorldToCoord(position);
    CGameCtnBlock* found = GetBlockAt(cell);
    const auto isGround = [](const CGameCtnBlock* block) { return !block || block->IsTerrain(); };
    // Looks below from the lower half of the cell: with a SquareHeight of 8 and cell level 9,
    // below 8 * 9.5 = 76.
    if (isGround(found) && position.y < m_CellGeometry.SquareHeight * (float(cell.y) + 0.5f)) {
        CGameCtnBlock* const below = GetBlockAt(MoveBySide(cell, kDown));
        // Ground below is taken if the cell is empty, but does not replace ground already found.
        if (below && !(below->IsTerrain() && found)) found = below;
    }
    if (!isGround(found)) return found;
    CGameCtnBlock* const above = GetBlockAt(MoveBySide(cell, kUp));
    // The cell above is tried from either half. Its ground counts just if nothing was found so
    // far.
    return above && (!above->IsTerrain() || !found) ? above : found;
}

void CMapGrid::HideBlocksUnderVariant(const CGameCtnBlockInfo& model, u32 groundVariantIndex, const GmNat3& cell,
                                      u32 dir)
{
    const CGameCtnBlockInfoVariantGround* const variant = model.GetVariantGround(groundVariantIndex);
    if (!variant || variant->ShouldPlaceAutoTerrain(groundVariantIndex == 0)) return;
    for (u32 i = 0; i < variant->BlockUnitInfos.size(); ++i) {
        const GmNat3 unitCell = GetUnitCell(*variant, i, cell, dir);
        CGameCtnBlock* block = GetTerrainBlockAt(unitCell.x, unitCell.z);
        if (!block || block->Coord != unitCell) continue;
        // The column still names covered ground, but what is visible there is the block on top.
        if (block->IsCovered) block = GetBlockAt(unitCell);
        // A block with several units can be met in several cells; the count keeps it from being
        // listed twice.
        if (!block || block->IsKind(EBlockKind::Road) || std::ranges::count(m_HiddenBlocks, CMwNodRef(block))) continue;
        if (!block->Mobil && !block->IsKind(EBlockKind::Clip)) continue;
        block->SetMobilsVisible(false);
        m_HiddenBlocks.emplace_back(block);
    }
}

void CMapGrid::ShowHiddenBlocks()
{
    // The list is emptied before the first block is shown, and the old list lives until the loop
    // ends.
    for (const auto& block : std::exchange(m_HiddenBlocks, {})) block->SetMobilsVisible(true);
}
