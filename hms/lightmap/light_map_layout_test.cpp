/*
 * Tests how a light map places its receivers, sprites and probes, and how it counts the work for
 * lights. The fixture makes the light map of a zone ready to render; a test adds solids, calls
 * PlaceAll and then, for a layout, drives the routine, mostly through a helper that resumes it to
 * its end. Results are read back from the constants of the corpora, from merged vertices and from
 * the texels of generated images. One test drops the routine at successive waits instead, to show
 * that no receiver was written early.
 */
#include "hms/lightmap/alloc_t3.h"
#include "hms/lightmap/probe_partition.h"
#include "hms/lightmap/sprite_maps.h"
#include "plug/file/bitmap.h"
#include "plug/file/bitmap_array.h"
#include "plug/geometry/points_in_sphere_opt.h"
#include "plug/geometry/visuals/visual_sprite.h"
#include "tests/light_map_in_zone.h"
#include "tests/nearly.h"

#include <cstring>

namespace {

// Both UV rectangles cover the whole unit square, so `side` alone sets how large the receiver is.
// `spriteCount` is the length of one edge of the sprite block: 4 makes room for 4 * 4 sprites.
SPlugPreLight Square(float side, u32 spriteCount = 0)
{
    SPlugPreLight light;
    light.UnitsPerUv = side;
    light.FirstUvRect = light.SecondUvRect = { { 0, 0 }, { 1, 1 } };
    light.SpriteBlockWidth = light.SpriteBlockHeight = spriteCount;
    return light;
}

// Works only for images with four floats per texel, stored row by row; x and y must lie inside the
// image.
GmVec4 TexelOf(const CPlugBitmap& bitmap, u32 x, u32 y)
{
    GmVec4 texel;
    const CPlugFileImg& image = *bitmap.Image;
    std::memcpy(&texel, &image.Pixels()[(y * image.Layout().Width + x) * sizeof texel], sizeof texel);
    return texel;
}

class LightMapLayout : public LightMapInZone {
protected:
    LightMapLayout()
    {
        // UpdateMapping returns at once without a LightMap or while IsRenderReady is false.
        Map->LightMap = new CPlugBitmap;
        Map->IsRenderReady = true;
    }
    bool UpdateMapping(CHmsLightMapCache* cache = nullptr)
    {
        bool result = false;
        CMwRoutine routine = Map->UpdateMapping(cache, 256, nullptr, &result);
        // Resume returns false once the routine has ended, and only then is `result` final.
        while (routine.Resume()) {
        }
        return result;
    }
    CHmsSolidVisCst_Static& ConstantsOf(u32 item) { return Items[item]->FindCorpus(&Zone)->GetVisCst(); }
};

} // namespace

TEST_F(LightMapLayout, PlacesReceiversAndUpdatesTheirTextureCoordinates)
{
    EXPECT_FALSE(UpdateMapping()) << "nothing to place";
    for (const float side : { 4, 8, 6 }) NewSolid(Square(side));
    PlaceAll();
    CFastStringInt step;
    bool result = false;
    // A single Resume has to be enough here, since nothing asks the layout to yield.
    Map->UpdateMapping(nullptr, 256, &step, &result).Resume();
    EXPECT_TRUE(result);
    EXPECT_EQ(step, u"Update mapping");
    EXPECT_GT(ConstantsOf(1).LightMapRect.Width, 100u);
    for (const auto& receiver : Map->Receivers) EXPECT_TRUE(receiver.IsPlaced);
    const SHmsVPackerObject& object = Zone.GetVertexPacker()->GetObjects(*Items[1]->FindCorpus(&Zone))[0];
    const auto own = object.Visual->FindVertexData<GmVec2>(EPlugVertexUsage::TexCoord0);
    const auto merged = object.Batch->GetTree().Visual->FindVertexData<GmVec2>(EPlugVertexUsage::TexCoord0);
    // The visual of the object keeps its own coordinates; only the copy in the merged batch has
    // the transform of the atlas applied.
    EXPECT_EQ(merged[3], ConstantsOf(1).GetLightMapTransform()->Map(own[0]));

    const CMwNodRef<CHmsLightMapCache> stored = new CHmsLightMapCache;
    stored->Fill(Map->MapKey, Map->Param, Map->Quality, Map->Receivers.CopyListAs<SHmsLightMapReceiver>());
    // Moves each stored rectangle to a place of the test's choosing, so that a y of 9 afterwards
    // proves that the cache was applied and no new layout was made.
    for (auto& entry : stored->Mapping.Entries) entry.RectPosition = { 7, 9 };
    EXPECT_TRUE(UpdateMapping(stored.Get()));
    for (u32 i = 0; i < 3; ++i) EXPECT_EQ(ConstantsOf(i).LightMapRect.y, 9);
    // A usable mapping that fails to apply makes UpdateMapping fail; it does not fall back to a
    // fresh allocation.
    Items.push_back(StaticItemOf(NodeOf(RandomMesh(3), *Shader)));
    Items[3]->GetSolid()->PreLight = Square(1);
    Zone.AddItem(*Items[3], PlaceAt({ -20, 0, 0 }));
    EXPECT_FALSE(UpdateMapping(stored.Get())) << "one more than it knows";
}

