/*
 * Builds what the gizmo controls share: a place in a corner of the view, the cone of an arrow, and
 * a ring. Cone and ring are projected here by the given matrix, so their vertices enter the
 * visuals in view coordinates. Both start from `GetCircle`, which does not repeat its first point,
 * so each closes the circle itself.
 */
#include "game/editors/gizmos/drawing.h"

#include "game/editors/edit_view_context.h"
#include "plug/geometry/visuals/visual_indexed_lines.h"
#include "plug/geometry/visuals/visual_indexed_triangles.h"

GmVec3 GetGizmoCorner(const SGameEditViewContext& view)
{
    const GmFrustum frustum = view.GetFrustum();
    const float depth = (frustum.ZNear + frustum.ZFar) / 2;
    // Equal limits shrink the rectangle to a single point, at 0.8 and -0.8 in the view.
    const GmRect corner = GmRect().SetFromUnit(frustum.GetWindowAtDepth(depth), { 0.8f, -0.8f, 0.8f, -0.8f });
    return GmVec3{ corner.XMin, corner.YMin, depth }.InverseTransform(view.GetViewIso());
}

// Returns `N` points of the circle with radius 1 around `axis`, in equal steps.
template <size_t N> static std::array<GmVec3, N> GetCircle(const GmVec3& axis)
{
    const GmMat3 across = GmMat3().SetFromDir(axis);
    std::array<GmVec3, N> points;
    for (size_t i = 0; i < N; ++i) {
        const float angle = 2 * kPi * float(i) / float(N);
        points[i] = across.GetAxisX() * std::cos(angle) + across.GetAxisY() * std::sin(angle);
    }
    return points;
}

void DrawGizmoCone(CPlugVisualIndexedTriangles& triangles, const GmVec3& axis, const GmVec4& color,
                   const GmMat4& matrix)
{
    // Vertices 0 to 9 are copies of the tip, 10 to 19 the edge of the side, 20 to 29 the same edge
    // in the dark colour, and 30 the centre of the base. The edge is there twice because a vertex
    // has only one colour.
    constexpr u16 kSides = 10, kBase = 2 * kSides, kBaseCenter = 3 * kSides;
    constexpr float kStart = 0.8f, kRadius = 0.06f;
    const GmVec4 dark{ color.x / 2, color.y / 2, color.z / 2, color.w };
    const auto vertex = [&](const GmVec3& at, const GmVec4& shade) {
        return SPlugVisual3DVertex{ GmVec3().SetProjected(at, matrix), { 0, 0, -1 }, shade };
    };
    std::array<SPlugVisual3DVertex, kBaseCenter + 1> vertices;
    std::vector<u16> indices;
    const auto circle = GetCircle<kSides>(axis);
    for (u16 i = 0; i < kSides; ++i) {
        const GmVec3 onBase = axis * kStart + circle[i] * kRadius;
        vertices[i] = vertex(axis, color);
        vertices[kSides + i] = vertex(onBase, color);
        vertices[kBase + i] = vertex(onBase, dark);
        const u16 next = (i + 1) % kSides;
        indices.insert(indices.end(), { i, u16(kSides + i), u16(kSides + next) });
        // Runs the other way round than the side, since the base faces away from the tip. For `i`
        // = 9, `next` is 0, which closes the circle.
        indices.insert(indices.end(), { u16(kBase + i), kBaseCenter, u16(kBase + next) });
    }
    vertices[kBaseCenter] = vertex(axis * kStart, dark);
    triangles.AddMesh(vertices, indices);
}

void DrawGizmoRing(CPlugVisualIndexedLines& lines, const GmVec3& normal, const GmVec4& color, float width,
                   const GmMat4& matrix, const GmVec3& hiddenSide)
{
    const auto circle = GetCircle<40>(normal);
    const auto end = [&](u32 i) {
        // A zero `hiddenSide` gives 0 for each point, so the whole ring shows.
        const bool isHidden = Dot(circle[i], hiddenSide) > 0;
        return CPlugVisualIndexedLines::SEnd{ GmVec3().SetProjected(circle[i], matrix), isHidden ? GmVec4() : color,
                                              width };
    };
    // The visual may already hold other lines, so the ring must be closed at its own first vertex.
    const u32 first = lines.GetOwnVertexCount();
    lines.AddLineEx(end(0), end(1));
    for (u32 i = 2; i < circle.size(); ++i) lines.ContinueLine(end(i));
    lines.LinkLastTo(first);
}
