/*
 * Turns a simulated car into a state that can be shown, and mixes two states for a moment that
 * lies between them. FillBodyAndWheels copies the motion from physics, while broken panes and
 * wheels come from DamageLevels through UpdatePartStatesFromDamage, which must therefore run after
 * the levels have changed. Interpolate is static and leaves both of its source states untouched.
 */
#include "scene/vehicles/visuals/vehicle_vis_state.h"

#include "hms/physics/dyna_item.h"
#include "plug/vehicle/vehicle_car_phy_tuning.h"
#include "scene/vehicles/physics/vehicle_car_phy.h"

#include <algorithm>

namespace {

// The plain numbers that Interpolate mixes evenly. A new field that is neither listed here nor
// handled in Interpolate itself jumps straight to its value in the later state, as Gear does.
constexpr float SVehicleVisState::*kBlended[] = {
    &SVehicleVisState::Steer,          &SVehicleVisState::Throttle,      &SVehicleVisState::FrontSpeed,
    &SVehicleVisState::SideSpeed,      &SVehicleVisState::EngineRpm,     &SVehicleVisState::JitterPhase,
    &SVehicleVisState::PilotHeadPitch, &SVehicleVisState::PilotHeadRoll, &SVehicleVisState::VibrationRate,
    &SVehicleVisState::VibrationLevel, &SVehicleVisState::Dirt,
};

template <class T> T Blend(const T& a, const T& b, float t) { return a * (1 - t) + b * t; }

float BlendWheelAngle(float a, float b, float t)
{
    constexpr float kAngleRange = SVehicleVisState::kRotAngleRange;
    // Both angles are copies, so the callers' values stay as they are. If they lie more than half
    // the range apart, the angle has wrapped around in between. From 510 pi to 2 pi, the second
    // becomes 514 pi, and halfway the wheel is at 512 pi, not at 256 pi. The result may exceed the
    // range, which does no harm to the picture, as the range is 256 whole turns.
    float& smaller = a < b ? a : b;
    if (std::fabs(a - b) > kAngleRange / 2) smaller += kAngleRange;
    return Blend(a, b, t);
}

// Interpolates along a cubic curve that passes through the places of both states with their velocities.
GmVec3 FollowVelocities(const SVehicleVisState& a, const SVehicleVisState& b, float t, float seconds)
{
    // The velocities are scaled by the time span because t runs from 0 to 1 and not in seconds. If
    // a car covers 10 m in 1 s with 10 m/s at both ends, the square and cubic terms vanish and the
    // path is a straight line.
    const GmVec3 way = b.Location.Transl - a.Location.Transl, m0 = a.Velocity * seconds, m1 = b.Velocity * seconds;
    GmVec3 place = a.Location.Transl + m0 * t + (way * 3 - m0 * 2 - m1) * (t * t) + (m0 + m1 - way * 2) * (t * t * t);
    // While the car drives downhill with its wheels on the ground, the curve could lead into the ground. So the car's
    // height changes evenly then.
    if (a.Velocity.y < 0 && a.HasWheelContact() && b.HasWheelContact())
        place.y = Blend(a.Location.Transl.y, b.Location.Transl.y, t);
    return place;
}

} // namespace

void SVehicleVisState::Reset(bool isFull, bool areLightsOn)
{
    // The copy is needed because the next line wipes everything, including the wear that a partial
    // reset puts back.
    const SVehicleVisState worn = *this;
    *this = {};
    LightsOn = areLightsOn;
    if (isFull) return;
    Dirt = worn.Dirt;
    DamageLevels = worn.DamageLevels;
    PartAngles = worn.PartAngles;
    PartModes = worn.PartModes;
    PartPoses = worn.PartPoses;
    BrokenPanes = worn.BrokenPanes;
    for (size_t i = 0; i < Wheels.size(); ++i) Wheels[i].IsBroken = worn.Wheels[i].IsBroken;
}

void SVehicleVisState::ComeToRest(float idleRpm)
{
    Velocity = {};
    FrontSpeed = SideSpeed = Throttle = 0;
    EngineRpm = idleRpm;
    IsBraking = IsForcedSkid = false;
    for (SWheel& wheel : Wheels) wheel.SkidLevel = 0;
}

bool SVehicleVisState::HasWheelContact() const { return std::ranges::any_of(Wheels, &SWheel::IsContact); }

void SVehicleVisState::FillBodyAndWheels(const CSceneVehicleCarPhy& car)
{
    // Without a body, the place and the speeds keep their former values.
    if (car.Body) {
        const GmVec3 local = car.Body->GetLocalLinearVelocity();
        FrontSpeed = local.z;
        SideSpeed = local.x;
        Location = car.Body->Location;
        Velocity = car.Body->LinearVelocity;
    }
    IsJittering = car.TurboKind != ECarTurbo::None;
    JitterPhase = car.TurboProgress;
    IsForcedSkid = car.ForcedSkid;
    EngineRpm = car.CurRPM;
    RpmUpdtMode = car.RpmUpdtMode;
    RpmOffset = car.RpmRate;
    Gear = car.CurGear;
    IsEngineOff = car.NoEngine;
    IsInWater = car.IsInWater;
    IsGroundContact = car.HadContactThisStep;
    Steer = car.Inputs->Steer;
    constexpr float kReversing = -2, kPressed = 0.9f;
    // In reverse gear, at 2 m/s backwards or faster, the gas pedal counts as the brake. With Gear
    // 0, FrontSpeed -5 and Gas 1 the car is braking; at FrontSpeed -1 only the Brake input
    // decides.
    IsBraking = (Gear == 0 && FrontSpeed <= kReversing ? car.Inputs->Gas : car.Inputs->Brake) > kPressed;
    // Wheels has four places, so WheelCount must not exceed 4. IsBroken is not touched here, as it
    // follows from the damage.
    for (u32 i = 0; i < car.WheelCount; ++i) {
        const SCarPhyWheel& from = car.Wheels[i];
        SWheel& wheel = Wheels[i];
        wheel.DamperLen = from.DamperLength - car.Tuning->DamperOffset;
        wheel.RotAngle = from.RotationAngle;
        wheel.SteerAngle = from.SteerAngle;
        wheel.SkidLevel = from.Slipping;
        wheel.GroundMaterial = from.SurfaceMaterial;
        wheel.IsContact = from.HasContact;
    }
}

