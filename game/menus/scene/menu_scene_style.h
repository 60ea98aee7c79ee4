#pragma once

#include "core/nod_link.h"
#include "game/menus/drovalink3d_style.h"

// A style that one scene uses. The models of its boxes are loaded there.
class CMenuSceneStyle {
public:
    CMenuSceneStyle(CScene3d& scene, const CMwNodRef<CGameDrovalink3dStyle>& style);
    CMenuSceneStyle(const CMenuSceneStyle&) = delete;
    ~CMenuSceneStyle();

    // Makes `handle` hold this style for this scene. Keeps the present object if it fits. Without a style, `handle`
    // becomes null.
    static void Ensure(std::shared_ptr<CMenuSceneStyle>& handle, CScene3d& scene,
                       const CMwNodRef<CGameDrovalink3dStyle>& style);

    s32 FindBox(CMwId name) const; // -1: none
    u32 AddBox(s32 box) const;     // adds a box that FindBox has found; returns kNoPlace if it has no model
    const CMwNodRef<CGameDrovalink3dStyle> Style;

private:
    const CMwNodLink<CScene3d> m_Scene;
    std::vector<CMwNodRef<CPlugSolid2Model>> m_Models; // one for each box, or null
};

// Sets the lights of a scene and the colour of its fog. Clouds and sky are up to the renderer.
void ApplyMood(const CGameDrovalink3dMood& mood, CScene3d& scene);
GmMat3 GetLightOrientation(float theta, float phi); // angles in degrees; with theta 0, the light shines straight down
