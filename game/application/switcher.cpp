/*
 * Moves the application between editor, playground and podium clip, and decides which modules
 * survive each move. SwitchModule stops the editor, lets LeaveMode end the old mode, stores the
 * new one, and then enters it. The modules and the clip viewer belong to the application; the
 * switcher keeps just the mode, the pause flag and m_KeepsModules. That flag turns off the
 * creation and destruction of modules during switches, so they are merely stopped and started.
 */
#include "game/application/switcher.h"

#include "core/class_registry.h"
#include "game/application/ctn_app.h"
#include "game/application/maps/undo_stack.h"
#include "game/application/media_context.h"
#include "game/application/menu_sounds.h"
#include "game/application/module.h"
#include "game/clips/clip.h"
#include "game/clips/clip_viewer.h"
#include "game/clips/media_context.h"
#include "game/map/document/challenge.h"
#include "game/menus/menu_input.h"
#include "game/scene/game_scene.h"
#include "scene/scene3d.h"
#include "system/archive_nod.h"

// clang-format off
MW_CLASS_TABLE(CGameSwitcher) = {
    .ClassId = 0x030F7000,
    .Members = {
        FIELD(Mode, .Access = kRead),
        FIELD(IsPaused, .Access = kRead),
    },
};
// clang-format on

CGameEditorModule* CGameSwitcher::GetEditor() const { return static_cast<CGameEditorModule*>(m_App.Editor.Nod()); }
CGamePlaygroundModule* CGameSwitcher::GetPlayground() const
{
    // The cast is unchecked: CurrentPlayground must hold a CGamePlaygroundModule or nothing.
    return static_cast<CGamePlaygroundModule*>(m_App.CurrentPlayground.Nod());
}

static void SetSceneFxShown(const CGameCtnApp& app, bool isShown)
{
    CScene3d* const scene = app.GameScene ? app.GameScene->GetScene() : nullptr;
    if (scene && !app.Game.IsDedicatedServer) scene->SetFxEnabled(isShown);
}

// Returns `location`, where players start. If its position is invalid, or so far away that players could not see the
// map, replaces the position by one near the map.
static GmIso4 MakeStart(GmIso4 location)
{
    constexpr float kFarthest = 100000;
    if (!location.IsOrthonormal()) location.Orthonormalize();
    // The negated comparison also catches NaN, for which every comparison is false. A position of
    // { 0, 0, 200000 } is replaced too, as its length exceeds 100000.
    if (!(Length(location.Transl) <= kFarthest)) location.Transl = { -100, 100, -100 };
    return location;
}

static SCameraDesc GetStoredCamera(const CGameCtnChallenge& map)
{
    const SGameCtnThumbnailCamera& camera = map.ThumbnailCamera;
    const SHmsCameraDesc& lens = camera.Lens;
    // The lens values are matched by position, so their order must follow the fields of
    // SCameraDesc.
    return { SCameraFreeKey{ camera.Position, camera.Pitch, camera.Yaw, camera.Roll }.GetLocation(),
             { lens.Fov, lens.DofFocusZ, lens.DofLensSize, lens.StereoScreenDist, lens.NearZ, lens.FarZ } };
}

