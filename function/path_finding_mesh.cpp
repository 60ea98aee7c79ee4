#include "function/path_finding_mesh.h"

#include "core/gm/gm_real.h"

#include <algorithm>
#include <optional>
#include <queue>

namespace {

u32 s_NextPlaneId = 0;

GmVec2 FromAbove(const GmVec3& point) { return { point.x, point.z }; }
float Distance(GmVec2 a, GmVec2 b) { return std::sqrt(Dot(b - a, b - a)); }

// Returns where the line through `from` and `to` meets the edge from a to b: 0 at `from`, 1 at `to`. Returns nothing if
// the line misses the edge.
std::optional<float> FindCrossing(GmVec2 a, GmVec2 b, GmVec2 from, GmVec2 to)
{
    const GmVec2 way = to - from, edge = b - a, gap = a - from;
    const float det = way.x * edge.y - way.y * edge.x;
    if (det == 0) return {};
    const float alongEdge = (gap.x * way.y - gap.y * way.x) / det;
    if (!(alongEdge >= 0 && alongEdge <= 1)) return {};
    return (gap.x * edge.y - gap.y * edge.x) / det;
}

} // namespace

bool CPfmMesh::SPlane::Contains(GmVec2 point) const
{
    return std::ranges::all_of(Edges, [&](const SEdge& edge) { return edge.GetSignedDistance(point) >= 0; });
}

float CPfmMesh::SPlane::GetHeight(GmVec2 point) const
{
    return -(Normal.z * point.y + Normal.x * point.x + D) / Normal.y;
}

// Returns the point of the triangle that lies at `point` when seen from above. A `point` outside the triangle is first
// moved into the triangle.
GmVec3 CPfmMesh::SPlane::Project(GmVec2 point) const
{
    if (!Contains(point)) {
        const GmVec2 centre = FromAbove(Centroid);
        const SStep step = Walk(*this, centre, point);
        point = step.End == SStep::Crossed ? centre + (step.Crossing - centre) * 0.9f
                : step.End == SStep::Lost  ? centre
                                           : point;
    }
    return { point.x, GetHeight(point), point.y };
}

// Follows a straight way through a triangle: it ends inside, or crosses an edge. A way that begins outside may do
// neither. An end that lies outside by less than the tolerance counts as inside.
CPfmMesh::SStep CPfmMesh::Walk(const SPlane& plane, GmVec2 from, GmVec2 to, float tolerance)
{
    u32 passed = 0;
    for (u32 i = 0; i < 3; ++i) {
        const SEdge& edge = plane.Edges[i];
        if (edge.GetSignedDistance(to) > -tolerance)
            ++passed;
        else if (edge.GetSignedDistance(from) >= 0)
            if (const std::optional<float> at = FindCrossing(edge.From, edge.To, from, to))
                return { SStep::Crossed, plane.Neighbours[i], from + (to - from) * *at };
    }
    return { passed == 3 ? SStep::Inside : SStep::Lost, kNone, {} };
}

void CPfmMesh::Clear()
{
    m_Planes.clear();
    m_Nodes.clear();
}

void CPfmMesh::AddTriangle(const GmVec3& a, const GmVec3& b, const GmVec3& c)
{
    SPlane plane{ s_NextPlaneId, Cross(b - a, c - a), 0, { a, b, c }, (a + b + c) / 3, {} };
    plane.Normal.Normalize();
    plane.D = -Dot(plane.Normal, a);
    if (!(plane.Normal.y > 0) || !IsRealValid(SquaredLength(plane.Normal)) || !IsRealValid(plane.D)) return;
    ++s_NextPlaneId;
    for (u32 i = 0; i < 3; ++i) {
        SEdge& edge = plane.Edges[i];
        edge.From = FromAbove(plane.Corners[i]);
        edge.To = FromAbove(plane.Corners[(i + 1) % 3]);
        const GmVec2 way = edge.To - edge.From;
        const float length = Distance(edge.From, edge.To);
        edge.Direction = length > 0 ? way * (1 / length) : way;
    }
    m_Planes.push_back(plane);
}

