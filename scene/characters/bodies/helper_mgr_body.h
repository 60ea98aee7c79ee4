#pragma once

#include "scene/helpers/scene_helpers.h"
#include "scene/helpers/surface_drawing.h"

struct SBody;

// Shows the players at whom the bodies aim, the spots where bodies stop, and the paths between the spots. Further
// switches add the shapes, speeds, aims and weapons of the bodies.
class CSceneHelperMgrBody : public CSceneHelperMgr {
public:
    bool CanShow(const CScene& scene) const override;
    void Draw(CScene& scene, const SSceneHelperDrawSet& overlay, const SSceneHelperDrawSet& inScene) override;

    bool Enabled = true;
    bool DrawShapes = false, DrawVelocity = false, DrawAim = false, DrawTarget = true, DrawWeapon = false;
    bool DrawPaths = true;
    u32 PathPointStep = 4; // with 4, only every fourth point of a path is drawn

private:
    void DrawBody(const CSceneMgrBody& manager, const SBody& body, const SSceneHelperDrawSet& set);
    void DrawGraph(const CSceneMgrBody& manager, const SSceneHelperDrawSet& set) const;

    CSceneSurfaceDrawer m_Surfaces;
};
