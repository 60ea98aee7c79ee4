/*
 * Builds one block model out of the blocks of a macroblock. Initialize settles whether the
 * macroblock stands on the ground and which way points it has, then calls GenerateBlockInfo. That
 * merges the cells of the blocks into one variant, drops the clips between them, adds the
 * assembled tree as a mobil and keeps the result in GeneratedBlockInfo. StoreAutoTerrains and
 * GetSize read this stored model, so they depend on an earlier successful generation.
 */
#include "game/map/blocks/block_info_kinds.h"
#include "game/map/catalog/collection.h"
#include "game/map/macroblock/macro_block_info.h"
#include "plug/geometry/tree.h"
#include "scene/objects/mobil.h"

#include <algorithm>
#include <bit>
#include <tuple>

namespace {

// Returns the cell of one block unit within the macroblock. The sum is unsigned, but a negative
// offset still works because it wraps: 5 + u32(-1) is 4.
GmNat3 GetUnitCell(const CGameCtnMacroBlockInfo::SBlock& block, const CGameCtnBlockInfoVariant& variant, u32 unit)
{
    const auto [x, y, z] = variant.GetRotatedUnitOffset(unit, block.Dir % 4);
    return { block.Coord.x + u32(x), block.Coord.y + u32(y), block.Coord.z + u32(z) };
}

// Adds the cells of a block to `shape`, turned as the block is. For a road, each new cell keeps a copy of the road's
// cell as its OriginalBlockUnitInfo. For other blocks, each new cell gets the clips of the block's cell.
void CopyUnits(const CGameCtnMacroBlockInfo::SBlock& block, CGameCtnBlockInfoVariant& shape)
{
    const CGameCtnBlockInfoVariant* const variant = block.GetVariant();
    if (!variant) return;
    const bool isRoad = block.BlockInfo->GetKind() == EBlockKind::Road;
    const u32 dir = block.Dir % 4;
    for (u32 i = 0; i < variant->BlockUnitInfos.size(); ++i) {
        const CGameCtnBlockUnitInfo& unit = *variant->BlockUnitInfos[i];
        CGameCtnBlockUnitInfo& copy = shape.AddUnit(GetUnitCell(block, *variant, i));
        // The pylon masks turn with the block, two bits for each quarter turn, and the top bits
        // come round to the bottom. With dir 1, 0b11000001 becomes 0b00000111.
        copy.AcceptPylons = std::rotl(u8(unit.AcceptPylons), int(2 * dir));
        copy.PlacePylons = std::rotl(u8(unit.PlacePylons), int(2 * dir));
        copy.Underground = unit.Underground;
        if (isRoad)
            copy.OriginalBlockUnitInfo = new CGameCtnBlockUnitInfo(unit);
        else
            for (u32 side = 0; side < 4; ++side) copy.SetClip(side, unit.GetClipForDir(side, dir));
    }
}

// Removes the clips between cells of the macroblock, because blocks that touch need none.
void RemoveInnerClips(CGameCtnBlockInfoVariant& shape)
{
    using SortedCell = std::tuple<u32, u32, u32>;
    // Tuples compare x, then y, then z, which gives the cells the order that the sort and the
    // binary search share.
    const auto toSorted = [](const GmNat3& cell) { return SortedCell(cell.x, cell.y, cell.z); };
    std::vector<SortedCell> cells;
    for (const auto& unit : shape.BlockUnitInfos) cells.push_back(toSorted(unit->Offset));
    std::ranges::sort(cells);
    // A cell at the other side is enough to remove a clip, whether or not that cell has a clip
    // too. A step down from coordinate 0 wraps to 0xFFFFFFFF and so finds no neighbour at the
    // edge.
    for (const auto& unit : shape.BlockUnitInfos)
        for (u32 side = 0; side < 4; ++side)
            if (unit->Clips[side] && std::ranges::binary_search(cells, toSorted(MoveBySide(unit->Offset, side))))
                unit->SetClip(side, {});
}

// Tells whether a clip at this side meets the ground, by comparing the unit's height with the
// ground described for that side. Unit and side are those of the unturned block, as the variant's
// own terrains are. Without terrain under the unit the answer is false.
bool IsClipOnGround(const CGameCtnBlockInfoVariant& variant, const CGameCtnBlockUnitInfo& unit, u32 side)
{
    if (!variant.IsGround()) return false;
    const auto& ground = static_cast<const CGameCtnBlockInfoVariantGround&>(variant);
    const CGameCtnAutoTerrain* const terrain = ground.FindAutoTerrainAt(s32(unit.Offset.x), s32(unit.Offset.z));
    if (!terrain || !terrain->Genealogy) return false;
    return IsOnClipHeight(terrain->Genealogy->DescribeGround(ground.AutoTerrainHeightOffset, side), side,
                          s32(unit.Offset.y));
}

// Adds the free clips of a block: pieces that stand in the cells next to the block.
void AddFreeClips(const CGameCtnMacroBlockInfo::SBlock& block, const CGameCtnBlockInfoVariant& variant,
                  const SCellGeometry& grid, const auto& add)
{
    const u32 dir = block.Dir % 4;
    for (u32 i = 0; i < variant.BlockUnitInfos.size(); ++i) {
        const CGameCtnBlockUnitInfo& unit = *variant.BlockUnitInfos[i];
        for (u32 side = 0; side <= kDown; ++side) {
            const CMwNodRef<CGameCtnBlockInfoClip> clip = unit.GetClip(side);
            if (!clip || !clip->IsFreeClip()) continue;
            const CGameCtnBlockInfoVariant& shape = *clip->GetVariant(IsClipOnGround(variant, unit, side), 0);
            // `side` belongs to the unturned block, `face` to the macroblock. Side 3 of a block
            // with dir 2 becomes face (3 + 2) % 4 = 1. Up and down stay as they are.
            const u32 face = side < 4 ? (side + dir) % 4 : side;
            // A clip at a side looks back at its block, so at face 1 it gets direction 3. Clips
            // above and below have no such side and take their direction from the unit, turned
            // with the block.
            const u32 clipDir = side == kUp     ? (unit.TopClipDir + dir) % 4
                                : side == kDown ? (unit.BottomClipDir + dir) % 4
                                                : OppositeSide(face);
            const GmNat3 cell = MoveBySide(GetUnitCell(block, variant, i), face);
            add(shape.GetMobil(0, 0), grid.BlockLocation(cell, clipDir, shape.Size));
        }
    }
}

} // namespace

