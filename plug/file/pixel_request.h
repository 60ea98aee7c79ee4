#pragma once

#include "core/nod_link.h"
#include "plug/file/bitmap.h"

// The pixels that a bitmap asks to get next. Its kind of update tells which fields count.
struct SPlugPixelRequest {
    struct SRect {
        u32 X0 = 0, Y0 = 0, X1 = 0, Y1 = 0; // in texels
    };

    bool IsWanted = false; // cleared by the code that serves the request

    CMwNodRef<CPlugBitmap> Source; // to copy or blend from
    std::vector<SRect> Rects;      // to be copied, or written by the owner

    SRect A, B; // to be blended
    float WeightOfA = 1;

    CMwNodLink<CMwNod> Owner;
    void (*Write)(CMwNod& owner, CPlugBitmap& bitmap, const SRect& rect) = nullptr;
};
