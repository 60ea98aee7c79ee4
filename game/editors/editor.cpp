/*
 * Runs the part of an editor that is the same whatever it edits: its input, its helper drawings
 * and its change between running and suspended. InitEditor must come first, since it sets `App`
 * and creates the action map and the drawers. RunEditor then starts two commands, one that hands
 * out input events and one that draws helpers, and waits until SetStatus stores something other
 * than Running. Suspend stops both commands and Resume starts them again, so an editor can give
 * way to a menu or a test drive and carry on later.
 */
#include "game/editors/editor.h"

#include "audio/port.h"
#include "control/label.h"
#include "control/lookup.h"
#include "core/commands/clock.h"
#include "core/commands/cmd_buffer_core.h"
#include "core/commands/frame_moments.h"
#include "game/application/ctn_app.h"
#include "game/application/flow.h"
#include "game/application/input_routing.h"
#include "game/application/menu_sounds.h"
#include "game/cameras/game_camera.h"
#include "game/cards/card.h"
#include "game/menus/system_overlay.h"
#include "game/resources.h"
#include "game/scene/game_scene.h"
#include "hms/item.h"
#include "hms/view/camera.h"
#include "hms/view/viewport.h"
#include "hms/visual_id.h"
#include "input/port.h"
#include "plug/sound/audio_balance.h"
#include "scene/helpers/helper_drawer.h"
#include "scene/objects/mobil.h"
#include "scene/pocs/camera.h"
#include "scene/scene2d.h"
#include "scene/scene3d.h"

// clang-format off
MW_CLASS_TABLE(CGameCtnEditor) = {
    .ClassId = 0x030AF000,
    .Members = {
        NODE(GameScene, CGameScene, .Access = kRead),
        NODE(GameCamera, CGameCamera, .Access = kRead),
        NODE(FrameRoot, CControlContainer),
    },
};
// clang-format on

CGameCtnEditor::CGameCtnEditor()
    : m_UpdateCommand(new CMwCmdFastCall(MwBind<&CGameCtnEditor::UpdateFrame>(*this))),
      m_DrawCommand(new CMwCmdFastCall(MwBind<&CGameCtnEditor::DrawFrameHelpers>(*this)))
{
}

CGameCtnEditor::~CGameCtnEditor()
{
    // Both commands are bound to this object and must not run once it is gone.
    m_UpdateCommand->Stop();
    m_DrawCommand->Stop();
    DestroyActionMap();
}

CInputPort* CGameCtnEditor::GetInputPort() const { return App ? App->InputPort.Get() : nullptr; }

void CGameCtnEditor::InitEditor(CGameCtnApp& app)
{
    // Must be set before CreateActionMap, which finds the input port through it.
    App = &app;
    GameScene = app.GameScene.Get();
    GameCamera = app.GameCamera.Get();
    m_UpdateCommand->SelectBuffer(kMomentInput);
    m_DrawCommand->SelectBuffer(kMomentUpdate);
    m_ActionMap = CreateActionMap();
    // None leaves the mode of `InputsReplay` as it was. The cast needs both enums to number their
    // modes alike.
    if (app.Flow->InputsReplayMode != CGameFlow::EInputsReplay::None)
        InputsReplay.Mode = EInputsReplayMode(app.Flow->InputsReplayMode);
    // Stays paused until BeginRun resumes it.
    InputsReplay.StartPaused(GetInputPort(), m_ActionMap);

    constexpr u32 kOverlayPriority = 5;
    CScene3d* const scene = GameScene ? GameScene->GetScene() : nullptr;
    // Without a scene this drawer stays null, so its users check for that; the two overlay drawers
    // exist until UninitEditor.
    if (scene) m_InScene = std::make_unique<CSceneHelperDrawer>(*scene);
    m_Overlay16By9 = std::make_unique<CSceneHelperDrawer>(kOverlayPriority);
    m_NormalizedOverlay = std::make_unique<CSceneHelperDrawer>(kOverlayPriority, GmVec2{ 1, 1 });
    for (const auto& drawer : { m_Overlay16By9.get(), m_NormalizedOverlay.get() }) drawer->LoadConsoleFont();
}

