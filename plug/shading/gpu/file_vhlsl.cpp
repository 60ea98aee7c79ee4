/*
 * Turns the parameters of a shader into defines for a vertex program in HLSL; many of them carry
 * whole lines of shader code. SetEngineDefinesFrom() reads the parameters and hands them to one
 * function per feature, several of which ask UsesEngineDefine() which variant the program wants.
 * CollectTweakDefines() must run earlier, because it fills InputUsages, from which the input layer
 * is chosen by position. The generated code refers to `v` and `Output`, so a program must have
 * these names in scope where it places such a define.
 */
#include "plug/shading/gpu/file_hlsl.h"

#include "core/text/format.h"
#include "plug/shading/load_parameters.h"
#include "plug/shading/shader.h"

#include <algorithm>
#include <bit>

MW_CLASS_TABLE(CPlugFileVHlsl) = {
    .ClassId = 0x09074000,
    .Factory = MwNew<CPlugFileVHlsl>,
};

// The rest of a word with this prefix in the program's text names an input whose texture
// coordinate can be chosen.
constexpr std::string_view kInputUsage = "DTwkVInputUsageTc_";
constexpr u32 kMaxInputUsages = 16; // the parameter that chooses a usage has only four bits for it

// The second string, where present, names the parameter behind a define. Several defines can share
// one, as the variants for "Projector" and "PreLightV" do.
std::span<const CPlugFileGPU::SEngineDefine> CPlugFileVHlsl::GetEngineDefines() const
{
    static constexpr SEngineDefine kDefines[] = {
        { "DKvzVGlobalSet_ExtraTexCoordStartAt0" },
        { "DKvzVGlobalSet_ExtraTexCoordStartAt1" },
        { "DKvzVGlobalSet_ExtraTexCoordStartAt2" },
        { "DKvzVGlobalSet_ExtraTexCoordStartAt3" },
        { "DKvzVGlobalSet_ExtraTexCoordStartAt4" },
        { "DKvzVGlobalSet_ExtraTexCoordStartAt5" },
        { "DKvzVGlobalSet_ExtraTexCoordStartAt6" },
        { "DKvzVGlobalSet_ExtraTexCoordStartAt7" },
        { "DKvzGenCodePC0_AutoFog" },
        { "DKvzVDefinedPC3_Shadow", "Shadow" },
        { "DKvzVSetDeclPC3_Shadow_Count3" },
        { "DKvzVGenLoadPC3_Shadow" },
        { "DKvzVGenCodePC3_Shadow", "Shadow" },
        { "DKvzVDefinedPC3_Projector" },
        { "DKvzVGenLoadPC3_Projector" },
        { "DKvzVGenCodePC3_Projector", "Projector" },
        { "DKvzVGenLoadPC3_Projector_TcInPS" },
        { "DKvzVGenCodePC3_Projector_TcInPS", "Projector" },
        { "DKvzVGenLoadPC3_Projector_NoDot" },
        { "DKvzVGenCodePC3_Projector_NoDot", "Projector" },
        { "DKvzVDefinedPC2_Prelight" },
        { "DKvzVGenCodePC2_Prelight", "PreLightV" },
        { "DKvzVDefinedPC3_Prelight" },
        { "DKvzVGenCodePC3_Prelight", "PreLightV" },
        { "DKvzVGenCodePC3_Prelight_NoDot", "PreLightV" },
        { "DKvzVGenCodePC3_Prelight_NoAmbient", "PreLightV" },
        { "DKvzVGenCodePC3_Prelight_NoVertexColor", "PreLightV" },
        { "DKvzVGenCodePC3_Prelight_Tech3", "PreLightV" },
        { "DKvzVDefinedPC3_Prelight_Tech3", "PreLightV" },
        { "DKvzVDefinedPC3_Prelight_Tech4", "PreLightV" },
        { "DKvzVGenCodePC3_TransTreeMip" },
        { "DKvzVDefinedPC3_SelfIllum", "VSelfIllum" },
        { "DKvzVDefinedPC3_VSplitIndex", "VSplitIndex" },
        { "DKvzVGenOutputPC3_MrtEffects" },
        { "DKvzVGenLoadPC3_MrtEffects" },
        { "DKvzVGenCodePC3_MrtEffects" },
        { "DKvzVDefinedPC3_OccMap" },
        { "DKvzVDefinedPC2_RenderPath_Opacity", "Opacity" },
        { "DKvzVDefinedPC2_RenderPath_SpecIntens", "SpecIntens" },
        { "DKvzVDefinedPC3_RenderPath_LightFromMap", "LightFromMap" },
        { "DKvzVDefinedPC3_RenderPath_PlaneDToAlpha", "PlaneDToAlpha" },
        { "DKvzVDefinedPC2_LightOcc", "LightOcc" },
        { "DKvzVDefinedPC2_BoneCount", "BoneCount" },
        { "DKvzVDefinedPC3_IsNight" },
        { "DKvzVRndInfo_RasterNoFrustumCulling" },
        { "DKvzGenLoadPC3_VS_Shadow" },
        { "DKvzGenCodePC3_VS_Shadow", "Shadow" },
        { "DKvzGenCodePC3_PrelightCV", "PreLightV" },
        { "DKvzGenCodePC3_PrelightCV_DblSidedAmbient", "PreLightV" },
    };
    return kDefines;
}

