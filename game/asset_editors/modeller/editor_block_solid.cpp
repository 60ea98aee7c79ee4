/*
 * Runs a visit in which the solid of one placed block is edited. InitEditor clones the solid named
 * by Handover, builds EditorModel on the clone and then loads the screen that is bound to both.
 * Input goes to the screen before the model, and DrawHelpers advances the model once per frame. A
 * visit ends through one of the SaveAndQuit answers and Leave, which put the result and the camera
 * into Handover for the map editor. A null EditorModel means that there is nothing to edit, and
 * RunEditor then ends at once.
 */
#include "game/asset_editors/modeller/editor_block_solid.h"

#include "core/text/format.h"
#include "game/application/ctn_app.h"
#include "game/application/translated.h"
#include "game/asset_editors/modeller/editor_block_solid_interface.h"
#include "game/asset_editors/modeller/editor_model.h"
#include "game/cameras/editor_camera.h"
#include "game/cameras/game_camera.h"
#include "game/map/blocks/block.h"
#include "game/map/document/challenge.h"
#include "game/menus/dialogs.h"
#include "game/menus/quit_modeler_dialog.h"
#include "game/resources.h"
#include "game/scene/game_scene.h"
#include "game/user_folders.h"
#include "input/port.h"
#include "plug/geometry/solid.h"
#include "scene/pocs/camera.h"
#include "scene/scene2d.h"
#include "scene/scene3d.h"
#include "system/archive_nod.h"
#include "system/paths.h"

// clang-format off
MW_CLASS_TABLE(CGameCtnEditorBlockSolid) = {
    .ClassId = 0x03123000,
    .Factory = MwNew<CGameCtnEditorBlockSolid>,
    .Members = {
        NODE(EditorBlockSolidInterface, CGameCtnEditorBlockSolidInterface, .Access = kRead),
        NODE(EditorModel, CGameEditorModel, .Access = kRead),
        NODE(BlockSolid, CPlugSolid, .Access = kRead),
        ACTION(ButtonBackOnClick),
        ACTION(ButtonSaveOnClick),
        ACTION(SaveAndQuit_OnYes),
        ACTION(SaveAndQuit_OnDiscard),
        ACTION(SaveAndQuit_OnCancel),
        ACTION(ButtonVertexAndEdgeMode_OnClick),
        ACTION(ButtonFaceMode_OnClick),
        ACTION(ButtonPreviewMode_OnClick),
    },
};
// clang-format on

// Returns the size of the block in its own space. This size is the same for all directions of the block, because the
// space turns with the block.
static GmVec3 GetInnerSize(const CGameCtnBlock& block)
{
    // A block without a variant counts as one cell. With squares of 32, a block of 1 x 2 x 3 cells
    // is 32 wide and 96 deep here, also when it faces east and covers 96 x 32 on the map.
    const CGameCtnBlockInfoVariant* const variant = block.GetVariant();
    const GmNat3 cells = variant ? variant->Size : GmNat3{ 1, 1, 1 };
    const SCellGeometry& grid = g_CellGeometry;
    return { float(cells.x) * grid.SquareSize, float(cells.y) * grid.SquareHeight, float(cells.z) * grid.SquareSize };
}

void CGameCtnEditorBlockSolid::InitEditor(CGameCtnApp& app)
{
    CGameCtnEditor::InitEditor(app);
    CScene3d* const scene = GameScene ? GameScene->GetScene() : nullptr;
    // Returning here leaves EditorModel null, which is the sign for RunEditor to leave and for the
    // other methods to do nothing. Handover itself is null if the editor was made by the default
    // constructor.
    if (!scene || !GameCamera || !Handover || !Handover->Solid || !Handover->Solid->GetTree()) return;
    // The model works on this clone, so the solid in Handover stays as it was until SaveSolid
    // replaces it.
    BlockSolid = CloneNodViaArchive(*Handover->Solid);
    if (!BlockSolid) return;
    BlockSolid->DropModel();

    const CMwNodRef<CGameResources> resources = app.Resources ? app.Resources : CMwNodRef(new CGameResources);
    EditorModel = new CGameEditorModel;
    EditorModel->Init({ .Camera = GameCamera->SceneCamera.Get(),
                        .Scene = scene,
                        .InputPort = GetInputPort(),
                        .PointBitmapFid = resources->EditorModelSpritesBitmapFid.Fid.Get(),
                        .DefaultFaceMaterialFid = resources->EditorModelDefaultMaterialFid.Fid.Get() });
    // Handover must name a block whenever it has a solid, because both the place and the size of
    // the edited space come from the block.
    const CGameCtnBlock& block = *Handover->Block;
    // Location leads from the block's space to the map, while BlockSize is measured before the
    // block is turned. Passing the camera of Handover makes the view start where the map editor
    // had it and limits it to the surroundings of the block.
    EditorModel->InitFromSolid(*BlockSolid,
                               { .Location = block.GetLocation(g_CellGeometry), .BlockSize = GetInnerSize(block) },
                               &Handover->Camera);
    EditorBlockSolidInterface = new CGameCtnEditorBlockSolidInterface;
    // Load binds controls to members of EditorModel, so the model must exist by now.
    EditorBlockSolidInterface->Load(*this, resources->InterfaceBlockEditorFid.GetOrLoad());
    // Comes last because it highlights a button of the loaded screen. It takes effect because
    // InitFromSolid has left the model with no operation running.
    ButtonVertexAndEdgeMode_OnClick();
}

