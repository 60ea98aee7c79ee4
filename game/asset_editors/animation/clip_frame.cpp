// What the clip editor does in each frame.
#include "control/editors/time_line.h"
#include "control/lists/list_card.h"
#include "game/asset_editors/animation/editor_anim_clip.h"
#include "game/cameras/editor_camera.h"
#include "game/editors/gizmos/control_edit.h"
#include "game/scene/game_scene.h"
#include "hms/mgr_vis_dyna.h"
#include "hms/zone.h"
#include "plug/character/char_phy_model.h"
#include "plug/geometry/solid2_model.h"
#include "scene/pocs/camera.h"
#include "scene/scene3d.h"

void CGameEditorAnimClip::Update(u32 timeMs, float period)
{
    constexpr float kLimitsInAFrame = 0.15f; // how much of the way back into its limits a joint goes in each frame
    if (!GetClip() || !GetSkel()) return;
    if (!m_IsListChoice && !IsHeld("_MouseButLeft") && !IsHeld("_MouseButRight")) {
        State.SelectedJoints.clear();
        State.IsHandleSelected = false;
    }
    for (const u32 action : std::exchange(m_ActionQueue, {})) RunAction(action);

    const ELayer layer = State.Options.GetLayer(), layerBefore = m_LastFrameState.Options.GetLayer();
    if (layer != layerBefore && m_Gizmos && std::max(layer, layerBefore) > ELayer::EffectorLayer)
        m_Gizmos->Selection.ClearSelection();
    TrackOptionsAndTimeForUndo();
    if (layer != layerBefore) CreateTimeLineIo();
    Advance(period);
    UpdateKeyTimes();
    UpdateEditedFromClip();
    UpdateBody();
    UpdateSelectables();
    UpdateGizmoLocation();
    SelectJointsInList();
    UpdateTimeLine();
    UpdateCamera(timeMs, period);
    m_LastFrameState = State;
    if (!m_IsPosing && State.Options.JointLimits) State.Edited.Pose.ApplyJointLimits(*GetSkel(), kLimitsInAFrame);
}

// Takes the undo states for changes of options and time. Such changes are only noticed afterwards, because many places
// make them: buttons, members and the time line.
void CGameEditorAnimClip::TrackOptionsAndTimeForUndo()
{
    if (m_Screen.TimeLine && m_Screen.TimeLine->IsDragging()) return TrackTimeLineDragForUndo();
    if (const auto drag = std::exchange(m_TimeLineDrag, {})) {
        if (!drag->HasMovedKey && State.Time == drag->ClipTimeBefore) DropUndoState();
        return;
    }
    const bool hasNewTime = State.Time != m_LastFrameState.Time && State.PlayRate == 0;
    if (!std::exchange(m_SkipsNextUndoState, false) && (hasNewTime || !(State.Options == m_LastFrameState.Options)))
        TakeUndoState();
}

// The time in the clip, and playing.

void CGameEditorAnimClip::SetTime(float time)
{
    State.Time = time;
    State.PlayRate = 0;
}

void CGameEditorAnimClip::PlayFromStart(bool isSpotPreview)
{
    State.Time = 0;
    State.PlayRate = 1;
    m_HasClipEnded = false;
    SetWithoutUndo(&SGameEditorAnimClipOptions::IsInSpotPreview, isSpotPreview);
}

// Clips that have no length, are gone or were stopped by the user count as played through, because they have nothing
// more to show.
bool CGameEditorAnimClip::HasEndedOrStopped() const { return m_HasClipEnded || !(State.PlayRate > 0) || !GetClip(); }

static float WrapClipTime(float time, float duration)
{
    if (!(duration > 0)) return 0;
    const float wrapped = time - duration * std::nearbyint(time / duration - 0.5f);
    return wrapped >= 0 && wrapped < duration ? wrapped : 0;
}

void CGameEditorAnimClip::Advance(float period)
{
    const float duration = GetClipDuration();
    State.Time += period * State.PlayRate;
    const bool hasEnded = State.PlayRate > 0 && State.Time >= duration;
    m_HasClipEnded |= hasEnded;
    if (HasEndedOrStopped()) SetWithoutUndo(&SGameEditorAnimClipOptions::IsInSpotPreview, false);
    if (State.Options.RemoveRootMotion) {
        State.Time = WrapClipTime(State.Time, duration);
    } else if (hasEnded && State.Options.PreviewLoop) {
        State.Time = 0;
    } else if (hasEnded) {
        SetTime(duration);
    } else if (State.PlayRate == 0) {
        SetWithoutUndo(&SGameEditorAnimClipOptions::PreviewLoop, false);
    }
}

// The character.

