// Simple shapes that code adds to a visual, such as boxes and spheres.
#include "plug/geometry/visuals/visual_indexed_triangles.h"

#include <algorithm>

// Appends a mesh whose indices count from its own first vertex, and moves them past the vertices
// already there: with 8 present, index 2 becomes 10. Nothing has changed when it returns false.
bool CPlugVisualIndexedTriangles::AddMesh(std::span<const SPlugVisual3DVertex> vertices, std::span<const u16> triangles)
{
    const u32 first = GetOwnVertexCount();
    // Indices have 16 bits, so 0x10000 vertices still fit: the last one is 0xFFFF.
    if (first + vertices.size() > 0x10000) return false;
    ResizeVertexArrays(first + u32(vertices.size()));
    std::ranges::copy(vertices, m_Vertices.begin() + first);
    for (u16 index : triangles) GetIndices().push_back(u16(first + index));
    MarkChanged();
    MarkIndexationChanged();
    return true;
}

// Adds the triangles (0, 1, 3) and (1, 2, 3). Both get the normal of the first one.
void CPlugVisualIndexedTriangles::AddQuad(const std::array<GmVec3, 4>& corners, const GmVec4& color)
{
    GmVec3 normal = Cross(corners[1] - corners[0], corners[3] - corners[0]);
    normal.Normalize();
    std::array<SPlugVisual3DVertex, 4> vertices;
    for (u32 i = 0; i < 4; ++i) vertices[i] = { corners[i], normal, color };
    constexpr u16 kTriangles[] = { 0, 1, 3, 1, 2, 3 };
    AddMesh(vertices, kTriangles);
}

// With a = (0, 0) and b = (1, 1) the quad faces +z. If b is smaller than a along just one axis, it
// faces -z.
void CPlugVisualIndexedTriangles::AddQuad2D(GmVec2 a, GmVec2 b, float z, const GmVec4& color)
{
    AddQuad({ { { a.x, a.y, z }, { b.x, a.y, z }, { b.x, b.y, z }, { a.x, b.y, z } } }, color);
}

void CPlugVisualIndexedTriangles::AddPolygon(const std::vector<GmVec3>& points, const GmVec4& color,
                                             const GmIso4& location)
{
    if (points.size() < 3) return;
    // The first three points alone decide the normal, so they must not lie on one line. It goes
    // through MultMat3 because a translation must not change a direction, and is normalized
    // afterwards because the location may scale.
    GmVec3 normal = Cross(points[1] - points[0], points[2] - points[0]).MultMat3(location);
    normal.Normalize();
    std::vector<SPlugVisual3DVertex> vertices;
    vertices.reserve(points.size());
    for (const GmVec3& point : points) vertices.push_back({ GmVec3(point).MultIso4(location), normal, color });
    std::vector<u16> triangles;
    // A fan around point 0: four points give (0, 1, 2) and (0, 2, 3).
    for (u32 i = 2; i < points.size(); ++i) triangles.insert(triangles.end(), { 0, u16(i - 1), u16(i) });
    AddMesh(vertices, triangles);
}

void CPlugVisualIndexedTriangles::AddEllipse(GmVec2 halfSizes, const GmIso4& location, const GmVec4& color)
{
    std::vector<GmVec3> points(16);
    for (u32 i = 0; i < points.size(); ++i) {
        // The 16 points are 22.5 degrees apart. The last does not repeat the first, since the fan
        // closes the outline itself.
        const float angle = 2 * kPi * float(i) / float(points.size());
        points[i] = { halfSizes.x * std::cos(angle), halfSizes.y * std::sin(angle), 0 };
    }
    AddPolygon(points, color, location);
}

void CPlugVisualIndexedTriangles::AddBox(const GmBoxAligned& box, const GmVec4& color, const GmIso4& location)
{
    std::array<GmVec3, 8> c = box.GetCorners();
    for (GmVec3& corner : c) corner.MultIso4(location);
    constexpr u8 kFaces[6][4] = { { 0, 4, 6, 2 }, { 1, 3, 7, 5 }, { 0, 1, 5, 4 },
                                  { 2, 6, 7, 3 }, { 0, 2, 3, 1 }, { 4, 5, 7, 6 } };
    // Each face gets four vertices of its own, 24 for the box, because a corner needs a different
    // normal in each of its three faces.
    for (const auto& f : kFaces) AddQuad({ c[f[0]], c[f[1]], c[f[2]], c[f[3]] }, color);
}

