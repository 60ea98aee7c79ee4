/*
 * Drives whole light map computations on an engine that records its requests, and checks the
 * recorded notes, the output and the resulting images. The fixture places one item in a zone; a
 * test adds lights, bitmaps or engine errors, starts the routine and resumes it until it ends or
 * is dropped. The steps communicate through shared state: the map, the zone, the notes of the
 * engine and the `Wanted` quality. Notes pile up over several computations, so tests that compare
 * exact counts clear them between runs.
 */
#include "hms/lightmap/compute/computation.h"

#include "core/commands/cmd_buffer_core.h"
#include "gx/light_spot.h"
#include "hms/lightmap/alloc.h"
#include "hms/lightmap/alloc_t3.h"
#include "hms/lightmap/image_math.h"
#include "hms/lightmap/mood.h"
#include "hms/lightmap/probe_partition.h"
#include "hms/view/viewport.h"
#include "plug/file/bitmap_array.h"
#include "plug/geometry/points_in_sphere_opt.h"
#include "tests/installation.h"
#include "tests/light_map_in_zone.h"
#include "tests/nearly.h"
#include "tests/recording_light_map_renderer.h"

#include <cstring>

namespace {

using enum EHmsLightMapQuality;
using EError = CHmsLightMapRenderer::EError;

// The set-up adds no lights and no bitmaps for bounces, so the counts in a test follow from what
// the test itself adds.
class LightMapComputing : public LightMapInZone {
protected:
    LightMapComputing()
    {
        Map->CacheRoot = nullptr;
        Map->LightMap = new CPlugBitmap;
        Map->ShadowMap = new CPlugBitmap;
        Map->ShadowMap2 = new CPlugBitmap;
        Map->IsRenderReady = true;
        Map->Param.Mood = new CHmsLightMapMood;
        Map->PointsInSphere = new CPlugPointsInSphereOpt;
        // The six directions of the axes make the counts below easy to derive: a bounce peels the
        // scenery once along each of them. The set { 6, 0 } means six points from index 0 on.
        Map->PointsInSphere->Points = {
            { 1, 0, 0 }, { 0, 1, 0 }, { 0, 0, 1 }, { -1, 0, 0 }, { 0, -1, 0 }, { 0, 0, -1 }
        };
        Map->PointsInSphere->Sets = { { 6, 0 } };
        SPlugPreLight light;
        light.FirstUvRect = light.SecondUvRect = { { 0, 0 }, { 1, 1 } };
        NewSolid(light);
        PlaceAll();
    }
    // Returns the description, so that a test can still change its values after the light was
    // placed. The reference does not keep the description alive: do not use it after `Lights` has
    // been cleared.
    template <class T> T& AddLight(const GmIso4& location)
    {
        T* const description = new T;
        CHmsLight& light = *Lights.emplace_back(new CHmsLight);
        light.SetMainGxLight(description);
        light.SetUpdateType(CHmsLight::Static);
        light.PlaceInZone(&Zone, location);
        return *description;
    }
    GxLightDirectional& AddSun(float degrees = 0.53f)
    {
        auto& sun = AddLight<GxLightDirectional>({});
        sun.EmittAngularSize = degrees;
        return sun;
    }
    // Call this before starting a computation whose bounces or peeled layers are to be counted.
    void EnableBounces()
    {
        Map->PassBitmaps.BounceSource = new CPlugBitmap;
        Map->PassBitmaps.PeeledLighting = new CPlugBitmap;
        Map->ColorPeeled = new CPlugBitmap;
        Map->Param.PeelPrePassFlag = false;
    }
    // The routine looks at `Wanted` again while it runs, and writes its progress to `Out`. Both
    // are members for this reason: they outlive the routine, and a test can change the wanted
    // quality between two calls of Resume().
    CMwRoutine Start(EHmsLightMapQuality quality)
    {
        Wanted = quality;
        return Map->ComputeLighting_CancelByDisablingShadows(Out, nullptr, true, Wanted, false);
    }
    // Returns how often the routine waited before it ended: if Resume() returns true, true and
    // false, the result is 2. The limit of 1000 keeps a routine that waits forever from hanging
    // the test; it is then destroyed unfinished.
    u32 Compute(EHmsLightMapQuality quality)
    {
        CMwRoutine routine = Start(quality);
        u32 waits = 0;
        while (routine.Resume() && waits < 1000) ++waits;
        return waits;
    }
    // Returns the sum of the weights of all drawings that the engine noted as `what`.
    float SumWeights(std::string_view what) const
    {
        // The sum is kept in a double, because hundreds of small weights are added and the result
        // is compared with a tolerance of 1e-5.
        double sum = 0;
        for (const auto& note : Engine->Notes)
            if (note.What == what) sum += note.Draw.Weight;
        return float(sum);
    }

