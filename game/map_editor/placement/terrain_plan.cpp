// Plans how the ground that a block brings along is joined to the ground around it. Columns that get no ground from the
// block keep their zones, and only change their shape.
#include "game/map/blocks/block_info_kinds.h"
#include "game/map/document/challenge.h"
#include "game/map/patterns.h"
#include "game/map/terrain/genealogy_relations.h"
#include "game/map_editor/placement/placement.h"
#include "game/map_editor/placement/terrain.h"
#include "game/map_editor/placement/terrain_units.h"

#include <algorithm>

static EGenealogyRelation Compare(const CGameCtnZoneGenealogy& a, const CGameCtnZoneGenealogy& b)
{
    bool viaTails;
    return CompareGenealogiesEx(a, b, &viaTails);
}

bool IsEarlierGround(const CGameCtnZoneGenealogy& ground, const CGameCtnZoneGenealogy& than)
{
    const EGenealogyRelation relation = Compare(than, ground);
    return relation == EGenealogyRelation::ParentOfFirst || relation == EGenealogyRelation::AncestorOfFirst;
}

// The ground of a block's units.

GmNat3 GetTerrainUnitColumn(const SGroundPlacement& placed, const CGameCtnAutoTerrain& unit)
{
    const GmInt3 offset = RotateUnitOffset(unit.Offset, placed.Variant.Size, placed.Dir);
    return { placed.Coord.x + u32(offset.x), 0, placed.Coord.z + u32(offset.z) };
}

s32 FindTerrainUnitBaseZone(const CGameCtnAutoTerrain& unit, const SGroundPlacement& placed,
                            const CGameCtnZoneGenealogy& column)
{
    const s32 height = WrappingSum(s32(placed.Coord.y), placed.Variant.AutoTerrainHeightOffset);
    return FindLastGenealogyMatch(*unit.Genealogy, 0, column, s32(0u - u32(height)));
}

CMwNodRef<CGameCtnZoneGenealogy> GetBaseOfTerrainUnits(const CEditedMap& map, const SGroundPlacement& placed)
{
    const auto& units = placed.Variant.AutoTerrains;
    const CGameCtnZoneGenealogy* const column = GetGrid(map).GetTerrainCell(placed.Coord);
    if (placed.Coord.y == 0 || units.empty() || !column || !HasGround(*units[0])) return {};
    const s32 baseZoneIndex = FindTerrainUnitBaseZone(*units[0], placed, *column);
    if (baseZoneIndex < 0) return {};
    const CMwNodRef<CGameCtnZoneGenealogy> base = new CGameCtnZoneGenealogy;
    base->CopyZonesFrom(*column);
    while (s32(base->Zones.size()) > baseZoneIndex + 1) base->RemoveLastZone();
    return base;
}

CMwNodRef<CGameCtnZoneGenealogy> GetTerrainUnitTarget(const CGameCtnAutoTerrain& unit, const SGroundPlacement& placed,
                                                      const CGameCtnZoneGenealogy& base)
{
    const CMwNodRef<CGameCtnZoneGenealogy> target = new CGameCtnZoneGenealogy;
    const CGameCtnZoneGenealogy& own = *unit.Genealogy;
    target->CopyZonesFrom(base);
    for (size_t i = 1; i < own.Zones.size(); ++i) target->AddZone(*own.Zones[i]);
    target->SetCurrentZone(own.CurrentZone, own.CurrentIndex, AddCardinal(own.Dir % 4, placed.Dir));
    return target;
}

// Whether a block fits the ground, and on which level.

// Returns whether a clip of the block leads to the column of `unit`, and fits what is there: a block that connects to
// the clip, or an empty cell above or below the ground.
static bool IsClipSatisfied(const CMapGrid& grid, const SGroundPlacement& placed, const CGameCtnAutoTerrain& unit)
{
    using ERelationToGround = CGameCtnBlockInfoVariant::EGroundLevel;
    const auto [index, side] = placed.Variant.FindClipForAutoTerrain(unit);
    if (index == CGameCtnBlockInfoVariant::kNone) return false;
    const u32 worldSide = AddCardinal(side, placed.Dir);
    const GmNat3 beyond = MoveBySide(CMapGrid::GetUnitCell(placed.Variant, index, placed.Coord, placed.Dir), worldSide);
    if (const CGameCtnBlockUnit* const there = grid.GetBlockUnitAt(beyond)) {
        const CMapGrid::ClipRef clip = placed.Variant.BlockUnitInfos[index]->GetClip(side);
        return clip->IsCompatibleClip(there->GetClip(OppositeSide(worldSide)).Get());
    }
    const ERelationToGround level =
        placed.Variant.GetNeighbourGroundLevel(placed.Variant.BlockUnitInfos[index]->Offset, side);
    return level == ERelationToGround::kBelow || level == ERelationToGround::kAbove;
}