TEST_F(LightMapLayout, AbandonedLayoutChangesNoReceiver)
{
    for (u32 i = 0; i < 3; ++i) NewSolid(Square(4));
    PlaceAll();
    bool result = false;
    Map->YieldOnTimeOut.RenderErrorCount = 1; // as after an error of the renderer: the routine waits wherever it can
    // Each round starts a new routine and drops it after one more step than the round before,
    // which covers every wait in turn. The loop ends when a routine finishes before its steps are
    // used up.
    for (u32 steps = 1;; ++steps) {
        CMwRoutine routine = Map->UpdateMapping(nullptr, 256, nullptr, &result);
        u32 i = 0;
        while (i < steps && routine.Resume()) ++i;
        if (i < steps) break;
        // Destroys the routine while it is suspended; the receivers must still be as they were
        // before it began.
        routine = {};
        for (const auto& receiver : Map->Receivers) {
            ASSERT_FALSE(receiver.IsPlaced);
            ASSERT_EQ(receiver.Constants->LightMapRect, SHmsAtlasRect());
        }
        // Keeps a routine that never finishes from looping here for ever.
        ASSERT_LT(steps, 100u);
    }
    EXPECT_TRUE(result);

    CMwRoutine routine = Map->UpdateMapping(nullptr, 256, nullptr, &result);
    routine.Resume();
    Items.pop_back(); // this item ends while the routine still has to write the item's rectangle
    while (routine.Resume()) {
    }
    EXPECT_TRUE(result);
}

