/*
 * Drives the particle emitters of one car. The constructor picks a particle model for each usable
 * emitter of the vehicle model and creates instances in the particle manager; Update then places
 * the instances from the car's state and switches each on or off by its kind. Glass and water
 * bursts have no instance here and are emitted directly by BreakPane and SplashWater. The location
 * of the last frame is kept between calls, because light trails follow the way their light has
 * moved since then.
 */
#include "scene/vehicles/visuals/vehicle_emitters.h"

#include "plug/vehicle/vehicle_material.h"
#include "scene/particles/mgr_particle.h"

#include <algorithm>

constexpr size_t kMaxEmitters = 32;

CVehicleEmitters::CVehicleEmitters(const CPlugVehicleVisModel& model, const CVehicleRig* rig,
                                   const SVehicleEmitterParams& params, CSceneMgrParticle& manager)
    : m_Body(model.InstanceQuality), m_Shared(model.VisModelShared), m_Rig(rig), m_Params(params), m_Manager(&manager)
{
    if (!m_Shared) return;
    // Each acquisition is recorded, repeats included, so that the destructor releases exactly as
    // often as was acquired.
    const auto acquire = [&](CPlugParticleEmitterModel* particles) {
        if (particles) manager.AcquireModelGroups(*m_Acquired.emplace_back(particles));
    };
    for (const CMwNodRef<CMwNod>& nod : m_Shared->EmitterModels) {
        auto* const emitter = NodAs<CPlugVehicleVisEmitterModel>(nod.Get());
        if (!emitter) continue;
        CPlugParticleEmitterModel* const usual = emitter->ParticleModels[std::min<size_t>(params.DetailLevel, 2)].Get();
        CPlugParticleEmitterModel* const alternative =
            params.UsesParticlesForVideos ? emitter->VideoParticleModel.Get() : nullptr;
        CPlugParticleEmitterModel* const particles = alternative ? alternative : usual;
        if (!particles || !IsPossible(*emitter)) continue;
        acquire(particles);
        const bool isExhaust = emitter->Kind == CPlugVehicleVisEmitterModel::Exhaust;
        // A car with two exhausts gets two instances, told apart by `Exhaust`; a body without
        // exhausts gets none. Once kMaxEmitters is reached, further instances are left out.
        const size_t count = isExhaust ? m_Body.ExhaustLocations.size() : 1;
        for (u32 i = 0; i < count && m_Emitters.size() < kMaxEmitters; ++i)
            m_Emitters.push_back({ emitter, &manager.CreateEmitterInstance(*particles), i });
    }
    acquire(m_Shared->GlassSmashParticleModel.Get());
    acquire(m_Shared->WaterSplashParticleModel.Get());
}

CVehicleEmitters::~CVehicleEmitters()
{
    if (!m_Manager) return;
    for (const SEmitter& slot : m_Emitters) m_Manager->DestroyEmitterInstance(*slot.Emitter);
    for (const auto& particles : m_Acquired) m_Manager->ReleaseModelGroups(*particles);
}

// Negative numbers mean that no light or wheel is needed. The limit of 4 keeps `Wheel` a valid
// index for State.Wheels, which later methods use without a check.
bool CVehicleEmitters::IsPossible(const CPlugVehicleVisEmitterModel& model) const
{
    const bool hasLight = model.Light < 0 || (m_Rig && m_Rig->HasLight(model.Light));
    return hasLight && model.Wheel < 4;
}

void CVehicleEmitters::Stop(const GmIso4& currentLocation)
{
    for (const SEmitter& slot : m_Emitters) slot.Emitter->SetActive(false, 0);
    // Otherwise the first light trail after a pause would be aimed along the whole way covered
    // since the last Update.
    m_PrevLocation = currentLocation;
}

GmVec3 CVehicleEmitters::GetLightPlaceInVehicle(const SFrame& frame, s32 light) const
{
    return frame.Visual && m_Rig ? m_Rig->GetLightPlaceInVehicle(light, *frame.Visual) : GmVec3();
}

