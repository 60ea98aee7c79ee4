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

// Lays a bitmap upright over the world, along x or along z: across whichever the normal is nearer to.
GmVec2 GenerateUvWorldPosXYblendZY(const CPlugBitmap& bitmap, const GmVec3& position, const GmVec3& normal);
