// Checks whether a block can be placed in a cell, in which variant, and in which direction.
#include "core/text/i18n.h"
#include "game/map/blocks/block_info_kinds.h"
#include "game/map/document/challenge.h"
#include "game/map/grid/placement_rules.h"
#include "game/map_editor/placement/placement.h"
#include "game/map_editor/placement/terrain.h"

#include <algorithm>
#include <optional>

// Returns false in every case, so that a check can store its reason and fail in one statement.
// `message` is written without a test, so it must not be null.
bool Refuse(CFastStringInt* message, std::u16string_view reason)
{
    *message = CClassicI18n::s_Instance.Translate(reason);
    return false;
}

// Runs the checks for one variant in one direction, and stops at the first that fails: map bounds,
// terrain, blocks in the way, then clips. `isFirstGround` is true only for the ground variant with
// index 0.
static bool CheckVariant(const CEditedMap& map, const SPlacementRequest& request,
                         const CMapGrid::SPlacedVariant& placed, bool isFirstGround, CFastStringInt* message)
{
    const CPlacementRules rules(GetGrid(map), placed);
    if (!rules.IsVariantBoxInMap()) return Refuse(message, u"The block is out of the construction area.");
    const auto* const ground =
        placed.Variant.IsGround() ? static_cast<const CGameCtnBlockInfoVariantGround*>(&placed.Variant) : nullptr;
    // Air variants have no `ground` and take this branch, as do ground variants that place no
    // terrain of their own. The others may change the terrain, so one of the two terrain checks
    // below replaces this one. `place`, declared in the next condition, is still in scope in the
    // last branch.
    if (!ground || !ground->ShouldPlaceAutoTerrain(isFirstGround)) {
        if (!rules.CheckHeightsAndTerrain(message)) return false;
    } else if (const SGroundPlacement place{ *ground, placed.Coord, placed.Dir };
               request.NoDestruction || ground->AutoTerrainPlaceType == EAutoTerrainPlace::DoNotDestroy) {
        if (!CheckTerrainNoDestruction(map, place, message)) return false;
    } else if (!CheckTerrainZones(map, place, message))
        return false;
    // IgnoresBlocks skips only this check. A pillar that may pass through a block must still fit
    // the terrain and the clips.
    if (!request.IgnoresBlocks && !rules.CheckReplacement(map.IsPuzzleOrSimple(), message)) return false;
    return rules.CheckClips(isFirstGround, message);
}

// Tries the ground variants by index, then the air variants, each in its allowed directions, and
// returns the first combination that fits. A block can therefore end up in another direction than
// the requested one. If nothing fits, the rest of the function picks the most useful reason and a
// variant to go with it.
SBlockPlacementCheck CheckBlockPlacement(const CEditedMap& map, const SPlacementRequest& request)
{
    const CGameCtnBlockInfo& model = request.Model;
    SBlockPlacementCheck check{ .Dir = request.Dir, .IsGround = true };
    if (model.IsTerrain()) {
        check.CanPlace = true;
        check.VariantIndex = 0;
        return check;
    }
    bool hasVariants = false;
    std::optional<CFastStringInt> reasons[2]; // why the air variants do not fit, and why the ground variants do not
    for (const bool isGround : { true, false }) {
        const u32 count = isGround ? model.GetVariantGroundCount() : model.GetVariantAirCount();
        for (u32 index = 0; index < count; ++index) {
            const CGameCtnBlockInfoVariant* const variant = model.GetVariant(isGround, index);
            if (!variant || variant->IsObsoleteOrFake()) continue;
            hasVariants |= !variant->BlockUnitInfos.empty();
            // A reason exists as soon as one variant of its kind has been tried, even if its text
            // stays empty. The variants of a kind share it, so a later refusal that writes a text
            // replaces the earlier one.
            CFastStringInt& reason = reasons[isGround] ? *reasons[isGround] : reasons[isGround].emplace();
            for (const u32 dir : variant->GetAllowedDirs(request.Dir)) {
                if (CheckVariant(map, request, { *variant, request.Coord, dir }, isGround && index == 0, &reason))
                    return { .CanPlace = true, .Dir = dir, .IsGround = isGround, .VariantIndex = index };
            }
        }
    }

    const CMapGrid& grid = GetGrid(map);
    check.IsGround = grid.IsGroundPlacement(&model, request.Coord, request.Dir);
    // On the ground, air variants only say that they must be placed in the air, and the other way round. This is only
    // true if the model has no other variants.
    const auto &own = reasons[check.IsGround], &other = reasons[!check.IsGround];
    // If no variant of the fitting kind was tried, the other kind's reason is shown. A house whose
    // air variant is obsolete thus answers in the air that it must be placed on the ground.
    check.Reason = own ? *own : other.value_or(u"");
    // The clamp keeps a negative result from becoming a huge index in the conversion to u32.
    check.VariantIndex = check.IsGround ? u32(std::max(FindGroundVariantForTerrain(grid, model, request.Coord), 0)) : 0;
    const CGameCtnBlockInfoVariantGround& ground = *model.VariantBaseGround;
    // The reason found above only stands if a tried variant has units and the first variant of the
    // fitting kind has some, too. Otherwise a general sentence replaces it, or no text at all for
    // a model that is usable from auto terrains.
    if (hasVariants && !model.GetVariant(check.IsGround, 0)->BlockUnitInfos.empty()) return check;
    if (check.IsGround && model.GroundUsableFromAutoTerrains && !ground.AutoTerrains.empty())
        check.Reason.clear();
    else
        Refuse(&check.Reason, check.IsGround ? u"This block cannot be placed on the ground."
                                             : u"This block cannot be placed in the air.");
    return check;
}

