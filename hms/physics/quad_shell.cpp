/*
 * Turns quads into closed boxes, both to draw them and to search them. Build() takes four corners
 * at a time, finds the face normal and its main axis, and extrudes the corners into eight
 * vertices. A record in the group of that axis and an item in the tree then share the bounds of
 * the box, while the vertices are collected and become one visual per axis at the end.
 */
#include "hms/physics/quad_shell.h"

#include "core/gm/gm_plane.h"
#include "plug/geometry/visuals/vertex_stream.h"
#include "plug/geometry/visuals/visual_indexed_triangles.h"

namespace {

struct SVertex {
    GmVec3 Position;
    GmPlane Plane;
};
using SBoxVertices = std::array<SVertex, 8>; // the inner corners, then the outer ones
constexpr u32 kIndexPairsPerBox = 18;

GmVec3 GetFaceNormal(std::span<const SPlugVisual3DVertex> corners)
{
    const GmVec3 normal = Cross(corners[1].Pos - corners[0].Pos, corners[2].Pos - corners[0].Pos);
    // The normal of a quad without area stays close to zero, because dividing by its length could
    // give values that are not numbers.
    return SquaredLength(normal) > 1e-20f ? normal / Length(normal) : normal;
}

u32 GetDominantAxis(const GmVec3& normal)
{
    const GmVec3 size = Abs(normal);
    return size.z > std::max(size.x, size.y) ? 2 : size.x < size.y ? 1 : 0;
}

// Returns the box of a quad. The corners of the box lie on the normals of the quad's corners, so that the boxes of
// neighbours meet. Two faces of the box lie at the distances `inner` and `outer` from the quad.
SBoxVertices Extrude(std::span<const SPlugVisual3DVertex> corners, const GmVec3& normal, float inner, float outer)
{
    SBoxVertices box;
    for (u32 k = 0; k < 4; ++k) {
        const GmVec3& position = corners[k].Pos;
        const float slope = Dot(corners[k].Normal, normal);
        // Dividing by the slope gives a step of 1 along the face normal, so both faces keep their
        // distance however far the corner normal leans: (0.6, 0.8, 0) on a face towards y becomes
        // (0.75, 1, 0). A corner normal that lies in the face would make the step endless, so the
        // face normal replaces it.
        const GmVec3 outwards = std::fabs(slope) > 1e-5f ? corners[k].Normal / slope : normal;
        const GmPlane plane = { normal, -Dot(normal, position) };
        box[k] = { position - outwards * inner, plane };
        box[4 + k] = { position + outwards * outer, plane };
    }
    return box;
}

CMwNodRef<CPlugVisualIndexedTriangles> MakeVisual(std::span<const SBoxVertices> boxes)
{
    using enum EPlugVertexUsage;
    constexpr u32 kFourFloats = 3;
    const CMwNodRef stream = new CPlugVertexStream;
    stream->SetFormat(VertexFormatBit(Position) | kFourFloats * VertexFormatBit(TexCoord0), u32(boxes.size() * 8));
    const auto positions = stream->FindVertexData(Position).As<GmVec3>();
    const auto planes = stream->FindVertexData(TexCoord0).As<GmPlane>();
    for (u32 i = 0; i < positions.Count; ++i) {
        positions[i] = boxes[i / 8][i % 8].Position;
        planes[i] = boxes[i / 8][i % 8].Plane;
    }
    CMwNodRef visual = new CPlugVisualIndexedTriangles;
    visual->VertexStreams.push_back(stream);
    visual->AppendBoxIndices(u32(boxes.size()), 0);
    return visual;
}

} // namespace

void SHmsQuadShell::Build(CPlugVisual3D* quads)
{
    Source = quads;
    // Clearing comes before the check, so that a disabled shell does not keep old boxes.
    GroupsByAxis = {};
    Tree.Clear();
    if (!IsEnabled || !quads) return;

    std::vector<SBoxVertices> drawn[3];
    std::vector<GmBoxTreeItem> items;
    for (std::span corners = quads->GetVertexArray(); corners.size() >= 4; corners = corners.subspan(4)) {
        const GmVec3 normal = GetFaceNormal(corners);
        const u32 axis = GetDominantAxis(normal), place = u32(GroupsByAxis[axis].Quads.size());
        const SBoxVertices vertices = Extrude(corners, normal, InwardThickness, OutwardThickness);
        GmBoxAligned box;
        for (const SVertex& vertex : vertices) box.AddBox({ vertex.Position, {} });
        GroupsByAxis[axis].Quads.push_back({ box, place * kIndexPairsPerBox, place * 8 });
        items.push_back({ box, place * 4 + axis });
        // Quads beyond the limit keep their record and their place in the tree, but their
        // FirstVertex and FirstIndexPair lie past the end of the visual.
        if (place < kMaxDrawnQuadsPerAxis) drawn[axis].push_back(vertices);
    }
    for (u32 axis = 0; axis < 3; ++axis) GroupsByAxis[axis].Visual = MakeVisual(drawn[axis]);
    Tree.Build(items, 2);
}
