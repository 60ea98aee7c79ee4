/*
 * Fits light-map coordinates into their shared texture, and finds the sampler or the layer through
 * which a shader reads its baked light. NormalizeLightMapUvs needs two passes, since the factor is
 * known only after all layers have been searched for their largest coordinate.
 */
#include "plug/geometry/light_map_uvs.h"

#include "plug/geometry/visuals/visual_3d.h"
#include "plug/shading/bitmap_apply.h"
#include "plug/shading/shader.h"

#include <algorithm>
#include <set>

void NormalizeLightMapUvs(std::span<const SPlugVisualUvLayer> layersToShrink)
{
    std::set<GmVec2*> seen; // `layersToShrink` may hold the same layer twice
    std::vector<SPlugVertexValues<GmVec2>> all;
    float largest = 0;
    for (const auto& [visual, layer] : layersToShrink) {
        if (layer >= kMaxTexCoordLayers || visual->IsKindOf(ClassIdOf<CPlugVisualSprite>)) continue;
        const auto uvs = visual->FindVertexData<GmVec2>(TexCoordUsage(layer));
        // The address of the first value identifies a layer. Without this test, a layer listed
        // twice would be scaled twice.
        if (!uvs || !seen.insert(&uvs[0]).second) continue;
        all.push_back(uvs);
        for (const GmVec2& uv : uvs) largest = std::max({ largest, uv.x, uv.y });
        visual->MarkChanged();
    }
    if (largest <= 1) return;
    // A largest value of 2 gives the factor 0.495, which brings that value to 0.99, just inside
    // the edge.
    for (const auto& uvs : all)
        for (GmVec2& uv : uvs) uv = uv * (0.99f / largest);
}

const CPlugBitmapApply* GetBakedLightSampler(const CPlugShader& shader)
{
    return shader.VIdFlags.VIdLightGenP ? shader.GetPreLightGenSampler() : shader.FindSampler("PreLightGenSprite");
}

std::optional<s32> GetShaderLightMapUvLayer(const CPlugShader& shader)
{
    if (!shader.VIdFlags.VIdLightGenP || shader.FindSampler("PreLightGenSprite")) return {};
    const CPlugBitmapApply* const sampler = shader.FindSampler("PreLightGenTx");
    if (!sampler) return {};
    return sampler->TexCoordIndex;
}
