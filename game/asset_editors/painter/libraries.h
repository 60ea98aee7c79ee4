#pragma once

#include "core/nod.h"
#include "core/text/text.h"

class CGameCtnArticle;
class CSystemFid;
class CSystemFids;

// An image that the player can paint with.
struct SPaintItem {
    CFastStringInt Name;
    CMwNodRef<CPlugBitmap> Icon;
    CMwNodRef<CSystemFid> File; // null for a mask that covers all
};

struct SPaintLibrary {
    static constexpr s32 kNone = -1;

    const SPaintItem* GetSelected() const { return Selected == kNone ? nullptr : &Items[size_t(Selected)]; }

    std::vector<SPaintItem> Items; // by name, in any case
    s32 Selected = kNone;
};

// Each item is a folder with an image of that name and an icon; what lacks one of them is left out. The user's items
// stand among those of the game.
SPaintLibrary LoadPaintLibrary(const CFastStringInt& folder, std::u16string_view image, u32 classId);

// Where the images lie that fit only one vehicle.
CFastStringInt PainterGetSkinsVehicleFolder(const CGameCtnArticle& article);
CSystemFid* PainterFindPreLightLayer(const CGameCtnArticle& article); // what the light does to its texture, or null