    // It is optional so that a test can destroy the engine early and see what the map does without
    // one.
    std::optional<CRecordingLightMapRenderer> Engine{ std::in_place };
    // These references go before the inherited zone is destroyed, since members of a derived class
    // are destroyed before its base.
    std::vector<CMwNodRef<CHmsLight>> Lights;
    CHmsLightMap::SComputeOut Out;
    EHmsLightMapQuality Wanted = Default;
};

} // namespace

TEST_F(LightMapComputing, ComputesNothingWithoutARenderer)
{
    Renderer.reset();
    Engine.reset();
    const u64 stamp = Map->SceneryStamp;
    // High first falls back to VeryFast and then gives up, while VeryFast gives up directly. The
    // error text tells the two paths apart.
    for (const auto& [quality, text] :
         { std::pair(High, u"Video caps too low => VeryFast => Exit"), { VeryFast, u"Video caps too low => Exit" } }) {
        EXPECT_FALSE(Map->ComputeLightingFromCache(true, quality, true, true));
        EXPECT_FALSE(Start(quality).Resume());
        EXPECT_EQ(Out.ErrorText, text);
        EXPECT_EQ(Out.Progress, 0);
    }
    // A computation that is refused must leave the map as it was: the quality, the stamp and the
    // change state are the old ones, and no layout was allocated.
    EXPECT_EQ(std::tuple(Map->Quality, Map->SceneryStamp, Map->LightingChanged, Map->Param.AllocT3 == nullptr),
              std::tuple(Default, stamp, CHmsLightMap::ELightingChanged::NotYet, true));
}

TEST_F(LightMapComputing, ASunIsDrawnFromAllPointsOfItsDisc)
{
    GxLightDirectional& sun = AddSun();
    Compute(Default);
    EXPECT_EQ(Engine->Count("shadow"), 77u);
    // Each of the 77 shadows is followed by one drawing for each sample of a texel: 77 * 9 = 693.
    // With Fast, further below, there are four samples: 8 * 4 = 32.
    EXPECT_EQ(Engine->Count("sun"), 693u);
    // The weights add up to 1, so the brightness of the sun does not depend on the number of
    // samples.
    EXPECT_NEAR(SumWeights("sun"), 1, 1e-5f);
    // The first drawing must replace what the target holds, and the later ones must add to it.
    // std::exchange() yields true for the first sun note and false afterwards.
    for (bool isFirst = true; const auto& note : Engine->Notes)
        if (note.What == "sun") EXPECT_EQ(note.Draw.Replaces, std::exchange(isFirst, false));
    EXPECT_EQ(Out.Progress, 1);
    EXPECT_EQ(Out.ErrorText, u"");

    // Eight of the directions that are set here lie within the disc of a sun whose EmittAngularSize is 60.
    auto& points = *Map->PointsInSphere;
    // The first set has 8 directions towards +z and 24 towards -z. The second set starts at index
    // 32 and has none within the disc, so the 8 expected shadows can only come from the first.
    points.Points.assign(32 + 200, { 0, 0, -1 });
    std::fill_n(points.Points.begin(), 8, GmVec3{ 0, 0, 1 });
    points.Sets = { { 32, 0 }, { 200, 32 } };
    sun.EmittAngularSize = 60;
    Engine->Notes.clear();
    Compute(Fast);
    EXPECT_EQ(Engine->Count("shadow"), 8u);
    EXPECT_EQ(Engine->Count("sun"), 32u);
}

TEST_F(LightMapComputing, DrawsTheKindsOfLightInAFixedOrder)
{
    EnableBounces();
    AddLight<GxLightSpot>(PlaceAt({ 20, 0, -3 }));
    AddLight<GxLightBall>(PlaceAt({ 20, 2, 0 }));
    Compute(Fast);
    const std::string withoutSun = Engine->GetOrder();
    // Even without a sun, the first drawing is noted as "sun", because RenderCoverage draws with the pass of the sun.
    EXPECT_TRUE(withoutSun.starts_with("sun shadow spot shadow ball image")) << withoutSun;
    EXPECT_TRUE(withoutSun.ends_with("write gutter read compress")) << withoutSun;
    Engine->Notes.clear();
    AddSun();
    Compute(Fast);
    const std::string order = Engine->GetOrder();
    size_t last = 0;
    for (const char* step : { "shadow sun ", "spot", "ball", "layer", "indirect", "gutter read compress" }) {
        // Each search starts where the previous step was found. Other requests may lie in between,
        // but a step that comes too early is not found, and the test fails.
        const size_t found = order.find(step, last);
        ASSERT_NE(found, order.npos) << step << " in " << order;
        last = found;
    }
}

