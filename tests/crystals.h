#pragma once

#include "plug/crystal/crystal.h"

#include <algorithm>

// For tests and benchmarks of crystals, which are the meshes that the modeller edits: functions that build and check
// them.

// The faces of the cube that `BuildCube` makes, by their ids.
enum ECubeFace : u32 { kCubeLeft, kCubeRight, kCubeBottom, kCubeTop, kCubeBack, kCubeFront };
// Builds a cube from 0 to 1 along each axis. Bit 0 of a vertex's id is its x, bit 1 its y, and bit 2 its z.
inline void BuildCube(CCrystal& crystal)
{
    constexpr u32 kFaces[6][4] = { { 0, 4, 2, 6 }, { 1, 3, 5, 7 }, { 0, 1, 4, 5 },
                                   { 2, 6, 3, 7 }, { 0, 2, 1, 3 }, { 4, 5, 6, 7 } };
    CCrystalVertex* corners[8];
    for (u32 i = 0; i < 8; ++i) corners[i] = crystal.AddVertex({ float(i & 1), float(i >> 1 & 1), float(i >> 2) });
    for (const auto& [a, b, c, d] : kFaces) crystal.AddQuad(corners[a], corners[b], corners[c], corners[d]);
}

// Builds a sheet of quads, whose vertices stand at at(column, row). A closed sheet joins its last column and row to the
// first.
template <class F> void BuildSheet(CCrystal& crystal, u32 columns, u32 rows, bool isClosed, F at)
{
    const u32 width = columns + !isClosed, height = rows + !isClosed;
    std::vector<CCrystalVertex*> vertices;
    for (u32 i = 0; i < width * height; ++i)
        vertices.push_back(crystal.AddVertex(at(float(i % width), float(i / width))));
    const auto vertex = [&](u32 column, u32 row) { return vertices[row % height * width + column % width]; };
    for (u32 y = 0; y < rows; ++y)
        for (u32 x = 0; x < columns; ++x)
            crystal.AddQuad(vertex(x, y), vertex(x + 1, y), vertex(x, y + 1), vertex(x + 1, y + 1));
}

// Builds a flat sheet of squares, which have sides of 1 and face in the direction of z.
inline void BuildGrid(CCrystal& crystal, u32 columns, u32 rows)
{
    BuildSheet(crystal, columns, rows, false, [](float x, float y) { return GmVec3{ x, y, 0 }; });
}

inline void BuildTorus(CCrystal& crystal)
{
    BuildSheet(crystal, 5, 4, true, [](float column, float row) {
        const float around = 2 * kPi * column / 5, across = 2 * kPi * row / 4, radius = 3 + std::cos(across);
        return GmVec3{ radius * std::cos(around), radius * std::sin(around), std::sin(across) };
    });
}

inline CCrystalEdge* EdgeBetween(const CCrystal& crystal, u32 a, u32 b)
{
    return CCrystal::FindEdge(crystal.Vertices.GetById(a), crystal.Vertices.GetById(b));
}

inline std::vector<SCrystalFace*> FacesById(const CCrystal& crystal, std::initializer_list<u32> ids)
{
    std::vector<SCrystalFace*> faces;
    for (const u32 id : ids) faces.push_back(crystal.Faces.GetById(id));
    return faces;
}

// How many vertices, edges and faces there are, in this order.
using FElementCounts = std::array<u32, 3>;
inline FElementCounts CountElements(const CCrystal& crystal)
{
    return { crystal.Vertices.GetCount(), crystal.Edges.GetCount(), crystal.Faces.GetCount() };
}

// Counts the sides of faces where the mesh is open or wrong. Each side should have an edge, and belong to exactly two
// faces, which run along the side in opposite directions.
inline u32 CountFaultySides(const CCrystal& crystal)
{
    u32 count = 0;
    for (const SCrystalFace* face : crystal.Faces)
        for (u32 place = 0; place < face->CornerCount; ++place) {
            const CCrystalVertex *a = face->GetCornerAt(place), *b = face->GetCornerAt(place + 1);
            const auto runs = [&](const CCrystalVertex* from, const CCrystalVertex* to) {
                return std::ranges::count_if(a->Faces, [&](const SCrystalFace* at) { return at->HasSide(from, to); });
            };
            count += runs(a, b) != 1 || runs(b, a) != 1 || !CCrystal::FindEdge(a, b);
        }
    return count;
}

