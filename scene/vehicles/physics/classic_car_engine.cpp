/*
 * Advances the wheels, engine speed, gears and dampers of a car by one step. UpdateWheelsAndEngine
 * spins the wheels, then updates Car.CurRPM and Car.CurGear, then smooths the steering. Models
 * before Model06 take both from the speed in UpdateGearsBySpeed, while the others run a state
 * machine over Car.RpmUpdtMode: take-off, driving, declutched or burnout. Car.DeclutchTimer
 * carries a gear change into the next steps, where the engine turns free of the wheels until the
 * timer has run out. ApplyDamperForce and ComputeSteerInputs are called separately and use the
 * dampers and the steering that the update has left.
 */
#include "core/gm/gm_angles.h"
#include "core/gm/gm_motion.h"
#include "scene/vehicles/physics/classic_car_step.h"

using enum SCarPhyState::ERpmMode;

void CClassicCarStep::UpdateWheelsAndEngine()
{
    for (SCarPhyWheel& wheel : Car.GetWheels()) {
        UpdateWheelSpin(wheel);
        UpdateWheelVisual(wheel);
    }
    UpdateEngine(Car.WantsReverse ? Inputs.Brake : Inputs.Gas);
    if (Tuning.SteerSmoothSpeed > 0)
        GmApproach(&Car.CurSteer, Inputs.Steer, Tuning.SteerSmoothSpeed, Dt);
    else
        Car.CurSteer = Inputs.Steer;
}

void CClassicCarStep::UpdateEngine(float pedal)
{
    if (Car.NoEngine) {
        Car.CurRPM = 0;
        return;
    }
    const bool hasGas = pedal > 0.1f;
    if (Car.DeclutchTimer > 0) Car.DeclutchTimer -= Dt;
    const bool isEngineFree = !Car.HasAnyWheelContact() || Car.DeclutchTimer > 0;
    if (Tuning.GameplayModel < EVehicleGameplayModel::Model06)
        UpdateGearsBySpeed(pedal, isEngineFree);
    else if (isEngineFree)
        Car.CurRPM += (hasGas ? Tuning.RpmGainDeclutchGas : -Tuning.RpmLossDeclutchNoGas) * Dt;
    else
        UpdateEngine06(hasGas);
    Car.CurRPM = ClampReal(Car.CurRPM, 0, Tuning.EngineMaxRPM);
}

// Models "01" to "05": a gearbox that follows the speed.
void CClassicCarStep::UpdateGearsBySpeed(float pedal, bool isEngineFree)
{
    const GmVec3& v = Velocity;
    // Gears 0 and 1 share entry 0 of the tables here, so gear 3 reads entry 2. The functions for
    // model 06 index the same tables with the gear itself.
    const u32 entry = u32(std::max(Car.CurGear - 1, 0));
    const float max = Tuning.EngineMaxRPM;
    float share =
        std::sqrt(0.3f * v.x * v.x + v.z * v.z + 0.1f * v.y * v.y) / max * ValueOfGear(Tuning.GearRatios, entry);
    if (isEngineFree) {
        share = std::fabs(pedal);
        if (Car.DeclutchTimer >= 0 && Car.DeclutchTimer <= 2 * Dt) Car.CurRPM -= max * Dt * 1.9f;
    } else {
        s32 gear = Car.CurGear;
        if (Car.WantsReverse)
            gear = 0;
        else if (gear == 0)
            gear = 1;
        else if (share > ValueOfGear(Tuning.AutoGearMaxRPMs, entry) && gear <= 4)
            ++gear;
        else if (share < ValueOfGear(Tuning.AutoGearMinRPMs, entry) && gear >= 2)
            --gear;
        // The timer frees the engine in the next steps, and a free engine takes the branch above,
        // so the gearbox can't shift again until the timer has run out.
        if (gear != Car.CurGear) Car.DeclutchTimer = 0.04f;
        Car.CurGear = gear;
    }
    // Closes a part of the gap in each step: with Dt 0.01, 12 percent while the wheels are coupled
    // and 3.5 percent while the engine is free.
    Car.CurRPM += (max * share - Car.CurRPM) * Dt * (isEngineFree ? 3.5f : 12);
}

