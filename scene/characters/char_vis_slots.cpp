/*
 * Creates, reuses and drops the sound source or particle emitter that a slot holds. Callers can
 * repeat a request every frame: what exists is kept unless the particle model has changed, and
 * removing from an empty slot does nothing.
 */
#include "scene/characters/char_vis_slots.h"

#include "plug/sound/sound.h"
#include "scene/objects/mobil.h"

CSceneSoundSource* CCharSoundSlot::GetOrCreateSource(CSceneSoundManager* manager, const SAttachedSound& sound)
{
    if (!m_Source && manager && sound.Sound)
        m_Source = manager->CreateAttachedSoundSource(sound.Sound, EAudioBalanceGroup::Player, sound.AudioGroupId,
                                                      sound.Mobil, { {}, sound.Position }, sound.IsPlaying);
    return m_Source.Get();
}

void CCharSoundSlot::RemoveSource()
{
    if (const CMwNodRef<CSceneSoundSource> source = std::move(m_Source)) source->RemoveFromScene();
    m_Source = nullptr;
}

void CCharEmitterSlot::UpdateEmitter(CSceneMgrParticle* particles, CPlugParticleEmitterModel* model,
                                     const GmIso4& location, u32 time)
{
    // Get() tests the link to the manager first, so m_Emitter is read only while its manager is
    // still linked. A missing model ends the emitter here, before the return below.
    if (Get() && (!model || m_Emitter->Model != model)) RemoveEmitter();
    if (!model || !particles) return;
    if (!Get()) {
        m_Particles = particles;
        m_Emitter = &particles->CreateEmitterInstance(*model);
        m_Emitter->SetActive(true, time);
    }
    m_Emitter->Loc = location;
}

void CCharEmitterSlot::RemoveEmitter()
{
    if (SSceneParticleEmitter* emitter = Get()) m_Particles->DestroyEmitterInstance(*emitter);
    m_Particles = nullptr;
    m_Emitter = nullptr;
}
