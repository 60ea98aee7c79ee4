#include "core/gm/gm_real.h"
#include "scene/vehicles/physics/car_step_07.h"

using enum SCarPhyState::ERpmMode;

void CCarStep07::UpdateWheelDamper07(SCarPhyWheel& wheel)
{
    wheel.SteerAngle = wheel.ModelWheel->WheelIsSteering ? Car.SteerAngle : 0;
    wheel.ContactNormalSum.Normalize();
    if (Tuning.DamperModel == EVehicleDamperModel::Model04) {
        const float old = wheel.DamperLength, rest = Tuning.DamperLengthRest;
        wheel.DamperLength = std::max(old - wheel.DamperPush, 0.f);
        wheel.DamperPush = 0;
        wheel.DamperSpeed = rest != 0 ? (wheel.DamperLength - old) / (rest * Dt) : 0;
        wheel.DamperLength += Dt * (1 - Car.GetNormedDamperLength(wheel)) * Tuning.DamperTension;
        Car.PlaceWheel(wheel, Tuning.DamperOffset - wheel.DamperLength);
    } else if (Tuning.DamperModel == EVehicleDamperModel::None)
        Car.PlaceWheel(wheel, 0);
}

// How much of its force a damper gives: it goes on for a moment after the wheel has left the ground.
float CCarStep07::GetDamperActivity(const SCarPhyWheel& wheel) const
{
    if (Tuning.DamperForceAllways) return 1;
    const s64 kept = s64(ClampReal(Tuning.DamperKeepContactDuration * 1e6f, 0, 1e18f));
    const s64 elapsed = Now - wheel.ContactTime;
    if (wheel.ContactTime < 0 || elapsed > kept) return 0;
    constexpr s64 kUntouched = 10'000'000;
    if (!Tuning.DamperForceSmoothStop || elapsed <= kUntouched) return 1;
    return 1 - ClampReal(float(elapsed - kUntouched) / float(kept), 0, 1);
}

void CCarStep07::ApplyDamperForces07()
{
    if (Tuning.DamperModel != EVehicleDamperModel::Model04) return;
    float frontForce = 0, backForce = 0;
    for (SCarPhyWheel& wheel : Car.GetWheels()) {
        wheel.DamperForce = 0;
        const float activity = GetDamperActivity(wheel);
        if (activity == 0) continue;
        const float spring = EvaluateCurve(Tuning.DamperForceFromNormLength, Car.GetNormedDamperLength(wheel));
        wheel.DamperForce = Adherence * (spring * Tuning.DamperKi - Tuning.DamperKa * wheel.DamperSpeed);
        Car.AddForceAtPoint({ 0, activity * wheel.DamperForce, 0 }, wheel.ModelWheel->Center, ECarForce::Absorber);
        (wheel.ModelWheel->WheelIsSteering ? frontForce : backForce) += wheel.DamperForce;
    }
    const s64 duration = s64(ClampReal(Tuning.AfterJumpOrientationForceDuration * 1e6f, 0, 1e18f));
    if (Car.Last3WheelsContactTime >= 0 && Now < Car.Last3WheelsContactTime + duration && Now > Car.AntiWallHitUntil)
        PitchAfterJump(frontForce, backForce);
}

