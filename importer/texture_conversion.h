#pragma once

#include "core/text/text.h"
#include "plug/file/file_img.h"

#include <optional>

// The kinds of pictures that artists may provide. If the texture of an item comes in several, the first of these is
// used.
inline constexpr const char* kPictureEndings[] = { ".dds", ".tga" };

inline constexpr u32 kAnyTextureSize = 0xFFFFFFFF;

struct STextureConversion {
    EPlugImgFormat Format;
    u32 MaxSize = kAnyTextureSize;
    bool MovesBlueToAlpha = false; // red and green stay
};

// Reads a whole file. Returns nothing if it cannot be opened. If it changes meanwhile, or is a .dds file that is cut
// off, tells the artist and returns nothing.
std::optional<std::vector<u8>> ReadCompleteFile(const CSystemFid& file);

// Returns the size and the format of a picture. If the game cannot show it, tells the artist and returns nothing.
std::optional<SPlugImgLayout> CheckPicture(CSystemFid& file, CClassicBuffer& content);

// Makes the texture file that items use from the one that an artist provides. A .dds file is taken as it is.
SResult ConvertTextureToDds(CSystemFid& source, CSystemFid& target, const STextureConversion& wanted);