// Returns the volume of a closed mesh. It is negative if the mesh is inside out.
inline float ComputeVolume(const CCrystal& crystal)
{
    float volume = 0;
    for (const SCrystalFace* face : crystal.Faces) {
        const auto at = [&](u32 place) { return face->GetCornerAt(place)->Position; };
        for (u32 place = 1; place + 1 < face->CornerCount; ++place)
            volume += Dot(at(0), Cross(at(place), at(place + 1)));
    }
    return volume / 6;
}

// Returns the first thing that is wrong with a crystal, or an empty text for a sound one.
inline std::string CheckInvariants(const CCrystal& crystal)
{
    const auto isIn = [](const auto& list, const auto* element) {
        return element && element->IsAlive && element->Id < list.GetNextId() && list.GetById(element->Id) == element;
    };
    if (CountElements(crystal) != FElementCounts{ u32(crystal.Vertices.GetAll().size()),
                                                  u32(crystal.Edges.GetAll().size()),
                                                  u32(crystal.Faces.GetAll().size()) })
        return "the counts are not those of the lists";
    for (const SCrystalFace* face : crystal.Faces) {
        if (face->Kind > ECrystalFaceKind::CurvedTriangle || face->CornerCount != GetCornerCount(face->Kind))
            return "a face's kind does not fit its corners";
        if (face->UvLayerCount > SCrystalFace::kMaxUvLayers) return "a face has too many layers";
        for (const CCrystalVertex* corner : face->GetCorners())
            if (!isIn(crystal.Vertices, corner) || !std::ranges::count(corner->Faces, face))
                return "a corner is dead, or does not know its face";
    }
    for (const CCrystalVertex* vertex : crystal.Vertices) {
        for (const SCrystalFace* face : vertex->Faces)
            if (!isIn(crystal.Faces, face) ||
                std::ranges::count(vertex->Faces, face) != std::ranges::count(face->GetCorners(), vertex))
                return "a vertex lists a face more or less often than it is its corner";
        for (const CCrystalEdge* edge : vertex->Edges)
            if (!isIn(crystal.Edges, edge) || (edge->Vertex0 != vertex && edge->Vertex1 != vertex))
                return "a vertex lists an edge that does not end in it";
        if (!std::ranges::is_sorted(vertex->Edges, {}, &CCrystalEdge::Id)) return "a vertex's edges are out of order";
    }
    for (const CCrystalEdge* edge : crystal.Edges) {
        for (const CCrystalVertex* end : { edge->Vertex0, edge->Vertex1 })
            if (!isIn(crystal.Vertices, end) || std::ranges::count(end->Edges, edge) != 1)
                return "an end is dead, or does not know its edge";
        if (edge->Vertex0->Id >= edge->Vertex1->Id) return "an edge's ends are out of order";
        for (const auto& [neighbour, end] :
             { std::pair(edge->CurvePrev, edge->Vertex0), { edge->CurveNext, edge->Vertex1 } })
            if (neighbour && !std::ranges::count(end->Edges, neighbour))
                return "a curve goes on in an edge that is not there";
        u32 depth = 0;
        for (const CCrystalEdge* guide = edge->GetGuide(); guide; guide = guide->GetGuide())
            if (!isIn(crystal.Edges, guide) || ++depth > crystal.Edges.GetCount())
                return "a guide is dead, or guides itself";
    }
    for (const auto& link : crystal.Links)
        for (const CCrystalVertex* vertex : link->LinkVertices)
            if (!isIn(crystal.Vertices, vertex)) return "a link holds a dead vertex";
    return {};
}
