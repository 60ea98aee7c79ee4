#pragma once

#include "core/gm/gm_box_tree.h"
#include "core/gm/gm_plane.h"

struct SPlugSolidHmsVertex {
    GmVec3 Position;  // in the space around the solid
    u16 U = 0, V = 0; // the solid's own texture coordinates for its light map; 65535 stands for 1
};

struct SPlugSolidHmsTriangle {
    GmPlane Plane; // all zeros for a triangle without area
    std::array<u32, 3> Indices = {};
};

// The triangles of a solid that have a place in the light map, for code that asks which light lies at a point of the
// solid. Later changes to the solid are not followed.
class CPlugSolid_HmsData {
public:
    explicit CPlugSolid_HmsData(const CPlugSolid& solid);
    virtual ~CPlugSolid_HmsData() = default;

    void Build(const CPlugTree* root); // replaces the former triangles

    CFastBuffer<SPlugSolidHmsVertex> Vertices;
    CFastBuffer<SPlugSolidHmsTriangle> Triangles;
    GmBoxTree TriangleTree;

private:
    void CollectTree(const CPlugTree& tree, GmIso4 place);
    void AddVisual(const CPlugVisual& visual, const GmIso4& place, const CPlugShader& shader);
};
