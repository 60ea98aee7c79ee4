#include "plug/crystal/crystal.h"

#include <algorithm>

namespace {

bool IsSelected(const SCrystalFace* face) { return face->Mark == CCrystal::kFaceInside; }

CCrystal::EVertexClass Classify(const CCrystalVertex& vertex)
{
    const size_t selected = std::ranges::count_if(vertex.Faces, IsSelected);
    if (selected == vertex.Faces.size()) return CCrystal::kVertexInside;
    return selected == 0 ? CCrystal::kVertexOutside : CCrystal::kVertexBorder;
}

ECrystalEdgeClass Classify(const CCrystalEdge& edge)
{
    const auto [count, first, second] = edge.GetSharedFacesInAnyOrder();
    if (!first) return kEdgeLoose;
    if (!second) return IsSelected(first) ? kEdgeOpenInside : kEdgeOpenOutside;
    if (IsSelected(first) != IsSelected(second)) return kEdgeBorder;
    return IsSelected(first) ? kEdgeInside : kEdgeOutside;
}

} // namespace

void CCrystal::ClassifyForFaces(CCrystalFaces faces)
{
    for (SCrystalFace* face : Faces) face->Mark = kFaceOutside;
    for (SCrystalFace* face : faces) face->Mark = kFaceInside;
    for (CCrystalVertex* vertex : Vertices) vertex->Mark = Classify(*vertex);
    for (CCrystalEdge* edge : Edges) edge->ClassMark = Classify(*edge);
}

void CCrystal::MoveToCopies(CCrystalEdge& edge, const CVertexCopies& copies)
{
    CCrystalVertex *const first = copies[edge.Vertex0->Id], *const second = copies[edge.Vertex1->Id];
    if (first || second) edge.SetEnds(first ? first : edge.Vertex0, second ? second : edge.Vertex1);
}

// The border between the selected faces and the rest of the mesh. Vertices and Edges stay with the selected faces; the
// rest gets the copies of the vertices.
struct CCrystal::SSeparation {
    std::vector<CCrystalVertex*> Vertices;
    std::vector<CCrystalEdge*> Edges;
    CVertexCopies Copies;
};

CCrystal::SSeparation CCrystal::Separate(CCrystalFaces faces, bool copyAttributes)
{
    ClassifyForFaces(faces);
    SSeparation border = { Vertices.Select([](const CCrystalVertex& vertex) { return vertex.Mark == kVertexBorder; }),
                           Edges.Select([](const CCrystalEdge& edge) { return edge.ClassMark == kEdgeBorder; }),
                           CVertexCopies(Vertices.GetNextId()) };
    for (CCrystalVertex* vertex : border.Vertices) {
        border.Copies[vertex->Id] = AddVertex(vertex->Position);
        vertex->Faces.clear();
    }
    for (SCrystalFace* face : Faces)
        for (u32 slot = 0; slot < face->CornerCount; ++slot)
            if (CCrystalVertex* const copy = border.Copies[face->Corners[slot]->Id])
                SetCorner(*face, IsSelected(face) ? face->Corners[slot] : copy, slot);
    for (CCrystalEdge* edge : Edges)
        if (edge->ClassMark == kEdgeOutside || edge->ClassMark == kEdgeOpenOutside) MoveToCopies(*edge, border.Copies);
    for (const CCrystalEdge* edge : border.Edges) {
        CCrystalEdge* const copy = AddEdge(border.Copies[edge->Vertex0->Id], border.Copies[edge->Vertex1->Id]);
        if (copyAttributes) copy->CopyCurveAndMarkerFrom(*edge);
    }
    MarkDirty();
    return border;
}

u32 CCrystal::SeparateFaces(CCrystalFaces faces) { return u32(Separate(faces, false).Edges.size()); }

