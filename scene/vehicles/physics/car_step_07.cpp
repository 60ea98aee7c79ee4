/*
 * Computes the forces on a car for one sub-step and applies them to its body. Run first finds the
 * grip and the ground under the wheels, then handles engine, bumps, steering and dampers, and at
 * last applies either ground or air forces. Values for this sub-step live in the CCarStep07, while
 * those that must last, such as contact times and the stored turning speed, live in Car. Later
 * stages read what earlier ones wrote, so the calls in Run cannot be swapped freely.
 */
#include "scene/vehicles/physics/car_step_07.h"

#include "core/gm/gm_motion.h"

// Turns the angle limits of the tuning into cosines, which can be compared with Up.y.
static float CosDeg(float degrees) { return std::cos(degrees * (kPi / 180)); }

void StepModel07(const SCarPhyStep& step) { CCarStep07(step).Run(); }

CCarStep07::CCarStep07(const SCarPhyStep& step)
    : SCarPhyStep(step), Tuning(*Car.Tuning), Inputs(*Car.Inputs),
      HSpeed(std::sqrt(Velocity.x * Velocity.x + Velocity.z * Velocity.z)), HSpeedKmh(SpeedToKmh(HSpeed)),
      FrontSpeedKmh(SpeedToKmh(Velocity.z)), LateralSpeedKmh(std::fabs(SpeedToKmh(Velocity.x)))
{
    // Fades the slip angle out at low speed, where the direction of a tiny velocity means little.
    // Moving at 45 degrees with a share of 0.5 gives 22.5 degrees, stored in radians. The limits
    // are compared with HSpeed, not with km/h.
    const float slipShare = Ramp(HSpeed, Tuning.Drifting_SlipAngleHSpeedMin, Tuning.Drifting_SlipAngleHSpeedMax);
    SlipAngle = std::atan2(Velocity.x, Velocity.z) * slipShare;
}

void CCarStep07::Run()
{
    Car.Body->GravityScale = Car.HasAnyWheelContact() ? Tuning.GroundGravityCoef : Tuning.AirGravityCoef;
    Up = Car.GetUp();
    ComputeAdherence();
    // Bounce reads this copy, so it must be set before the bumps are applied.
    Car.Adherence = Adherence;
    BrakeTimesFrontSpeedKmh = GetSmoothBrakingPedal() * std::fabs(FrontSpeedKmh);
    // Must come before the bumps, whose contacts are classified by the ThreeWheelsContact that is
    // set here.
    UpdateGroundReferential();
    for (SCarPhyWheel& wheel : Car.GetWheels()) UpdateWheelDamper07(wheel);
    UpdateEngine07();
    ApplyMaterialBumps07();
    ApplyCeilingStop();
    UpdateDriftMode();
    UpdateInputsAndSteering07();
    ApplyDamperForces07();
    Car.UpdateWater(Gravity);
    ApplyPendingForce();

    // The sign of Up.y is ignored, so a car on its roof counts as upright and one on its side does
    // not. An Up.y of 0.255 gives a share of one half.
    const float uprightShare = Ramp(std::fabs(Up.y), 0.17f, 0.34f);
    const float dragForce = EvaluateCurve(Tuning.DragForceFromFrontSpeed, HSpeedKmh) *
                            std::max(Adherence, Tuning.AdherenceMin_ForDragForce);
    const float aerial = ApplyAerialForces(1 - uprightShare, dragForce);
    // What the push away from a slope claims is missing from the ground's drag: a share of 0.25
    // leaves 75 percent.
    const float groundDrag = dragForce * (1 - aerial);
    if (Car.GroundContact)
        ApplyGroundForces(groundDrag);
    else
        ApplyAirForces(dragForce, uprightShare);

    Car.AnySlipping = false;
    // Runs after the ground or air forces, because those decide whether a wheel slips.
    for (SCarPhyWheel& wheel : Car.GetWheels()) {
        wheel.IsSlipping = wheel.Slipping > 0;
        Car.AnySlipping |= wheel.IsSlipping;
        UpdateWheelSpin07(wheel);
        wheel.PointVelocity = Car.Body->GetLocalPointVelocity(wheel.ModelWheel->GroundPoint);
    }
    if (SCarDebugData* data = Car.DebugData.get()) {
        data->SteerAngle = Car.SteerAngle;
        data->SmoothGas = Car.SmoothGas;
        data->SmoothBrake = Car.SmoothBrake;
        data->SlipAngle = SlipAngle;
        data->AdherenceBase = AdherenceAtSpeed;
        data->DragForce = Car.GroundContact ? groundDrag : 0;
        data->AerialForceCoef = aerial;
        data->Now = NowNs;
    }
    // Stored at the end, so that the whole sub-step can still compare the inputs with the previous
    // ones.
    Car.PrevInputs = Inputs;
    Car.UpdateTurbo(TimeMs, FrontSpeedKmh);
}

