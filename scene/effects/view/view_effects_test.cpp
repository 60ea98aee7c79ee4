/*
 * Checks the view effects: supersampling, stereoscopy, head tracking and distortion. Many tests
 * put an effect into an SEffectsScene and compare the text that Draw returns, which names the
 * drawing steps in their order. Cameras and lights are often changed only while a picture is
 * drawn, so OnDraw callbacks look at them in the middle, and checks after Draw make sure that they
 * are restored. Other tests call the grid, filter and frustum code directly, without a scene.
 */
#include "hms/zone.h"
#include "scene/effects/view/distor2d.h"
#include "scene/effects/view/head_track.h"
#include "scene/effects/view/soft_lights.h"
#include "scene/effects/view/super_sample.h"
#include "tests/effects_scene.h"
#include "tests/fixtures.h"

#include <atomic>
#include <fcntl.h>
#include <gtest/gtest.h>
#include <numeric>
#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>
#include <zlib.h>

namespace {

// Lists the cells in drawing order, x before y. With a side above 10, coordinates of two digits
// would make the text ambiguous.
std::string CellsOf(SHmsNat2 size)
{
    std::string text;
    for (const SHmsNat2 cell : SFxSampleGrid(size).Cells) text += Format("%u%u ", cell.x, cell.y);
    return text;
}

} // namespace

TEST(SuperSample, KeepsItsStoredLayout)
{
    CSceneFxSuperSample effect;
    const std::vector<u8> file = Save(effect);
    EXPECT_EQ(file.size(), 52u);
    // The checksum also covers the stored values, so a changed default fails here even if the size
    // stays at 52 bytes.
    EXPECT_EQ(crc32(0, file.data(), u32(file.size())), 0x09FAA2DBu);
}

TEST(SuperSample, SquareGridsSpreadSuccessiveSamples)
{
    // The corners come first, then the middles of the edges, then the centre, so even the first
    // few samples cover the whole pixel. The 3 by 2 grid below simply goes row by row.
    EXPECT_EQ(CellsOf({ 3, 3 }), "00 20 02 22 10 12 01 21 11 ");
    EXPECT_EQ(CellsOf({ 3, 2 }), "00 10 20 01 11 21 ");
    // A side of 0 counts as 1, so there is at least one sample. A huge side is cut to 64, which
    // also keeps the product from overflowing.
    EXPECT_EQ(CellsOf({ 0, 1 }), "00 ");
    EXPECT_EQ(SFxSampleGrid({ 4000000000, 7 }).GetCount(), 64u * 7);
}

// The sum runs over every cell and its 3x3 pixels, for example 9 * 9 = 81 weights for a 3 by 3
// grid. If it were not 1, the choice of a filter would change the brightness of the picture.
TEST(SuperSample, WeightsOfAllSamplesAddUpToOne)
{
    for (const SHmsNat2 size : { SHmsNat2{ 1, 1 }, { 3, 3 }, { 4, 2 } }) {
        const SFxSampleGrid grid(size);
        for (u32 kind = 0; kind < 10; ++kind) {
            const SFxSampleFilter filter(grid, EGxFilter(kind), {});
            float sum = 0;
            for (const SHmsNat2 cell : grid.Cells)
                for (const float weight : filter.GetWeightsOf3x3Pixels(cell)) sum += weight;
            EXPECT_NEAR(sum, 1, 1e-4) << kind << " of " << size.x;
        }
    }
}

TEST(SuperSample, SoftLightFactorStaysBetweenOneAndEight)
{
    for (const SHmsNat2 grid : { SHmsNat2{ 2, 2 }, { 5, 5 } }) {
        for (u32 size = 1; size <= 360; ++size) {
            const SFxSoftLight light(float(size), grid);
            EXPECT_GE(light.Factor, 1);
            EXPECT_LE(light.Factor, 8);
        }
    }
    // The range alone would also accept a constant. These two values pin the curve down and show
    // that the factor does not simply grow with the angular size.
    EXPECT_NEAR(SFxSoftLight(133, { 5, 5 }).Factor, 4.8, 0.05);
    EXPECT_NEAR(SFxSoftLight(360, { 5, 5 }).Factor, 3.4, 0.05);
}

