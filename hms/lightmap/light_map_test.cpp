/*
 * Checks how a light map behaves at run time. In the LightMapInZone tests, solids are placed in a
 * zone and taken out again, to see what this does to the lists of receivers and to the cache. The
 * same fixture shows what must be in place before computing may start, and how settings and the
 * lack of a renderer count. The tests on a plain CHmsLightMap need no zone and look at scene time,
 * allocation, image sampling and the text that describes the cache.
 */
#include "hms/lightmap/light_map.h"

#include "hms/lightmap/alloc.h"
#include "hms/lightmap/alloc_t3.h"
#include "hms/lightmap/cache/cache_small.h"
#include "hms/lightmap/cache/cache_small_tuning.h"
#include "plug/file/bitmap_array.h"
#include "plug/file/file_gen.h"
#include "plug/shading/material.h"
#include "system/fid_parameters.h"
#include "tests/light_map_in_zone.h"
#include "tests/nearly.h"

TEST_F(LightMapInZone, ReceiversAreAddedAndRemovedWithItems)
{
    auto& bitmaps = Map->PassBitmaps;
    bitmaps.ShTargets = new CPlugBitmapArray;
    bitmaps.Sprite = bitmaps.SpritePositions = bitmaps.SpriteExtents = new CPlugBitmap;
    SPlugPreLight sprites;
    sprites.SpriteBlockWidth = sprites.SpriteBlockHeight = 4;
    const GmVec3 center = NewSolid().GetTree()->BBox.Center;
    NewSolid(sprites);
    NewSolid().GetTree()->BBox = {};
    NewSolid();
    NewSolid(std::nullopt);
    PlaceAll();
    // The digits are the solids in the order of their creation, from 1. Solid 5 has no pre-light
    // data and is no receiver. Solid 3 has an empty box and is left out of the flagged list. Only
    // solid 2 has sprite blocks, so it alone is in the second list.
    EXPECT_EQ(NumbersOf(Map->Receivers), "1234");
    EXPECT_EQ(NumbersOf(Map->ReceiversFlagged), "124");
    EXPECT_EQ(NumbersOf(Map->ReceiversSecond), "2");
    EXPECT_NEARLY(Map->Receivers.begin()->Position, (center + GmVec3{ 20, 0, 0 }));
    EXPECT_TRUE(Map->CanLight(*Items[0]->FindCorpus(&Zone)));
    EXPECT_FALSE(Map->CanLight(*Items[4]->FindCorpus(&Zone)));
    // Solid 5 is newer but is not a receiver, so the answer is 4.
    EXPECT_EQ(Map->GetMostRecentSolidTime(true), 4u);
    EXPECT_EQ(Map->GetMostRecentSolidTime(false), 0u);

    // Index 1 is solid 2. Letting go of the item also takes it out of the zone, and so out of all
    // three lists.
    Items[1] = nullptr;
    EXPECT_EQ(NumbersOf(Map->Receivers), "134");
    EXPECT_EQ(NumbersOf(Map->ReceiversFlagged), "14");
    EXPECT_TRUE(Map->ReceiversSecond.empty());
    // The corpora come in again with the new packer. If the old receivers stayed, there would be
    // six.
    Zone.SetupVertexPacker(Params);
    EXPECT_EQ(Map->Receivers.size(), 3u) << "a new packer brings the same corpora";
    Zone.DeleteVertexPacker();
    EXPECT_TRUE(Map->Receivers.empty());
}

TEST_F(LightMapInZone, ReceiversKeepTheirOrderWhileManyComeAndGo)
{
    Map->PassBitmaps.ShTargets = new CPlugBitmapArray;
    for (u32 i = 0; i < 50; ++i) {
        NewSolid();
        Items[i]->LightMapDensity = u8(200 - i);
    }
    std::vector<u32> present;
    // The fixed seed gives the same sequence in each run, so a failure can be repeated.
    std::mt19937 random(5);
    for (u32 step = 1; step <= 5000; ++step) {
        const u32 i = random() % 50;
        // `std::erase` returns how many elements it removed, so this both asks whether the solid
        // is present and takes it out. A solid that was absent is added and goes to the end of the
        // order.
        if (std::erase(present, i) != 0) {
            Zone.RemoveItem(*Items[i]);
        } else {
            Zone.AddItem(*Items[i], PlaceAt({ float(i), 0, 0 }));
            present.push_back(i);
        }
        if (step % 100 != 0) continue;
        for (const CHmsLightMapReceivers* list : { &Map->Receivers, &Map->ReceiversFlagged }) {
            // The sizes must agree before the loop, which steps through `present` without checking
            // for its end.
            ASSERT_EQ(list->size(), present.size());
            for (auto expected = present.begin(); const auto& receiver : *list) {
                // Filling a gap with the last receiver would fail here: if 7, 3, 9, 4 are present
                // and 7 goes, the lists must read 3, 9, 4.
                const u32 number = *expected++;
                EXPECT_EQ(receiver.SolidImportTime, number + 1);
                EXPECT_EQ(receiver.Density, 200 - number);
                EXPECT_NEARLY(receiver.Position,
                              (Items[number]->GetTree()->BBox.Center + GmVec3{ float(number), 0, 0 }));
            }
        }
    }
}