// Pillars below blocks.

SPillarColumn GetPillarColumn(const CMapGrid& grid, const CMapGrid::SPlacedVariant& placed, u32 unit)
{
    const CGameCtnBlockUnitInfo& info = *placed.Variant.BlockUnitInfos[unit];
    // A pillar of a single unit stands below the unit that asks for it. A larger one is aligned
    // with the origin of the whole block.
    const bool isSingle = info.PillarBlockInfo->VariantBaseAir->BlockUnitInfos.size() == 1;
    const GmNat3 cell = isSingle ? CMapGrid::GetUnitCell(placed.Variant, unit, placed.Coord, placed.Dir) : placed.Coord;
    const CGameCtnZoneGenealogy* const ground = grid.GetTerrainCell(cell);
    // Without a terrain cell, the column starts at its own end and is therefore empty, so that no
    // pillar is asked for.
    const u32 bottom = ground ? u32(std::max(ground->BottomHeight, 0)) : cell.y;
    return { { cell.x, bottom, cell.z }, cell.y, AddCardinal(placed.Dir, info.PillarDir % 4) };
}

// Returns whether `pillar` can go through the cell of `block`. It can if `block` is the same pillar, or if the present
// variant of `block` lets the pillar pass. For two sorts of blocks, another variant that does so is enough: a classic
// block is placed again in that variant, and a block that the user cannot change stays, while the pillar leaves out its
// cell.
static bool LetsPillarPass(const CEditedMap& map, const CGameCtnBlock* block, const CGameCtnBlockInfo& pillar, u32 dir)
{
    // False does not refuse the cell. It only means that CheckBlockPlacement looks at the blocks
    // there as usual.
    if (!block || !block->BlockInfo) return false;
    const bool remains = block->IsKind(EBlockKind::Classic) || IsBlockFixed(map, *block);
    return block->BlockInfo.Get() == &pillar ||
           std::ranges::any_of(block->BlockInfo->GetVariants(), [&](const auto* variant) {
               return variant->IsGround() == block->Flags.IsGround && variant->IsReplacedBy(pillar, block->Dir, dir) &&
                      (remains || variant == block->GetVariant());
           });
}

