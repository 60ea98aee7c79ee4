#pragma once

#include "plug/geometry/solid.h"
#include "plug/geometry/visuals/visual_indexed_triangles.h"

// Solids of cars like those that artists make: with a tree for each piece of the car.

// Returns a visual with `vertexCount` vertices, which lie at the corners of a box, one corner after the other. Each
// vertex has a normal, and texture coordinates that no other vertex has.
inline CMwNodRef<CPlugVisualIndexedTriangles> MakeBoxVisual(const GmBoxAligned& box = { {}, { 0.1f, 0.1f, 0.1f } },
                                                            u32 vertexCount = 8)
{
    CMwNodRef<CPlugVisualIndexedTriangles> visual = new CPlugVisualIndexedTriangles;
    visual->SetVertexCount(vertexCount);
    visual->AddTexCoordLayer();
    const auto uvs = visual->FindVertexData<GmVec2>(TexCoordUsage(0));
    for (u32 i = 0; i < vertexCount; ++i) {
        SPlugVisual3DVertex& vertex = visual->GetVertexArray()[i];
        vertex.Pos = box.GetCorners()[i % 8];
        vertex.Normal[i % 3] = 1;
        uvs[i] = { float(i), 0.5f };
    }
    if (vertexCount >= 8) visual->AppendBoxIndices(1, 0);
    visual->SetStoredForm(true);
    visual->ComputeBBox();
    return visual;
}

struct SCarTree {
    const char* Name;
    CMwNodRef<CPlugVisualIndexedTriangles> Visual = MakeBoxVisual();
    GmIso4 Location = {};
};

inline CMwNodRef<CPlugSolid> MakeCarSolid(const std::vector<SCarTree>& trees)
{
    const CMwNodRef<CPlugTree> root = new CPlugTree;
    for (const SCarTree& given : trees) {
        auto* const tree = new CPlugTree;
        tree->Name.SetText(given.Name);
        tree->Visual = given.Visual.Get();
        tree->SetLocation(given.Location);
        root->AddChild(tree);
    }
    const CMwNodRef<CPlugSolid> solid = new CPlugSolid;
    solid->SetTree(root.Get());
    return solid;
}
