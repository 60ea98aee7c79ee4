/*
 * Checks the three parts that a light map pass is made of: the choice of a shader by its key, the
 * constants that shaders ask for by name, and the generated programs. The key tests work on
 * `GetSource` and `GetKeyFor`, so no shader file is loaded. The constants are compared with
 * numbers worked out by hand or by separate matrices, and the program texts are searched for one
 * typical line and then checked as HLSL.
 */
#include "gx/light_spot.h"
#include "hms/lightmap/compute/pass_constants.h"
#include "hms/lightmap/compute/pass_programs.h"
#include "hms/lightmap/compute/pass_shaders.h"
#include "hms/lightmap/light_map.h"
#include "plug/shading/gpu/file_hlsl.h"
#include "plug/shading/load_parameters.h"
#include "system/fid.h"
#include "tests/hlsl.h"
#include "tests/light_mapped.h"
#include "tests/nearly.h"

namespace {

// Each slot gets a file object of its own, so comparing references shows which array and which
// index were used, although the names repeat.
class PassShaders : public testing::Test {
protected:
    PassShaders()
    {
        for (auto* files : { &Map->PassShadersVariant, &Map->PassShadersVariant2 })
            for (auto& file : *files) file = new CSystemFid(u"v");
        for (auto& file : Map->PassShaders) file = new CSystemFid(u"p");
    }
    // Returns the parameters with which the shader for `key` is loaded: the names of the samplers that it has to do
    // without, then the index of its coefficient, if it has one.
    std::string ParametersOf(u32 key) const
    {
        const auto source = Shaders.GetSource(key);
        std::string names;
        for (const char* name :
             { "Bump", "Accum", "VTangentUV", "AttHN2", "LightWeight", "ShadowCube", "SrgbToLinear" })
            if (const auto* skip = source.Parameters.GetParam<SPlugGpuParamSkipSampler>(CMwId(name).Value);
                skip && skip->Value)
                names += name + std::string(" ");
        const auto* coef = source.Parameters.GetParam<SPlugGpuParamDefineNatural>(CMwId("SH_iCoef").Value);
        return names + (coef ? std::to_string(coef->Value) : "");
    }

    // `Map` has to be declared before `Shaders`, which keeps a reference to it from construction
    // on.
    const CMwNodRef<CHmsLightMap> Map = new CHmsLightMap;
    CHmsPassShaders Shaders{ *Map };
};

// An unknown name fails the test and prints that name. `row` picks one of up to four vectors, as
// matrices fill several.
GmVec4 Get(const SHmsPassConstants& pass, std::string_view name, u32 row = 0)
{
    std::array<GmVec4, 4> values;
    EXPECT_TRUE(pass.Get(name, values)) << name;
    return values[row];
}

} // namespace

TEST_F(PassShaders, TheKeyChoosesFileAndVariant)
{
    // Kind 2 has no file of its own, so the accumulation bit 0x40 switches between the variants.
    // The bit 0x200 for computed normals, or kind 3, the spot, leads to `PassShaders`.
    EXPECT_EQ(Shaders.GetSource(2 | 0x40).File, Map->PassShadersVariant2[2]);
    EXPECT_EQ(Shaders.GetSource(2).File, Map->PassShadersVariant[2]);
    EXPECT_EQ(Shaders.GetSource(2 | 0x200).File, Map->PassShaders[2]);
    EXPECT_EQ(Shaders.GetSource(3).File, Map->PassShaders[3]);
    // The names must stand in the order in which `ParametersOf` asks for them, each followed by a
    // space. The first key has a direction bit, so Bump is kept, but it does not accumulate, so
    // Accum is skipped. Kind 5 uses a variant file, which leaves only the gamma parameter.
    const struct {
        u32 Key;
        const char* Parameters;
    } cases[] = {
        { 2 | 0x200, "Accum VTangentUV " },        { 2 | 0x40, "" },
        { 0x00040003, "Bump Accum ShadowCube " },  { 0x00000403, "Bump Accum AttHN2 " },
        { 0x00020004, "Bump Accum LightWeight " }, { 5 | 0x80, "SrgbToLinear " },
        { 8 | 7 << 11, "Bump Accum 7" },
    };
    for (const auto& [key, expected] : cases) EXPECT_EQ(ParametersOf(key), expected) << key;
    // Without these files, kinds 8 and 9 fall back to the variant arrays. The constructor filled
    // those completely, so a null result means that they end before index 8.
    for (auto& file : Map->PassShaders) file = nullptr;
    for (const u32 kind : { 8, 9 }) EXPECT_FALSE(Shaders.GetSource(kind).File);
}

