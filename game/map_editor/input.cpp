/*
 * Turns input events into edits of the map, changes of mode and camera moves. OnEvent gathers the
 * action, the input and a fresh edit event in an SCall. The handlers of s_ActionRows mostly just
 * mark in that edit event what is asked of the cursor, and the editor's HandleEditEvent receives
 * it once, after they have run. A handler returns Over to hold the edit event back, as when the
 * editor is about to quit or start a test. Between events, members remember held buttons, keys,
 * sticks and a held edit mode. RepeatHeldKeys presses held keys again, and ReleaseHeldInputs
 * forgets all that is held.
 */
#include "game/map_editor/input.h"

#include "core/gm/gm_real.h"
#include "core/text/i18n.h"
#include "game/application/ctn_app.h"
#include "game/cameras/editor_camera.h"
#include "game/cameras/free_camera.h"
#include "game/map/blocks/anchored_object.h"
#include "game/map/catalog/article.h"
#include "game/map/catalog/collection.h"
#include "game/map/document/challenge.h"
#include "game/map/grid/map_grid.h"
#include "game/map/object_info.h"
#include "game/map_editor/block_editor/block_editor.h"
#include "game/map_editor/cursor/item_cursor.h"
#include "game/map_editor/cursor/targets.h"
#include "game/map_editor/parts.h"
#include "game/map_editor/script/map_type_handler.h"
#include "game/menus/dialogs.h"
#include "game/scene/game_scene.h"
#include "hms/view/viewport.h"
#include "input/clicks.h"
#include "input/keys.h"
#include "input/port.h"
#include "plug/shading/decals/decal_model.h"
#include "scene/decals/decals_manager.h"
#include "scene/scene3d.h"
#include "system/fids.h"

using enum EMapAction;

// Actions whose functions get the editor, but not the event.

static void OpenHelp(CGameCtnEditorCommon& editor)
{
    if (editor.Dialogs) editor.Dialogs->ShowHelp();
}

static void ToggleGrid(CGameCtnEditorCommon& editor)
{
    // The flag has to change first, because UpdateGrid shows or hides the grid according to it.
    editor.IsGridVisible = !editor.IsGridVisible;
    editor.UpdateGrid();
}

void CGameCtnEditorCommon::RunHelperAction()
{
    if (HasMap()) ToggleGrid(*this);
}

static void ToggleUnderground(CGameCtnEditorCommon& editor) { editor.SetUnderground(!editor.IsUnderground); }

// An input event goes to the screen first, then to HandlePlaceModeAction, to the tools and to the cameras, until one of
// them keeps it. What is left goes to OnMouseMoveOrButton, and to the function that s_ActionRows has for it.

struct CMapEditorInput::SActionRow {
    // Both ends belong to the range, so a row relies on the order of EMapAction. The row from
    // CursorUp to CursorLeft, for example, covers the four cursor keys.
    EMapAction First, Last;
    EOutcome (CMapEditorInput::*Handle)(SCall& call);
};
// OnEvent does not stop at the first row that fits, so ranges must not overlap: both handlers
// would run, and the later outcome would win. The order matters too. TurnOrTiltCameraByStick
// replaces call.Action with the action of a camera key, so its row has to stand after the rows of
// TurnCamera and TiltCamera, or these would run a second time for the same event.
constinit const CMapEditorInput::SActionRow CMapEditorInput::s_ActionRows[] = {
    { CursorUp, CursorLeft, &CMapEditorInput::MoveCursor },
    { CursorMoveH, CursorMoveV, &CMapEditorInput::MoveByStick },
    { CursorMoveY, CursorMoveY, &CMapEditorInput::ChangeLevelByWheel },
    { CursorRaise, CursorLower, &CMapEditorInput::ChangeLevel },
    { CursorTurnCW, CursorTurnCCW, &CMapEditorInput::TurnQuarter },
    { CursorTurnCWSlightly, CursorTurnCCWSlightly, &CMapEditorInput::TurnSlightly },
    { CursorPlace, CursorPlace, &CMapEditorInput::OnPlaceKey },
    { CursorDelete, CursorDelete, &CMapEditorInput::OnDeleteKey },
    { ChangePivotIndex, ChangePivotIndex, &CMapEditorInput::TakeNextPivot },
    { ResetObjectRotation, ResetObjectRotation, &CMapEditorInput::ResetRotation },
    { SwitchToRaceMode, SwitchToRaceMode, &CMapEditorInput::EnterTestModeOrStartTest },
    { CameraTurnCW, CameraTurnCCW, &CMapEditorInput::TurnCamera },
    { CameraCenter, CameraCenter, &CMapEditorInput::DoNothing },
    { CameraUp, CameraDown, &CMapEditorInput::TiltCamera },
    { CameraTurn, CameraRaise, &CMapEditorInput::TurnOrTiltCameraByStick },
    { BlockSelect, BlockSelect, &CMapEditorInput::DoNothing },
    { Sweep, SuperSweep, &CMapEditorInput::AskWhetherToSweep },
    { Menu, Menu, &CMapEditorInput::QuitOrLeaveTestMode },
    { Help, Help, &CMapEditorInput::Use<OpenHelp> },
    { SwitchGrid, SwitchGrid, &CMapEditorInput::Use<ToggleGrid> },
    { EMapAction::Validate, EMapAction::Validate, &CMapEditorInput::Validate },
    { SaveChallenge, SaveChallenge, &CMapEditorInput::Save },
    { LoadChallenge, LoadChallenge, &CMapEditorInput::LoadSolution },
    { GoToTopLevel, GoToTopLevel, &CMapEditorInput::DoNothing },
    { BlockViewer, BlockSub, &CMapEditorInput::UseInventory },
    { StepBack, ChooseIcon10, &CMapEditorInput::UseInventory },
    { DecalRotateMode, DecalRotateMode, &CMapEditorInput::DoNothing },
    { ToggleFreeLook, SelectMode, &CMapEditorInput::SwitchEditModeWhileHeld },
    { UndergroundMode, UndergroundMode, &CMapEditorInput::Use<ToggleUnderground> },
    { EraserMode, EraserMode, &CMapEditorInput::SwitchEditModeWhileHeld },
    { Undo, Redo, &CMapEditorInput::UndoOrRedo },
    { HideNonEditedBlocks, HideNonEditedBlocks, &CMapEditorInput::DoNothing },
    { DebutTest, DebutTest, &CMapEditorInput::DoNothing },
};

