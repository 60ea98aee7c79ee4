#include "game/map_editor/cursor/targets.h"

#include "game/cameras/editor_camera.h"
#include "game/cameras/game_camera.h"
#include "game/editors/edit_view_context.h"
#include "game/map_editor/cursor/cursor.h"
#include "game/map_editor/cursor/picking.h"
#include "game/map_editor/placement/placement.h"
#include "game/map_editor/placement/terrain.h"
#include "plug/geometry/tree.h"
#include "scene/objects/mobil.h"
#include "scene/pocs/camera.h"

#include <algorithm>

// The height of a block, and its place within the map.

// If the block would be placed together with ground of its own, returns the variant that it would have. Otherwise,
// returns null. SnapGroundHeight tells on which level such a block stands.
static const CGameCtnBlockInfoVariantGround* GetGroundShaper(const SBlockPlacementCheck& check,
                                                             const CGameCtnBlockInfo& model)
{
    const CGameCtnBlockInfoVariantGround* const variant =
        check.IsGround ? model.GetVariantGround(check.VariantIndex) : nullptr;
    return variant && variant->ShouldPlaceAutoTerrain(check.VariantIndex == 0) ? variant : nullptr;
}

static bool CanFloat(const CGameCtnBlockInfo* model) { return model && model->IsVariantAirUsable(); }

u32 GetBlockGroundHeight(CGameCtnEditorCommon& editor, CGameCtnBlockInfo* model, const GmNat3& cell, u32 dir)
{
    const CMapGrid& grid = GetGrid(editor.Map);
    const u32 ground = u32(std::max(grid.GetTerrainHeightAt(cell.x, cell.z), 0));
    const EPlaceMode mode = editor.GetModes().Place;
    if (mode == EPlaceMode::Terraform || mode == EPlaceMode::Test) return ground;
    if (model) {
        const SBlockPlacementCheck check = editor.Map.CanPlaceBlock(*model, { cell.x, ground, cell.z }, dir, false);
        if (const auto* const variant = GetGroundShaper(check, *model))
            return SnapGroundHeight(grid, { *variant, { cell.x, ground, cell.z }, dir }, false);
        if (check.IsGround) return ground;
    }
    return cell.y < ground ? ground : std::clamp(editor.CursorLevel, ground, cell.y);
}

// Moves `cell` back as far as the block sticks out of the map. Does nothing if the cell itself is outside.
static void KeepBlockInMap(CGameCtnEditorCommon& editor, CGameCtnBlockInfo& model, GmNat3& cell, u32 dir)
{
    const CMapGrid& grid = GetGrid(editor.Map);
    if (!grid.IsInSize(cell)) return;
    const SBlockPlacementCheck check = editor.Map.CanPlaceBlock(model, cell, dir, false);
    const CGameCtnBlockInfoVariant* const variant = model.GetVariant(check.IsGround, check.VariantIndex);
    if (!variant || variant->BlockUnitInfos.empty()) return;
    const auto [min, max] = variant->GetRotatedBox(check.Dir);
    const auto keep = [&](u32 GmNat3::*axis, s32 GmInt3::*offset) {
        const s64 last = s64(grid.GetSize().*axis) - 1 - max.*offset;
        cell.*axis = u32(std::max<s64>({ std::min<s64>(cell.*axis, last), -s64(min.*offset), 0 }));
    };
    keep(&GmNat3::x, &GmInt3::x), keep(&GmNat3::y, &GmInt3::y), keep(&GmNat3::z, &GmInt3::z);
}

// The target of the mouse or the keys.