static bool CheckPillars(const CEditedMap& map, const CMapGrid::SPlacedVariant& placed)
{
    const CMapGrid& grid = GetGrid(map);
    // A variant that replaces another block lets its pillars ignore the blocks in all their cells.
    const bool isReplacing = placed.Variant.FindFirstReplacementUnit();
    for (u32 unit = 0; unit < placed.Variant.BlockUnitInfos.size(); ++unit) {
        const CGameCtnBlockInfo* const pillar = placed.Variant.BlockUnitInfos[unit]->PillarBlockInfo.Get();
        if (!pillar) continue;
        const auto [bottom, end, dir] = GetPillarColumn(grid, placed, unit);
        if (end <= bottom.y) continue; // the unit stands on the ground, and needs no pillar
        const auto check = [&](const GmNat3& cell) {
            const bool passes = isReplacing || LetsPillarPass(map, grid.GetBlockAt(cell), *pillar, dir);
            return CheckBlockPlacement(map, { .Model = *pillar, .Coord = cell, .Dir = dir, .IgnoresBlocks = passes });
        };
        const SBlockPlacementCheck lowest = check(bottom);
        const CGameCtnBlockInfoVariant* const variant = pillar->GetVariant(lowest.IsGround, lowest.VariantIndex);
        // The lowest piece may be several levels high and must fit below the block. A column from
        // 2 to 7 has five levels, so a piece of height 6 is refused.
        if (!lowest.CanPlace || !variant || end - bottom.y < variant->Size.y) return false;
        // The levels above the lowest piece are checked one by one. With a bottom at 2, a piece of
        // height 1 and an end at 7, these are levels 3 to 6.
        for (u32 y = bottom.y + variant->Size.y; y < end; ++y)
            if (!check({ bottom.x, y, bottom.z }).CanPlace) return false;
    }
    return true;
}

// Checks the block and then its pillars, and remembers the last answer, refusals included.
// Changing a model does not drop that answer; CEditedMap must forget it when the map changes.
SBlockPlacementCheck CEditedMap::FitBlock(CGameCtnBlockInfo& model, const GmNat3& cell, u32 dir, bool noDestruction)
{
    if (HackMixMapping || BlockEditor_PreviewBlockInfo)
        return { .CanPlace = true, .Dir = dir, .IsGround = true, .VariantIndex = 0 };
    // This comes before the comparison with the memo, so that switching the flag cannot bring back
    // an answer found under the other rule.
    noDestruction |= HackForceTerrainBulldozeForbidden;
    if (Memo.Model.Get() == &model && Memo.Coord == cell && Memo.Dir == dir && Memo.NoDestruction == noDestruction)
        return Memo.Answer;

    SBlockPlacementCheck check =
        CheckBlockPlacement(*this, { .Model = model, .Coord = cell, .Dir = dir, .NoDestruction = noDestruction });
    const CGameCtnBlockInfoVariant* const variant = model.GetVariant(check.IsGround, check.VariantIndex);
    // The pillars follow the direction that was found, which can differ from `dir`.
    if (check.CanPlace && variant && !CheckPillars(*this, { *variant, cell, check.Dir }))
        check.CanPlace = Refuse(&check.Reason, u"The block's pillars cannot be placed.");
    Memo = { &model, cell, dir, noDestruction, check };
    return check;
}

// Adds the stock to the answer of FitBlock. The stock is looked up on each call and is not part of
// the remembered answer.
SBlockPlacementCheck CEditedMap::CanPlaceBlock(CGameCtnBlockInfo& model, const GmNat3& cell, u32 dir,
                                               bool noDestruction)
{
    SBlockPlacementCheck check = FitBlock(model, cell, dir, noDestruction);
    if (!IsOutOfStock(*this, model, cell, cell)) return check;
    // The block is refused, but `check` keeps its variant, which the cursor still shows.
    check.CanPlace = Refuse(&check.Reason, u"Out of stock!");
    check.Dir = dir;
    return check;
}

// The corners may come in any order, and both belong to the rectangle. All cells are checked at
// the height of `to`, each against the map as it is now, without regard to the other new blocks.
bool CanPlaceBlockInRect(CEditedMap& map, CGameCtnBlockInfo& model, const GmNat3& from, const GmNat3& to, u32 dir)
{
    const CMapGrid& grid = GetGrid(map);
    if (!grid.IsInSize(from) || !grid.IsInSize(to) || IsOutOfStock(map, model, from, to)) return false;
    for (u32 x = std::min(from.x, to.x); x <= std::max(from.x, to.x); ++x)
        for (u32 z = std::min(from.z, to.z); z <= std::max(from.z, to.z); ++z)
            if (!map.CanPlaceBlock(model, { x, to.y, z }, dir, false).CanPlace) return false;
    return true;
}
