/*
 * Keeps the state of a vehicle's looks and sounds and turns it into what a frame shows. A
 * simulated car is read by FillFromPhysics, which shifts NextState to PrevState in each step; a
 * recorded or remote one gets both states from ReadSamples through ApplySample. Update then makes
 * CurState out of the two and passes it to the rig, the emitters, the sounds and the loose parts.
 * Horns, splashes, turbos and breaking panes wait in m_FrameEvents until the end of Update, which
 * empties the list. WriteSample goes the other way and stores PrevState together with the impacts
 * gathered since the last sample.
 */
#include "scene/vehicles/visuals/vehicle_vis.h"

#include "core/commands/clock.h"
#include "core/commands/cmd_buffer_core.h"
#include "core/commands/frame_moments.h"
#include "core/stream.h"
#include "hms/item.h"
#include "hms/mgr_vis_dyna.h"
#include "plug/sound/located_sound.h"
#include "plug/vehicle/vehicle_material.h"
#include "scene/characters/solid_scenery.h"
#include "scene/environment/mgr_flock.h"
#include "scene/particles/mgr_particle.h"
#include "scene/scene.h"
#include "scene/vehicles/visuals/mgr_vehicle_vis.h"
#include "system/config/config.h"

#include <algorithm>

namespace {

// The constructor's code adds models through this walk and the destructor releases them through
// it, so both must visit the same solids, or the uses would no longer balance. Empty entries are
// skipped.
template <class F> void ForEachSolid(const CPlugVehicleVisModel& model, const F& use)
{
    const SPlugVehicleVisQuality& body = model.InstanceQuality;
    if (body.Solid) use(*body.Solid);
    for (const CMwNodRef<CPlugSolid2Model>& part : body.PartSolids)
        if (part) use(*part);
}

} // namespace

SVehicleVis::SVehicleVis(CSceneMgrVehicleVis& manager, const SVehicleVisDesc& desc)
    : m_Manager(manager), m_Handle(desc.Handle), m_Model(desc.Handle ? desc.Handle->GetModel() : nullptr),
      m_Params(desc.Params), m_PhyModel(desc.PhyModel), m_Mobil(desc.Mobil),
      m_IsExtrapolated(desc.Control == CSceneMobil::EControl::Extrapolated)
{
    SetCarPhy(desc.CarPhy);
    // The other methods test Sampler to learn where the states come from, so it is made only for a
    // vehicle that starts without a physics car. Both places start at the same location, so a
    // blend before the first sample moves nothing.
    if (!CarPhy) {
        Sampler = std::make_unique<SSampler>();
        Sampler->Places[0].Location = Sampler->Places[1].Location = desc.Location;
    }
    if (m_Model) CreateBodyAndEffects(desc.Location);
    // Runs after the body, the emitters and the sounds are made, because it resets these too. The
    // location is set in all three states afterwards, because Reset copies NextState over the
    // other two.
    Reset(true);
    PrevState.Location = NextState.Location = CurState.Location = desc.Location;
}

// Each helper is optional and is tested by its users: without a CHmsMgrVisDyna there is no body,
// without a body no rig, and without a scene no sounds, emitters or repulsor.
void SVehicleVis::CreateBodyAndEffects(const GmIso4& location)
{
    m_VisDyna = m_Manager.GetVisDyna();
    if (m_VisDyna) {
        ForEachSolid(*m_Model, [&](CPlugSolid2Model& solid) { m_VisDyna->AddModel(solid); });
        if (const CPlugSolid2Model* solid = m_Model->InstanceQuality.Solid.Get())
            m_Body = m_VisDyna->AddInstanceOfModel(*solid, location, 0, m_Mobil.Item.Get());
    }
    // The rig takes the visual of the body, so the body must exist first. The emitters below take
    // the rig in turn.
    if (const SHmsDynaInstance* body = GetBody())
        m_Rig.emplace(*m_Model, m_PhyModel.Get(), m_Params.DetailLevel, body->VisCst->Visual);
    m_Parts.emplace(*m_Model, m_Manager.Parts);
    CScene* const scene = m_Manager.GetScene();
    if (!scene) return;
    m_Flocks = scene->GetManager<CSceneMgrFlock>();
    if (m_Flocks)
        m_Repulsor = &m_Flocks->NewEmitter({ .SpawnCount = 0,
                                             .Radius = 35,
                                             .Power = 5,
                                             .IsRepulsor = true,
                                             .IsLandingArea = false,
                                             .Owner = &m_Mobil });
    if (auto* sounds = scene->GetManager<CSceneSoundManager>()) m_Sounds.emplace(*m_Model, m_Params.Sound, *sounds);
    if (auto* particles = scene->GetManager<CSceneMgrParticle>())
        m_Emitters.emplace(
            *m_Model, GetRig(),
            SVehicleEmitterParams{ m_Params.DetailLevel, m_Params.UsesParticlesForVideos, m_Params.TrailColour },
            *particles);
}

// Unlinks the physics car first, so that it keeps no pointer to this object. Instances go before
// the models that they use, and only then are unused models dropped. m_VisDyna is set in
// CreateBodyAndEffects, which needs m_Model and also makes m_Parts, so neither is tested after the
// early return.
SVehicleVis::~SVehicleVis()
{
    SetCarPhy(nullptr);
    if (Slot) *Slot = nullptr;
    RemovePartBodies(m_Manager.GetCollZone(), m_Manager.GetDynaZone());
    if (m_Flocks) m_Flocks->RemoveEmitter(m_Repulsor);
    if (!m_VisDyna) return;
    m_Parts->RemoveInstances(*m_VisDyna);
    m_VisDyna->RemoveInstance(&m_Body);
    ForEachSolid(*m_Model, [&](const CPlugSolid2Model& solid) { m_VisDyna->ReleaseModel(solid); });
    m_VisDyna->ReleaseUnusedModels();
}

