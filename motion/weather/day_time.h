#pragma once

#include "motion/managed.h"

// Gives its mobil the day materials by day, and the night materials at dusk, by night and at dawn. By day, the mobil's
// lamps have neither flares nor highlights.
class CMotionDayTime : public CMotionManaged {
    MW_CLASS(CMotionDayTime, CMotionManaged)

    enum ELook : u32 { kNight, kDay };

    void OnAddedToScene(SMotionScene& scene) override;
    void RebindScene() override { CollectTrees(); }
    void OnRemovedFromScene() override;

    void SetLook(ELook look);
    CPlugTree* GetStars() const;

    // The materials for night and day: trees with one of them get the other when its time comes. If one is missing,
    // these trees are hidden at its time. If both are missing, materials that have a shader for the day and another for
    // the night switch between them.
    CMwNodRef<CSystemFid> MaterialFids[2];

private:
    u32 GetManagerClassId() const override { return ClassIdOf<CMotionManagerWeathers>; }
    bool UsesFiles() const { return MaterialFids[kNight] || MaterialFids[kDay]; }
    bool HasTwoLooks(const CPlugMaterial& material) const;
    void SetMaterialLook(CPlugTree& tree, ELook look) const;
    void CollectTrees();
    void ForgetTrees();

    std::vector<CMwNodLink<CPlugTree>> m_Switched;
    std::vector<CMwNodLink<CPlugTreeLight>> m_LampsWithNightFlares;
    CMwNodLink<CPlugTree> m_Stars;
};
