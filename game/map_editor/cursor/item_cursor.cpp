#include "game/map_editor/cursor/item_cursor.h"

#include "game/cameras/game_camera.h"
#include "game/editors/vehicle_spawn_cursor.h"
#include "game/map/object_info.h"
#include "game/map_editor/cursor/picking.h"
#include "game/map_editor/cursor/targets.h"
#include "game/map_editor/parts.h"
#include "game/map_editor/placement/items.h"
#include "game/map_editor/placement/placement.h"
#include "plug/geometry/tree.h"
#include "scene/objects/mobil.h"
#include "scene/pocs/camera.h"

#include <algorithm>

float SnapToStep(float value, float step, float offset)
{
    // a value halfway between two steps goes to the even one
    return offset + step * std::nearbyint((value - offset) / step);
}

std::optional<GmVec3> SnapToCube(const GmVec3& size, const GmVec3& middle, const GmVec3& otherSize)
{
    SCubeRatio ratio;
    if (!CompareCubeSizes(otherSize, size, &ratio)) return {};
    u32 face = 0; // the cubes will lie side by side along this axis: x, y or z
    for (u32 axis = 1; axis < 3; ++axis)
        if (std::fabs(middle[axis]) / otherSize[axis] > std::fabs(middle[face]) / otherSize[face]) face = axis;
    if (std::fabs(middle[face]) >= otherSize[face] / 2 + size[face]) return {};
    GmVec3 snapped;
    for (u32 axis = 0; axis < 3; ++axis) {
        const float large = std::max(size[axis], otherSize[axis]), small = std::min(size[axis], otherSize[axis]);
        if (axis == face) {
            snapped[axis] = std::copysign((large + small) / 2, middle[axis]);
            // along the other two axes, the item moves in steps that are as long as the smaller cube
        } else if (ratio.IsFirstMultiple || ratio.IsSecondMultiple) {
            const bool isEven = u32(std::lround(large / small)) % 2 == 0;
            const float end = (large - small) / 2;
            snapped[axis] = std::clamp(SnapToStep(middle[axis], small, isEven ? small / 2 : 0), -end, end);
        }
    }
    return snapped;
}

namespace {

// Moves the item that would be placed, or the car of a test drive, to the mouse or the cursor, and turns it.
class CItemMove {
public:
    CItemMove(CGameCtnEditorCommon& editor, SItemMove move)
        : m_Editor(editor), m_Cursor(*editor.VehicleSpawnCursor), m_Place(editor.GetCursor()->Place),
          m_Model(editor.CurrentObjectInfo.Get()), m_Move(move), m_Location(m_Cursor.GetLocation())
    {
    }

    void Run()
    {
        const EPlaceMode mode = m_Editor.GetModes().Place;
        const CGameCtnBlock* const below = FindPosition();
        Turn();
        if (mode == EPlaceMode::Test && below && HasTestSpawn(*below))
            m_Location = below->GetSpawnLocation(GetGrid(m_Editor.Map).GetCellGeometry());
        if (mode == EPlaceMode::Item && m_Model) {
            ChoosePivot();
            const CGameCtnAnchoredObject* const other = GetItemUnderMouse(m_Editor);
            if (!SnapToAnchor() && !SnapToCubes(other) && !(other && SnapToPivots(*other))) SnapToGrid();
        }
        m_Cursor.LocationOverride = m_Location;
        m_Cursor.UsesLocationOverride = true;
    }

private:
    const CGameCtnBlock* FindPosition();
    void Turn();
    void TurnLikeNeighbour(const CGameCtnAnchoredObject& other);
    void ChoosePivot() const;
    // returns the way from the middle of the item's cube to its pivot, for the item as it is turned now
    GmVec3 GetPivotFromMiddle() const;
    bool SnapToAnchor();
    bool SnapToCubes(const CGameCtnAnchoredObject* other);
    bool SnapToPivots(const CGameCtnAnchoredObject& other);
    void SnapToGrid();

