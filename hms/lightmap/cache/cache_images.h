#pragma once

#include "plug/file/file_img.h"

struct SHmsLightMapMapping;

// How light maps are converted for a small cache, and back.

inline constexpr u32 kSmallLightMapSize = 1024;
// the image of sprites is this many times wider and higher than their atlas
inline constexpr u32 kSpriteAtlasesPerSide = 3;

CMwNodRef<CPlugFileImg> CopyAsBgra(const CPlugFileImg& image); // null if `image` has no pixels or cannot be read

// Returns a square Bgra copy, or null if `image` has no pixels or cannot be read.
CMwNodRef<CPlugFileImg> CopyAsSquareBgra(const CPlugFileImg& image, u32 size);

// Brightens each block of a Bgra image to the full range, so that a lossy codec spares the dark ones. `mapping` keeps
// the former brightest channel of each block.
void NormaliseBlocks(CPlugFileImg& image, SHmsLightMapMapping& mapping);
void DenormaliseBlocks(CPlugFileImg& image, const SHmsLightMapMapping& mapping);

// `targets` hold one image for each of three directions. Returns an image whose red, green and blue tell how bright
// these images are, compared with `reference`. If a target is missing or too small, it is left out, and so are those
// after it. Returns null if `reference` cannot be read.
CMwNodRef<CPlugFileImg> MakeBumpRatios(std::span<const CMwNodRef<CPlugBitmap>> targets, const CPlugFileImg& reference);

// The mean light of sprites, as sRGB bytes. Before it was converted, it was divided by its brightest value, `Scale`.
// PackMeanSpriteLight finds the mean light in the first third of the rows and of the columns of an image of reals.
struct SHmsPackedMeanSpriteLight {
    CMwNodRef<CPlugFileImg> Image; // null if PackMeanSpriteLight was given no image of reals
    float Scale = 0;
};
SHmsPackedMeanSpriteLight PackMeanSpriteLight(const CPlugFileImg& image);
// returns null when the image would be too large
CMwNodRef<CPlugFileImg> UnpackMeanSpriteLight(const SHmsPackedMeanSpriteLight& packed);

bool ShowImage(CPlugBitmap& bitmap, CMwNodRef<CPlugFileImg> image); // returns false and does nothing if `image` is null
