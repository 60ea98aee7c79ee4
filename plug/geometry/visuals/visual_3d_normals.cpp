// Computes smooth normals, and the cones from which only the backs or only the fronts of the triangles are seen.
#include "core/gm/gm_plane.h"
#include "core/gm/gm_real.h"
#include "plug/geometry/visuals/visual_3d.h"

#include <algorithm>

// Large triangles count no more than small ones for the normals of their corners. Tiny ones do not count at all.
void CPlugVisual3D::ComputeNormals()
{
    const auto positions = FindVertexData<GmVec3>(EPlugVertexUsage::Position);
    const auto normals = FindVertexData<GmVec3>(EPlugVertexUsage::Normal);
    if (!positions || !normals) return;
    std::vector<u16> room;
    const std::span<const u16> indices = GetTriangles(room);
    for (GmVec3& normal : normals) normal = {};
    for (const SPlugVisualFrame& frame : GetFrames())
        for (u32 i = frame.FirstIndex; i + 3 <= frame.FirstIndex + frame.IndexCount; i += 3) {
            const u32 a = frame.FirstVertex + indices[i], b = frame.FirstVertex + indices[i + 1],
                      c = frame.FirstVertex + indices[i + 2];
            GmVec3 normal = Cross(positions[b] - positions[a], positions[c] - positions[a]);
            if (!normal.Normalize()) continue;
            for (u32 corner : { a, b, c }) normals[corner] += normal;
        }
    for (GmVec3& normal : normals) normal.Normalize();
    MarkChanged();
}

