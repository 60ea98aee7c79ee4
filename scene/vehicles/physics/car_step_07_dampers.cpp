/*
 * Pushes the body up through the dampers, steadies the car's pitch after a jump and sets how fast
 * the wheels turn. Damper force depends on how long ago a wheel touched the ground, so a wheel can
 * go on pushing for a while in the air. The pitch help compares the summed forces of the steering
 * wheels, taken as the front, with those of the others. The spin code reads the ForwardSpeed and
 * Slipping that the lateral force code stores in each wheel.
 */
#include "core/gm/gm_real.h"
#include "scene/vehicles/physics/car_step_07.h"

void CCarStep07::UpdateWheelDamper07(SCarPhyWheel& wheel)
{
    wheel.SteerAngle = wheel.ModelWheel->WheelIsSteering ? Car.SteerAngle : 0;
    wheel.ContactNormalSum.Normalize();
    if (Tuning.DamperModel == EVehicleDamperModel::Model04)
        Car.UpdateDamperModel04(wheel, Dt);
    else if (Tuning.DamperModel == EVehicleDamperModel::None)
        Car.PlaceWheel(wheel, 0);
}

// Returns the share of its force with which the damper of a wheel pushes: 1 on the ground, and 0 some time after the
// wheel has left the ground. With DamperForceAllways, the share is always 1.
float CCarStep07::GetRemainingDamperForceShare(const SCarPhyWheel& wheel) const
{
    if (Tuning.DamperForceAllways) return 1;
    // Milliseconds become nanoseconds, and the clamp keeps the product within the range of s64.
    const s64 kept = s64(ClampReal(Tuning.DamperKeepContactDuration * 1e6f, 0, 1e18f));
    const s64 elapsed = NowNs - wheel.ContactTime;
    if (wheel.ContactTime < 0 || elapsed > kept) return 0;
    constexpr s64 kUntouched = 10'000'000;
    if (!Tuning.DamperForceSmoothStop || elapsed <= kUntouched) return 1;
    // With 100 ms kept, a wheel that left the ground 60 ms ago has a share of 1 - 50 / 100 = 0.5.
    // `kept` is above 10 ms here, so the division is never by 0.
    return 1 - ClampReal(float(elapsed - kUntouched) / float(kept), 0, 1);
}

void CCarStep07::ApplyDamperForces07()
{
    if (Tuning.DamperModel != EVehicleDamperModel::Model04) return;
    float frontForce = 0, backForce = 0;
    for (SCarPhyWheel& wheel : Car.GetWheels()) {
        wheel.DamperForce = 0;
        const float forceShare = GetRemainingDamperForceShare(wheel);
        if (forceShare == 0) continue;
        const float spring = EvaluateCurve(Tuning.DamperForceFromNormLength, Car.GetNormedDamperLength(wheel));
        // DamperForce is stored without the share, and the pitch help gets it unscaled too.
        wheel.DamperForce = Adherence * (spring * Tuning.DamperKi - Tuning.DamperKa * wheel.DamperSpeed);
        Car.AddForceAtPoint({ 0, forceShare * wheel.DamperForce, 0 }, wheel.ModelWheel->Center, ECarForce::Absorber);
        (wheel.ModelWheel->WheelIsSteering ? frontForce : backForce) += wheel.DamperForce;
    }
    const s64 duration = s64(ClampReal(Tuning.AfterJumpOrientationForceDuration * 1e6f, 0, 1e18f));
    if (Car.Last3WheelsContactTime >= 0 && NowNs < Car.Last3WheelsContactTime + duration &&
        NowNs > Car.AntiWallHitUntil)
        DampPitchAfterJump(frontForce, backForce);
}

// While only the front or only the back wheels touch the ground, slows the fall of the other end of the car.
void CCarStep07::DampPitchAfterJump(float frontForce, float backForce)
{
    bool isFrontDown = false, isBackDown = false;
    for (const SCarPhyWheel& wheel : Car.GetWheels())
        (wheel.ModelWheel->WheelIsSteering ? isFrontDown : isBackDown) |= wheel.HasContact;
    const float rate = AngularVelocity.x, fullRate = Tuning.AfterJumpOrientationAngularSpeedThreshold;
    float force, arm;
    if (isBackDown && !isFrontDown && backForce > frontForce) {
        // A positive rate lowers the front, so lifting at the front wheels works against it.
        force = Ramp(rate, 0, fullRate) * (backForce - frontForce);
        arm = Car.PhyModel->FrontWheelZ;
    } else if (isFrontDown && !isBackDown && frontForce > backForce && rate < 0) {
        force = Ramp(-rate, 0, fullRate) * (frontForce - backForce);
        arm = Car.PhyModel->BackWheelZ;
    } else
        return;
    Car.AddTorqueOfForce({ 0, Adherence * force * Tuning.AfterJumpOrientationForceCoef, 0 }, { 0, 0, arm },
                         ECarForce::Absorber);
}

void CCarStep07::UpdateWheelSpin07(SCarPhyWheel& wheel)
{
    const float radius = wheel.ModelWheel->Radius;
    if (!(radius > 0)) {
        wheel.AngularSpeed = 0;
        return;
    }
    // At 10 m/s, a radius of 0.5 gives 21 rad/s instead of the exact 20.
    const float drivingPedal = GetSmoothDrivingPedal(), rolling = wheel.ForwardSpeed / (0.95f * radius);
    const bool spinsUp = drivingPedal > 0.25f && wheel.IsDriving && !wheel.ModelWheel->WheelIsSteering;
    const bool isFree = !spinsUp && GetSmoothBrakingPedal() <= 0.75f;
    if (wheel.HasContact && wheel.Slipping < 0.1f)
        wheel.AngularSpeed = rolling;
    else {
        const float target =
            spinsUp ? (Car.CurGear != 0 ? 250 : -250) * drivingPedal : (isFree ? 0.99f * wheel.AngularSpeed : 0);
        // A wheel with Slipping at 1 keeps a grip of 0.01. If free, it aims 0.01 / 0.012 = 83% of
        // the way from the target to rolling, but if braked or spun up only 1%. In the air, only
        // the target counts.
        const float grip = wheel.HasContact ? 1 - 0.99f * wheel.Slipping : 0, softness = isFree ? 0.002f : 1;
        const float towards = (rolling - target) * grip / (softness + grip) + target;
        wheel.AngularSpeed += (towards - wheel.AngularSpeed) * 15 * Dt;
    }
    wheel.Roll(Dt);
}
