// Finds where a ray hits a visual.
#include "core/gm/gm_triangle.h"
#include "core/radix_sort.h"
#include "plug/geometry/visuals/visual_3d.h"

#include <algorithm>
#include <bit>
#include <unordered_set>

static std::unordered_set<CPlugVisual3D*> s_WithTriangleTree;

namespace {

// Tries triangles and keeps the nearest hit. If the ray hits several triangles at the same distance, the first one in
// the list counts.
class CNearestHit {
public:
    CNearestHit(const SPlugVisualRay& ray, SPlugVertexValues<GmVec3> positions, std::span<const u16> indices)
        : m_Ray(ray), m_Positions(positions), m_Indices(indices)
    {
    }

    void Try(u32 firstIndex) { Try(firstIndex, &m_Indices[firstIndex]); }
    void Try(u32 firstIndex, const u16* corner) // `corner` points to the three indices of the triangle
    {
        GmTriangleHit hit;
        const auto intersect = m_Ray.IsOneSided ? GmIntersectRayTriangle : GmIntersectRayTriangleTwoSided;
        if (!intersect(m_Ray.Origin, m_Ray.Direction, m_Positions[corner[0]], m_Positions[corner[1]],
                       m_Positions[corner[2]], &hit))
            return;
        const bool isNearer = hit.t < m_Hit.t || (hit.t == m_Hit.t && firstIndex < m_FirstIndex);
        if (!isNearer || !(hit.t > m_Ray.MinDist)) return;
        m_Hit = hit;
        m_FirstIndex = firstIndex;
    }

    float GetDist() const { return m_Hit.t; }

    std::optional<SPlugVisualRayHit> Get() const
    {
        if (m_FirstIndex == kNone) return {};
        const u16* const corner = &m_Indices[m_FirstIndex];
        const GmVec3 &p0 = m_Positions[corner[0]], &p1 = m_Positions[corner[1]], &p2 = m_Positions[corner[2]];
        GmVec3 normal = Cross(p1 - p0, p2 - p0);
        if (!normal.Normalize()) normal = { 0, 1, 0 };
        if (Dot(normal, m_Ray.Direction) > 0) normal = -normal;
        return SPlugVisualRayHit{ { m_FirstIndex / 3, { corner[0], corner[1], corner[2] }, m_Hit.u, m_Hit.v },
                                  m_Hit.t,
                                  normal };
    }

private:
    static constexpr u32 kNone = 0xFFFFFFFF;

    const SPlugVisualRay& m_Ray;
    SPlugVertexValues<GmVec3> m_Positions;
    std::span<const u16> m_Indices;
    GmTriangleHit m_Hit{ .t = std::numeric_limits<float>::max() };
    u32 m_FirstIndex = kNone;
};

// Computes where a ray enters boxes. The boxes are widened by a margin, because rounding errors could otherwise let a
// ray along a face miss the box.
class CBoxEntry {
public:
    CBoxEntry(const SPlugVisualRay& ray, float margin) : m_Origin(ray.Origin), m_Margin{ margin, margin, margin }
    {
        // `m_Slowness` holds how far the ray goes for each unit along an axis. This is infinite if the ray does not
        // move along the axis.
        for (u32 axis = 0; axis < 3; ++axis) m_Slowness[axis] = 1 / ray.Direction[axis];
    }