TEST_F(PassShaders, KeyDependsOnWhatTheSurfaceShaderSupports)
{
    const auto surface = MakeLightMappedShader(), withProbes = MakeLightMappedShader();
    // `GetKeyFor` looks for this sampler by name; the bitmap itself can stay empty.
    withProbes->AddBitmapApply(new CPlugBitmap, CPlugBitmapApply::Modulate, 0)->Name = CMwId("PreLightGenSH0");
    const auto variantOf = [&](const CPlugShader& shader, u32 key) { return Shaders.GetKeyFor(shader, key); };
    EXPECT_EQ(variantOf(*surface, kPassSun | kPassDirectional), kPassSun | kPassComputedNormals)
        << "it has no tangents";
    for (const u32 kind : { kPassShBlocks, kPassShIndirect }) {
        EXPECT_FALSE(variantOf(*surface, kind));
        // The key comes back unchanged, which also shows that this surface uses layer 0 of the
        // texture coordinates.
        EXPECT_EQ(variantOf(*withProbes, kind), kind);
    }
    // From here on the peel pass is for probes too, and this surface lacks the sampler for them.
    Map->ShCoefCount = 9;
    EXPECT_FALSE(variantOf(*surface, kPassPeel));
}

TEST(PassConstants, SayWhereTheLightIs)
{
    const CMwNodRef<GxLightSpot> spot = new GxLightSpot;
    spot->Radius = 4;
    // The cone is computed from half angles: the cosine of 30 degrees is sqrt(0.75) and that of 60
    // degrees is 0.5. The scale 1 / (0.866 - 0.5) is about 2.73, and the 0.5 is expected beside
    // it.
    spot->AngleInner = 60;
    spot->AngleOuter = 120;
    GmIso4 location;
    location.Transl = { 1, 2, 3 };
    SHmsPassConstants pass{ .Light = SHmsLightConstants::OfSpot(*spot, location, { 1, 0.5f, 0 },
                                                                CHmsCorpusLight::kDiffuse) };
    EXPECT_NEARLY(Get(pass, "Dir"), (GmVec4{ 0, 0, 1, 1 }));
    EXPECT_NEARLY(Get(pass, "LightPosOrDirInWorld_IsPos"), (GmVec4{ 1, 2, 3, 1 }));
    EXPECT_NEARLY(Get(pass, "Spot", 1), (GmVec4{ 1, 2, 3, 1 / (std::sqrt(0.75f) - 0.5f) }));
    EXPECT_NEARLY(Get(pass, "Spot", 2), (GmVec4{ 0, 0, 1, 0.5f }));
    // A radius of 4 gives the inverse 0.25 and its square 0.0625, followed by the two cone values.
    EXPECT_NEARLY(Get(pass, "LightSH", 1), (GmVec4{ 0.25f, 0.0625f, 1 / (std::sqrt(0.75f) - 0.5f), 0.5f }));
    EXPECT_EQ(Get(pass, "IsLightSpot").x, 1);
    EXPECT_EQ(Get(pass, "IsLightBall").x, 0);

    // For the sun the last component of the position is 0, which marks the vector as a direction.
    pass = { .Light = SHmsLightConstants::OfSun({ 0, -1, 0 }, {}), .PeelDirection = { 1, 2, 3 }, .SampleWeight = 0.5f };
    EXPECT_NEARLY(Get(pass, "LightPosOrDirInWorld_IsPos"), (GmVec4{ 0, -1, 0, 0 }));
    EXPECT_NEARLY(Get(pass, "PeelDirInW_Scale"), (GmVec4{ 1, 2, 3, 4 }));
    EXPECT_NEARLY(Get(pass, "Scale_Accum_Curr"), (GmVec4{ 0, 0.5f, 0, 0 }));
    // The first component goes from 0 for sample 0 to 1 for a later sample, so the first sample
    // ignores what the target held. With coefficients present, the scale of the peel direction
    // changes from 4 to 4 pi.
    pass.SampleIndex = 3;
    pass.ShCoefCount = 9;
    EXPECT_NEARLY(Get(pass, "Scale_Accum_Curr"), (GmVec4{ 1, 0.5f, 0, 0 }));
    EXPECT_NEARLY(Get(pass, "PeelDirInW_Scale"), (GmVec4{ 1, 2, 3, 12.566371f }));
    EXPECT_FALSE(pass.Get("Diffuse", {}));
    // The bias is minus half the binary logarithm of the sample count: 9 samples give -log2(3),
    // and a single one gives 0.
    EXPECT_FLOAT_EQ(GetShadowSharpeningLodBias(9), -1.5849625f);
    EXPECT_EQ(GetShadowSharpeningLodBias(1), 0);
}

