#pragma once

#include "core/gm/gm_mat4.h"

struct SGameEditViewContext;

// The look of gizmos. Widths are measured in the view, whose edges are at -1 and 1.
struct SGameControlStyle {
    struct SHandles {
        std::array<GmVec4, 3> Axes;
        GmVec4 Planes;
        float LineWidth;
    };
    const SHandles& GetHandles(bool isHighlighted) const { return isHighlighted ? Highlighted : Normal; }

    GmVec4 Rectangle{ 1, 1, 1, 0.5f };
    SHandles Normal{ { { { 1, 0, 0, 0.5f }, { 0, 1, 0, 0.5f }, { 0, 0, 1, 0.5f } } }, { 1, 1, 0, 0.2f }, 0.004f };
    SHandles Highlighted{ { { { 1, 0, 0, 1 }, { 0, 1, 0, 1 }, { 0, 0, 1, 1 } } }, { 1, 1, 0, 0.4f }, 0.006f };
    bool DrawsMoveIntoLines0 =
        true; // CGameControlMove draws its lines into Lines0 if this is set, otherwise into Lines1
};

// Returns the place in the world for a gizmo that must not hide what it edits: near the lower left corner of the view.
GmVec3 GetGizmoCorner(const SGameEditViewContext& view);

// Returns whether a gizmo is in front of the camera. `matrix` leads from the gizmo into the view.
inline bool IsGizmoInFront(const GmMat4& matrix) { return matrix.Rows[3].w > 0; }

// DrawGizmoCone draws the tip of an arrow along `axis`, and DrawGizmoRing a ring without the half that points to
// `hiddenSide`. `matrix` projects both.
void DrawGizmoCone(CPlugVisualIndexedTriangles& triangles, const GmVec3& axis, const GmVec4& color,
                   const GmMat4& matrix);
void DrawGizmoRing(CPlugVisualIndexedLines& lines, const GmVec3& normal, const GmVec4& color, float width,
                   const GmMat4& matrix, const GmVec3& hiddenSide = {});
