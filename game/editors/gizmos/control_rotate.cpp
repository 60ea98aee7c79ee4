/*
 * Turns the way of the pointer since `Begin` into two angles, and draws rings around the axes of
 * the object. The angles depend on the pointer alone, so neither the place nor the size of the
 * rings affects a drag.
 */
#include "game/editors/gizmos/control_rotate.h"

#include "game/editors/gizmos/drawing.h"
#include "plug/geometry/visuals/visual_indexed_lines.h"
#include "plug/geometry/visuals/visual_indexed_triangles.h"
#include "scene/helpers/helper_drawer.h"

bool CGameControlRotate::Begin(GmVec2 pointer)
{
    m_DragStart = pointer;
    return true;
}

GmVec3 CGameControlRotate::GetChange(GmVec2 pointer)
{
    // The view is 2 wide, so a way of 1 gives pi and a way of 2 gives a whole turn.
    const GmVec2 angles = (pointer - m_DragStart) * kPi;
    return { angles.x, angles.y, 0 };
}

void CGameControlRotate::Draw(const SSceneHelperDrawSet& visuals, const SGameControlStyle& style) const
{
    GmIso4 place;
    place.Transl = IsInCorner ? GetGizmoCorner(m_View) : Location.Transl;
    float worldSize = 0;
    const GmMat4 matrix = m_View.GetScreenSizedMatrix(place, Size, &worldSize);
    if (!IsGizmoInFront(matrix)) return;

    const GmVec3 forward = m_View.GetViewIso().Invert().GetAxisZ();
    const auto& [colors, planes, width] = style.Normal;
    DrawGizmoRing(*visuals.Lines0, forward, { 0.5f, 0.5f, 0.5f, 1 }, width, matrix);
    // `place` has no rotation, because the normals already carry that of `Location`. Passing
    // `forward` hides the half of each ring that points away from the camera.
    for (u32 axis = 0; axis < 3; ++axis)
        DrawGizmoRing(*visuals.Lines0, Location.GetAxisPlane(axis).Normal, colors[axis], width, matrix, forward);

    GmVec2 pointer;
    if (!IsDragging() && !m_View.IsCursorInView(&pointer)) return;
    GmIso4 center;
    center.Transl.SetProjected({}, matrix);
    visuals.Triangles1->AddEllipse({ 0.08f, 0.13f }, center, { 1, 1, 0, 0.2f });
}
