#pragma once

#include "core/nod_link.h"
#include "game/menus/drovalink3d_style.h"

// Adds the models for the boxes of a style to a scene. The destructor releases them.
class CMenuBoxModels {
public:
    CMenuBoxModels(CScene3d& scene, const CMwNodRef<CGameDrovalink3dStyle>& style);
    CMenuBoxModels(const CMenuBoxModels&) = delete;
    ~CMenuBoxModels();

    // Makes `handle` hold an object for this scene and this style. Creates a new one only if the present one has
    // another scene or style. Without a style, `handle` becomes null.
    static void Ensure(std::shared_ptr<CMenuBoxModels>& handle, CScene3d& scene,
                       const CMwNodRef<CGameDrovalink3dStyle>& style);

    s32 FindBoxStyle(CMwId name) const; // -1: none
    // Adds a box to the scene. `boxStyle` comes from FindBoxStyle. Returns the number of the box in the scene, or
    // kNoPlace if there is no model for it.
    u32 AddBox(s32 boxStyle) const;
    const CMwNodRef<CGameDrovalink3dStyle> Style;

private:
    const CMwNodLink<CScene3d> m_Scene;
    std::vector<CMwNodRef<CPlugSolid2Model>> m_Models; // the model of each box; null if the box has none
};

// Sets the lights of a scene, and the colours of its fog and its clouds. The mood's sky is left out.
void ApplyMood(const CGameDrovalink3dMood& mood, CScene3d& scene);
GmMat3 GetLightOrientation(float theta, float phi); // angles in degrees; with theta 0, the light shines straight down
