/*
 * Connects the names by which the map editor's members and buttons are reached to the code behind
 * them, and holds the short actions among them. A row of the table exposes a field, computes a
 * value, or runs an action, which may press a map action, call a tool or end the editor's run with
 * a status. The methods below the table mostly check that the map, the dialogs or the camera exist
 * and then pass the work on. Those that change a switch call OnModesChanged, and those that change
 * blocks call CommitChange or OnMapModified, so that the rest of the editor follows.
 */
#include "game/map_editor/editor_common.h"

#include "core/members/member_path.h"
#include "game/application/ctn_app.h"
#include "game/application/task.h"
#include "game/cameras/editor_camera.h"
#include "game/cameras/free_camera.h"
#include "game/map/blocks/anchored_object.h"
#include "game/map/document/challenge.h"
#include "game/map/grid/map_grid.h"
#include "game/map/macroblock/macro_block_info.h"
#include "game/map/object_info.h"
#include "game/map_editor/block_editor/icon_capture.h"
#include "game/map_editor/decals/map_decals.h"
#include "game/map_editor/decals/precalc_particles.h"
#include "game/map_editor/input.h"
#include "game/map_editor/parts.h"
#include "game/map_editor/script/map_type_handler.h"
#include "game/map_editor/script/plugins.h"
#include "game/map_editor/selection/outlines.h"
#include "game/map_editor/selection/selection.h"
#include "game/map_editor/tools/saved_macroblocks.h"
#include "game/map_editor/tools/tools.h"
#include "game/menus/dialogs.h"
#include "game/scene/game_scene.h"
#include "game/scene/stage/map_stage.h"
#include "scene/objects/mobil.h"
#include "scene/scene3d.h"

// clang-format off
#define CALLS(name, ...) ROW(name, EMwParam::Action, .Access = kWrite, .Call = ActionOf<&Self::__VA_ARGS__>(&Self::__VA_ARGS__))
// For buttons that stand for a map action. This and the next two macros build on CALLS, which
// takes variable arguments because the commas between template arguments, as in
// SwitchEditMode<EEditMode::Erase, true>, would otherwise split them into several macro arguments.
#define PRESSES(name, action) CALLS(name, PressButton<EMapAction::action>)
// For tools that are free functions taking the editor, such as StartPrecalcParticles. A new tool
// needs only a row here and no method in the class.
#define USES(name, tool) CALLS(name, Use<tool>)
// For buttons whose work is done outside the running editor: the run ends, and the status says
// what was asked for.
#define ENDS(name, status) CALLS(name, EndRun<EEditorStatus::status>)
// Actions that do nothing. Code that runs one gets kParamNotPossible.
#define ABSENT(name) ROW(name, EMwParam::Action, .Access = kWrite)