void CCarStep07::ComputeAdherence()
{
    // A larger angle has a smaller cosine, so the maximum angle is the low end of the ramp. With
    // limits of 30 and 60 degrees, a tilt of 45 gives (0.707 - 0.5) / (0.866 - 0.5), or about
    // 0.57.
    Adherence = Ramp(Up.y, CosDeg(Tuning.AdherenceAngleMaxDeg), CosDeg(Tuning.AdherenceAngleMinDeg));
    RollAdherence = Ramp(Up.y, CosDeg(Tuning.AdherenceAngleMaxDeg_Roll), CosDeg(Tuning.AdherenceAngleMinDeg_Roll));
    SteerUpAdherence = Ramp(Up.y, 0, CosDeg(Tuning.AdherenceAngleMinDeg_AntiSteerUp));
    // Gives grip to a car that both falls and moves forward or sideways fast enough. If either
    // speed is below its minimum, the product is 0.
    const float ofVelocity = Ramp(-SpeedToKmh(Velocity.y), Tuning.AdherenceVel_VelYMin, Tuning.AdherenceVel_VelYMax) *
                             Ramp(HSpeedKmh, Tuning.AdherenceVel_VelHMin, Tuning.AdherenceVel_VelHMax) *
                             Tuning.AdherenceVelMax;
    AdherenceAtSpeed = std::max(Adherence, ofVelocity);
}

void CCarStep07::UpdateGroundReferential()
{
    // Without ground under the wheels, the axes and the material of the last ground stay in place,
    // and ApplyAerialForces still uses that old normal.
    if (const std::optional<SCarGround> ground = Car.GetAverageGround()) {
        GmVec3 normal;
        Car.GroundMaterialCoefs = *ground;
        for (const SCarPhyWheel& wheel : Car.GetWheels()) {
            if (!wheel.HasContact) continue;
            if (Car.GetGroundUnder(wheel).Grip >= 0.99999f)
                Car.GroundMaterialCoefs.Grip = 1; // the car has full grip if one of its wheels has it
            normal += wheel.ContactNormalSum;
        }
        Car.LastGroundContactTime = NowNs;
        normal.Normalize();
        Car.GroundNormal = Car.ToWorld(normal);
        // Lays the car's forward axis onto the ground. The second cross product needs no
        // normalizing, since its two inputs are at right angles and have length 1.
        Car.GroundRight = Cross(Car.GroundNormal, Car.Body->Location.GetAxisZ());
        Car.GroundRight.Normalize();
        Car.GroundForward = Cross(Car.GroundRight, Car.GroundNormal);
    }

    const bool isKept = IsBeforeEnd(Car.LastGroundContactTime, Tuning.KeepContactDuration);
    // Must run before GroundContact is overwritten: the old value tells whether the car has only
    // just landed.
    if (isKept && !Car.GroundContact)
        Car.DriftBackCoefDisabledUntil = NowNs + s64(Tuning.Drifting_BackCoefDisableDurationAfterLanding) * 1'000'000;
    Car.GroundContact = isKept;

    u32 touching = 0, recent = 0;
    for (SCarPhyWheel& wheel : Car.GetWheels()) {
        // Walls count here, as AnyContactTime is set for every class of contact. ContactTime below
        // is set by ground alone.
        touching += IsWithin(wheel.AnyContactTime, Tuning.KeepContactDuration);
        const bool isRecent = IsWithin(wheel.ContactTime, Tuning.DrivingWheelContactWindow);
        wheel.IsDriving = Car.IsWheelDriving(wheel);
        recent += isRecent;
        DrivingWheels += wheel.IsDriving;
        DrivingWheelsInContact += isRecent && wheel.IsDriving;
    }
    Car.ThreeWheelsContact = touching > 2;
    if (recent > 2) Car.Last3WheelsContactTime = NowNs;
    if (Car.DebugData) Car.DebugData->cRecentDrivingWheelGroundContact = DrivingWheelsInContact;
}

