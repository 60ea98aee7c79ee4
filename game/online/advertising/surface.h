#pragma once

#include "core/gm/gm_frustum.h"

class CPlugBitmapAddress;
class CPlugVisual;

// The part of a mesh that shows an image. It has up to two faces, such as the two sides of a panel that stands free.
struct SAdSurface {
    struct SFace {
        GmVec3 Normal;
        GmIso4 Rotation;  // the rotation's z axis points where most of the face looks
        GmBoxAligned Box; // around the face, in the axes of `Rotation`; empty if there is no such face

        bool IsThere() const { return !Box.IsEmpty(); }
    };
    SFace Faces[2]; // the side with the larger area comes first
};

// Finds the sides of `visual` that show the sampler's image unmirrored. There are none if the mesh lacks the texture
// coordinates.
SAdSurface FindAdSurface(const CPlugVisual& visual, const CPlugBitmapAddress& sampler);

struct SAdMeasure {
    float Size = 0;   // the surface's share of the screen, which counts less if it is seen at an angle
    float Cosine = 0; // 1: the surface is seen from straight ahead
    u32 Face = 0;     // the index of the face that is seen most directly
};

// Measures how well the surface is seen from the origin along the z axis. Faces that are not almost whole in view do
// not count. Without `view`, the surface lies on the screen, which is 2 x 1.5, and always counts as seen.
SAdMeasure MeasureAdSurface(const SAdSurface& surface, const GmIso4& toView, const GmFrustum* view);

// How much of the window a box covers. `Size` is four times the share of the window that the visible part fills.
// `Inside` is the share of the box that is visible. Both are 0 for a box that is tiny or comes too near to the camera.
struct SScreenCoverage {
    float Size = 0, Inside = 0;
};
SScreenCoverage ComputeScreenCoverage(const GmBoxAligned& boxInView, const GmFrustum& view);
