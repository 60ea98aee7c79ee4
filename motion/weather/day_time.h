#pragma once

#include "motion/managed.h"

// Switches the materials of its mobil between night and day. Its lamps have flares and highlights only by night.
class CMotionDayTime : public CMotionManaged {
    MW_CLASS(CMotionDayTime, CMotionManaged)

    enum ELook : u32 { kNight, kDay };

    void OnAddedToScene(SMotionScene& scene) override;
    void RebindScene() override { CollectTrees(); }
    void OnRemovedFromScene() override;

    void SetLook(ELook look);
    CPlugTree* GetStars() const;

    // The materials for night and day. If one of them is missing, its trees are hidden at that time. If both are,
    // materials bring their own two shaders.
    CMwNodRef<CSystemFid> MaterialFids[2];

private:
    u32 GetManagerClassId() const override { return ClassIdOf<CMotionManagerWeathers>; }
    bool UsesFiles() const { return MaterialFids[kNight] || MaterialFids[kDay]; }
    bool HasTwoLooks(const CPlugMaterial& material) const;
    void SetMaterialLook(CPlugTree& tree, ELook look) const;
    void CollectTrees();
    void ForgetTrees();

    std::vector<CMwNodLink<CPlugTree>> m_Switched;
    std::vector<CMwNodLink<CPlugTreeLight>> m_Lamps;
    CMwNodLink<CPlugTree> m_Stars;
};
