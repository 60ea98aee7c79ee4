/*
 * Turns one physics step of a car into forces and torques for the gameplay models "01" to "05".
 * Each StepModel function builds a step object, runs it once and drops it, so members such as
 * HasAxleSlip start afresh, while what must outlast the step, such as DriftState or LastSlipTime,
 * is written to Car. A run applies the damper forces first, then drive and steering if IsTouching
 * is set, and air control and turbo last. UpdateReverseWish comes before the drive, because
 * GetDrivePedal reads WantsReverse.
 */
#include "scene/vehicles/physics/classic_car_step.h"

namespace {

// Models "01" to "03". Only cars of model "02" drive; the others fall and roll.
struct SCarStep01 : CClassicCarStep {
    using CClassicCarStep::CClassicCarStep;

    void Run()
    {
        UpdateBeforeDriving(false);
        const bool drives = Tuning.GameplayModel == EVehicleGameplayModel::Model02;
        for (SCarPhyWheel& wheel : Car.GetWheels()) {
            ApplyDamperForce(wheel);
            // A negative SideFrictionCoef switches the side force of the single wheels off.
            if (drives && wheel.HasContact && Tuning.SideFrictionCoef >= 0) ApplySideSlip(wheel);
        }
        if (drives && IsTouching) {
            UpdateReverseWish();
            ApplyYawFrictionAndSteering(GetLowSpeedSteerFactor());
            Car.AddTorque({ -Tuning.PitchFromDriveCoef * ApplyDriveAndBrake(GetDrive()), 0, 0 }, ECarForce::Tilt);
        }
        UpdateAirControlAndTurbo();
    }

    // The loss from steering while sliding is taken off the curve before the pedal and the turbo
    // scale it, so it vanishes when both are 0. With a curve of 10, a loss of 2, full gas on
    // normal ground and a turbo of 0.5, the drive is 8 * 1.5 = 12. Without an engine only the
    // turbo pushes, with no loss: 10 * 0.5 = 5.
    float GetDrive() const
    {
        const float curve = EvaluateAtSpeed(Tuning.AccelCurve, Velocity.z);
        if (Car.NoEngine) return curve * GetTurboAccel();
        const float slide = std::min(std::fabs(0.5f * Tuning.SideFrictionCoef * Velocity.x),
                                     EvaluateAtSpeed(Tuning.MaxSideFrictionFromSpeed, Velocity.z) * Ground.Grip);
        const float loss = Tuning.DriveLossCoef * slide * std::fabs(Car.CurSteer) *
                           EvaluateAtSpeed(Tuning.DriveLossFromSpeed, Velocity.z);
        return (curve - loss) * (Ground.AccelerationCoef * GetDrivePedal() + GetTurboAccel());
    }
};

// Model "04": friction acts on two axles instead of the single wheels. Hard braking starts a drift, in which the front
// axle is turned aside.
struct SCarStep04 : CClassicCarStep {
    using CClassicCarStep::CClassicCarStep;

    // Braking over the limit leads from kNoDrift to kStarting, and letting go of the steering
    // leads on to kDrifting. UpdateDrift can end both of these states.
    enum { kNoDrift, kStarting, kDrifting };

    void Run()
    {
        UpdateBeforeDriving(false);
        for (const SCarPhyWheel& wheel : Car.GetWheels()) ApplyDamperForce(wheel);
        if (IsTouching) ApplyGroundForces();
        const bool isDrifting = Car.DriftState != kNoDrift;
        for (SCarPhyWheel& wheel : Car.GetWheels()) wheel.IsSlipping = isDrifting;
        Car.AnySlipping = isDrifting;
        UpdateAirControlAndTurbo();
    }

