/*
 * Edits a mesh whose references run both ways: faces know their corners and edges their ends,
 * while each vertex lists the faces and edges that use it. Methods that add, delete or replace
 * elements have to change both sides, because searches such as FindEdge rely on the lists of the
 * vertices. Faces and edges are detached from their vertices before they are killed, and a vertex
 * is killed only once IsUsed denies that it is needed. Face marks are scratch space that the
 * queries share, so a query can overwrite the marks of its caller.
 */
#include "plug/crystal/crystal.h"

#include "core/gm/gm_real.h"

#include <algorithm>

void CCrystal::Clear()
{
    Links.clear(); // before the vertices, because the destructor of a link may still move them
    Faces = {};
    Edges = {};
    Vertices = {};
    MarkDirty();
}

void CCrystal::ResetToDefault()
{
    BuildDefaultShape();
    Update();
}

void CCrystal::TakeAll(CCrystal& other)
{
    if (&other == this) return;
    other.ResetOwnerLinks(); // removes the elements' pointers to links, because the links stay in `other`
    // The vertices are about to leave `other`, so the links that stay there must not go on
    // pointing to them.
    for (const auto& link : other.Links) link->SetVertices({});
    Vertices.TakeAll(other.Vertices);
    Edges.TakeAll(other.Edges);
    Faces.TakeAll(other.Faces);
    MarkDirty();
}

CCrystalVertex* CCrystal::AddVertex(const GmVec3& position)
{
    CCrystalVertex* const vertex = Vertices.Add();
    vertex->Position = position;
    MarkDirty();
    return vertex;
}

// Does not look for an edge that joins the two already; GetOrCreateEdge does.
CCrystalEdge* CCrystal::AddEdge(CCrystalVertex* a, CCrystalVertex* b)
{
    // The end with the lower id becomes Vertex0, in whichever order the caller names the two. Code
    // that depends on the direction has to look at Vertex0 afterwards.
    if (a->Id > b->Id) std::swap(a, b);
    CCrystalEdge* const edge = Edges.Add();
    edge->SetEnds(a, b);
    MarkDirty();
    return edge;
}

// Adds an edge with the curve and marker of `source`. `first` stands for source.Vertex0, `second` for source.Vertex1.
CCrystalEdge* CCrystal::AddEdgeLike(const CCrystalEdge& source, CCrystalVertex* first, CCrystalVertex* second)
{
    CCrystalEdge* const edge = AddEdge(first, second);
    // If `first` has id 7 and `second` id 3, AddEdge has swapped them. The flag is then true,
    // because the new edge runs against the direction of `source`.
    edge->CopyCurveAndMarkerFrom(source, edge->Vertex0 != first);
    return edge;
}

CCrystalEdge* CCrystal::GetOrCreateEdge(CCrystalVertex* a, CCrystalVertex* b)
{
    // No edge joins a vertex to itself, so callers must expect null when both ends are the same.
    if (a == b) return nullptr;
    CCrystalEdge* const edge = FindEdge(a, b);
    return edge ? edge : AddEdge(a, b);
}

// Puts `vertex` into a corner slot of the face. The caller has to remove the face from the list of a vertex that was in
// this slot before.
void CCrystal::SetCorner(SCrystalFace& face, CCrystalVertex* vertex, u32 slot)
{
    face.Corners[slot] = vertex;
    vertex->Faces.reserve(4);
    vertex->Faces.push_back(&face);
}

void CCrystal::HandOverFaces(CCrystalVertex& from, CCrystalVertex& to)
{
    // The list is taken out of `from` before the loop, and each slot is looked up before SetCorner
    // overwrites it. A face with `from` in two slots is listed twice, and each turn replaces one
    // of them.
    for (SCrystalFace* face : std::exchange(from.Faces, {})) SetCorner(*face, &to, face->FindSlot(&from));
}

SCrystalFace* CCrystal::AddFace(ECrystalFaceKind kind, const std::array<CCrystalVertex*, 4>& slots)
{
    SCrystalFace* const face = Faces.Add();
    face->Kind = kind;
    face->CornerCount = GetCornerCount(kind);
    // Only the first CornerCount slots are read, so AddTriangle can leave the fourth one null.
    for (u32 slot = 0; slot < face->CornerCount; ++slot) SetCorner(*face, slots[slot], slot);
    face->UpdateNormal();
    MarkDirty();
    return face;
}

