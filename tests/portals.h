#pragma once

#include "hms/view/portal.h"
#include "plug/geometry/tree.h"
#include "plug/geometry/visuals/visual_indexed_triangles.h"

// Makes a tree that shows these points.
inline CMwNodRef<CPlugTree> TreeOfPoints(const std::vector<GmVec3>& points)
{
    const CMwNodRef<CPlugVisualIndexedTriangles> visual = new CPlugVisualIndexedTriangles;
    visual->SetVertexCount(u32(points.size()));
    for (u32 i = 0; i < points.size(); ++i) visual->FindVertexData<GmVec3>(EPlugVertexUsage::Position)[i] = points[i];
    visual->ComputeBBox();
    const CMwNodRef<CPlugTree> tree = new CPlugTree;
    tree->Visual = visual.Get();
    return tree;
}

// Makes an upright opening around the origin, for a camera that looks along z.
inline CMwNodRef<CPlugTree> Doorway(float halfWidth, float halfHeight)
{
    const float w = halfWidth, h = halfHeight;
    return TreeOfPoints({ { w, -h, 0 }, { -w, -h, 0 }, { -w, h, 0 }, { w, h, 0 } });
}