    void ApplyGroundForces()
    {
        UpdateReverseWish();
        // The angle is taken from the direction of travel, so the front axle points along the
        // velocity and has no side slide at first. At 5 sideways and 5 forwards it is 45 degrees.
        if (Car.DriftState == kStarting && std::fabs(Car.CurSteer) < 1e-5f) {
            Car.DriftState = kDrifting;
            Car.DriftAngle = std::atan2(Velocity.x, Velocity.z);
        }
        const float angle = Car.DriftState == kStarting   ? -Car.CurSteer * Tuning.DriftStartAngle
                            : Car.DriftState == kDrifting ? Car.DriftAngle
                                                          : 0;
        const GmVec3 frontSide = { std::cos(angle), 0, -std::sin(angle) }, front = { -frontSide.z, 0, frontSide.x };
        // Each axle gives half of the friction. Both forces act without a lever arm, so they never
        // turn the car: yaw comes only from the torques below.
        Car.AddForce(frontSide * (0.5f * AxleFriction(frontSide)), ECarForce::Friction);
        Car.AddForce({ 0.5f * AxleFriction({ 1, 0, 0 }), 0, 0 }, ECarForce::Friction);
        const float yaw = AngularVelocity.y;
        const float damping = Tuning.YawDampingLinear * yaw + Tuning.YawDampingQuadratic * std::fabs(yaw) * yaw;
        Car.AddTorque({ 0, -damping, 0 }, ECarForce::Friction);
        ApplyYawSteering();

        const float speed = Dot(Velocity, front);
        const float drivePedal = Car.NoEngine ? 0 : Ground.AccelerationCoef * GetDrivePedal();
        const float drive = EvaluateAtSpeed(Tuning.AccelCurve, speed) * (drivePedal + GetTurboAccel());
        const float brake = GetBrakeForce(speed, Tuning.BrakeForceMax);
        // This reads IsBrakeCapped, so it follows GetBrakeForce. Friction and steering are already
        // applied by now, so a drift that begins here changes them from the next step on.
        UpdateDrift();
        const float force = ReplaceForceAboveMaxSpeed(drive + brake, speed) * DriveSlopeFactor;
        Car.AddForce(front * force, ECarForce::Accel);
        Car.AddTorque({ -Tuning.PitchFromDriveCoef * force, 0, 0 }, ECarForce::Accel);
    }

    // Friction grows with the slide until the grip limits it. A slide of 2 with coefficients of 3
    // and 1 gives -(6 + 4) = -10, and a limit of 8 cuts this to -8.
    float AxleFriction(const GmVec3& side) const
    {
        const float slide = Dot(Velocity, side), size = std::fabs(slide);
        const float force = -(Tuning.AxleFrictionLinear * slide + Tuning.AxleFrictionQuadratic * slide * size);
        const float limit = EvaluateAtSpeed(Tuning.AxleGripFromLateralSpeed, size) * Ground.Grip * GripSlopeFactor *
                            (Car.DriftState != kNoDrift ? Tuning.DriftGripCoef : 1);
        return std::fabs(force) > limit ? NonZeroSignOf(force) * limit : force;
    }

    // YawDampingLinear is a factor here so that it cancels against the damping torque: without
    // quadratic damping or a drift, the yaw settles at a rate that does not depend on it. At a
    // speed of 20, with a YawSteerCoef of 1, a YawFromSpeed of 40 and full steering, this rate is
    // 0.5.
    void ApplyYawSteering()
    {
        const float strength = (Car.WantsReverse ? -1 : 1) * TotalSpeed * Tuning.YawSteerCoef * Tuning.YawDampingLinear;
        const float resistance = EvaluateAtSpeed(Tuning.YawFromSpeed, TotalSpeed), angle = std::fabs(Car.DriftAngle);
        if (Car.DriftState == kDrifting && angle > 1e-5f && std::fabs(Tuning.DriftHoldCoef) > 1e-5f) {
            // Dividing by this makes the torque grow with the drift angle, which replaces CurSteer
            // here. Steering then acts only through the change of the angle in UpdateDrift.
            const float divisor = resistance / (Tuning.DriftHoldCoef * angle);
            if (divisor > 1e-5f)
                Car.AddTorque({ 0, -NonZeroSignOf(Car.DriftAngle) * strength / divisor, 0 }, ECarForce::Friction);
        } else if (std::fabs(Car.CurSteer) > 1e-5f) {
            const float divisor = resistance * (Car.DriftState != kNoDrift ? Tuning.DriftYawCoef : 1);
            if (divisor > 1e-5f) Car.AddTorque({ 0, -Car.CurSteer * strength / divisor, 0 }, ECarForce::SideFriction);
        }
    }

