/*
 * Simulates the engine speed and shifts the automatic gearbox. Each step builds a short-lived
 * SEngine07 on top of the lasting state in the car, works out the engine speed that fits the
 * wheels, chooses a gear and lets the current mode return a rate of change, which is then smoothed
 * and applied. A gear change goes from driving through declutched and back, while a standing start
 * goes through take-off and its finish. A new mode takes effect in the next step.
 */
#include "scene/vehicles/physics/car_step_07.h"

using enum SCarPhyState::ERpmMode;

namespace {

// The engine and its automatic gearbox.
struct SEngine07 {
    const SCarPhyStep& Step;
    const float Speed;
    // These initialisers run in the order of declaration and use the members above them. They are
    // a snapshot: WheelRpm and IsFree don't follow when a mode changes CurGear or DeclutchTimer
    // later in the step.
    CSceneVehicleCarPhy& Car = Step.Car;
    const CPlugVehicleCarPhyTuning& Tuning = *Car.Tuning;
    const float Idle = Tuning.EngineIdleRPM, Max = Tuning.EngineMaxRPM;
    const float DrivingPedal = Car.CurGear != 0 ? Car.SmoothGas : Car.SmoothBrake;
    const bool IsReleased = DrivingPedal < 0.1f;
    const bool IsBraking = (Car.CurGear != 0 ? Car.SmoothBrake : Car.SmoothGas) >= 0.75f;
    const bool IsFree = !Car.GroundContact || Car.DeclutchTimer > 0;
    const bool HasMoved = Step.TimeMs <= Car.LastMovingTime + 1000;
    const float WheelRpm = RpmAt(Car.CurGear);
    float ClutchRpm = 0;
    s32 Gear = 0; // the gear that ChooseGear would take now

    // How fast the engine is to speed up or, below 0, to slow down. With StopsAtClutch, this ends at ClutchRpm, the
    // engine speed that fits the speed of the wheels.
    struct SChange {
        float Rate;
        bool StopsAtClutch;
    };

    float RpmAt(s32 gear) const { return Speed * ValueOfGear(Tuning.GearRatios, u32(gear)); }
    float LimitOf(s32 gear) const { return ValueOfGear(Tuning.AutoGearMaxRPMs, u32(gear)) * Max; }
    bool IsReverseWanted() const { return Car.WantsReverseGearSmoothed >= 0.9f; }

    s32 ShiftDown(s32 gear) const
    {
        if (Speed < 20) return 1;
        // At 30 m/s, gear 5 drops straight to 2. The loop then goes lower while the engine would
        // run below 80% of the limit for shifting up.
        gear = Speed < 40 && gear > 2 ? 2 : gear - 1;
        while (gear > 1 && 0.8f * LimitOf(gear) > RpmAt(gear)) --gear;
        return gear;
    }

    s32 ChooseGear() const
    {
        s32 gear = Car.CurGear;
        if (IsReverseWanted()) return 0;
        if (gear == 0 || Car.NoEngine || (WheelRpm <= 1.25f * Idle && Car.CurRPM <= 1.25f * Idle)) return 1;
        // While the wheels don't drive the engine, their speed is no reason to shift. The cases
        // above still apply in the air.
        if (IsFree) return gear;
        const s32 last = s32(Tuning.GearRatios.size()) - 1;
        if (gear < last && WheelRpm > LimitOf(gear) && !IsReleased) {
            // Gears can be skipped on the way up, but not gear 2.
            ++gear;
            while (gear > 2 && gear < last && RpmAt(gear) > LimitOf(gear)) ++gear;
            return gear;
        }
        const bool isTooSlow = WheelRpm < ValueOfGear(Tuning.AutoGearMinRPMs, u32(gear)) * Max;
        return gear > 1 && isTooSlow ? ShiftDown(gear) : gear;
    }

    void Declutch(SCarPhyState::ERpmMode mode)
    {
        Car.RpmUpdtMode = mode;
        Car.DeclutchTimer = Tuning.DeclutchingDuration;
    }

    SChange TakeOff()
    {
        if (IsReleased) {
            if (ClutchRpm >= Car.CurRPM) Car.RpmUpdtMode = kDriving;
            return { -Tuning.RpmLossDeclutchNoGas, true };
        }
        if (Tuning.TakeOffRpmThreshold * Max <= Car.CurRPM) Car.RpmUpdtMode = kTakeOffFinished;
        return { Tuning.RpmGainOnTakeOff, false };
    }

    SChange FinishTakeOff()
    {
        if (ClutchRpm >= Car.CurRPM) Car.RpmUpdtMode = kDriving;
        return { -(IsReleased ? Tuning.RpmLossDeclutchNoGas : Tuning.RpmLossOnTakeOffFinished), true };
    }

