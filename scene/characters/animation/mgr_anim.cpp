/*
 * Turns the inputs of each character into joint transforms, once per update. A step first updates
 * the character's motion, then gets a local pose either from a forced clip or from the layers of
 * its graphs, corrects the jaw and the feet, and writes the global result to the character's
 * output. Clips are added up by weight in m_Sum, and the base layer or the forced clip turns that
 * sum into m_Pose, which the later parts change in place. These buffers are shared by all
 * characters, so steps must run one after the other, and nothing in them lasts beyond a step.
 * Lasting state is in SAnimChar.
 */
#include "scene/characters/animation/mgr_anim.h"

#include "hms/physics/coll_zone.h"
#include "plug/anim/anim_file.h"
#include "scene/scene.h"
#include "scene/scene_phy.h"

#include <algorithm>

// clang-format off
MW_CLASS_TABLE(CSceneMgrAnim) = {
    .ClassId = 0x0A048000,
    .Factory = MwNew<CSceneMgrAnim>,
    .Members = {
        ACTION(Debug),
        FIELD(Active),
        FIELD(FootGroundIKEnabled),
        FIELD(FootWallIKEnabled),
        FIELD(EdClingOffsetDist),
        FIELD(EdWaterOffset),
        FIELD(EdVelFromPos),
        FIELD(EdVelFilterDelay),
        FIELD(EdForceNullInputSpeed),
        FIELD(WallJumpDuration),
        FIELD(WallJumpImpulseTopDuration),
        FIELD(WallJumpHDist),
        FIELD(WallJumpVDist),
    },
};
// clang-format on

SAnimStepContext CSceneMgrAnim::GetContext(SAnimChar& character, float dt)
{
    // The binding must not be null. Speed and yaw are copied here while Motion is a reference, so
    // the context has to be made after the motion was updated. A speed of 5 m/s becomes 18 km/h.
    const CSceneAnimFileSkelBinding& binding = *character.Binding;
    const std::optional<float> lodDistance = binding.Skel->LodDistance;
    return { .Inputs = character.Inputs,
             .Motion = character.Motion,
             .Binding = binding,
             .File = *binding.AnimFile,
             .Skel = *binding.Skel,
             .Level = lodDistance && character.Inputs.CameraDistance > *lodDistance,
             .Dt = dt,
             .SpeedKmh = character.Motion.Speed * 3.6f,
             .FacingYaw = GetAnimYaw(character.Motion.RootOffset.Rot),
             .Stats = m_Stats };
}

// The manager owns the character. The pointer stays valid while others are created or destroyed,
// because the list moves the owning pointers and not the characters. Binding and Inputs must be
// set before the reset, which reads both.
SAnimChar* CSceneMgrAnim::CreateAnimChar(CSceneAnimFileSkelBinding& binding,
                                         CSceneAnimFileSkelBinding* forcedClipBinding, std::span<GmIso4> output,
                                         const SAnimCharInputs& inputs)
{
    SAnimChar& character = *m_Chars.emplace_back(std::make_unique<SAnimChar>());
    character.Place = u32(m_Chars.size() - 1);
    character.Binding = &binding;
    character.SetForcedClipBinding(forcedClipBinding);
    character.Output = output;
    character.Inputs = inputs;
    ResetAnimChar(character);
    return &character;
}

void CSceneMgrAnim::ResetAnimChar(SAnimChar& character)
{
    const CPlugAnimFile& file = *character.Binding->AnimFile;
    const CPlugSkel& skel = *character.Binding->Skel;
    character.Motion.Reset(character.Inputs);
    character.SwingingBoneStates.assign(skel.Setup ? skel.Setup->SwingingBones.size() : 0, {});
    // One state for each swinging bone. An empty list makes WriteOutput leave out the simulation.
    character.SwungPose = skel.RefGlobalTransQuats;
    if (!character.SwingingBoneStates.empty())
        AnimPhysicalBonesInit(skel, character.Inputs.Pos, character.SwungPose, character.SwingingBoneStates);

    const SAnimStepContext step = GetContext(character, 0);
    character.LayerCount = 0;
    // Without layers, only a forced clip can animate the character.
    if (file.GraphStacks.empty()) return;
    // The first graph becomes the base layer, and the others are applied on top of it in this
    // order. Indices outside the file and graphs beyond kMaxLayers are skipped.
    for (const u32 graph : file.GraphStacks[0].Graphs)
        if (graph < file.Graphs.size() && character.LayerCount < SAnimChar::kMaxLayers)
            character.Layers[character.LayerCount++].Reset(file.Graphs[graph], step);
}

