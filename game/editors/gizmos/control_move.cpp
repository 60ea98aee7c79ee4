/*
 * Picks, drags and draws a gizmo that moves an object along an axis or within a plane. A drag
 * starts in `Begin`, which picks a handle and remembers the point where it was gripped;
 * `GetChange` projects a later pointer onto the same axis or plane and returns the way from that
 * point. Both measure from `m_GizmoLocationBeforeDrag`, which stays put until `OnDropped` moves
 * it, so the change does not feed back into its own measurement.
 */
#include "game/editors/gizmos/control_move.h"

#include "core/gm/gm_distance.h"
#include "core/gm/gm_triangle.h"
#include "game/editors/gizmos/control_selection.h"
#include "game/editors/gizmos/drawing.h"
#include "plug/geometry/visuals/visual_indexed_lines.h"
#include "plug/geometry/visuals/visual_indexed_triangles.h"
#include "scene/helpers/helper_drawer.h"

#include <algorithm>

constexpr u32 kFirstPlane = 4;

static GmVec3 GetUnitAxis(u32 axis)
{
    GmVec3 unit;
    unit[axis] = 1;
    return unit;
}

void CGameControlMove::SetLocation(const GmIso4& location)
{
    // During a drag only `m_Location` takes the new place. If the other one changed too, the point
    // gripped in `Begin` would no longer fit the axis or plane that `GetChange` measures on.
    m_Location = location;
    if (!IsDragging()) m_GizmoLocationBeforeDrag = location;
}

u32 CGameControlMove::PickHandle(GmVec2 pointer) const
{
    if (Kind == EKind::FacingCamera) {
        // Turns the forward axis of the camera into the axes of the gizmo. The plane seen best has
        // the normal with the largest part of it: a forward of (0, -1, 0) gives index 1 and so
        // handle 5. The pointer plays no part.
        const GmVec3 forward = m_View.GetViewIso().Invert().GetAxisZ().MultMat3Transposed(m_GizmoLocationBeforeDrag);
        const GmVec3 sizes = Abs(forward);
        return kFirstPlane + GmArgMax({ &sizes.x, 3 });
    }
    float worldSize = 0;
    const GmMat4 matrix = m_View.GetScreenSizedMatrix(m_GizmoLocationBeforeDrag, Size, &worldSize);
    if (!IsGizmoInFront(matrix)) return 0;
    // Squares go first, so an arrow is found only where the pointer hits no square.
    const u32 plane = PickPlaneHandle(pointer, worldSize);
    return plane ? plane : PickAxisHandle(pointer, matrix);
}

u32 CGameControlMove::PickAxisHandle(GmVec2 pointer, const GmMat4& matrix) const
{
    u32 handle = 0;
    // At first the reach of an arrow in the view, then the distance of the best one so far. An
    // equal distance does not replace it, so the lower axis wins a tie.
    float nearest = 0.05f;
    for (u32 axis = 0; axis < 3; ++axis) {
        const GmVec3 end = GetUnitAxis(axis);
        const GmVec3 from = GmVec3().SetProjected(Kind == EKind::Centred ? -end : GmVec3(), matrix);
        const GmVec3 to = GmVec3().SetProjected(end, matrix);
        const GmVec2 a{ from.x, from.y }, b{ to.x, to.y };
        float along = 0;
        GmProjectOnSegment2(a, b, pointer, &along);
        // The clamp keeps the nearest point on the arrow: a pointer beyond the tip is measured
        // from the tip, not from the endless line.
        const GmVec2 gap = a + (b - a) * std::clamp(along, 0.f, 1.f) - pointer;
        const float distance = std::sqrt(Dot(gap, gap));
        if (distance >= nearest) continue;
        nearest = distance;
        handle = 1 + axis;
    }
    return handle;
}

u32 CGameControlMove::PickPlaneHandle(GmVec2 pointer, float worldSize) const
{
    const auto [origin, direction] = m_View.GetPickRay(pointer);
    u32 handle = 0;
    float nearest = std::numeric_limits<float>::max();
    for (u32 axis = 0; axis < 3; ++axis) {
        std::array<GmVec3, 4> c = GetSquare(axis);
        // Scales the corners before it places them, because `worldSize` must stretch the square
        // around the centre of the gizmo, not around the origin of the world.
        for (GmVec3& corner : c) (corner *= worldSize).MultIso4(m_GizmoLocationBeforeDrag);
        GmTriangleHit hit;
        if (!GmIntersectRayTriangleTwoSided(origin, direction, c[0], c[1], c[2], &hit) &&
            !GmIntersectRayTriangleTwoSided(origin, direction, c[0], c[2], c[3], &hit))
            continue;
        if (hit.t < 0 || hit.t >= nearest) continue;
        nearest = hit.t;
        handle = kFirstPlane + axis;
    }
    return handle;
}

// Returns the corners of the square that stands for a plane, in the gizmo's own units.
std::array<GmVec3, 4> CGameControlMove::GetSquare(u32 axis) const
{
    const float scale = Kind == EKind::FacingCamera ? 1 : PlaneScale;
    // For axis 1 these are Z and X, which span the plane across Y. At the default `PlaneScale`, a
    // centred square reaches from -0.5 to 0.5 on both, a one-sided one from 0 to 0.5.
    const GmVec3 b = GetUnitAxis((axis + 1) % 3) * scale, c = GetUnitAxis((axis + 2) % 3) * scale;
    if (Kind == EKind::Centred) return { -b - c, b - c, b + c, c - b };
    return { GmVec3(), b, b + c, c };
}