// Keeps the names in the order FindWordsAfter() gives them, without repeats: A, B, A becomes A, B.
// The order matters, because SetInputLayerDefine() takes a position in this list, and position 1
// then means B.
void CPlugFileVHlsl::CollectTweakDefines()
{
    CPlugFileGPUV::CollectTweakDefines();
    // Names left from an earlier run would keep their places and change what a position means.
    InputUsages.clear();
    for (std::string_view name : FindWordsAfter(kInputUsage)) {
        if (InputUsages.size() == kMaxInputUsages) break;
        if (!std::ranges::count(InputUsages, name)) InputUsages.emplace_back(name);
    }
}

void CPlugFileVHlsl::SetEngineDefinesFrom(CPlugParameterReader& parameters)
{
    SetTransTreeMipDefine(parameters);
    // The value is more than a switch: SetShadowDefines() takes the number of shadows from its
    // bits. Zero sets none of the shadow defines.
    if (const s32 shadow = ReadUsedParamOrZero(parameters, "Shadow")) SetShadowDefines(u32(shadow));
    if (const s32 projector = ReadUsedParamOrZero(parameters, "Projector")) SetProjectorDefines(u32(projector));
    if (ReadUsedParamOrZero(parameters, "PreLightV")) SetVertexPreLightDefines();
    for (const char* param :
         { "VSelfIllum", "VSplitIndex", "Opacity", "LightOcc", "SpecIntens", "LightFromMap", "PlaneDToAlpha" })
        SetDefineFromIdParam(param, ReadUsedParamOrZero(parameters, param));
    // Passes on whether there are bones, not how many: a count of 4 becomes 1.
    SetDefineFromIdParam("BoneCount", ReadUsedParamOrZero(parameters, "BoneCount") != 0);
    // Without collected names there is nothing to choose, so the parameter isn't read.
    if (!InputUsages.empty()) SetInputLayerDefine(u32(parameters.ReadShaderNumberOrZero("TweakVInputUsage")));
    constexpr std::string_view kIsNight = "DKvzVDefinedPC3_IsNight";
    // The table names no parameter for this define, so its use is tested here directly.
    if (UsesEngineDefine(kIsNight) && parameters.ReadNumberOrZero("IsNight")) SetDefine(kIsNight, "1");
}

