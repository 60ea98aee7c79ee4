#include "plug/crystal/crystal.h"

#include <unordered_map>

namespace {

// Finds the edges before and after an edge on its curve. If more than two edges of a curve meet at a vertex, only the
// first two are found.
class CCurveJoints {
public:
    explicit CCurveJoints(const CCrystalList<CCrystalEdge>& edges)
    {
        for (CCrystalEdge* edge : edges) {
            if (!edge->IsOnCurve()) continue;
            for (const CCrystalVertex* end : { edge->Vertex0, edge->Vertex1 }) {
                auto& [first, second] = m_Joints[GetKey(*edge, *end)];
                if (!first)
                    first = edge;
                else if (!second && first != edge)
                    second = edge;
            }
        }
    }
    CCrystalEdge* FindNeighbour(const CCrystalEdge& edge, const CCrystalVertex& end) const
    {
        if (!edge.IsOnCurve()) return nullptr;
        const auto [first, second] = m_Joints.at(GetKey(edge, end));
        return second && first != &edge ? first : second;
    }

private:
    static u64 GetKey(const CCrystalEdge& edge, const CCrystalVertex& end)
    {
        return u64(end.Id) << 32 | u32(edge.CurveId);
    }

    std::unordered_map<u64, std::array<CCrystalEdge*, 2>> m_Joints;
};

void UpdateEdgeCurve(CCrystalEdge& edge, const CCurveJoints& joints)
{
    edge.CurvePrev = joints.FindNeighbour(edge, *edge.Vertex0);
    edge.CurveNext = joints.FindNeighbour(edge, *edge.Vertex1);
    const auto [count, first, second] = edge.GetSharedFacesInAnyOrder();
    edge.IsStraight = !edge.GetGuide() && ((first && !first->IsCurved()) || (second && !second->IsCurved()));
}

} // namespace

// A link joins this mesh to another one at a seam. During the update, this mesh contains copies of the other mesh's
// faces and edges at the seam, because these, too, decide how the edges there are curved.
void CCrystal::Update()
{
    if (!DirtyFlags) return;
    const u32 firstVertex = Vertices.GetNextId(), firstEdge = Edges.GetNextId(), firstFace = Faces.GetNextId();
    ResetOwnerLinks();
    for (const auto& link : Links)
        if (link->IsActive()) RebuildLink(*link);

    const CCurveJoints joints(Edges);
    for (CCrystalEdge* edge : Edges) UpdateEdgeCurve(*edge, joints);
    for (CCrystalEdge* edge : Edges) edge->UpdateShape();
    for (SCrystalFace* face : Faces) face->UpdateNormal();

    for (const auto& link : Links)
        if (link->IsActive()) DeleteLinkOwned(*link);
    Vertices.FreeDeadAtEnd(firstVertex); // frees the copies from other meshes, to which no other code has pointers
    Edges.FreeDeadAtEnd(firstEdge);
    Faces.FreeDeadAtEnd(firstFace);
    DirtyFlags = 0;
}

CCrystalLink* CCrystal::AddLink(s32 idOrNone)
{
    Links.push_back(std::make_unique<CCrystalLink>(*this));
    Links.back()->Id = idOrNone;
    return Links.back().get();
}

void CCrystal::ResetOwnerLinks()
{
    for (SCrystalFace* face : Faces) face->OwnerLink = nullptr;
    for (CCrystalEdge* edge : Edges) edge->OwnerLink = nullptr;
}

void CCrystal::RebuildLink(CCrystalLink& link)
{
    constexpr float kWeldLimit = 0.001f;
    if (!link.IsActive()) return;
    link.MakeVertexPairsMeet();
    CCrystal region;
    link.GetPartner()->OwnerCrystal->CopyByVerticesTo(region, link.GetPartner()->LinkVertices);
    region.Transform(link.Transform);
    const auto faces = region.Faces.GetAll();
    const auto edges = region.Edges.GetAll();
    const auto looseEdges = region.Edges.Select([](const CCrystalEdge& edge) { return !edge.GetSharedFaces().Count; });

    TakeAll(region);
    for (SCrystalFace* face : faces) face->OwnerLink = &link;
    for (CCrystalEdge* edge : edges) edge->OwnerLink = &link;
    WeldFaces(faces, kWeldLimit);
    WeldEdges(looseEdges, kWeldLimit);
}

void CCrystal::DeleteLinkOwned(const CCrystalLink& link)
{
    for (SCrystalFace* face : Faces)
        if (face->OwnerLink == &link) DeleteFace(face);
    for (CCrystalEdge* edge : Edges)
        if (edge->OwnerLink == &link) DeleteEdge(edge);
}
