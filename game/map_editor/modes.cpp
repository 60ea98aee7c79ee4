/*
 * Switches the map editor between place modes and edit modes, and starts and ends what a place
 * mode needs, such as a tool, a camera or a finer cursor. SetPlaceMode leaves the former mode,
 * stores the new one and enters it. LeavePlaceMode reads Modes to know what to end, so Modes must
 * still hold the former mode when it runs. The flag m_IsInCurrentPlaceMode pairs leaving with
 * entering: a second call of either does nothing. Mode changes end in OnModesChanged, which brings
 * the screen and the outlines up to date.
 */
#include "game/map_editor/modes.h"

#include "game/application/ctn_app.h"
#include "game/cameras/editor_camera.h"
#include "game/cameras/free_camera.h"
#include "game/map/document/challenge.h"
#include "game/map/macroblock/macro_block_info.h"
#include "game/map/object_info.h"
#include "game/map_editor/block_editor/block_editor.h"
#include "game/map_editor/cursor/item_cursor.h"
#include "game/map_editor/decals/flying_camera.h"
#include "game/map_editor/editor_common.h"
#include "game/map_editor/input.h"
#include "game/map_editor/parts.h"
#include "game/map_editor/selection/off_zone.h"
#include "game/map_editor/selection/outlines.h"
#include "game/scene/game_scene.h"
#include "hms/view/viewport.h"
#include "hms/zone.h"
#include "scene/scene3d.h"

EInventory SMapEditorModes::GetInventoryPage(bool showsMacroDecals) const
{
    switch (Place) {
    case EPlaceMode::Block:
        return EInventory::Blocks;
    case EPlaceMode::Terraform:
        return EInventory::Terrain;
    case EPlaceMode::Item:
        return EInventory::Items;
    case EPlaceMode::Macroblock:
        return EInventory::Macroblocks;
    case EPlaceMode::Decals:
        return showsMacroDecals ? EInventory::MacroDecals : EInventory::Decals;
    case EPlaceMode::Traffic:
        return EInventory::Traffic;
    case EPlaceMode::Plugin:
        return EInventory::Plugins;
    default:
        return EInventory::None;
    }
}

void CGameCtnEditorCommon::OnModesChanged()
{
    if (EditorInterface) GetScreen()->OnModesChanged();
    OutlineSelectionOrPickableBlocks(*this);
}

// Place modes.

void CGameCtnEditorCommon::SetPlaceMode(EPlaceMode mode)
{
    // OffZone divides cells by kOffZoneSteps, so a map whose volume has other steps cannot be
    // edited there. The refusal comes before LeavePlaceMode, so the former mode goes on
    // undisturbed.
    if (mode == EPlaceMode::OffZone && Challenge && Challenge->OutOfZoneVolume.Steps != kOffZoneSteps) return;
    LeavePlaceMode();
    // The edit mode is reset below without SetEditMode, so drags begun in FreeLook have to end
    // here.
    if (Modes.Edit == EEditMode::FreeLook) m_Input->EndCameraDrags();
    Modes = { mode, EEditMode::Place };
    EditsMapDecals = false;
    EnterCurrentPlaceMode();
}

template <class T> static void StartTool(CGameCtnEditorCommon& editor, CMwNodRef<T>& slot, CMwNodRef<CMwNod> made)
{
    // The slot is filled before Start, so the editor already refers to the tool while it starts.
    // If `made` is null, the mode goes on without a tool.
    slot.SetNod(made.Get());
    if (made) static_cast<CMapEditorTool*>(made.Get())->Start(editor);
}

template <class T> static void StopTool(CMwNodRef<T>& slot)
{
    // This reference keeps the tool alive until Stop has returned, although the editor's slot is
    // emptied first.
    const CMwNodRef<CMwNod> tool = slot.Nod();
    slot = {};
    if (tool) static_cast<CMapEditorTool*>(tool.Get())->Stop();
}

std::vector<CMwNodRef<CMwNod>> CGameCtnEditorCommon::GetStartedTools() const
{
    std::vector<CMwNodRef<CMwNod>> tools;
    for (CMwNod* const tool : { EditorDecals.Nod(), EditorTraffic.Nod(), EditorBody.Nod() })
        if (tool) tools.emplace_back(tool);
    return tools;
}

void CGameCtnEditorCommon::PauseTools(bool arePaused)
{
    // Pausing is a state and not a count: after two calls with true, one call with false continues
    // the tools. Repeated calls return here, so no tool is paused or continued twice in a row.
    if (std::exchange(m_AreToolsPaused, arePaused) == arePaused) return;
    for (const auto& each : GetStartedTools()) {
        auto& tool = static_cast<CMapEditorTool&>(*each);
        arePaused ? tool.Pause() : tool.Continue(*this);
    }
}