void CGameCtnEditor::UninitEditor()
{
    // Takes the bindings to this editor off the old root before the rest is torn down.
    SetFrameRoot(nullptr);
    for (auto* const drawer : { &m_InScene, &m_Overlay16By9, &m_NormalizedOverlay }) *drawer = nullptr;
    // The replay was started with the action map, so it stops before the map is destroyed.
    InputsReplay.Stop(MapFid.Get());
    DestroyActionMap();
}

void CGameCtnEditor::SetFrameRoot(CControlContainer* root)
{
    // The old root is unbound while `FrameRoot` still holds it. Setting the same root again leaves
    // it bound.
    UpdateBindingsForOwner(FrameRoot.Get(), *this, false);
    FrameRoot = root;
    UpdateBindingsForOwner(root, *this, true);
}

SInputActionMap* CGameCtnEditor::CreateActionMap()
{
    CInputPort* const port = GetInputPort();
    return port ? port->CreateActionMap(CInputPort::EActionMapKind::Text, "CtnEditor") : nullptr;
}

void CGameCtnEditor::DestroyActionMap()
{
    // The exchange makes a second call do nothing, as when the destructor follows UninitEditor.
    if (SInputActionMap* const map = std::exchange(m_ActionMap, nullptr); map && GetInputPort())
        GetInputPort()->DestroyActionMap(map);
}

// Activating and suspending.

static void ShowHelpers(std::initializer_list<CSceneHelperDrawer*> drawers, bool areShown)
{
    for (CSceneHelperDrawer* const drawer : drawers)
        if (drawer) drawer->SetVisible(areShown);
}

void CGameCtnEditor::Activate()
{
    // Starts no commands; that is left to Resume.
    m_IsActive = true;
    if (App->Resources)
        m_Balance =
            std::make_unique<CScopedAudioBalance>(App->AudioPort.Get(), App->Resources->AudioBalance_Editor.Get());
    s_AreOutlineBoxesHidden = InputsReplay.Mode == EInputsReplayMode::Playback;
    InputsReplay.ShowInFixedSize(App->Viewport.Get());
}

void CGameCtnEditor::Deactivate()
{
    // Does nothing unless Activate came before, so repeated calls do no harm.
    if (!std::exchange(m_IsActive, false)) return;
    s_AreOutlineBoxesHidden = false;
    InputsReplay.EndFixedSize();
    Suspend();
    m_Balance = nullptr;
}

void CGameCtnEditor::Suspend()
{
    m_UpdateCommand->Stop();
    m_DrawCommand->Stop();
    // Makes the first UpdateActionMap after Resume report a change, so the events of that frame
    // are dropped.
    m_HadInputsAtLastUpdate = false;
    // Hides the lines and texts that the editor draws for its user. They must not appear in a test drive, or in the
    // picture that is taken of the map when it is saved.
    ShowHelpers({ m_InScene.get(), m_Overlay16By9.get(), m_NormalizedOverlay.get() }, false);
    // An open menu keeps the picker running.
    if (App && !App->GetTopMenu()) App->InputRouting->StopPicker();
}

void CGameCtnEditor::Resume()
{
    s_AreOutlineBoxesHidden = InputsReplay.IsPlaying();
    m_UpdateCommand->Start();
    m_DrawCommand->Start();
    ShowHelpers({ m_InScene.get(), m_Overlay16By9.get(), m_NormalizedOverlay.get() }, true);
    App->InputRouting->StartPicker();
    // Under a menu the map is left alone; UpdateActionMap switches to it once the menu has closed.
    if (CInputPort* const port = GetInputPort(); port && !IsUnderMenu() && port->CurrentActionMap != m_ActionMap)
        port->SetActionMap(m_ActionMap, EInputsMode::NotTimed);
}

// Running the editor.

