/*
 * Runs the cameras of the editor and the dragging of a text or image in the view. Start ties the
 * controls of custom and path cameras to the edited values and creates the free camera, without
 * which Update and ShowView do nothing. Update then decides which controls are active, advances
 * them and brings the edited text or image and the block of the free camera in line with them.
 * ShowView hands the resulting view to the game camera, after the clip player has had its chance
 * to change it. Input goes to the controls through separate methods.
 */
#include "game/media_tracker/cameras.h"

#include "core/gm/gm_real.h"
#include "game/application/ctn_app.h"
#include "game/application/input_routing.h"
#include "game/cameras/game_camera.h"
#include "game/cameras/player_camera_set.h"
#include "game/cameras/user_input.h"
#include "game/clips/blocks/image.h"
#include "game/clips/blocks/text.h"
#include "game/clips/cameras/camera_game.h"
#include "game/media_tracker/edited_values.h"
#include "game/scene/game_scene.h"
#include "scene/pocs/camera.h"
#include "scene/scene3d.h"

#include <algorithm>

CTrackerCameras::CTrackerCameras(CGameCtnZizuzUzeveda& editor) : m_Editor(editor)
{
    // The casts give both pointers one type, which a braced list in a range-based for needs.
    for (CGameCtnEdControlCam* const control :
         { static_cast<CGameCtnEdControlCam*>(m_Custom.Get()), static_cast<CGameCtnEdControlCam*>(m_Path.Get()) })
        control->SetOwner(this);
}

void CTrackerCameras::Start(const SCameraOrbital& view)
{
    // The controls get the addresses of members of Values, so Values must exist before Start is
    // called.
    m_Custom->SetEditedKey(&m_Editor.Values->CamCustom);
    m_Path->SetEditedKey(&m_Editor.Values->CamPath);
    ControlCamFree = new CGameControlCameraFree;
    ControlCamFree->UseSmoothMotion();
    ControlCamFree->Actions.Drag = Input("_LShift");
    ControlCamFree->GameScene = m_Editor.GameScene.Get();
    ControlCamFree->SetFromCameraKey({ view.Key.GetFreeKey(), view.Lens });
    // With no block remembered, the next sync that finds one sees a change and loads the view from
    // it, instead of writing the starting view into the block.
    m_FreeCameraBlock = nullptr;
}

// The objects to which keys of cameras can be tied: the local player and the ghosts.

s32 CTrackerCameras::GetNextPlayer(s32 index) const
{
    // The casts keep the bits, so -1 goes in as 4294967295, and that same value coming back turns
    // into -1 again.
    return s32(m_Editor.MediaClipPlayer->NextGhostIndex(u32(index), true));
}
s32 CTrackerCameras::GetPreviousPlayer(s32 index) const
{
    return s32(m_Editor.MediaClipPlayer->PrevGhostIndex(u32(index), true));
}
bool CTrackerCameras::GetMobilLocation(s32 index, GmIso4* location) const
{
    return m_Editor.MediaClipPlayer->GetBlockContext().GetPlayerLocation(u32(index), location);
}

// Input for the cameras.

bool CTrackerCameras::IsFree() const
{
    const u32 mode = m_Editor.EditionMode;
    // Outside the two modes above, either a block editor or a chosen clip camera is enough to take
    // the view away from the free camera.
    return mode == m_Editor.kTriggers || mode == m_Editor.kRecordGhost ||
           (!m_Editor.BlockEditor && !m_Editor.IsClipCameraChosen());
}

// With the left Ctrl key held, the free camera first moves to the place of the current view, so
// the picture does not jump. Only the location and the field of view are taken over; the rest of
// the lens stays as the free camera had it. Without the key, it resumes from its own last place.
void CTrackerCameras::SwitchToFreeCamera()
{
    if (SCameraUser().IsDown(Input("_LControl")) && ControlCamFree && m_Editor.GameCamera) {
        const SCameraDesc view = m_Editor.GameCamera->GetCameraState().Desc;
        SCameraFree key = ControlCamFree->GetCameraKey();
        key.Key.SetFromLocation(view.Location);
        key.Lens.Fov = view.Lens.Fov;
        ControlCamFree->SetFromCameraKey(key);
    }
    m_Editor.IsCameraClip = false;
}

bool CTrackerCameras::OnInputEvent(const SInputValue& event)
{
    // The first control that returns true ends the chain, so the free camera sees only events that
    // the other two have left.
    return m_Custom->OnInputEvent(event) || m_Path->OnInputEvent(event) ||
           (ControlCamFree && ControlCamFree->OnInputEvent(event));
}