// The names are an interface: buttons are run by them as strings, so renaming a row breaks its
// callers even though everything still compiles. Several rows work in pairs, such as
// ButtonMacroDecalsSave_OnClick, which starts the saving, and MacroDecalsEditor_OnSave, which
// finishes it with the name in MacroDecalsEditor_Text. CurrentBlock and CurrentTerrainBlock read
// the same block, and although they are declared writable, each attempt to set, add or remove ends
// in RefuseBlock. FIELD_AS gives a name to a field that lies inside another member, here Map.
MW_CLASS_TABLE(CGameCtnEditorCommon) = {
    .ClassId = 0x0310E000,
    .Members = {
        NODE(Challenge, CGameCtnChallenge, .Access = kRead),
        NODE(Cursor, CGameCtnCursor, .Access = kRead),
        NODE(VehicleSpawnCursor, CGameCtnVehicleSpawnCursor, .Access = kRead),
        NODE(EditorInterface, CGameCtnEditorCommonInterface),
        FIELD(MouseMoveDist, .Access = kRead),
        NODE(CurrentBlockInfo, CGameCtnBlockInfo, .Access = kRead),
        NODE(CurrentObjectInfo, CGameCtnObjectInfo, .Access = kRead),
        NODE(CurrentTrafficObjectInfo, CGameCtnObjectInfo, .Access = kRead),
        NODE(CurrentMacroBlockInfo, CGameCtnMacroBlockInfo, .Access = kRead),
        NODE(CopyPasteMacroBlockInfo, CGameCtnMacroBlockInfo, .Access = kRead),
        VALUE(CGameCtnBlock*, CurrentTerrainBlock, .Access = kReadWrite | kAdd | kRemove, GET(GetTerrainBlockAtCursor), SET(RefuseBlock), ADD(RefuseBlock), SUB(RefuseBlock)),
        VALUE(CGameCtnBlock*, CurrentBlock, .Access = kReadWrite | kAdd | kRemove, GET(GetTerrainBlockAtCursor), SET(RefuseBlock), ADD(RefuseBlock), SUB(RefuseBlock)),
        VALUE(s32, PluginOffsetX, GET(GetPluginOffset<&GmInt3::x>), SET(SetPluginOffset<&GmInt3::x>)),
        VALUE(s32, PluginOffsetY, GET(GetPluginOffset<&GmInt3::y>), SET(SetPluginOffset<&GmInt3::y>)),
        VALUE(s32, PluginOffsetZ, GET(GetPluginOffset<&GmInt3::z>), SET(SetPluginOffset<&GmInt3::z>)),
        NODE(EditorPlugins, CGameCtnEditorPluginScriptHandler, .Access = kRead),
        NODE(EditorMapType, CGameCtnEditorMapTypeScriptHandler, .Access = kRead),
        ACTION(ReloadPlugins),
        ACTION(UnloadPlugins),
        USES(UpdateBases, ::UpdateBases),
        FIELD_AS(HackMixMapping, Map.HackMixMapping),
        FIELD(UseNewTerraforming),
        FIELD_AS(HackForceTerrainBulldozeForbidden, Map.HackForceTerrainBulldozeForbidden),
        FIELD(IterationsRecursive),
        NODE(PickedBlock, CGameCtnBlock, .Access = kRead),
        NODE(ActorsManager, CGameActorsManager, .Access = kRead),
        NODE(BlockEditor2_Block, CGameCtnBlock, SET(EditBlockSolid)),
        NODE(BlockEditor2_BlockInfo, CGameCtnBlockInfo, SET(EditBlockModel)),
        NODE(BlockEditor2_BlockSolid, CPlugSolid),
        VALUE(s32, NbAvailableCoppers, .Access = kRead, GET(GetNbAvailableCoppers)),
        FIELD(NbMaxCoppers, .Access = kRead),
        FIELD(SkinText),
        NODE(OrbitalCameraControl, CGameControlCameraEditorOrbital),
        FIELD(CameraTargetMinX, .Access = kRead),
        FIELD(CameraTargetMaxX, .Access = kRead),
        FIELD(CameraTargetMinZ, .Access = kRead),
        FIELD(CameraTargetMaxZ, .Access = kRead),
        FIELD(CameraAngle, .Access = kRead),
        NODE(Grid, CSceneMobil, .Access = kRead),
        NODE(UndergroundBox, CGameOutlineBox, .Access = kRead),
        NODE(SelectionBox, CGameOutlineBox, .Access = kRead),
        NODE(CustomSelectionBox, CGameOutlineBox, .Access = kRead),
        NODE(OffZoneSelectionBox, CGameOutlineBox, .Access = kRead),
        FIELD(GridColor),
        VALUE(float, GridColorAlpha, .Min = 0, .Max = 1, GET(GetGridColorAlpha), SET(SetGridColorAlpha)),
        FIELD(BlockEditor2_Text),
        FIELD(MacroDecalsEditor_Text),
        ACTION(ButtonComputeShadowsOnClick),
        CALLS(ButtonComputeDecalsOnClick, ComputeDecals),
        CALLS(ButtonHelper1OnClick, RunHelperAction),
        ACTION(Quit),
        CALLS(SweepBlocksAndSave, SweepAndSave<ESweep::Blocks>),
        CALLS(SweepTerrainAndSave, SweepAndSave<ESweep::Terrain>),
        CALLS(SweepOffZoneAndSave, SweepAndSave<ESweep::OffZone>),
        CALLS(SweepObjectsAndSave, SweepAndSave<ESweep::Objects>),
        CALLS(SuperSweepAndSave, SweepAndSave<ESweep::All>),
        ACTION(SweepSelectionAndSave),
        USES(SwitchToCameraIconMode, SwitchToTopView),
        USES(SwitchFromCameraIconMode, SwitchFromTopView),
        PRESSES(BlockViewerOnClick, BlockViewer),
        PRESSES(BlockAddOnClick, BlockAdd),
        PRESSES(BlockSubOnClick, BlockSub),
        PRESSES(ButtonTestOnClick, ModeTest),
        PRESSES(ButtonOffZoneOnClick, ModeOffZone),
        PRESSES(ButtonBackOnClick, Menu),
        PRESSES(ButtonSaveOnClick, SaveChallenge),
        PRESSES(ButtonLoadOnClick, LoadChallenge),
        PRESSES(ButtonCameraUpOnClick, CameraUp),
        PRESSES(ButtonCameraDownOnClick, CameraDown),
        PRESSES(ButtonCameraLeftOnClick, CameraTurnCW),
        PRESSES(ButtonCameraRightOnClick, CameraTurnCCW),
        PRESSES(ButtonValidateOnClick, Validate),
        PRESSES(ButtonCursorRaiseOnClick, CursorRaise),
        PRESSES(ButtonCursorLowerOnClick, CursorLower),
        PRESSES(ButtonCursorTurnClockwiseOnClick, CursorTurnCW),
        PRESSES(ButtonCursorTurnAnticlockwiseOnClick, CursorTurnCCW),
        PRESSES(ButtonCursorUpOnClick, CursorUp),
        PRESSES(ButtonCursorDownOnClick, CursorDown),
        PRESSES(ButtonCursorLeftOnClick, CursorLeft),
        PRESSES(ButtonCursorRightOnClick, CursorRight),
        PRESSES(ButtonUndoOnClick, Undo),
        PRESSES(ButtonRedoOnClick, Redo),
        CALLS(ButtonZoomInOnClick, ZoomIn),
        CALLS(ButtonZoomOutOnClick, ZoomOut),
        CALLS(ButtonEraserModeOnClick, SwitchEditMode<EEditMode::Erase, true>),
        PRESSES(ButtonUndergroundModeOnClick, UndergroundMode),
        CALLS(ButtonFreelookModeOnClick, SwitchEditMode<EEditMode::FreeLook, true>),
        CALLS(ButtonPickerModeOnClick, SwitchEditMode<EEditMode::Pick, true>),
        CALLS(ButtonSelectionBoxAddModeOnClick, SwitchEditMode<EEditMode::SelectionAdd, false>),
        CALLS(ButtonSelectionBoxSubModeOnClick, SwitchEditMode<EEditMode::SelectionRemove, false>),
        PRESSES(ButtonChooseSkinModeOnClick, ModeSkins),
        PRESSES(ButtonSetCardEventModeOnClick, ModeCards),
        PRESSES(ButtonInventoryDecalsOnClick, ModeDecals),
        PRESSES(ButtonInventoryTrafficOnClick, ModeTraffic),
        PRESSES(ButtonInventoryBlocksOnClick, ModeBlocks),
        PRESSES(ButtonInventoryTerraformOnClick, ModeTerraforming),
        PRESSES(ButtonInventoryObjectsOnClick, ModeObjects),
        PRESSES(ButtonInventoryPluginsOnClick, ModePlugins),
        PRESSES(ButtonInventoryMacroBlocksOnClick, ModeMacroBlocks),
        ACTION(ButtonCreateDeckOnClick),
        CALLS(ButtonMacroDecalsOnClick, Toggle<&Self::ShowsMacroDecals>),
        USES(ButtonMacroDecalsSave_OnClick, AskSaveMacroDecals),
        USES(ButtonMacroDecalsScreenshot_OnClick, TakeMacroDecalsIconPicture),
        ACTION(ButtonMacroDecalApplyScreenshot_OnClick),
        PRESSES(ButtonBlockPropertyModeOnClick, ModeBlockProperties),
        CALLS(ButtonBlockStockOnClick, Toggle<&Self::ShowsBlockStock>),
        PRESSES(ButtonCopyPasteOnClick, ModeCopyPaste),
        ACTION(DeleteArticle_OnYes),
        PRESSES(ButtonChallengeTypeOnClick, SetChallengeType),
        PRESSES(ButtonObjectivesOnClick, SetObjectives),
        ACTION(ButtonHelpOnClick),
        ACTION(ButtonShowChallengeDetailsOnClick),
        ENDS(ButtonEditToolsOnClick, EditTools),
        ENDS(ButtonAdditionalToolsOnClick, AdditionalTools),
        ENDS(ButtonChooseMapTypeOnClick, ChooseMapType),
        USES(ButtonSelectionBoxCopyOnClick, CopySelection),
        USES(ButtonSelectionBoxCutOnClick, CutSelection),
        USES(ButtonSelectionBoxSaveNewOnClick, BeginSavingSelection),
        USES(ButtonSelectionBoxResetOnClick, ResetSelection),
        USES(ButtonSelectionBoxSelectAllOnClick, SelectAll),
        USES(ButtonSelectionBoxSymmetriseOnClick, MirrorCopy),
        ACTION(EditorPluginCreateOnClick),
        ACTION(EditorPluginEditOnClick),
        CALLS(ButtonMixMapOnClick, ToggleMixMapping),
        CALLS(ButtonNewTerrainEditorOnClick, Toggle<&Self::UseNewTerraforming>),
        ENDS(ButtonEditEndRaceReplay, EditEndRaceReplay),
        PRESSES(ButtonBackStepOnClick, StepBack),
        NODE(EditorDecals, CGameCtnEditorDecals),
        NODE(EditorTraffic, CGameCtnEditorTraffic),
        USES(BlockEditor_OnRotateIcon, RotateIcon),
        USES(BlockEditor_OnCancelIcon, CancelIcon),
        USES(BlockEditor_OnSaveIcon, SaveIcon),
        USES(MacroDecalsEditor_OnSave, SaveMacroDecals),
        USES(MacroDecalsEditor_OnCancel, CancelSavingMacroDecals),
        ABSENT(SaveMacroBlockFromScript_OnSave),
        ABSENT(SaveMacroBlockFromScript_OnCancel),
        ABSENT(SaveChallengeFromScript_OnSave),
        USES(PrecalcParticleEditor_Init, StartPrecalcParticles),
        USES(PrecalcParticleEditor_Destroy, StopPrecalcParticles),
        NODE(PrecalcParticleEditor, CGameCtnEditChallengePrecalcParticles),
        FIELD(DebugShootIconName),
        ABSENT(OnMapRulesModeSelected),
    },
};
// clang-format on

