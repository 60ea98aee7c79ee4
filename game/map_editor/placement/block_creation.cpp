// Places blocks on the edited map for users and scripts, with or without the pillars that hold them up.
#include "core/gm/gm_random.h"
#include "core/scoped_value.h"
#include "game/map/blocks/block_info_kinds.h"
#include "game/map/catalog/article.h"
#include "game/map/document/challenge.h"
#include "game/map_editor/placement/placement.h"
#include "game/map_editor/placement/terrain.h"

#include <algorithm>

using SPlace = CGameCtnBlock::SPlace;

SPlace AnyVariantAt(const CEditedMap& map, const GmNat3& cell, u32 dir)
{
    return { .Coord = cell,
             .Dir = dir,
             .MobilVariantIndex = CMapGrid::kAnyMobilVariant,
             .VariantIndex = CGameCtnBlock::kNone,
             .Editable = map.IsPuzzleOrSimple() };
}

SPlace GetPlace(const CGameCtnBlock& block)
{
    return { .Coord = block.Coord,
             .Dir = block.Dir,
             .MobilIndex = block.Flags.MobilIndex,
             .MobilVariantIndex = block.Flags.MobilVariantIndex,
             .VariantIndex = block.Flags.VariantIndex,
             .IsGround = block.Flags.IsGround,
             .Editable = block.Flags.Editable };
}

static SPlace WithVariant(SPlace place, const SBlockPlacementCheck& check)
{
    place.Dir = check.Dir;
    place.IsGround = check.IsGround;
    place.VariantIndex = check.VariantIndex;
    return place;
}

// If `place` has no variant yet, chooses the variant and the direction, even for a block that is out of stock.
static SPlace ChooseVariant(CEditedMap& map, CGameCtnBlockInfo& model, const SPlace& place)
{
    if (place.VariantIndex != CGameCtnBlock::kNone) return place;
    return WithVariant(place, map.FitBlock(model, place.Coord, place.Dir, false));
}

// The skins of new blocks.

// Gives the block one of its article's skins at random, but only one whose checksum is not known, for example because
// the skin has not been downloaded yet.
static void PickRandomSkin(CMwNodRef<CGameCtnBlockSkin>& skin, const CGameCtnArticle* article)
{
    if (!article || article->SkinPackDescs.empty()) return;
    std::vector<CSystemPackDesc*> candidates;
    for (const auto& pack : article->SkinPackDescs)
        if (pack && pack->Checksum == SSha256{}) candidates.push_back(pack.Get());
    if (candidates.empty()) {
        if (skin) skin->PackDesc = {};
        return;
    }
    if (!skin) skin = new CGameCtnBlockSkin;
    skin->PackDesc = candidates[size_t(GmRandInt(0, s32(candidates.size()) - 1))];
}

static CMwNodRef<CGameCtnBlockSkin> MakeBlockSkin(const CGameCtnArticle* article, CMwNodRef<CGameCtnBlockSkin> skin,
                                                  CSystemPackDesc* parent)
{
    CSystemPackDesc* const current = article ? article->GetCurrentSkin() : nullptr;
    if (!skin && (current || parent)) {
        skin = new CGameCtnBlockSkin;
        skin->PackDesc = current;
    }
    if (skin && parent) skin->ParentPackDesc = parent;
    if (!skin || !skin->PackDesc) PickRandomSkin(skin, article);
    return skin;
}

// Placing one block where others may stand already.

// Returns the block on which the look of the new block `placed` depends. If `placed` replaces a part of a pillar, this
// is the next block above that pillar, and otherwise the replaced block. Returns null if `placed` replaces nothing, or
// if the found block has no units with pillars.
static const CGameCtnBlock* FindBlockAbove(const CMapGrid& grid, const CMapGrid::SPlacedVariant& placed)
{
    const auto& units = placed.Variant.BlockUnitInfos;
    const auto first = std::ranges::find_if(units, [](const auto& unit) { return bool(unit->ReplacementBlockInfo); });
    if (first == units.end()) return nullptr;
    GmNat3 cell = CMapGrid::GetUnitCell(placed.Variant, u32(first - units.begin()), placed.Coord, placed.Dir);
    const CGameCtnBlock* block = grid.GetBlockAt(cell);
    while ((!block || block->Flags.IsPillar) && grid.IsInSize(cell = MoveBySide(cell, kUp)))
        block = grid.GetBlockAt(cell);
    const CGameCtnBlockInfoVariant* const variant = block && !block->Flags.IsPillar ? block->GetVariant() : nullptr;
    return variant && variant->HasPillarUnits() ? block : nullptr;
}