    // Returns infinity if the ray misses the box.
    float GetDist(const GmBoxAligned& box) const
    {
        const GmVec3 half = box.HalfDiag + m_Margin, from = box.Center - m_Origin;
        float enter = 0, leave = std::numeric_limits<float>::max();
        for (u32 axis = 0; axis < 3; ++axis) {
            const float a = (from[axis] - half[axis]) * m_Slowness[axis],
                        b = (from[axis] + half[axis]) * m_Slowness[axis];
            enter = std::max(enter, std::min(a, b));
            leave = std::min(leave, std::max(a, b));
        }
        return enter <= leave ? enter : std::numeric_limits<float>::infinity();
    }

private:
    GmVec3 m_Origin, m_Margin, m_Slowness;
};

// Returns the Morton key of a point: its place on a curve that runs through the whole box around the visual. `share`
// holds the point's coordinates in this box, from 0 to 1. The key takes its bits from the three coordinates in turn,
// ten from each, so that points near each other mostly get near keys.
u32 PlaceOnCurve(const GmVec3& share)
{
    u32 place = 0;
    for (u32 axis = 0; axis < 3; ++axis) {
        u32 bits = share[axis] > 0 ? u32(std::min(share[axis], 1.f) * 1023) : 0;
        bits = (bits | bits << 16) & 0x030000FF;
        bits = (bits | bits << 8) & 0x0300F00F;
        bits = (bits | bits << 4) & 0x030C30C3;
        bits = (bits | bits << 2) & 0x09249249;
        place |= bits << axis;
    }
    return place;
}

struct SGroup {
    GmBoxTreeNode Leaf;
    u32 Place; // for sorting: PlaceOnCurve of the group's first triangle
};

// Adds the tree nodes for `groups`, which are sorted by Place. Returns the box around all groups. Splits the groups at
// the highest bit in which their places differ, because the curve of PlaceOnCurve jumps farthest there, or in the
// middle if all have the same place.
GmBoxAligned AddGroups(std::span<const SGroup> groups, CFastBuffer<GmBoxTreeNode>& nodes)
{
    if (groups.size() == 1) return nodes.emplace_back(groups[0].Leaf).Box;
    const u32 bit = std::bit_floor(groups.front().Place ^ groups.back().Place);
    const auto isLow = [&](const SGroup& group) { return !(group.Place & bit); };
    const size_t low = bit ? std::ranges::partition_point(groups, isLow) - groups.begin() : groups.size() / 2;
    const size_t node = nodes.size();
    nodes.emplace_back();
    GmBoxAligned box = AddGroups(groups.first(low), nodes);
    box.AddBox(AddGroups(groups.subspan(low), nodes));
    nodes[node] = { box, u32(nodes.size() - node) * 2 };
    return box;
}

// Looks into the nearer part of each box first, and into no box that begins behind the nearest hit.
void SearchTree(const SPlugTriangleTree& triangles, const SPlugVisualRay& ray, CNearestHit& nearest)
{
    const GmBoxTree& tree = triangles.Groups;
    struct SEntered {
        float Dist;
        u32 Node;
    };
    const float size = Length(tree.Bounds.Center - ray.Origin) + Length(tree.Bounds.HalfDiag);
    const CBoxEntry entry(ray, size * 1e-6f);
    std::vector<SEntered> entered; // a stack of nodes to search; the nearest child of a node is on top
    const auto enter = [&](u32 begin, u32 end) {
        const size_t before = entered.size();
        for (u32 i = begin; i < end; i += tree.Nodes[i].GetLength())
            if (const float dist = entry.GetDist(tree.Nodes[i].Box); dist <= ray.MaxDist)
                entered.push_back({ dist, i });
        std::sort(entered.begin() + before, entered.end(), [](auto& a, auto& b) { return a.Dist > b.Dist; });
    };
    enter(0, u32(tree.Nodes.size()));
    while (!entered.empty()) {
        const auto [dist, i] = entered.back();
        entered.pop_back();
        if (dist > nearest.GetDist()) continue;
        if (tree.Nodes[i].IsLeaf())
            for (const SPlugTriangleTree::STriangle& triangle : triangles.GetGroup(tree.Nodes[i].GetItem()))
                nearest.Try(triangle.FirstIndex, triangle.Corners.data());
        else
            enter(i + 1, i + tree.Nodes[i].GetLength());
    }
}

} // namespace

std::optional<SPlugVisualRayHit>
IntersectTriangles(const SPlugVisualRay& ray, const SPlugVertexValues<GmVec3>& positions, std::span<const u16> indices)
{
    CNearestHit nearest(ray, positions, indices);
    for (u32 i = 0; i + 3 <= indices.size(); i += 3) nearest.Try(i);
    return nearest.Get();
}

std::optional<SPlugVisualRayHit> CPlugVisual3D::RayIntersect(const SPlugVisualRay& ray)
{
    const auto positions = FindVertexData<GmVec3>(EPlugVertexUsage::Position);
    std::vector<u16> room;
    const std::span<const u16> indices = GetTriangles(room);
    if (!positions || indices.size() < 3) return {};

    CNearestHit nearest(ray, positions, indices);
    const auto tryAll = [&](u32 first, u32 end) {
        for (u32 i = first; i + 3 <= end; i += 3) nearest.Try(i);
    };
    if (ray.UseTriangleTree) {
        if (!m_TriangleTree) BuildTriangleTree(positions, indices);
        SearchTree(*m_TriangleTree, ray, nearest);
    } else if (SubVisuals.empty())
        tryAll(0, u32(indices.size()));
    else {
        // Sub-visuals whose boxes the ray misses are skipped. IntersectsSegment needs a segment with two ends, so it
        // gets the part of the ray's line that crosses the visual.
        const GmVec3 middle = ray.Origin + ray.Direction * Dot(ray.Direction, m_BBox.Center - ray.Origin);
        const GmVec3 half = ray.Direction * Length(m_BBox.HalfDiag);
        for (size_t i = 0; i < SubVisuals.size(); ++i)
            if (SubVisuals[i].Box.IntersectsSegment(middle, half))
                tryAll(SubVisuals[i].FirstIndex,
                       i + 1 < SubVisuals.size() ? SubVisuals[i + 1].FirstIndex : u32(indices.size()));
    }
    return nearest.Get();
}