// A car that is squeezed between floor and ceiling bounces off the ceiling, slowly.
void CCarStep07::ApplyCeilingStop()
{
    if (!Car.CeilingContact || !Car.GroundContact) return;
    // Drops the vertical part, so only the lean of the ceiling decides where the car is sent.
    GmVec3 normal = { Car.CeilingNormalSum.x, 0, Car.CeilingNormalSum.z };
    normal.Normalize();
    if (!(Dot(Velocity, normal) < 0)) return;
    const GmVec3 dir = NormalizedOr(Velocity, {});
    // Mirrors the direction of travel, not the velocity, so the car leaves with a speed of 1. A
    // direction of (0.6, 0, 0.8) on a normal of (0, 0, -1) becomes (0.6, 0, -0.8).
    Car.Body->SetLocalLinearVelocity(dir - normal * (2 * Dot(dir, normal)));
    if (Car.DebugData) Car.DebugData->DangerZoneStopFlag = 1;
}

void CCarStep07::ApplyPendingForce()
{
    if (Car.PendingForce.IsNearlyEqual({})) return;
    Car.AddForceAtPoint(Car.PendingForce, Car.PendingForcePoint, ECarForce::Pending);
    // Cleared once it is applied, so that the force acts for one sub-step only.
    Car.PendingForce = Car.PendingForcePoint = {};
}

bool CCarStep07::IsWallOppositeTo(const GmVec3& dir) const
{
    if (!Car.CollZone) return false;
    // every surface counts as a wall, even the end of the play zone
    const SHmsCollFilter anyWall = { .Owner = Car.CollItem, .Surfaces = {} };
    // Looks backwards from the centre of mass. A surface there means that the slope is still
    // beside the car, and ApplyAerialForces then gives no push.
    return bool(Car.CollZone->FindFirstContact(anyWall, { Car.Body->GetCenterOfMass(), -dir }));
}

// Pushes a car away from a steep slope that it has just left. Returns the share by which the drag of the ground is
// reduced.
float CCarStep07::ApplyAerialForces(float tiltShare, float dragForce)
{
    const s64 last = Car.LastGroundContactTime;
    // If the last contact is from this very sub-step, the car has not left the ground yet.
    if (tiltShare < 1e-5f || last < 0 || last >= NowNs) return 0;
    if (!IsWithin(last, std::max(Tuning.AerialForce_Duration, Tuning.AerialMove_Duration))) return 0;
    // Only the level part of the old ground normal counts, so a car that leaves flat ground gets
    // no push.
    GmVec3 away = { Car.GroundNormal.x, 0, Car.GroundNormal.z };
    if (!away.Normalize() || IsWallOppositeTo(away)) return 0;

    // A duration of 0 turns the move off and would otherwise be a divisor below.
    if (Tuning.AerialMove_Duration != 0 && IsWithin(last, Tuning.AerialMove_Duration)) {
        const float speedKmh = SpeedToKmh(Length(Car.Body->LinearVelocity));
        // Spreads the distance over the duration: 2 units in 500 ms make a speed of 4 if both
        // shares are full.
        const float speed = Ramp(speedKmh, Tuning.AerialMove_SpeedMin, Tuning.AerialMove_SpeedMax) * tiltShare *
                            Tuning.AerialMove_Dist / (0.001f * float(Tuning.AerialMove_Duration));
        // Moves the body itself and leaves its velocity as it is.
        Car.Body->Location.Transl += away * (speed * Dt);
        if (Car.DebugData) Car.DebugData->AerialMoveSpeed = speed;
    }
    // The force stops once the car already moves away faster than the limit.
    if (IsWithin(last, Tuning.AerialForce_Duration) &&
        Dot(Car.Body->LinearVelocity, away) <= Tuning.AerialForce_VelYMin) {
        const float force = Tuning.AerialForce_Base * tiltShare * dragForce;
        Car.Body->AddForce(away * force);
        if (Car.DebugData) Car.DebugData->AerialForce = force;
    }
    // Returned even if neither the move nor the force was applied, so the drag is reduced during
    // the whole time window.
    return tiltShare;
}

void CCarStep07::UpdateReverseWish()
{
    // The wish runs towards 1 for reverse and towards -1 for forward. With a limit of 5, braking
    // at a forward speed of 3 asks for reverse if the car hardly slides sideways, but braking at
    // 20 does not.
    const float limit = Tuning.ChangeGearMaxSpeed, forward = Velocity.z;
    const bool isStraight = std::fabs(Velocity.x) < 0.5f * limit;
    const auto approach = [&](float target, bool wish) {
        if (wish) GmApproach(&Car.WantsReverseGearSmoothed, target, 10, Dt);
    };
    if (Car.SmoothBrake > 0.1f) {
        approach(1, forward < limit && isStraight);
        // A car that is already fast in this direction needs no straight course. If it is straight
        // as well, both calls act and the value moves twice.
        approach(1, forward < -limit);
    }
    if (Car.SmoothGas > 0.1f) {
        approach(-1, forward > -limit && isStraight);
        approach(-1, forward > limit);
    }
    // A turbo while rolling forward sets the forward wish at once, without smoothing.
    if (forward > 0 && Car.TurboKind != ECarTurbo::None) Car.WantsReverseGearSmoothed = -1;
}