void CPlugFileVHlsl::SetTransTreeMipDefine(CPlugParameterReader& parameters)
{
    constexpr std::string_view kDefine = "DKvzVGenCodePC3_TransTreeMip";
    // Leaves before the shader flags are read if the program has no place for the code.
    if (!UsesEngineDefine(kDefine)) return;
    const SPlugShaderFlagChanges changes = parameters.Read<SPlugParamShaderFlags>();
    // The flag's value counts only if the flag is among the changes. std::bit_cast needs
    // SRenderFlags to have the same size as the raw value. The code writes just the alpha of
    // Color0 and Color1, while the prelight code writes their rgb, so a program can use both.
    if (changes.Has(changes.kTransTreeMip) &&
        std::bit_cast<CPlugShader::SRenderFlags>(changes.RenderFlags).TransTreeMip)
        SetDefine(kDefine,
                  GpuMacroLines({ "Output.Color0.a\t= KvzTransTreeMip.x;", "Output.Color1.a\t= KvzTransTreeMip.x;" }));
}

// Builds two texts in step, the declarations of the matrices and the code that uses them, so that
// each index in one has its match in the other.
void CPlugFileVHlsl::SetShadowDefines(u32 shadow)
{
    const bool count3 = UsesEngineDefine("DKvzVSetDeclPC3_Shadow_Count3");
    SetDefine("DKvzVDefinedPC3_Shadow", ShadowCountDefineText(shadow, count3));
    CFastString load, code;
    // With the Count3 define there is one matrix per shadow, up to three: a count of 2 writes
    // TcKvzShadow0 and TcKvzShadow1. Without it there is exactly one matrix, whatever the count,
    // and it writes TcShadowBuffer.
    for (u32 i = 0; i < (count3 ? std::min(shadow & kShadowCountMask, 3u) : 1); ++i) {
        const CFastString output = count3 ? Format("TcKvzShadow%u", i) : "TcShadowBuffer";
        load += GpuMacroLines({ Format("uniform const float4x4\tKvzVisualPw01Shadow%u;", i) });
        code += GpuMacroLines({ Format("Output.%s = mul(v.Position, KvzVisualPw01Shadow%u);", output.c_str(), i) });
    }
    // Use of the code define decides the names of both defines, that for the declarations
    // included.
    const bool hasFormerNames = UsesEngineDefine("DKvzGenCodePC3_VS_Shadow");
    SetDefine(hasFormerNames ? "DKvzGenLoadPC3_VS_Shadow" : "DKvzVGenLoadPC3_Shadow", load);
    SetDefine(hasFormerNames ? "DKvzGenCodePC3_VS_Shadow" : "DKvzVGenCodePC3_Shadow", code);
}

void CPlugFileVHlsl::SetProjectorDefines(u32 projector)
{
    SetDefine("DKvzVDefinedPC3_Projector", "1");
    const CFastString codeDefine = "DKvzVGenCodePC3_Projector", loadDefine = "DKvzVGenLoadPC3_Projector";
    // Takes the first variant whose code define the program uses. "_NoDot" is what remains and
    // isn't tested for.
    const CFastString variant = UsesEngineDefine(codeDefine)               ? ""
                                : UsesEngineDefine(codeDefine + "_TcInPS") ? "_TcInPS"
                                                                           : "_NoDot";
    // The deferred case replaces all the code below: it writes a position transformed by the
    // camera matrix, but no normal and no projector coordinates.
    if (projector & kProjectorIsDeferred) {
        SetDefine(loadDefine + variant, GpuMacroLines({ "uniform const float4x3\tKvzVisualPz01Camera;" }));
        // A product with a float4x3 has three components, and ".xyzz" repeats z as the fourth.
        SetDefine(codeDefine + variant,
                  GpuMacroLines({ "Output.Position\t  = mul(v.Position, KvzVisualPz01Camera).xyzz;" }));
        return;
    }
    CFastString code = GpuMacroLines({ "Output.Position\t  = v.Position;" });
    if (variant != "_NoDot") code += GpuMacroLines({ "Output.Normal\t  = v.Normal;" });
    // "_TcInPS" gets neither the matrix nor TcProjector, so its load define isn't set in this
    // case.
    if (variant != "_TcInPS") {
        SetDefine(loadDefine + variant, GpuMacroLines({ "uniform const float4x3\tKvzVisualPz01Projector0;" }));
        code += GpuMacroLines({ "Output.TcProjector = mul(v.Position, KvzVisualPz01Projector0).xyzz;" });
    }
    SetDefine(codeDefine + variant, code);
}

