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
    static GmRect GetSpriteUVRect(const SSprite& sprite, GmVec2 imageSize);

    std::vector<SSprite> Sprites;
};