// The actions of the keys LControl, RControl, LShift and LMenu. IsDown(kControl), for example, tells whether LControl
// is held.
static constexpr EMapAction kControl = SelectMode, kRightControl = CursorTurnCW, kShift = DecalRotateMode,
                            kAlt = ToggleFreeLook;

// Without an input port the time stays 0. Key repeat takes its start and its current time from
// here, so both come from the same clock.
u32 CMapEditorInput::GetTime() const
{
    const CInputPort* const port = m_Editor.GetInputPort();
    return port ? port->GetInputTime() : 0;
}

// Asks the port for the present state of the key, not the event that is being handled. An action
// that comes from a button on the screen therefore does not count as down, which StartKeyRepeat
// relies on.
bool CMapEditorInput::IsDown(EMapAction action) const
{
    const CInputPort* const port = m_Editor.GetInputPort();
    return port && port->GetInputState(GetInput(action)).Value != 0;
}

// Both ends start at the cursor's present place. A handler changes CursorTo and leaves the rest,
// so the difference between the two ends is what the user asked for.
SGameCtnEditEvent CMapEditorInput::NewEvent() const
{
    SGameCtnEditEvent event;
    if (m_Editor.Cursor) event.CursorFrom = event.CursorTo = m_Editor.GetCursor()->Place;
    return event;
}

bool CMapEditorInput::OnEvent(const SInputValue& event)
{
    if (CMapEditorScreen* const screen = m_Editor.GetScreen()) {
        // IsDialogShown is asked before the screen gets the event, because a click that closes the dialog is also meant
        // for the dialog.
        const bool isForDialog = screen->IsDialogShown();
        if (screen->OnInputEvent(event) || isForDialog) return true;
    }

    // The key is compared in the upper 16 bits of the value. As the whole value has to match, the
    // lower 16 bits must be zero.
    constexpr u32 kDecalsKey = SInputKey("2") << 16;
    SCall call = { FindMapAction(event), AsSingleClick(event), NewEvent() };
    if (event.Input == Input("_TextChar")) {
        CScene3d* const scene = m_Editor.GameScene ? m_Editor.GameScene->GetScene() : nullptr;
        auto* const decals = scene ? scene->GetManager<CSceneDecalsManager>() : nullptr;
        // The event is kept only if there is a decals manager to switch. Otherwise it goes on like
        // any other.
        if (event.Value == kDecalsKey && IsDown(kControl) && decals) return decals->EdShowHide(), true;
    }
    // The buttons are noted before tools and cameras can keep the event. PassHeldButtonsToCamera
    // and ReleaseHeldInputs need to know of them no matter who used the click.
    if (call.InputEvent.Input == Input("_MouseButLeft")) IsLeftButtonDown = call.IsPressed();
    if (call.InputEvent.Input == Input("_MouseButRight")) IsRightButtonDown = call.IsPressed();

    // Only presses are dropped here. A release goes on, so that a handler such as
    // SwitchEditModeWhileHeld can still end what an earlier press began.
    if (call.IsPressed() && IsPartOfShortcut(FindMapAction(event.Input))) return true;
    // This has to come before PassToTools, which keeps every event in the decals mode. The other
    // way round, the keys for place modes could not lead out of that mode.
    if (call.IsPressed() && HandlePlaceModeAction(call)) return true;
    if (PassToTools(call.InputEvent) || PassToCameras(call.InputEvent)) return true;
    // A copy from before the handlers run. Comparing it with the modes afterwards finds a change
    // of mode whichever handler made it, so handlers need not report it.
    const SMapEditorModes former = m_Editor.GetModes();
    // This runs for every event that gets here, also for one with a row of its own. The outcome of
    // the row's handler then replaces this one.
    EOutcome outcome = OnMouseMoveOrButton(call);
    for (const SActionRow& row : s_ActionRows)
        if (row.First <= call.Action && call.Action <= row.Last) outcome = (this->*row.Handle)(call);
    call.Event.ChangesPlaceMode = m_Editor.GetModes().Place != former.Place;
    call.Event.ChangesEditMode = m_Editor.GetModes().Edit != former.Edit;
    // Subdiv is the part of a cell in which the cursor is. It goes back to the first part, because the new mode may
    // divide cells differently.
    if (call.Event.ChangesPlaceMode) call.Event.CursorFrom.Subdiv = call.Event.CursorTo.Subdiv = {};
    // An event that does not move the cursor leaves the flag as it was. Turning an item, for
    // example, does not decide whether mouse or keys lead the cursor.
    if (call.Event.MovesCursor) m_Editor.IsCursorMovedByKeys = !call.Event.CursorFollowsMouse;
    // Over holds back the edit event but still counts as kept in the return value. Only Ignored
    // hands the event back to the caller.
    if (outcome != EOutcome::Over) m_Editor.HandleEditEvent(call.Event);
    return outcome != EOutcome::Ignored;
}