void CCarStep07::ApplyGroundForces(float drag)
{
    UpdateReverseWish();
    // The drag acts downwards in the car's own space and so presses the car onto the ground.
    Car.AddForce({ 0, -drag, 0 }, ECarForce::SlopeGain);
    // Positive when the nose points down: 30 degrees give 0.5. On a slope too steep for normal
    // grip, this can keep some adherence for accelerating.
    const float climb = -Car.Body->Location.GetAxisZ().y;
    const float accelAdherence = std::max(Adherence, Tuning.AdherenceAccelDirYCoef * climb);
    ApplyWheelForces07(accelAdherence);
    const float speedCoef = Car.GroundMaterialCoefs.Speed;
    // The limit is a counterforce, not a cut, so the speed may pass it for a while. The ground's
    // material scales it.
    if (Velocity.z < -Tuning.ReverseMaxSpeed * speedCoef)
        Car.AddForce({ 0, 0, Tuning.LimitToMaxSpeedForce }, ECarForce::SpeedLimit);
    if (Velocity.z > Tuning.MaxSpeed * speedCoef)
        Car.AddForce({ 0, 0, -Tuning.LimitToMaxSpeedForce }, ECarForce::SpeedLimit);
    ApplyGroundFriction(accelAdherence);
    // Keeps the turning speed on the ground up to date, as the air control starts from it after
    // take-off.
    Car.StoredAngularVelocity = AngularVelocity;
    ApplyGroundAngularFriction();
}

void CCarStep07::ApplyGroundFriction(float accelAdherence)
{
    const float speed = Length(Velocity);
    const GmVec3 dir = NormalizedOr(Velocity, {});
    // HitWall sets this time. Until then an extra force acts against the direction of travel.
    if (NowNs < Car.AntiWallHitUntil)
        Car.AddForce(dir * -EvaluateAtSpeed(Tuning.AntiWallHitForceFromSpeed, speed),
                     ECarForce::LateralContactSlowDown);

    GmVec3 force = Velocity * -Tuning.LinearFluidFrictionCoef;
    if (speed > 1e-5f) {
        const bool isRolling = GetRawDrivingPedal() < 1e-5f && !Car.NoEngine;
        if (isRolling) force -= dir * EvaluateAtSpeed(Tuning.EngineSlowDownFromSpeed, speed);
        // Without gas or engine the ground slows the car fully. Under gas only the missing grip
        // counts: an adherence of 0.8 leaves a share of 0.2.
        const float share = std::max(1 - accelAdherence, isRolling || Car.NoEngine ? 1.f : 0.f);
        if (share > 1e-5f) force -= dir * (EvaluateAtSpeed(Tuning.GroundSlowDownFromSpeed, speed) * share);
    }
    Car.AddForce(force, ECarForce::Friction);
}

// On the ground, slows the fast turning of a car that lacks grip. Turning about the x axis is left to the dampers.
void CCarStep07::ApplyGroundAngularFriction()
{
    const float least = Tuning.GroundAngularFluidFrictionSpeedMin;
    // A minimum of 0 or less turns this friction off. As it is positive from here on, a car that
    // passes the next test is turning, and the division by speed is never by 0.
    if (!(least > 0)) return;
    const GmVec3 turning = { 0, AngularVelocity.y, AngularVelocity.z };
    // The better the grip, the less turning counts. An adherence of 0.25, a speed of 4 and a
    // minimum of 1 give 0.75 * 4 - 1 = 2; with full grip the result is negative and nothing
    // happens.
    const float speed = Length(turning), excess = (1 - AdherenceAtSpeed) * speed - least;
    if (excess < 0) return;
    const float torque =
        -(excess * excess * Tuning.GroundAngularFluidFrictionCoef2 + excess * Tuning.GroundAngularFluidFrictionCoef1);
    Car.AddTorque(turning * (torque / speed), ECarForce::Friction);
}

