#pragma once

#include "core/gm/gm_2d.h"
#include "core/id.h"
#include "plug/plug.h"

// Names the pictures that share a bitmap.
class CPlugBitmapAtlas : public CPlug {
    MW_CLASS(CPlugBitmapAtlas, CPlug)

    struct SSprite {
        CMwId Id, GroupId;
        u32 X = 0, Y = 0, Width = 0, Height = 0; // in texels
        GmVec2 Pivot{ 0.5f, 0.5f };
        u32 Flags = 0;
    };

    s32 FindSpriteIndex(CMwId id) const; // -1 when there is none of that name
    u32 PickCell(CMwId group) const;     // one of its sprites, by chance; 0 when it has none
    static GmRect GetSpriteUVRect(const SSprite& sprite, GmVec2 imageSize);

    std::vector<SSprite> Sprites;
};

// Gives the bitmap a new image that holds those of the files, and an atlas with a sprite for each, in their order and
// named like the files. False, and no change, when one is no picture or they do not fit.
bool BuildBitmapAtlasFromFiles(CPlugBitmap& bitmap, std::span<CSystemFid* const> files);
