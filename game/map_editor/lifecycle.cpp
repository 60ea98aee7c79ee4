/*
 * Runs an editing session of the map editor, from taking over the application's map to giving back
 * the game camera. InitEditor comes first, and the first Activate calls StartEditing, which sets
 * up the cursor, the orbital camera, the grid plane, the screen and the plugins that the other
 * methods then share. In each frame DrawHelpers updates the camera, the tools and the cursor in
 * that order. Edits collect in Map.Changes until OnMapModified passes them on to whatever depends
 * on the map. Many of the shared parts can be null, so methods test for them and skip that step.
 */
#include "core/class_registry.h"
#include "core/text/i18n.h"
#include "game/application/ctn_app.h"
#include "game/application/maps/checks.h"
#include "game/application/maps/undo_stack.h"
#include "game/application/task.h"
#include "game/cameras/editor_camera.h"
#include "game/cameras/free_camera.h"
#include "game/cameras/game_camera.h"
#include "game/editors/vehicle_spawn_cursor.h"
#include "game/map/decoration/decoration.h"
#include "game/map/document/challenge.h"
#include "game/map/grid/map_grid.h"
#include "game/map/macroblock/macro_block_info.h"
#include "game/map/map_units.h"
#include "game/map/object_info.h"
#include "game/map_editor/cursor/cursor.h"
#include "game/map_editor/cursor/cursor_update.h"
#include "game/map_editor/decals/precalc_particles.h"
#include "game/map_editor/editor_common.h"
#include "game/map_editor/input.h"
#include "game/map_editor/parts.h"
#include "game/map_editor/placement/placement.h"
#include "game/map_editor/script/map_type_handler.h"
#include "game/map_editor/script/plugins.h"
#include "game/map_editor/selection/off_zone.h"
#include "game/map_editor/selection/outlines.h"
#include "game/map_editor/tools/tools.h"
#include "game/menus/dialogs.h"
#include "game/scene/game_scene.h"
#include "game/scene/stage/thumbnail.h"
#include "hms/view/viewport.h"
#include "motion/weather/manager_weathers.h"
#include "plug/geometry/tree_visual_plane.h"
#include "scene/map_coloring.h"
#include "scene/objects/mobil.h"
#include "scene/pocs/camera.h"
#include "scene/scene3d.h"
#include "script/engine.h"

CGameCtnEditorCommon::CGameCtnEditorCommon(EMapEditor kind, u8 features)
    : Features(features), Map(kind, Challenge, GameScene), PluginManager(new CMapEditorPlugins(*this)),
      m_Input(std::make_unique<CMapEditorInput>(*this)), m_MapDetailsDialog(std::make_unique<CGameTask>())
{
    // ShowMessage returns at once while App is null, so a message that Map sends before there is
    // an application is dropped.
    Map.OnMessage = MwBind<&CGameCtnEditorCommon::ShowMessage, std::u16string_view, bool>(*this);
}

// UninitEditor also removes the grid. A second call does nothing, because RemoveGrid leaves Grid
// null.
CGameCtnEditorCommon::~CGameCtnEditorCommon() { RemoveGrid(); }

CMwNodRef<CMwNod> CGameCtnEditorCommon::CreatePart(u32 classId) const { return CreateNodByClassId(classId); }

SInputActionMap* CGameCtnEditorCommon::CreateActionMap()
{
    CInputPort* const port = GetInputPort();
    return port ? CreateMapActionMap(*port, Map.Kind == EMapEditor::Simple) : nullptr;
}

// Beginning and end of a session.

void CGameCtnEditorCommon::InitEditor(CGameCtnApp& app)
{
    CGameCtnEditor::InitEditor(app);
    Challenge = app.GetChallenge();
    MapFid = Challenge ? Challenge->Fid : nullptr;
    // Must happen before StartEditing, whose ShowCamera overwrites the state of the game camera.
    // UninitEditor puts this state back.
    if (GameCamera) m_CameraBeforeEditor = std::make_unique<SGameCameraState>(GameCamera->GetCameraState());
    if (CScriptEngine* const scripts = CScriptEngine::Get()) scripts->RegisterLibrary(MapUnitsLibrary());
}

