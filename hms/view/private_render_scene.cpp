/*
 * Puts the camera into the zone and sets up a bitmap of 512 x 512 pixels that is rendered from
 * this camera.
 */
#include "hms/view/private_render_scene.h"

#include "plug/file/bitmap.h"
#include "plug/file/bitmap_render.h"

SHmsPrivateRenderScene::SHmsPrivateRenderScene() : Bitmap(new CPlugBitmap)
{
    constexpr u32 kSize = 512;
    Camera.PlaceInZone(&Zone, {});
    CPlugBitmapRenderCamera* const render = new CPlugBitmapRenderCamera;
    render->Camera = &Camera;
    render->RendererFlags = 1 << 3 | 1 << 4;
    render->RendererFlags2 = 1 << 9;
    Bitmap->Render = render;
    Bitmap->SetUsage(CPlugBitmap::kRender);
    Bitmap->SetImage(new CPlugFileImg);
    // Passes no pixels, only their format and the size.
    Bitmap->Image->SetPixels({ .Format = EPlugImgFormat::Bgra, .NbComp = 4, .Width = kSize, .Height = kSize }, {});
}
