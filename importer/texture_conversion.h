#pragma once

#include "core/text/text.h"
#include "plug/file/file_img.h"

#include <optional>

// What artists may give, the best first.
inline constexpr const char* kPictureEndings[] = { ".dds", ".tga" };

inline constexpr u32 kAnyTextureSize = 0xFFFFFFFF;

struct STextureConversion {
    EPlugImgFormat Format;
    u32 MaxSize = kAnyTextureSize;
    bool IsSwizzled = false; // keeps red and green, and moves blue to alpha
};

// A whole file. Nothing, and a note, while another program is saving it, or where that has ended too early.
std::optional<std::vector<u8>> ReadSavedFile(const CSystemFid& file);

// What a picture's file holds. One that the game cannot show is told of, and gives nothing.
std::optional<SPlugImgLayout> CheckPicture(CSystemFid& file, CClassicBuffer& content);

// Makes the texture file that items use from the one that an artist provides. A .dds file is taken as it is.
bool ConvertTextureToDds(CSystemFid& source, CSystemFid& target, const STextureConversion& wanted,
                         CFastStringInt* message);
