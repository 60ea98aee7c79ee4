/*
 * Extends a selection from one face or edge, and finds loops of three or four edges where a face
 * could be added. Growth either collects direct neighbours, floods through shared vertices, or
 * picks faces by material. Loops come from two sides: FindLoopForNewFace puts given edges in order
 * and rejects them if they leave no room for a face, while FindEmptyFlatLoops searches outward
 * from a single edge with SFlatLoopSearch. Nothing here changes the mesh; the results are pointers
 * to its elements.
 */
#include "game/asset_editors/modeller/mesh_selection.h"

#include "core/gm/gm_distance.h"

#include <algorithm>

namespace {

// Returns `start` and the faces that are connected to it by shared vertices, going only through faces that `mayEnter`
// accepts.
template <class Test> std::vector<SCrystalFace*> FloodFaces(const CCrystal& mesh, SCrystalFace& start, Test mayEnter)
{
    // Both lists are indexed by Id, so they need room up to the next id, which can be more than
    // the number of elements.
    std::vector<bool> areVerticesDone(mesh.Vertices.GetNextId()), areFacesFound(mesh.Faces.GetNextId());
    std::vector<SCrystalFace*> found = { &start };
    areFacesFound[start.Id] = true;
    // `found` is also the queue and grows during the loop, so it is walked by index: push_back
    // would invalidate iterators.
    for (size_t i = 0; i < found.size(); ++i)
        for (const CCrystalVertex* corner : found[i]->GetCorners()) {
            // The faces of a vertex need only one look. Whether `mayEnter` accepts a face does not
            // depend on the way there, so a refused face would be refused again.
            if (areVerticesDone[corner->Id]) continue;
            areVerticesDone[corner->Id] = true;
            for (SCrystalFace* face : corner->Faces) {
                if (areFacesFound[face->Id] || !mayEnter(*face)) continue;
                areFacesFound[face->Id] = true;
                found.push_back(face);
            }
        }
    return found;
}

// A face is listed once for each of its corners among the vertices, so a quad with all four
// corners there appears four times.
std::vector<SCrystalFace*> GetFacesAt(CCrystalVertices vertices)
{
    std::vector<SCrystalFace*> faces;
    for (const CCrystalVertex* vertex : vertices) faces.insert(faces.end(), vertex->Faces.begin(), vertex->Faces.end());
    return faces;
}

// Returns whether the vertices lie in one plane. The diagonals of a flat quad meet, or nearly so.
bool IsFlat(const CMeshLoop& loop)
{
    // Three points always share a plane.
    if (loop.size() < 4) return true;
    using CVector = std::array<double, 3>;
    const auto subtract = [](const CCrystalVertex* a, const CCrystalVertex* b) {
        const GmVec3 &to = a->Position, &from = b->Position;
        return CVector{ double(to.x) - from.x, double(to.y) - from.y, double(to.z) - from.z };
    };
    const CVector u = subtract(loop[2], loop[0]), v = subtract(loop[3], loop[1]), gap = subtract(loop[1], loop[0]);
    const CVector normal = { u[1] * v[2] - u[2] * v[1], u[2] * v[0] - u[0] * v[2], u[0] * v[1] - u[1] * v[0] };
    const auto dot = [](const CVector& a, const CVector& b) { return a[0] * b[0] + a[1] * b[1] + a[2] * b[2]; };
    // The left side divided by the length of the normal is the distance between the two diagonals,
    // so the limit is 0.0001 units. In a unit square with one corner raised by 0.1, the left side
    // is 0.1 and the right about 0.0002, so it is not flat. Multiplying instead of dividing also
    // copes with a normal of length zero.
    return std::fabs(dot(normal, gap)) <= 0.0001 * std::sqrt(dot(normal, normal));
}

// True if the loop is already filled, wholly or by a triangle on three of its four vertices.
bool HasFaceWithin(const CMeshLoop& loop)
{
    return std::ranges::any_of(GetFacesAt(loop), [&](const SCrystalFace* face) {
        return std::ranges::all_of(face->GetCorners(),
                                   [&](CCrystalVertex* corner) { return std::ranges::count(loop, corner) > 0; });
    });
}

// A quad with an edge across it is really two triangles, which the search finds as loops of their
// own.
bool HasDiagonal(const CMeshLoop& loop)
{
    return loop.size() == 4 && (CCrystal::FindEdge(loop[0], loop[2]) || CCrystal::FindEdge(loop[1], loop[3]));
}

// Walks all paths from the first edge, with backtracking. Vertices has one element more than
// Edges, and Edges[i] joins Vertices[i] and Vertices[i + 1]. Both must be filled with the starting
// edge before GoOn, which reads their last elements.
struct SFlatLoopSearch {
    void GoOn()
    {
        CCrystalVertex* const last = Vertices.back();
        for (CCrystalEdge* edge : last->Edges) {
            CCrystalVertex* const next = edge->GetOtherEnd(last);
            if (edge == Edges.back()) continue;
            // Two edges on the path plus the closing one make a triangle, three make a quad. With
            // just one, a doubled edge would lead straight back and is not a loop.
            if (next == Vertices.front() && Edges.size() >= 2) {
                if (!IsFlat(Vertices) || HasFaceWithin(Vertices) || HasDiagonal(Vertices)) continue;
                Found.push_back(Edges);
                // The closing edge goes into the stored copy only, because the path itself is
                // still needed for other branches.
                Found.back().push_back(edge);
            } else if (Edges.size() < 3 && !std::ranges::count(Vertices, next)) {
                Vertices.push_back(next);
                Edges.push_back(edge);
                GoOn();
                // Restores the path, so that the next edge starts from the same state.
                Vertices.pop_back();
                Edges.pop_back();
            }
        }
    }

