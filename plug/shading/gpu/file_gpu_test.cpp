/*
 * Checks how the text of a program and its load parameters together give its defines. LoadText
 * reads a text from memory and then runs CollectDependencies on it. DefinesOf turns the result
 * into strings, so the expected lists also fix the order in which defines are set. The last test
 * loads from a file instead and checks which loads share one object. The quality of the device is
 * shared state, so a test that changes it has to put it back.
 */
#include "plug/shading/device_level.h"
#include "plug/shading/gpu/file_hlsl.h"
#include "plug/shading/gpu/file_psh.h"
#include "plug/shading/load_parameters.h"
#include "system/archive_nod.h"
#include "tests/installation.h"

#include <gtest/gtest.h>

namespace {

using Id = CSystemFidParameters::SParam_Id;
using Texts = std::vector<std::string>;

template <class T, class... P> CMwNodRef<CPlugFileGPU> LoadText(std::string_view text, const P&... params)
{
    const CMwNodRef<CPlugFileGPU> program = new T;
    CClassicBufferMemory file(std::vector<u8>(text.begin(), text.end()));
    EXPECT_TRUE(program->ReadFromBuffer(file));
    CSystemFidParameters source, used;
    (source.SetParam(params), ...);
    std::vector<SFidDependency> files;
    program->CollectDependencies(source, used, files);
    return program;
}

// Returns each define as "Name=Value", with a '|' for each line break in a macro.
Texts DefinesOf(const CMwNodRef<CPlugFileGPU>& program)
{
    Texts defines;
    // Replace changes the new string in place, through the reference that emplace_back returns. It
    // looks for the same line break that GpuMacroLines writes.
    for (const auto& [name, value] : program->Defines)
        Replace(defines.emplace_back(name.GetText() + "=" + value), "\\\r\n\t", "|", 0, kReplaceAll);
    return defines;
}

Id Value(const char* name, s32 value) { return Id(CMwId(name), value); }

} // namespace

TEST(GpuProgram, FindsTheEnginesDefines)
{
    const auto used = [](const CMwNodRef<CPlugFileGPU>& program) { return Texts(program->EngineDefinesUsed); };
    // A name is found only if a separator follows it. This is why the other texts with names end
    // with a space, a semicolon or a line break.
    EXPECT_EQ(used(LoadText<CPlugFileVHlsl>("#if DKvzVersion")), Texts());
    EXPECT_EQ(used(LoadText<CPlugFileVHlsl>("#if DKvzVersion\n")), Texts{ "DKvzVersion" });
    // "DKvz" alone and "DKvzVersion2" are no names of the engine, and the second DKvzEditor is a
    // repeat. Of the two LightOcc names, the vertex program takes the one with V. The list for
    // HLSL pixel programs has neither of them.
    const char* text = "DKvz; DKvzVersion2 (DKvzEditor)DKvzPDefinedPC2_LightOcc*DKvzVDefinedPC2_LightOcc DKvzEditor ";
    EXPECT_EQ(used(LoadText<CPlugFileVHlsl>(text)), (Texts{ "DKvzEditor", "DKvzVDefinedPC2_LightOcc" }));
    EXPECT_EQ(used(LoadText<CPlugFilePHlsl>(text)), Texts{ "DKvzEditor" });
    EXPECT_EQ(used(LoadText<CPlugFilePsh>(text)), Texts{ "DKvzPDefinedPC2_LightOcc" });
    text = "DKvzVGlobalSet_ExtraTexCoordStartAt2 DKvzVGlobalSet_ExtraTexCoordStartAt5 ";
    EXPECT_EQ(LoadText<CPlugFileVHlsl>(text)->ExtraTexCoordStartAt, 5);
}

TEST(GpuProgram, SetsQualityDefinesForTheDevice)
{
    const SPlugDeviceLevel before = SPlugDeviceLevel::GetCurrent();
    const char* text = "DTwkPQualityLess_VeryLow DTwkPQualityLess_Low DTwkPQualityLess_Medium DTwkPQualityLess_High "
                       "DTwkPQualityLess_High DTwkPQualityLess_VeryHigh DTwkPQualityLess_Ultra DTwkVQualityLess_High ";
    // No define is expected before the quality is changed, so the test needs a device that starts
    // with at least 4, the index of VeryHigh.
    EXPECT_EQ(DefinesOf(LoadText<CPlugFilePHlsl>(text)), Texts());
    // At quality 2 only bounds above 2 count: High is 3 and VeryHigh is 4, while Medium is 2
    // itself. The repeated High gives one define, Ultra is no known quality, and the name with V
    // is not for pixel programs.
    SPlugDeviceLevel::SetQuality(2);
    EXPECT_EQ(DefinesOf(LoadText<CPlugFilePHlsl>(text)),
              (Texts{ "DTwkPQualityLess_High=1", "DTwkPQualityLess_VeryHigh=1" }));
    SPlugDeviceLevel::SetQuality(0);
    // Even an empty text gives a define here, as vertex programs get the Low variant, whose bound
    // is 1, by themselves.
    EXPECT_EQ(DefinesOf(LoadText<CPlugFileVHlsl>("")), Texts{ "DTwkVQualityLess_Low=1" });
    EXPECT_EQ(DefinesOf(LoadText<CPlugFilePHlsl>("")), Texts());
    SPlugDeviceLevel::SetQuality(before.Quality);
}