TEST_F(LightMapComputing, ALampThatReachesNothingDrawsNothing)
{
    NewSolid(Items[0]->GetSolid()->PreLight);
    Zone.AddItem(*Items[1], PlaceAt({ -50, 0, 0 }));
    // The lamp reaches from x = -20 to x = -10. This range lies inside a box around both items, so
    // a test against that common box would not be enough to skip the lamp.
    AddLight<GxLightBall>(PlaceAt({ -15, 0, 0 })).SetRadius(5); // a lamp between the two items, too weak to reach them
    Compute(VeryFast);
    EXPECT_EQ(Engine->Count("ball"), 0u);
    EXPECT_EQ(Engine->Count("shadow"), 0u);
    // The unlit items still count as receivers: both blocks take part when the gutters are filled.
    for (const auto& note : Engine->Notes)
        if (note.What == "gutter") EXPECT_EQ(note.Blocks.size(), 2u);
}

TEST_F(LightMapComputing, ShadowSamplesOfALampLieAroundItsPosition)
{
    auto& tube = AddLight<GxLightBall>(PlaceAt({ 20, 2, 0 }));
    // The two lamps show different cases: a thin tube gets a single shadow from its centre,
    // whereas the spot with its radius of 0.5 is sampled from 25 positions.
    tube.EmittingRadius = 0.005f;
    tube.EmittingCylinderLenZ = 2;
    auto& spot = AddLight<GxLightSpot>(PlaceAt({ 20, 0, -3 }));
    spot.EmittingRadius = 0.5f;
    Compute(Default);
    GmVec3 spots, tubes;
    u32 spotCount = 0, tubeCount = 0;
    for (const auto& note : Engine->Notes) {
        if (note.What != "shadow") continue;
        // Both lamps are noted as "shadow", so the address of the light description has to tell
        // them apart.
        const bool isTube = note.Shadow.Light == &tube;
        (isTube ? tubes : spots) += note.Shadow.Location.Transl;
        ++(isTube ? tubeCount : spotCount);
    }
    EXPECT_EQ(std::pair(tubeCount, spotCount), std::pair(1u, 25u));
    EXPECT_NEARLY(tubes, (GmVec3{ 20, 2, 0 }));
    // The mean of the 25 positions must be the position of the lamp itself. Otherwise the soft
    // shadow would be shifted to one side.
    EXPECT_LT(Distance(spots / 25, GmVec3{ 20, 0, -3 }), 1e-4f);
    EXPECT_NEAR(SumWeights("spot"), 1, 1e-5f);
    for (const auto& note : Engine->Notes)
        if (note.What == "spot") EXPECT_GT(note.Blocks.at(0).Location.Transl.z + 3, 0);
}

TEST_F(LightMapComputing, QualityDecidesTheNumberOfBounces)
{
    EnableBounces();
    std::set<CFastStringInt> steps;
    // The step text is overwritten as the work goes on, so it is collected at every request. The
    // set keeps each text once, and its size is then the number of bounces.
    Engine->OnRequest = [&](const std::string&) {
        if (Out.StepText.starts_with(u"Lighting")) steps.insert(Out.StepText);
    };
    Compute(Ultra);
    EXPECT_EQ(steps.size(), 6u);
    EXPECT_TRUE(steps.contains(u"Lighting bounce 1/6") && steps.contains(u"Lighting bounce 6/6"));
    EXPECT_EQ(Engine->Count("layer"), 6u * 6 * 3); // three layers for each of six directions, in each of six bounces
    // The layers of a direction are followed by one drawing of indirect light, which makes 6
    // bounces * 6 directions = 36.
    EXPECT_EQ(Engine->Count("indirect"), 6u * 6);

    Engine->Notes.clear();
    // As the engine now reports many visible texels, peeling goes on to 20 layers for a direction
    // instead of ending after three. Fast has a single bounce, hence 6 * 20 = 120 layers.
    Engine->VisibleTexels = 1 << 20;
    Compute(Fast);
    EXPECT_EQ(Engine->Count("layer"), 6u * 20);
    Engine->Notes.clear();
    Compute(VeryFast);
    // VeryFast has no bounces, even though the bitmaps for them exist.
    EXPECT_EQ(Engine->Count("layer"), 0u);
}

