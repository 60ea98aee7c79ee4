/*
 * Keeps the state of one car between steps and runs its physics from OnBodyStep. That function
 * takes the motion of the body in the space of the car, lets the function for the gameplay model
 * add forces and torques, clears the contacts and checks the results. Contacts must therefore be
 * gathered before the step that uses them. Impulses take another path: they change the velocities
 * of the body at once.
 */
#include "scene/vehicles/physics/vehicle_car_phy.h"

#include "core/gm/gm_finite.h"
#include "core/log.h"
#include "plug/vehicle/vehicle_material.h"
#include "scene/vehicles/physics/car_step.h"

// MassProps is computed from Tuning, so Tuning must stay declared before it. The surface is cloned
// because PlaceWheel moves its parts, and cars of the same model must not move each other's
// wheels.
CSceneVehicleCarPhy::CSceneVehicleCarPhy(CPlugVehiclePhyModel& model, const SVehicleInputs& inputs, void* car)
    : PhyModel(&model), Tuning(static_cast<CPlugVehicleCarPhyTuning*>(model.Tunings->GetSelected())),
      MassProps(ComputeCarRigidBody(model, *Tuning)), Inputs(&inputs),
      CollSurf(model.Surface ? model.Surface->Clone() : nullptr), Car(car),
      WheelCount(std::min(model.GetWheelCount(), u32(Wheels.size())))
{
    for (u32 i = 0; i < WheelCount; ++i) {
        Wheels[i].ModelWheel = &model.Wheels[i];
        PlaceWheel(Wheels[i], 0);
    }
}

void CSceneVehicleCarPhy::ResetState()
{
    // This also clears the ModelWheel pointers, which PlaceWheel dereferences, so the loop sets
    // them again first.
    static_cast<SCarPhyState&>(*this) = {};
    for (u32 i = 0; i < WheelCount; ++i) {
        Wheels[i].ModelWheel = &PhyModel->Wheels[i];
        Wheels[i].DamperLength = Tuning->DamperOffset;
        PlaceWheel(Wheels[i], Tuning->DamperOffset);
    }
}

void CSceneVehicleCarPhy::Reset()
{
    ResetState();
    if (Body) {
        Body->StopMotion();
        Body->GravityScale = Tuning->GameplayModel == EVehicleGameplayModel::Model07 ? 1 : Tuning->GroundGravityCoef;
    }
    if (DebugData) DebugData->Reset();
}

void SCarPhyWheel::Roll(float dt)
{
    // This is 256 whole turns, so wrapping does not change how the wheel stands. An angle of 1609
    // becomes about 0.5.
    constexpr float kMax = 512 * kPi; // a larger angle would be less exact
    RotationAngle = WrapRealToRange(RotationAngle + AngularSpeed * dt, 0, kMax);
}

// Returns the length of the damper as a share of its length at rest, and at most 1.
float CSceneVehicleCarPhy::GetNormedDamperLength(const SCarPhyWheel& wheel) const
{
    const float rest = Tuning->DamperLengthRest;
    // Without a length at rest the damper counts as fully extended, and UpdateDamperModel04 then
    // adds no tension.
    return rest > 0 ? ClampReal(wheel.DamperLength / rest, 0, 1) : 1;
}

void CSceneVehicleCarPhy::PlaceWheel(SCarPhyWheel& wheel, float offsetY)
{
    wheel.Location = { {}, wheel.ModelWheel->Center + GmVec3{ 0, offsetY, 0 } };
    // The cast turns a negative index into a very large one, which the bounds check then rejects.
    const u32 part = u32(wheel.ModelWheel->SurfacePartIndex);
    if (CollSurf && part < CollSurf->Locations.size()) CollSurf->Locations[part] = wheel.Location;
}

// The push since the last step shortens the damper once, then the tension lengthens it again. With
// a length and rest of 0.2, a push of 0.05, a tension of 1 and a dt of 0.01, the length goes to
// 0.15 and back to 0.1525. DamperSpeed is -25, from the push alone. Since it is divided by dt, dt
// must be above 0.
void CSceneVehicleCarPhy::UpdateDamperModel04(SCarPhyWheel& wheel, float dt)
{
    const float old = wheel.DamperLength, rest = Tuning->DamperLengthRest;
    wheel.DamperLength = std::max(old - wheel.DamperPush, 0.f);
    wheel.DamperPush = 0;
    wheel.DamperSpeed = rest > 0 ? (wheel.DamperLength - old) / (rest * dt) : 0;
    wheel.DamperLength += dt * (1 - GetNormedDamperLength(wheel)) * Tuning->DamperTension;
    PlaceWheel(wheel, Tuning->DamperOffset - wheel.DamperLength);
}

bool CSceneVehicleCarPhy::HasAnyWheelContact() const { return std::ranges::any_of(Wheels, &SCarPhyWheel::HasContact); }

