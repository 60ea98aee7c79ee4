#pragma once

#include "platform/types.h"

#include <optional>
#include <span>

class CPlugBitmapApply;
class CPlugShader;
class CPlugVisual3D;

struct SPlugVisualLayer {
    CPlugVisual3D* Visual;
    u32 Layer;
};

// Brings the light-map coordinates of several visuals into the one texture that they share: all by the same factor, and
// only when some reach beyond it. Sprites have none.
void NormalizeLightMapUvs(std::span<const SPlugVisualLayer> layers);

// By which a shader reads its baked light: that of the surface, or else that of sprites.
const CPlugBitmapApply* GetBakedLightSampler(const CPlugShader& shader);

// The layer that a shader's directional light map takes, -1 when its sampler names none. Nothing for a shader without
// such a map, or one that is lit through the cells of sprites.
std::optional<s32> GetShaderLightMapUvLayer(const CPlugShader& shader);
