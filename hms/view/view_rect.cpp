/*
 * Converts rectangles of the screen into pixels, and places samples within a pixel. SetRect()
 * keeps the two maps in step with Rect, so change Rect only through it.
 */
#include "hms/view/view_rect.h"

#include "core/gm/gm_real.h"

// Converts a length on the screen into pixels. The screen is 2 wide and 2 high; `side` is its width or height in
// pixels.
static u32 Pixels(float length, u32 side, float bias)
{
    // A bias of -0.5 rounds fractions down and 0.5 rounds them up: 2.3 becomes 2 or 3. Clamping
    // comes before the cast, as a negative number does not fit u32.
    return u32(ClampReal(std::nearbyint(length / 2 * float(side) + bias), 0, float(side)));
}

void SHmsViewRect::SetRect(const GmRect& rect)
{
    Rect = rect;
    InvScaleOffset = ScaleOffset.SetFromRect(rect);
    InvScaleOffset.Invert();
}

SHmsPixelRect SHmsViewRect::ToPixels(SHmsNat2 size, bool flipY) const
{
    // x grows to the left, so the left edge comes from XMax. With x from -0.5 to 0.5 on 800
    // pixels, Left is 200 and Width 400.
    const u32 left = Pixels(1 - Rect.XMax, size.x, -0.5f);
    const u32 top = Pixels(1 - (flipY ? -Rect.YMin : Rect.YMax), size.y, -0.5f);
    return { left, top, std::min(Pixels(Rect.GetSize().x, size.x, 0.5f), size.x - left),
             std::min(Pixels(Rect.GetSize().y, size.y, 0.5f), size.y - top) };
}

SHmsPixelRect SHmsViewRect::ToCoveringPixels(SHmsNat2 size) const
{
    SHmsPixelRect pixels = ToPixels(size);
    // Rounds the far edge instead of the size. From 0.9 to 2.1, ToPixels() gives 2 pixels, but
    // this gives 3.
    pixels.Width = std::max(Pixels(1 - Rect.XMin, size.x, 0.5f), pixels.Left) - pixels.Left;
    pixels.Height = std::max(Pixels(1 - Rect.YMin, size.y, 0.5f), pixels.Top) - pixels.Top;
    return pixels;
}

GmVec2 SubSampleOffset(SHmsNat2 cell, SHmsNat2 grid)
{
    // Two cells give -0.25 and 0.25.
    const auto offset = [](u32 index, u32 count) { return (float(index) - (float(count) - 1) / 2) / float(count); };
    return { offset(cell.x, grid.x), offset(cell.y, grid.y) };
}

GmVec2 SubSampleOffsetRotated(SHmsNat2 cell, SHmsNat2 grid)
{
    const auto [u, v] = SubSampleOffset(cell, grid);
    // In a grid of 2 x 2, cell (0, 0) moves from (-0.25, -0.25) to (-0.375, -0.125).
    return { u + v / float(grid.x), v - u / float(grid.x) };
}