namespace {

struct SGroundSearch {
    bool TakesLowest = false;
    bool IsUpToCursor = false;
    bool IsExact = false; // only takes blocks that begin on the level itself, not below it
};

// Returns the highest cell under the mouse that has a block, which may be ground, and that `search` allows. With
// TakesLowest, returns the lowest one. Returns kBesideMap if there is none. The mouse points at one cell of each level.
SGameCtnSubCell GetGroundUnderMouse(const CGameCtnEditorCommon& editor, SGroundSearch search)
{
    const CMapGrid& grid = GetGrid(editor.Map);
    SGameCtnSubCell found{ kBesideMap, {} };
    const u32 end = search.IsUpToCursor ? std::min(editor.CursorLevel + 1, grid.GetSize().y) : grid.GetSize().y;
    for (u32 level = 0; level < end; ++level) {
        const SGameCtnSubCell place = GetCellUnderMouse(editor, level);
        const CGameCtnBlock* const block = grid.GetBlockAt(place.Cell);
        if (!block || (search.IsExact ? block->Coord.y != level : block->Coord.y > level)) continue;
        found = place;
        if (search.TakesLowest) break;
    }
    return found;
}

// Moves `cell` to what the mouse points at, if that is a clip, the ground, or a block on the ground. But `cell` stays
// if it is nearer to the camera. If `cell` is inside the ground in the end, moves it to the level on which the block
// there begins.
void SnapToUnitUnderMouse(const CGameCtnEditorCommon& editor, GmNat3& cell)
{
    const CMapGrid& grid = GetGrid(editor.Map);
    const auto getDistance = [&](const GmNat3& to) {
        return Length(grid.CoordToWorld(to) - editor.GameCamera->SceneCamera->GetLocation().Transl);
    };
    if (const CGameCtnBlockUnit* const unit = GetBlockUnitUnderMouse(editor)) {
        const CGameCtnBlock& block = *unit->Block;
        const GmNat3 there = unit->GetAbsoluteCoord();
        const bool isMeant =
            block.IsClip() || (block.Flags.IsGround && (!grid.IsInSize(cell) || grid.HasGroundSurface(block.Coord)));
        if (isMeant && (!grid.IsInSize(cell) || getDistance(there) <= getDistance(cell))) cell = there;
    }
    if (grid.GetHeightClassAt(cell) == EHeightRelation::Inside)
        if (const CGameCtnBlock* const block = grid.GetBlockAt(cell)) cell.y = block->Coord.y;
}

// Returns the cell of a point a little above the surface, because the surface itself may lie between two cells.
std::optional<GmNat3> GetCellOfPointUnderMouse(const CGameCtnEditorCommon& editor)
{
    const CMapGrid& grid = GetGrid(editor.Map);
    std::optional<GmVec3> point = GetPointUnderMouse(editor);
    if (!point) return {};
    point->y += grid.GetCellGeometry().SquareHeight / 10;
    return grid.IsWorldPosInMap(*point) ? std::optional(grid.WorldToCoord(*point)) : std::nullopt;
}

SGameCtnSubCell GetPlaceUnderMouse(const CGameCtnEditorCommon& editor)
{
    const SMapEditorModes modes = editor.GetModes();
    const CGameCtnBlockInfo* const model = editor.GetCurrentArticle();
    SGameCtnSubCell place;
    if (modes.Place == EPlaceMode::Terraform && !modes.IsSelecting()) {
        place = GetGroundUnderMouse(editor, { .TakesLowest = true, .IsExact = true });
        SnapToUnitUnderMouse(editor, place.Cell);
        return place;
    }
    const bool isOnLevel = CanFloat(model) || modes.IsEditingBlockModel() || modes.Place == EPlaceMode::OffZone ||
                           modes.HasNoPlacingCursor() || modes.IsSelecting() || editor.Map.HackMixMapping;
    if (isOnLevel) return GetCellUnderMouse(editor, editor.CursorLevel);
    if (modes.Place == EPlaceMode::Item && editor.CurrentObjectInfo) {
        if (const CGameCtnBlockUnit* const unit = GetBlockUnitUnderMouse(editor))
            return { unit->GetAbsoluteCoord(), {} };
        return { GetCellOfPointUnderMouse(editor).value_or(kBesideMap), {} };
    }
    if (model && !model->IsVariantGroundUsable())
        place = GetGroundUnderMouse(editor, { .IsExact = true });
    else
        place = GetGroundUnderMouse(editor, { .IsUpToCursor = true });
    if (modes.Place != EPlaceMode::Test)
        SnapToUnitUnderMouse(editor, place.Cell);
    else if (const std::optional<GmNat3> cell = GetCellOfPointUnderMouse(editor))
        place.Cell = *cell;
    return place;
}

bool FindTargetOfMouse(CGameCtnEditorCommon& editor, SGameCtnEditEvent& event)
{
    const CMapGrid& grid = GetGrid(editor.Map);
    const SMapEditorModes modes = editor.GetModes();
    CGameCtnBlockInfo* const model = editor.GetCurrentArticle();
    SGameCtnSubCell place = GetPlaceUnderMouse(editor);
    if (model && modes.Place != EPlaceMode::Terraform && modes.Edit == EEditMode::Place) {
        const u32 dir = event.CursorTo.Yaw.Dir;
        KeepBlockInMap(editor, *model, place.Cell, dir);
        if (grid.IsInSize(place.Cell))
            if (const auto* const variant =
                    GetGroundShaper(editor.Map.CanPlaceBlock(*model, place.Cell, dir, false), *model))
                place.Cell.y = SnapGroundHeight(grid, { *variant, place.Cell, dir }, false);
    }
    if (!grid.IsInSize(place.Cell)) return false;
    event.CursorTo.Coord = place.Cell;
    event.CursorTo.Subdiv = place.Sub;
    return true;
}

bool FindTargetOfKeys(CGameCtnEditorCommon& editor, SGameCtnEditEvent& event)
{
    const SMapEditorModes modes = editor.GetModes();
    CGameCtnBlockInfo* const model = editor.GetCurrentArticle();
    const u32 dir = event.CursorTo.Yaw.Dir;
    GmNat3 cell = event.CursorTo.Coord;
    const bool keepsLevel = editor.IsUnderground || modes.CanCursorGoUnderground() || modes.HasNoPlacingCursor() ||
                            modes.IsSelecting() || editor.Map.HackMixMapping || modes.Place == EPlaceMode::Test ||
                            modes.Place == EPlaceMode::Item || CanFloat(model);
    if (!keepsLevel) cell.y = GetBlockGroundHeight(editor, model, cell, dir);
    if (model) KeepBlockInMap(editor, *model, cell, dir);
    if (!GetGrid(editor.Map).IsInSize(cell)) return false;
    if (!keepsLevel && event.MovesCursor && modes.Place != EPlaceMode::Terraform) editor.SetCursorLevel(cell.y);
    event.CursorTo.Coord = cell;
    return true;
}

} // namespace

