/*
 * Sets the engine's defines for pixel programs in HLSL. GetEngineDefines lists the names that a
 * text may use and ties some of them to a load parameter. SetEngineDefinesFrom reads the
 * parameters that the text has a use for, and writes numbers or pieces of HLSL as values. The code
 * for projectors is put together from shared lines, which rely on names of the shader around them,
 * such as `v` and `Normal`.
 */
#include "plug/shading/gpu/file_hlsl.h"

#include "plug/shading/load_parameters.h"

MW_CLASS_TABLE(CPlugFilePHlsl) = {
    .ClassId = 0x09077000,
    .Factory = MwNew<CPlugFilePHlsl>,
};

namespace {

// Load holds declarations and Code the statements that use them, so a uniform that is named in
// Code has to be declared in the Load of the same variant.
struct SProjectorCode {
    CFastString Load, Code;
};

constexpr std::string_view kSampler = "sampler2D MapProjector;";
constexpr std::string_view kPosition = "uniform const float4 KvzProjectorPos_wInvFarZ20;";
// Both operands have four components, and HLSL cuts the difference to the three of the vector. The
// w of each is used on its own in kAttenuation.
constexpr std::string_view kEye = "float3 ProjectorEyeV = KvzProjectorPos_wInvFarZ20-v.PosInVisual;";
constexpr std::string_view kTexCoordOfVertex = "float4 ProjectorTc = v.TcProjector;";
// tex2Dproj divides by w, which would also give an image behind the projector. The factor (w>0)
// makes the mask 0 there.
constexpr std::string_view kMask = "fpart4 ProjectorMask = tex2Dproj(MapProjector, ProjectorTc)*(ProjectorTc.w>0);";
// Falls with the square of the distance. If v.PosInVisual.w is 1 and the projector's w is 0.01,
// the factor is 0.75 at distance 5 and 0 from distance 10 on.
constexpr std::string_view kAttenuation =
    "fpart  ProjectorAtt = saturate(v.PosInVisual.w-KvzProjectorPos_wInvFarZ20.w*dot(ProjectorEyeV,ProjectorEyeV));";
constexpr std::string_view kAmbient = "fpart4 ProjectorAmbient = ProjectorTmp;";
constexpr std::string_view kSpecular = "fpart4 ProjectorSpecular = ProjectorTmp;";

// The order of the lines matters, as each one uses variables declared above it: `texCoord` has to
// declare ProjectorTc, which kMask reads. Only the diffuse part depends on the angle to the
// normal, by a square root, so a dot product of 0.25 still gives half the light.
CFastString ProjectByNormal(std::string_view texCoord)
{
    return GpuMacroLines({
        kEye,
        "fpart3 ProjectorDir = normalize(ProjectorEyeV);",
        "fpart  ProjectorDot = dot(Normal, ProjectorDir);",
        "ProjectorDot = saturate(ProjectorDot);",
        texCoord,
        kMask,
        kAttenuation,
        "fpart4 ProjectorTmp = ProjectorMask*KvzProjectorRgb0*ProjectorAtt;",
        kAmbient,
        "fpart4 ProjectorDiffus = saturate(ProjectorTmp*sqrt(ProjectorDot));",
        kSpecular,
    });
}

SProjectorCode PlainProjector()
{
    return { GpuMacroLines({ kSampler, kPosition, "uniform const fpart4 KvzProjectorRgb0;" }),
             ProjectByNormal(kTexCoordOfVertex) };
}

// Computes the texture coordinates in the pixel program, so the vertex program need not pass
// TcProjector. The matrix gives three components, and .xyzz repeats z as the w by which tex2Dproj
// divides.
SProjectorCode ProjectorWithOwnTexCoords()
{
    return { GpuMacroLines({ kSampler, "uniform const float4   KvzProjectorPos_wInvFarZ20;",
                             "uniform const float4x3 KvzVisualPz01Projector0;",
                             "uniform const fpart4   KvzProjectorRgb0;" }),
             ProjectByNormal("float4 ProjectorTc = mul(v.PosInVisual, KvzVisualPz01Projector0).xyzz;") };
}

// Needs no `Normal` from the shader: the diffuse part is the full light at any angle. The colour
// comes from a uniform of its own, KvzProjectorBaseRgb0.
SProjectorCode ProjectorWithoutNormal()
{
    return { GpuMacroLines({ kSampler, kPosition, "uniform const fpart4 KvzProjectorBaseRgb0;" }),
             GpuMacroLines({ kEye, kTexCoordOfVertex, kMask, kAttenuation,
                             "fpart4 ProjectorTmp = ProjectorMask*KvzProjectorBaseRgb0*ProjectorAtt;", kAmbient,
                             "fpart4 ProjectorDiffus = ProjectorTmp;", kSpecular }) };
}

SProjectorCode DeferredProjector()
{
    // The code starts with a tab and not with a line break, so its first statement stands on the
    // same line as the macro's name. The buffer holds the diffuse light in rgb and the specular
    // light in alpha, which is spread over all four components.
    return { GpuMacroLines({ kSampler, "const fpart KvzProjectorDeferedScale;" }),
             "\tfpart4 ProjectorBuffer = tex2Dproj(MapProjector, v.PosInVisual)*KvzProjectorDeferedScale;" +
                 GpuMacroLines({ "fpart4 ProjectorDiffus = saturate(fpart4(ProjectorBuffer.rgb, 1));",
                                 "fpart4 ProjectorSpecular = ProjectorBuffer.a;" }) };
}

} // namespace

