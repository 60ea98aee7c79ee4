/*
 * Checks the colour transform, CSceneFxColors, the bloom, the glare projection and the copy pass.
 * Pure functions are called with known numbers. Whole effects are drawn in an SEffectsScene, whose
 * Draw returns the passes as text, and ConstantOf then reads what the shaders were given. Other
 * tests load chunks written as hexadecimal bytes, or set members by name to see how their values
 * are limited.
 */
#include "scene/effects/colour/bloom.h"
#include "scene/effects/colour/colors.h"
#include "scene/effects/colour/glare.h"
#include "scene/effects/copy_pass.h"
#include "scene/pocs/light.h"
#include "tests/effects_scene.h"
#include "tests/fixtures.h"
#include "tests/nearly.h"

#include <gtest/gtest.h>

namespace {

// Makes an effect that can draw. Its program has no body and declares just the five constants that
// CSceneFxColors::Draw sets, so that the tests can read them back. MaterialColors is private and
// is therefore set by its member name.
CMwNodRef<CSceneFxColors> NewColors()
{
    const CMwNodRef<CPlugShaderApply> shader = new CPlugShaderApply;
    const CMwNodRef<CPlugFilePHlsl> program = new CPlugFilePHlsl;
    program->Text = "float4 Depth_Scale_Bias;\nfloat4 ContrastPower;\nfloat4 LinearTransfo[3];\n"
                    "float4 ContrastPowerZFar;\nfloat4 LinearTransfoZFar[3];\n";
    shader->SetPassPixelShader(0, program.Get());
    const CMwNodRef<CSceneFxColors> colors = new CSceneFxColors;
    const CMwNodRef<CPlugMaterial> material = new CPlugMaterial(shader.Get());
    SetNod(*colors, "MaterialColors", material.Get());
    return colors;
}

// Compares with a tolerance, since the rows come from float arithmetic with thirds and sixths.
void ExpectRow(const GmVec4& row, const GmVec4& expected)
{
    EXPECT_NEAR(row.x, expected.x, 1e-5);
    EXPECT_NEAR(row.y, expected.y, 1e-5);
    EXPECT_NEAR(row.z, expected.z, 1e-5);
    EXPECT_NEAR(row.w, expected.w, 1e-5);
}

} // namespace

TEST(FxColors, ParametersGiveTheColorTransform)
{
    // The second case combines two changes. Half of the saturation taken away gives 2/3, 1/6, 1/6;
    // a brightness of 0.25 then scales this by 0.75 and adds 0.25, which makes 0.5, 0.125, 0.125,
    // 0.25. In the last case, half of the picture and half of the blend colour 0.5 give the factor
    // 0.5 and the offset 0.25. A contrast of 1 ends at the finite power 127.
    const struct {
        SSceneFxColorParams Params;
        GmVec4 FirstRow;
        float Power;
    } cases[] = {
        { {}, { 1, 0, 0, 0 }, 1 },
        { { .Saturation = -0.5f, .Brightness = 0.25f }, { 0.5f, 0.125f, 0.125f, 0.25f }, 1 },
        { { .Saturation = -1 }, { 1 / 3.f, 1 / 3.f, 1 / 3.f, 0 }, 1 },
        { { .Saturation = 1 }, { 3, -1, -1, 0 }, 1 },
        { { .InverseRGB = 1 }, { -1, 0, 0, 1 }, 1 },
        { { .Contrast = 1 }, { 1, 0, 0, 0 }, 127 },
        { { .Contrast = 0.5f }, { 1, 0, 0, 0 }, 2 },
        { { .Contrast = -0.5f }, { 1, 0, 0, 0 }, 0.5f },
        { { .Blend = { 0.5f, 0, 0 }, .BlendAlpha = 0.5f }, { 0.5f, 0, 0, 0.25f }, 1 },
    };
    for (const auto& [params, firstRow, power] : cases) {
        const SFxColorTransform transform = ComputeColorTransform(params, 1);
        ExpectRow(transform.Rows[0], firstRow);
        EXPECT_FLOAT_EQ(transform.Contrast.x, power);
    }
}

