/*
 * Draws outlines around cells by marking them in a grid of bytes and giving that grid to a
 * CGameOutlineBox. ShowCells builds the grid from a list of cells and ShowDraggedBox from the two
 * corners of a drag, and both end in ShowOutline, which creates, fills, places and shows the box.
 * The editor keeps a separate box for each kind of outline and reuses it from call to call. The
 * functions do not track changes, so they must be called again when the cells, the mode or the
 * drag change.
 */
#include "game/map_editor/selection/outlines.h"

#include "game/editors/outline_box.h"
#include "game/map_editor/cursor/picking.h"
#include "game/map_editor/editor_common.h"
#include "game/map_editor/parts.h"
#include "game/map_editor/placement/placement.h"
#include "game/map_editor/placement/terrain.h"
#include "game/scene/game_scene.h"
#include "scene/objects/mobil.h"
#include "scene/scene3d.h"

#include <algorithm>
#include <tuple>

constexpr GmColor kGreen{ 0.05f, 0.17f, 0.05f }, kRed{ 0.17f, 0.05f, 0.05f };
constexpr GmColor kYellow{ 0.17f, 0.17f, 0 };
// Both corners belong to the box: the cells 2 to 4 have the size 3.
static GmNat3 GetSizeOfBox(const GmNat3& min, const GmNat3& max)
{
    return { max.x - min.x + 1, max.y - min.y + 1, max.z - min.z + 1 };
}

void HideOutline(const CMwNodRef<CGameOutlineBox>& box)
{
    if (box) box->Hide();
}

void ShowOutline(const CGameCtnEditorCommon& editor, CMwNodRef<CGameOutlineBox>& box, const GmColor& color,
                 const GmNat3& first, const SGameCtnBoxVolume::SGrid& grid, const GmNat3& steps)
{
    // Returns before the box is created, so an outline that has had nothing to show costs no scene
    // object.
    if (grid.Bytes.empty()) return HideOutline(box);
    if (!box) {
        box = new CGameOutlineBox;
        box->Create(0);
    }
    // Without a scene, the box is still filled and stays outside. A later call adds it once there
    // is a scene, and the test of Mobil->Scene keeps it from being added twice.
    CScene3d* const scene = editor.GameScene ? editor.GameScene->GetScene() : nullptr;
    if (scene && !box->Mobil->Scene) scene->AddObject(*box->Mobil);
    box->Color = { color.r, color.g, color.b, 1 };
    // The size of the grid must be a multiple of `steps`: 12 steps at 3 for each cell make 4
    // cells.
    const GmNat3 blocks{ grid.Size.x / steps.x, grid.Size.y / steps.y, grid.Size.z / steps.z };
    // Hides the box on failure, as it could otherwise go on showing the cells of an earlier call.
    if (!box->SetFromCells(grid.Bytes, blocks, steps)) return box->Hide();
    const CMapGrid& cells = GetGrid(editor.Map);
    // The grid counts from its own corner, so the whole box is moved to where `first` lies in the
    // world.
    box->Mobil->SetLocation({ {}, cells.CoordToWorldCorner(first) + GmVec3{ 0, cells.GetGroundOffset(), 0 } });
    box->Show();
}

// Shows an outline around the cells, in a grid that is no larger than they need.
void ShowCells(const CGameCtnEditorCommon& editor, CMwNodRef<CGameOutlineBox>& box, const GmColor& color,
               std::span<const GmNat3> cells)
{
    // Also guards cells[0] in the next step.
    if (cells.empty()) return HideOutline(box);
    GmNat3 min = cells[0], max = cells[0];
    for (const GmNat3& cell : cells)
        for (u32 GmNat3::*axis : kCellAxes) {
            min.*axis = std::min(min.*axis, cell.*axis);
            max.*axis = std::max(max.*axis, cell.*axis);
        }
    // The cells { 5, 1, 7 } and { 7, 1, 8 } need a grid of { 3, 1, 2 }, in which the second one is
    // at { 2, 0, 1 }. A cell that is listed twice sets the same byte again.
    SGameCtnBoxVolume::SGrid grid(GetSizeOfBox(min, max));
    for (const auto& [x, y, z] : cells) grid.At(x - min.x, y - min.y, z - min.z) = 1;
    ShowOutline(editor, box, color, min, grid);
}