// Returns whether a letter key is part of a shortcut. With LControl or LMenu it does not stand for its action: Ctrl+Z,
// for example, means undo.
bool CMapEditorInput::IsPartOfShortcut(EMapAction action) const
{
    const CInputPort* const port = m_Editor.GetInputPort();
    if (!port || !HasLetterKey(action)) return false;
    // If no event of this frame belongs to the action, a button on the screen has asked for it, and not a key.
    constexpr EMapAction kModifiers[] = { kControl, kRightControl, kAlt };
    bool isKey = false, hasModifier = std::ranges::any_of(kModifiers, [this](EMapAction key) { return IsDown(key); });
    SInputEvent event;
    for (SInputEventIterator events = port->GetFrameEvents(); events.Next(&event);) {
        const EMapAction key = FindMapAction(event.Input);
        if (key == action) isKey = true;
        // IsDown() tells the state at the end of the frame. In a slow frame, the modifier may be released by then.
        const bool isReleased = event.Value == 0 && std::ranges::find(kModifiers, key) != std::end(kModifiers);
        // The modifier counts if it is released after the key's event, in the order of the frame.
        // If Z goes down and LControl goes up in the same frame, IsDown already says no, but this
        // line still finds Ctrl+Z. If LControl goes up first, isKey is still false at that point,
        // and Z stands for its own action.
        if (isKey && isReleased) hasModifier = true;
    }
    return isKey && hasModifier;
}

// Place modes. If one is not possible, a message may say why.

struct CMapEditorInput::SPlaceModeAction {
    EMapAction Action;
    EPlaceMode Mode;
    // Null means that the mode can be entered at any time.
    bool (*IsPossible)(const CGameCtnEditorCommon& editor) = nullptr;
    // If this is null as well, a refused key does nothing and shows nothing, as with ModeTraffic
    // in an editor without that feature.
    const char16_t* Reason = nullptr; // shown if the mode is not possible
    bool NeedsTranslation = true;
};

static bool HasDecalModels(const CGameCtnEditorCommon& editor)
{
    const CGameCtnCollection* const collection = editor.Challenge ? editor.Challenge->Collection.Get() : nullptr;
    CSystemFids* const folder = collection ? collection->FolderDecalModels.Get() : nullptr;
    // A map without a collection, or a collection without this folder, counts as having no decals.
    return folder && !folder->GetAllChildFidByClassId(ClassIdOf<CPlugDecalModel>).empty();
}

// One common bit is enough. The traffic mode asks for 1 | 4 = 5: an editor with Features 4 passes,
// since 4 & 5 is 4, while one with Features 2 does not, since 2 & 5 is 0.
template <u8 features> static bool HasFeature(const CGameCtnEditorCommon& editor)
{
    return (editor.Features & features) != 0;
}

constinit const CMapEditorInput::SPlaceModeAction CMapEditorInput::s_PlaceModeActions[] = {
    { ModeTerraforming, EPlaceMode::Terraform },
    { ModeBlocks, EPlaceMode::Block },
    { ModeSkins, EPlaceMode::Skin,
      [](const CGameCtnEditorCommon& editor) { return editor.Challenge && editor.Challenge->HasSkinnableBlocks(); },
      u"No skinnable block available on the map." },
    { ModeTest, EPlaceMode::Test },
    { ModeObjects, EPlaceMode::Item,
      [](const CGameCtnEditorCommon& editor) { return editor.HasArticles(EInventory::Items); },
      u"No objects available.", false },
    { ModePlugins, EPlaceMode::Plugin },
    { ModeMacroBlocks, EPlaceMode::Macroblock,
      [](const CGameCtnEditorCommon& editor) { return editor.HasArticles(EInventory::Macroblocks); },
      u"No macroblocks available.", false },
    { ModeCards, EPlaceMode::Cards },
    { ModeBlockProperties, EPlaceMode::BlockProperty,
      [](const CGameCtnEditorCommon& editor) { return editor.Challenge && editor.Challenge->HasSpecialProperties(); },
      u"No block property block available on the map." },
    { ModeDecals, EPlaceMode::Decals, HasDecalModels, u"No decals available for this environment." },
    { ModeTraffic, EPlaceMode::Traffic,
      HasFeature<CGameCtnEditorCommon::kTrafficFeature | CGameCtnEditorCommon::kBodiesFeature> },
    { ModeCopyPaste, EPlaceMode::CopyPaste },
    { ModeOffZone, EPlaceMode::OffZone, HasFeature<CGameCtnEditorCommon::kOffZoneFeature> },
};

// Returns true for every action of a place mode, even if the switch is refused or the mode is
// already on, so that nothing else reacts to the key. OnEvent returns right after that, which is
// why this function hands its own edit event to HandleEditEvent.
bool CMapEditorInput::HandlePlaceModeAction(SCall& call)
{
    if (call.Action == EditMapType) return m_Editor.SetStatus(EEditorStatus::EditMapType), true;
    for (const SPlaceModeAction& row : s_PlaceModeActions) {
        if (row.Action != call.Action) continue;
        if (row.Mode == EPlaceMode::Test) {
            m_Editor.TestStart = CGameCtnEditorCommon::ETestStart::Cursor;
            // The puzzle and the simple editor do not enter a test mode here. The key leaves for
            // the test drive at once.
            if (m_Editor.IsPuzzleOrSimple()) return m_Editor.PrepareTestExit(), true;
        }
        const bool isAlready = m_Editor.GetModes().Place == row.Mode;
        // Pressing the key of the present mode again changes nothing, except for BlockProperty,
        // whose key works as a switch and leads back to Block further down.
        if (isAlready && row.Mode != EPlaceMode::BlockProperty) return true;
        // The condition is checked only on the way in. BlockProperty can thus be left even if the
        // map has no such block any more.
        if (!isAlready && row.IsPossible && !row.IsPossible(m_Editor)) {
            if (row.Reason) m_Editor.ShowMessage(row.Reason, row.NeedsTranslation);
            return true;
        }
        m_Editor.SetPlaceMode(isAlready ? EPlaceMode::Block : row.Mode);
        // The event made in OnEvent holds the cursor's place from before the switch. A new one
        // starts from where the cursor is now.
        call.Event = NewEvent();
        call.Event.ChangesPlaceMode = true;
        m_Editor.HandleEditEvent(call.Event);
        return true;
    }
    return false;
}

