#include "plug/crystal/edge.h"

#include "core/gm/gm_real.h"
#include "plug/crystal/face.h"

#include <algorithm>

// An edge may be guided by another edge, which may have a guide, too. SetGuide refuses a guide that begins a longer
// chain than this, because Evaluate follows the chain to its end each time.
constexpr u32 kMaxGuideDepth = 256;

namespace {

u32 ReverseDirection(u32 direction) { return direction == 1 ? 2 : direction == 2 ? 1 : direction; }

CCrystalEdge::SSharedFaces FindSharedFaces(const CCrystalVertex& walked, const CCrystalVertex& other)
{
    CCrystalEdge::SSharedFaces shared;
    for (SCrystalFace* face : walked.Faces)
        for (const CCrystalVertex* corner : face->GetCorners())
            if (corner == &other) (++shared.Count == 2 ? shared.Second : shared.First) = face;
    return shared;
}

GmVec3 GetDirection(GmVec3 vector)
{
    vector.Normalize();
    return vector;
}

// Returns `point`, moved so that its distance from `end` is between half and twice `edgeLength`, because a curve
// overshoots or kinks where the distances between its points differ too much.
GmVec3 LimitDistance(const GmVec3& point, const GmVec3& end, float edgeLength)
{
    const float distance = Length(point - end), limited = ClampReal(distance, edgeLength / 2, 2 * edgeLength);
    return distance == limited || distance == 0 ? point : end + (point - end) * (limited / distance);
}

// Returns the control point beyond one end of an edge. The point follows `neighbour`, which carries the curve on, or
// the edge's own line if `neighbour` is null.
GmVec3 GetOuterControlPoint(const CCrystalVertex& end, const CCrystalVertex& otherEnd, const CCrystalEdge* neighbour)
{
    const float length = Length(otherEnd.Position - end.Position);
    GmVec3 point = neighbour ? neighbour->GetOtherEnd(&end)->Position : end.Position * 2 - otherEnd.Position;
    if (neighbour && neighbour->IsStraight && !neighbour->GetGuide()) // the curve continues the neighbour's line
        point = otherEnd.Position + GetDirection(point - end.Position) * (2 * length);
    return LimitDistance(point, end.Position, length);
}

// The tangent at one end of an edge, towards its other end.
GmVec3 GetInwardTangent(const CCrystalVertex& end, const CCrystalVertex& otherEnd, const CCrystalEdge* neighbour)
{
    const GmVec3 chord = otherEnd.Position - end.Position;
    if (!neighbour) return chord * 2;
    const GmVec3& beyond = neighbour->GetOtherEnd(&end)->Position;
    if (neighbour->IsStraight) return GetDirection(end.Position - beyond) * (2 * Length(chord));
    return otherEnd.Position - LimitDistance(beyond, end.Position, Length(chord));
}

} // namespace

CCrystalEdge::SSharedFaces CCrystalEdge::GetSharedFaces() const
{
    return IsAlive ? FindSharedFaces(*Vertex0, *Vertex1) : SSharedFaces();
}

CCrystalEdge::SSharedFaces CCrystalEdge::GetSharedFacesInAnyOrder() const
{
    if (IsAlive && Vertex1->Faces.size() < Vertex0->Faces.size())
        if (const SSharedFaces shared = FindSharedFaces(*Vertex1, *Vertex0); shared.Count <= 2) return shared;
    return GetSharedFaces();
}

void CCrystalEdge::CopyCurveAndMarkerFrom(const CCrystalEdge& source, bool isReversed)
{
    CurveId = source.CurveId;
    Marker = source.Marker;
    MarkerDirection = isReversed ? ReverseDirection(source.MarkerDirection) : source.MarkerDirection;
}

void CCrystalEdge::SetEnds(CCrystalVertex* first, CCrystalVertex* second)
{
    LeaveEnds();
    Vertex0 = first;
    Vertex1 = second;
    if (first->Id > second->Id) {
        std::swap(Vertex0, Vertex1);
        std::swap(GuideStart, GuideEnd);
        MarkerDirection = ReverseDirection(MarkerDirection);
    }
    const auto join = [&](std::vector<CCrystalEdge*>& edges) {
        edges.reserve(4);
        auto place = edges.end();
        while (place != edges.begin() && place[-1]->Id > Id) --place;
        edges.insert(place, this);
    };
    join(first->Edges);
    if (second != first) join(second->Edges);
}

