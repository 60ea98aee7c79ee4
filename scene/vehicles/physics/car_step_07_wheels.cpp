/*
 * Turns the pedals, the steering, the turbo and the sliding of the tyres into forces on the car.
 * The drift mode selects the steering rules, the brake curve and the way the tyres grip. For the
 * forces, the values that all wheels share are worked out once, and then each wheel adds its
 * lateral force, its brake force and, while a driving wheel touches the ground, its part of the
 * drive and turbo. The adherence members and the slip values must be up to date before that, as
 * they scale the forces or select their curves.
 */
#include "core/gm/gm_angles.h"
#include "core/gm/gm_motion.h"
#include "scene/vehicles/physics/car_step_07.h"

using enum SCarPhyState::ERpmMode;

void CCarStep07::UpdateDriftMode()
{
    const bool wasDrifting = Car.IsDrifting;
    // Judged afresh in each step, so a drift ends as soon as none of the three causes holds or the
    // car leaves the ground.
    Car.IsDrifting = Car.GroundContact && (Car.GroundMaterialCoefs.Grip < 0.99999f ||
                                           LateralSpeedKmh > Tuning.Normal_VehicleLateralSpeedMax ||
                                           BrakeTimesFrontSpeedKmh >= Tuning.Normal_VehicleBrakeSpeedMax);
    // Cleared on entering and on leaving. Within a drift, the first slip angle above 5 degrees
    // sets the direction, which then stays even if the slip changes sides.
    if (Car.IsDrifting != wasDrifting) Car.DriftDirection = 0;
    constexpr float k5Degrees = 0.0872665f;
    if (Car.IsDrifting && Car.DriftDirection == 0 && std::fabs(SlipAngle) > k5Degrees)
        Car.DriftDirection = SlipAngle < 0 ? -1 : 1;
}

void CCarStep07::UpdateInputsAndSteering07()
{
    if (Car.UseRawInputs) {
        Car.SmoothGas = Inputs.Gas;
        Car.SmoothBrake = Inputs.Brake;
        // Steering to the positive side gives a negative wheel angle, here as in the smoothed
        // cases.
        Car.SteerAngle = -Inputs.Steer * Tuning.InputSteerAngleMaxDeg * (kPi / 180);
        return;
    }
    GmApproach(&Car.SmoothGas, Inputs.Gas, Tuning.InputGasSmoothSpeed, Dt);
    GmApproach(&Car.SmoothBrake, Inputs.Brake, Tuning.InputBrakeSmoothSpeed, Dt);
    if (Car.IsDrifting)
        UpdateSteerAngleInDrift();
    else
        UpdateSteerAngleWithGrip();
}

// A radius of 2 gives 30 degrees. Below 1, the quotient leaves the domain of the arcsine, hence
// the clamped version, and a radius near 0 means no steering at all.
static float AngleOfRadius(float radius) { return radius < 1e-5f ? 0 : ClampedAsin(1 / radius); }

void CCarStep07::UpdateSteerAngleWithGrip()
{
    const float maxAngle = AngleOfRadius(EvaluateCurve(Tuning.Normal_InputSteerRadiusFromSpeed, FrontSpeedKmh));
    const float target = -Inputs.Steer * maxAngle, steer = std::fabs(Inputs.Steer);
    // Near the centre the rate is fixed for a given speed. Otherwise it shrinks with the remaining
    // angle, so the wheels slow down as they near the target.
    float rate = steer < 0.1f ? Tuning.Normal_InputSteerAngleSmoothSpeedReset * maxAngle
                              : Tuning.Normal_InputSteerAngleSmoothSpeed_Steer * std::fabs(Car.SteerAngle - target);
    if (steer < 0.01f) rate = std::max(rate, 0.01f);
    // Comes last to override the rates above. The limit depends on speed, so an angle that was
    // allowed before can now be too large.
    if (std::fabs(Car.SteerAngle) > maxAngle) rate = Tuning.Normal_InputSteerAngleSmoothSpeed_OverSteer;
    GmApproach(&Car.SteerAngle, target, Tuning.Normal_InputSteerSensitivity * rate, Dt);
    // The next drift thus starts with the full grip of the back wheels.
    Car.SlippingBackCoef = 1;
    if (Car.DebugData) Car.DebugData->InputSteerAngleMax = maxAngle;
}