// Input for tools and cameras.

bool CMapEditorInput::PassToTools(const SInputValue& event)
{
    const SMapEditorModes modes = m_Editor.GetModes();
    const auto offer = [&event](CMwNod* tool) {
        // Handling the event may make the editor drop the tool. This reference keeps it alive
        // until the call returns.
        const CMwNodRef<CMwNod> held = tool;
        // The cast is not checked, so whatever is passed to `offer` has to be a CMapEditorTool or
        // null.
        return tool && static_cast<CMapEditorTool*>(tool)->OnInputEvent(event);
    };
    // The body tool gets only what the traffic tool did not keep. What both leave goes on to the
    // cameras and to s_ActionRows. In other edit modes, such as free look, neither tool is asked.
    if (modes.Place == EPlaceMode::Traffic && modes.Edit == EEditMode::Place)
        return offer(m_Editor.EditorTraffic.Nod()) || offer(m_Editor.EditorBody.Nod());
    if (modes.Place != EPlaceMode::Decals) return false;

    // In EPlaceMode::Decals, no event goes on to s_ActionRows, not even those of the keys for the menu and for undo.
    CMapEditorScreen* const screen = m_Editor.GetScreen();
    const EMapAction action = FindMapAction(event.Input);
    const bool isIcon = ChooseIcon1 <= action && action <= ChooseIcon10;
    // With a modifier held, a number key does not choose a row, so that shortcuts with digits
    // leave the selection alone.
    const bool hasModifier = IsDown(kControl) || IsDown(kShift) || IsDown(kAlt);
    if (screen && event.Input == Input("_MouseButRight") && event.Value != 0 && screen->HasFocus())
        screen->CloseDirectoryOrDeselect();
    if (screen && isIcon && event.Value != 0 && !hasModifier) screen->ChooseRow(u32(action) - u32(ChooseIcon1));
    CGameControlCameraFree* const camera =
        m_Editor.FreeCameraControl ? m_Editor.FreeCameraControl.Get() : m_Editor.DecalCamera.Get();
    // The camera gets only what the decal editor did not keep. FreeCameraControl, if there is one,
    // takes the place of the decal camera.
    if (!offer(m_Editor.EditorDecals.Nod()) && camera) camera->OnInputEvent(event);
    return true;
}

bool CMapEditorInput::PassToCameras(const SInputValue& event) const
{
    CGameControlCameraEditorOrbital* const orbital = m_Editor.OrbitalCameraControl.Get();
    const bool isFreeLook = m_Editor.GetModes().Edit == EEditMode::FreeLook;
    if (orbital && isFreeLook && orbital->OnInputEvent(event)) return true;
    // Outside free look the camera is merely told of the event, and the result does not matter:
    // the event goes on to the handlers.
    if (orbital && !isFreeLook) orbital->OnPointerMove(event);
    return m_Editor.FreeCameraControl && m_Editor.FreeCameraControl->OnInputEvent(event);
}

// Outside free look, PassToCameras does not call the orbital camera's OnInputEvent, so the camera
// has not been told there of a button that went down earlier. These presses make up for it, so
// that a drag can begin with the button already held.
void CMapEditorInput::PassHeldButtonsToCamera()
{
    if (!m_Editor.OrbitalCameraControl) return;
    if (IsLeftButtonDown) m_Editor.OrbitalCameraControl->OnInputEvent({ Input("_MouseButLeft"), 1 });
    if (IsRightButtonDown) m_Editor.OrbitalCameraControl->OnInputEvent({ Input("_MouseButRight"), 1 });
}

// Sends the release of both buttons, whichever of them is held, and leaves IsLeftButtonDown and
// IsRightButtonDown to the caller.
void CMapEditorInput::EndCameraDrags()
{
    if (!m_Editor.OrbitalCameraControl) return;
    for (const SInputDesc* button : { Input("_MouseButLeft"), Input("_MouseButRight") })
        m_Editor.OrbitalCameraControl->OnInputEvent({ button, 0 });
}

// Keys that repeat while they are held.

static constexpr EMapAction kRepeatingKeys[] = { CursorUp,    CursorDown,           CursorLeft,
                                                 CursorRight, CursorTurnCWSlightly, CursorTurnCCWSlightly };

void CMapEditorInput::ReleaseHeldInputs()
{
    StopKeyRepeat();
    ReleasePlaceAndDeleteKeys();
    // This has to come before the flags are cleared, because they tell whether a drag may be going
    // on.
    if (IsLeftButtonDown || IsRightButtonDown) EndCameraDrags();
    IsLeftButtonDown = IsRightButtonDown = false;
    // With the sticks noted as centred, a stick that is still pushed counts as a new push at its
    // next event.
    m_Sticks = {};
    // EEditMode::Place in m_HeldMode means that no key holds a mode. If the edit mode has changed
    // since the key went down, the new mode is left alone.
    if (m_HeldMode != EEditMode::Place && m_HeldMode == m_Editor.GetModes().Edit) LeaveEditMode(m_HeldMode);
}

void CMapEditorInput::RepeatHeldKeys()
{
    constexpr u32 kDelayMs = 200, kPeriodMs = 30;
    // An empty start means that no key repeats. An example with a key pressed at 1000: at 1150 the
    // delay of 200 is not over. At 1210 the start moves to 1200, and only 10 have passed since. At
    // 1240 it is 40, and 40 / 30 gives one step. That press runs StartKeyRepeat, which sets the
    // start to 1240.
    if (!m_RepeatWaitStart) return;
    const u32 now = GetTime();
    if (!m_IsRepeating) {
        if (now - *m_RepeatWaitStart < kDelayMs) return;
        *m_RepeatWaitStart += kDelayMs;
        m_IsRepeating = true;
    }
    constexpr u32 kMaxSteps = 4; // the most repeats of a held key in one frame, however long the frame takes
    if (now - *m_RepeatWaitStart <= kPeriodMs) return;
    // The count is fixed before the first press, since each press may move the start. After 500
    // ms, 500 / 30 = 16 is cut to 4. The held key is looked up anew for each step, because a press
    // can end the repeat. If several keys are held, the first in kRepeatingKeys is the one that
    // repeats.
    for (u32 steps = std::min((now - *m_RepeatWaitStart) / kPeriodMs, kMaxSteps); steps > 0; --steps)
        if (const auto held = std::ranges::find(m_HeldRepeatingKeys, true); held != m_HeldRepeatingKeys.end())
            m_Editor.Press(kRepeatingKeys[held - m_HeldRepeatingKeys.begin()]);
}

