/*
 * Decides whether a variant may go into the map by turning the offset of each unit into a map cell
 * and comparing that cell with the grid. One check compares ground levels and terrain zones, one
 * looks at the blocks already in those cells, and one looks at the cells beyond sides that have a
 * clip. They read the same constant grid and placement and change neither. A check stops at its
 * first failing unit, and that `false` travels up unchanged, with the reason already written by
 * Refuse where there is one.
 */
#include "game/map/grid/placement_rules.h"

#include "core/text/i18n.h"
#include "game/map/blocks/block_info_kinds.h"

#include <algorithm>

using ERelationToGround = CGameCtnBlockInfoVariant::EGroundLevel;
using ClipRef = CMapGrid::ClipRef;

// The result is false in each case, so a check can write `return Refuse(...)` or `found ||
// Refuse(...)`. In the second form the message changes only if the left side failed.
static bool Refuse(CFastStringInt* message, std::u16string_view reason)
{
    *message = CClassicI18n::s_Instance.Translate(reason);
    return false;
}

static CMwId GetZoneId(const CGameCtnZoneGenealogy* ground)
{
    return ground && ground->CurrentZone ? ground->CurrentZone->ZoneId : CMwId();
}

// False for an empty cell as well as for terrain, so `!IsPlain(block)` does not prove that there
// is a block.
static bool IsPlain(const CGameCtnBlock* block) { return block && !block->IsTerrain(); }

GmNat3 CPlacementRules::GetUnitCell(u32 unit) const
{
    return CMapGrid::GetUnitCell(m_Placed.Variant, unit, m_Placed.Coord, m_Placed.Dir);
}

const CGameCtnBlockInfoVariantGround* CPlacementRules::GetGroundVariant() const
{
    const CGameCtnBlockInfoVariant& variant = m_Placed.Variant;
    return variant.IsGround() ? static_cast<const CGameCtnBlockInfoVariantGround*>(&variant) : nullptr;
}

bool CPlacementRules::IsVariantBoxInMap() const
{
    const auto& [x, y, z] = m_Placed.Coord;
    const SBlockBox box = m_Placed.Variant.GetPlacedBox({ s32(x), s32(y), s32(z) }, m_Placed.Dir);
    // The box is parallel to the axes, so its two extreme corners are enough. A corner at -1
    // becomes 4294967295 in the cast and lies beyond the upper limit, so negative values need no
    // test of their own.
    return std::ranges::all_of(std::array{ box.Min, box.Max }, [&](const GmInt3& corner) {
        return m_Grid.IsInSize({ u32(corner.x), u32(corner.y), u32(corner.z) });
    });
}

// Heights and ground.

bool CPlacementRules::CheckHeightsAndTerrain(CFastStringInt* message) const
{
    const CGameCtnBlockInfoVariant& variant = m_Placed.Variant;
    // -1 if the block stands on the ground that its model wants. If it stands on other ground that may replace this,
    // the index of the two zones in BaseZoneIds and ReplacementZoneIds. This value must be the same below the whole
    // block.
    std::optional<s32> replacement;
    for (u32 i = 0; i < variant.BlockUnitInfos.size(); ++i) {
        const GmNat3 cell = GetUnitCell(i);
        if (!m_Grid.IsInSize(cell)) return false;
        const auto level = ERelationToGround(m_Grid.GetHeightClassAt(cell)), needed = variant.GetUnitGroundLevel(i);
        if (level != needed) {
            // The order of these tests picks the message. A unit of an air variant at ground level
            // gets this one even if it needs to be below the ground.
            if (!variant.IsGround() && level == CGameCtnBlockInfoVariant::kOnGround)
                return Refuse(message, u"This block must be placed in the air.");
            if (needed == CGameCtnBlockInfoVariant::kOnGround)
                return Refuse(message, u"This block must be placed on the ground.");
            return Refuse(message,
                          needed == CGameCtnBlockInfoVariant::kBelow && level != CGameCtnBlockInfoVariant::kInSlope
                              ? u"This block must be placed underground."
                              : u"This block cannot be placed here.");
        }
        if (!m_Grid.HasGroundSurface(cell)) continue;
        s32 own = -1;
        if (!CheckGroundUnder(i, &own, message)) return false;
        // The first unit is compared with itself and passes. Later ones must agree with it: 1 and
        // 1 pass, but 1 and 0 are two different replacements, and 1 and -1 mix replaced ground
        // with the wanted one.
        if (replacement.value_or(own) != own) return Refuse(message, u"This block cannot be placed on this terrain.");
        replacement = own;
    }
    // Without units the loop checks nothing, so an empty variant is refused here, without a
    // reason.
    return !variant.BlockUnitInfos.empty();
}

