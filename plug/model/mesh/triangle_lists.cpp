/*
 * Turns polygons into lists of triangles with a limited number of vertices, and can reorder such a
 * list for drawing. MakeTriangleLists first triangulates with indices into the welded vertices,
 * then CutTriangles deals the triangles out and renumbers them for each list. From then on
 * WeldedVertices is the only way back to the welded vertices, so whoever reorders it must change
 * the indices too.
 */
#include "plug/model/mesh/triangle_lists.h"

#include "plug/model/mesh/triangulation.h"

#include <algorithm>
#include <meshoptimizer.h>
#include <numeric>

static std::vector<u32> MakeTriangles(const CPlugModelMesh& mesh, std::vector<u32> cornerVertices)
{
    // With triangles only, the corners are already the index list and pass through without a copy.
    if (mesh.GetPolyCountOfSize(3) == mesh.GetPolyCount()) return cornerVertices;
    std::vector<u32> indices;
    std::vector<GmVec3> corners;
    std::vector<std::array<u32, 3>> triangles;
    const u32* vertices = cornerVertices.data();
    for (u32 i = 0, count = mesh.GetPolyCount(); i < count; ++i) {
        const auto [lists, first, end] = mesh.GetPoly(i);
        corners.clear();
        triangles.clear();
        for (u32 corner = first; corner < end; ++corner) corners.push_back(mesh.Positions[lists.VertexIndices[corner]]);
        TriangulatePolygon(corners, &triangles);
        // TriangulatePolygon numbers corners from 0 within the polygon, so `vertices` has to point
        // to the polygon's first corner. It moves on by the polygon's size, however many triangles
        // came out.
        for (const auto& triangle : triangles)
            for (const u32 corner : triangle) indices.push_back(vertices[corner]);
        vertices += end - first;
    }
    return indices;
}

static std::vector<STriangleList> CutTriangles(std::vector<u32> indices, u32 vertexCount, u32 maxVertexCount)
{
    std::vector<STriangleList> parts(1);
    if (vertexCount <= maxVertexCount) {
        parts[0].Indices = std::move(indices);
        parts[0].WeldedVertices.resize(vertexCount);
        std::iota(parts[0].WeldedVertices.begin(), parts[0].WeldedVertices.end(), 0);
        return parts;
    }
    std::vector<u32> places(vertexCount, kNoVertex); // the place of each vertex in the current part
    for (size_t i = 0; i < indices.size(); i += 3) {
        const std::span triangle = std::span(indices).subspan(i, 3);
        const size_t room = maxVertexCount - parts.back().WeldedVertices.size();
        // Counts the corners that are not in the part yet. With room for 2, a triangle that shares
        // one vertex with the part still fits, but one with three new vertices begins another
        // part. While there is room for 3, no count is needed. `maxVertexCount` must be at least
        // 3.
        if (room < 3 && room < size_t(std::ranges::count(
                                   triangle, kNoVertex, [&](u32 vertex) { return places[vertex]; }))) {
            // Only the finished part's entries need a reset. A vertex on the border is then added
            // again, so it appears in both parts.
            for (const u32 vertex : parts.back().WeldedVertices) places[vertex] = kNoVertex;
            parts.emplace_back();
        }
        STriangleList& part = parts.back();
        for (const u32 vertex : triangle) {
            if (places[vertex] == kNoVertex) {
                places[vertex] = u32(part.WeldedVertices.size());
                part.WeldedVertices.push_back(vertex);
            }
            part.Indices.push_back(places[vertex]);
        }
    }
    return parts;
}

std::vector<STriangleList> MakeTriangleLists(const CPlugModelMesh& mesh, SWeldedCorners& welded, u32 maxVertexCount)
{
    return CutTriangles(MakeTriangles(mesh, std::move(welded.CornerVertices)), u32(welded.PositionIndices.size()),
                        maxVertexCount);
}

void OptimizeFaceAndVertexOrder(STriangleList& triangles)
{
    std::vector<u32>& indices = triangles.Indices;
    const size_t count = triangles.WeldedVertices.size();
    // meshopt_optimizeVertexCache gives a better order than meshopt_optimizeVertexCacheFifo. But its time grows with
    // the square of the number of triangles at one vertex, so it is not used if one vertex has thousands.
    constexpr u32 kManyTriangles = 5000, kCacheSize = 16;
    std::vector<u32> triangleCounts(count);
    for (const u32 index : indices) ++triangleCounts[index];
    if (std::ranges::max(triangleCounts) < kManyTriangles)
        meshopt_optimizeVertexCache(indices.data(), indices.data(), indices.size(), count);
    else
        meshopt_optimizeVertexCacheFifo(indices.data(), indices.data(), indices.size(), count, kCacheSize);
    std::vector<u32> places(count);
    // New places follow the first use in `indices`, so the triangles must have their final order
    // by now. `end` starts as the number of used vertices: if 1 of 4 is unused, it is 3, and that
    // vertex gets place 3.
    size_t end = meshopt_optimizeVertexFetchRemap(places.data(), indices.data(), indices.size(), count);
    std::vector<u32> weldedVertices(count);
    for (size_t i = 0; i < count; ++i) {
        if (places[i] == kNoVertex) places[i] = u32(end++); // vertices that no triangle uses come last
        weldedVertices[places[i]] = triangles.WeldedVertices[i];
    }
    triangles.WeldedVertices = std::move(weldedVertices);
    for (u32& index : indices) index = places[index];
}
