#pragma once

#include "core/gm/gm.h"
#include "core/nod.h"

// How renderers have to draw one class of shadows. Lights and items name groups by their place in CHmsConfig.
class CHmsShadowGroup : public CMwNod {
    MW_CLASS(CHmsShadowGroup, CMwNod)

    enum EDepthBiasScale : u32 { Old0, Of2008_07, Of2009_Slope1 };

    struct SGroupFlags { // stored in files as one word, without the bits that renderers keep in it
        bool Enable : 1 = true;
        bool NeedSelfShadow : 1 = false;
        u32 Unnamed : 8 = 0;
        u32 RunTime10 : 4 = 0;
        bool UseHqCasterBBox : 1 = false;
        bool RunTime15 : 1 = false;
        bool IsStatic : 1 = false;
        bool RunTime17 : 1 = false;
        bool ForceWorldAlign : 1 = false;
        bool DepthNeed32b : 1 = false;
        bool SkBackgroundCast : 1 = false;
        bool RunTime21 : 1 = false;
        bool AllStaticItemAreCaster : 1 = false;
        bool ForceShadowMask : 1 = false;
        u32 MaskBlurTexelCount : 6 = 0;
        bool ShadowInShader : 1 = false;
        bool SkBackgroundReceives : 1 = false;
    };

    void MarkDirty() { IsStaticDirty = true; }

    u32 TexelCountX = 256, TexelCountY = 256; // powers of two
    u32 MaxShadowCountGrp0 = 8;
    SGroupFlags GroupFlags;
    bool EnableLightDir = true, EnableLightPos = true;
    bool IsStaticDirty = false; // true if the shadows must be drawn anew; the renderer clears it once that is done
    bool DepthTestMaskRender = false;
    EDepthBiasScale DepthBiasScale = Old0;
    u32 DepthBiasConst = 1;
    float DepthBiasSlope = 0.75f, DepthBiasConstShaderExtra = 2;
    float LocalIntensity = 1, ShadeSlope = 1, Soft2dSlope = 1;
    GmVec2 SoftSizeInW;
    u32 RendererData = 0; // only for renderers; CHmsViewport::SetConfig() resets it to 0

    // Shadow maps that split the view by distance.
    static inline u32 s_PssmTexelCountX = 1280;
    u32 PssmTexCount = 6;
    u32 PssmFirstActive = 0, PssmSplitCount = 0; // kept by renderers
    float PssmOverlapIn01 = 0.05f;
    float PssmDistNF0 = 4, PssmDistNF1 = 10, PssmDistNF2 = 27, PssmDistNF3 = 60, PssmDistNF4 = 140;
    float PssmDistScale = 1, PssmSkipCmpStaticScale = 1.75f;

private:
    template <class T> void SetAndMarkDirty(T& field, T value)
    {
        field = value;
        MarkDirty();
    }
    void SetTexelCountX(u32 count);
    void SetTexelCountY(u32 count);
    void SetIsStatic(bool isStatic);
    void SetIsStaticDirty(bool) { MarkDirty(); }
    void SetDepthBiasScale(EDepthBiasScale scale) { SetAndMarkDirty(DepthBiasScale, EDepthBiasScale(scale & 3)); }
    void SetDepthBiasConst(u32 bias) { SetAndMarkDirty(DepthBiasConst, bias); }
    void SetDepthBiasSlope(float slope) { SetAndMarkDirty(DepthBiasSlope, slope); }
    void SetDepthBiasConstShaderExtra(float bias) { SetAndMarkDirty(DepthBiasConstShaderExtra, bias); }
    u32 GetPssmTexelCountX() const { return s_PssmTexelCountX; }
    void SetPssmTexelCountX(u32 count) { s_PssmTexelCountX = count; }
    u32 GetPssmTexCountActive() const { return std::max(PssmSplitCount, PssmFirstActive) - PssmFirstActive + 1; }

    void ReadOld(CClassicArchive& archive, u32 chunk);
};
template <>
inline constexpr SMwEnum EnumOf<CHmsShadowGroup::EDepthBiasScale> = { "", { "Old0", "2008_07", "2009_Slope1" } };
