/*
 * Bends the limbs of a blended pose so that feet meet the ground and limbs push against a wall.
 * Both steps measure where the end of a limb is in the pose, shift that place, and let AnimReach
 * bend the two bones that lead to it. The ground comes from rays into a collision zone, or from
 * the character's inputs if there is no zone. What must last from one update to the next, such as
 * smoothed foot targets and running pushes, is kept in step.Motion, while the pose is changed in
 * place.
 */
#include "scene/characters/animation/limbs.h"

#include "plug/anim/two_bone_ik.h"
#include "scene/characters/solid_scenery.h"

#include <algorithm>

// The skeleton must have a Setup, which is not tested here but by the callers. Joints are local,
// so the solver also needs the global transform of the joint above the limb to compare the limb
// with `target`.
void AnimReach(const SAnimStepContext& step, const SPlugSkelIkChain& chain, const GmTransQuat& target, bool align,
               std::span<GmTransQuat> pose)
{
    const std::vector<float>& lengths = step.Skel.Setup->BoneLengths;
    ApplyTwoBoneIK({ .BoneLengths = { lengths[chain.MidJoint], lengths[chain.EndJoint] },
                     .Parent = step.Skel.GetChainGlobals(pose, chain.EndJoint, chain.RootJoint).ParentOfStart,
                     .Root = pose[chain.RootJoint],
                     .Middle = pose[chain.MidJoint],
                     .End = pose[chain.EndJoint] },
                   target, align);
    ++step.Stats.cIK2;
}

namespace {

// Looks for the ground below the feet of one character.
class CFootRays {
public:
    CFootRays(const SAnimStepContext& step, const CHmsCollZone& zone, SAnimCharDebug* debug)
        : m_Step(step), m_Config(step.Skel.Setup->FootIKConfig), m_Zone(zone), m_Debug(debug)
    {
    }

    std::optional<SAnimFootTarget> FindGround(const SPlugSkelFoot& foot, const GmTransQuat& place)
    {
        // With fewer than two casts, one ray through the middle of the sole decides. The move is
        // then the height of the ground above the character's position, not above the foot: ground
        // at 2.3 below a character at 2.0 gives 0.3, however high the clip holds the foot.
        if (m_Config.cCastPerFoot < 2) {
            const SHit hit = Cast(place, (foot.HeelPoint + foot.ToePoint) * 0.5f);
            if (!hit.IsHit) return {};
            return SAnimFootTarget{ { 0, hit.Point.y - m_Step.Inputs.Pos.y, 0 }, hit.Normal };
        }
        const SHit heel = Cast(place, foot.HeelPoint), toe = Cast(place, foot.ToePoint);
        if (!heel.IsHit && !toe.IsHit) return {};
        // One point gives no slope, so the foot follows the ray that hit, and the normal keeps its
        // default.
        if (!heel.IsHit || !toe.IsHit) return SAnimFootTarget{ Raise(heel.IsHit ? heel : toe) };
        return GetBetween(heel, toe);
    }

    bool HasGround(const SPlugSkelFoot& foot, const GmTransQuat& place)
    {
        return Cast(place, (foot.HeelPoint + foot.ToePoint) * 0.5f).IsHit;
    }

private:
    static constexpr GmVec3 kUp = { 0, 1, 0 };
    struct SHit {
        bool IsHit;
        GmVec3 Point, Normal;
        GmVec3 Move; // from the start of the ray to Point
    };

    SHit Cast(const GmTransQuat& place, const GmVec3& footPoint)
    {
        // The pose already contains the character's yaw in its root joint, so adding the position
        // is enough to get from the pose to the world.
        const GmVec3 point = (place * GmTransQuat{ {}, footPoint }).Trans + m_Step.Inputs.Pos;
        // The ray starts above the foot so that it also finds ground that the foot has sunk into.
        // With a start offset of 0.5 and a length of 0.8, it covers 0.5 above the foot point to
        // 0.3 below.
        const SGmRay ray = { point + kUp * m_Config.FootIkRayStartOffetY, { 0, -m_Config.FootIKRayLen, 0 } };
        const SHmsCollHit found = m_Zone.FindFirstContact(kSolidScenery, ray);
        // Time is a fraction of the ray's displacement, not seconds.
        const GmVec3 move = ray.Displacement * found.Time;
        ++m_Step.Stats.cRayCast;
        if (m_Debug)
            m_Debug->FootRays.push_back({ point, ray.Origin, ray.Displacement, bool(found), ray.Origin + move });
        return { bool(found), ray.Origin + move, found.Normal, move };
    }

    // Turns the way along the ray into the move of the foot point, by taking back the start
    // offset. With an offset of 0.5, a radius of 0.1 and a hit 0.3 below the start, the foot rises
    // by 0.1.
    GmVec3 Raise(const SHit& hit) const
    {
        return hit.Move + kUp * (m_Config.FootIkRayStartOffetY - m_Config.FootIKRayRadius);
    }

