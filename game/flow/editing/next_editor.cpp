#include "game/flow/editing/next_editor.h"

#include "game/application/ctn_app.h"
#include "game/application/flow.h"
#include "game/application/media_context.h"
#include "game/application/menu_sounds.h"
#include "game/application/switcher.h"
#include "game/application/translated.h"
#include "game/asset_editors/animation/editor_anim.h"
#include "game/asset_editors/modeller/editor_block_solid.h"
#include "game/cameras/editor_camera.h"
#include "game/cameras/player_camera_set.h"
#include "game/clips/media_context.h"
#include "game/dialogs/editing/choose_pack.h"
#include "game/dialogs/editing/map_editor_dialogs.h"
#include "game/flow/editing/block_solids.h"
#include "game/flow/editing/tasks.h"
#include "game/flow/quick_save.h"
#include "game/local_game.h"
#include "game/map/catalog/collector_list.h"
#include "game/map/document/challenge.h"
#include "game/map/object_info.h"
#include "game/map_editor/variants/editor_simple.h"
#include "game/media_tracker/editor.h"
#include "game/menu_pages/editing/cut_scenes_dialog.h"
#include "game/mobils/skinned_mobils.h"
#include "game/replays/race_ghost.h"

#include <algorithm>

using FEditor = CMwNodRef<CGameEditorModule>;

// Returns which modes the map editor has besides the usual ones. The mode OffZone, which marks where players may not
// go, is always there. In the mode Traffic, the user draws ways for walking bodies if the map's players walk, and
// otherwise lanes for traffic.
static u8 GetMapFeatures(const CGameCtnApp& app)
{
    using Editor = CGameCtnEditorCommon;
    const auto player = app.MobilFactory->GetVehicleOfMap(app.GetChallenge());
    const bool walks = player && player->PhyModel->IsKindOf(ClassIdOf<CMwRefBuffer>);
    return Editor::kOffZoneFeature | (walks ? Editor::kBodiesFeature : Editor::kTrafficFeature);
}

// Returns whether `map` is an old puzzle, which players solve with the blocks in its stock.
static bool IsPuzzle(const CGameCtnChallenge* map)
{
    return map && map->Kind == EMapKind::OldPuzzle && map->BlockStock && !map->BlockStock->Stocks.empty();
}

// Makes the map editor. The simple editor and the one for old puzzles have fewer tools. A title can have an editor of
// its own instead.
static FEditor MakeMapEditor(CGameCtnApp& app)
{
    using enum CGameEditorModule::EMapEditor;
    const auto kind = app.IsEditorSimple ? Simple : IsPuzzle(app.GetChallenge()) ? Puzzle : Free;
    if (const FEditor editor = app.CreateEditorModule(u32(kind))) return editor;
    if (kind == Free) return new CGameCtnEditorFree(Free, GetMapFeatures(app));
    return kind == Puzzle ? new CGameCtnEditorPuzzle : new CGameCtnEditorSimple;
}

CMwNodRef<CGameCtnZizuzUzeveda> MakeMediaTracker(CGameCtnApp& app, CGameCtnZizuzUzevedaContext& context)
{
    const CMwNodRef<CGameCtnZizuzUzeveda> tracker = new CGameCtnZizuzUzeveda;
    tracker->SetContext(&context);
    tracker->ChooseFile = [&app](CGameCtnZizuzUzeveda::CFiles files, const char16_t* title, const char16_t* nothing) {
        if (!app.Menus) return CMwRoutineOf<std::optional<u32>>();
        return CPackDialog::DialogChoosePackDesc(app.Menus, { .Packs = std::move(files),
                                                              .Title = Translated(title),
                                                              .HasDefault = true,
                                                              .DefaultName = Translated(nothing) });
    };
    return tracker;
}

// Lets the player drive a run for a clip, as in a test drive, and leads back to the editor.
static CMwRoutineOf<CMwNodRef<CGameCtnGhost>> DriveForClip(CGameCtnApp& app)
{
    if (!co_await app.Flow->LocalLoopPlay()) co_await app.Flow->LocalLoopAfterPlay();
    const CMwNodRef<CGameCtnGhost> ghost = FindLatestLocalPlayerGhost(app, false);
    app.Switcher->SwitchModule(CGameSwitcher::EMode::Editor);
    app.Sounds->PlayMenuMusic(CGameMenuSounds::Editor, true);
    co_return ghost;
}

