#pragma once

#include "scene/effects/fx_nod.h"

// Sends what the cameras of a 3D scene see through its chain of effects.
class CSceneFxMgr : public CMwNod, public CHmsPostEffects {
    MW_CLASS(CSceneFxMgr, CMwNod)

    explicit CSceneFxMgr(CScene3d& scene);
    ~CSceneFxMgr() override;

    CSceneFxNod* GetRootNod() const { return m_Root.Get(); }
    void SetRootNod(CSceneFxNod* root);
    CSceneFx* FindFx(u32 classId, CSceneFxNod** nod = nullptr) const; // the first one of that class
    void Refresh();                                                   // after the scene has changed

    void AddCamera(CHmsCamera& camera); // one that has other effects keeps them
    void RemoveCamera(CHmsCamera& camera);
    void RenderEffects(CHmsTextureTarget& target) override;

private:
    bool HasChain() const { return m_Root && m_Root->IsIn(m_Scene.Nod()); }
    void UpdateAlternates();

    const CMwNodLink<CScene3d> m_Scene;
    CMwNodRef<CSceneFxNod> m_Root; // of a file that others may show: the last one who attached it has it
    std::vector<CMwNodLink<CHmsCamera>> m_Cameras;
};
