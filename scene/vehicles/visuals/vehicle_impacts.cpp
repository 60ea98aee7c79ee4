/*
 * Turns the contacts of a car into impact levels, damage, scrape flags, head sway and controller
 * vibration. During a step, AddContact and AddWaterImpact gather speeds and places; EndStep then
 * grades the speeds by the model's thresholds and writes to the visual state. Body, FrontWheels
 * and RearWheels keep the hardest level over several steps until ClearLevels, while StepLevels
 * holds the latest graded step alone. Recorded samples bypass the gathering and raise the kept
 * levels through AddRecordedImpacts.
 */
#include "scene/vehicles/visuals/vehicle_impacts.h"

#include "plug/vehicle/vehicle_material.h"

#include <algorithm>

// Lands exactly on the target once it is within one step, so the value cannot swing around it.
// From 0 towards 2 in steps of 0.5 it goes 0.5, 1, 1.5, 2.
static float StepTowards(float x, float target, float step)
{
    return std::fabs(target - x) <= step ? target : x + std::copysign(step, target - x);
}

void CVehicleImpacts::AddContact(const SHmsCollContactInfo& contact, s32 wheel, const CPlugVehiclePhyModel& phyModel,
                                 const CPlugVehicleVisModel* model, SVehicleVisState* state)
{
    const float speed = Length(contact.RelativeVelocity);
    // The negated comparison also drops a speed that is NaN.
    if (!(speed >= 1e-5f)) return;
    const float across = std::fabs(Dot(contact.Normal, contact.RelativeVelocity));
    // Pythagoras: a speed of 5 with 3 across the surface leaves 4 along it. Rounding can make the
    // difference slightly negative, and max keeps the root from giving NaN.
    const float along = std::sqrt(std::max(speed * speed - across * across, 0.f));
    // A wheel that hits a wall, where the normal's y is near 0, counts as a hit on the body,
    // though WheelMaterial is still set.
    const bool isOnTread = wheel >= 0 && contact.Normal.y > 0.2f;
    float& hardest = !isOnTread ? m_BodySpeed : phyModel.IsWheelSteering(u32(wheel)) ? m_FrontSpeed : m_RearSpeed;
    hardest = std::max(hardest, across);
    if (wheel >= 0) WheelMaterial = contact.OtherSurfaceId;
    if (!isOnTread) {
        BodyMaterial = contact.OtherSurfaceId;
        m_PlaceSum += contact.PointB;
        ++m_PlaceCount;
    }
    // Contacts at or below this height do no damage and leave no scrapes.
    constexpr float kBumperHeight = 0.3f;
    if (contact.PointB.y > kBumperHeight && model && model->VisModelShared)
        Damage(contact, across, along, *model, state);
}

void CVehicleImpacts::Damage(const SHmsCollContactInfo& contact, float normalSpeed, float slidingSpeed,
                             const CPlugVehicleVisModel& model, SVehicleVisState* state)
{
    const CPlugVehicleVisModelShared& shared = *model.VisModelShared;
    const SPlugVehicleZoneBinding zones = FindTwoNearestZones(model.InstanceQuality.DamageZonePoints, contact.PointB);
    for (u32 i = 0; i < 2; ++i) {
        const u32 zone = zones.Zones[i];
        const float weight = zones.Weights[i];
        // Skipping an index past the last zone also keeps it out of the tables below.
        if (zone >= state->DamageLevels.size()) continue;
        float& level = state->DamageLevels[zone];
        // The threshold is compared with the full speed; the weight only scales the damage. Speed
        // 10, coefficient 0.05 and weight 0.6 raise a level of 0.5 to 0.8, and 1 is the cap.
        if (normalSpeed > shared.DamageRelSpeedThresholds[zone])
            level = std::min(level + normalSpeed * shared.DamageRelSpeedCoefs[zone] * weight, 1.f);
        constexpr float kScraping = 20;
        const u8 side = SPlugVehicleVisQuality::kSideOfZone[zone];
        // With a weight of 0.5, the car must slide faster than 40 to be marked.
        if (side < m_ScrapeFlags.size() && weight * slidingSpeed > kScraping) m_ScrapeFlags[side] = 1;
    }
}

void CVehicleImpacts::AddWaterImpact(const GmVec3& velocity)
{
    BodyMaterial = u8(ESurfaceId::Water);
    // Adds to the speed gathered so far, whereas contacts only raise it to the hardest one.
    m_BodySpeed += Length(velocity);
    Place = {};
}