static void DivideCells(const CGameCtnEditorCommon& editor, const GmNat3& factors)
{
    if (!editor.Cursor) return;
    editor.GetCursor()->SubdivFactors = factors;
    // A part chosen under the former factors may not exist under the new ones. With factors of 1,
    // for example, part 0 is the sole one left on each axis.
    editor.GetCursor()->Place.Subdiv = {};
}

void CGameCtnEditorCommon::EnterCurrentPlaceMode()
{
    if (std::exchange(m_IsInCurrentPlaceMode, true)) return;
    m_AreToolsPaused = false; // the tools that start below are not paused
    // Comes before the switch, because the Terraform case checks whether this has yielded a model.
    SyncModelFromInterface(Modes.GetInventoryPage(ShowsMacroDecals));
    switch (Modes.Place) {
    case EPlaceMode::Terraform:
        // If the inventory had no ground chosen, chooses its first article and reads the model
        // again, so that the mode can start with something to place.
        if (EditorInterface && !CurrentTerrainBlockInfo) {
            GetScreen()->SelectFirstArticle(EInventory::Terrain);
            SyncModelFromInterface(EInventory::Terrain);
        }
        break;
    case EPlaceMode::Test:
    case EPlaceMode::Item:
        UpdateItemCursor(*this);
        break;
    case EPlaceMode::Decals:
        StartTool(*this, EditorDecals, CreatePart(ClassIdOf<CGameCtnEditorDecals>));
        UseDecalCamera(true);
        break;
    case EPlaceMode::Clips:
    case EPlaceMode::Pylons:
    case EPlaceMode::PylonColumns:
    case EPlaceMode::Volume:
        // Without a block model there is no BlockEditor. Changing between these four modes makes a
        // new one, because LeavePlaceMode drops the old one.
        if (BlockEditor2_BlockInfo) BlockEditor = std::make_shared<CBlockEditor>(*this, *BlockEditor2_BlockInfo);
        break;
    case EPlaceMode::Traffic:
        if (Features & kBodiesFeature)
            StartTool(*this, EditorBody, CreatePart(ClassIdOf<CGameCtnEditorBody>));
        else
            StartTool(*this, EditorTraffic, CreatePart(ClassIdOf<CGameCtnEditorTraffic>));
        break;
    case EPlaceMode::CopyPaste:
        SelectMacroblockModel(CopyPasteMacroBlockInfo.Get());
        // With nothing copied there is nothing to paste, so the user begins by selecting. If the
        // mode is entered while a selection mode is set, that one is kept.
        if (!CurrentMacroBlockInfo && !Modes.IsSelecting()) Modes.Edit = EEditMode::SelectionAdd;
        break;
    case EPlaceMode::OffZone:
        DivideCells(*this, kOffZoneSteps);
        ShowOffZone(*this);
        break;
    default:
        break;
    }
    OnModesChanged();
}

void CGameCtnEditorCommon::LeavePlaceMode()
{
    if (!std::exchange(m_IsInCurrentPlaceMode, false)) return;
    // Continues paused tools before they are stopped below. By default, Pause itself calls Stop,
    // so a paused tool would otherwise be stopped twice.
    PauseTools(false);
    // Keys still held from this mode must not go on placing or deleting in the next one.
    m_Input->ReleasePlaceAndDeleteKeys();
    IsDraggingBox = false;
    HideOutline(DragBox);
    BlockEditor = nullptr;
    PropertyLabels = nullptr;
    JumpPaths = nullptr;
    switch (Modes.Place) {
    case EPlaceMode::Macroblock:
    case EPlaceMode::CopyPaste:
        SelectMacroblockModel(nullptr);
        break;
    case EPlaceMode::Decals:
        StopTool(EditorDecals);
        UseDecalCamera(false);
        break;
    case EPlaceMode::Traffic:
        // Entering the mode fills one of these two slots at most. StopTool does nothing for an
        // empty slot, so kBodiesFeature need not be checked again.
        StopTool(EditorTraffic);
        StopTool(EditorBody);
        break;
    case EPlaceMode::OffZone:
        DivideCells(*this, { 1, 1, 1 });
        OffZoneSelectionBox = {};
        break;
    default:
        break;
    }
}

void CGameCtnEditorCommon::UseDecalCamera(bool isUsed)
{
    isUsed ? StartFlying(*this, DecalCamera) : StopFlying(*this, DecalCamera);
}

// Edit modes.

