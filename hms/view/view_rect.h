#pragma once

#include "core/gm/gm_2d.h"

// The whole screen. In this rectangle, x grows to the left and y upwards. In pixels, x grows to the right and y
// downwards.
inline constexpr GmRect kWholeScreen{ -1, -1, 1, 1 };

// Two whole numbers, such as a size in pixels or the place of a tile among others.
struct SHmsNat2 {
    u32 x = 0, y = 0;

    u64 GetArea() const { return u64(x) * y; }
    bool operator==(const SHmsNat2&) const = default;
};

struct SHmsPixelRect {
    u32 Left = 0, Top = 0, Width = 0, Height = 0;

    bool operator==(const SHmsPixelRect&) const = default;
};

// The part of the screen and of the depth buffer that a view is drawn into.
struct SHmsViewRect {
    void SetRect(const GmRect& rect);
    // `part` is relative to the present rectangle, which reaches from -1 to 1.
    void SetScissor(const GmRect& part) { SetRect(GmRect(part).Map(ScaleOffset)); }

    SHmsPixelRect ToPixels(SHmsNat2 size, bool flipY = false) const; // rounds the corner down, and the size up
    SHmsPixelRect ToCoveringPixels(SHmsNat2 size) const;             // rounds each edge outwards

    GmRect Rect = kWholeScreen;
    GmScaleOffset2 ScaleOffset, InvScaleOffset; // maps -1 to 1 onto the rectangle, and back
    float DepthEnd = 1;
};

// Returns the way from the middle of a pixel to the middle of one cell of a grid over it, in pixels.
GmVec2 SubSampleOffset(SHmsNat2 cell, SHmsNat2 grid);
GmVec2 SubSampleOffsetRotated(SHmsNat2 cell, SHmsNat2 grid); // for a turned grid: no two cells share a row or column
