/*
 * Works out how the cells of a block variant lie relative to the ground, and looks after the
 * terrains that a ground variant brings along. For a ground variant, the terrain in the column of
 * a unit decides, and its height alone counts where no terrain with zones is found. An air variant
 * goes by the Underground flag of the unit instead. Terrain lookups pass through m_TerrainFinder,
 * which keeps sorted places and must be reset when terrains move or are replaced. Both copy
 * methods end with UpdateDerived, after the lists are complete.
 */
#include "core/chunk_rows.h"
#include "game/map/blocks/block_info_variant.h"
#include "game/map/document/live_nods.h"

#include <algorithm>

using ERelationToGround = CGameCtnBlockInfoVariant::EGroundLevel;

void CGameCtnBlockInfoVariantGround::ArchiveAutoTerrains(CClassicArchive& archive)
{
    // Nulls must not stay in this list, because the methods below read the fields of a terrain
    // without a null test.
    DoNodListWithoutNulls(archive, AutoTerrains);
    DoFields(archive, AutoTerrainHeightOffset);
}

void CGameCtnBlockInfoVariantGround::ClearUnits()
{
    ClearAutoTerrains();
    CGameCtnBlockInfoVariant::ClearUnits();
}

void CGameCtnBlockInfoVariantGround::ClearAutoTerrains()
{
    AutoTerrains.clear();
    // The finder sorts again only when the length of the list differs. Without this reset,
    // replacing three terrains by three others would leave the old columns in use.
    m_TerrainFinder.Reset();
    AutoTerrainWithFrontiers = false;
}

ERelationToGround CGameCtnBlockInfoVariantGround::GetGroundLevelAt(const GmInt3& offset) const
{
    const CGameCtnAutoTerrain* const terrain = FindAutoTerrainAt(offset.x, offset.z);
    const CGameCtnZoneGenealogy* const genealogy = terrain ? terrain->Genealogy.Get() : nullptr;
    // Without zones, the ground is at height 0: a unit at y 0 is on it, at -1 below and at 1
    // above.
    if (!genealogy || genealogy->Zones.empty()) return offset.y == 0 ? kOnGround : offset.y < 0 ? kBelow : kAbove;
    // The cast takes over the bare number, so EGroundLevel and the result of HeightRelation must
    // keep matching values.
    return EGroundLevel(HeightRelation(genealogy->DescribeGround(AutoTerrainHeightOffset), offset.y));
}

ERelationToGround CGameCtnBlockInfoVariantGround::GetUnitGroundLevel(u32 index) const
{
    const CGameCtnBlockUnitInfo* const unit = GetUnit(index);
    if (!unit) return kUndefined;
    return GetGroundLevelAt({ s32(unit->Offset.x), s32(unit->Offset.y), s32(unit->Offset.z) });
}

bool CGameCtnBlockInfoVariantGround::HasGroundLevelUnitAt(u32 x, u32 z) const
{
    return std::ranges::any_of(FindColumn(x, z),
                               [&](const auto& place) { return GetUnitGroundLevel(place.Index) == kOnGround; });
}

bool CGameCtnBlockInfoVariantGround::IsPartUnderground() const
{
    return std::ranges::any_of(BlockUnitInfos, [](const auto& unit) { return unit->Underground; });
}

bool CGameCtnBlockInfoVariantGround::HasMixedUnderground() const
{
    // True needs at least one unit underground and one that is not. A variant without units gives
    // false, because any_of finds nothing in an empty list.
    return IsPartUnderground() &&
           !std::ranges::all_of(BlockUnitInfos, [](const auto& unit) { return unit->Underground; });
}

void CGameCtnBlockInfoVariantGround::ExtendBoxWithAutoTerrains()
{
    AutoTerrainBox = {};
    // The box starts at the first terrain, so that it grows from a real offset: terrains at x 3
    // and 5 span 3 to 5.
    if (!AutoTerrains.empty()) AutoTerrainBox = { AutoTerrains[0]->Offset, AutoTerrains[0]->Offset };
    for (const auto& terrain : AutoTerrains) AutoTerrainBox.Add(terrain->Offset);
    // The corners are copies, so AutoTerrainBox keeps the heights of the terrains, and only
    // OffsetBoundingBox sees the shifted ones.
    for (GmInt3 corner : { AutoTerrainBox.Min, AutoTerrainBox.Max }) {
        corner.y = WrappingSum(corner.y, AutoTerrainHeightOffset);
        OffsetBoundingBox.Add(corner);
    }
}

void CGameCtnBlockInfoVariantGround::CopyFromGround(const CGameCtnBlockInfoVariantGround& source, EBlockKind kind)
{
    // Copying a variant to itself must stop here, because ClearAutoTerrains would empty the list
    // that the loop reads.
    if (&source == this) return;
    CopyFrom(source);
    AutoTerrainHeightOffset = source.AutoTerrainHeightOffset;
    AutoTerrainPlaceType = source.AutoTerrainPlaceType;
    ClearAutoTerrains();
    for (const auto& terrain : source.AutoTerrains) {
        AutoTerrains.push_back(new CGameCtnAutoTerrain);
        AutoTerrains.back()->CopyFrom(*terrain, false);
    }
    UpdateDerived(kind);
}

void CGameCtnBlockInfoVariantGround::ResetFinders()
{
    CGameCtnBlockInfoVariant::ResetFinders();
    m_TerrainFinder.Reset();
}

