#pragma once

#include "core/nod_link.h"
#include "hms/mgr_vis_dyna_decal_2d.h"
#include "hms/view/camera.h"
#include "scene/particles/beams.h"
#include "scene/particles/group.h"
#include "scene/pocs/sound_manager.h"

#include <optional>

class CHmsParticleNode;

// An impact: something has hit a surface.
struct SSceneParticleImpact {
    // `DirectionBeforeImpact` is where something was moving before it hit the surface. `Normal` has length 1.
    GmVec3 Point, DirectionBeforeImpact, Normal;
    u32 Surface = 0; // the material of the surface
    float Hue = 0;
    GmVec2 GivenLighting{ -1, -1 };
    GmColor GivenLightColor{ -1, -1, -1 };
    // Without a `Mobil`, the sound comes from `Point`.
    SSceneSoundShot SoundSettings{ .Sound = nullptr, .Location = {} };
};

// All particles of a scene. Code that emits particles for some time acquires the groups of their model, creates an
// emitter, and writes the emitter's state in each frame.
class CSceneMgrParticle : public CSceneManager, private SMotionParticles {
    MW_CLASS(CSceneMgrParticle, CSceneManager)

    CSceneMgrParticle();
    ~CSceneMgrParticle() override;

    void Attach(CScene& scene) override;
    void Detach() override { Clear(), CSceneManager::Detach(); }
    void UpdateVis() override;
    void Update(u32 time);
    // Removes all particles and their groups, and shows nothing more until the next Attach. Owners may still give back
    // their emitters and models.
    void Clear();

    // Creates a group for each kind of particles that the model has, unless the kind has one. Must be called before
    // emitters are created, because an emitter only joins groups that exist.
    void AcquireModelGroups(const CPlugParticleEmitterModel& model);
    void ReleaseModelGroups(const CPlugParticleEmitterModel& model);
    SSceneParticleGroup* FindGroup(const CPlugParticleEmitterSubModel& subModel) const;

    SSceneParticleEmitter& CreateEmitterInstance(CPlugParticleEmitterModel& model); // the emitter is not active yet
    void DestroyEmitterInstance(SSceneParticleEmitter& emitter); // the emitter lasts until no particle follows it

    // SpawnEmitter emits at once what one emitter has to emit up to `time`, which may lie between two frames.
    // SpawnEmitter leaves out kinds with one particle for each emitter, and those that the graphics processor moves.
    // UpdateEmitterChains moves the tips of the emitter's chains to the emitter.
    void SpawnEmitter(SSceneParticleEmitter& emitter, u32 time);
    void UpdateEmitterChains(SSceneParticleEmitter& emitter, u32 time);

    // Emit particles without an emitter, but only into groups that AcquireModelGroups has created. Strips and chains
    // need an emitter, so they show nothing.
    void EmitModel(const CPlugParticleEmitterModel& model, u32 time, const SSceneParticleEmitterState& state);
    void EmitModelAt(const CPlugParticleEmitterModel& model, u32 time, const GmVec3& position);
    void ShatterMesh(const CPlugParticleEmitterModel& model, u32 time, const SSceneParticleGroup::SShatteredMesh& mesh,
                     const SSceneParticleEmitterState& state);

    // What is seen and heard where something hits a surface. SpawnMaterialImpact takes it from the model that `set` has
    // for the surface. What this model lacks comes from the model for the set's DefaultMaterial. AddImpactModels must
    // be called for `set` first, because it creates the groups for the particles.
    void AddImpactModel(CPlugParticleImpactModel& impact);
    void RemoveImpactModel(const CPlugParticleImpactModel& impact);
    void AddImpactModels(const CPlugParticleMaterialImpactModel& set);
    void RemoveImpactModels(const CPlugParticleMaterialImpactModel& set);
    void SpawnMaterialImpact(const CPlugParticleMaterialImpactModel& set, u32 time, const SSceneParticleImpact& impact);

    // Flat decals. SetDecals2d sets the manager that keeps them. Without this manager, AddDecal2d does nothing.
    // AddDecal2d can remove old decals that the new one covers, and adds no decal in the middle of a larger one.
    void SetDecals2d(CHmsMgrVisDynaDecal2d* decals);
    void AddDecal2d(const CPlugDecalModel& model, const GmIso4& location, float size, CMwId atlasGroup, float opacity);