// A third of a turn changes red to another pure colour, and leaves grey as it is. Three such turns bring red back.
TEST(FxColors, HueChangesColorsButNotGreys)
{
    const SFxColorTransform turn = ComputeColorTransform({ .Hue = 1 / 3.f }, 1);
    GmVec3 red{ 1, 0, 0 };
    for (u32 i = 0; i < 3; ++i) {
        GmVec3 next;
        for (u32 c = 0; c < 3; ++c) {
            next[c] = Dot({ turn.Rows[c].x, turn.Rows[c].y, turn.Rows[c].z }, red);
            // A row whose factors add up to 1 turns the grey (g, g, g) into g again.
            EXPECT_NEAR(turn.Rows[c].x + turn.Rows[c].y + turn.Rows[c].z, 1, 1e-5);
        }
        // The comparison counts as 0 for the first two turns and as 1 for the third, when red is
        // back.
        EXPECT_NEAR(next.x, i == 2, 1e-5);
        red = next;
    }
}

TEST(FxColors, UserParamsApplyOnlyInZonesWithLights)
{
    SEffectsScene world;
    CSceneFxColors& colors = world.Activate<CSceneFxColors>(NewColors());
    const CPlugShader& shader = *colors.GetShaders()[0].Shader;
    // A saturation of -1 at half intensity acts as -0.5. The first row is then halfway between 1,
    // 0, 0 and three thirds: 2/3, 1/6, 1/6.
    colors.UserParams.Saturation = -1;
    colors.UserIntensity = 0.5f;
    EXPECT_EQ(world.Draw(), "Scene>Color0 Colors>Screen");
    ExpectRow(ConstantOf(shader, "LinearTransfo").at(0), { 2 / 3.f, 1 / 6.f, 1 / 6.f, 0 });
    ExpectRow(ConstantOf(shader, "Depth_Scale_Bias").at(0),
              GetFxDepthScale(world.Camera->GetHmsCamera().Projection, 100, 1000));

    // An empty depth range would mean a division by zero, but GetFxDepthScale puts 0.001 in its
    // place.
    colors.ParamZFar_StopZ = colors.ParamZFar_StartZ;
    world.Draw();
    EXPECT_TRUE(std::isfinite(ConstantOf(shader, "Depth_Scale_Bias")[0].x));
    while (!world.Scene->Lights.empty()) world.Scene->RemoveObject(*world.Scene->Lights.back());
    // The constants change only while drawing, so another frame is needed before the row can show
    // that UserParams no longer count.
    world.Draw();
    ExpectRow(ConstantOf(shader, "LinearTransfo")[0], { 1, 0, 0, 0 });
}

TEST(FxColors, NeedsEnoughVideoMemoryForTheScreen)
{
    SEffectsScene world;
    CSceneFxNod& node = *world.SetChain({ NewColors().Get() })[0];
    // The product is 28,262,400, and the division gives 35.9, cut to 35. So 35 MB must be refused
    // and 36 MB accepted. Multiplying first matters, as 92 / (1024 * 768) would be 0 in whole
    // numbers.
    const u32 needed = 640 * 480 * 92 / (1024 * 768) + 1;
    for (const u32 memory : { needed - 1, needed }) {
        GraphicsAdapter.VideoMemoryMB = memory;
        EXPECT_EQ(node.SetIsActive(true), memory == needed) << memory;
    }
}

TEST(FxColors, ReadsFilesWithoutABitmapSbch)
{
    CSceneFxColors colors;
    // Chunk 0x0A034002 holds just a null reference here, and chunk 0x0A03400A follows at once. If
    // the reader expected the six pairs after the null reference, it would run into the next chunk
    // and miss 0.5 and 0.25.
    EXPECT_TRUE(Load(colors, "02 40 03 0A  FF FF FF FF  0A 40 03 0A  00 00 00 3F  00 00 80 3E  01 DE CA FA"));
    EXPECT_EQ(Member<float>(colors, "CloudsIntensity"), 0.5f);
    EXPECT_EQ(colors.UserIntensity, 0.25f);
}