// The computation ends with each of 32 combinations of parameters, in a scene with sprites, probes, a sky and lamps.
TEST_F(LightMapComputing, FinishesWithManyCombinationsOfParameters)
{
    EnableBounces();
    AddSun();
    AddLight<GxLightAmbient>({});
    AddLight<GxLightSpot>(PlaceAt({ 20, 0, -3 }));
    AddLight<GxLightBall>(PlaceAt({ 20, 2, 0 }));
    Map->DirTargets = new CPlugBitmapArray;
    Map->DirTargets->Bitmaps = { new CPlugBitmap, new CPlugBitmap, new CPlugBitmap };
    auto& bitmaps = Map->PassBitmaps;
    bitmaps.Sprite = new CPlugBitmap;
    bitmaps.SpritePeel = new CPlugBitmap;
    bitmaps.SpritePositions = new CPlugBitmap;
    bitmaps.SpriteExtents = new CPlugBitmap;
    Items[0]->GetSolid()->PreLight->SpriteBlockWidth = Items[0]->GetSolid()->PreLight->SpriteBlockHeight = 2;
    // The item is taken out and placed again, so that the zone meets it with its new sprite size.
    Zone.RemoveItem(*Items[0]);
    PlaceAll();
    Zone.GetLightProbePartition().Probes.resize(3);
    // Each bit of `kind` switches one setting, except that bit 2 switches two. For example, 21 =
    // 16 + 4 + 1 sets IsHdr, SkipTyTz, PeelPrePassFlag and AmbDirOccAsRedGreen, and leaves the
    // others off.
    for (u32 kind = 0; kind < 32; ++kind) {
        SCOPED_TRACE(kind);
        const bool isReal = kind & 1;
        Map->Param.IsHdr = isReal;
        Map->Param.IsBump = kind & 2;
        Map->Param.SkipTyTz = kind & 4;
        Map->Param.PeelPrePassFlag = kind & 4;
        Map->Param.OnlyIndirectDir0Mode = kind & 8 ? CHmsLightMapParam::kAlways : CHmsLightMapParam::kNever;
        Map->Param.AmbDirOccAsRedGreen = kind & 16;
        Engine->Notes.clear();
        Compute(Fast);
        EXPECT_EQ(Out.ErrorText, u"");
        EXPECT_EQ(Out.Progress, 1);
        EXPECT_GT(Engine->Count("gutter"), 0u);
        EXPECT_GT(Engine->Count("harmonics"), 0u);
        // Layers are expected only if bit 0 is set and bit 4 is not, which holds for 8 of the 32
        // combinations. For 21 none are expected, because bit 4 is set.
        EXPECT_EQ(Engine->Count("layer") != 0, isReal && !(kind & 16));
        EXPECT_TRUE(Map->SampleImage({ 0.5f, 0.5f }));
    }
}

TEST_F(LightMapComputing, ShowsTheLightAfterEachBounce)
{
    EnableBounces();
    const CInstallation files;
    Map->SavesEachBounce = true;
    Compute(Fast);
    const CMwNodRef<CPlugFileImg> computed = Map->LightMap->Image;
    // Reads the image through the map on each call, because ShowBounce() may exchange the image of
    // the bitmap.
    const auto greyOfShown = [&] { return GetRealTexel(*Map->LightMap->Image, 0, 0)[0]; };
    Map->ShowBounce(0);
    const float direct = greyOfShown();
    Map->ShowBounce(1);
    EXPECT_FLOAT_EQ(greyOfShown(), 2 * direct); // here, each bounce adds the same light
    Map->ShowBounce(2);
    EXPECT_EQ(Map->LightMap->Image, computed) << "there was only one bounce";
    // Another bounce is shown first, so that the empty argument really has to bring the final
    // image back. The comparison is by pointer: the same image returns, not an equal copy.
    Map->ShowBounce(0);
    Map->ShowBounce({});
    EXPECT_EQ(Map->LightMap->Image, computed);
}