void CCarStep07::UpdateSteerAngleInDrift()
{
    const float maxAngle = AngleOfRadius(EvaluateCurve(Tuning.Drifting_InputSteerRadiusFromSpeed, HSpeedKmh));
    const float slipDegrees = std::fabs(SlipAngle) * (180 / kPi), steer = Inputs.Steer;
    const CCurveRef* steerRates = &Tuning.Drifting_InputSteerAngleSmoothSpeedFromSlipAngle_StopSteer;
    float backTarget = 1, backRate = Tuning.Drifting_BackCoefSmoothSpeed_StopSteer;
    // Counter-steering means steering to the other side than DriftDirection: with a direction of
    // -1, a steer of 0.5 counters. Before a direction is set, nothing counts as countering.
    const bool isCountering =
        std::fabs(steer) >= 1e-5f && Car.DriftDirection != 0 && (steer < 0) != (Car.DriftDirection < 0);
    if (isCountering) {
        steerRates = &Tuning.Drifting_InputSteerAngleSmoothSpeedFromSlipAngle_CounterSteer;
        backRate = Tuning.Drifting_BackCoefSmoothSpeed_CounterSteer;
    } else if (steer != 0 && std::fabs(Car.PrevInputs.Steer) <= std::fabs(steer)) {
        // Only for steering that is held or increased. Easing off from 0.8 to 0.6 keeps the
        // StopSteer values chosen above, which bring the back coefficient towards 1.
        steerRates = &Tuning.Drifting_InputSteerAngleSmoothSpeedFromSlipAngle_Steer;
        backTarget = EvaluateCurve(Tuning.Drifting_BackCoefFromSlipAngle, slipDegrees);
        backRate = Tuning.Drifting_BackCoefSmoothSpeed_Steer;
    }
    // Sets both the value and its target, so the approach in the next line changes nothing.
    if (NowNs < Car.DriftBackCoefDisabledUntil) Car.SlippingBackCoef = backTarget = 1;
    GmApproach(&Car.SlippingBackCoef, backTarget, backRate, Dt);
    const float steerRate = Tuning.Drifting_InputSteerSensitivity * EvaluateCurve(*steerRates, slipDegrees);
    GmApproach(&Car.SteerAngle, -steer * maxAngle, steerRate, Dt);
    if (Car.DebugData) Car.DebugData->InputSteerAngleMax = maxAngle;
}

float CCarStep07::ComputeTurboForce(float accelCurve, float pedal) const
{
    // This part follows the pedal and turns negative in reverse gear, whereas the constant part
    // ignores both the pedal and the gear. Each has its own end time, and they add up while both
    // last.
    const float accel = TimeMs < Car.TurboAccelEnd ? Car.TurboAccel * accelCurve * pedal : 0;
    return TimeMs < Car.TurboConstantEnd ? accel + Car.TurboConstant : accel;
}

static float SmoothStep(float low, float high, float x)
{
    const float e = Ramp(x, low, high);
    // Flat at both ends: 0.25 gives 0.156, 0.5 gives 0.5.
    return 3 * e * e - 2 * e * e * e;
}

