#pragma once

#include "core/nod_link.h"
#include "game/menus/drovalink3d_style.h"

// A style as one scene shows it: its models stand ready there.
class CMenuSceneStyle {
public:
    CMenuSceneStyle(CScene3d& scene, const CMwNodRef<CGameDrovalink3dStyle>& style);
    CMenuSceneStyle(const CMenuSceneStyle&) = delete;
    ~CMenuSceneStyle();

    // Keeps the one that was made from this style; none without a style.
    static void Ensure(std::shared_ptr<CMenuSceneStyle>& handle, CScene3d& scene,
                       const CMwNodRef<CGameDrovalink3dStyle>& style);

    s32 FindBox(CMwId name) const; // -1: none
    u32 AddBox(s32 box) const;     // to the scene; kNoPlace when it has no model
    const CMwNodRef<CGameDrovalink3dStyle> Style;

private:
    const CMwNodLink<CScene3d> m_Scene;
    std::vector<CMwNodRef<CPlugSolid2Model>> m_Models; // one for each box, or null
};

// The lights of a scene, and its fog. Clouds and sky are the renderer's.
void ApplyMood(const CGameDrovalink3dMood& mood, CScene3d& scene);
GmMat3 GetLightOrientation(float theta, float phi); // in degrees; theta 0 shines straight down