// Returns whether the block may stand on the ground below a unit. On the ground that the model wants, `replacement`
// stays as it is. On other ground that may replace the wanted one, `replacement` becomes the index of the two zones in
// the collection's BaseZoneIds.
bool CPlacementRules::CheckGroundUnder(u32 unit, s32* replacement, CFastStringInt* message) const
{
    const CGameCtnBlockInfoVariantGround* const variant = GetGroundVariant();
    // This offset stays in the model's frame, like those of the model's terrains, so it is not
    // rotated for the lookup. GetUnitCell applies the direction on the map's side, and IsSameShape
    // gets it to compare the two.
    const GmNat3& offset = m_Placed.Variant.BlockUnitInfos[unit]->Offset;
    const CGameCtnAutoTerrain* const wanted =
        variant ? variant->FindAutoTerrainAt(s32(offset.x), s32(offset.z)) : nullptr;
    const CGameCtnZoneGenealogy* const ground = m_Grid.GetTerrainCell(GetUnitCell(unit));
    // An air variant has no wanted terrain, so it fails here if one of its units is in a cell with
    // a ground surface.
    if (!wanted || !wanted->Genealogy || !ground) return false;
    if (CGameCtnZoneGenealogy::IsSameShape(*ground, *wanted->Genealogy, m_Placed.Dir)) return true;
    *replacement = m_Grid.FindReplacementZone(GetZoneId(wanted->Genealogy.Get()), GetZoneId(ground));
    return *replacement != -1 || Refuse(message, u"This block cannot be placed on this terrain.");
}

s32 FindGroundVariantForTerrain(const CMapGrid& grid, const CGameCtnBlockInfo& model, const GmNat3& cell)
{
    const CMwId ground = GetZoneId(grid.GetTerrainCell(cell));
    if (!ground.IsAssigned()) return -1;
    for (u32 i = 0; i < model.GetVariantGroundCount(); ++i) {
        const CGameCtnBlockInfoVariantGround* const variant = model.GetVariantGround(i);
        if (!variant || variant->AutoTerrains.empty()) continue;
        const CMwId wanted = variant->GetFirstAutoTerrainZoneId();
        if (wanted == ground || grid.FindReplacementZone(wanted, ground) != -1) return s32(i);
    }
    return -1;
}

// Blocks in the way.

bool CPlacementRules::CheckReplacement(bool keepsPrePlacedBlocks, CFastStringInt* message) const
{
    const auto& units = m_Placed.Variant.BlockUnitInfos;
    for (u32 i = 0; i < units.size(); ++i) {
        const GmNat3 cell = GetUnitCell(i);
        if (!m_Grid.IsInSize(cell)) return false;
        const CGameCtnBlockUnit* const existing = m_Grid.GetBlockUnitAt(cell);
        const CGameCtnBlock* const block = existing ? existing->Block : nullptr;
        // A unit that names a model to replace needs exactly that block in its cell. For other
        // units an empty cell or terrain is free, and a road or a clip may give way.
        if (units[i]->ReplacementBlockInfo) {
            if (!CheckReplacedBlock(*units[i], block, message)) return false;
        } else if (IsPlain(block)) {
            if (!block->IsKind(EBlockKind::Road) && !block->IsClip()) return false;
            if (!KeepsNeighbourClips(m_Grid, *existing, *units[i], m_Placed.Dir)) return false;
            if (keepsPrePlacedBlocks && !block->Flags.Editable)
                return Refuse(message, u"You cannot replace pre-placed blocks.");
        }
    }
    return true;
}

bool CPlacementRules::CheckReplacedBlock(const CGameCtnBlockUnitInfo& unit, const CGameCtnBlock* block,
                                         CFastStringInt* message) const
{
    if (!block) return Refuse(message, u"This block must replace a classic block.");
    if (block->BlockInfo != unit.ReplacementBlockInfo)
        return Refuse(message, u"This block cannot replace the current block.");
    // The old block's direction decides which ones are allowed. If it faces east (1), a
    // symmetrical mode gives 1 and 3, so a new block that faces north (0) is refused.
    if (!std::ranges::count(DirectionsOfMode(block->Dir % 4, unit.ReplacementDir), m_Placed.Dir))
        return Refuse(message, u"The replacement block is facing the wrong direction.");
    const CGameCtnBlockInfoVariant& variant = m_Placed.Variant;
    const auto [x, y, z] = unit.Offset;
    // A ground variant needs a unit at ground level in this column, an air variant a pillar unit.
    // The result matters only if the old block stands on the ground; otherwise the mobil alone
    // decides.
    const bool fitsOnGround = variant.IsGround() ? variant.HasGroundLevelUnitAt(x, z) : variant.HasPillarUnitAt(x, z);
    if (!variant.GetMobil(block->Flags.MobilIndex, 0) || (block->Flags.IsGround && !fitsOnGround))
        return Refuse(message, u"The block cannot replace this variant of the block.");
    return true;
}

