#include "core/gm/gm_plane.h"
#include "game/map/blocks/block_info_kinds.h"
#include "game/map/catalog/collection.h"
#include "game/map/macroblock/macro_block_info.h"
#include "game/map/object_info.h"
#include "game/map/terrain/zone_transition.h"
#include "plug/character/char_phy_special_property.h"
#include "plug/traffic/spline_3d.h"
#include "system/archive_nod.h"

#include <algorithm>
#include <optional>

namespace {

using SSymmetries = CGameCtnBlockInfoVariant::SSymmetries;

struct SMirroredBlock {
    CGameCtnBlockInfo* Model;
    u32 VariantIndex, Dir;
};

// Returns in which ways a block is symmetrical. For roads and blocks of the kind RectAsym, this follows from the number
// of the shown piece. For other blocks, the variant's ManualSymmetries tell it.
SSymmetries GetSymmetries(EBlockKind kind, const CGameCtnBlockInfoVariant& variant, u32 piece)
{
    constexpr SSymmetries kAlong{ .H = true }, kAcross{ .V = true }, kCorner{ .D2 = true };
    if (kind == EBlockKind::Road)
        return piece == 1 ? kAcross : piece == 2 ? kCorner : piece <= 5 ? kAlong : SSymmetries();
    if (kind == EBlockKind::RectAsym)
        return piece == 0 ? kAlong : piece <= 4 ? kAcross : piece <= 8 ? kCorner : SSymmetries();
    return variant.ManualSymmetries;
}

// Returns the model or the variant that was made as the block's mirror image, or else the block itself, turned. Returns
// nothing if the block has no mirror image.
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

// Returns whether a piece of ground has a mirror image. Ordinary ground has one. A transition of the type Custom needs,
// like a block, a mirrored model or a symmetry of its own.
bool HasMirrorImage(const CGameCtnAutoTerrain& terrain, const CGameCtnCollection& collection)
{
    if (!terrain.Genealogy) return true;
    CGameCtnZoneGenealogy column;
    column.CopyIdsFrom(*terrain.Genealogy);
    collection.RebuildGenealogy(column, 0, true);
    if (!column.IsCurrentTransition()) return true;
    const auto& transition = static_cast<const CGameCtnZoneTransition&>(*column.CurrentZone);
    if (transition.TransitionType != EZoneTransitionType::Custom) return true;
    const CMwNodRef<CGameCtnBlockInfo> model = transition.GetBlockInfo();
    if (!model) return false;
    collection.PrepareBlockInfo(model.Get());
    const CGameCtnBlockInfo* const other = model->SymmetricalBlockInfoConnected.Get();
    return other ? bool(other->ZoneLink) : model->VariantBaseGround->ManualSymmetries.HasAny();
}

CMwNodRef<CPlugSpline3D> Mirror(const CPlugSpline3D& spline, float width)
{
    const CMwNodRef<CPlugSpline3D> mirrored = new CPlugSpline3D;
    for (u32 i = 0; i < spline.GetPointCount(); ++i) {
        const auto [x, y, z] = spline.GetPoint(i);
        mirrored->AddPoint({ width - x, y, z });
    }
    mirrored->ExtraValues = spline.ExtraValues;
    return mirrored;
}

// Mirrors the place of a decal, and its picture too: an arrow that points to the left then points to the right.
void Mirror(SBitmapDecal& decal, float width)
{
    GmIso4& location = decal.Location;
    location.Reflect({ { 1, 0, 0 }, -width / 2 });
    location.SetFromAxes(-location.GetAxisX(), location.GetAxisY(), location.GetAxisZ());
    decal.FlipU = !decal.FlipU;
}

void Mirror(SGameCtnDecalSet& set, float width, CSystemFids& folder)
{
    std::vector<SBitmapDecal> decals = set.GetDecals(folder);
    for (SBitmapDecal& decal : decals) Mirror(decal, width);
    set.SetDecals(std::move(decals), {}, folder);
}

void Mirror(CGameCtnAutoTerrain& terrain, u32 columns, const CGameCtnCollection& collection)
{
    terrain.Offset.x = s32(std::max(columns, 1u) - u32(terrain.Offset.x) - 1);
    if (!terrain.Genealogy) return;
    collection.RebuildGenealogy(*terrain.Genealogy, 0, true);
    terrain.Genealogy->Mirror(true);
    terrain.Genealogy->ClearZones();
}

void Mirror(CGameCtnMacroBlockInfo::SItem& item, u32 columns, float width)
{
    if (item.BlockCoord != CGameCtnMacroBlockInfo::kNoBlockCoord)
        item.BlockCoord.x = s32(columns - u32(item.BlockCoord.x) - 1);
    item.Position.x = width - item.Position.x;
    item.Yaw = -item.Yaw;
    item.Roll = -item.Roll;
    if (!item.ObjectInfo) return;
    // The model itself is not mirrored. If it lies at one side of its pivot, whose place Position is, it is still at
    // that side, and has to move to the other one.
    GmVec3 way{ 2 * item.ObjectInfo->GetPivotLocation(item.PivotIndex).Transl.x, 0, 0 };
    item.Position -= way.MultMat3(GmMat3().SetFromQuat(GmQuat().SetFromEuler(item.Yaw, item.Pitch, item.Roll)));
}

void Mirror(SGameCtnBoxVolume& volume, u32 columns)
{
    const u32 last = columns * volume.Steps.x - 1;
    for (SGameCtnBoxVolume::SBox& box : volume.Boxes) {
        std::swap(box.Min.x, box.Max.x);
        box.Min.x = last - box.Min.x;
        box.Max.x = last - box.Max.x;
    }
}

} // namespace