bool CGameControlMove::ProjectPointer(GmVec2 pointer, GmVec3* point) const
{
    const auto [origin, direction] = m_View.GetPickRay(pointer);
    // Handles 2 and 5 both lead to axis 1. With handle 0 the subtraction would wrap around, so
    // `Begin` checks the handle before it calls this.
    const GmPlane across = m_GizmoLocationBeforeDrag.GetAxisPlane((m_Handle - 1) % 3);
    if (m_Handle < kFirstPlane) {
        GmLineLineClosest({ origin, direction }, { m_GizmoLocationBeforeDrag.Transl, across.Normal }, point);
        return true;
    }
    float distance = 0;
    if (!across.IntersectRay(origin, direction, &distance) || distance < 0) return false;
    *point = origin + direction * distance;
    return true;
}

bool CGameControlMove::Begin(GmVec2 pointer)
{
    m_Handle = PickHandle(pointer);
    if (Kind == EKind::FacingCamera && !m_Selection.IsSelected(m_Selection.PickObject())) return false;
    return m_Handle && ProjectPointer(pointer, &m_DragStart);
}

GmVec3 CGameControlMove::GetChange(GmVec2 pointer)
{
    GmVec3 point;
    // Where the pointer has no place on the plane, the former change is returned again, so the
    // object does not jump.
    return ProjectPointer(pointer, &point) ? point - m_DragStart : m_Change;
}

void CGameControlMove::OnDropped()
{
    // Only the translation comes from the drag. A rotation that `SetLocation` set meanwhile is
    // kept, while its translation is overwritten.
    m_Location.Transl = m_GizmoLocationBeforeDrag.Transl + m_Change;
    m_GizmoLocationBeforeDrag = m_Location;
}

// Where handles are drawn, and how.
struct CGameControlMove::SDrawing {
    GmVec3 Project(const GmVec3& point) const { return GmVec3().SetProjected(point, Matrix); }

    const GmMat4& Matrix;
    CPlugVisualIndexedLines& Lines;
    CPlugVisualIndexedTriangles& Triangles;
    const SGameControlStyle& Style;
};

void CGameControlMove::Draw(const SSceneHelperDrawSet& visuals, const SGameControlStyle& style) const
{
    GmIso4 place = m_GizmoLocationBeforeDrag;
    if (IsDragging()) place.Transl += m_Change;
    if (Kind == EKind::FacingCamera) place.Transl = GetGizmoCorner(m_View);
    float worldSize = 0;
    const GmMat4 matrix = m_View.GetScreenSizedMatrix(place, Size, &worldSize);
    if (!IsGizmoInFront(matrix)) return;

    const SDrawing drawing{ matrix, *(style.DrawsMoveIntoLines0 ? visuals.Lines0 : visuals.Lines1), *visuals.Triangles1,
                            style };
    if (IsDragging() && m_Handle < kFirstPlane) return DrawArrow(m_Handle - 1, true, drawing);
    if (IsDragging()) return DrawPlane(m_Handle - kFirstPlane, true, drawing);
    // For this kind, `PickHandle` ignores the pointer and returns at least 4, so the subtraction
    // cannot wrap.
    if (Kind == EKind::FacingCamera) return DrawPlane(PickHandle({}) - kFirstPlane, false, drawing);

    GmVec2 pointer;
    const u32 hovered = m_View.IsCursorInView(&pointer) ? PickHandle(pointer) : 0;
    std::array<u32, 3> axes = { 0, 1, 2 };
    std::ranges::sort(axes, {}, [&](u32 axis) { return drawing.Project(GetUnitAxis(axis)).z; });
    // In 2D just the axis with the greatest projected z is left. When the view looks along Z, that
    // is axis 2, whose square lies in the XY plane.
    for (u32 axis : std::span(axes).subspan(m_View.Is2D ? 2 : 0)) {
        DrawPlane(axis, hovered == kFirstPlane + axis, drawing);
        DrawArrow(axis, hovered == 1 + axis, drawing);
    }
}

void CGameControlMove::DrawArrow(u32 axis, bool isHighlighted, const SDrawing& drawing) const
{
    const SGameControlStyle::SHandles& look = drawing.Style.GetHandles(isHighlighted);
    const GmVec3 tip = GetUnitAxis(axis), from = Kind == EKind::Centred ? -tip : GmVec3();
    // The shaft stops at 0.8, where `DrawGizmoCone` puts the base of the tip.
    drawing.Lines.AddLine(drawing.Project(from), drawing.Project(tip * 0.8f), look.Axes[axis], look.LineWidth);
    DrawGizmoCone(drawing.Triangles, tip, look.Axes[axis], drawing.Matrix);
}

void CGameControlMove::DrawPlane(u32 axis, bool isHighlighted, const SDrawing& drawing) const
{
    const SGameControlStyle::SHandles& look = drawing.Style.GetHandles(isHighlighted);
    std::array<GmVec3, 4> c = GetSquare(axis);
    for (GmVec3& corner : c) corner = drawing.Project(corner);
    if (Kind == EKind::Centred) {
        for (u32 i = 0; i < 4; ++i) drawing.Lines.AddLine(c[i], c[(i + 1) % 4], look.Planes, look.LineWidth);
    } else {
        // Swapping corners 1 and 3 turns the order 0, 1, 2, 3 into 0, 3, 2, 1: the same shape,
        // wound the other way round.
        if (Cross(c[1] - c[0], c[2] - c[1]).z > 0) std::swap(c[1], c[3]); // shows the front of the plane
        drawing.Triangles.AddPolygon({ c.begin(), c.end() }, look.Planes);
    }
}