TEST(GpuProgram, SetsDefinesForSkippedSamplersAndNumbers)
{
    // A is skipped by the parameter made for this, and C by a nonzero number, which gives "1" and
    // not "7". B is 0, D has the letter of vertex programs, and Rings has no parameter, so these
    // three get no define.
    const auto program = LoadText<CPlugFilePHlsl>(
        "DTwkPSkipMap_A; DTwkPSkipMap_B; DTwkPSkipMap_C; DTwkVSkipMap_D; DTwkPNatural_Taps DTwkPNatural_Rings ",
        SPlugParamSkipProgramSampler(CMwId("A"), true), Value("B", 0), Value("C", 7), Value("D", 1),
        SPlugGpuParamDefineNatural(CMwId("Taps"), u32(-3)));
    EXPECT_EQ(DefinesOf(program), (Texts{ "DTwkPSkipMap_A=1", "DTwkPSkipMap_C=1", "DTwkPNatural_Taps=-3" }));
    EXPECT_EQ(program->GetDefineNatural("DBoneCount", 12), 12u);
    // The call before has stored 12, so this fallback goes unused.
    EXPECT_EQ(program->GetDefineNatural("DBoneCount", 30), 12u);
}

TEST(GpuProgram, LoadParametersAddCodeToVertexPrograms)
{
    // For the shadow value 0x105, a text with Count3 gets 6, which is three maps plus 3, and code
    // with three matrices. Without Count3 the bit 0x100 gives 3, and there is one matrix. A text
    // that names only the load part gets nothing. A parameter of 9 stays 9 for VSplitIndex, but
    // becomes 1 for BoneCount and IsNight. In the last two cases the same number picks one input
    // out of three, and none where the text has a single input.
    const struct {
        const char* Text;
        Id Param;
        Texts Defines;
    } cases[] = {
        { "DKvzVGenCodePC3_Shadow DKvzVSetDeclPC3_Shadow_Count3 ",
          Value("Shadow", 0x105),
          { "DKvzVDefinedPC3_Shadow=6",
            "DKvzVGenLoadPC3_Shadow=|uniform const float4x4\tKvzVisualPw01Shadow0;"
            "|uniform const float4x4\tKvzVisualPw01Shadow1;|uniform const float4x4\tKvzVisualPw01Shadow2;",
            "DKvzVGenCodePC3_Shadow=|Output.TcKvzShadow0 = mul(v.Position, KvzVisualPw01Shadow0);"
            "|Output.TcKvzShadow1 = mul(v.Position, KvzVisualPw01Shadow1);"
            "|Output.TcKvzShadow2 = mul(v.Position, KvzVisualPw01Shadow2);" } },
        { "DKvzGenCodePC3_VS_Shadow ",
          Value("Shadow", 0x105),
          { "DKvzVDefinedPC3_Shadow=3", "DKvzGenLoadPC3_VS_Shadow=|uniform const float4x4\tKvzVisualPw01Shadow0;",
            "DKvzGenCodePC3_VS_Shadow=|Output.TcShadowBuffer = mul(v.Position, KvzVisualPw01Shadow0);" } },
        { "DKvzVGenLoadPC3_Shadow ", Value("Shadow", 1), {} },
        { "DKvzVGenCodePC3_Projector_NoDot DKvzVGenCodePC3_Projector_TcInPS ",
          Value("Projector", 1),
          { "DKvzVDefinedPC3_Projector=1",
            "DKvzVGenCodePC3_Projector_TcInPS=|Output.Position\t  = v.Position;|Output.Normal\t  = v.Normal;" } },
        { "DKvzVDefinedPC3_Prelight_Tech4 DKvzVGenCodePC2_Prelight ",
          Value("PreLightV", 1),
          { "DKvzVDefinedPC2_Prelight=1", "DKvzVDefinedPC3_Prelight=1",
            "DKvzVGenCodePC2_Prelight=|Output.Color0.rgb\t= v.Color0.rgb;|" } },
        { "DKvzVDefinedPC3_VSplitIndex ", Value("VSplitIndex", 9), { "DKvzVDefinedPC3_VSplitIndex=9" } },
        { "DKvzVDefinedPC2_BoneCount ", Value("BoneCount", 9), { "DKvzVDefinedPC2_BoneCount=1" } },
        { "DKvzVDefinedPC3_IsNight ", Value("IsNight", 9), { "DKvzVDefinedPC3_IsNight=1" } },
        { "DTwkVInputUsageTc_Uv0 DTwkVInputUsageTc_Uv1 DTwkVInputUsageTc_Uv0 DTwkVInputUsageTc_Uv2 ",
          Value("TweakVInputUsage", 0x46),
          { "DTwkVInputUsageTc_Uv2=TEXCOORD3" } },
        { "DTwkVInputUsageTc_Uv0 ", Value("TweakVInputUsage", 0x46), {} },
    };
    for (const auto& [text, param, defines] : cases)
        EXPECT_EQ(DefinesOf(LoadText<CPlugFileVHlsl>(text, param)), defines) << text;

    // The text is loaded both with and without these flags, to show that the define comes from
    // them and not from the text alone.
    const SPlugParamShaderFlags mips({}, { .Override = 0x40, .RenderFlags = 0x200 });
    EXPECT_EQ(LoadText<CPlugFileVHlsl>("DKvzVGenCodePC3_TransTreeMip;", mips)->Defines.size(), 1u);
    EXPECT_EQ(LoadText<CPlugFileVHlsl>("DKvzVGenCodePC3_TransTreeMip;")->Defines.size(), 0u);
}