    CGameCtnEditorCommon& m_Editor;
    CGameCtnVehicleSpawnCursor& m_Cursor;
    SMapCursorPlace& m_Place;
    CGameCtnObjectInfo* const m_Model;
    const SItemMove m_Move;
    GmIso4 m_Location;
};

// Finds the point where the mouse or the cursor puts the item. Returns the block at that point.
const CGameCtnBlock* CItemMove::FindPosition()
{
    const CMapGrid& grid = GetGrid(m_Editor.Map);
    const EPlaceMode mode = m_Editor.GetModes().Place;
    const std::optional<GmVec3> point = GetPointUnderMouse(m_Editor);
    if (point && (!m_Editor.IsCursorMovedByKeys || mode == EPlaceMode::Item)) {
        if (!m_Move.KeepsPosition) m_Location.Transl = *point + GmVec3{ 0, mode == EPlaceMode::Test ? 0.5f : 0, 0 };
        return grid.GetBlockAtWorldPos(*point);
    }
    const GmVec3 middle = grid.CoordToWorld(m_Place.Coord) + GmVec3{ 0, grid.GetCellGeometry().SquareHeight / 2, 0 };
    if (!m_Move.KeepsPosition) m_Location.Transl = middle;
    return grid.GetBlockAt(m_Place.Coord);
}

void CItemMove::Turn()
{
    const bool isItem = m_Editor.GetModes().Place == EPlaceMode::Item;
    const float pitch = isItem ? m_Place.Pitch : 0, roll = isItem ? m_Place.Roll : 0;
    const GmVec3 position = m_Location.Transl;
    m_Location.SetFromQuat(GmQuat().SetFromEuler(m_Place.Yaw.AngleFromSteps(), pitch, roll));
    m_Location.Transl = position;
}

void CItemMove::TurnLikeNeighbour(const CGameCtnAnchoredObject& other)
{
    if (!m_Move.TurnsLikeNeighbour) return;
    m_Place.Yaw = SGameCtnAngleSteps::AngleToSteps(other.Yaw);
    if (!m_Model->Flags.YawOnly) {
        m_Place.Pitch = other.Pitch;
        m_Place.Roll = other.Roll;
    }
    Turn();
}

// Unless the user has chosen a pivot, chooses the one with which the item stands on the surface under the mouse: for a
// box on the ground, the lowest one. The current pivot stays unless another one lies clearly closer to this surface.
void CItemMove::ChoosePivot() const
{
    const CSceneCamera* const camera = m_Editor.GameCamera ? m_Editor.GameCamera->SceneCamera.Get() : nullptr;
    const auto& pivots = m_Model->PivotPositions;
    if (!camera || pivots.empty() || m_Editor.IsPivotChosen) return;
    const GmVec3 view = camera->GetLocation().GetAxisZ(), normal = GetNormalUnderMouse(m_Editor);
    const float side = Dot(normal, view);
    const GmVec3 inwards = side == 0 ? view : side < 0 ? -normal : normal;
    const CSceneMobil* const shown = m_Cursor.GetItemMobil();
    const GmVec3 half = shown && shown->GetTree() ? shown->GetTree()->BBox.HalfDiag : GmVec3();
    const float margin = std::max(0.1f * std::max({ half.x, half.y, half.z }), 0.00001f);
    const u32 count = u32(pivots.size()), first = m_Editor.CurrentPivot % count;
    float best = std::numeric_limits<float>::lowest();
    for (u32 i = 0; i < count; ++i) {
        const u32 pivot = (first + i) % count;
        const float depth = Dot(GmVec3(pivots[pivot]).MultMat3(m_Location), inwards);
        if (depth <= best) continue;
        m_Editor.CurrentPivot = pivot;
        best = depth + margin;
    }
}

GmVec3 CItemMove::GetPivotFromMiddle() const
{
    const auto& pivots = m_Model->PivotPositions;
    const GmVec3 pivot = m_Editor.CurrentPivot < pivots.size() ? pivots[m_Editor.CurrentPivot] : GmVec3();
    return (pivot - m_Model->CubeCenter).MultMat3(m_Location);
}

// Moves an item that can only stand on an anchor to that of the block at the cursor. Returns false for other items, and
// if the block has no anchor.
bool CItemMove::SnapToAnchor()
{
    const CMapGrid& grid = GetGrid(m_Editor.Map);
    if (m_Model->Flags.IsFreelyAnchorable) return false;
    const CMwNodRef<CGameCtnAnchorPoint> anchor = FindItemAnchor(grid, *m_Model, m_Place.Coord);
    if (!anchor) return false;
    const GmIso4 block = anchor->Block->GetLocation(grid.GetCellGeometry());
    m_Location.Transl = GmVec3(anchor->LocationInBlock.Transl).MultIso4(block);
    return true;
}

// Items have cubes that stick to each other: see SnapToCube. Moves the item beside `other`, which is under the mouse.
// If `other` is null, or if its cube does not fit, moves the item to the nearest place beside any other item. Returns
// false if no place is near enough.
bool CItemMove::SnapToCubes(const CGameCtnAnchoredObject* other)
{
    const GmVec3 middle = m_Location.Transl - GetPivotFromMiddle();
    const CGameCtnAnchoredObject* nearest = nullptr;
    GmVec3 place;
    SCubeRatio ratio;
    const auto fits = [&](const CGameCtnAnchoredObject* item) {
        return item && item->ObjectInfo && CompareCubeSizes(item->ObjectInfo->CubeSize, m_Model->CubeSize, &ratio);
    };
    const auto tryItem = [&](const CGameCtnAnchoredObject& item) {
        const GmIso4 frame = item.GetCubeCenterLocation();
        GmVec3 offset = middle - frame.Transl;
        const std::optional<GmVec3> snapped =
            SnapToCube(m_Model->CubeSize, offset.MultMat3Transposed(frame), item.ObjectInfo->CubeSize);
        if (!snapped) return;
        const GmVec3 there = GmVec3(*snapped).MultIso4(frame);
        if (nearest && SquaredLength(there - middle) >= SquaredLength(place - middle)) return;
        nearest = &item;
        place = there;
    };
    if (fits(other))
        tryItem(*other);
    else
        for (const auto& item : m_Editor.Challenge->AnchoredObjects)
            if (fits(item.Get())) tryItem(*item);
    if (!nearest) return false;
    TurnLikeNeighbour(*nearest);
    m_Location.Transl = place + GetPivotFromMiddle();
    return true;
}

bool CItemMove::SnapToPivots(const CGameCtnAnchoredObject& other)
{
    const u32 count = other.ObjectInfo ? u32(other.ObjectInfo->PivotPositions.size()) : 0;
    std::optional<GmVec3> nearest;
    float distance = GetGrid(m_Editor.Map).GetCellGeometry().SquareSize / 8;
    for (u32 pivot = 0; pivot < count; ++pivot) {
        const GmVec3 point = other.GetLocationAtPivot(pivot).Transl;
        if (Length(point - m_Location.Transl) >= distance) continue;
        distance = Length(point - m_Location.Transl);
        nearest = point;
    }
    if (!nearest) return false;
    TurnLikeNeighbour(other);
    m_Location.Transl = *nearest;
    return true;
}

void CItemMove::SnapToGrid()
{
    const float horizontal = m_Model->GridHorizontalSize, vertical = m_Model->GridVerticalSize;
    const GmVec3 steps{ horizontal, vertical, horizontal };
    for (u32 axis = 0; axis < 3; ++axis)
        if (steps[axis] > 0)
            m_Location.Transl[axis] = SnapToStep(m_Location.Transl[axis], steps[axis], m_Model->GridOffset[axis]);
}

} // namespace

void UpdateItemCursor(CGameCtnEditorCommon& editor, SItemMove move)
{
    if (editor.VehicleSpawnCursor && editor.Cursor && editor.Challenge && editor.Challenge->Grid)
        CItemMove(editor, move).Run();
}

bool CanPlaceItem(const CGameCtnEditorCommon& editor, const GmNat3& cell)
{
    const CGameCtnVehicleSpawnCursor* const items = editor.VehicleSpawnCursor.Get();
    const CGameCtnObjectInfo* const model = editor.CurrentObjectInfo.Get();
    if (!items || !model || !GetGrid(editor.Map).IsWorldPosInMap(items->GetLocation().Transl)) return false;
    const bool isOnItem = GetItemUnderMouse(editor);
    return model->Flags.IsFreelyAnchorable ? isOnItem || GetGrid(editor.Map).GetBlockUnitAt(cell)
                                           : !isOnItem && FindItemAnchor(GetGrid(editor.Map), *model, cell);
}