TEST(SuperSample, DrawsAllSamplesAndRestoresCameraAndLights)
{
    SEffectsScene world;
    CHmsZone& zone = *world.Scene->GetDefaultZone();
    CHmsLight sun;
    const CMwNodRef<GxLightDirectional> light = new GxLightDirectional;
    light->EmittAngularSize = 90;
    light->Intensity = 0.75f;
    sun.SetMainGxLight(light.Get());
    zone.AddCorpusLight(sun, {});
    const CMwNodRef<CPlugShaderApply> leaves = new CPlugShaderApply;
    leaves->SetAlphaTest(CPlugShaderApply::Greater, 128);
    world.Viewport.UsedShaders = { leaves.Get() };
    world.Viewport.Names[leaves.Get()] = "Leaves";

    CSceneFxSuperSample& effect = world.Activate<CSceneFxSuperSample>(new CSceneFxSuperSample);
    // The default grid has three samples along each side, so textures are read about 1.58 mip
    // levels sharper.
    EXPECT_FLOAT_EQ(world.Viewport.LodBias, -std::log2(3.f));
    SSceneFxSuperSampleSettings settings{ .Grid = { 2, 1 }, .SoftLights = true, .FilterOff = true };
    effect.SetSettings(settings);
    const CHmsCamera& camera = world.Camera->GetHmsCamera();
    const GmFrustum projection = camera.Projection;
    // A 2 by 1 grid gives two samples. Only the first one clears the sum. The second lowers the
    // alpha reference of the leaves from 128 to 127, and the end of the drawing puts 128 back.
    EXPECT_EQ(world.Draw(), "LightsMoved Scene>Color1 Clear>FxSS Accum0 Add>FxSS Accum0 "
                            "LightsMoved Alpha127:Leaves Scene>Color1 Add>FxSS Accum0 "
                            "Resolve>Screen Alpha128:Leaves");
    ExpectProgramsCompile(effect);

    settings.Lens = settings.SphereLight = true;
    settings.LensGrid = { 16, 16 }; // 256 samples: more than kMaxLensOffsets, and too many for a sum in 16-bit floats
    world.Camera->GetHmsCamera().DofLensSize = 0.5f;
    effect.SetSettings(settings);
    world.NameParts(effect);
    size_t mostSuns = 0;
    // The extra light exists only during the drawing, so it has to be counted from inside the
    // callback.
    world.Target().OnDraw = [&](CPlugBitmap*, CPlugShader*) {
        mostSuns = std::max(mostSuns, zone.CorpusLights[GxLight::Directional].size());
    };
    world.Draw();
    EXPECT_EQ(mostSuns, 2u) << "one shines from all around";
    EXPECT_EQ(effect.GetBitmaps()[1].Bitmap->WantedColorDepth, CPlugBitmap::kColor32b);
    // These comparisons are exact. Undoing a change by arithmetic instead of putting back the
    // saved value could leave a rounding error that builds up from frame to frame.
    EXPECT_EQ(light->Intensity, 0.75f);
    EXPECT_EQ(sun.GetTargetLocation(), GmIso4());
    EXPECT_EQ(zone.CorpusLights[GxLight::Directional].size(), 1u);
    EXPECT_EQ(camera.Projection, projection);
    EXPECT_EQ(camera.Location, GmIso4());
    EXPECT_FALSE(camera.SubSampleEnable);
}

TEST(SuperSample, ProgressiveModeAddsSamplesWithoutBlending)
{
    SEffectsScene world;
    // Without any capabilities the device cannot blend, so the sum has to be added up in the pixel
    // program.
    world.Viewport.Device.Caps = 0;
    CSceneFxSuperSample& effect = world.Activate<CSceneFxSuperSample>(new CSceneFxSuperSample);
    effect.SetSettings({ .Grid = { 2, 1 }, .Progressive = true });
    // One frame draws one of the two samples. The sum is still incomplete, so nothing is resolved
    // to the screen yet.
    EXPECT_EQ(world.Draw(), "Scene>Color0 First>FxSS Accum0");
    EXPECT_TRUE(world.Target().LacksSamples);
    // The second sample reads the old sum from Accum0 and writes the new one to Accum2. The swap
    // then makes the new sum Accum0 again, ready for the resolve.
    EXPECT_EQ(world.Draw(), "Scene>Color0 Next>FxSS Accum2 Swap:FxSS Accum0,FxSS Accum2 Resolve>Screen");
    EXPECT_FALSE(world.Target().LacksSamples);
    ExpectProgramsCompile(effect);
}

