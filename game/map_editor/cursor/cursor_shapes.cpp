// The box, footprint and previews of the map editor's cursor.
#include "game/map/blocks/anchored_object.h"
#include "game/map/blocks/block_info_kinds.h"
#include "game/map/document/challenge.h"
#include "game/map/object_info.h"
#include "game/map_editor/cursor/cursor.h"
#include "game/scene/stage/item_look.h"
#include "hms/item.h"
#include "plug/geometry/tree.h"
#include "plug/geometry/visuals/visual_lines.h"
#include "scene/objects/mobil.h"
#include "scene/scene.h"

#include <algorithm>

constexpr u32 GmNat3::*kAxes[] = { &GmNat3::x, &GmNat3::y, &GmNat3::z };

// Returns the variant that the target asks for. If the model lacks this variant, returns the model's first one of the
// other kind: for the air instead of the ground, or the other way round.
const CGameCtnBlockInfoVariant* CGameCtnCursor::GetVariant() const
{
    if (!m_Target.Model) return nullptr;
    const CGameCtnBlockInfoVariant* const variant =
        m_Target.Model->GetVariant(m_Target.IsGround, m_Target.VariantIndex);
    return variant ? variant : m_Target.Model->GetVariant(!m_Target.IsGround, 0);
}

bool CGameCtnCursor::HasTooMuchToShow(const CGameCtnBlockInfoVariant& variant) const
{
    return m_Target.Model->GroundUsableFromAutoTerrains && variant.HasTooManyUnits();
}

void CGameCtnCursor::PlaceBox(const SBoxPlace& place, std::optional<u32> dir)
{
    m_BoxSize = place.Size;
    GmIso4 location = GetLocation(place.Offset, dir.value_or(kNorth));
    location.Transl.y += m_Lift;
    GetBoxMobil().SetLocation(location);
    if (!m_IsShown) CursorBox->Hide(); // SetFromCells shows the box, even while the cursor is hidden
    DirectionalArrow->Flags.IsVisible = m_IsShown && dir;
}

namespace {

// The cells that a block takes up and, if the editor places ground together with the block, also those of this ground.
struct SBlockCells {
    std::vector<GmInt3> Cells;
    GmInt3 UnitMax; // Box.Max without the cells of the ground
    SBlockBox Box;

    void Add(const GmInt3& cell)
    {
        Cells.push_back(cell);
        Box.Add(cell);
    }
    bool FitsInto(const GmNat3& size) const
    {
        // unsigned, because a file may hold any offsets, and signed differences could overflow
        const auto& [min, max] = Box;
        return u32(max.x) - u32(min.x) < size.x && u32(max.y) - u32(min.y) < size.y && u32(max.z) - u32(min.z) < size.z;
    }
};

SBlockCells CollectCells(const CGameCtnBlockInfoVariant& variant, bool withTerrain)
{
    constexpr u32 kMaxOffset = 0xFFFF; // units with a larger offset lie outside every map
    constexpr s32 kMaxHeight = 255;
    SBlockCells cells;
    for (const auto& unit : variant.BlockUnitInfos) {
        const auto [x, y, z] = unit->Offset;
        cells.Add({ s32(std::min(x, kMaxOffset)), s32(std::min(y, kMaxOffset)), s32(std::min(z, kMaxOffset)) });
    }
    cells.UnitMax = cells.Box.Max;
    if (!withTerrain || !variant.IsGround()) return cells;
    const auto& ground = static_cast<const CGameCtnBlockInfoVariantGround&>(variant);
    for (const auto& terrain : ground.AutoTerrains) {
        const CGameCtnZoneGenealogy* const column = terrain->Genealogy.Get();
        if (!column || column->Zones.size() <= 1) continue;
        for (s32 y = std::max(column->BottomHeight, -kMaxHeight); y < std::min(column->TopHeight, kMaxHeight); ++y)
            cells.Add({ terrain->Offset.x, WrappingSum(y, ground.AutoTerrainHeightOffset), terrain->Offset.z });
    }
    return cells;
}

} // namespace

