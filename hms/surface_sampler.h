#pragma once

#include "core/gm/gm.h"
#include "core/nod.h"

// A point on a skinned mesh, with the three joints that move it most. If there are fewer joints, the last one is
// repeated.
struct SHmsSurfaceSample {
    GmVec3 Position, Normal;
    std::array<u8, 3> Joints = {};
    std::array<float, 2> Weights = {}; // the weights of the first two joints; the third joint has the rest
};

// Random points of a mesh, spread evenly over its area, where particles can be born.
struct SHmsSurfaceSampler {
    static constexpr u32 kSampleCount = 65536;

    CMwNodRef<CPlugVisualIndexed> Visual; // null if this sampler is free
    u32 RefCount = 0;
    std::array<u32, 2> RendererWords = {}; // values for renderers, given by the code that first asked for this sampler
    std::vector<SHmsSurfaceSample> Samples;
};

float HmsTriangleArea(const GmVec3& p0, const GmVec3& p1, const GmVec3& p2);
// Returns no samples if the mesh has no area or no skin, or if its indices name vertices that it does not have.
std::vector<SHmsSurfaceSample> HmsSampleSurface(CPlugVisualIndexed& visual, u32 count);
