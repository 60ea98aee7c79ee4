/*
 * Predicts flights through the air and finds the launch speed for a wanted target. WishMoveWorld
 * turns stick input into a direction, ComputeAirForces turns that and the current velocity into
 * accelerations, and SimulateTrajectory adds these and gravity up step by step. SolveLaunch runs
 * whole simulations without a map again and again, first to bracket the speed and then to narrow
 * it down. Nothing is kept between calls.
 */
#include "scene/characters/trajectory.h"

#include "plug/character/char_phy_model.h"
#include "scene/characters/solid_scenery.h"

#include <algorithm>

constexpr float kTiny = 0.00001f;

// Weighting each stick value with the cosine or sine of the stick's angle maps the square range to
// a circle. With walk and strafe both 1 the angle is 45 degrees, each part becomes 0.707 and the
// length is 1, not 1.41.
SWishMove WishMoveWorld(float yaw, float pitch, float walk, float strafe)
{
    if (walk == 0 && strafe == 0) return {};
    const float angle = std::atan2(strafe, walk);
    const float forward = std::cos(angle) * std::fabs(walk), side = std::sin(angle) * std::fabs(strafe);
    GmVec3 direction = GetLookDirection(yaw, pitch) * forward + GmVec3{ std::cos(yaw), 0, -std::sin(yaw) } * side;
    const float length = Length(direction);
    return direction.Normalize() ? SWishMove{ direction, length } : SWishMove{};
}

namespace {

struct SHorizontal {
    explicit SHorizontal(const GmVec3& velocity) : Direction{ velocity.x, 0, velocity.z }, Speed(Length(Direction))
    {
        if (!Direction.Normalize()) Direction = {}, Speed = 0;
    }
    // Direction must stay declared before Speed: members are initialized in this order, and Speed
    // is the length of Direction before it is normalized.
    GmVec3 Direction;
    float Speed;
};

} // namespace

SCharAirForces ComputeAirForces(const SCharPhyInput& input, const GmVec3& airControlVel, const CPlugCharPhyModel& model,
                                float scale, const GmVec3& velocity)
{
    const auto [wish, wishLength] = WishMoveWorld(input.Yaw, 0, input.Walk, input.Strafe);
    const SHorizontal move(velocity), airControl(airControlVel);
    const float kmh = move.Speed * float(kKmhPerMps);
    const float along = (airControlVel.x * wish.x + airControlVel.z * wish.z) * float(kKmhPerMps);

    float gain = 1;
    if (move.Speed > kTiny && wishLength > kTiny) {
        const float parallel = std::fabs(Dot(wish, move.Direction));
        // The curve counts fully along the line of movement and not at all across it. With a curve
        // value of 3, a scale of 1 and a wish 60 degrees off, the gain is (3 - 1) * 0.5 + 1 = 2,
        // so 40 km/h of air control is looked up below as 20.
        gain = ((EvaluateCurve(model.AirControlInHDirCoefFromHVel, kmh) - 1) * parallel + 1) * scale;
    }
    GmVec3 control;
    if (wishLength > kTiny && std::fabs(gain) >= kTiny)
        control = wish * EvaluateCurve(model.AirControlAccelFromAirControlSpeed, along / gain) * wishLength;
    // Takes away a share of the control that would speed the character up in its direction of
    // flight. Steering sideways and braking keep their full strength.
    if (const float front = Dot(control, move.Direction); front > 0)
        control -= move.Direction * (front * EvaluateCurve(model.AirControlRemoveFrontAccelCoefFromSpeed, kmh));

    const float controlFriction =
        EvaluateCurve(model.AirControlFrictionFromAirControlSpeed, airControl.Speed * float(kKmhPerMps)) *
        airControl.Speed;
    GmVec3 friction = -airControl.Direction * controlFriction;
    // While the stick is held, friction acts only across the wished direction, so it does not work
    // against the control.
    if (wishLength > kTiny) friction -= wish * Dot(wish, friction);
    control += friction;

    const float fallSpeed = std::fabs(velocity.y), up = velocity.y > 0 ? 1.f : velocity.y < 0 ? -1.f : 0.f;
    const float slowH = -model.FallFrictionCoefH * EvaluateCurve(model.FallFrictionFromSpeed, kmh) * move.Speed;
    const float slowV = -model.FallFrictionCoefV *
                        EvaluateCurve(model.FallFrictionFromSpeed, fallSpeed * float(kKmhPerMps)) * fallSpeed;
    return { control, control + move.Direction * slowH + GmVec3{ 0, up, 0 } * slowV };
}

