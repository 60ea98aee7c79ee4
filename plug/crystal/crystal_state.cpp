/*
 * Turns a mesh into plain arrays and back, and compares a mesh with such arrays. Ids can have
 * gaps, so every reference is translated from an id to a place in list order. Vertices must
 * therefore be walked before the edges and faces that refer to them, and references between edges
 * are translated once all edges have a place. Restore creates all elements first and then connects
 * them by these places.
 */
#include "plug/crystal/crystal_state.h"

#include <algorithm>

// For the id of each element in a list, its place among the elements that are not deleted.
struct CCrystalState::SPlaces : std::vector<u32> {
    // The size comes from the next id, not the count, because ids index the table: live ids 0, 2
    // and 5 get places 0, 1 and 2.
    template <class T> explicit SPlaces(const CCrystalList<T>& list) : std::vector<u32>(list.GetNextId()) {}

    u32 Add(u32 id) { return (*this)[id] = Count++; }

    u32 Count = 0;
};

CCrystalState::SEdge CCrystalState::Describe(const CCrystalEdge& edge, const SPlaces& vertices)
{
    // Only the SCrystalEdgeData part of the edge is copied here. Both ends must already have their
    // places.
    return { edge, vertices[edge.Vertex0->Id], vertices[edge.Vertex1->Id] };
}

CCrystalState::SFace CCrystalState::Describe(const SCrystalFace& face, const SPlaces& vertices)
{
    // Corners starts as zeros, so the unused fourth slot of a triangle cannot make two equal faces
    // differ.
    SFace state{ face.Kind, {}, face.PlaneGroupId, face.SmoothGroup, face.UvLayerCount, face.Material };
    for (u32 slot = 0; slot < face.CornerCount; ++slot) state.Corners[slot] = vertices[face.Corners[slot]->Id];
    return state;
}

static std::span<const GmVec2> GetUvs(const SCrystalFace& face, u32 layer)
{
    return { face.UvLayers[layer].Uv.data(), face.CornerCount };
}

void CCrystalState::Take(const CCrystal& mesh)
{
    // Clearing keeps the capacity, so taking a mesh of similar size again needs few allocations.
    const auto restart = [](size_t count, auto&... lists) { (lists.clear(), ...), (lists.reserve(count), ...); };
    restart(mesh.Vertices.GetCount(), m_Positions, m_VertexGroups);
    restart(mesh.Edges.GetCount(), m_Edges, m_EdgeGroups, m_AreStraight);
    restart(mesh.Faces.GetCount(), m_Faces, m_FaceGroups);
    restart(4 * mesh.Faces.GetCount(), m_Uvs);
    restart(0, m_Guides, m_CurvePrevs, m_CurveNexts, m_Links, m_Groups);

    SPlaces vertices(mesh.Vertices), edges(mesh.Edges);
    for (const CCrystalVertex* vertex : mesh.Vertices) {
        vertices.Add(vertex->Id);
        m_Positions.push_back(vertex->Position);
        m_VertexGroups.push_back(vertex->GroupBits);
    }
    for (const CCrystalEdge* edge : mesh.Edges) {
        const u32 place = edges.Add(edge->Id);
        m_Edges.push_back(Describe(*edge, vertices));
        m_EdgeGroups.push_back(edge->GroupBits);
        m_AreStraight.push_back(edge->IsStraight);
        // The pair holds the guide's id for now, because the guide may come later in the list and
        // have no place yet. With live ids 0, 2 and 5, { 0, 5 } becomes { 0, 2 } after the loop.
        if (edge->GetGuide()) m_Guides.push_back({ place, edge->GetGuide()->Id });
        if (edge->CurvePrev) m_CurvePrevs.push_back({ place, edge->CurvePrev->Id });
        if (edge->CurveNext) m_CurveNexts.push_back({ place, edge->CurveNext->Id });
    }
    for (std::vector<SPair>* pairs : { &m_Guides, &m_CurvePrevs, &m_CurveNexts })
        for (SPair& pair : *pairs) pair.Other = edges[pair.Other];
    for (const SCrystalFace* face : mesh.Faces) {
        m_Faces.push_back(Describe(*face, vertices));
        m_FaceGroups.push_back(face->GroupBits);
        for (u32 layer = 0; layer < face->UvLayerCount; ++layer) {
            const auto uvs = GetUvs(*face, layer);
            m_Uvs.insert(m_Uvs.end(), uvs.begin(), uvs.end());
        }
    }
    // `copy` lasts only for the inner loop, so the next emplace_back cannot leave it dangling. A
    // link without vertices is still stored.
    for (const auto& link : mesh.Links)
        for (SLink& copy = m_Links.emplace_back(SLink{ link->Id, {} });
             const CCrystalVertex* vertex : link->LinkVertices)
            copy.Vertices.push_back(vertices[vertex->Id]);
    for (const auto& group : mesh.Groups) m_Groups.push_back(*group);

    m_SmoothGroupFactors = mesh.SmoothFactors;
    m_BaseVisualLevel = mesh.BaseVisualLevel;
    m_VisualLevels = mesh.VisualLevels;
    m_PlaneGroupCounter = mesh.PlaneGroupCounter;
    m_NextId = mesh.NextId;
    m_DirtyFlags = mesh.DirtyFlags;
}