SCrystalFace* CCrystal::AddFaceWithEdges(u32 cornerCount, const std::array<CCrystalVertex*, 4>& slots)
{
    SCrystalFace* const face = AddFace(GetFaceKind(cornerCount, false), slots);
    for (u32 place = 0; place < cornerCount; ++place) {
        // For a triangle, the last turn asks for places 2 and 3, where 3 has to mean the first
        // corner again to close the outline.
        const CCrystalEdge* const edge = GetOrCreateEdge(face->GetCornerAt(place), face->GetCornerAt(place + 1));
        // The face starts flat, and one edge on a curve is enough to make it curved. `edge` is
        // null where two neighbouring corners are the same vertex.
        if (edge && edge->IsOnCurve()) face->Kind = GetFaceKind(cornerCount, true);
    }
    return face;
}

SCrystalFace* CCrystal::AddTriangle(CCrystalVertex* a, CCrystalVertex* b, CCrystalVertex* c)
{
    return AddFaceWithEdges(3, { a, b, c });
}

SCrystalFace* CCrystal::AddQuad(CCrystalVertex* a, CCrystalVertex* b, CCrystalVertex* c, CCrystalVertex* d)
{
    return AddFaceWithEdges(4, { a, b, c, d });
}

// The edges and vertices of the face stay in the mesh, even where no other face uses them.
void CCrystal::DeleteFace(SCrystalFace* face)
{
    if (!face || !face->IsAlive) return;
    // Has to come before Corners is cleared, as the vertices are found through it. A vertex that
    // lists the face twice loses both entries.
    for (CCrystalVertex* corner : face->GetCorners()) std::erase(corner->Faces, face);
    face->Corners = {};
    face->CornerCount = 0;
    face->Material = {};
    Faces.Kill(*face);
    MarkDirty();
}

// Leaves the end vertices in the mesh even if they are now unused, unlike DeleteEdge.
// ReplaceVertex needs this, because it goes on working with both vertices.
void CCrystal::RemoveEdge(CCrystalEdge& edge)
{
    edge.LeaveEnds();
    edge.LeaveGuides();
    Edges.Kill(edge);
    MarkDirty();
}

void CCrystal::DeleteEdge(CCrystalEdge* edge)
{
    if (!edge || !edge->IsAlive) return;
    // The ends are noted first, because RemoveEdge detaches the edge from them.
    const std::array ends = { edge->Vertex0, edge->Vertex1 };
    RemoveEdge(*edge);
    for (CCrystalVertex* end : ends) DeleteVertexIfUnused(end);
}

void CCrystal::DeleteVertexIfUnused(CCrystalVertex* vertex)
{
    if (!vertex || !vertex->IsAlive || vertex->IsUsed()) return;
    // Links hold plain pointers to vertices, so they have to let go of this one before it is
    // killed.
    for (const auto& link : Links) link->RemoveVertexPair(vertex);
    Vertices.Kill(*vertex);
    MarkDirty();
}

void CCrystal::DeleteUnusedVertices()
{
    for (CCrystalVertex* vertex : Vertices) DeleteVertexIfUnused(vertex);
}

void CCrystal::ReplaceVertex(CCrystalVertex* keep, CCrystalVertex* old)
{
    if (keep == old || !keep->IsAlive || !old->IsAlive) return;
    HandOverFaces(*old, *keep);
    // The loop runs over a list taken out of `old`, because detaching or moving an edge can change
    // the lists of its vertices.
    for (CCrystalEdge* edge : std::exchange(old->Edges, {})) {
        CCrystalVertex* const other = edge->GetOtherEnd(old);
        // With A kept and B replaced, the edge A-B would join A to itself and is removed, while
        // B-C becomes A-C. The kept vertex takes the same end that `old` had, so the direction of
        // the edge stays. If there was an edge A-C before, both remain.
        if (other == keep || other == old)
            RemoveEdge(*edge);
        else if (edge->Vertex0 == old)
            edge->SetEnds(keep, other);
        else
            edge->SetEnds(other, keep);
    }
    // Has to come before the deletion, which would make the links drop the pairs of `old` instead
    // of passing them to `keep`.
    for (const auto& link : Links) std::ranges::replace(link->LinkVertices, old, keep);
    DeleteVertexIfUnused(old);
}