// Sets the caller's pointer to null. The last character takes the free place, which avoids moving
// the rest but changes the order: removing A from A, B, C leaves C, B.
void CSceneMgrAnim::DestroyAnimChar(SAnimChar*& character)
{
    if (!character) return;
    const u32 place = character->Place;
    character = nullptr;
    std::swap(m_Chars[place], m_Chars.back());
    m_Chars[place]->Place = place;
    m_Chars.pop_back();
}

void CSceneMgrAnim::UpdateSim()
{
    CScene& scene = *GetScene();
    // A scene without physics leaves CollZone as it was set before.
    if (scene.ScenePhy) CollZone = scene.ScenePhy->MgrCollision.Get();
    Update(scene.GetTime(), scene.GetPeriod());
}

void CSceneMgrAnim::Update(u32 time, float dt)
{
    if (!Active) return;
    m_Stats = {};
    // A skipped character keeps its last output. Values that are not finite must not get into the
    // motion, where smoothing would carry them on from update to update.
    for (const std::unique_ptr<SAnimChar>& character : m_Chars)
        if (!character->Inputs.IsPoseFrozen && character->Inputs.IsFinite()) Step(*character, time, dt);
}

void CSceneMgrAnim::Step(SAnimChar& character, u32 time, float dt)
{
    const SAnimCharInputs& inputs = character.Inputs;
    character.Motion.UpdateFromInputs(inputs, time, { EdVelFromPos, EdForceNullInputSpeed, EdVelFilterDelay }, dt);
    SAnimStepContext step = GetContext(character, dt);
    if (step.Skel.GetJointCount() == 0) return;
    ++m_Stats.cLodSkel[step.Level];

    SAnimFootFlags flags;
    // While a forced clip plays, the layers are not updated, so they go on later from where they
    // stopped.
    if (!ApplyForcedClip(step, character, time, &flags)) {
        // Nothing is written in this case, and the output stays as it was.
        if (character.LayerCount == 0) return;
        ApplyLayers(step, character, &flags);
    }
    const CPlugSkelSetup* const setup = step.Skel.Setup.Get();
    // A negative LowerJaw leaves the jaw to the clips. Otherwise its rotation is replaced, not
    // added to.
    if (setup && setup->LowerJawJoint < m_Pose.size() && inputs.LowerJaw >= 0) {
        // A quaternion holds half of the angle: a maximum of 30 degrees and an input of 0.5 turn
        // the jaw by 15, so `half` is 7.5 degrees in radians. The axis must have length 1.
        const float half = setup->LowerJawRotMaxAngleDeg * kPi / 180 * inputs.LowerJaw / 2;
        const GmVec3 axis = setup->LowerJawRotLocalAxis * std::sin(half);
        m_Pose[setup->LowerJawJoint].Rot = { std::cos(half), axis.x, axis.y, axis.z };
    }
    if (character.Debug) character.Debug->FootRays.clear();
    // The ground comes first, so that a wall push starts from feet that already stand, and the
    // rays do not start from pushed feet.
    if (FootGroundIKEnabled) AnimFootGroundIK(step, CollZone.Get(), flags, character.Debug.get(), m_Pose);
    if (FootWallIKEnabled)
        AnimWallPush(step, { WallJumpDuration, WallJumpImpulseTopDuration, WallJumpHDist, WallJumpVDist }, time,
                     m_Pose);
    WriteOutput(step, character);
}

bool CSceneMgrAnim::ApplyForcedClip(const SAnimStepContext& step, const SAnimChar& character, u32 time,
                                    SAnimFootFlags* flags)
{
    const SAnimCharInputs& inputs = character.Inputs;
    // Each early return leaves the pose and the flags untouched, so that the caller can use the
    // layers instead. A start time of 0 means that no clip is forced.
    if (inputs.ForcedClipStartTime == 0 || !character.ForcedClipBinding) return false;
    const CSceneAnimFileSkelBinding& binding = *character.ForcedClipBinding;
    if (inputs.ForcedClip >= binding.AnimFile->BakedClips.size()) return false;
    // The signed difference handles a start in the future: at 1000 with a start at 1200 it is
    // -200, and the clip waits at 0 seconds.
    const float seconds = float(std::max(s32(time - inputs.ForcedClipStartTime), 0)) * 0.001f;
    SAnimClipList clips;
    clips.Add({ inputs.ForcedClip, seconds, 1, { GmQuat().SetRotY(inputs.ForcedClipYaw), {} } });
    // The index of the clip belongs to the file of the forced binding, so Binding and File are
    // exchanged. The rest stays that of the character.
    const SAnimStepContext ofForcedClip = { .Inputs = step.Inputs,
                                            .Motion = step.Motion,
                                            .Binding = binding,
                                            .File = *binding.AnimFile,
                                            .Skel = step.Skel,
                                            .Level = step.Level,
                                            .Dt = step.Dt,
                                            .SpeedKmh = step.SpeedKmh,
                                            .FacingYaw = step.FacingYaw,
                                            .Stats = step.Stats };
    AnimClearPose(m_Sum, step.Skel.GetJointCount());
    // Passing no root sum keeps Motion.RootOffset as the layers left it.
    BlendClips(ofForcedClip, clips, m_Sum, nullptr);
    MakePoseFromSum(step.Skel);
    const SPlugAnimClipParams& params = binding.AnimFile->BakedClips[inputs.ForcedClip].Params;
    *flags = { params.FootCasting, params.FootCentering };
    return true;
}