// Adds a quad that continues the surface of `neighbour` across the edge `shared`. `beyond0` and `beyond1` are the
// quad's other corners, beside Vertex0 and Vertex1 of `shared`.
SCrystalFace* CCrystal::AddSideFace(const SCrystalFace& neighbour, const CCrystalEdge& shared, CCrystalVertex* beyond0,
                                    CCrystalVertex* beyond1, bool isCurved)
{
    const ECrystalFaceKind kind = GetFaceKind(4, isCurved);
    SCrystalFace* const face = neighbour.HasSide(shared.Vertex0, shared.Vertex1)
                                   ? AddFace(kind, { shared.Vertex1, shared.Vertex0, beyond1, beyond0 })
                                   : AddFace(kind, { shared.Vertex0, shared.Vertex1, beyond0, beyond1 });
    face->CopyLookFrom(neighbour);
    return face;
}

CCrystal::CNewFaces CCrystal::ExtrudeFaces(bool copyAttributes, CCrystalFaces faces)
{
    const SSeparation border = Separate(faces, copyAttributes);
    for (CCrystalVertex* vertex : border.Vertices) AddEdge(vertex, border.Copies[vertex->Id]);
    CNewFaces sides;
    for (const CCrystalEdge* edge : border.Edges) {
        const SCrystalFace& face = *edge->GetSharedFaces().First;
        sides.push_back(AddSideFace(face, *edge, border.Copies[edge->Vertex0->Id], border.Copies[edge->Vertex1->Id],
                                    copyAttributes && face.Kind == ECrystalFaceKind::CurvedQuad));
    }
    return sides;
}

// Detaches the given edges and their ends from the mesh, which gets copies of them. A new edge joins each end to its
// copy. If a face borders on the copy of an edge, a new face joins the edge to this copy.
CCrystal::CNewFaces CCrystal::ExtrudeEdges(bool copyAttributes, CCrystalEdges edges)
{
    ClearVertexMarks();
    ClearEdgeClasses();
    std::vector<CCrystalEdge*> given;
    for (CCrystalEdge* edge : edges) {
        if (!edge->IsAlive || edge->ClassMark) continue;
        edge->ClassMark = edge->Vertex0->Mark = edge->Vertex1->Mark = 1;
        given.push_back(edge);
    }
    const auto ends = Vertices.Select([](const CCrystalVertex& vertex) { return vertex.Mark; });
    auto attached = GetEdgesAt(ends);
    std::erase_if(attached, [](const CCrystalEdge* edge) { return edge->ClassMark; });

    CVertexCopies copies(Vertices.GetNextId());
    for (CCrystalVertex* end : ends) {
        copies[end->Id] = AddVertex(end->Position);
        HandOverFaces(*end, *copies[end->Id]);
    }
    std::vector<CCrystalEdge*> edgeCopies;
    for (const CCrystalEdge* edge : given)
        edgeCopies.push_back(AddEdgeLike(*edge, copies[edge->Vertex0->Id], copies[edge->Vertex1->Id]));
    for (CCrystalVertex* end : ends) {
        // With `copyAttributes`, the new edge continues a curve or a marker that reaches this vertex from the rest of
        // the mesh.
        const auto arriving = std::ranges::find_if(
            end->Edges, [&](const CCrystalEdge* edge) { return !edge->GetOtherEnd(end)->Mark && edge->IsSpecial(); });
        if (copyAttributes && arriving != end->Edges.end())
            AddEdgeLike(**arriving, end, copies[end->Id]);
        else
            AddEdge(end, copies[end->Id]);
    }
    for (CCrystalEdge* edge : attached) MoveToCopies(*edge, copies);

    CNewFaces sides;
    for (size_t i = 0; i < given.size(); ++i) {
        const SCrystalFace* const face = edgeCopies[i]->GetSharedFaces().First;
        if (!face) continue;
        const bool isCurved = copyAttributes && (given[i]->IsOnCurve() || face->Kind == ECrystalFaceKind::CurvedQuad);
        sides.push_back(AddSideFace(*face, *edgeCopies[i], given[i]->Vertex0, given[i]->Vertex1, isCurved));
    }
    MarkDirty();
    return sides;
}
