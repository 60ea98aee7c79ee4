/*
 * Lets the user work in the map itself, in two modes: editing the cells of a clip's trigger, and
 * choosing where the drive for a ghost starts. An Enter method checks what its mode needs and
 * creates its objects, Update then follows the pointer in each frame, and Leave removes the
 * objects again. For triggers, m_Level and the pointer give m_Cell, and a drag from m_DragStart to
 * m_Cell becomes a box that EndBox toggles in the trigger. For recording, StartGhostRecording
 * starts the task, and TakeStart hands out the chosen place once. The later methods use the map's
 * grid unchecked, so they rely on the tests made on entering.
 */
#include "game/media_tracker/map_modes.h"

#include "core/text/i18n.h"
#include "game/application/ctn_app.h"
#include "game/cameras/game_camera.h"
#include "game/cameras/user_input.h"
#include "game/editors/edit_view_context.h"
#include "game/editors/outline_box.h"
#include "game/editors/vehicle_spawn_cursor.h"
#include "game/map/decoration/decoration.h"
#include "game/map/document/challenge.h"
#include "game/map/grid/map_grid.h"
#include "game/media_tracker/editor.h"
#include "game/media_tracker/tasks.h"
#include "game/media_tracker/trigger_edits.h"
#include "game/scene/game_scene.h"
#include "hms/view/viewport.h"
#include "plug/geometry/tree.h"
#include "plug/geometry/visuals/visual_indexed_triangles.h"
#include "plug/shading/shader_apply.h"
#include "scene/objects/mobil.h"
#include "scene/pocs/camera.h"
#include "scene/scene3d.h"

#include <algorithm>

// Also accepts an empty slot, or an object that never got into a scene. The slot is empty
// afterwards, so the destructor can repeat what Leave has already done.
static void TakeAway(CMwNodRef<CSceneMobil>& mobil)
{
    if (mobil && mobil->Scene) mobil->RemoveFromScene();
    mobil = {};
}

static void TakeAway(CMwNodRef<CGameOutlineBox>& box)
{
    if (box) TakeAway(box->Mobil);
    box = {};
}

CMapModes::~CMapModes()
{
    TakeAway(m_Cursor);
    TakeAway(TriggerOutlineBox);
    TakeAway(TriggerZoneMobil);
}

const CGameCtnChallenge& CMapModes::GetMap() const { return *m_Editor.GetMap(); }

static bool HasGrid(const CGameCtnZizuzUzeveda& editor) { return editor.GetMap() && editor.GetMap()->Grid; }

// Needs a map with a grid. Without a scene the box is still made, so callers can use it without a
// test, but it is not shown anywhere.
CMwNodRef<CGameOutlineBox> CMapModes::NewBox() const
{
    const CMwNodRef<CGameOutlineBox> box = new CGameOutlineBox;
    box->Create(GetMap().Grid->GetGroundOffset());
    box->Color = { 0.05f, 0.17f, 0.05f, 1 };
    CScene3d* const scene = m_Editor.GameScene ? m_Editor.GameScene->GetScene() : nullptr;
    if (scene) scene->AddObject(*box->Mobil);
    return box;
}

// Entering and leaving the modes, for triggers and for recording a ghost.

void CMapModes::EnterTriggers()
{
    if (m_Editor.IsModal() || !HasGrid(m_Editor) || !m_Editor.GetTrigger()) return;
    m_Editor.Select(-1);
    const CGameCtnDecorationSize* const size = GetMap().Decoration ? GetMap().Decoration->DecoSize.Get() : nullptr;
    // Starts one level above the decoration's base height, but inside the map. With a base height
    // of 8, a map 32 levels high gives level 9, and one 6 levels high gives level 5.
    m_Level = std::min(size ? size->BaseHeight + 1 : 1, GetMap().Size.y - 1);
    // Both boxes must exist before ShowCursor and ShowCells run, because these use them without a
    // test.
    m_Cursor = NewBox();
    TriggerOutlineBox = NewBox();
    m_Editor.SetEditionMode(m_Editor.kTriggers);
    ShowCursor();
    ShowCells();
    ShowReference();
}