// Links two triangles along an edge that they share. Where three triangles meet at an edge, a link may lead in one
// direction only.
void CPfmMesh::Link(u32 q, u32 r)
{
    const auto &a = m_Planes[q].Corners, &b = m_Planes[r].Corners;
    for (u32 i = 0; i < 3; ++i) {
        if (m_Planes[q].Neighbours[i] != kNone) continue;
        const GmVec3 &from = a[i], &to = a[(i + 1) % 3];
        for (u32 k = 0; k < 3; ++k) {
            const GmVec3 &first = b[k], &second = b[(k + 1) % 3];
            if (!(from.IsNearlyEqual(first) && to.IsNearlyEqual(second)) &&
                !(from.IsNearlyEqual(second) && to.IsNearlyEqual(first)))
                continue;
            m_Planes[q].Neighbours[i] = r;
            m_Planes[r].Neighbours[k] = q;
            return;
        }
    }
}

void CPfmMesh::LinkNeighbours()
{
    // Neighbours are found by a grid: corners that count as equal lie in the same cell, or in neighbouring ones. The
    // size of the cells depends on the corner that is furthest from the origin.
    float furthest = 0;
    for (const SPlane& plane : m_Planes)
        for (const GmVec3& corner : plane.Corners)
            furthest = std::max({ furthest, std::fabs(corner.x), std::fabs(corner.z) });
    const float tolerance = furthest * 2e-5f, cellSize = tolerance * 16;
    const auto cellOf = [&](float x, float z) {
        const auto number = [&](float c) { return u32(s32(std::floor(c / cellSize)) + 0x8000); };
        return number(x) << 16 | number(z);
    };
    std::vector<std::pair<u32, u32>> corners; // for each corner, the cell that it lies in and its triangle
    for (u32 i = 0; i < m_Planes.size(); ++i)
        for (const GmVec3& corner : m_Planes[i].Corners) corners.push_back({ cellOf(corner.x, corner.z), i });
    std::ranges::sort(corners);

    std::vector<u32> cells, candidates;
    for (u32 q = 0; q < m_Planes.size(); ++q) {
        cells.clear();
        candidates.clear();
        for (u32 i = 0; i < 2; ++i) { // corner 2 is not needed, because each edge has corner 0 or 1
            const GmVec3& corner = m_Planes[q].Corners[i];
            for (float x : { corner.x - tolerance, corner.x + tolerance })
                for (float z : { corner.z - tolerance, corner.z + tolerance }) cells.push_back(cellOf(x, z));
        }
        std::ranges::sort(cells);
        cells.erase(std::unique(cells.begin(), cells.end()), cells.end());
        for (u32 cell : cells)
            for (auto at = std::ranges::lower_bound(corners, std::pair(cell, 0u));
                 at != corners.end() && at->first == cell; ++at)
                if (at->second != q) candidates.push_back(at->second);
        std::ranges::sort(candidates);
        candidates.erase(std::unique(candidates.begin(), candidates.end()), candidates.end());
        for (u32 r : candidates) Link(q, r);
    }
    m_Nodes.clear();
}

u32 CPfmMesh::FindNearestPlaneIndex(const GmVec3& point) const
{
    const GmVec2 above = FromAbove(point);
    u32 best = kNone;
    float bestDistance = 0;
    bool isBelow = false;
    for (u32 i = 0; i < m_Planes.size(); ++i) {
        const SPlane& plane = m_Planes[i];
        float distance = 0;
        if (plane.Contains(above)) {
            distance = std::fabs(plane.GetHeight(above) - point.y);
            if (!isBelow) best = kNone;
            isBelow = true;
        } else if (!isBelow) {
            const SStep step = Walk(plane, FromAbove(plane.Centroid), above);
            if (step.End != SStep::Crossed) continue;
            distance = Length(GmVec3{ step.Crossing.x, plane.GetHeight(step.Crossing), step.Crossing.y } - point);
        } else
            continue;
        if (best != kNone && !(distance < bestDistance)) continue;
        best = i;
        bestDistance = distance;
    }
    return best;
}

u32 CPfmMesh::FindPlane(const GmVec3& point) const
{
    const u32 index = FindNearestPlaneIndex(point);
    return index == kNone ? kNone : m_Planes[index].Id;
}

u32 CPfmMesh::FindPlaneById(u32 id) const
{
    const auto at = std::ranges::lower_bound(m_Planes, id, {}, &SPlane::Id);
    return at != m_Planes.end() && at->Id == id ? u32(at - m_Planes.begin()) : kNone;
}