void CGameCtnEditorBlockSolid::UninitEditor()
{
    // Makes the rest of the scene visible again if the user leaves while it is hidden.
    ShowSceneMobils();
    EditorBlockSolidInterface = {};
    // Stop is called explicitly so that the model gives up its display, cursor and camera control
    // now, even if something else still holds a reference to it.
    if (EditorModel) EditorModel->Stop();
    EditorModel = {};
    BlockSolid = {};
    CGameCtnEditor::UninitEditor();
}

void CGameCtnEditorBlockSolid::Suspend()
{
    CGameCtnEditor::Suspend();
    if (EditorBlockSolidInterface) EditorBlockSolidInterface->SetVisible(false);
}

void CGameCtnEditorBlockSolid::Resume()
{
    CGameCtnEditor::Resume();
    // Load leaves the screen hidden, so it is this call that first shows it.
    if (EditorBlockSolidInterface) EditorBlockSolidInterface->SetVisible(true);
}

CMwRoutineOf<EEditorStatus> CGameCtnEditorBlockSolid::RunEditor()
{
    // Lives in the frame of the routine, so the editor is held while the routine waits below.
    const auto held = Hold(this);
    // This is the same status that Leave sets, so the caller sees an editor with nothing to edit
    // as one that was left.
    if (!EditorModel) co_return EEditorStatus::LeaveSolid;
    co_return co_await CGameCtnEditor::RunEditor();
}

bool CGameCtnEditorBlockSolid::OnInputEvent(const SInputValue& event)
{
    if (!EditorModel) return false;
    // The model gets the event only if the screen has not taken it.
    const bool isTaken = EditorBlockSolidInterface->OnInputEvent(event) || EditorModel->OnInputEvent(event);
    // Only the press of H while the left Ctrl key is down goes on. The release has the value 0 and
    // returns here, or else letting go of H would undo the switch. The shortcut does not change
    // whether the event counts as taken.
    if (event.Input != Input("_H") || !event.Value || !GetInputPort()->GetInputState(Input("_LControl")).Value)
        return isTaken;
    m_IsIsolated = !m_IsIsolated;
    // The mobil of the helpers is the exception that stays visible, because it shows the mesh
    // being edited.
    m_IsIsolated ? HideSceneMobils(EditorModel->GetMobilHelper()) : ShowSceneMobils();
    return isTaken;
}

void CGameCtnEditorBlockSolid::ReleaseHeldInputs()
{
    if (EditorModel) EditorModel->ReleaseHeldInputs();
}

void CGameCtnEditorBlockSolid::DrawHelpers(const SEditorHelperDrawContext& context)
{
    if (!EditorModel) return;
    // Holds the scene until the frame is finished.
    const CMwNodRef<CGameScene> scene = GameScene.Get();
    scene->BeginFrame(context.TimeMs, context.StepSeconds);
    // Runs before the managers and visuals, so that they already work with what the model changes
    // in this frame.
    EditorModel->Update();
    scene->UpdateManagers();
    scene->UpdateVisuals();
    // Handled after the scene is done with the frame, because without menus this call saves and
    // leaves immediately.
    if (EditorModel->TakeExitRequest()) ButtonBackOnClick();
}

// Modes.

void CGameCtnEditorBlockSolid::ButtonVertexAndEdgeMode_OnClick()
{
    // The mode cannot change in the middle of an operation; the click is then ignored.
    if (!EditorModel || EditorModel->Operation != CGameEditorModel::EOperation::None) return;
    EditorModel->SetComponentMode(CGameEditorModel::kVerticesAndEdges);
    // The preview hides the helpers, so choosing a component mode is also the way out of the
    // preview.
    EditorModel->HelpersShown = true;
    EditorBlockSolidInterface->HighlightModeButton(false);
}

void CGameCtnEditorBlockSolid::ButtonFaceMode_OnClick()
{
    if (!EditorModel || EditorModel->Operation != CGameEditorModel::EOperation::None) return;
    EditorModel->SetComponentMode(CGameEditorModel::kFaces);
    EditorModel->HelpersShown = true;
    EditorBlockSolidInterface->HighlightModeButton(true);
}

