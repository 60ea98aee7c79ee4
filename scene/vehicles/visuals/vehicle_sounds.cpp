/*
 * Drives the sound sources of one vehicle from its visual state. The constructor creates a source
 * for each sound that the model has and the settings allow; a slot without one stays null, and the
 * methods check for that. On each frame, Update keeps the continuous sources running and feeds
 * them speed, skidding and engine values, starts single sounds when a state begins, plays new
 * impacts, and finally moves the sources along with the vehicle. What was true in the last frame
 * is remembered, so that a lasting state does not start its sound again.
 */
#include "scene/vehicles/visuals/vehicle_sounds.h"

#include "plug/sound/file_snd.h"
#include "plug/sound/located_sound.h"
#include "plug/sound/sound_surface.h"
#include "plug/vehicle/vehicle_car_phy_tuning.h"
#include "scene/objects/mobil.h"
#include "scene/pocs/sound_manager.h"
#include "scene/pocs/sound_source.h"

#include <algorithm>

using enum CPlugVehicleVisModel::ESound;

CVehicleSounds::CVehicleSounds(const CPlugVehicleVisModel& model, const SVehicleSoundParams& params,
                               CSceneSoundManager& manager)
    : m_Model(model), m_Params(params), m_Manager(&manager), m_EngineVolume(params.EngineVolume)
{
    for (u32 i = 0; i < kSourceCount; ++i) {
        const CPlugLocatedSound* const sound = FindSound(i);
        // With IsBasic, the sounds from kWheelSurfaceFront on get no source, except for the
        // impacts of the rear wheels.
        if (!sound || !sound->Sound || (params.IsBasic && i >= kWheelSurfaceFront && i != kRearImpact)) continue;
        m_Sources[i] = manager.CreateSoundSource(
            sound->Sound.Get(), i == kBodySurface ? EAudioBalanceGroup::Bengs : EAudioBalanceGroup::Player,
            params.AudioGroupId, sound->Loc, {}, false);
        if (!m_Sources[i]) continue;
        CHmsSoundSource& source = m_Sources[i]->GetHmsSource();
        source.PriorityAdjustement = params.Priority;
        source.UseLowQuality = params.UsesLowQuality;
        if (i == kEngine) source.Volume = params.EngineVolume;
    }
}

CVehicleSounds::~CVehicleSounds()
{
    for (const CMwNodRef<CSceneSoundSource>& source : m_Sources)
        if (source && m_Manager) m_Manager->DestroySoundSource(*source);
}

// Returns the sound that the source plays. Returns null for the impacts of wheels whose sound has none.
const CPlugLocatedSound* CVehicleSounds::FindSound(u32 source) const
{
    // Numbers from kSoundCount on are the wheel impacts. They have no sound of their own in the
    // model and borrow that of the rolling wheels, but play it on a source of their own.
    if (source < kSoundCount) return m_Model.Sounds[source].Get();
    const auto& wheels = m_Model.Sounds[source == kRearImpact ? kWheelSurface : kWheelSurfaceFront];
    return wheels && NodAs<CPlugSoundSurface>(wheels->Sound.Get()) ? wheels.Get() : nullptr;
}

CSceneSoundSource* CVehicleSounds::GetSource(u32 sound) const { return m_Sources[sound].Get(); }

void CVehicleSounds::Play(u32 sound)
{
    if (m_Sources[sound]) m_Sources[sound]->Play();
}

// Can be called on every frame: a source that is still busy is not started again.
void CVehicleSounds::SetLooping(u32 sound, bool isOn)
{
    CSceneSoundSource* const source = m_Sources[sound].Get();
    if (!source) return;
    if (!isOn)
        source->Stop();
    else if (!source->IsBusy()) {
        source->GetHmsSource().Impact = 0; // removes the last impact, which has been heard already
        source->Play();
    }
}

void CVehicleSounds::Stop()
{
    for (const CMwNodRef<CSceneSoundSource>& source : m_Sources)
        if (source) source->Stop();
}