// Towards the wheels that do not touch yet.
void CCarStep07::PitchAfterJump(float frontForce, float backForce)
{
    bool isFrontDown = false, isBackDown = false;
    for (const SCarPhyWheel& wheel : Car.GetWheels())
        (wheel.ModelWheel->WheelIsSteering ? isFrontDown : isBackDown) |= wheel.HasContact;
    const float rate = AngularVelocity.x, fullRate = Tuning.AfterJumpOrientationAngularSpeedThreshold;
    float force, arm;
    if (isBackDown && !isFrontDown && backForce > frontForce) {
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
    const float throttle = GetThrottle(), rolling = wheel.ForwardSpeed / (0.95f * radius);
    const bool spinsUp = throttle > 0.25f && wheel.IsDriving && !wheel.ModelWheel->WheelIsSteering;
    const bool isFree = !spinsUp && GetBrake() <= 0.75f;
    if (wheel.HasContact && wheel.Slipping < 0.1f)
        wheel.AngularSpeed = rolling;
    else {
        const float target =
            spinsUp ? (Car.CurGear != 0 ? 250 : -250) * throttle : (isFree ? 0.99f * wheel.AngularSpeed : 0);
        const float grip = wheel.HasContact ? 1 - 0.99f * wheel.Slipping : 0, softness = isFree ? 0.002f : 1;
        const float towards = (rolling - target) * grip / (softness + grip) + target;
        wheel.AngularSpeed += (towards - wheel.AngularSpeed) * 15 * Dt;
    }
    wheel.Roll(Dt);
}

s32 CCarStep07::ShiftDown(s32 gear, float speed) const
{
    if (speed < 20) return 1;
    gear = speed < 40 && gear > 2 ? 2 : gear - 1;
    while (gear > 1 && 0.8f * ValueOfGear(Tuning.AutoGearMaxRPMs, u32(gear)) * Tuning.EngineMaxRPM >
                           speed * ValueOfGear(Tuning.GearRatios, u32(gear)))
        --gear;
    return gear;
}

s32 CCarStep07::ChooseGear(float speed, float wheelRpm) const
{
    s32 gear = Car.CurGear;
    const float slow = 1.25f * Tuning.EngineIdleRPM;
    if (IsReverseWanted()) return 0;
    if (gear == 0 || Car.NoEngine || (wheelRpm <= slow && Car.CurRPM <= slow)) return 1;
    if (!Car.GroundContact || Car.DeclutchTimer > 0) return gear;

    const s32 last = s32(Tuning.GearRatios.size()) - 1;
    const auto isTooFast = [&](float rpm) {
        return rpm > ValueOfGear(Tuning.AutoGearMaxRPMs, u32(gear)) * Tuning.EngineMaxRPM;
    };
    if (gear < last && isTooFast(wheelRpm) && GetThrottle() >= 0.1f) {
        ++gear;
        while (gear > 2 && gear < last && isTooFast(speed * ValueOfGear(Tuning.GearRatios, u32(gear)))) ++gear;
        return gear;
    }
    const bool isTooSlow = wheelRpm < ValueOfGear(Tuning.AutoGearMinRPMs, u32(gear)) * Tuning.EngineMaxRPM;
    return gear > 1 && isTooSlow ? ShiftDown(gear, speed) : gear;
}

void CCarStep07::UpdateEngine07()
{
    for (float* timer : { &Car.DeclutchTimer, &Car.GearChangeLock })
        if (*timer > -0.001f) *timer -= Dt;
    const float throttle = GetThrottle(), idle = Tuning.EngineIdleRPM, max = Tuning.EngineMaxRPM;
    const bool isFree = !Car.GroundContact || Car.DeclutchTimer > 0;
    const bool isReleased = throttle < 0.1f, isBraking = GetBrake() >= 0.75f;
    const float slip = std::fabs(std::tan(SlipAngle));
    Car.RpmSlipFactor = Car.AnySlipping && !isReleased ? 1 + slip * slip * slip : isBraking && isReleased ? 0.85f : 1;

    const float wheelRpm = HSpeed * ValueOfGear(Tuning.GearRatios, u32(Car.CurGear));
    const float clutchRpm = Car.NoEngine ? idle : ClampReal(Car.RpmSlipFactor * wheelRpm, idle, max);
    if (Car.NoEngine) Car.RpmUpdtMode = kDeclutched;
    const s32 gear = ChooseGear(HSpeed, wheelRpm);
    const bool hasMoved = TimeMs <= Car.LastMovingTime + 1000;

    float rate = 0;             // that the engine's speed tends to change with
    bool stopsAtClutch = false; // it does not run past the speed that the wheels give
    switch (Car.RpmUpdtMode) {
    case kTakeOff:
        stopsAtClutch = isReleased;
        rate = isReleased ? -Tuning.RpmLossDeclutchNoGas : Tuning.RpmGainOnTakeOff;
        if (isReleased && clutchRpm >= Car.CurRPM) Car.RpmUpdtMode = kDriving;
        if (!isReleased && Tuning.TakeOffRpmThreshold * max <= Car.CurRPM) Car.RpmUpdtMode = kTakeOffFinished;
        break;
    case kTakeOffFinished:
        stopsAtClutch = true;
        rate = -(isReleased ? Tuning.RpmLossDeclutchNoGas : Tuning.RpmLossOnTakeOffFinished);
        if (clutchRpm >= Car.CurRPM) Car.RpmUpdtMode = kDriving;
        break;
    case kDeclutched: {
        rate = -Tuning.RpmLossDeclutchNoGas;
        if (Car.DeclutchTimer > 0 || Car.NoEngine) break;
        const float atGear = HSpeed * Car.RpmSlipFactor * ValueOfGear(Tuning.GearRatios, u32(gear)) *
                             (0.9f + 0.02f * float(std::max(gear - 2, 0)));
        const float enough = std::max(atGear, idle * (gear > 1 || Car.CurGear > 1 ? 1.1f : 1.75f));
        if ((Car.CurGear < gear || gear == 0) && Car.CurRPM > enough) break;
        Car.CurGear = gear;
        if (gear > 1 || isReleased || hasMoved)
            Car.RpmUpdtMode = kDriving;
        else {
            Car.RpmUpdtMode = kTakeOff;
            Car.DeclutchTimer = Tuning.DeclutchingDuration;
        }
        break;
    }
    case kDriving:
        if (isFree) {
            const float gain = 0.5f * Tuning.RpmGainClutch + 0.5f * Tuning.RpmGainDeclutchGas;
            const float loss = 0.5f * Tuning.RpmLossClutch + 0.5f * Tuning.RpmLossDeclutchNoGas;
            rate = !isReleased ? gain : isBraking ? -gain : -loss;
        } else if (clutchRpm != Car.CurRPM) {
            rate = clutchRpm > Car.CurRPM ? Tuning.RpmGainClutch : -Tuning.RpmLossClutch;
            stopsAtClutch = true;
        }
        if (isReleased || hasMoved) {
            if (gear == Car.CurGear || Car.GearChangeLock > 0) break;
            Car.RpmUpdtMode = kDeclutched;
            Car.DeclutchTimer = Tuning.DeclutchingDuration;
            Car.GearChangeLock = Tuning.DeclutchingDuration * (Car.CurGear < 2 ? 2 : float(Car.CurGear + 1));
        } else {
            Car.RpmUpdtMode = kTakeOff;
            Car.DeclutchTimer = Tuning.DeclutchingDuration;
            Car.CurGear = IsReverseWanted() ? 0 : 1;
        }
        break;
    default:
        Car.RpmUpdtMode = kDriving;
    }

    Car.RpmRate += (rate - Car.RpmRate) * Dt * Tuning.RpmChangeSpeedInertia;
    Car.CurRPM += Dt * Car.RpmRate;
    const bool isPast = (rate > 0 && clutchRpm < Car.CurRPM) || (rate < 0 && clutchRpm > Car.CurRPM);
    if (stopsAtClutch && isPast) {
        Car.CurRPM = clutchRpm;
        Car.RpmRate *= 0.5f;
    }
    Car.CurRPM = ClampReal(Car.CurRPM, idle, max);
    if (HSpeed >= 4 || clutchRpm > 1.01f * idle) Car.LastMovingTime = TimeMs;
    if (Car.DebugData) Car.DebugData->ClutchRpm = clutchRpm;
}