bool FindCursorTarget(CGameCtnEditorCommon& editor, SGameCtnEditEvent& event)
{
    const bool hasChanged = event.MovesCursor || event.RaisesCursor || event.LowersCursor || event.TurnsByQuarter ||
                            event.TurnsSlightly || event.ChangesModel;
    if (editor.GetModes().PicksUnderMouse()) return true;
    if (!hasChanged && !event.ChangesEditMode && !event.ChangesPlaceMode) return true;
    if (event.CursorFollowsMouse ? FindTargetOfMouse(editor, event) : !hasChanged || FindTargetOfKeys(editor, event))
        return true;
    event.CursorTo.Coord = event.CursorFrom.Coord;
    event.CursorTo.Subdiv = event.CursorFrom.Subdiv;
    return event.MovesCursor = false;
}

// Raising and lowering the cursor.

bool HasTestSpawn(const CGameCtnBlock& block)
{
    return block.IsStart() || block.IsStartFinish() || block.IsCheckpoint();
}

static GmNat3 GetCarriedSize(const CGameCtnEditorCommon& editor, const GmNat3& cell, u32 dir)
{
    const CGameCtnBlockInfo* const model = editor.GetCurrentArticle();
    if (!model) return { 1, 1, 1 };
    GmNat3 size = model->GetVariant(GetGrid(editor.Map).IsGroundPlacement(model, cell, dir), 0)->Size;
    if (dir == kEast || dir == kWest) std::swap(size.x, size.z);
    return size;
}

// Returns how far the thing that the cursor carries reaches beyond the map: the sum over all axes, in cells.
static u32 GetOverhang(const CGameCtnEditorCommon& editor, const GmNat3& cell, u32 dir)
{
    const GmNat3 size = GetCarriedSize(editor, cell, dir), map = GetGrid(editor.Map).GetSize();
    const auto get = [](u32 end, u32 limit) { return end > limit ? end - limit : 0; };
    return get(cell.x + size.x, map.x) + get(cell.y + size.y, map.y) + get(cell.z + size.z, map.z);
}

bool CanCursorStepTo(const CGameCtnEditorCommon& editor, const GmNat3& from, const GmNat3& cell, u32 dir)
{
    if (CanCursorBeAt(editor, cell, dir)) return true;
    const EPlaceMode mode = editor.GetModes().Place;
    if (mode == EPlaceMode::Item || mode == EPlaceMode::Test || !editor.Challenge || !editor.Challenge->Grid)
        return false;
    if (!GetGrid(editor.Map).IsInSize(cell) || cell.y == 0) return false;
    const u32 overhang = GetOverhang(editor, from, dir);
    return overhang != 0 && GetOverhang(editor, cell, dir) <= overhang;
}

