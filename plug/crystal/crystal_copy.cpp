#include "plug/crystal/crystal.h"
#include "plug/crystal/gx_mesh.h"
#include "plug/crystal/vertex_cells.h"

namespace {

// Gives one new vertex for each place that it is asked for.
class CVertexCopier {
public:
    explicit CVertexCopier(CCrystal& crystal) : m_Crystal(crystal) {}

    CCrystalVertex* Copy(const CCrystalVertex* source)
    {
        CCrystalVertex* copy = m_Copies.FindFirst(source->Position);
        if (!copy) m_Copies.Add(copy = m_Crystal.AddVertex(source->Position));
        return copy;
    }

private:
    CCrystal& m_Crystal;
    CCrystalVertexCells m_Copies{ 0 };
};

// The new edge takes after the one between the vertices that its ends were copied from, if there is one.
void CopyAttributes(CCrystalEdge& edge, const CCrystalVertex* source0, const CCrystalVertex* source1)
{
    if (const CCrystalEdge* const source = CCrystal::FindEdge(source0, source1))
        edge.CopyAttributesFrom(*source, source->Vertex0 != source0);
}

template <class T> T* At(const std::vector<T*>& copies, const T* original)
{
    return original ? copies[original->Id] : nullptr;
}

// Whether two lists hold the same, by a test that is given one of each.
template <class T, class Test> bool AreAlike(const CCrystalList<T>& a, const CCrystalList<T>& b, Test test)
{
    if (a.GetCount() != b.GetCount()) return false;
    auto other = b.begin();
    for (const T* element : a) {
        if (!test(*element, **other)) return false;
        ++other;
    }
    return true;
}

// The places of the living, by their ids.
template <class T> std::vector<u32> GetPlaces(const CCrystalList<T>& list)
{
    std::vector<u32> places(list.GetNextId());
    u32 count = 0;
    for (const T* element : list) places[element->Id] = count++;
    return places;
}

} // namespace

std::unique_ptr<CCrystal> CCrystal::Clone() const
{
    auto clone = std::make_unique<CCrystal>();
    const auto addCopies = []<class T>(const CCrystalList<T>& from, CCrystalList<T>& to) {
        std::vector<T*> copies(from.GetNextId());
        for (const T* element : from) {
            T* const copy = copies[element->Id] = to.Add();
            copy->GroupBits = element->GroupBits;
            copy->Errors = element->Errors;
        }
        return copies;
    };
    const auto vertices = addCopies(Vertices, clone->Vertices);
    const auto edges = addCopies(Edges, clone->Edges);
    const auto faces = addCopies(Faces, clone->Faces);

    for (const CCrystalVertex* vertex : Vertices) {
        CCrystalVertex& copy = *vertices[vertex->Id];
        copy.Position = vertex->Position;
        copy.Faces.reserve(vertex->Faces.size());
        copy.Edges.reserve(vertex->Edges.size());
        for (const SCrystalFace* face : vertex->Faces) copy.Faces.push_back(faces[face->Id]);
        for (const CCrystalEdge* edge : vertex->Edges) copy.Edges.push_back(edges[edge->Id]);
    }
    for (const CCrystalEdge* edge : Edges) {
        CCrystalEdge& copy = *edges[edge->Id];
        static_cast<SCrystalEdgeData&>(copy) = *edge;
        copy.Vertex0 = vertices[edge->Vertex0->Id];
        copy.Vertex1 = vertices[edge->Vertex1->Id];
        copy.CurvePrev = At(edges, edge->CurvePrev);
        copy.CurveNext = At(edges, edge->CurveNext);
        copy.IsStraight = edge->IsStraight;
        copy.m_Guide = At(edges, edge->m_Guide);
        for (const CCrystalEdge* guided : edge->m_Guided) copy.m_Guided.push_back(edges[guided->Id]);
    }
    for (const SCrystalFace* face : Faces) {
        SCrystalFace& copy = *faces[face->Id];
        copy.Kind = face->Kind;
        copy.CornerCount = face->CornerCount;
        for (u32 slot = 0; slot < face->CornerCount; ++slot) copy.Corners[slot] = vertices[face->Corners[slot]->Id];
        copy.CopyLookFrom(*face);
        copy.PlaneGroupId = face->PlaneGroupId;
        copy.Enabled = face->Enabled;
        copy.Normal = face->Normal;
    }
    for (const auto& link : Links)
        for (CCrystalLink* const copy = clone->AddLink(link->Id); const CCrystalVertex* vertex : link->LinkVertices)
            copy->LinkVertices.push_back(vertices[vertex->Id]);
    for (const auto& group : Groups) clone->AddGroup(group->Name, group->Bit);

    clone->SmoothFactors = SmoothFactors;
    clone->BaseVisualLevel = BaseVisualLevel;
    clone->VisualLevels = VisualLevels;
    clone->PlaneGroupCounter = PlaneGroupCounter;
    clone->NextId = NextId;
    clone->DirtyFlags = DirtyFlags;
    return clone;
}

