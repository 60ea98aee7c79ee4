/*
 * Changes the off-zone of a map by turning its boxes into a grid with one byte for each step,
 * filling a range there and extracting boxes again. ToggleOffZoneInDraggedBox takes this path
 * through SetRange, then flags the change and commits it. ShowOffZone and UpdateOffZoneMesh read
 * the same OutOfZoneVolume, one for the outline in the editor and one for the mesh in the game
 * scene.
 */
#include "game/map_editor/selection/off_zone.h"

#include "core/gm/gm_by_axis.h"
#include "game/application/ctn_app.h"
#include "game/map_editor/editor_common.h"
#include "game/map_editor/placement/placement.h"
#include "game/map_editor/selection/outlines.h"
#include "game/resources.h"
#include "game/scene/game_scene.h"
#include "game/scene/stage/map_stage.h"
#include "game/scene/stage/scene_grids.h"
#include "plug/physics/gm_surf_mesh.h"
#include "scene/scene3d.h"

#include <algorithm>
#include <tuple>

// Boxes include both corners, so the last cell is one less than the size. The size must be at
// least 1 on each axis, because 0 - 1 would wrap around.
static GmNat3 GetLastCell(const GmNat3& size) { return { size.x - 1, size.y - 1, size.z - 1 }; }

void RefineOffZoneSteps(SGameCtnBoxVolume& volume)
{
    // Steps of { 1, 1, 1 } give the factors { 3, 1, 3 }. Steps of 5 do not divide 3, so the volume
    // stays as it is. Scaling waits until all three axes have passed, and the test for 0 comes
    // first because it guards the modulo.
    GmNat3 factors;
    for (u32 GmNat3::*axis : kCellAxes) {
        if (volume.Steps.*axis == 0 || kOffZoneSteps.*axis % (volume.Steps.*axis) != 0) return;
        factors.*axis = kOffZoneSteps.*axis / (volume.Steps.*axis);
    }
    volume.Scale(factors);
}

bool SetRange(SGameCtnBoxVolume& volume, const GmNat3& mapSize, const SGameCtnSubCell& from, const SGameCtnSubCell& to,
              bool isOn)
{
    // The range is changed in this separate grid, so returning early below leaves the volume
    // untouched.
    SGameCtnBoxVolume::SGrid grid = volume.Rasterize({}, GetLastCell(mapSize));
    const GmNat3 a = from.CellToSubUnits(volume.Steps), b = to.CellToSubUnits(volume.Steps);
    SGameCtnBoxVolume::SBox range;
    for (u32 GmNat3::*axis : kCellAxes) {
        // With 3 steps, a map 8 cells wide has the steps 0 to 23. A corner at cell 8, part 0 is
        // step 24 and is refused.
        if (std::max(a.*axis, b.*axis) >= grid.Size.*axis) return false;
        std::tie(range.Min.*axis, range.Max.*axis) = std::minmax(a.*axis, b.*axis);
    }
    grid.FillBox(range, isOn);
    volume.ExtractBoxes(std::move(grid), volume.Steps, {});
    return true;
}

void ToggleOffZoneInDraggedBox(CGameCtnEditorCommon& editor, const SGameCtnSubCell& from, const SGameCtnSubCell& to)
{
    SGameCtnBoxVolume& volume = editor.Challenge->OutOfZoneVolume;
    // This reads the state at `from` before anything changes. That one value goes to the whole
    // box, even if the box was partly marked.
    if (!SetRange(volume, editor.Challenge->Size, from, to, !volume.Contains(from))) return;
    editor.Map.Changes.OffZone = true;
    editor.CommitChange();
}

// Returns the smallest box of cells around the off-zone. The box ends at the border of the map, because the off-zone in
// a file may go on beyond it.
static SGameCtnBoxVolume::SBox GetCellsOf(const SGameCtnBoxVolume& volume, const GmNat3& mapSize)
{
    // Starts inside out, so that the first box sets both ends. Without boxes it stays that way,
    // which is why ShowOffZone must test for an empty volume before it rasterizes.
    SGameCtnBoxVolume::SBox cells{ GetLastCell(mapSize), {} };
    for (const auto& [min, max] : volume.Boxes)
        for (u32 GmNat3::*axis : kCellAxes) {
            cells.Min.*axis = std::min(cells.Min.*axis, min.*axis / (volume.Steps.*axis));
            cells.Max.*axis = std::max(cells.Max.*axis, max.*axis / (volume.Steps.*axis));
        }
    // Min needs no such limit, because it started at the last cell and can only have become
    // smaller.
    for (u32 GmNat3::*axis : kCellAxes) cells.Max.*axis = std::min(cells.Max.*axis, mapSize.*axis - 1);
    return cells;
}

void ShowOffZone(CGameCtnEditorCommon& editor)
{
    if (!editor.Challenge || !editor.Challenge->Grid) return;
    const SGameCtnBoxVolume& volume = editor.Challenge->OutOfZoneVolume;
    const auto [min, max] = GetCellsOf(volume, editor.Challenge->Size);
    constexpr GmColor kViolet{ 0.17f, 0.05f, 0.17f };
    // An empty grid makes ShowOutline hide the box that an earlier call may have shown.
    ShowOutline(editor, editor.OffZoneSelectionBox, kViolet, min,
                volume.Boxes.empty() ? SGameCtnBoxVolume::SGrid() : volume.Rasterize(min, max), volume.Steps);
}

void UpdateOffZoneMesh(CGameCtnEditorCommon& editor)
{
    CGameScene* const scene = editor.GameScene.Get();
    if (scene && scene->Stage && editor.App)
        scene->Stage->OffZoneMesh = BuildChallengeOffZone(*scene, *editor.Challenge, editor.App->Resources.Get());
}
