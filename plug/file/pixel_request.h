#pragma once

#include "core/nod_link.h"
#include "plug/file/bitmap.h"

// The pixels that a bitmap asks to get next. The bitmap's EPixelUpdate tells which fields count.
struct SPlugPixelRequest {
    struct SRect {
        u32 X0 = 0, Y0 = 0, X1 = 0, Y1 = 0; // in texels; the column X1 and the row Y1 lie outside
    };

    bool IsWanted = false; // cleared by the code that serves the request

    CMwNodRef<CPlugBitmap> Source; // the bitmap to copy or blend from
    std::vector<SRect> Rects;      // the parts that are copied from Source, or that Write fills

    SRect BlendRectA, BlendRectB; // the two parts of Source to blend
    float WeightOfA = 1;

    CMwNodLink<CMwNod> Owner;
    void (*Write)(CMwNod& owner, CPlugBitmap& bitmap, const SRect& rect) = nullptr;
};
