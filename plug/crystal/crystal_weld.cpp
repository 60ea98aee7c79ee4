#include "plug/crystal/crystal.h"
#include "plug/crystal/vertex_cells.h"

#include <algorithm>

namespace {

// Joins edges to targets nearby, which keep their vertices. The targets are the edges with the ClassMark
// kEdgeOpenOutside.
class CWelder {
public:
    CWelder(CCrystal& crystal, float squaredLimit)
        : m_Crystal(crystal), m_SquaredLimit(squaredLimit), m_TargetEnds(squaredLimit)
    {
        for (CCrystalVertex* vertex : crystal.Vertices)
            if (std::ranges::any_of(vertex->Edges, IsTarget)) m_TargetEnds.Add(vertex);
    }

    // Moves the ends of `edge` to those of targets nearby. Returns the target on which `edge` comes to lie, or null if
    // there is none. The ends of `edge` may have moved even then.
    CCrystalEdge* Join(CCrystalEdge& edge)
    {
        for (CCrystalEdge* target = FindNextTarget(edge, 0); target; target = FindNextTarget(edge, target->Id + 1)) {
            JoinEnds(edge, *target);
            if (!edge.IsAlive) break; // both ends were joined to the same vertex, so the edge is gone
            if (edge.Vertex0 == target->Vertex0 && edge.Vertex1 == target->Vertex1) return target;
        }
        return nullptr;
    }

private:
    static bool IsTarget(const CCrystalEdge* edge) { return edge->ClassMark == kEdgeOpenOutside; }

    bool AreClose(const CCrystalVertex* a, const CCrystalVertex* b) const
    {
        return a != b && SquaredLength(a->Position - b->Position) < m_SquaredLimit;
    }

    // Returns the first target, from the id `firstId` on, that has an end at or near an end of `edge`.
    CCrystalEdge* FindNextTarget(const CCrystalEdge& edge, u32 firstId)
    {
        CCrystalEdge* next = nullptr;
        for (const CCrystalVertex* end : { edge.Vertex0, edge.Vertex1 })
            for (const CCrystalVertex* near : m_TargetEnds.FindAll(end->Position))
                for (CCrystalEdge* other : near->Edges)
                    if (IsTarget(other) && other->Id >= firstId && (!next || other->Id < next->Id)) next = other;
        return next;
    }

    void JoinEnds(const CCrystalEdge& edge, const CCrystalEdge& target)
    {
        const std::array ends = { edge.Vertex0, edge.Vertex1 }, targetEnds = { target.Vertex0, target.Vertex1 };
        for (u32 end = 0; end < 2; ++end)
            for (u32 targetEnd = 0; targetEnd < 2; ++targetEnd) {
                if (!AreClose(ends[end], targetEnds[targetEnd])) continue;
                m_Crystal.ReplaceVertex(targetEnds[targetEnd], ends[end]);
                if (AreClose(ends[1 - end], targetEnds[1 - targetEnd]))
                    m_Crystal.ReplaceVertex(targetEnds[1 - targetEnd], ends[1 - end]);
                return;
            }
    }

    CCrystal& m_Crystal;
    const float m_SquaredLimit;
    CCrystalVertexCells m_TargetEnds;
};

} // namespace

void CCrystal::MergeVertices(CCrystalVertex* keep, CCrystalVertex* old)
{
    if (keep == old || !keep->IsAlive || !old->IsAlive) return;
    const bool wereJoined = FindEdge(keep, old);
    ReplaceVertex(keep, old);
    for (SCrystalFace* face : std::vector(keep->Faces))
        if (face->HasDuplicateCorner()) DeleteFace(face);
    for (CCrystalEdge* edge : std::vector(keep->Edges))
        if (FindEdge(edge->Vertex0, edge->Vertex1) != edge) RemoveEdge(*edge);
    if (wereJoined) DeleteVertexIfUnused(keep); // `keep` may be unused, because its edge to `old` is gone
}

u32 CCrystal::Weld(float maxEdgeGap)
{
    MarkDirty();
    const float squaredLimit = maxEdgeGap * maxEdgeGap;
    const auto wouldCollapse = [&](const CCrystalEdge& edge) {
        return edge.ClassMark != kEdgeLoose &&
               SquaredLength(edge.Vertex1->Position - edge.Vertex0->Position) < squaredLimit;
    };
    if (Edges.FindFirst(wouldCollapse)) return 0;

    CWelder welder(*this, squaredLimit);
    u32 count = 0;
    for (CCrystalEdge* edge : Edges) {
        CCrystalEdge* const target = edge->ClassMark == kEdgeOpenInside ? welder.Join(*edge) : nullptr;
        if (!target) continue;
        if (!target->IsOnCurve()) target->CurveId = edge->CurveId;
        if (!edge->OwnerLink) target->OwnerLink = nullptr;
        RemoveEdge(*edge);
        ++count;
    }
    DeleteUnusedVertices();
    return count;
}

u32 CCrystal::WeldFaces(CCrystalFaces faces, float maxEdgeGap)
{
    ClassifyForFaces(faces);
    return Weld(maxEdgeGap);
}

u32 CCrystal::WeldEdges(CCrystalEdges edges, float maxEdgeGap)
{
    for (CCrystalEdge* edge : Edges) edge->ClassMark = kEdgeOpenOutside;
    for (CCrystalEdge* edge : edges) edge->ClassMark = kEdgeOpenInside;
    return Weld(maxEdgeGap);
}
