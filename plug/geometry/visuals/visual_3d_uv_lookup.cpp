// Finds the point of the surface that shows a given place of a texture.
#include "core/gm/gm_2d.h"
#include "plug/geometry/visuals/visual_3d.h"

namespace {

// Calls `isEnough` with each triangle and its corners in the texture, until it returns true. Begins at the triangle
// whose first index is at the position `cursor`. After the last triangle of the visual, goes on at triangle 0.
template <class F> void WalkTriangles(const CPlugVisual3D& visual, u32 layer, u32 cursor, F isEnough)
{
    const auto uvs = visual.FindVertexData<GmVec2>(TexCoordUsage(layer));
    std::vector<u16> room;
    const std::span<const u16> indices = visual.GetTriangles(room);
    const u32 count = uvs ? u32(indices.size() / 3) : 0;
    for (u32 i = 0; i < count; ++i) {
        const u32 triangle = (cursor / 3 + i) % count;
        const u16* const corner = &indices[3 * triangle];
        const SPlugVisualPoint point = { triangle, { corner[0], corner[1], corner[2] } };
        if (isEnough(point, uvs[corner[0]], uvs[corner[1]], uvs[corner[2]])) return;
    }
}

} // namespace

std::optional<SPlugVisualPoint> CPlugVisual3D::FindTriangleAtUv(GmVec2 uv, u32 layer, u32* cursor) const
{
    std::optional<SPlugVisualPoint> found;
    WalkTriangles(*this, layer, cursor ? *cursor : 0, [&](SPlugVisualPoint point, GmVec2 a, GmVec2 b, GmVec2 c) {
        if (GmPointInTriangle2(a, b, c, uv, &point.U, &point.V)) found = point;
        return found.has_value();
    });
    if (found && cursor) *cursor = 3 * found->TriangleIndex;
    return found;
}

std::optional<SPlugVisual3DVertex> CPlugVisual3D::InterpolateAtUv(GmVec2 uv, u32 layer, u32* cursor) const
{
    const auto found = FindTriangleAtUv(uv, layer, cursor);
    return found ? std::optional(InterpolateVertex(*found)) : std::nullopt;
}

// Finds the triangle under the center of `rect`, or else the last one that reaches into it.
std::optional<SPlugVisualPoint> CPlugVisual3D::FindTriangleInUvRect(const GmRect& rect, u32 layer, u32* cursor) const
{
    std::optional<SPlugVisualPoint> found;
    WalkTriangles(*this, layer, cursor ? *cursor : 0, [&](SPlugVisualPoint point, GmVec2 a, GmVec2 b, GmVec2 c) {
        GmRect::STriangleOverlap overlap;
        if (!rect.IntersectsTriangle(a, b, c, &overlap)) return false;
        point.U = overlap.u;
        point.V = overlap.v;
        found = point;
        return overlap.IsCenterInside;
    });
    if (found && cursor) *cursor = 3 * found->TriangleIndex;
    return found;
}
