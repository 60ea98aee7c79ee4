#include "scene/vehicles/physics/car_step.h"

// How turbo pads and water act on cars, and how cars keep turning in the air. Several gameplay models use these
// functions.

const SCarPhyWheel* CSceneVehicleCarPhy::FindWheelOnSurface(ESurfaceId surface) const
{
    const auto found = std::ranges::find_if(Wheels, [&](const SCarPhyWheel& wheel) {
        return wheel.HasContact && ESurfaceId(wheel.SurfaceMaterial) == surface;
    });
    return found == Wheels.end() ? nullptr : &*found;
}

// Returns the share that a TurboRoulette pad adds to the usual acceleration. In each period, the share is 0 for four
// sevenths of the time, then 0.5 for two sevenths, and 1 for the last seventh.
static float TurboRouletteLevel(u32 elapsed, u32 period)
{
    const float phase = period ? float(elapsed % period) / float(period) : 0;
    return phase < 0.5714286f ? 0 : phase < 0.85714287f ? 0.5f : 1;
}

void CSceneVehicleCarPhy::UpdateTurbo(s64 timeMs, float speedKmh)
{
    using enum ESurfaceId;
    constexpr std::pair<ESurfaceId, ECarTurbo> kPads[] = { { Turbo, ECarTurbo::Yellow },
                                                           { Turbo2, ECarTurbo::Red },
                                                           { TurboRoulette, ECarTurbo::Roulette } };
    for (const auto& [surface, kind] : kPads)
        if (const SCarPhyWheel* const wheel = FindWheelOnSurface(surface)) {
            TouchTurboPad(*wheel, kind, timeMs, speedKmh);
            break;
        }
    if (FindWheelOnSurface(FreeWheeling)) NoEngine = true;

    if (TurboAccelEnd < timeMs) TurboKind = ECarTurbo::None;
    const bool isRunning = TurboKind != ECarTurbo::None && TurboAccelEnd != TurboStart;
    TurboProgress = isRunning ? float(timeMs - TurboStart) / float(TurboAccelEnd - TurboStart) : 0;
}

void CSceneVehicleCarPhy::TouchTurboPad(const SCarPhyWheel& wheel, ECarTurbo kind, s64 timeMs, float speedKmh)
{
    if (kind != TurboKind) {
        TurboStart = timeMs;
        TurboRouletteSurface = nullptr;
        if (Vis) Vis->OnTurbo();
    }
    TurboKind = kind;
    const CPlugVehicleCarPhyTuning& tuning = *Tuning;
    // 1 on flat ground and at the top of a loop, where the car is upside down, and less on steep roads
    const float strength = std::fabs(wheel.SurfaceAxis.y);
    const bool isRed = kind == ECarTurbo::Red;
    TurboAccel = (isRed ? tuning.TurboRedAccelCoef : tuning.TurboYellowAccelCoef) * strength;
    TurboAccelEnd = timeMs + (isRed ? tuning.TurboRedAccelCoefDuration : tuning.TurboYellowAccelCoefDuration);
    TurboConstant =
        EvaluateCurve(isRed ? tuning.TurboRedConstantFromSpeed : tuning.TurboYellowConstantFromSpeed, speedKmh) *
        strength;
    TurboConstantEnd = timeMs + (isRed ? tuning.TurboRedConstantDuration : tuning.TurboYellowConstantDuration);
    if (kind != ECarTurbo::Roulette) return;

    if (wheel.SurfaceObject != TurboRouletteSurface) {
        TurboRouletteSurface = wheel.SurfaceObject;
        RouletteLevel = TurboRouletteLevel(u32(timeMs - StartTime), s_TurboRoulettePeriodMs);
    }
    TurboAccel *= RouletteLevel + 1;
}

bool CSceneVehicleCarPhy::IsDeepInWater(const CHmsCollZone& zone, const GmBoxAligned& box)
{
    const float heights[] = { zone.WaterTop, zone.WaterBottomDeep, zone.WaterBottomShallow };
    const GmVec2 place = { box.Center.x, box.Center.z };
    const u8 kind = zone.WaterGrid.CellAt(place);
    const bool isOverWater = zone.WaterGrid.Contains(place)
                                 ? kind != 0 && kind < std::size(heights) && box.Max().y > heights[kind]
                                 : kind == 1;
    return isOverWater && zone.WaterTop - box.Min().y > 0.5f;
}

// Lets a fast car that falls onto the water bounce off it. Returns false, and does nothing, if the car is too slow for
// this, already too deep, or touches something.
bool CSceneVehicleCarPhy::BounceOffWater(const GmBoxAligned& box)
{
    const GmVec3 velocity = Body->LinearVelocity;
    const float surface = CollZone->WaterTop;
    const bool isEntering = !HadContactThisStep && surface < box.Max().y && surface - box.Min().y < 0.9f;
    if (!isEntering || !(velocity.y < -1e-5f)) return false;
    const float horizontalSpeed = std::sqrt(velocity.x * velocity.x + velocity.z * velocity.z);
    const bool isRebound = horizontalSpeed > Tuning->WaterReboundMinHSpeed;
    if (!isRebound && !(Length(velocity) > Tuning->WaterBumpMinSpeed)) return false;

    const float ratio = isRebound ? horizontalSpeed / -velocity.y : 0;
    const float rebound = EvaluateCurve(Tuning->WaterReboundFromSpeedRatio, ratio);
    const float slowDown = EvaluateCurve(Tuning->WaterBumpSlowDownFromSpeedRatio, ratio);
    if (Vis) Vis->OnWaterBounce(velocity);
    ApplyLinearImpulse(ToLocal({ -slowDown * velocity.x, -rebound * velocity.y, -slowDown * velocity.z }), 3);
    return true;
}

void CSceneVehicleCarPhy::UpdateWater(const GmVec3& localGravity)
{
    const GmBoxAligned box = GmBoxAligned(PhyModel->BBox).Transform(Body->Location);
    IsInWater = CollZone && IsDeepInWater(*CollZone, box) && !BounceOffWater(box);
    if (!IsInWater) return;

    const GmVec3 velocity = Body->GetLocalLinearVelocity(), turning = Body->GetLocalAngularVelocity();
    // In water, WaterGravity replaces the gravity of the zone.
    GmVec3 force = ToLocal({ 0, -Tuning->WaterGravity, 0 }) - localGravity;
    if (const float speed = Length(velocity); speed > 1e-5f)
        force -= velocity * EvaluateAtSpeed(Tuning->WaterFrictionFromSpeed, speed);
    const float friction = Tuning->WaterAngularFriction + Tuning->WaterAngularFrictionSq * Length(turning);
    AddForce(force, ECarForce::Water);
    AddTorque(turning * -friction, ECarForce::Water);
}

bool CSceneVehicleCarPhy::StoreTurnRate(float presentRate)
{
    float& stored = StoredAngularVelocity.y;
    const bool isInto = SteersInto(Inputs->Steer, stored);
    if (isInto && !(std::fabs(presentRate) > Tuning->AirControlMaxAngularSpeedY)) return false;
    const bool isTripled = isInto || SteersAgainst(Inputs->Steer, stored);
    stored = presentRate;
    return isTripled;
}