void CMapModes::EnterGhostRecording()
{
    if (m_Editor.IsModal() || !HasGrid(m_Editor) || !m_Editor.App || !m_Editor.GameScene) return;
    m_Editor.Select(-1);
    m_Start = new CGameCtnVehicleSpawnCursor;
    m_Start->Init(*m_Editor.GameScene, *m_Editor.App, GetMap());
    m_IsStartChosen = false;
    m_Editor.SetEditionMode(m_Editor.kRecordGhost);
}

// May be called in any mode, and Deactivate does so. Only the two modes of this class are reset,
// so another edition mode stays as it is. The level, the last cell and the start's direction are
// kept for the next time.
void CMapModes::Leave()
{
    TakeAway(m_Cursor);
    TakeAway(TriggerOutlineBox);
    TakeAway(TriggerZoneMobil);
    if (m_Start && m_Editor.App) m_Start->Release(*m_Editor.App);
    m_Start = {};
    m_IsDragging = m_IsStartChosen = false;
    if (m_Editor.EditionMode == m_Editor.kTriggers || m_Editor.EditionMode == m_Editor.kRecordGhost)
        m_Editor.SetEditionMode(m_Editor.kNoMode);
}

void CMapModes::Update()
{
    if (m_Editor.EditionMode == m_Editor.kTriggers) {
        UpdateCell();
        // The end of a drag is found by asking for the button in each frame. UpdateCell has run
        // just before, so the box reaches the cell where the pointer is now.
        if (m_IsDragging && !SCameraUser().IsDown(Input("_MouseButLeft"))) EndBox();
        m_Editor.StatusText =
            CClassicI18n::s_Instance.Translate(u"$s$ff0LeftClick$fff to add/remove trigger block, "
                                               u"$ff0Ctrl+RightClick$fff to set/rotate reference frame");
    }
    if (m_Editor.EditionMode == m_Editor.kRecordGhost) UpdateStart();
}

// The cursor.

void CMapModes::ChangeLevel(s32 by)
{
    // Calculates with signed numbers, so that level 0 with a step of -1 stays 0 instead of
    // wrapping. The inner max keeps the upper limit from falling below the lower one, which
    // std::clamp requires. The cursor is not moved here: UpdateCell notices the new level in the
    // next frame, because the level is part of the cell it compares.
    m_Level = u32(std::clamp(s32(m_Level) + by, 0, std::max(s32(GetMap().Size.y) - 1, 0)));
}

void CMapModes::TakePickedLevel()
{
    const CHmsViewport* const viewport = m_Editor.App ? m_Editor.App->Viewport.Get() : nullptr;
    if (!viewport || !viewport->Picker->Result.Corpus) return;
    GmVec3 point = viewport->Picker->Result.PickPosZ;
    // A point on the floor of a level, or slightly below it, belongs to that level.
    point.y += GetMap().Grid->GetCellGeometry().SquareHeight / 4;
    // Only the height of the picked cell is used. If cells are 8 high, a point 1 below a floor was
    // raised by 2, so it lies 1 above that floor and gives its level.
    if (GetMap().Grid->IsWorldPosInMap(point)) m_Level = GetMap().Grid->WorldToCoord(point).y;
}

// Moves the cursor to the cell under the pointer. Does nothing while the pointer is outside the map.
void CMapModes::UpdateCell()
{
    const SGameEditViewContext view{ .Viewport = m_Editor.App->Viewport,
                                     .InputPort = m_Editor.App->InputPort,
                                     .Camera = m_Editor.GameCamera ? m_Editor.GameCamera->SceneCamera.Get() : nullptr };
    const auto ray = view.GetCursorRay();
    if (!ray) return;
    const auto& [origin, direction] = *ray;
    const SCellGeometry& cells = GetMap().Grid->GetCellGeometry();
    const float height = cells.SquareHeight * float(m_Level) + cells.GridFloorY;
    // Finds where the ray meets the floor of the chosen level. From a height of 100 down to 40,
    // with a direction of -0.5, the way is 120.
    const float way = (height - origin.y) / direction.y;
    // Written as a negation so that NaN is refused too, which results when a level ray starts
    // exactly on the plane. It also refuses planes behind the origin, and those too far away or
    // parallel to the ray.
    if (!(way >= 0 && way < 1e6f)) return;
    const GmVec3 point = { origin.x + direction.x * way, height, origin.z + direction.z * way };
    if (!GetMap().Grid->IsWorldPosInMap(point)) return;
    // The level comes from m_Level and not from the converted point, because the point lies
    // exactly on the border of two levels and rounding could give the lower one.
    const GmNat3 cell = GetMap().Grid->WorldToCoord(point), place = { cell.x, m_Level, cell.z };
    if (place == m_Cell) return;
    m_Cell = place;
    ShowCursor();
}