CMwRoutineOf<EEditorStatus> CGameCtnEditor::RunEditor()
{
    // Keeps the editor alive while the routine waits between frames.
    const auto held = Hold(this);
    BeginRun();
    while (m_Status == EEditorStatus::Running) co_await NextFrame();
    co_return m_Status;
}

// Sets everything up again, because the last run may have been broken off at any point.
void CGameCtnEditor::BeginRun()
{
    m_Status = EEditorStatus::Running;
    // Comes before Resume, which asks the replay whether it is playing.
    InputsReplay.Resume();
    Resume();
}

void CGameCtnEditor::SetStatus(EEditorStatus status)
{
    if (status == m_Status) return;
    if (status == EEditorStatus::Running) return BeginRun();
    // During playback a Quit ends only the playback: the status stays Running and the editor goes
    // on. Other requests to stop are ignored.
    if (InputsReplay.IsPlaying()) {
        if (status != EEditorStatus::Quit) return;
        InputsReplay.EndRecordingOrPlayback();
        s_AreOutlineBoxesHidden = false;
        return;
    }
    // RunEditor sees this the next time it wakes and returns it.
    m_Status = status;
    Suspend();
    InputsReplay.Pause();
}

// Inputs.

bool CGameCtnEditor::IsUnderMenu() const
{
    return App && (App->GetTopMenu() || (App->SystemOverlay && App->SystemOverlay->HasFocus()));
}

// Returns true if the editor has just got the inputs, or has just lost them, for example to a menu. The editor then
// ignores all further events of this frame: a click that closes a dialog must do nothing in the editor below it.
bool CGameCtnEditor::UpdateActionMap()
{
    CInputPort& port = *GetInputPort();
    const bool isOurs = !IsUnderMenu(), wasOurs = std::exchange(m_HadInputsAtLastUpdate, isOurs);
    SInputActionMap* const wanted = isOurs ? m_ActionMap : port.MenuInputsMap;
    // A change of map alone also counts, for instance if other code has set another map while no
    // menu was open.
    if (port.CurrentActionMap == wanted && isOurs == wasOurs) return false;
    if (port.CurrentActionMap != wanted) port.SetActionMap(wanted, EInputsMode::NotTimed);
    // The release of a key that is down now may go to the other map, which would leave the key
    // held here for good.
    ReleaseHeldInputs();
    return true;
}

void CGameCtnEditor::UpdateFrame()
{
    // Holds the port for the whole frame, since events are read from it while handlers run.
    const CMwNodRef<CInputPort> port = GetInputPort();
    if (m_Status != EEditorStatus::Running || !port) return;
    // SetStatus turns this Quit into the end of the playback, not of the editor.
    if (InputsReplay.IsPlaying() && InputsReplay.IsLastUserKeyEscape()) return SetStatus(EEditorStatus::Quit);
    InputsReplay.AddFrameToVideo(HasInterfaceFocus());
    if (UpdateActionMap() || App->InputRouting->IsRouting()) return;

    // A handler may drop the last other reference to the editor, and the loop still uses members
    // afterwards.
    const auto held = Hold(this);
    SInputEventIterator events = port->GetFrameEvents();
    for (SInputEvent event; events.Next(&event);) {
        // The router has first call on an event; the editor gets what it leaves, unless the system
        // overlay has the focus.
        if (!App->InputRouting->DispatchInputEvent(event) && !App->SystemOverlay->HasFocus()) OnInputEvent(event);
        // Checked after each event, because its handler may have ended the run, suspended the
        // editor or opened a menu. The remaining events of the frame are then dropped.
        if (m_Status != EEditorStatus::Running || !m_UpdateCommand->IsStarted() || UpdateActionMap()) return;
    }
}

// What an editor shows and hides.