SCarGround CSceneVehicleCarPhy::GetGroundUnder(const SCarPhyWheel& wheel) const
{
    const CPlugVehicleMaterial* const material = PhyModel->GetMaterial(wheel.SurfaceMaterial);
    return material ? SCarGround{ material->Speed, material->AccelerationCoef, material->BrakeCoef, material->Grip }
                    : SCarGround();
}

// Each touching wheel has the same weight: a grip of 1 under one and 0.5 under another gives 0.75.
// If no wheel touches, the result is empty, and DebugData keeps its old values.
std::optional<SCarGround> CSceneVehicleCarPhy::GetAverageGround()
{
    SCarGround sum = { 0, 0, 0, 0 };
    float count = 0;
    for (const SCarPhyWheel& wheel : GetWheels()) {
        if (!wheel.HasContact) continue;
        const SCarGround material = GetGroundUnder(wheel);
        sum.Speed += material.Speed;
        sum.AccelerationCoef += material.AccelerationCoef;
        sum.BrakeCoef += material.BrakeCoef;
        sum.Grip += material.Grip;
        ++count;
    }
    if (count == 0) return {};
    const SCarGround mean = { sum.Speed / count, sum.AccelerationCoef / count, sum.BrakeCoef / count,
                              sum.Grip / count };
    if (SCarDebugData* data = DebugData.get()) {
        data->MaxSpeedCoef = mean.Speed;
        data->AccelCoef = mean.AccelerationCoef;
        data->BrakeCoef = mean.BrakeCoef;
        data->Grip = mean.Grip;
    }
    return mean;
}

// Negative times mean "not set" and stay as they are. The first two groups are in nanoseconds and
// the last one in milliseconds, so a new time must go into the group of its unit.
void SCarPhyState::MoveTimes(s64 ns)
{
    const auto move = [](std::initializer_list<s64*> times, s64 by) {
        for (s64* const time : times)
            if (*time >= 0) *time += by;
    };
    move({ &LastGroundContactTime, &Last3WheelsContactTime, &DriftBackCoefDisabledUntil, &AntiWallHitUntil }, ns);
    for (SCarPhyWheel& wheel : Wheels) move({ &wheel.ContactTime, &wheel.AnyContactTime }, ns);
    move({ &LastGroundTime, &LastSideContactTime, &AirTiltStart, &TurboStart, &TurboAccelEnd, &TurboConstantEnd,
           &LastSlipTime, &SlipStartTime, &LastSteerInputTime, &BurnoutStartTime, &AfterBurnoutStartTime,
           &LastMovingTime },
         ns / 1'000'000);
}

void CSceneVehicleCarPhy::OnBodyStep(s64 timeNs, float dt, u32 stepTimeMs)
{
    // StepEnd is rounded, so a step may seem to begin slightly before the last one ended. Only a
    // jump back of more than 1 ms moves the times.
    constexpr s64 kRounding = 1'000'000;
    // If the clock was set back, because a player's clock follows that of the server, the stored times move with it.
    if (timeNs < StepEnd - kRounding) MoveTimes(timeNs - StepEnd);
    // This is set before the return for frozen cars, so the clock is followed while they stand
    // still.
    StepEnd = timeNs + std::llrint(dt * 1e9f);
    RecordStepState();
    if (IsFrozen || PhyModel->BBox.IsEmpty()) {
        Body->StopMotion();
        SteerAngle = SmoothGas = SmoothBrake = 0;
        return;
    }
    // The speed is limited before the step copies the velocity, so the model sees the limited
    // value. With a limit of 100, a speed of 125 is scaled by 0.8. A limit of 0 means no limit.
    const float limit = Tuning->LinearSpeedClamp, speed = Length(Body->LinearVelocity);
    if (limit > 1e-5f && speed > limit) Body->LinearVelocity *= limit / speed;

    if (CollItem) CollItem->FeelsSlightEdges = Tuning->GameplayModel < EVehicleGameplayModel::Model07;
    // The body already carries this force before the model adds its own. It is kept so that it can
    // be restored if the results are not valid.
    const GmVec3 gravity = Body->Force;
    const SCarPhyStep step = { *this,
                               timeNs,
                               stepTimeMs,
                               dt,
                               Body->GetLocalForce(),
                               Body->GetLocalLinearVelocity(),
                               Body->GetLocalAngularVelocity() };
    RecordForce(step.Gravity, MassProps.CenterOfMass, ECarForce::Gravity);
    if (dt > 0) RunModel(step);
    EndStep();
    if (AreStepResultsValid()) return;

    // The car is reset here, because its state may hold values that are not numbers. With them, the car could not drive
    // again even after a designer has corrected the tuning.
    if (!m_HasReportedBadForces)
        Log("The tuning of a car gives forces that are not numbers : only gravity moves the car");
    m_HasReportedBadForces = true;
    Body->Force = gravity;
    Body->Torque = {};
    // StartTime is part of the state that ResetState clears, but the car has not started anew.
    const s64 startTime = StartTime;
    ResetState();
    StartTime = startTime;
}

