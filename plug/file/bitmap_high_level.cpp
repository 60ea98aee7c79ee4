/*
 * Makes a fresh CPlugBitmap on each call, so no two calls share one.
 */
#include "plug/file/bitmap_high_level.h"

#include "plug/file/bitmap.h"

MW_CLASS_TABLE(CPlugBitmapHighLevel) = {
    .ClassId = 0x09008000,
    .Factory = MwNew<CPlugBitmapHighLevel>,
};

CMwNodRef<CMwNod> CPlugBitmapHighLevel::CreateWrappedNod() { return new CPlugBitmap; }
