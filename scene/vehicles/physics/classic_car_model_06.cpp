/*
 * Steps a car of gameplay model 06, which can spin its wheels in a burnout or circle in a donut.
 * Run prepares the step, then Car.BurnoutMode splits it: a donut replaces the usual wheel and
 * ground forces with CircleAround, and the other modes go through UpdateBurnout, ApplyWheel and
 * ApplyGroundForces. The mode passes from None to Burnout, then AfterBurnout, and back to None,
 * and a donut that ends becomes a new Burnout. What must outlast the step is stored in Car,
 * because StepModel06 builds a new object for each call.
 */
#include "scene/vehicles/physics/classic_car_step.h"

using enum SCarPhyState::ERpmMode;

namespace {

using enum ECarBurnout;

// Gameplay model "06". With both pedals down, a slow car spins its wheels on the spot or, while it rolls and steers,
// circles around a point beside it.
struct SCarStep06 : CClassicCarStep {
    using CClassicCarStep::CClassicCarStep;

    const GmVec3& Center = Car.MassProps.CenterOfMass;
    bool IsSpinning = false; // this is a step of a burnout

    void Run()
    {
        UpdateBeforeDriving(true);
        if (Car.BurnoutMode == Donut)
            StepDonut();
        else {
            UpdateBurnout();
            if (IsTouching) UpdateBurnoutStart();
            // The wheels come before the ground forces, because GetBrake06 needs their slip.
            // AnySlipping is set after both: NoteSlip compares with the value of the last step,
            // and the engine reads the new one in the next step.
            for (SCarPhyWheel& wheel : Car.GetWheels()) {
                ApplyDamperForce(wheel);
                if (wheel.HasContact && Tuning.SideFrictionCoef >= 0) ApplyWheel(wheel);
            }
            if (IsTouching) ApplyGroundForces();
            Car.AnySlipping = HasAxleSlip || IsBrakeCapped || IsSpinning;
        }
        UpdateAirControlAndTurbo();
        const float divisor = Tuning.InertiaForceDivisor;
        // Keeps the force of this step for ApplyWheel in the next one, so it must follow the last
        // force added.
        Car.InertiaForce = divisor != 0 ? Car.Body->GetLocalForce() / divisor : GmVec3();
        Car.BodyContact = false;
    }

    // Burnouts: the wheels spin faster than the car moves.
    bool IsUpright() const { return Car.GetUp().y > 0.75f; }
    bool HasBothPedals() const { return Inputs.Gas > 0.1f && Inputs.Brake > 0.1f; }
    // A start in the future counts as over too, so a clock that was set back can't keep a burnout
    // going. With duration 0, it is over at once.
    bool IsOver(s64 start, u32 duration) const { return TimeMs < start || TimeMs - start >= s64(duration); }
    float GetShare(s64 start, u32 duration) const { return duration ? float(TimeMs - start) / float(duration) : 1; }
    float GetBurnoutShare() const { return GetShare(Car.BurnoutStartTime, Tuning.BurnoutDuration); }

    void StartAfterBurnout()
    {
        Car.AfterBurnoutStartTime = TimeMs;
        Car.BurnoutMode = AfterBurnout;
    }

    // Does nothing during a burnout, because each step calls this function while the pedals are held down.
    void StartBurnout()
    {
        if (Car.BurnoutMode != None) return;
        Car.BurnoutMode = Burnout;
        Car.BurnoutStartTime = TimeMs;
        Car.ForcedSkid = true;
    }

    void UpdateBurnout()
    {
        if (Car.BurnoutMode == Burnout) {
            // Losing the ground ends a burnout just as the time limit does. The phase after it
            // still runs for its own time.
            if (!IsTouching || IsOver(Car.BurnoutStartTime, Tuning.BurnoutDuration)) return StartAfterBurnout();
            IsSpinning = true;
            NoteSlip();
        } else if (Car.BurnoutMode == AfterBurnout) {
            const bool isOver = IsOver(Car.AfterBurnoutStartTime, Tuning.AfterBurnoutDuration);
            // When AfterBurnoutDuration is over, the wheels go on slipping until ApplyWheel ends that. If
            // SideFrictionCoef is below 0, ApplyWheel is never called: the wheels must stop slipping here, or they
            // would go on for ever.
            if (!isOver || Tuning.SideFrictionCoef < 0)
                for (SCarPhyWheel& wheel : Car.GetWheels()) wheel.IsSlipping = !isOver;
            if (!isOver) return;
            Car.BurnoutMode = None;
            Car.ForcedSkid = false;
        }
    }

