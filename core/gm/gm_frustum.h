#pragma once

#include "core/gm/gm_2d.h"
#include "core/gm/gm_box.h"
#include "core/gm/gm_plane.h"

// The space that a camera at the origin sees along +z, through a window with the sides XMin, XMax, YMin and YMax. In
// perspective, the window lies at distance 1, so that its sides are slopes. Otherwise the window is the same at every
// distance.
struct GmFrustum {
    bool IsOrtho = false;
    float XMin = -1, YMin = -1, ZNear = 0.5f;
    float XMax = 1, YMax = 1, ZFar = 10;

    // Fields of view are in degrees; the aspect is width / height.
    GmFrustum& SetOrtho(const GmBoxAligned& box);
    GmFrustum& SetPerspectiveRect(const GmRect& slopes, float zNear, float zFar);
    GmFrustum& SetPerspectiveFovX(float fovX, float aspect, float zNear, float zFar);
    GmFrustum& SetPerspectiveFovY(float fovY, float aspect, float zNear, float zFar);
    GmFrustum& SetRect(const GmRect& window);
    GmFrustum& ScaleWindow(float x, float y);
    GmFrustum& SetAspectFromX(float aspect); // keeps the width, and changes the height
    GmFrustum& SetAspectFromY(float aspect); // keeps the height, and changes the width
    // Set the view of a second camera, which is turned by 90 degrees from the camera of `perpendicularView`: about y in
    // SetComplementX, about x in SetComplementY. The two views touch: the new one has its side XMin (or YMin) at the
    // side XMax (or YMax) of `perpendicularView`.
    GmFrustum& SetComplementX(const GmFrustum& perpendicularView);
    GmFrustum& SetComplementY(const GmFrustum& perpendicularView);

    GmRect GetWindowAtDepth(float depth) const;
    std::array<GmVec3, 4> GetCornersAtDepth(float depth) const;
    // Only for symmetric views in perspective. `u` goes from -1 at XMin to 1 at XMax, and `v` from -1 at YMin to 1 at
    // YMax.
    GmVec3 GetPointAtDepth(float u, float v, float depth) const;
    GmBoxAligned GetBoundingBox() const;
    std::array<GmPlane, 6> GetPlanes() const; // near, left, right, bottom, top, far

    bool ContainsPoint(const GmVec3& point) const;
    bool IntersectsBox(const GmBoxAligned& box, bool ignoreFar = false) const;
    // Returns the rectangle that a box takes up, with the window reaching from -1 to 1. The rectangle may reach beyond
    // the window. Returns {1, 1, 0, 0} for a box that lies before the near plane or behind the far one.
    GmRect ProjectBox(const GmBoxAligned& box) const;

    void Archive(CClassicArchive& archive);
    bool operator==(const GmFrustum&) const = default;
};

// The planes that bound what is seen. SetFromFrustum sets the six planes of a frustum; a caller can add up to four
// more.
struct GmFrustumPlanes {
    std::array<GmPlane, 10> Planes;
    // The normals of `Planes`, with all components made positive. Dot(AbsNormals[i], HalfDiag) is how far a box reaches
    // from its centre along normal i.
    std::array<GmVec3, 10> AbsNormals;
    u32 Count = 0;

    GmFrustumPlanes& SetFromFrustum(const GmFrustum& frustum, const GmIso4& place = {});
    GmFrustumPlanes& SetCount(u32 count);
    void UpdateAbsNormals();
};
