#pragma once

#include "core/buffer.h"
#include "plug/shading/bitmap_sampler.h"

// A sampler that knows where its texture coordinates come from.
class CPlugBitmapAddress : public CPlugBitmapSampler {
    MW_CLASS(CPlugBitmapAddress, CPlugBitmapSampler)

    bool NeedsNormals() const;

    CMwId GenerateUV;       // how coordinates are generated; unassigned: the mesh has them
    s32 TexCoordIndex = -1; // the layer of the mesh, or -1 for none
    u32 AddressFlags = 0;
    CFastBuffer<float> TexCoordTransform; // empty, 2 x 2 values and an offset, or a matrix of 16 values
};

// Returns texture coordinates that lay a bitmap upright over the world: along z if the normal is nearer to the x axis,
// else along x.
GmVec2 GenerateUvWorldPosXYblendZY(const CPlugBitmap& bitmap, const GmVec3& position, const GmVec3& normal);