SHmsDynaInstance* SVehicleVis::GetBody() const { return m_VisDyna ? m_VisDyna->FindInstance(m_Body) : nullptr; }

void SVehicleVis::RemovePartBodies(CHmsCollZone* collZone, CHmsDynaZone* dynaZone)
{
    if (m_Parts) m_Parts->RemoveBodies(collZone, dynaZone);
}

// A full reset also takes away the bodies and instances of the parts. The horn and water counts
// outlive any reset and are written back into the state, so that a reader that compares counts
// sees no change.
void SVehicleVis::Reset(bool isFull)
{
    m_Impacts = {};
    m_Throttle = 0;
    m_HornCredits = kMaxHornCredits;
    if (isFull && m_Parts) {
        RemovePartBodies(m_Manager.GetCollZone(), m_Manager.GetDynaZone());
        if (m_VisDyna) m_Parts->RemoveInstances(*m_VisDyna);
    }
    if (m_Emitters) m_Emitters->Stop(NextState.Location);
    if (m_Sounds) m_Sounds->Reset();
    if (SHmsDynaInstance* body = GetBody()) body->VisCst->Visual.ResetFromModel();
    // Reset must not change TeleportCount, because a change of this count tells that the vehicle has jumped
    const u8 teleportCount = NextState.TeleportCount;
    NextState.Reset(isFull, m_Params.LightsOn);
    NextState.TeleportCount = teleportCount;
    NextState.HornCount = m_HornCount;
    NextState.ImpulseCount = m_WaterBounceCount;
    // Takes the present pose from the physics car at once, so that PrevState and CurState, copied
    // next, already match it.
    if (CarPhy) NextState.FillBodyAndWheels(*CarPhy);
    PrevState = CurState = NextState;
    m_SampleEvents = {};
    // With no former count, the next sample's counts are only remembered, and no horn or impact is
    // heard for them.
    m_LastHornCount = m_LastImpulseCount = {};
}

void SVehicleVis::SetLocation(const GmIso4& location)
{
    NextState.Location = location;
    NextState.Velocity = {};
    // Makes both ends of the blend equal, or the vehicle would glide from its old place to the new
    // one.
    PrevState = NextState;
    if (Sampler) Sampler->Places[0].Location = location; // a car waits here for the first message of its player
    // Must follow the copy above, because it raises the count in PrevState and copies it to
    // NextState. CurState is copied last, so that it gets the new count as well.
    NoteTeleport(location);
    CurState = NextState;
}

// Keeps the link between car and visuals true on both sides: a car has at most one SVehicleVis,
// and its former one is told before the pointer is replaced.
void SVehicleVis::SetCarPhy(CSceneVehicleCarPhy* car)
{
    if (CarPhy == car) return;
    if (CarPhy) CarPhy->Vis = nullptr;
    CarPhy = car;
    if (!CarPhy) return;
    if (CarPhy->Vis) CarPhy->Vis->OnPhyGone(); // another SVehicleVis has shown this car until now
    CarPhy->Vis = this;
}

// Takes over one physics step. Without a body, nothing changes, not even PrevState.
void SVehicleVis::FillFromPhysics(u32 now, float dt)
{
    if (!CarPhy || !CarPhy->Body) return;
    PrevState = NextState;
    SVehicleVisState& state = NextState;
    const CSceneVehicleCarPhy& car = *CarPhy;
    state.FillBodyAndWheels(car);

    constexpr s64 kFlightMs = 500;
    const bool isModel07 = car.Tuning->GameplayModel == EVehicleGameplayModel::Model07;
    const s64 lastGround = isModel07 ? car.LastGroundContactTime : car.LastGroundTime; // negative: no ground touched
    // Model07 counts its contact time in millionths of a millisecond, the others in milliseconds.
    // For a contact time of 2,000,000,000, the division gives 2000, so the car counts as airborne
    // from 2501 on. The short flights over bumps thus do not count.
    state.IsAirborne = lastGround >= 0 && (isModel07 ? lastGround / 1'000'000 : lastGround) + kFlightMs < s64(now);
    // In gear 0 the brake input takes the place of the gas as the load on the engine.
    const float pedal = car.CurGear != 0 ? car.Inputs->Gas : car.Inputs->Brake;
    const float load = car.NoEngine || car.DeclutchTimer > 0 ? 0 : pedal;
    // Closes a share of 5 * dt of the gap in each step, so the throttle follows the pedal softly.
    // With dt = 0.01 and a full load, it goes from 0 to 0.05 and then to 0.0975.
    state.Throttle = m_Throttle = ClampReal(m_Throttle + (load - m_Throttle) * 5 * dt, 0, 1);
    state.HornCount = m_HornCount;
    state.ImpulseCount = m_WaterBounceCount;

    const CPlugVehicleVisModelShared* const shared = m_Model ? m_Model->VisModelShared.Get() : nullptr;
    // Ends the step for the contacts that OnContact has collected, so the levels and materials
    // below may be read only after it.
    m_Impacts.EndStep(shared, now, &state);
    if (std::ranges::max(m_Impacts.StepLevels) != CVehicleImpacts::kNone) {
        // Keeps the strongest level of each kind over all steps since the last sample, because
        // several steps can pass before WriteSample stores and clears them. The materials are
        // those of the latest step with an impact.
        for (u32 i = 0; i < 3; ++i)
            m_SampleEvents.ImpactLevels[i] = std::max(m_SampleEvents.ImpactLevels[i], u8(m_Impacts.StepLevels[i]));
        m_SampleEvents.Materials = { m_Impacts.BodyMaterial, m_Impacts.WheelMaterial };
    }
    if (!shared) return;
    // The snapshot holds the velocity from before the step, so this is the step's change of
    // velocity. It is turned into the car's own axes for the head.
    const GmVec3 change = car.Body->LinearVelocity - car.Body->Snapshot.LinearVelocity;
    m_Impacts.SwayHead(*shared, GmVec3(change).MultMat3Transposed(car.Body->Location), dt);
    m_Impacts.UpdateControllerVibration(m_PhyModel ? m_PhyModel->GetMaterial(m_Impacts.WheelMaterial) : nullptr,
                                        &state);
    AddDirtFromGround(*shared, dt);
    // The order matters: damage sets the states of the parts, Loosen acts on these states, and
    // Simulate then moves the parts. The panes are compared last, when NextState is complete. A
    // shared model implies m_Model, with which m_Parts was made.
    state.UpdatePartStatesFromDamage();
    m_Parts->Loosen(&state);
    m_Parts->Simulate(*car.Body, GetRig(), m_Manager.GetCollZone(), m_Manager.GetDynaZone(), dt, &state);
    QueueBrokenPanes(PrevState, state);
}

