/*
 * Compares WeldCorners with a slow search that checks each corner against all vertices found so
 * far. The random corners have a fixed seed, so each run sees the same mesh. Only positions and
 * one texture layer take part, without normals, colors or tangents.
 */
#include "plug/model/mesh/corner_welding.h"

#include <gtest/gtest.h>

#include <random>

// If a corner is near two vertices of earlier corners, its texture coordinates count in the means of both, but the
// corner belongs to the later vertex.
TEST(MeshCornerWelding, MatchesASimpleReferenceSearch)
{
    constexpr u32 kPositions = 100;
    std::mt19937 random(1);
    const CMwNodRef<CPlugModelMesh> mesh(new CPlugModelMesh);
    mesh->SetVertexCount(kPositions);
    mesh->PolyFormat.UvLayerIds.resize(1);
    std::vector<u32> positions; // the position of each corner
    std::vector<GmVec2> uvs;
    // Triangles and quads alternate, which makes 7000 corners. At least 2000 of them share
    // position 0, enough for the search by texture cells, while the other positions get about 50
    // each and are compared directly.
    for (u32 i = 0; i < 2000; ++i) {
        const auto [lists, first, end] = mesh->GetPoly(mesh->AddPolygon(3 + i % 2));
        for (u32 corner = first; corner < end; ++corner) {
            positions.push_back(corner == first ? 0 : random() % kPositions); // thousands of corners share position 0
            uvs.push_back({ float(random() % 9) * 0.0025f, 0 });              // values 0.0025 apart count as equal
            lists.VertexIndices[corner] = positions.back();
            lists.UvsByCorner[corner] = uvs.back();
        }
    }

    struct SVertex {
        u32 FirstCorner, CornerCount;
        GmVec2 Uv;
    };
    std::vector<SVertex> vertices;
    std::vector<u32> cornerVertices;
    for (u32 corner = 0; corner < uvs.size(); ++corner) {
        u32 last = kNoVertex;
        const auto use = [&](u32 i) {
            vertices[i].Uv = vertices[i].Uv + uvs[corner];
            ++vertices[i].CornerCount;
            last = i;
        };
        for (u32 i = 0; i < vertices.size(); ++i) {
            const u32 first = vertices[i].FirstCorner;
            // The limit lies between one step of 0.0025 and two steps of 0.005, so only equal or
            // neighboring values match. The comparison is with the first corner of a vertex, not
            // with its mean.
            if (positions[first] == positions[corner] && std::fabs(uvs[first].x - uvs[corner].x) < 0.003f) use(i);
        }
        if (last == kNoVertex) {
            // The count starts at 0 because `use` adds the corner itself.
            vertices.push_back({ corner, 0, {} });
            use(u32(vertices.size()) - 1);
        }
        cornerVertices.push_back(last);
    }

    const SWeldedCorners welded = WeldCorners(*mesh, {}, false);
    EXPECT_EQ(welded.CornerVertices, cornerVertices);
    ASSERT_EQ(welded.PositionIndices.size(), vertices.size());
    for (u32 i = 0; i < vertices.size(); ++i) {
        EXPECT_EQ(welded.PositionIndices[i], positions[vertices[i].FirstCorner]);
        // The floats must be exactly equal. This holds only if both sides add the corners in the
        // same order and multiply by the reciprocal of the count instead of dividing.
        EXPECT_EQ(welded.UvsByVertex[i].x, vertices[i].Uv.x * (1 / float(vertices[i].CornerCount)));
    }
}
