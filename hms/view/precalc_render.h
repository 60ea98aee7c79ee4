#pragma once

#include "core/gm/gm_frustum.h"
#include "core/id.h"
#include "plug/file/bitmap.h"

// A picture of a zone with its depths, and the view that it was taken with. A camera that shows it uses this view.
class CHmsPrecalcRender : public CMwNod {
    MW_CLASS(CHmsPrecalcRender, CMwNod)

    enum EBitmapDepth : u32 { Linear, ZBuffer };

    CHmsPrecalcRender() { Frustum.SetPerspectiveFovY(70, 1, 0.5f, 500); }
    void OnArchiveRead() override { SetBitmaps(BitmapRGB, BitmapDepth); }

    // The view takes the aspect ratio of the bitmaps.
    void SetBitmaps(CMwNodRef<CPlugBitmap> rgb, CMwNodRef<CPlugBitmap> depth);

    CMwNodRef<CPlugBitmap> BitmapRGB, BitmapDepth;
    EBitmapDepth BitmapDepthMode = Linear;
    CMwId TreeIdDepthGen;
    bool IsTreeDepthGenFound = false; // set by the renderer
    float ZoomFactor = 1, ScrollPosX = 0, ScrollPosY = 0;
    GmIso4 Location;
    GmFrustum Frustum;

private:
    CFastString GetTreeIdText() const { return TreeIdDepthGen.GetText(); }
    void SetTreeIdText(const CFastString& text) { TreeIdDepthGen.SetText(text); }
    void ArchivePicture(CClassicArchive& archive, u32 chunk);
};
template <>
inline constexpr SMwEnum EnumOf<CHmsPrecalcRender::EBitmapDepth> = { "EBitmapDepth", { "Linear", "ZBuffer" } };