TEST_F(LightMapLayout, WritesSpritePositionsIntoTexels)
{
    const CMwNodRef<CPlugVisualSprite> sprites = new CPlugVisualSprite, others = new CPlugVisualSprite;
    // This sprite hangs on the plain shader. If it took a texel, its x of 99 would disturb the
    // positions expected below.
    others->AddSprite({ .Position = { 99, 0, 0 } });
    for (u32 i = 0; i < 20; ++i) sprites->AddSprite({ .Position = { float(i), 0, 0 }, .Size = i ? float(i) : 0 });
    CPlugSpriteParam::SFlags upright = sprites->GetSpriteParam().GetFlags();
    upright.UseGlobalDir = true;
    sprites->GetSpriteParam().SetFlags(upright);
    sprites->GetSpriteParam().PivotPoint = { 0, 1 };
    // this shader reads no spherical harmonics, so that its sprites need no texels
    const auto plain = MakeLightMappedShader();
    Shader->AddBitmapApply(new CPlugBitmap, CPlugBitmapApply::Modulate, 0)->Name = CMwId("PreLightGenSH0");
    Shader->RenderFlags2.Sprite = plain->RenderFlags2.Sprite = 3;
    const CMwNodRef<CPlugTree> node = new CPlugTree, root = new CPlugTree;
    node->SetVisual(sprites.Get(), Shader.Get());
    root->SetVisual(others.Get(), plain.Get());
    root->AddChild(node.Get());
    NewSolid(Square(1, 4)).SetTree(root.Get());
    CPlugSolid& boxes = NewSolid(Square(1, 4));
    // The first box has a negative half extent and must get no texel; the second one is valid.
    // Without a visual in the tree, the boxes are all that this solid can contribute.
    boxes.PreLight->BoxesLitAsSprites = { { {}, { -1, 1, 1 } }, { { 1, 2, 3 }, { 0.5f, 2, 0 } } };
    boxes.GetTree()->Visual = nullptr;

    Map->PassBitmaps = { .Sprite = new CPlugBitmap,
                         .SpritePositions = new CPlugBitmap,
                         .SpriteExtents = new CPlugBitmap };
    PlaceAll();
    ASSERT_EQ(Map->ReceiversSecond.size(), 2u);
    // Transforms set by hand make the texels predictable: in an atlas of 256 * 128 the first block
    // starts at (64, 64) and the second at (128, 32).
    ConstantsOf(0).SetAllocTransform({ {}, { 0.25f, 0.5f } });
    ConstantsOf(1).SetAllocTransform({ {}, { 0.5f, 0.25f } });
    std::vector<GmBoxAligned> found;
    CPlugBitmap &positions = *Map->PassBitmaps.SpritePositions, &extents = *Map->PassBitmaps.SpriteExtents;
    BuildSpritePointMaps({ 256, 128 }, Map->ReceiversSecond, positions, extents, &found);

    // Sprite 0 has size 0, which is raised to 0.000001; the pivot moves the centre down by half of
    // that.
    EXPECT_EQ(TexelOf(positions, 64, 64), (GmVec4{ 20, -0.0000005f, 0, 0.000001f }));
    // One step right and one row down in a block 4 wide is sprite 5: x is 5 plus the 20 of the
    // item's place, and y is -5 / 2.
    EXPECT_EQ(TexelOf(positions, 65, 65), (GmVec4{ 25, -2.5f, 0, 5 }));
    // A negative w marks a box and holds the length of its half extents: 0.5 * 0.5 + 2 * 2 = 4.25.
    EXPECT_EQ(TexelOf(positions, 129, 32), (GmVec4{ 21, 2, 3, -std::sqrt(4.25f) }));
    // Half floats for 1 / 0.5 = 2 and 1 / 2 = 0.5; the extent of 0 gives the largest finite half
    // float instead of infinity.
    const u16 reciprocals[] = { 0x4000, 0x3800, 0x7BFF, 0 };
    EXPECT_EQ(std::memcmp(&extents.Image->Pixels()[(32 * 256 + 129) * 8], reciprocals, 8), 0);
    ASSERT_EQ(found.size(), 1u);
    u32 writtenCount = 0;
    for (u32 i = 0; i < 256 * 128; ++i) writtenCount += TexelOf(positions, i % 256, i / 256).w != -1e20f;
    // The block takes 16 of the 20 sprites, and the one valid box adds the last texel.
    EXPECT_EQ(writtenCount, 17u);

    // Here the allocator picks the size of the atlas, and the images must follow it.
    EXPECT_TRUE(UpdateMapping());
    EXPECT_EQ(positions.Image->Layout().Width, Map->Param.AllocT3Sprite->Size.Width);
    Items.clear();
    NewSolid(Square(1));
    PlaceAll();
    EXPECT_TRUE(UpdateMapping());
    EXPECT_FALSE(Map->Param.AllocT3Sprite);
}

