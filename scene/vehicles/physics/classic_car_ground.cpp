/*
 * Holds the shared parts of a driving step: preparation, side grip, steering, brake, speed limit
 * and the closing air control and turbo. Velocity is in the car's own axes, with z the driving
 * direction and x the side. Slip found by one function changes what later ones do: HasSideSlip
 * picks the limit of the brake, and the sums of the axle slip reduce the traction.
 * UpdateBeforeDriving must come first, because it fills in the steering angle, the slope factors
 * and the ground that the others read.
 */
#include "scene/vehicles/physics/classic_car_step.h"

void CClassicCarStep::UpdateBeforeDriving(bool feelsWater)
{
    ApplyBumpMaps();
    // This sets CurSteer, from which ComputeSteerInputs gets the angle. In the same way,
    // AverageContactMaterial must come before ApplyIdleAndSideFriction, which reads IsTouching.
    UpdateWheelsAndEngine();
    const bool isTouching = Car.HasAnyWheelContact();
    if (!isTouching) Car.Body->AddForce(Car.Body->LinearVelocity * -Tuning.LinearFluidFrictionCoef);
    Car.Body->GravityScale = isTouching ? Tuning.GroundGravityCoef : Tuning.AirGravityCoef;
    ComputeSlopeFactors(Gravity);
    ComputeSteerInputs();
    AverageContactMaterial();
    ApplyIdleAndSideFriction();
    if (feelsWater) Car.UpdateWater(Gravity);
}

void CClassicCarStep::UpdateAirControlAndTurbo()
{
    bool isDriven = false;
    for (SCarPhyWheel& wheel : Car.GetWheels()) {
        wheel.Slipping = wheel.IsSlipping ? 1 : 0;
        isDriven |= wheel.HasContact && Car.IsWheelDriving(wheel);
    }
    UpdateAirControl(isDriven, Car.HasAnyWheelContact());
    Car.UpdateTurbo(TimeMs, SpeedToKmh(Velocity.z));
}

GmVec3 CClassicCarStep::GetLateralDir(const SCarPhyWheel& wheel) const
{
    const GmVec3& normal = wheel.ContactNormalSum;
    // Turns the normal by a quarter turn in the x-y plane: (0.6, 0.8, 0) gives (0.8, -0.6, 0).
    const GmVec3 dir = NormalizedOr({ normal.y, -normal.x, 0 }, { 1, 0, 0 });
    if (!wheel.ModelWheel->WheelIsSteering) return dir;
    return dir * std::cos(SteerAngle) - GmVec3{ 0, 0, std::sin(SteerAngle) };
}

// Computes the force with which a wheel resists its slide. If the force is above a limit, only the share
// `SideSlipBlend` of the excess counts.
CClassicCarStep::SSideSlip CClassicCarStep::ComputeSideSlip(const SCarPhyWheel& wheel, float forceScale,
                                                            float limitScale) const
{
    const GmVec3 lateralDir = GetLateralDir(wheel);
    const float force = -0.5f * Tuning.SideFrictionCoef * Dot(Velocity, lateralDir) * forceScale;
    // A wheel that slid before has its limit scaled by SideSlipLimitSliding, so the result depends
    // on the earlier IsSlipping. With limit 10, force 14 and SideSlipBlend 0.25, the force is 0.75
    // * 10 + 0.25 * 14 = 11.
    const float limit = EvaluateAtSpeed(Tuning.MaxSideFrictionFromSpeed, Velocity.z) * Car.GetGroundUnder(wheel).Grip *
                        GripSlopeFactor * (wheel.IsSlipping ? Tuning.SideSlipLimitSliding : 1) * limitScale;
    if (!(std::fabs(force) > limit)) return { lateralDir, force, force != 0 ? force / limit : 0, false };
    const float blend = Tuning.SideSlipBlend;
    return { lateralDir, (1 - blend) * NonZeroSignOf(force) * limit + blend * force, NonZeroSignOf(force), true };
}

void CClassicCarStep::UpdateReverseWish()
{
    if (Car.NoEngine) return;
    if (TotalSpeed < Tuning.ChangeGearMaxSpeed)
        Car.WantsReverse = Inputs.Brake > 0.1f;
    else if (Inputs.Gas > 0.1f)
        Car.WantsReverse = false;
}

float CClassicCarStep::GetLowSpeedSteerFactor() const
{
    const float full = Tuning.LowSpeedSteerSpeed;
    // At half of this speed, the factor is sin(45 degrees), about 0.71.
    return full != 0 && TotalSpeed <= full ? std::sin(kPi / 2 * TotalSpeed / full) : 1;
}