// Adds a surface that joins `rings` around the z axis. It is seen from outside if the ring with the greatest z is the
// first. Each ring has one vertex more than segments, so that a texture can go round. `textureAt` gets the share of the
// way along the rings and the angle, and returns the texture coordinates; without a texture layer they are not used.
template <class F>
void CPlugVisualIndexedTriangles::AddRings(std::span<const SRing> rings, const SRoundShape& round, F textureAt)
{
    const u32 count = round.Segments + 1, first = GetOwnVertexCount();
    std::vector<SPlugVisual3DVertex> vertices;
    std::vector<u16> triangles;
    std::vector<GmVec2> uvs;
    for (u32 i = 0; i < rings.size(); ++i)
        for (u32 k = 0; k < count; ++k) {
            const auto& [radius, z, out, up] = rings[i];
            const float angle = 2 * kPi * float(k) / float(round.Segments), x = std::cos(angle), y = std::sin(angle);
            vertices.push_back({ GmVec3{ x * radius, y * radius, z }.MultIso4(round.Location),
                                 GmVec3{ x * out, y * out, up }.MultMat3(round.Location), round.Color });
            // The share divides by the number of rings less one, so there must be at least two
            // rings.
            uvs.push_back(textureAt(float(i) / float(rings.size() - 1), angle));
            const u32 a = i * count + k, b = a + count;
            if (i + 1 == rings.size() || k + 1 == count) continue;
            // With 16 segments a ring has 17 vertices, so the first quad becomes (0, 17, 1) and
            // (17, 18, 1). An index can wrap in the cast only when there are more than 0x10000
            // vertices, and then AddMesh refuses the mesh.
            for (u32 index : { a, b, a + 1, b, b + 1, a + 1 }) triangles.push_back(u16(index));
        }
    if (!AddMesh(vertices, triangles)) return;
    // Looked up after AddMesh, which resizes the vertex arrays. `first` still holds the count from
    // before, where the new vertices begin.
    const auto texture = FindVertexData<GmVec2>(EPlugVertexUsage::TexCoord0);
    for (u32 i = 0; texture && i < uvs.size(); ++i) texture[first + i] = uvs[i];
}

void CPlugVisualIndexedTriangles::AddSphere(const SRoundShape& sphere)
{
    // At a half angle of pi the rings reach the opposite pole, so no opening is left to close.
    AddSector(sphere, kPi, { 0, 0, 1, 1 }, false);
}

void CPlugVisualIndexedTriangles::AddSector(const SRoundShape& round, float halfAngle, const GmRect& texture,
                                            bool isClosed)
{
    // 16 segments give 8 steps and so 9 rings, from the pole to the rim. The minimum of 1 avoids a
    // division by zero when there is a single segment.
    const u32 steps = std::max(round.Segments / 2, 1u);
    std::vector<SRing> rings;
    for (u32 i = 0; i <= steps; ++i) {
        const float angle = halfAngle * float(i) / float(steps), out = std::sin(angle), up = std::cos(angle);
        rings.push_back({ out * round.Radius, up * round.Radius, out, up });
    }
    const GmVec2 middle = texture.GetCenter(), half = texture.GetSize() * 0.5f;
    const auto textureAt = [&](float share, float angle) {
        // The pole gets the middle of the texture, and the rim an ellipse that touches its sides.
        return GmVec2{ middle.x + half.x * share * std::cos(angle), middle.y + half.y * share * std::sin(angle) };
    };
    AddRings(rings, round, textureAt);
    if (!isClosed) return;
    // The disc runs from the rim to a ring of radius 0 at the same height, an order that makes it
    // face -z. It repeats the rim vertices because they need another normal.
    const SRing floor[] = { { rings.back().Radius, rings.back().Z, 0, -1 }, { 0, rings.back().Z, 0, -1 } };
    AddRings(floor, round, [&](float share, float angle) { return textureAt(1 - share, angle); });
}

void CPlugVisualIndexedTriangles::AddCylinder(const SRoundShape& round, float length, u32 stepCount,
                                              bool alsoShowsInside)
{
    std::vector<SRing> rings;
    // The rings start at z = `length`, the order AddRings needs for a surface seen from outside.
    // `stepCount` is a divisor, so it must be at least 1.
    for (u32 i = 0; i <= stepCount; ++i)
        rings.push_back({ round.Radius, length * (1 - float(i) / float(stepCount)), 1, 0 });
    const auto textureAt = [](float share, float angle) { return GmVec2{ angle / (2 * kPi), 1 - share }; };
    AddRings(rings, round, textureAt);
    if (!alsoShowsInside) return;
    // Reversing the rings turns the triangles inwards, and the normals follow. The share is
    // reversed too, so both sides have the same texture coordinates at the same height.
    std::ranges::reverse(rings);
    for (SRing& ring : rings) ring.NormalOut = -1;
    AddRings(rings, round, [&](float share, float angle) { return textureAt(1 - share, angle); });
}

// Adds an arrow head that points along z. `half` is half of its size along each axis.
void CPlugVisualIndexedTriangles::AddDirectionMarker(const GmIso4& location, const GmVec3& half, const GmVec4& color)
{
    const auto at = [&](float x, float y, float z) {
        return GmVec3{ x * half.x, y * half.y, z * half.z }.MultIso4(location);
    };
    const GmVec3 left = at(-1, -1, -1), right = at(1, -1, -1), tip = at(0, -1, 1);
    const GmVec3 topLeft = at(-1, 1, -1), topRight = at(1, 1, -1), topTip = at(0, 1, 1);
    // The two triangles list their corners in opposite directions, so that one faces -y and the
    // other +y. `at` has already applied the location, so none is passed on.
    AddPolygon({ { left, right, tip } }, color);
    AddPolygon({ { topLeft, topTip, topRight } }, color);
    AddQuad({ left, topLeft, topRight, right }, color);
    AddQuad({ right, topRight, topTip, tip }, color);
    AddQuad({ tip, topTip, topLeft, left }, color);
}
