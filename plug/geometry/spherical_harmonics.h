#pragma once

#include "core/buffer.h"
#include "core/gm/gm.h"
#include "plug/plug.h"

#include <array>

// The light that comes from each direction: a function on the sphere for each of red, green and blue. In each band l
// the coefficients run from m = -l to l.
class CPlugSphericalHarmonics : public CPlug {
    MW_CLASS(CPlugSphericalHarmonics, CPlug)

    void SetBandCount(u32 count); // also sets all coefficients to 0
    std::span<const float> GetChannel(u32 channel) const;

    u32 BandCount = 0;
    CFastBuffer<float> Coefs; // one channel after the other
};

inline constexpr u32 kShMaxBandCount = 6;
using SShBasis = std::array<float, kShMaxBandCount * kShMaxBandCount>;

// Returns the value of each function of the basis in a direction of length 1. The values of further bands are 0.
SShBasis ShEvalBasis(u32 bandCount, const GmVec3& direction);
u32 ShBandOfIndex(u32 index);
// Returns the factor for the coefficient at `index` that turns incoming light into the light which a matt surface
// reflects.
float ShCosineLobeFactor(u32 index);

// Ways to lower the higher bands, which would otherwise make rings around strong lights.
enum EShWindow : u32 { kShNoWindow, kShLanczos, kShHann };
float ShWindow(u32 kind, u32 band, u32 bandCount, float sharpness = 1);
