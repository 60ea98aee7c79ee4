#pragma once

#include "platform/types.h"

#include <span>

class CPlugVisual3D;

struct SPlugVisualLayer {
    CPlugVisual3D* Visual;
    u32 Layer;
};

// Brings the light-map coordinates of several visuals into the one texture that they share: all by the same factor, and
// only when some reach beyond it. Sprites have none.
void NormalizeLightMapUvs(std::span<const SPlugVisualLayer> layers);