TEST_F(LightMapComputing, VideoMemoryLimitsSizeAndQuality)
{
    const struct {
        u64 MegaBytes;
        EHmsLightMapQuality Quality;
        u32 Size;
    } cases[] = { { 500, High, 2048 }, { 150, Ultra, 1024 }, { 2048, Ultra, 4096 } };
    // Ultra is wanted in each case. With 500 MB the quality gives way and the size is 2048; with
    // 150 MB the quality stays and the size drops to 1024. The shift by 20 turns megabytes into
    // bytes.
    for (const auto& [megaBytes, quality, size] : cases) {
        Renderer->Device.VideoMemory = megaBytes << 20;
        Compute(Ultra);
        EXPECT_EQ(Map->Quality, quality) << megaBytes;
        EXPECT_EQ(Map->Param.MapSize, size) << megaBytes;
    }
    using Computation = CHmsLightMapComputation;
    // The side must be cut until a tile fits both the largest texture and the memory. Here 8192 /
    // 4096 gives 2 tiles. With 1 MB the memory asks for 4, but if textures end at 512 as well,
    // 8192 / 512 = 16 is the stricter demand and wins.
    EXPECT_EQ(Computation::GetTilesPerSide({ 8192, 8192 }, { 0, 2ull << 30, 4096 }, 0), 2u);
    EXPECT_EQ(Computation::GetTilesPerSide({ 8192, 8192 }, { 0, 64ull << 30, 16384 }, 0), 1u);
    EXPECT_EQ(Computation::GetTilesPerSide({ 8192, 8192 }, { 0, 1 << 20, 16384 }, 0), 4u);
    EXPECT_EQ(Computation::GetTilesPerSide({ 8192, 8192 }, { 0, 1 << 20, 512 }, 0), 16u);
    EXPECT_EQ(Computation::GetTilesPerSide({ 8192, 8192 }, { 0, 1 << 20, 0 }, 0), 0u);
}

TEST_F(LightMapComputing, TilesMakeOneAtlas)
{
    Map->Param.IsHdr = false;
    Renderer->Device.MaxTextureSize = 512;
    Display.LightMapSizeMax = 1;
    Engine->LargestImageSide = 512;
    AddSun();
    // Every image that is read back gets its own value: 10, 20, 30 and 40 for the four tiles. The
    // value in the atlas thus shows which tile was copied there.
    Engine->MakeImage = [n = 0](const CPlugBitmap& target) mutable {
        return std::vector<u8>(target.Image->Layout().ByteCount(), u8(++n * 10));
    };
    Compute(VeryFast);
    const CPlugFileImg& atlas = *Map->LightMap->Image;
    EXPECT_EQ(atlas.Layout().Width, 1024u);
    // Tiles go row by row. Tile 2, for instance, starts at x = 2 % 2 * 512 = 0 and y = 2 / 2 * 512
    // = 512, and must hold 30.
    for (u32 tile = 0; tile < 4; ++tile)
        EXPECT_EQ(atlas.GetPixel(tile % 2 * 512, tile / 2 * 512) & 0xFF, (tile + 1) * 10);
}

TEST_F(LightMapComputing, GivesUpAfterRepeatedErrorsButWaitsForALostDevice)
{
    AddSun();
    Engine->Error = EError::OutOfMemory;
    for (const EHmsLightMapQuality quality : { High, VeryFast }) {
        // The routine waits twice for the engine to recover and then gives up, at a high quality
        // as well as at the lowest.
        EXPECT_EQ(Compute(quality), 2u);
        EXPECT_EQ(Out.ErrorText, u"Safe Mode");
        EXPECT_EQ(Engine->AreShadowsEnabled, !Out.ShadowsReduced) << "otherwise the caller switches them on";
    }
    Engine->Error = EError::None;
    // A call that fails without naming an error must count as well, or the routine would take the
    // failure for success.
    Engine->FailsWithoutErrorCode = true;
    EXPECT_EQ(Compute(High), 2u);
    EXPECT_EQ(Compute(VeryFast), 2u);
    Engine->FailsWithoutErrorCode = false;

    Engine->Error = EError::DeviceLost;
    // The engine reports a lost device but does not say that it is lost, so the number of attempts
    // is limited. With `IsLost` set, as below, the routine keeps waiting, here for 100 calls, and
    // completes once the device is back.
    EXPECT_EQ(Compute(Fast), 9u) << "it says that it can draw";
    CMwRoutine routine = Start(Fast);
    ASSERT_TRUE(routine.Resume());
    EXPECT_EQ(Out.ErrorText, u"device lost");
    Engine->IsLost = true;
    for (u32 i = 0; i < 100; ++i) ASSERT_TRUE(routine.Resume());
    Engine->Error = EError::None;
    Engine->IsLost = false;
    while (routine.Resume()) {
    }
    EXPECT_EQ(Out.ErrorText, u"");
    EXPECT_EQ(Out.Progress, 1);
    EXPECT_GT(Engine->Count("sun"), 0u);
}