    // Beams and shields. Code that shows one adds its model first, then calls NewBeam or NewShield, and releases the
    // model at the end.
    void AddBeamModel(CPlugBeamEmitterModel& model);
    void ReleaseBeamModel(const CPlugBeamEmitterModel& model) { m_Beams.Release(model); }
    std::shared_ptr<SSceneBeam> NewBeam(const CPlugBeamEmitterModel& model) { return m_Beams.Add(model); }
    std::span<const std::unique_ptr<SSceneBeamGroup>> GetBeamGroups() const { return m_Beams.Get(); }
    void AddShieldModel(CPlugShieldEmitterModel& model);
    void ReleaseShieldModel(const CPlugShieldEmitterModel& model) { m_Shields.Release(model); }
    std::shared_ptr<SSceneShield> NewShield(const CPlugShieldEmitterModel& model) { return m_Shields.Add(model); }

    // Gives the zone a renderer's node for the particles that the graphics processor moves, unless the zone has one.
    void AttachGpuSystem(CHmsParticleNode* node);
    void DetachGpuSystem();
    // Tells the renderer's node which kinds of particles the graphics processor moves now. Returns false if nothing has
    // changed, if there is no node, or while other code is changing the node's list of kinds.
    bool UpdateGpuModels();

    SMotionParticles& GetMotionParticles() { return *this; }
    std::span<const std::unique_ptr<SSceneParticleGroup>> GetGroups() const { return m_Groups; }
    size_t GetEmitterCount() const { return m_Emitters.size(); } // counts the ending emitters, too
    size_t GetEndingEmitterCount() const { return m_EndingEmitters.size(); }

    CMwNodRef<CHmsItem> ItemParticles; // the item's tree holds the trees of the groups
    GmColor DustColor{ 150 / 255.f, 112 / 255.f, 96 / 255.f };

private:
    // Creates an emitter for code that only knows the model: also acquires the model's groups, and activates the
    // emitter.
    std::shared_ptr<SMotionEmission> CreateEmitter(CPlugParticleEmitterModel& model) override;
    void DestroyEmitter(SMotionEmission& emitter) override;

    void SetZone(CHmsZone* zone);
    SSceneParticleGroup* FindOrCreateGroup(CPlugParticleEmitterSubModel& subModel);
    void DestroyUnusedGroup(SSceneParticleGroup& group);
    void LinkEmitter(SSceneParticleEmitter& emitter);
    void UnlinkEmitter(SSceneParticleEmitter& emitter);
    void FreeEndingEmitters(u32 time);
    void OnTimeReset(u32 time);
    CHmsParticleNode* GetGpuSystem() const;

    struct SImpactUse {
        CMwNodRef<CPlugParticleImpactModel> Model;
        u32 UseCount;
        std::shared_ptr<CPlugSound> Sound; // from CAudioEngine::KeepLoaded
    };
    std::vector<SImpactUse>::iterator FindImpactUse(const CPlugParticleImpactModel& impact);

    CMwNodLink<CHmsZone> m_Zone;
    CMwNodLink<CHmsMgrVisDynaDecal2d> m_Decals2d;
    std::vector<SHmsCameraLodInfo> m_Views;
    std::vector<SImpactUse> m_ImpactUses;
    u32 m_Seed = 0;
    u32 m_LastTime = 0;
    std::optional<u32> m_LastVortexTime; // when smoke was last moved
    std::unordered_map<const SSceneParticleEmitter*, std::shared_ptr<SSceneParticleEmitter>> m_Emitters;
    std::vector<SSceneParticleEmitter*> m_EndingEmitters; // destroyed emitters that particles still follow
    std::vector<std::unique_ptr<SSceneParticleGroup>> m_Groups;
    std::unordered_map<const CPlugParticleEmitterSubModel*, SSceneParticleGroup*> m_GroupsByModel;
    SSceneShapeGroups<SSceneBeamGroup> m_Beams;
    SSceneShapeGroups<SSceneShieldGroup> m_Shields;
};