void CMapEditorInput::StartKeyRepeat(EMapAction key)
{
    if (!IsDown(key)) return; // the action comes from a click on a button of the screen, not from a key
    // `key` has to be in kRepeatingKeys: the position found is used as an index without a check.
    m_HeldRepeatingKeys[std::ranges::find(kRepeatingKeys, key) - kRepeatingKeys] = true;
    // Repeated presses come through here too, so the period counts from the latest step.
    // m_IsRepeating stays as it is, so the long delay does not come again between repeats.
    m_RepeatWaitStart = GetTime();
}

// Forgets all keys at once. Releasing one of two held cursor keys therefore ends the repeat of
// both.
void CMapEditorInput::StopKeyRepeat()
{
    m_HeldRepeatingKeys = {};
    m_RepeatWaitStart = {};
    m_IsRepeating = false;
}

// The cursor.

// Moves the cursor one step. `key` numbers the cursor keys clockwise, from 0 for the one that leads away from the user.
void CMapEditorInput::Step(SGameCtnEditEvent& event, u32 key)
{
    if (!m_Editor.Cursor) return;
    // Adding the camera's quadrant turns the key's direction from the user's view into one on the
    // map. Key 3 with quadrant 2, for example, gives (3 + 2) % 4 = 1.
    const u32 quadrant = m_Editor.OrbitalCameraControl ? m_Editor.OrbitalCameraControl->GetQuadrant() : 0;
    SGameCtnSubCell place = { event.CursorFrom.Coord, event.CursorFrom.Subdiv };
    place.StepSubUnit((key + quadrant) % 4, m_Editor.GetCursor()->SubdivFactors);
    event.CursorFollowsMouse = false;
    // If the step is refused, CursorTo keeps its old place, and MoveCursor does not restart the
    // repeat.
    event.MovesCursor = CanCursorStepTo(m_Editor, event.CursorFrom.Coord, place.Cell, event.CursorTo.Yaw.Dir);
    if (!event.MovesCursor) return;
    event.CursorTo.Coord = place.Cell;
    event.CursorTo.Subdiv = place.Sub;
}

// Tilts an item in the direction of a cursor key, about the axis of the item that lies across that direction.
void CMapEditorInput::TiltItem(SGameCtnEditEvent& event, u32 key) const
{
    // One press tilts by 15 degrees. The headings below follow the key numbers of Step: away,
    // right, towards the user, left.
    constexpr float kStep = kPi / 12;
    constexpr float kHeadings[] = { 0, -kPi / 2, kPi, kPi / 2 };
    // The caller has to make sure that an item model is chosen, as MoveCursor does. Items that may
    // only turn about the vertical axis are not tilted.
    if (m_Editor.CurrentObjectInfo->Flags.YawOnly) return;
    const auto wrap = [](float angle, float range) { return WrapRealToRange(angle, -range, range); };
    const float camera = m_Editor.OrbitalCameraControl ? m_Editor.OrbitalCameraControl->GetOrbitKey().Yaw : 0;
    const float toFront = camera + kHeadings[key] - event.CursorTo.Yaw.AngleFromSteps(), toSide = toFront - kPi / 2;
    // Wrapping to a quarter turn either way ignores which end of an axis the key points to, so
    // this picks the nearer axis. With camera and item both at angle 0, the key for right gives
    // toFront = -90 and toSide = -180 degrees, which wrap to sizes 90 and 0: the roll changes, by
    // +15. The key for away gives 0 and 90: the pitch changes, by +15. A tie goes to the pitch.
    if (std::fabs(wrap(toFront, kPi / 2)) <= std::fabs(wrap(toSide, kPi / 2))) {
        const float roll = std::fabs(wrap(event.CursorTo.Roll, kPi));
        // With the item rolled by a quarter turn, the key changes nothing, and TurnsSlightly stays
        // unset.
        if (std::fabs(roll - kPi / 2) <= 0.00001f) return;
        // Beyond a quarter roll the item is upside down, so the sense of the pitch is reversed.
        // The key for away gives +15 degrees at roll 0, but -15 at roll 180.
        const bool isBack = (std::fabs(wrap(toFront, kPi)) > kPi / 2) != (roll > kPi / 2);
        event.CursorTo.Pitch += isBack ? -kStep : kStep;
    } else {
        event.CursorTo.Roll += std::fabs(wrap(toSide, kPi)) < kPi / 2 ? -kStep : kStep;
    }
    event.TurnsSlightly = true;
}

CMapEditorInput::EOutcome CMapEditorInput::MoveCursor(SCall& call)
{
    const SMapEditorModes modes = m_Editor.GetModes();
    if (!call.IsPressed() || modes.PicksUnderMouse()) return StopKeyRepeat(), EOutcome::Done;
    // Relies on CursorUp to CursorLeft being the values 0 to 3, clockwise. Step and the headings
    // in TiltItem count the keys in the same way.
    const u32 key = u32(call.Action);
    if (modes.Place == EPlaceMode::Item && modes.Edit == EEditMode::Place && m_Editor.CurrentObjectInfo) {
        TiltItem(call.Event, key);
        return StartKeyRepeat(call.Action), EOutcome::Done;
    }
    // Keys go on from the cell that is kept for them, not from the cell that NewEvent took from
    // the cursor.
    call.Event.CursorFrom.Coord = call.Event.CursorTo.Coord = m_Editor.LastCursorCoord;
    Step(call.Event, key);
    if (call.Event.MovesCursor) StartKeyRepeat(call.Action);
    return EOutcome::Done;
}