// Texels that no light reaches are black: they do not keep the light of an older computation.
TEST_F(LightMapComputing, ClearsTheLightMapBeforeDrawing)
{
    EnableBounces();
    for (const EHmsLightMapQuality quality : { VeryFast, Fast }) {
        Engine->Notes.clear();
        Compute(quality);
        // Finds the first request that has the light map as its target. A clear that came after a
        // drawing would erase new light, so it is this first note that has to be the clear.
        const auto first =
            std::ranges::find(Engine->Notes, Map->LightMap.Get(), &CRecordingLightMapRenderer::SNote::Target);
        ASSERT_NE(first, Engine->Notes.end());
        EXPECT_EQ(first->What, "clear");
    }
}

TEST_F(LightMapComputing, ADarkFirstBounceLowersTheQuality)
{
    EnableBounces();
    // All images read back are now black, so the first bounce appears to bring no light. The
    // quality then drops to VeryFast, which needs no bounces, and the computation still completes.
    Engine->Byte = 0;
    Compute(Default);
    EXPECT_EQ(Map->Quality, VeryFast);
    EXPECT_EQ(Out.Progress, 1);
}

// A computation may be destroyed whenever it waits.
TEST_F(LightMapComputing, AnAbandonedComputationLeavesNothingBehind)
{
    EnableBounces();
    AddSun();
    AddLight<GxLightBall>(PlaceAt({ 20, 2, 0 }));
    GxLightAmbient& sky = AddLight<GxLightAmbient>({});
    sky.SpecularIntens = 0.75f;
    const CMwNodRef<CMwCmdBufferCore> core = CMwCmdBufferCore::CreateGlobal();
    const float depthScale = std::exchange(CHmsViewport::s_LodCoarseness, 0.5f);
    const u32 lightCount = Zone.CorpusLights.size();
    // Each request makes the time slice run out, as if the engine were very slow.
    Engine->OnRequest = [&](const std::string&) { Map->YieldOnTimeOut.Start -= std::chrono::seconds(1); };
    u32 steps = 1;
    // Each round starts anew and drops the routine after more steps: 1, 2, 3 and so on up to 8,
    // then 10, 12, 14, 16, 19, 22. Early waits are all tried, later ones are sampled to keep the
    // test short. The loop ends with the round in which the routine finishes.
    for (bool isRunning = true; isRunning; steps += 1 + steps / 8) {
        CMwRoutine routine = Start(Fast);
        for (u32 i = 0; i < steps && isRunning; ++i) {
            isRunning = routine.Resume();
            ASSERT_EQ(Zone.CorpusLights.size(), lightCount);
        }
        // Assigning an empty routine destroys the suspended one together with its local objects.
        // This is what has to undo the temporary settings checked below.
        routine = {};
        ASSERT_FALSE(Map->IsComputing);
        ASSERT_EQ(core->SliceSettingMs, 250u);
        ASSERT_TRUE(sky.Flags.DoLighting);
        ASSERT_EQ(sky.SpecularIntens, 0.75f);
        ASSERT_EQ(CHmsViewport::s_LodCoarseness, 0.5f);
        ASSERT_EQ(Map->ShCoefCount, 0u);
    }
    // Makes sure that the loop did test interruptions: a value above 20 means that even 16 steps
    // did not finish the computation.
    EXPECT_GT(steps, 20u);
    CHmsViewport::s_LodCoarseness = depthScale;

    Zone.UpdateTime(5000, 0.1f);
    CMwRoutine routine = Start(Fast);
    routine.Resume();
    Zone.UpdateTime(5100, 0.1f);
    EXPECT_EQ(Zone.LightingState.ElapsedTime, 250000u) << "clouds stand still";
    // The lights go away while the computation is suspended, so it must not follow its old
    // pointers to them. `sky` must not be used from here on either.
    Lights.clear();
    routine.Resume();
    // The new solid takes its light data from the first item, so it is made before that item is
    // released. The added item then makes the running computation outdated.
    NewSolid(Items[0]->GetSolid()->PreLight);
    Items[0] = nullptr;
    Zone.AddItem(*Items[1], PlaceAt({ 20, 0, 0 }));
    while (routine.Resume()) {
    }
    EXPECT_TRUE(Map->Receivers.begin()->IsPlaced) << "it has begun anew";
    Zone.UpdateTime(5200, 0.1f);
    // After the computation has ended, the elapsed time follows the clock of the zone again.
    EXPECT_EQ(Zone.LightingState.ElapsedTime, 200u);
}

