// Pylons, which hold up the blocks in the air. They stand on the edges of the cells, at up to two places on each side.
// Two cells that share an edge also share the pylons on it.
#include "game/map/blocks/block_info_kinds.h"
#include "game/map/document/challenge.h"
#include "game/map/grid/map_grid.h"
#include "game/map/patterns.h"

#include <algorithm>

namespace {

constexpr u32 kPositions = 8;
constexpr s32 kMaxLevel = 255;

u32 GetSide(u32 position) { return position / 2; }
// returns which position of the neighbouring cell is the same place
u32 FacingPylonPosition(u32 position) { return position ^ 5; }

// Returns the type of a pylon's position, by which files order the pylons: 0 or 2 at the North and South sides of a
// cell, 1 or 3 at the others. The two positions on one side have different types.
u32 GetPylonType(u32 position)
{
    constexpr u32 kTypes[kPositions] = { 0, 2, 3, 1, 0, 2, 3, 1 };
    return kTypes[position];
}

// GetEdge returns what a piece of a frontier shows on a side: 0 for the parent's ground, 1 and 2 for transitions, 3 for
// a straight frontier, 4 for the child's ground, 5 for none of these.
constexpr u32 kParentEdge = 0;
u32 GetEdge(const CGameCtnBlock& frontier, u32 side)
{
    return Pattern3x3EdgeRowIndex(frontier.Flags.MobilIndex, frontier.Dir, side);
}

u32 GetFrontierMask(const CGameCtnBlock& terrain)
{
    const auto* const it = NodAs<CGameCtnZoneFrontier>(terrain.BlockInfo->ZoneLink.Get());
    if (!it) return 0;
    const bool inTransition = it->FrontierTransitionMiddle_AcceptPylons;
    const bool accepts[] = {
        it->FrontierParentBorder_AcceptPylons, inTransition, inTransition, it->FrontierStraightMiddle_AcceptPylons,
        it->FrontierChildBorder_AcceptPylons,  false
    };
    u32 mask = 0;
    for (u32 side = 0; side < 4; ++side)
        if (accepts[GetEdge(terrain, side)]) mask |= 3u << 2 * side;
    return mask;
}

// The positions for pylons under a road, as bits, by the road's shape: kCore for pylons with the placement RoadCore,
// kExterior for those with RoadExterior.
constexpr u8 kCore[] = { 0x33, 0x03, 0x0F, 0x33, 0x3F, 0xFF }, kExterior[] = { 0xFF, 0xFC, 0xF0, 0xCC, 0xCC, 0x00 };

void UpdateRoadMasks(const CGameCtnBlock& road, const CGameCtnBlockInfoPylon* groundPylon)
{
    const u32 shape = road.Flags.MobilIndex;
    for (const auto& unit : road.BlockUnits) {
        const CMwNodRef<CGameCtnBlockInfoPylon> own =
            road.Flags.IsGround ? nullptr : unit->BlockUnitModel->GetFirstPylon();
        const CGameCtnBlockInfoPylon* const pylon = own ? own.Get() : groundPylon;
        if (!pylon) continue;
        if (!road.Flags.IsGround) {
            const bool isCore = pylon->PylonPlacement == EPylonPlacement::RoadCore;
            const bool isKnown = isCore || pylon->PylonPlacement == EPylonPlacement::RoadExterior;
            unit->SetPlacePylons(isKnown && shape < std::size(kCore) ? (isCore ? kCore : kExterior)[shape]
                                                                     : unit->BlockUnitModel->PlacePylons);
        }
        u32 accepted = 0;
        if (pylon->PylonAmount == EPylonAmount::Eight) accepted = 0xFF;
        if (pylon->PylonAmount == EPylonAmount::Four && shape < std::size(kExterior)) accepted = kExterior[shape];
        unit->SetAcceptPylons(accepted);
    }
}

CGameCtnBlockInfoPylon* GetDefaultPylon(const CGameCtnZone* zone)
{
    const auto* const flat = NodAs<CGameCtnZoneFlat>(zone);
    return flat ? flat->BlockInfoPylon.Get() : nullptr;
}

} // namespace

CMapGrid::PylonColumnRef& CMapGrid::GetPylonSlot(u32 x, u32 z, u32 position)
{
    // Two neighbouring cells share the pylons on the edge between them. The pylons are stored for the cell with the
    // higher x or z: for positions 0 and 1, this is the next cell in z, for 6 and 7 the next one in x, for the others
    // the given cell.
    const u32 type = GetPylonType(position) ^ (position < kPositions / 2 ? 0 : 2);
    const bool isAlongX = type % 2 == 0;
    if (position < 2) ++z;
    if (position >= 6) ++x;
    return m_Pylons[type][x + size_t(z) * (isAlongX ? m_Size.x : m_Size.x + 1)];
}

