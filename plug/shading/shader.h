#pragma once

#include "core/buffer.h"
#include "core/gm/gm.h"
#include "core/id.h"
#include "plug/plug.h"

struct SPlugShaderFlagChanges;

// How a surface is drawn: its render state, what the shader asks of a mesh, and up to two passes with programs.
class CPlugShader : public CPlug {
    MW_CLASS(CPlugShader, CPlug)

    enum EFillMode : u32 { Solid, Wired, LineWired, SolidWired }; // LineWired is no longer set
    enum ESortPosition : u32 { Beginning, BeforeAlpha01, BeforeTrans, Ending };

    struct SRenderFlags {
        EFillMode FillMode : 2 = Solid;
        u32 BiasZ : 5 = 0;
        bool IsTranslucent : 1 = false; // computed from the blend state, like the next flag
        bool IsAlphaBlended : 1 = false;
        bool TransTreeMip : 1 = false;
        bool IsDoubleSided : 1 = false;
        bool ShadowMPassEnable : 1 = true;
        bool ProjectorReceiver : 1 = true;
        bool IsFogEyeZEnable : 1 = false;
        bool IsFogPlaneEnable : 1 = false;
        bool StaticLighting : 1 = true;
        u32 Changed : 2 = 3; // MarkChanged sets both bits, and a renderer clears them
        bool SortCustom : 1 = false;
        s32 SortIndex : 7 = 0;
        ESortPosition SortPosition : 2 = Beginning;
        bool SortZTest : 1 = true;
        bool SortZWrite : 1 = true;
        bool Unnamed : 1 = false;
        bool Alpha01SoftEdges : 1 = true;
    };
    static constexpr u32 kAllShadowGroups = 0xFFF;
    struct SRenderFlags2 {
        u32 OldTexCoordCount : 4 = 0;
        u32 ShadowRecvGrps : 12 = kAllShadowGroups;
        bool ShadowDepthBiasExtra : 1 = false;
        bool ComputeFillValue : 1 = false;
        bool ShadowCasterDisable : 1 = false;
        bool TweakFogColorBlack : 1 = false;
        bool OldCanUseVisualBBox : 1 = false;
        bool ShadowImageSpaceDisable : 1 = false;
        u32 VertexSpace : 2 = 0;
        u32 Sprite : 3 = 0;
        bool AutoSkipDiffuseWithoutA : 1 = false;
        u32 GeomExpand : 2 = 0;
        bool TranslucentIsBack : 1 = false;
        bool TranslucentNoDownsize : 1 = false;
    };
    // Which of the scene's special views and passes show the surface.
    struct SVIdFlags {
        bool VIdReflected : 1 = true;
        bool VIdReflectMirror : 1 = false;
        bool VIdRefracted : 1 = false;
        bool VIdViewDepBump : 1 = false;
        bool VIdViewDepOcclusion : 1 = false;
        bool VIdOnlyRefracted : 1 = false;
        bool VIdHideWhenUnderground : 1 = false;
        bool VIdHideWhenOverground : 1 = false;
        bool VIdHideAlways : 1 = false;
        bool VIdViewDepWindIntens : 1 = false;
        bool VIdBackground : 1 = false;
        bool VIdGrassRGB : 1 = false;
        bool VIdLightGenP : 1 = false;
        bool VIdVehicle : 1 = false;
        bool VIdHideOnlyDirect : 1 = false;
        bool VIdInvisibleStopBounce : 1 = false;
    };
    struct STech3Flags {
        bool Tech3SelfIllum : 1 = false;
        bool IsInsideTunnel : 1 = false;
        u32 Unused : 30 = 0;
    };
    struct SLayerFlags {
        bool IgnoreLayerTexCoordIndex : 1 = false;
        bool HasLightMask : 1 = false; // computed from the names of the samplers
        u32 Unused : 30 = 0;
    };

    // The special passes in which another shader stands in for this one.
    enum ECustomPass : u32 {
        kDepthToAlpha,
        kDblSideBlackBack,
        kOpacity,
        kSpecIntens,
        kLightFromMap,
        kPlaneDToAlpha,
        kLIndxMDiffuse,
        kTech3DeferredWrite,
        kLBumpFromMap,
        kTech3DeferredRead,
        kLIndxWithoutInput,
        kPeelDepthDiffuse,
        kTech3DeferredDecal,
        kCustomCount,
    };
    // A shader that stands in for this one: either a file, or stored with this shader. Without either, GetCustomShader
    // makes one if it can.
    struct SCustomPassShader {
        CMwNodRef<CSystemFid> Fid;
        CMwNodRef<CPlugShader> Shader;
        CMwNodRef<CPlugShader> Built = {}; // made on the first request; not saved
        bool IsUntried = true;
    };

    // The vertex data that a mesh needs for this shader, as bits of a vertex format.
    virtual u32 GetVertexRequirements() const;
    u32 GetTexCoordCount() const;
    // finds a sampler by its name, and ignores upper and lower case
    CPlugBitmapApply* FindSampler(std::string_view name) const;
    CPlugBitmapApply* GetPreLightGenSampler() const; // the sampler of the light that is baked for the surface, or null

