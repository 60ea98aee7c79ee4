#pragma once

#include "scene/helpers/scene_helpers.h"

// Shows the axes of the active emitters, and counts the particles, their lights and their vertices.
class CSceneHelperMgrParticle : public CSceneHelperMgr {
    MW_CLASS(CSceneHelperMgrParticle, CSceneHelperMgr)

    bool CanShow(const CScene& scene) const override;
    void Draw(CScene& scene, const SSceneHelperDrawSet& overlay, const SSceneHelperDrawSet& inScene) override;

private:
    bool Emitters = true;
};
