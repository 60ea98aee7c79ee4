#pragma once

#include "plug/file/file_img.h"

enum class EImageCodec : u32 { Jpeg, WebP, JpegXr, Png };

// The program brings no such codec along: whoever has one plugs it in here. Pictures are in Bgra both ways.
struct SImageCodecHooks {
    std::vector<u8> (*Encode)(const CPlugFileImg& image, u32 quality) = nullptr; // in percent
    CMwNodRef<CPlugFileImg> (*Decode)(std::span<const u8> bytes) = nullptr;

    static SImageCodecHooks& Of(EImageCodec codec);
};

// No bytes and no image when the codec is missing or fails.
std::vector<u8> EncodeImage(EImageCodec codec, const CPlugFileImg& image, u32 quality);
CMwNodRef<CPlugFileImg> DecodeImage(EImageCodec codec, std::span<const u8> bytes);
