/*
 * Reduces a mesh to at most two boxes that carry the image, and measures how much of the view they
 * cover. FindAdSurface keeps the triangles with unmirrored texture coordinates, derives two main
 * directions from their normals, and gathers each triangle in the box of one direction.
 * MeasureAdSurface moves the boxes into the view, drops those that look away or are cut off, and
 * weighs the share from ComputeScreenCoverage by the viewing angle. The functions share no state,
 * so a surface can be found once and measured for many views.
 */
#include "game/online/advertising/surface.h"

#include "plug/geometry/visuals/visual_2d.h"
#include "plug/shading/bitmap_address.h"

#include <algorithm>
#include <array>

namespace {

using FTriangle = std::array<GmVec3, 3>;

GmVec3 GetNormal(const FTriangle& triangle)
{
    return Cross(triangle[1] - triangle[0], triangle[2] - triangle[0]); // the length is twice the triangle's area
}

// The triangle indices refer to places in this list, so the vertices keep their order. Flat
// visuals get z = 0.
std::vector<GmVec3> GetPositions(const CPlugVisual& visual)
{
    std::vector<GmVec3> positions;
    if (const auto* const flat = NodAs<CPlugVisual2D>(&visual))
        for (const SPlugVertex2D& vertex : flat->GetVertexArray())
            positions.push_back({ vertex.Pos.x, vertex.Pos.y, 0 });
    for (const GmVec3& position : visual.FindVertexData<GmVec3>(EPlugVertexUsage::Position))
        positions.push_back(position);
    return positions;
}

// Returns the triangles on which the image is not mirrored.
std::vector<FTriangle> GetUprightTriangles(const CPlugVisual& visual, const CPlugBitmapAddress& sampler)
{
    std::vector<FTriangle> triangles;
    // The cast turns a negative index into a huge one, so this test rejects it too.
    if (u32(sampler.TexCoordIndex) >= kMaxTexCoordLayers) return triangles;
    const auto uvs = visual.FindVertexData<GmVec2>(TexCoordUsage(u32(sampler.TexCoordIndex)));
    const std::vector<GmVec3> positions = GetPositions(visual);
    // Indices that lack either a position or a texture coordinate are skipped below.
    const size_t count = std::min<size_t>(uvs.Count, positions.size());
    std::vector<u16> room;
    const std::span<const u16> indices = visual.GetTriangles(room);
    for (size_t i = 0; i + 2 < indices.size(); i += 3) {
        const u16 a = indices[i], b = indices[i + 1], c = indices[i + 2];
        if (std::max({ a, b, c }) >= count) continue;
        const GmVec2 ab = uvs[b] - uvs[a], ac = uvs[c] - uvs[a];
        // This is the signed area in texture space. The corners (0,0), (1,0), (0,1) give 1 and are
        // kept. With the last two swapped they give -1. Triangles without area in the texture are
        // dropped as well.
        if (ac.y * ab.x - ab.y * ac.x > 0) triangles.push_back({ positions[a], positions[b], positions[c] });
    }
    return triangles;
}

// Adds up the normals of all triangles that look roughly along +x, of those along -x, and so on. Returns the two
// longest sums, which are the main directions of the surface.
std::array<GmVec3, 2> FindMainDirections(std::span<const FTriangle> triangles)
{
    // Each sum starts with a tiny length, so that there are two usable directions even if all
    // triangles look the same way. For a panel that looks along +z, the second one is then -x, and
    // no triangle falls to it.
    constexpr float kAny = 0.01f;
    std::array<GmVec3, 6> sums = {
        { { -kAny }, { kAny }, { 0, kAny }, { 0, -kAny }, { 0, 0, kAny }, { 0, 0, -kAny } }
    };
    constexpr u32 kPositive[] = { 1, 2, 4 }, kNegative[] = { 0, 3, 5 };
    for (const FTriangle& triangle : triangles) {
        const GmVec3 normal = GetNormal(triangle), size = Abs(normal);
        const u32 axis = size.x > size.y && size.x > size.z ? 0 : size.y > size.x && size.y > size.z ? 1 : 2;
        // The normals are not normalized, so large triangles count for more than small ones.
        sums[normal[axis] > 0 ? kPositive[axis] : kNegative[axis]] += normal;
    }
    std::ranges::stable_sort(sums, std::greater(), SquaredLength);
    return { sums[0], sums[1] };
}

// Turns each corner into the axes of the face, which needs a copy. The first corner sets both ends
// of the empty box, and later ones can only widen it.
void Grow(SAdSurface::SFace& face, const FTriangle& triangle)
{
    for (GmVec3 corner : triangle) {
        corner.MultMat3Transposed(face.Rotation);
        face.Box.SetMinMax(face.IsThere() ? Min(face.Box.Min(), corner) : corner,
                           face.IsThere() ? Max(face.Box.Max(), corner) : corner);
    }
    face.Normal += GetNormal(triangle);
}

} // namespace

