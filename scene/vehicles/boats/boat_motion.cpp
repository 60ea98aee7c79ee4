/*
 * Simulates how a boat sails: its winds, tiller, pitch, roll, heel, speed and course.
 * UpdateWindsAndAverages derives the winds that the heel and the speed are computed from. Float
 * lays the boat on the waves, HeelAndLuff tilts and turns it by its sails, and Sail changes its
 * speed and moves it. They share state: the pitch from Float and the heel from HeelAndLuff enter
 * the target speed, and Float takes back the lift that HeelAndLuff added. Contacts are gathered by
 * Push and MoveAwayInNextStep, and take effect within Sail.
 */
#include "scene/vehicles/boats/boat_motion.h"

#include "scene/environment/sea/toy_sea.h"
#include "scene/vehicles/boats/angles.h"

#include <algorithm>

namespace {

// Direction 0 points along z, and growing angles turn towards negative x: Polar(2, pi / 2) is (-2,
// 0). DirectionOf is the inverse. The y of these vectors is the z of the world.
GmVec2 Polar(float length, float direction) { return { -length * std::sin(direction), length * std::cos(direction) }; }
float DirectionOf(GmVec2 v) { return std::atan2(-v.x, v.y); }
float Length(GmVec2 v) { return std::hypot(v.x, v.y); }

GmVec3 Level(GmVec3 axis)
{
    axis.y = 0;
    axis.Normalize();
    return axis;
}
// Rotates by a quaternion, which takes half the angle. The axis must have length 1.
GmVec3 Turned(GmVec3 v, const GmVec3& axis, float angle)
{
    const GmVec3 part = axis * std::sin(angle / 2);
    return v.RotateByQuat({ std::cos(angle / 2), part.x, part.y, part.z });
}
void SetAxes(GmIso4& boat, const GmVec3& side, const GmVec3& ahead)
{
    static_cast<GmMat3&>(boat).SetFromDirSide(ahead, side);
}
// Rounding can push a component of an axis slightly past 1, for which asin would return NaN.
float GetAngle(float height) { return std::asin(ClampReal(height, -1, 1)); }

} // namespace

// Computes how far the boat turns and moves in `dt`: from the start of its arc straight to the end, plus the way that
// the stream carries it.
CBoatMotion::STurn CBoatMotion::ComputeTurn(float dt, float speed, float radius, float heading, float streamDirection,
                                            float streamSpeed)
{
    // The chord is shorter than the arc and points halfway through the turn. For an arc of 2 at
    // radius 2, the yaw is 1 and the chord 2 * sin(0.5) / 0.5, about 1.92. Close to 0 the quotient
    // is taken as 1, which avoids 0 / 0.
    const float yaw = speed * dt / radius, half = yaw / 2;
    const float chord = speed * dt * (std::fabs(half) < 1e-3f ? 1 : std::sin(half) / half);
    return { yaw, Polar(chord, heading + half) + Polar(streamSpeed * dt, streamDirection) };
}

// The radius has the opposite sign of the tiller and is never 0, because ComputeTurn divides by
// it. With a RotationRadius of 4 and a tiller of 1, it is -(4 / 0.785 - 3.07), about -2.02. An
// almost centred tiller gives a radius so large that the course is practically straight.
float CBoatMotion::GetTurnRadius(const CBoatParam& param, float tiller)
{
    constexpr float kStraight = 60000, kLeast = 0.01f;
    const float turn = std::fabs(tiller) * kPi / 4;
    return -Side(tiller) * (turn > 1e-5f ? std::max(param.RotationRadius / turn - 3.07f, kLeast) : kStraight);
}

void CBoatMotion::UpdateWindsAndAverages(float dt)
{
    const GmVec2 velocity = Polar(Speed, Heading), stream = Polar(Weather.StreamSpeed, Weather.StreamDirection);
    // The wind vector points to where the wind comes from, so the boat's own velocity is added:
    // sailing at 3 straight into a wind of 5 gives an apparent wind of 8.
    const GmVec2 overWater = Polar(Weather.WindSpeed, Weather.WindDirection) + stream, apparent = overWater + velocity;
    TrueWindDirection = Wrap(DirectionOf(overWater));
    Wind = { Length(overWater), Wrap(TrueWindDirection - Heading), Length(apparent),
             Wrap(DirectionOf(apparent) - Heading) };

    constexpr float kInterval = 0.2f;
    m_UntilSample -= dt;
    if (m_UntilSample <= 0) {
        // The samples form a ring in which a new one replaces the oldest once the array is full.
        m_VelocitySamples[m_TakenSampleCount++ % m_VelocitySamples.size()] = velocity;
        m_UntilSample += kInterval;
        // After a long step, one sample is taken and the interval starts afresh, instead of
        // several samples following in the next steps.
        if (m_UntilSample <= 0) m_UntilSample = kInterval;
    }
    const size_t count = std::min<size_t>(m_TakenSampleCount, m_VelocitySamples.size());
    GmVec2 mean;
    for (size_t i = 0; i < count; ++i) mean = mean + m_VelocitySamples[i] * (1 / (float(count) + 0.1f));
    // Negative if the boat has on average moved against its present heading.
    AverageSpeed = Length(mean) * Side(Dot(mean, Polar(1, Heading)));
    AverageSpeedOverGround = Length(mean + stream);
    AverageCourseOverGround = WrapRealToRange(DirectionOf(mean + stream), 0, 2 * kPi);
}

