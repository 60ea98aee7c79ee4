/*
 * Turns a position in the animation into a pixel request on the target bitmap. A plain copy is
 * requested again only if the source or the picture's corner changes, while a blend is requested
 * on each call, since its weights follow u.
 */
#include "function/shader_layer_uv.h"
#include "plug/file/bitmap.h"
#include "plug/file/file_img.h"
#include "plug/file/pixel_request.h"

// Shows one of the small pictures that lie side by side in m_CopySource: `target` gets a request to copy the pixels of
// this picture. If the picture's size is no power of two, or if the pictures blend into each other, the request is to
// blend two pictures instead.
void CFuncShaderLayerUV::RequestSubTexture(float u, CPlugBitmap& target) const
{
    const CPlugFileImg* const image = m_CopySource ? m_CopySource->Image.Get() : nullptr;
    // A bitmap cannot be the target of a copy of itself.
    if (!image || &target == m_CopySource.Get()) return;
    const SPlugImgLayout& source = image->Layout();
    const u32 perLine = GetNbSubTexturePerLine(), width = source.Width / perLine,
              height = source.Height / GetLineCount();
    // Happens if there are more pictures along a side than pixels.
    if (width == 0 || height == 0) return;
    const auto rectOf = [&](u32 picture) {
        // With 4 pictures of 64 by 64 per line, picture 5 starts at x = 64, y = 64.
        const u32 x = picture % perLine * width, y = picture / perLine * height;
        return SPlugPixelRequest::SRect{ x, y, x + width, y + height };
    };
    const bool wantsMips = GetBit(4, 0), isBlended = GetBit(4, 1), isSmooth = GetBit(4, 2);
    const u32 picture = GetSubTexture(u), drawnWidth = std::bit_ceil(width), drawnHeight = std::bit_ceil(height);

    if (!isBlended && width == drawnWidth && height == drawnHeight) {
        target.InitAsCopyTarget(width, height, wantsMips, *m_CopySource);
        if (target.GetPixelUpdate() != CPlugBitmap::kCopied) target.SetPixelUpdate(CPlugBitmap::kCopied);
        SPlugPixelRequest& request = *target.GetPixelRequest();
        const SPlugPixelRequest::SRect rect = rectOf(picture);
        const bool isThere = request.Source == m_CopySource && !request.Rects.empty() &&
                             request.Rects[0].X0 == rect.X0 && request.Rects[0].Y0 == rect.Y0;
        if (isThere) return;
        request.Source = m_CopySource;
        request.Rects = { rect };
        request.IsWanted = true;
        return;
    }

    const bool hasMips = wantsMips && source.MipCount > 1, hasAlpha = source.NbComp == 4;
    const SPlugImgLayout present = target.Image ? target.Image->Layout() : SPlugImgLayout();
    // The target is set up anew only if its kind, size, components or mipmaps do not fit.
    if (target.GetPixelUpdate() != CPlugBitmap::kBlended || present.Width != drawnWidth ||
        present.Height != drawnHeight || present.NbComp != (hasAlpha ? 4u : 3u) ||
        target.Flags.WantMipMapping != hasMips) {
        target.InitAsRenderTarget(drawnWidth, drawnHeight, hasAlpha, false, CPlugBitmap::kBlended);
        target.SetWantMipMapping(hasMips);
        target.WantedColorDepth = CPlugBitmap::kColor32b;
    }
    // The way from this picture to the next, from 0 to 1. With 4 pictures and u = 0.3, picture is
    // 1 and passed about 0.2, so A weighs 0.8, or about 0.9 if smooth.
    const float passed = u * float(GetNbSubTexture()) * 0.99999f - float(picture);
    SPlugPixelRequest& request = *target.GetPixelRequest();
    request.Source = m_CopySource;
    request.BlendRectA = rectOf(picture);
    // The last picture blends into the first.
    request.BlendRectB = rectOf((picture + 1) % GetNbSubTexture());
    request.WeightOfA = isSmooth ? 0.5f + std::cos(passed * kPi) * 0.5f : 1 - passed;
    request.IsWanted = true;
}