// Returns a tree that shows the blocks at their places, with their free clips.
CMwNodRef<CPlugTree> CGameCtnMacroBlockInfo::AssembleTree() const
{
    // GridFloorY stays 0 here. The GridFloorY of a map is added when the whole macroblock gets its place on that map.
    const SCellGeometry grid{ m_Collection->SquareSize, m_Collection->SquareHeight };
    const CMwNodRef<CPlugTree> tree = new CPlugTree;
    // Works on a deep copy, because the name and location change here while the block's own tree
    // must stay as it is. A piece that uses a location of its own keeps it, combined with the
    // place of the block.
    const auto add = [&](const CSceneMobil* mobil, const GmIso4& location) {
        const CPlugTree* const piece = mobil ? mobil->GetTree() : nullptr;
        if (!piece) return;
        const CMwNodRef<CPlugTree> copy = piece->DeepCopy();
        copy->Name = {};
        copy->SetLocation(GmIso4().SetMult(copy->Flags.UseLocation ? copy->Location : GmIso4(), location));
        tree->AddChild(copy.Get());
    };
    for (const SBlock& block : Blocks) {
        const CGameCtnBlockInfoVariant* const variant = block.GetVariant();
        const CSceneMobil* const mobil =
            variant ? variant->GetMobil(block.MobilIndex, block.MobilVariantIndex) : nullptr;
        // A block without a mobil adds nothing to the tree, not even its free clips.
        if (!mobil) continue;
        add(mobil, grid.BlockLocation(block.Coord, block.Dir % 4, variant->Size));
        if (variant->HasFreeClips) AddFreeClips(block, *variant, grid, add);
    }
    // Comes after the loop, so that the box takes in all the added pieces.
    tree->UpdateBBox();
    return tree;
}

// Adds deep copies behind what `terrains` already holds. The two buffers must be different ones,
// since `terrains` grows while `source` is read.
void CGameCtnMacroBlockInfo::AppendCopies(CFastBuffer<CMwNodRef<CGameCtnAutoTerrain>>& terrains,
                                          const CFastBuffer<CMwNodRef<CGameCtnAutoTerrain>>& source)
{
    for (const auto& terrain : source) {
        terrains.push_back(new CGameCtnAutoTerrain);
        terrains.back()->CopyFrom(*terrain, true);
    }
}

