#pragma once

#include "core/buffer.h"
#include "plug/physics/gm_surf.h"

// A convex body by what tells it apart from others: its corners, the normals of its faces and the directions of its
// edges, one for all that are parallel. Either an upright prism of eight sides, of which files hold the measures alone,
// or any body.
class GmSurfConvexPolyhedron : public GmSurfPrimitive {
public:
    GmSurfConvexPolyhedron() : GmSurfPrimitive(EGmSurfType::ConvexPolyhedron) { BuildPrism(); }
    void BuildPrism(); // from the measures, when it is one

    void Archive(CClassicArchive& archive, u32 depth) override;
    GmBoxAligned GetBox(const GmIso4& location) const override { return GmBoxAligned(Box).Transform(location); }
    void Rebuild() override;

    bool IsPrism = true;
    float HalfWidth = 0.3f, HalfSide = 0.15f, Height = 1.8f; // it stands on its origin

    CFastBuffer<GmVec3> Vertices, FaceAxes, EdgeAxes;
    GmBoxAligned Box;
};
