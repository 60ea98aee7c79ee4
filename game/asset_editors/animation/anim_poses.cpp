// Poses that the user keeps: the one that was copied last, and the list of stored poses in the animation file.
#include "game/asset_editors/animation/anim_screen.h"
#include "game/asset_editors/animation/clip_keys.h"
#include "game/asset_editors/animation/editor_anim.h"
#include "game/asset_editors/animation/editor_anim_clip.h"

using ELayer = SPlugAnimEditionClip::ELayer;
using enum SGameEditorNotices::EColor;

// Keeps the whole moment, with root motion and camera, and not just the pose. The layer that is
// active when pasting decides which part is used.
void CGameEditorAnim::CopyPose()
{
    const SGameEditorAnimClipState& state = ClipEditor->State;
    m_CopiedPose = { state.Edited, ClipEditor->GetSkel(), state.SelectedJoints };
    Notice(u"Pose copied.", White);
}

// Pastes only `joints`, which were selected when the pose was copied. A hand or foot among them goes where it was in
// the copied pose. If they contain only other joints of a limb, its hand or foot stays where it is, and the limb bends.
static void PasteJoints(SPlugAnimPose& pose, const SPlugAnimPose& copied, std::span<const u32> joints,
                        const CPlugSkel& skel)
{
    for (const u32 joint : joints) {
        pose.Locals[joint] = copied.Locals[joint];
        pose.Globals[joint] = copied.Globals[joint];
        pose.Iks[joint] = copied.Iks[joint];
    }
    // A loop of its own, after all copying. If an elbow and its hand were both selected, a single
    // loop could set the hand's entry for the elbow and then overwrite it with the copied one.
    for (const u32 joint : joints)
        if (const u16 end = skel.GetIkChainEnd(joint); end != kNoJoint) pose.Iks[end] = { true, false };
    pose.UpdateGlobalsWithIk(skel);
}

void CGameEditorAnim::PastePose()
{
    if (!m_CopiedPose) return;
    const auto& [copied, skel, joints] = *m_CopiedPose;
    SAnimClipMoment& edited = ClipEditor->State.Edited;
    const ELayer layer = ClipEditor->State.Options.GetLayer();
    // Root motion and camera do not depend on the joints, so only the other layers need the same
    // skeleton.
    const bool isPose = layer != ELayer::RootMotionLayer && layer != ELayer::CameraLayer;
    if (isPose && (!skel || skel.Get() != ClipEditor->GetSkel()))
        return Notice(u"Pose paste failed. Different skels.", Red);
    // Comes after the checks, so a failed paste leaves no undo step, and before the first change.
    ClipEditor->TakeUndoState();
    if (layer == ELayer::RootMotionLayer) {
        edited.RootMotion = copied.RootMotion;
        Notice(u"root motion pasted.", Green);
    } else if (layer == ELayer::CameraLayer) {
        edited.Camera = copied.Camera;
        Notice(u"First person camera pasted.", Green);
    } else {
        // Without selected joints at the time of copying, the whole pose is replaced.
        if (joints.empty())
            edited.Pose = copied.Pose;
        else
            PasteJoints(edited.Pose, copied.Pose, joints, *skel);
        Notice(u"Pose pasted.", Green);
    }
}

void CGameEditorAnim::StorePose()
{
    const SPlugAnimEditionClip* const clip = ClipEditor->GetClip();
    if (!clip) return;
    // The skeleton is stored along with the pose, because PasteStoredPose compares it with that of
    // the clip.
    AnimFile->SkelPoses.push_back({ ClipEditor->State.Edited.Pose, clip->Skel });
    Notice(u"pose stored.", White);
}

void CGameEditorAnim::RemoveStoredPose()
{
    // Forgets the selection, since the index would afterwards mean the next pose: without pose 1
    // of 0 to 2, the former pose 2 becomes 1. A second call then removes nothing.
    const u32 removed = std::exchange(m_StoredPose, kNoAnimIndex);
    if (removed < AnimFile->SkelPoses.size()) AnimFile->SkelPoses.erase(AnimFile->SkelPoses.begin() + removed);
}

void CGameEditorAnim::PasteStoredPose(bool keepsHips)
{
    const SPlugAnimEditionClip* const clip = ClipEditor ? ClipEditor->GetClip() : nullptr;
    const CPlugSkel* const skel = ClipEditor ? ClipEditor->GetSkel() : nullptr;
    if (!clip || !skel || m_StoredPose >= AnimFile->SkelPoses.size()) return;
    const SPlugAnimSkelPose& stored = AnimFile->SkelPoses[m_StoredPose];
    SPlugAnimPose& pose = ClipEditor->State.Edited.Pose;
    if (stored.Skel != clip->Skel || stored.Pose.Locals.size() != pose.Locals.size())
        return Notice(u"Pose paste failed. Different skels.", Red);
    ClipEditor->TakeUndoState();
    // The former pose is kept for the position of its hips.
    const SPlugAnimPose former = std::exchange(pose, stored.Pose);
    const u16 hips = GetStdJoint(*skel, kStdHips);
    // Only the position is kept. The rotation of the hips comes from the stored pose.
    if (keepsHips && hips != kNoJoint) {
        pose.Locals[hips].Trans = former.Locals[hips].Trans;
        pose.Globals[hips].Trans = former.Globals[hips].Trans;
    }
    pose.UpdateGlobals(*skel);
    Notice(u"Pose pasted", Green);
}

void CGameEditorAnim::SelectAndPasteStoredPose(u32 pose)
{
    m_StoredPose = pose;
    // Choosing a pose in the list leaves the character in its place, whereas the command
    // PoseListPasteNoHips passes false and moves the hips too.
    PasteStoredPose(true);
    if (m_Screen->Poses) m_Screen->Poses->SelectCard(pose);
}
