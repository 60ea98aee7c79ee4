#pragma once

#include "scene/effects/fx_nod.h"

// Sends the pictures of a 3D scene's cameras through the scene's chain of effects.
class CSceneFxMgr : public CMwNod, public CHmsPostEffects {
    MW_CLASS(CSceneFxMgr, CMwNod)

    explicit CSceneFxMgr(CScene3d& scene);
    ~CSceneFxMgr() override;

    CSceneFxNod* GetRootNod() const { return m_Root.Get(); }
    void SetRootNod(CSceneFxNod* root);
    CSceneFx* FindFx(u32 classId, CSceneFxNod** nod = nullptr) const; // returns the first effect of the class `classId`
    void Refresh(); // switches each effect on or off, as the scene and the settings now want it

    void AddCamera(CHmsCamera& camera); // a camera that already has PostEffects keeps them
    void RemoveCamera(CHmsCamera& camera);
    void RenderEffects(CHmsTextureTarget& target) override;

private:
    bool IsChainInScene() const { return m_Root && m_Root->IsPartOfScene(m_Scene.Nod()); }
    void UpdateAlternates();

    const CMwNodLink<CScene3d> m_Scene;
    // The first node of the chain. The chain comes from a file that other scenes may use too, and belongs to the scene
    // that attached it last.
    CMwNodRef<CSceneFxNod> m_Root;
    std::vector<CMwNodLink<CHmsCamera>> m_Cameras;
};
