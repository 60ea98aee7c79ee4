#include "plug/file/bitmap_render.h"

// clang-format off
MW_CLASS_TABLE(CPlugBitmapRenderCamera) = {
    .ClassId = 0x09089000,
    .Factory = MwNew<CPlugBitmapRenderCamera>,
    .Members = {NODE(Camera, CHmsCamera)},
};
// clang-format on