void SVehicleVis::AddDirtFromGround(const CPlugVehicleVisModelShared& shared, float dt)
{
    constexpr size_t kDirtyGroup = 2;
    if (shared.MaterialGroups.size() <= kDirtyGroup || !shared.MaterialGroups[kDirtyGroup]) return;
    const auto& dirty = shared.MaterialGroups[kDirtyGroup]->MaterialIds;
    const auto isDirty = [&](const SVehicleVisState::SWheel& wheel) {
        return wheel.IsContact && std::ranges::find(dirty, wheel.GroundMaterial) != dirty.end();
    };
    // One wheel on a dirty material is enough, and more wheels add nothing. If the curve gives 0.1
    // at the present speed, a clean car is fully dirty after 10 seconds. Driving backwards counts
    // the same.
    if (std::ranges::none_of(NextState.Wheels, isDirty)) return;
    const float speed = EvaluateAtSpeed(shared.DirtSpeedFromVehicleSpeed, std::fabs(NextState.FrontSpeed));
    NextState.Dirt = ClampReal(NextState.Dirt + dt * speed, 0, 1);
}

void SVehicleVis::Update(u32 now, float dt)
{
    // Must come before ComputeCurrentState, which copies PrevState with its wheel angles into
    // CurState.
    if (m_IsExtrapolated) TurnWheels(dt);
    ComputeCurrentState(now);
    // Writes its findings into CurState, so it must run after that state is made and before the
    // body, the emitters and the sounds read it.
    if (Display.IsActive()) ProbeWater();
    SHmsDynaInstance* const body = GetBody();
    if (body) UpdateBody(*body, dt);
    if (m_Emitters) UpdateEmitters(body, now);
    if (m_Sounds) {
        // The difference is signed, so a sample time that still lies ahead gives a negative number
        // and is not stale; unsigned, it would be huge.
        const bool isStale = Sampler && Sampler->Times[1] != SSampler::kNone && Sampler->BlendFactor < 0 &&
                             s32(now - Sampler->Times[1]) > 500;
        if (Display.HasSounds)
            m_Sounds->Update({ CurState, m_PhyModel.Get(), m_Mobil, now, dt, !isStale, m_IsExtrapolated }, m_Impacts);
        else
            // forgets old impacts, which would otherwise be heard once there are sounds again
            m_Sounds->Stop(), m_Impacts.ClearLevels();
    }
    RefillHorn(now);
    if (m_VisDyna && m_Params.DetailLevel >= 1)
        Display.IsActive() ? m_Parts->UpdateInstances(CurState, *m_Mobil.Item, *m_VisDyna)
                           : m_Parts->RemoveInstances(*m_VisDyna);
    // The events are cleared even if they were not played, so that a vehicle that appears later
    // does not replay old ones.
    if (Display.IsActive() || Display.HasSounds) PlayFrameEvents(now);
    m_FrameEvents.clear();
}

// CreateBodyAndEffects makes a rig whenever there is a body, so m_Rig needs no test here.
void SVehicleVis::UpdateBody(SHmsDynaInstance& body, float dt)
{
    SHmsDynaVisual& visual = body.VisCst->Visual;
    auto* const car = dynamic_cast<CHmsSolidVisCst_SkCar*>(body.VisCst.get());
    m_VisDyna->SetInstanceLocation(m_Body, CurState.Location);
    // After a jump, the previous place is set to the new one, or the blur would stretch over the
    // whole way between them.
    if (car && m_LastShownTeleportCount != CurState.TeleportCount) car->PrevLocation = CurState.Location;
    m_LastShownTeleportCount = CurState.TeleportCount;
    // An undisplayed body is not posed, but its lights are still updated and are told that it is
    // hidden.
    if (IsDisplayed) m_Rig->Pose(CurState, visual);
    m_Rig->UpdateLights(CurState, IsDisplayed, dt, visual);
    if (car && Display.IsActive()) m_Rig->UpdateLampsAndDirt(CurState, *car);
}