void CSceneMgrAnim::ApplyLayers(SAnimStepContext& step, SAnimChar& character, SAnimFootFlags* flags)
{
    SAnimCharMotion& motion = character.Motion;
    motion.UpdateAim(character.Inputs, step.Dt);
    // Must come before the aiming, because it replaces m_Pose, selects the states whose pose grids
    // are collected, and updates step.FacingYaw.
    const float lookFactor = ApplyBaseLayerAndGetLookFactor(step, character.Layers[0], flags);

    SAnimPoseGridList grids;
    character.Layers[0].CollectPoseGrids(&grids);
    // LookShare divides the aiming between pose grids and look IK. With a share of 0.25 and an
    // AimingCoef of 0.8, the grids get 0.6 and the look IK gets 0.2, which an attractor reduces
    // further.
    AnimApplyPoseGrids(step, (1 - motion.LookShare) * motion.AimingCoef, grids, m_Pose, m_Aim);
    AnimApplyLookIK(step, motion.LookShare * motion.AimingCoef * lookFactor, m_Pose);
    for (u32 i = 1; i < character.LayerCount; ++i) ApplyLayer(step, character.Layers[i]);
}

static SAnimFootFlags GetFootFlags(const SAnimStepContext& step, const SAnimClipList& clips)
{
    // The flags are counted per clip, not weighted. At a total weight of 1, `half` is 0.5, so one
    // clip with a flag is enough to set it.
    const float half = clips.GetWeight() / 2;
    if (half * 2 < kMinAnimWeight) return {};
    u32 casting = 0, centering = 0;
    for (const SAnimClipContribution& clip : clips) {
        const SPlugAnimClipParams& params = step.File.BakedClips[clip.Clip].Params;
        casting += params.FootCasting;
        centering += params.FootCentering;
    }
    return { half < float(casting), half < float(centering) };
}

void CSceneMgrAnim::MoveClipsAtWallOrWater(const SAnimStepContext& step, SAnimClipList& clips) const
{
    const float cling = step.Inputs.ClingYaw;
    // Shifts the offsets before blending, so that both the root joint and the motion's RootOffset
    // follow. A ClingYaw of 0 and a distance of 0.4 move a clinging clip by -0.4 in z.
    for (SAnimClipContribution& clip : clips) {
        const auto align = step.File.BakedClips[clip.Clip].Params.AlignOffset;
        if (align == SPlugAnimClipParams::Cling)
            clip.RootOffset.Trans -= GmVec3{ std::sin(cling), 0, std::cos(cling) } * EdClingOffsetDist;
        if (align == SPlugAnimClipParams::Water) clip.RootOffset.Trans.y += EdWaterOffset;
    }
}

// Returns how much the character can look around: 1, or less while an attractor determines its pose.
float CSceneMgrAnim::ApplyBaseLayerAndGetLookFactor(SAnimStepContext& step, SAnimLayer& layer, SAnimFootFlags* flags)
{
    layer.Update(step);
    SAnimClipList clips;
    layer.CollectClips(&clips);
    MoveClipsAtWallOrWater(step, clips);
    *flags = GetFootFlags(step, clips);

    AnimClearPose(m_Sum, step.Skel.GetJointCount());
    SAnimTransformSum root;
    float lookFactor = 1;
    // Attractors add to the same sums as the clips, so a transition between the two blends
    // smoothly. An attractor with a weight of 0.3 leaves a look factor of 0.7.
    layer.ForEachActiveState([&](const SPlugAnimStateBase& state, SAnimNodeState& node, float weight) {
        if (!state.Node || !std::holds_alternative<CPlugAnimNodeProceduralAttractor>(*state.Node)) return;
        AnimApplyProceduralAttractor(step, node, weight, m_Sum, root, m_Pose);
        lookFactor -= weight;
    });
    BlendClips(step, clips, m_Sum, &root);
    MakePoseFromSum(step.Skel);
    // If nothing contributed, the root offset of the previous step stays. Otherwise the new yaw
    // goes into the context too, for the aiming and the layers that follow.
    if (root.Weight >= kMinAnimWeight) {
        root.Normalize();
        step.Motion.RootOffset = root.Sum;
        step.FacingYaw = GetAnimYaw(root.Sum.Rot);
    }
    return lookFactor;
}