// Moves the tiller towards the target by at most dt * TillerInertia: with 0.1 and 2, a tiller at 0
// gets to 0.2 on its way to 1.
void CBoatMotion::MoveTiller(const CBoatParam& param, float target, float dt)
{
    const float step = dt * param.TillerInertia;
    Tiller += ClampReal(target - Tiller, -step, step);
}

float CBoatMotion::Swing(float speed, float size) const
{
    constexpr float kPhase = 50;
    return float(std::sin((m_SwingTime + kPhase * GetSwingCoefFromWind()) * speed)) * size * GetSwingCoefFromWind();
}

// Measures the height of the sea, and tilts the boat like the waves. Without IsNewSeaPhysics, also moves the boat
// towards that height, unless Floating is 0.
void CBoatMotion::Float(const CBoatParam& param, SBoatHull& hull, CSceneToySea* sea, GmIso4& boat, float dt)
{
    m_SwingTime += dt * GetSwingCoefFromWind();
    // Takes back the lift from the last HeelAndLuff, which would otherwise add up from step to
    // step. Setting it to 0 ensures that it is taken back once.
    boat.Transl.y -= std::exchange(m_HeelLift, 0);
    if (sea) sea->UpdateHoulesTimeAlt(true);
    // SampleSea has to run first for all types of boat. It returns false without a sea, so the
    // block below can use the pointer.
    if (hull.SampleSea(sea, boat) && param.BoatType == CBoatParam::Trimaran) {
        // The leeward float lies half a width to the side, less when the boat heels. The sea there
        // is averaged over bow, middle and stern.
        const float out = (IsOnStarboardTack() ? 0.5f : -0.5f) * param.BoatWidth * std::cos(Heel);
        float height = -param.ExtraHullHeightDelta;
        for (const float z : { hull.Length / 2, 0.f, -hull.Length / 2 }) {
            const GmVec3 place = GmVec3{ out, 0, z }.MultIso4(boat);
            height += sea->GetHoules().GetAttitudeHeight({ place.x, place.z }) / 3;
        }
        hull.SeaHeight = std::max(hull.SeaHeight, height);
    }
    if (sea) sea->UpdateHoulesTimeAlt(false);

    if (!param.IsNewSeaPhysics && param.Floating != 0) {
        const float rise = hull.SeaHeight + param.WaterLineHeightDelta - boat.Transl.y;
        // Upwards the boat moves by at most Floating * dt, downwards it follows the sea at once.
        // With Floating 2 and dt 0.1, a rise of 0.5 becomes 0.2, but -0.5 is applied in full.
        boat.Transl.y += rise > 0 ? ClampReal(rise, -param.Floating * dt, param.Floating * dt) : rise;
    }

    const GmVec2 slopes = hull.GetSlopes();
    GmVec3 side = boat.GetAxisX(), ahead = boat.GetAxisZ();
    const float roll = GetAngle(side.y);
    m_Pitch = GetAngle(-ahead.y);
    if (param.PitchSpeed != 0) {
        const float target = std::atan(slopes.y) + Swing(param.PitchOscillationSpeed, param.PitchOscillation);
        // m_Pitch is positive with the bow down, whereas the slope is positive if the sea rises
        // ahead, hence the minus. PitchInertia is the share of the former rate that carries over.
        m_PitchRate = (-target - m_Pitch) * param.PitchSpeed + param.PitchInertia * m_PitchRate;
        ahead = Turned(ahead, Level(side), m_PitchRate * dt);
        m_Pitch += m_PitchRate * dt;
    }
    if (param.RollCoef != 0) {
        const float step = std::fabs(param.RollCoef) * dt;
        side = Turned(side, Level(ahead), ClampReal(std::atan(slopes.x) - roll, -step, step));
    }
    SetAxes(boat, side, ahead);
}