// Returns the columns in the order in which files list their blocks.
std::vector<CMapGrid::PylonColumnRef> CMapGrid::GetPylonColumns() const
{
    std::vector<PylonColumnRef> columns;
    for (u32 type = 0; type < m_Pylons.size(); ++type)
        for (size_t edge = 0; edge < m_Pylons[type].size(); ++edge)
            for (const auto* const slots : { &m_Pylons[type], &m_Pylons[type ^ 2] })
                if (const PylonColumnRef& column = (*slots)[edge]; column && GetPylonType(column->Position) == type)
                    columns.push_back(column);
    return columns;
}

const CGameCtnPylonColumn* CMapGrid::GetPylonColumnAt(u32 x, u32 z, u32 position) const
{
    const bool isInside = IsInSize({ x, 0, z }) && position < kPositions;
    return isInside ? const_cast<CMapGrid*>(this)->GetPylonSlot(x, z, position).Get() : nullptr;
}

void CMapGrid::UpdatePylonMasks(const CGameCtnBlock& block) const
{
    if (block.IsKind(EBlockKind::Road)) UpdateRoadMasks(block, GetDefaultPylon(m_Collection->DefaultZone.Get()));
    if (!block.IsTerrain()) return;
    const u32 mask = block.IsKind(EBlockKind::Flat)       ? 0xFF
                     : block.IsKind(EBlockKind::Frontier) ? GetFrontierMask(block)
                                                          : 0;
    for (const auto& unit : block.BlockUnits) unit->AcceptPylons = mask;
}

void CMapGrid::UpdateBlockPylons(const CGameCtnBlock& block)
{
    const CPylonUpdateBatch later(*this);
    for (const auto& unit : block.BlockUnits)
        if (const GmNat3 cell = unit->GetAbsoluteCoord(); IsInSize(cell))
            m_PylonCellsToRebuild->emplace_back(cell.x, cell.z);
}

CMapGrid::CPylonUpdateBatch::CPylonUpdateBatch(CMapGrid& grid) : m_Grid(grid.m_PylonCellsToRebuild ? nullptr : &grid)
{
    if (m_Grid) grid.m_PylonCellsToRebuild.emplace();
}

CMapGrid::CPylonUpdateBatch::~CPylonUpdateBatch()
{
    if (!m_Grid) return;
    auto& cells = *m_Grid->m_PylonCellsToRebuild;
    std::ranges::sort(cells);
    const auto repeated = std::ranges::unique(cells);
    cells.erase(repeated.begin(), repeated.end());
    for (const auto& [x, z] : cells) m_Grid->RebuildPylonColumns(x, z);
    m_Grid->m_PylonCellsToRebuild.reset();
}

// The block unit in one of the two cells between which a pylon stands, and the pylon's position as this cell counts it.
struct CMapGrid::SPylonUnit {
    const CGameCtnBlockUnit* Unit;
    u32 Position;

    bool IsPlacing() const { return Unit && Unit->TestPlacePylon(Position); }
    CGameCtnBlockInfoPylon* GetPylon() const
    {
        const CGameCtnBlockUnitInfo* const model = Unit ? Unit->BlockUnitModel.Get() : nullptr;
        return model ? model->GetPylonForDir(GetSide(Position), Unit->Block->Dir).Get() : nullptr;
    }
    // Returns whether the pylon can pass this unit. The units of the block that the column carries need not accept
    // pylons.
    bool LetsPass(const CGameCtnBlockInfoPylon& pylon, const SPylonUnit& carried) const
    {
        if (!Unit) return true;
        const bool isCarried = carried.IsPlacing() && carried.Unit->Block == Unit->Block;
        if (!Unit->TestAcceptPylon(Position) && !isCarried) return false;
        const CGameCtnBlockInfoPylon* const own = IsPlacing() ? GetPylon() : nullptr;
        return !own || own == &pylon;
    }
};

namespace {

bool IsFrontier(const CGameCtnZone& zone) { return zone.IsKindOf(ClassIdOf<CGameCtnZoneFrontier>); }
bool IsTransition(const CGameCtnZone& zone) { return zone.IsKindOf(ClassIdOf<CGameCtnZoneTransition>); }

// Returns whether a pylon can stand between two cells with these zones.
bool CanStand(const CGameCtnBlockInfoPylon& pylon, u32 position, const CGameCtnZone& zone, const CGameCtnZone& beyond)
{
    if (pylon.PylonAmount == EPylonAmount::Four && position % 2 == 1) return false;
    if ((IsFrontier(zone) && IsFrontier(beyond)) || IsTransition(zone) || IsTransition(beyond)) return false;
    const auto isMadeFor = [&](const CGameCtnBlockInfoVariantGround* variant) {
        const CMwId id = variant->GetAutoTerrainZoneId();
        return id == zone.ZoneId || id == beyond.ZoneId;
    };
    return pylon.VariantBaseGround->BlockUnitInfos.size() == 1 &&
           std::ranges::any_of(pylon.GetVariantsGround(), isMadeFor);
}

} // namespace

