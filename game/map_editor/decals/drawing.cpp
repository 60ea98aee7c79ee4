/*
 * Draws the helper lines of the decal editor: the brush, the edited decals, the boxes of all
 * decals in the scene, the cell grid and the edge of the bitmap floor. DrawHelpers decides which
 * of them appear and checks the pointers that the other methods use unchecked. What matters most
 * is drawn first. Colours show the state of a decal or the mode of the brush.
 */
#include "game/map_editor/decals/bitmap_floor.h"
#include "game/map_editor/decals/editor_decals.h"
#include "plug/geometry/visuals/visual_indexed_lines.h"
#include "plug/shading/decals/bitmap_decals.h"
#include "scene/decals/decals_manager.h"
#include "scene/helpers/helper_drawer.h"
#include "scene/pocs/camera.h"

#include <algorithm>

namespace {

constexpr GmVec4 kRed{ 1, 0, 0, 1 }, kGreen{ 0, 1, 0, 1 }, kBlue{ 0, 0, 1, 1 }, kYellow{ 1, 1, 0, 1 },
    kPink{ 1, 0.5f, 1, 1 };

// Draws a box, faint where something stands before it.
void DrawBox(const SSceneHelperDrawSet& set, const SBitmapDecal& decal, GmVec4 color)
{
    const GmBoxAligned box = GetDecalLocalBox(decal);
    set.Lines1->AddAlignedBox(box, decal.Location, color);
    color.w = 0.05f;
    set.Lines0->AddAlignedBox(box, decal.Location, color);
}

void DrawMarker(const SSceneHelperDrawSet& set, const GmVec3& point, float radius, const GmVec4& color)
{
    // One circle lies flat and the other stands upright, so the marker can be seen from above and
    // from the side.
    for (const GmVec3& axis : { GmVec3{ 0, 1, 0 }, GmVec3{ 0, 0, 1 } })
        set.Lines1->AddCircle(color, point, axis, radius, 20);
}

} // namespace

void CGameCtnEditorDecals::DrawHelpers(const SSceneHelperDrawSet& set) const
{
    // The brush and the edited decals come first, because the boxes of all decals together may be more than can be
    // drawn.
    if (m_DecalSet) {
        DrawBrush(set);
        DrawDecals(set);
    }
    if (ShowHelpers)
        for (const auto& [priority, layer] : DecalsMgr->GetLayers())
            for (const SBitmapDecal& decal : layer->GetBitmapDecals()) DrawBox(set, decal, kGreen);
    if (m_IsCellGridShown && m_BitmapDecals && m_View.Camera) DrawCells(set);
    if (!m_Floor) return;
    const SDecalPlane& plane = m_Floor->Plane;
    const float x = SDecalPlane::kWidth / 2, z = plane.Length / 2;
    // The corners are relative to the centre of the plane, and the location passed below moves
    // them there.
    const GmVec3 corners[] = { { -x, 0, -z }, { x, 0, -z }, { x, 0, z }, { -x, 0, z } };
    set.Lines1->AddPolygon(corners, kYellow, { {}, plane.Center });
}

// Draws the cells around the camera as boxes. CellSizeX, CellSizeY and CellSizeZ of the bitmap's decals are the size of
// a cell.
void CGameCtnEditorDecals::DrawCells(const SSceneHelperDrawSet& set) const
{
    const GmVec3 size = { float(m_BitmapDecals->CellSizeX), float(m_BitmapDecals->CellSizeY),
                          float(m_BitmapDecals->CellSizeZ) };
    // A size of 0 would make the divisions below infinite or NaN.
    if (size.x == 0 || size.y == 0 || size.z == 0) return;
    const GmVec3 camera = m_View.Camera->GetLocation().Transl;
    // For a camera at x = 70 and cells 32 wide, this gives 2, and the loop draws the cells from 0
    // to 160. Truncation rounds towards 0, so at x = -10 it gives 0 although the camera is in cell
    // -1; the two extra cells on either side still cover it.
    const GmVec3 middle = { std::trunc(camera.x / size.x), std::trunc(camera.y / size.y),
                            std::trunc(camera.z / size.z) };
    for (float x = -2; x <= 2; ++x)
        for (float y = -2; y <= 2; ++y)
            for (float z = -2; z <= 2; ++z) {
                // The half moves from a cell's corner to its centre: cell 2 has its centre at 2.5
                // * 32 = 80 and reaches from 64 to 96.
                const GmVec3 cell = middle + GmVec3{ x + 0.5f, y + 0.5f, z + 0.5f };
                set.Lines1->AddAlignedBox({ { cell.x * size.x, cell.y * size.y, cell.z * size.z }, size * 0.5f }, {},
                                          kPink);
            }
}

void CGameCtnEditorDecals::DrawDecals(const SSceneHelperDrawSet& set) const
{
    const auto& decals = m_DecalSet->GetBitmapDecals();
    if (EditionMode == EMode::Modify) {
        // The binary search needs m_Selection in ascending order. Its indices must also be valid
        // for `decals`, as they are used below without a check.
        const auto isSelected = [&](u32 i) { return std::ranges::binary_search(m_Selection, i); };
        for (const u32 index : m_Selection) DrawBox(set, decals[index], kRed);
        // A negative m_ModifyIndex means that there is no such decal. Each decal gets one box: red
        // if selected, green for this one, and blue for the rest, which come last.
        if (m_ModifyIndex >= 0 && !isSelected(u32(m_ModifyIndex))) DrawBox(set, decals[m_ModifyIndex], kGreen);
        for (u32 i = 0; i < decals.size(); ++i)
            if (!isSelected(i) && s32(i) != m_ModifyIndex) DrawBox(set, decals[i], kBlue);
        return;
    }
    for (const u32 index : m_Selection) {
        const SBitmapDecal& decal = decals[index];
        DrawBox(set, decal, kYellow);
        // The line starts at the decal's centre and runs against its Z axis. At 1.5 times the half
        // depth it sticks out of the box: with a half depth of 0.4 it is 0.6 long, 0.2 of it
        // outside.
        const float length = 1.5f * GetDecalLocalBox(decal).HalfDiag.z;
        set.Lines1->AddLineDir(decal.Location.Transl, decal.Location.GetAxisZ() * -length, kYellow);
    }
}

void CGameCtnEditorDecals::DrawBrush(const SSceneHelperDrawSet& set) const
{
    const SBitmapDecal& brush = BrushPlace->Decal;
    const GmVec3& point = brush.Location.Transl;
    switch (EditionMode) {
    case EMode::None:
        return;
    case EMode::Place:
        // Red shows that the brush holds no decals to place.
        return DrawBox(set, brush, GetNbDecalsInBrush() != 0 ? kGreen : kRed);
    case EMode::Modify:
        // This mode follows BrushModify, while the other modes take their position from
        // BrushPlace.
        return DrawMarker(set, BrushModify->Decal.Location.Transl, 1, kYellow);
    case EMode::Delete:
        return DrawMarker(set, point, BrushPlace->EraserSize, kRed);
    case EMode::PickSimple:
        // Picking a single decal uses half the width of the brush's decal as the radius, while
        // deleting and picking several use the eraser's size.
        return DrawMarker(set, point, brush.Size.x / 2, kBlue);
    case EMode::PickMulti:
        return DrawMarker(set, point, BrushPlace->EraserSize, kBlue);
    }
}
