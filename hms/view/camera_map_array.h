#pragma once

#include "core/gm/gm_frustum.h"
#include "core/nod.h"

// A picture, with the place and the lens of the camera that took it. Cut scenes give such pictures to the renderer.
struct SHmsCameraMap {
    GmIso4 Location;
    GmFrustum Frustum;
    CMwNodRef<CPlugBitmap> Bitmap;
    const void* Owner = nullptr;  // identifies the object that added the view
    CMwNodRef<CMwNod> RenderData; // belongs to the renderer
};

// The camera maps of a scene, for its renderer.
class CHmsCameraMapArray : public CMwNod {
public:
    // Adds a picture. `fovY` is the vertical field of view of its camera, in degrees. The horizontal one follows from
    // the width and height of the bitmap.
    SHmsCameraMap& AddMap(const GmIso4& location, float fovY, float zNear, float zFar, CPlugBitmap& bitmap,
                          const void* owner);

    std::vector<SHmsCameraMap> Maps;
};