    void UpdateBurnoutStart()
    {
        if (Car.NoEngine) return;
        // Releasing the gas while the brake is held ends the burnout early. Releasing the brake
        // instead lets it run on to its time limit.
        if (Car.BurnoutMode == Burnout && Inputs.Brake > 0.1f && Inputs.Gas < 0.1f) return StartAfterBurnout();
        if (!HasBothPedals()) return;
        // With DonutSpeedMin 5 and DonutSpeedMax 15, speed 3 gives an upright car a burnout, and
        // speed 10 with the wheels turned tries a donut, even in the middle of a burnout.
        if (Velocity.z < Tuning.DonutSpeedMin && IsUpright())
            StartBurnout();
        else if (Tuning.DonutSpeedMin < Velocity.z && Velocity.z < Tuning.DonutSpeedMax &&
                 std::fabs(SteerAngle) >= 1e-5f)
            StartDonut();
    }

    // Donuts: the car skids in a circle around DonutPivot.
    static GmVec3 SumNormals(std::span<const SCarPhyWheel> wheels)
    {
        GmVec3 sum;
        for (const SCarPhyWheel& wheel : wheels)
            if (wheel.HasContact) sum += wheel.ContactNormalSum;
        return sum;
    }

    void StartDonut()
    {
        Car.DonutDirection = NonZeroSignOf(SteerAngle);
        GmVec3 normal = SumNormals(Car.GetWheels());
        bool canStart = normal.Normalize();
        if (!canStart) normal = { 0, 1, 0 };
        const GmBoxAligned& box = Car.PhyModel->BBox;
        // The distance from the centre of mass to the middle of the front face of the box. It is
        // added to the radius below and takes part in the distance check of CircleAround.
        Car.DonutDistance = Length(box.Center + GmVec3{ 0, 0, box.HalfDiag.z } - Center);
        // Points to the side the car steers to: on flat ground with velocity (0, 0, 10) and
        // SteerAngle 0.1, it is along +x.
        GmVec3 toPivot = Cross(normal, Velocity) * SteerAngle;
        toPivot.Normalize();
        Car.DonutNormal = Car.ToWorld(normal);
        if (!(Car.DonutNormal.y > 0.75f)) {
            canStart = false;
            Car.DonutNormal = { 0, 1, 0 };
        }
        const float angle = GmVec3{ 0, 0, 1 }.GetSignedAngleAroundY(toPivot) * SteerAngle;
        if (angle > Tuning.DonutAngleMaxUp || angle < -Tuning.DonutAngleMaxDown)
            canStart = false;
        else {
            Car.DonutRadius = EvaluateAtSpeed(Tuning.DonutRadiusFromSpeed, Velocity.z) + Car.DonutDistance;
            // Stored in world axes, so the pivot stays in place while the car moves. CircleAround
            // converts it back in each step.
            Car.DonutPivot = Car.PointToWorld(Center) + Car.ToWorld(toPivot) * Car.DonutRadius;
        }
        Car.BurnoutMode = canStart ? Donut : None;
        Car.ForcedSkid = canStart;
    }

    bool CanGoOnWithDonut(const GmVec3& normal) const
    {
        if (!(Inputs.Gas >= 0.1f && Inputs.Brake >= 0.1f) || std::fabs(SteerAngle) < 1e-5f) return false;
        if (NonZeroSignOf(SteerAngle) != Car.DonutDirection || Car.SideContact || Car.BodyContact) return false;
        if (!IsTouching || Car.IsInWater || Car.NoEngine) return false;
        return std::fabs(Car.ToWorld(normal).GetSignedAngleAroundY(Car.DonutNormal)) <= Tuning.DonutNormalTolerance;
    }

    void StepDonut()
    {
        const GmVec3 normal = NormalizedOr(SumNormals(Car.GetWheels()), { 0, 1, 0 });
        // CircleAround may already have added its forces when it returns false. ForcedSkid is
        // still on from StartDonut, so the new burnout doesn't have to set it.
        if (!CanGoOnWithDonut(normal) || !CircleAround(normal)) {
            Car.BurnoutMode = Burnout;
            Car.BurnoutStartTime = TimeMs;
        }
    }

