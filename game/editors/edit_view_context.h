#pragma once

#include "core/gm/gm_frustum.h"
#include "core/gm/gm_mat4.h"
#include "core/nod_link.h"

#include <optional>

// Where an editor draws its gizmos, and how a position on the screen leads into their world: through a camera, or in
// 2D, where the world is the view itself. In views x and y reach from -1 to 1.
struct SGameEditViewContext {
    CMwNodLink<CHmsViewport> Viewport = {};
    CMwNodLink<CInputPort> InputPort = {};
    bool Is2D = false;
    CMwNodLink<CSceneCamera> Camera = {};
    CMwNodLink<CHmsZoneOverlay> Overlay = {}; // the place on the screen when there is no camera

    GmRect GetViewRect() const;
    GmVec2 ScreenToNormalized(GmVec2 point) const;
    bool IsCursorInView(GmVec2* point) const; // edges belong to the view

    // Except in 2D, the functions below need a camera.
    struct SRay {
        GmVec3 Origin, Direction;
    };
    SRay GetPickRay(GmVec2 point) const;
    std::optional<SRay> GetCursorRay() const; // none without a camera, or while the cursor is elsewhere
    GmFrustum GetFrustum() const;
    GmIso4 GetViewIso() const; // from the world into the view
    GmMat4 GetViewProjectionMatrix() const;
    float GetWorldSizeForScreenSize(float size, const GmVec3& point) const;
    // Returns the matrix for something that looks equally large at any distance. `worldSize` gets its size in the
    // world.
    GmMat4 GetScreenSizedMatrix(const GmIso4& location, float size, float* worldSize) const;
};
