#pragma once

#include "platform/types.h"

#include <optional>
#include <span>

class CPlugBitmapApply;
class CPlugShader;
class CPlugVisual3D;

struct SPlugVisualUvLayer {
    CPlugVisual3D* Visual;
    u32 Layer;
};

// Scales the light-map coordinates of several visuals so that they fit into the texture which the visuals share. All
// coordinates are scaled by the same factor, and only if some reach beyond the texture. Sprites are left out, because
// they have no such coordinates.
void NormalizeLightMapUvs(std::span<const SPlugVisualUvLayer> layersToShrink);

// Returns the sampler through which a shader reads its baked light, or null if it has none: the one for surfaces if the
// shader has VIdLightGenP, otherwise the one for sprites.
const CPlugBitmapApply* GetBakedLightSampler(const CPlugShader& shader);

// Returns the UV layer that a shader's sampler PreLightGenTx uses, or -1 if the sampler names none. Returns nothing if
// the shader has no such sampler, lacks the flag VIdLightGenP, or has a sampler PreLightGenSprite, by which it is lit
// like a sprite.
std::optional<s32> GetShaderLightMapUvLayer(const CPlugShader& shader);
