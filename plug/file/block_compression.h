#pragma once

#include "plug/file/file_img.h"

// Makes the target a copy of a Bgra picture in blocks of 4 x 4 pixels: BC1, BC2, BC3, or BC5 of green and red, which
// is how normal maps are kept. False for other formats and for pictures without the colours it needs.
// Effort 0 takes thirty times as long for about one decibel more.
bool CompressToBlocks(const CPlugFileImg& source, EPlugImgFormat format, CPlugFileImg& target, u32 effort = 1);
