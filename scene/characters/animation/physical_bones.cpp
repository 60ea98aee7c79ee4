/*
 * Simulates bones that swing after a character, each with a turn and an angular velocity driven by
 * damping, by the movement of its joint and by gravity. AnimPhysicalBonesInit sets the states to
 * rest in a pose; each step then moves them on, writes their turns into the pose and finally
 * places the carried children. State i belongs to swinging bone i of the skeleton's setup, so both
 * functions need the states in that order.
 */
#include "scene/characters/animation/physical_bones.h"

#include "core/gm/gm_real.h"

#include <algorithm>

GmQuat QuatIntegrate(const GmVec3& angularVel, const GmQuat& turn, float dt)
{
    // The rate of change of a quaternion is half of this product, hence dt / 2 below. Adding it
    // leaves the unit length, so the result is normalised.
    const GmQuat change = GmQuat{ 0, angularVel.x, angularVel.y, angularVel.z } * turn;
    const float k = dt / 2;
    return GmQuat{ turn.w + change.w * k, turn.x + change.x * k, turn.y + change.y * k, turn.z + change.z * k }
        .Normalize();
}

static SAnimSwingingBoneState GetRestState(const GmVec3& pos, const GmTransQuat& joint)
{
    // The position includes that of the character, so walking swings a bone as much as a movement
    // of the joint does.
    return { joint.Rot, pos + joint.Trans, {} };
}

void AnimPhysicalBonesInit(const CPlugSkel& skel, const GmVec3& pos, std::span<const GmTransQuat> pose,
                           std::span<SAnimSwingingBoneState> states)
{
    for (size_t i = 0; i < states.size(); ++i)
        if (const u16 joint = skel.Setup->SwingingBones[i].Joint; joint < pose.size())
            states[i] = GetRestState(pos, pose[joint]);
}

static void Swing(const SPlugSkelSwingParams& params, const GmVec3& target, float dt, SAnimSwingingBoneState& state)
{
    constexpr float kMaxStep = 0.02f; // in longer steps, a bone could swing further and further
    constexpr GmVec3 kGravity = { 0, -10, 0 };
    // A dt of 0.05 gives ceil(2.5) = 3 steps of about 0.0167. A dt above 1 counts as 1, but the
    // whole move is still spread over the steps.
    const u32 count = u32(std::ceil(ClampReal(dt, 0, 1) / kMaxStep));
    const float step = std::min(dt, 1.f) / float(std::max(count, 1u));
    const GmVec3 move = (target - state.Pos) / float(std::max(count, 1u));
    for (u32 i = 0; i < count; ++i) {
        const GmVec3 bone = GmVec3{ 0, 0, 1 }.RotateByQuat(state.Rot);
        // The bone lags behind: if it points along z and the joint moves along x, the second term
        // turns it towards -x. The third term turns it down, and is 0 while the bone is vertical.
        const GmVec3 accel = state.AngularVel * -params.Damping - Cross(bone, move) * params.Inertia +
                             Cross(bone, kGravity) * params.Gravity;
        // The new velocity is used for the turn right away, which keeps a swing steadier than the
        // old one would.
        state.AngularVel += accel * (step * params.AccelFactor);
        state.Rot = QuatIntegrate(state.AngularVel, state.Rot, step);
    }
    state.Pos = target;
}

void AnimPhysicalBonesStep(const CPlugSkel& skel, const GmVec3& pos, float dt, std::span<GmTransQuat> pose,
                           std::span<SAnimSwingingBoneState> states)
{
    if (dt < 1e-5f) return;
    const CPlugSkelSetup& setup = *skel.Setup;
    const std::span bones = std::span(setup.SwingingBones).first(std::min(setup.SwingingBones.size(), states.size()));
    for (size_t i = 0; i < bones.size(); ++i) {
        const u16 joint = bones[i].Joint;
        if (joint >= pose.size() || bones[i].Params >= setup.SwingParams.size()) continue;
        SAnimSwingingBoneState& state = states[i];
        const SAnimSwingingBoneState rest = GetRestState(pos, pose[joint]);
        Swing(setup.SwingParams[bones[i].Params], rest.Pos, dt, state);
        // A NaN would stay in the state for good, so the bone starts again from rest.
        if (!IsRealValid(SquaredLength(state.AngularVel)) || !IsRealValid(SquaredLength(state.Pos))) state = rest;
        pose[joint].Rot = state.Rot;
    }
    // Runs once all swinging joints have their new turns. The child gets its place from the
    // skeleton's local joint, which replaces what the animation gave it.
    for (const SPlugSkelSwingingBone& bone : bones)
        if (bone.Joint < pose.size() && bone.CarriedChild < pose.size())
            pose[bone.CarriedChild] = pose[bone.Joint] * skel.LocalJoints[bone.CarriedChild];
}
