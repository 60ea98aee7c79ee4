#pragma once

#include "core/text/text.h"
#include "plug/file/file_img.h"

inline constexpr u32 kAnyTextureSize = 0xFFFFFFFF;

struct STextureConversion {
    EPlugImgFormat Format;
    u32 MaxSize = kAnyTextureSize;
    bool IsSwizzled = false; // keeps red and green, and moves blue to alpha
};

// Tells of a .dds or .tga file that the game cannot show.
void CheckPicture(CSystemFid& file);

// Makes the texture file that items use from the one that an artist provides. A .dds file is taken as it is.
bool ConvertTextureToDds(CSystemFid& source, CSystemFid& target, const STextureConversion& wanted,
                         CFastStringInt* message);
