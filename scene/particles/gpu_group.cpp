/*
 * Sends requests for new particles to the zone's particle node, which leaves their motion to the
 * graphics processor. SpawnLink emits a steady stream over time and EmitBurst a single splash, and
 * both end in SpawnOnGpu. Before that they must have a result from GetNode, because SpawnOnGpu
 * uses the node and the spawn model without a test.
 */
#include "hms/particle_node.h"
#include "hms/zone.h"
#include "scene/particles/group_kinds.h"

#include <algorithm>
#include <cmath>

// A result other than null also means that GpuSpawn and GpuModel are set and that Slot exists in
// the node. The other methods rely on this when they read the two models.
CHmsParticleNode* SSceneParticleGpu::GetNode() const
{
    CHmsParticleNode* const node = m_Zone ? m_Zone->GetParticleNode() : nullptr;
    return node && m_Model->GpuSpawn && m_Model->GpuModel && Slot < node->GetSlots().size() ? node : nullptr;
}

// Returns which share of the wanted particles is emitted. It is below 1 where a particle would be smaller than a pixel.
float SSceneParticleGpu::GetEmittedShare(const GmVec3& position) const
{
    if (Views.empty()) return 1;
    const CPlugParticleGpuModel::SParams& model = m_Model->GpuModel->Params;
    const float size = model.SizeMax * std::max(model.SizeEndScale, 1.f);
    float pixels = 0;
    // The view in which the particle looks largest decides, so that a distant camera does not thin
    // out what a near one shows.
    for (const SHmsCameraLodInfo& view : Views) pixels = std::max(pixels, view.GetScreenSize(position, size));
    // From 1 pixel upwards everything is emitted, and 0.75 pixels give a share of 0.5. At 0.625
    // pixels and below, the share stays at a quarter.
    return std::clamp((pixels - 0.5f) * 2, 0.25f, 1.f);
}

void SSceneParticleGpu::SpawnLink(SSceneParticleLink& link, u32 time, u32 previousTime)
{
    if (IsSingleBurst()) return SSceneParticleGroup::SpawnLink(link, time, previousTime);
    const SSceneParticleEmitter& emitter = link.Emitter;
    if (!GetNode() || m_Model->GpuSpawn->Params.Spawn != CPlugParticleGpuSpawn::Continuous) return;
    const float rate = m_Model->GpuSpawn->Params.cParticlePerSecond;
    if (!(rate > 0)) return;
    // In the first frame after a reset there is no LastTime, so that frame just records where the
    // emitter is. Nothing is emitted either if the clock stands still or runs back.
    if (IsSpawning(emitter, time) && link.LastTime != kNoTime && link.LastTime < time) {
        const float seconds = float(time - link.LastTime) / 1000;
        const float wanted = GetEmittedShare(emitter.Loc.Transl) * rate * seconds + link.Remainder;
        // Takes the whole particles and carries the rest over. At 50 per second and a full share,
        // a frame of 25 ms wants 1.25, so one is emitted and 0.25 is left. Rounding goes to the
        // even number on a tie, so a wanted count of exactly 1 gives 0 and leaves 1 for the next
        // frame.
        const float count = std::nearbyint(wanted - 0.5f);
        link.Remainder = std::max(0.f, wanted - count);
        SpawnOnGpu(emitter, count, time, seconds, link.LastPosition);
    }
    // Recorded even while the emitter is not spawning, so that the time of a pause is not made up
    // for afterwards.
    link.LastTime = time;
    link.LastPosition = emitter.Loc.Transl;
}

void SSceneParticleGpu::EmitBurst(u32 time, const SSceneParticleEmitterState& state, SSceneParticleLink*)
{
    if (!m_Model->IsActive || !m_Model->SplashModel || !GetNode()) return;
    const CPlugParticleGpuSpawn::SParams& spawn = m_Model->GpuSpawn->Params;
    if (spawn.Spawn != CPlugParticleGpuSpawn::Splash) return;
    SpawnOnGpu(state, std::nearbyint(float(spawn.cParticleSplash) * GetEmittedShare(state.Loc.Transl)), time, 0, {});
}

void SSceneParticleGpu::SpawnOnGpu(const SSceneParticleEmitterState& state, float count, u32 time, float spreadDuration,
                                   const GmVec3& previousPosition)
{
    constexpr float kMax = 0x10000;
    if (!(count > 0)) return;
    CPlugParticleGpuSpawn::SParams params = m_Model->GpuSpawn->Params;
    // A continuous stream is sent as a splash too, with the count already worked out for this
    // frame.
    params.Spawn = CPlugParticleGpuSpawn::Splash;
    // The limit of 65536 is applied before the conversion, since a float too large for u32 has no
    // defined result.
    params.cParticleSplash = u32(std::min(count, kMax));
    const GmVec4 velocityAndHue{ state.Vel.x, state.Vel.y, state.Vel.z, state.Hue };
    if (state.SurfaceSampler == -1) {
        const SHmsParticleSpawn spawn{ Slot,
                                       params,
                                       state.Loc,
                                       velocityAndHue,
                                       state.GivenLighting,
                                       state.GivenLightColor,
                                       state.Normal,
                                       spreadDuration,
                                       previousPosition,
                                       {} };
        return spreadDuration > 0 ? GetNode()->AddSpawnOverInterval(spawn, time) : GetNode()->AddSpawn(spawn);
    }
    SHmsParticleSkinSpawn spawn;
    spawn.Slot = Slot;
    spawn.SurfaceSampler = state.SurfaceSampler;
    spawn.Count = params.cParticleSplash;
    spawn.VelLength = params.VelLength;
    spawn.VelLengthVariation = params.VelLengthVariation;
    spawn.VelEmitterCoef = params.VelEmitterCoef;
    spawn.JointCount = u32(std::min(state.Joints.size(), spawn.Joints.size()));
    // The joints are relative to the emitter, so a copy of each is brought into the space of
    // state.Loc. Joints beyond the size of the array in `spawn` are left out.
    for (u32 i = 0; i < spawn.JointCount; ++i) spawn.Joints[i] = GmIso4(state.Joints[i]).MultLeft(state.Loc);
    spawn.VelocityAndHue = velocityAndHue;
    spawn.SpreadDuration = spreadDuration;
    spawn.PreviousPosition = previousPosition;
    GetNode()->AddSkinSpawn(spawn);
}
