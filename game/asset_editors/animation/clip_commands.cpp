// The user's commands for the keys of the clip, and for the pose that may become a key.
#include "control/editors/time_line.h"
#include "core/text/i18n.h"
#include "game/asset_editors/animation/clip_keys.h"
#include "game/asset_editors/animation/editor_anim_clip.h"
#include "game/asset_editors/animation/retarget.h"
#include "game/editors/gizmos/control_edit.h"
#include "game/scene/game_scene.h"
#include "hms/physics/coll_zone.h"
#include "scene/scene3d.h"

#include <algorithm>

// Called after the user has changed keys in `changedLayer`. If poses have changed, root motion and camera will be made
// anew from the poses. If the user has changed the root motion or the camera, that track stays as it is until the poses
// change again, unless it has no keys left.
void CGameEditorAnimClip::UpdateOldTrackMarks(ELayer changedLayer)
{
    if (changedLayer <= ELayer::EffectorLayer)
        MarkTracksAsOutdated();
    else if (changedLayer == ELayer::RootMotionLayer)
        m_IsRootMotionOld = GetClip()->GetKeyTimes(changedLayer).empty();
    else if (changedLayer == ELayer::CameraLayer)
        m_IsCameraOld = GetClip()->GetKeyTimes(changedLayer).empty();
}

void CGameEditorAnimClip::KeySet()
{
    SPlugAnimEditionClip* const clip = GetClip();
    if (!clip || !GetSkel()) return;
    TakeUndoState();
    const ELayer layer = State.Options.GetLayer();
    const SAnimClipMoment& edited = State.Edited;
    switch (layer) {
    case ELayer::JointLayer:
        clip->AddPoseKeys(*GetSkel(), layer, State.Time, edited.Pose);
        break;
    case ELayer::EffectorLayer:
        AddEffectorKeys(*clip, *GetSkel(), State.Time, edited.Pose);
        break;
    case ELayer::RootMotionLayer:
        clip->AddRootMotionKey(State.Time, edited.RootMotion);
        break;
    case ELayer::CameraLayer:
        clip->AddCameraKey(State.Time, edited.Camera.Pose, edited.Camera.LookRanges);
        break;
    case ELayer::AuxLayer:
        clip->AddAuxKey(State.Time, edited.Auxiliary);
    }
    UpdateOldTrackMarks(layer);
    AddNotice("Key set");
}

void CGameEditorAnimClip::KeyRemove()
{
    SPlugAnimEditionClip* const clip = GetClip();
    if (!clip) return;
    TakeUndoState();
    const ELayer layer = State.Options.GetLayer();
    float from = 0, to = 0;
    if (m_Screen.TimeLine && m_Screen.TimeLine->GetSelectedRange(&from, &to))
        clip->RemoveKeysIn(layer, from, to);
    else
        clip->RemoveKeysAt(layer, State.Time);
    UpdateOldTrackMarks(layer);
    AddNotice("Key removed.");
}

void CGameEditorAnimClip::KeysRemoveAll()
{
    if (!GetClip()) return;
    TakeUndoState();
    GetClip()->ClearKeys(State.Options.GetLayer());
    UpdateOldTrackMarks(State.Options.GetLayer());
    AddNotice("Keys removed.");
}

// Copies the keys at the time `from` to `to`. While poses are edited and joints are selected, copies only the pose of
// these joints, always into the JointLayer.
void CGameEditorAnimClip::CopyKey(float from, float to)
{
    SPlugAnimEditionClip* const clip = GetClip();
    if (!clip || !GetSkel() || from == to) return;
    TakeUndoState();
    ELayer layer = State.Options.GetLayer();
    if (State.Options.EditsPoses() && !State.SelectedJoints.empty()) layer = ELayer::JointLayer;
    SAnimCameraKey camera;
    SPlugAnimPose pose;
    std::vector<u32> flagPerJoint(State.SelectedJoints.empty() ? 0 : GetSkel()->GetJointCount());
    for (const u32 joint : State.SelectedJoints)
        if (joint < flagPerJoint.size()) flagPerJoint[joint] = 1;
    switch (layer) {
    case ELayer::JointLayer:
        clip->EvalPose(*GetSkel(), from, &pose);
        clip->AddPoseKeys(*GetSkel(), layer, to, pose, flagPerJoint);
        break;
    case ELayer::EffectorLayer:
        CopyEffectorKeys(*clip, from, to);
        break;
    case ELayer::RootMotionLayer:
        clip->AddRootMotionKey(to, clip->EvalRootMotion(from));
        break;
    case ELayer::CameraLayer:
        camera.Pose = clip->EvalCameraTrack(from, &camera.LookRanges);
        clip->AddCameraKey(to, camera.Pose, camera.LookRanges);
        break;
    case ELayer::AuxLayer:
        clip->AddAuxKey(to, clip->EvalAuxTrack(from));
    }
    UpdateOldTrackMarks(layer);
    AddNotice("Key copied.");
}