void SVehicleVis::UpdateEmitters(const SHmsDynaInstance* body, u32 now)
{
    if (!IsDisplayed) return m_Emitters->Stop(NextState.Location);
    const auto* const car = body ? dynamic_cast<const CHmsSolidVisCst_SkCar*>(body->VisCst.get()) : nullptr;
    // A lighting of -1 tells the emitters that there is none to use: the body is missing or of
    // another kind, or its own value is still negative.
    m_Emitters->Update({ CurState, body ? &body->VisCst->Visual : nullptr,
                         car && car->ParticleLighting.x > -0.01f ? car->ParticleLighting : GmVec2{ -1, -1 }, now,
                         m_IsExtrapolated });
}

void SVehicleVis::ApplyDisplayToItem() const
{
    if (!m_VisDyna) return;
    // Changes a copy, so that Display keeps its shadow flags for the time when the camera leaves
    // the car.
    SSceneVisItemFlags flags = Display;
    if (flags.IsCameraInside)
        flags.HasFakeShadow = flags.HasShadow = false; // otherwise, the car's shadow would cover the view from inside
    flags.ApplyToItem(*m_Mobil.Item, *m_VisDyna);
}

// Turns the wheels on by speed over radius, because messages can be far apart. With a FrontSpeed
// of 30, a radius of 0.3 and a dt of 0.01, the angle grows by 1. A wheel without a known radius
// stands still, which also avoids a division by zero.
void SVehicleVis::TurnWheels(float dt)
{
    for (u32 i = 0; i < PrevState.Wheels.size(); ++i) {
        const float radius = m_Rig ? m_Rig->GetWheelRadius(i) : 0;
        if (radius > 0)
            PrevState.Wheels[i].RotAngle = WrapRealToRange(
                PrevState.Wheels[i].RotAngle + dt * PrevState.FrontSpeed / radius, 0, SVehicleVisState::kRotAngleRange);
    }
}

void SVehicleVis::ComputeCurrentState(u32 now)
{
    const CMwCmdBufferCore* const core = CMwCmdBufferCore::s_Instance;
    // For a simulated car, the blend is the part of the physics period that has passed: with a
    // period of 10 ms and now = 1004, it is 0.4. The picture thus runs between the last two steps
    // instead of ahead of them.
    const u32 periodMs =
        core ? core->GetRatePeriodOfBuffer(kMomentPhysicsMotion) : CMwCmdBufferCore::kDefaultRates[0].PeriodMs;
    if (m_IsExtrapolated) {
        CurState = PrevState;
        if (Sampler) ExtrapolatePlace(now);
    } else if (!Sampler)
        CurState = Blend(float(now % periodMs) / float(periodMs), periodMs);
    else if (Sampler->Times[1] == SSampler::kNone)
        CurState = PrevState;
    else
        CurState = Blend(Sampler->BlendFactor, u32(std::max(s32(Sampler->Times[1] - Sampler->Times[0]), 0)));
}

SVehicleVisState SVehicleVis::Blend(float t, u32 spanMs) const
{
    // Written as a negation so that NaN also ends here, as does the -1 that stands for no blend.
    if (!(t > 0)) return PrevState;
    if (t >= 1) return NextState;
    SVehicleVisState state =
        SVehicleVisState::Interpolate(PrevState, NextState, t, spanMs, CSceneMgrVehicleVis::s_HermiteInterp);
    // A part that comes off between the two states has a pose in the world in NextState, but still
    // hangs on the vehicle in PrevState. Its place on the hinge is therefore first brought into
    // the world, or the blend would mix two frames of reference.
    for (u32 i = 0; i < kVehiclePartCount; ++i) {
        if (NextState.PartModes[i] != SVehicleVisState::kDetached ||
            PrevState.PartModes[i] == SVehicleVisState::kDetached || !m_Rig || !m_Rig->HasPart(i))
            continue;
        const GmIso4 onHinge = m_Rig->GetPartPlaceInVehicle(i, PrevState).MultLeft(PrevState.Location);
        state.PartPoses[i] = SVehicleVisState::InterpolatePose({ GmQuat().SetFromMat3(onHinge), onHinge.Transl },
                                                               NextState.PartPoses[i], t);
    }
    return state;
}

// Lets a guessed way slide along the ground and the walls that it would lead into.
static GmVec3 SlideAlongScenery(const CHmsCollZone& zone, const GmIso4& start, GmVec3 way)
{
    // Water is left out, so that a guessed way can lead into it instead of sliding over its
    // surface.
    SHmsCollFilter solid = kSolidScenery;
    solid.Surfaces.IgnoredSurfaceId = u8(ESurfaceId::Water);
    const GmVec3 up = start.GetAxisY() * 0.5f; // this far above the wheels, no kerb stops the way
    for (u32 i = 0; i < 4; ++i) {              // enough for rough ground with a wall on it
        const SHmsCollHit hit = zone.FindFirstContact(solid, { start.Transl + up, way });
        if (!hit) break;
        // Removes the part of the way that lies behind the surface and keeps the part along it.
        // For a way of 10 straight at a wall with a hit at 0.4, 6.006 is removed and 3.994 is
        // left; the factor 1.001 ends the way just before the wall, so that the next ray does not
        // hit it again.
        way -= hit.Normal * (1.001f * (1 - hit.Time) * Dot(way, hit.Normal));
    }
    // The wheels may be 5 cm deep in the ground, so that no car on the ground is lifted.
    const SHmsCollHit ground = zone.FindFirstContact(solid, { start.Transl + way + up * 1.2f, up * -1.1f });
    // Lifts the way by what is left of the ray below the ground. As `up` is 0.5 long, a hit at 0.5
    // means ground 0.325 above the origin and gives a lift of 0.275, which leaves the 5 cm.
    return ground ? way + up * (1.1f * (1 - ground.Time)) : way;
}

