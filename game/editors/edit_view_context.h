#pragma once

#include "core/gm/gm_frustum.h"
#include "core/gm/gm_mat4.h"
#include "core/nod_link.h"

#include <optional>

// The view in which an editor draws its gizmos: what a camera sees or, in 2D, a flat view whose coordinates are also
// those of the world. Turns positions on the screen into positions in the view, and into rays of the world. In the
// view, x grows to the left and y upwards, both from -1 to 1.
struct SGameEditViewContext {
    CMwNodLink<CHmsViewport> Viewport = {};
    CMwNodLink<CInputPort> InputPort = {};
    bool Is2D = false;
    CMwNodLink<CSceneCamera> Camera = {};
    // If there is no `Camera`, the view covers the same part of the screen as this overlay.
    CMwNodLink<CHmsZoneOverlay> Overlay = {};

    GmRect GetViewRect() const;
    GmVec2 ScreenToNormalized(GmVec2 point) const;
    bool IsCursorInView(GmVec2* point) const; // also returns true for a cursor on the edge of the view

    // Except in 2D, the functions below need a camera. Without one, only GetCursorRay may be called.
    struct SRay {
        GmVec3 Origin, Direction;
    };
    SRay GetPickRay(GmVec2 point) const;
    // Returns nothing if the cursor is outside the view, or if a camera is needed and missing.
    std::optional<SRay> GetCursorRay() const;
    GmFrustum GetFrustum() const;
    GmIso4 GetViewIso() const; // leads from the world's space into that of the camera; in 2D, both are the same
    GmMat4 GetViewProjectionMatrix() const;
    float GetWorldSizeForScreenSize(float size, const GmVec3& point) const;
    // Returns the matrix for a model of size 1 that is to look `size` large at any distance, measured in the view,
    // whose edges are at -1 and 1. `worldSize` gets the size that the model then has in the world.
    GmMat4 GetScreenSizedMatrix(const GmIso4& location, float size, float* worldSize) const;
};
