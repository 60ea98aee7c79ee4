/*
 * Checks the film curves, the tone mapping, the HDR bloom and the flares. Most tests draw frames
 * in a test scene and compare the returned text, in which each pass names its shader, its sources
 * and its target. Shaders and bitmaps have to be named with NameParts after an effect has made new
 * ones, which is why some tests draw twice. Checksums pin the text of a few generated programs, so
 * an intended change to one of them needs new numbers here.
 */
#include "core/commands/timer.h"
#include "core/gm/gm_color.h"
#include "scene/effects/colour/bloom.h"
#include "scene/effects/colour/bloom_hdr.h"
#include "scene/effects/colour/flares.h"
#include "scene/effects/colour/tone_mapping.h"
#include "tests/effects_scene.h"
#include "tests/fixtures.h"
#include "tests/members.h"
#include "tests/nearly.h"

#include <gtest/gtest.h>
#include <numbers>
#include <random>

namespace {

// A scene whose picture goes through the HDR bloom, and then through a CSceneFxBloom. The second effect gives the HDR
// bloom a bitmap to draw into, because the HDR bloom cannot draw to the screen.
struct SBloomScene : SEffectsScene {
    // The setting is made before the chain, because the HDR bloom is never switched on by hand: it
    // has to become active from the display settings alone. The first node does need the call.
    SBloomScene()
    {
        Config.Display->FxBloomHdr = 1;
        const CMwNodRef<CSceneFxBloom> first = new CSceneFxBloom;
        const auto nodes = SetChain({ first.Get(), Bloom.Get() });
        nodes[0]->SetIsActive(true);
        EXPECT_TRUE(nodes[1]->GetIsActive()) << "wherever the settings want it";
        NameParts(*first);
        NameParts(*Bloom);
    }

    // Initialized before the constructor's body runs, which already puts it into the chain.
    const CMwNodRef<CSceneFxBloomHdr> Bloom = new CSceneFxBloomHdr;
};

// The search goes on one character after each hit, so overlapping hits would count too.
u32 CountOf(const std::string& text, const std::string& part)
{
    u32 count = 0;
    for (size_t at = text.find(part); at != text.npos; at = text.find(part, at + 1)) ++count;
    return count;
}

} // namespace

TEST(FilmCurve, PresetsMatchTheirInverseLookup)
{
    const struct {
        u32 Preset;
        float OutScale;
    } cases[] = { { 1, 1.60999f }, { 2, 3.23705f }, { 3, 3.30707f } };
    for (const auto& [preset, outScale] : cases) {
        const STmFilmCurve curve = STmFilmCurve::GetPreset(preset);
        EXPECT_NEAR(curve.GetOutScale(), outScale, 1e-4);
        EXPECT_NEAR(curve(std::numbers::ln2_v<float>), 0.5f, 1e-5);
        const std::array<float, 256> lookup = curve.GetInverseLookup();
        EXPECT_EQ(lookup[0], 0);
        // Starts at 1, since the entry for 0 is 0 and the ratio would divide by zero. The
        // tolerance is relative, which keeps the check strict for dark values as well.
        for (u32 i = 1; i < 256; ++i) EXPECT_NEAR(curve(lookup[i]) / SrgbByteToLinear(u8(i)), 1, 0.05) << i;
    }
    // One stop doubles the light: A becomes 0.19 * 4 = 0.76, B 0.5 * 2 = 1, and B * C 0.055 * 2 =
    // 0.11. Without desaturation, the last value is the whole output scale.
    EXPECT_LT(Distance(STmFilmCurve::GetPreset(3).GetShaderConstants(1, 0)[0], GmVec4{ 0.76f, 1, 0.11f, 3.30707f }),
              1e-4f);
}