// Replaces only the location and the velocity of CurState, which already holds a copy of
// PrevState.
void SVehicleVis::ExtrapolatePlace(u32 now)
{
    const SSampler::SPlace &from = Sampler->Places[0], &to = Sampler->Places[1];
    if (Sampler->Times[1] == SSampler::kNone) {
        using enum EVehicleExtrapolation;
        const EVehicleExtrapolation way = CSceneMgrVehicleVis::s_Extrapolation;
        if (way != None && way != PHBInterpolation) return; // in all other modes the vehicle stays where it is
        CurState.Location = from.Location;
        CurState.Velocity = from.Velocity;
        if (way == None) return;
        if (const auto shown = Sampler->ReceivedStates.GetState(now)) {
            CurState.Location = { shown->Orientation, shown->Position };
            CurState.Velocity = shown->Velocity;
            const auto& newest = Sampler->ReceivedStates.GetStatesFromNewest()[0];
            const CHmsCollZone* const zone = m_Manager.GetCollZone();
            // Up to the time of the newest message the place needs no guess, so it is not checked
            // against the scenery.
            if (!zone || s32(now - newest.Time) <= 0) return;
            const GmIso4 start = { newest.Orientation, newest.Position };
            // The way starts at the newest received position, not at the last shown one, so errors
            // of earlier guesses do not add up.
            CurState.Location.Transl = start.Transl + SlideAlongScenery(*zone, start, shown->Position - start.Transl);
        }
        return;
    }
    const s32 span = s32(Sampler->Times[1] - Sampler->Times[0]), since = s32(now - Sampler->Times[0]);
    float t = Sampler->BlendFactor;
    // Without a blend factor, the share comes from the times: for samples at 1000 and 1100, now =
    // 1050 gives 0.5. The clamp stops the vehicle at the second place, and an empty span keeps it
    // at the first.
    if (t < 0) t = span > 0 ? ClampReal(float(since) / float(span), 0, 1) : 0;
    if (CSceneMgrVehicleVis::s_ReplayStateType == EVehicleReplayBlend::BlendConstant)
        t = CSceneMgrVehicleVis::s_ReplayBlendVal;
    CurState.Location.SetInterpolated(from.Location, to.Location, t);
    CurState.Velocity = from.Velocity + (to.Velocity - from.Velocity) * t;
}

// Returns false for older models, which drive through water as if there were none.
static bool FeelsWater(const CPlugVehiclePhyModel& model)
{
    const CPlugVehicleCarPhyTuning* const tuning = model.GetCarTuning();
    // Relies on the order of the enum: a model placed after Model05 feels water too.
    return tuning && tuning->GameplayModel >= EVehicleGameplayModel::Model05;
}

// Measures how far the vehicle is above the water. Also finds out whether a recorded vehicle is in water, because no
// recording tells this.
void SVehicleVis::ProbeWater()
{
    const CHmsCollZone* const zone = m_Manager.GetCollZone();
    // Stays -1 if no water is found, so that 0, which means water right at the starting point, can
    // be told apart.
    CurState.WaterProbe = -1;
    if (!zone || !m_PhyModel) return;
    const GmBoxAligned box = GmBoxAligned(m_PhyModel->BBox).Transform(CurState.Location);
    // A simulated car already has this flag from its physics, so it is computed only for sampled
    // ones.
    if (Sampler) CurState.IsInWater = FeelsWater(*m_PhyModel) && CSceneVehicleCarPhy::IsDeepInWater(*zone, box);
    // A car that drives on the ground is not heard in water.
    if (std::ranges::all_of(CurState.Wheels, &SVehicleVisState::SWheel::IsContact)) return;
    // The ray starts at the top of the box and goes 50 down, so WaterProbe is a share of 50: water
    // 10 below gives 0.2. If anything else is hit first, the probe stays at -1.
    const GmVec3 above = box.Center + GmVec3{ 0, std::fabs(box.HalfDiag.y), 0 };
    const SHmsCollHit hit = zone->FindFirstContact({ .GroupMask = SHmsCollItem::MaskOfGroup(SHmsCollItem::Build) },
                                                   { above, { 0, -50, 0 } });
    if (hit && ESurfaceId(hit.SurfaceId) == ESurfaceId::Water) CurState.WaterProbe = ClampReal(hit.Time, 0, 1);
}

void SVehicleVis::QueueEvent(EEvent kind, u32 pane)
{
    constexpr size_t kMaxEvents = 16;
    // Further events of a full frame are dropped.
    if (m_FrameEvents.size() < kMaxEvents) m_FrameEvents.push_back({ kind, u8(pane) });
}