CMapEditorCursor* CGameCtnEditorCommon::GetCursor() const { return static_cast<CMapEditorCursor*>(Cursor.Nod()); }
// Without a cursor the direction is north, so callers need no check of their own.
u32 CGameCtnEditorCommon::GetCursorDir() const { return Cursor ? GetCursor()->Place.Yaw.Dir : u32(kNorth); }
// The member has the type of a base class and the cast is not checked, so EditorInterface must
// hold a CMapEditorScreen or nothing. If it is empty, the result is null.
CMapEditorScreen* CGameCtnEditorCommon::GetScreen() const
{
    return static_cast<CMapEditorScreen*>(EditorInterface.Nod());
}

// Members that are computed.

CGameCtnBlock* CGameCtnEditorCommon::GetTerrainBlockAtCursor() const
{
    // There can be a map without a grid, and an editor without a cursor, and in each case the
    // answer is no block. Only x and z of the cursor are used, so its height does not matter.
    const bool isThere = Challenge && Challenge->Grid && Cursor;
    return isThere ? Challenge->Grid->GetTerrainBlockAt(GetCursor()->Place.Coord.x, GetCursor()->Place.Coord.z)
                   : nullptr;
}

// Serves as the setter, the adder and the remover of the block members. The block passed in is
// ignored, and the flag is how the code that writes members learns that the value was not taken.
void CGameCtnEditorCommon::RefuseBlock(CMwNod*) { g_MwIsValueRefused = true; }

