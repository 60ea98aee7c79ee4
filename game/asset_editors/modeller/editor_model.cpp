/*
 * Holds the mesh being edited and keeps its display, cursor, camera and undo steps in agreement
 * with it. Init takes the scene and camera, InitFromSolid loads a solid into the mesh, and Update
 * then advances everything once per frame until Stop. Tools change the mesh between BeginTool and
 * FinishTool or CancelTool, and EndEdit turns the difference into one undo step. Undo and redo put
 * a whole new mesh in place through Restore, which first drops the pointers into the old one. The
 * solid itself changes only in SaveToSolid.
 */
#include "game/asset_editors/modeller/editor_model.h"

#include "core/commands/cmd_buffer_core.h"
#include "game/asset_editors/modeller/display.h"
#include "game/asset_editors/modeller/edit_pos3d.h"
#include "game/asset_editors/modeller/editor_tex_coords.h"
#include "game/asset_editors/modeller/mesh_errors.h"
#include "game/cameras/editor_camera.h"
#include "game/map/cells.h"
#include "input/port.h"
#include "plug/crystal/plug_crystal.h"
#include "plug/file/bitmap.h"
#include "plug/geometry/solid.h"
#include "plug/shading/material.h"
#include "scene/objects/mobil.h"
#include "scene/pocs/camera.h"
#include "scene/scene.h"
#include "system/archive_nod.h"

#include <ranges>

const SCrystalGroup CGameEditorModel::kSelection{ "Selection", 0 };
const SCrystalGroup CGameEditorModel::kClipBoard{ "ClipBoard", 2 };

CGameEditorModel::CGameEditorModel() : Crystal(new CPlugCrystal), Picker(new CHmsPicker)
{
    // GetMesh dereferences the crystal's mesh, so there must be one from the start, even if it is
    // empty. Stop relies on this when the model is destroyed without having loaded a solid.
    Crystal->SetCrystal(std::make_unique<CCrystal>());
}

// Stop may have run before; it then finds nothing left to clear.
CGameEditorModel::~CGameEditorModel() { Stop(); }

CCrystal& CGameEditorModel::GetMesh() const { return *Crystal->GetCrystal(); }

void CGameEditorModel::Init(const SHost& host)
{
    Scene = host.Scene;
    Camera = host.Camera;
    m_InputPort = host.InputPort;
    if (host.PointBitmapFid) m_PointBitmap = LoadNodRefFromFid<CPlugBitmap>(*host.PointBitmapFid);
    if (host.DefaultFaceMaterialFid)
        m_DefaultFaceMaterial = LoadNodRefFromFid<CPlugMaterial>(*host.DefaultFaceMaterialFid);

    const float blockSize = g_CellGeometry.SquareSize;
    // The distances are given for blocks of 32 and scale with the block size: a size of 32 gives
    // 150 and 50, a size of 16 gives 75 and 25.
    auto limits = CGameControlCameraEditorOrbital::GetLimitsAroundObject(blockSize * 150 / 32, blockSize * 50 / 32);
    // These wide limits hold until InitFromSolid narrows them, which it does only if it is given a
    // view.
    limits.TargetMinX = limits.TargetMinZ = 0;
    limits.TargetMaxX = limits.TargetMaxZ = 1000;
    ControlCameraOrbital = new CGameControlCameraEditorOrbital;
    ControlCameraOrbital->SetLimits(limits);
}

void CGameEditorModel::InitFromSolid(CPlugSolid& solid, const SSolidPlace& solidPlace, const SCameraOrbitalKey* view)
{
    // Kept as the target of SaveToSolid; until then the solid is only read.
    m_Solid = &solid;
    m_SolidPlace = solidPlace;
    m_LimitBox.SetMinMax({}, solidPlace.BlockSize);
    // The pivot starts at a lower corner of the block and stays there until something is selected.
    m_SelectionPivot = { solidPlace.BlockSize.x, 0, 0 };
    Crystal = new CPlugCrystal;
    if (solid.GetTree()) Crystal->AddTree(*solid.GetTree(), {});
    // A solid without a tree or without a mesh is edited as an empty mesh.
    if (!Crystal->GetCrystal()) Crystal->SetCrystal(std::make_unique<CCrystal>());
    CheckMeshErrors(GetMesh());
    m_Display = std::make_unique<CModellerDisplay>(*Scene, m_PointBitmap.Get());

    if (view) {
        // Lets the camera look three squares beyond the block on each side, which is 96 with
        // squares of 32.
        const float margin = 3 * g_CellGeometry.SquareSize;
        const GmVec3 a = GmVec3{ -margin, 0, -margin }.MultIso4(solidPlace.Location);
        const GmVec3 b = (solidPlace.BlockSize + GmVec3{ margin, 0, margin }).MultIso4(solidPlace.Location);
        auto limits = ControlCameraOrbital->GetLimits();
        // Turning the block can make the corner with the lower x in its own space the one with the
        // higher x on the map. So the two corners are put in order after the transformation, or
        // the lower limit could exceed the upper one.
        std::tie(limits.TargetMinX, limits.TargetMaxX) = std::minmax(a.x, b.x);
        std::tie(limits.TargetMinZ, limits.TargetMaxZ) = std::minmax(a.z, b.z);
        ControlCameraOrbital->SetLimits(limits);
        // Set after the limits, so that the view is applied under those of this block.
        ControlCameraOrbital->SetFromOrbitKey(*view);
    }
    EditPos3D = new CGameEditPos3D;
    EditPos3D->Start({ Scene, ControlCameraOrbital.Get(), solidPlace.Location, solidPlace.BlockSize, solidPlace.MinStep,
                       solidPlace.MaxStep });
    EditPos3D->Pos3D = m_SelectionPivot;
    // Half a grid step, as a share of the largest step: 0.5 if the grid step equals MaxStep, and
    // 0.125 at a quarter of it.
    m_VertexReach = GetGridStep() / (2 * solidPlace.MaxStep);
    if (!view) EditPos3D->AimCamera(false);
    // Needs EditPos3D, whose cursor it colours.
    SetOperation(EOperation::None);
}