void CVehicleImpacts::EndStep(const CPlugVehicleVisModelShared* shared, u32 now, SVehicleVisState* state)
{
    state->PilotHeadPitch = m_HeadPitch.Pos;
    state->PilotHeadRoll = m_HeadRoll.Pos;
    state->ScrapeFlags = std::exchange(m_ScrapeFlags, {});
    // Without body contacts, Place keeps its value and nothing is divided by zero.
    if (m_PlaceCount > 0) Place = m_PlaceSum / float(m_PlaceCount);
    m_PlaceSum = {};
    m_PlaceCount = 0;
    // Grades a gathered speed and resets it for the next step. With thresholds 5 and 15, a speed
    // of 4 gives kNone, 10 gives kSoft and 20 gives kHard.
    const auto take = [](float* speed, float soft, float hard) {
        const float taken = std::exchange(*speed, 0.f);
        return taken > std::max(soft, hard) ? kHard : taken > soft ? kSoft : kNone;
    };
    if (shared) {
        const CPlugVehicleVisModelShared& s = *shared;
        const float soft = s.SoundWheelImpact_Soft_Threshold, hard = s.SoundWheelImpact_Hard_Threshold;
        StepLevels[0] = take(&m_FrontSpeed, soft, hard);
        StepLevels[1] = take(&m_RearSpeed, soft, hard);
        StepLevels[2] = take(&m_BodySpeed, s.SoundBodyImpact_Soft_Threshold, s.SoundBodyImpact_Hard_Threshold);
        FrontWheels = std::max(FrontWheels, StepLevels[0]);
        RearWheels = std::max(RearWheels, StepLevels[1]);
        Body = std::max(Body, StepLevels[2]);
    }
    LastUpdateTime = now;
    // A sum of 3 takes one hard and one soft axle at least, since kSoft is 1 and kHard is 2.
    state->IsHeavyCrash = Body >= kHard && FrontWheels + RearWheels >= 3;
}

void CVehicleImpacts::AddRecordedImpacts(const std::array<u8, 3>& levels, const std::array<u8, 2>& materials, u32 now)
{
    // Caps the recorded byte at the highest level. Levels come as front, rear, body, but materials
    // as body, wheels.
    const auto level = [&](u32 part) { return ELevel(std::min<u32>(levels[part], kHard)); };
    FrontWheels = std::max(FrontWheels, level(0)); // one frame may bring several samples, of which the hardest counts
    RearWheels = std::max(RearWheels, level(1));
    Body = std::max(Body, level(2));
    BodyMaterial = materials[0];
    WheelMaterial = materials[1];
    LastUpdateTime = now;
}

void CVehicleImpacts::SwayHead(const CPlugVehicleVisModelShared& shared, const GmVec3& velocityChange, float dt)
{
    const float in = shared.PilotHeadImpulseInMax, out = shared.PilotHeadImpulseOutMax;
    const auto sway = [&](GmSpring1* head, float push) {
        head->Stiffness = shared.PilotHeadNormAngleKi;
        head->Damping = shared.PilotHeadNormAngleKa;
        head->Update(dt);
        head->Pos = ClampReal(head->Pos, -shared.PilotHeadNormAngleMax, shared.PilotHeadNormAngleMax);
        // Maps the push from the input range to the output range: with in = 4 and out = 2, a push
        // of 2 gives 1, and 10 is cut to 4 and gives 2. The spring has already moved, so the push
        // shows in the angle from the next call on.
        const float pushed = in > 0 ? ClampReal(push, -in, in) / in * out : 0;
        head->Vel = ClampReal(head->Vel + pushed, -out, out);
    };
    sway(&m_HeadRoll, velocityChange.x);
    sway(&m_HeadPitch, -velocityChange.z);
}

void CVehicleImpacts::UpdateControllerVibration(const CPlugVehicleMaterial* ground, SVehicleVisState* state) const
{
    const float speed = std::fabs(state->FrontSpeed);
    float rate = 0, level = 0;
    if (ground) {
        const float amplitude =
            state->IsGroundContact ? std::min(speed * ground->VibrationSpeedCoef, ground->VibrationMax) : 0;
        if (ground->Rumble_BumpsSpacing > 0) rate = speed / ground->Rumble_BumpsSpacing;
        // The ground alone aims for at most 0.15, far below the levels that impacts set. In the
        // air the target is 0.
        level = std::min(ground->Rumble_VibrationCorrection * amplitude, 0.15f);
    }
    // The steps are per call, so a level of 1 left by an impact takes about 20 calls to fade to 0.
    state->VibrationRate = StepTowards(state->VibrationRate, rate, 0.5f);
    state->VibrationLevel = StepTowards(state->VibrationLevel, level, 0.05f);
    const auto atLeast = [&](float minRate, float minLevel) {
        state->VibrationRate = std::max(state->VibrationRate, minRate);
        state->VibrationLevel = std::max(state->VibrationLevel, minLevel);
    };
    // Tested first because such impacts meet the weaker condition too. A hit on one axle alone,
    // without the body, adds nothing.
    if (Body >= kHard || (FrontWheels >= kHard && RearWheels != kNone))
        atLeast(2, 1);
    else if (Body != kNone || (FrontWheels != kNone && RearWheels != kNone))
        atLeast(4, 0.66f);
}
