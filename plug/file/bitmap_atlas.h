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

    s32 FindSpriteIndex(CMwId id) const; // -1 if no sprite has that name
    u32 PickCell(CMwId group) const;     // the index of a random sprite of the group, or 0 if the group has none
    static GmRect GetSpriteUVRect(const SSprite& sprite, GmVec2 imageSize);

    std::vector<SSprite> Sprites;
};

// Gives the bitmap a new image that contains the pictures of all files, and an atlas with a sprite for each. The
// sprites are in the order of the files and have their names, without the endings. Returns false, and changes nothing,
// if a file cannot be read as a picture, or if the pictures do not fit.
bool BuildBitmapAtlasFromFiles(CPlugBitmap& bitmap, std::span<CSystemFid* const> files);