TEST(PassConstants, OcclusionIsRedForTheSkyAndGreenForTheSun)
{
    const CMwNodRef<CHmsLightMap> map = new CHmsLightMap;
    const CMwNodRef<GxLight> sky = new GxLightAmbient, sun = new GxLightDirectional, lamp = new GxLightBall;
    lamp->Color = { 1, 0.5f, 0 };
    // Red 1 times the local scale 0.5 gives 0.5; with the flag set the scale is left out and red
    // stays 1.
    EXPECT_NEARLY(GetPassLightColor(*map, *lamp, 0.5f).x, 0.5f);
    lamp->Flags.IgnoreLocalScale = true;
    EXPECT_NEARLY(GetPassLightColor(*map, *lamp, 0.5f).x, 1.f);
    // In this mode the light's own colour no longer counts, and a lamp, being neither sky nor sun,
    // turns black.
    map->Param.AmbDirOccAsRedGreen = true;
    EXPECT_EQ(GetPassLightColor(*map, *sky, 1), (GmVec3{ 1, 0, 0 }));
    EXPECT_EQ(GetPassLightColor(*map, *sun, 1), (GmVec3{ 0, 1, 0 }));
    EXPECT_EQ(GetPassLightColor(*map, *lamp, 1), GmVec3());
}

// Compares the places of a receiver's corners with those that matrices in homogeneous coordinates give.
TEST(PassConstants, BlocksLieInTheTileTheyBelongTo)
{
    const GmScaleOffset2 place = { { 0.25f, 0.125f }, { 0.5f, 0.375f } };
    for (u32 tile = 0; tile < 4; ++tile) {
        const float tx = float(tile % 2), ty = float(tile / 2);
        const GmMat4 toAtlas = {
            { { { 0.25f, 0, 0, 0.5f }, { 0, 0.125f, 0, 0.375f }, { 0, 0, 1, 0 }, { 0, 0, 0, 1 } } }
        };
        // Doubling and subtracting the tile index makes the chosen one of the 2 x 2 tiles span 0
        // to 1. The next matrix takes that to -1 to 1 and turns y over.
        const GmMat4 toTile = { { { { 2, 0, 0, -tx }, { 0, 2, 0, -ty }, { 0, 0, 1, 0 }, { 0, 0, 0, 1 } } } };
        const GmMat4 toScreen = { { { { 2, 0, 0, -1 }, { 0, -2, 0, 1 }, { 0, 0, 1, 0 }, { 0, 0, 0, 1 } } } };
        // `place` acts first, then the screen transform. For tile 1, corner (0, 0) goes to (0.5,
        // 0.375) in the atlas, (0, 0.75) in the tile and (-1, -0.5) on the screen, before the
        // shift by half a pixel.
        const GmScaleOffset2 map =
            GmScaleOffset2().SetConcat(place, GetScreenTransform({ 512, 256 }, { 2, 2 }, { tile % 2, tile / 2 }));
        for (const GmVec2 corner : { GmVec2{ 0, 0 }, { 1, 0 }, { 0, 1 }, { 1, 1 } }) {
            GmVec4 p = { corner.x, corner.y, 0, 1 };
            for (const GmMat4& step : { toAtlas, toTile, toScreen }) p = GmVec4().SetMultMat4(p, step);
            // `map` also moves the places by half a pixel
            EXPECT_NEARLY(map.Map(corner), (GmVec2{ p.x - 1.f / 512, p.y + 1.f / 256 })) << tile;
        }
    }
}

TEST(PassPrograms, GeneratedProgramsCompile)
{
    // Every kind has a row. The lines end in semicolons that the sources lack, so the search also
    // shows that the builder adds them.
    const struct {
        EHmsImageProgram Kind;
        bool AveragesDirections;
        const char* Line;
    } cases[] = {
        { EHmsImageProgram::Copy, true, "Output.Color = tex2D(MapLightSum, v.TcSrc);" },
        { EHmsImageProgram::CopyToSrgb, true, "Output.Color.rgb = GetSrgbFromLinearLQ(Output.Color.rgb);" },
        { EHmsImageProgram::SumDirections, true, "Output.Color.rgb /= 3.f;" },
        { EHmsImageProgram::SumDirectionsToSrgb, false, "Output.Color.rgb /= sqrt(3);" },
        { EHmsImageProgram::Normalise, true, "  Output.Color.rgb = LightSum.rgb/LightSum.a;" },
        { EHmsImageProgram::LightWeights, true, "  float Weight = saturate(LightSum.r/LightSum.a);" },
        { EHmsImageProgram::Harmonics, true, "Output.Color.rgb\t= AmbientCoefSH.rgb;" },
    };
    for (const auto& [kind, averagesDirections, line] : cases) {
        CPlugFilePHlsl program;
        WriteImageProgram(program, kind, averagesDirections);
        EXPECT_NE(program.Text.find(line), CFastString::npos) << program.Text;
        EXPECT_EQ(GetComplaints(program), "") << program.Text;
    }
    CPlugFileVHlsl vertices;
    WriteHarmonicsVertexProgram(vertices);
    EXPECT_NE(vertices.Text.find("Output.Position.x\t=-v.Position.x - KvzRasterRenderSize_Inv.z;"), CFastString::npos);
    EXPECT_EQ(GetComplaints(vertices), "");
}
