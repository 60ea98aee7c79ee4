#pragma once

#include "plug/file/file_img.h"

struct SHmsLightMapMapping;

// What happens to light maps on their way into a small cache and back.

inline constexpr u32 kSmallLightMapSize = 1024;
inline constexpr u32 kSpriteOversampling = 3; // of their computed image along each side

CMwNodRef<CPlugFileImg> CopyAsBgra(const CPlugFileImg& image); // null when it has no pixels or cannot be read

// A square Bgra copy. Null for an image without pixels, or in a format that cannot be read.
CMwNodRef<CPlugFileImg> CopyImageResized(const CPlugFileImg& image, u32 size);

// Brightens each block of a Bgra image to the full range, so that a lossy codec spares the dark ones. The mapping keeps
// what their brightest channels were.
void NormaliseBlocks(CPlugFileImg& image, SHmsLightMapMapping& mapping);
void DenormaliseBlocks(CPlugFileImg& image, const SHmsLightMapMapping& mapping);

// In red, green and blue the shares that three directional targets have in the light of the reference. The first
// target that is missing or too small ends the list. Null when the reference cannot be read.
CMwNodRef<CPlugFileImg> MakeBumpRatios(std::span<const CMwNodRef<CPlugBitmap>> targets, const CPlugFileImg& reference);

// The light of sprites lies in the first ninth of an image of reals. As sRGB bytes it is divided by its brightest
// value.
struct SHmsPackedSprites {
    CMwNodRef<CPlugFileImg> Image; // null: the source was none of that kind
    float Scale = 0;
};
SHmsPackedSprites PackSprites(const CPlugFileImg& image);
CMwNodRef<CPlugFileImg> UnpackSprites(const SHmsPackedSprites& packed); // null when it would be too large

bool ShowImage(CPlugBitmap& bitmap, CMwNodRef<CPlugFileImg> image); // false, and no change, without one