TEST(FilmCurve, InverseLookupIsFiniteForAnyCurve)
{
    // The generator has its default seed, so each run tries the same 1000 curves. Negative factors
    // can put poles into a curve or make it fall, and then no brightness may reach 1. The limits
    // on the steps in GetInverseLookup have to end the search all the same.
    std::mt19937 random;
    std::uniform_real_distribution<float> any(-1, 1);
    for (u32 i = 0; i < 1000; ++i) {
        const STmFilmCurve curve{ any(random), any(random), any(random), any(random), any(random), any(random) };
        for (const float brightness : curve.GetInverseLookup()) EXPECT_TRUE(std::isfinite(brightness));
    }
}

TEST(ToneMapping, ExposureGoesHalfTheWayInEachHalfLife)
{
    EXPECT_FLOAT_EQ(GetFxAdaptation(0.2f, 0.2f, true), 0.5f);
    // Two half-lives leave a quarter of the way: 1 - 0.5 * 0.5 = 0.75.
    EXPECT_FLOAT_EQ(GetFxAdaptation(0.2f, 0.4f, true), 0.75f);
    // With false, or with a half-life of 0, the exposure jumps to its goal at once.
    EXPECT_EQ(GetFxAdaptation(0.2f, 0.4f, false), 1);
    EXPECT_EQ(GetFxAdaptation(0, 0.4f, true), 1);
    EXPECT_EQ(GetFxExposureTexel({ -1, -1, 1, 1 }), (GmVec2{ 0.25f, 0.25f }));
    EXPECT_EQ(GetFxExposureTexel({ -1, -1, 0, 1 }), (GmVec2{ 0.75f, 0.25f }));
}

TEST(ToneMapping, FollowsTheBrightnessOfThePicture)
{
    SEffectsScene world;
    const CMwNodRef<CSceneFxToneMapping> tones = new CSceneFxToneMapping;
    // The film program is given before the effect is activated, and declares just constants that
    // the test reads or the effect sets.
    tones->FilmProgram.Set(world.NewProgram("float4 A_B_BC_OutScale;\nfloat2 TcAutoScale;\n").Get());
    world.Activate(tones);
    // Frame takes ticks, so the seconds are converted. What the frame logs before the scene is cut
    // off.
    const auto drawAt = [&](double seconds) {
        const std::string frame = world.Viewport.Frame(u64(seconds / double(TicksToSeconds(1))));
        return frame.substr(frame.find("Scene>"));
    };
    const auto share = [&] { return ConstantOf(*tones->GetShaders()[5].Shader, "AutoScaleMinMax_BlendSrcF").at(0).z; };

    const std::string first = drawAt(1);
    EXPECT_TRUE(first.starts_with("Scene>Color1 GetLog2LumiDown1>TM_Log2Lumi_256x256 ")) << first;
    EXPECT_NE(first.find("GetAvgLumi_KeyValue_AutoScale_Adapted>TM_Adapted GlobalFilmCurveUC2_AutoExp>Screen"),
              first.npos)
        << first;
    // The first frame has no earlier exposure to start from, so the new one counts fully.
    EXPECT_EQ(share(), 1);
    drawAt(1.2);
    // 0.2 seconds after the first frame, half of the way is done.
    EXPECT_NEAR(share(), 0.5f, 1e-4);
    // The camera misses the frame at 1.3 seconds. The 0.2 seconds from 1.2 to 1.4 would otherwise
    // give 0.5 again; a share of 1 shows that the old exposure was dropped.
    world.Camera->Deactivate();
    world.Viewport.Frame(u64(1.3 / double(TicksToSeconds(1))));
    world.Camera->Activate();
    drawAt(1.4);
    EXPECT_EQ(share(), 1) << "a frame was left out";

    world.Camera->GetHmsCamera().Exposure = { .Manual = 1, .IsAutomatic = false };
    tones->SelectFilmCurve(0);
    // Without automatic exposure, both adapted bitmaps are cleared and no measuring passes run.
    EXPECT_EQ(world.Draw(), "Clear>TM_Adapted Clear>TM_Adapted_Prev Scene>Color1 GlobalExponential>Screen");
    // A manual exposure of 1 doubles the light, as 2 to the power of 1.
    EXPECT_EQ(ConstantOf(*tones->GetShaders()[0].Shader, "UserScale_Gamma").at(0).x, 2);
    ExpectProgramsCompile(*tones);
    EXPECT_EQ(SizeAndCrcOf(tones->GetShaders()[5].Shader->GetPixelProgram()->Text), std::pair(1052ul, 0xC3B0E44Fu));

    world.Target().MaterialView = CHmsTextureTarget::EMaterialView::Colors;
    EXPECT_TRUE(world.Draw().ends_with("Scene>Color1 >Screen")) << "materials are shown as they are";
}