    void UpdateDrift()
    {
        if (Car.DriftState == kNoDrift) {
            if (!IsBrakeCapped) return;
            Car.DriftState = kStarting;
            Car.DriftAngle = 0;
            Car.DriftStartSide = Car.CurSteer > 0 ? 1 : -1;
            return;
        }
        Car.DriftAngle = ClampReal(Car.DriftAngle + Tuning.DriftAngleRate * Car.CurSteer * Dt, -Tuning.DriftAngleMax,
                                   Tuning.DriftAngleMax);
        const bool isStraight = std::fabs(Velocity.x) < Tuning.DriftEndLateralSpeed && std::fabs(Car.CurSteer) < 1e-5f;
        // The drift also ends when countersteering has carried the angle past zero to the side
        // opposite to DriftStartSide.
        if (!isStraight && !(Car.DriftAngle * Car.DriftStartSide < 0)) return;
        Car.DriftState = kNoDrift;
        Car.DriftAngle = 0;
    }
};

struct SCarStep05 : CClassicCarStep {
    using CClassicCarStep::CClassicCarStep;

    void Run()
    {
        UpdateBeforeDriving(true);
        for (SCarPhyWheel& wheel : Car.GetWheels()) {
            ApplyDamperForce(wheel);
            if (wheel.HasContact && Tuning.SideFrictionCoef >= 0) ApplySideSlip(wheel);
        }
        if (IsTouching) {
            UpdateReverseWish();
            ApplyYawFrictionAndSteering(GetLowSpeedSteerFactor());
            // HasAxleSlip concerns the yaw friction, so it is read only after that friction has
            // been applied.
            if (HasAxleSlip) NoteSlip();
            const float force = ApplyDriveAndBrake(GetDrive()), max = Tuning.PitchFromDriveMax;
            if (!Car.IsInWater)
                Car.AddTorque({ -Tuning.PitchFromDriveCoef * ClampReal(force, -max, max), 0, 0 }, ECarForce::Accel);
        }
        Car.AnySlipping = HasAxleSlip || IsBrakeCapped;
        UpdateAirControlAndTurbo();
    }

    // While the car slips, the engine force is a mix: with a traction of 0.25, 4 while slipping
    // and 12 on the curve, it is 3 + 3 = 6. The loss is subtracted after the pedal has been
    // applied, so it slows the car even without gas.
    float GetDrive()
    {
        const float curve = EvaluateAtSpeed(Tuning.AccelCurve, Velocity.z), turbo = curve * GetTurboAccel();
        // This call also stores the time of the steering input, so it must run before the return
        // for a car without an engine.
        const bool losesDrive = HasSteeredLately();
        if (Car.NoEngine) return turbo;
        const float traction = GetTractionDespiteSlip();
        const float engine = (1 - traction) * Tuning.GetAccelWhileSlipping(Velocity.z) + traction * curve;
        const float loss =
            losesDrive ? EvaluateAtSpeed(Tuning.DriveLossFromSpeed, Velocity.z) * Tuning.DriveLossCoef : 0;
        return Ground.AccelerationCoef * GetDrivePedal() * engine + turbo - loss;
    }

    bool HasSteeredLately()
    {
        if (std::fabs(Inputs.Steer) > 1e-5f) {
            Car.LastSteerInputTime = TimeMs;
            Car.SteerInputWhileSlipping = HasAxleSlip;
        }
        // A negative start means that the event has not happened. With a window of 200 ms, a start
        // at 1000 counts up to and including 1200.
        const auto isWithin = [&](s64 start, s64 window) { return start >= 0 && TimeMs - start <= window; };
        // With SteerInputNoSlip, steering that began or went on during a slip costs no drive.
        // After a slip this lasts no longer than the slip itself did: a slip of 50 ms counts for
        // 50 ms, even if SlipLossWindow is 200.
        if (Tuning.SteerInputNoSlip &&
            (Car.SteerInputWhileSlipping ||
             isWithin(Car.LastSlipTime, std::min(s64(Tuning.SlipLossWindow), Car.SlipDuration))))
            return false;
        return isWithin(Car.LastSteerInputTime, Tuning.SteerInputWindow);
    }
};

} // namespace

void StepModel01(const SCarPhyStep& step) { SCarStep01(step).Run(); }
void StepModel04(const SCarPhyStep& step) { SCarStep04(step).Run(); }
void StepModel05(const SCarPhyStep& step) { SCarStep05(step).Run(); }