std::span<const CPlugFileGPU::SEngineDefine> CPlugFilePHlsl::GetEngineDefines() const
{
    // Static, because the returned span points to it. A text depends on a parameter only through
    // the entries that name one. The load parts name none: they are set along with their code, so
    // a text with a load part alone gets nothing.
    static constexpr SEngineDefine kDefines[] = {
        { "DKvzPGlobalSet_ExtraTexCoordStartAt0" },
        { "DKvzPGlobalSet_ExtraTexCoordStartAt1" },
        { "DKvzPGlobalSet_ExtraTexCoordStartAt2" },
        { "DKvzPGlobalSet_ExtraTexCoordStartAt3" },
        { "DKvzPGlobalSet_ExtraTexCoordStartAt4" },
        { "DKvzPGlobalSet_ExtraTexCoordStartAt5" },
        { "DKvzPGlobalSet_ExtraTexCoordStartAt6" },
        { "DKvzPGlobalSet_ExtraTexCoordStartAt7" },
        { "DKvzGenLoadPC3_PS_Shadow" },
        { "DKvzGenCodePC3_PS_Shadow", "Shadow" },
        { "DKvzPDefinedPC3_Shadow", "Shadow" },
        { "DKvzPDefinedPC3_Shadow_Bilinear" },
        { "DKvzPSetDeclPC3_Shadow_Count3" },
        { "DKvzPGenLoadPC3_Shadow" },
        { "DKvzPGenCodePC3_Shadow", "Shadow" },
        { "DKvzPGenCodePC3_ShadowDbgMapper0" },
        { "DKvzPDefinedPC3_Projector" },
        { "DKvzPGenLoadPC3_Projector" },
        { "DKvzPGenCodePC3_Projector", "Projector" },
        { "DKvzPGenLoadPC3_Projector_TcInPS" },
        { "DKvzPGenCodePC3_Projector_TcInPS", "Projector" },
        { "DKvzPGenLoadPC3_Projector_NoDot" },
        { "DKvzPGenCodePC3_Projector_NoDot", "Projector" },
        { "DKvzPGenLoadPC3_WaterFog" },
        { "DKvzPGenCodePC3_WaterFog", "WaterFog" },
        { "DKvzPMrtDepthBlurPC3_TapCount" },
        { "DKvzPMrtMotionBlurPC3_TapCount" },
        { "DKvzPGenInputPC3_MrtEffects" },
        { "DKvzPGenOutputPC3_MrtEffects" },
        { "DKvzPGenLoadPC3_MrtEffects" },
        { "DKvzPGenCodePC3_MrtEffects" },
        { "DKvzPDefinedPC3_OccMap" },
        { "DKvzPDefinedPC2_RenderPath_Opacity", "Opacity" },
        { "DKvzPDefinedPC2_RenderPath_SpecIntens", "SpecIntens" },
        { "DKvzPDefinedPC3_RenderPath_LightFromMap", "LightFromMap" },
        { "DKvzPDefinedPC3_RenderPath_PlaneDToAlpha", "PlaneDToAlpha" },
        { "DKvzPDefinedPC3_RenderPath_DblSideBlackBack", "DblSideBlackBack" },
        { "DKvzPDefinedPC3_IsNight" },
        { "DKvzPDefinedPC3_CubeReflect", "CubeReflect" },
    };
    return kDefines;
}

