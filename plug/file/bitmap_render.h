#pragma once

#include "core/nod_link.h"
#include "plug/plug.h"

// Tells a renderer what to draw into a bitmap. Files hold none: whoever wants the picture makes it anew.
class CPlugBitmapRender : public CPlug {
public:
    enum EKind : u32 { Camera, Water, Hemisphere = 6, SurfaceMapped = 10, LightOcc, LightFromMap };

    explicit CPlugBitmapRender(EKind kind) : Kind(kind) {}

    const EKind Kind;
};

// What a camera sees.
class CPlugBitmapRenderCamera : public CPlugBitmapRender {
    MW_CLASS(CPlugBitmapRenderCamera, CPlugBitmapRender)

    CPlugBitmapRenderCamera() : CPlugBitmapRender(EKind::Camera) {}

    CMwNodLink<CHmsCamera> Camera;
    u32 Flags = 0, Flags2 = 0; // a renderer's
};