void CVehicleSounds::Reset()
{
    Stop();
    // No usual gear equals -1, so the next update outside water treats the gear as changed. The
    // time of the last impacts is kept, so impacts that were handled before are not played again.
    m_LastGear = -1;
    m_WasRoaring = m_WasBraking = false;
}

// Plays the horn, unless its sound is longer than 10 seconds or in stereo.
void CVehicleSounds::PlayHorn()
{
    constexpr float kLongest = 10;
    const CPlugLocatedSound* const horn = m_Model.Sounds[kHorn].Get();
    const CPlugFileSnd* const file = horn && horn->Sound ? horn->Sound->PlugFile.Get() : nullptr;
    if (file && file->Channels == 1 && file->GetDuration() <= kLongest) Play(kHorn);
}

void CVehicleSounds::Update(const SFrame& frame, CVehicleImpacts& impacts)
{
    const SVehicleVisState& state = frame.State;
    // These sources run all the time. They fall silent through the values set below, such as an
    // engine volume of 0, and not by being stopped.
    for (const u32 sound : { kEngine, kBodySurface, kWheelSurface, kWheelSurfaceFront, kVibrations })
        SetLooping(sound, true);
    // A floating vehicle has no ground under its wheels, so water takes its place. This is written
    // into the impacts before UpdateWheels and UpdateImpacts run, because both use it.
    if (state.IsInWater && !state.HasWheelContact()) impacts.WheelMaterial = u8(ESurfaceId::Water);
    UpdateWheels(frame, impacts.WheelMaterial);
    UpdateEngine(frame);
    if (m_Sources[kVibrations]) {
        CHmsSoundSource& source = m_Sources[kVibrations]->GetHmsSource();
        source.RpmOrSpeed = SpeedToKmh(Length(state.Velocity));
        source.Accel = state.Throttle;
    }
    UpdateOneShots(state);
    SetLooping(kBrakes, state.IsBraking && !state.IsInWater);
    SetLooping(kSparkles, std::ranges::max(state.ScrapeFlags) > 0.5f);
    UpdateImpacts(frame, impacts);
    for (u32 i = 0; i < kSourceCount; ++i) {
        const CPlugLocatedSound* const sound = FindSound(i);
        if (!m_Sources[i] || !sound) continue;
        // Loc is the place of the sound on the vehicle; the vehicle's location takes it into the
        // world.
        m_Sources[i]->SetLocation(GmIso4(sound->Loc).MultLeft(state.Location));
        m_Sources[i]->SetVelocity(state.Velocity);
    }
}

