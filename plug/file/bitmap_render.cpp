/*
 * Registers the camera and solid render descriptions with their editable members, and collects the
 * solids to draw.
 */
#include "plug/file/bitmap_render.h"

#include "plug/geometry/solid.h"

// clang-format off
MW_CLASS_TABLE(CPlugBitmapRenderCamera) = {
    .ClassId = 0x09089000,
    .Factory = MwNew<CPlugBitmapRenderCamera>,
    .Members = {NODE(Camera, CHmsCamera)},
};

MW_CLASS_TABLE(CPlugBitmapRenderSolid) = {
    .ClassId = 0x0910D000,
    .Factory = MwNew<CPlugBitmapRenderSolid>,
    .Members = {
        FIELD(TriggerBitmap),
        FIELD(TriggerShader),
        FIELD(TriggerSolid),
        NODE(Bitmap, CPlugBitmap),
        NODE(Shader, CPlugShader),
    },
};
// clang-format on

void CPlugBitmapRenderSolid::AddSolid(CPlugSolid& solid, const GmIso4& location)
{
    // Keeps a reference to the solid but a copy of the location, so later changes to the caller's
    // matrix have no effect.
    Solids.push_back({ &solid, location });
}
