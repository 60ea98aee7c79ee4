#pragma once

#include "core/nod.h"

class CHmsLightMap;

// The functions of this file tell renderers how to draw the shadows of a map, of menus, and of single objects. A
// viewport that is passed as a pointer may be null.
struct SMapShadows {
    enum EMode : u32 { AsMapSays, Directional, Large }; // the kinds of shadows among which a title chooses
};
void SetupMapShadows(CHmsViewport& viewport, const CGameCtnChallenge& map, const CHmsLightMap* lightMap,
                     SMapShadows::EMode mode);
// Has the renderer draw the shadows of scenery again. To be called after scenery has come or gone, because these
// shadows are drawn only once.
void RenewSceneryShadows(const CHmsViewport* viewport);
void ConfigureMenuShadowGroups(CHmsViewport& viewport);
// `quality`: 0, 1 or 2, which is the best
void SetupItemShadows(const CHmsViewport* viewport, CSceneMobil& movingObject, u32 quality);