static const CGameCtnBlockInfoClip* GetFirstClip(const CGameCtnBlockInfoVariant* variant)
{
    const CGameCtnBlockUnitInfo* const unit = variant ? variant->FindFirstClipUnit() : nullptr;
    return unit ? unit->Clips[kNorth].Get() : nullptr;
}

// Returns whether `block` and `model` are roads of one kind.
static bool IsSameRoad(const CGameCtnBlock* block, const CGameCtnBlockInfo& model,
                       const CGameCtnBlockInfoVariant& variant)
{
    return model.GetKind() == EBlockKind::Road && block && block->IsKind(EBlockKind::Road) &&
           GetFirstClip(block->GetVariant()) == GetFirstClip(&variant);
}

// Removes all blocks that stand in `cell`, together with their pillars. Stops at a block that must stay. If a block is
// of the model `replaced`, its pillars stay, because the new block takes its place.
static void ClearCell(CEditedMap& map, const GmNat3& cell, const CGameCtnBlockInfo* replaced)
{
    const auto getBlock = [&] { return CMwNodRef<CGameCtnBlock>(GetGrid(map).GetBlockAt(cell)); };
    for (auto block = getBlock(); block && !block->IsTerrain(); block = getBlock()) {
        const bool isOther = block->BlockInfo.Get() != replaced;
        if ((isOther && IsBlockFixed(map, *block)) || !map.RemoveBlockRaw(*block, false, isOther)) return;
    }
}

// Removes what stands in the cells that a new block will cover. Pillars are removed first, together with the blocks
// that they hold up, because removing them may bring other blocks back.
void ClearCells(CEditedMap& map, const CMapGrid::SPlacedVariant& placed)
{
    // Neighbouring blocks are adapted later. Otherwise, new clips of these blocks could get into cells that are cleared
    // already.
    const CScopedValue skipsFixTransitions(map.SkipsFixTransitions, true);
    const CMapGrid& grid = GetGrid(map);
    for (const bool arePillars : { true, false })
        for (u32 i = 0; i < placed.Variant.BlockUnitInfos.size(); ++i) {
            const GmNat3 cell = CMapGrid::GetUnitCell(placed.Variant, i, placed.Coord, placed.Dir);
            const CMwNodRef<CGameCtnBlockInfo> replaced = placed.Variant.BlockUnitInfos[i]->ReplacementBlockInfo;
            if (!arePillars) {
                ClearCell(map, cell, replaced.Get());
                continue;
            }
            const CGameCtnBlockUnit* const unit = grid.GetBlockUnitAt(cell);
            if (!unit || !unit->Block->Flags.IsPillar || unit->Block->BlockInfo == replaced) continue;
            if (const CGameCtnBlockUnit* const supported = FindSupportedUnit(grid, *unit))
                map.RemoveBlock(*supported->Block, false);
        }
}

// Lets a new block share its cells with the blocks that stand there: only clips are removed. Marks the cells of these
// blocks and their neighbours for FixTransitions, because the clips there now depend on the new block.
static void ShareCells(CEditedMap& map, const CMapGrid::SPlacedVariant& placed)
{
    CMapGrid& grid = GetGrid(map);
    for (u32 i = 0; i < placed.Variant.BlockUnitInfos.size(); ++i) {
        CGameCtnBlock* const there =
            grid.GetBlockAt(CMapGrid::GetUnitCell(placed.Variant, i, placed.Coord, placed.Dir));
        if (!there || there->IsTerrain()) continue;
        MarkClipsDirty(map, *there);
        if (there->IsClip()) grid.RemoveBlock(there);
    }
}

bool RemoveOverlappedBlocks(CEditedMap& map, CGameCtnBlockInfo& model, const GmNat3& cell, u32 dir)
{
    const SPlace place = ChooseVariant(map, model, AnyVariantAt(map, cell, dir));
    const CGameCtnBlockInfoVariant* const variant = model.GetVariant(place.IsGround, place.VariantIndex);
    bool hasRemoved = false;
    for (u32 i = 0; variant && i < variant->BlockUnitInfos.size(); ++i) {
        const GmNat3 unitCell = CMapGrid::GetUnitCell(*variant, i, place.Coord, place.Dir);
        if (CGameCtnBlock* const block = GetGrid(map).GetBlockAt(unitCell)) hasRemoved |= map.RemoveBlock(*block, true);
    }
    return hasRemoved;
}