// Takes the session apart while Challenge and GameCamera are still in use here, and therefore
// calls the base class last, the reverse of InitEditor. Place mode is left before the plugins end
// and before the outline boxes are dropped.
void CGameCtnEditorCommon::UninitEditor()
{
    if (Dialogs) Dialogs->Close();
    LeavePlaceMode();
    PluginManager->End();
    if (CScriptEngine* const scripts = CScriptEngine::Get()) scripts->UnregisterLibrary(MapUnitsLibrary());
    DragBox = SelectionBox = CustomSelectionBox = OffZoneSelectionBox = UndergroundBox = {};
    RemoveGrid();
    // The move empties m_CameraBeforeEditor even if there is no GameCamera, so an old view cannot
    // be applied after a later session.
    if (const auto camera = std::move(m_CameraBeforeEditor); camera && GameCamera) GameCamera->SetCameraState(*camera);
    MapFid = Challenge ? Challenge->Fid : nullptr; // the user may have saved the map under another name
    CGameCtnEditor::UninitEditor();
}

// The level of the ground itself, or 0 for a map without a decoration or a decoration size.
// Callers add 1 to get the first level above it.
static u32 GetGroundLevel(const CGameCtnChallenge& map)
{
    const CGameCtnDecorationSize* const size = map.Decoration ? map.Decoration->DecoSize.Get() : nullptr;
    return size ? size->BaseHeight : 0;
}

// Places the cursor in the middle of the map, one level above the ground, with the camera aimed at
// that cell. For a Size of 32, 40, 32, a SquareSize of 32 and a BaseHeight of 9, the middle is 16,
// 10, 16, the first camera value is 300 and the target's x is 512. Without a map or a grid, the
// setup keeps its initial values.
SGameCtnEditorSetup CGameCtnEditorCommon::GetDefaultSetup() const
{
    SGameCtnEditorSetup setup;
    if (!Challenge || !Challenge->Grid) return setup;
    const SCellGeometry& cells = Challenge->Grid->GetCellGeometry();
    const GmNat3 size = Challenge->Size, middle = { size.x / 2, GetGroundLevel(*Challenge) + 1, size.z / 2 };
    setup.Camera = { cells.SquareSize * 300 / 32,
                     0,
                     0.325f * kPi,
                     { float(middle.x) * cells.SquareSize, cells.GridFloorY + cells.SquareHeight * float(middle.y),
                       float(middle.z) * cells.SquareSize } };
    // Keeps the cursor inside a low map: with a BaseHeight of 9 and a size.y of 10, middle.y is
    // 10, but the highest level is 9. The camera target is not clamped.
    setup.Coord = { middle.x, std::min(middle.y, size.y - 1), middle.z };
    return setup;
}