void CSceneMgrAnim::ApplyLayer(const SAnimStepContext& step, SAnimLayer& layer)
{
    layer.Update(step);
    SAnimClipList clips;
    layer.CollectClips(&clips);
    // Upper layers must not turn or shift the body, which the base layer has placed.
    for (SAnimClipContribution& clip : clips) clip.RootOffset = {};
    AnimClearPose(m_Sum, step.Skel.GetJointCount());
    // Without enough weight, m_Pose stays as the layers below made it.
    if (!BlendClips(step, clips, m_Sum, nullptr)) return;
    const auto apply = layer.Graph->Blending == SPlugAnimGraph::Additive ? AnimApplyAdditive : AnimApplyOverride;
    // The sum is passed on without normalizing, together with its total weight, so a layer that is
    // fading in has a smaller effect.
    apply(m_Pose, m_Sum, clips.GetWeight());
}

bool CSceneMgrAnim::BlendClips(const SAnimStepContext& step, const SAnimClipList& clips, SAnimPose& pose,
                               SAnimTransformSum* root)
{
    // Returns false if the clips weigh almost nothing, and then adds nothing to either sum.
    if (clips.GetWeight() < 0.01f) return false;
    for (const auto& [index, time, weight, ofClip] : clips) {
        const SPlugAnimBakedClip& clip = step.File.BakedClips[index];
        const SAnimLevelBinding* const level = step.Binding.FindLevel(clip.JointGroup, step.Level);
        // Added before the check below, so a clip turns and shifts the character even if it has no
        // usable tracks at this level.
        if (root) root->Add(ofClip, weight);
        // A clip with fewer joints than the binding expects is skipped, as the track indices could
        // lie outside it.
        if (!level || clip.GetJointCount() < level->GroupTrackCount) continue;
        // The buffer grows and never shrinks, so it may hold more samples than this clip fills.
        // The loop below therefore counts the joints of the level.
        m_Samples.resize(std::max(m_Samples.size(), level->Tracks.size()));
        clip.SampleJoints(time, level->Tracks, m_Samples, &step.Stats.cClipJointExtraction);
        ++step.Stats.cClipExtraction;
        for (size_t i = 0; i < level->Joints.size(); ++i) {
            const u16 joint = level->Joints[i];
            // The offset goes to the root joint alone. The other joints are relative to their
            // parents and follow it.
            pose[joint].Add(joint == step.Binding.GetRootJoint() ? ofClip * m_Samples[i] : m_Samples[i], weight);
        }
    }
    return true;
}

// Turns m_Sum into m_Pose. Joints that nothing moves stay as they are in the skeleton at rest.
void CSceneMgrAnim::MakePoseFromSum(const CPlugSkel& skel)
{
    // Weights need not add up to 1 for each joint, since clips can cover different joint groups.
    AnimNormalizePose(m_Sum);
    m_Pose.resize(m_Sum.size());
    for (size_t i = 0; i < m_Sum.size(); ++i)
        m_Pose[i] = m_Sum[i].Weight < kMinAnimWeight ? skel.LocalJoints[i] : m_Sum[i].Sum;
}

void CSceneMgrAnim::WriteOutput(const SAnimStepContext& step, SAnimChar& character)
{
    GmTransQuat& root = m_Pose[step.Binding.GetRootJoint()];
    // Applied after the IK, which therefore works on the pose without this offset. It moves the
    // whole body, as the joints hang from the root.
    root = step.Inputs.PoseOffset * root;
    m_Places.resize(m_Pose.size());
    step.Skel.LocalsToGlobalIsos(m_Pose, m_Places);
    // The output may be shorter or longer than the skeleton. Joints without a place are dropped,
    // and surplus places are not written.
    std::copy_n(m_Places.begin(), std::min(m_Places.size(), character.Output.size()), character.Output.begin());
    if (character.SwingingBoneStates.empty()) return;
    // The simulation starts from the new animated pose and carries its own state over from the
    // last step. Its result goes to SwungPose, while Output keeps the pose without swinging.
    step.Skel.LocalsToGlobals(m_Pose, character.SwungPose);
    AnimPhysicalBonesStep(step.Skel, step.Inputs.Pos, step.Dt, character.SwungPose, character.SwingingBoneStates);
}