SAnimClipMoment CGameEditorAnimClip::Sample() const
{
    const SPlugAnimEditionClip& clip = *GetClip();
    SAnimClipMoment now;
    clip.EvalPose(*GetSkel(), State.Time, &now.Pose);
    now.RootMotion = clip.EvalRootMotion(State.Time);
    now.Auxiliary = clip.EvalAuxTrack(State.Time);
    now.Camera.Pose = clip.EvalCameraTrack(State.Time, &now.Camera.LookRanges);
    return now;
}

// Takes over the values of the clip at the present time into `State.Edited`. A value that the user has edited there
// stays until the clip's value changes.
void CGameEditorAnimClip::UpdateEditedFromClip()
{
    if (!GetClip() || !GetSkel()) return;
    SAnimClipMoment now = Sample();
    SAnimClipMoment& edited = State.Edited;
    if (!now.Pose.Equals(m_LastFrameSample.Pose))
        // A copy of now.Pose would change which hands and feet are pinned. EvalPose leaves this as the user has set it
        // in edited.Pose, if the clip has effectors for them.
        GetClip()->EvalPose(*GetSkel(), State.Time, &edited.Pose);
    if (!(now.RootMotion == m_LastFrameSample.RootMotion)) edited.RootMotion = now.RootMotion;
    if (!(now.Auxiliary == m_LastFrameSample.Auxiliary)) edited.Auxiliary = now.Auxiliary;
    if (!(now.Camera == m_LastFrameSample.Camera)) edited.Camera = now.Camera;
    m_LastFrameSample = std::move(now);
}

void CGameEditorAnimClip::UpdateBody()
{
    const CPlugSkel& skel = *GetSkel();
    const std::vector<GmTransQuat>& joints = State.Edited.Pose.Globals;
    const CPlugSolid2Model* const model = m_Character.Model.Get();
    const bool hasMoved = m_SkinPose != joints;
    if (model && hasMoved) m_Skin.Build(*model, skel, joints);
    m_SkinPose = joints;

    CHmsZone* const zone = m_Host.GameScene ? m_Host.GameScene->GetZone() : nullptr;
    SHmsDynaInstance* const instance = zone ? zone->GetMgrVisDyna().FindInstance(m_Character.Instance) : nullptr;
    if (!instance || !instance->VisCst) return;
    SHmsDynaVisual& visual = instance->VisCst->Visual;
    for (u32 i = 0; visual.Model && visual.Model->Skel && i < visual.JointData.size(); ++i)
        if (const u16 joint = skel.GetJointIndex(visual.Model->Skel->JointNames[i], i); joint != kNoJoint)
            visual.JointData[i].SetFromTransQuat(joints[joint]);
    if (const GmBoxAligned box = m_Skin.GetBox(); !box.IsEmpty()) visual.Box = box;
    for (u32 i = 0; model && i < std::min(visual.GeomVisible.size(), model->ShadedGeoms.size()); ++i)
        visual.GeomVisible[i] = !State.Options.FirstPersonCameraPreview && model->ShadedGeoms[i].IsVisible;
    zone->GetMgrVisDyna().SetInstanceLocation(m_Character.Instance, m_Character.Location);
}

// The view.

GmIso4 CGameEditorAnimClip::GetFirstPersonPlace() const
{
    GmTransQuat place = State.Edited.Camera.Pose;
    place.Trans += State.Edited.RootMotion.Trans;
    if (m_Character.Physics) place.Trans.y += m_Character.Physics->EyesHeight;
    return GmIso4().SetFromTransQuat(place).MultLeft(m_Character.Location);
}

void CGameEditorAnimClip::UpdateCamera(u32 timeMs, float period)
{
    if (!m_Host.Camera) return;
    OrbitalCamera->Update(timeMs, period);
    SHmsCameraDesc desc;
    OrbitalCamera->GetCameraDesc(&desc);
    if (State.Options.FirstPersonCameraPreview) {
        const GmIso4 place = GetFirstPersonPlace();
        const GmVec3 angles = GmQuat().SetFromMat3(place).GetEuler();
        const float pitch = std::clamp(angles.y + m_LookAside.y, -kPi / 2, kPi / 2);
        desc.Location.SetFromTransQuat(
            { GmQuat().SetFromEuler(angles.x + m_LookAside.x, pitch, angles.z), place.Transl });
    }
    m_Host.Camera->SetFromCameraDesc(desc, {}, true);
}

void CGameEditorAnimClip::SelectJointsInList()
{
    if (!m_JointList || State.SelectedJoints == m_LastFrameState.SelectedJoints) return;
    m_JointList->DeselectAllCards();
    for (const u32 joint : State.SelectedJoints) m_JointList->SelectCard(joint);
}