TEST(ToneMapping, EachOperatorDrawsItsOwnPasses)
{
    SEffectsScene world;
    const CMwNodRef<CSceneFxToneMapping> tones = new CSceneFxToneMapping;
    for (auto* program : { &tones->ShowHistogramsProgram, &tones->SurroundingsProgram, &tones->BoxesProgram })
        program->Set(world.NewProgram("float4 ShowSat;\n").Get());
    world.Activate(tones);
    world.Camera->GetHmsCamera().Exposure.IsAutomatic = false;
    const auto draw = [&](CSceneFxToneMapping::EOperator value, bool showHistograms = false) {
        // A change of operator brings other shaders, which need names before the frame is drawn.
        tones->SetOperator(value, showHistograms);
        world.NameParts(*tones);
        return world.Draw();
    };
    const std::string equalized = draw(tones->Histogram);
    // Nine passes, because each doubles the number of bins that a sum covers, and 2 to the power
    // of 9 is 512.
    EXPECT_EQ(CountOf(equalized, "HistogramSat>TM_HistogramSatDst"), 9u) << "512 bins";
    EXPECT_TRUE(equalized.ends_with("TM_HistogramSat>Screen"));
    ExpectProgramsCompile(*tones);
    const auto& shaders = tones->GetShaders();
    // Looked up by label, as the place in the list depends on the operator.
    const auto sum = std::ranges::find(shaders, std::string_view("LumiScaledSat2X"), &CSceneFxCompo::SShader::Label);
    ASSERT_NE(sum, shaders.end());
    EXPECT_EQ(SizeAndCrcOf(sum->Shader->GetPixelProgram()->Text), std::pair(418ul, 0x3D997644u));

    // Works from the smallest picture upwards: each level is blurred and then enlarged onto the
    // next larger one, which is blurred in turn.
    EXPECT_TRUE(draw(tones->Surroundings)
                    .ends_with("Blur11>TM_LumiDown3 Up:TM_LumiDown3>TM_LumiDown2 Blur11>TM_LumiDown2 "
                               "Up:TM_LumiDown2>TM_LumiDown1 Blur11>TM_LumiDown1 LocalOp>Screen"));
    // The operator Boxes adds up the brightness of texels, first along the rows of the picture, then down its columns.
    // Each pass makes a sum cover 4 or 2 times as many texels as before. In a row of 640 texels, the sums cover 4, 16,
    // 64, 256, 512 and 1,024 texels; in a column of 480 texels, they stop at 512.
    const std::string boxes = draw(tones->Boxes);
    EXPECT_EQ(CountOf(boxes, "LumiScaledSat4X>"), 4u + 4u);
    EXPECT_EQ(CountOf(boxes, "LumiScaledSat2X>"), 2u + 1u);
    EXPECT_TRUE(draw(tones->DebugBrightness).ends_with("DebugLumiSat>Screen"));
    // Showing the histograms adds two passes on top of the operator's own.
    EXPECT_EQ(CountOf(draw(tones->Histogram, true), "ShowHistogram>Screen"), 2u);
}