// Returns 0 or 1 once for each time that a stick is pushed to the one or the other side, and otherwise -1.
static int GetPush(float* stick, float value)
{
    // The former value is replaced on every call, so a push counts when it crosses the threshold.
    // The values 0, -0.6, -0.7 give -1, 0, -1, and the stick has to come back above -0.5 before
    // the same side counts again.
    const float former = std::exchange(*stick, value);
    if (value <= -0.5f && former > -0.5f) return 0;
    if (value >= 0.5f && former < 0.5f) return 1;
    return -1;
}

CMapEditorInput::EOutcome CMapEditorInput::MoveByStick(SCall& call)
{
    const bool isH = call.Action == CursorMoveH;
    const int push = GetPush(&m_Sticks[isH ? 0 : 1], call.InputEvent.BitsAsReal());
    constexpr EMapAction kKeys[2][2] = { { CursorDown, CursorUp }, { CursorRight, CursorLeft } };
    // Calls Step and not MoveCursor, so a stick that is held moves the cursor by one step and does
    // not repeat.
    if (push >= 0) Step(call.Event, u32(kKeys[isH][push]));
    return EOutcome::Done;
}

// Returns true while the user cannot raise or lower the cursor: in modes with HasNoPlacingCursor, and while a box is
// drawn, unless the mode is SelectionAdd, SelectionRemove or OffZone.
bool CMapEditorInput::IsLevelFixed() const
{
    const SMapEditorModes modes = m_Editor.GetModes();
    const bool isOffZone = modes.Place == EPlaceMode::OffZone && modes.Edit == EEditMode::Place;
    return modes.HasNoPlacingCursor() || (m_Editor.IsDraggingBox && !modes.IsSelecting() && !isOffZone);
}

CMapEditorInput::EOutcome CMapEditorInput::ChangeLevelByWheel(SCall& call)
{
    constexpr float kLeast = 0.01f;
    const float way = call.InputEvent.BitsAsReal();
    if (IsLevelFixed()) return EOutcome::Done;
    // Movements of up to 0.01 either way count as none, and then the cursor is not marked as
    // following the mouse either.
    call.Event.LowersCursor = way < -kLeast;
    call.Event.RaisesCursor = way > kLeast;
    call.Event.CursorFollowsMouse = call.Event.LowersCursor || call.Event.RaisesCursor;
    return EOutcome::Done;
}

CMapEditorInput::EOutcome CMapEditorInput::ChangeLevel(SCall& call)
{
    if (!call.IsPressed() || IsLevelFixed()) return EOutcome::Done;
    (call.Action == CursorRaise ? call.Event.RaisesCursor : call.Event.LowersCursor) = true;
    return EOutcome::Done;
}

CMapEditorInput::EOutcome CMapEditorInput::TurnQuarter(SCall& call)
{
    if (!call.IsPressed()) return EOutcome::Done;
    SGameCtnAngleSteps& yaw = call.Event.CursorTo.Yaw;
    // A partial turn is kept as steps counterclockwise from Dir. Turning counterclockwise goes on
    // to the next main direction on that side. Turning clockwise from a partial turn just drops
    // the steps, which already leads back to Dir. Only without steps does Dir itself move on.
    if (call.Action == CursorTurnCCW)
        yaw.Dir = PrevCardinal(yaw.Dir);
    else if (yaw.StepsCounterClockwise == 0)
        yaw.Dir = NextCardinal(yaw.Dir);
    yaw.StepsCounterClockwise = 0;
    call.Event.TurnsByQuarter = true;
    return EOutcome::Done;
}

CMapEditorInput::EOutcome CMapEditorInput::TurnSlightly(SCall& call)
{
    // As in MoveCursor, the release arrives here as well and ends the repeat.
    if (!call.IsPressed() || m_Editor.GetModes().PicksUnderMouse()) return StopKeyRepeat(), EOutcome::Done;
    if (call.Action == CursorTurnCCWSlightly)
        call.Event.CursorTo.Yaw.StepAngleUp();
    else
        call.Event.CursorTo.Yaw.StepAngleDown();
    call.Event.TurnsSlightly = true;
    return StartKeyRepeat(call.Action), EOutcome::Done;
}

CMapEditorInput::EOutcome CMapEditorInput::OnPlaceKey(SCall& call)
{
    const SMapEditorModes modes = m_Editor.GetModes();
    // The key counts as held only if it was pressed while the edit mode is Place. A release clears
    // the flag in any mode.
    IsPlaceKeyHeld = call.IsPressed() && modes.Edit == EEditMode::Place;
    if (IsPlaceKeyHeld && modes.Place == EPlaceMode::Test) return StartTest();
    call.Event.Places = IsPlaceKeyHeld;
    return EOutcome::Done;
}

CMapEditorInput::EOutcome CMapEditorInput::OnDeleteKey(SCall& call)
{
    // In free look the key neither deletes nor counts as held.
    IsDeleteKeyHeld = call.Event.Deletes = call.IsPressed() && m_Editor.GetModes().Edit != EEditMode::FreeLook;
    return EOutcome::Done;
}

CMapEditorInput::EOutcome CMapEditorInput::TakeNextPivot(SCall& call)
{
    call.Event.TakesNextPivot = call.IsPressed();
    return EOutcome::Done;
}

CMapEditorInput::EOutcome CMapEditorInput::ResetRotation(SCall& call)
{
    if (!call.IsPressed()) return EOutcome::Done;
    call.Event.CursorTo.Yaw = {};
    call.Event.CursorTo.Pitch = call.Event.CursorTo.Roll = 0;
    // Both kinds of turn are marked, because the reset can change the main direction as well as
    // the finer angles.
    call.Event.TurnsByQuarter = call.Event.TurnsSlightly = true;
    return EOutcome::Done;
}