// Sets the two general defines, then the code of at most one variant.
void CPlugFileVHlsl::SetVertexPreLightDefines()
{
    SetDefine("DKvzVDefinedPC2_Prelight", "1");
    SetDefine("DKvzVDefinedPC3_Prelight", "1");

    // The factor is either Color1 scaled by x, shifted by y and clamped to 0..1, or the constant
    // 1, which HLSL spreads over all three components of ModCV.
    const char* modulation =
        s_ModulatesPreLight ? "saturate(KvzPrelight_ScaleTrans.x*v.Color1 + KvzPrelight_ScaleTrans.y)" : "1";
    const CFastString modulate = Format("float3\t\tModCV = %s;", modulation);
    // max(0, ...) drops light that falls on the back of the surface. The two-sided code has no
    // such term and adds its light whatever the normal is.
    const CFastString oneSided = GpuMacroLines({
        modulate,
        "float3\t\tLightDir;",
        "LightDir = KvzLightDirRgb0.rgb*max(0,dot(v.Normal, -KvzLightDirDir0.xyz));",
        "Output.Color0.rgb\t= ModCV*v.Color0.a*v.Color0.rgb;",
        "Output.Color1.rgb\t= ModCV*v.Color0.a*saturate(v.Color0.rgb+LightDir);",
    });
    const CFastString twoSided = GpuMacroLines({
        modulate,
        "Output.Color0.rgb\t= (ModCV*v.Color0.a*(v.Color0)).rgb;",
        "Output.Color1.rgb\t= (ModCV*v.Color0.a*saturate(v.Color0+KvzLightDirRgbDblSided0)).rgb;",
    });
    const CFastString handedOn = GpuMacroLines({ "Output.PreLight.rgb\t= v.PreLight.rgb;" });
    // The order is a priority: the loop below returns at the first define the program uses, so a
    // program that uses several of them gets a text for just one.
    const std::pair<std::string_view, CFastString> variants[] = {
        { "DKvzVGenCodePC2_Prelight", GpuMacroLines({ "Output.Color0.rgb\t= v.Color0.rgb;", "" }) },
        { "DKvzGenCodePC3_PrelightCV", oneSided },
        { "DKvzVGenCodePC3_Prelight", oneSided },
        { "DKvzGenCodePC3_PrelightCV_DblSidedAmbient", twoSided },
        { "DKvzVGenCodePC3_Prelight_NoDot", twoSided },
        { "DKvzVGenCodePC3_Prelight_NoAmbient", handedOn },
        { "DKvzVGenCodePC3_Prelight_NoVertexColor",
          GpuMacroLines({ "Output.Color0.rgb\t= v.PreLight.rgb;", "Output.Color1.rgb\t= v.PreLight.rgb;" }) },
        { "DKvzVGenCodePC3_Prelight_Tech3", handedOn },
        { "DKvzVDefinedPC3_Prelight_Tech3", "1" },
        { "DKvzVDefinedPC3_Prelight_Tech4", "1" },
    };
    for (const auto& [define, code] : variants)
        if (UsesEngineDefine(define)) return SetDefine(define, code);
}

// Unpacks the layer from bits 1 to 4 and the position in InputUsages from bits 5 to 8. A choice of
// 39 (32 + 6 + 1) means layer 3 and input 1, so the second name becomes TEXCOORD3. Zero means no
// choice; layer 0 for the first name therefore needs bit 0 set, a choice of 1. The mask for the
// input works because kMaxInputUsages is a power of two.
void CPlugFileVHlsl::SetInputLayerDefine(u32 choice)
{
    const u32 layer = choice >> 1 & 15, input = choice >> 5 & (kMaxInputUsages - 1);
    if (choice && input < InputUsages.size())
        SetDefine(CFastString(kInputUsage) + InputUsages[input], Format("TEXCOORD%u", layer));
}
