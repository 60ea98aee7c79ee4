#pragma once

#include "core/text/text.h"
#include "plug/file/file_img.h"

#include <optional>

// The pictures that artists may provide, the best first.
inline constexpr const char* kPictureEndings[] = { ".dds", ".tga" };

inline constexpr u32 kAnyTextureSize = 0xFFFFFFFF;

struct STextureConversion {
    EPlugImgFormat Format;
    u32 MaxSize = kAnyTextureSize;
    bool IsSwizzled = false; // keeps red and green, and moves blue to alpha
};

// Reads a whole file. Returns nothing, with a note, while another program is saving the file, or if that has ended too
// early.
std::optional<std::vector<u8>> ReadSavedFile(const CSystemFid& file);

// Reads what a picture's file holds. Returns nothing, with a note, if the game cannot show it.
std::optional<SPlugImgLayout> CheckPicture(CSystemFid& file, CClassicBuffer& content);

// Makes the texture file that items use from the one that an artist provides. A .dds file is taken as it is.
bool ConvertTextureToDds(CSystemFid& source, CSystemFid& target, const STextureConversion& wanted,
                         CFastStringInt* message);
