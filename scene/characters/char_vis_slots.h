#pragma once

#include "core/nod_link.h"
#include "scene/particles/mgr_particle.h"
#include "scene/pocs/sound_source.h"

// A sound that a character makes for some time, such as that of gliding, or again and again, such as its breath.
class CCharSoundSlot {
public:
    CCharSoundSlot() = default;
    CCharSoundSlot(const CCharSoundSlot&) = delete;
    ~CCharSoundSlot() { RemoveSource(); }

    // The sound, and its position relative to the mobil.
    struct SAttachedSound {
        CPlugSound* Sound;
        CSceneMobil& Mobil;
        u32 AudioGroupId;
        GmVec3 Position;
        bool IsPlaying = true; // whether the sound starts at once
    };
    // Creates the source of the sound, unless the slot has one already. Returns the source, which may be null.
    CSceneSoundSource* GetOrCreateSource(CSceneSoundManager* manager, const SAttachedSound& sound);
    CSceneSoundSource* Get() const { return m_Source.Get(); }
    void RemoveSource();

private:
    CMwNodRef<CSceneSoundSource> m_Source;
};

// The emitter of a character's particles. UpdateEmitter creates or moves the emitter, and replaces it if the model is
// another one. The emitter ends with RemoveEmitter, or when UpdateEmitter gets no model.
class CCharEmitterSlot {
public:
    CCharEmitterSlot() = default;
    CCharEmitterSlot(const CCharEmitterSlot&) = delete;
    ~CCharEmitterSlot() { RemoveEmitter(); }

    void UpdateEmitter(CSceneMgrParticle* particles, CPlugParticleEmitterModel* model, const GmIso4& location,
                       u32 time);
    SSceneParticleEmitter* Get() const { return m_Particles ? m_Emitter : nullptr; }
    void RemoveEmitter();

private:
    CMwNodLink<CSceneMgrParticle> m_Particles; // the manager that owns m_Emitter
    SSceneParticleEmitter* m_Emitter = nullptr;
};
