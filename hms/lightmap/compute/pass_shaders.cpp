/*
 * Turns a key made of bit fields into a loaded shader. `GetKeyFor` first adapts the key of a pass
 * to one surface, `Get` looks it up in the cache, and `Load` runs on a miss. `Load` takes the file
 * and its parameters from `GetSource`, keeps the parameters pushed while the file is read, then
 * hands the shader's bitmaps to the light map as targets. Loading thus also changes the light map
 * that is shared with the passes.
 */
#include "hms/lightmap/compute/pass_shaders.h"

#include "hms/lightmap/light_map.h"
#include "plug/file/bitmap.h"
#include "plug/shading/load_parameters.h"
#include "plug/shading/shader_apply.h"
#include "system/archive_nod.h"

#include <algorithm>

namespace {

using SParam_Id = CSystemFidParameters::SParam_Id;

void Skip(CSystemFidParameters& parameters, const char* sampler)
{
    parameters.SetParam(SPlugGpuParamSkipSampler(CMwId(sampler), true));
}

// The kind has four bits and can lie beyond the end of an array; that counts as having no file.
template <size_t N> CMwNodRef<CSystemFid> At(const std::array<CHmsLightMap::FileRef, N>& files, u32 index)
{
    return index < N ? files[index] : CMwNodRef<CSystemFid>();
}

bool IsHarmonic(u32 kind) { return kind == kPassShBlocks || kind == kPassShIndirect; }

} // namespace

SHmsVIdFilter GetLitFilter()
{
    SHmsVIdFilter filter;
    // LightGenP is set in both the mask and the reference value, whereas OnlyRefracted is taken
    // out of the mask.
    filter.Mask = WithVId(WithVId(filter.Mask, kVIdOnlyRefracted, false), kVIdLightGenP, true);
    filter.Ref = WithVId(filter.Ref, kVIdLightGenP, true);
    return filter;
}

CHmsPassShaders::SSource CHmsPassShaders::GetSource(u32 key) const
{
    constexpr u32 kDirectionBits = kPassDirectional | kPassComputedNormals;
    constexpr u32 kKindsWithOwnFile = 1 << kPassSun | 1 << kPassSpot | 1 << kPassBall | 1 << kPassIndirect |
                                      1 << kPassShBlocks | 1 << kPassShIndirect;
    const u32 kind = key & kPassKindMask;
    const bool accumulates = key & kPassWithAccumulation;
    SSource source{ .File = At(m_Map.PassShaders, kind) };
    // A key with a direction bit stays with `PassShaders` even if its file is null. Other keys do
    // so only if their kind is in the list and has a file, and otherwise fall back to the
    // variants. So 2 | 0x200 and 3 use `PassShaders`, but 2 | 0x40 uses `PassShadersVariant2`.
    source.ServesAllBlendsIntoTarget = key & kDirectionBits || (source.File && kKindsWithOwnFile >> kind & 1);
    if (!source.ServesAllBlendsIntoTarget)
        source.File = At(accumulates ? m_Map.PassShadersVariant2 : m_Map.PassShadersVariant, kind);
    if (!source.File) return source;

    CSystemFidParameters& parameters = source.Parameters;
    if (m_Map.Fid) parameters.MergeFrom(m_Map.Fid->Parameters);
    // Bits 4 and 5 hold the layer, so layers 0, 1 and 2 give 1, 3 and 5.
    parameters.SetParam(SParam_Id(CMwId("TweakVInputUsage"), s32(((key & 0x30) | 8) >> 3)));
    if (accumulates) parameters.SetParam(SPlugParamBitmap(CMwId("Accum"), m_Map.SourceBitmapFiles[1]));
    // One file serves many keys here, so the key decides which samplers are left out. The variant
    // files get none of these parameters.
    if (source.ServesAllBlendsIntoTarget) {
        if (!(key & kDirectionBits)) Skip(parameters, "Bump");
        if (!accumulates) Skip(parameters, "Accum");
        if ((key & kDirectionBits) == kPassComputedNormals) Skip(parameters, "VTangentUV");
        if (key & kPassHyperbolic) Skip(parameters, "AttHN2");
        if (key & kPassWeightsOnly) Skip(parameters, "LightWeight");
        if (key & kPassCubeShadow) Skip(parameters, "ShadowCube");
    }
    if (kind == kPassPeel && key & kPassWithoutGamma) Skip(parameters, "SrgbToLinear");
    // The shift is done before the mask: 8 | 7 << 11 gives coefficient 7.
    if (IsHarmonic(kind))
        parameters.SetParam(SPlugGpuParamDefineNatural(CMwId("SH_iCoef"), key >> kPassCoefShift & 63));
    return source;
}

CPlugShader* CHmsPassShaders::Get(u32 key)
{
    // The entry is made before loading, so a failed load stays in the map as null and is not tried
    // again. The map owns the shader; callers get a plain pointer.
    const auto [known, isNew] = m_Shaders.try_emplace(key);
    if (isNew) known->second = Load(key);
    return known->second.Get();
}

