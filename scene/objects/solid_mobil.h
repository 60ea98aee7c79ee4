#pragma once

#include "scene/objects/mobil.h"
#include "scene/objects/solid_vis.h"

// A mobil that only shows a model. It gets its solid when it is added to a scene, and brings neither linked objects nor
// the lights and motions that the solid asks for.
class CSceneMobilSolid : public CSceneMobil {
    MW_CLASS(CSceneMobilSolid, CSceneMobil)

    explicit CSceneMobilSolid(CMwNodRef<CSceneSolidVisModelHandle> handle = {}) : Handle(std::move(handle))
    {
        IsSavedWithScene = false;
    }

    void AddToSector(CSceneSector& sector, const GmIso4& location) override;
    void OnAddedToScene() override { IsInScene = true; }
    void OnRemovedFromScene() override;

    // The model to show. Files do not hold it, so the code that makes the mobil sets it. A new model is shown from the
    // next time that the mobil enters a scene.
    CMwNodRef<CSceneSolidVisModelHandle> Handle;

private:
    std::unique_ptr<CSceneSolidVisInstance> m_Instance; // null unless the mobil is in a scene
};