void CGameCtnEditor::DrawFrameHelpers()
{
    const auto held = Hold(this);
    // Emptied each frame, so a text lasts only as long as DrawHelpers keeps setting it.
    StatusText.clear();
    const SSceneHelperDrawSet *const overlay16By9 = &m_Overlay16By9->TakeDrawSet(), *const normalizedOverlay =
                                                                                        &m_NormalizedOverlay
                                                                                             ->TakeDrawSet();
    // Keeps both overlays on the camera's part of the screen. Without a camera they keep their
    // last rectangle.
    if (const CSceneCamera* const camera = GameCamera ? GameCamera->SceneCamera.Get() : nullptr) {
        const GmRect& rect = camera->GetHmsCamera().DrawRect;
        for (const auto& drawer : { m_Overlay16By9.get(), m_NormalizedOverlay.get() })
            drawer->SetOverlayRect({ rect.XMin, rect.YMin }, { rect.XMax, rect.YMax });
    }
    DrawHelpers({ .TimeMs = MwGetTime(EMwClock::Computer),
                  .StepSeconds = InputsReplay.TakeEditorStepSeconds(CMwCmdBufferCore::s_Instance->Timer.StepSeconds),
                  .Overlay16By9 = *overlay16By9,
                  .NormalizedOverlay = *normalizedOverlay,
                  .Scene = m_InScene ? &m_InScene->TakeDrawSet() : nullptr });
    // Has to follow DrawHelpers, which can set `StatusText`.
    UpdateStatusLabel();
    Notices.Draw(*overlay16By9);
    // Flushed last, when the helpers and notices have all been added.
    for (const auto& drawer : { m_Overlay16By9.get(), m_NormalizedOverlay.get(), m_InScene.get() })
        if (drawer) drawer->Flush();
}

void CGameCtnEditor::UpdateStatusLabel()
{
    if (!StatusLabel || !FrameRoot) return;
    const CControlBase* const focused = FrameRoot->GetDeepestFocused();
    const bool isButton = focused && focused->IsKindOf(ClassIdOf<CControlButton>);
    // A focused button's tooltip replaces the status text, even if the tooltip is empty.
    SetControlText(StatusLabel.Get(), isButton ? focused->ToolTip : StatusText);
    SetControlVisible(StatusLabel.Get(), true);
}

static void SetHidden(const CSceneMobil& mobil, bool isHidden)
{
    mobil.Item->SetVIdFlags(WithVId(mobil.Item->VIdFlags, kVIdHideAlways, isHidden));
}

void CGameCtnEditor::HideSceneMobils(const CSceneMobil* except)
{
    // Undoes the previous call first. Otherwise, after hiding all but A, a call that excepts B
    // would leave B hidden.
    ShowSceneMobils();
    const CScene3d* const scene = GameScene ? GameScene->GetScene() : nullptr;
    if (!scene) return;
    for (const CMwNodRef<CSceneMobil>& mobil : scene->Mobils) {
        // Mobils that are already hidden stay off the list, so ShowSceneMobils does not reveal
        // what something else has hidden.
        if (mobil.Get() == except || mobil->Item->VIdFlags & kVIdHideAlways) continue;
        SetHidden(*mobil, true);
        m_HiddenMobils.emplace_back(mobil.Get());
    }
}

void CGameCtnEditor::ShowSceneMobils()
{
    // Empties the list as it goes, so a second call changes nothing.
    for (const auto& mobil : std::exchange(m_HiddenMobils, {}))
        if (mobil) SetHidden(*mobil, false);
}

void CGameCtnEditor::SetViewRectFromCard(CControlBase* card, const CScene2d& overlay)
{
    // Without a card `m_ViewRect` keeps its value.
    if (!card) return;
    SetControlVisible(card, true); // shown for a moment, because a hidden card has no size
    const GmBoxAligned box = card->ComputeBox().Transform(card->GetLocation());
    SetControlVisible(card, false);
    const GmVec3 extents = overlay.GetZone()->Frustum.GetBoundingBox().HalfDiag;
    // Dividing by half the overlay's extents gives view coordinates from -1 to 1: with a half
    // width of 1.6, a card from -0.8 to 0.8 becomes -0.5 to 0.5.
    m_ViewRect = { box.Min().x / extents.x, box.Min().y / extents.y, box.Max().x / extents.x, box.Max().y / extents.y };
}