s32 CMapGrid::GetPylonBottom(const CGameCtnZoneGenealogy& column, const CGameCtnBlock* terrain, u32 side) const
{
    if (column.IsCurrentTransition()) return column.TopHeight;
    const bool isAtParent = column.IsCurrentFrontier() && terrain && GetEdge(*terrain, side) == kParentEdge;
    return isAtParent ? column.BottomHeight : column.GetLastHeight();
}

// Returns the pylons for the highest block that wants one at this position and can have it. Null for none.
CMapGrid::PylonColumnRef CMapGrid::BuildPylonColumnOnCellGround(u32 x, u32 z, u32 position) const
{
    const CGameCtnZoneGenealogy* const column = GetTerrainCell({ x, 0, z });
    const CGameCtnZone* const zone = column ? column->CurrentZone : nullptr;
    if (!zone) return {};
    const s32 bottom = std::max(GetPylonBottom(*column, GetTerrainBlockAt(x, z), GetSide(position)), 0);
    const GmNat3 beyond = MoveBySide({ x, 0, z }, GetSide(position));
    const s32 height = s32(std::max(m_Columns.GetHeight(x, z), m_Columns.GetHeight(beyond.x, beyond.z)));
    const CGameCtnZone* const otherZone = IsInSize(beyond) ? GetZoneAt(beyond) : m_Collection->DefaultZone.Get();
    if (!otherZone) return {};
    const auto getUnits = [&](s32 y) {
        return std::array{ SPylonUnit{ GetBlockUnitAt({ x, u32(y), z }), position },
                           SPylonUnit{ GetBlockUnitAt({ beyond.x, u32(y), beyond.z }),
                                       FacingPylonPosition(position) } };
    };
    for (s32 y = height - 1; y > bottom; --y) {
        const auto carried = getUnits(y);
        if (!carried[0].IsPlacing() && !carried[1].IsPlacing()) continue;
        CGameCtnBlockInfoPylon* pylon = carried[carried[0].IsPlacing() ? 0 : 1].GetPylon();
        if (!pylon) pylon = GetDefaultPylon(zone);
        if (!pylon || !CanStand(*pylon, position, *zone, *otherZone)) continue;
        const s32 top = s32(std::min<s64>(s64(y) + pylon->BlockHeightOffset, kMaxLevel));
        bool isFree = top >= bottom;
        for (s32 level = bottom; isFree && level <= top; ++level) {
            const auto passed = getUnits(level);
            isFree = passed[0].LetsPass(*pylon, carried[0]) && passed[1].LetsPass(*pylon, carried[1]);
        }
        if (isFree) return new CGameCtnPylonColumn(*pylon, { x, u32(bottom), z }, position, u32(top - bottom + 1));
    }
    return {};
}

// Returns the highest level whose block wants pylons on a side; -1 for none.
s32 CMapGrid::GetCarriedLevel(u32 x, u32 z, u32 side) const
{
    s32 level = s32(m_Columns.GetHeight(x, z)) - 1;
    const auto isCarried = [&](const CGameCtnBlockUnit* unit) { return unit && unit->PlacePylons >> 2 * side & 3; };
    while (level >= 0 && !isCarried(GetBlockUnitAt({ x, u32(level), z }))) --level;
    return level;
}

// Finds the pylons at an edge between two cells, which are the same for both. The search starts from the cell that
// carries the higher block, so that its result does not depend on which of the two cells has changed.
CMapGrid::PylonColumnRef CMapGrid::BuildPylonColumn(u32 x, u32 z, u32 position) const
{
    const u32 side = GetSide(position);
    const GmNat3 beyond = MoveBySide({ x, 0, z }, side);
    const s32 own = GetCarriedLevel(x, z, side), other = GetCarriedLevel(beyond.x, beyond.z, OppositeSide(side));
    if (std::max(own, other) < 0) return {}; // no block wants pylons here, as almost everywhere
    return own > other || (own == other && position < kPositions / 2)
               ? BuildPylonColumnOnCellGround(x, z, position)
               : BuildPylonColumnOnCellGround(beyond.x, beyond.z, FacingPylonPosition(position));
}

void CMapGrid::RebuildPylonColumns(u32 x, u32 z)
{
    for (u32 position = 0; position < kPositions; ++position)
        if (const PylonColumnRef former = std::exchange(GetPylonSlot(x, z, position), {}))
            for (const auto& block : former->PylonBlocks) Scene.QueueBlockToRemove(block.Get());
    for (u32 position = 0; position < kPositions; ++position) {
        PylonColumnRef& column = GetPylonSlot(x, z, position);
        column = BuildPylonColumn(x, z, position);
        if (!column) continue;
        for (const auto& block : column->PylonBlocks) Scene.QueueBlockToAdd(block.Get());
    }
}