CGameCtnAutoTerrain* CGameCtnBlockInfoVariantGround::FindAutoTerrainAt(s32 x, s32 z) const
{
    const auto column = m_TerrainFinder.Find(AutoTerrains, u32(x), u32(z));
    // If terrains share a column, the first in the list wins, because the finder sorts stably.
    return column.empty() ? nullptr : AutoTerrains[column[0].Index].Get();
}

CGameCtnAutoTerrain* CGameCtnBlockInfoVariantGround::FindRotatedAutoTerrainAt(s32 x, s32 z, u32 dir) const
{
    // The given cell belongs to the turned block, so it is turned back. For dir 1, a size of 2 x 1
    // x 3 becomes 3 x 1 x 2, and (4 - 1) % 4 = 3 further quarter turns complete the circle.
    const GmNat3 turnedSize = dir % 2 ? GmNat3{ Size.z, Size.y, Size.x } : Size;
    const GmInt3 offset = RotateUnitOffset({ x, 0, z }, turnedSize, (4 - dir) % 4);
    return FindAutoTerrainAt(offset.x, offset.z);
}

bool CGameCtnBlockInfoVariantGround::IsAutoTerrainOverUnit(const CGameCtnAutoTerrain& terrain) const
{
    const GmInt3& offset = terrain.Offset;
    // Negative offsets are ruled out first, as the casts would turn -1 into column 0xFFFFFFFF.
    return offset.x >= 0 && offset.z >= 0 && GetColumnHeight(u32(offset.x), u32(offset.z)) > 0;
}

CGameCtnBlockInfoVariantGround::SUnitSide
CGameCtnBlockInfoVariantGround::FindClipForAutoTerrain(const CGameCtnAutoTerrain& terrain) const
{
    for (u32 unit = 0; unit < BlockUnitInfos.size(); ++unit)
        for (u32 side = 0; side < 4; ++side) {
            // Heights are not compared, only columns. The casts to s32 let a neighbour at x
            // 0xFFFFFFFF match a terrain at x -1.
            const GmNat3 next = MoveBySide(BlockUnitInfos[unit]->Offset, side);
            if (BlockUnitInfos[unit]->GetClip(side) && s32(next.x) == terrain.Offset.x &&
                s32(next.z) == terrain.Offset.z)
                return { unit, side };
        }
    return {};
}

bool CGameCtnBlockInfoVariantGround::HasRaisedAutoTerrain() const
{
    return HasMixedUnderground() || std::ranges::any_of(AutoTerrains, [](const auto& terrain) {
               return terrain->Genealogy && terrain->Genealogy->Zones.size() > 1;
           });
}

bool CGameCtnBlockInfoVariantGround::HasAutoTerrainZones() const
{
    // A variant without terrains passes only if it has no units either.
    if (AutoTerrains.empty()) return BlockUnitInfos.empty();
    return std::ranges::any_of(
        AutoTerrains, [](const auto& terrain) { return terrain->Genealogy && terrain->Genealogy->HasZones(); });
}

u32 CGameCtnBlockInfoVariantGround::GetFirstGroundLevelUnit() const
{
    // Only the offset counts here, not the terrain, so the answer can differ from
    // GetUnitGroundLevel.
    const auto found = std::ranges::find_if(BlockUnitInfos, [](const auto& unit) { return unit->Offset.y == 0; });
    return found == BlockUnitInfos.end() ? kNone : u32(found - BlockUnitInfos.begin());
}

CMwId CGameCtnBlockInfoVariantGround::GetAutoTerrainZoneId() const
{
    // Two or more terrains give an empty id, even if they all have the same zone.
    return AutoTerrains.size() == 1 ? GetFirstAutoTerrainZoneId() : CMwId();
}

CMwId CGameCtnBlockInfoVariantGround::GetFirstAutoTerrainZoneId() const
{
    const CGameCtnZoneGenealogy* const genealogy = AutoTerrains.empty() ? nullptr : AutoTerrains[0]->Genealogy.Get();
    return genealogy && genealogy->CurrentZone ? genealogy->CurrentZone->ZoneId : CMwId();
}

bool CGameCtnBlockInfoVariantGround::ShouldPlaceAutoTerrain(bool allowAuto) const
{
    // allowAuto matters for Auto alone. ClearAutoTerrains resets AutoTerrainWithFrontiers, so Auto
    // places nothing until that is set again.
    if (AutoTerrainPlaceType == EAutoTerrainPlace::Auto) return AutoTerrainWithFrontiers && allowAuto;
    return AutoTerrainPlaceType != EAutoTerrainPlace::DoNotPlace;
}

ERelationToGround CGameCtnBlockInfoVariantAir::GetUnitGroundLevel(u32 index) const
{
    const CGameCtnBlockUnitInfo* const unit = GetUnit(index);
    return !unit ? kUndefined : unit->Underground ? kBelow : kAbove;
}

bool CGameCtnBlockInfoVariantAir::IsAllUnderground() const
{
    // The test for emptiness is needed, because all_of is true for an empty list.
    return !BlockUnitInfos.empty() &&
           std::ranges::all_of(BlockUnitInfos, [](const auto& unit) { return unit->Underground; });
}

void CGameCtnBlockInfoVariantAir::CopyFromAir(const CGameCtnBlockInfoVariantAir& source, EBlockKind kind)
{
    if (&source == this) return;
    CopyFrom(source);
    UpdateDerived(kind);
}

void CGameCtnBlockInfoVariantAir::ConvertPillars()
{
    // The exchange empties the old field, so a second call changes nothing. Without units, the
    // pillars stay where they are for a later call.
    if (PillarsForCompatibility && !BlockUnitInfos.empty())
        BlockUnitInfos[0]->PillarBlockInfo = std::exchange(PillarsForCompatibility, {});
}
