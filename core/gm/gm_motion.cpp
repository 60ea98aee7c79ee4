/*
 * Advances values and poses by one step: approaches a target at a limited rate, places a planar
 * pose under a parent, and blends lists of poses through the shared Blend.
 */
#include "core/gm/gm_motion.h"

#include "core/gm/gm_2d.h"

#include <algorithm>

void GmApproach(float* value, float target, float rate, float dt)
{
    // Must not be negative, or the value moves away from the target.
    const float step = rate * dt;
    *value = target > *value ? std::min(*value + step, target) : std::max(*value - step, target);
}

void GmApproachProportional(float* value, float target, const GmApproachParams& rising, const GmApproachParams& falling,
                            float dt)
{
    const float distance = target - *value;
    const auto& [gain, minRate, maxRate] = distance < 0 ? falling : rising;
    const float rate = std::fabs(distance) * gain;
    // The minimum is tested first and wins if it exceeds the maximum. With Gain 2, a distance of 3
    // gives 6, which a MaxRate of 4 cuts to 4.
    GmApproach(value, target, rate < minRate ? minRate : std::min(rate, maxRate), dt);
}

void GmPlanarPoseIntegrate(GmPlanarPose* pose, const GmPlanarPose& parent)
{
    // Only x and z turn; the height just gets the parent's added.
    const GmVec2 turned = GmVec2{ pose->Pos.x, pose->Pos.z }.MultMat2(GmMat2().SetRotation(parent.Heading));
    pose->Pos = GmVec3{ turned.x, pose->Pos.y, turned.y } + parent.Pos;
    pose->Heading += parent.Heading;
}

static GmTransQuat Blend(const GmTransQuat& a, const GmTransQuat& b, float x)
{
    const GmQuat &p = a.Rot, &q = b.Rot;
    // q and -q are the same rotation, so b's sign is flipped when the dot product is not positive.
    // The blend then takes the shorter way, and two unit quaternions cannot cancel out.
    const bool isShorter = p.w * q.w + p.x * q.x + p.y * q.y + p.z * q.z > 0;
    const float ofA = 1 - x, ofB = isShorter ? x : -x;
    const GmQuat sum = { ofA * p.w + ofB * q.w, ofA * p.x + ofB * q.x, ofA * p.y + ofB * q.y, ofA * p.z + ofB * q.z };
    return { GmQuat(sum).Normalize(), a.Trans * ofA + b.Trans * x };
}

void GmTransQuatBlendArrays(std::span<const GmTransQuat> a, std::span<const GmTransQuat> b, float weightOfB,
                            std::span<GmTransQuat> blended)
{
    // The output's length sets the count, so `a` and `b` must be at least as long.
    for (size_t i = 0; i < blended.size(); ++i) blended[i] = Blend(a[i], b[i], weightOfB);
}

void GmTransQuatBlendIndexed(std::span<const GmTransQuat> a, std::span<const GmTransQuat> b,
                             std::span<const u16> indices, float weightOfB, std::span<GmTransQuat> blendedWithoutGaps)
{
    // Indices 4 and 7 fill elements 0 and 1.
    for (size_t i = 0; i < indices.size(); ++i) blendedWithoutGaps[i] = Blend(a[indices[i]], b[indices[i]], weightOfB);
}