void CVehicleEmitters::Update(const SFrame& frame)
{
    if (!m_Manager) return;
    const bool shifts = std::exchange(m_Gear, frame.State.Gear) != frame.State.Gear;
    for (const SEmitter& slot : m_Emitters) {
        bool isOn = false;
        switch (slot.Model->Kind) {
        case CPlugVehicleVisEmitterModel::Off:
            break;
        case CPlugVehicleVisEmitterModel::Sparks:
            isOn = UpdateSparks(frame, *slot.Emitter);
            break;
        case CPlugVehicleVisEmitterModel::LightTrail:
            isOn = UpdateLightTrail(frame, slot);
            break;
        case CPlugVehicleVisEmitterModel::Exhaust:
            slot.Emitter->Loc = GmIso4(m_Body.ExhaustLocations[slot.Exhaust]).MultLeft(frame.State.Location);
            if (shifts) slot.Emitter->StartTime = kNoTime; // restarts the emitter, for a new burst
            isOn = !frame.State.IsEngineOff;
            break;
        default:
            isOn = UpdateGround(frame, slot);
        }
        slot.Emitter->SetActive(isOn, frame.Now);
    }
    // Must follow the loop, since UpdateLightTrail still needs the location of the frame before.
    m_PrevLocation = frame.State.Location;
}

bool CVehicleEmitters::UpdateSparks(const SFrame& frame, SSceneParticleEmitter& emitter) const
{
    // Only the first scraping side gives sparks: if flags 1 and 2 are both above 0.5 and flag 0 is
    // not, the emitter sits at side 1.
    const auto scrapes = std::ranges::find_if(frame.State.ScrapeFlags, [](float flag) { return flag > 0.5f; });
    if (scrapes == frame.State.ScrapeFlags.end()) return false;
    const GmIso4& side = m_Body.SideLocations[scrapes - frame.State.ScrapeFlags.begin()];
    emitter.Loc = GmIso4(side).MultLeft(frame.State.Location);
    return true;
}

bool CVehicleEmitters::UpdateLightTrail(const SFrame& frame, const SEmitter& slot) const
{
    const SVehicleVisState& state = frame.State;
    SSceneParticleEmitter& emitter = *slot.Emitter;
    // Set anew each frame, because a strong trail darkens it below: hue and saturation stay, and
    // the lightness becomes 0.1.
    emitter.Color = m_Params.TrailColour;
    if (state.LightTrailStrong) {
        GmVec3 hsl = GmVec3().SetHslFromRgb(emitter.Color);
        hsl.z = 0.1f;
        emitter.Color.SetRgbFromHsl(hsl);
    }
    if (!state.LightTrailOn && !state.LightTrailStrong) return false;
    if (slot.Model->Light < 0) return true;
    const GmVec3 light = GetLightPlaceInVehicle(frame, slot.Model->Light);
    // Both terms use the light's present place in the car, so `way` holds the movement of the car
    // at that point, not that of the light within the car.
    GmVec3 way = GmVec3(light).MultIso4(state.Location) - GmVec3(light).MultIso4(m_PrevLocation);
    // The emitter sits at a light of the body, and keeps its rotation relative to the body. While the light moves, the
    // emitter's z axis points along the light's way instead.
    GmIso4 place{ GmMat3(emitter.Loc).MultLeft(GmMat3(m_PrevLocation).Transpose()), light };
    if (SquaredLength(way) > 1e-10f && way.MultMat3Transposed(state.Location).Normalize()) {
        // For a way straight ahead, (0, 0, 1), `up` is (0, 1, 0) and the remaining axis (1, 0, 0).
        // For a way along x the cross product is zero, so there is no `up` and the default
        // rotation is used.
        GmVec3 up = Cross(way, { 1, 0, 0 });
        place.GmMat3::operator=(up.Normalize() ? GmMat3().SetFromAxes(Cross(up, way), up, way) : GmMat3());
    }
    emitter.Loc = place.MultLeft(state.Location);
    return true;
}

// No value means that the emitter must be off; a value scales BaseRate and may be 0.
std::optional<float> CVehicleEmitters::GetEmissionFactor(const SVehicleVisState& state,
                                                         const CPlugVehicleVisEmitterModel& model) const
{
    const auto skids = [](const SVehicleVisState::SWheel& wheel) { return wheel.IsContact && wheel.SkidLevel > 0; };
    // Four wheels that skid on the ground also meet the need for a forced skid.
    if (model.NeedsForcedSkid && !state.IsForcedSkid && !std::ranges::all_of(state.Wheels, skids)) return {};
    if (model.Wheel < 0) return 1;
    const SVehicleVisState::SWheel& wheel = state.Wheels[size_t(model.Wheel)];
    if (model.MaterialGroup >= 0) {
        const auto& groups = m_Shared->MaterialGroups;
        const auto group = size_t(model.MaterialGroup);
        if (!wheel.IsContact || group >= groups.size() || !groups[group] ||
            std::ranges::find(groups[group]->MaterialIds, wheel.GroundMaterial) == groups[group]->MaterialIds.end())
            return {};
    }
    if (!model.NeedsSkid) return 1;
    if (!skids(wheel) && !state.IsForcedSkid) return {};
    // In a forced skid this can be 0. The emitter then stays on, and its rate comes from the other
    // terms in UpdateGround.
    return wheel.SkidLevel;
}