CMwNodRef<CPlugShader> CHmsPassShaders::Load(u32 key)
{
    const SSource source = GetSource(key);
    if (!source.File) return nullptr;
    // The push has to last until the load is done, because the parameters take effect while the
    // file is read.
    const CSystemFidParameters::CPush push(source.Parameters);
    const CMwNodRef<CPlugShader> shader = LoadNodRefFromFid<CPlugShader>(source.File->GetMaster());
    auto* const apply = dynamic_cast<CPlugShaderApply*>(shader.Get());
    if (!apply) return nullptr;
    // With accumulation the shader reads the earlier sum through Accum, so it must replace the
    // target; otherwise blending does the adding. Variant files keep their own blend.
    if (source.ServesAllBlendsIntoTarget) apply->SetBlend(key & kPassWithAccumulation ? kBlendOpaque : kBlendAdditive);
    return UseShaderBitmapsAsTargets(*apply, key) ? shader : nullptr;
}

CPlugShader* CHmsPassShaders::GetForCoef(bool isIndirect, u32 coef)
{
    // The lowest bit tells the two files apart, so coefficient 9 has key 18, or 19 if indirect.
    const auto [known, isNew] = m_CoefShaders.try_emplace(coef << 1 | u32(isIndirect));
    if (CSystemFid* const file = isNew ? m_Map.ResourceFiles[isIndirect].Get() : nullptr) {
        CSystemFidParameters parameters;
        parameters.SetParam(SPlugGpuParamDefineNatural(CMwId("SH_iCoef"), coef));
        const CSystemFidParameters::CPush push(parameters);
        known->second = LoadNodRefFromFid<CPlugShader>(file->GetMaster());
    }
    return known->second.Get();
}

// The bitmaps that the shader reads, such as its shadow map, become targets of the light map, so that the computation
// draws into them. The shader of the ambient pass gets PassResource0 to read. Returns false if the shader lacks a
// sampler that its pass needs.
bool CHmsPassShaders::UseShaderBitmapsAsTargets(CPlugShader& shader, u32 key)
{
    const u32 kind = key & kPassKindMask;
    const auto findSampler = [&](const char* name) { return shader.FindSampler(name); };
    if (kind == kPassAmbient || kind == kPassSeveralLights) {
        if (shader.BitmapApply.empty()) return false;
        if (auto* const input = dynamic_cast<CPlugBitmap*>(m_Map.PassResource0.Get()); input && kind == kPassAmbient)
            shader.BitmapApply[0]->Bitmap = input;
        return true;
    }
    if (key & kPassWithAccumulation && !findSampler("Accum")) return false;
    if (kind == kPassIndirect) {
        // This sampler is optional: without it the pass still succeeds and `PeeledLighting` stays
        // as it was.
        if (const CPlugBitmapApply* const light = findSampler("ILightDir"))
            m_Map.PassBitmaps.PeeledLighting = light->Bitmap;
        return true;
    }
    if (const CPlugBitmapApply* const peeled = kind == kPassPeel ? findSampler("ColorPeeled") : nullptr)
        m_Map.ColorPeeled = peeled->Bitmap;
    CPlugBitmapApply* const shadow = findSampler("Shadow");
    if (!shadow) return false;
    if (key & kPassCubeShadow) {
        m_Map.ShadowMap2 = shadow->Bitmap;
        return true;
    }
    m_Map.ShadowMap = shadow->Bitmap;
    if (kind == kPassPeel) {
        // Point filtering keeps neighbouring texels of the shadow map from being mixed, and
        // clamping keeps reads past the edge on the border texel.
        shadow->Flags.UseBitmapDefaults = false;
        shadow->TexAddressU = shadow->TexAddressV = shadow->TexAddressW = EPlugTexAddress::Clamp;
        shadow->WantedFiltering = CPlugBitmapSampler::Point;
    }
    return true;
}

std::optional<u32> CHmsPassShaders::GetKeyFor(const CPlugShader& surface, u32 key) const
{
    constexpr u32 kLastLayer = 2;
    const u32 kind = key & kPassKindMask;
    const CPlugBitmapApply* const lightMap = surface.GetPreLightGenSampler();
    if (!lightMap || surface.UsesSpriteExpand()) return std::nullopt;
    // The peel pass counts as a pass for probes only while the light map has harmonic
    // coefficients.
    const bool isForProbes = IsHarmonic(kind) || (kind == kPassPeel && m_Map.ShCoefCount != 0);
    if (isForProbes && !surface.FindSampler("PreLightGenSH0")) return std::nullopt;
    if (kind == kPassAmbient && !surface.CollectPassGpuParams(CMwId("CubeAmbient")).empty()) return std::nullopt;

    // Clamping keeps the index within the two bits of the key: -1 becomes 0 and 5 becomes 2.
    const u32 layer = u32(std::clamp<s32>(lightMap->TexCoordIndex, 0, kLastLayer));
    key = (key & ~(3u << kPassLayerShift)) | layer << kPassLayerShift;
    // The caller may set either flag to ask for a directional target; the surface decides which
    // one remains. 0x101 becomes 0x201 if its normals cannot come from the mesh.
    if (key & (kPassDirectional | kPassComputedNormals)) {
        const auto* const apply = dynamic_cast<const CPlugShaderApply*>(&surface);
        const bool computesNormals = apply && apply->GetLightMapNormals().CannotComeFromMesh;
        key = (key & ~(kPassDirectional | kPassComputedNormals)) |
              (computesNormals ? kPassComputedNormals : kPassDirectional);
    }
    return key;
}