void CGameCtnCursor::UpdateBlockBox(const GmNat3& mapSize, bool withTerrain)
{
    const CGameCtnBlockInfoVariant* const variant = GetVariant();
    if (!variant || m_Target.Model->GetKind() == EBlockKind::Pylon) return SetUnitBox();
    if (m_Target.Model->IsTerrain()) return UpdateTerrainBox();
    if (!m_IsBoxDirty) return PlaceBox(m_LastBox, m_Target.Dir);

    const bool fitsTerrain =
        withTerrain && variant->IsGround() &&
        static_cast<const CGameCtnBlockInfoVariantGround*>(variant)->ShouldPlaceAutoTerrain(m_Target.VariantIndex == 0);
    const SBlockCells block = CollectCells(*variant, fitsTerrain);
    if (!block.FitsInto(mapSize)) return SetUnitBox();
    m_IsBoxDirty = false;
    const GmInt3 &min = block.Box.Min, &max = block.Box.Max;
    const GmNat3 size{ u32(max.x - min.x) + 1, u32(max.y - min.y) + 1, u32(max.z - min.z) + 1 };
    std::vector<u8> cells(size_t(size.x) * size.y * size.z);
    for (const auto& [x, y, z] : block.Cells)
        cells[CellGridIndex({ u32(x - min.x), u32(y - min.y), u32(z - min.z) }, size)] = 1;
    // puts the arrow above the middle of the box
    const float square = g_CellGeometry.SquareSize, top = float(size.y) * g_CellGeometry.SquareHeight;
    DirectionalArrow->SetLocation({ {}, { float(size.x) * square / 2, top + 2, float(size.z - 1) * square / 2 } });
    CursorBox->SetFromCells(cells, size);
    m_LastBox = { { u32(block.UnitMax.x) + 1, u32(block.UnitMax.y) + 1, u32(block.UnitMax.z) + 1 },
                  GetRotatedOffset(min, m_Target.Dir) };
    PlaceBox(m_LastBox, m_Target.Dir);
}

bool CGameCtnCursor::StoreBoxPlace(const SBoxPlace& place)
{
    const bool isOther = !(std::exchange(m_LastBox, place) == place);
    return std::exchange(m_IsBoxDirty, false) || isOther;
}

// Puts the box around `height` cells of the cursor's column, from the level `bottom` on. If the cursor divides cells
// into parts, the box covers one part of each cell: the same one that the cursor covers in its own cell.
void CGameCtnCursor::UpdateColumnBox(u32 bottom, u32 height)
{
    constexpr u32 kMaxHeight = 255; // no map is higher
    height = std::clamp(height, 1u, kMaxHeight);
    if (StoreBoxPlace({ { 1, height, 1 }, { 0, s32(bottom - Place.Coord.y), 0 } })) {
        const GmNat3& parts = SubdivFactors;
        const GmNat3 size{ parts.x, height * parts.y, parts.z };
        std::vector<u8> cells(size_t(size.x) * size.y * size.z);
        for (u32 i = 0; i < height; ++i)
            cells[CellGridIndex({ std::min(Place.Subdiv.x, parts.x - 1),
                                  std::min(Place.Subdiv.y, parts.y - 1) + i * parts.y,
                                  std::min(Place.Subdiv.z, parts.z - 1) },
                                size)] = 1;
        CursorBox->SetFromCells(cells, { 1, height, 1 }, parts);
    }
    PlaceBox(m_LastBox);
}

void CGameCtnCursor::UpdateTerrainBox()
{
    UpdateColumnBox(Place.Coord.y, m_Target.Model ? u32(m_Target.Model->VariantBaseGround->BlockUnitInfos.size()) : 1);
}

void CGameCtnCursor::UpdateRangeBox(const GmNat3& cursorCell, const GmNat3& lowCell, const GmNat3& highCell)
{
    constexpr u32 kMaxSize = 255;
    const GmNat3 size{ highCell.x - lowCell.x + 1, highCell.y - lowCell.y + 1, highCell.z - lowCell.z + 1 };
    if (std::ranges::any_of(kAxes, [&](auto axis) { return size.*axis - 1 >= kMaxSize; })) return SetUnitBox();
    if (StoreBoxPlace(
            { size,
              { s32(lowCell.x - cursorCell.x), s32(lowCell.y - cursorCell.y), s32(lowCell.z - cursorCell.z) } })) {
        const GmNat3& parts = SubdivFactors;
        const std::vector<u8> cells(size_t(size.x) * size.y * size.z * parts.x * parts.y * parts.z, 1);
        CursorBox->SetFromCells(cells, size, parts);
    }
    PlaceBox(m_LastBox);
}

void CGameCtnCursor::SetBoxFromObject(const CSceneMobil* object)
{
    const CPlugTree* const tree = object ? object->GetTree() : nullptr;
    if (!tree) return;
    // The footprint and the arrow belong to cells, and would stand beside the object.
    CursorBoxShadow->Flags.IsVisible = DirectionalArrow->Flags.IsVisible = false;
    m_IsBoxDirty = true; // the next cell needs a box and a footprint of its own again
    CursorBox->SetFromBox(tree->BBox);
    GetBoxMobil().SetLocation(object->GetLocation());
}

// Footprint.

static CPlugVisualLines& GetLines(const CPlugTree& shadow)
{
    return static_cast<CPlugVisualLines&>(*shadow.GetChilds()[0]->Visual);
}