void CCrystalEdge::LeaveEnds()
{
    if (!Vertex0) return;
    for (CCrystalVertex* end : { Vertex0, Vertex1 }) {
        std::erase(end->Edges, this);
        for (CCrystalEdge* other : end->Edges) {
            if (other->CurvePrev == this) other->CurvePrev = nullptr;
            if (other->CurveNext == this) other->CurveNext = nullptr;
        }
    }
    Vertex0 = Vertex1 = nullptr;
    CurvePrev = CurveNext = nullptr;
}

void CCrystalEdge::LeaveGuides()
{
    SetGuide(nullptr);
    for (CCrystalEdge* guided : std::exchange(m_Guided, {})) guided->m_Guide = nullptr;
}

bool CCrystalEdge::SetGuide(CCrystalEdge* guide)
{
    if (guide && (!guide->IsAlive || !IsAlive)) return false;
    u32 depth = 0;
    for (const CCrystalEdge* above = guide; above; above = above->m_Guide)
        if (above == this || ++depth > kMaxGuideDepth) return false;
    if (m_Guide) std::erase(m_Guide->m_Guided, this);
    m_Guide = guide;
    if (guide) guide->m_Guided.push_back(this);
    return true;
}

void CCrystalEdge::ComputeGuideRange()
{
    if (!m_Guide) return;
    const GmVec3 origin = m_Guide->Vertex0->Position, chord = m_Guide->Vertex1->Position - origin;
    const float length = Length(chord);
    if (!(length > 0)) return;
    const auto project = [&](const CCrystalVertex& end) {
        return ClampReal(std::fabs(Dot(origin - end.Position, GetDirection(chord))) / length, 0, 1);
    };
    GuideStart = project(*Vertex0);
    GuideEnd = project(*Vertex1);
}

void CCrystalEdge::SnapToGuide()
{
    if (!m_Guide) return;
    // The edge stays on the same part of its guide. Where its ends lie now only decides in which direction it runs
    // there.
    const float start = GuideStart, end = GuideEnd;
    ComputeGuideRange();
    const bool isTurned = (start < end && GuideStart > GuideEnd) || (start > end && GuideStart < GuideEnd);
    GuideStart = isTurned ? end : start;
    GuideEnd = isTurned ? start : end;
    Vertex0->Position = m_Guide->Evaluate(GuideStart).Point;
    Vertex1->Position = m_Guide->Evaluate(GuideEnd).Point;
}

void CCrystalEdge::UpdateShape()
{
    if (!m_Guide && IsOnCurve() && GetSharedFacesInAnyOrder().Count == 0) IsStraight = true;
    SnapToGuide();
}

SCrystalCurvePoint CCrystalEdge::Evaluate(float t) const
{
    const CCrystalEdge* edge = this;
    for (t = ClampReal(t, 0, 1); edge->m_Guide; edge = edge->m_Guide)
        t = ClampReal(edge->GuideStart + t * (edge->GuideEnd - edge->GuideStart), 0, 1);

    const GmVec3 &start = edge->Vertex0->Position, &end = edge->Vertex1->Position;
    if (edge->IsStraight) return { start * (1 - t) + end * t, end - start };
    const GmCurveSegment points = edge->GetControlPoints();
    GmVec3 tangent = CatmullRomTangent(t, points), chord = end - start;
    if (!tangent.Normalize()) tangent = chord.Normalize() ? chord : GmVec3{ 0, 1, 0 };
    return { CatmullRomPoint(t, points), tangent };
}

GmCurveSegment CCrystalEdge::GetControlPoints() const
{
    return { GetOuterControlPoint(*Vertex0, *Vertex1, CurvePrev), Vertex0->Position, Vertex1->Position,
             GetOuterControlPoint(*Vertex1, *Vertex0, CurveNext) };
}

GmVec3 CCrystalEdge::GetEndTangent(const CCrystalVertex* end) const
{
    const bool isFirst = end == Vertex0;
    GmVec3 tangent;
    if (m_Guide)
        tangent = m_Guide->Evaluate(isFirst ? GuideStart : GuideEnd).Tangent * (GuideEnd < GuideStart ? -1.f : 1.f);
    else if (isFirst)
        tangent = GetInwardTangent(*Vertex0, *Vertex1, CurvePrev);
    else
        tangent = -GetInwardTangent(*Vertex1, *Vertex0, CurveNext);
    return Length(tangent) < 1e-5f ? Vertex1->Position - Vertex0->Position : tangent;
}