// Does nothing without a map and its grid, which leaves OrbitalCameraControl null, so the next
// Activate tries again. If the coordinate of `setup` lies outside the map, the whole setup is
// replaced by the default one, including its camera, grid visibility and coppers limit.
void CGameCtnEditorCommon::StartEditing(const SGameCtnEditorSetup& setup)
{
    if (!Challenge || !Challenge->Grid) return;
    const bool isInMap = Challenge->Grid->IsInSize(setup.Coord);
    const SGameCtnEditorSetup start = isInMap ? setup : GetDefaultSetup();

    if (!Cursor) Cursor = new CGameCtnCursor;
    // The cursor's place, LastCursorCoord and CursorLevel must start out equal. CursorLevel and
    // IsGridVisible also have to be set before MakeGrid below, which reads both through
    // UpdateGrid.
    GetCursor()->Place.Coord = LastCursorCoord = start.Coord;
    GetCursor()->Place.Yaw = { start.Dir };
    CursorLevel = start.Coord.y;
    IsGridVisible = start.IsGridVisible;
    NbMaxCoppers = start.MaxCoppers;

    const SCellGeometry& cells = Challenge->Grid->GetCellGeometry();
    // For example, a SquareSize of 16 gives a unit of 0.5, and the camera may then be 25 to 750
    // away.
    const float unit = cells.SquareSize / 32; // the distances below are meant for cells with a SquareSize of 32
    const bool isSimple = Map.Kind == EMapEditor::Simple;
    OrbitalCameraControl = new CGameControlCameraEditorOrbital;
    OrbitalCameraControl->SetLimits({ .MinDistance = 50 * unit,
                                      .MaxDistance = 1500 * unit,
                                      .DefaultDistance = 250 * unit,
                                      .MinVAngle = kPi / 40,
                                      .MaxVAngle = 1.4922565f,
                                      .DefaultHAngle = start.Camera.Yaw,
                                      .DefaultVAngle = start.Camera.Pitch,
                                      .TargetMinX = 0,
                                      .TargetMinZ = 0,
                                      .TargetMaxX = float(Challenge->Size.x) * cells.SquareSize,
                                      .TargetMaxZ = float(Challenge->Size.z) * cells.SquareSize });
    OrbitalCameraControl->SetFromOrbitKey(start.Camera);
    OrbitalCameraControl->UseSimpleScroll = !isSimple;
    OrbitalCameraControl->ParamScrollLowerLimitStart = isSimple ? -0.55f : -0.45f;
    OrbitalCameraControl->ParamScrollLowerLimitEnd = -0.99f;
    // Shows the start view at once instead of waiting for the UpdateCamera of the next frame.
    ShowCamera(*OrbitalCameraControl);

    RefineOffZoneSteps(Challenge->OutOfZoneVolume);
    Challenge->Grid->SetBlockHelpers(Challenge->IsBlockHelpers, Map.Kind != EMapEditor::Puzzle);
    // Comes after the camera is set up, because UpdateGrid asks it whether the view is from the
    // top.
    MakeGrid();
    BuildInterface();
    // The simple screen gets a selected block first, so that the sync on the next line has an
    // article to work from.
    if (isSimple && EditorInterface) GetScreen()->SelectFirstArticle(EInventory::Blocks);
    SyncModelFromInterface(EInventory::Blocks);
    // Plugins start last, when the cursor, the camera, the grid and the screen are in place.
    PluginManager->Start();
}

// Creates the screen only once but calls Init on it each time. If no screen can be created, the
// editor goes on without one, which is why EditorInterface is tested throughout.
void CGameCtnEditorCommon::BuildInterface()
{
    if (!EditorInterface) EditorInterface.SetNod(CreatePart(ClassIdOf<CGameCtnEditorCommonInterface>).Get());
    if (EditorInterface) GetScreen()->Init(*this);
}

// Deactivate makes way for another part of the program, such as a test drive, and Activate comes back from there.
// Suspend makes way for a menu or a dialog, and Resume comes back from there.

// Applies the weather again, because the weather sets how far the cameras of the scene see.
static void ApplyWeather(const CGameScene* scene)
{
    CMotionManager* const weathers =
        scene && scene->GetScene() ? scene->GetScene()->FindMotionManager(ClassIdOf<CMotionManagerWeathers>) : nullptr;
    if (weathers) static_cast<CMotionManagerWeathers*>(weathers)->ApplyCurrentWeather();
}

