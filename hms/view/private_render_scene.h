#pragma once

#include "hms/view/camera.h"
#include "hms/zone.h"

// A zone apart from all scenes, with a camera whose picture goes into a bitmap. Whoever keeps the bitmap longer finds
// its producer without a camera.
struct SHmsPrivateRenderScene {
    SHmsPrivateRenderScene();

    CHmsZone Zone;
    CHmsCamera Camera;
    CMwNodRef<CPlugBitmap> Bitmap;
};