TEST(ToneMapping, OnlyMeasuresExposureOnDevicesWithoutHdr)
{
    SEffectsScene world;
    // Set before the effect is activated, so that it never sees a device with more abilities.
    world.Viewport.Device.Caps = 0;
    CSceneFxToneMapping& tones = world.Activate<CSceneFxToneMapping>(new CSceneFxToneMapping);
    tones.SelectFilmCurve(0);
    // Curve 0 was asked for, but curve 1 stays in use on such a device.
    EXPECT_EQ(tones.GetFilmCurve(), 1u);
    const std::string drawn = world.Draw();
    // The scene goes straight to the screen, and the exposure is measured from a copy taken
    // afterwards. No pass here draws tones over the picture.
    EXPECT_TRUE(drawn.starts_with("Scene>Screen Window>TM_LdrCopyFirst GetLdrALogFromCopyFirst>TM_LdrALog_64x64"));
    EXPECT_TRUE(drawn.ends_with("GetAutoScale_Adapted_VeryFast>TM_Adapted")) << drawn;
}

TEST(BloomHdr, MembersShowTheBlurSizeOfEachLevel)
{
    CSceneFxBloomHdr bloom;
    const auto blurs = [&] {
        std::vector<u32> sizes;
        for (const char* name : { "BlurSizeDown1", "BlurSizeDown2", "BlurSizeDown3", "BlurSizeDown4", "BlurSizeDown5" })
            sizes.push_back(Member<u32>(bloom, name));
        return sizes;
    };
    // Each level blurs about 1.2 times as wide as the one before: 15, 18, 21.6 and so on, rounded.
    // After a first reduction by 4, the row starts at 8 instead.
    EXPECT_EQ(blurs(), (std::vector<u32>{ 15, 18, 22, 26, 31 }));
    bloom.SetMemberText("PreDown4x4_Else2x2", u"true");
    EXPECT_EQ(blurs(), (std::vector<u32>{ 8, 10, 12, 14, 17 }));
    // The number of levels is kept between 1 and 5.
    for (const auto& [wanted, stored] : { std::pair(u"9", 5u), std::pair(u"0", 1u) }) {
        bloom.SetMemberText("DownCount", wanted);
        EXPECT_EQ(Member<u32>(bloom, "DownCount"), stored);
    }
}

TEST(BloomHdr, DisplaySettingsChooseTheGlowQuality)
{
    SBloomScene world;
    const CMwNodRef<CSceneFxBloomHdr> bloom = world.Bloom;
    bloom->BloomIntensity = 2;
    bloom->StreaksIntensity = 0;
    // The first frame makes the effect rebuild its parts for the new quality. Only then can they
    // be named, so the text of the second frame is the one returned.
    const auto draw = [&](u32 quality) {
        world.Config.Display->FxBloomHdr = quality;
        world.Draw();
        world.NameParts(*bloom);
        return world.Draw();
    };
    const std::string medium = draw(1);
    EXPECT_EQ(bloom->GetBitmaps()[0].SizeRatio, (SHmsNat2{ 1, 4 }));
    // From 1/4, four more halvings lead to 1/64.
    EXPECT_EQ(bloom->GetBitmaps()[4].SizeRatio, (SHmsNat2{ 1, 64 }));
    // With StreaksIntensity 0, no streak passes appear. The glow is reduced four times, then
    // blurred and enlarged from the smallest level up.
    EXPECT_TRUE(medium.starts_with(
        "Scene>Bloom_Copy Down4:Bloom_Copy>Bloom_Down1 Down2:Bloom_Down1>Bloom_Down2 "
        "Down2:Bloom_Down2>Bloom_Down3 Down2:Bloom_Down3>Bloom_Down4 Blur14>Bloom_Down4 Up:Bloom_Down4>Bloom_Down3 "
        "Blur12>Bloom_Down3 Up:Bloom_Down3>Bloom_Down2 Blur10>Bloom_Down2 Up:Bloom_Down2>Bloom_Down1 "
        "Blur8>Bloom_Down1 Clear>StWork_Acc Combine>Bloom_Copy "))
        << medium;
    const auto combine = [&] { return ConstantOf(*bloom->GetShaders()[0].Shader, "OutToInLog2_MinIntens").at(0); };
    EXPECT_NEAR(combine().x, -std::log2(0.4f), 1e-5);

    bloom->StreaksIntensity = 0.1f;
    const std::string high = draw(2);
    // The high quality begins at half of the screen's size instead of a quarter.
    EXPECT_EQ(bloom->GetBitmaps()[0].SizeRatio, (SHmsNat2{ 1, 2 }));
    EXPECT_EQ(CountOf(high, "StreakBlur>") + CountOf(high, "StreakAdd>"), 6u * 3) << high;
    ExpectProgramsCompile(*bloom);
    EXPECT_EQ(SizeAndCrcOf(bloom->GetShaders()[0].Shader->GetPixelProgram()->Text), std::pair(850ul, 0xE4137FBDu));

    // Read before the bloom is faded out. Without a Combine pass, nothing sets the constant again,
    // so it has to stay equal.
    const GmVec4 before = combine();
    bloom->BloomIntensity = 0;
    EXPECT_EQ(CountOf(draw(2), "Combine"), 0u) << "faded out";
    EXPECT_EQ(combine(), before);
}

