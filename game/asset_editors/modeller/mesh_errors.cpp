/*
 * Finds modelling mistakes and records them as bits in the elements themselves, then turns those
 * bits into messages. The work runs from vertices to edges to faces, and the face step reads the
 * bits that the edge step has just written, so that order matters. Vertex checks use a box tree
 * and position cells to find nearby candidates, and so avoid comparing everything with everything.
 * The message functions do not check anything again: they read the bits of the last
 * CheckMeshErrors.
 */
#include "game/asset_editors/modeller/mesh_errors.h"

#include "core/gm/gm_box_tree.h"
#include "core/gm/gm_distance.h"
#include "core/gm/gm_real.h"
#include "core/text/i18n.h"
#include "plug/crystal/vertex_cells.h"

#include <algorithm>

namespace {

// Compares the distance from `from` with its projection on the segment, which are equal only for a
// point on the line. From (0,0,0) to (10,0,0), the point (4,0,0) gives 4 and 4 and is on it;
// (4,3,0) gives 5 and 4 and is not.
bool IsPointOnSegment(const GmVec3& point, const GmVec3& from, const GmVec3& to)
{
    GmVec3 direction = to - from;
    const float length = Length(direction);
    // Without a direction there is nothing to project on.
    if (!direction.Normalize()) return false;
    const float place = Dot(direction, point - from);
    return place >= 0 && place <= length && RealsAreNearlyEqual(Length(point - from), place);
}

// Builds a tree of boxes around the edges. Each box has a margin, because points near an edge still count as on it.
GmBoxTree BuildEdgeTree(const CCrystal& mesh)
{
    std::vector<GmBoxTreeItem> items;
    items.reserve(mesh.Edges.GetCount());
    for (const CCrystalEdge* edge : mesh.Edges) {
        const GmVec3 &a = edge->Vertex0->Position, &b = edge->Vertex1->Position;
        // A sideways offset d changes the distance compared in IsPointOnSegment by only about
        // d²/(2·place): at place 1, an offset of 0.004 adds just 0.000008. Points can thus pass
        // while clearly beside the line, and the box must be wide enough to offer them. The margin
        // grows with the edge: 0.0045 up to length 1, 0.045 at length 10.
        const float room = 0.0045f * std::max(1.f, Length(b - a));
        const GmVec3 margin{ room, room, room };
        items.push_back({ GmBoxAligned().SetMinMax(Min(a, b) - margin, Max(a, b) + margin), edge->Id });
    }
    GmBoxTree tree;
    tree.Build(items, 8);
    return tree;
}

void CheckVertices(const CCrystal& mesh)
{
    CCrystalVertexCells cells(1e-5f);
    for (CCrystalVertex* vertex : mesh.Vertices) {
        // This assignment also clears the old bits. It has to be done for all vertices before the
        // next loop, which sets kVertexSuperposed on other vertices too and needs the cells to be
        // full.
        vertex->Errors = vertex->Edges.empty() ? kVertexWithoutEdge : 0;
        cells.Add(vertex);
    }
    const GmBoxTree edges = BuildEdgeTree(mesh);
    for (CCrystalVertex* vertex : mesh.Vertices) {
        for (GmBoxTreeBoxQuery query(edges, { vertex->Position, {} }); query.Next();) {
            const CCrystalEdge& edge = *mesh.Edges.GetById(query.Current);
            const GmVec3 &at = vertex->Position, &a = edge.Vertex0->Position, &b = edge.Vertex1->Position;
            // Edges that merely end at the same position are left out here, since that is the case
            // of superposed vertices.
            if (edge.Vertex0 != vertex && edge.Vertex1 != vertex && !PointsAreNearlyEqual(at, a) &&
                !PointsAreNearlyEqual(at, b) && IsPointOnSegment(at, a, b)) {
                vertex->Errors |= kVertexOnForeignEdge;
                break;
            }
        }
        // A vertex that is already marked is skipped, so that thousands of vertices in one place are not all compared
        // with each other.
        if (vertex->Errors & kVertexSuperposed) continue;
        // Comparing ids handles each pair from its lower id and leaves out the vertex itself. With
        // ids 4, 7 and 9 in one place, vertex 4 marks all three.
        for (CCrystalVertex* other : cells.FindAll(vertex->Position))
            if (other->Id > vertex->Id) {
                vertex->Errors |= kVertexSuperposed;
                other->Errors |= kVertexSuperposed;
            }
    }
}

u32 FindErrors(const CCrystalEdge& edge)
{
    const CCrystalVertex &a = *edge.Vertex0, &b = *edge.Vertex1;
    u32 errors = PointsAreNearlyEqual(a.Position, b.Position) ? kEdgeWithoutLength : 0;
    // Both ends list the edge, so the shorter list is enough to find its doubles.
    const CCrystalVertex& walked = a.Edges.size() < b.Edges.size() ? a : b;
    const CCrystalVertex& other = &walked == &a ? b : a;
    const auto leadsThere = [&](const CCrystalEdge* each) { return each->GetOtherEnd(&walked) == &other; };
    // The count includes the edge itself, so 1 is the normal result and 2 means a double.
    if (std::ranges::count_if(walked.Edges, leadsThere) != 1) errors |= kEdgeDoubled;
    const auto [count, first, second] = edge.GetSharedFacesInAnyOrder();
    if (count > 2) errors |= kEdgeOfManyFaces;
    // Neighbours that face the same way run along their shared side in opposite directions.
    // Corners (a, b, c) and (b, a, d) are fine, while (a, b, c) and (a, b, d) both go from a to b
    // and are opposed.
    if (count == 2 && first->HasSide(&a, &b) == second->HasSide(&a, &b)) errors |= kEdgeOfOpposedFaces;
    return errors;
}

u32 FindErrors(const SCrystalFace& face)
{
    u32 errors = face.CornerCount < 3 || face.CornerCount > 4 ? kFaceOfWrongSize : 0;
    for (u32 place = 0; place < face.CornerCount; ++place) {
        // For the last side, place + 1 equals CornerCount, so this relies on GetCornerAt going
        // round to the first corner.
        const CCrystalVertex *from = face.GetCornerAt(place), *to = face.GetCornerAt(place + 1);
        // The loop does not stop at the first match, so the bits of doubled edges are all taken
        // into account.
        for (const CCrystalEdge* edge : from->Edges) {
            if (edge->GetOtherEnd(from) != to) continue;
            // The surface is not computed: a side without length is what sets this bit.
            if (edge->Errors & kEdgeWithoutLength) errors |= kFaceWithoutSurface;
            if (edge->Errors & kEdgeOfManyFaces) errors |= kFaceAtEdgeOfManyFaces;
            if (edge->Errors & kEdgeOfOpposedFaces) errors |= kFaceOpposed;
        }
    }
    return errors;
}

struct SMeshErrorText {
    u32 Error;
    std::u16string_view Text;
};
// The order of the rows is the priority, here and in the two tables below. A vertex with the bits
// 1 and 2 gets the text about the missing edge.
constexpr SMeshErrorText kVertexTexts[] = {
    { kVertexWithoutEdge, u"This vertex has no edge. You should delete it or bind it to another vertex." },
    { kVertexSuperposed, u"There are two or more vertexes superposed at this location. You should merge them or delete "
                         u"the useless one(s)." },
    { kVertexOnForeignEdge, u"This vertex is aligned with an edge but not on that edge. You should move that vertex or "
                            u"move it on the edge (split the edge and merge the vertex)." },
};
constexpr SMeshErrorText kEdgeTexts[] = {
    { kEdgeDoubled, u"There are two edges binding the same two vertexes. This will be fixed automatically." },
    { kEdgeOfManyFaces, u"This edge is connected to more than two faces. You should remove the useless face." },
    { kEdgeOfOpposedFaces, u"Two neighbour faces of that edge are facing opposite directions. You should invert the "
                           u"face that is on the wrong side." },
};
constexpr SMeshErrorText kFaceTexts[] = {
    { kFaceOfWrongSize,
      u"This face has not the valid amount of vertexes. No idea how this could happen but it's not good." },
    { kFaceWithoutSurface,
      u"This face is degenerated: its surface is equal to zero. You should restore some surface or delete it." },
    { kFaceAtEdgeOfManyFaces, u"This face is bound to too many other faces. You should remove the useless face." },
    { kFaceOpposed, u"One neighbour face is facing the opposite direction. You should invert the face that is on the "
                    u"wrong side." },
};

CFastStringInt GetFirstText(u32 errors, std::span<const SMeshErrorText> texts)
{
    for (const auto& [error, text] : texts)
        if (errors & error) return CFastStringInt(CClassicI18n::s_Instance.Translate(text));
    return {};
}

} // namespace

void CheckMeshErrors(CCrystal& mesh)
{
    CheckVertices(mesh);
    for (CCrystalEdge* edge : mesh.Edges) edge->Errors = FindErrors(*edge);
    for (SCrystalFace* face : mesh.Faces) face->Errors = FindErrors(*face);
}

// The same bit means different things for each kind of element: 1 is kVertexWithoutEdge here but
// kFaceOfWrongSize for a face. Each overload must therefore use its own table.
CFastStringInt GetErrorMessage(const CCrystalVertex& vertex) { return GetFirstText(vertex.Errors, kVertexTexts); }
CFastStringInt GetErrorMessage(const CCrystalEdge& edge) { return GetFirstText(edge.Errors, kEdgeTexts); }
CFastStringInt GetErrorMessage(const SCrystalFace& face) { return GetFirstText(face.Errors, kFaceTexts); }
