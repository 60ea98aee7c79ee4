#pragma once

#include "hms/sound_source.h"
#include "scene/manager.h"

#include <set>
#include <unordered_map>

// A sound that is fired and forgotten. On a mobil it starts there; attached, it stays with it.
struct SSceneSoundShot {
    CPlugSound* Sound;
    EAudioBalanceGroup Category = EAudioBalanceGroup::Ambiance;
    u32 Index = CHmsSoundSource::kNone;
    u32 Variant = CHmsSoundSource::kNone; // two halves for sounds of surfaces: which one, and how hard
    float Volume = 1, Pitch = 1;
    GmIso4 Location = {};
    CSceneMobil* Mobil = nullptr;
    bool IsAttached = false;
    std::shared_ptr<const GmIso4> Anchor = {}; // a place that it follows for as long as somebody holds it
};

// The sounds that a scene's objects make. Sources that have finished are used again.
class CSceneSoundManager : public CSceneManager {
    MW_CLASS(CSceneSoundManager, CSceneManager)

    void PlaySound(const SSceneSoundShot& shot);

    // These last until they are destroyed.
    CSceneSoundSource* CreateSoundSource(CPlugSound* sound, EAudioBalanceGroup category, u32 index,
                                         const GmIso4& location, const GmVec3& velocity, bool isActive);
    CSceneSoundSource* CreateAttachedSoundSource(CPlugSound* sound, EAudioBalanceGroup category, u32 index,
                                                 CSceneMobil& mobil, const GmIso4& relative, bool isActive);
    void DestroySoundSource(CSceneSoundSource& source);

    void UpdateVis() override; // moves what follows something
    void OnObjectRemoved(CSceneMobil& mobil) override;

private:
    CMwNodRef<CSceneSoundSource> AddSource(CPlugSound* sound, EAudioBalanceGroup category, u32 index,
                                           const GmIso4& location);
    CSceneSoundSource* FindOneShot(const SSceneSoundShot& shot);
    void SetFollowed(CSceneSoundSource& source, CSceneMobil* mobil, const std::shared_ptr<const GmIso4>& anchor);
    bool Follow(CSceneSoundSource& source);
    void EndUnheardShots();

    std::vector<CMwNodRef<CSceneSoundSource>> m_Attached;
    std::set<std::pair<const CSceneMobil*, CSceneSoundSource*>> m_Followers; // those of them on mobils
    // By their sound, in the order of the scene.
    std::unordered_map<const CPlugSound*, std::vector<CMwNodRef<CSceneSoundSource>>> m_OneShots;
};