void CVehicleSounds::UpdateWheels(const SFrame& frame, u8 wheelMaterial)
{
    struct SAxle {
        u32 Contacts = 0, Skids = 0;
        u8 Material;
    };
    const SVehicleVisState& state = frame.State;
    // An axle that touches nothing keeps this material. Otherwise the last of its touching wheels
    // decides.
    SAxle front{ .Material = wheelMaterial }, rear = front;
    for (u32 i = 0; i < state.Wheels.size(); ++i) {
        const SVehicleVisState::SWheel& wheel = state.Wheels[i];
        if (!wheel.IsContact) continue;
        const CPlugVehiclePhyModel* const model = frame.PhyModel;
        // With a physics model the steering wheels make up the front axle, whatever their numbers.
        // Without one, wheels 0 and 1 do.
        SAxle& axle = (model && i < model->Wheels.size() ? model->IsWheelSteering(i) : i < 2) ? front : rear;
        ++axle.Contacts;
        // Adds 0 or 1 for each touching wheel. A forced skid makes them all count.
        axle.Skids += wheel.SkidLevel > 0 || state.IsForcedSkid;
        axle.Material = wheel.GroundMaterial;
    }
    using enum ESurfaceId;
    constexpr ESurfaceId kSoftGrounds[] = { Grass, Sand, Dirt, DirtRoad, WetDirtRoad, WetGrass, Snow };
    const auto getSkidVolume = [&](u8 material) {
        if (!m_Model.VisModelShared) return 1.f;
        const bool isSoft = std::ranges::find(kSoftGrounds, ESurfaceId(material)) != std::end(kSoftGrounds);
        return isSoft ? m_Model.VisModelShared->SoundSkidSandVolume : m_Model.VisModelShared->SoundSkidConcreteVolume;
    };
    const auto set = [&](u32 sound, float speed, u32 skids, u8 material) {
        if (!m_Sources[sound]) return;
        CHmsSoundSource& source = m_Sources[sound]->GetHmsSource();
        source.RpmOrSpeed = speed;
        // Each skidding wheel adds a quarter: two of them at a volume of 0.8 give 0.4.
        source.SkidIntensity = float(skids) * 0.25f * getSkidVolume(material);
        source.SurfaceId = material;
    };
    // Driving backwards sounds like driving forwards, so the sign is dropped.
    const float speed = SpeedToKmh(std::fabs(state.FrontSpeed));
    set(kWheelSurfaceFront, front.Contacts ? speed : 0, front.Contacts ? front.Skids : 0, front.Material);
    // The rear source takes the skids of both axles. With IsBasic there is no front source, and
    // skidding front wheels are heard through this one alone.
    if (rear.Contacts) return set(kWheelSurface, speed, rear.Skids + front.Skids, rear.Material);
    // From here on no rear wheel touches the ground. Except in water, the rolling sound is then
    // silenced.
    if (ESurfaceId(rear.Material) != ESurfaceId::Water || !(state.WaterProbe > 0) || !m_Model.VisModelShared)
        return set(kWheelSurface, 0, 0, rear.Material);
    // The square makes the splash fade quickly as the probe nears 1: a probe of 0.25 leaves a
    // factor of 0.5625, and 0.5 leaves 0.25. The curve is read at a quarter of the speed.
    const float depth = 1 - state.WaterProbe, splash = SpeedToKmh(Length(state.Velocity) * 0.25f);
    set(kWheelSurface, depth * depth * EvaluateCurve(m_Model.VisModelShared->WaterSplashFromSpeed, splash), 0, 0);
}

void CVehicleSounds::UpdateEngine(const SFrame& frame)
{
    // Closes 1.5 * Period of the gap to the wanted volume, so 15% for a period of 0.1. The limit
    // on the period keeps a very long frame from overshooting by more than half the gap.
    m_EngineVolume += (m_Params.EngineVolume - m_EngineVolume) * 1.5f * std::min(frame.Period, 1.f);
    // The easing alone would never quite arrive, so the last hundredth is skipped.
    if (std::fabs(m_Params.EngineVolume - m_EngineVolume) <= 0.01f) m_EngineVolume = m_Params.EngineVolume;
    if (!m_Sources[kEngine]) return;
    const SVehicleVisState& state = frame.State;
    CHmsSoundSource& source = m_Sources[kEngine]->GetHmsSource();
    const bool isRunning = !state.IsEngineOff && frame.HasRecentState;
    const float ofModel = m_Model.VisModelShared ? m_Model.VisModelShared->SoundEngineVolume : 1;
    source.Volume = isRunning ? m_EngineVolume * ofModel : 0;
    // The sign tells the sound whether gear 0 is in: 3000 rpm becomes -3000 there.
    const float rpm = isRunning ? state.EngineRpm * (state.Gear != 0 ? 1.f : -1.f) : 0;
    // While the state is extrapolated, the speed of the engine follows by at most 10000 per
    // second, or 200 in a frame of 0.02 seconds. This softens jumps in guessed values; a real
    // state is taken over at once.
    const float step = frame.Period * 10000;
    source.RpmOrSpeed =
        frame.IsExtrapolated ? source.RpmOrSpeed + ClampReal(rpm - source.RpmOrSpeed, -step, step) : rpm;
    // An offset of 4200 rpm reaches the limit of 0.42, so the offset alone cannot stand in for
    // full throttle.
    const float shift = ClampReal(state.RpmOffset * 0.0001f, -0.42f, 0.42f);
    source.Accel =
        ClampReal(0.85f * source.Accel + 0.15f * (state.Throttle + shift), 0, 1) * (state.IsInWater ? 0.1f : 1);
    source.Alpha = state.IsInWater ? 1 : -1;
}

