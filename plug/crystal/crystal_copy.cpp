#include "plug/crystal/crystal.h"
#include "plug/crystal/gx_mesh.h"
#include "plug/crystal/vertex_cells.h"

namespace {

// Copies vertices. Vertices that lie in one place share one copy.
class CVertexCopier {
public:
    explicit CVertexCopier(CCrystal& crystal) : m_Crystal(crystal) {}

    CCrystalVertex* Copy(const CCrystalVertex* source)
    {
        CCrystalVertex* copy = m_Copies.FindExactOrFirst(source->Position);
        if (!copy) m_Copies.Add(copy = m_Crystal.AddVertex(source->Position));
        return copy;
    }

private:
    CCrystal& m_Crystal;
    CCrystalVertexCells m_Copies{ 0 };
};

// Gives a new edge the curve and the marker of the edge between `source0` and `source1`, if there is one. The ends of
// the new edge are copies of `source0` and `source1`.
void CopyAttributes(CCrystalEdge& edge, const CCrystalVertex* source0, const CCrystalVertex* source1)
{
    if (const CCrystalEdge* const source = CCrystal::FindEdge(source0, source1))
        edge.CopyCurveAndMarkerFrom(*source, source->Vertex0 != source0);
}

} // namespace

CCrystal::CNewFaces CCrystal::CopyFaces(CCrystalFaces faces)
{
    CVertexCopier copier(*this);
    CNewFaces copies;
    for (const SCrystalFace* face : faces) {
        if (!face->IsAlive) continue;
        std::array<CCrystalVertex*, 4> slots = {};
        for (u32 slot = 0; slot < face->CornerCount; ++slot) slots[slot] = copier.Copy(face->Corners[slot]);
        copies.push_back(AddFace(face->Kind, slots));
        copies.back()->CopyLookFrom(*face);
        for (u32 place = 0; place < face->CornerCount; ++place) {
            u32 a = face->GetSlotAt(place), b = face->GetSlotAt(place + 1);
            if (slots[a] == slots[b] || FindEdge(slots[a], slots[b])) continue;
            if (slots[a]->Id > slots[b]->Id) std::swap(a, b);
            CopyAttributes(*AddEdge(slots[a], slots[b]), face->Corners[a], face->Corners[b]);
        }
    }
    MarkDirty();
    return copies;
}

std::vector<CCrystalEdge*> CCrystal::CopyEdges(CCrystalEdges edges)
{
    CVertexCopier copier(*this);
    std::vector<CCrystalEdge*> copies;
    for (const CCrystalEdge* edge : edges) {
        // An edge whose ends lie in one place is left out, because its copy would have one vertex at both ends.
        if (!edge->IsAlive || edge->Vertex0->Position == edge->Vertex1->Position) continue;
        CCrystalVertex* const first = copier.Copy(edge->Vertex0);
        copies.push_back(AddEdgeLike(*edge, first, copier.Copy(edge->Vertex1)));
    }
    MarkDirty();
    return copies;
}

void CCrystal::CopyMarkedTo(CCrystal& overwritten)
{
    constexpr u32 kNotCopied = 0xFFFFFFFF;
    for (CCrystalVertex* vertex : Vertices) vertex->Mark = kNotCopied;
    // The vertices that were copied. The place of a vertex in this list is its Mark, and also the id of its copy.
    std::vector<const CCrystalVertex*> sources;
    const auto number = [&](CCrystalVertex* vertex) {
        if (vertex->Mark != kNotCopied) return false;
        vertex->Mark = u32(sources.size());
        sources.push_back(vertex);
        return true;
    };

    const auto faces = Faces.Select([](const SCrystalFace& face) { return face.Mark == 1; });
    std::vector<SGxMeshVertex> vertices;
    std::vector<u32> cornerIndices;
    std::vector<ECrystalFaceKind> kinds;
    for (const SCrystalFace* face : faces) {
        // A ClassMark of 2 tells that the edge is copied with the face, and not by itself.
        for (CCrystalEdge* edge : GetFaceEdges(*face, face->CornerCount)) edge->ClassMark = 2;
        for (CCrystalVertex* corner : face->GetCorners()) {
            if (number(corner)) vertices.push_back({ corner->Position });
            cornerIndices.push_back(corner->Mark);
        }
        kinds.push_back(face->Kind);
    }
    overwritten.BuildFromArrays(vertices, cornerIndices, kinds, true);
    for (SCrystalFace* copy : overwritten.Faces) copy->CopyLookFrom(*faces[copy->Id]);

    const auto getCopy = [&](CCrystalVertex* end) {
        return number(end) ? overwritten.AddVertex(end->Position) : overwritten.Vertices.GetById(end->Mark);
    };
    for (const CCrystalEdge* edge : Edges) {
        if (edge->ClassMark != 1) continue;
        CCrystalVertex* const first = getCopy(edge->Vertex0);
        overwritten.AddEdge(first, getCopy(edge->Vertex1));
    }
    for (CCrystalEdge* copy : overwritten.Edges)
        CopyAttributes(*copy, sources[copy->Vertex0->Id], sources[copy->Vertex1->Id]);
}

void CCrystal::CopyByVerticesTo(CCrystal& overwritten, CCrystalVertices vertices)
{
    ClearFaceMarks();
    ClearEdgeClasses();
    for (const CCrystalVertex* vertex : vertices) {
        for (SCrystalFace* face : vertex->Faces) face->Mark = 1;
        for (CCrystalEdge* edge : vertex->Edges) edge->ClassMark = 1;
    }
    CopyMarkedTo(overwritten);
}