TEST_F(LightMapInZone, TheGroundAroundAMapTakesSixtyBlocks)
{
    const CMwNodRef<CSystemFid> file = new CSystemFid(u"Warp.Material.kvz");
    const CMwNodRef<CPlugMaterial> warp = new CPlugMaterial;
    NewSolid();
    NewSolid().GetTree()->Material = warp;
    CPlugSolid& tiled = NewSolid();
    tiled.GetTree()->Material = warp;
    tiled.PreLightGenTileCountU = 3;
    // The file name matters while the receivers are added. It is taken away before the block
    // counts are read, so they must have been settled by then.
    warp->Fid = file.Get();
    PlaceAll();
    warp->Fid = nullptr;
    std::vector<u32> blockCounts;
    for (const auto& receiver : Map->Receivers) blockCounts.push_back(receiver.BlockCount);
    // The first solid does not have the warp material and takes 1 block. The second takes 60. The
    // third has it too, but its own tile count of 3 wins.
    EXPECT_EQ(blockCounts, (std::vector<u32>{ 1, 60, 3 }));
}

TEST_F(LightMapInZone, OnlySceneChangesAfterLightingDropTheCache)
{
    using enum CHmsLightMap::ELightingChanged;
    for (const auto state : { NotYet, Untracked, Done }) {
        // Each check also puts in a new cache root and key, so that the next change starts with
        // both set. The old values are expected to be gone only in the state Done.
        const auto expectCacheAfterChange = [&] {
            EXPECT_EQ(bool(std::exchange(Map->CacheRoot, new CSystemFids)), state != Done);
            EXPECT_EQ(std::exchange(Map->MapKey.ChallengeJointId, 1) != 0, state != Done);
        };
        Map->LightingChanged = state;
        NewSolid();
        PlaceAll();
        EXPECT_EQ(Map->Receivers.empty(), state == Untracked);
        expectCacheAfterChange();
        // Taking solids away counts as a change just as adding them does.
        Items.clear();
        expectCacheAfterChange();
    }
}

TEST_F(LightMapInZone, IsNotReadyToComputeWhileAnInputIsMissing)
{
    EXPECT_FALSE(Map->IsReadyToCompute(1)) << "no cache";
    Map->CacheProvider = &Zone;
    // Changes one input, asks, and puts the old value back, so that each line below departs from a
    // complete set in one point. The static `s_Display` is restored in this way too.
    const auto isReadyWith = [&](auto& field, auto value) {
        const auto old = std::exchange(field, value);
        const bool isReady = Map->IsReadyToCompute(1);
        field = old;
        return isReady;
    };
    // By day, LAmbQ and LDirQ count: 12 is enough for the first, 11 is too little for either, and
    // LPntQ may be 1. At night LPntQ counts, and LAmbQ may be 1.
    EXPECT_TRUE(isReadyWith(Map->Param.LAmbQ, 12));
    EXPECT_FALSE(isReadyWith(Map->Param.LAmbQ, 11));
    EXPECT_FALSE(isReadyWith(Map->Param.LDirQ, 11));
    EXPECT_TRUE(isReadyWith(Map->Param.LPntQ, 1));
    Map->Param.IsNight = true;
    EXPECT_TRUE(isReadyWith(Map->Param.LAmbQ, 1));
    EXPECT_FALSE(isReadyWith(Map->Param.LPntQ, 11));
    EXPECT_FALSE(isReadyWith(Map->Param.IsHdr, false));
    EXPECT_FALSE(isReadyWith(Map->AreTargetsSized, false));
    EXPECT_FALSE(isReadyWith(Map->ZoneVPacker, nullptr));
    EXPECT_FALSE(isReadyWith(Map->CacheRoot, nullptr));
    EXPECT_FALSE(isReadyWith(Map->MapKey.ChallengeJointId, 0));
    EXPECT_FALSE(isReadyWith(Map->MapKey.IdDecoration, CMwId()));
    EXPECT_FALSE(isReadyWith(Display.LightMapQuality, 0));
    EXPECT_FALSE(isReadyWith(CHmsLightMap::s_Display, nullptr));
    // All the inputs are back in place here, so the argument 0 alone causes the refusal.
    EXPECT_FALSE(Map->IsReadyToCompute(0));
}