bool CanCursorBeAt(const CGameCtnEditorCommon& editor, const GmNat3& cell, u32 dir)
{
    if (!editor.Challenge || !editor.Challenge->Grid) return false;
    const CMapGrid& grid = GetGrid(editor.Map);
    if (!grid.IsInSize(cell) || cell.y == 0) return false;
    const EPlaceMode mode = editor.GetModes().Place;
    if (mode == EPlaceMode::Item) return false;
    if (mode == EPlaceMode::Test) {
        const EHeightRelation height = grid.GetHeightClassAt(cell);
        if (height == EHeightRelation::OnGround || height == EHeightRelation::Above) return true;
        const CGameCtnBlock* const block = grid.GetBlockAt(cell);
        return block && HasTestSpawn(*block);
    }
    const GmNat3 size = GetCarriedSize(editor, cell, dir);
    return grid.IsInSize({ cell.x + size.x - 1, cell.y + size.y - 1, cell.z + size.z - 1 });
}

// Returns whether raising or lowering the cursor only changes CursorLevel, and leaves the cursor itself in its cell,
// for example because the cursor carries a block that cannot float.
static bool StaysOnGround(const CGameCtnEditorCommon& editor)
{
    using enum EPlaceMode;
    const SMapEditorModes modes = editor.GetModes();
    if (editor.Map.HackMixMapping) return false;
    if (modes.Place == Terraform || modes.Place == Item || modes.Place == Test) return true;
    const CGameCtnBlockInfo* const model = editor.GetCurrentArticle();
    return !modes.IsSelecting() && model && !CanFloat(model);
}

static bool ChangeLevel(CGameCtnEditorCommon& editor, SGameCtnEditEvent& event, u32 level, const GmNat3& target)
{
    if (!StaysOnGround(editor)) {
        event.CursorTo.Coord = target;
        event.MovesCursor = true;
    }
    editor.SetCursorLevel(level);
    if (event.CursorFollowsMouse && editor.OrbitalCameraControl) {
        // The view rises with the cursor at once, because otherwise another cell would be under the pointer.
        FollowCursor(editor, event);
        editor.OrbitalCameraControl->UpdateLocation();
        editor.ShowCamera(*editor.OrbitalCameraControl);
    }
    return true;
}

bool RaiseCursor(CGameCtnEditorCommon& editor, SGameCtnEditEvent& event)
{
    const u32 level = editor.CursorLevel + 1;
    if (level + 1 >= GetGrid(editor.Map).GetSize().y) return false;
    const GmNat3 target{ event.CursorTo.Coord.x, std::max(event.CursorTo.Coord.y, level), event.CursorTo.Coord.z };
    return (StaysOnGround(editor) || CanCursorBeAt(editor, target, event.CursorTo.Yaw.Dir)) &&
           ChangeLevel(editor, event, level, target);
}

// Returns false if the cursor would be below the ground in `cell` although it may not go there. It may do so in some
// modes, and with a block that belongs below the ground.
static bool IsAboveGround(const CGameCtnEditorCommon& editor, const GmNat3& cell, u32 dir)
{
    const CMapGrid& grid = GetGrid(editor.Map);
    const SMapEditorModes modes = editor.GetModes();
    const CGameCtnBlockInfo* const model = editor.GetCurrentArticle();
    if (editor.IsUnderground || modes.CanCursorGoUnderground() || modes.IsSelecting() || editor.Map.HackMixMapping ||
        (model && model->VariantBaseAir->IsAllUnderground()))
        return true;
    if (!model) return grid.GetTerrainHeightAt(cell.x, cell.z) < s32(cell.y);
    const CGameCtnBlockInfoVariant& variant = *model->GetVariant(grid.IsGroundPlacement(model, cell, dir), 0);
    for (u32 unit = 0; unit < variant.BlockUnitInfos.size(); ++unit) {
        const EHeightRelation height = grid.GetHeightClassAt(CMapGrid::GetUnitCell(variant, unit, cell, dir));
        if (height == EHeightRelation::Below || height == EHeightRelation::NoGround) return false;
    }
    return true;
}

