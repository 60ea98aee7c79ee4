#pragma once

#include "plug/file/file_img.h"

#include <optional>

// Makes `target` a copy of a Bgra picture in blocks of 4 x 4 pixels: BC1, BC2, BC3, or BC5 of green and red, which is
// how normal maps are kept. Returns false for other formats, for pictures with two components, and with BC5 also for
// grey ones. Except with BC5, a `speed` of 0 gives a better picture, by about one decibel, but takes thirty times as
// long as any other value.
bool CompressToBlocks(const CPlugFileImg& source, EPlugImgFormat format, CPlugFileImg& target, u32 speed = 1);

// Makes `target` a Bgra copy of `source`, with all its levels. Returns false for cubes and volumes, for images without
// pixels in memory, and for formats other than Bgra and blocks.
bool DecodeToBgra(const CPlugFileImg& source, CPlugFileImg& target);
bool DecodeLevelToBgra(const CPlugFileImg& source, u32 level, CPlugFileImg& target); // decodes only this level
// Returns a pixel of the largest level, as 0xAARRGGBB. Returns nothing if the image has no such pixel in memory, or is
// neither in Bgra nor in blocks.
std::optional<u32> DecodePixel(const CPlugFileImg& source, u32 x, u32 y);