TEST_F(LightMapInZone, LightMapIsNotUsedWithoutARenderer)
{
    EXPECT_TRUE(Map->CanComputeOnDevice(&Zone));
    Renderer.reset();
    Zone.DeleteVertexPacker();
    Zone.SetupVertexPacker(Params);
    EXPECT_FALSE(Zone.GetVertexPacker()->GetLightMap());
    NewSolid();
    PlaceAll();
    EXPECT_TRUE(Map->Receivers.empty());

    // Sets by hand what would otherwise be lacking as well, so that the refusals below come from
    // the renderer.
    Map->CacheProvider = &Zone;
    Map->ZoneVPacker = Zone.GetVertexPacker();
    EXPECT_FALSE(Map->CanComputeOnDevice(&Zone) || Map->IsComputeAllowed() || Map->IsReadyToCompute(1));
    // Even level 2 is refused, although it needs no capabilities when there is a renderer.
    for (u32 level = 0; level < 5; ++level) EXPECT_FALSE(CHmsLightMap::CanUseLevel(level, false)) << level;
}

TEST_F(LightMapInZone, TheSettingsChooseQualityAndSamplers)
{
    using enum EHmsLightMapQuality;
    Display.LightMapQuality = 0;
    // These belong to the settings 0 to 5 in turn. 0 and 1 give the same quality, and 5, one past
    // High, gives VeryFast again.
    for (const auto quality : { VeryFast, VeryFast, Fast, Default, High, VeryFast }) {
        EXPECT_EQ(CHmsLightMap::QualityFromConfig(), quality) << Display.LightMapQuality;
        ++Display.LightMapQuality;
    }

    const auto skipped = [&] {
        CSystemFidParameters parameters;
        CHmsLightMap::ApplyDisplayLoadParameters(parameters, Map->MapKey);
        std::string names;
        // The result follows the order of this list, with a space after each name.
        for (const std::string name : { "LightIndex", "PreLightGenTyTz", "PreLightGen", "LightFromMap" })
            if (parameters.GetIdParamValue(CMwId("Skip_" + name))) names += name + ' ';
        return names;
    };
    Display.LightMapLightIndex = false;
    EXPECT_EQ(skipped(), "LightIndex ");
    Display.LightMapLightIndex = true;
    SPlugDeviceLevel::SetQuality(2);
    EXPECT_EQ(skipped(), "PreLightGenTyTz ");
    // The device quality is still 2, but with an empty key the two broader names take the place of
    // PreLightGenTyTz.
    Map->MapKey = {};
    EXPECT_EQ(skipped(), "PreLightGen LightFromMap ");

    CHmsLightMap::s_Display = nullptr;
    EXPECT_EQ(CHmsLightMap::QualityFromConfig(), Default);
}

TEST(LightMap, RendererCapabilitiesDecideTheUsableLevels)
{
    CRecordingRenderer renderer;
    // Level 2 needs no capabilities, even with the extra. Level 3 needs 0x200, and for the extra
    // also 0x40 or 0x80. Level 4 is refused even with all three bits, 0x2C0.
    const struct {
        u32 Level;
        bool NeedsExtra;
        u32 Caps;
        bool CanUse;
    } cases[] = { { 2, true, 0, true },      { 3, false, 0xC0, false }, { 3, false, 0x200, true },
                  { 3, true, 0x200, false }, { 3, true, 0x240, true },  { 3, true, 0x280, true },
                  { 4, false, 0x2C0, false } };
    for (const auto& [level, needsExtra, caps, canUse] : cases) {
        renderer.Device.Caps = caps;
        EXPECT_EQ(CHmsLightMap::CanUseLevel(level, needsExtra), canUse) << level << ' ' << caps;
    }
}