// Finds a way from the triangle `start` to the triangle `goal`. Each triangle on the way then has the next one in its
// Visit.Next. Returns false if there is no way.
bool CPfmMesh::Search(u32 start, const GmVec3& from, u32 goal, const GmVec3& to)
{
    // `open` is sorted by cost. A triangle that is reached again at a lower cost gets a second entry. Its first entry
    // stays, and is skipped later.
    using FOpen = std::pair<float, u32>;
    std::priority_queue<FOpen, std::vector<FOpen>, std::greater<>> open;
    ++m_SearchNumber;
    m_Nodes.reserve(m_Planes.size());
    for (const SPlane& plane : std::span(m_Planes).subspan(m_Nodes.size()))
        m_Nodes.push_back({ { plane.Edges[0].From, plane.Edges[1].From, plane.Edges[2].From },
                            plane.Neighbours,
                            plane.Centroid,
                            {} });
    m_Nodes[goal].Visit = { m_SearchNumber, true, 0, 0, kNone, FromAbove(to) };
    open.push({ 0, goal });
    while (!open.empty()) {
        const u32 at = open.top().second;
        open.pop();
        if (at == start) return true;
        auto& [outline, neighbours, centroid, visit] = m_Nodes[at];
        if (!visit.IsOpen) continue;
        visit.IsOpen = false;
        for (u32 i = 0; i < 3; ++i) {
            const u32 neighbour = neighbours[i];
            if (neighbour == kNone) continue;
            SVisit& next = m_Nodes[neighbour].Visit;
            const bool isNew = next.SearchNumber != m_SearchNumber;
            if (!isNew && !next.IsOpen) continue;
            const GmVec2 a = outline[i], b = outline[(i + 1) % 3];
            const GmVec2 straight = FromAbove(from) - visit.ExitPoint;
            const std::optional<float> along = FindCrossing(a, b, visit.ExitPoint, FromAbove(from));
            const bool isOnWay = along && *along >= 0 && *along <= 1;
            const GmVec2 crossing = isOnWay ? visit.ExitPoint + straight * *along : (a + b) * 0.5f;
            const float cost = visit.CostG + Distance(visit.ExitPoint, crossing);
            float rest = next.CostH;
            if (isNew) {
                const GmVec3 gap = Abs(m_Nodes[neighbour].Centroid - from);
                rest = std::max({ gap.x, gap.y, gap.z });
            } else if (!(next.CostH + next.CostG > cost + next.CostH))
                continue;
            next = { m_SearchNumber, true, cost, rest, at, crossing };
            open.push({ rest + cost, neighbour });
        }
    }
    return false;
}

// Returns true if a straight way leads from `from` to `to` over triangles that all lie in one plane.
bool CPfmMesh::IsWayStraightAndEven(const FRoute::value_type& from, const GmVec3& to) const
{
    const GmVec3& normal = m_Planes[from.second].Normal;
    u32 at = from.second;
    for (size_t steps = 0; steps < m_Planes.size(); ++steps) {
        // Walk needs a tolerance, because the corners of a way lie on the edges of triangles.
        const SStep step = Walk(m_Planes[at], FromAbove(from.first), FromAbove(to), 1e-4f);
        if (step.End != SStep::Crossed || step.Neighbour == kNone) return step.End == SStep::Inside;
        at = step.Neighbour;
        const GmVec3& other = m_Planes[at].Normal;
        for (u32 axis = 0; axis < 3; ++axis)
            if (!RealsAreNearlyEqual(other[axis], normal[axis])) return false;
    }
    return false;
}

bool CPfmMesh::FindPath(u32 startPlaneId, const GmVec3& from, const GmVec3& to, std::vector<SPathPoint>* path)
{
    const u32 start = FindPlaneById(startPlaneId), goal = FindNearestPlaneIndex(to);
    if (start == kNone || goal == kNone || !Search(start, from, goal, to)) return false;

    FRoute route{ { from, start } };
    for (u32 at = start; at != goal; at = m_Nodes[at].Visit.Next)
        route.push_back({ m_Planes[at].Project(m_Nodes[at].Visit.ExitPoint), at });
    route.push_back({ to, goal });

    path->clear();
    for (u32 k = 0; k < route.size();) {
        path->push_back({ route[k].first, m_Planes[route[k].second].Id });
        u32 last = k + 1;
        while (last + 1 < route.size() && IsWayStraightAndEven(route[k], route[last + 1].first)) ++last;
        k = last;
    }
    return true;
}
