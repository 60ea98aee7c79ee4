#pragma once

#include "hms/sound_source.h"
#include "scene/pocs/poc.h"

// A sound somewhere in a scene. It starts when it is activated, and stops when it is deactivated.
class CSceneSoundSource : public CScenePoc {
    MW_CLASS(CSceneSoundSource, CScenePoc)

    CSceneSoundSource() : CScenePoc(new CHmsSoundSource) {}

    CHmsSoundSource& GetHmsSource() const { return static_cast<CHmsSoundSource&>(GetHmsPoc()); }
    CPlugSound* GetSound() const;
    void SetSound(CPlugSound* sound, EAudioBalanceGroup category, u32 audioGroupId);
    bool IsBusy() const { return GetHmsSource().NeedsUpdate(); }
    void Play() { GetHmsSource().Play = true, GetHmsSource().Stop = false; }
    void Stop() { GetHmsSource().Stop = true, GetHmsSource().Play = false; }

    void Activate() override;
    void Deactivate() override;
    using CSceneObject::SetLocation;
    void SetLocation(const GmIso4& location, CSceneSector* sector) override;
    void SetVelocity(const GmVec3& velocity) override
    {
        CScenePoc::SetVelocity(IsSimulationPaused() ? GmVec3() : velocity);
    }
    void AddToSector(CSceneSector& sector, const GmIso4& location) override;
    void RemoveFromSector(CSceneSector& sector) override;
    void GetBBox(GmBoxAligned* box) const override { *box = { {}, { 1, 1, 1 } }; }

private:
    friend class CSceneSoundManager;
    void ReplaceSound(CPlugSound* sound);

    // Set by CSceneSoundManager: whether PlaySound has made this source, and what the source follows.
    bool m_IsOneShot = false;
    // when CSceneSoundManager::UpdateVis last ran, the sound had been requested, but had not begun
    bool m_IsUnstarted = false;
    CMwNodLink<CSceneMobil> m_Mobil;
    const CSceneMobil* m_ListedUnderMobil = nullptr; // the mobil under which m_SourcesByMobil lists this source
    std::weak_ptr<const GmIso4> m_Anchor;
    GmIso4 m_Relative;
    u32 m_PlaceInFollowingSources = kNoPlace;
};