s32 CGameCtnEditorCommon::GetNbAvailableCoppers() const
{
    // The result is signed because a map may cost more than the limit: with a limit of 100 and a
    // price of 130 it is -30. Without a map the whole limit is available.
    return s32(NbMaxCoppers - (Challenge ? Challenge->CopperPrice : 0));
}

// What the editor's buttons do.

template <bool CGameCtnEditorCommon::*flag> void CGameCtnEditorCommon::Toggle()
{
    // The flag is a template parameter, which makes each switch an action without arguments, as
    // the table needs. The flag changes first, so that OnModesChanged already sees the new value.
    this->*flag = !(this->*flag);
    OnModesChanged();
}

// Toggle cannot do this, because its parameter points to a member of the editor itself, while this
// switch lies in Map.
void CGameCtnEditorCommon::ToggleMixMapping()
{
    Map.HackMixMapping = !Map.HackMixMapping;
    OnModesChanged();
}

// A map counts only once it has its grid. Actions that work on blocks or on the map's articles ask
// this first and otherwise do nothing.
bool CGameCtnEditorCommon::HasMap() const { return Challenge && Challenge->Grid; }

// Removes one kind of content from the map and returns whether anything was removed. The caller
// chooses how a change is recorded: with `saves` it is committed as a change of its own, and
// without it the map is only marked as modified.
bool CGameCtnEditorCommon::Sweep(ESweep what, bool saves)
{
    // The selected cells are always handed over, but they are meant for the sweep of the
    // selection. SweepSelectionAndSave therefore clears them only after this call.
    const bool hasChanged = Map.Sweep(what, SelectedCoords);
    if (hasChanged) saves ? CommitChange() : OnMapModified(false);
    // Shows the change at once, because DrawHelpers does not run while the dialog with the buttons for this is open.
    if (hasChanged && GameScene && GameScene->Stage) GameScene->Stage->UpdateChallengeBlockMobils();
    // In the puzzle and the simple editor, an open message stays open.
    const bool closesMessage = (what == ESweep::Blocks || what == ESweep::All) && !IsPuzzleOrSimple();
    // This does not depend on hasChanged: the message closes even if there was nothing to sweep.
    // Sweeping the terrain, the off-zone, the objects or the selection leaves it open.
    if (closesMessage && App && App->BasicDialogs) App->BasicDialogs->HideDialogs();
    return hasChanged;
}