TEST_F(LightMapComputing, LoweringTheQualityFinishesAComputationEarly)
{
    EnableBounces();
    AddSun();
    // Every request uses up the time slice, so the routine waits often and is still at work after
    // five steps.
    Engine->OnRequest = [&](const std::string&) { Map->YieldOnTimeOut.Start -= std::chrono::seconds(1); };
    CMwRoutine routine = Start(High);
    for (u32 i = 0; i < 5; ++i) ASSERT_TRUE(routine.Resume());
    // The next Resume() notices the lower wish and ends the computation, instead of completing the
    // work for High.
    Wanted = VeryFast;
    EXPECT_FALSE(routine.Resume());
    EXPECT_EQ(Map->Quality, VeryFast);

    const CInstallation files;
    CSystemFids& folder = *files->CreateFolderByPath(u":user:\\LightMaps\\");
    Map->SetOutsideBlockMode(1);
    const SHmsLightMapCacheKey key = { 1, CMwId("Valley"), CMwId("Day") };
    Map->SetCacheLocation(&folder, &key, nullptr, {});
    Compute(Fast);
    ASSERT_TRUE(CHmsLightMap::HasCachedLightMap(key, folder, Fast));
    Engine->Notes.clear();
    // A stored result serves a request of its own quality but not of a higher one. The notes stay
    // empty, because neither question may draw anything.
    EXPECT_TRUE(Map->ComputeLightingFromCache(true, Fast, false, true));
    EXPECT_FALSE(Map->ComputeLightingFromCache(true, High, false, true));
    EXPECT_TRUE(Engine->Notes.empty());

    Items[0]->GetSolid()->ImportTime = 1; // the solid is no newer than the stored result, which therefore still counts
    routine = Start(High);
    for (u32 i = 0; i < 5; ++i) ASSERT_TRUE(routine.Resume());
    const auto count = Engine->Notes.size();
    Wanted = Fast;
    EXPECT_FALSE(routine.Resume());
    EXPECT_EQ(Engine->Notes.size(), count) << "the stored result is shown again";
}

TEST_F(LightMapComputing, ComputesAndStoresSphericalHarmonics)
{
    AddSun();
    const CInstallation files;
    Map->PassBitmaps.ShTargets = new CPlugBitmapArray;
    Map->PassBitmaps.ShTargets->Bitmaps = { new CPlugBitmap, new CPlugBitmap };
    Map->SetOutsideBlockMode(1);
    const SHmsLightMapCacheKey key = { 1, CMwId("Valley"), CMwId("Day") };
    Map->SetCacheLocation(files->CreateFolderByPath(u":user:\\LightMaps\\"), &key, nullptr, {});
    // The item is added again, because harmonics are only computed for items that came after ShTargets was set.
    Zone.RemoveItem(*Items[0]);
    PlaceAll();
    Engine->LargestImageSide = 4096;
    Display.LightMapSizeMax = 1;
    Compute(VeryFast);
    std::set<u32> coefs;
    // The number of the coefficient is in the bits of the pass from kPassCoefShift on. Collecting
    // it in a set shows that all nine were drawn, however many samples each one took.
    for (const auto& note : Engine->Notes)
        if (note.Target == Map->PassBitmaps.ShTargets->Bitmaps[0].Get() && note.What == "sun")
            coefs.insert(note.Draw.Pass >> kPassCoefShift);
    EXPECT_EQ(coefs.size(), 9u);
    EXPECT_EQ(Map->ShCoefCount, 0u);
    EXPECT_TRUE(Map->LoadedCacheSH);
    EXPECT_TRUE(Map->IsCacheValid(true, VeryFast));
    EXPECT_TRUE(Map->ComputeLightingFromCache(true, VeryFast, false, true));

    // With bounces, each layer is drawn into ShadowMap and then copied to ExtraTarget, so both must have the same size.
    EnableBounces();
    Map->ExtraTarget = new CPlugBitmap;
    Engine->OnRequest = [&](const std::string& what) {
        if (what != "layer") return;
        EXPECT_EQ(Map->ExtraTarget->Image->Layout().Width, Map->ShadowMap->Image->Layout().Width);
    };
    Engine->Notes.clear();
    Compute(Fast);
    // A bounce without harmonics has 6 * 3 = 18 layers; here it is twice as many. The indirect
    // harmonics take one drawing per direction and coefficient: 6 * 9 = 54.
    EXPECT_EQ(Engine->Count("layer"), 2u * 6 * 3);
    EXPECT_EQ(Engine->Count("sh-indirect"), 6u * 9);
    // A block that was placed in a target has a negative y scale, so a block whose placement was
    // forgotten is found here.
    for (const auto& note : Engine->Notes)
        for (const auto& block : note.Blocks)
            EXPECT_LT(block.ToTarget.Scale.y, 0) << note.What << ": not in the target";
}