void CGameSwitcher::SwitchModule(EMode mode)
{
    // A switch to the present mode does nothing, except that a kept editor is started again.
    if (mode == Mode && !(mode == EMode::Editor && m_KeepsModules)) return;
    ++SGameMenuInputWatcher::s_ScreensShownSoFar;
    GmIso4 start;
    if (const CMwNodRef<CGameEditorModule> editor = GetEditor()) {
        if (Mode == EMode::Editor && mode == EMode::Playground)
            m_App.Sounds->PlayInterfaceSound(kSoundZoomEditorToRace);
        if (Mode == EMode::Playground && mode == EMode::Editor)
            m_App.Sounds->PlayInterfaceSound(kSoundZoomRaceToEditor);
        CGameEditorModule::SDriveStart driveStart;
        // The start is read before the editor is deactivated. MakeStart corrects it later.
        if (mode == EMode::Playground && editor->GetDriveStart(&driveStart)) start = driveStart.Location;
        // This happens in whatever mode the switcher is, so an editor that merely exists behind a
        // playground is told to stop as well.
        editor->Deactivate();
    }
    // LeaveMode compares Mode, still the old one, with the next, so it must run before the
    // exchange.
    LeaveMode(mode);
    const EMode former = std::exchange(Mode, mode);
    IsPaused = false;
    if (mode == EMode::Editor || mode == EMode::Playground) ReleaseClipViewer();
    if (mode == EMode::Editor) EnterEditor();
    if (mode == EMode::Playground) {
        // After the podium clip the playground still exists, because LeaveMode spared it; creating
        // one here would throw away that game.
        if (!m_KeepsModules && former != EMode::PlaygroundInEditor) CreatePlayground();
        EnterPlayground(MakeStart(start));
    }
    if (mode == EMode::PlaygroundInEditor) PlayPodiumClip();
}

void CGameSwitcher::LeaveMode(EMode next)
{
    // An editor survives a test drive, so that the user can come back to it; on the way to any
    // other mode it is destroyed.
    if (Mode == EMode::Editor && next != EMode::Playground && !m_KeepsModules) DestroyEditor();
    if (Mode == EMode::Playground && GetPlayground()) {
        GetPlayground()->End();
        if (!m_KeepsModules && next != EMode::PlaygroundInEditor) DestroyPlayground();
    }
    if (Mode == EMode::PlaygroundInEditor) ReleaseClipViewer();
}

// Editors.

void CGameSwitcher::EnterEditor()
{
    // SetEditor does not activate an editor that had no predecessor; that is left to the end of
    // this function.
    if (!m_KeepsModules && !GetEditor()) CreateEditor(kDefaultEditor);
    const CMwNodRef<CGameEditorModule> editor = GetEditor();
    // The application may offer no editor. SwitchModule has already stored Editor as the mode, so
    // it is taken back here.
    if (!editor) return void(Mode = EMode::None);
    ActivateEditor(*editor);
}

void CGameSwitcher::ActivateEditor(CGameEditorModule& editor)
{
    SetSceneFxShown(m_App, editor.ShowsSceneFx());
    editor.Activate();
}

void CGameSwitcher::CreateEditor(u32 kind) { SetEditor(m_App.CreateEditorModule(kind)); }

// Returns whether `editor` is the puzzle editor. The steps for undo are dropped when the user enters or leaves it,
// because undoing the changes of another editor would break its rules.
static bool IsPuzzle(const CGameEditorModule* editor)
{
    return editor && editor->GetMapEditor() == CGameEditorModule::EMapEditor::Puzzle;
}

void CGameSwitcher::SetEditor(CMwNodRef<CGameEditorModule> editor)
{
    // Remembered now, because GetEditor returns null once DestroyEditor has run.
    const bool hadEditor = GetEditor();
    // With kept modules, a null editor is ignored, so the kept one cannot be removed this way.
    if (editor.Get() == GetEditor() || (!editor && m_KeepsModules)) return;
    if (IsPuzzle(GetEditor()) || IsPuzzle(editor.Get())) m_App.UndoStack->ResetCounts();
    if (hadEditor) GetEditor()->Deactivate();
    DestroyEditor();
    if (!editor) return;
    m_App.Editor.SetNod(editor.Get());
    editor->InitEditor(m_App);
    // A replacement takes over at once. With kept modules it waits for SwitchModule to start it.
    if (hadEditor && !m_KeepsModules) ActivateEditor(*editor);
}