// Returns null if the macroblock is not connected or has no collection. An existing model is
// returned unchanged unless `regenerate` is set. GeneratedBlockInfo owns the result, so a caller
// that keeps the pointer beyond the next regeneration needs a reference of its own.
CGameCtnBlockInfoClassic* CGameCtnMacroBlockInfo::GenerateBlockInfo(bool withAutoTerrains, bool regenerate)
{
    if (!Connected || !m_Collection) return nullptr;
    if (GeneratedBlockInfo && !regenerate) return GeneratedBlockInfo.Get();
    const CMwNodRef<CGameCtnBlockInfoClassic> model = new CGameCtnBlockInfoClassic;
    model->Ident = Ident;
    model->GroundUsableFromAutoTerrains = true;
    CGameCtnBlockInfoVariantGround& ground = *model->VariantBaseGround;
    CGameCtnBlockInfoVariantAir& air = *model->VariantBaseAir;
    // Only the variant that IsGround selects receives cells and a mobil.
    CGameCtnBlockInfoVariant& shape = *model->GetVariant(IsGround, 0);
    for (const SBlock& block : Blocks) CopyUnits(block, shape);
    // Has to wait until all blocks are copied, because neighbouring cells may come from different
    // blocks.
    RemoveInnerClips(shape);

    const CMwNodRef<CSceneMobil> mobil = new CSceneMobil;
    mobil->SetTree(AssembleTree().Get());
    ground.ResetMobilSlots(1);
    air.ResetMobilSlots(1);
    shape.AddMobil(0, mobil.Get());

    if (withAutoTerrains && IsGround) {
        ground.AutoTerrainHeightOffset = AutoTerrainHeightOffset;
        AppendCopies(ground.AutoTerrains, AutoTerrains);
    }
    // The derived values are updated last, when cells, mobil and terrains are in place.
    ground.UpdateDerived(EBlockKind::Classic);
    air.UpdateDerived(EBlockKind::Classic);
    GeneratedBlockInfo = model;
    return model.Get();
}

CGameCtnBlockInfoClassic* CGameCtnMacroBlockInfo::Initialize(const SInitialization& how)
{
    const auto hasWayPoint = [&](EWayPointType type) {
        return std::ranges::any_of(
            Blocks, [=](const SBlock& block) { return block.BlockInfo && block.BlockInfo->WayPointType == type; });
    };
    // A value given by the caller wins. Otherwise the macroblock is on the ground if it has no
    // blocks, has terrains, or has at least one block on the ground.
    const bool isGround =
        how.IsGround ? *how.IsGround
                     : Blocks.empty() || !AutoTerrains.empty() || std::ranges::any_of(Blocks, &SBlock::IsGround);
    // If IsGround changes, the cells must move to the model's other variant: on the ground, or in the air.
    const bool regenerate = how.RegenerateBlockInfo || isGround != IsGround;
    // Set after the comparison above, which needs the old value, and before GenerateBlockInfo,
    // which reads the new one.
    IsGround = isGround;
    HasStart = hasWayPoint(EWayPointType::Start);
    HasFinish = hasWayPoint(EWayPointType::Finish);
    HasCheckpoint = hasWayPoint(EWayPointType::Checkpoint);
    IsPureTerrain = Blocks.empty();
    // When the caller dictates IsGround, the macroblock's own terrains are left out of the model.
    return GenerateBlockInfo(!how.IsGround, regenerate);
}

// Goes the opposite way to GenerateBlockInfo: takes the height offset and the terrains from the
// model's ground variant. The copies go behind the terrains that are already here.
void CGameCtnMacroBlockInfo::StoreAutoTerrains()
{
    if (!GeneratedBlockInfo || !IsGround) return;
    const CGameCtnBlockInfoVariantGround& ground = *GeneratedBlockInfo->VariantBaseGround;
    AutoTerrainHeightOffset = ground.AutoTerrainHeightOffset;
    AppendCopies(AutoTerrains, ground.AutoTerrains);
}

// Without a generated model each coordinate is kNone, so check for that before calculating with
// the size.
GmNat3 CGameCtnMacroBlockInfo::GetSize() const
{
    return GeneratedBlockInfo ? GeneratedBlockInfo->GetVariant(IsGround, 0)->Size : GmNat3{ kNone, kNone, kNone };
}