CCrystalEdge* CCrystal::FindEdge(const CCrystalVertex* a, const CCrystalVertex* b)
{
    // Both ends list the edge, so searching the shorter of the two lists is enough.
    if (b->Edges.size() < a->Edges.size()) std::swap(a, b);
    for (CCrystalEdge* edge : a->Edges)
        if (edge->GetOtherEnd(a) == b) return edge;
    return nullptr;
}

CCrystalVertex* CCrystal::FindVertexAt(const GmVec3& position) const
{
    return Vertices.FindFirst([&](const CCrystalVertex& vertex) { return vertex.Position == position; });
}

CCrystalVertex* CCrystal::FindMarkedVertexAt(const GmVec3& position, u32 mark) const
{
    return Vertices.FindFirst(
        [&](const CCrystalVertex& vertex) { return vertex.Mark == mark && vertex.Position == position; });
}

// An exact match wins even if a near vertex comes earlier. Otherwise the result is the first
// vertex within the limit, not the nearest. The limit is a squared distance: 0.01 stands for 0.1.
CCrystalVertex* CCrystal::FindVertexNear(const GmVec3& position, float squaredLimit) const
{
    if (CCrystalVertex* const exact = FindVertexAt(position)) return exact;
    return Vertices.FindFirst(
        [&](const CCrystalVertex& vertex) { return SquaredLength(vertex.Position - position) < squaredLimit; });
}

static void SortWithoutRepeats(std::vector<CCrystalEdge*>& edges)
{
    // Sorting brings repeats together, which std::unique needs, and makes the order depend on ids
    // instead of memory addresses.
    std::ranges::sort(edges, {}, &CCrystalEdge::Id);
    edges.erase(std::unique(edges.begin(), edges.end()), edges.end());
}

std::vector<CCrystalEdge*> CCrystal::GetEdgesAt(CCrystalVertices vertices)
{
    std::vector<CCrystalEdge*> edges;
    // An edge with both ends in `vertices` is collected twice here, and the repeat is removed
    // afterwards.
    for (const CCrystalVertex* vertex : vertices) edges.insert(edges.end(), vertex->Edges.begin(), vertex->Edges.end());
    SortWithoutRepeats(edges);
    return edges;
}

std::vector<CCrystalEdge*> CCrystal::GetFaceEdges(const SCrystalFace& face, u32 maxCount)
{
    std::vector<CCrystalEdge*> edges;
    for (u32 place = 0; place < face.CornerCount; ++place) {
        const CCrystalVertex *a = face.GetCornerAt(place), *b = face.GetCornerAt(place + 1);
        if (b->Edges.size() < a->Edges.size()) std::swap(a, b);
        // Does not stop at the first match, because several edges can join the same two vertices.
        for (CCrystalEdge* edge : a->Edges)
            if (edge->GetOtherEnd(a) == b) edges.push_back(edge);
    }
    SortWithoutRepeats(edges);
    // The edges are sorted by now, so those with the highest ids are dropped: of 3, 5, 8 and 9, a
    // limit of 3 keeps 3, 5 and 8.
    if (edges.size() > maxCount) edges.resize(maxCount);
    return edges;
}

std::vector<CCrystalEdge*> CCrystal::GetEdgesOfFaces(CCrystalFaces faces)
{
    // With the marks, testing whether a face belongs to `faces` takes one look instead of a
    // search. Marks set earlier are lost, and the new ones remain after the call.
    ClearFaceMarks();
    for (SCrystalFace* face : faces) face->Mark = 1;
    return Edges.Select([](const CCrystalEdge& edge) {
        const auto [count, first, second] = edge.GetSharedFacesInAnyOrder();
        return (first && first->Mark) || (second && second->Mark);
    });
}

GmVec3 CCrystal::GetVertexNormal(const CCrystalVertex& vertex, SCrystalFace& face) const
{
    // A group without a factor is changed to 0 in the face itself, so this query can modify the
    // mesh. It also decides which neighbours count as the same group below. Without any factors,
    // the result is the plain face normal.
    if (face.SmoothGroup >= SmoothFactors.size()) face.SmoothGroup = 0;
    const float factor = SmoothFactors.empty() ? 0 : SmoothFactors[face.SmoothGroup];
    GmVec3 mean;
    if (factor != 0)
        for (const SCrystalFace* other : vertex.Faces)
            if (other->SmoothGroup == face.SmoothGroup) mean += other->Normal;
    // The sum is brought to length 1 first, so that the number of faces at the vertex does not
    // shift the blend. A factor of 1 then gives the smooth normal, 0 the face's own, and 0.25 a
    // mix of one quarter to three quarters.
    mean.Normalize();
    GmVec3 normal = mean * factor + face.Normal * (1 - factor);
    normal.Normalize();
    return normal;
}