// Returns a number that is the same for equal blocks. Their skins and properties do not count. Neither do the look and
// the direction of ground, because both may be chosen at random when ground is placed.
static u64 HashBlock(const CGameCtnBlock& block)
{
    const CGameCtnBlock::SFlags& flags = block.Flags;
    const bool isTerrain = block.IsTerrain();
    const u64 values[] = { reinterpret_cast<u64>(block.BlockInfo.Get()),
                           GetCellKey(block.Coord),
                           isTerrain ? 0 : u64(block.Dir),
                           flags.MobilIndex,
                           isTerrain ? 0u : flags.MobilVariantIndex,
                           flags.VariantIndex,
                           flags.IsGround };
    return std::hash<std::string_view>()({ reinterpret_cast<const char*>(values), sizeof(values) });
}

void CEditedMap::OnBlockPlacedOrRemoved(const CGameCtnBlock& block, bool isPlaced)
{
    UpdateStock(*this, block, isPlaced);
    Memo = {};
    if (!block.IsClip()) Changes.Blocks += isPlaced ? HashBlock(block) : 0 - HashBlock(block);
    Changes.Waypoints |= IsWaypoint(block);
    Changes.Bases |= block.IsConductorOrGenerator();
}

// Creates a block without its pillars. If a road of the same kind is there already, returns that road, unless
// PlacesRoadsOverSameRoads is set. Returns null if the variant does not exist or does not fit on the map.
static CGameCtnBlock* CreateBlock(CEditedMap& map, CGameCtnBlockInfo& model, CMwNodRef<CGameCtnBlockSkin> skin,
                                  SPlace place)
{
    CGameCtnCollection& collection = *map.Challenge->Collection;
    CMapGrid& grid = GetGrid(map);
    collection.PrepareBlockInfo(&model);
    const CGameCtnBlockInfoVariant* const variant = model.GetVariant(place.IsGround, place.VariantIndex);
    if (!variant || variant->BlockUnitInfos.empty()) return nullptr;
    const CMapGrid::SPlacedVariant placed{ *variant, place.Coord, place.Dir };
    CGameCtnBlock* const road = grid.GetBlockAt(place.Coord);
    if (!map.PlacesRoadsOverSameRoads && IsSameRoad(road, model, *variant)) return road;

    const CGameCtnBlock* const above = map.BlockEditor_PreviewBlockInfo ? nullptr : FindBlockAbove(grid, placed);
    if (above && model.GetKind() == EBlockKind::RectAsym) place.MobilIndex = above->Flags.MobilIndex;
    const CMwNodRef<CSystemPackDesc> parent = above && above->Skin ? above->Skin->PackDesc : nullptr;
    if (!model.IsTerrain()) {
        for (u32 i = 0; i < variant->BlockUnitInfos.size(); ++i)
            NoteWhatFits(map, CMapGrid::GetUnitCell(*variant, i, place.Coord, place.Dir));
        map.HackMixMapping ? ShareCells(map, placed) : ClearCells(map, placed);
        skin = MakeBlockSkin(collection.FindBlockInfoArticle(model.Ident), std::move(skin), parent.Get());
    }

    CGameCtnBlock* const block = grid.CreateBlock(model, place, skin.Get());
    if (!block) return nullptr;
    map.OnBlockPlacedOrRemoved(*block, true);
    if (variant->HasFreeClips) grid.AddFreeClips(*block);
    return block;
}

// Returns null if the block is gone again: the changes that follow from a new block may remove it.
static CGameCtnBlock* IfOnMap(const CEditedMap& map, const CMwNodRef<CGameCtnBlock>& block)
{
    return block && GetGrid(map).HasBlock(*block) ? block.Get() : nullptr;
}