// Only the change from whole to broken counts, so a pane that stays broken is queued once.
void SVehicleVis::QueueBrokenPanes(const SVehicleVisState& before, const SVehicleVisState& after)
{
    for (u32 i = 0; i < SVehicleVisState::kPaneCount; ++i)
        if (after.BrokenPanes[i] && !before.BrokenPanes[i]) QueueEvent(EEvent::PaneBreaks, i);
}

void SVehicleVis::PlayFrameEvents(u32 now)
{
    for (const SEvent& event : m_FrameEvents) {
        if (event.Kind == EEvent::PaneBreaks) PlayPaneBreak(event.Pane, now);
        if (event.Kind == EEvent::WaterSplash && m_Emitters && m_Manager.GetCollZone())
            m_Emitters->SplashWater(CurState, m_Manager.GetCollZone()->WaterTop, now);
        // Breaking panes and splashes are handled above, because they have particles that must
        // appear even if the vehicle has no sounds.
        if (!m_Sounds || !Display.HasSounds) continue;
        if (event.Kind == EEvent::Horn) m_Sounds->PlayHorn();
        if (event.Kind == EEvent::Turbo) m_Sounds->PlayTurbo();
    }
}

void SVehicleVis::PlayPaneBreak(u32 pane, u32 now)
{
    if (m_Params.DetailLevel < 1 || !m_Rig || !m_Rig->HasPane(pane)) return;
    const CPlugLocatedSound* const smash = m_Model->SoundEventGlassSmash.Get();
    auto* const sounds = m_Manager.GetScene()->GetManager<CSceneSoundManager>();
    if (sounds && smash)
        sounds->PlaySound({ .Sound = smash->Sound.Get(),
                            .Category = EAudioBalanceGroup::Bengs,
                            .AudioGroupId = m_Params.Sound.AudioGroupId,
                            .Location = { {}, m_Rig->GetPanePlaceInVehicle(pane, CurState).Transl },
                            .Mobil = &m_Mobil,
                            .IsAttached = true });
    // The shards fly with a velocity 80% of the way from the earlier state to the later one: for
    // 10 and 20, this is 18.
    if (m_Emitters)
        m_Emitters->BreakPane(pane, CurState, PrevState.Velocity + (NextState.Velocity - PrevState.Velocity) * 0.8f,
                              now);
}

void SVehicleVis::RequestHorn()
{
    if (IsSampledButInvisible() || s_AreHornsOff || (!s_IsHornUnlimited && m_HornCredits == 0)) return;
    if (!s_IsHornUnlimited) --m_HornCredits;
    // Only a vehicle without a sampler raises its count, which FillFromPhysics puts into the
    // state. For a sampled one, the count comes with the sample, and its change is what leads
    // here.
    if (!Sampler) ++m_HornCount;
    QueueEvent(EEvent::Horn);
}

void SVehicleVis::RefillHorn(u32 now)
{
    constexpr u32 kPause = 30000;
    if (s_IsHornUnlimited || !IsTimeReached(now, m_NextHornCredit)) return;
    // Adding the pause to the planned time keeps small delays from adding up: planned for 60000
    // and reached at 60010, the next credit is due at 90000. After a long gap, the time is moved
    // up to now, so the missed credits are not all made up for.
    m_NextHornCredit = std::max(m_NextHornCredit + kPause, now);
    m_HornCredits = std::min(m_HornCredits + 1, kMaxHornCredits);
}

void SVehicleVis::OnContact(const SHmsCollContactInfo& contact, s32 wheel)
{
    if (m_PhyModel) m_Impacts.AddContact(contact, wheel, *m_PhyModel, m_Model, &NextState);
}

void SVehicleVis::OnWaterBounce(const GmVec3& worldVelocity)
{
    if (IsSampledButInvisible()) return;
    // As with the horn, a sampled vehicle gets its count from the samples, and ApplySample calls
    // this method when the count changes.
    if (!Sampler) ++m_WaterBounceCount;
    m_Impacts.AddWaterImpact(worldVelocity);
    QueueEvent(EEvent::WaterSplash);
}

// WriteSample and ReadSamples both hand this range to the sample format, so a change here concerns
// writing and reading alike. Without a tuning, the default range is used.
SCarRpmRange SVehicleVis::GetRpmRange() const
{
    const CPlugVehicleCarPhyTuning* const tuning = m_PhyModel ? m_PhyModel->GetCarTuning() : nullptr;
    return tuning ? SCarRpmRange{ tuning->EngineIdleRPM, tuning->EngineMaxRPM } : SCarRpmRange();
}

bool SVehicleVis::WriteSample(CClassicBufferMemory& buffer, ECarSampleFormat format)
{
    const auto* const body = CarPhy ? CarPhy->Body : nullptr;
    if (!body && !m_IsExtrapolated) return false;
    auto& [materials, levels, impactSampleCount, isHitNotSplash] = m_SampleEvents;
    if (format == ECarSampleFormat::Compact) {
        // A compact sample has one count for splashes and blows, with a flag for the kind of the
        // last one. The count rises by at most one per sample, and a splash wins over a hit in the
        // same sample. Levels of 1 and 2 make a hit, 1 and 1 do not, unless the third level is at
        // least 1.
        const bool hasSplashed = m_SampledImpulseCount < PrevState.ImpulseCount;
        const bool isHit = levels[0] + levels[1] >= 3 || levels[2] >= 1;
        if (hasSplashed) m_SampledImpulseCount = PrevState.ImpulseCount;
        impactSampleCount += hasSplashed || isHit;
        if (hasSplashed || isHit) isHitNotSplash = !hasSplashed;
        m_SampledLocation = PrevState.Location;
    }
    // The sample gets the time at which the last step began, so the car's place and motion are those of that moment.
    // Samples of another player's car have the state and the time of the last message.
    const SVehicleState place = { PrevState.Location.Transl, GmQuat().SetFromMat3(PrevState.Location),
                                  body ? PrevState.Velocity : m_SentVelocity,
                                  body ? body->Snapshot.AngularVelocity : GmVec3() };
    const bool isWritten = WriteCarSample(buffer, format, place, PrevState, m_SampleEvents, GetRpmRange());
    // Cleared so that the next sample holds only later impacts. The count and the flag stay,
    // because readers compare them from sample to sample.
    materials = {};
    levels = {};
    return isWritten;
}