void CGameEditorAnimClip::KeyInsertIdentity()
{
    SPlugAnimEditionClip* const clip = GetClip();
    if (!clip || !GetSkel()) return;
    const ELayer layer = State.Options.GetLayer();
    const auto& channels = layer == ELayer::JointLayer ? clip->Joints : clip->EffectorOffsets;
    constexpr u32 kIsAdditive = 1;
    if (State.Options.EditsPoses() && !(channels.Flags & kIsAdditive)) return;
    TakeUndoState();
    if (layer == ELayer::RootMotionLayer)
        clip->AddRootMotionKey(State.Time, {});
    else if (layer == ELayer::AuxLayer)
        clip->AddAuxKey(State.Time, {});
    else if (layer == ELayer::CameraLayer) {
        const u16 head = GetStdJoint(kStdHead);
        const GmQuat look = head == kNoJoint ? GmQuat() : State.Edited.Pose.Globals[head].Rot;
        clip->AddCameraKey(State.Time, { look, {} }, { 1.5f, 1.5f });
    } else {
        for (const u32 effector : { kStdHips, kStdLeftFoot, kStdRightFoot, kStdLeftHand, kStdRightHand })
            if (const u16 joint = GetStdJoint(effector); joint != kNoJoint) State.SelectedJoints.push_back(joint);
        for (const u32 joint : State.SelectedJoints)
            if (const u32 channel = clip->FindChannel(*GetSkel(), layer, joint); channel != kNoAnimIndex)
                clip->AddChannelKey(layer, channel, State.Time, {});
    }
    UpdateOldTrackMarks(layer);
}

void CGameEditorAnimClip::MirrorClip()
{
    if (!GetClip() || !GetSkel()) return;
    TakeUndoState();
    MirrorKeys(*GetClip(), *GetSkel());
}

// Tracks that are computed from the poses.

CHmsCollZone* CGameEditorAnimClip::GetCollZone() const
{
    return m_Host.GameScene ? m_Host.GameScene->GetMgrCollision() : nullptr;
}

void CGameEditorAnimClip::RemakeRootMotionTrack()
{
    SPlugAnimEditionClip* const clip = GetClip();
    CHmsCollZone* const zone = GetCollZone();
    if (!clip || !GetSkel() || GetSkel()->GetJointCount() == 0 || !zone) return;
    zone->UpdateStatic();
    const GmVec3 drop{ 0, -GetSkel()->RefGlobalJoints[0].Transl.y, 0 };
    MakeRootMotionKeys(*clip, *GetSkel(), [&](const GmVec3& hips) {
        const GmVec3 from = GmVec3(hips).MultIso4(m_Character.Location);
        const SHmsCollHit hit = zone->FindFirstSurfaceContact({ .Categories = SHmsCollFilter::kStatic },
                                                              { { m_BodyCapsule.get(), { {}, from } }, drop });
        return (from + drop * (hit ? hit.Time : 1)).InverseTransform(m_Character.Location);
    });
    m_IsRootMotionOld = false;
}

void CGameEditorAnimClip::RemakeCameraTrack()
{
    if (!GetClip() || !GetSkel()) return;
    MakeCameraKeysFromHead(*GetClip(), *GetSkel());
    m_IsCameraOld = false;
}

void CGameEditorAnimClip::RootMotionAutoCreate()
{
    if (!GetClip() || !GetCollZone()) return;
    TakeUndoState();
    RemakeRootMotionTrack();
}

void CGameEditorAnimClip::FirstPersonCameraAutoCreate()
{
    if (!GetClip()) return;
    TakeUndoState();
    RemakeCameraTrack();
}

void CGameEditorAnimClip::RemakeOutdatedTracks()
{
    const SPlugAnimEditionClip* const clip = GetClip();
    if (!clip) return;
    if (m_IsRootMotionOld || clip->GetKeyTimes(clip->RootMotionLayer).empty()) RemakeRootMotionTrack();
    if (m_IsCameraOld || clip->GetKeyTimes(clip->CameraLayer).empty()) RemakeCameraTrack();
}