CGameCtnBlock* CEditedMap::PlaceBlockAt(CGameCtnBlockInfo& model, CGameCtnBlockSkin* skin, const SPlace& place,
                                        bool fixesNeighbours, bool withPillars)
{
    if (place.Editable && !model.IsPillar && IsOutOfStock(*this, model, place.Coord, place.Coord)) return nullptr;
    const SPlace chosen = ChooseVariant(*this, model, place);
    const CMwNodRef<CGameCtnBlock> block = CreateBlock(*this, model, skin, chosen);
    if (!block) return nullptr;
    const CGameCtnBlockInfoVariant* const variant = block->GetVariant();
    CGameCtnBlockInfoVariantAir* const air = model.GetVariantAir(chosen.VariantIndex);
    if (withPillars && air && variant && variant->HasPillarUnits())
        PlacePillars(*this, *air, block->Skin.Get(), chosen);
    MarkBlockDirty(*this, *block, true);
    if (fixesNeighbours) FixTransitions(*this);
    return IfOnMap(*this, block);
}

CGameCtnBlock* CEditedMap::PlaceBlockRaw(CGameCtnBlockInfo& model, CGameCtnBlockSkin* skin, const SPlace& place,
                                         bool withPillars)
{
    const SPlace chosen = ChooseVariant(*this, model, place);
    const CMwNodRef<CGameCtnBlock> block = CreateBlock(*this, model, skin, chosen);
    if (!block) return nullptr;
    CGameCtnBlockInfoVariantAir* const air = chosen.IsGround ? nullptr : model.GetVariantAir(chosen.VariantIndex);
    if (withPillars && air && air->HasPillarUnits()) PlacePillars(*this, *air, block->Skin.Get(), chosen);
    MarkBlockDirty(*this, *block, true);
    return IfOnMap(*this, block);
}

// Pillars.

// Returns whether `block` stays where a block of `model` is to be placed: because it is the same already, in the same
// direction, or because it stands in for such a block (ReplacementBlockInfo) and has no pillars of its own.
static bool StaysFor(const CGameCtnBlock& block, const CGameCtnBlockInfo& model, const SPlace& place)
{
    const CGameCtnBlockInfoVariant* const variant = block.GetVariant();
    if (block.BlockInfo.Get() == &model && block.Flags.IsGround == place.IsGround &&
        block.Flags.VariantIndex == place.VariantIndex && block.Flags.MobilIndex == place.MobilIndex &&
        block.Dir == place.Dir)
        return true;
    return variant && !variant->HasPillarUnits() && variant->IsReplacedBy(model, block.Dir, place.Dir);
}

static CMwNodRef<CGameCtnBlockSkin> CopySkin(const CGameCtnBlockSkin* skin)
{
    if (!skin) return {};
    const CMwNodRef<CGameCtnBlockSkin> copy = new CGameCtnBlockSkin;
    copy->Text = skin->Text;
    copy->PackDesc = skin->PackDesc;
    copy->ParentPackDesc = skin->ParentPackDesc;
    return copy;
}

// Places a block, unless the one that stands there can stay for it. While blocks may share cells, any block can.
static CGameCtnBlock* PlaceOrKeepBlock(CEditedMap& map, CGameCtnBlockInfo& model, CGameCtnBlockSkin* skin,
                                       const SPlace& place)
{
    const CMwNodRef<CGameCtnBlockSkin> heldSkin = skin;
    const CMapGrid& grid = GetGrid(map);
    const SPlace chosen = WithVariant(
        place,
        CheckBlockPlacement(map, { .Model = model, .Coord = place.Coord, .Dir = place.Dir, .IgnoresBlocks = true }));
    const CGameCtnBlockInfoVariant* const variant = model.GetVariant(chosen.IsGround, chosen.VariantIndex);
    for (u32 i = 0; variant && i < variant->BlockUnitInfos.size(); ++i) {
        const GmNat3 cell = CMapGrid::GetUnitCell(*variant, i, chosen.Coord, chosen.Dir);
        const CMwNodRef<CGameCtnBlock> block = grid.GetBlockAt(cell);
        if (!block || block->IsTerrain()) continue;
        const bool stays = map.HackMixMapping || IsBlockFixed(map, *block) || StaysFor(*block, model, chosen);
        if (!block->IsClip() && stays) return block.Get();
        const bool isWide = block->Flags.HasReplacementUnits && !block->GetVariant()->IsSingleColumn();
        if (!map.RemoveBlockRaw(*block, false, false) || !isWide) continue;
        // The removed block also covered other columns than that of `cell`. Brings back the blocks that it had replaced
        // there.
        for (const auto& unit : block->BlockUnits) {
            const GmNat3 other = unit->GetAbsoluteCoord();
            if (unit->HasReplacement() && (other.x != cell.x || other.z != cell.z))
                RestoreReplacedBlock(map, *block, *unit);
        }
    }
    return map.PlaceBlockRaw(model, heldSkin.Get(), chosen, true);
}