    // Moves the car around the pivot. Returns false if the donut ends with this step.
    bool CircleAround(const GmVec3& normal)
    {
        const GmVec3 toPivot = GmVec3(Car.DonutPivot).InverseTransform(Car.Body->Location) - Center;
        const float distance = Length(toPivot);
        // With the pivot at +x on flat ground, the tangent is -z, so a car that drives forwards
        // has a negative orbitSpeed. This is why targetSpeed below has the sign opposite to that
        // of SteerAngle.
        const GmVec3 dir = NormalizedOr(toPivot, toPivot), tangent = Cross(normal, dir);
        const float orbitSpeed = Dot(Velocity, tangent);
        bool goesOn = std::fabs(orbitSpeed) <= Tuning.DonutOrbitSpeedMax;

        const auto& [perMetre, perSpeed] = Tuning.DonutFalloffCoefs;
        // At DonutRadius and with no speed towards the pivot, the exponent is 0 and the pull is
        // what a circular path needs: speed 10 at distance 5 gives 100 / 5 = 20. At distance 0 the
        // result isn't finite, and the check below ends the donut.
        const float pull = std::exp(perMetre * (distance - Car.DonutRadius) - perSpeed * Dot(Velocity, dir)) *
                           orbitSpeed * orbitSpeed / distance;
        if ((distance > Car.DonutDistance || distance < Tuning.DonutDistanceLimit) && std::isfinite(pull))
            Car.AddForce(dir * pull, ECarForce::Burnout);
        else
            goesOn = false;
        for (SCarPhyWheel& wheel : Car.GetWheels()) {
            ApplyDamperForce(wheel);
            wheel.IsSlipping = false;
        }
        const float side = NonZeroSignOf(SteerAngle), targetSpeed = -side * Tuning.GetDonutSpeed(distance);
        Car.AddForce(tangent * (Tuning.DonutCoefs[0] * (targetSpeed - orbitSpeed)), ECarForce::SideFriction);

        const float angle = GmVec3{ 0, 0, 1 }.GetSignedAngleAroundY(dir);
        if (std::isfinite(angle) && side * angle >= -Tuning.DonutAngleMaxDown && side * angle <= Tuning.DonutAngleMaxUp)
            TurnToPivot(angle / kPi, distance > 0 ? orbitSpeed / distance : 0);
        else
            goesOn = false;
        const float roll = EvaluateAtSpeed(Tuning.DonutRollFromLateralSpeed, std::fabs(Velocity.x));
        Car.AddTorque({ 0, 0, -NonZeroSignOf(Velocity.x) * roll }, ECarForce::Friction);
        Car.AddTorque({ EvaluateAtSpeed(Tuning.BurnoutTorqueFromSpeed, Velocity.z), 0, 0 }, ECarForce::Burnout);
        return goesOn;
    }

    // `angle` is in half turns.
    void TurnToPivot(float angle, float orbitRate)
    {
        const auto isAgainst = [&](float rate) { return angle > 0 ? rate < 0 : rate > 0; };
        const std::array<float, 5>& c = Tuning.DonutCoefs;
        const float rate = AngularVelocity.y, rest = angle > 0 ? angle - 1 : angle + 1;
        // With angle 0.5, rest is -0.5. A rate of 1 has the sign of the angle and is damped by
        // c[3] * 0.25, which fades as the angle nears a half turn. A rate of -1 adds all of c[2]
        // instead.
        float torque = c[1] * angle - (isAgainst(rate) ? c[2] * rate : c[3] * rate * rest * rest);
        if (isAgainst(orbitRate)) torque -= c[4] * orbitRate;
        Car.AddTorque({ 0, torque, 0 }, ECarForce::DonutYaw);
    }