// Replaces the edited clip by `source`, whose motion is fitted to the skeleton of the edited clip. The user can undo
// this as a single step.
bool CGameEditorAnimClip::RetargetImportedClip(const SPlugAnimBakedClip& source, const CPlugSkel& sourceSkel)
{
    SPlugAnimEditionClip* const clip = GetClip();
    CPlugSkel* const skel = GetSkel();
    CClipRetargeting retargeting;
    if (!clip || !skel || !retargeting.Init(*skel, source, sourceSkel)) return false;
    TakeUndoState();
    SPlugAnimEditionClip imported;
    imported.Skel = clip->Skel;
    imported.CreateCurves(*skel);
    imported.JointWeights.assign(skel->GetJointCount(), 1);
    imported.Looping = clip->Looping; // the clip keeps its value, because motion files do not tell whether they loop
    imported.Params = source.Params;
    const auto getTime = [&](u32 frame) { return float(frame) * float(source.Timing.PeriodMs) / 1000; };
    const u32 frameCount = retargeting.GetFrameCount();
    // a single pose gets the length of one frame, so that it is shown, too
    imported.Duration = getTime(std::max(frameCount - 1, 1u));
    for (u32 frame = 0; frame < frameCount; ++frame) {
        SPlugAnimPose pose = retargeting.GetPose(frame);
        pose.Iks.assign(pose.Iks.size(), {});
        pose.ApplyJointLimits(*skel, 1);
        imported.AddPoseKeys(*skel, imported.JointLayer, getTime(frame), pose);
    }
    *clip = std::move(imported);
    MarkTracksAsOutdated();
    SetLayer(ELayer::JointLayer);
    SetTime(0);
    m_SkipsNextUndoState = true; // so that the new time and layer make no undo step of their own
    UpdateKeyTimes();
    if (m_Screen.TimeLine) m_Screen.TimeLine->FitTimeRange();
    return true;
}

// The pose.

u16 CGameEditorAnimClip::GetStdJoint(u32 stdJoint) const
{
    return GetSkel() ? ::GetStdJoint(*GetSkel(), stdJoint) : kNoJoint;
}

// Selects the joints that a left click on the hovered joint selects by its rule: see FindRule. With `alsoOfRightClick`,
// adds those that a right click selects.
void CGameEditorAnimClip::SelectRuleJointsOfHovered(bool alsoOfRightClick)
{
    const u32 hovered = m_Gizmos ? m_Gizmos->GetHoveredIndex() : kNothingPicked;
    if (hovered == kNothingPicked || !State.Options.EditsPoses()) return;
    CFastBuffer<u32>& selected = State.SelectedJoints;
    selected.clear();
    for (const bool isRightClick : { false, true }) {
        const SPlugSkelBoneRule* const rule = FindRule(hovered, isRightClick);
        if (!rule || (isRightClick && !alsoOfRightClick)) continue;
        for (const u32 joint : rule->Joints)
            if (joint != kNoJoint && std::ranges::find(selected, joint) == selected.end()) selected.push_back(joint);
    }
}

void CGameEditorAnimClip::ResetJointRotLocal()
{
    if (!GetSkel()) return;
    TakeUndoState();
    SelectRuleJointsOfHovered(true);
    SPlugAnimPose& pose = State.Edited.Pose;
    for (const u32 joint : State.SelectedJoints) pose.Locals[joint].Rot = GetSkel()->LocalJoints[joint].Rot;
    pose.UpdateGlobals(*GetSkel());
}

void CGameEditorAnimClip::ResetAllJointsRotLocal()
{
    if (!GetSkel() || GetSkel()->GetJointCount() == 0) return;
    TakeUndoState();
    SPlugAnimPose& pose = State.Edited.Pose;
    for (u32 joint = 0; joint < pose.Locals.size(); ++joint) pose.Locals[joint].Rot = GetSkel()->LocalJoints[joint].Rot;
    pose.Locals[0].Trans = GetSkel()->LocalJoints[0].Trans;
    pose.UpdateGlobals(*GetSkel());
}

// Gives the selected joints the global rotations that they have in the rest pose. Handles parents before their
// children, because the rotation of a child is stored relative to its parent.
void CGameEditorAnimClip::ResetJointRotGlobal()
{
    CPlugSkel* const skel = GetSkel();
    if (!skel) return;
    TakeUndoState();
    SelectRuleJointsOfHovered(false);
    SPlugAnimPose& pose = State.Edited.Pose;
    std::vector<u32> joints(State.SelectedJoints.begin(), State.SelectedJoints.end());
    std::ranges::stable_sort(joints, {}, [&](u32 joint) { return skel->GetJointDepth(joint); });
    for (const u32 joint : joints) {
        const u32 parent = skel->JointParentIndexs[joint];
        const GmQuat frame = parent == kNoJoint ? GmQuat() : pose.Globals[parent].Rot;
        pose.Locals[joint].Rot = frame.Conjugate() * skel->RefGlobalTransQuats[joint].Rot;
        pose.UpdateGlobals(*skel);
    }
}