void CGameCtnEditorBlockSolid::ButtonPreviewMode_OnClick()
{
    // Allowed during an operation too, since it changes only what is shown. ComponentMode keeps
    // its value, whichever button is highlighted afterwards.
    if (!EditorModel) return;
    EditorModel->HelpersShown = false;
    EditorBlockSolidInterface->HighlightModeButton(false);
}

// Saving and leaving.

// Returns the first free file for the block: "House 3.Solid.Kvz" if the files 1 and 2 exist.
CMwNodRef<CSystemFid> CGameCtnEditorBlockSolid::FindNewFile() const
{
    // The identifier may contain folders and extensions: "Roads/House.Block.Kvz" becomes "House".
    // If nothing is left of it, the name "Block" is used, which gives "Block 1.Solid.Kvz" for the
    // first file.
    const CFastStringInt id = FromUtf8(Handover->Block->Identifier.Id.GetText(true));
    const CFastStringInt name = PathSanitize(PathStripAllExtensions(PathGetFileName(id)), 0);
    for (u32 number = 1;; ++number) {
        const CFastStringInt path = (name.empty() ? u"Block" : name) + Widen(Format(" %u", number)) + u".Solid.Kvz";
        const CSystemFid* const known = UserFolders().FindFid(kBlocksFolder, path);
        // A file may be known without existing on the disk, and its name then counts as free. Only
        // the lookup for the chosen path passes true, so the names that are merely tried leave no
        // entries behind.
        if (!known || !known->Exists()) return UserFolders().FindFid(kBlocksFolder, path, true);
    }
}

bool CGameCtnEditorBlockSolid::SaveSolid()
{
    if (!EditorModel) return false;
    // Writes the mesh into BlockSolid, the solid that InitFromSolid was given. Without this the
    // file would get the solid as it was at the last save.
    EditorModel->SaveToSolid();
    // The file is chosen once per visit. Saving again in the same visit overwrites it, while the
    // next visit starts without a file and takes the next free number.
    if (!m_SavedFile) m_SavedFile = FindNewFile();
    const SResult saved =
        m_SavedFile && Handover->IndexForNewLook
            ? CSystemArchiveNod::SaveNodToFid(*m_SavedFile, *BlockSolid, kSaveWithoutEditorData | kSaveCompressed)
            : SResult{ u"The block has no look of its own" };
    // Handover is still untouched here, so after a failure the map editor would get nothing new
    // and the user can try again.
    if (!saved) {
        App->BasicDialogs->DoMessage(Translated(u"Could not save file.", saved.Why), u"OK");
        return false;
    }
    // Separates the solid from the file, so that the map shows this solid whatever happens to the file.
    m_SavedFile->UnlinkNod();
    App->BasicDialogs->DoMessage(
        FormatArgs(Translated(u"The solid was saved as \"$<%1$>\".\nThe map does not keep this change: it shows the "
                              u"new solid only until the game ends."),
                   { m_SavedFile->FileName }),
        u"OK");
    Handover->Solid = BlockSolid;
    Handover->HasSolidToApply = true;
    return true;
}

// Asks the user whether to save. Saves without asking if the question cannot be shown, so that nothing is lost.
void CGameCtnEditorBlockSolid::ButtonBackOnClick()
{
    if (!EditorModel) return;
    // These names are looked up in the class table above, so they must match its ACTION entries.
    const SQuitActions answers = { .Save = "SaveAndQuit_OnYes",
                                   .Discard = "SaveAndQuit_OnDiscard",
                                   .Cancel = "SaveAndQuit_OnCancel" };
    if (!App->Menus || !DialogQuitModeler(*App->Menus, *this, answers)) SaveAndQuit_OnYes();
}

void CGameCtnEditorBlockSolid::SaveAndQuit_OnCancel()
{
    if (App && App->Menus) App->Menus->QuitMenus();
}

void CGameCtnEditorBlockSolid::SaveAndQuit_OnYes()
{
    // Closes the question before SaveSolid shows its own message.
    SaveAndQuit_OnCancel();
    // After a failed save the editor stays open, because the edited mesh exists nowhere else.
    if (SaveSolid()) Leave();
}

void CGameCtnEditorBlockSolid::SaveAndQuit_OnDiscard()
{
    if (!EditorModel) return;
    SaveAndQuit_OnCancel();
    // Also takes back an earlier save of this visit, which has set the flag. The file written by
    // that save remains.
    Handover->HasSolidToApply = false;
    Leave();
}

void CGameCtnEditorBlockSolid::Leave()
{
    // The camera must be read now, since UninitEditor drops the control that knows it. Handover
    // gets it on discarding as well as on saving.
    Handover->Camera = EditorModel->ControlCameraOrbital->GetOrbitKey();
    SetStatus(EEditorStatus::LeaveSolid);
}