void CPlugVisual3D::BuildTriangleTree(const SPlugVertexValues<GmVec3>& positions, std::span<const u16> indices)
{
    const GmBoxAligned bounds = GetVertexRangeBBox(0, positions.Count);
    const GmVec3 origin = bounds.Min(), size = bounds.HalfDiag * 2;
    std::vector<u32> places(indices.size() / 3);
    for (u32 i = 0; i < places.size(); ++i) {
        const GmVec3 &a = positions[indices[3 * i]], &b = positions[indices[3 * i + 1]],
                     &c = positions[indices[3 * i + 2]];
        GmVec3 share = (a + b + c) * (1.f / 3) - origin;
        for (u32 axis = 0; axis < 3; ++axis) share[axis] = size[axis] > 0 ? share[axis] / size[axis] : 0;
        places[i] = PlaceOnCurve(share);
    }
    CFastRadixSort sort;
    sort.SortNat32(places);

    m_TriangleTree = std::make_unique<SPlugTriangleTree>();
    m_TriangleTree->Triangles.reserve(places.size());
    for (u32 triangle : sort.Ranks) {
        const u16* const corner = &indices[3 * triangle];
        m_TriangleTree->Triangles.push_back({ 3 * triangle, { corner[0], corner[1], corner[2] } });
    }
    std::vector<SGroup> groups;
    groups.reserve(places.size() / SPlugTriangleTree::kGroupSize + 1);
    for (u32 i = 0; i < places.size(); i += SPlugTriangleTree::kGroupSize) {
        const auto triangles = m_TriangleTree->GetGroup(u32(groups.size()));
        GmVec3 min = positions[triangles[0].Corners[0]], max = min;
        for (const auto& triangle : triangles)
            for (const u16 corner : triangle.Corners)
                min = Min(min, positions[corner]), max = Max(max, positions[corner]);
        groups.push_back({ { GmBoxAligned().SetMinMax(min, max), u32(groups.size()) * 2 + 1 }, places[sort.Ranks[i]] });
    }
    GmBoxTree& tree = m_TriangleTree->Groups;
    tree.Nodes.reserve(2 * groups.size());
    if (!groups.empty()) tree.Bounds = AddGroups(groups, tree.Nodes);
    s_WithTriangleTree.insert(this);
}

void CPlugVisual3D::DropTriangleTree()
{
    if (m_TriangleTree) s_WithTriangleTree.erase(this);
    m_TriangleTree.reset();
}

void CPlugVisual3D::FreeTriangleTrees()
{
    for (CPlugVisual3D* visual : std::exchange(s_WithTriangleTree, {})) visual->m_TriangleTree.reset();
}

SPlugVisual3DVertex CPlugVisual3D::InterpolateVertex(const SPlugVisualPoint& point) const
{
    const auto [a, b, c] = point.Vertices;
    const auto mix = [&](const auto& values, auto* mixed) {
        if (values) *mixed = GmTriangleInterpolate(values[a], values[b], values[c], point.U, point.V);
    };
    SPlugVisual3DVertex vertex = { {}, { 0, 1, 0 }, { 1, 1, 1, 1 } };
    mix(FindVertexData<GmVec3>(EPlugVertexUsage::Position), &vertex.Pos);
    mix(FindVertexData<GmVec3>(EPlugVertexUsage::Normal), &vertex.Normal);
    mix(FindVertexData<GmVec4>(EPlugVertexUsage::Color0), &vertex.Color);
    // vertex streams hold each colour as one packed number
    if (const auto words = FindVertexData<u32>(EPlugVertexUsage::Color0))
        vertex.Color = GmTriangleInterpolate(UnpackColor(words[a]), UnpackColor(words[b]), UnpackColor(words[c]),
                                             point.U, point.V);
    vertex.Normal.Normalize();
    return vertex;
}