void CClassicCarStep::UpdateEngine06(bool hasGas)
{
    const bool isSpinning = Car.BurnoutMode == ECarBurnout::Burnout || Car.BurnoutMode == ECarBurnout::Donut;
    if (isSpinning && Car.CurGear != 0)
        Car.RpmUpdtMode = kBurnoutRpm;
    else if (Car.RpmUpdtMode == kBurnoutRpm)
        Car.RpmUpdtMode = kDriving;

    const float speed = Velocity.z;
    switch (Car.RpmUpdtMode) {
    case kTakeOff:
        UpdateTakeOff06(hasGas, 1,
                        speed > Tuning.M6_SpeedLimitPositiveForTakeOffFront ||
                            speed < Tuning.M6_SpeedLimitNegForTakeOffFront);
        break;
    case kTakeOffRear:
        UpdateTakeOff06(hasGas, 0,
                        speed < Tuning.M6_SpeedLimitNegForTakeOffRear ||
                            speed > Tuning.M6_SpeedLimitPositiveForTakeOffRear);
        break;
    case kDeclutched:
    case kDriving:
        UpdateDriving06(hasGas);
        break;
    case kBurnoutRpm:
        Car.TargetRpm = Tuning.EngineMaxRPM;
        Car.RpmSlipFactor = 1.15f;
        if (Car.CurRPM < Car.TargetRpm) Car.CurRPM += Tuning.M6_BurnoutRpmAcc * Dt;
        break;
    default:
        Car.RpmUpdtMode = kDriving;
    }
    // This comes after the switch, so a take-off chosen here first changes the engine speed in the
    // next step. It must precede ChooseGear06, which is then skipped for as long as the take-off
    // lasts.
    BeginTakeOffIfSlow06(hasGas);
    if (Car.RpmUpdtMode == kDeclutched || Car.RpmUpdtMode == kDriving) ChooseGear06();
}

void CClassicCarStep::UpdateTakeOff06(bool hasGas, s32 gear, bool isTooFast)
{
    Car.RpmSlipFactor = 1;
    Car.TargetRpm = std::fabs(Velocity.z) * ValueOfGear(Tuning.GearRatios, u32(gear));
    if (!isTooFast && hasGas) {
        Car.CurRPM += Tuning.RpmGainOnTakeOff * Dt;
        return;
    }
    Car.CurRPM -= Tuning.RpmLossOnTakeOffFinished * Dt;
    if (Car.CurRPM > Car.TargetRpm) return;
    Car.RpmUpdtMode = kDriving;
    Car.CurRPM = Car.TargetRpm;
}

void CClassicCarStep::UpdateDriving06(bool hasGas)
{
    constexpr float kMaxSlip = 1.15f;
    float& slip = Car.RpmSlipFactor;
    // Slip grows slowly towards 1.15 while wheels slip under gas: from 1, a step of 0.01 adds 0.15
    // * 0.3 * 0.01 = 0.00045. One step without slip or gas resets it to 1.
    slip = Car.AnySlipping && hasGas ? std::min(slip + (kMaxSlip - slip) * 0.3f * Dt, kMaxSlip) : 1;
    // A wrong gear sets the target to 0, which lets the engine speed fall below the 1000 at which
    // ChooseGear06 changes into reverse or out of it.
    const bool isGearWrong = Car.WantsReverse != (Car.CurGear == 0);
    Car.TargetRpm = isGearWrong ? 0 : std::fabs(Velocity.z * slip) * ValueOfGear(Tuning.GearRatios, u32(Car.CurGear));
    if (Car.TargetRpm <= Car.CurRPM) {
        const bool isClutched = !Car.AnySlipping || Car.BurnoutMode == ECarBurnout::Burnout;
        Car.CurRPM -= Dt * (!hasGas      ? Tuning.RpmLossOnTakeOffFinished
                            : isClutched ? Tuning.RpmLossClutch
                                         : Tuning.RpmLossDeclutchNoGas);
        if (Car.CurRPM < Car.TargetRpm) Car.RpmUpdtMode = kDriving;
    } else {
        Car.CurRPM += Tuning.RpmGainClutch * Dt;
        if (Car.CurRPM > Car.TargetRpm) Car.RpmUpdtMode = kDriving;
    }
}

void CClassicCarStep::BeginTakeOffIfSlow06(bool hasGas)
{
    if (!hasGas || Car.RpmUpdtMode != kDriving) return;
    const float speed = Velocity.z;
    const bool isRear = Car.WantsReverse;
    const bool isSlow =
        isRear ? Tuning.M6_SpeedLimitNegForTakeOffRear < speed && speed < Tuning.M6_SpeedLimitPositiveForTakeOffRear
               : Tuning.M6_SpeedLimitNegForTakeOffFront < speed && speed < Tuning.M6_SpeedLimitPositiveForTakeOffFront;
    if (!isSlow) return;
    Car.RpmUpdtMode = isRear ? kTakeOffRear : kTakeOff;
    if (isRear == (Car.CurGear == 0)) return;
    Car.CurGear = isRear ? 0 : 1;
    Car.DeclutchTimer = 0.025f;
}