// Test drives.

CMapEditorInput::EOutcome CMapEditorInput::StartTest()
{
    m_Editor.TestStart = CGameCtnEditorCommon::ETestStart::Cursor;
    UpdateItemCursor(m_Editor);
    m_Editor.PrepareTestExit();
    return EOutcome::Over;
}

CMapEditorInput::EOutcome CMapEditorInput::EnterTestModeOrStartTest(SCall& call)
{
    const SMapEditorModes modes = m_Editor.GetModes();
    if (!call.IsPressed()) return EOutcome::Done;
    // The first press enters the test mode, and the second starts the drive from the cursor. In
    // free look a single press starts it, whatever the place mode is.
    if (modes.Place == EPlaceMode::Test || modes.Edit == EEditMode::FreeLook) return StartTest();
    if (m_Editor.IsPuzzleOrSimple()) return EOutcome::Over;
    m_Editor.SetPlaceMode(EPlaceMode::Test);
    return EOutcome::Done;
}

CMapEditorInput::EOutcome CMapEditorInput::Validate(SCall& call)
{
    CGameCtnChallenge* const map = m_Editor.Challenge.Get();
    if (!call.IsPressed() || !map) return EOutcome::Done;
    CFastStringInt reason;
    // A script for the map type takes over the whole validation. The local reference keeps it
    // alive while its functions run.
    if (const CMwNodRef<CGameCtnEditorMapTypeScriptHandler> script = m_Editor.EditorMapType) {
        if (!script->CanValidateMap(&reason)) {
            // The script's own reason is shown as it is. Only the fallback text goes through
            // translation.
            m_Editor.ShowMessage(reason.empty() ? u"Map cannot be validated." : reason, reason.empty());
            return EOutcome::Done;
        }
        m_Editor.TestStart = CGameCtnEditorCommon::ETestStart::Map;
        script->Validate();
        return EOutcome::Done;
    }
    reason = m_Editor.App->CheckChallengePlayable(*map);
    // A run only counts on a race map. Any other type needs its script.
    if (reason.empty() && !map->IsRaceMapType())
        reason = map->GetMapType().empty() ? u"Choose a map type before you validate the map."
                                           : u"The script of the map's type is missing.";
    if (!reason.empty()) return m_Editor.ShowMessage(reason), EOutcome::Done;
    m_Editor.TestStart = CGameCtnEditorCommon::ETestStart::Map;
    constexpr u32 kValidation = 3;
    m_Editor.RequestExitWithParameter(kValidation);
    return EOutcome::Over;
}

// Moving the camera.

CMapEditorInput::EOutcome CMapEditorInput::TurnCamera(SCall& call)
{
    if (!call.IsPressed() || !m_Editor.OrbitalCameraControl) return EOutcome::Done;
    if (call.Action == CameraTurnCW)
        m_Editor.OrbitalCameraControl->TurnLeft();
    else
        m_Editor.OrbitalCameraControl->TurnRight();
    return EOutcome::Done;
}

CMapEditorInput::EOutcome CMapEditorInput::TiltCamera(SCall& call)
{
    if (!call.IsPressed() || !m_Editor.OrbitalCameraControl) return EOutcome::Done;
    if (call.Action == CameraUp)
        m_Editor.OrbitalCameraControl->RaiseView();
    else
        m_Editor.OrbitalCameraControl->LowerView();
    return EOutcome::Done;
}

CMapEditorInput::EOutcome CMapEditorInput::TurnOrTiltCameraByStick(SCall& call)
{
    const bool isTurn = call.Action == CameraTurn;
    const int push = GetPush(&m_Sticks[isTurn ? 2 : 3], call.InputEvent.BitsAsReal());
    constexpr EMapAction kKeys[2][2] = { { CameraDown, CameraUp }, { CameraTurnCW, CameraTurnCCW } };
    if (push < 0) return EOutcome::Done;
    // The event is rewritten to look like a key press. Its value held the stick's position as the
    // bits of a real number, and 1 makes it a plain press for TurnCamera and TiltCamera.
    call.Action = kKeys[isTurn][push];
    call.InputEvent.Value = 1;
    return isTurn ? TurnCamera(call) : TiltCamera(call);
}

// Clearing the map, leaving, saving, the inventory, edit modes, and undo.

CMapEditorInput::EOutcome CMapEditorInput::AskWhetherToSweep(SCall& call)
{
    using Editor = CGameCtnEditorCommon;
    const struct {
        EPlaceMode Mode;
        const char16_t* Question;
        void (Editor::*OnYes)();
    } rows[] = {
        { EPlaceMode::Block, u"Clear all blocks?\n", &Editor::SweepAndSave<ESweep::Blocks> },
        { EPlaceMode::Terraform, u"Clear terrain?\n", &Editor::SweepAndSave<ESweep::Terrain> },
        { EPlaceMode::Item, u"Clear all objects?\n", &Editor::SweepAndSave<ESweep::Objects> },
        { EPlaceMode::CopyPaste, u"Clear selection?\n", &Editor::SweepSelectionAndSave },
        { EPlaceMode::OffZone, u"Clear OffZone?\n", &Editor::SweepAndSave<ESweep::OffZone> },
        { EPlaceMode::Macroblock, u"Clear everything?\n", &Editor::SweepAndSave<ESweep::All> },
    };
    // SuperSweep borrows the row of the macroblock mode, which clears everything, whatever the
    // present mode is.
    const EPlaceMode mode = call.Action == SuperSweep ? EPlaceMode::Macroblock : m_Editor.GetModes().Place;
    const auto row = std::ranges::find(rows, mode, [](const auto& each) { return each.Mode; });
    const bool isNothing = mode == EPlaceMode::CopyPaste && m_Editor.SelectedCoords.empty();
    // Place modes without a row, such as Skin or Test, have nothing to clear, so no question is
    // asked.
    if (!call.IsPressed() || row == std::end(rows) || isNothing || !m_Editor.App) return EOutcome::Done;
    // The map is cleared only when the user answers yes, which happens after this function has
    // returned. SweepAndSave therefore checks by itself whether there is still a map.
    m_Editor.App->BasicDialogs->DoAskYesNo(
        { .Message = CFastStringInt(CClassicI18n::s_Instance.Translate(row->Question)),
          .OnYes = { m_Editor, row->OnYes } });
    return EOutcome::Done;
}

