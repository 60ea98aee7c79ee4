#include "game/map/blocks/block_info_kinds.h"
#include "game/map/catalog/collection.h"
#include "game/map/macroblock/macro_block_info.h"

#include <algorithm>
#include <optional>

namespace {

using SSymmetries = CGameCtnBlockInfoVariant::SSymmetries;

struct SMirroredBlock {
    CGameCtnBlockInfo* Model;
    u32 VariantIndex, Dir;
};

// Some kinds know their pieces; the others claim what they are.
SSymmetries GetSymmetries(EBlockKind kind, const CGameCtnBlockInfoVariant& variant, u32 piece)
{
    constexpr SSymmetries kAlong{ .H = true }, kAcross{ .V = true }, kCorner{ .D2 = true };
    if (kind == EBlockKind::Road)
        return piece == 1 ? kAcross : piece == 2 ? kCorner : piece <= 5 ? kAlong : SSymmetries();
    if (kind == EBlockKind::RectAsym)
        return piece == 0 ? kAlong : piece <= 4 ? kAcross : piece <= 8 ? kCorner : SSymmetries();
    return variant.ManualSymmetries;
}

// The model or the variant that was made as its mirror image; else the block itself, turned.
std::optional<SMirroredBlock> Mirror(const CGameCtnMacroBlockInfo::SBlock& block)
{
    const CGameCtnBlockInfoVariant* const variant = block.GetVariant();
    if (!variant) return {};
    CGameCtnBlockInfo& model = *block.BlockInfo;
    const u32 dir = block.Dir % 4;
    CGameCtnBlockInfo* const other = model.SymmetricalBlockInfoConnected.Get();
    if (other && other->GetVariant(block.IsGround, block.VariantIndex))
        return { { other, block.VariantIndex, (model.Dir - dir) % 4 } };
    if (model.GetVariant(block.IsGround, variant->SymmetricalVariantIndex))
        return { { &model, variant->SymmetricalVariantIndex, (variant->CardinalDir - dir) % 4 } };
    const SSymmetries symmetries = GetSymmetries(model.GetKind(), *variant, block.MobilIndex);
    if (!symmetries.HasAny()) return {};
    return { { &model, block.VariantIndex, symmetries.MirrorDir(dir) } };
}

} // namespace

bool CGameCtnMacroBlockInfo::CanBeSymmetrised() const
{
    return Connected && std::ranges::all_of(Blocks, [](const SBlock& block) { return Mirror(block).has_value(); });
}

void CGameCtnMacroBlockInfo::Symmetrise(const GmNat3& size, float squareSize)
{
    if (!m_Collection) return;
    Name += u"_Sym";
    ++CatalogPosition;
    for (SBlock& block : Blocks) {
        const std::optional<SMirroredBlock> mirrored = Mirror(block);
        if (!mirrored) continue;
        const GmNat3& blockSize = block.GetVariant()->Size;
        block.Coord.x = size.x - block.Coord.x - (block.Dir % 2 ? blockSize.z : blockSize.x);
        block.BlockInfo = mirrored->Model;
        block.Ident = mirrored->Model->Ident;
        block.VariantIndex = mirrored->VariantIndex;
        block.Dir = mirrored->Dir;
        Watch(*mirrored->Model);
    }
    for (const auto& terrain : AutoTerrains) {
        terrain->Offset.x = s32(std::max(size.x, 1u) - u32(terrain->Offset.x) - 1);
        if (!terrain->Genealogy) continue;
        m_Collection->RebuildGenealogy(*terrain->Genealogy, 0, true);
        terrain->Genealogy->Mirror(true);
        terrain->Genealogy->ClearZones();
    }
    for (SSkin& skin : Skins) skin.Coord.x = size.x - skin.Coord.x - 1;
    for (SUnitIdentifiers& list : UnitIdentifierLists) list.Coord.x = size.x - list.Coord.x - 1;
    for (SItem& item : Items) {
        if (item.BlockCoord != kNoBlockCoord) item.BlockCoord.x = s32(size.x - u32(item.BlockCoord.x) - 1);
        item.Position.x = squareSize * float(size.x) - item.Position.x;
        item.Yaw = -item.Yaw;
        item.Roll = -item.Roll;
    }
    const u32 end = (size.x + 2 * OutOfZoneOrigin.x) * OutOfZoneVolume.Steps.x - 1;
    for (SGameCtnBoxVolume::SBox& box : OutOfZoneVolume.Boxes) {
        std::swap(box.Min.x, box.Max.x);
        box.Min.x = end - box.Min.x;
        box.Max.x = end - box.Max.x;
    }
}

CMwNodRef<CGameCtnMacroBlockInfo> CGameCtnMacroBlockInfo::CreateSymmetrical()
{
    if (!CanBeSymmetrised() || !GenerateBlockInfo(true, false)) return {};
    const CMwNodRef<Self> mirrored = new Self;
    mirrored->CopyFrom(*this);
    mirrored->Skins = Skins;
    mirrored->UnitIdentifierLists = UnitIdentifierLists;
    mirrored->ItemLinks = ItemLinks;
    if (!m_Collection->ConnectMacroBlock(*mirrored)) return {};
    mirrored->Symmetrise(GetSize(), m_Collection->SquareSize);
    mirrored->Initialize(true, false, false);
    return mirrored;
}