bool CCrystal::HasMeshOf(const CCrystal& other) const
{
    const std::array vertices = { GetPlaces(Vertices), GetPlaces(other.Vertices) };
    const std::array edges = { GetPlaces(Edges), GetPlaces(other.Edges) };
    const auto areSame = [](const auto& places, const auto* a, const auto* b) {
        return a && b ? places[0][a->Id] == places[1][b->Id] : !a && !b;
    };
    return AreAlike(Vertices, other.Vertices,
                    [](const CCrystalVertex& a, const CCrystalVertex& b) { return a.Position == b.Position; }) &&
           AreAlike(Edges, other.Edges,
                    [&](const CCrystalEdge& a, const CCrystalEdge& b) {
                        return static_cast<const SCrystalEdgeData&>(a) == b &&
                               areSame(edges, a.GetGuide(), b.GetGuide()) && areSame(vertices, a.Vertex0, b.Vertex0) &&
                               areSame(vertices, a.Vertex1, b.Vertex1);
                    }) &&
           AreAlike(Faces, other.Faces, [&](const SCrystalFace& a, const SCrystalFace& b) {
               for (u32 slot = 0; slot < a.CornerCount; ++slot)
                   if (!areSame(vertices, a.Corners[slot], b.Corners[slot])) return false;
               return a.Kind == b.Kind && a.PlaneGroupId == b.PlaneGroupId && a.HasLookOf(b);
           });
}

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
        if (!edge->IsAlive || edge->Vertex0->Position == edge->Vertex1->Position) continue; // it would have one end
        CCrystalVertex* const first = copier.Copy(edge->Vertex0);
        copies.push_back(AddEdgeLike(*edge, first, copier.Copy(edge->Vertex1)));
    }
    MarkDirty();
    return copies;
}

void CCrystal::CopyMarkedTo(CCrystal& destination)
{
    constexpr u32 kNotCopied = 0xFFFFFFFF;
    for (CCrystalVertex* vertex : Vertices) vertex->Mark = kNotCopied;
    std::vector<const CCrystalVertex*> sources; // by the id of the copy, which is also their mark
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
        for (CCrystalEdge* edge : GetFaceEdges(*face, face->CornerCount)) edge->ClassMark = 2; // comes with the face
        for (CCrystalVertex* corner : face->GetCorners()) {
            if (number(corner)) vertices.push_back({ corner->Position });
            cornerIndices.push_back(corner->Mark);
        }
        kinds.push_back(face->Kind);
    }
    destination.BuildFromArrays(vertices, cornerIndices, kinds, true);
    for (SCrystalFace* copy : destination.Faces) copy->CopyLookFrom(*faces[copy->Id]);

    const auto getCopy = [&](CCrystalVertex* end) {
        return number(end) ? destination.AddVertex(end->Position) : destination.Vertices.GetById(end->Mark);
    };
    for (const CCrystalEdge* edge : Edges) {
        if (edge->ClassMark != 1) continue;
        CCrystalVertex* const first = getCopy(edge->Vertex0);
        destination.AddEdge(first, getCopy(edge->Vertex1));
    }
    for (CCrystalEdge* copy : destination.Edges)
        CopyAttributes(*copy, sources[copy->Vertex0->Id], sources[copy->Vertex1->Id]);
}

void CCrystal::CopyByVerticesTo(CCrystal& destination, CCrystalVertices vertices)
{
    ClearFaceMarks();
    ClearEdgeClasses();
    for (const CCrystalVertex* vertex : vertices) {
        for (SCrystalFace* face : vertex->Faces) face->Mark = 1;
        for (CCrystalEdge* edge : vertex->Edges) edge->ClassMark = 1;
    }
    CopyMarkedTo(destination);
}
