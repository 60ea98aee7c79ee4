// When and where the emitters of a group emit.
#include "plug/shading/effects/particle_models.h"
#include "scene/particles/group.h"

#include <algorithm>
#include <cmath>

using enum CPlugParticleEmitterSubModel::ESpawnCond;

namespace {

constexpr u32 kLongGap = 5000; // in ms; EmitPeriodically does not make up for the particles of a longer pause
// If an emitter has moved by more than kMaxSteps times SpawnMinDist since its last particle, it has jumped: nothing is
// emitted on its way.
constexpr float kMaxSteps = 5000;
constexpr float kNoWay = 0.00001f;

// Lets the emitter go on from its present place, without particles for the way to it.
void Resynchronise(SSceneParticleLink& link, u32 time)
{
    link.LastTime = time;
    link.LastPosition = link.Emitter.Loc.Transl;
}

} // namespace

bool SSceneParticleGroup::IsSingleBurst() const
{
    return m_Model->SpawnStartTime == m_Model->SpawnEndTime && m_Model->SpawnEndTime != kNoTime;
}

bool SSceneParticleGroup::IsSpawning(const SSceneParticleEmitter& emitter, u32 time) const
{
    if (emitter.StartTime == kNoTime || !m_Model->IsActive) return false;
    const u64 first = u64(emitter.StartTime) + m_Model->SpawnStartTime, end = m_Model->SpawnEndTime;
    return time >= first && (end == kNoTime || time <= emitter.StartTime + end);
}

void SSceneParticleGroup::Spawn(u32 time, u32 previousTime)
{
    if (m_Model->SpawnCond == None) return;
    AddMissingModelCurves();
    if (HasOneParticlePerEmitter()) m_Cursor = m_OnePerEmitterParticleCount = 0;
    for (const auto& link : m_Links) SpawnLink(*link, time, previousTime);
}

void SSceneParticleGroup::SpawnLink(SSceneParticleLink& link, u32 time, u32 previousTime)
{
    const CPlugParticleEmitterSubModel& model = *m_Model;
    SSceneParticleEmitter& emitter = link.Emitter;

    // A burst whose time is that of the last frame, `previousTime`, is still emitted. Its emitter may have been
    // activated after that frame, but before the clock moved on.
    if (IsSingleBurst()) {
        if (emitter.StartTime == kNoTime || link.LastBurstEmitterStart == emitter.StartTime) return;
        const u64 instant = u64(emitter.StartTime) + model.SpawnStartTime;
        if (time < instant) return;
        link.LastBurstEmitterStart = emitter.StartTime;
        if (previousTime <= instant) EmitBurst(time, emitter, &link);
        return;
    }

    if (!IsSpawning(emitter, time))
        link.IsRestart = true;
    else if (HasOneParticlePerEmitter()) {
        u32 seed = emitter.Seed; // a copy, so that the particle has the same random values in each frame
        if (m_Cursor >= m_Capacity) return;
        WriteParticle(m_Cursor++, time, emitter, &seed);
        ++m_OnePerEmitterParticleCount;
        return;
    } else
        switch (model.SpawnCond) {
        case ActiveFixedPeriod:
            EmitPeriodically(link, time);
            break;
        case ActiveMinDist:
            EmitOneAfterMinDistance(link, time);
            break;
        case ActiveFixedDist:
            EmitAtFixedDistances(link, time);
            break;
        case Active: // the emitter emits in each frame, but not again while the clock stands still
            if (link.LastTime != time) EmitBurst(time, emitter, &link);
            break;
        case None:
            break;
        }
    UpdateLinkChain(link, time);
}

void SSceneParticleGroup::EmitPeriodically(SSceneParticleLink& link, u32 time)
{
    const SSceneParticleEmitter& emitter = link.Emitter;
    if (link.LastTime == kNoTime) return EmitOne(time, emitter, &link);
    const u32 wanted = ParticleToMs(m_Model->SpawnPeriod), period = wanted ? wanted : 20;
    const u32 lastEmitTime = link.LastTime, gap = time - lastEmitTime;
    // If the emitter has emitted nothing for kLongGap, it begins anew, without the particles that it has missed. If the
    // period is above 1 s, the time only counts from when the next particle was due.
    if (time <= lastEmitTime || gap >= kLongGap + (period > 1000 ? period : 0)) return Resynchronise(link, time);
    if (link.IsRestart) return EmitOne(time, emitter, &link);

    const GmVec3 from = link.LastPosition, way = emitter.Loc.Transl - from;
    SSceneParticleEmitterState state = emitter;
    if (gap <= period) return;
    for (u32 after = period; after <= gap; after += period) {
        state.Loc.Transl = from + way * (float(after) / float(gap));
        EmitOne(lastEmitTime + after, state, &link);
    }
}

void SSceneParticleGroup::EmitOneAfterMinDistance(SSceneParticleLink& link, u32 time)
{
    const GmVec3 way = link.LastPosition - link.Emitter.Loc.Transl;
    if (SquaredLength(way) > m_Model->SpawnMinDist * m_Model->SpawnMinDist) EmitOne(time, link.Emitter, &link);
}

void SSceneParticleGroup::EmitAtFixedDistances(SSceneParticleLink& link, u32 time)
{
    if (link.IsRestart) return EmitOne(time, link.Emitter, &link);
    const float stepLength = m_Model->SpawnMinDist;
    if (!(stepLength > kNoWay)) return EmitOneAfterMinDistance(link, time);
    const GmVec3 from = link.LastPosition, way = link.Emitter.Loc.Transl - from;
    const float length = Length(way);
    if (!(length > kNoWay)) return;
    const float steps = length / stepLength;
    if (!(steps <= kMaxSteps)) return Resynchronise(link, time);

    const u32 lastEmitTime = link.LastTime, count = u32(steps);
    const GmVec3 step = way * (stepLength / length);
    SSceneParticleEmitterState state = link.Emitter;
    for (u32 k = 1; k <= count; ++k) {
        state.Loc.Transl = from + step * float(k);
        EmitOne(u32(lastEmitTime + u64(time - lastEmitTime) * k / count), state, &link);
    }
}

void SSceneParticleGroup::EmitBurst(u32 time, const SSceneParticleEmitterState& state, SSceneParticleLink* link)
{
    constexpr u32 kMaxSplash = 0x10000;
    if (!m_Model->IsActive || !m_Model->SplashModel) return;
    const u32 count = std::min(m_Model->SplashModel->SplashCount, kMaxSplash);
    for (u32 i = 0; i < count; ++i) EmitOne(time, state, link);
}

void SSceneParticleGroup::EmitOne(u32 time, const SSceneParticleEmitterState& state, SSceneParticleLink* link)
{
    AddMissingModelCurves();
    const s32 slot = AllocSlot(link);
    if (slot == kNoSlot) return;
    const u32 until = WriteParticle(u32(slot), time, state, &m_Seed);
    if (!link) return;
    if (u32& keepUntil = link->Emitter.KeepUntil; m_Model->RelativeToEmitter)
        keepUntil = keepUntil == kNoTime ? until : std::max(keepUntil, until);
    link->LastTime = time;
    link->LastPosition = state.Loc.Transl;
    AttachParticle(u32(slot), *link);
    link->IsRestart = false;
}

void SSceneParticleGroup::UpdateLinkChain(SSceneParticleLink& link, u32 time)
{
    if (link.Emitter.StartTime != kNoTime && time >= link.Emitter.StartTime) WriteChainTip(link, time);
}