void CVehicleSounds::UpdateOneShots(const SVehicleVisState& state)
{
    constexpr float kRoars = 0.75f;
    // One entry for each gear from 0 to 8; gear 5 plays variant 3. The clamp below keeps lower and
    // higher gears inside the table.
    constexpr u32 kTakesOff = 0, kVariantOfGear[] = { 0, 0, 1, 1, 2, 3, 4, 5, 6 };
    const bool isRoaring =
        !state.IsEngineOff && state.RpmUpdtMode == kTakesOff && state.Throttle > kRoars && !state.IsInWater;
    // Only the change from quiet to roaring starts the sound. Holding the throttle down does not
    // repeat it.
    if (isRoaring && !m_WasRoaring) Play(kRoar);
    m_WasRoaring = isRoaring;
    const bool isBraking = state.IsBraking && !state.IsInWater;
    if (isBraking && !m_WasBraking) Play(kBrakeLights);
    m_WasBraking = isBraking;
    // In water the new gear is not recorded, so a shift made there is heard after leaving the
    // water, if the gear still differs.
    if (state.Gear == m_LastGear || state.IsInWater) return;
    m_LastGear = state.Gear;
    if (!m_Sources[kGearChange]) return;
    m_Sources[kGearChange]->GetHmsSource().Variant = kVariantOfGear[std::clamp(state.Gear, 0, 8)];
    Play(kGearChange);
}

// Plays the sounds of the latest impacts, unless an earlier frame has played them already.
void CVehicleSounds::UpdateImpacts(const SFrame& frame, CVehicleImpacts& impacts)
{
    // The time identifies a set of impacts, so several frames between two updates play it once.
    if (impacts.LastUpdateTime == m_HandledImpactsTime) return;
    m_HandledImpactsTime = impacts.LastUpdateTime;
    // Under water, hits on other materials are muted and only those on water are heard.
    const auto isHeard = [&](u8 material) {
        return !frame.State.IsInWater || ESurfaceId(material) == ESurfaceId::Water;
    };
    const float loudness = m_Model.VisModelShared ? m_Model.VisModelShared->SoundImpactVolume : 1;
    const auto hit = [&](u32 sound, u32 level, u8 material) {
        if (!m_Sources[sound] || level == 0 || !isHeard(material)) return;
        CHmsSoundSource& source = m_Sources[sound]->GetHmsSource();
        if (sound == kBodySurface) source.Volume = loudness;
        // A hit of level 2 does not cut off one of level 3 that is still playing, but a hit of
        // level 4 does. Once the source is idle, a hit of level 1 or more is played.
        if (level <= source.Impact && m_Sources[sound]->IsBusy()) return;
        source.SurfaceId = material;
        source.Impact = level;
        Play(sound);
    };
    hit(kRearImpact, impacts.RearWheels, impacts.WheelMaterial);
    hit(kFrontImpact, impacts.FrontWheels, impacts.WheelMaterial);
    hit(kBodySurface, impacts.Body, impacts.BodyMaterial);

    constexpr u32 kPause = 200;
    const CPlugLocatedSound* const event = m_Model.SoundEventBodyImpact.Get();
    // This event does not restart a source as the hits above do, so each one would sound on top of
    // the last. The pause spaces them out; the first has no earlier time and plays at once.
    if (event && m_Manager && impacts.Body != CVehicleImpacts::kNone && isHeard(impacts.BodyMaterial) &&
        (!m_BodyImpactTime || frame.Now - *m_BodyImpactTime > kPause)) {
        m_BodyImpactTime = frame.Now;
        // The variant packs two numbers into one: the material above bit 16 and the level below
        // it. Material 3 at level 2 gives 3 * 65536 + 2 = 196610.
        m_Manager->PlaySound({ .Sound = event->Sound.Get(),
                               .Category = EAudioBalanceGroup::Bengs,
                               .AudioGroupId = m_Params.AudioGroupId,
                               .Variant = u32(impacts.BodyMaterial) << 16 | impacts.Body,
                               .Volume = loudness,
                               .Location = { {}, impacts.Place },
                               .Mobil = &frame.Mobil,
                               .IsAttached = true });
    }
    // The levels have been used up, so the next set of impacts must not find them again.
    impacts.ClearLevels();
}