void CCrystal::ClearVertexMarks()
{
    for (CCrystalVertex* vertex : Vertices) vertex->Mark = 0;
}

void CCrystal::ClearEdgeClasses()
{
    for (CCrystalEdge* edge : Edges) edge->ClassMark = 0;
}

void CCrystal::ClearFaceMarks()
{
    for (SCrystalFace* face : Faces) face->Mark = 0;
}

SCrystalGroup* CCrystal::AddGroup(const CFastString& name, u32 bit)
{
    // Groups holds pointers, so the returned address stays valid when the list grows. Names are
    // not compared here; if two groups share one, FindGroup returns the first.
    return Groups.emplace_back(new SCrystalGroup{ name, bit }).get();
}

SCrystalGroup* CCrystal::FindGroup(std::string_view name) const
{
    const auto found = std::ranges::find_if(Groups, [&](const auto& group) { return group->Name == name; });
    return found == Groups.end() ? nullptr : found->get();
}

template <class Do> void CCrystal::ForEachElement(Do call)
{
    for (SCrystalFace* face : Faces) call(*face);
    for (CCrystalEdge* edge : Edges) call(*edge);
    for (CCrystalVertex* vertex : Vertices) call(*vertex);
}

void CCrystal::ClearGroup(const SCrystalGroup& group)
{
    ForEachElement([&](SCrystalElement& element) { element.SetInGroup(group, false); });
}

// Membership in `to` is overwritten, whereas AddGroupToGroup only adds to it. With A and B in
// `from`, and B and C in `to`, copying leaves A and B in `to`, and adding leaves A, B and C.
void CCrystal::CopyGroupMembership(const SCrystalGroup& from, const SCrystalGroup& to)
{
    ForEachElement([&](SCrystalElement& element) { element.SetInGroup(to, element.IsInGroup(from)); });
}

void CCrystal::AddGroupToGroup(const SCrystalGroup& from, const SCrystalGroup& to)
{
    ForEachElement([&](SCrystalElement& element) {
        if (element.IsInGroup(from)) element.SetInGroup(to, true);
    });
}

// The kind is derived from the corner count again, so triangles stay triangles and quads stay
// quads.
void CCrystal::MakeFacesCurved(CCrystalFaces faces)
{
    for (SCrystalFace* face : faces) face->Kind = GetFaceKind(face->CornerCount, true);
    MarkDirty();
}

void CCrystal::MakeFacesFlat(CCrystalFaces faces)
{
    for (SCrystalFace* face : faces) face->Kind = GetFaceKind(face->CornerCount, false);
    MarkDirty();
}

// Either all the faces get the new group or none does. Only the directions of the normals are
// compared, so faces at different heights can share a group, but faces that look in opposite
// directions cannot.
bool CCrystal::SetPlaneGroup(CCrystalFaces parallelFaces)
{
    const auto fits = [&](const SCrystalFace* face) {
        const GmVec3 &a = face->Normal, &b = parallelFaces[0]->Normal;
        return face->PlaneGroupId == SCrystalFace::kNoPlaneGroup && RealsAreNearlyEqual(a.x, b.x) &&
               RealsAreNearlyEqual(a.y, b.y) && RealsAreNearlyEqual(a.z, b.z);
    };
    // The test for an empty list has to come first, because `fits` compares each face with the
    // first one.
    if (parallelFaces.empty() || !std::ranges::all_of(parallelFaces, fits)) return false;
    for (SCrystalFace* face : parallelFaces) face->PlaneGroupId = s32(PlaneGroupCounter);
    // The number moves on only when a group has been made, and ClearPlaneGroup does not turn it
    // back.
    ++PlaneGroupCounter;
    MarkDirty();
    return true;
}

// A face has to pass through here before SetPlaneGroup accepts it for another group.
void CCrystal::ClearPlaneGroup(CCrystalFaces faces)
{
    for (SCrystalFace* face : faces) face->PlaneGroupId = SCrystalFace::kNoPlaneGroup;
    MarkDirty();
}