void CMapModes::BeginBox()
{
    UpdateCell(); // the pointer may have moved since the last frame
    // If the pointer is outside the map, this is the last cell that it was on.
    m_DragStart = m_Cell;
    m_IsDragging = true;
}

// Builds the box around two corner cells, given in any order, with both included. If cells are 32
// wide, x from 5 to 3 gives 96 to 192, which is three cells, because the far side gets 1 added.
// Heights are counted from level 0, without GridFloorY.
static GmBoxAligned GetBox(const GmNat3& a, const GmNat3& b, const SCellGeometry& cells)
{
    const auto place = [&](u32 x, u32 y, u32 z) {
        return GmVec3{ float(x) * cells.SquareSize, float(y) * cells.SquareHeight, float(z) * cells.SquareSize };
    };
    return GmBoxAligned().SetMinMax(place(std::min(a.x, b.x), std::min(a.y, b.y), std::min(a.z, b.z)),
                                    place(std::max(a.x, b.x) + 1, std::max(a.y, b.y) + 1, std::max(a.z, b.z) + 1));
}

void CMapModes::ShowCursor()
{
    m_Cursor->SetFromBox(GetBox(m_IsDragging ? m_DragStart : m_Cell, m_Cell, GetMap().Grid->GetCellGeometry()));
    m_Cursor->Show();
}

// Triggers.

void CMapModes::EndBox()
{
    // Cleared before ShowCursor, so that the cursor shrinks back to a single cell. m_DragStart
    // keeps its value and is still needed below.
    m_IsDragging = false;
    ShowCursor();
    SGameCtnMediaClipTrigger* const trigger = m_Editor.GetTrigger();
    if (!trigger) return;
    const u32 other =
        FindOtherClipInBox(*m_Editor.EditedClipGroup, u32(m_Editor.GetSelection().Clip), m_DragStart, m_Cell);
    const bool mayOverlap = m_Editor.ZizuzUzevedaContext->ClipGroup == EMapClipGroup::GamePlay;
    // Returns before the trigger is touched, so a refused box changes nothing and does not mark
    // the map as modified. Only clips of the GamePlay group may share cells.
    if (other != CGameCtnMediaClipGroup::kNone && !mayOverlap)
        return m_Editor.ShowMessage(u"Clip number %1 already has a trigger here.", FromUtf8(std::to_string(other)));
    ToggleTriggerBox(*trigger, m_DragStart, m_Cell);
    m_Editor.MarkMapAsModified();
    ShowCells();
    m_Editor.Refresh();
}

void CMapModes::ShowCells()
{
    const GmNat3& size = GetMap().Size;
    std::vector<u8> cells(size_t(size.x) * size.y * size.z);
    for (const GmNat3& cell : m_Editor.GetTrigger()->Coords) // a file may name cells outside the map
        if (GetMap().Grid->IsInSize(cell)) cells[CellGridIndex(cell, size)] = 1;
    // Hiding matters when the last cell was removed, because the outline of the earlier cells
    // would otherwise stay visible.
    TriggerOutlineBox->SetFromCells(cells, size) ? TriggerOutlineBox->Show() : TriggerOutlineBox->Hide();
}

void CMapModes::SetOrTurnReference()
{
    if (!m_Editor.GetTrigger()) return;
    SetOrTurnTriggerReference(*m_Editor.GetTrigger(), m_Cell);
    m_Editor.MarkMapAsModified();
    ShowReference();
}

