#include "plug/crystal/crystal.h"
#include "plug/crystal/gx_mesh.h"

#include <algorithm>

namespace {

constexpr float kRadiansPerDegree = 0.017453293f;

std::optional<u32> GetCoordinateAxis(const GmVec3& axis)
{
    for (u32 i = 0; i < 3; ++i)
        if (axis[i] != 0) return i;
    return {};
}

// Moves a point to `pivot` plus `offset`, with the offset turned about a coordinate axis. The point's coordinate along
// that axis does not change.
void Turn(GmVec3& point, const GmVec3& pivot, const GmVec3& offset, u32 axis, float degrees)
{
    const float cosine = std::cos(degrees * kRadiansPerDegree), sine = std::sin(degrees * kRadiansPerDegree);
    const u32 u = (axis + 1) % 3, v = (axis + 2) % 3;
    point[u] = pivot[u] + cosine * offset[u] - sine * offset[v];
    point[v] = pivot[v] + sine * offset[u] + cosine * offset[v];
}

// Fills a ring of vertices with a row of quads. The row begins at the edge between the last vertex and the first one.
// If the number of vertices is odd, the row ends with a triangle.
CCrystal::CNewFaces FillRing(CCrystal& crystal, CCrystalVertices ring, bool isReversed)
{
    const size_t last = ring.size() - 1, middle = ring.size() / 2;
    for (size_t k = 1; k + 1 < last - k; ++k) crystal.AddEdge(ring[k], ring[last - k]);
    CCrystal::CNewFaces faces;
    for (size_t k = 0; k + 1 < middle; ++k) {
        const size_t from = isReversed ? k + 1 : last - k - 1, behind = isReversed ? k : last - k;
        faces.push_back(crystal.AddQuad(ring[from], ring[last - from], ring[behind], ring[last - behind]));
    }
    if (ring.size() % 2) {
        const size_t next = isReversed ? middle + 1 : middle - 1;
        faces.push_back(crystal.AddTriangle(ring[middle], ring[next], ring[last - next]));
    }
    return faces;
}

} // namespace

void CCrystal::Transform(const GmIso4& location)
{
    for (CCrystalVertex* vertex : Vertices) vertex->Position.MultIso4(location);
    MarkDirty();
}

void CCrystal::TranslateVertices(CCrystalVertices vertices, GmVec3 offset)
{
    for (CCrystalVertex* vertex : vertices) vertex->Position += offset;
    MarkDirty();
}

void CCrystal::RotateVertices(CCrystalVertices vertices, float degrees, GmVec3 pivot, const GmVec3& axis)
{
    if (const auto about = GetCoordinateAxis(axis))
        for (CCrystalVertex* vertex : vertices)
            Turn(vertex->Position, pivot, vertex->Position - pivot, *about, degrees);
    MarkDirty();
}

void CCrystal::ScaleVertices(CCrystalVertices vertices, const GmVec3& factors, GmVec3 centre)
{
    for (CCrystalVertex* vertex : vertices)
        for (u32 i = 0; i < 3; ++i) vertex->Position[i] = centre[i] + (vertex->Position[i] - centre[i]) * factors[i];
    MarkDirty();
}

// Bends the vertices into an arc around the pivot. An upright plane goes through the pivot and the vertex nearest to
// the pivot. Vertices in this plane keep their places. Every other vertex is moved towards the plane and then turned:
// the farthest one by the whole angle, the others in proportion to their distance.
void CCrystal::BendVertices(CCrystalVertices vertices, float degrees, GmVec3 pivot, const GmVec3& verticalAxis)
{
    MarkDirty();
    if (verticalAxis.y == 0 || vertices.empty()) return;
    const GmVec3 nearest = vertices[NearestToPoint(vertices, pivot)]->Position;
    GmVec3 outward = nearest - pivot;
    outward.Normalize();
    const GmVec3 normal = Cross(outward, verticalAxis);
    const GmVec3 farthest = vertices[FarthestFromPlane(vertices, normal, nearest)]->Position;
    const float length = std::fabs(Dot(farthest - nearest, normal));
    if (length == 0) return;
    for (CCrystalVertex* vertex : vertices) {
        const float along = Dot(vertex->Position - nearest, normal);
        Turn(vertex->Position, pivot, vertex->Position - pivot - normal * along, 1, degrees * (along / length));
    }
}