// The forces alone are not enough: UpdateDamperModel04 starts from the last DamperLength, so a bad
// value there would spread to later steps.
bool CSceneVehicleCarPhy::AreStepResultsValid() const
{
    return AreFinite(Body->Force, Body->Torque) && IsRealValid(RpmRate) &&
           std::ranges::all_of(Wheels, IsRealValid, &SCarPhyWheel::DamperLength);
}

void CSceneVehicleCarPhy::RunModel(const SCarPhyStep& step)
{
    using enum EVehicleGameplayModel;
    switch (Tuning->GameplayModel) {
    case Model01:
    case Model02:
    case Model03:
        return StepModel01(step);
    case Model04:
        return StepModel04(step);
    case Model05:
        return StepModel05(step);
    case Model06:
        return StepModel06(step);
    case Model07:
        return StepModel07(step);
    }
}

// Without this, a wheel that has left the ground would still count as touching in the next step,
// and the sums of the normals would keep growing.
void CSceneVehicleCarPhy::EndStep()
{
    for (SCarPhyWheel& wheel : Wheels) {
        wheel.HasContact = false;
        wheel.ContactPos = wheel.ContactNormalSum = {};
    }
    HadContactThisStep = SideContact = CeilingContact = false;
    CeilingNormalSum = {};
}

void CSceneVehicleCarPhy::AddForce(const GmVec3& force, ECarForce kind)
{
    Body->AddLocalForce(force);
    RecordForce(force, MassProps.CenterOfMass, kind);
}

void CSceneVehicleCarPhy::AddTorque(const GmVec3& torque, ECarForce kind)
{
    Body->AddLocalTorque(torque);
    RecordForce(torque, {}, kind);
}

void CSceneVehicleCarPhy::AddForceAtPoint(const GmVec3& force, const GmVec3& point, ECarForce kind)
{
    AddForceWithScaledTorque(force, point, 1, kind);
}

// `torqueScale` changes only the turning, not the push. A sideways force of 10, applied 1 in front
// of the centre of mass, gives a yaw torque of 10, or 5 with a scale of 0.5.
void CSceneVehicleCarPhy::AddForceWithScaledTorque(const GmVec3& force, const GmVec3& point, float torqueScale,
                                                   ECarForce kind)
{
    Body->AddLocalForce(force);
    Body->AddLocalTorque(Cross(point - MassProps.CenterOfMass, force * torqueScale));
    RecordForce(force, point, kind);
}

// Only the turning effect is applied: the car gets no push from `force`.
void CSceneVehicleCarPhy::AddTorqueOfForce(const GmVec3& force, const GmVec3& arm, ECarForce kind)
{
    Body->AddLocalTorque(Cross(arm, force));
    RecordForce(force, MassProps.CenterOfMass + arm, kind);
}

void CSceneVehicleCarPhy::ApplyImpulse(const GmVec3& impulse, const GmVec3& point, u32 kind)
{
    const GmVec3 worldImpulse = ToWorld(impulse), arm = ToWorld(point - MassProps.CenterOfMass);
    const GmVec3 velocity = Body->LinearVelocity + worldImpulse / MassProps.Mass;
    // The gain is a difference of squared speeds, not of speeds: from 10 to 20 it is 300. If it is
    // above the maximum, the car stops instead of taking the new velocity. An impulse that slows
    // the car down always passes.
    const float gain = SquaredLength(velocity) - SquaredLength(Body->LinearVelocity);
    const bool isTooMuch = gain > 0 && gain > Tuning->LinearSpeed2PositiveDeltaMax;
    Body->LinearVelocity = isTooMuch ? GmVec3() : velocity;

    GmVec3 turn = Cross(arm, worldImpulse).MultMat3(Body->WorldInvInertia) * Tuning->AngularSpeedImpulseScale;
    turn.y *= Tuning->AngularSpeedYImpulseBlend;
    Body->AngularVelocity += turn;
    // Unlike LinearSpeedClamp, a limit of 0 does not switch this off: it stops all turning.
    const float limit = Tuning->AngularSpeedClamp, speed = Length(Body->AngularVelocity);
    if (speed > limit) Body->AngularVelocity *= limit / speed;
    RecordImpulse(worldImpulse, PointToWorld(point), kind);
}

// There is no point of impact here, so the impulse is recorded at the centre of mass.
void CSceneVehicleCarPhy::ApplyLinearImpulse(const GmVec3& impulse, u32 kind)
{
    Body->ApplyLinearImpulseLocal(impulse);
    RecordImpulse(ToWorld(impulse), Body->GetCenterOfMass(), kind);
}
