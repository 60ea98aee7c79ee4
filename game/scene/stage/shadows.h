#pragma once

#include "core/nod.h"

class CHmsLightMap;

// How renderers are to draw the shadows of a map, of menus, and of single objects. Without a viewport nothing happens,
// but that objects receive shadows.
struct SMapShadows {
    enum EMode : u32 { AsMapSays, Directional, Large }; // titles choose one
};
void SetupMapShadows(CHmsViewport& viewport, const CGameCtnChallenge& map, const CHmsLightMap* lightMap,
                     SMapShadows::EMode mode);
void RenewSceneryShadows(const CHmsViewport* viewport); // which are drawn once, after scenery has come or gone
void ConfigureMenuShadowGroups(CHmsViewport& viewport);
void SetupItemShadows(const CHmsViewport* viewport, CSceneMobil& object, u32 quality); // 0 to 2