// The box from DragFrom to DragTo, which the user draws.

static bool IsDrawingBoxes(const SMapEditorModes& modes)
{
    // In these modes the box keeps the levels and the parts of cells that the user has drawn. In
    // the others, GetDraggedBox widens it to whole cells and takes its levels from elsewhere.
    const bool isPlacing = modes.Edit == EEditMode::Place;
    return (modes.Place == EPlaceMode::CopyPaste && modes.IsSelecting()) ||
           (isPlacing && (modes.Place == EPlaceMode::CustomSelection || modes.Place == EPlaceMode::OffZone));
}

// Returns the lowest and the highest level of the box that shows a drawn rectangle of ground. The box contains the
// lowest ground in the rectangle. In the edit mode Place, the box also contains the ground that is to be placed, or the
// cursor if this ground does not fit. In other modes, it contains the cursor and the highest ground in the rectangle.
static std::pair<u32, u32> GetTerrainLevels(const CGameCtnEditorCommon& editor, const GmNat3& min, const GmNat3& max)
{
    const CMapGrid& grid = GetGrid(editor.Map);
    const bool isPlaced = editor.GetModes().Edit == EEditMode::Place;
    const CGameCtnBlockInfo* const model = editor.CurrentTerrainBlockInfo.Get();
    // The ground is looked up at the cell where the drag began, and its level then serves for the
    // whole rectangle.
    const auto placed = isPlaced && model ? GetGroundWith(grid, *model, editor.DragFrom.Cell) : nullptr;
    // The top level is one below TopHeight: a TopHeight of 5 gives level 4. Raising the height to
    // at least 1 first keeps the unsigned result from wrapping around at 0.
    const u32 level = placed ? u32(std::max(placed->TopHeight, 1)) - 1 : editor.GetCursor()->Place.Coord.y;
    u32 bottom = level, top = level;
    for (u32 x = min.x; x <= max.x; ++x)
        for (u32 z = min.z; z <= max.z; ++z) {
            const CGameCtnZoneGenealogy* const ground = grid.GetTerrainCell({ x, 0, z });
            if (!ground) continue;
            // A negative height must become 0 before the cast, because -1 as u32 would be a huge
            // level and the minimum would miss it.
            bottom = std::min(bottom, u32(std::max(ground->BottomHeight, 0)));
            if (!isPlaced) top = std::max(top, u32(std::max(ground->TopHeight, 1)) - 1);
        }
    return { bottom, top };
}

SDraggedBox GetDraggedBox(const CGameCtnEditorCommon& editor)
{
    const SGameCtnSubCell &from = editor.DragFrom, &to = editor.DragTo;
    const SMapEditorModes modes = editor.GetModes();
    const GmNat3& steps = editor.GetCursor()->SubdivFactors;
    // Starts with the parts of whole cells, from 0 to the last one. Only the modes that draw boxes
    // replace them below.
    SDraggedBox box{ {}, { {}, { steps.x - 1, steps.y - 1, steps.z - 1 } } };
    for (u32 GmNat3::*axis : kCellAxes) {
        // Pairs compare by cell first and by part second, so a part stays with its cell. From cell
        // 2, part 2 to cell 3, part 0, the minimum is (2, 2) and the maximum (3, 0). Sorting the
        // parts on their own would give 0 and 2, and so a larger box.
        const auto getPlace = [axis](const SGameCtnSubCell& corner) {
            return std::pair(corner.Cell.*axis, corner.Sub.*axis);
        };
        // The braces matter: this form of std::minmax returns values, while the form with two
        // arguments would return references to temporaries that are gone after this line.
        const auto [min, max] = std::minmax({ getPlace(from), getPlace(to) });
        box.Min.Cell.*axis = min.first;
        box.Max.Cell.*axis = max.first;
        if (IsDrawingBoxes(modes)) std::tie(box.Min.Sub.*axis, box.Max.Sub.*axis) = std::pair(min.second, max.second);
    }
    if (IsDrawingBoxes(modes)) return box;
    // The box becomes flat at the level of the cursor, whatever levels the corners of the drag
    // have. Terraform then replaces both levels, using the x and z found above.
    box.Min.Cell.y = box.Max.Cell.y = editor.GetCursor()->Place.Coord.y;
    if (modes.Place == EPlaceMode::Terraform)
        std::tie(box.Min.Cell.y, box.Max.Cell.y) = GetTerrainLevels(editor, box.Min.Cell, box.Max.Cell);
    return box;
}

