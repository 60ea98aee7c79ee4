#pragma once

#include "plug/file/file_img.h"

enum class EImageCodec : u32 { Jpeg, WebP, JpegXr, Png };

// The program reads JPEG and PNG, but has no other codecs for the formats of EImageCodec. Code that has one sets its
// functions here. Both functions use Bgra pictures.
struct SImageCodecHooks {
    std::vector<u8> (*Encode)(const CPlugFileImg& image, u32 quality) = nullptr; // `quality` is in percent
    CMwNodRef<CPlugFileImg> (*Decode)(std::span<const u8> bytes) = nullptr;

    static SImageCodecHooks& Of(EImageCodec codec);
};

// EncodeImage returns no bytes, and DecodeImage no image, if the codec is missing or fails.
std::vector<u8> EncodeImage(EImageCodec codec, const CPlugFileImg& image, u32 quality);
CMwNodRef<CPlugFileImg> DecodeImage(EImageCodec codec, std::span<const u8> bytes);