bool CheckTerrainZones(const CEditedMap& map, const SGroundPlacement& placed, CFastStringInt* message)
{
    const CMapGrid& grid = GetGrid(map);
    if (placed.Coord.y == 0) return false;
    for (const auto& unit : placed.Variant.AutoTerrains) {
        const CGameCtnZoneGenealogy* const column = grid.GetTerrainCell(GetTerrainUnitColumn(placed, *unit));
        if (!column) return Refuse(message, u"The block is out of the construction area.");
        if (column->IsCurrentTransition() && unit->Offset == GmInt3())
            return Refuse(message, u"Cannot replace transition block");
        if (!HasGround(*unit)) return false;
        const s32 baseZoneIndex = FindTerrainUnitBaseZone(*unit, placed, *column);
        if (baseZoneIndex != 0 && map.Challenge->Collection->IsGroundOnlyZone(unit->Genealogy->CurrentZone))
            return false;
        if (IsClipSatisfied(grid, placed, *unit)) continue;
        const bool isTop = baseZoneIndex + 1 == s32(column->Zones.size());
        if (baseZoneIndex < 0 || (isTop && !column->IsCurrentFlat()))
            return Refuse(message, u"This block cannot be placed on this terrain.");
    }
    return true;
}

u32 SnapGroundHeight(const CMapGrid& grid, const SGroundPlacement& placed, bool allTerrainUnits)
{
    const CGameCtnAutoTerrain* deepest = nullptr;
    s32 deepestHeight = 0, lowest = -1; // lowest: the lowest ground that the map has below the block
    for (const auto& unit : placed.Variant.AutoTerrains) {
        if (!unit->Genealogy || unit->Genealogy->ZoneHeights.empty()) return placed.Coord.y;
        if (!allTerrainUnits && !placed.Variant.IsAutoTerrainOverUnit(*unit)) continue;
        const GmNat3 column = GetTerrainUnitColumn(placed, *unit);
        const CGameCtnZoneGenealogy* const ground = grid.GetTerrainCell(column);
        if (ground && (lowest < 0 || ground->BottomHeight < lowest)) lowest = ground->BottomHeight;
        const s32 height = std::ranges::min(unit->Genealogy->ZoneHeights);
        if (!deepest || height < deepestHeight) {
            deepest = unit.Get();
            deepestHeight = height;
        }
    }
    if (!deepest) return placed.Coord.y;
    s32 level = WrappingSum(lowest, s32(0u - u32(placed.Variant.AutoTerrainHeightOffset)));
    const CGameCtnZoneGenealogy& own = *deepest->Genealogy;
    const bool isSunk =
        std::ranges::any_of(own.Zones, [](const CGameCtnZoneFrontier* zone) { return zone->GetHeightChange() < 0; });
    const CGameCtnZoneGenealogy* const column = grid.GetTerrainCell(placed.Coord);
    // The ground that the block brings along may go down, like a pond. The block then gets the level on which the first
    // zone of this ground is as high as the same zone in the map's ground at `placed.Coord`.
    if (isSunk && column)
        for (size_t step = column->Zones.size(); step-- > 0;)
            if (MatchGenealogyStep(own, 0, *column, u32(step), 0, true)) {
                level = WrappingSum(column->ZoneHeights[step],
                                    s32(0u - u32(own.ZoneHeights[0]) - u32(placed.Variant.AutoTerrainHeightOffset)));
                break;
            }
    return u32(std::max(level, 1));
}

// The plan.

namespace {

using GroundPoints = std::array<CGameCtnZoneGenealogy, 9>;

class CTerrainPlan {
public:
    CTerrainPlan(const CEditedMap& map) : m_Grid(GetGrid(map)), m_Collection(*map.Challenge->Collection)
    {
        m_Outside.BaseHeight = GetBaseHeight();
        if (m_Collection.DefaultZoneVoidFrontier) m_Outside.AddZone(*m_Collection.DefaultZoneVoidFrontier);
        m_Outside.SetCurrentZone(m_Collection.DefaultZone.Get(), 0, kNorth);
    }