void CGameCtnEditorCommon::Activate()
{
    // Starts the session with default values unless StartEditing has already run with a setup of
    // its own. On later calls the orbital camera exists, so the cursor, the view and the grid are
    // kept.
    if (!OrbitalCameraControl) StartEditing(GetDefaultSetup());
    // Deactivate releases and drops this cursor, so coming back needs a new one, which must be
    // given its scene and the current object model again.
    if (!VehicleSpawnCursor) VehicleSpawnCursor.SetNod(CreatePart(ClassIdOf<CGameCtnVehicleSpawnCursor>).Get());
    if (VehicleSpawnCursor && GameScene && App && Challenge) VehicleSpawnCursor->Init(*GameScene, *App, *Challenge);
    if (VehicleSpawnCursor) VehicleSpawnCursor->SetObjectModel(CurrentObjectInfo.Get());
    if (Cursor) GetCursor()->EnterScene(GameScene.Get());
    if (Challenge && Challenge->Grid) Challenge->Grid->SetBlockHelpers(true, Map.Kind != EMapEditor::Puzzle);
    CGameCtnEditor::Activate();
    // A key that was down when the editor was left may have been let go elsewhere, so none counts
    // as held on return.
    ReleaseHeldInputs();
    if (OrbitalCameraControl) OrbitalCameraControl->SetIsActive(true);
    if (IsUnderground) ApplyUndergroundView(true);
    TestStart = ETestStart::Cursor;
    Map.Memo = {};
    // Any mode other than Block or Test is replaced by Block. These two are left as they are.
    if (Modes.Place != EPlaceMode::Block && Modes.Place != EPlaceMode::Test) SetPlaceMode(EPlaceMode::Block);
    if (HasMap()) ShowCustomSelection(*this);
    ApplyWeather(GameScene.Get());
}

void CGameCtnEditorCommon::Deactivate()
{
    // A second call has no effect. The test has to come before the base class's Deactivate, which
    // ends the active state.
    if (!IsActive()) return;
    ApplyWeather(GameScene.Get());
    LeavePlaceMode();
    StopPrecalcParticles(*this);
    if (Challenge && Challenge->Grid) {
        // What comes next gets the map without the helpers of the editor and with its hidden
        // blocks showing.
        Challenge->Grid->SetBlockHelpers(false, false);
        Challenge->Grid->ShowHiddenBlocks();
    }
    CGameCtnEditor::Deactivate();
    if (IsUnderground) ApplyUndergroundView(false); // turns the underground view off until Activate
    if (OrbitalCameraControl) OrbitalCameraControl->SetIsActive(false);
    // Release needs the application and must come before the reference is dropped on the next
    // line.
    if (VehicleSpawnCursor && App) VehicleSpawnCursor->Release(*App);
    VehicleSpawnCursor = {};
    // Takes the cursor out of the scene but keeps the object and its Place, so Activate can put it
    // back where it was.
    if (Cursor) GetCursor()->EnterScene(nullptr);
    for (const auto& box : { DragBox, SelectionBox, CustomSelectionBox, OffZoneSelectionBox }) HideOutline(box);
}

void CGameCtnEditorCommon::Suspend()
{
    IconCapture = nullptr;
    if (BlockEditor) LeavePlaceMode(); // otherwise the map could be saved together with the edited block
    PauseTools(true);
    CGameCtnEditor::Suspend();
    // Hides the plane directly and leaves IsGridVisible alone, so that UpdateGrid in Resume brings
    // back the user's own choice.
    if (Grid) Grid->SetIsVisible(false);
    if (EditorInterface) GetScreen()->SetShown(false);
}

void CGameCtnEditorCommon::Resume()
{
    if (GetStatus() != EEditorStatus::Running) return; // a dialog may also close after the editor's run has ended
    CGameCtnEditor::Resume();
    ReleaseHeldInputs();
    if (OrbitalCameraControl) OrbitalCameraControl->ResetScroll();
    if (EditorInterface) GetScreen()->SetShown(true);
    UpdateGrid();
    PauseTools(false);
    EnterCurrentPlaceMode(); // place mode was left if a block editor was open, or for a test drive
}

