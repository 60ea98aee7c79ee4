#pragma once

#include "core/buffer.h"
#include "plug/physics/gm_surf.h"

// A convex body, described by its corners, the normals of its faces and the directions of its edges. Parallel faces
// share one normal, and parallel edges one direction. The body is either an upright prism with eight sides, for which
// files only hold the measures, or any other convex body.
class GmSurfConvexPolyhedron : public GmSurfPrimitive {
public:
    GmSurfConvexPolyhedron() : GmSurfPrimitive(EGmSurfType::ConvexPolyhedron) { BuildPrism(); }
    void BuildPrism(); // computes the body from the measures; does nothing unless IsPrism is set

    void Archive(CClassicArchive& archive, u32 depth) override;
    GmBoxAligned GetBox(const GmIso4& location) const override { return GmBoxAligned(Box).Transform(location); }
    void Rebuild() override;

    bool IsPrism = true;
    // The size of the prism, which stands on its origin. HalfSide is half as long as the prism's sides along x and z.
    float HalfWidth = 0.3f, HalfSide = 0.15f, Height = 1.8f;

    CFastBuffer<GmVec3> Vertices, FaceAxes, EdgeAxes;
    GmBoxAligned Box;
};
