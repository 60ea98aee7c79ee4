#pragma once

#include "core/nod_link.h"
#include "scene/particles/mgr_particle.h"
#include "scene/pocs/sound_source.h"

// A sound that a character makes for as long as something lasts.
class CCharSoundSlot {
public:
    CCharSoundSlot() = default;
    CCharSoundSlot(const CCharSoundSlot&) = delete;
    ~CCharSoundSlot() { Release(); }

    // What and where: relative to the mobil.
    struct SLoop {
        CPlugSound* Sound;
        CSceneMobil& Mobil;
        u32 Index; // among the players
        GmVec3 Position;
        bool IsPlaying = true; // at once
    };
    CSceneSoundSource* Start(CSceneSoundManager* manager, const SLoop& loop); // or the one that is there; may be null
    CSceneSoundSource* Get() const { return m_Source.Get(); }
    void Release();

private:
    CMwNodRef<CSceneSoundSource> m_Source;
};

// Likewise particles.
class CCharEmitterSlot {
public:
    CCharEmitterSlot() = default;
    CCharEmitterSlot(const CCharEmitterSlot&) = delete;
    ~CCharEmitterSlot() { Release(); }

    void Emit(CSceneMgrParticle* particles, CPlugParticleEmitterModel* model, const GmIso4& location, u32 time);
    SSceneParticleEmitter* Get() const { return m_Particles ? m_Emitter : nullptr; }
    void Release();

private:
    CMwNodLink<CSceneMgrParticle> m_Particles; // that own it
    SSceneParticleEmitter* m_Emitter = nullptr;
};