namespace {

using CPlanes = std::vector<GmPlane>;

constexpr float kOpposite = -0.99f; // triangles whose normals have at most this cosine count as opposite

CPlanes CollectPlanes(const CPlugVisual3D& visual)
{
    const auto positions = visual.FindVertexData<GmVec3>(EPlugVertexUsage::Position);
    if (!positions) return {};
    std::vector<u16> room;
    const std::span<const u16> indices = visual.GetTriangles(room);
    CPlanes planes;
    GmPlane plane;
    for (const SPlugVisualFrame& frame : visual.GetFrames())
        for (u32 i = frame.FirstIndex; i + 3 <= frame.FirstIndex + frame.IndexCount; i += 3) {
            const auto corner = [&](u32 k) { return positions[frame.FirstVertex + indices[i + k]]; };
            if (plane.SetFromPoints(corner(0), corner(1), corner(2))) planes.push_back(plane);
        }
    return planes;
}

// Returns whether the triangles face all six directions of the axes. If so, FindFaceCull does not search for cones,
// because some fronts and some backs are taken to be in view from everywhere.
bool FaceAllSides(const CPlanes& planes)
{
    u32 sides = 0;
    for (const GmPlane& plane : planes) {
        const GmVec3 size = Abs(plane.Normal);
        const u32 axis = size.z > std::max(size.x, size.y) ? 2 : size.y > size.x ? 1 : 0;
        sides |= 1u << (2 * axis + std::signbit(plane.Normal[axis]));
    }
    return sides == 0x3F;
}

// The triangle planes that limit both cones of SPlugVisualFaceCull. The normals of First and Second differ most. Third
// is a plane whose normal is nearer to the axis of the cone `Backs` than theirs, if there is one.
struct SHolders {
    u32 First = 0, Second = 0, Third = 0; // indices of planes; Second or Third repeats First if there is no such plane
    float Cosine = 1;                     // cosine of the angle between the normals of First and Second
};

// Finds the two planes whose normals differ most, or any two that count as opposite. The planes are sorted by their
// angle to the mean normal. Two normals cannot be farther apart than the sum of their angles, so that mostly few pairs
// have to be compared.
SHolders FindWidestPair(const CPlanes& planes)
{
    GmVec3 mean;
    for (const GmPlane& plane : planes) mean += plane.Normal;
    mean.Normalize();
    std::vector<std::pair<float, u32>> angles;
    for (u32 i = 0; i < planes.size(); ++i) angles.emplace_back(AcosClamped(Dot(mean, planes[i].Normal)), i);
    std::ranges::sort(angles, std::greater());

    // If the planes face all directions, as in a tube, one of them is opposite to the plane whose normal is farthest
    // from the mean. This opposite plane is looked for first, because the search below would find it last.
    const u32 outermost = angles[0].second;
    for (u32 i = 0; i < planes.size(); ++i)
        if (const float cosine = Dot(planes[outermost].Normal, planes[i].Normal); cosine <= kOpposite)
            return { outermost, i, outermost, cosine };

    SHolders widest;
    float widestAngle = 0;
    for (const auto& [angleA, a] : angles) {
        if (2 * angleA < widestAngle) break;
        for (const auto& [angleB, b] : angles) {
            if (b == a || angleA + angleB < widestAngle) break;
            const float cosine = Dot(planes[a].Normal, planes[b].Normal);
            if (cosine >= widest.Cosine) continue;
            widest = { a, b, a, cosine };
            widestAngle = AcosClamped(cosine) - 1e-3f; // the margin is for rounding errors
        }
    }
    if (RealsAreNearlyEqual(widest.Cosine, 1, 1e-4f)) widest.Second = widest.First;
    return widest;
}

// Returns where MakeCone begins to look for the apex of a cone: where the planes of `holders` meet in an edge or a
// corner, or `center` if they do not meet.
GmVec3 FindBasePoint(const CPlanes& planes, const SHolders& holders, const GmVec3& center)
{
    const auto outermost = [&](u32 which) {
        const GmPlane* found = &planes[which];
        for (const GmPlane& plane : planes)
            if (plane.Normal == found->Normal && plane.D > found->D) found = &plane;
        return *found;
    };
    GmLine edge;
    float t;
    if (holders.First == holders.Second || !outermost(holders.First).IntersectPlane(outermost(holders.Second), &edge))
        return center;
    if (holders.Third == holders.First || !outermost(holders.Third).IntersectRay(edge.Point, edge.Dir, &t))
        t = Dot(center - edge.Point, edge.Dir);
    return edge.Point + edge.Dir * t;
}

// Makes a cone whose apex is moved along `axis` until it lies behind every plane.
SPlugVisualFaceCull::SCone MakeCone(const CPlanes& planes, const SHolders& holders, const GmVec3& center,
                                    const GmVec3& axis, float cosTerm)
{
    const GmVec3 base = FindBasePoint(planes, holders, center);
    float t = -1e20f;
    for (const GmPlane& plane : planes)
        if (const float slope = Dot(axis, plane.Normal); std::fabs(slope) > 1e-5f)
            t = std::max(t, -plane.GetDistance(base) / slope);
    return { base + axis * t, axis, cosTerm };
}

std::optional<SPlugVisualFaceCull> FindFaceCull(CPlanes planes, const GmVec3& center)
{
    if (planes.empty() || FaceAllSides(planes)) return {};
    SHolders holders = FindWidestPair(planes);
    if (holders.Cosine <= kOpposite) return {};
    const GmVec3 first = planes[holders.First].Normal, second = planes[holders.Second].Normal;
    GmVec3 axis = -(first + second);
    axis.Normalize();
    float cosine = Dot(first, axis); // the cosine of the angle between the axis and the normal that is nearest to it
    if (holders.First != holders.Second)
        for (u32 i = 0; i < planes.size(); ++i) {
            const GmVec3& normal = planes[i].Normal;
            const float other = Dot(axis, normal);
            if (i == holders.First || i == holders.Second || other <= cosine) continue;
            if (other >= -0.01f) return {};
            cosine = other;
            if (Length(normal - first) > 1e-5f && Length(normal - second) > 1e-5f) holders.Third = i;
        }

    const float cosTerm = std::cos(AcosClamped(cosine) - kPi / 2);
    SPlugVisualFaceCull faceCull;
    faceCull.Backs = MakeCone(planes, holders, center, axis, cosTerm);
    for (GmPlane& plane : planes) plane = { -plane.Normal, -plane.D };
    faceCull.Fronts = MakeCone(planes, holders, center, -axis, cosTerm);
    return faceCull;
}

} // namespace

bool CPlugVisual3D::ComputeFaceCull()
{
    m_Flags.IsFaceCullUnknown = false;
    m_FaceCull.reset();
    m_FaceCull = FindFaceCull(CollectPlanes(*this), m_BBox.Center);
    return m_FaceCull.has_value();
}
