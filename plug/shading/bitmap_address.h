#pragma once

#include "core/buffer.h"
#include "plug/shading/bitmap_sampler.h"

// A sampler that knows where its texture coordinates come from.
class CPlugBitmapAddress : public CPlugBitmapSampler {
    MW_CLASS(CPlugBitmapAddress, CPlugBitmapSampler)

    bool NeedsNormals() const;

    CMwId GenerateUV;       // how they are made; unassigned: they are the mesh's
    s32 TexCoordIndex = -1; // the mesh's layer, or none
    u32 AddressFlags = 0;
    CFastBuffer<float> TexCoordTransform; // none, 2 x 2 and an offset, or a matrix of 16
};