void CPlugFilePHlsl::SetEngineDefinesFrom(CPlugParameterReader& parameters)
{
    if (const s32 shadow = ReadUsedParamOrZero(parameters, "Shadow"))
        SetDefine("DKvzPDefinedPC3_Shadow",
                  ShadowCountDefineText(u32(shadow), UsesEngineDefine("DKvzPSetDeclPC3_Shadow_Count3")));
    if (const s32 projector = ReadUsedParamOrZero(parameters, "Projector")) SetProjectorDefines(u32(projector));
    if (ReadUsedParamOrZero(parameters, "WaterFog")) {
        SetDefine("DKvzPGenLoadPC3_WaterFog", GpuMacroLines({ "", "sampler2D MapWaterFog;" }));
        SetDefine("DKvzPGenCodePC3_WaterFog",
                  GpuMacroLines({
                      "fpart4 ShadowSpecular = SoftShadow(MapShadowBuffer, v.TcShadowBuffer);",
                      "fpart4 ShadowDiffus = saturate(KvzShadowInShaderRgb1+(1-KvzShadowInShaderRgb1)*ShadowSpecular);",
                  }));
    }
    // These defines get the number itself as their text, and a parameter of 0 leaves its define
    // unset.
    for (const char* param : { "DblSideBlackBack", "Opacity", "SpecIntens", "LightFromMap", "PlaneDToAlpha" })
        SetDefineFromIdParam(param, ReadUsedParamOrZero(parameters, param));
    // Read by another method than the parameters above, so the check that the text depends on it
    // has to be made here.
    if (DependsOnParam("CubeReflect")) SetDefineFromIdParam("CubeReflect", parameters.ReadNumberOrZero("CubeReflect"));
    // The table ties this define to no parameter, so the text is asked for the define's name
    // instead. Any nonzero number gives "1".
    constexpr std::string_view kIsNight = "DKvzPDefinedPC3_IsNight";
    if (UsesEngineDefine(kIsNight) && parameters.ReadNumberOrZero("IsNight")) SetDefine(kIsNight, "1");
}

void CPlugFilePHlsl::SetProjectorDefines(u32 projector)
{
    SetDefine("DKvzPDefinedPC3_Projector", "1");
    // The order here decides which variant gets the code if a text names several. The functions
    // are held as pointers, so that only the text of the chosen variant is built.
    const std::pair<CFastString, SProjectorCode (*)()> variants[] = {
        { "Projector", PlainProjector },
        { "Projector_TcInPS", ProjectorWithOwnTexCoords },
        { "Projector_NoDot", ProjectorWithoutNormal },
    };
    for (const auto& [name, write] : variants) {
        if (!UsesEngineDefine("DKvzPGenCodePC3_" + name)) continue;
        // The deferred code replaces that of whichever variant was found, but keeps the variant's
        // names, since these are what the text refers to.
        const auto [load, code] = projector & kProjectorIsDeferred ? DeferredProjector() : write();
        SetDefine("DKvzPGenLoadPC3_" + name, load);
        return SetDefine("DKvzPGenCodePC3_" + name, code);
    }
}