TEST(FxBloom, ReadsItsDataFromOldAndNewFiles)
{
    CSceneFxBloomData data;
    EXPECT_EQ(ToHex(Save(data)), ToHex(Hex("00 F0 03 0A  C3 F5 A8 3E  00 00 00 3F  00 00 00 00  01 DE CA FA")));
    const std::string values = "05 00 00 00  00 00 80 3E  00 00 40 3F  ";
    // Chunk 0x0A03B000 lacks FakeHdrMin, which 0x0A03B001 has between FakeHdrExponent and
    // Intensity. Read with the wrong layout, Intensity would become 0.0625 instead of 0.5.
    for (const bool hasMin : { false, true }) {
        CSceneFxBloom bloom;
        ASSERT_TRUE(Load(bloom, std::string(hasMin ? "01" : "00") + " B0 03 0A " + values +
                                    (hasMin ? "00 00 80 3D " : "") + "00 00 00 3F  01 DE CA FA"));
        EXPECT_EQ(Member<u32>(bloom, "BlurSize"), 5u);
        EXPECT_EQ(Member<float>(bloom, "Intensity"), 0.5f);
        ASSERT_EQ(bloom.Datas.size(), 1u);
        EXPECT_EQ(bloom.Datas[0]->HighInvExponent, 0.25f);
        EXPECT_EQ(bloom.Datas[0]->FakeHdrExponent, 0.75f);
        EXPECT_EQ(bloom.Datas[0]->FakeHdrMin, hasMin ? 0.0625f : 0);
    }
    CSceneFxBloom empty;
    ASSERT_TRUE(Load(empty, "02 B0 03 0A  07 00 00 00  00 00 80 3F  0A 00 00 00  00 00 00 00  01 DE CA FA"));
    // One entry is there although the file brings none, so Datas[0] can still be used after
    // loading.
    EXPECT_EQ(empty.Datas.size(), 1u);
}

TEST(FxBloom, MembersStayInTheirRange)
{
    CSceneFxBloom bloom;
    bloom.SetMemberText("BlurSize", u"0");
    EXPECT_EQ(Member<u32>(bloom, "BlurSize"), 1u);
    bloom.Datas[0]->SetMemberText("HighInvExponent", u"0");
    // The lower limit is above 0 because the shader gets the inverse of this value as its
    // exponent.
    EXPECT_EQ(bloom.Datas[0]->HighInvExponent, 0.001f);
    bloom.SetMemberText("DualData", u"true");
    // Holding a reference keeps the old object alive. Otherwise its address could be used again
    // for the new one, and the comparison below would mean nothing.
    const CMwNodRef<CSceneFxBloomData> second = bloom.Datas[1];
    bloom.SetMemberText("DualData", u"true");
    EXPECT_EQ(bloom.Datas.size(), 2u);
    EXPECT_NE(bloom.Datas[1], second) << "each time a new one";
}

