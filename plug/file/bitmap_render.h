#pragma once

#include "core/gm/gm.h"
#include "core/nod_link.h"
#include "plug/plug.h"

enum class EPlugTrigger : u32 { None, Once, EachFrame };
template <> inline constexpr SMwEnum EnumOf<EPlugTrigger> = { "", { "None", "Once", "EachFrame" } };

// Tells a renderer what to draw into a bitmap. The files of bitmaps do not contain this object: the code that wants the
// picture creates it anew.
class CPlugBitmapRender : public CPlug {
public:
    enum EKind : u32 { Camera, Water, Solid, Hemisphere = 6, SurfaceMapped = 10, LightOcc, LightFromMap };

    explicit CPlugBitmapRender(EKind kind) : Kind(kind) {}

    const EKind Kind;
    EPlugTrigger TriggerRender = EPlugTrigger::EachFrame, TriggerClearRGBA = EPlugTrigger::EachFrame;
    bool InvertY = false, UseZBuffer = true, OnePixBorder = false, WriteAlpha = true;
    u32 GutterTexelCount = 0;
    u32 ClearColor = 0;                  // 0xAARRGGBB
    u32 VisibleMask = 0, VisibleRef = 0; // objects are drawn if their VIdFlags within VisibleMask equal VisibleRef
};

// Tells a renderer to draw what a camera sees.
class CPlugBitmapRenderCamera : public CPlugBitmapRender {
    MW_CLASS(CPlugBitmapRenderCamera, CPlugBitmapRender)

    CPlugBitmapRenderCamera() : CPlugBitmapRender(EKind::Camera) {}

    CMwNodLink<CHmsCamera> Camera;
    u32 RendererFlags = 0, RendererFlags2 = 0;
};

// Tells a renderer to draw `Bitmap`, `Shader` (over the whole picture) and `Solids` (with their own shaders). Each of
// the three has a trigger, which says when to draw it: never, once or in each frame.
class CPlugBitmapRenderSolid : public CPlugBitmapRender {
    MW_CLASS(CPlugBitmapRenderSolid, CPlugBitmapRender)

    struct SSolid {
        CMwNodRef<CPlugSolid> Solid;
        GmIso4 Location;
    };

    CPlugBitmapRenderSolid() : CPlugBitmapRender(EKind::Solid) {}
    void AddSolid(CPlugSolid& solid, const GmIso4& location);

    EPlugTrigger TriggerBitmap = EPlugTrigger::None, TriggerShader = EPlugTrigger::None,
                 TriggerSolid = EPlugTrigger::None;
    CMwNodRef<CPlugBitmap> Bitmap;
    CMwNodRef<CPlugShader> Shader;
    std::vector<SSolid> Solids;
};