static GmVec2 GetPointer(const CGameCtnZizuzUzeveda& editor)
{
    return editor.App ? editor.App->InputRouting->GetPointerPosition() : GmVec2();
}

bool CTrackerCameras::PassToTextOrImage(const SInputValue& event)
{
    const bool isForIt = event.Input == Input("_MouseButRight") || event.Input == Input("_MouseButMiddle");
    // False leaves the event to others. This is the case for other inputs, and for both buttons
    // while no text or image can be moved.
    if (!m_CanMoveTextOrImage || !isForIt) return false;
    m_TextOrImageControl->HandleDragInput(event, SCameraUser().IsDown(Input("_LMenu")), GetPointer(m_Editor));
    return true;
}

void CTrackerCameras::UpdateTextOrImage()
{
    const bool isText = m_Editor.GetSelectedBlockOfKind<CGameCtnMediaBlockText>();
    const bool canMove = !m_Editor.IsModal() && m_Editor.GetSelection().Key >= 0 &&
                         (isText || m_Editor.GetSelectedBlockOfKind<CGameCtnMediaBlockImage>());
    // The target is set only when the answer changes, not in each frame. Going straight from a
    // text to an image keeps the target, which is fine because both pass through the same
    // m_TextOrImagePlace, filled anew below.
    if (std::exchange(m_CanMoveTextOrImage, canMove) != canMove)
        m_TextOrImageControl->SetTarget(canMove ? &m_TextOrImagePlace : nullptr);
    if (!canMove) return;
    CControlEffectSimi::SValue& value = isText ? m_Editor.Values->Text : m_Editor.Values->Image;
    // The place is copied in before the drag is updated and copied back afterwards. Values changed
    // elsewhere since the last frame are thus the start of this step and are not overwritten by an
    // old place.
    m_TextOrImagePlace = { value.Pos.x, value.Pos.y, value.Rot, value.Scale.x, value.Scale.y };
    m_TextOrImageControl->ReferenceRect = m_Editor.GetViewRect();
    m_TextOrImageControl->UpdateDrag(GetPointer(m_Editor));
    value.Pos = { m_TextOrImagePlace.PosX, m_TextOrImagePlace.PosY };
    value.Rot = m_TextOrImagePlace.Rot;
    value.Scale = { m_TextOrImagePlace.ScaleX, m_TextOrImagePlace.ScaleY };
}

void CTrackerCameras::ChangeSpeed(s32 by)
{
    // Only the sign counts for these two controls, while the free camera adds the whole number.
    // With 3, each control gets one SpeedUp and the coefficient of the free camera grows by 3.
    for (CGameCtnEdControlCam* const control :
         { static_cast<CGameCtnEdControlCam*>(m_Custom.Get()), static_cast<CGameCtnEdControlCam*>(m_Path.Get()) })
        by > 0 ? control->SpeedUp() : control->SpeedDown();
    if (ControlCamFree) ControlCamFree->SetMoveSpeedCoef(ControlCamFree->GetMoveSpeedCoef() + by);
}

void CTrackerCameras::ChangeCameraKey(void (CGameCtnEdControlCam::*change)())
{
    if (m_Custom->GetIsActive()) (m_Custom.Get()->*change)();
    if (m_Path->GetIsActive()) (m_Path.Get()->*change)();
}

// Takes the same angle in two forms: a method for the active key control and a member pointer for
// the free camera. The free view is read, changed and set as a whole, so its other angles,
// position and lens survive.
void CTrackerCameras::ResetAngle(void (CGameCtnEdControlCam::*ofKey)(), float SCameraFreeKey::*ofFreeCamera)
{
    ChangeCameraKey(ofKey);
    if (!ControlCamFree || !ControlCamFree->GetIsActive()) return;
    SCameraFree view = ControlCamFree->GetCameraKey();
    view.Key.*ofFreeCamera = 0;
    ControlCamFree->SetFromCameraKey(view);
}