float CCarStep07::ComputeAccelForce(float accelCurve, float pedal, float accelAdherence) const
{
    // Also protects the division by DrivingWheels below.
    if (Car.NoEngine || DrivingWheels == 0) return 0;
    const bool isTakingOff = Car.CurGear <= 1 && Car.RpmUpdtMode == kTakeOff;
    const float max = Tuning.EngineMaxRPM;
    // During take-off the force grows from 0 at idle speed to TakeOffBoost times the normal force
    // at the maximum speed.
    const float takeOff =
        isTakingOff ? SmoothStep(Tuning.EngineIdleRPM / max, 1, Car.CurRPM / max) * Tuning.TakeOffBoost : 1;
    const float wall = NowNs < Car.AntiWallHitUntil ? Tuning.AntiWallHitAccelCoef : 1;
    // Driving wheels in the air lower the total here. With one of two touching, the total is
    // halved, and ApplyWheelForces07 still splits it evenly over both.
    return float(DrivingWheelsInContact) / float(DrivingWheels) * Car.GroundMaterialCoefs.AccelerationCoef * pedal *
           (Car.IsInWater ? 0.5f : 1) * accelCurve * takeOff * wall * accelAdherence;
}

CCarStep07::SCommonWheelValues CCarStep07::GetCommonWheelValues(float accelAdherence) const
{
    SCommonWheelValues common;
    if (Tuning.UseRealGroundReferential) {
        common.Right = Car.ToLocal(Car.GroundRight);
        common.Up = Car.ToLocal(Car.GroundNormal);
        common.Forward = Car.ToLocal(Car.GroundForward);
    }
    common.SteerSin = std::sin(Car.SteerAngle);
    common.SteerCos = std::cos(Car.SteerAngle);
    const bool isForward = Car.CurGear != 0;
    const float pedal = isForward ? Car.SmoothGas : -Car.SmoothBrake;
    const float accelCurve = EvaluateCurve(isForward ? Tuning.AccelCurve : Tuning.AccelCurveRear, FrontSpeedKmh);
    common.TotalTurboForce = ComputeTurboForce(accelCurve, pedal);
    common.TotalAccelForce = ComputeAccelForce(accelCurve, pedal, accelAdherence);

    const float brake = EvaluateCurve(Car.IsDrifting ? Tuning.Drifting_VehicleBrakeForce_FromVehicleBrakeSpeed
                                                     : Tuning.Normal_VehicleBrakeForce_FromVehicleBrakeSpeed,
                                      BrakeTimesFrontSpeedKmh);
    // Points against the car's motion along its z axis. Each wheel gets this value in full, as it
    // is not divided by the number of wheels.
    common.BrakeForcePerWheel =
        brake * Car.GroundMaterialCoefs.Grip * AdherenceAtSpeed * (Velocity.z < 0 ? 1 : -1) * Car.MassProps.Mass;
    if (!Car.IsDrifting) return common;

    // With an intensity of 0.5 and a SlippingBackCoef of 0.4, the back wheels keep 1 - 0.5 * 0.6 =
    // 0.7 of their grip.
    common.BackCoef -=
        EvaluateCurve(Tuning.Drifting_BackCoefIntensityFromSpeed, HSpeedKmh) * (1 - Car.SlippingBackCoef);
    // A drift in reverse gear gets neither the extra lateral grip nor the forward push, which stay
    // 0.
    if (!isForward) return common;
    common.VehicleLateralGrip =
        EvaluateCurve(Tuning.Drifting_VehicleLateralForce_FromVehicleLateralSpeed, LateralSpeedKmh);
    common.ForwardPushCoef = accelAdherence *
                             (NowNs < Car.AntiWallHitUntil ? Tuning.AntiWallHitSpeedTransfertCoef : 1) * Car.SmoothGas *
                             Tuning.Drifting_TransfertForceCoef;
    return common;
}

