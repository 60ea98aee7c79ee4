/*
 * Checks the inputs of a character and turns them into the motion values that its animations
 * follow. Reset takes the values straight from one set of inputs; afterwards UpdateFromInputs
 * derives speed and direction in each step, and UpdateAim lets the aim, look and hip values
 * converge. The previous position, the unfiltered yaw and the times of reversals carry over, so
 * each step builds on the one before.
 */
#include "core/gm/gm_real.h"
#include "scene/characters/animation/anim_char.h"

bool SAnimCharInputs::IsFinite() const
{
    // A NaN or an infinity in one component carries through to the sum, so one test covers several
    // components. A finite component of 1e20 also makes its square infinite in a float.
    const float sums[] = { SquaredLength(Pos),
                           SquaredLength(LinearVel),
                           SquaredLength(MoveInput),
                           SquaredLength(AttractorDir),
                           SquaredLength(PoseOffset.Trans),
                           PoseOffset.Rot.w + PoseOffset.Rot.x,
                           PoseOffset.Rot.y + PoseOffset.Rot.z };
    for (const float sum : sums)
        if (!IsRealValid(sum)) return false;
    for (const float angle : { AimPitch, AimYaw, ClingYaw, LowerJaw, HipsLowering, WallNormalYaw, ForcedClipYaw })
        if (!IsRealValid(angle)) return false;
    return true;
}

// The yaw is 0 along z and grows towards x. A slow velocity has no dependable direction, so the
// caller's fallback is returned instead.
static float GetYaw(const GmVec3& velocity, float leastSpeed, float otherwise)
{
    return Length({ velocity.x, 0, velocity.z }) > leastSpeed ? std::atan2(velocity.x, velocity.z) : otherwise;
}

void SAnimCharMotion::Reset(const SAnimCharInputs& inputs)
{
    *this = {};
    Speed = Length(inputs.LinearVel);
    MoveYaw = UnfilteredYaw = Speed > 0.1f ? std::atan2(inputs.LinearVel.x, inputs.LinearVel.z) : 0;
    AimYaw = inputs.AimYaw;
    AimPitch = inputs.AimPitch;
    RootOffset.Rot.SetRotY(inputs.AimYaw);
    // Without this, a velocity taken from positions would start with a jump from the origin.
    PrevPos = inputs.Pos;
    HipsLowering = inputs.HipsLowering;
}

void SAnimCharMotion::UpdateFromInputs(const SAnimCharInputs& inputs, u32 time, const SSettings& settings, float dt)
{
    constexpr u32 kInputDelay = 200;
    const float magnitude = Length({ inputs.MoveInput.x, 0, inputs.MoveInput.z });
    // A short pause does not count as a stop: if the last input came at 1000, InputMagnitude stays
    // until 1200 and becomes 0 from 1201 on. Magnitudes up to 0.5 count as no input.
    if (magnitude > 0.5f) {
        InputMagnitude = magnitude;
        LastInputTime = time;
    } else if (time - LastInputTime > kInputDelay)
        InputMagnitude = 0;

    GmVec3 velocity = inputs.LinearVel;
    // A tiny dt would blow up the quotient, so the given velocity serves then.
    if (settings.VelFromPos && dt > 1e-5f) velocity = (inputs.Pos - PrevPos) / dt;
    velocity.y = 0;
    // Stands before the early returns, so that the next step measures from here whatever the
    // settings are.
    PrevPos = inputs.Pos;
    if (settings.ForceZeroSpeed) {
        Speed = 0;
        return;
    }
    const float speed = Length(velocity);
    if (settings.ReversalFilterDuration == 0) {
        Speed = speed;
        MoveYaw = GetYaw(velocity, 0.1f, MoveYaw);
        return;
    }

    // If the character turns back twice within ReversalFilterDuration, the animations do not follow: MoveYaw stays, and
    // Speed falls.
    const auto isRecent = [&](u32 reversal) {
        return reversal != SAnimCharInputs::kNoTime && time - reversal <= settings.ReversalFilterDuration;
    };
    // The limit is 1 here, not 0.1, so slow shuffling keeps the old yaw and cannot count as a
    // reversal.
    const float yaw = GetYaw(velocity, 1, UnfilteredYaw);
    if (AngleDistance(UnfilteredYaw, yaw) > kPi / 2) {
        // With a duration of 500 and reversals at 1000 and 1300, the second one sets
        // ReversalTimes[1] to 1300, and MoveYaw then stays until 1800.
        if (isRecent(ReversalTimes[0]) && time - ReversalTimes[0] < settings.ReversalFilterDuration)
            ReversalTimes[1] = time;
        ReversalTimes[0] = time;
    }
    UnfilteredYaw = yaw;
    if (isRecent(ReversalTimes[1])) {
        Speed = std::max(Speed - 5 * dt, 0.f);
        return;
    }
    MoveYaw = yaw;
    Speed = speed;
}

void SAnimCharMotion::UpdateAim(const SAnimCharInputs& inputs, float dt)
{
    constexpr SAnimConvergence kAim = { .Speed = 18.849556f };
    const bool isAiming = inputs.IsAiming || inputs.IsLooking;
    // Aiming sets in fast and fades slowly, at 20 against 1.
    ConvergeReal(&AimingCoef, isAiming, { .Speed = isAiming ? 20.f : 1.f }, dt);
    if (inputs.IsAiming) LookShare = 0;
    ConvergeReal(&LookShare, inputs.IsLooking, { .Speed = inputs.IsLooking ? 2.f : 20.f }, dt);
    // Both factors are 1, so the hips move at a constant 5 per second, whatever the distance.
    ConvergeReal(&HipsLowering, inputs.HipsLowering, { .Speed = 5, .MinSpeedFactor = 1, .MaxSpeedFactor = 1 }, dt);
    ConvergeAngle(&AimYaw, inputs.AimYaw, kAim, dt);
    ConvergeReal(&AimPitch, inputs.AimPitch, kAim, dt);
    AimPitch = ClampReal(AimPitch, -kPi / 2, kPi / 2);
}