bool SMapEditorModes::HasErasingAndPicking() const
{
    return Place == EPlaceMode::Block || Place == EPlaceMode::Terraform || Place == EPlaceMode::Item ||
           IsEditingBlockModel();
}

void CGameCtnEditorCommon::SetEditMode(EEditMode mode, bool toggles)
{
    // Choosing the current mode again changes nothing, unless `toggles` is set: then Erase, for
    // example, goes back to Place. Place has no mode to go back to.
    if (mode == Modes.Edit) {
        if (!toggles || mode == EEditMode::Place) return;
        mode = EEditMode::Place;
    }
    if (Modes.Edit == EEditMode::FreeLook) m_Input->EndCameraDrags();
    // SetPlaceMode also resets the edit mode to Place, so the requested mode may be stored only
    // after this call. `former` is then Place.
    if ((mode == EEditMode::Erase || mode == EEditMode::Pick) && !Modes.HasErasingAndPicking())
        SetPlaceMode(EPlaceMode::Block);
    const EEditMode former = std::exchange(Modes.Edit, mode);
    if (mode == EEditMode::FreeLook) m_Input->PassHeldButtonsToCamera();
    // After Erase, the editor selects the model again that the inventory shows as chosen. After Pick, the editor keeps
    // the picked model.
    if (mode == EEditMode::Place && former == EEditMode::Erase)
        SyncModelFromInterface(Modes.GetInventoryPage(ShowsMacroDecals));
    OnModesChanged();
}

void CGameCtnEditorCommon::SetUnderground(bool isUnderground)
{
    IsUnderground = isUnderground;
    ApplyUndergroundView(isUnderground);
    OnModesChanged();
}

// With `isUnderground`, hides the objects that are marked as hidden when seen from underground. Otherwise, hides those
// that are marked as hidden when seen from above.
static void FilterBySide(const CGameScene* scene, bool isUnderground)
{
    CHmsZone* const zone = scene && scene->GetScene() ? scene->GetScene()->GetDefaultZone() : nullptr;
    if (!zone) return;
    for (SHmsVIdFilter* const filter : { &zone->ItemFilter, &zone->StaticFilter }) {
        // The two bits get opposite values, so changing sides also clears the bit of the former
        // side.
        filter->Mask = WithVId(filter->Mask, kVIdHideWhenUnderground, isUnderground);
        filter->Mask = WithVId(filter->Mask, kVIdHideWhenOverground, !isUnderground);
    }
}

// Changes only the view, and not IsUnderground, so that Activate can turn the underground view on again after
// Deactivate has turned it off.
void CGameCtnEditorCommon::ApplyUndergroundView(bool isUnderground)
{
    constexpr GmColor kEarth{ 10 / 255.f, 10 / 255.f, 10 / 255.f };
    const CScene3d* const scene = GameScene ? GameScene->GetScene() : nullptr;
    const GmColor sky = scene ? scene->CameraClearColor : GmColor();
    // The colour for above ground is read from the scene each time, so nothing has to be
    // remembered when the view goes underground. Without a scene, it is the default GmColor.
    if (App && App->Viewport) App->Viewport->CameraClearDesc.ClearColor = isUnderground ? kEarth : sky;
    FilterBySide(GameScene.Get(), isUnderground);
    if (isUnderground && HasMap())
        OutlineCellsBelowGround(*this);
    else
        HideOutline(UndergroundBox);
}

// Leaving the editor, also for a test drive, or to edit the solid of a block.

void CGameCtnEditorCommon::Quit() { SetStatus(EEditorStatus::Quit); }

void CGameCtnEditorCommon::RequestExitWithParameter(u32 parameter)
{
    // Stored before the status changes, so that it is in place for whatever reacts to the new
    // status.
    ExitParameter = parameter;
    SetStatus(EEditorStatus::TestWithParameter);
}

void CGameCtnEditorCommon::EditBlockSolid(CGameCtnBlock* block)
{
    // Remembered even if the status stays as it is; null clears the former block.
    BlockEditor2_Block = block;
    if (block && !IsPuzzleOrSimple()) SetStatus(EEditorStatus::EditSolid);
}

void CGameCtnEditorCommon::PrepareTestExit()
{
    ReleaseHeldInputs();
    CurrentPivot = 0;
    IsPivotChosen = false;
    if (Challenge) Challenge->UpdateCheckpointCoords();
    SetStatus(EEditorStatus::Test);
    // The status may still be Running if the change was not accepted, and then the editor goes on
    // in its place mode. LeavePlaceMode does not change Modes, so EnterCurrentPlaceMode can later
    // resume the same mode.
    if (GetStatus() != EEditorStatus::Running) LeavePlaceMode();
}