// Sides are those of the world, and GetClipForDir uses `dir` to find the model's clip there. A
// side without a neighbouring clip demands nothing, even if the new unit has a clip on it: that
// case belongs to CheckClips.
bool CPlacementRules::KeepsNeighbourClips(const CMapGrid& grid, const CGameCtnBlockUnit& existing,
                                          const CGameCtnBlockUnitInfo& model, u32 dir)
{
    const CGameCtnBlockUnitInfo& own = model.OriginalBlockUnitInfo ? *model.OriginalBlockUnitInfo : model;
    for (u32 side = 0; side < 4; ++side) {
        const ClipRef facing = grid.GetPlainFacingClip(existing.GetAbsoluteCoord(), side);
        if (facing && !facing->IsFreeClip() && !facing->IsCompatibleClip(own.GetClipForDir(side, dir).Get()))
            return false;
    }
    return true;
}

// Clips.

// One side of a unit, with a clip to the cell beyond.
struct CPlacementRules::SSide {
    const CGameCtnBlockUnitInfo& Unit;
    u32 Side; // the side in the world, not in the model
    ClipRef Clip;
    GmNat3 Beyond;
};

bool CPlacementRules::CheckClips(bool allowAutoTerrain, CFastStringInt* message) const
{
    if (m_Placed.Variant.Kind == EBlockKind::Road) return true;
    for (u32 i = 0; i < m_Placed.Variant.BlockUnitInfos.size(); ++i)
        if (!CheckUnitClips(i, allowAutoTerrain, message)) return false;
    return true;
}

bool CPlacementRules::CheckUnitClips(u32 unit, bool allowAutoTerrain, CFastStringInt* message) const
{
    const CGameCtnBlockUnitInfo& model = *m_Placed.Variant.BlockUnitInfos[unit];
    const CGameCtnBlockInfoVariantGround* const ground = GetGroundVariant();
    const bool placesTerrain = ground && ground->ShouldPlaceAutoTerrain(allowAutoTerrain);
    for (u32 i = 0; i < 4; ++i) {
        const SSide side = { model, i, model.GetClipForDir(i, m_Placed.Dir), MoveBySide(GetUnitCell(unit), i) };
        if (!side.Clip) continue;
        if (side.Clip->IsFreeClip()) {
            // Free clips are looked up in a store of their own, before the test of the map's size,
            // so they may point out of the map. One that faces no other free clip passes.
            const CGameCtnBlock* const facing = m_Grid.GetFreeClips().GetFreeClip(side.Beyond, OppositeSide(i));
            if (facing && facing->IsFreeClip() &&
                !static_cast<const CGameCtnBlockInfoClip&>(*facing->BlockInfo).IsCompatibleClip(side.Clip.Get()))
                return false;
        } else if (!m_Grid.IsInSize(side.Beyond))
            return Refuse(message, u"A block's clip is outside the building area.");
        else if (!(placesTerrain && IsAtChangedGround(side)) && !CheckClassicClip(side, message))
            return false;
    }
    return true;
}

// The block may bring ground of its own, also for the column beyond `side`. Returns whether this changes the ground
// there, and the cell beyond `side` lies between the old top of this ground and the new one, or at one of them.
bool CPlacementRules::IsAtChangedGround(const SSide& side) const
{
    // Callers must have a ground variant, as there is no test for null here. In CheckUnitClips
    // `placesTerrain` ensures this.
    const CGameCtnBlockInfoVariantGround& variant = *GetGroundVariant();
    const GmNat3& coord = m_Placed.Coord;
    // The subtraction may wrap, and the cast brings the sign back: 2 - 3 gives 4294967295, then
    // -1.
    const CGameCtnAutoTerrain* const terrain =
        variant.FindRotatedAutoTerrainAt(s32(side.Beyond.x - coord.x), s32(side.Beyond.z - coord.z), m_Placed.Dir);
    const CGameCtnZoneGenealogy* const now = m_Grid.GetTerrainCell(side.Beyond);
    if (!terrain || !terrain->Genealogy || !now) return false;
    const s32 top =
        WrappingSum(WrappingSum(terrain->Genealogy->TopHeight, variant.AutoTerrainHeightOffset), s32(coord.y));
    const s32 topNow = WrappingSum(now->TopHeight, -1), y = s32(side.Beyond.y);
    // For example, a new TopHeight of 1 with offset 0 at y 2 gives top 3, and a present TopHeight
    // of 3 gives topNow 2, so cells at 2 and 3 count. If both tops are equal, the ground changes
    // only if the zone differs.
    return std::min(top, topNow) <= y && y <= std::max(top, topNow) &&
           !(top == topNow && terrain->Genealogy->CurrentZone == now->CurrentZone);
}