TEST(LightMap, SceneTimeIsFixedOnlyWhileComputing)
{
    CHmsLightMap map;
    u32 ms = 5;
    // The `&&` makes sure that the call is over before `ms` is read. A call that returns false
    // leaves `ms` as it was.
    EXPECT_TRUE(!map.GetComputeTime(&ms) && ms == 5);
    map.IsComputing = true;
    // The default of 250 seconds, in milliseconds.
    EXPECT_TRUE(map.GetComputeTime(&ms) && ms == 250000);
    map.Param.ComputeTimeSeconds = 0;
    // Zero seconds give 1 ms, not 0.
    EXPECT_TRUE(map.GetComputeTime(&ms) && ms == 1);
}

TEST(LightMap, ResetAllocationClearsDensityAndGrid)
{
    CHmsLightMap map;
    map.Param.Alloc->Init(10, 512);
    map.Param.AllocT3.reset(new CHmsLightMapAllocT3);
    map.Param.AllocT3->TexelByMeter = 6;
    EXPECT_EQ(map.GetTexelDensity(), 6);
    map.ResetAllocation();
    EXPECT_EQ(map.GetTexelDensity(), 0);
    // The reset sets the width to 2048 rather than to zero.
    EXPECT_EQ(map.Param.Alloc->Width, 2048u);
    EXPECT_EQ(map.Param.Alloc->Cols, 0u);
}

TEST(LightMap, SampleCoordinatesAreClampedToTheImage)
{
    CHmsLightMap map;
    map.LightMap = new CPlugBitmap;
    CPlugFileImg& image = map.LightMap->InitAsGenerated(2, 2, EPlugImgFormat::Bgra, 4);
    // The first row holds 0 and 1, the second 2 and 3.
    for (u32 i = 0; i < 4; ++i) image.SetPixel(i % 2, i / 2, i);
    EXPECT_FALSE(map.SampleImage({}));
    map.ScratchImage = &image;
    // 0.6 * 2 = 1.2 gives column 1, and 0.4 * 2 = 0.8 is cut to row 0, where the value is 1.
    // Rounding would give row 1 and the value 3.
    EXPECT_EQ(map.SampleImage({ 0.6f, 0.4f }), 1u);
    // Column -6 becomes 0. Row 2 is just past the end and becomes 1.
    EXPECT_EQ(map.SampleImage({ -3, 1 }), 2u);
    // The huge value ends in the last column, and the NaN in row 0.
    EXPECT_EQ(map.SampleImage({ 1e30f, NAN }), 1u);
}

TEST(LightMap, DescribesTheCacheInUse)
{
    const auto smallCache = std::make_shared<SHmsLightMapCacheSmall>();
    SHmsLightMapCacheSmall& small = *smallCache;
    small.Diffuse.resize(2048);
    small.Bump.resize(1025);
    small.ByteSize = 3100;
    CHmsLightMap map;
    map.MapKey.ChallengeJointId = 0x1'0000'002A;
    map.ContainerByteSize = 5000;
    map.SmallCacheData = smallCache;
    const auto describe = [&] { return map.DescribeCache().Formats + ", " + map.DescribeCache().Size; };
    EXPECT_EQ(map.DescribeCache().Label, "Lightmap: 000000010000002A");
    EXPECT_EQ(describe(), "Local_2k, 5 KBytes");

    map.CacheMode = CHmsLightMap::ECacheMode::Small;
    // Each size is rounded up on its own: 3100 bytes give 4, 2048 give 2, 1025 give 2, and the
    // remaining 27 give 1. The parts therefore need not add up to the total.
    EXPECT_EQ(describe(), "Diff_1k_jpg_q85_   Bump_Int_1k_jpg_q40, 4 KBytes = 2 + 2 + 1");
    // The map shares this object, so the change reaches it. Without a size of its own, the total
    // is 2048 + 1025 = 3073.
    small.ByteSize = 0;
    EXPECT_EQ(map.GetCacheByteSize().Total, 3073u);

    map.SmallCacheTest = new CHmsLightMapCacheSmallTest;
    map.SmallCacheTest->Diffuse = CHmsLightMapCacheSmallTest::EDiffuse(11);
    // Once a test cache is set, the 3073 bytes of the small cache no longer count, and a total of
    // 0 is shown without its parts.
    EXPECT_EQ(describe(), "Diff_2k_jxr_q85_   Bump_Int_1k_jpg_q40, 0 KBytes");
}