// Returns false and leaves `driveStart` untouched unless the drive is to start at the cursor and
// the map, its grid and the game camera exist. A location override of the vehicle spawn cursor
// takes precedence. Otherwise the car stands at the cursor's cell, turned by the cursor's yaw
// steps.
bool CGameCtnEditorCommon::GetDriveStart(SDriveStart* driveStart) const
{
    if (TestStart != ETestStart::Cursor || !Cursor || !Challenge || !Challenge->Grid || !GameCamera) return false;
    const SMapCursorPlace& place = GetCursor()->Place;
    const bool isAtItem = VehicleSpawnCursor && VehicleSpawnCursor->UsesLocationOverride;
    driveStart->Location =
        isAtItem ? VehicleSpawnCursor->GetLocation()
                 : GmIso4{ GmMat3().RotateY(place.Yaw.AngleFromSteps()), Challenge->Grid->CoordToWorld(place.Coord) };
    driveStart->Camera = GameCamera->GetCameraState().Desc;
    return true;
}

// Each frame, and changes of the map.

bool CGameCtnEditorCommon::OnInputEvent(const SInputValue& event) { return m_Input->OnEvent(event); }
void CGameCtnEditorCommon::ReleaseHeldInputs() { m_Input->ReleaseHeldInputs(); }

bool CGameCtnEditorCommon::IsUnderMenu() const
{
    // While the user types into a field of the editor's screen, keys must not trigger commands.
    const CMapEditorScreen* const screen = GetScreen();
    return CGameCtnEditor::IsUnderMenu() || (screen && (screen->IsDialogShown() || screen->IsTyping()));
}

bool CGameCtnEditorCommon::HasInterfaceFocus() const { return EditorInterface && GetScreen()->HasFocus(); }

void CGameCtnEditorCommon::UpdateFrame()
{
    // Keeps the editor alive until the end of this method, even if something called below drops
    // the last other reference to it.
    const auto held = Hold(this);
    CGameCtnEditor::UpdateFrame();
    // The base class's update may have ended the run, so the status is tested after it and not
    // before.
    if (GetStatus() != EEditorStatus::Running || !Challenge) return;
    // Held keys do not repeat under a menu or while the user types, but the screen is updated in
    // either case.
    if (!IsUnderMenu()) m_Input->RepeatHeldKeys();
    if (EditorInterface) GetScreen()->Update();
}

void CGameCtnEditorCommon::ShowCamera(const CGameControlCamera& control) const
{
    SGameCameraState state;
    control.GetCameraState(&state);
    if (GameCamera) GameCamera->SetCameraState(state);
}

// Updates just one camera per frame. Later choices override earlier ones: the orbital camera, then
// the decal camera in Decals mode, then FreeCameraControl.
void CGameCtnEditorCommon::UpdateCamera(const SEditorHelperDrawContext& context)
{
    CGameControlCamera* control = OrbitalCameraControl.Get();
    if (Modes.Place == EPlaceMode::Decals && DecalCamera) control = DecalCamera.Get();
    // FreeCameraControl is set while a dialog or the particle editor has a camera of its own.
    if (FreeCameraControl) control = FreeCameraControl.Get();
    if (!control) return;
    if (auto* const free = NodAs<CGameControlCameraFree>(control); free && GameCamera)
        free->SetDragView(GameCamera->SceneCamera->GetHmsCamera());
    const CGameControlCameraEditorOrbital* const orbital = OrbitalCameraControl.Get();
    // Read before Update, so that the frame in which the turning ends can be told apart. The event
    // below is sent once for each turn, and not while keys move the cursor, which would otherwise
    // jump to the pointer.
    const bool wasTurning = orbital && orbital->IsTurning();
    control->Update(context.TimeMs, context.StepSeconds);
    ShowCamera(*control);
    // The pointer is now over another cell, as if the mouse had moved.
    if (wasTurning && !orbital->IsTurning() && !IsCursorMovedByKeys) OnInputEvent({ Input("_MouseX") });
}