TEST(BloomHdr, DistorEnableAddsTheDistortionPass)
{
    SBloomScene world;
    const CMwNodRef<CSceneFxBloomHdr> bloom = world.Bloom;
    const CMwNodRef<CPlugShaderApply> shader = world.GiveFile<CPlugShaderApply>(new CPlugShaderApply);
    world.Viewport.Names[shader.Get()] = "Waver";
    shader->SetPassPixelShader(0, world.NewProgram("float4 InputScale_AnimIn01_ScaleGB;\n").Get());
    SetNod(*bloom, "ShaderDistorImageSpace", shader.Get());
    // The pass needs both the shader and this switch.
    bloom->SetMemberText("DistorEnable", u"true");
    // A period of 0 has to give the animation value 0, not the result of a division by zero.
    bloom->SetMemberText("DistorPeriodTime", u"0");
    world.Draw();
    world.NameParts(*bloom);
    // The distorted picture changes places with Bloom_Copy before Combine runs, so the glow is
    // added after the distortion.
    EXPECT_NE(world.Draw().find("Waver>Distor2d Swap:Distor2d,Bloom_Copy Combine>Bloom_Copy"), std::string::npos);
    EXPECT_EQ(ConstantOf(*shader, "InputScale_AnimIn01_ScaleGB").at(0).y, 0);
}

TEST(Flares, SearchRowsAndThenBlocksForBrightPoints)
{
    SEffectsScene world;
    CSceneFxFlares& flares = world.Activate<CSceneFxFlares>(new CSceneFxFlares);
    // The scene reaches the screen directly, without a bitmap in between. The last entry is the
    // extra call for flares.
    EXPECT_EQ(world.Draw(), "Scene>Screen OfRow>FxFlares FlarePixel OfBlock>FxFlares FlareFlare Trees>Screen");
    // The sizes follow from blocks of 8 x 8: one pass shortens the rows, the other the columns.
    // They do not depend on the screen.
    const SHmsNat2 sizes[] = { { 256, 256 }, { 32, 256 }, { 32, 32 } };
    for (u32 i = 0; i < 3; ++i) {
        const SPlugImgLayout& layout = flares.GetBitmaps()[i].Bitmap->Image->Layout();
        EXPECT_EQ((SHmsNat2{ layout.Width, layout.Height }), sizes[i]);
    }
    ExpectProgramsCompile(flares);
}

TEST(HdrEffects, SavedMembersOfBloomHdrSurviveAFile)
{
    // Members are listed by name, so a newly saved one is covered only once it is added here.
    ExpectMembersSurviveFile(CSceneFxBloomHdr::ClassInfo,
                             { "Intensity", "BloomIntensUseCurve", "MinIntensInBloomSrc", "PreDown4x4_Else2x2",
                               "UpScaleAlpha", "BlurTexAddress", "UseFakedFlares", "LensDirtIntens", "StreaksIntensity",
                               "StreaksAttenuation", "StreaksSrcMin", "StreaksRotationCount", "StreaksRotation",
                               "StreaksPassCount", "DistorEnable", "DistorPeriodTime", "DistorRedSelectRatio",
                               "DistorUseDepth" });
}