    // Applies the forces of a wheel that touches the ground, and notes whether the wheel slips.
    void ApplyWheel(SCarPhyWheel& wheel)
    {
        const GmVec3 inertia = Car.InertiaForce * -Tuning.InertiaForceDivisor;
        if (Length(inertia) >= Tuning.InertiaTorqueMin) {
            const GmVec3 turn = Cross(wheel.ContactPos - Center, inertia);
            Car.AddTorque({ -Tuning.InertiaPitchCoef * turn.x, 0, -Tuning.InertiaRollCoef * turn.z }, ECarForce::Accel);
        }
        const bool isBurningOut = Car.BurnoutMode == Burnout;
        // Starts at BurnoutSideCoef and ends at 1: with 0.4, the middle of the burnout gives 1 -
        // 0.6 * 0.71, about 0.58.
        const float grip = isBurningOut ? 1 + (Tuning.BurnoutSideCoef - 1) * std::cos(kPi / 2 * GetBurnoutShare()) : 1;
        const float load = Tuning.GetDamperLoad(wheel.DamperLength) *
                           (wheel.IsSlipping && Inputs.Brake > 0.1f ? Tuning.BrakeSlideGripCoef : 1);
        const SSideSlip slip = ComputeSideSlip(wheel, grip, load);
        wheel.IsSlipping = slip.IsSlipping;
        HasSideSlip |= slip.IsSlipping;
        // The test holds for each wheel in turn, so on dirt these forces are added once per wheel.
        if (std::ranges::all_of(Car.GetWheels(), [](const SCarPhyWheel& other) {
                return other.HasContact && ESurfaceId(other.SurfaceMaterial) == ESurfaceId::Dirt;
            }))
            ApplyDirtForces();
        Car.AddForce(slip.LateralDir * slip.Force, ECarForce::SideFriction);
        if (isBurningOut)
            Car.AddTorque({ EvaluateAtSpeed(Tuning.BurnoutTorqueFromSpeed, Velocity.z), 0, 0 }, ECarForce::Burnout);
    }

    void ApplyDirtForces()
    {
        if (!(Velocity.z > 6)) return;
        if (Inputs.Brake > 0.1f) {
            Car.AddForce(Velocity * -0.1f, ECarForce::Brake);
            return;
        }
        if (Car.NoEngine || !(Inputs.Gas > 0.1f)) return;
        const auto& [side, gasDamping, along, scale] = Tuning.DirtCoefs;
        const float slide = NormalizedOr(Velocity, Velocity).x, size = std::fabs(slide), speed = Velocity.z + 1;
        // Grows faster than the slide and falls with the square of the speed: size 0.5 and
        // Velocity.z 9, with the gas and both coefficients at 1, give 0.5 * 11 / 100 = 0.055.
        const float forward = scale * Inputs.Gas * size * (20 * size + 1) * along / (speed * speed);
        const float sideways = side * slide / (gasDamping * Inputs.Gas + 1);
        const std::span<const SCarPhyWheel> wheels = Car.GetWheels();
        for (u32 i = 0; i < wheels.size(); ++i) {
            if (!wheels[i].IsSlipping) continue;
            const bool isFront = i < 2;
            // The first two wheels and the others get opposite sideways forces, so these mainly
            // turn the car.
            const GmVec3 force = isFront ? GmVec3{ sideways, 0, 1.5f * forward } : GmVec3{ -sideways, 0, forward };
            Car.AddForceAtPoint(force, wheels[i].ModelWheel->Center,
                                isFront ? ECarForce::BackDirt : ECarForce::FrontDirt);
        }
    }

    // Decides by the pedals and the motion of the car whether it is to drive backwards.
    void UpdateReverseWish06()
    {
        if (Car.NoEngine) return;
        const bool isSliding = std::fabs(Velocity.x) > 2;
        bool& wish = Car.WantsReverse;
        // The order matters, since later lines override earlier ones: a turbo while the car rolls
        // forwards, or a burnout, cancels the wish that the pedals made. With no pedal down, speed
        // -3 means reverse and -1 doesn't.
        if (Inputs.Brake > 0.1f && Velocity.z < Tuning.ChangeGearMaxSpeed && std::fabs(Velocity.x) < 2) wish = true;
        if (Inputs.Gas > 0.1f && (Velocity.z > 0 || isSliding)) wish = false;
        if (Inputs.Gas < 0.1f && Inputs.Brake < 0.1f) wish = Velocity.z <= -2;
        if (Velocity.z > 0 && Car.TurboKind != ECarTurbo::None) wish = false;
        if (Car.BurnoutMode != None) wish = false;
    }