// The order matters: the camera moves first, so that the tools and the cursor work with the view
// of this frame, and the visuals are updated last, so that they show what the tools and the cursor
// changed.
void CGameCtnEditorCommon::DrawHelpers(const SEditorHelperDrawContext& context)
{
    // A strong reference, so the scene stays valid to the end of the frame even if a tool makes
    // the editor drop it.
    const CMwNodRef<CGameScene> scene = GameScene.Get();
    if (scene) scene->BeginFrame(context.TimeMs, context.StepSeconds);
    auto* const colors = scene && scene->GetScene() ? scene->GetScene()->GetManager<CSceneMgrMapColoring>() : nullptr;
    if (colors) colors->AssignDefaultHues();
    UpdateCamera(context);
    for (const auto& tool : GetStartedTools()) static_cast<CMapEditorTool&>(*tool).Update(context);
    if (scene) scene->UpdateManagers();
    UpdateCursor(*this);
    DrawBlockProperties(*this, context);
    if (scene) scene->UpdateVisuals();
}

// MarkChanged alone does the same without saving, which suits a caller that makes further changes
// before one save.
void CGameCtnEditorCommon::CommitChange(EChange change)
{
    MarkChanged(change);
    AutoSave();
}

void CGameCtnEditorCommon::MarkChanged(EChange change)
{
    if (change == EChange::Looks) {
        Challenge->IsModified = true;
        return;
    }
    const bool stands = change == EChange::Rules && App;
    if (stands) App->UndoStack->OnRulesChanged();
    OnMapModified();
    if (stands) App->UndoStack->OnRestored();
}

void CGameCtnEditorCommon::OnMapModified(bool tellsPlugins)
{
    Map.Memo = {};
    // Empties Map.Changes before anything reacts to it. A change made by one of the calls below is
    // thus kept for the next round, and a nested call does not repeat this one's work.
    const CEditedMap::SChanges changes = std::exchange(Map.Changes, {});
    // The picked block may be among those that were removed or replaced.
    if (changes.Blocks) PickedBlock = nullptr;
    if (changes.Waypoints) Challenge->UpdateCheckpointCoords();
    if (changes.Bases) UpdateBasesWarnOnce(*this);
    if (changes.Ground && IsUnderground) OutlineCellsBelowGround(*this);
    if (changes.OffZone) UpdateOffZoneMesh(*this);
    if (Modes.Place == EPlaceMode::OffZone) ShowOffZone(*this);
    if (App) OnChallengeModified(*App);
    if (EditorMapType) EditorMapType->OnMapModified();
    // With `tellsPlugins` false, just this event is left out. The map type and the application
    // still hear of the change.
    if (tellsPlugins) PluginManager->AddEvent(CGameCtnEditorPluginScriptEvent::MapModified);
}

void CGameCtnEditorCommon::SetMapMusicPackDesc(CSystemPackDesc* music)
{
    if (!Challenge) return;
    Challenge->CustomMusicPackDesc = music;
    // IsCourseModified stays as it is, because music does not change how the map is driven
    Challenge->IsModified = true;
}

void CGameCtnEditorCommon::OnMapSaved()
{
    if (!HasMap() || !App || !GameCamera || !GameCamera->SceneCamera) return;
    // A named object, because the editor's aids must stay hidden until the picture on the next
    // line has been rendered.
    const CEditorAidsHider view(*this);
    RenderAndSaveChallengeThumbnail(*GameCamera->SceneCamera, *Challenge, App->Viewport.Get());
}

void CGameCtnEditorCommon::OnValidationChanged()
{
    if (EditorInterface) GetScreen()->OnValidationChanged();
}

// The plane that shows on which level the cursor is.