TEST(Stereoscopy, OutputSetsTheViewAndWindowOfEachEye)
{
    SEffectsScene world;
    CSceneFxStereoscopy& effect = world.Activate<CSceneFxStereoscopy>(new CSceneFxStereoscopy);
    world.Viewport.Stereo.EyeSeparation = 0.05f;
    CHmsCamera& camera = world.Camera->GetHmsCamera();
    camera.StereoScreenDist = 10;
    camera.Projection.SetPerspectiveRect({ -1, -1, 1, 1 }, 0.5f, 100);

    struct SEye {
        float XMin, Aside;
        GmRect Window;
    };
    std::vector<SEye> eyes;
    world.Draw();
    world.Target().StereoPassCount = 2;
    // Draws with a shader are passes over the whole picture. Only those without one draw the scene
    // for an eye.
    world.Target().OnDraw = [&](CPlugBitmap*, CPlugShader* shader) {
        if (!shader) eyes.push_back({ camera.Projection.XMin, camera.Location.Transl.x, camera.DrawRect });
    };
    // XMins and Centers follow the drawing order. "Right Left" swaps the views but not the
    // windows, a single eye is drawn once in a centred window, and "DbgBlend" draws both eyes over
    // each other.
    const struct {
        const char16_t* Output;
        std::vector<float> XMins, Centers;
    } cases[] = {
        { u"Left Right", { -1.05f, -0.95f }, { 0.5f, -0.5f } },
        { u"Right Left", { -0.95f, -1.05f }, { 0.5f, -0.5f } },
        { u"Left", { -1.05f }, { 0 } },
        { u"Right", { -0.95f }, { 0 } },
        { u"DbgBlend", { -1.05f, -0.95f }, { 0, 0 } },
    };
    for (const auto& [output, xMins, centers] : cases) {
        SCOPED_TRACE(testing::Message() << ToUtf8(output));
        eyes.clear();
        effect.SetMemberText("Output", output);
        world.Draw();
        // Stops the test on a wrong count, because the loop below would read past the end of the
        // expected values.
        ASSERT_EQ(eyes.size(), xMins.size());
        for (size_t i = 0; i < eyes.size(); ++i) {
            EXPECT_FLOAT_EQ(eyes[i].XMin, xMins[i]);
            // An eye moved aside by 0.5 has its frustum shifted the other way by 0.5 / 10 = 0.05,
            // so both views coincide at StereoScreenDist.
            EXPECT_NEAR(eyes[i].Aside, eyes[i].XMin < -1 ? 0.5f : -0.5f, 1e-5);
            EXPECT_EQ(eyes[i].Window.GetCenter().x, centers[i]);
        }
        EXPECT_EQ(camera.DrawRect, GmRect({ -1, -1, 1, 1 }));
    }
    world.Viewport.Device.EffectLevel = 512;
    // At this effect level the requested output falls back to RedCyan, and the scene goes straight
    // to the screen.
    effect.SetMemberText("Output", u"Line Even Odd");
    EXPECT_EQ(world.Draw(), "Scene>Screen") << "without a program for the colours";
    EXPECT_EQ(Member<u32>(effect, "Output"), u32(CSceneFxStereoscopy::RedCyan));
    ExpectProgramsCompile(effect);

    // Outside a scene, the separation reads as 0 and setting the output has no effect.
    CSceneFxStereoscopy alone;
    EXPECT_EQ(Member<float>(alone, "EyeSeparation"), 0);
    alone.SetMemberText("Output", u"Left Right");
    EXPECT_EQ(Member<u32>(alone, "Output"), 0u);
}

TEST(HeadTrack, EyeFrustumFitsTheEdgesOfTheScreen)
{
    const GmRect window = GetFxWindowOnScreen({ .IsFullScreen = true }, SFxHead().ScreenSize);
    // The default head looks at the middle of the screen, so opposite edges mirror each other.
    // Their ratio is 0.09375 / 0.075 = 1.25.
    const SFxEyeCamera eye = GetHeadTrackedEye({}, {}, window);
    EXPECT_FLOAT_EQ(eye.Frustum.XMin, -0.09375f);
    EXPECT_FLOAT_EQ(eye.Frustum.YMin, -0.075f);
    EXPECT_FLOAT_EQ(eye.Frustum.XMax, 0.09375f);
    EXPECT_FLOAT_EQ(eye.Frustum.YMax, 0.075f);
    EXPECT_EQ(eye.Location.Transl, (GmVec3{ 0, 0, -10 }));
}

