#include "scene/characters/char_vis_slots.h"

#include "plug/sound/sound.h"
#include "scene/objects/mobil.h"

CSceneSoundSource* CCharSoundSlot::Start(CSceneSoundManager* manager, const SAttachedSound& sound)
{
    if (!m_Source && manager && sound.Sound)
        m_Source = manager->CreateAttachedSoundSource(sound.Sound, EAudioBalanceGroup::Player, sound.AudioGroupId,
                                                      sound.Mobil, { {}, sound.Position }, sound.IsPlaying);
    return m_Source.Get();
}

void CCharSoundSlot::Release()
{
    if (const CMwNodRef<CSceneSoundSource> source = std::move(m_Source)) source->RemoveFromScene();
    m_Source = nullptr;
}

void CCharEmitterSlot::UpdateEmitter(CSceneMgrParticle* particles, CPlugParticleEmitterModel* model,
                                     const GmIso4& location, u32 time)
{
    if (Get() && (!model || m_Emitter->Model != model)) Release();
    if (!model || !particles) return;
    if (!Get()) {
        m_Particles = particles;
        m_Emitter = &particles->CreateEmitterInstance(*model);
        m_Emitter->SetActive(true, time);
    }
    m_Emitter->Loc = location;
}

void CCharEmitterSlot::Release()
{
    if (SSceneParticleEmitter* emitter = Get()) m_Particles->DestroyEmitterInstance(*emitter);
    m_Particles = nullptr;
    m_Emitter = nullptr;
}