// Draws the outline of the block on the ground: a line wherever only one of two neighbouring columns belongs to the
// block.
void CGameCtnCursor::DrawFootprint(const CGameCtnBlockInfoVariant& variant) const
{
    const float square = g_CellGeometry.SquareSize;
    // `x` or `z` can be -1, which becomes a very large number. The block has no column there, so the result is false.
    const auto isFilled = [&](u32 x, u32 z) { return variant.GetColumnHeight(x, z) > 0; };
    CPlugVisualLines& lines = GetLines(*CursorBoxShadow);
    const auto add = [&](u32 x, u32 z, u32 toX, u32 toZ) {
        lines.AddLine({ float(x) * square, 0, float(z) * square }, { float(toX) * square, 0, float(toZ) * square }, {});
    };
    for (u32 x = 0; x <= variant.Size.x; ++x)
        for (u32 z = 0; z <= variant.Size.z; ++z) {
            if (isFilled(x, z - 1) != isFilled(x, z)) add(x, z, x + 1, z);
            if (isFilled(x - 1, z) != isFilled(x, z)) add(x, z, x, z + 1);
        }
}

void CGameCtnCursor::DrawSubCell() const
{
    const float x = g_CellGeometry.SquareSize / float(SubdivFactors.x);
    const float z = g_CellGeometry.SquareSize / float(SubdivFactors.z);
    const GmVec3 start{ float(Place.Subdiv.x) * x, 0, float(Place.Subdiv.z) * z };
    const GmVec3 corners[] = { start, start + GmVec3{ x, 0, 0 }, start + GmVec3{ x, 0, z }, start + GmVec3{ 0, 0, z } };
    for (u32 i = 0; i < 4; ++i) GetLines(*CursorBoxShadow).AddLine(corners[i], corners[(i + 1) % 4], {});
}

void CGameCtnCursor::UpdateShadow(s32 heightAboveGround)
{
    if (!std::exchange(m_IsShadowDirty, false)) return;
    CPlugVisualLines& lines = GetLines(*CursorBoxShadow);
    lines.Clear();
    const CGameCtnBlockInfoVariant* const variant = GetVariant();
    const bool isWithinMap = variant && variant->Size.x <= 255 && variant->Size.z <= 255;
    isWithinMap ? DrawFootprint(*variant) : DrawSubCell();
    lines.ComputeBBox();
    const float step = g_CellGeometry.SquareHeight / float(isWithinMap ? 1 : SubdivFactors.y);
    CursorBoxShadow->SetLocation({ {}, { 0, m_ShadowExtraLift - float(heightAboveGround) * step, 0 } });
    CursorBoxShadow->Flags.IsVisible = lines.GetVertexCount() > 0;
    GetBoxMobil().GetTree()->UpdateBBox();
}

// Previews of what the user is about to place.

static bool IsClipOnGround(const CGameCtnBlockInfoVariant& variant, const CGameCtnBlockUnitInfo& unit, u32 side,
                           bool isFree)
{
    if (!variant.IsGround()) return false;
    if (!isFree) {
        const auto level = variant.GetNeighbourGroundLevel(unit.Offset, side);
        return level == CGameCtnBlockInfoVariant::kOnGround || level == CGameCtnBlockInfoVariant::kInSlope;
    }
    const auto& ground = static_cast<const CGameCtnBlockInfoVariantGround&>(variant);
    const CGameCtnAutoTerrain* const terrain = ground.FindAutoTerrainAt(s32(unit.Offset.x), s32(unit.Offset.z));
    return terrain && terrain->Genealogy &&
           IsOnClipHeight(terrain->Genealogy->DescribeGround(ground.AutoTerrainHeightOffset, side), side,
                          s32(unit.Offset.y));
}

// Marks the sides of the previewed block at which other blocks can join, by adding trees to `mobil`. With
// `usesClipsAsMarkers`, these trees show the clips that would close the sides, and otherwise the HelperMobil of each
// clip. Roads get no markers.
void CGameCtnCursor::AddClipMarkers(CSceneMobil& mobil, const CGameCtnBlockInfoVariant& variant,
                                    bool usesClipsAsMarkers) const
{
    if (m_Target.Model->GetKind() == EBlockKind::Road || HasTooMuchToShow(variant)) return;
    const SCellGeometry cells{ g_CellGeometry.SquareSize, g_CellGeometry.SquareHeight };
    for (const auto& unit : variant.BlockUnitInfos)
        for (u32 side = 0; side <= kDown; ++side) {
            const CMwNodRef<CGameCtnBlockInfoClip> clip = unit->GetClip(side);
            if (!clip) continue;
            const bool isOnGround = IsClipOnGround(variant, *unit, side, clip->IsFreeClip());
            if (usesClipsAsMarkers && isOnGround && !clip->IsFreeClip()) continue;
            const CGameCtnBlockInfoVariant& shape = *clip->GetVariant(isOnGround, 0);
            const CSceneMobil* const marker = usesClipsAsMarkers ? shape.GetMobil(0, 0) : shape.HelperMobil.Get();
            if (!marker || !marker->GetTree()) continue;
            const GmIso4 place =
                cells.BlockLocation(MoveBySide(unit->Offset, side), side < 4 ? OppositeSide(side) : 0, { 1, 1, 1 });
            CPlugTree& markers = mobil.FindOrCreateTree(CMwId("HelperTree"));
            const CMwNodRef<CPlugTree> copy = marker->GetTree()->DeepCopy();
            const GmIso4 own = copy->Flags.UseLocation ? copy->Location : GmIso4();
            copy->SetLocation(GmIso4().SetMult(own, place).MultLeftInverse(markers.Location));
            markers.AddChild(copy.Get());
            markers.Flags.IsVisible = true;
        }
}

