/*
 * Works out what the surroundings do to a car in one step: the slope, the ground under its wheels,
 * bumps, friction and the air. UpdateBeforeDriving calls the functions for slope, ground and
 * friction, which leave GripSlopeFactor, DriveSlopeFactor, Ground and IsTouching for the driving
 * forces that follow. UpdateAirControl runs after those forces. It keeps
 * Car.StoredAngularVelocity, Car.LastGroundTime and the AirTilt fields from step to step, so that
 * turning and tilting in the air depend on how the car left the ground.
 */
#include "plug/file/bitmap.h"
#include "plug/file/block_compression.h"
#include "plug/vehicle/vehicle_material.h"
#include "scene/vehicles/physics/classic_car_step.h"

void CClassicCarStep::ComputeSlopeFactors(const GmVec3& gravity)
{
    const float squared = SquaredLength(gravity);
    if (squared <= 1e-10f) return;
    // The share of gravity along the car's own up axis: 1 on flat ground or upside down, 0 with
    // the car on its side or nose. Halfway along a ramp, the factor is 1 - cos(45 degrees), about
    // 0.29. Without gravity, both factors keep their values.
    const float upright = std::fabs(gravity.y) / std::sqrt(squared);
    const auto factor = [&](float min, float max) { return 1 - std::cos(Ramp(upright, min, max) * (kPi / 2)); };
    GripSlopeFactor = factor(Tuning.NormalYRamp1Min, Tuning.NormalYRamp1Max);
    DriveSlopeFactor = factor(Tuning.NormalYRamp2Min, Tuning.NormalYRamp2Max);
}

void CClassicCarStep::AverageContactMaterial()
{
    const std::optional<SCarGround> ground = Car.GetAverageGround();
    IsTouching = ground.has_value();
    // Ground keeps its old value when nothing touches, so check IsTouching before using it.
    if (ground) Ground = *ground;
}

// Returns the texel at `x` along a picture that repeats itself every `scale`, and is mirrored at 0.
static u32 FindTexel(float x, float scale, u32 count)
{
    return std::min(u32(std::fabs(std::fmod(x, scale)) / scale * float(count)), count - 1);
}

// Shakes the wheels as the height pictures of their materials say. If the material of a wheel has no such picture, the
// wheels after this one are not shaken either.
void CClassicCarStep::ApplyBumpMaps()
{
    for (SCarPhyWheel& wheel : Car.GetWheels()) {
        if (!wheel.HasContact) continue;
        const CPlugVehicleMaterial* const material = Car.PhyModel->GetMaterial(wheel.SurfaceMaterial);
        const CPlugBitmap* const bitmap = material ? material->MaterialHeightDetailBitmap.Get() : nullptr;
        const CPlugFileImg* const image = bitmap ? bitmap->Image.Get() : nullptr;
        if (!image || !image->IsInSystemMemory()) return;
        const GmVec2 scale = material->MaterialHeightDetailBitmapScale;
        if (!(scale.x > 0 && scale.y > 0)) return;

        const GmVec3& center = wheel.ModelWheel->Center;
        const GmVec3 place = Car.PointToWorld(center);
        const std::optional<u32> texel = DecodePixel(*image, FindTexel(place.x, scale.x, image->Layout().Width),
                                                     FindTexel(place.z, scale.y, image->Layout().Height));
        if (!texel) return;
        if (const float height = float(*texel & 0xFF) / 255; height > 0) {
            // The lowest byte of the texel is the height, scaled to 0 to 1. A byte of 51 at speed
            // 20 with VibrationSpeedCoef 0.1 gives 0.2 * 20 * 0.1 = 0.4, up to VibrationMax. The
            // wheel then handles it as a contact that closes at this speed.
            const float fall = std::min(height * Velocity.z * material->VibrationSpeedCoef, material->VibrationMax);
            SHmsCollContactInfo bump = { .OtherSurfaceId = wheel.SurfaceMaterial,
                                         .Normal = { 0, 1, 0 },
                                         .PointA = center,
                                         .PointB = center,
                                         .RelativeVelocity = { 0, -fall, 0 },
                                         .PushOut = {} };
            Car.ProcessWheelContact(wheel, bump);
        }
    }
}