void CCarStep07::ApplyWheelForces07(float accelAdherence)
{
    const SCommonWheelValues common = GetCommonWheelValues(accelAdherence);
    float lift = 0;
    for (SCarPhyWheel& wheel : Car.GetWheels()) {
        const bool isFront = wheel.ModelWheel->WheelIsSteering;
        const GmVec3 &x = common.Right, &z = common.Forward, &ground = wheel.ModelWheel->GroundPoint;
        const float s = isFront ? common.SteerSin : 0, c = isFront ? common.SteerCos : 1;
        // `center` lies at the height of the centre of mass, where a sideways force has no lever
        // to roll the car.
        const GmVec3 forward = x * s + z * c, center = { ground.x, Car.MassProps.CenterOfMass.y, ground.z };
        // Rollover and RollAdherence lower the point towards the ground. With the ground at -0.3,
        // the centre of mass at 0.2 and a product of 0.5, it ends up at -0.05.
        const GmVec3 point = center + GmVec3{ 0, (ground.y - center.y) * Tuning.Rollover * RollAdherence, 0 };
        wheel.SteerAngle = isFront ? Car.SteerAngle : 0;
        wheel.WorldForward = Car.ToWorld(forward);
        wheel.WorldLateral = Car.ToWorld(x * c - z * s);
        lift += ApplyLateralForcesAndGetLift(wheel, common, forward, point, s, c);

        wheel.BrakeForce = common.BrakeForcePerWheel;
        // Braking acts along the common forward axis, even for a steered wheel, and also when no
        // driving wheel touches the ground.
        Car.AddForceWithScaledTorque(z * common.BrakeForcePerWheel, point, Tuning.BrakeTorqueCoef, ECarForce::Brake);
        if (DrivingWheelsInContact == 0) continue;
        if (wheel.IsDriving)
            Car.AddForceWithScaledTorque(forward * (common.TotalAccelForce / float(DrivingWheels)), point,
                                         Tuning.AccelTorqueCoef, ECarForce::Accel);
        // Unlike the drive force, the turbo is spread over all wheels and scaled by
        // AdherenceAtSpeed.
        Car.AddForceWithScaledTorque(forward * (common.TotalTurboForce / float(Car.WheelCount) * AdherenceAtSpeed),
                                     center, Tuning.AccelTorqueCoef, ECarForce::Accel);
    }

    const float slowDown = EvaluateCurve(Tuning.SteerSlowDownFromSpeed, std::fabs(FrontSpeedKmh));
    // The further the wheels are turned, the harder this pushes towards the back of the car.
    Car.AddForce({ 0, 0, -AdherenceAtSpeed * std::fabs(Car.SteerAngle) * slowDown }, ECarForce::Fake);
    const float antiLift = (1 - SteerUpAdherence) * Tuning.AdherenceAntiSteerUpCoef;
    // With a lift of 1000, a SteerUpAdherence of 0.25 and a coefficient of 1, 750 is taken off
    // again. Tyre forces that press the car down are left alone.
    if (lift > 0 && antiLift > 1e-5f) Car.Body->Force.y -= lift * antiLift;

    if (SCarDebugData* data = Car.DebugData.get()) {
        std::ranges::transform(std::array{ common.Right, common.Up, common.Forward }, data->DriveReferential,
                               [&](const GmVec3& axis) { return Car.ToWorld(axis); });
        data->TurboForce = common.TotalTurboForce;
        data->AccelForce = common.TotalAccelForce;
        data->SlippingBackCoef = Car.SlippingBackCoef;
    }
}