void CGameCtnCursor::UpdateBlockMobil()
{
    if (!IsAnyPartShown() || !m_Target.Model) return;
    const EBlockKind kind = m_Target.Model->GetKind();
    // A model may have several pieces, for example the middle, the sides and the corners of a rectangle. The cursor
    // shows only the piece `slot`.
    const u32 slot = kind == EBlockKind::Pylon ? 6 : kind == EBlockKind::RectAsym ? 1 : 0;
    const CGameCtnBlockInfoVariant* variant = m_Target.Model->GetVariant(m_Target.IsGround, m_Target.VariantIndex);
    if (!variant || !variant->GetMobil(slot, 0)) variant = m_Target.Model->GetVariant(!m_Target.IsGround, 0);
    const CSceneMobil* const model = variant ? variant->GetMobil(slot, 0) : nullptr;
    GmIso4 location = GetLocation({}, m_Target.Dir);
    location.Transl.y += m_Lift;
    if (std::exchange(m_IsBlockDirty, false) && variant) {
        const bool isEmpty = !model || !model->GetTree() || HasTooMuchToShow(*variant);
        // The mobil leaves the scene while it gets another tree, because a mobil's lights and motions are created when
        // it enters a scene, and removed when it leaves.
        CScene* const scene = BlockMobil->Scene;
        if (scene) scene->RemoveObject(*BlockMobil);
        BlockMobil->SetTree((isEmpty ? CMwNodRef<CPlugTree>(new CPlugTree) : model->GetTree()->DeepCopy()).Get());
        AddClipMarkers(*BlockMobil, *variant, true);
        BlockMobil->Item->SetSolidNotPickable();
        BlockMobil->GetTree()->UpdateBBox();
        if (scene) scene->AddObject(*BlockMobil);
    }
    BlockMobil->SetLocation(location);
}

void CGameCtnCursor::UpdateHelperMobil(std::span<const CGameCtnMacroBlockInfo::SItem> items)
{
    if (!m_Target.Model) return;
    if (std::exchange(m_IsHelperDirty, false)) {
        BlockHelperMobil->SetTree(new CPlugTree);
        m_Target.Model->AttachHelperTrees(*BlockHelperMobil, m_Target.IsGround, m_Target.VariantIndex, true);
        if (const CGameCtnBlockInfoVariant* const first = m_Target.Model->GetVariant(m_Target.IsGround, 0))
            AddClipMarkers(*BlockHelperMobil, *first, false);
        for (const CGameCtnMacroBlockInfo::SItem& item : items) {
            const CMwNodRef<CSceneMobil> mobil = item.ObjectInfo ? BuildObjectInfoMobil(*item.ObjectInfo) : nullptr;
            if (!mobil || !mobil->GetTree()) continue;
            // computes the place of the item within the macroblock
            const CMwNodRef<CGameCtnAnchoredObject> placed = new CGameCtnAnchoredObject;
            placed->ObjectInfo = item.ObjectInfo;
            placed->Yaw = item.Yaw, placed->Pitch = item.Pitch, placed->Roll = item.Roll;
            placed->PivotIndex = item.PivotIndex;
            placed->BlockLocation.Transl = item.Position;
            const GmIso4 place = placed->GetLocation();
            const CMwNodRef<CPlugTree> copy = mobil->GetTree()->DeepCopy();
            copy->SetLocation(copy->Flags.UseLocation ? GmIso4().SetMult(copy->Location, place) : place);
            BlockHelperMobil->GetTree()->AddChild(copy.Get());
        }
        BlockHelperMobil->Item->SetSolidNotPickable();
        BlockHelperMobil->GetTree()->UpdateBBox();
    }
    BlockHelperMobil->SetLocation(GetLocation({}, m_Target.Dir));
}