u32 CCrystal::NearestToPoint(CCrystalVertices vertices, const GmVec3& point)
{
    const auto distance = [&](const CCrystalVertex* vertex) { return SquaredLength(vertex->Position - point); };
    return u32(std::ranges::min_element(vertices, {}, distance) - vertices.begin());
}

u32 CCrystal::FarthestFromPlane(CCrystalVertices vertices, const GmVec3& normal, const GmVec3& point)
{
    const auto distance = [&](const CCrystalVertex* vertex) {
        return std::fabs(Dot(vertex->Position - point, normal));
    };
    return u32(std::ranges::max_element(vertices, {}, distance) - vertices.begin());
}

CCrystal::CNewFaces CCrystal::MirrorFaces(const GmVec3& axis, GmVec3 pivot, CCrystalFaces replacedFaces)
{
    MarkDirty();
    const auto across = GetCoordinateAxis(axis);
    if (!across) return {};
    ClearVertexMarks();
    CNewFaces mirrored;
    for (SCrystalFace* face : replacedFaces) {
        if (!face->IsAlive) continue;
        for (CCrystalVertex* corner : face->GetCorners())
            if (!std::exchange(corner->Mark, 1))
                corner->Position[*across] = 2 * pivot[*across] - corner->Position[*across];
        const auto [a, b, c, d] = face->Corners;
        mirrored.push_back(AddFace(face->Kind, d ? std::array{ b, a, d, c } : std::array{ b, a, c, d }));
        mirrored.back()->CopyLookFrom(*face);
        mirrored.back()->PlaneGroupId = face->PlaneGroupId;
        DeleteFace(face);
    }
    return mirrored;
}

CCrystal::CNewFaces CCrystal::CreatePolygon(const GmVec3& centre, float radius, u32 count, const GmVec3& axis,
                                            bool fill)
{
    // For each axis, the directions from the centre to the first corner of the polygon, and to the point a quarter of
    // the way round.
    static constexpr GmVec3 kPlanes[3][2] = { { { 0, 1, 0 }, { 0, 0, 1 } },
                                              { { 0, 0, 1 }, { 1, 0, 0 } },
                                              { { 0, 1, 0 }, { -1, 0, 0 } } };
    MarkDirty();
    const auto about = GetCoordinateAxis(axis);
    if (count < 3 || radius == 0 || !about) return {};
    const auto& [start, quarter] = kPlanes[*about];
    std::vector<CCrystalVertex*> ring;
    for (u32 i = 0; i < count; ++i) {
        const float angle = float(i) * (2 * kPi / float(count));
        ring.push_back(AddVertex(centre + start * (radius * std::cos(angle)) + quarter * (radius * std::sin(angle))));
    }
    for (u32 i = 0; i < count; ++i) AddEdge(ring[i], ring[(i + 1) % count]);
    return fill ? FillRing(*this, ring, axis.x < 0 || axis.y < 0 || axis.z < 0) : CNewFaces();
}

// A square with a flap rising from each side.
void CCrystal::BuildDefaultShape()
{
    static constexpr SGxMeshVertex kVertices[] = {
        { { 1, 0, 1 } },  { { 1, 0, -1 } },  { { -1, 0, -1 } }, { { -1, 0, 1 } }, { { 2, 1, 1 } },  { { 2, 1, -1 } },
        { { 1, 1, -2 } }, { { -1, 1, -2 } }, { { -2, 1, -1 } }, { { -2, 1, 1 } }, { { -1, 1, 2 } }, { { 1, 1, 2 } },
    };
    static constexpr u32 kCorners[] = { 0, 1, 3, 2, 0, 4, 1, 5, 1, 6, 2, 7, 2, 8, 3, 9, 3, 10, 0, 11 };
    BuildFromArrays(kVertices, kCorners, std::vector(std::size(kCorners) / 4, ECrystalFaceKind::CurvedQuad), true);
}