void CBoatMotion::HeelAndLuff(const CBoatParam& param, const SBoatRig& rig, bool hasSea, GmIso4& boat, float dt)
{
    const CBoatSailState* const sail = param.IsNewSailPhysics ? rig.GetDriving() : rig.Main;
    const float target =
        (sail ? sail->GetHeelAngle(Wind) : 0) + Swing(param.HeelOscillationSpeed, param.HeelOscillation);
    const GmVec3 side = boat.GetAxisX(), ahead = boat.GetAxisZ();
    Heel = GetAngle(side.y);
    // asin covers a quarter turn to either side. Upside down, an angle of 0.14 therefore stands
    // for pi - 0.14, about 3.
    if (boat.RotL2C2 < 0) Heel = (Heel >= 0 ? kPi : -kPi) - Heel; // the boat has turned over
    m_HeelRate = (target - Heel) * param.HeelSpeed + param.HeelInertia * m_HeelRate;
    const float turn = m_HeelRate * dt;
    SetAxes(boat, Turned(side, Level(ahead), turn), ahead);
    Heel += turn;

    if (const CBoatSailState* driving = rig.GetDriving(); driving && driving->Sail)
        boat.RotateY(dt * (driving->Sail->GetLuffAngleSpeed(Wind.Tws, Wind.Twa, Wind.Awa, driving->OptimalCurveSetId,
                                                            Heel, driving->SailAngle) +
                           driving->Sail->GetRevolveAngleSpeed(Speed, Wind.Twa)));

    if (param.BoatType != CBoatParam::Catamaran && param.BoatType != CBoatParam::Trimaran) return;
    // Heeling about the middle would push the lower hull down by this much: with a width of 6 and
    // a heel of 0.2, about 0.6. On a trimaran, ExtraHullHeightDelta is deducted first.
    float lift = std::sin(std::fabs(Heel)) * 0.5f * param.BoatWidth;
    if (param.BoatType == CBoatParam::Trimaran) lift -= param.ExtraHullHeightDelta;
    if (!(lift > 0)) return;
    // Without a sea, the boat ends up exactly at the height `lift`, whatever its height was
    // before.
    m_HeelLift = hasSea ? lift : lift - boat.Transl.y;
    boat.Transl.y += m_HeelLift;
}

float CBoatMotion::GetTargetSpeed(const CBoatParam& param, const SBoatRig& rig) const
{
    const CBoatSailState* const sail = rig.GetDriving();
    float speed = sail && sail->Sail ? sail->Sail->GetVppSpeed(Wind.Tws, Wind.Twa) : 0;
    // Written as a negation so that NaN from the sail's data is replaced too. A small speed
    // remains, so the boat is not quite stuck.
    if (!(std::fabs(speed) >= 1e-5f)) speed = 0.01f;
    if (sail) speed *= sail->GetBoatSpeedCoef(Wind);
    speed *= param.GetBoatSpeedCoefFromHeel(Heel) * rig.GamePlaySpeedFactor;
    if (rig.Manoeuvre) {
        const float left = rig.Manoeuvre->SlowDownCoef;
        // A manoeuvre costs most with the wind from ahead and nothing with the wind from behind.
        // With a SlowDownCoef of 0.4 and the wind at a right angle, 0.4 + 0.71 * 0.6, about 0.82
        // of the speed, remains.
        speed *= left + std::fabs(std::sin(Wind.Twa / 2)) * (1 - left);
    }
    // Sailing upwind, the boat loses speed on its way up the waves. Sailing downwind, it gains speed on its way down.
    if (IsUpwind()) return speed * (m_Pitch < 0 ? std::max(m_Pitch * param.Surf + 1, 0.f) : 1);
    return speed * (m_Pitch >= 0 ? m_Pitch * param.Surf * 0.5f + 1 : 1);
}

void CBoatMotion::Sail(const CBoatParam& param, const SBoatRig& rig, const SBoatHull& hull, GmIso4& boat, float dt)
{
    Heading = GetHeading(boat);
    TargetSpeed = GetTargetSpeed(param, rig);
    const float missing = TargetSpeed - Speed;
    const CBoatSailState* const sail = rig.GetDriving();
    float acceleration = missing * param.DecelerationDynamic - param.DecelerationConstant;
    if (missing > 0) acceleration = sail && sail->Sail ? sail->Sail->GetAcceleration(Wind.Tws, Wind.Twa) : 1;
    // Lands exactly on the target speed instead of passing it: with 0.1 to go, a dt of 0.1 and an
    // acceleration of 2, the acceleration becomes 1.
    if (std::fabs(missing) < dt * std::fabs(acceleration)) acceleration = missing / dt;

    if (param.IsNewSeaPhysics)
        MoveByForces(param, hull, boat, acceleration, dt);
    else {
        const bool isLuffing = Tiller * Wind.Twa < 0;
        Speed +=
            dt * (acceleration - param.GetTillerDeceleration(Speed, Tiller / CBoatParam::kTillerAngleMax, isLuffing));
    }
    const STurn turn =
        ComputeTurn(dt, Speed, GetTurnRadius(param, Tiller), Heading, Weather.StreamDirection, Weather.StreamSpeed);
    // With IsNewSeaPhysics, MoveByForces has already moved the boat, so the turn contributes just
    // its yaw.
    if (!param.IsNewSeaPhysics) boat.Transl += { turn.Movement.x, 0, turn.Movement.y };
    boat.RotateY(-turn.Yaw);
    AnswerTouches(boat, dt);
    // Read again at the end, because both the turn and the touches rotate the boat.
    Heading = WrapRealToRange(GetHeading(boat), 0, 2 * kPi);
}

