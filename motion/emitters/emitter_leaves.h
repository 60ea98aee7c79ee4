#pragma once

#include "motion/managed.h"

// Brings the mobil that draws falling leaves into a scene, and tells it of the emitters.
class CMotionManagerLeaves : public CMotionManager {
    MW_CLASS(CMotionManagerLeaves, CMotionManager)

    CMotionManagerLeaves();
    void OnArchiveRead() override;

    void AddManaged(CMotionManaged& motion) override;
    void RemoveManaged(CMotionManaged& motion) override;
    bool HasManaged() const override { return !m_Emitters.empty(); }
    void SetZone(CHmsZone* zone) override;
    CHmsZone* GetZone() const override;

    void SetMobilLeaves(CMwNod* mobil);
    void SetIsActive(bool isActive);

private:
    bool HasMobilAndScene() const { return MobilLeaves && Scene; }
    SMotionLeaves* GetLeaves() const { return HasMobilAndScene() ? Scene->GetMotionLeaves() : nullptr; }
    void AddOrRemoveMobil();

    CMwNodRef<CSceneMobilLeaves> MobilLeaves;
    bool IsActive = true;
    CMwNodLink<CHmsZone> m_Zone;
    std::vector<CMotionEmitterLeaves*> m_Emitters;
};

// Lets leaves fall from an ellipsoid on its object.
class CMotionEmitterLeaves : public CMotionManaged {
    MW_CLASS(CMotionEmitterLeaves, CMotionManaged)

    // The emitter is removed from the scene here, because the mobil that draws the leaves knows this object as a
    // CMotionEmitterLeaves. In the destructor of the base class, the object is no CMotionEmitterLeaves any more.
    ~CMotionEmitterLeaves() override { OnRemovedFromScene(); }

    void SetManagerModel(CMotionManagerLeaves* model);

    GmVec3 Pos, Radius{ 1, 1, 1 };
    float MaxCountFactorUntilNextDraw = 1; // multiplies the greatest number of leaves

private:
    CMotionManager* GetManagerModel() const override { return ManagerModel.Get(); }

    CMwNodRef<CMotionManagerLeaves> ManagerModel;
};