void RestoreReplacedBlock(CEditedMap& map, const CGameCtnBlock& former, const CGameCtnBlockUnit& unit)
{
    SPlace place = AnyVariantAt(map, unit.GetAbsoluteCoord(), former.Dir);
    place.MobilIndex = former.Flags.MobilIndex;
    const bool hasParent = former.Skin && former.Skin->ParentPackDesc;
    PlaceOrKeepBlock(map, *unit.BlockUnitModel->ReplacementBlockInfo,
                     hasParent ? CopySkin(former.Skin.Get()).Get() : nullptr, place);
}

void PlacePillars(CEditedMap& map, CGameCtnBlockInfoVariantAir& variant, CGameCtnBlockSkin* skin, const SPlace& place,
                  u32 onlyBelowUnit)
{
    if (map.BlockEditor_PreviewBlockInfo) return;
    for (u32 i = 0; i < variant.BlockUnitInfos.size(); ++i) {
        CGameCtnBlockInfo* const pillar = variant.BlockUnitInfos[i]->PillarBlockInfo.Get();
        if (!pillar || (onlyBelowUnit != CGameCtnBlock::kNone && onlyBelowUnit != i)) continue;
        const auto [bottom, end, dir] = GetPillarColumn(GetGrid(map), { variant, place.Coord, place.Dir }, i);
        if (end <= bottom.y) continue;
        SPlace cell = AnyVariantAt(map, bottom, dir);
        cell.MobilIndex = place.MobilIndex;
        const CGameCtnBlock* const lowest = PlaceOrKeepBlock(map, *pillar, skin, cell);
        const CGameCtnBlockInfoVariant* const shape = lowest ? lowest->GetVariant() : nullptr;
        if (!shape) return;
        for (cell.Coord.y = end; cell.Coord.y-- > bottom.y + shape->Size.y;) PlaceOrKeepBlock(map, *pillar, skin, cell);
    }
}

// Placing a block together with its ground.

// Places a transition, which is a piece of ground where several zones meet. Returns the ground block that is there
// then, or null if the ground cannot take this shape.
static CGameCtnBlock* PlaceTransition(CEditedMap& map, const CGameCtnBlockInfo& model, const GmNat3& cell, u32 dir,
                                      bool noDestruction)
{
    const CGameCtnBlockInfoVariantGround* const variant = model.GetVariantGround(0);
    if (!variant || !ShapeTerrainForBlock(map, { *variant, cell, dir }, noDestruction)) return nullptr;
    FixTransitions(map);
    return GetGrid(map).GetTerrainBlockAt(cell.x, cell.z);
}

CGameCtnBlock* CEditedMap::PlaceBlock(CGameCtnBlockInfo& model, const GmNat3& cell, u32 dir, bool noDestruction,
                                      u32 mobilVariant)
{
    if (!GetGrid(*this).IsInSize(cell)) return nullptr;
    const CMwNodRef<CGameCtnBlockInfo> held = &model;
    noDestruction |= HackForceTerrainBulldozeForbidden;
    if (model.GetKind() == EBlockKind::Transition) return PlaceTransition(*this, model, cell, dir, noDestruction);
    if (model.IsTerrain()) { // ground is not added to a cell, but replaces the ground that is there
        PlaceTerrainBlocks(*this, model, cell, cell, noDestruction);
        CGameCtnBlock* const ground = GetGrid(*this).GetTerrainBlockAt(cell.x, cell.z);
        return ground && ground->BlockInfo.Get() == &model ? ground : nullptr;
    }
    SPlace place = AnyVariantAt(*this, cell, dir);
    place.MobilVariantIndex = std::min(mobilVariant, CMapGrid::kAnyMobilVariant);
    place = WithVariant(place, FitBlock(model, cell, dir, noDestruction));
    std::optional<CReplacedBlocksRestorer> replaced(*this);
    const CGameCtnBlockInfoVariantGround* const ground =
        place.IsGround ? model.GetVariantGround(place.VariantIndex) : nullptr;
    if (ground && !HackMixMapping && ground->ShouldPlaceAutoTerrain(place.VariantIndex == 0) &&
        !ShapeTerrainForBlock(*this, { *ground, cell, place.Dir }, noDestruction) && !BlockEditor_PreviewBlockInfo) {
        ShowMessage(u"Could not terraform to place the Block.");
        FixTransitions(*this);
        return nullptr;
    }
    const CMwNodRef<CGameCtnBlock> block = PlaceBlockAt(model, nullptr, place, false, true);
    FixTransitions(*this);
    replaced.reset();
    if (CGameCtnBlock* const placed = IfOnMap(*this, block)) return placed;
    // If FixTransitions has removed the block, `replaced` may have placed another one like it.
    CGameCtnBlock* const again = GetGrid(*this).GetBlockAt(cell);
    return again && again->BlockInfo.Get() == &model ? again : nullptr;
}

