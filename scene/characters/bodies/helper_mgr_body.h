#pragma once

#include "scene/helpers/scene_helpers.h"
#include "scene/helpers/surface_drawing.h"

struct SBody;

// Shows where bodies are and go, whom they look at, and the ways between their spots.
class CSceneHelperMgrBody : public CSceneHelperMgr {
public:
    bool CanShow(const CScene& scene) const override;
    void Draw(CScene& scene, const SSceneHelperDrawSet& overlay, const SSceneHelperDrawSet& inScene) override;

    bool Enabled = true;
    bool DrawShapes = false, DrawVelocity = false, DrawAim = false, DrawTarget = true, DrawWeapon = false;
    bool DrawPaths = true;
    u32 PathPointStep = 4; // only one of so many points is drawn

private:
    void DrawBody(const CSceneMgrBody& manager, const SBody& body, const SSceneHelperDrawSet& set);
    void DrawGraph(const CSceneMgrBody& manager, const SSceneHelperDrawSet& set) const;

    CSceneSurfaceDrawer m_Surfaces;
};