void CGameCtnEditorCommon::MakeGrid()
{
    const SCellGeometry& cells = Challenge->Grid->GetCellGeometry();
    const CMwNodRef<CPlugTreeVisualPlane> plane = new CPlugTreeVisualPlane;
    // The offsets keep the lines and the filled surface out of one plane. With a SquareHeight of
    // 8, LineOffset is 0.125 and QuadOffset is -0.25.
    plane->SetPlane({ .Plane = CPlugTreeVisualPlane::XZ,
                      .Size = GmVec2{ float(Challenge->Size.x), float(Challenge->Size.z) } * cells.SquareSize,
                      .Step = { cells.SquareSize, cells.SquareSize },
                      .LineOffset = cells.SquareHeight / 64,
                      .QuadOffset = -cells.SquareHeight / 32 });
    // The old plane must leave the scene before Grid is overwritten, or it would stay there with
    // nothing left to remove it by.
    RemoveGrid();
    Grid = new CSceneMobil;
    Grid->SetTree(plane.Get());
    if (CScene3d* const scene = GameScene ? GameScene->GetScene() : nullptr) scene->AddObject(*Grid);
    UpdateGrid();
}

void CGameCtnEditorCommon::RemoveGrid()
{
    // Scene is null if the plane was made while there was no scene, and then there is nothing to
    // take it out of.
    if (Grid && Grid->Scene) Grid->Scene->RemoveObject(*Grid);
    Grid = {};
}

// Brings visibility, color and height in line with the cursor and camera. Call it after a change
// to CursorLevel, IsGridVisible or the grid color.
void CGameCtnEditorCommon::UpdateGrid()
{
    if (!Grid || !Challenge || !Challenge->Grid) return;
    Grid->SetIsVisible(IsGridVisible && !(OrbitalCameraControl && OrbitalCameraControl->IsTopView()));
    const SCellGeometry& cells = Challenge->Grid->GetCellGeometry();
    // With a BaseHeight of 9 this is level 10. The lines then get an alpha of 0, while the plane
    // itself stays visible to the scene.
    const bool isOnGround = CursorLevel == GetGroundLevel(*Challenge) + 1; // on the ground, the grid is not needed
    const GmVec4 color =
        isOnGround ? GmVec4{ 0.5f, 0.5f, 0.5f, 0 } : GmVec4{ GridColor.r, GridColor.g, GridColor.b, GridColorAlpha };
    // The cast holds because MakeGrid gives Grid no other kind of tree.
    static_cast<CPlugTreeVisualPlane*>(Grid->GetTree())->SetLineColor(color);
    // Centers the plane on the map and lifts it 0.4 above the floor of the level. With a Size.x of
    // 32, a SquareSize of 32, a GridFloorY of 0 and a SquareHeight of 8, level 10 gives an x of
    // 512 and a y of 80.4.
    Grid->SetLocation({ {},
                        { float(Challenge->Size.x) * cells.SquareSize * 0.5f,
                          cells.GridFloorY + cells.SquareHeight * float(CursorLevel) + 0.4f,
                          float(Challenge->Size.z) * cells.SquareSize * 0.5f } });
}

// Writing CursorLevel directly would leave the plane at its old height. StartEditing may do so
// because MakeGrid follows there.
void CGameCtnEditorCommon::SetCursorLevel(u32 level)
{
    CursorLevel = level;
    UpdateGrid();
}

// The articles that the interface offers, and messages.

bool CGameCtnEditorCommon::HasArticles(EInventory page) const
{
    return EditorInterface && GetScreen()->HasArticles(page);
}

void CGameCtnEditorCommon::ShowMessage(std::u16string_view text, bool needsTranslation) const
{
    // Without an application or its dialogs the message is dropped, and the caller is not told.
    if (!App || !App->BasicDialogs) return;
    App->BasicDialogs->DoMessage(CFastStringInt(needsTranslation ? CClassicI18n::s_Instance.Translate(text) : text),
                                 u"OK");
}