    CMeshLoop Vertices;
    std::vector<CCrystalEdge*> Edges;
    std::vector<std::vector<CCrystalEdge*>> Found;
};

} // namespace

std::vector<SCrystalFace*> GrowFaces(const CCrystal& mesh, SCrystalFace& face, EMeshGrowth growth)
{
    switch (growth) {
    case EMeshGrowth::Adjacent:
        return GetFacesAt(face.GetCorners());
    case EMeshGrowth::Planar:
        // Faces are compared with the normal of the first face and not with that of their
        // neighbour. Otherwise the selection could creep round a gentle curve.
        return FloodFaces(mesh, face, [normal = face.Normal](const SCrystalFace& other) {
            return PointsAreNearlyEqual(other.Normal, normal);
        });
    case EMeshGrowth::Object:
        return FloodFaces(mesh, face, [](const SCrystalFace&) { return true; });
    case EMeshGrowth::Material:
        // Takes matching faces from the whole mesh, connected or not. If the face has no material
        // the result is empty, without even the face itself.
        return mesh.Faces.Select(
            [&](const SCrystalFace& other) { return face.Material && other.Material == face.Material; });
    }
    return {};
}

std::vector<CCrystalEdge*> GrowEdges(const CCrystal& mesh, CCrystalEdge& edge, EMeshGrowth growth)
{
    if (growth == EMeshGrowth::Adjacent) return CCrystal::GetEdgesAt(std::array{ edge.Vertex0, edge.Vertex1 });
    // Planar and Material give no edges.
    if (growth != EMeshGrowth::Object) return {};
    std::vector<bool> areFound(mesh.Vertices.GetNextId());
    std::vector<CCrystalVertex*> vertices = { edge.Vertex0, edge.Vertex1 };
    for (const CCrystalVertex* end : vertices) areFound[end->Id] = true;
    // Floods over vertices first; the edges are collected from them at the end.
    for (size_t i = 0; i < vertices.size(); ++i)
        for (const CCrystalEdge* next : vertices[i]->Edges)
            if (CCrystalVertex* const end = next->GetOtherEnd(vertices[i]); !areFound[end->Id]) {
                areFound[end->Id] = true;
                vertices.push_back(end);
            }
    return CCrystal::GetEdgesAt(vertices);
}

// Returns the corners in order round the loop, or an empty loop if no face fits. For the edges AB,
// BC and CA it starts with A and B, then BC adds C. The direction follows the first edge, from its
// Vertex0 to its Vertex1.
CMeshLoop FindLoopForNewFace(CCrystalEdges edges)
{
    if (edges.size() < 3 || edges.size() > 4) return {};
    CMeshLoop loop = { edges[0]->Vertex0, edges[0]->Vertex1 };
    while (loop.size() < edges.size()) {
        const auto next = std::ranges::find_if(edges, [&](const CCrystalEdge* edge) {
            return (edge->Vertex0 == loop.back() || edge->Vertex1 == loop.back()) &&
                   !std::ranges::count(loop, edge->GetOtherEnd(loop.back()));
        });
        // No edge leads on to a new vertex, so the edges do not form one chain.
        if (next == edges.end()) return {};
        loop.push_back((*next)->GetOtherEnd(loop.back()));
    }
    // There is room for a face if each vertex has two of the edges, if none of the edges has two faces already, and if
    // no face has more than two of the vertices.
    for (const CCrystalVertex* vertex : loop)
        if (std::ranges::count(edges, vertex, &CCrystalEdge::Vertex0) +
                std::ranges::count(edges, vertex, &CCrystalEdge::Vertex1) !=
            2)
            return {};
    if (std::ranges::any_of(edges, [](const CCrystalEdge* edge) { return edge->GetSharedFaces().Count >= 2; }))
        return {};
    // Faces can come up more than once here, which costs time but does not change the answer.
    for (const SCrystalFace* face : GetFacesAt(loop))
        if (std::ranges::count_if(loop, [&](const CCrystalVertex* vertex) { return face->HasCorner(vertex); }) > 2)
            return {};
    return loop;
}

std::vector<std::vector<CCrystalEdge*>> FindEmptyFlatLoops(CCrystalEdge& edge)
{
    // The path starts with the edge in one fixed direction, so a loop is not found a second time
    // the other way round.
    SFlatLoopSearch search{ { edge.Vertex0, edge.Vertex1 }, { &edge }, {} };
    search.GoOn();
    // A member of a local object is not moved implicitly on return, so without std::move the lists
    // would be copied.
    return std::move(search.Found);
}
