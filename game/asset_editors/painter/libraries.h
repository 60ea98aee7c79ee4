#pragma once

#include "core/nod.h"
#include "core/text/text.h"

class CGameCtnArticle;
class CSystemFid;
class CSystemFids;

// An image that the player can choose: a sticker, a stencil, a layer or a mask.
struct SPaintItem {
    CFastStringInt Name;
    CMwNodRef<CPlugBitmap> Icon;
    CMwNodRef<CSystemFid> File; // null for a mask that covers all
};

struct SPaintLibrary {
    static constexpr s32 kNone = -1;

    const SPaintItem* GetSelected() const { return Selected == kNone ? nullptr : &Items[size_t(Selected)]; }

    std::vector<SPaintItem> Items; // sorted by name, ignoring case, but the mask that covers all comes first
    s32 Selected = kNone;
};

// Loads the items of a folder. Each item is a subfolder with an icon and an image called `imageName`. Subfolders that
// lack the icon or the image are left out. The items of the user and of the game are sorted together.
SPaintLibrary LoadPaintLibrary(const CFastStringInt& folder, std::u16string_view imageName, u32 imageClassId);

// Returns the folder of the images that fit only this vehicle, relative to the painter's folders.
CFastStringInt PainterGetSkinsVehicleFolder(const CGameCtnArticle& article);
// Returns a picture of how light falls on the vehicle, or null.
CSystemFid* PainterFindPreLightLayer(const CGameCtnArticle& article);