SCharTrajectory SimulateTrajectory(const CPlugCharPhyModel& model, const SCharPhyState& start, u32 durationMs,
                                   u32 stepMs, const CHmsCollZone* zone, const GmVec3* stopPlaneNormal)
{
    constexpr u32 kFreeMs = 100; // no force acts in this first part of the flight
    stepMs = std::max(stepMs, 1u);
    const float dt = float(stepMs) * 0.001f;
    const u32 stepCount = durationMs / stepMs;
    const bool stopsAtTop = stopPlaneNormal && SquaredLength(*stopPlaneNormal) < 1e-10f;

    SCharTrajectory way;
    way.Positions.push_back(start.Pos);
    way.Velocities.push_back(start.WorldVel);
    GmVec3 position = start.Pos, velocity = start.WorldVel;
    u32 step = 0;
    for (; step < stepCount; ++step) {
        // With steps of 30 ms, steps 0 to 3 are free, because step 3 starts at 90 ms. Forces begin
        // with step 4.
        if (step * stepMs >= kFreeMs) {
            const GmVec3 forces = ComputeAirForces({}, start.AirControlVel, model, 1, velocity).TotalWithoutGravity;
            velocity += (forces + GmVec3{ 0, -model.FallGravity, 0 }) * dt;
        }
        const GmVec3 move = velocity * dt;
        if (stopsAtTop && move.y < 0) break;
        if (stopPlaneNormal && !stopsAtTop) {
            // This `way` is the offset from the start and hides the trajectory of the same name. A
            // negative product means that the step changes sides of the plane. The first step
            // cannot end the flight, since its offset is zero.
            const GmVec3 way = position - start.Pos;
            if (Dot(*stopPlaneNormal, way + move) * Dot(*stopPlaneNormal, way) < 0) break;
        }
        if (zone && zone->FindFirstContact(kSolidScenery, { position, move })) break;
        position += move;
        way.Positions.push_back(position);
        way.Velocities.push_back(velocity);
    }
    // A step that ends the flight is neither stored nor counted, so the time belongs to the last
    // stored position.
    way.Seconds = float(stepMs * step) * 0.001f;
    return way;
}

SCharLaunch SolveLaunch(const CPlugCharPhyModel& model, const GmVec3& target, float steepness, u32 stepMs)
{
    constexpr u32 kFlightMs = 10000, kMaxDoublings = 24;
    constexpr GmVec3 kUp = { 0, 1, 0 };
    // Unless a flight is vertical, its simulation ends where the character falls back to the straight line from the
    // start to `target`. So the flight must first rise above this line, and `steepness` must not be 0.
    steepness = steepness >= 0.01f ? steepness : 0.01f;

    GmVec3 way = target, launch = kUp, stopPlaneNormal;
    float distance = Length(target);
    bool isVertical = true;
    if (distance <= kTiny || !way.Normalize())
        way = kUp, distance = 1;
    else {
        launch = way + (kUp - way) * steepness;
        isVertical = !launch.Normalize() || (std::fabs(launch.x) < kTiny && std::fabs(launch.z) < kTiny);
        // This is the part of the up direction that is perpendicular to `way`. For a way of (0.6,
        // 0.8, 0) it is (-0.48, 0.36, 0), whose dot product with the way is 0.
        if (!isVertical)
            stopPlaneNormal = { -way.x * way.y, way.x * way.x + way.z * way.z, -way.y * way.z };
        else {
            launch = kUp;
            // A target below cannot be reached by a vertical launch, so a hop of height 1 takes
            // its place.
            if (way.y < 0) way = kUp, distance = 1;
        }
    }

    float seconds = 0;
    const auto getProgress = [&](float speed) {
        SCharPhyState start;
        start.WorldVel = launch * speed;
        const SCharTrajectory flight = SimulateTrajectory(model, start, kFlightMs, stepMs, nullptr, &stopPlaneNormal);
        seconds = flight.Seconds;
        return Dot(flight.Positions.back(), way);
    };
    float low = 1, high = 2;
    // Doubles the range until its upper end flies too far: if 8 falls short and 16 does not, the
    // search goes on between them. The negated comparison also treats NaN as too short, so the
    // limit ends that case too.
    for (u32 i = 0; !(getProgress(high) > distance); ++i) {
        if (i == kMaxDoublings) return {};
        low *= 2;
        high *= 2;
    }
    float speed;
    while (true) {
        speed = (low + high) / 2;
        const float progress = getProgress(speed);
        // The comparisons with `low` and `high` are needed at high speeds, where neighbouring
        // floats lie further apart than kTiny and the range cannot shrink below it.
        if (std::fabs(progress - distance) < 0.5f || high - low < kTiny || speed == low || speed == high) break;
        (progress > distance ? high : low) = speed;
    }
    // Steep vertical launches get extra speed: a steepness of 0.7 doubles it, and 1 gives 3.5
    // times as much.
    if (isVertical && steepness > 0.5f) speed *= (steepness - 0.5f) * 5 + 1;
    return { launch * speed, seconds };
}