TEST(GpuProgram, LoadParametersAddCodeToPixelPrograms)
{
    const auto defines = [](const char* text, const Id& param) {
        return DefinesOf(LoadText<CPlugFilePHlsl>(text, param));
    };
    EXPECT_EQ(defines("DKvzPDefinedPC3_Shadow DKvzPSetDeclPC3_Shadow_Count3 ", Value("Shadow", 0x105)),
              Texts{ "DKvzPDefinedPC3_Shadow=6" });
    EXPECT_EQ(defines("DKvzPDefinedPC3_Shadow ", Value("Shadow", 0x105)), Texts{ "DKvzPDefinedPC3_Shadow=3" });
    // The result is 2 because the bit 0x100 is missing, not because the parameter is 2: a
    // parameter of 1 would give 2 as well.
    EXPECT_EQ(defines("DKvzPDefinedPC3_Shadow ", Value("Shadow", 2)), Texts{ "DKvzPDefinedPC3_Shadow=2" });
    EXPECT_EQ(defines("DKvzPDefinedPC3_CubeReflect ", Value("CubeReflect", 2)),
              Texts{ "DKvzPDefinedPC3_CubeReflect=2" });
    // The load part is set before the code, so it is at 0. Its two bars in a row come from the
    // empty line with which the macro begins.
    EXPECT_EQ(defines("DKvzPGenCodePC3_WaterFog ", Value("WaterFog", 1)).at(0),
              "DKvzPGenLoadPC3_WaterFog=||sampler2D MapWaterFog;");

    // The text names NoDot first, but the plain projector is first in the table of variants, and
    // only one variant gets code. The defines are then the switch at 0, the load part at 1 and the
    // code at 2.
    const char* both = "DKvzPGenCodePC3_Projector_NoDot DKvzPGenCodePC3_Projector ";
    EXPECT_TRUE(
        defines(both, Value("Projector", 1)).at(2).starts_with("DKvzPGenCodePC3_Projector=|float3 ProjectorEyeV"));
    // With 0x400 the deferred declarations take the place of the plain ones, under the same name.
    EXPECT_EQ(defines(both, Value("Projector", 0x400)).at(1),
              "DKvzPGenLoadPC3_Projector=|sampler2D MapProjector;|const fpart KvzProjectorDeferedScale;");
}

TEST(GpuProgram, IsLoadedAgainOnlyForParametersThatItUses)
{
    CInstallation files;
    // The line break is needed, because a name at the very end of the text is not found.
    files.Disk.Write("app/Wall.VHlsl.txt", "#ifdef DKvzVDefinedPC3_Shadow\n");
    files.Restart();
    const auto load = [&](const Id& param) {
        CSystemFidParameters parameters;
        parameters.SetParam(param);
        // Declared after `parameters`, so it is destroyed before them, and only once the load in
        // the return statement is done.
        const CSystemFidParameters::CPush push(parameters);
        return LoadNodRefFromFid<CPlugFileVHlsl>(*files->GetFidByPath(u":data:\\Wall.VHlsl.txt"));
    };
    const CMwNodRef<CPlugFileVHlsl> plain = load(Value("Shadow", 0)), shadowed = load(Value("Shadow", 1));
    ASSERT_TRUE(plain && shadowed);
    EXPECT_FALSE(plain->FindDefine("DKvzVDefinedPC3_Shadow"));
    EXPECT_TRUE(shadowed->FindDefine("DKvzVDefinedPC3_Shadow"));
    EXPECT_EQ(load(Value("Shadow", 1)), shadowed);
    // The text does not use PreLightV, so this load matches the one in which Shadow was 0.
    EXPECT_EQ(load(Value("PreLightV", 1)), plain);
    EXPECT_FALSE(plain->Compile()) << "there is no compiler here";
}
