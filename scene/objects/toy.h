#pragma once

#include "core/commands/cmd_container.h"
#include "scene/objects/mobil.h"

// A mobil that can have commands, which run while it is in a scene.
class CSceneToy : public CSceneMobil {
    MW_CLASS(CSceneToy, CSceneMobil)

    void OnArchiveRead() override;
    void OnAddedToScene() override;
    void OnRemovedFromScene() override;

protected:
    const CMwNodRef<CMwCmdContainer> Commands = new CMwCmdContainer;
};
