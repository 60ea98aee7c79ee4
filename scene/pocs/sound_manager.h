#pragma once

#include "hms/sound_source.h"
#include "scene/manager.h"

#include <set>
#include <unordered_map>

// A sound that is fired and forgotten. With `Mobil` it starts at the mobil, and with `IsAttached` it also follows the
// mobil.
struct SSceneSoundShot {
    CPlugSound* Sound;
    EAudioBalanceGroup Category = EAudioBalanceGroup::Ambiance;
    u32 AudioGroupId = CHmsSoundSource::kNone;
    // Which file the sound plays, if it has several; kNone: any of them. For a sound of surfaces, the upper half of the
    // number is the surface, and the lower half is how hard the impact is.
    u32 Variant = CHmsSoundSource::kNone;
    float Volume = 1, Pitch = 1;
    GmIso4 Location = {};
    CSceneMobil* Mobil = nullptr;
    bool IsAttached = false;
    // A place that the sound follows. The sound ends when the owner of this place releases it.
    std::shared_ptr<const GmIso4> Anchor = {};
};

// Plays sounds in a scene, and moves those that follow something. Sources of single shots are used again when they have
// finished.
class CSceneSoundManager : public CSceneManager {
    MW_CLASS(CSceneSoundManager, CSceneManager)

    void PlaySound(const SSceneSoundShot& shot);

    // CreateSoundSource and CreateAttachedSoundSource create a source for the caller alone, whereas PlaySound uses its
    // sources again.
    CSceneSoundSource* CreateSoundSource(CPlugSound* sound, EAudioBalanceGroup category, u32 audioGroupId,
                                         const GmIso4& location, const GmVec3& velocity, bool isActive);
    CSceneSoundSource* CreateAttachedSoundSource(CPlugSound* sound, EAudioBalanceGroup category, u32 audioGroupId,
                                                 CSceneMobil& mobil, const GmIso4& relative, bool isActive);
    void DestroySoundSource(CSceneSoundSource& source);

    void UpdateVis() override; // moves the sounds that follow something
    void OnMobilRemoved(CSceneMobil& mobil) override;

private:
    CMwNodRef<CSceneSoundSource> AddSource(CPlugSound* sound, EAudioBalanceGroup category, u32 audioGroupId,
                                           const GmIso4& location);
    CSceneSoundSource* FindOrAddSilentSource(const SSceneSoundShot& shot);
    void SetFollowed(CSceneSoundSource& source, CSceneMobil* mobil, const std::shared_ptr<const GmIso4>& anchor);
    bool MoveToFollowed(CSceneSoundSource& source);
    void CancelUnstartedShots();

    std::vector<CMwNodRef<CSceneSoundSource>> m_FollowingSources;
    std::set<std::pair<const CSceneMobil*, CSceneSoundSource*>>
        m_SourcesByMobil; // the attached sources that follow mobils
    // The sources of single shots, by sound, in the order in which they were added.
    std::unordered_map<const CPlugSound*, std::vector<CMwNodRef<CSceneSoundSource>>> m_OneShots;
};
