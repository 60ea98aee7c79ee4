/*
 * Describes the members and file format of a precalculated picture, and fits its view to the
 * bitmaps. After loading, OnArchiveRead() passes the bitmaps through SetBitmaps(), so their aspect
 * ratio replaces the stored one.
 */
#include "hms/view/precalc_render.h"

#include "core/archive_fields.h"

// clang-format off
MW_CLASS_TABLE(CHmsPrecalcRender) = {
    .ClassId = 0x06011000,
    .Factory = MwNew<CHmsPrecalcRender>,
    .Members = {
        NODE(BitmapRGB, CPlugBitmap),
        NODE(BitmapDepth, CPlugBitmap),
        FIELD(BitmapDepthMode),
        VALUE(CFastString, TreeIdDepthGen, GET(GetTreeIdText), SET(SetTreeIdText)),
        FIELD(IsTreeDepthGenFound, .Access = kRead),
        FIELD(ZoomFactor),
        FIELD(ScrollPosX, .Min = -1, .Max = 1),
        FIELD(ScrollPosY, .Min = -1, .Max = 1),
    },
    .Chunks = {
        {0x000, kReadOnly, [](Self& render, CClassicArchive& archive) { render.ArchivePicture(archive, 0); }},
        {0x001, kReadOnly, [](Self& render, CClassicArchive& archive) { render.ArchivePicture(archive, 1); }},
        {0x002, kSaved, [](Self& render, CClassicArchive& archive) { render.ArchivePicture(archive, 2); }},
    },
};
// clang-format on

void CHmsPrecalcRender::ArchivePicture(CClassicArchive& archive, u32 chunk)
{
    // Each newer chunk holds the fields of the one before and adds its own at the end, so the
    // order here is the order in the file.
    DoFields(archive, BitmapRGB, BitmapDepth, Location, Frustum);
    if (chunk >= 1) DoFields(archive, BitmapDepthMode);
    if (chunk >= 2) DoFields(archive, TreeIdDepthGen);
}

// The parameters must stay copies, since OnArchiveRead() passes the members themselves.
void CHmsPrecalcRender::SetBitmaps(CMwNodRef<CPlugBitmap> rgb, CMwNodRef<CPlugBitmap> depth)
{
    BitmapRGB = std::move(rgb);
    BitmapDepth = std::move(depth);
    // The depths only decide if there is no colour bitmap. Without an image the view stays as it
    // is.
    const CPlugBitmap* bitmap = (BitmapRGB ? BitmapRGB : BitmapDepth).Get();
    if (!bitmap || !bitmap->Image) return;
    const SPlugImgLayout& layout = bitmap->Image->Layout();
    if (layout.Height != 0) Frustum.SetAspectFromY(float(layout.Width) / float(layout.Height));
}
