#include "plug/crystal/crystal.h"

// Of the first two edges of the curve at the end, the other one.
static CCrystalEdge* FindCurveNeighbour(const CCrystalEdge& edge, const CCrystalVertex& end)
{
    CCrystalEdge* first = nullptr;
    for (CCrystalEdge* other : end.Edges) {
        if (other->CurveId != edge.CurveId) continue;
        if (first) return first == &edge ? other : first;
        first = other;
    }
    return nullptr;
}

void CCrystal::UpdateEdgeCurve(CCrystalEdge& edge)
{
    edge.CurvePrev = edge.IsOnCurve() ? FindCurveNeighbour(edge, *edge.Vertex0) : nullptr;
    edge.CurveNext = edge.IsOnCurve() ? FindCurveNeighbour(edge, *edge.Vertex1) : nullptr;
    const auto [count, first, second] = edge.GetSharedFacesInAnyOrder();
    edge.IsStraight = !edge.GetGuide() && ((first && !first->IsCurved()) || (second && !second->IsCurved()));
}

// While curves and guides are worked out, what lies beyond the links is part of the mesh.
void CCrystal::Update()
{
    if (!DirtyFlags) return;
    const u32 firstVertex = Vertices.GetNextId(), firstEdge = Edges.GetNextId(), firstFace = Faces.GetNextId();
    ResetOwnerLinks();
    for (const auto& link : Links)
        if (link->IsActive()) RebuildLink(*link);

    for (CCrystalEdge* edge : Edges) UpdateEdgeCurve(*edge);
    for (CCrystalEdge* edge : Edges) edge->UpdateShape();
    for (SCrystalFace* face : Faces) face->UpdateNormal();

    for (const auto& link : Links)
        if (link->IsActive()) DeleteLinkOwned(*link);
    Vertices.FreeDeadFrom(firstVertex); // nobody outside has seen these
    Edges.FreeDeadFrom(firstEdge);
    Faces.FreeDeadFrom(firstFace);
    DirtyFlags = 0;
}

CCrystalLink* CCrystal::AddLink(s32 id)
{
    Links.push_back(std::make_unique<CCrystalLink>(*this));
    Links.back()->Id = id;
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
    link.Sync();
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