// Makes a flat arrow along z that starts at the origin. For a size of 32, the shaft is 6.4 wide
// and ends at 25.6, and the head is 12.8 wide there and ends in a point at 32.
static CMwNodRef<CSceneMobil> NewArrow(float size)
{
    const GmVec4 color{ 0.05f, 0.17f, 0.05f, 1 };
    // `half` and `wide` are negative, so that the front of the arrow faces up.
    const float half = -0.1f * size, head = 0.8f * size, wide = -0.2f * size;
    const CMwNodRef<CPlugVisualIndexedTriangles> visual = new CPlugVisualIndexedTriangles;
    visual->AddPolygon({ { -half, 0, 0 }, { half, 0, 0 }, { half, 0, head }, { -half, 0, head } }, color);
    visual->AddPolygon({ { -wide, 0, head }, { wide, 0, head }, { 0, 0, size } }, color);
    visual->ComputeBBox();
    const CMwNodRef<CPlugShaderApply> shader = new CPlugShaderApply;
    // The colour is given to the vertices above, so the shader must take it from them.
    shader->SetVertexColor(CPlugShaderGeneric::CopyVertex);
    const CMwNodRef<CPlugTree> tree = new CPlugTree;
    tree->SetVisualAndShading(*visual, *shader);
    const CMwNodRef<CSceneMobil> mobil = new CSceneMobil;
    mobil->SetTree(tree.Get());
    return mobil;
}

void CMapModes::ShowReference()
{
    const SGameCtnMediaClipTrigger& trigger = *m_Editor.GetTrigger();
    CScene3d* const scene = m_Editor.GameScene ? m_Editor.GameScene->GetScene() : nullptr;
    if (!trigger.HasReferenceCell() || !scene) return;
    const SCellGeometry& cells = GetMap().Grid->GetCellGeometry();
    // The arrow is made once and only moved after that, until Leave takes it away.
    if (!TriggerZoneMobil) {
        TriggerZoneMobil = NewArrow(cells.SquareSize);
        scene->AddObject(*TriggerZoneMobil);
    }
    auto [position, angles] = trigger.GetLocation(cells.SquareSize, cells.SquareHeight);
    // The trigger's location does not contain the height of the grid's floor, so it is added here.
    position.y += cells.GridFloorY;
    TriggerZoneMobil->SetLocation(BuildLocation(position, angles, true));
}

// Recording.

void CMapModes::TurnStart() { m_StartDir = NextCardinal(m_StartDir); }

void CMapModes::StartGhostRecording()
{
    // Set before the status changes, so that the choice is already there when the task asks for it
    // with TakeStart.
    m_IsStartChosen = true;
    m_Editor.SetStatus(MediaTask::RecordGhost);
}

bool CMapModes::TakeStart(GmIso4* location)
{
    // The exchange clears the choice, so a second call returns false until the user chooses again.
    // `location` is left untouched whenever the result is false.
    if (!m_Start || !std::exchange(m_IsStartChosen, false)) return false;
    *location = m_Start->GetLocation();
    return true;
}

// Moves the start to the place under the pointer. On a block with a waypoint, such as a start or a checkpoint, the
// start moves to the place where players spawn.
void CMapModes::UpdateStart()
{
    const CHmsViewport* const viewport = m_Editor.App ? m_Editor.App->Viewport.Get() : nullptr;
    // With nothing under the pointer, the start stays at its last place.
    if (!viewport || !viewport->Picker->Result.Corpus) return;
    const GmVec3 point = viewport->Picker->Result.PickPosZ;
    const CGameCtnBlock* const block = GetMap().Grid->GetBlockAtWorldPos(point);
    const bool isWaypoint = block && block->BlockInfo && block->BlockInfo->WayPointType != EWayPointType::None;
    m_Start->SetOrientation(m_StartDir, 0);
    m_Start->Location.Transl = point;
    // Written in each frame, so that the start follows the pointer again once it has left a
    // waypoint block.
    m_Start->UsesLocationOverride = isWaypoint;
    if (isWaypoint) m_Start->LocationOverride = block->GetSpawnLocation(GetMap().Grid->GetCellGeometry());
    m_Start->IsShown = true;
    m_Start->UpdateVisibility();
    m_Start->UpdateLocation();
}