// Makes the editor for the clips that the user has chosen. The new editor's camera begins where that of the map editor
// was.
static FEditor MakeCutSceneEditor(CGameCtnApp& app)
{
    const auto& choice = app.Menus->Part<CCutScenesDialog>();
    const auto context = CreateZizuzUzevedaContext(app);
    context->Clip = choice.GetClip();
    context->ClipGroup = choice.GetClipGroup();
    context->BlockKinds = ListMediaBlockClassIds(u32(context->Clip), u32(context->ClipGroup));
    if (app.LocalGame.Kind == kLocalTestEditor) RestrictBlockKindsAndImports(*context);
    const auto tracker = MakeMediaTracker(app, *context);
    tracker->RecordGhostHook = [&app] { return DriveForClip(app); };
    const CGameCtnEditorCommon* const editor = GetMapEditor(app);
    if (editor && editor->OrbitalCameraControl)
        tracker->SetInitialCameraLocation(
            { editor->OrbitalCameraControl->GetOrbitKey(), { .Fov = editor->OrbitalCameraControl->Fov } });
    return tracker.Get();
}

// The editors that the status of a running editor leads to. Cut scenes have a function of their own:
// OpenCutSceneEditor.
static constexpr struct SNextEditor {
    EEditorStatus Status; // the status with which the former editor has ended
    FEditor (*Make)(CGameCtnApp&);
} kNextEditors[] = {
    { EEditorStatus::LeaveCutScene, MakeMapEditor },
    { EEditorStatus::EditSolid, MakeSolidEditorForChosenBlock },
    { CGameEditorAnim::kBackToMap, MakeMapEditor },
    { EEditorStatus::LeaveSolid, MakeMapEditor },
};

static void EnterEditor(CGameCtnApp& app)
{
    auto* const editor = dynamic_cast<CGameCtnEditorCommon*>(app.Editor.Nod());
    if (editor && app.Menus) editor->Dialogs = &app.Menus->Part<CMapEditorDialogs>();
    app.Switcher->SwitchModule(CGameSwitcher::EMode::Editor);
}

void OpenMapEditor(CGameCtnApp& app)
{
    if (!app.Editor) app.Switcher->SetEditor(MakeMapEditor(app));
    EnterEditor(app);
}

static void ReplaceEditor(CGameCtnApp& app, const FEditor& editor)
{
    if (!editor) return;
    const CMwNodRef<CGameCtnEditor> former = app.Editor;
    const CGameCtnEditorCommon* const formerMapEditor = GetMapEditor(app);
    const bool mixes = formerMapEditor ? formerMapEditor->Map.HackMixMapping : former && former->WasMixMappingOn;
    app.Switcher->SetEditor(editor);
    EnterEditor(app);
    app.Editor->WasMixMappingOn = mixes;
    CGameCtnEditorCommon* const mapEditor = GetMapEditor(app);
    if (!mapEditor || !mapEditor->OrbitalCameraControl) return;
    mapEditor->Map.HackMixMapping = mixes;
    // The map editor's camera goes back to where it was before the media tracker opened.
    if (const auto* const tracker = dynamic_cast<CGameCtnZizuzUzeveda*>(former.Get()))
        mapEditor->OrbitalCameraControl->SetFromOrbitKey(tracker->InitialCameraLocation.Key);
    if (const auto* const solidEditor = dynamic_cast<CGameCtnEditorBlockSolid*>(former.Get()))
        ApplyBlockSolid(*mapEditor, *solidEditor->Handover);
}

void OpenNextEditor(CGameCtnApp& app, EEditorStatus status)
{
    const SNextEditor* const next = std::ranges::find(kNextEditors, status, &SNextEditor::Status);
    if (next != std::end(kNextEditors)) ReplaceEditor(app, next->Make(app));
}

void OpenCutSceneEditor(CGameCtnApp& app) { ReplaceEditor(app, MakeCutSceneEditor(app)); }