TEST(FxBloom, DrawsBlurredGlowOverThePicture)
{
    SEffectsScene world;
    CSceneFxBloom& bloom = world.Activate<CSceneFxBloom>(new CSceneFxBloom);
    const std::string glow = "Scene>Bloom_Copy HighPass>Bloom_High Down4:Bloom_High>Bloom_Glow Blur7>Bloom_Glow ";
    EXPECT_EQ(world.Draw(), glow + "Final>Screen");
    ExpectRow(ConstantOf(*bloom.GetShaders()[1].Shader, "HdrExp_HdrRemapS_HdrRemapT").at(0), { 0.5f, 1, 0, 0 });
    // The exponent is the inverse of 0.331, about 3.02.
    EXPECT_FLOAT_EQ(ConstantOf(*bloom.GetShaders()[0].Shader, "HighExponent").at(0).x, 1 / 0.331f);
    bloom.RadialInput = CSceneFxBloom::In3d;
    // A huge size ends up as Blur1024, so the blur program stays limited whatever is typed in.
    bloom.SetMemberText("BlurSize", u"4000000000");
    const std::string drawn = world.Draw();
    EXPECT_NE(drawn.find("Blur1024>"), std::string::npos);
    EXPECT_NE(drawn.find("FinalRadial>Screen"), std::string::npos);

    // Length and checksum pin the exact text of the generated program. An intended change to that
    // text needs new numbers here.
    EXPECT_EQ(SizeAndCrcOf(bloom.GetShaders()[0].Shader->GetPixelProgram()->Text), std::pair(444ul, 0x8A7C2F59u));
    ExpectProgramsCompile(bloom);
}

TEST(FxGlare, ProjectsASphereOntoTheScreen)
{
    const GmFrustum view{ .XMin = -1, .YMin = -1, .XMax = 1, .YMax = 1 };
    for (const u32 quality : { 0, 1, 2, 3 }) {
        const SFxGlare ahead = ProjectGlare({ 0, 0, 2 }, 1, view, quality);
        // A radius of 1 at distance 2 gives asin(0.5), which is 30 degrees, and tan 30 is 0.57735.
        // In the middle of the screen the other qualities find the same: 0.866 / 1.5.
        EXPECT_NEAR(ahead.Radius, 0.57735f, 1e-4);
        EXPECT_NEAR(ahead.Center.x, 0.5f, 1e-5);
        // The eye is deep inside the sphere. The ratio 1920 is cut to 0.9999, without which asin
        // would return NaN.
        const SFxGlare around = ProjectGlare({ 0, 0, 0.5f }, 960, view, quality);
        EXPECT_TRUE(std::isfinite(around.Radius) && std::isfinite(around.Center.x) && std::isfinite(around.Center.y));
        const SFxGlare behind = ProjectGlare({ 3, 1, -2 }, 1, view, quality);
        EXPECT_TRUE(std::isfinite(behind.Radius));
        // For a centre behind the eye, ProjectGlare returns early, and the default centre stays.
        EXPECT_EQ(behind.Center, (GmVec2{ 0.5f, 0.5f }));
    }
}

TEST(FxCopyPass, SetsTheConstantsOfItsShader)
{
    ExpectRow(GetFxWindowScaleOffset({ -1, -1, 1, 1 }), { 1, 1, 0, 0 });
    // A window half as wide doubles the scale in x.
    ExpectRow(GetFxWindowScaleOffset({ 0, -1, 1, 1 }), { 2, 1, 0, 0 });

    SEffectsScene world;
    world.Activate<CSceneFxBloom>(new CSceneFxBloom);
    world.Draw();
    SFxCopyPass copy;
    const CMwNodRef<CPlugBitmap> grey = new CPlugBitmap;
    grey->SetGeneratedImage({}, 1, 1, 1);
    copy.Exposure = -1;
    std::vector<GmVec4> matrix;
    // Set after the bloom has been drawn, so that the matrix comes from the copy pass alone.
    world.Target().OnDraw = [&](CPlugBitmap*, CPlugShader* shader) {
        matrix = ConstantOf(*shader, "Mat4");
        for (const auto& pass : shader->Passes)
            for (const auto& stage : pass->Stages) EXPECT_EQ(GetComplaints(*stage.Source), "");
    };
    copy.Draw(world.Target(), *grey, 1, copy.AsShown, false);
    // This also proves that the callback ran, since the vector starts empty.
    ASSERT_EQ(matrix.size(), 4u);
    // An exposure of -1 halves the brightness. All four rows read the first component, as the grey
    // bitmap needs.
    for (const GmVec4& row : matrix) ExpectRow(row, { 0.5f, 0, 0, 0 });
    EXPECT_EQ(world.Target().DrawFlags, 2u);
}
