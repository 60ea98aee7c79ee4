#pragma once

#include "core/gm/gm_point_cells.h"
#include "scene/manager.h"
#include "scene/objects/mobil.h"

// An area around an object of the scene, from which birds come and to which they return, or which they flee.
struct SSceneFlockEmitter {
    u32 SpawnCount = 5;
    float Radius = 10, Power = 2;
    bool IsRepulsor = false, IsLandingArea = true;
    CMwNodLink<CSceneObject> Owner = {};
    GmVec3 OwnerCenter = {}; // the centre of `Owner`, as of the last frame
};

// The birds of a scene. They fly in flocks, land and take off. The flight is computed in steps of a fixed length, and
// the mobils show how far each bird has come since the last step. All random numbers come from the seed of each bird,
// so that a flight can be repeated.
class CSceneMgrFlock : public CSceneManager, private SMotionFlocks {
    MW_CLASS(CSceneMgrFlock, CSceneManager)

    CSceneMgrFlock();
    ~CSceneMgrFlock() override;
    void Attach(CScene& scene) override;
    void Detach() override;
    void UpdateSim() override;

    SMotionFlocks& GetMotionFlocks() { return *this; }
    SSceneFlockEmitter& NewEmitter(SSceneFlockEmitter emitter, CPlugFlockModel* model = nullptr);
    void RemoveEmitter(const SSceneFlockEmitter* emitter); // also removes its birds
    const std::vector<std::unique_ptr<SSceneFlockEmitter>>& GetEmitters() const { return m_Emitters; }

private:
    enum class EState : u32 { Gliding, Flapping, Standing }; // the same numbers as in CPlugFlockModel
    struct SBird;
    struct SForces;

    void AddEmitter(CMotionEmitterFlock& motion) override;
    void UpdateEmitter(CMotionEmitterFlock& motion) override;
    void RemoveEmitter(CMotionEmitterFlock& motion) override;

    void Restart();
    void SpawnAll();
    void RemoveAll();
    void Spawn(SSceneFlockEmitter& emitter);
    void AddSound(CSceneMobil& mobil, const GmIso4& location);
    void RemoveBirdsOf(const SSceneFlockEmitter& emitter);
    void LoadBird();

    void Update(u32 now);
    void Reset(SBird& bird, u32 index, s64 time) const;
    void Decide(s64 time);
    std::vector<SBird*> FindNeighbours(GmPointCells& cells, const SBird& bird);
    bool IsRepelled(const SBird& bird) const;
    void Steer(s64 time, SBird& bird, std::span<SBird* const> neighbours);
    void WakeNeighbours(s64 time, SBird& bird, std::span<SBird* const> neighbours) const;
    SForces GetForces(const SBird& bird, std::span<SBird* const> neighbours) const;
    void SetSpeeds(SBird& bird, const GmVec3& force) const;
    s64 GetRandomInterval(u32* state, float ms) const;
    void Animate(SBird& bird, s64 now) const;

    float PitchSpeed = 6, PitchMax = 3, YawSpeed = 2, YawMax = 1, RollSpeed = 5, RollMax = 4;
    float PitchUpSpeed = 13, RollUpSpeed = 12; // how fast a bird turns back to level
    float OtherEmitterBirdsInfluence = 0.05f;
    float DistanceToSpeed = 0.1f;
    bool IsPlaying = false;
    CMwNodRef<CPlugFlockModel> FlockModel; // the model of all birds
    CMwNodRef<CMwNod> m_BirdModel;         // a solid or a mobil
    s64 m_LastStep = 0;
    std::vector<std::unique_ptr<SSceneFlockEmitter>> m_Emitters;
    std::vector<std::pair<const CMotionEmitterFlock*, SSceneFlockEmitter*>> m_Motions;
    std::vector<SBird> m_Birds;
};