    SAnimFootTarget GetBetween(const SHit& heel, const SHit& toe) const
    {
        GmVec3 way = toe.Point - heel.Point;
        way.Normalize();
        // `way` has length 1, so its y is the sine of the slope from heel to toe. If that is too
        // steep, as on the edge of a step, the foot stays level and follows the point that has to
        // rise more, so that the other one does not sink in.
        if (std::fabs(way.y) > m_Config.SlopeSin) return { Raise(heel.Move.y > toe.Move.y ? heel : toe), kUp };
        // Normals that lean too far count as straight up. The limit is applied to both hits and
        // again to the result, so the foot never tilts beyond it.
        const auto limit = [&](const GmVec3& normal) { return normal.y < m_Config.SlopeCos ? kUp : normal; };
        const GmVec3 mean = (limit(heel.Normal) + limit(toe.Normal)) * 0.5f;
        return { (Raise(heel) + Raise(toe)) * 0.5f, limit(GmMat3().SetFromDirUp(way, mean).GetAxisY()) };
    }

    const SAnimStepContext& m_Step;
    const SPlugSkelFootIKConfig& m_Config;
    const CHmsCollZone& m_Zone;
    SAnimCharDebug* const m_Debug;
};

struct SFootGround {
    SAnimFootTarget Feet[SAnimCharInputs::kMaxFeet];
    float FootCenteringCoef = 0;
};

SFootGround FindGround(const SAnimStepContext& step, const CHmsCollZone* zone, SAnimFootFlags flags,
                       SAnimCharDebug* debug, std::span<const GmTransQuat> places)
{
    // The default targets mean that a foot is left to the clips. They remain for feet without
    // ground, and for all feet if neither flag is set.
    SFootGround ground;
    if (!zone) {
        std::ranges::copy(step.Inputs.FootTargetsWithoutZone, ground.Feet);
        ground.FootCenteringCoef = step.Inputs.FootCenteringWithoutZone;
        return ground;
    }
    CFootRays rays(step, *zone, debug);
    for (size_t i = 0; i < places.size(); ++i) {
        const SPlugSkelFoot& foot = step.Skel.Setup->Feet[i];
        bool isOverGround = true;
        if (flags.PutsFeetOnGround) {
            const std::optional<SAnimFootTarget> target = rays.FindGround(foot, places[i]);
            isOverGround = target.has_value();
            ground.Feet[i] = target.value_or(SAnimFootTarget());
        } else if (flags.CentersFeetInAir)
            isOverGround = rays.HasGround(foot, places[i]);
        // One foot without ground is enough to center all feet.
        if (!isOverGround) ground.FootCenteringCoef = 1;
    }
    return ground;
}

// Returns the move that brings a foot below the body, as far as FootCenteringCoef tells. While the character walks, the
// foot is not moved along the direction of walking, so that the steps remain.
GmVec3 GetCentering(const SAnimCharMotion& motion, const GmVec3& foot)
{
    // With a coefficient of 0.5, a foot at x 0.2 and z 0.4 moves by -0.1 and -0.2. If the
    // character walks along z, the z part is removed and only -0.1 in x remains.
    GmVec3 move = GmVec3{ foot.x, 0, foot.z } * -motion.FootCenteringCoef;
    const GmVec3 ahead = { std::sin(motion.MoveYaw), 0, std::cos(motion.MoveYaw) };
    if (motion.Speed > 1) move -= ahead * Dot(move, ahead);
    return move;
}

} // namespace

