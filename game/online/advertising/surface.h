#pragma once

#include "core/gm/gm_frustum.h"

class CPlugBitmapAddress;
class CPlugVisual;

// Where a mesh shows an image: on one side, or on two as a panel that stands free.
struct SAdSurface {
    struct SFace {
        GmVec3 Normal;
        GmIso4 Frame;     // only turned: its z looks along the normal
        GmBoxAligned Box; // around the face, within the frame; empty: there is none

        bool IsThere() const { return !Box.IsEmpty(); }
    };
    SFace Faces[2]; // the larger one first
};

// What of it shows the sampler's image upright. No faces when the mesh has no coordinates for that.
SAdSurface FindAdSurface(const CPlugVisual& visual, const CPlugBitmapAddress& sampler);

struct SAdMeasure {
    float Size = 0;   // the share of the screen
    float Cosine = 0; // 1: seen from right before it
    u32 Face = 0;     // the one that is seen better
};

// How well it is seen from the origin along z. Without a view it lies on the screen, which is 2 x 1.5. All 0: not at
// all.
SAdMeasure MeasureAdSurface(const SAdSurface& surface, const GmIso4& location, const GmFrustum* view);

// Of a box: four times its share of the window, and how much of it lies within that.
struct SScreenCoverage {
    float Size = 0, Inside = 0;
};
SScreenCoverage ComputeScreenCoverage(const GmBoxAligned& box, const GmFrustum& view);