bool SVehicleVis::HasMovedSinceSample() const
{
    if (!CarPhy || !CarPhy->Body) return false;
    const GmIso4 &now = PrevState.Location, &then = m_SampledLocation;
    const GmVec3 changes[] = { now.Transl - then.Transl, now.GetAxisX() - then.GetAxisX(),
                               now.GetAxisY() - then.GetAxisY(), now.GetAxisZ() - then.GetAxisZ() };
    // The limit is for squared lengths, so it is a move of about 3 mm or a turn of about 0.2
    // degrees. Comparing the axes also notices a car that turns on the spot.
    return std::ranges::any_of(changes, [](const GmVec3& change) { return SquaredLength(change) > 1e-5f; });
}

bool SVehicleVis::ReadSamples(const CSceneMobil::SSample& first, const CSceneMobil::SSample* second, u64 nowNs,
                              u32 version)
{
    if (!Sampler) return false;
    SCarSample samples[2];
    // Decoding starts from the present states, so what a sample does not carry keeps its value.
    // Nothing of the vehicle changes before both samples have been read, so a failure leaves it as
    // it was.
    samples[0].State = PrevState;
    samples[1].State = NextState;
    if (!ReadCarSample(first.Buffer, version, GetRpmRange(), &samples[0])) return false;
    if (second && !ReadCarSample(second->Buffer, version, GetRpmRange(), &samples[1])) return false;

    constexpr u32 kJump = 1000; // in ms: a longer step in time is a jump, and so is any step back
    const u32 step = first.Time - Sampler->Times[0];
    const bool isMessage = m_IsExtrapolated && !second;
    // The unsigned difference wraps for older times: a message from 100 ms before the last gives
    // 4294967196, which is above 4294966296, and is ignored. One that is 1000 ms older or more
    // goes on and counts as a jump.
    if (isMessage && step > 0 - kJump) return true; // a newer message has overtaken this one
    SSampler::SPlace* const places = Sampler->Places;
    const GmVec3 formerPlace = places[0].Location.Transl;
    for (u32 i = 0; i < 2; ++i)
        if (const auto& place = samples[i].Place)
            places[i] = { { GmMat3().SetFromQuat(place->Orientation), place->Position }, place->Velocity };
    const u32 nextTime = second ? second->Time : SSampler::kNone;
    const s32 span = s32(nextTime - first.Time);
    constexpr float kTooFast = 430; // in m/s: if samples have no velocities, a car that would be faster has jumped
    // Going on to the next sample is no jump. Recordings of other players often have less than one sample a second.
    bool isTeleport = false, hasJumped = step > kJump && first.Time != Sampler->Times[1];
    // For messages, the distance decides instead of the time. Without velocities, a step of 100 ms
    // allows 43 m.
    if (isMessage && step < 10 * kJump) { // some servers pass on messages only once a second
        const GmVec3 way = places[0].Location.Transl - formerPlace;
        const float seconds = float(step) * 0.001f;
        hasJumped = samples[0].HasVelocity ? IsTeleport(way, m_SentVelocity, places[0].Velocity, seconds)
                                           : Length(way) > kTooFast * seconds;
    }
    if (!second) {
        // The received velocity is set aside for the next jump test and for WriteSample, while the
        // place keeps the velocity that is shown now.
        m_SentVelocity = samples[0].HasVelocity ? places[0].Velocity : CurState.Velocity;
        places[0].Velocity = CurState.Velocity;
    } else if (span > 0) {
        const bool isKnown = samples[0].HasVelocity || samples[1].HasVelocity;
        const GmVec3 way = places[1].Location.Transl - places[0].Location.Transl;
        const float seconds = float(span) * 0.001f;
        isTeleport = isKnown ? IsTeleport(way, places[0].Velocity, places[1].Velocity, seconds)
                             : Length(way) > kTooFast * seconds;
        // Without recorded velocities, the way gives one: 20 m in 100 ms make 200 m/s. 50 m in the
        // same time would be 500 m/s, which is a jump, and the velocity becomes zero.
        if (!isKnown) places[0].Velocity = places[1].Velocity = isTeleport ? GmVec3() : way / seconds;
    }

    const double sinceMs = double(nowNs) / 1e6 - first.Time;
    // With samples at 1000 and 1100 ms, 1025 ms gives 0.25. The order of the cases keeps an empty
    // span from being divided by: it ends in 0 or 1.
    Sampler->BlendFactor = !second ? -1 : sinceMs <= 0 || span < 0 ? 0 : sinceMs >= span ? 1 : float(sinceMs / span);
    // Holds the vehicle at the first place until the time of the second one, so that it does not
    // glide across the jump.
    if (isTeleport && Sampler->BlendFactor < 1) Sampler->BlendFactor = 0;
    if (second && span == 0 && sinceMs > 0) // the recording has ended, so the car comes to rest
        for (u32 i = 0; i < 2; ++i) {
            samples[i].State.ComeToRest(GetRpmRange().Idle);
            places[i].Velocity = {};
        }
    // The same pair can be read in many frames while only the blend moves on, so its events may be
    // queued only when the pair is new.
    const bool isNew = (isMessage ? step != 0 : Sampler->Times[1] != nextTime) && !hasJumped;
    if (hasJumped) {
        m_LastHornCount = m_LastImpulseCount = {}; // the horns and impacts that the jump skips must not be heard
        // the horn may sound kMaxHornCredits times again, because the recording may have started anew
        m_HornCredits = kMaxHornCredits;
    }
    // Must be set before impacts are added below, because AddRecordedImpacts stamps them with
    // Times[0].
    Sampler->Times[0] = first.Time;
    Sampler->Times[1] = nextTime;
    // Compares with the old PrevState, so it must stand before ApplySample overwrites it.
    const bool hitsTurbo = isNew && samples[0].State.IsJittering && !PrevState.IsJittering;
    if (hitsTurbo && !IsSampledButInvisible()) QueueEvent(EEvent::Turbo);
    ApplySample(samples[0], places[0], true, &PrevState);
    const SCarSampleEvents& events = samples[0].Events;
    if (isNew && std::ranges::max(events.ImpactLevels) != 0) AddRecordedImpacts(events.ImpactLevels, events.Materials);
    if (second) {
        ApplySample(samples[1], places[1], false, &NextState);
        if (isNew) QueueBrokenPanes(PrevState, NextState);
    }

    const bool isThere = Sampler->BlendFactor >= 1;
    const u32 shownTime = isThere ? nextTime : first.Time;
    // A jump found between samples at 1000 and 1100 is noted only when the time shown reaches
    // 1100, either at the end of this pair or at the start of the next. This follows ApplySample,
    // which would overwrite the raised count.
    if (hasJumped || (m_NextTeleportTime && shownTime >= *m_NextTeleportTime)) NoteTeleport(places[isThere].Location);
    m_NextTeleportTime = isTeleport && !isThere ? std::optional(nextTime) : std::nullopt;
    return true;
}