bool CPlacementRules::CheckClassicClip(const SSide& side, CFastStringInt* message) const
{
    constexpr const char16_t* kWrongSurface = u"A block's clip is not on the right surface.";
    const auto [unit, direction, clip, cell] = side;
    const u32 opposite = OppositeSide(direction);
    const CGameCtnBlockUnit* const existing = m_Grid.GetBlockUnitAt(cell);
    const CGameCtnBlock* const block = existing ? existing->Block : nullptr;
    const auto level = ERelationToGround(m_Grid.GetHeightClassAt(cell));
    // An air variant needs the cell beyond to be above the ground. For a ground variant the world
    // side is turned into the model's: side 0 with direction 1 wraps to 4294967295, and % 4 gives
    // 3.
    const ERelationToGround needed =
        m_Placed.Variant.IsGround()
            ? m_Placed.Variant.GetNeighbourGroundLevel(unit.Offset, (direction - m_Placed.Dir) % 4)
            : CGameCtnBlockInfoVariant::kAbove;
    const bool isOnGround = needed == CGameCtnBlockInfoVariant::kOnGround;
    s32 groundVariant = 0;
    // An underground clip does not use `needed` here. A plain block in the cell also passes at
    // this point, and IsClipBlocked then tests whether it fits.
    if (clip->VariantBaseAir->IsAllUnderground()) {
        if (!IsPlain(block) && level != CGameCtnBlockInfoVariant::kBelow)
            return Refuse(message, u"A block's clip is not in the underground area.");
    } else {
        // A wrong level is accepted if a plain block there already turns a fitting clip to this
        // side, and that side has the needed level.
        if (needed != level) {
            const ClipRef facing = IsPlain(block) ? existing->GetClip(opposite) : nullptr;
            if (!facing || !facing->IsCompatibleClip(clip.Get()) || existing->GetSideStatus(opposite) != needed)
                return Refuse(message, kWrongSurface);
        }
        if (block && block->IsTerrain()) {
            const CGameCtnZoneGenealogy* const ground = m_Grid.GetTerrainCell(cell);
            if (!ground || !ground->IsCurrentFlat()) return Refuse(message, kWrongSurface);
            // Terrain in the cell suits only a clip that goes on the ground. The clip then needs a
            // variant for this zone, and -1 must be caught before the cast to u32 below.
            if (!isOnGround) return false;
            groundVariant = FindGroundVariantForTerrain(m_Grid, *AsBlockInfoUnchecked(clip.Nod()), cell);
            if (groundVariant == -1) return Refuse(message, kWrongSurface);
        }
    }
    const CGameCtnBlockInfoVariant* const variant = clip->GetVariant(isOnGround, u32(groundVariant));
    return !variant || !IsClipBlocked(side, *variant) || Refuse(message, u"A block's clip overrides another block.");
}

// Returns whether the clip itself would lie in a slope, or in the cell of a block that it does not fit.
bool CPlacementRules::IsClipBlocked(const SSide& side, const CGameCtnBlockInfoVariant& clipVariant) const
{
    return std::ranges::any_of(clipVariant.BlockUnitInfos, [&](const auto& unit) {
        // Only the clip's own column counts, because the cell below is found by moving straight up
        // from `Beyond`.
        if (unit->Offset.x != 0 || unit->Offset.z != 0) return false;
        const GmNat3 cell = MoveBySide(side.Beyond, kUp, unit->Offset.y);
        const CGameCtnBlockUnit* const existing = m_Grid.GetBlockUnitAt(cell);
        if (!existing || !existing->Block) return false;
        if (existing->Block->IsTerrain()) return m_Grid.GetHeightClassAt(cell) == EHeightRelation::Inside;
        if (unit->Offset.y != 0) return false;
        const ClipRef facing = existing->GetClip(OppositeSide(side.Side));
        // A block that turns no clip to this side is in the way. One that shows the grid's ground
        // clip for this cell is not, whether or not the two clips fit.
        return !facing || (facing != m_Grid.GetGroundClip(cell) && !facing->IsCompatibleClip(side.Clip.Get()));
    });
}