// Elements are compared in list order, so the same shape with its vertices listed differently does
// not match. Links, groups, curve neighbours and IsStraight are not compared.
bool CCrystalState::HasSameElementsAs(const CCrystal& mesh) const
{
    // Equal counts also keep the places and iterators below within the stored arrays.
    if (mesh.Vertices.GetCount() != m_Positions.size() || mesh.Edges.GetCount() != m_Edges.size() ||
        mesh.Faces.GetCount() != m_Faces.size())
        return false;
    SPlaces vertices(mesh.Vertices), edges(mesh.Edges);
    for (const CCrystalVertex* vertex : mesh.Vertices)
        if (vertex->Position != m_Positions[vertices.Add(vertex->Id)]) return false;
    std::vector<SPair> guides;
    for (const CCrystalEdge* edge : mesh.Edges) {
        const u32 place = edges.Add(edge->Id);
        if (Describe(*edge, vertices) != m_Edges[place]) return false;
        if (edge->GetGuide()) guides.push_back({ place, edge->GetGuide()->Id });
    }
    for (SPair& pair : guides) pair.Other = edges[pair.Other];
    auto state = m_Faces.begin();
    auto uv = m_Uvs.begin();
    for (const SCrystalFace* face : mesh.Faces) {
        // This must come before the UV comparison: equal kinds and layer counts ensure that `uv`
        // advances just as far as Take wrote for this face.
        if (Describe(*face, vertices) != *state++) return false;
        for (u32 layer = 0; layer < face->UvLayerCount; ++layer, uv += face->CornerCount)
            if (!std::ranges::equal(GetUvs(*face, layer), std::span(uv, face->CornerCount))) return false;
    }
    return guides == m_Guides;
}

std::unique_ptr<CCrystal> CCrystalState::Restore() const
{
    auto mesh = std::make_unique<CCrystal>();
    // Adds one element for each entry of `groups`. All elements exist before any are connected, so
    // a reference may point forwards.
    const auto addAll = []<class T>(CCrystalList<T>& list, const std::vector<u32>& groups) {
        std::vector<T*> added;
        for (const u32 bits : groups) {
            added.push_back(list.Add());
            added.back()->GroupBits = bits;
        }
        return added;
    };
    const auto vertices = addAll(mesh->Vertices, m_VertexGroups);
    const auto edges = addAll(mesh->Edges, m_EdgeGroups);
    const auto faces = addAll(mesh->Faces, m_FaceGroups);

    for (u32 i = 0; i < vertices.size(); ++i) vertices[i]->Position = m_Positions[i];
    for (u32 i = 0; i < edges.size(); ++i) {
        static_cast<SCrystalEdgeData&>(*edges[i]) = m_Edges[i];
        edges[i]->Vertex0 = vertices[m_Edges[i].Vertex0];
        edges[i]->Vertex1 = vertices[m_Edges[i].Vertex1];
        edges[i]->IsStraight = m_AreStraight[i];
        for (CCrystalVertex* end : { edges[i]->Vertex0, edges[i]->Vertex1 }) end->Edges.push_back(edges[i]);
    }
    // Both directions are set directly instead of through SetGuide, so the order of the pairs does
    // not matter, even for chains of guides.
    for (const auto& [edge, guide] : m_Guides) {
        edges[edge]->m_Guide = edges[guide];
        edges[guide]->m_Guided.push_back(edges[edge]);
    }
    for (const auto& [edge, previous] : m_CurvePrevs) edges[edge]->CurvePrev = edges[previous];
    for (const auto& [edge, next] : m_CurveNexts) edges[edge]->CurveNext = edges[next];
    auto uv = m_Uvs.begin();
    for (u32 i = 0; i < faces.size(); ++i) {
        SCrystalFace& face = *faces[i];
        const SFace& state = m_Faces[i];
        face.Kind = state.Kind;
        // The count is not stored but follows from the kind. It also sets the step through m_Uvs:
        // a triangle with two layers takes 6 entries.
        face.CornerCount = GetCornerCount(state.Kind);
        for (u32 slot = 0; slot < face.CornerCount; ++slot)
            CCrystal::SetCorner(face, vertices[state.Corners[slot]], slot);
        face.PlaneGroupId = state.PlaneGroupId;
        face.SmoothGroup = state.SmoothGroup;
        face.Material = state.Material;
        face.UvLayerCount = state.UvLayerCount;
        for (u32 layer = 0; layer < face.UvLayerCount; ++layer, uv += face.CornerCount)
            std::copy_n(uv, face.CornerCount, face.UvLayers[layer].Uv.begin());
        // The state holds no normal, so it is renewed once the corners and their positions are in
        // place.
        face.UpdateNormal();
    }
    for (const SLink& link : m_Links)
        for (CCrystalLink* const copy = mesh->AddLink(link.Id); const u32 vertex : link.Vertices)
            copy->LinkVertices.push_back(vertices[vertex]);
    for (const SCrystalGroup& group : m_Groups) mesh->AddGroup(group.Name, group.Bit);

    // These values are set last, so the mesh ends up with the stored counters and flags whatever
    // the calls above did to them.
    mesh->SmoothFactors = m_SmoothGroupFactors;
    mesh->BaseVisualLevel = m_BaseVisualLevel;
    mesh->VisualLevels = m_VisualLevels;
    mesh->PlaneGroupCounter = m_PlaneGroupCounter;
    mesh->NextId = m_NextId;
    mesh->DirtyFlags = m_DirtyFlags;
    return mesh;
}
