#pragma once

#include "scene/decals/layer.h"

class CHmsCorpus;
class CHmsZone;

// The first surface of the scenery that a decal meets along its z axis.
struct SDecalSurface {
    GmVec3 Position, Normal;
    std::optional<GmVec2> LightMapUv; // none if the surface has no baked light
};
std::optional<SDecalSurface> ProjectBitmapDecal(const CHmsZone& zone, const SBitmapDecal& decal);