void CGameSwitcher::DestroyEditor()
{
    // This reference keeps the editor alive until the end of the function, even after the
    // application has dropped its own.
    const CMwNodRef<CGameEditorModule> editor = GetEditor();
    if (!editor) return;
    editor->UninitEditor();
    m_App.Editor = {};
    // The editor may have hidden the effects, so they are shown again for whatever follows.
    SetSceneFxShown(m_App, true);
}

// Playgrounds.

void CGameSwitcher::EnterPlayground(const GmIso4& start)
{
    const CMwNodRef<CGamePlaygroundModule> playground = GetPlayground();
    if (playground) {
        CGamePlaygroundModule::SStart values = { .Location = start, .Camera = {} };
        // The map's stored camera is the first choice, but a drive start from the editor replaces
        // it below and sets IsCameraOfEditor.
        if (const CGameCtnChallenge* const map = m_App.GetChallenge(); map && map->ThumbnailCamera.IsSet())
            values.Camera = GetStoredCamera(*map);
        CGameEditorModule::SDriveStart driveStart;
        if (GetEditor() && GetEditor()->GetDriveStart(&driveStart)) {
            values.Camera = driveStart.Camera;
            values.IsCameraOfEditor = true;
        }
        playground->Begin(values);
    }
    SetSceneFxShown(m_App, true);
}

void CGameSwitcher::CreatePlayground()
{
    DestroyPlayground();
    CMwNodRef<CGamePlaygroundModule> playground = m_App.CreatePlaygroundModule();
    // If the application makes no playground of its own, the basic one steps in.
    if (!playground) playground.SetNod(CreateNodByClassId(ClassIdOf<CGamePlaygroundBasic>));
    m_App.CurrentPlayground.SetNod(playground.Get());
    if (playground) playground->SetContext(m_App);
}

void CGameSwitcher::DestroyPlayground()
{
    const CMwNodRef<CGamePlaygroundModule> playground = GetPlayground();
    if (!playground) return;
    playground->Clear();
    m_App.CurrentPlayground = {};
}

// Plays the podium clip of the map, again and again.
void CGameSwitcher::PlayPodiumClip()
{
    const CGameCtnChallenge* const map = m_App.GetChallenge();
    PlayClipInScene(m_App, map ? map->ClipPodium : nullptr);
}

void CGameSwitcher::ReleaseClipViewer()
{
    // The application's pointer is emptied before Release runs, so a second call finds no viewer
    // and does nothing.
    if (const auto viewer = std::exchange(m_App.ClipViewer, {})) viewer->Release();
}

// Functions for both modules: the editor and the playground.

void CGameSwitcher::Pause()
{
    // The flag is set in every mode, but just the module of the present mode is told. During the
    // podium clip neither is.
    IsPaused = true;
    if (Mode == EMode::Editor && GetEditor()) GetEditor()->Suspend();
    if (Mode == EMode::Playground && GetPlayground()) GetPlayground()->Pause();
}

void CGameSwitcher::Resume()
{
    IsPaused = false;
    if (Mode == EMode::Editor && GetEditor()) GetEditor()->Resume();
    if (Mode == EMode::Playground && GetPlayground()) GetPlayground()->Resume();
}

void CGameSwitcher::KeepModules(bool keep)
{
    // Set before the editor is created, so that SetEditor does not activate it. With false,
    // existing modules stay until a later switch or LeaveModules removes them.
    m_KeepsModules = keep;
    if (keep) {
        CreateEditor(kDefaultEditor);
        CreatePlayground();
    }
    IsPaused = false;
}

// Also runs from the destructor, so the application must outlive the switcher. Each step tests
// whether its object exists, so a repeated call finds nothing to do.
void CGameSwitcher::LeaveModules()
{
    ReleaseClipViewer();
    if (GetEditor()) GetEditor()->Deactivate();
    DestroyEditor();
    if (GetPlayground()) {
        GetPlayground()->Pause();
        GetPlayground()->End();
        DestroyPlayground();
    }
    m_KeepsModules = IsPaused = false;
    Mode = EMode::None;
}