TEST(HeadTrack, ReadsTheHeadPositionFromSharedMemory)
{
    // The block takes 12 + 28 = 40 bytes. Words[0] marks a new sample and Words[1] receives the
    // number passed to Take. The values start with the position and the screen size, and the last
    // one is the world scale.
    struct SBlock {
        u32 Words[3];
        float Values[7];
    };
    // The process id keeps test runs at the same time from sharing a block.
    const std::string name = Format("/head_track_test_%d", getpid());
    const int file = shm_open(name.c_str(), O_CREAT | O_RDWR, 0600);
    ASSERT_GE(file, 0);
    CHeadTrackInput input;
    EXPECT_FALSE(input.Open("/head_track_of_nobody"));
    ASSERT_EQ(ftruncate(file, 8), 0);
    EXPECT_FALSE(input.Open(name.c_str())) << "too short to be read";
    ASSERT_EQ(ftruncate(file, sizeof(SBlock)), 0);
    ASSERT_TRUE(input.Open(name.c_str()));
    auto* const block =
        static_cast<SBlock*>(mmap(nullptr, sizeof(SBlock), PROT_READ | PROT_WRITE, MAP_SHARED, file, 0));
    const auto write = [&](u32 mark, const SBlock& sample) {
        // A real second process writes through the inherited shared mapping. The mark is stored
        // after the values, so a reader that sees the mark also sees the whole sample. _exit skips
        // the exit handlers and buffers copied from the test, and waitpid ensures that the sample
        // is there before Take looks for it.
        const pid_t writer = fork();
        if (writer == 0) {
            std::ranges::copy(sample.Values, block->Values);
            std::atomic_ref(block->Words[0]).store(mark);
            _exit(0);
        }
        waitpid(writer, nullptr, 0);
    };

    SFxHead head;
    write(2, { {}, { 1, 2, -3, 4, 5, 6, 7 } });
    EXPECT_FALSE(input.Take(&head, 9)) << "not a sample";
    write(1, { {}, { 1, 2, -3, 4, 5, 6, 7 } });
    EXPECT_TRUE(input.Take(&head, 9));
    // Taking a sample clears the mark, which tells the writer that the block is free again.
    EXPECT_EQ(block->Words[0], 0u);
    EXPECT_EQ(block->Words[1], 9u);
    EXPECT_EQ(head.Pos, (GmVec3{ 1, 2, -3 }));
    EXPECT_EQ(head.ScreenSize, (GmVec2{ 4, 5 }));
    EXPECT_EQ(head.WorldScale, 7);
    // One bad value rejects the whole sample: neither the NaN nor the screen width of 0 lets the
    // valid 8 into the head position. The mark is cleared even so, otherwise the writer would wait
    // forever.
    write(1, { {}, { 8, NAN, -3, 4, 5, 6, 7 } });
    input.Take(&head, 0);
    write(1, { {}, { 8, 8, -3, 0, 5, 6, 7 } });
    input.Take(&head, 0);
    EXPECT_EQ(head.Pos, (GmVec3{ 1, 2, -3 }));
    EXPECT_EQ(block->Words[0], 0u);

    munmap(block, sizeof(SBlock));
    close(file);
    shm_unlink(name.c_str());
}

TEST(HeadTrack, MovesTheCameraByTheTrackedPosition)
{
    SEffectsScene world;
    world.Viewport.Device.HeadTrack = { 0.5f, 0.25f };
    const CMwNodRef<CSceneFxHeadTrack> effect = new CSceneFxHeadTrack;
    world.SetChain({ effect.Get() })[0]->SetIsActive(true);
    world.Draw();
    const CHmsCamera& camera = world.Camera->GetHmsCamera();
    float aside = 0;
    // The camera is moved only during the drawing and is back at its place afterwards, so its
    // offset is recorded here.
    world.Target().OnDraw = [&](CPlugBitmap*, CPlugShader*) { aside = camera.Location.Transl.x; };
    effect->HeadTrackMode = CSceneFxHeadTrack::OtherProgram;
    EXPECT_EQ(world.Draw(), "Scene>Screen");
    EXPECT_EQ(aside, 0) << "nobody writes";
    effect->HeadTrackMode = CSceneFxHeadTrack::Position;
    EXPECT_EQ(world.Draw(), "Scene>Screen");
    EXPECT_EQ(aside, 2.5f);
    EXPECT_EQ(camera.Location, GmIso4());
}

TEST(Distor2d, DistortsThePictureByItsBitmap)
{
    SEffectsScene world;
    const CMwNodRef<CSceneFxDistor2d> effect = new CSceneFxDistor2d;
    SetNod(*effect, "BitmapDistor", world.GiveFile<CPlugBitmap>(new CPlugBitmap).Get());
    world.Activate(effect);
    // The scene first goes to a bitmap of its own, because the distortion has to read the finished
    // picture while it writes to the screen.
    EXPECT_EQ(world.Draw(), "Scene>SFxDistor2d Distort>Screen");
    ExpectProgramsCompile(*effect);
    SetNod(*effect, "BitmapDistor", nullptr);
    EXPECT_EQ(world.Draw(), "Scene>Screen") << "without anything to bend it by";
}