void CCarStep07::ApplyAirForces(float dragForce, float uprightShare)
{
    const u32 kept = Tuning.KeepDragForceDuration;
    if (IsBeforeEnd(Car.LastGroundContactTime, kept * 2)) {
        // The force stays whole for the first duration and fades out over a second one. With 200
        // ms, the share is 1 after 100 ms and 0.5 after 300 ms.
        const s64 elapsed = (NowNs - Car.LastGroundContactTime) / 1'000'000 - s64(kept);
        const float share = elapsed < 0 ? 1 : 1 - float(elapsed) / float(kept);
        Car.AddForce({ 0, -dragForce * share * uprightShare, 0 }, ECarForce::SlopeGain);
    }
    // Slipping belongs to the ground, and Run reads these values right after this.
    for (SCarPhyWheel& wheel : Car.Wheels) wheel.Slipping = 0;
    if (Car.IsInWater)
        Car.StoredAngularVelocity = AngularVelocity;
    else if (Tuning.AirControlNewModel7)
        ApplyAirControlNewModel7();
    else
        ApplyAirControl07();
}

void CCarStep07::ApplyAirControlNewModel7()
{
    const GmVec3& turning = AngularVelocity;
    GmVec3 coefs = { 1, 1, 1 };
    // After a contact in this step, all three axes keep the plain friction, whatever the driver
    // does.
    if (!Car.HadContactThisStep) {
        // The driver does not turn the car directly here but changes its friction: one coefficient
        // applies while steering along with a turn below the maximum speed, another while steering
        // against it.
        if (SteersInto(Inputs.Steer, turning.y) && std::fabs(turning.y) < Tuning.AirControlMaxAngularSpeedY)
            coefs.y = Tuning.AirControlYKeepFrictionCoef;
        else if (SteersAgainst(Inputs.Steer, turning.y))
            coefs.y = Tuning.AirControlYStopFrictionCoef;
        if (Inputs.Brake > 1e-5f && turning.x > 0) coefs.x = Tuning.AirControlXStopFrictionCoef;
        coefs.z = EvaluateCurve(Tuning.AirControlZCoefFromAngularSpeed, std::fabs(turning.z));
    }
    if (const float speed = Length(turning); speed > 1e-5f) {
        // The torque has a part that grows with the square of the speed and a linear one. A speed
        // of 2 with coefficients of 0.1 and 0.3 gives a factor of -0.5 on each axis, before the
        // driver's coefficients.
        const float k = -Tuning.AirAngularFluidFrictionCoef2 * speed - Tuning.AirAngularFluidFrictionCoef1;
        Car.AddTorque({ coefs.x * k * turning.x, coefs.y * k * turning.y, coefs.z * k * turning.z },
                      ECarForce::Friction);
    }
    ApplyAirLinearFriction();
}

void CCarStep07::ApplyAirControl07()
{
    const GmVec3& turning = AngularVelocity;
    GmVec3 friction = -turning, &stored = Car.StoredAngularVelocity;
    if (Car.HadContactThisStep)
        stored = turning;
    else {
        const bool isTripled = Car.StoreTurnRate(turning.y);
        // While the brake is held, a positive turn about x shrinks by 5 percent per sub-step: 2
        // becomes 1.9, then 1.805. Otherwise the stored value follows the real one.
        stored.x = Inputs.Brake > 1e-5f && stored.x > 0 ? 0.95f * stored.x : turning.x;
        friction.z *= EvaluateCurve(Tuning.AirControlZCoefFromAngularSpeed, std::fabs(turning.z));
        if (isTripled) friction *= 3;
        // Puts the stored turning about x and y into the body, while z keeps its real value.
        Car.Body->SetLocalAngularVelocity({ stored.x, stored.y, turning.z });
    }
    if (const float size = Length(friction); size >= 1e-5f) {
        // Computed from the size after the factors above, so tripling the friction makes the
        // squared part nine times as large.
        const float torque =
            size * size * Tuning.AirAngularFluidFrictionCoef2 + size * Tuning.AirAngularFluidFrictionCoef1;
        Car.AddTorque(friction / size * torque, ECarForce::Friction);
    }
    ApplyAirLinearFriction();
}

void CCarStep07::ApplyAirLinearFriction()
{
    const float speed = Length(Velocity);
    if (!(speed > 1e-5f)) return;
    // The second curve fades as the pedal is pressed, so the air slows a car more when the driver
    // lets go.
    const float force = EvaluateAtSpeed(Tuning.AirFrictionFromSpeed, speed) +
                        EvaluateAtSpeed(Tuning.AirFrictionFromSpeed_Variable, speed) * (1 - GetRawDrivingPedal());
    Car.AddForce(Velocity * (-force / speed), ECarForce::Friction);
}