// The order matters: the sweep reads the selected cells, then they are cleared, and the outlines
// are drawn last so that they match the empty selection. The selection is dropped even if it
// contained nothing to remove.
void CGameCtnEditorCommon::SweepSelectionAndSave()
{
    if (!HasMap()) return;
    Sweep(ESweep::Selection, true);
    SelectedCoords.clear();
    OutlineSelectionOrPickableBlocks(*this);
}

void CGameCtnEditorCommon::ButtonComputeShadowsOnClick()
{
    // Only a running editor may change over to the shadows. A status that something else has
    // already set is not overwritten.
    const bool isRunning = GetStatus() == EEditorStatus::Running;
    if (isRunning && Challenge && Challenge->CanComputeLightMap()) SetStatus(EEditorStatus::ComputeShadows);
}

void CGameCtnEditorCommon::ButtonCreateDeckOnClick()
{
    // Needs a grid as well as the dialogs, unlike the help button, which works without a map.
    if (HasMap() && Dialogs) Dialogs->EditEventCardDecks();
}

void CGameCtnEditorCommon::DeleteArticle_OnYes()
{
    if (HasMap()) DeleteConfirmedArticle(*this);
}

void CGameCtnEditorCommon::ButtonHelpOnClick()
{
    // An editor can run without dialogs, as it does in tests, and then the button has no effect.
    if (Dialogs) Dialogs->ShowHelp();
}

void CGameCtnEditorCommon::ButtonShowChallengeDetailsOnClick()
{
    // A map gets its Fid from the file it belongs to, so one without a Fid has not been saved yet.
    // The user is told so instead of seeing an empty card. A missing map takes the same way.
    if (!Challenge || !Challenge->Fid)
        ShowMessage(u"Save your map first to access details!");
    else if (App)
        m_MapDetailsDialog->Start(App->DialogDisplayChallengeCard());
}

void CGameCtnEditorCommon::EditorPluginCreateOnClick()
{
    // Clears the plugin that was chosen for editing, so that no earlier choice is left over when
    // the status asks for a new one.
    PluginToEdit = nullptr;
    SetStatus(EEditorStatus::CreatePlugin);
}

void CGameCtnEditorCommon::EditorPluginEditOnClick()
{
    // The status alone does not say which plugin is meant, so without a choice in PluginToEdit the
    // editor keeps running.
    if (PluginToEdit) SetStatus(EEditorStatus::EditPlugin);
}

// PluginManager does the work here and in the next two methods. None of them checks it, so it has
// to exist as long as these actions can be run.
void CGameCtnEditorCommon::ReloadPlugins() { PluginManager->ReloadAll(); }
void CGameCtnEditorCommon::UnloadPlugins() { PluginManager->UnloadAll(); }
void CGameCtnEditorCommon::MovePluginWindow() { PluginManager->MoveWindowToPluginOffset(); }

// Zooming belongs to the orbital camera alone. If the editor has none, the button does nothing,
// and a free camera that is flying is not touched.
void CGameCtnEditorCommon::ZoomIn()
{
    if (OrbitalCameraControl) OrbitalCameraControl->ZoomIn();
}

// The counterpart of ZoomIn, under the same condition.
void CGameCtnEditorCommon::ZoomOut()
{
    if (OrbitalCameraControl) OrbitalCameraControl->ZoomOut();
}