void CGameEditorModel::Stop()
{
    // Ended first, while the display and the mesh are still complete.
    if (GameEditorTexCoords) StopEditTexCoords();
    m_Display = nullptr;
    EditPos3D = nullptr;
    ControlCameraOrbital = nullptr;
    // The mesh itself stays, so GetMesh remains valid after Stop. Only the numbered groups 1 to 9
    // and the selection are emptied.
    for (u32 number = 1; number < 10; ++number) GetMesh().ClearGroup(GetShortGroup(number));
    GetMesh().ClearGroup(kSelection);
    m_Undo.Clear();
    m_UvUndo.Clear();
}

void CGameEditorModel::Update()
{
    // There is no display before InitFromSolid or after Stop, and the rest of the update depends
    // on it.
    if (!m_Display || !Camera) return;
    // Commands run first, so that their effect is visible in the same frame.
    RunCommands();

    const CMwTimer& timer = CMwCmdBufferCore::s_Instance->Timer;
    ControlCameraOrbital->Update(timer.NowMs, timer.StepSeconds);
    SHmsCameraDesc desc;
    ControlCameraOrbital->GetCameraDesc(&desc);
    Camera->SetFromCameraDesc(desc, {}, true);

    // The camera has just moved, and the cursor has to follow it before it is updated.
    EditPos3D->FollowCamera();
    EditPos3D->Update();
    if (Operation == EOperation::Move) UpdateMove();
    // EndEdit updates the mesh by itself. This catches changes that have not gone through it, such
    // as those of a move in progress, and it must therefore come after UpdateMove.
    if (GetMesh().DirtyFlags) {
        GetMesh().Update();
        m_Display->OnMeshChanged();
    }
    UpdatePivot();
    m_Display->Update(*this);
    if (GameEditorTexCoords) GameEditorTexCoords->Update();
}

void CGameEditorModel::UpdatePivot()
{
    const std::vector<CCrystalVertex*> vertices = GetSelectedVertices();
    // Without a selection the last pivot is kept.
    if (vertices.empty()) return;
    // Takes the middle of the box around the vertices, not their average: places at x = 0, 0 and
    // 30 give 15, not 10. Many vertices on one side thus do not pull the pivot towards them.
    m_SelectionPivot =
        GmBoxAligned().SetAroundPoints(vertices | std::views::transform(&CCrystalVertex::Position)).Center;
}

void CGameEditorModel::SaveToSolid()
{
    // Builds on the present tree of the solid, so that only its meshes are replaced and the offset
    // of the tree survives repeated saving. Needs InitFromSolid to have set m_Solid.
    m_Solid->SetTree(Crystal->BuildTreeReplacingMeshesOf(m_Solid->GetTree()).Get());
}

void CGameEditorModel::UpdateEditedCrystal()
{
    if (m_Display) m_Display->SetSavedForm(*Crystal->BuildTree(true));
}

// Tells the camera that the mouse buttons are released, because it may miss that while it gets no input.
void CGameEditorModel::ReleaseCameraButtons()
{
    // The value 0 stands for a released button.
    for (const SInputName button : { SInputName("_MouseButLeft"), SInputName("_MouseButRight") })
        ControlCameraOrbital->OnInputEvent({ Input(button), 0 });
    ControlCameraOrbital->ResetScroll();
}

void CGameEditorModel::ReleaseHeldInputs()
{
    // Stop clears EditPos3D and the camera control together, so this check covers both.
    if (!EditPos3D) return;
    EditPos3D->ReleaseKeys();
    ReleaseCameraButtons();
    NavigationMode = ENavigation::Edit3d;
}