    // The programs of the first pass. Null if there is none, or if it could not be compiled.
    CPlugFileGPUV* GetVertexProgram() const;
    CPlugFileGPUP* GetPixelProgram() const;
    // Replace a program of a pass. An index right after the last pass adds a pass, up to two. A pass that is left
    // without programs is removed.
    void SetPassVertexShader(u32 passIndex, CPlugFileGPUV* program);
    void SetPassPixelShader(u32 passIndex, CPlugFileGPUP* program);
    // Returns whether `loadParam` gives another variant of this shader. Returns false for any shader with two passes.
    bool HasGpuParam(std::string_view loadParam) const;
    bool UsesSpriteExpand() const;
    // Returns the values of the parameter `name`: a span for each program that has it.
    std::vector<std::span<GmVec4>> CollectPassGpuParams(CMwId name) const;

    // Returns the shader that stands in for this one in the pass `index`. That may be this shader itself. Returns null
    // if there is none.
    CPlugShader* GetCustomShader(ECustomPass index);
    // Loads the shader's file without the samplers `names`. Returns null if this gives the same shader again, if the
    // shader has no file or, with `requireAll`, if the shader lacks one of the samplers.
    CMwNodRef<CPlugShader> LoadVariantSkippingSamplers(std::span<const CMwId> names, bool requireAll) const;
    // Files of the shaders for the passes that compute light maps. The code that computes light maps sets them, and
    // keeps them alive.
    static inline CSystemFid* s_LightMapShaderFids[kCustomCount] = {};

    void SetFillMode(EFillMode mode);
    void SetSortIndex(s32 index);
    struct SSort {
        ESortPosition Position;
        s32 Index;
        bool ZTest = true, ZWrite = true;
        bool IsCustom = true;
    };
    void SetSort(const SSort& sort);
    void SetShadowRecvGroups(u32 mask);
    void ShadowRecvSwitchAllGrp() { SetShadowRecvGroups(RenderFlags2.ShadowRecvGrps ? 0 : kAllShadowGroups); }

    // If `func` is a list and the shader had a single function until now, that function joins the list.
    void SetFuncShader(CFuncShader* func);

    // Marks the shader as changed, until a renderer clears the mark. To be called after writing into the fields or the
    // samplers.
    void MarkChanged();

    SResult SaveToFid(CSystemFid& fid) override; // saves a material with this shader
    void OnArchiveRead() override;
    void CollectDependencies(const CSystemFidParameters& source, CSystemFidParameters& used,
                             std::vector<SFidDependency>& files) override;

    SRenderFlags RenderFlags;
    SRenderFlags2 RenderFlags2;
    SVIdFlags VIdFlags;
    STech3Flags Tech3Flags;
    SLayerFlags LayerFlags;
    // the surface is not drawn farther away or smaller than this; negative: no limit
    float VisibleMaxDistAtFov90 = -1, VisibleMinScreenHeight01 = -1;
    CFastArray<CMwNodRef<CPlugBitmapApply>> BitmapApply; // the samplers
    CFastBuffer<CMwNodRef<CPlugShaderPass>> Passes;      // two at most
    CMwNodRef<CFuncShader> FuncShader;
    bool IsFuncAppliedByValue = false; // true: a gauge applies FuncShader by its value, so the clock must not
    CMwNodRef<CPlugBitmap> BitmapShadowOpacity;
    CMwNodRef<CPlugFileText> VHlslIncVertexAnimate;
    CMwNodRef<CPlugFileGPUV> VHlslVertexAnimate;
    CMwNodRef<CSystemFid> VHlslVertexAnimateFid;
    SCustomPassShader Customs[kCustomCount];

protected:
    // Sets the flags that depend on the blending.
    virtual void UpdateBlendFlags() {}
    CPlugBitmapApply* GetOpacityBitmapApply() const;
    void RemoveLayerFuncs(CMwId layer);

    // the file's second pass, if loading has taken it out because it adds nothing; it is saved all the same
    CMwNodRef<CPlugShaderPass> m_SkippedPass;

    void OnBitFieldSet();

private:
    s32 GetSortIndex() const { return RenderFlags.SortIndex; }
    EFillMode GetFillMode() const { return RenderFlags.FillMode; }
    bool HasAnyShadowRecvGrp() const { return RenderFlags2.ShadowRecvGrps != 0; }
    bool CanUseVisualBBox() const; // returns false if a program moves the vertices by bones
    void SetVertexAnimate(CPlugFileGPUV* program);
    void SetPassProgram(u32 passIndex, bool isPixelProgram, CPlugFileGPU* program);
    void FitSamplerLayersToPrograms();

    void ApplyFlagChanges(const SPlugShaderFlagChanges& changes);
    void MergeFuncShader(CFuncShader& func);
    CMwNodRef<CPlugShader> LoadVariant(CSystemFid& fid, const CSystemFidParameters& parameters) const;
    CMwNodRef<CPlugShader> LoadCustomShaderFromFid(ECustomPass index) const;
    CMwNodRef<CPlugShader> BuildCustomShaderVariant(ECustomPass index) const;
    CMwNodRef<CPlugShader> LoadSharedLightMapShader(ECustomPass index) const;

    void ArchivePasses(CClassicArchive& archive);
    void ArchiveCustoms(CClassicArchive& archive);
};
template <>
inline constexpr SMwEnum EnumOf<CPlugShader::EFillMode> = {
    "CPlugShader::EFillMode::", { "Solid", "Wired", "Deprecated(LineWired)", "SolidWired" }
};
template <>
inline constexpr SMwEnum EnumOf<CPlugShader::ESortPosition> = {
    "CPlugShader::ESortPosition::", { "Beginning", "BeforeAlpha01", "BeforeTrans", "Ending" }
};