// The axles resist the turning of the car, and the front axle turns the car where the driver steers.
void CClassicCarStep::ApplyYawFrictionAndSteering(float steerFactor)
{
    const std::span<const SCarPhyWheel> wheels = Car.GetWheels();
    if (wheels.empty()) return;
    const float arm = 0.5f * (wheels.front().ModelWheel->Center.z - wheels.back().ModelWheel->Center.z);
    const float limit = EvaluateAtSpeed(Tuning.MaxSideFrictionFromSpeed, Velocity.z) * Ground.Grip;
    const float steering = EvaluateAtSpeed(Tuning.SteerFrictionFromSpeed, Velocity.z) * (Car.WantsReverse ? -1 : 1) *
                           steerFactor * Car.CurSteer;
    for (const SCarPhyWheel& wheel : wheels) {
        const bool isFront = wheel.ModelWheel->WheelIsSteering;
        const float toAxle = isFront ? arm : -arm;
        // Uses the sideways speed at the axle, so turning counts with opposite signs at front and
        // rear, and both torques work against the turn. The arm is half the distance between the
        // first and the last wheel, so the wheels must be ordered from front to rear.
        float force = -0.5f * Tuning.SideFrictionCoef * (Velocity.x + toAxle * AngularVelocity.y);
        if (const float size = std::fabs(force); size > limit) {
            HasAxleSlip = true;
            AxleSlipLimitSum += limit;
            AxleSlipForceSum += size;
            force = NonZeroSignOf(force) * (limit * (1 - Tuning.SideFrictionBlend) + size * Tuning.SideFrictionBlend);
        }
        force *= Tuning.SideFrictionScale;
        if (isFront) force -= steering * (wheel.IsSlipping ? Tuning.SideFrictionSteerCoef : 1);
        Car.AddTorque({ 0, toAxle * force, 0 }, ECarForce::SideFriction);
    }
}

void CClassicCarStep::NoteSlip()
{
    Car.LastSlipTime = TimeMs;
    // AnySlipping still tells of the last step here, so an unbroken slip keeps its start time.
    // Update it for this step only after this call.
    if (!Car.AnySlipping) Car.SlipStartTime = TimeMs;
    Car.SlipDuration = Car.LastSlipTime - Car.SlipStartTime;
}

float CClassicCarStep::GetTractionDespiteSlip() const
{
    if (!HasAxleSlip || !(AxleSlipLimitSum > 1e-5f)) return 1;
    // Forces of 25 against limits of 20 give 0.25. With TractionExcessScale 0.5, half of the
    // traction is left.
    const float excess = (AxleSlipForceSum - AxleSlipLimitSum) / AxleSlipLimitSum;
    return Tuning.TractionExcessScale != 0 ? 1 - ClampReal(excess / Tuning.TractionExcessScale, 0, 1) : 0;
}

float CClassicCarStep::CapBrake(float force, float max)
{
    const float limit = max * Ground.BrakeCoef;
    if (!(force > limit)) return force;
    IsBrakeCapped = true;
    for (SCarPhyWheel& wheel : Car.GetWheels()) wheel.IsSlipping = true;
    return limit;
}

// Returns the force of the brake, which is against the motion. The brake pedal only brakes a car that rolls forwards.
// If the engine is off, the gas pedal brakes a car that rolls back.
float CClassicCarStep::GetBrakeForce(float speed, float max)
{
    float pedal = 0;
    if (speed > 0) pedal = Inputs.Brake;
    if (speed < 0 && Car.NoEngine) pedal = Inputs.Gas;
    const float size = std::fabs(speed);
    float force = CapBrake((Tuning.BrakeForceBase + Tuning.BrakeForceSpeedCoef * size) * pedal, max);
    // Fades the brake near standstill, to half its force at speed 0.5, so that it doesn't throw
    // the car back and forth around 0.
    if (Car.NoEngine && size < 1) force *= size;
    return speed > 0 ? -force : force;
}

float CClassicCarStep::ReplaceForceAboveMaxSpeed(float force, float speed) const
{
    if (speed > Tuning.MaxSpeed * Ground.Speed) return -Tuning.LimitToMaxSpeedForce;
    if (speed < -Tuning.ReverseMaxSpeed * Ground.Speed) return Tuning.LimitToMaxSpeedForce;
    return force;
}

void CClassicCarStep::ApplySideSlip(SCarPhyWheel& wheel)
{
    const auto [lateralDir, force, usedGrip, isSlipping] = ComputeSideSlip(wheel, 1, 1);
    wheel.IsSlipping = isSlipping;
    // This only gathers slip, so call the function for the wheels before ApplyDriveAndBrake, which
    // chooses the limit of the brake by it.
    HasSideSlip |= isSlipping;
    Car.AddForce(lateralDir * force, ECarForce::SideSlip);
    const float torque = -EvaluateAtSpeed(Tuning.SideSlipTorqueFromSpeed, Velocity.z) * GripSlopeFactor *
                         EvaluateCurve(Tuning.SideSlipTorqueFromTilt, std::fabs(lateralDir.y)) * usedGrip;
    Car.AddTorque({ torque * lateralDir.z, 0, -torque * lateralDir.x }, ECarForce::Tilt);
}

float CClassicCarStep::ApplyDriveAndBrake(float drive)
{
    const float brake = GetBrakeForce(Velocity.z, HasSideSlip ? Tuning.BrakeForceMaxSlide : Tuning.BrakeForceMax);
    const float force = ReplaceForceAboveMaxSpeed(drive + brake, Velocity.z) * DriveSlopeFactor;
    Car.AddForce({ 0, 0, force }, ECarForce::Fake);
    ApplySlopeForce();
    return force;
}

void CClassicCarStep::ApplySlopeForce()
{
    // Guards the division below. With positive coefficients, the force works against the part of
    // gravity that pulls along the car.
    if (Tuning.GroundGravityCoef == 0) return;
    Car.AddForce({ 0, 0, -Tuning.SlopeForceCoef * Gravity.z / Tuning.GroundGravityCoef }, ECarForce::SlopeGain);
}