// The block that shows a model while the user edits it.

CGameCtnBlock* PlacePreviewBlock(CEditedMap& map)
{
    if (!map.BlockEditor_PreviewBlockInfo) return nullptr;
    // Blocks that make way for the preview must not take the user's items and lanes with them. So the cells that would
    // lose these are collected here, and nobody reads them.
    CellKeys cells;
    const CScopedValue together(map.CellsLosingItemsAndLanes, &cells);
    SPlace place = map.BlockEditorPreviewPlace;
    place.MobilVariantIndex = place.VariantIndex;
    map.BlockEditor_PreviewBlock = map.PlaceBlockAt(*map.BlockEditor_PreviewBlockInfo, nullptr, place, true, true);
    return map.BlockEditor_PreviewBlock.Get();
}

bool RemovePreviewBlock(CEditedMap& map)
{
    if (!map.BlockEditor_PreviewBlockInfo || !map.BlockEditor_PreviewBlock) return false;
    CellKeys cells;
    const CScopedValue together(map.CellsLosingItemsAndLanes, &cells);
    map.RemoveBlock(*map.BlockEditor_PreviewBlock, false);
    map.BlockEditor_PreviewBlock = nullptr;
    return true;
}

// Placing rectangles of blocks.

bool PlaceBlockRect(CEditedMap& map, CGameCtnBlockInfo& model, const GmNat3& from, const GmNat3& to, u32 dir)
{
    const CMapGrid& grid = GetGrid(map);
    const GmNat3 min{ std::min(from.x, to.x), to.y, std::min(from.z, to.z) };
    const GmNat3 max{ std::max(from.x, to.x), to.y, std::max(from.z, to.z) };
    const CGameCtnArticle* const article = map.Challenge->Collection->FindBlockInfoArticle(model.Ident);
    if (min.x == max.x || min.z == max.z || !article || !grid.IsInSize(from) || !grid.IsInSize(to)) return false;
    struct SPiece {
        u32 Dir, Index;
    };
    // The rows go from the lowest x to the highest. In each row, z rises.
    constexpr SPiece kPieces[3][3] = { { { 3, 7 }, { 3, 2 }, { 2, 6 } },
                                       { { 0, 3 }, { 0, 0 }, { 2, 1 } },
                                       { { 0, 8 }, { 1, 4 }, { 1, 5 } } };
    const auto getPart = [](u32 value, u32 low, u32 high) { return value == low ? 0 : value == high ? 2 : 1; };
    const CMwNodRef<CGameCtnBlockSkin> skin = MakeBlockSkin(article, {}, nullptr);
    for (u32 x = min.x; x <= max.x; ++x)
        for (u32 z = min.z; z <= max.z; ++z) {
            const auto [turn, index] = kPieces[getPart(x, min.x, max.x)][getPart(z, min.z, max.z)];
            SPlace place = AnyVariantAt(map, { x, to.y, z }, index ? turn : dir);
            if (index >= 5) place.MobilIndex = (index - 5 + dir) % 4 + 5;
            if (index >= 1 && index < 5) place.MobilIndex = (index - 1 + dir) % 4 + 1;
            map.PlaceBlockAt(model, CopySkin(skin.Get()).Get(), place, false, true);
        }
    FixTransitions(map);
    return true;
}