void CClassicCarStep::ApplyIdleAndSideFriction()
{
    const bool isNew = Tuning.GameplayModel >= EVehicleGameplayModel::Model05;
    if (isNew && Car.IsInWater && !IsTouching) return;
    const GmVec3 dir = NormalizedOr(Velocity, {});
    if ((Car.WantsReverse ? Inputs.Brake : Inputs.Gas) < 1e-5f || Car.NoEngine) {
        GmVec3 force = dir * -Tuning.IdleFrictionForce;
        if (!Car.NoEngine) force -= Velocity * Tuning.IdleLinearFriction;
        Car.AddForce(force, ECarForce::Friction);
    }
    if (Car.SideContact) Car.LastSideContactTime = TimeMs;
    // Models before Model05 are slowed only while something touches their side, in proportion to
    // the velocity. The others are slowed for a while after it: with the last contact at 1000 and
    // a SideFrictionDuration of 300, the force acts up to 1299.
    if (!isNew) {
        const float friction = Car.SideContact ? EvaluateAtSpeed(Tuning.SideFrictionFromSpeed, Velocity.z) : 0;
        if (friction != 0) Car.AddForce(Velocity * -friction, ECarForce::LateralContactSlowDown);
    } else if (Car.LastSideContactTime >= 0 && TimeMs - Car.LastSideContactTime < s64(Tuning.SideFrictionDuration))
        Car.AddForce(dir * -EvaluateAtSpeed(Tuning.SideFrictionFromSpeed, TotalSpeed),
                     ECarForce::LateralContactSlowDown);
}

void CClassicCarStep::UpdateAirControl(bool skipsFriction, bool isOnGround)
{
    GmVec3 friction = -AngularVelocity;
    if (isOnGround || Car.HadContactThisStep) {
        if (isOnGround) Car.LastGroundTime = TimeMs;
        Car.StoredAngularVelocity = AngularVelocity;
        Car.AirTiltStarted = false;
    } else {
        if (Tuning.AirTiltControl) TiltInAir();
        if (Car.LastGroundTime >= 0 && TimeMs - Car.LastGroundTime < s64(Tuning.AirControlDuration))
            KeepTurningInAir(&friction, skipsFriction);
    }
    const float size = Length(friction);
    if (skipsFriction || size < 1e-5f) return;
    // KeepTurningInAir may have tripled the friction, which makes the squared part nine times as
    // large. With size 2 and coefficients 3 and 1, the torque is 4 * 3 + 2 * 1 = 14.
    const float torque = size * size * Tuning.AirAngularFluidFrictionCoef2 + size * Tuning.AirAngularFluidFrictionCoef1;
    Car.AddTorque(friction / size * torque, ECarForce::Friction);
}

// In the air, the first press of the brake can tilt the car and slow its fall.
void CClassicCarStep::TiltInAir()
{
    const GmVec3 up = Car.GetUp();
    // Degrees between the car's up axis and the vertical, positive while its z axis points down.
    const float tilt = std::atan2(std::sqrt(up.x * up.x + up.z * up.z), up.y) * (180 / kPi) *
                       -NonZeroSignOf(Car.Body->Location.GetAxisZ().y);
    if (Car.DebugData) Car.DebugData->GlideAngle = tilt;
    const bool isBraking = Inputs.Brake > 1e-5f;
    if (isBraking && !Car.AirTiltStarted) {
        Car.AirTiltStart = TimeMs;
        Car.AirTiltStarted = true;
        Car.AirTiltStopped = false;
    }
    // AirTiltStarted stays set until the car touches something, so a second press in the same
    // flight neither restarts the lift nor clears AirTiltStopped. The damping below goes on after
    // the brake is released.
    if (!Car.AirTiltStarted) return;
    float torque = -Tuning.AirTiltRollDamping * AngularVelocity.x;
    if (isBraking && !Car.AirTiltStopped) {
        if (TimeMs < Car.AirTiltStart + s64(Tuning.AirTiltDuration) &&
            Car.Body->LinearVelocity.y < Tuning.AirTiltMaxVelY) {
            const float lift = EvaluateCurve(Tuning.AirTiltLiftFromTilt, tilt);
            const float side = Tuning.AirTiltLiftSideCoef * lift;
            Car.AddForce(Car.ToLocal({ side * up.x, lift, side * up.z }), ECarForce::External);
        }
        torque -= EvaluateCurve(Tuning.AirTiltTorqueFromTilt, tilt);
    } else
        Car.AirTiltStopped = true;
    Car.AddTorque({ torque, 0, 0 }, ECarForce::External);
}

// A car that has left the ground keeps turning for a while as it did on the ground, as long as the driver steers into
// that turn.
void CClassicCarStep::KeepTurningInAir(GmVec3* friction, bool skipsFriction)
{
    GmVec3 turning = AngularVelocity, &stored = Car.StoredAngularVelocity;
    if (Car.StoreTurnRate(turning.y)) *friction *= 3;
    // If StoreTurnRate kept the stored rate, this gives the car back what it has lost: stored 1.2
    // and present 1.0 become 1.2. Otherwise the stored rate is now the present one, and nothing
    // changes.
    turning.y = stored.y;
    if (!Tuning.AirTiltControl && Tuning.GameplayModel >= EVehicleGameplayModel::Model05) {
        stored.x = Inputs.Brake > 1e-5f && stored.x > 0 ? 0 : turning.x;
        turning.x = stored.x;
    }
    if (!skipsFriction)
        friction->z *= EvaluateCurve(Tuning.AirControlZCoefFromAngularSpeed, std::fabs(AngularVelocity.z));
    Car.Body->SetLocalAngularVelocity(turning);
}
