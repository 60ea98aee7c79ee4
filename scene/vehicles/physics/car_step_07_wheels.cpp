#include "core/gm/gm_angles.h"
#include "core/gm/gm_motion.h"
#include "scene/vehicles/physics/car_step_07.h"

using enum SCarPhyState::ERpmMode;

void CCarStep07::UpdateDriftMode()
{
    const bool wasDrifting = Car.IsDrifting;
    Car.IsDrifting = Car.GroundContact && (Car.GroundMaterialCoefs.Grip < 0.99999f ||
                                           LateralSpeedKmh > Tuning.Normal_VehicleLateralSpeedMax ||
                                           VehicleBrakeSpeed >= Tuning.Normal_VehicleBrakeSpeedMax);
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
        Car.SteerAngle = -Inputs.Steer * Tuning.InputSteerAngleMaxDeg * (kPi / 180);
        return;
    }
    GmApproach(&Car.SmoothGas, Inputs.Gas, Tuning.InputGasSmoothSpeed, Dt);
    GmApproach(&Car.SmoothBrake, Inputs.Brake, Tuning.InputBrakeSmoothSpeed, Dt);
    if (Car.IsDrifting)
        SteerInDrift();
    else
        SteerWithGrip();
}

static float AngleOfRadius(float radius) { return radius < 1e-5f ? 0 : ClampedAsin(1 / radius); }

void CCarStep07::SteerWithGrip()
{
    const float maxAngle = AngleOfRadius(EvaluateCurve(Tuning.Normal_InputSteerRadiusFromSpeed, FrontSpeedKmh));
    const float target = -Inputs.Steer * maxAngle, steer = std::fabs(Inputs.Steer);
    float rate = steer < 0.1f ? Tuning.Normal_InputSteerAngleSmoothSpeedReset * maxAngle
                              : Tuning.Normal_InputSteerAngleSmoothSpeed_Steer * std::fabs(Car.SteerAngle - target);
    if (steer < 0.01f) rate = std::max(rate, 0.01f);
    if (std::fabs(Car.SteerAngle) > maxAngle) rate = Tuning.Normal_InputSteerAngleSmoothSpeed_OverSteer;
    GmApproach(&Car.SteerAngle, target, Tuning.Normal_InputSteerSensitivity * rate, Dt);
    Car.SlippingBackCoef = 1;
    if (Car.DebugData) Car.DebugData->InputSteerAngleMax = maxAngle;
}

void CCarStep07::SteerInDrift()
{
    const float maxAngle = AngleOfRadius(EvaluateCurve(Tuning.Drifting_InputSteerRadiusFromSpeed, HSpeedKmh));
    const float slipDegrees = std::fabs(SlipAngle) * (180 / kPi), steer = Inputs.Steer;
    const CCurveRef* steerRates = &Tuning.Drifting_InputSteerAngleSmoothSpeedFromSlipAngle_StopSteer;
    float backTarget = 1, backRate = Tuning.Drifting_BackCoefSmoothSpeed_StopSteer;
    const bool isCountering =
        std::fabs(steer) >= 1e-5f && Car.DriftDirection != 0 && (steer < 0) != (Car.DriftDirection < 0);
    if (isCountering) {
        steerRates = &Tuning.Drifting_InputSteerAngleSmoothSpeedFromSlipAngle_CounterSteer;
        backRate = Tuning.Drifting_BackCoefSmoothSpeed_CounterSteer;
    } else if (steer != 0 && std::fabs(Car.PrevInputs.Steer) <= std::fabs(steer)) {
        steerRates = &Tuning.Drifting_InputSteerAngleSmoothSpeedFromSlipAngle_Steer;
        backTarget = EvaluateCurve(Tuning.Drifting_BackCoefFromSlipAngle, slipDegrees);
        backRate = Tuning.Drifting_BackCoefSmoothSpeed_Steer;
    }
    if (Now < Car.DriftBackCoefDisabledUntil) Car.SlippingBackCoef = backTarget = 1;
    GmApproach(&Car.SlippingBackCoef, backTarget, backRate, Dt);
    const float steerRate = Tuning.Drifting_InputSteerSensitivity * EvaluateCurve(*steerRates, slipDegrees);
    GmApproach(&Car.SteerAngle, -steer * maxAngle, steerRate, Dt);
    if (Car.DebugData) Car.DebugData->InputSteerAngleMax = maxAngle;
}

