#pragma once

#include "scene/characters/char_vis_handle.h"
#include "scene/characters/char_vis_instance.h"
#include "scene/manager.h"

class CSceneMgrAnim;

// What a scene keeps for each look of a character (CSceneCharVisModelHandle). All characters with this look share the
// entry.
struct SCharVisModelEntry {
    SCharVisModelEntry(CSceneCharVisModelHandle& handle, CHmsZone* zone, CSceneMgrParticle* particles);
    SCharVisModelEntry(const SCharVisModelEntry&) = delete;
    ~SCharVisModelEntry();
    void BindCinematics(CPlugAnimFile* library);

    const CMwNodRef<CSceneCharVisModelHandle> Handle;
    u32 UseCount = 0;
    const CMwNodRef<CHmsLightArray> TacticalTeamLights;
    std::array<CMwNodRef<CSceneAnimFileSkelBinding>, CSceneCharVisModelHandle::kEvolutionCount> CinematicBindings;

private:
    template <class F> void ForEachEmitterModel(const F& use) const;

    // The zone and the particle manager with which the models are registered. Both may be destroyed before this entry.
    const CMwNodLink<CHmsZone> m_Zone;
    const CMwNodLink<CSceneMgrParticle> m_Particles;
};

const char* FindCharNoticeName(u32 event); // null for events that the debug view does not list

// Shows the characters of a scene: their bodies, sounds and particles, and the view through their eyes. In each frame
// the game sets their states, and adds the events that happened to them.
class CSceneMgrCharVis : public CSceneManager {
    MW_CLASS(CSceneMgrCharVis, CSceneManager)

    ~CSceneMgrCharVis() override;
    void Detach() override;

    // `state` decides how the character looks at first. `mobil` must be in the scene while the instance lasts.
    SCharVisInstance* CreateInstance(CSceneCharVisModelHandle& handle, const SSceneCharVisState& state,
                                     u32 audioGroupId, CPlugCharPhyModel* phyModel, CSceneMobil& mobil);
    void RemoveInstance(SCharVisInstance*& instance);
    void ResetEffects(SCharVisInstance& instance);
    std::span<const std::unique_ptr<SCharVisInstance>> GetInstances() const { return m_Instances; }

    // Keeps the look of a character ready, even while no character has it. The look is released when ReleaseModelEntry
    // has been called as often as AddModelEntry.
    SCharVisModelEntry& AddModelEntry(CSceneCharVisModelHandle& handle);
    void ReleaseModelEntry(const CSceneCharVisModelHandle& handle);

    struct SWeapon {
        CMwId WeaponId;
        bool IsAlwaysAimed = false;
        CMwNodRef<CPlugParticleEmitterModel> Emitter;
    };
    void SetWeapons(std::vector<SWeapon> weapons);
    // `library` contains the clips that a character's state can start: WeaponInfo holds the index of the clip,
    // ActionTime the time of its start.
    void SetCinematicLibrary(CPlugAnimFile* library);

    // Can also be called between two frames: the event then belongs to the next frame.
    void PostEvent(const SSceneEvent& event) { m_PostedEvents.push_back(event); }

    void BeginFrame() override { Events.Events.clear(); }
    void UpdateSim() override;
    void EndSim() override;
    void UpdateVis() override;

    SCharVisViewOffset ComputeViewOffset(const SCharVisInstance& instance, float stepProgress, u32 now) const;

    // A new body is shown in its finest level of detail that has at most this many vertices, or in the coarsest if all
    // have more. 0: no limit.
    u32 LodMaxVert = 0;
    SSceneTypedEventList Events{ SSceneTypedEventList::Characters }; // the events of this frame

private:
    CSceneMgrAnim* GetMgrAnim() const;
    CSceneSoundManager* GetSounds() const;
    CSceneMgrParticle* GetParticles() const;
    CHmsCollZone* GetCollZone() const;
    const SWeapon* FindWeapon(u32 index) const;

    void UpdateInstance(SCharVisInstance& instance, u32 now, float dt);
    void CreateVisual(SCharVisInstance& instance);
    void RemoveVisual(SCharVisInstance& instance);
    void UpdateAppearance(SCharVisInstance& instance, u32 now);
    void UpdatePartVisibility(SCharVisInstance& instance, float teleportIntensity) const;
    void AddTacticalTeamLight(const SCharVisInstance& instance, u32 now) const;
    void UpdateWeaponEmitter(SCharVisInstance& instance, u32 now);
    void UpdateAnimInputs(SCharVisInstance& instance, u32 now) const;

    // Defined in char_vis_sounds.cpp.
    struct SStepCurves;
    float UpdateSteps(SCharVisInstance& instance, u32 now, float dt); // returns the progress of the footstep, 0 to 1
    void PlayStep(SCharVisInstance& instance, const SStepCurves& curves, bool isLeft, u32 now);
    void PlayBodySound(SCharVisInstance& instance, const SStepCurves& curves);
    void UpdateLoops(SCharVisInstance& instance);
    static void StopEffects(SCharVisInstance& instance);
    void UpdateBreath(SCharVisInstance& instance, u32 now);
    void UpdateEmitters(SCharVisInstance& instance, u32 now);

    void UpdateAttractorBeam(SCharVisInstance& instance, u32 now);
    void PlaceAttractorBeam(SCharVisInstance& instance) const;
    void ApplyDisplayFlags(const SCharVisInstance& instance) const;

    // Defined in char_vis_events.cpp.
    void ApplyEvent(SCharVisInstance& instance, const SSceneEvent& event);
    void PlayNotice(const SCharVisInstance& instance, CPlugSound* sound, float volume = 1, float pitch = 1,
                    u32 variant = CHmsSoundSource::kNone) const;

    // defined in char_vis_view.cpp
    void UpdateViewOffset(SCharVisInstance& instance, float stepProgress, u32 now, float dt) const;

    std::vector<std::unique_ptr<SCharVisInstance>> m_Instances;
    std::vector<std::unique_ptr<SCharVisModelEntry>> m_ModelEntries;
    std::vector<SWeapon> m_Weapons;
    std::vector<SSceneEvent> m_PostedEvents;
    CMwNodRef<CPlugAnimFile> CinematicLibrary;
    float TacticalFxRadius = 0.9f, TacticalFxIntens = 0.3f, TacticalFxSize = 0.3f;
    float TacticalFxMinY = -3, TacticalFxMaxY = 0.5f, TacticalFxMinDotN = 0.7f;
};
