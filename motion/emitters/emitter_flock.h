#pragma once

#include "motion/managed.h"

// Attracts, repels or releases the birds of a scene around its object.
class CMotionEmitterFlock : public CMotionManaged {
    MW_CLASS(CMotionEmitterFlock, CMotionManaged)

    ~CMotionEmitterFlock() override { CMotionEmitterFlock::OnRemovedFromScene(); }

    void OnAddedToScene(SMotionScene& scene) override;
    void OnRemovedFromScene() override;
    void UpdateParams(); // call it after a change of the values, otherwise the birds do not follow them

    CMwNodRef<CPlugFlockModel> FlockModel;
    float Radius = 10, Power = 2;
    u32 SpawnCount = 5;
    bool IsRepulsor = false, IsLandingArea = true;

private:
    SMotionFlocks* GetFlocks() const { return GetScene() ? GetScene()->GetMotionFlocks() : nullptr; }
    void ArchiveParams(CClassicArchive& archive, u32 version);
};
