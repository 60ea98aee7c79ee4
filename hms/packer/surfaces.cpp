/*
 * Searches for the nearest light-mapped triangle in two stages: a tree of world boxes yields the
 * instances near the point, and the triangle tree of each mesh is then searched in that instance's
 * own space. One SHit passes through all these searches and holds the best distance so far, so a
 * later mesh replaces it only with something nearer. SetSurfaces() has to run first, and again
 * when the scenery changes, because the instances keep copies of the locations.
 */
#include "hms/packer/surfaces.h"

#include "core/gm/gm_triangle.h"
#include "hms/item.h"
#include "plug/geometry/solid_hms_data.h"

namespace {

struct SHit {
    // Starts as the greatest distance allowed, and shrinks with each hit.
    float Distance;
    const SPlugSolidHmsTriangle* Triangle = nullptr;
    GmVec2 Weights = {}; // the weights of the triangle's second and third corner
};

// Returns the weights of a point on the triangle's plane, or nothing if the point lies outside the triangle. The
// calculation uses only the two axes in which the triangle is widest.
std::optional<GmVec2> FindWeights(const CPlugSolid_HmsData& mesh, const SPlugSolidHmsTriangle& triangle, GmVec3 point)
{
    constexpr float kLargestWeight = 100000, kTolerance = 0.0001f;
    const GmVec3 normal = Abs(triangle.Plane.Normal);
    // For a normal of (0.1, 0.9, 0.2), `dominant` is 1, so the triangle is measured in z and x,
    // where its projection has the largest area.
    const u32 dominant = normal.x >= normal.y && normal.x >= normal.z ? 0 : normal.y >= normal.z ? 1 : 2;
    const u32 i = (dominant + 1) % 3, k = (dominant + 2) % 3;
    const GmVec3 a = mesh.Vertices[triangle.Indices[0]].Position;
    const GmVec3 toB = mesh.Vertices[triangle.Indices[1]].Position - a;
    const GmVec3 toC = mesh.Vertices[triangle.Indices[2]].Position - a;
    const auto cross = [&](const GmVec3& p, const GmVec3& q) { return p[i] * q[k] - p[k] * q[i]; };

    // With point = a + u * toB + v * toC, `ofB` is u * whole and `ofC` is v * whole.
    const float whole = cross(toB, toC), ofB = cross(point - a, toC), ofC = cross(toB, point - a);
    const float limit = kLargestWeight * std::fabs(whole);
    // Tested before the division: a triangle without area has a `whole` of 0, so the limit is 0
    // and nothing passes. The negated form also turns away NaN.
    if (!(std::fabs(ofB) < limit && std::fabs(ofC) < limit)) return {};
    const float u = ofB / whole, v = ofC / whole;
    // The tolerance keeps a point on an edge shared by two triangles from falling between them
    // through rounding.
    if (u < -kTolerance || v < -kTolerance || u + v > 1 + kTolerance) return {};
    return GmVec2{ u, v };
}

// Replaces the hit if the mesh has a nearer triangle, and returns true if so.
bool ImproveHit(SHit& hit, const CPlugSolid_HmsData& mesh, const GmVec3& point, const GmVec3& reach)
{
    bool isImproved = false;
    for (GmBoxTreeBoxQuery query(mesh.TriangleTree, { point, reach }); query.Next();) {
        const SPlugSolidHmsTriangle& triangle = mesh.Triangles[query.Current];
        const float height = triangle.Plane.GetDistance(point);
        // The comparison is strict, so a triangle at exactly the starting distance is no hit, and
        // of two equally near triangles the first one found stays.
        if (!(std::fabs(height) < hit.Distance) || triangle.Plane.Normal == GmVec3()) continue;
        if (const auto weights = FindWeights(mesh, triangle, point - triangle.Plane.Normal * height)) {
            hit = { std::fabs(height), &triangle, *weights };
            isImproved = true;
        }
    }
    return isImproved;
}

GmVec2 GetUv(const SPlugSolidHmsVertex& vertex) { return { float(vertex.U) / 65535, float(vertex.V) / 65535 }; }

} // namespace

void CHmsVPackerSurfaces::SetSurfaces(std::span<CHmsCorpus* const> corpora)
{
    m_Instances.clear();
    m_InstanceTree.Clear();
    std::vector<GmBoxTreeItem> boxes;
    for (const CHmsCorpus* corpus : corpora) {
        CPlugSolid* const solid = corpus->Item->GetSolid();
        const auto toLightMap = corpus->VisCst ? corpus->VisCst->GetLightMapTransform() : std::nullopt;
        if (!solid || !toLightMap) continue;
        // The mesh is built once and kept in the solid, so further instances of the same solid
        // reuse it.
        if (!solid->LightMappedMesh) solid->LightMappedMesh = std::make_unique<CPlugSolid_HmsData>(*solid);
        GmBoxAligned box = solid->LightMappedMesh->TriangleTree.Bounds;
        if (solid->LightMappedMesh->Triangles.empty() || box.IsEmpty()) continue;
        // The item's number is the index that the instance gets in the next line, so the two lines
        // must keep this order.
        boxes.push_back({ box.Transform(corpus->Location), u32(m_Instances.size()) });
        m_Instances.push_back({ solid, corpus->Location, GmIso4(corpus->Location).Invert(), *toLightMap });
    }
    if (!boxes.empty()) m_InstanceTree.Build(boxes, kMaxUnsplitItems);
}

bool CHmsVPackerSurfaces::FindNearestSurface(GmVec2* uv, const GmVec3& point, float maxDistance, GmVec3* position) const
{
    const GmVec3 reach = { maxDistance, maxDistance, maxDistance };
    SHit hit{ maxDistance };
    const SInstance* nearest = nullptr;
    for (GmBoxTreeBoxQuery query(m_InstanceTree, { point, reach }); query.Next();) {
        const SInstance& instance = m_Instances[query.Current];
        // Distances from different instances are compared directly, although each is measured in
        // its own space. This needs locations that do not scale.
        if (ImproveHit(hit, *instance.Solid->LightMappedMesh, GmVec3(point).MultIso4(instance.InverseLocation), reach))
            nearest = &instance;
    }
    if (!nearest) return false;

    const auto& vertices = nearest->Solid->LightMappedMesh->Vertices;
    const auto& corners = hit.Triangle->Indices;
    const SPlugSolidHmsVertex &a = vertices[corners[0]], &b = vertices[corners[1]], &c = vertices[corners[2]];
    const auto [u, v] = hit.Weights;
    *uv = nearest->ToLightMap.Map(GmTriangleInterpolate(GetUv(a), GetUv(b), GetUv(c), u, v));
    // The corners are in the space of the mesh, so the result has to be moved into the world.
    if (position)
        *position = GmTriangleInterpolate(a.Position, b.Position, c.Position, u, v).MultIso4(nearest->Location);
    return true;
}

void CHmsVPackerSurfaces::FindNearestSurfaces(std::span<GmVec2> uvs, std::span<const GmVec3> points, float maxDistance,
                                              std::span<GmVec3> positions) const
{
    // `uvs` needs room for all points, and so does `positions` unless it is empty.
    for (size_t i = 0; i < points.size(); ++i)
        if (!FindNearestSurface(&uvs[i], points[i], maxDistance, positions.empty() ? nullptr : &positions[i]))
            uvs[i] = { -1, -1 };
}