    void ApplyGroundForces()
    {
        UpdateReverseWish06();
        const float slide = SpeedToKmh(Velocity.x * Velocity.x / (std::fabs(Velocity.z) + 1));
        Car.AddTorque({ 0, 0, -NonZeroSignOf(Velocity.x) * EvaluateCurve(Tuning.LateralRollFromAccel, slide) },
                      ECarForce::Tilt);
        ApplyYawFrictionAndSteering(TotalSpeed < 0.7f ? 0 : GetLowSpeedSteerFactor());
        if (HasAxleSlip) NoteSlip();

        const float drive = GetDrive();
        const bool isRollingBack = Velocity.z < 0 && Inputs.Gas > 0.1f;
        // Gas against backward motion: drive 10 with InertiaForceDivisor 1 at speed -3 gives 30 to
        // compare with BurnoutStartForce.
        if (isRollingBack && !Car.NoEngine && IsUpright() &&
            -drive * Tuning.InertiaForceDivisor * Velocity.z > Tuning.BurnoutStartForce)
            StartBurnout();
        const float force =
            LimitSpeed06(drive - NonZeroSignOf(Velocity.z) * GetBrake06(isRollingBack)) * DriveSlopeFactor;
        Car.AddForce({ 0, 0, force }, ECarForce::Fake);
        ApplySlopeForce();
    }

    float GetDrive() const
    {
        const float curve = EvaluateAtSpeed(Car.WantsReverse ? Tuning.AccelCurveRear : Tuning.AccelCurve, Velocity.z);
        // Worked out before the engine check, so a turbo pushes even a car whose engine is off.
        const float turbo = curve * GetTurboAccel();
        if (Car.NoEngine) return turbo;
        const float traction = GetTractionDespiteSlip();
        const float engine = Car.RpmUpdtMode == kDeclutched
                                 ? 0
                                 : (1 - traction) * Tuning.GetAccelWhileSlipping(Velocity.z) + traction * curve;
        const float loss = std::fabs(Car.CurSteer) * Tuning.DriveLossCoef *
                           EvaluateAtSpeed(Tuning.DriveLossFromSpeed, Velocity.z) * (Car.WantsReverse ? -1 : 1);
        float factor = 1, boost = 0;
        // The sine is 0 at both ends and 1 in the middle, so the factor leaves 1 smoothly, reaches
        // BurnoutDriveCoef halfway and returns.
        if (Car.BurnoutMode == Burnout) factor += (Tuning.BurnoutDriveCoef - 1) * std::sin(kPi * GetBurnoutShare());
        if (Car.BurnoutMode == AfterBurnout) {
            const float share = GetShare(Car.AfterBurnoutStartTime, Tuning.AfterBurnoutDuration);
            factor += (Tuning.AfterBurnoutDriveCoef - 1) * std::sin(kPi * share);
            boost = share < 1 ? Tuning.AfterBurnoutBoost : 0;
        }
        const float drive = (Ground.AccelerationCoef * GetDrivePedal() * engine + turbo) * factor - loss + boost;
        return Car.IsInWater ? drive * 0.5f : drive;
    }

    // Returns the force of the brake. The more wheels slip, the weaker the force is.
    float GetBrake06(bool isRollingBack)
    {
        const bool isForward = Velocity.z > 0;
        if (!isForward && !isRollingBack) return 0;
        float force = (Tuning.BrakeForceBase + Tuning.BrakeForceSpeedCoef * std::fabs(Velocity.z)) *
                      (isForward ? Inputs.Brake : Inputs.Gas);
        // Two slipping wheels with a SlipBrakeFactor of 0.8 leave 0.64 of the force. This must
        // come before CapBrake, which may mark all wheels as slipping.
        for (const SCarPhyWheel& wheel : Car.GetWheels())
            if (wheel.IsSlipping) force *= Tuning.SlipBrakeFactor;
        if (HasSideSlip) return CapBrake(force, isForward ? Tuning.BrakeForceMaxSlide : Tuning.ReverseBrakeMaxSlide);
        return CapBrake(force, isForward ? Tuning.BrakeForceMax : Tuning.ReverseBrakeMax);
    }

    float LimitSpeed06(float force) const
    {
        const float limit = Tuning.LimitToMaxSpeedForce;
        // Unlike ReplaceForceAboveMaxSpeed, this keeps a force that already slows the car: with
        // limit 10, a force of 5 becomes -10 and one of -8 becomes -18.
        if (Velocity.z > Tuning.MaxSpeed * Ground.Speed) return std::min(force, 0.f) - limit;
        if (Velocity.z < -Tuning.ReverseMaxSpeed * Ground.Speed) return std::max(force, 0.f) + limit;
        return force;
    }
};

} // namespace

void StepModel06(const SCarPhyStep& step) { SCarStep06(step).Run(); }