bool CGameCtnMacroBlockInfo::CanBeSymmetrised() const
{
    return Connected && m_Collection &&
           std::ranges::all_of(Blocks, [](const SBlock& block) { return Mirror(block).has_value(); }) &&
           std::ranges::all_of(AutoTerrains,
                               [&](const auto& terrain) { return HasMirrorImage(*terrain, *m_Collection); });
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
        DisconnectWhenGone(*mirrored->Model);
        if (!block.CharPhyProperty) continue;
        block.CharPhyProperty = CloneNodViaArchive(*block.CharPhyProperty);
        block.CharPhyProperty->JumpPadDestinationOffset.x *= -1;
    }
    for (const auto& terrain : AutoTerrains) Mirror(*terrain, size.x, *m_Collection);
    for (SSkin& skin : Skins) skin.Coord.x = size.x - skin.Coord.x - 1;
    for (SUnitCards& list : UnitIdentifierLists) list.Coord.x = size.x - list.Coord.x - 1;
    const float width = squareSize * float(size.x);
    for (SItem& item : Items) Mirror(item, size.x, width);
    for (auto& spline : TrafficPathSplines) spline = Mirror(*spline, width);
    for (auto& [values, id] : AnimationSlots) { // values[0] is an angle, and the next three are a place
        values[0] = -values[0];
        values[1] = width - values[1];
    }
    if (CSystemFids* const folder = m_Collection->FolderDecalModels.Get()) Mirror(DecalSet, width, *folder);
    Mirror(OutOfZoneVolume, size.x + 2 * OutOfZoneOrigin.x);
}

CMwNodRef<CGameCtnMacroBlockInfo> CGameCtnMacroBlockInfo::CreateSymmetrical()
{
    if (!CanBeSymmetrised()) return {};
    if (!GeneratedBlockInfo) Initialize();
    const CMwNodRef<Self> mirrored = new Self;
    mirrored->CopyFrom(*this);
    mirrored->Skins = Skins;
    mirrored->UnitIdentifierLists = UnitIdentifierLists;
    mirrored->ItemLinks = ItemLinks;
    mirrored->TrafficPathSplines = TrafficPathSplines;
    mirrored->AnimationSlots = AnimationSlots;
    if (m_Collection->FolderDecalModels) mirrored->DecalSet.SetData(DecalSet.DecalData);
    if (!m_Collection->ConnectMacroBlock(*mirrored)) return {};
    mirrored->Symmetrise(GetSize(), m_Collection->SquareSize);
    mirrored->Initialize();
    return mirrored;
}
