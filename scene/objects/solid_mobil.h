#pragma once

#include "scene/objects/mobil.h"
#include "scene/objects/solid_vis.h"

// A mobil that only shows a model, as hundreds do in a map. Its scene gives it the solid, without links.
class CSceneMobilSolid : public CSceneMobil {
    MW_CLASS(CSceneMobilSolid, CSceneMobil)

    explicit CSceneMobilSolid(CMwNodRef<CSceneSolidVisModelHandle> handle = {}) : Handle(std::move(handle))
    {
        IsSavedWithScene = false;
    }

    void AddToSector(CSceneSector& sector, const GmIso4& location) override;
    void OnAddedToScene() override { IsInScene = true; }
    void OnRemovedFromScene() override;

    // Whoever makes it knows the model; files do not hold it. It shows from the next time that it enters a scene.
    CMwNodRef<CSceneSolidVisModelHandle> Handle;

private:
    std::unique_ptr<CSceneSolidVisInstance> m_Instance; // while it is in a scene
};