SAdSurface FindAdSurface(const CPlugVisual& visual, const CPlugBitmapAddress& sampler)
{
    SAdSurface surface;
    const std::vector<FTriangle> triangles = GetUprightTriangles(visual, sampler);
    if (triangles.empty()) return surface;
    const std::array<GmVec3, 2> directions = FindMainDirections(triangles);
    // Must come before Grow, which measures the boxes in these axes.
    for (u32 i = 0; i < 2; ++i) surface.Faces[i].Rotation.SetFromDir(directions[i], true);
    for (const FTriangle& triangle : triangles) {
        const GmVec3 normal = GetNormal(triangle);
        Grow(surface.Faces[Dot(normal, directions[1]) >= Dot(normal, directions[0])], triangle);
    }
    // The faces can differ in order from the sums, since triangles have been assigned anew.
    // MeasureAdSurface relies on face 0 being there if there is one at all. The comparison needs
    // the lengths that Normalize removes.
    if (SquaredLength(surface.Faces[1].Normal) > SquaredLength(surface.Faces[0].Normal))
        std::swap(surface.Faces[0], surface.Faces[1]);
    for (SAdSurface::SFace& face : surface.Faces) face.Normal.Normalize();
    return surface;
}

SScreenCoverage ComputeScreenCoverage(const GmBoxAligned& boxInView, const GmFrustum& view)
{
    constexpr float kNearest = 0.1f, kSmallest = 0.001f;
    if (boxInView.Min().z < kNearest) return {};
    const float depth = boxInView.Center.z;
    const GmRect window = view.GetWindowAtDepth(depth);
    const GmVec3 middle = { (window.XMin + window.XMax) / 2, (window.YMin + window.YMax) / 2, depth };
    // The window is a thin slab at the depth of the box's center, so that Intersect cuts the box
    // at the sides of the window.
    const GmVec3 half = { (window.XMax - window.XMin) / 2, (window.YMax - window.YMin) / 2, 0.01f };
    const auto share = [&](const GmBoxAligned& part) {
        // Divides whole widths by half widths, hence the factor of four: a box half as wide and
        // half as high as the window gives 1 * 1 = 1, and one that fills it gives 4.
        return 2 * part.HalfDiag.x / half.x * (2 * part.HalfDiag.y / half.y);
    };
    const float whole = share(boxInView);
    GmBoxAligned visible = boxInView;
    if (whole < kSmallest || !visible.Intersect({ middle, half })) return {};
    return { share(visible), std::min(share(visible) / whole, 1.f) };
}

SAdMeasure MeasureAdSurface(const SAdSurface& surface, const GmIso4& toView, const GmFrustum* view)
{
    constexpr float kMostlyInside = 0.95f, kFacing = 0.01f, kSmallest = 0.001f;
    const auto place = [&](const SAdSurface::SFace& face) {
        return GmBoxAligned(face.Box).Transform(GmIso4().SetMult(face.Rotation, toView));
    };
    if (!surface.Faces[0].IsThere()) return {};
    if (!view) {
        const GmVec3 half = place(surface.Faces[0]).HalfDiag;
        // Half of a 2 x 1.5 screen is 1 x 0.75, so a surface that fills it gives 0.75 / 0.75 = 1.
        return { half.x * half.y / 0.75f, 1 };
    }
    SAdMeasure measure;
    for (u32 i = 0; i < 2; ++i) {
        const SAdSurface::SFace& face = surface.Faces[i];
        if (!face.IsThere()) continue;
        const GmBoxAligned box = place(face);
        // This is the distance times the cosine, and is positive if the face looks towards the
        // origin. A center at (0, 0, 10) with the normal (0, 0, -1) gives 10 and a cosine of 1;
        // turned by 60 degrees, it gives 5 and 0.5.
        const float facing = -Dot(box.Center, GmVec3(face.Normal).MultMat3(toView));
        if (facing <= kFacing) continue;
        const SScreenCoverage coverage = ComputeScreenCoverage(box, *view);
        if (coverage.Size < kSmallest || coverage.Inside < kMostlyInside) continue;
        const float cosine = facing / Length(box.Center);
        // The 0.25 takes back the factor of four. A quarter of the window at a cosine of 0.5 adds
        // 0.125. Sizes of both faces add up, but cosine and index come from the face seen most
        // directly.
        measure.Size += 0.25f * coverage.Size * cosine;
        if (cosine > measure.Cosine) measure.Cosine = cosine, measure.Face = i;
    }
    return measure;
}