bool LowerCursor(CGameCtnEditorCommon& editor, SGameCtnEditEvent& event)
{
    if (editor.CursorLevel <= 1) return false;
    const u32 level = editor.CursorLevel - 1, dir = event.CursorTo.Yaw.Dir;
    const GmNat3 target{ event.CursorTo.Coord.x, std::min(event.CursorTo.Coord.y, level), event.CursorTo.Coord.z };
    // While the mouse keeps the cursor on the ground, below the level, only the view goes down.
    const bool isAllowed = target == event.CursorTo.Coord || IsAboveGround(editor, target, dir);
    return (StaysOnGround(editor) || (CanCursorBeAt(editor, target, dir) && isAllowed)) &&
           ChangeLevel(editor, event, level, target);
}

// The camera follows the cursor.

GmVec2 GetCameraWayToEdge(const GmRect& cursorRect, float cameraAngle, float step)
{
    const float cosine = std::cos(cameraAngle) * step, sine = std::sin(cameraAngle) * step;
    GmVec2 way;
    if (cursorRect.XMin < -0.95f) way = way + GmVec2{ -cosine, sine };
    if (cursorRect.XMax > 0.95f) way = way + GmVec2{ cosine, -sine };
    if (cursorRect.YMin < -0.7f) way = way + GmVec2{ -sine, -cosine };
    if (cursorRect.YMax > 0.9f) way = way + GmVec2{ sine, cosine };
    return way;
}

static float GetCursorHeight(const CGameCtnEditorCommon& editor)
{
    const SCellGeometry& cells = GetGrid(editor.Map).GetCellGeometry();
    return cells.GridFloorY + cells.SquareHeight * float(editor.CursorLevel);
}

bool KeepCursorOnScreen(CGameCtnEditorCommon& editor)
{
    const SGameEditViewContext view = GetMouseView(editor);
    if (!view.Camera || !editor.OrbitalCameraControl) return false;
    const GmIso4 toView = view.GetViewIso();
    const GmFrustum frustum = view.GetFrustum();
    const CSceneMobil& box = *editor.Cursor->GetCursorBox().Mobil;
    GmRect cursorRect{ 1, 1, -1, -1 };
    // Only the box around the cells has to stay on the screen. The footprint does not, because it may lie far below.
    const CPlugTree& cells = *box.GetTree()->GetChilds()[0];
    for (const GmVec3& corner : cells.BBox.GetCorners()) {
        const GmVec3 point = GmVec3(corner).MultIso4(box.GetLocation()).MultIso4(toView);
        if (point.z < frustum.ZNear) continue;
        const GmRect window = frustum.GetWindowAtDepth(point.z);
        const float x = 2 * (point.x - window.XMin) / (window.XMax - window.XMin) - 1;
        const float y = 2 * (point.y - window.YMin) / (window.YMax - window.YMin) - 1;
        cursorRect = { std::min(cursorRect.XMin, x), std::min(cursorRect.YMin, y), std::max(cursorRect.XMax, x),
                       std::max(cursorRect.YMax, y) };
    }
    editor.CameraTargetMinX = cursorRect.XMin, editor.CameraTargetMaxX = cursorRect.XMax;
    editor.CameraTargetMinZ = cursorRect.YMin, editor.CameraTargetMaxZ = cursorRect.YMax;
    const SCameraOrbitalKey key = editor.OrbitalCameraControl->GetOrbitKey();
    editor.CameraAngle = key.Yaw;
    const GmVec2 way = GetCameraWayToEdge(cursorRect, key.Yaw, GetGrid(editor.Map).GetCellGeometry().SquareSize);
    editor.OrbitalCameraControl->SetTargetedPosition(
        { key.Target.x + way.x, GetCursorHeight(editor), key.Target.z + way.y });
    return (cursorRect.XMin < -1) != (cursorRect.XMax > 1) || (cursorRect.YMin < -1) != (cursorRect.YMax > 1);
}

void FollowCursor(CGameCtnEditorCommon& editor, const SGameCtnEditEvent& event)
{
    if (!editor.OrbitalCameraControl || editor.OrbitalCameraControl->IsDraggingOrGliding()) return;
    if (event.MovesCursor && !event.CursorFollowsMouse)
        KeepCursorOnScreen(editor);
    else
        editor.OrbitalCameraControl->SetTargetHeight(GetCursorHeight(editor));
}
