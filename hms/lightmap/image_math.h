#pragma once

#include "plug/file/file_img.h"

// Arithmetic over the light that renderers hand back: images with four reals, or half reals, for each texel.

bool HoldsReals(const CPlugFileImg& image); // in system memory
float HalfToReal(u16 half);

using SRealTexel = std::array<float, 4>; // red, green, blue, alpha
SRealTexel GetRealTexel(const CPlugFileImg& image, u32 x, u32 y);

void AddScaled(CPlugFileImg& sum, const CPlugFileImg& image, float weight); // but alpha, which is added as it is
void ScaleImage(CPlugFileImg& image, float factor);                         // alpha stays

// One bounce more: the sum becomes (sum + Scale * image) * Weight. An alpha of 0 is taken over. Answers the image's
// largest alpha.
struct SHmsBounceWeights {
    float Scale = 1, Weight = 1;
};
float AccumulateBounce(CPlugFileImg& sum, const CPlugFileImg& image, SHmsBounceWeights weights);

// From light without bounds to the bytes that light maps are kept in.
struct SHmsToneMapping {
    u8 Map(float light) const;

    u32 Mode = 0; // 3: cut off at MaxHDR; others approach it
    bool IsSrgb = false;
    float MaxHDR = 1;
};
CMwNodRef<CPlugFileImg> ToneMapToRgb8(const CPlugFileImg& image, const SHmsToneMapping& mapping);

// The mean light of several pictures of one size. Null when one of them cannot be read or has another size.
CMwNodRef<CPlugFileImg> AverageColors(std::span<const CMwNodRef<CPlugFileImg>> images);