// Applies the force with which the tyre resists sliding. Returns the part of this force that points up in the world.
float CCarStep07::ApplyLateralForcesAndGetLift(SCarPhyWheel& wheel, const SCommonWheelValues& common,
                                               const GmVec3& forward, const GmVec3& point, float steerSin,
                                               float steerCos)
{
    const GmVec3 velocity = Car.Body->GetLocalPointVelocity(point);
    const GmVec3 lateral = common.Right * steerCos - common.Forward * steerSin;
    wheel.ForwardSpeed = Dot(velocity, forward);
    const float slide = Dot(velocity, lateral), slideKmh = std::fabs(SpeedToKmh(slide));
    const float mass = Car.MassProps.Mass, materialGrip = Car.GroundMaterialCoefs.Grip;

    // The grip is scaled by the cosine, and `toFront` below is minus the tangent. With a cosine of
    // 0.8 and a sine of 0.6, a force of 100 becomes 80 along Right and -60 along Forward, which is
    // again 100 along the wheel's lateral axis. VehicleLateralGrip is added without this scaling.
    const float share = std::fabs(steerCos) < 1e-5f ? 1 : steerCos; // the code below divides by `share`
    const float drifting = EvaluateCurve(Tuning.Drifting_WheelLateralForce_FromWheelLateralSpeed, slideKmh);
    float grip, torqueGrip;
    if (Car.IsDrifting) {
        torqueGrip =
            share * (wheel.ModelWheel->WheelIsSteering ? 1 : common.BackCoef) * drifting + common.VehicleLateralGrip;
        // In a drift, the material weakens only the force, not the turning. With grip, it weakens
        // both.
        grip = materialGrip * torqueGrip;
        const GmVec3 dir = NormalizedOr(velocity, {}); // with gas, the slide of a drift pushes the car forwards
        // The two products with `dir` make the push strongest when the wheel moves at 45 degrees
        // to its heading. It fades to 0 both straight ahead and fully sideways.
        const float forwardPush =
            common.ForwardPushCoef * std::fabs(Dot(dir, lateral)) * std::fabs(mass * grip) * Dot(dir, forward);
        if (forwardPush > 0) AddWheelForce(forward, point, forwardPush, 0, ECarForce::Fake);
    } else {
        const float normal = EvaluateCurve(Tuning.Normal_WheelLateralForce_FromWheelLateralSpeed, slideKmh);
        // An Adherence of 1 uses the normal curve alone, and 0 the drifting curve alone.
        torqueGrip = grip = share * (drifting + (normal - drifting) * Adherence) * materialGrip;
    }
    const float slipLateral =
        Car.IsDrifting ? Tuning.Drifting_VehicleLateralSpeedMin : Tuning.Normal_VehicleLateralSpeedMax;
    const float slipBrake = Car.IsDrifting ? Tuning.Drifting_VehicleBrakeSpeedMin : Tuning.Normal_VehicleBrakeSpeedMax;
    // UpdateWheelSpin07 reads this to decide whether the wheel simply rolls with the ground.
    wheel.Slipping = slideKmh >= slipLateral || BrakeTimesFrontSpeedKmh >= slipBrake ? 1 : 0;

    // `liftBefore` is read after the forward push, so the returned lift covers only the two
    // lateral parts below.
    const float against = slide < 0 ? mass : -mass, liftBefore = Car.Body->Force.y;
    const float force = grip * AdherenceAtSpeed * against;
    // The lower bound keeps the steering able to turn the car: with an AdherenceAtSpeed of 0.1 and
    // a bound of 0.4, the turning uses 0.4.
    const float turningForce = torqueGrip * against * std::max(Tuning.AdherenceMin_ForTorque, AdherenceAtSpeed);
    const float toFront = -steerSin / share;
    AddWheelForce(common.Right, point, force, turningForce, ECarForce::Left);
    AddWheelForce(common.Forward, point, toFront * force, toFront * turningForce, ECarForce::Front);
    wheel.LateralForce = force;
    return Car.Body->Force.y - liftBefore;
}

// Applies `force` at the centre of mass, and turns the car as the force `turningForce` would do at `point`.
// SteerTorqueZMax limits how much this rolls the car.
void CCarStep07::AddWheelForce(const GmVec3& dir, const GmVec3& point, float force, float turningForce, ECarForce kind)
{
    Car.AddForce(dir * force, kind);
    GmVec3 turn = Cross(point - Car.MassProps.CenterOfMass, dir * turningForce);
    const float limit = Tuning.SteerTorqueZMax;
    // A negative SteerTorqueZMax switches the limit off, while 0 removes this part of the torque
    // entirely.
    if (limit >= 0) turn.z = ClampReal(turn.z, -limit, limit);
    Car.Body->AddLocalTorque(turn);
}