    std::optional<TerrainTargets> Make(const SGroundPlacement& placed, const CGameCtnZoneGenealogy& base);

private:
    struct SUnit {
        GmNat3 Column;
        CMwNodRef<CGameCtnZoneGenealogy> Target;
        // False if the column does not lie below the block, and already has the zones that the block brings.
        // GrowTogether then merges the piece of ground that the block brings with the one on the map.
        bool IsChanged;
    };
    s32 GetBaseHeight() const
    {
        const CGameCtnZoneGenealogy* const column = m_Grid.GetTerrainCell({});
        return column ? column->BaseHeight : 0;
    }
    const CGameCtnZoneGenealogy& GetGround(const GmNat3& column) const
    {
        const auto target = m_Targets.find({ column.x, column.z });
        if (target != m_Targets.end()) return *target->second;
        const CGameCtnZoneGenealogy* const ground = m_Grid.GetTerrainCell(column);
        return ground ? *ground : m_Outside;
    }
    bool CollectUnits(const SGroundPlacement& placed, const CGameCtnZoneGenealogy& base,
                      std::vector<SUnit>& units) const;
    bool GrowTogether(const SUnit& unit, const std::vector<SUnit>& units) const;
    bool ShapeNeighbour(const GmNat3& column);
    bool FitsNeighbours(const GmNat3& column) const;