void ShowDraggedBox(CGameCtnEditorCommon& editor)
{
    if (!editor.IsDraggingBox || editor.DragFrom == editor.DragTo) return HideOutline(editor.DragBox);
    const auto [min, max] = GetDraggedBox(editor);
    const GmNat3 size = GetSizeOfBox(min.Cell, max.Cell), &steps = editor.GetCursor()->SubdivFactors;
    // The grid has room for whole cells, although the box may begin and end within them.
    SGameCtnBoxVolume::SGrid grid({ size.x * steps.x, size.y * steps.y, size.z * steps.z });
    // Counts from the first cell of the box, not of the map. With 3 steps, a box from cell 2, part
    // 1 to cell 3, part 0 marks the steps 1 to 3 of the 6 in its grid.
    const auto fromCorner = [&](const SGameCtnSubCell& place) {
        const auto& [x, y, z] = place.Cell;
        return SGameCtnSubCell{ { x - min.Cell.x, y - min.Cell.y, z - min.Cell.z }, place.Sub }.CellToSubUnits(steps);
    };
    grid.FillBox({ fromCorner(min), fromCorner(max) }, 1);
    ShowOutline(editor, editor.DragBox, kBlueOutline, min.Cell, grid, steps);
}

// Selected cells.

void OutlineSelectionOrPickableBlocks(CGameCtnEditorCommon& editor)
{
    if (!editor.Challenge || !editor.Challenge->Grid) return;
    const EPlaceMode mode = editor.GetModes().Place;
    if (mode == EPlaceMode::CopyPaste) return ShowCells(editor, editor.SelectionBox, kYellow, editor.SelectedCoords);
    // Stays empty in modes without pickable blocks, so that ShowCells hides what an earlier mode
    // has shown. Units at level 0 or outside the map are left out, the latter because the grid
    // should not grow beyond the map.
    std::vector<GmNat3> cells;
    if (mode == EPlaceMode::Skin || mode == EPlaceMode::Cards || mode == EPlaceMode::BlockProperty)
        for (const auto& block : editor.Challenge->Blocks)
            if (IsPickable(*block, mode, *editor.Challenge->Collection))
                for (const auto& unit : block->BlockUnits)
                    if (const GmNat3 cell = unit->GetAbsoluteCoord(); cell.y > 0 && GetGrid(editor.Map).IsInSize(cell))
                        cells.push_back(cell);
    ShowCells(editor, editor.SelectionBox, mode == EPlaceMode::Cards ? kRed : kGreen, cells);
}

void ShowCustomSelection(CGameCtnEditorCommon& editor)
{
    // Coordinates outside the map are skipped here but stay in CustomSelectionCoords.
    std::vector<GmNat3> cells;
    for (const GmNat3& cell : editor.CustomSelectionCoords)
        if (GetGrid(editor.Map).IsInSize(cell)) cells.push_back(cell);
    ShowCells(editor, editor.CustomSelectionBox, editor.CustomSelectionColor, cells);
    // This must come after ShowCells, which makes the box visible again. The hidden box still gets
    // the present cells and color.
    if (!editor.ShowsCustomSelection) HideOutline(editor.CustomSelectionBox);
}

void OutlineCellsBelowGround(CGameCtnEditorCommon& editor)
{
    const CMapGrid& grid = GetGrid(editor.Map);
    const GmNat3& size = editor.Challenge->Size;
    std::vector<GmNat3> cells;
    // Climbs each column from level 1 and stops at the first level that is not below the ground.
    // If the levels 1 to 8 are below it and 9 is not, the column adds 8 cells. The test of y comes
    // first, so no level above the map is looked up.
    for (u32 x = 0; x < size.x; ++x)
        for (u32 z = 0; z < size.z; ++z)
            for (u32 y = 1; y < size.y && grid.GetHeightClassAt({ x, y, z }) == EHeightRelation::Below; ++y)
                cells.push_back({ x, y, z });
    ShowCells(editor, editor.UndergroundBox, kBlueOutline, cells);
}
