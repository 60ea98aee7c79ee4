#pragma once

#include "plug/file/file_img.h"

// Arithmetic over images of light. Most functions need images that have four reals or half reals for each texel.

// Returns true for images in system memory that have four reals or half reals for each texel.
bool HoldsReals(const CPlugFileImg& image);
float HalfToReal(u16 half);

using SRealTexel = std::array<float, 4>; // red, green, blue, alpha
SRealTexel GetRealTexel(const CPlugFileImg& image, u32 x, u32 y);

void AddScaled(CPlugFileImg& sum, const CPlugFileImg& image, float weight); // `weight` does not apply to alpha
void ScaleImage(CPlugFileImg& image, float factor);                         // leaves alpha as it is

struct SHmsBounceWeights {
    float BounceScale = 1, SumScale = 1;
};
// Adds one more bounce of light: `sum` becomes (sum + BounceScale * image) * SumScale. Where the alpha of `sum` is 0,
// the alpha of `image` takes its place. Returns the largest alpha of `image`.
float AddBounce(CPlugFileImg& sum, const CPlugFileImg& image, SHmsBounceWeights weights);

// Converts light without an upper bound into the bytes in which light maps are stored.
struct SHmsToneMapping {
    u8 Map(float light) const;

    u32 Mode = 0; // 3: light up to MaxHDR is scaled evenly; otherwise bright light is compressed more
    bool IsSrgb = false;
    float MaxHDR = 1;
};
CMwNodRef<CPlugFileImg> ToneMapToRgb8(const CPlugFileImg& image, const SHmsToneMapping& mapping);

// Returns the mean light of several pictures of one size, or null if one of them cannot be read or has another size.
CMwNodRef<CPlugFileImg> AverageColors(std::span<const CMwNodRef<CPlugFileImg>> images);