void CGameEditorModel::SetComponentMode(EComponentMode mode)
{
    ComponentMode = mode;
    ModeSwitchTimes[mode] = CMwCmdBufferCore::s_Instance->GetComputerTime();
}

void CGameEditorModel::SetOperation(EOperation operation)
{
    Operation = operation;
    using Cursor = CGameEditPos3D;
    // A null pointer to member marks the operations that hide the cursor.
    static constexpr GmVec4 Cursor::*kHidden = nullptr;
    // Indexed by the value of the operation, so the entries must keep the order of EOperation, and
    // a new operation needs an entry at its place.
    static constexpr GmVec4 Cursor::*kColours[] = {
        &Cursor::CursorColorBase,
        &Cursor::CursorColorDraw,
        kHidden,
        &Cursor::CursorColorMove,
        kHidden,
        &Cursor::CursorColorSplit,
        kHidden,
        &Cursor::CursorColorRotate,
        &Cursor::CursorColorBase,
        &Cursor::CursorColorUVMapping,
    };
    const auto colour = kColours[u32(operation)];
    // Scaling leaves the visibility of the cursor as the operation before has set it.
    if (operation != EOperation::Scale) EditPos3D->SetCursorVisible(colour != kHidden);
    if (colour != kHidden) EditPos3D->SetStateColour((*EditPos3D).*colour);
}

// Undo.

bool CGameEditorModel::EndEdit(CMeshUndo& undo, std::unique_ptr<CCrystalState> before)
{
    // Compares the mesh with the state from before the edit. If nothing differs, no undo step is
    // made and false is returned. Otherwise the mesh is brought up to date at once, so that the
    // check for errors and the display see the finished change.
    CCrystal& mesh = GetMesh();
    if (before->HasSameElementsAs(mesh)) return false;
    // With undo disabled the change stays in the mesh, but the former state is dropped.
    if (IsUndoEnabled) undo.Push(std::move(before));
    m_Loops = {};
    mesh.MarkDirty();
    mesh.Update();
    CheckMeshErrors(mesh);
    m_Display->OnMeshChanged();
    return true;
}

void CGameEditorModel::Restore(std::unique_ptr<CCrystal> mesh)
{
    // Null means that there was no step to undo or redo.
    if (!mesh) return;
    // ToolStartVertex, m_ToolEdge and m_Loops must not point into the old mesh, which is deleted here.
    ToolStartVertex = nullptr;
    m_ToolEdge = nullptr;
    m_Loops = {};
    // Empties the editor of texture coordinates before its mesh goes; ShowTexCoords fills it again
    // from the new mesh below.
    if (GameEditorTexCoords) GameEditorTexCoords->SetUvs({}, {});
    // Undo and redo do not touch the levels of detail and the smoothing factors, because changes of these are not
    // recorded as steps.
    mesh->BaseVisualLevel = GetMesh().BaseVisualLevel;
    mesh->VisualLevels = GetMesh().VisualLevels;
    mesh->SmoothFactors = GetMesh().SmoothFactors;
    // Deletes the old mesh, so whatever is taken over from it must have been copied by now.
    Crystal->SetCrystal(std::move(mesh));
    CheckMeshErrors(GetMesh());
    m_Display->OnMeshChanged();
    if (GameEditorTexCoords) ShowTexCoords();
}

void CGameEditorModel::Undo(CMeshUndo& undo)
{
    if (IsUndoEnabled) Restore(undo.Undo(GetMesh()));
}

void CGameEditorModel::Redo(CMeshUndo& undo)
{
    if (IsUndoEnabled) Restore(undo.Redo());
}

void CGameEditorModel::BeginTool(EOperation operation)
{
    // The state is kept once, at the start, so that all changes up to FinishTool make a single
    // undo step.
    m_MeshBeforeTool = m_Undo.Keep(GetMesh());
    SetOperation(operation);
}

void CGameEditorModel::FinishTool()
{
    // Does nothing to the mesh if no tool was begun, because no state was kept then.
    if (m_MeshBeforeTool) EndEdit(m_Undo, std::move(m_MeshBeforeTool));
    SetOperation(EOperation::None);
}

void CGameEditorModel::CancelTool()
{
    // Needs a BeginTool before it, because the kept state is used without a check.
    SetOperation(EOperation::None);
    // Moved out of the field, so that a later FinishTool finds no state and records nothing.
    auto before = std::move(m_MeshBeforeTool);
    // Without undo the kept state is put back directly. With undo, the change is first recorded as
    // a step and then undone, unless the tool has changed nothing, in which case the mesh is
    // already right.
    if (!IsUndoEnabled)
        Restore(before->Restore());
    else if (EndEdit(m_Undo, std::move(before)))
        Undo(m_Undo);
}
