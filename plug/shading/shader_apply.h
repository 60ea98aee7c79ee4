#pragma once

#include "plug/shading/bitmap_apply.h"
#include "plug/shading/blend.h"
#include "plug/shading/shader_generic.h"

// A shader with textures. It also says how the result is blended with what was drawn before.
class CPlugShaderApply : public CPlugShaderGeneric {
    MW_CLASS(CPlugShaderApply, CPlugShaderGeneric)

    enum ECompare : u32 { Less, Equal, LessEqual, Greater, NotEqual, GreaterEqual, Always };

    struct SBlendFlags {
        EGxBlendFactor BlendSrc : 5 = EGxBlendFactor::One;
        EGxBlendFactor BlendDst : 5 = EGxBlendFactor::Zero;
        EGxBlendOp BlendOp : 3 = EGxBlendOp::Add;
        bool OldAlphaTest : 1 = false;
        u32 AlphaRef : 8 = 0;
        bool SetBlendFromOpacityMap : 1 = false;
        bool StencilToFillOnce : 1 = false;
        ECompare AlphaCmpPass : 3 = Always; // compares the pixel's alpha with AlphaRef
        bool AlphaToCoverage : 1 = false;
        bool ForceIsAlphaBlend : 1 = false;
        EGxColorSpace ShadingSpace : 1 = EGxColorSpace::Srgb;
        u32 Unused : 2 = 0;
    };
    struct SAlphaBlendFlags {
        bool SeparateAlphaBlend : 1 = false;
        EGxBlendFactor AlphaBlendSrc : 5 = EGxBlendFactor::One;
        EGxBlendFactor AlphaBlendDst : 5 = EGxBlendFactor::Zero;
        EGxBlendOp AlphaBlendOp : 3 = EGxBlendOp::Add;
        u32 Unused : 18 = 0;
    };
    struct SDeferredFlags { // files hold only the first byte
        u32 OldBits : 4 = 0;
        bool T3Deferred_CanDecal2d : 1 = false;
        u32 Unnamed : 2 = 0;
        u32 T3FullDeferred : 1 = 0;
        u32 Unused : 24 = 0;
    };

    SPlugBlend GetBlend() const { return { BlendFlags.BlendSrc, BlendFlags.BlendDst }; }
    void SetBlend(const SPlugBlend& blend, EGxBlendOp op = EGxBlendOp::Add);
    void SetAlphaTest(ECompare compare, u32 reference);
    bool SetGlobalAlpha(float alpha) override;
    void SetBlendFromOpacityMap(bool value); // `value`: whether the opacity texture decides the blending
    void SetShadingSpace(EGxColorSpace space);

    CPlugBitmapApply* AddBitmapApply(const CMwNodRef<CPlugBitmap>& bitmap, CPlugBitmapApply::ETextureOp textureOp,
                                     s32 texCoordIndex);
    // Takes a sampler out of BitmapApply, but keeps it for when a sampler of its name is needed again.
    void ParkBitmapApply(u32 index);
    bool RestoreParkedBitmapApply(u32 position, CMwId name);

    bool HasShadowPrograms() const;
    bool HasProjectorProgram() const;
    // Whether the passes of a light map must compute the normals, because the shader has a sampler for normals, or does
    // not use the mesh's own tangents.
    struct SLightMapNormals {
        bool CannotComeFromMesh = false;
        CPlugBitmapApply* NormalOrDiffuseSampler = nullptr; // the sampler for normals, or the one for colours, or null
    };
    SLightMapNormals GetLightMapNormals() const;

    void OnArchiveRead() override;
    void CollectDependencies(const CSystemFidParameters& source, CSystemFidParameters& used,
                             std::vector<SFidDependency>& files) override;

    SBlendFlags BlendFlags;
    SAlphaBlendFlags AlphaBlendFlags;
    SDeferredFlags DeferredFlags;
    float BlendConstant = 1;
    std::vector<u32> ShadowSamplerIndexes; // in BitmapApply: the samplers of the first four shadow maps

protected:
    void UpdateBlendFlags() override;

private:
    CPlugBitmap* GetOpacityBitmap() const;
    void UpdateBlendFromOpacityMap();
    void UpdateSrgbToLinear(CPlugBitmapApply& sampler) const;
    bool IsBlendFromOpacityMap() const { return BlendFlags.SetBlendFromOpacityMap; }
    EGxColorSpace GetShadingSpace() const { return BlendFlags.ShadingSpace; }

    void ResolvePasses();
    void ReconcileSamplers();
    void DeriveFromSamplers();
    void SetUpShadowSamplers(u32 count);
    u32 SetUpOrAddProjectedSampler(u32 index, CMwId name, CPlugBitmapSampler::EFiltering filtering);
    void ParkUndeclaredSamplers();
    void AddAndNameSamplers();

    void ReadOldFactors(CClassicArchive& archive);
    void ReadOldBlend(CClassicArchive& archive, u32 chunk);
    void ReadOldLayers(CClassicArchive& archive);

    GmColor GetTexOpConstRGB() const;
    void SetTexOpConstRGB(const GmColor& color);
    float GetTexOpConstAlpha() const { return float(m_TexOpConst >> 24) / 255; }
    void SetTexOpConstAlpha(float alpha);
    CFastString GetT3Deferred() const { return "T3Deferred"; }

    u32 m_TexOpConst = 0x01010101; // 0xAARRGGBB
    u32 m_StoredState = 0x007F007F;
    CFastBuffer<CMwNodRef<CPlugBitmapApply>> m_Parked;
};
template <>
inline constexpr SMwEnum EnumOf<CPlugShaderApply::ECompare> = { "",
                                                                { "<", "=", "<=", ">", "!=", ">=", "Always pass" } };
