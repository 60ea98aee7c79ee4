#pragma once

#include "hms/view/camera.h"
#include "hms/zone.h"

// A zone apart from all scenes, with a camera whose picture goes into a bitmap. If the bitmap is kept longer than this
// object, nothing draws into it any more.
struct SHmsPrivateRenderScene {
    SHmsPrivateRenderScene();

    CHmsZone Zone;
    CHmsCamera Camera;
    CMwNodRef<CPlugBitmap> Bitmap;
};