void AnimFootGroundIK(const SAnimStepContext& step, const CHmsCollZone* zone, SAnimFootFlags flags,
                      SAnimCharDebug* debug, std::span<GmTransQuat> pose)
{
    const CPlugSkelSetup* const setup = step.Skel.Setup.Get();
    if (!setup || !setup->FootIKEnabled) return;
    const SPlugSkelFootIKConfig& config = setup->FootIKConfig;
    SAnimCharMotion& motion = step.Motion;

    const size_t footCount = std::min<size_t>(setup->Feet.size(), SAnimCharInputs::kMaxFeet);
    GmTransQuat placesOfAll[SAnimCharInputs::kMaxFeet];
    const std::span places(placesOfAll, footCount);
    // Measured before the hips move below, so that the feet keep their places while the body rises
    // or sinks.
    for (size_t i = 0; i < footCount; ++i)
        places[i] = step.Skel.GetJointGlobal(pose, setup->IkChains[setup->Feet[i].Chain].EndJoint);

    // An end distance of 0 or less means no limit. Beyond the limit no rays are cast, and the
    // targets return smoothly to their defaults instead of jumping.
    const bool isNear = config.FootIKEndLodZ <= 0 || step.Inputs.CameraDistance < config.FootIKEndLodZ;
    const SFootGround ground = isNear ? FindGround(step, zone, flags, debug, places) : SFootGround();
    ConvergeReal(&motion.FootCenteringCoef, std::min(ground.FootCenteringCoef, config.FootIKCenteringCoefMax),
                 { .Speed = config.FootIKCenteringCoefConvSpeed }, step.Dt);
    for (size_t i = 0; i < footCount; ++i) {
        const SAnimConvergence convergence = { .Speed = config.FootIKTargetConvSpeed };
        ConvergeVec3(&motion.SmoothedFootTargets[i].FootMove, ground.Feet[i].FootMove, convergence, step.Dt);
        ConvergeDirection(&motion.SmoothedFootTargets[i].Normal, ground.Feet[i].Normal, convergence, step.Dt);
    }

    // Centering lifts the hips and HipsLowering sinks them: 0.1 * 0.5 - 0.1 * 0.3 gives 0.02.
    const float raise = config.FootIKCenteringHipsElevation * motion.FootCenteringCoef - motion.HipsLowering * 0.3f;
    if (setup->RootJoint < pose.size()) pose[setup->RootJoint].Trans.y += raise;
    for (size_t i = 0; i < footCount; ++i) {
        auto [offset, normal] = motion.SmoothedFootTargets[i];
        if (motion.FootCenteringCoef > 1e-5f) offset += GetCentering(motion, places[i].Trans);
        // Saves the IK for a foot that would move less than 1 cm and tilt by less than about 8
        // degrees. The hips must be still as well, because they carry the legs along and the feet
        // have to be put back.
        if (SquaredLength(offset) < 0.0001f && normal.y > 0.99f && std::fabs(raise) < 0.001f) continue;
        const GmQuat tilt = GmQuat().SetFromTwoVectors({ 0, 1, 0 }, normal);
        AnimReach(step, setup->IkChains[setup->Feet[i].Chain], { tilt * places[i].Rot, places[i].Trans + offset }, true,
                  pose);
    }
}

float AnimPushProfile(u32 time, u32 duration, u32 start, u32 riseDuration)
{
    // Before `start` the unsigned difference wraps to a huge number, which normally exceeds
    // `duration` and gives 0.
    const u32 age = time - start;
    if (duration == 0 || age > duration) return 0;
    // With a duration of 500 and a rise of 30, the peak is at 0.06. The ages 15 and 265 both give
    // SmoothStep(0.5), one on the way up and one on the way down. A rise of 0 starts at full
    // strength without dividing by zero.
    const float peak = std::min(float(riseDuration) / float(duration), 0.5f), x = float(age) / float(duration);
    return SmoothStep(x < peak ? x / peak : 1 - (x - peak) / (1 - peak));
}

void AnimWallPush(const SAnimStepContext& step, const SAnimWallPushSettings& settings, u32 time,
                  std::span<GmTransQuat> pose)
{
    const CPlugSkelSetup* const setup = step.Skel.Setup.Get();
    if (!setup) return;
    SAnimCharMotion& motion = step.Motion;
    const u32 start = step.Inputs.WallPushTime;
    const size_t footCount = std::min<size_t>(setup->Feet.size(), SAnimCharInputs::kMaxFeet);
    const auto getChain = [&](size_t i) -> const SPlugSkelIkChain& { return setup->IkChains[setup->Feet[i].Chain]; };
    // A push is recognized by its new start time, so an input that stays the same for many updates
    // starts it once.
    if (start != SAnimCharInputs::kNoTime && start != motion.LastWallPush) {
        const float yaw = step.Inputs.WallNormalYaw;
        const GmVec3 normal = { std::sin(yaw), 0, std::cos(yaw) };
        for (size_t i = 0; i < footCount; ++i) { // only limbs on the side of the wall push against it
            // The skeleton at rest decides the side, so the current swing of a limb does not
            // matter. For a normal along +z, limbs with a negative z push.
            const GmTransQuat limb = motion.RootOffset * step.Skel.RefGlobalTransQuats[getChain(i).RootJoint];
            if (Dot(limb.Trans, normal) < 0) motion.WallPushes[i] = { start, yaw };
        }
    }
    motion.LastWallPush = start;
    for (size_t i = 0; i < footCount; ++i) {
        const auto& [pushStart, yaw] = motion.WallPushes[i];
        // Each limb keeps its own start and yaw, so a push runs to its end even after the input
        // has changed.
        if (pushStart == SAnimCharInputs::kNoTime || time - pushStart > settings.Duration) continue;
        const float strength = AnimPushProfile(time, settings.Duration, pushStart, settings.RiseDuration);
        // Taken from the current pose, so the push adds to what the clips and earlier IK did. The
        // rotation stays, which keeps the foot turned as it was.
        GmTransQuat target = step.Skel.GetJointGlobal(pose, getChain(i).EndJoint);
        target.Trans += GmVec3{ -settings.FootMoveToWall * std::sin(yaw), settings.FootMoveUp,
                                -settings.FootMoveToWall * std::cos(yaw) } *
                        strength;
        AnimReach(step, getChain(i), target, true, pose);
    }
}