// Gives every key of the block the same position, angles and field of view, not just the selected
// key. Blocks other than camera paths and custom cameras are left alone.
void CTrackerCameras::SetKeysToFreeView(CGameCtnMediaBlock& block) const
{
    if (!ControlCamFree) return;
    const auto [view, lens] = ControlCamFree->GetCameraKey();
    const auto give = [&](auto& keys) {
        for (auto& key : keys) {
            key.Value.Pos = view.Position;
            key.Value.Pitch = view.Pitch, key.Value.Yaw = view.Yaw, key.Value.Roll = view.Roll;
            key.Value.Fov = lens.Fov;
            // Decided at compile time for each type of key. Keys with an Orientation get it from
            // the matrix of the view, and the angles read back from it replace the ones copied
            // above.
            if constexpr (requires { key.Orientation; }) { // the angles of a path turn the view in another order
                const auto [yaw, pitch, roll] = key.Orientation.SetFromMat3(view.GetLocation()).GetEuler();
                key.Value.Pitch = pitch, key.Value.Yaw = yaw, key.Value.Roll = roll;
            }
        }
        block.OnKeysChanged();
    };
    if (auto* const path = NodAs<CGameCtnMediaBlockCameraPath>(&block)) give(path->Keys.Keys);
    if (auto* const custom = NodAs<CGameCtnMediaBlockCameraCustom>(&block)) give(custom->Keys.Keys);
}

// What happens in each frame.

static CGameCtnMediaBlockCameraGame* FindFreeCameraBlock(const CGameCtnMediaClip& clip, float time)
{
    for (CGameCtnMediaBlock* const block : clip.CollectBlocksOfKind(ClassIdOf<CGameCtnMediaBlockCameraGame>)) {
        auto* const camera = static_cast<CGameCtnMediaBlockCameraGame*>(block);
        // Both ends count: a block from 2 to 5 is shown at 2 and at 5. If another free camera
        // block starts at 5, the first one in the collected list wins at that time.
        const bool isShown = camera->StartTime <= time && time <= camera->EndTime;
        if (isShown && camera->GameCamId == kCameraFree) return camera;
    }
    return nullptr;
}

// Keeps the view and the block of the free camera alike. If the user moves the view, the block takes it over. If the
// time or the block has changed, the view is set from the block.
void CTrackerCameras::SyncFreeCameraBlock()
{
    const float time = m_Editor.GetTime();
    CGameCtnMediaBlockCameraGame* const block =
        m_Editor.EditedClip && !m_Editor.IsModal() ? FindFreeCameraBlock(*m_Editor.EditedClip, time) : nullptr;
    // Must be worked out before the next two lines overwrite what it compares with. While the time
    // runs, it differs in each frame, so the block leads; the user's moves reach the block only
    // while the time stands still.
    const bool isSameMoment = block == m_FreeCameraBlock.Get() && time == m_SyncedClipTime;
    m_FreeCameraBlock = block;
    m_SyncedClipTime = time;
    if (!block) return;
    if (!isSameMoment) return ControlCamFree->SetFromCameraKey(block->Free);
    const SCameraFree view = ControlCamFree->GetCameraKey();
    // Without this check, the map would be marked as modified in each frame, even if nobody had
    // touched the view.
    if (view.Key.GetLocation() == block->Free.Key.GetLocation() && view.Lens == block->Free.Lens) return;
    block->Free = view;
    m_Editor.MarkMapAsModified();
}

void CTrackerCameras::Update(const SEditorHelperDrawContext& context)
{
    if (!ControlCamFree) return;
    const bool isKeyHeld = !m_Editor.IsModal() && m_Editor.GetSelection().Key >= 0;
    m_Custom->SetIsActive(isKeyHeld && m_Editor.GetSelectedBlockOfKind<CGameCtnMediaBlockCameraCustom>());
    m_Path->SetIsActive(isKeyHeld && m_Editor.GetSelectedBlockOfKind<CGameCtnMediaBlockCameraPath>());
    if (ControlCamFree->GetIsActive() != IsFree()) ControlCamFree->SetIsActive(IsFree());
    // The key controls take whole milliseconds, at most 1000 a frame: 0.0168 seconds become 16,
    // and 2.5 seconds become 1000. The free camera below gets the step unclamped.
    const u32 elapsedMs = u32(ClampReal(context.StepSeconds * 1000, 0, 1000));
    m_Custom->Update(elapsedMs);
    m_Path->Update(elapsedMs);
    if (m_Editor.GameCamera) ControlCamFree->SetDragView(m_Editor.GameCamera->SceneCamera->GetHmsCamera());
    ControlCamFree->Update(context.TimeMs, context.StepSeconds);
    UpdateTextOrImage();
    // Comes after the update of the free camera, so that a move made in this frame is already in
    // the view that is compared with the block.
    SyncFreeCameraBlock();
}

void CTrackerCameras::ShowView()
{
    if (!ControlCamFree || !m_Editor.GameCamera) return;
    SGameCameraState view;
    ControlCamFree->GetCameraState(&view);
    // The view already holds the state of the free camera here, so whatever the clip player does
    // not change stays as the free camera has it.
    if (!IsFree()) m_Editor.MediaClipPlayer->ChangeView(&view);
    m_Editor.GameCamera->SetCameraState(view);
}
