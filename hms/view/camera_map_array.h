#pragma once

#include "core/gm/gm_frustum.h"
#include "core/nod.h"

// A bitmap, and the view that it shows. Cut scenes add pictures with the camera that took them.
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
    // Adds a view with the shape of the bitmap. `fovY` is its vertical field of view in degrees.
    SHmsCameraMap& AddMap(const GmIso4& location, float fovY, float zNear, float zFar, CPlugBitmap& bitmap,
                          const void* owner);

    std::vector<SHmsCameraMap> Maps;
};