std::array<float, kVehiclePartCount> SVehicleVisState::GetPartDamage() const
{
    // A door takes the damage of its own zone or the mean of the two zones beside it, whichever is
    // more: 0.2 between 0.9 and 0.5 gives 0.7. The hood and the trunk take the worst of their
    // three zones. The order of the results must match the part indexes, such as kVehicleLDoor.
    const auto& z = DamageLevels;
    return { std::max(z[5], (z[6] + z[4]) / 2), std::max(z[1], (z[2] + z[0]) / 2), std::max({ z[4], z[3], z[2] }),
             std::max({ z[6], z[7], z[0] }) };
}

void SVehicleVisState::UpdatePartStatesFromDamage()
{
    constexpr float kPaneBreaks = 0.8f, kWheelBreaks = 0.95f;
    constexpr u32 kTop = 8, kWindscreen = 3, kRear = 7, kZoneOfWheel[] = { 4, 2, 0, 6 };
    const std::array<float, kVehiclePartCount> parts = GetPartDamage();
    const float panes[] = { parts[kVehicleLDoor], parts[kVehicleRDoor], DamageLevels[kWindscreen], DamageLevels[kRear],
                            DamageLevels[kRear] };
    // Damage to the top counts for every pane, so a level of 0.85 there breaks all five. The flags
    // are set anew each time, so a pane is whole again once the levels have dropped.
    for (u32 i = 0; i < kPaneCount; ++i) BrokenPanes[i] = std::max(panes[i], DamageLevels[kTop]) > kPaneBreaks;
    for (u32 i = 0; i < Wheels.size(); ++i) Wheels[i].IsBroken = DamageLevels[kZoneOfWheel[i]] > kWheelBreaks;
}

GmTransQuat SVehicleVisState::InterpolatePose(const GmTransQuat& a, const GmTransQuat& b, float t)
{
    const float dot = a.Rot.w * b.Rot.w + a.Rot.x * b.Rot.x + a.Rot.y * b.Rot.y + a.Rot.z * b.Rot.z;
    // A quaternion and its negative are the same rotation. Taking the one nearer to the first pose
    // makes the part turn the short way round.
    const GmQuat near = dot < 0 ? GmQuat{ -b.Rot.w, -b.Rot.x, -b.Rot.y, -b.Rot.z } : b.Rot;
    return { GmQuat().SetLerp(a.Rot, near, t).Normalize(), Blend(a.Trans, b.Trans, t) };
}

SVehicleVisState SVehicleVisState::Interpolate(const SVehicleVisState& a, const SVehicleVisState& b, float t,
                                               u32 spanMs, bool isCurved)
{
    // Starting from the later state gives its flags, counters and modes to the result wherever
    // nothing below replaces them.
    SVehicleVisState state = b;
    for (const auto value : kBlended) state.*value = Blend(a.*value, b.*value, t);
    for (size_t i = 0; i < state.DamageLevels.size(); ++i)
        state.DamageLevels[i] = Blend(a.DamageLevels[i], b.DamageLevels[i], t);
    for (size_t i = 0; i < state.PartAngles.size(); ++i)
        state.PartAngles[i] = Blend(a.PartAngles[i], b.PartAngles[i], t);
    state.Velocity = Blend(a.Velocity, b.Velocity, t);
    state.Location.SetInterpolated(a.Location, b.Location, t);
    // This replaces only the position that SetInterpolated has found; the rotation stays.
    if (isCurved) state.Location.Transl = FollowVelocities(a, b, t, float(spanMs) * 0.001f);
    for (size_t i = 0; i < state.PartPoses.size(); ++i)
        if (a.PartModes[i] == kDetached && b.PartModes[i] == kDetached)
            state.PartPoses[i] = InterpolatePose(a.PartPoses[i], b.PartPoses[i], t);
    for (size_t i = 0; i < state.Wheels.size(); ++i) {
        const SWheel &from = a.Wheels[i], &to = b.Wheels[i];
        // The values must follow the order of the members of SWheel. A wheel that touches the
        // ground in only one of the states counts as being in the air.
        state.Wheels[i] = { Blend(from.DamperLen, to.DamperLen, t),
                            BlendWheelAngle(from.RotAngle, to.RotAngle, t),
                            Blend(from.SteerAngle, to.SteerAngle, t),
                            Blend(from.SkidLevel, to.SkidLevel, t),
                            from.GroundMaterial,
                            from.IsContact && to.IsContact,
                            to.IsBroken };
    }
    return state;
}