    const CMapGrid& m_Grid;
    const CGameCtnCollection& m_Collection;
    CGameCtnZoneGenealogy m_Outside; // the zones of each column outside the map
    TerrainTargets m_Targets;
};

// Chooses which piece of ground the column shows, such as an edge or a corner. `pattern` tells which neighbours have
// the same ground. Returns false if there is no such piece, or if the column would be a border between the void and
// other ground.
bool ShowPiece(CGameCtnZoneGenealogy& column, const Pattern3x3& pattern)
{
    CGameCtnZoneFrontier* const top = column.GetLastZone();
    const SPatternMatch piece = Pattern3x3FindExact(pattern);
    if (!top || piece.Index > kFullPattern || (top->IsLargeZone && !IsLargeZonePattern(piece.Index))) return false;
    if (piece.Index == kFullPattern)
        column.SetCurrentZone(top->ChildZone.Get(), 0, kNorth);
    else
        column.SetCurrentZone(top, piece.Index, piece.Turns);
    return piece.Index == kFullPattern || !top->IsFromVoid();
}

Pattern3x3 GetPattern(const CGameCtnZoneGenealogy& column)
{
    return column.IsCurrentFrontier() ? Pattern3x3GetRotated(column.CurrentIndex, column.Dir % 4)
                                      : Pattern3x3Get(kFullPattern);
}

bool CTerrainPlan::CollectUnits(const SGroundPlacement& placed, const CGameCtnZoneGenealogy& base,
                                std::vector<SUnit>& units) const
{
    for (const auto& unit : placed.Variant.AutoTerrains) {
        const GmNat3 column = GetTerrainUnitColumn(placed, *unit);
        const CGameCtnZoneGenealogy* const now = m_Grid.GetTerrainCell(column);
        if (!now || !HasGround(*unit)) continue;
        if (base.Zones.size() > 1 && m_Collection.IsGroundOnlyZone(unit->Genealogy->CurrentZone)) return false;
        const CMwNodRef<CGameCtnZoneGenealogy> target = GetTerrainUnitTarget(*unit, placed, base);
        const bool isBelowBlock = placed.Variant.IsAutoTerrainOverUnit(*unit);
        const bool hasClip = placed.Variant.FindClipForAutoTerrain(*unit).Unit != CGameCtnBlockInfoVariant::kNone;
        if (!isBelowBlock && !hasClip && IsEarlierGround(*target, *now)) continue;
        units.push_back({ column, target, isBelowBlock || !HasSameZones(*now, *target) });
    }
    return true;
}

// Merges the piece of terrain that stands in a column with the one that the block brings. On the sides where other
// units of the block lie, only the piece of the block counts.
bool CTerrainPlan::GrowTogether(const SUnit& unit, const std::vector<SUnit>& units) const
{
    Pattern3x3 now = GetPattern(*m_Grid.GetTerrainCell(unit.Column)), wanted = GetPattern(*unit.Target);
    for (u32 way = 0; way < 8; ++way) {
        if (!std::ranges::count(units, MoveByEightWay(unit.Column, way), &SUnit::Column)) continue;
        Pattern3x3SetSlot(now, way, 0);
        if (!IsCardinalEightWay(way)) continue;
        Pattern3x3SetSlot(now, NextEightWay(way), 0);
        Pattern3x3SetSlot(now, PrevEightWay(way), 0);
    }
    Pattern3x3Merge(wanted, now);
    return ShowPiece(*unit.Target, wanted);
}

// Chooses the piece of ground for a column that keeps its zones. The piece has to fit what the neighbours have on their
// sides.
bool CTerrainPlan::ShapeNeighbour(const GmNat3& column)
{
    CGameCtnZoneGenealogy& target = *m_Targets.at({ column.x, column.z });
    if (target.IsCurrentTransition()) return true;
    Pattern3x3 pattern = Pattern3x3Get(kFullPattern);
    for (u32 way = 0; way < 8; ++way) {
        CGameCtnZoneGenealogy facing;
        m_Collection.GetNeighbourGenealogy(GetGround(MoveByEightWay(column, way)), OppositeEightWay(way), facing);
        const EGenealogyRelation relation = Compare(target, facing);
        if (relation == EGenealogyRelation::ParentOfFirst)
            Pattern3x3SetSlot(pattern, way, 0);
        else if (relation != EGenealogyRelation::Same)
            return false;
    }
    return ShowPiece(target, pattern);
}

// Returns whether a column agrees with its neighbours in all points that they share. Transitions are not checked.
bool CTerrainPlan::FitsNeighbours(const GmNat3& column) const
{
    const CGameCtnZoneGenealogy& ground = GetGround(column);
    if (ground.IsCurrentTransition()) return true;
    GroundPoints own;
    m_Collection.GetNeighbourGenealogies(ground, own);
    for (u32 way = 0; way < 8; ++way) {
        const CGameCtnZoneGenealogy& neighbour = GetGround(MoveByEightWay(column, way));
        if (neighbour.IsCurrentTransition()) continue;
        const auto agrees = [&](u32 slot, u32 facing) {
            CGameCtnZoneGenealogy there;
            m_Collection.GetNeighbourGenealogy(neighbour, facing, there);
            return Compare(own[slot], there) == EGenealogyRelation::Same;
        };
        const u32 opposite = OppositeEightWay(way);
        if (!agrees(way, opposite)) return false;
        if (IsCardinalEightWay(way) &&
            !(agrees(PrevEightWay(way), NextEightWay(opposite)) && agrees(NextEightWay(way), PrevEightWay(opposite))))
            return false;
    }
    return true;
}

std::optional<TerrainTargets> CTerrainPlan::Make(const SGroundPlacement& placed, const CGameCtnZoneGenealogy& base)
{
    std::vector<SUnit> units;
    if (!CollectUnits(placed, base, units)) return {};
    for (const SUnit& unit : units)
        if (!unit.IsChanged && !GrowTogether(unit, units)) return {};
    for (const auto& [column, target, isChanged] : units) m_Targets[{ column.x, column.z }] = target;
    std::vector<GmNat3> neighbours;
    for (const SUnit& unit : units)
        for (u32 way = 0; way < 8; ++way) {
            const GmNat3 column = MoveByEightWay(unit.Column, way);
            const CGameCtnZoneGenealogy* const now = m_Grid.GetTerrainCell(column);
            if (!now || m_Targets.contains({ column.x, column.z })) continue;
            (m_Targets[{ column.x, column.z }] = new CGameCtnZoneGenealogy)->CopyFrom(*now);
            neighbours.push_back(column);
        }
    std::ranges::sort(neighbours, {}, [](const GmNat3& column) { return std::pair(column.x, column.z); });
    const bool fits = std::ranges::all_of(neighbours, [&](const GmNat3& column) { return ShapeNeighbour(column); }) &&
                      std::ranges::all_of(neighbours, [&](const GmNat3& column) { return FitsNeighbours(column); });
    if (!fits) return {};
    return std::move(m_Targets);
}

} // namespace

std::optional<TerrainTargets> ComputeTerrainTargetsForBlock(const CEditedMap& map, const SGroundPlacement& placed)
{
    const CMwNodRef<CGameCtnZoneGenealogy> base = GetBaseOfTerrainUnits(map, placed);
    if (!base) return {};
    return CTerrainPlan(map).Make(placed, *base);
}

bool CheckTerrainNoDestruction(const CEditedMap& map, const SGroundPlacement& placed, CFastStringInt* message)
{
    const CMapGrid& grid = GetGrid(map);
    if (SnapGroundHeight(grid, placed, false) != placed.Coord.y) return false;
    const auto targets = ComputeTerrainTargetsForBlock(map, placed);
    if (!targets) return Refuse(message, u"This block cannot be placed on this terrain.");
    const CMapGrid::SPlacedVariant block{ placed.Variant, placed.Coord, placed.Dir };
    for (const auto& [column, target] : *targets)
        if (grid.IsTerrainChangeBlocked(column.first, column.second, *target, &block))
            return Refuse(message, u"The block would destroy other blocks.");
    return true;
}