    // Slows the engine down while it is declutched, and then engages `Gear`. For a higher gear or the reverse gear, the
    // engine must be slow enough first.
    SChange ChangeGear()
    {
        const SChange change = { -Tuning.RpmLossDeclutchNoGas, false };
        if (Car.DeclutchTimer > 0 || Car.NoEngine) return change;
        // For gear 3 at 6000 rpm without slip, the engine must fall to 0.92 * 6000 = 5520. The
        // margin above idle in the next line keeps the goal within reach, since the engine speed
        // is never clamped below idle.
        const float atGear = RpmAt(Gear) * Car.RpmSlipFactor * (0.9f + 0.02f * float(std::max(Gear - 2, 0)));
        const float enough = std::max(atGear, Idle * (Gear > 1 || Car.CurGear > 1 ? 1.1f : 1.75f));
        if ((Car.CurGear < Gear || Gear == 0) && Car.CurRPM > enough) return change;
        // ChooseGear runs anew each step, so this may not be the gear for which Drive declutched.
        Car.CurGear = Gear;
        if (Gear > 1 || IsReleased || HasMoved)
            Car.RpmUpdtMode = kDriving;
        else
            Declutch(kTakeOff);
        return change;
    }

    SChange Drive()
    {
        if (!IsReleased && !HasMoved) {
            Declutch(kTakeOff);
            Car.CurGear = IsReverseWanted() ? 0 : 1;
        } else if (Gear != Car.CurGear && Car.GearChangeLock <= 0) {
            Declutch(kDeclutched);
            // The lock outlasts the declutching: leaving gear 3 blocks the next change for 4 times
            // its duration.
            Car.GearChangeLock = Tuning.DeclutchingDuration * (Car.CurGear < 2 ? 2 : float(Car.CurGear + 1));
        }
        if (IsFree) {
            const float gain = 0.5f * Tuning.RpmGainClutch + 0.5f * Tuning.RpmGainDeclutchGas;
            const float loss = 0.5f * Tuning.RpmLossClutch + 0.5f * Tuning.RpmLossDeclutchNoGas;
            return { !IsReleased ? gain : IsBraking ? -gain : -loss, false };
        }
        if (ClutchRpm == Car.CurRPM) return { 0, false };
        return { ClutchRpm > Car.CurRPM ? Tuning.RpmGainClutch : -Tuning.RpmLossClutch, true };
    }

    SChange RunMode()
    {
        switch (Car.RpmUpdtMode) {
        case kTakeOff:
            return TakeOff();
        case kTakeOffFinished:
            return FinishTakeOff();
        case kDeclutched:
            return ChangeGear();
        case kDriving:
            return Drive();
        default:
            Car.RpmUpdtMode = kDriving;
            return { 0, false };
        }
    }

    void Run(float slipAngle)
    {
        // The cube keeps small slides almost without effect: a tangent of 0.5 gives a factor of
        // 1.125, and 1 gives 2.
        const float slip = std::fabs(std::tan(slipAngle));
        Car.RpmSlipFactor = Car.AnySlipping && !IsReleased ? 1 + slip * slip * slip
                            : IsBraking && IsReleased      ? 0.85f
                                                           : 1;
        ClutchRpm = Car.NoEngine ? Idle : ClampReal(Car.RpmSlipFactor * WheelRpm, Idle, Max);
        // Without an engine, ChangeGear returns before it engages a gear, so the engine speed just
        // sinks to idle.
        if (Car.NoEngine) Car.RpmUpdtMode = kDeclutched;
        Gear = ChooseGear();
        const auto [rate, stopsAtClutch] = RunMode();
        const float gap = rate - Car.RpmRate, change = gap * Step.Dt * Tuning.RpmChangeSpeedInertia;
        // Takes at most the whole gap, so a long step or a high inertia value can't overshoot the
        // rate.
        Car.RpmRate += std::fabs(change) < std::fabs(gap) ? change : gap;
        Car.CurRPM += Step.Dt * Car.RpmRate;
        const bool isPast = (rate > 0 && ClutchRpm < Car.CurRPM) || (rate < 0 && ClutchRpm > Car.CurRPM);
        if (stopsAtClutch && isPast) {
            Car.CurRPM = ClutchRpm;
            Car.RpmRate *= 0.5f;
        }
        Car.CurRPM = ClampReal(Car.CurRPM, Idle, Max);
        // Set after the mode has run, so HasMoved sees it from the next step on.
        if (Speed >= 4 || ClutchRpm > 1.01f * Idle) Car.LastMovingTime = Step.TimeMs;
        if (Car.DebugData) Car.DebugData->ClutchRpm = ClutchRpm;
    }
};

} // namespace

void CCarStep07::UpdateEngine07()
{
    // The timers are counted down before SEngine07 reads them, and stop just below 0.
    for (float* timer : { &Car.DeclutchTimer, &Car.GearChangeLock })
        if (*timer > -0.001f) *timer -= Dt;
    SEngine07{ *this, HSpeed }.Run(SlipAngle);
}
