#pragma once

#include "core/buffer.h"
#include "plug/plug.h"

// Bitmaps that are used together, such as the three directions of a light map.
class CPlugBitmapArray : public CPlug {
    MW_CLASS(CPlugBitmapArray, CPlug)

    CFastBuffer<CMwNodRef<CPlugBitmap>> Bitmaps;
};