CMapEditorInput::EOutcome CMapEditorInput::QuitOrLeaveTestMode(SCall& call)
{
    if (!call.IsPressed()) return EOutcome::Done;
    // In the test mode the key leads back to the block mode, so leaving the editor from there
    // takes a second press.
    if (m_Editor.GetModes().Place != EPlaceMode::Test) return m_Editor.Quit(), EOutcome::Over;
    m_Editor.SetPlaceMode(EPlaceMode::Block);
    return EOutcome::Done;
}

CMapEditorInput::EOutcome CMapEditorInput::Save(SCall& call)
{
    if (!call.IsPressed()) return EOutcome::Done;
    const bool isPuzzle = m_Editor.Map.Kind == CGameCtnEditorCommon::EMapEditor::Puzzle;
    // In the puzzle editor the player's solution is saved and not the map.
    m_Editor.SetStatus(isPuzzle ? EEditorStatus::SaveSolution : EEditorStatus::Save);
    return EOutcome::Over;
}

CMapEditorInput::EOutcome CMapEditorInput::LoadSolution(SCall& call)
{
    if (call.IsPressed() && m_Editor.Map.Kind == CGameCtnEditorCommon::EMapEditor::Puzzle)
        m_Editor.SetStatus(EEditorStatus::LoadSolution);
    return EOutcome::Done;
}

CMapEditorInput::EOutcome CMapEditorInput::UseInventory(SCall& call)
{
    CMapEditorScreen* const screen = m_Editor.GetScreen();
    if (!call.IsPressed() || !screen) return EOutcome::Done;
    const bool isFree = m_Editor.Map.Kind == CGameCtnEditorCommon::EMapEditor::Free;
    if (call.Action == BlockViewer) screen->ToggleBlockRotation();
    if (call.Action == StepBack) screen->CloseDirectoryOrDeselect(), call.Event.ChangesModel = true;
    // Only the free editor may change how many blocks of a kind are in stock.
    if ((call.Action == BlockAdd || call.Action == BlockSub) && isFree) screen->ChangeStock(call.Action == BlockAdd);
    const bool isIcon = ChooseIcon1 <= call.Action && call.Action <= ChooseIcon10;
    // Digits with LControl belong to shortcuts, such as Ctrl+2 in OnEvent, and choose nothing
    // here. The icons count from 0, so ChooseIcon3 gives 2. While a block model is edited, the
    // same keys go to the block editor.
    if (isIcon && !IsDown(kControl)) {
        const u32 icon = u32(call.Action) - u32(ChooseIcon1);
        m_Editor.GetModes().IsEditingBlockModel() ? UseBlockEditorKey(m_Editor, icon) : screen->ChooseRow(icon);
    }
    return EOutcome::Done;
}

// Switches to the edit mode of a key for as long as it is held. The key also ends that mode if a button on the screen
// has begun it.
CMapEditorInput::EOutcome CMapEditorInput::SwitchEditModeWhileHeld(SCall& call)
{
    const SMapEditorModes modes = m_Editor.GetModes();
    const EEditMode wanted = call.Action == SelectMode   ? EEditMode::Pick
                             : call.Action == EraserMode ? EEditMode::Erase
                                                         : EEditMode::FreeLook;
    // Reached by the release of the key that began the mode, and also by a press while the mode is
    // on already. In the second case the later release finds another mode and changes nothing.
    if (modes.Edit == wanted) return LeaveEditMode(wanted), EOutcome::Done;
    // An example: the eraser key is held, then free look begins, which notes Erase as the mode to
    // return to. If the eraser key is released before free look ends, returning to Erase would
    // leave that mode on with no key held, so Place is noted instead.
    if (!call.IsPressed() && m_FormerMode == wanted) m_FormerMode = EEditMode::Place; // released during free look
    // The key for picking is also part of shortcuts. It does nothing in place modes without picking, because
    // SetEditMode would end these modes.
    if (!call.IsPressed() || (wanted == EEditMode::Pick && !modes.HasErasingAndPicking())) return EOutcome::Done;
    m_HeldMode = wanted;
    // Free look returns to the mode it interrupted, while picking and erasing return to placing.
    m_FormerMode = wanted == EEditMode::FreeLook ? modes.Edit : EEditMode::Place;
    return m_Editor.SetEditMode(wanted, false), EOutcome::Done;
}

void CMapEditorInput::LeaveEditMode(EEditMode mode)
{
    // m_HeldMode is cleared in any case. m_FormerMode counts only if a key began this mode. A mode
    // begun by a button on the screen ends in Place.
    const bool isHeld = std::exchange(m_HeldMode, EEditMode::Place) == mode;
    m_Editor.SetEditMode(isHeld ? m_FormerMode : EEditMode::Place, false);
}

CMapEditorInput::EOutcome CMapEditorInput::UndoOrRedo(SCall& call)
{
    // The puzzle editor takes no part in undo: there the keys are kept but do nothing.
    const bool canUndo = m_Editor.Map.Kind == CGameCtnEditorCommon::EMapEditor::Free ||
                         m_Editor.Map.Kind == CGameCtnEditorCommon::EMapEditor::Simple;
    if (call.IsPressed() && canUndo) m_Editor.UndoRedo(call.Action == Undo);
    return EOutcome::Done;
}