TEST_F(LightMapComputing, IsReadyOnlyWithARendererAndAllShaders)
{
    Map->PassResource0 = Map->PassResource1 = new CPlugBitmap;
    Map->OnArchiveRead();
    EXPECT_TRUE(Map->IsRenderReady);
    Map->PassShaders[3] = new CSystemFid(u"Missing.Shader.Kvz");
    Map->OnArchiveRead();
    EXPECT_FALSE(Map->IsRenderReady);
    // The slot is emptied again, so that the missing renderer is the one reason left for the last
    // check to fail.
    Map->PassShaders[3] = nullptr;
    Engine.reset();
    Map->OnArchiveRead();
    EXPECT_FALSE(Map->IsRenderReady);
}

TEST_F(LightMapComputing, CompressionErrorOfATargetIsCorrectedInTheNext)
{
    Map->Param.IsHdr = false;
    Map->Param.IsBump = true;
    Map->DirTargets = new CPlugBitmapArray;
    for (u32 i = 0; i < 3; ++i) Map->DirTargets->Bitmaps.push_back(new CPlugBitmap);
    Engine->Byte = 100;
    Engine->CompressionDeviation = 3;
    Compute(Fast);
    // The first target is compressed from 100 and deviates by 3, so the next is given 100 - 3 =
    // 97. The third gets 97 too, and not 94: the correction covers the error of the previous
    // target and does not add up.
    EXPECT_EQ(Engine->Compressed, (std::vector<u8>{ 100, 97, 97 }));
}

TEST_F(LightMapComputing, LampsAreListedForEachTexel)
{
    Display.LightMapSizeMax = 1;
    for (auto& map : Map->LightIndexMaps) map = new CPlugBitmap;
    Map->PassBitmaps = { .Sprite = new CPlugBitmap,
                         .SpritePositions = new CPlugBitmap,
                         .SpriteExtents = new CPlugBitmap };
    Items[0]->GetSolid()->PreLight->SpriteBlockWidth = Items[0]->GetSolid()->PreLight->SpriteBlockHeight = 2;
    Zone.RemoveItem(*Items[0]);
    PlaceAll();
    Map->Param.ComputeLightIndex = true;
    Map->Param.IsBump = true;
    Compute(VeryFast);
    // Without any lamp, the index map holds 255, and the map of lamp positions has at most one
    // texel in width.
    EXPECT_EQ(Map->LightIndexMaps[1]->Image->Pixels()[0], 255);
    EXPECT_FALSE(Map->LightIndexMaps[4]->Image && Map->LightIndexMaps[4]->Image->Layout().Width > 1);

    for (u32 i = 0; i < 6; ++i) AddLight<GxLightBall>(PlaceAt({ 20, 2, float(i) }));
    Engine->Notes.clear();
    Engine->Byte = 9;
    Map->YieldOnTimeOut = {};
    Compute(VeryFast);
    EXPECT_TRUE(Map->Param.IsBump && Map->Param.AllocT3Sprite);
    std::vector<u32> channels;
    for (const auto& note : Engine->Notes)
        if (note.What == "image" && note.Draw.Channels != 0) channels.push_back(note.Draw.Channels);
    // The values are masks of colour channels. The first lamp writes all four, the next three
    // write one each, and the fifth begins with all again, because four channels hold four lamps.
    EXPECT_EQ(channels, (std::vector<u32>{ 15, 2, 4, 8, 15, 2 }));
    EXPECT_EQ(Map->LightIndexMaps[4]->Image->Layout().Width, 6u);
    const CPlugFileImg& positions = *Map->LightIndexMaps[4]->Image;
    float z;
    // A texel has four floats, or 16 bytes, so this reads the third float of the sixth texel: the
    // z of the last lamp, which is 5. std::memcpy() avoids reading a float through a byte pointer.
    std::memcpy(&z, &positions.Pixels()[5 * 16 + 8], sizeof z);
    EXPECT_EQ(z, 5);

    for (u32 i = 6; i < 300; ++i) AddLight<GxLightBall>(PlaceAt({ 20, 2, 0 }));
    Compute(VeryFast);
    // A row ends at 256 lamps: 300 = 256 + 44, so a second row is needed.
    EXPECT_EQ(Map->LightIndexMaps[5]->Image->Layout().Width, 256u);
    EXPECT_EQ(Map->LightIndexMaps[5]->Image->Layout().Height, 2u);
}