float CCarStep07::ComputeTurboForce(float accelCurve, float pedal) const
{
    const float accel = TimeMs < Car.TurboAccelEnd ? Car.TurboAccel * accelCurve * pedal : 0;
    return TimeMs < Car.TurboConstantEnd ? accel + Car.TurboConstant : accel;
}

static float SmoothStep(float low, float high, float x)
{
    const float e = Ramp(x, low, high);
    return 3 * e * e - 2 * e * e * e;
}

float CCarStep07::ComputeAccelForce(float accelCurve, float pedal, float accelAdherence) const
{
    if (Car.NoEngine || DrivingWheels == 0) return 0;
    const bool isTakingOff = Car.CurGear <= 1 && Car.RpmUpdtMode == kTakeOff;
    const float max = Tuning.EngineMaxRPM;
    const float takeOff =
        isTakingOff ? SmoothStep(Tuning.EngineIdleRPM / max, 1, Car.CurRPM / max) * Tuning.TakeOffBoost : 1;
    const float wall = Now < Car.AntiWallHitUntil ? Tuning.AntiWallHitAccelCoef : 1;
    return float(DrivingWheelsInContact) / float(DrivingWheels) * Car.GroundMaterialCoefs.AccelerationCoef * pedal *
           (Car.IsInWater ? 0.5f : 1) * accelCurve * takeOff * wall * accelAdherence;
}