void CBoatMotion::MoveByForces(const CBoatParam& param, const SBoatHull& hull, GmIso4& boat, float acceleration,
                               float dt)
{
    const GmVec3 ahead = Level(boat.GetAxisZ()), side = { ahead.z, 0, -ahead.x };
    const float depth = hull.SeaHeight - boat.Transl.y + param.FloatingDeltaY,
                full = param.FloatingForceFullImmersionDist;
    // The share of the hull that is under water, from 0 to 1. Without a distance for full
    // immersion, it is either 0 or 1.
    const float immersion = full > 0 ? ClampReal(depth / full, 0, 1) : depth > 0;
    // takes over changes of Speed by other code, such as Push
    m_VelocityByForces += ahead * (Speed - m_SpeedByForces);
    const float drift = Dot(m_VelocityByForces, side);
    // Gravity counts for the share above the water and the floating forces for the share below it,
    // so the boat settles where they balance. Friction damps the bobbing.
    const float rise = immersion * immersion * param.FloatingForceFromImmersionNormedSq +
                       immersion * param.FloatingForceFromImmersionNormed - (1 - immersion) * param.Gravity -
                       param.FluidFrictionY * m_VelocityByForces.y;
    boat.Transl += m_VelocityByForces * dt;
    // The product of the drift and its absolute value grows with the square but keeps the sign, so
    // this force works against the drift on both sides.
    m_VelocityByForces +=
        (ahead * acceleration - side * (drift * std::fabs(drift) * param.LateralForceFromLateralSpeedSq) +
         GmVec3{ 0, rise, 0 }) *
        dt;
    // Remembered so that the next step can tell which part of Speed was changed elsewhere in
    // between.
    Speed = m_SpeedByForces = Dot(m_VelocityByForces, ahead);
}

// NaN and infinity survive addition, so a single check of the sum covers all the values in it.
bool CBoatMotion::IsValid(const GmIso4& boat) const
{
    const GmVec3 sum =
        boat.Transl + boat.GetAxisX() + boat.GetAxisZ() + m_VelocityByForces + m_PushVelocity + m_Displacement;
    return IsRealValid(sum.x + sum.y + sum.z + Speed + Tiller + Heel + m_HeelRate + m_PitchRate + m_PushSpin +
                       float(m_SwingTime));
}

// The part of the impulse along the boat changes its speed, and the level rest pushes it aside.
// The spin follows from the lever arm: a push of 1 along x at 2 ahead along z gives 2, times
// RotationImpulse. The height of the push has no effect.
void CBoatMotion::Push(const GmIso4& boat, const GmVec3& impulse, const GmVec3& point)
{
    const GmVec3 ahead = boat.GetAxisZ(), rest = impulse - ahead * Dot(impulse, ahead), arm = point - boat.Transl;
    Speed += Dot(impulse, ahead);
    m_PushVelocity += { rest.x, 0, rest.z };
    m_PushSpin = (rest.x * arm.z - rest.z * arm.x) * s_Contacts.RotationImpulse;
}

void CBoatMotion::MoveAwayInNextStep(const GmVec3& way)
{
    constexpr float kFarthest = 0.2f;
    m_Displacement += way;
    // Several touches in one step add up, but their sum is cut to a length of 0.2, so the boat
    // does not jump: a length of 0.5 is scaled by 0.4.
    if (const float length = ::Length(m_Displacement); length > kFarthest) m_Displacement *= kFarthest / length;
    m_IsTouched = true;
}

void CBoatMotion::AnswerTouches(GmIso4& boat, float dt)
{
    m_PushVelocity *= 1 - s_Contacts.FluidFriction;
    m_PushSpin *= 1 - s_Contacts.FluidFriction;
    // Without a new touch since the last step, the old displacement is dropped; otherwise the boat
    // would go on sliding away.
    if (!std::exchange(m_IsTouched, false)) m_Displacement = {};
    boat.Transl += m_PushVelocity * dt + m_Displacement;
    boat.RotateY(dt * m_PushSpin);
}