void CClassicCarStep::ChooseGear06()
{
    constexpr float kRate = 5000;
    const auto shift = [&](s32 gear, float rate, float declutching = 0.025f) {
        // Set even when the gear stays the same: GetDrive of model 06 gives no engine force in
        // this mode, while the car waits for the engine to slow down. The timer starts only on a
        // real change. With Dt 0.01, a time of 0.025 leaves the engine free for two steps, with
        // 0.015 and 0.005 left.
        Car.RpmUpdtMode = kDeclutched;
        Car.RpmRate = rate;
        if (gear == Car.CurGear) return;
        Car.CurGear = gear;
        Car.DeclutchTimer = declutching;
    };
    const s32 gear = Car.CurGear;
    const bool isSlowEnough = Car.CurRPM < 1000; // slow enough to change into reverse or out of it
    if (Car.WantsReverse) {
        const bool isSpinning = Car.BurnoutMode == ECarBurnout::Burnout;
        if (gear != 0) shift(isSlowEnough ? 0 : gear, kRate, isSpinning ? 0.002f : 0.025f);
    } else if (gear == 0)
        shift(isSlowEnough ? 1 : 0, -kRate);
    else if (gear <= 4 && Car.TargetRpm > ValueOfGear(Tuning.AutoGearMaxRPMs, u32(gear)) * Tuning.EngineMaxRPM)
        shift(gear + 1, -kRate);
    else if (gear >= 2 && Car.TargetRpm < ValueOfGear(Tuning.AutoGearMinRPMs, u32(gear)) * Tuning.EngineMaxRPM)
        shift(gear - 1, kRate);
}

// In the air, brake or gas changes the spin by 100 per second: at 50 with full brake and Dt 0.01,
// the next value is 49. The brake is tested first, so it wins over the gas.
void CClassicCarStep::UpdateWheelSpin(SCarPhyWheel& wheel)
{
    const float radius = wheel.ModelWheel->Radius;
    if (!(radius > 0))
        wheel.AngularSpeed = 0;
    else if (wheel.HasContact)
        wheel.AngularSpeed = Car.ForcedSkid ? Tuning.SkidWheelSpinSpeed : Velocity.z / radius;
    else if (Inputs.Brake > 1e-5f)
        wheel.AngularSpeed = std::max(wheel.AngularSpeed - 100 * Dt, ClampReal(1 - Inputs.Brake, 0, 1));
    else if (Inputs.Gas > 1e-5f && !Car.NoEngine)
        wheel.AngularSpeed = std::min(wheel.AngularSpeed + 100 * Dt, 200 * Inputs.Gas);
    else
        wheel.AngularSpeed *= 0.995f;
}

void CClassicCarStep::UpdateWheelVisual(SCarPhyWheel& wheel)
{
    wheel.Roll(Dt);
    wheel.ContactNormalSum.Normalize();
    if (wheel.ModelWheel->WheelIsSteering) {
        const float limit =
            Tuning.SteerAngleMaxFromSpeed ? EvaluateAtSpeed(Tuning.SteerAngleMaxFromSpeed, std::fabs(Velocity.z)) : 30;
        GmApproach(&wheel.SteerAngle, -Car.CurSteer * limit * (kPi / 180), 1, Dt);
    } else
        wheel.SteerAngle = 0;
    UpdateDamper(wheel);
}

void CClassicCarStep::UpdateDamper(SCarPhyWheel& wheel)
{
    if (Tuning.DamperModel == EVehicleDamperModel::Model04) return Car.UpdateDamperModel04(wheel, Dt);
    if (Tuning.DamperModel != EVehicleDamperModel::Model03) return;
    const float old = wheel.DamperLength;
    wheel.DamperLength -= wheel.DamperPush;
    wheel.DamperPush = 0;
    wheel.DamperLength += std::min(Tuning.DamperTension * Dt, 1.f) * (Tuning.DamperLengthRest - wheel.DamperLength);
    wheel.DamperSpeed = (wheel.DamperLength - old) / Dt;
    Car.PlaceWheel(wheel, Tuning.DamperOffset - wheel.DamperLength);
}

void CClassicCarStep::ApplyDamperForce(const SCarPhyWheel& wheel)
{
    if (Tuning.DamperModel != EVehicleDamperModel::Model03 || !wheel.HasContact) return;
    // A compressed damper pushes up, and more so while it is still being compressed: with rest
    // length 0.2, length 0.1, speed -1, DamperKi 100 and DamperKa 5, the force is 10 + 5 = 15.
    const float force =
        (Tuning.DamperLengthRest - wheel.DamperLength) * Tuning.DamperKi - wheel.DamperSpeed * Tuning.DamperKa;
    Car.AddForceAtPoint({ 0, force, 0 }, wheel.ModelWheel->Center, ECarForce::Absorber);
}

void CClassicCarStep::ComputeSteerInputs()
{
    const float radius = std::fabs(Velocity.z) * Tuning.SteerRadiusPerSpeed + Tuning.SteerRadiusBase;
    // A larger radius gives a smaller angle: radius 2 with CurSteer 1 gives -asin(0.5), about
    // -0.52 radians. The sign is opposite to that of CurSteer, and a radius near 0 gives 0 instead
    // of a division by it.
    SteerAngle = radius < 1e-5f ? 0 : -Car.CurSteer * ClampedAsin(1 / radius);
    if (!Car.DebugData) return;
    Car.DebugData->SmoothGas = Inputs.Gas;
    Car.DebugData->SmoothBrake = Inputs.Brake;
    Car.DebugData->SteerAngle = SteerAngle;
}
