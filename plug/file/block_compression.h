#pragma once

#include "plug/file/file_img.h"

#include <optional>

// Makes the target a copy of a Bgra picture in blocks of 4 x 4 pixels: BC1, BC2, BC3, or BC5 of green and red, which
// is how normal maps are kept. False for other formats and for pictures without the colours it needs.
// Effort 0 takes thirty times as long for about one decibel more.
bool CompressToBlocks(const CPlugFileImg& source, EPlugImgFormat format, CPlugFileImg& target, u32 effort = 1);

// Makes the target a Bgra copy of a picture, with all its levels. False for formats that are neither that nor blocks.
bool DecodeToBgra(const CPlugFileImg& source, CPlugFileImg& target);
bool DecodeLevelToBgra(const CPlugFileImg& source, u32 level, CPlugFileImg& target); // that one alone
// A pixel of the largest level, as 0xAARRGGBB. None for other formats, nor without pixels.
std::optional<u32> DecodePixel(const CPlugFileImg& source, u32 x, u32 y);