TEST_F(LightMapLayout, PeeledLightNeedsHigherQualityAndTakesProbePositions)
{
    Map->PassBitmaps.BounceSource = Map->PassBitmaps.PeeledLighting = Map->ColorPeeled = new CPlugBitmap;
    EXPECT_TRUE(Map->UsePeeledIndirect());
    Map->TileCountX = 2;
    EXPECT_FALSE(Map->UsePeeledIndirect());
    Map->TileCountX = 1;
    Map->Quality = EHmsLightMapQuality::VeryFast;
    EXPECT_FALSE(Map->UsePeeledIndirect());
    Map->Quality = EHmsLightMapQuality::Default;

    NewSolid(Square(1));
    PlaceAll();
    auto& probes = Zone.GetLightProbePartition().Probes;
    for (const auto& [count, width, height] : { std::array{ 5u, 3u, 2u }, { 7u, 3u, 3u }, { 1u, 1u, 1u } }) {
        // Writes straight into the list that BuildProbeInput reads, so no real partition has to be
        // built.
        probes.assign(count, { .Position = { 1, 2, 3 } });
        EXPECT_TRUE(UpdateMapping());
        const SPlugImgLayout& layout = Map->ProbeInput->Image->Layout();
        EXPECT_EQ(std::pair(layout.Width, layout.Height), std::pair(width, height)) << count;
        EXPECT_EQ(TexelOf(*Map->ProbeInput, 0, 0), (GmVec4{ 1, 2, 3, 1e-20f }));
        // Five probes fill indices 0 to 4 of a 3 * 2 image, which leaves index 5, at (2, 1),
        // empty.
        if (count == 5) EXPECT_EQ(TexelOf(*Map->ProbeInput, 2, 1), (GmVec4{ 0, 0, 0, -1e20f }));
    }
    // Without a renderer the layout still succeeds, but the image of the previous round must be
    // gone.
    Renderer.reset();
    EXPECT_FALSE(Map->UsePeeledIndirect());
    EXPECT_TRUE(UpdateMapping());
    EXPECT_FALSE(Map->ProbeInput);
}

TEST_F(LightMapLayout, LightsInReachDecideTheAmountOfWork)
{
    // The callers hold the returned reference, which keeps the light alive until the test ends.
    const auto addLight = [&](GxLight* description, const GmVec3& position) {
        const CMwNodRef<CHmsLight> light = new CHmsLight;
        light->SetMainGxLight(description);
        light->SetUpdateType(CHmsLight::Static);
        light->PlaceInZone(&Zone, PlaceAt(position));
        return light;
    };
    auto* const sun = new GxLightDirectional;
    sun->EmittAngularSize = 0.53f;
    const CMwNodRef<CHmsLight> placed = addLight(sun, {});
    const CMwNodRef<CPlugPointsInSphereOpt> points = new CPlugPointsInSphereOpt;
    points->Points.resize(256 + 25);
    // Each set is a count and the index of its first point: 25 points from 256 on, and 256 points
    // from 0 on.
    points->Sets = { { 25, 256 }, { 256, 0 } };
    Map->PointsInSphere = points;
    Map->Param.LAmbQ = 256;
    NewSolid(Square(1));
    PlaceAll();
    GmBoxAligned box;
    const auto direct = Map->PrepareLights(&box, CHmsCorpusLight::kDiffuse);
    EXPECT_EQ(direct.Suns.at(0).Light.Get(), sun);
    EXPECT_EQ(Map->SunDiscDirections.size(), 77u);
    // The 256 of LAmbQ plus the 77 directions on the disc of the sun.
    EXPECT_EQ(Map->Progress[SHmsLightMapProgress::Directional].Total, 333u);
    EXPECT_FLOAT_EQ(box.Center.x, Map->Receivers.begin()->Box.Center.x);

    auto* const lamp = new GxLightBall;
    lamp->EmittingRadius = 0.5f;
    const auto nearby = addLight(lamp, { 20, 0, 0 }), far = addLight(new GxLightBall, { -60, 0, 0 });
    // Clears the totals of the first call, so that those checked next belong to the second call
    // alone.
    Map->Progress = {};
    EXPECT_EQ(Map->PrepareLights(&box, CHmsCorpusLight::kDiffuse).Balls.size(), 1u);
    EXPECT_EQ(Map->Progress[SHmsLightMapProgress::Balls].Total, 25u);
    // With this setting even the ball within reach is left out.
    Map->Param.AmbDirOccAsRedGreen = true;
    EXPECT_TRUE(Map->PrepareLights(&box, CHmsCorpusLight::kDiffuse).Balls.empty());
}