void CCarStep07::ApplyWheelForces07(float accelAdherence)
{
    const bool isForward = Car.CurGear != 0, isDrifting = Car.IsDrifting;
    const float backCoef = isDrifting ? 1 - EvaluateCurve(Tuning.Drifting_BackCoefIntensityFromSpeed, HSpeedKmh) *
                                                (1 - Car.SlippingBackCoef)
                                      : 1;
    GmVec3 x = { 1, 0, 0 }, y = { 0, 1, 0 }, z = { 0, 0, 1 };
    if (Tuning.UseRealGroundReferential) {
        x = Car.ToLocal(Car.GroundRight);
        y = Car.ToLocal(Car.GroundNormal);
        z = Car.ToLocal(Car.GroundForward);
    }
    const float pedal = isForward ? Car.SmoothGas : -Car.SmoothBrake;
    const float accelCurve = EvaluateCurve(isForward ? Tuning.AccelCurve : Tuning.AccelCurveRear, FrontSpeedKmh);
    const float turboForce = ComputeTurboForce(accelCurve, pedal);
    const float accelForce = ComputeAccelForce(accelCurve, pedal, accelAdherence);
    const float wallTransfer = Now < Car.AntiWallHitUntil ? Tuning.AntiWallHitSpeedTransfertCoef : 1;
    const float torqueGrip = std::max(Tuning.AdherenceMin_ForTorque, Grip);
    const float materialGrip = Car.GroundMaterialCoefs.Grip, mass = Car.MassProps.Mass;
    const float centerY = Car.MassProps.CenterOfMass.y;
    const float brake = EvaluateCurve(isDrifting ? Tuning.Drifting_VehicleBrakeForce_FromVehicleBrakeSpeed
                                                 : Tuning.Normal_VehicleBrakeForce_FromVehicleBrakeSpeed,
                                      VehicleBrakeSpeed) *
                        materialGrip;
    const float vehicleLateral =
        isDrifting && isForward
            ? EvaluateCurve(Tuning.Drifting_VehicleLateralForce_FromVehicleLateralSpeed, LateralSpeedKmh)
            : 0;
    const float slipLateral =
        isDrifting ? Tuning.Drifting_VehicleLateralSpeedMin : Tuning.Normal_VehicleLateralSpeedMax;
    const float slipBrake = isDrifting ? Tuning.Drifting_VehicleBrakeSpeedMin : Tuning.Normal_VehicleBrakeSpeedMax;
    const float steerSin = std::sin(Car.SteerAngle), steerCos = std::cos(Car.SteerAngle);
    float lift = 0;

    for (SCarPhyWheel& wheel : Car.GetWheels()) {
        const GmVec3& ground = wheel.ModelWheel->GroundPoint;
        const bool isFront = wheel.ModelWheel->WheelIsSteering;
        const GmVec3 point = { ground.x, centerY + (ground.y - centerY) * Tuning.Rollover * RollAdherence, ground.z };
        wheel.SteerAngle = isFront ? Car.SteerAngle : 0;
        const float s = isFront ? steerSin : 0, c = isFront ? steerCos : 1;
        const GmVec3 forward = x * s + z * c, lateral = x * c - z * s;
        wheel.WorldForward = Car.ToWorld(forward);
        wheel.WorldLateral = Car.ToWorld(lateral);
        const GmVec3 velocity = Car.Body->GetLocalPointVelocity(point);
        wheel.ForwardSpeed = Dot(velocity, forward);
        const float slide = Dot(velocity, lateral), slideKmh = std::fabs(SpeedToKmh(slide));

        const float drifting = EvaluateCurve(Tuning.Drifting_WheelLateralForce_FromWheelLateralSpeed, slideKmh);
        const float share = std::fabs(c) < 1e-5f ? 1 : c; // of the slide that the wheel meets; divided by below
        float lateralGrip, torqueLateral;
        if (isDrifting) {
            torqueLateral = share * (isFront ? 1 : backCoef) * drifting + vehicleLateral;
            lateralGrip = materialGrip * torqueLateral;
        } else {
            const float normal = EvaluateCurve(Tuning.Normal_WheelLateralForce_FromWheelLateralSpeed, slideKmh);
            torqueLateral = lateralGrip = share * (drifting + (normal - drifting) * Adherence) * materialGrip;
        }
        if (isDrifting && isForward) { // part of the slide becomes speed
            const GmVec3 dir = NormalizedOr(velocity, {});
            const float transfer = accelAdherence * wallTransfer * std::fabs(Dot(dir, lateral)) *
                                   std::fabs(mass * lateralGrip) * Dot(dir, forward) * Car.SmoothGas *
                                   Tuning.Drifting_TransfertForceCoef;
            if (transfer > 0) AddWheelForce(forward, point, transfer, 0, -1, -1, ECarForce::Fake);
        }
        wheel.Slipping = slideKmh >= slipLateral || VehicleBrakeSpeed >= slipBrake ? 1 : 0;

        const float against = slide < 0 ? mass : -mass;
        const float force = lateralGrip * Grip * against, torque = torqueLateral * against * torqueGrip;
        const float liftBefore = Car.Body->Force.y, clamp = Tuning.SteerTorqueZMax;
        AddWheelForce(x, point, force, torque, -1, clamp, ECarForce::Left);
        AddWheelForce(z, point, -s * force / share, -s * torque / share, -1, clamp, ECarForce::Front);
        lift += Car.Body->Force.y - liftBefore;

        const float brakeForce = brake * Grip * (Velocity.z < 0 ? mass : -mass);
        Car.AddForceWithScaledTorque(z * brakeForce, point, Tuning.BrakeTorqueCoef, ECarForce::Brake);
        wheel.LateralForce = force;
        wheel.BrakeForce = brakeForce;
        if (DrivingWheelsInContact == 0) continue;
        if (wheel.IsDriving)
            Car.AddForceWithScaledTorque(forward * (accelForce / float(DrivingWheels)), point, Tuning.AccelTorqueCoef,
                                         ECarForce::Accel);
        Car.AddForceWithScaledTorque(forward * (turboForce / float(Car.WheelCount) * Grip),
                                     { ground.x, centerY, ground.z }, Tuning.AccelTorqueCoef, ECarForce::Accel);
    }

    const float slowDown = EvaluateCurve(Tuning.SteerSlowDownFromSpeed, std::fabs(FrontSpeedKmh));
    Car.AddForce({ 0, 0, -Grip * std::fabs(Car.SteerAngle) * slowDown }, ECarForce::Fake);
    const float antiLift = (1 - AntiSteerUp) * Tuning.AdherenceAntiSteerUpCoef;
    if (lift > 0 && antiLift > 1e-5f) Car.Body->Force.y -= lift * antiLift;

    if (SCarDebugData* data = Car.DebugData.get()) {
        data->DriveReferential[0] = Car.ToWorld(x);
        data->DriveReferential[1] = Car.ToWorld(y);
        data->DriveReferential[2] = Car.ToWorld(z);
        data->TurboForce = turboForce;
        data->AccelForce = accelForce;
        data->SlippingBackCoef = Car.SlippingBackCoef;
    }
}

// The force acts at the centre of mass; what turns the car is given apart. A negative limit is none.
void CCarStep07::AddWheelForce(const GmVec3& dir, const GmVec3& point, float force, float torque, float clampX,
                               float clampZ, ECarForce kind)
{
    Car.AddForce(dir * force, kind);
    GmVec3 turn = Cross(point - Car.MassProps.CenterOfMass, dir * torque);
    if (clampX >= 0) turn.x = ClampReal(turn.x, -clampX, clampX);
    if (clampZ >= 0) turn.z = ClampReal(turn.z, -clampZ, clampZ);
    Car.Body->AddLocalTorque(turn);
}