bool CVehicleEmitters::UpdateGround(const SFrame& frame, const SEmitter& slot) const
{
    const CPlugVehicleVisEmitterModel& model = *slot.Model;
    const SVehicleVisState& state = frame.State;
    const std::optional<float> emissionFactor = GetEmissionFactor(state, model);
    if (frame.IsExtrapolated || !emissionFactor) return false;

    SSceneParticleEmitter& emitter = *slot.Emitter;
    // In the car's own axes: x is sideways, z is forward. As y is 0, the y components of the
    // velocity factors have no effect.
    const GmVec3 velocity{ state.SideSpeed, 0, state.FrontSpeed };
    GmIso4 place = model.Location;
    // At speeds up to 0.1, whose square is 0.01, the emitter keeps its fixed location, as a
    // near-zero vector gives no steady direction.
    if (model.AlignToVelocity && SquaredLength(velocity) > 0.01f)
        place = { GmMat3().SetFromDir(velocity), model.PositionIfVelocityAligned };
    if (model.Wheel >= 0 && m_Rig) place.Transl += m_Rig->GetWheelBottomInVehicle(u32(model.Wheel), state);
    if (model.Light >= 0) place.Transl += GetLightPlaceInVehicle(frame, model.Light);
    emitter.Loc = place.MultLeft(state.Location);
    // Reversing counts like driving forward. With a BaseRate of 2, an emission factor of 0.5, a
    // RateFactor.z of 0.1 and a FrontSpeed of -50, the result is 1 + 5 = 6 if the other terms are
    // 0.
    emitter.Intensity = model.BaseRate * *emissionFactor + model.RateFactor.x * std::fabs(velocity.x) +
                        model.RateFactor.z * std::fabs(velocity.z) +
                        (model.AddsOneToRateInForcedSkid != 0 && state.IsForcedSkid ? 1.f : 0.f);
    const auto scaled = [&](const GmVec3& factor) {
        return GmVec3{ factor.x * velocity.x, factor.y * velocity.y, factor.z * velocity.z };
    };
    emitter.Vel = model.ParticleVelocity + scaled(model.VelocityFactor);
    if (state.IsForcedSkid) emitter.Vel += scaled(model.ForcedSkidVelocityFactor);
    // Turns the sum to world axes in place, so terms in the car's axes must be added before this.
    emitter.Vel.MultMat3(state.Location);
    emitter.GivenLighting = frame.Lighting;
    const auto ground = model.Wheel >= 0 ? ESurfaceId(state.Wheels[size_t(model.Wheel)].GroundMaterial) : ESurfaceId();
    const bool isDusty = ground == ESurfaceId::Dirt || ground == ESurfaceId::DirtRoad;
    emitter.Color = isDusty ? m_Manager->DustColor : GmColor{ 1, 1, 1 };
    return true;
}

void CVehicleEmitters::BreakPane(u32 pane, const SVehicleVisState& state, const GmVec3& velocity, u32 now)
{
    const CPlugParticleEmitterModel* const glass = m_Shared ? m_Shared->GlassSmashParticleModel.Get() : nullptr;
    const SPlugVehicleGlassGeometry geometry = m_Body.GetGlassGeometry(m_Body.GlassParts[pane]);
    if (!m_Manager || !glass || !m_Rig || geometry.Indices.empty()) return;
    SSceneParticleEmitterState emission;
    emission.Loc = m_Rig->GetPanePlaceInVehicle(pane, state).MultLeft(state.Location);
    emission.Vel = velocity;
    // The vertices are those of the pane at rest, so their transform is the pane's movement from
    // rest followed by the car's location.
    m_Manager->ShatterMesh(*glass, now,
                           { geometry.VerticesOfWholeVisual.As<const GmVec3>(), geometry.Indices,
                             m_Rig->GetPaneMovementFromRest(pane, state).MultLeft(state.Location) },
                           emission);
}

void CVehicleEmitters::SplashWater(const SVehicleVisState& state, float waterTop, u32 now)
{
    const CPlugParticleEmitterModel* const splash = m_Shared ? m_Shared->WaterSplashParticleModel.Get() : nullptr;
    if (!m_Manager || !splash) return;
    SSceneParticleEmitterState emission;
    // The splash sits 0.1 above the water at the car's own x and z, whatever the height of the
    // car.
    emission.Loc.Transl = { state.Location.Transl.x, waterTop + 0.1f, state.Location.Transl.z };
    emission.Vel = state.Velocity;
    m_Manager->EmitModel(*splash, now, emission);
}
