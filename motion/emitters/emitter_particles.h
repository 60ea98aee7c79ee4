#pragma once

#include "core/commands/cmd.h"
#include "motion/managed.h"

// Where and how an emitter of particles emits.
struct SMotionEmission {
    GmIso4 Loc;
    GmVec3 Vel, HalfSize{ 1, 1, 1 };
    float Intensity = 1;
    GmColor Color{ 1, 1, 1 };

    void Archive(CClassicArchive& archive);
};

// Adds a particle emitter to its object's scene. The emitter has the values of m_Emission, and moves with the object.
class CMotionEmitterParticles : public CMotionManaged {
    MW_CLASS(CMotionEmitterParticles, CMotionManaged)

    CMotionEmitterParticles();
    ~CMotionEmitterParticles() override { CMotionEmitterParticles::OnRemovedFromScene(); }

    void OnAddedToScene(SMotionScene& scene) override;
    void OnRemovedFromScene() override;
    void SetEmitterModel(CPlugParticleEmitterModel* model);
    void SetLoc(const GmIso4& location) { m_Emission.Loc = location, CopyEmissionToEmitter(); }
    void SetHalfSize(const GmVec3& halfSize) { m_Emission.HalfSize = halfSize, CopyEmissionToEmitter(); }
    void SetVel(const GmVec3& velocity) { m_Emission.Vel = velocity, CopyEmissionToEmitter(); }
    void SetIntensity(float intensity) { m_Emission.Intensity = intensity, CopyEmissionToEmitter(); }
    void SetColor(const GmColor& color) { m_Emission.Color = color, CopyEmissionToEmitter(); }

private:
    SMotionParticles* GetParticles() const { return GetScene() ? GetScene()->GetMotionParticles() : nullptr; }
    void CopyEmissionToEmitter();
    bool GetUnusedSwitch() const { return false; }
    void ReadOld(CClassicArchive& archive, u32 chunk);
    void ReadOldWithPlace(CClassicArchive& archive);

    CMwNodRef<CPlugParticleEmitterModel> EmitterModel;
    SMotionEmission m_Emission;                 // relative to the object
    std::shared_ptr<SMotionEmission> m_Emitter; // the scene's emitter, which follows the object
    const CMwNodRef<CMwCmdFastCall> m_FollowCommand;
};
