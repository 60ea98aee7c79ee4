/*
 * Collects the particle spawns and discards that a scene asks for, in lists for a renderer.
 * Splashes that pass Accepts go into Spawns at once or wait in m_DelayedSpawns until Update finds
 * them due; Update then colours all of Spawns. Spawns name their emitter by index, so unlocking
 * the emitters after a replacement drops what is pending. Surface samplers are counted separately
 * and outlast this.
 */
#include "hms/particle_node.h"

#include "core/commands/clock.h"
#include "hms/packer/zone_vpacker.h"
#include "hms/zone.h"
#include "plug/geometry/visuals/visual_indexed.h"

std::vector<SHmsParticleSlot>* CHmsParticleNode::LockSlots()
{
    // Only the caller that finds the flag unset gets the emitters. One that gets null must not
    // call UnlockSlots, which would end the other's lock.
    return std::exchange(m_AreSlotsBeingReplaced, true) ? nullptr : &m_Slots;
}

void CHmsParticleNode::UnlockSlots()
{
    m_AreSlotsBeingReplaced = false;
    ClearPending();
}

void CHmsParticleNode::ClearPending()
{
    Spawns.clear();
    SkinSpawns.clear();
    m_DelayedSpawns.clear();
    Discards.clear();
    // Comes last, so that the listener finds the lists already empty.
    if (ResetListener) ResetListener->OnReset();
}

void CHmsParticleNode::Clear()
{
    m_Slots.clear();
    UnlockSlots();
}

bool CHmsParticleNode::Accepts(const SHmsParticleSpawn& spawn) const
{
    return spawn.Slot < m_Slots.size() && spawn.Params.Spawn == CPlugParticleGpuSpawn::Splash &&
           spawn.Params.cParticleSplash != 0;
}

void CHmsParticleNode::AddSpawn(SHmsParticleSpawn spawn)
{
    spawn.SpreadDuration = 0;
    if (Accepts(spawn)) Spawns.push_back(spawn);
}

// Rounds the delay before `now` is added, because a float cannot tell the milliseconds of a long game apart.
void CHmsParticleNode::AddSpawnOverInterval(const SHmsParticleSpawn& spawn, u32 now)
{
    constexpr float kShortestDelay = 0.001f, kLongestDelay = 2000000;
    if (!Accepts(spawn) || !(spawn.SpreadDuration > 0)) return;
    const float delay = m_Slots[spawn.Slot].Model.BirthBegin;
    // The cap keeps the conversion in range: 2,000,000 s are 2,000,000,000 ms, which fits in a
    // u32. A delay of 0.0102 s gives 10.7, rounded to 11 ms.
    if (delay > kShortestDelay)
        m_DelayedSpawns.push_back({ spawn, now + u32(std::nearbyint(std::min(delay, kLongestDelay) * 1000 + 0.5f)) });
    else
        Spawns.push_back(spawn);
}

SHmsParticleDiscard& CHmsParticleNode::AddDiscard(const GmVec3& position, float radius, u32 now, u32 duration)
{
    // The reference is valid only until Discards grows or is cleared. A duration of 250 ms gives
    // an InverseDuration of 0.004.
    return Discards.emplace_back(SHmsParticleDiscard{ position, radius, now, now + duration, 1 / float(duration) });
}

void CHmsParticleNode::Update(u32 now, float dt)
{
    // Delayed spawns also wait if the step is longer than the time so far, such as 20 ms at `now`
    // = 10. The colours below are renewed in either case.
    if (dt > 0 && double(dt * 1000) <= now) MoveDueSpawns(now);
    const GmColor ambient = GetAmbientColor();
    for (SHmsParticleSpawn& spawn : Spawns) spawn.LightColor = GetLightColor(spawn, ambient);
}

void CHmsParticleNode::MoveDueSpawns(u32 now)
{
    for (size_t i = 0; i < m_DelayedSpawns.size();) {
        if (!IsTimeReached(now, m_DelayedSpawns[i].DueTime)) {
            ++i;
            continue;
        }
        Spawns.push_back(m_DelayedSpawns[i].Spawn);
        // The last entry fills the gap, so `i` stays where it is to test that entry next. The
        // order of the delayed spawns is not kept.
        m_DelayedSpawns[i] = m_DelayedSpawns.back();
        m_DelayedSpawns.pop_back();
    }
}

GmColor CHmsParticleNode::GetAmbientColor() const
{
    if (!Zone || Zone->CorpusLights[GxLight::Ambient].empty()) return {};
    const GxLight& light = *Zone->CorpusLights[GxLight::Ambient][0]->Light->GetMainGxLight();
    if (!light.Flags.DoLighting) return {};
    const GmColor linear = GmColor().SetLinearFromSrgb(light.Color);
    return { linear.r * light.Intensity, linear.g * light.Intensity, linear.b * light.Intensity };
}

// A splash on a surface takes the light that is baked there, unless it comes with a GivenLighting or a GivenLightColor.
GmColor CHmsParticleNode::GetLightColor(const SHmsParticleSpawn& spawn, const GmColor& ambient) const
{
    constexpr float kSearchDistance = 0.15f;
    if (!(spawn.GivenLighting.x < 0)) return ambient;
    if (spawn.GivenLightColor.r >= 0) return spawn.GivenLightColor;
    GmColor color = ambient;
    // A unit normal has an x of at least -1, so the default of -2 means no surface; the extra
    // 0.001 allows for rounding.
    const bool isOnSurface = spawn.SpreadDuration <= 0 && spawn.Normal.x > -1.001f;
    if (isOnSurface && Zone && Zone->GetVertexPacker())
        Zone->GetVertexPacker()->GetLightMapColorAt(&color, spawn.Location.Transl, kSearchDistance);
    return color;
}

s32 CHmsParticleNode::GetSurfaceSampler(CPlugVisualIndexed& visual, u32 rendererWordA, u32 rendererWordB)
{
    for (size_t i = 0; i < m_Samplers.size(); ++i)
        if (m_Samplers[i].Visual.Get() == &visual) {
            ++m_Samplers[i].RefCount;
            return s32(i);
        }
    std::vector<SHmsSurfaceSample> samples = HmsSampleSurface(visual, SHmsSurfaceSampler::kSampleCount);
    // Nothing has been changed yet, so a mesh without samples takes up no index.
    if (samples.empty()) return -1;
    if (m_FreeSamplers.empty()) {
        m_FreeSamplers.push_back(s32(m_Samplers.size()));
        m_Samplers.emplace_back();
    }
    const s32 index = m_FreeSamplers.back();
    m_FreeSamplers.pop_back();
    m_Samplers[size_t(index)] = { &visual, 1, { rendererWordA, rendererWordB }, std::move(samples) };
    return index;
}

void CHmsParticleNode::ReleaseSurfaceSampler(s32* index)
{
    // An index of -1 becomes the largest size_t and fails the range check, so releasing twice
    // through the same variable does nothing.
    const size_t released = size_t(std::exchange(*index, -1));
    if (released >= m_Samplers.size() || !m_Samplers[released].Visual || --m_Samplers[released].RefCount > 0) return;
    // The entry is emptied rather than erased, because other callers hold indices into the vector.
    m_Samplers[released] = {};
    m_FreeSamplers.push_back(s32(released));
}