// Notes that the vehicle has jumped to `location`, so that neither a trail nor a blur leads there.
void SVehicleVis::NoteTeleport(const GmIso4& location)
{
    NextState.TeleportCount = ++PrevState.TeleportCount;
    if (m_Emitters) m_Emitters->Stop(location);
}

void SVehicleVis::ApplySample(const SCarSample& sample, const SSampler::SPlace& place, bool hasEvents,
                              SVehicleVisState* state)
{
    // Saved before the whole state is replaced, because the limit on the engine speed below starts
    // from it.
    const float oldRpm = state->EngineRpm;
    *state = sample.State;
    state->Location = place.Location;
    state->Velocity = place.Velocity;
    if (sample.IsCompact) {
        // Turns the velocity into the vehicle's axes, from which the forward and the sideways
        // speed are taken.
        const GmVec3 local = GmVec3(place.Velocity).MultMat3Transposed(place.Location);
        state->FrontSpeed = local.z;
        state->SideSpeed = local.x;
        // Limits how fast the engine's speed changes, because a compact sample has so few bits for this speed that the
        // engine would stutter otherwise.
        const float most = GetRpmRange().Max, step = most > 0 ? 333 + 2000 * (most - oldRpm) / most : 0;
        // With a maximum of 10000, the engine speed may change by 1333 from 5000, but only by 333
        // from 10000. Without a known maximum, it does not change at all.
        state->EngineRpm = oldRpm + ClampReal(state->EngineRpm - oldRpm, -step, step);
    } else
        state->UpdatePartStatesFromDamage();
    // The part states are derived again after the damage is cleared, and the modes and angles
    // follow, so that no part hangs open or is missing.
    if (NoDamage) {
        state->DamageLevels = {};
        state->UpdatePartStatesFromDamage();
        state->PartModes = {};
        state->PartAngles = {};
    }
    if (!hasEvents) return;
    // The first count after a reset or a jump is only remembered: 5 after nothing is no change, 6
    // after 5 is one. A rise by two also counts as one change.
    const auto hasChanged = [](std::optional<u32>* last, u32 count) {
        const std::optional<u32> before = std::exchange(*last, count);
        return before && *before != count;
    };
    if (hasChanged(&m_LastHornCount, state->HornCount)) RequestHorn();
    if (!hasChanged(&m_LastImpulseCount, state->ImpulseCount)) return;
    constexpr u8 kPlainGround = 16;
    // A blow carries no strength in its flag, so it is added as a hard impact of the third kind on
    // a fixed material.
    if (sample.Events.IsLastImpulseBlow)
        AddRecordedImpacts({ 0, 0, CVehicleImpacts::kHard }, { kPlainGround, kPlainGround });
    else
        OnWaterBounce(state->Velocity);
}

void SVehicleVis::AddRecordedImpacts(const std::array<u8, 3>& levels, const std::array<u8, 2>& materials)
{
    // The impacts of a vehicle that cannot be seen are dropped, not kept for later.
    if (!IsSampledButInvisible()) m_Impacts.AddRecordedImpacts(levels, materials, Sampler->Times[0]);
}
