#pragma once

#include "plug/file/file_img.h"

#include <optional>

// Makes `target` a copy of a Bgra picture in blocks of 4 x 4 pixels: BC1, BC2, BC3, or BC5 of green and red, which is
// how normal maps are kept. Returns false for other formats, and for pictures that lack the colours the format needs.
// With `effort` 0 it takes thirty times as long, and the quality rises by about one decibel.
bool CompressToBlocks(const CPlugFileImg& source, EPlugImgFormat format, CPlugFileImg& target, u32 effort = 1);

// Makes `target` a Bgra copy of `source`, with all its levels. Returns false for cubes and volumes, for images without
// pixels in memory, and for formats other than Bgra and blocks.
bool DecodeToBgra(const CPlugFileImg& source, CPlugFileImg& target);
bool DecodeLevelToBgra(const CPlugFileImg& source, u32 level, CPlugFileImg& target); // decodes only this level
// Returns a pixel of the largest level, as 0xAARRGGBB. Returns nothing for other formats, or if the image has no such
// pixel in memory.
std::optional<u32> DecodePixel(const CPlugFileImg& source, u32 x, u32 y);
