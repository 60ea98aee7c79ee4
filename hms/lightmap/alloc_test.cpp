/*
 * Checks where two allocators put light map blocks: one divides an atlas into a grid of cells, the
 * other packs blocks of different sizes. The packing tests fill an SScene, pass its Blocks to its
 * Alloc, and read the results from the Constants that the blocks point to. Expected numbers are
 * worked out by hand or come from SPlainTree, a slow packer that is fed the same sizes. For
 * surfaces, a rectangle leaves out its border of one texel, so its block takes two texels more
 * along each axis.
 */
#include "hms/lightmap/alloc.h"

#include "hms/lightmap/alloc_t3.h"
#include "plug/geometry/pre_light.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <deque>
#include <numeric>
#include <random>
#include <ranges>

namespace {

using enum CHmsLightMapAllocT3::EMode;
using enum EHmsLightMapQuality;

struct SScene {
    // Adds a surface of `width` x `height` metres, whose texture coordinates begin at (1, 1).
    SPlugPreLight& Add(float width, float height)
    {
        SPlugPreLight& light = Lights.emplace_back();
        light.UnitsPerUv = 2;
        // With 2 metres per unit, a width of 10 metres becomes 5 units, from 1 to 6. The rectangle
        // does not begin at 0, so that a transform which forgets to subtract its start gives wrong
        // results.
        light.FirstUvRect = light.SecondUvRect = { { 1, 1 }, { 1 + width / 2, 1 + height / 2 } };
        // The x position is the index of the block, so that blocks of equal size still differ from
        // each other.
        Blocks.push_back({ { &Constants.emplace_back(), &light, { float(Blocks.size()), 0, 0 } } });
        return light;
    }
    void AddSprites(u32 width, u32 height)
    {
        // The surface of 1 x 1 metre is just a carrier here: in the mode FixedBlockSizes, the
        // expected atlas follows from the sprite sizes.
        SPlugPreLight& light = Add(1, 1);
        light.SpriteBlockWidth = width;
        light.SpriteBlockHeight = height;
    }
    void AddRandom(u32 count)
    {
        // The count is also the seed, so two scenes with the same count get the same surfaces. The
        // order test depends on this.
        std::mt19937 random(count);
        while (count--) Add(float(1 + random() % 9), float(1 + random() % 9));
    }
    // Lists the rectangles in the order in which the surfaces were added, even after Blocks has
    // been shuffled.
    std::vector<SHmsAtlasRect> GetRects() const
    {
        std::vector<SHmsAtlasRect> rects;
        for (const auto& constants : Constants) rects.push_back(constants.LightMapRect);
        return rects;
    }

    // Blocks keep pointers to these elements. A deque leaves its elements in place when it grows
    // at the end, while a vector would move them and break the pointers.
    std::deque<SPlugPreLight> Lights;
    std::deque<CHmsSolidVisCst_Static> Constants;
    std::vector<SHmsLightMapBlock> Blocks;
    CHmsLightMapAllocT3 Alloc;
};

// Marks the texels of each rectangle together with its border, and fails if a texel is marked
// twice. Two blocks may therefore not even share a border.
void ExpectApartWithBorders(const SScene& scene)
{
    const auto [width, height] = scene.Alloc.Size;
    std::vector<bool> isTaken(width * height);
    for (const SHmsAtlasRect& rect : scene.GetRects()) {
        // Must come before the loops, because it keeps their indices inside isTaken. With x = 5
        // and a width of 2 in an atlas of 8, the right border is column 7, the last one.
        ASSERT_TRUE(rect.x >= 1 && rect.y >= 1 && rect.x + rect.Width < width && rect.y + rect.Height < height);
        ASSERT_TRUE(rect.Width >= 2 && rect.Height >= 2 && rect.Width % 2 == 0 && rect.Height % 2 == 0);
        for (u32 y = rect.y - 1; y <= rect.y + rect.Height; ++y) {
            for (u32 x = rect.x - 1; x <= rect.x + rect.Width; ++x) {
                ASSERT_FALSE(isTaken[y * width + x]);
                isTaken[y * width + x] = true;
            }
        }
    }
}

// Places rectangles in the simplest way, for comparison with the atlas: cuts a free part in two until one part has the
// size of the rectangle. Each search also goes through the parts that are taken.
struct SPlainTree {
    u32 X, Y, Width, Height;
    bool IsTaken = false;
    std::unique_ptr<SPlainTree> First = {}, Second = {};

    // Returns the part that was taken, or null if there is no room. A part that was cut passes the
    // request on to First and then to Second, so the earliest part that fits wins.
    const SPlainTree* Add(u32 width, u32 height)
    {
        if (First) {
            const SPlainTree* const place = First->Add(width, height);
            return place ? place : Second->Add(width, height);
        }
        if (IsTaken || Width < width || Height < height) return nullptr;
        if (Width == width && Height == height) {
            IsTaken = true;
            return this;
        }
        // Cuts along the axis with more space left over; a tie gives a cut across the height. For
        // 100 x 60 in 512 x 512, 412 and 452 are left, so the upper 512 x 60 is cut off first, and
        // the call below cuts 100 x 60 from it. Since an exact fit has returned before, neither
        // half is ever empty.
        const bool isVertical = Height - height < Width - width;
        First.reset(isVertical ? new SPlainTree{ X, Y, width, Height } : new SPlainTree{ X, Y, Width, height });
        Second.reset(isVertical ? new SPlainTree{ X + width, Y, Width - width, Height }
                                : new SPlainTree{ X, Y + height, Width, Height - height });
        return First->Add(width, height);
    }
};

} // namespace

TEST(LightMapGrid, HasAnAlignedCellForEachBlock)
{
    CHmsLightMapAlloc grid;
    // Number of blocks, then the expected columns and rows. Nine blocks get 4 x 3 cells and not 3
    // x 3, and one block gets two columns. The same grid object is used again, so cells of a
    // larger case must not remain.
    const u32 cases[][3] = { { 10, 4, 3 }, { 9, 4, 3 }, { 4, 2, 2 }, { 1, 2, 1 }, { 0, 0, 0 } };
    for (const auto& [count, cols, rows] : cases) {
        grid.Init(count, 2048);
        EXPECT_EQ(std::pair(grid.Cols, grid.Rows), std::pair(cols, rows)) << count;
        EXPECT_EQ(grid.CellX.size(), cols);
    }
    grid.Init(10, 2048);
    EXPECT_EQ(grid.CellW, (CFastBuffer<u32>{ 512, 512, 512, 512 }));
    // A third of 2048 is 682.67, and rows start at the nearest multiple of 4: 684 and 1364. The
    // heights fill the gaps between the starts, and add up to 2048.
    EXPECT_EQ(grid.CellY, (CFastBuffer<u32>{ 0, 684, 1364 }));
    EXPECT_EQ(grid.CellH, (CFastBuffer<u32>{ 684, 680, 684 }));
    grid.Init(10, 8192); // in an atlas of this size, cells start at multiples of 16
    EXPECT_EQ(grid.CellY, (CFastBuffer<u32>{ 0, 2736, 5456 }));
}

// A block of 10 x 10 metres in an atlas of 64 x 64 texels: the first attempt aims at 90 % of the texels, and each
// further attempt adds half of the texels that are left.
TEST(LightMapAtlas, HigherQualityFillsMoreOfTheAtlas)
{
    // The divisor is 2 to the power of the number of further attempts: Fast makes two of them and
    // leaves a quarter of the 10 %. The value 5 is expected to act like Default.
    const std::pair<EHmsLightMapQuality, float> cases[] = {
        { VeryFast, 1 }, { Fast, 4 }, { Default, 32 }, { High, 128 }, { Ultra, 512 }, { EHmsLightMapQuality(5), 32 },
    };
    for (const auto& [quality, divisor] : cases) {
        SScene scene;
        scene.Add(10, 10);
        ASSERT_TRUE(scene.Alloc.AllocateBlocksSync(scene.Blocks, { FixedAtlas, quality, 64 }));
        EXPECT_NEAR(scene.Alloc.TexelByMeter, 6.4f * std::sqrt(1 - 0.1f / divisor), 1e-5f);
        // At 90 %, the block wants 60.7 texels and gets 60, which is 58 and two borders. The other
        // qualities want between 63.2 and 64 texels, and get 62.
        const u32 side = quality == VeryFast ? 58 : 60;
        EXPECT_EQ(scene.GetRects()[0], (SHmsAtlasRect{ 1, 1, side, side }));
        const GmScaleOffset2 transform = scene.Constants[0].GetLightMapTransform().value();
        EXPECT_NEAR(transform.Map({ 1, 1 }).x * 64, 1, 1e-4f);
        EXPECT_NEAR(transform.Map({ 6, 6 }).y * 64, float(1 + side), 1e-4f);
    }
}

// Each block wants 15.2 x 15.2 texels. The last block is placed first, and gets 14 x 14, including its border of one
// texel. The texels that this block loses go to the next block.
TEST(LightMapAtlas, TexelsLostByRoundingGoToTheNextBlock)
{
    SScene scene;
    for (u32 i = 0; i < 4; ++i) scene.Add(1, 1);
    scene.Alloc.AllocateBlocksSync(scene.Blocks, { FixedAtlas, VeryFast, 32 });
    EXPECT_EQ(scene.Constants[3].LightMapRect, (SHmsAtlasRect{ 1, 1, 12, 12 }));
    // The first block leaves a strip of 18 x 14 texels at its right. This block needs 16 x 16 with
    // its border, so it goes below, where y = 14 is its border.
    EXPECT_EQ(scene.Constants[2].LightMapRect, (SHmsAtlasRect{ 1, 15, 14, 14 }));
}

TEST(LightMapAtlas, IsTheSameForAnyOrderOfBlocksAndOverSeveralFrames)
{
    SScene scene, shuffled;
    for (SScene* each : { &scene, &shuffled }) {
        each->AddRandom(300);
        // A time with the highest bit set would count as negative in a signed comparison, and
        // would then not be found as the most recent one.
        each->Blocks[7].SolidImportTime = 1ull << 63;
    }
    const CHmsLightMapAllocT3::SRequest request = { FixedAtlas, Ultra, 256 };
    ASSERT_TRUE(scene.Alloc.AllocateBlocksSync(scene.Blocks, request));
    ExpectApartWithBorders(scene);
    // Square metres times texels per square metre give the texels in use, which must be more than
    // 80 % of the atlas.
    EXPECT_GT(scene.Alloc.TotalLmSurfaceMeter * std::pow(scene.Alloc.TexelByMeter, 2), 0.8 * 256 * 256);
    EXPECT_EQ(scene.Alloc.TimeWriteMostRecentSolid, 1ull << 63);

    std::ranges::shuffle(shuffled.Blocks, std::mt19937());
    SHmsYieldOnTimeOut slice;
    CMwRoutine routine = shuffled.Alloc.AllocateBlocks(shuffled.Blocks, request, slice);
    u32 frames = 0;
    // Moving the start back by a second makes the time slice look used up, so the routine has to
    // pause. While it is paused, no rectangle may have been written yet.
    for (slice.Start -= std::chrono::seconds(1); routine.Resume(); ++frames)
        EXPECT_EQ(shuffled.GetRects()[0], SHmsAtlasRect());
    EXPECT_GE(frames, 1u);
    EXPECT_EQ(shuffled.GetRects(), scene.GetRects());
}

TEST(LightMapAtlas, WantedDensityDecidesTheSizeOfTheAtlas)
{
    SScene scene;
    // Without a first rectangle, the size comes from the second one, and the transform belongs to
    // the second set.
    scene.Add(1000, 750).FirstUvRect = {};
    scene.Blocks[0].Density = 51; // 51 of 255: each side of the block counts as a fifth of its length
    ASSERT_TRUE(scene.Alloc.AllocateBlocksSync(scene.Blocks, { WantedDensity, VeryFast, 64, 10 }));
    // A fifth of 1000 x 750 is 200 x 150 metres, which makes 30,000 square metres.
    EXPECT_FLOAT_EQ(scene.Alloc.TotalLmSurfaceMeter, 30000);
    EXPECT_EQ(scene.Alloc.Size, (SHmsAtlasSize{ 1024, 2048 }));
    EXPECT_NEAR(scene.Alloc.TexelByMeter, 1024 / 200.f * std::sqrt(0.9f), 1e-4f); // limited by the width of the atlas
    EXPECT_TRUE(scene.Constants[0].GetLightMapTransform(EHmsLightMapSet::Second));
    EXPECT_FALSE(scene.Constants[0].GetLightMapTransform());
}

TEST(LightMapAtlas, AtlasOfWantedDensityHasRoomForAllBlocks)
{
    const struct {
        u32 Count;
        float Side;
        u32 AtlasSide;
    } cases[] = { { 1, 32, 256 }, { 1, 0.4f, 4 }, { 200, 0.3f, 64 } };
    for (const auto& [count, side, atlasSide] : cases) {
        SScene scene;
        for (u32 i = 0; i < count; ++i) scene.Add(side, side);
        EXPECT_TRUE(scene.Alloc.AllocateBlocksSync(scene.Blocks, { WantedDensity, Default, 2048, 8 }));
        EXPECT_EQ(scene.Alloc.Size, (SHmsAtlasSize{ atlasSide, atlasSide })) << side;
    }
}

// Blocks must always get the same places in an atlas, because files with stored harmonics do not hold these places.
TEST(LightMapAtlas, PlacesBlocksWhereStoredFilesExpectThem)
{
    SScene scene;
    scene.Add(32, 16);
    scene.Add(16, 16);
    scene.Add(16, 16);
    ASSERT_TRUE(scene.Alloc.AllocateBlocksSync(scene.Blocks, { FixedAtlas, Default, 2048 }));
    // The largest block comes first. Of the two equal ones, the one added last goes first and gets
    // the left place.
    EXPECT_EQ(scene.GetRects(), (std::vector<SHmsAtlasRect>{
                                    { 1, 1, 2042, 1020 }, { 1023, 1023, 1020, 1020 }, { 1, 1023, 1020, 1020 } }));

    for (const u32 count : { 20, 300, 1500 }) {
        SCOPED_TRACE(count);
        SScene many;
        many.AddRandom(count);
        ASSERT_TRUE(many.Alloc.AllocateBlocksSync(many.Blocks, { FixedAtlas, High, 512 }));
        std::vector<u32> order(count);
        std::iota(order.begin(), order.end(), 0);
        // Sorting upwards and then walking backwards gives the largest area first and, among equal
        // areas, the block that was added last. A stable sort downwards would turn the order of
        // equal blocks around.
        std::ranges::stable_sort(order, {}, [&](u32 i) { return many.Blocks[i].GetArea(); });
        SPlainTree tree{ 0, 0, 512, 512 };
        for (const u32 i : std::views::reverse(order)) {
            const SHmsAtlasRect rect = many.GetRects()[i];
            // The tree gets the sizes that the allocator chose, with borders, so this compares
            // places and not sizes.
            const SPlainTree* const place = tree.Add(rect.Width + 2, rect.Height + 2);
            ASSERT_TRUE(place);
            ASSERT_EQ(std::pair(place->X + 1, place->Y + 1), std::pair(u32(rect.x), u32(rect.y)));
        }
    }
}

TEST(LightMapAtlas, HandlesInvalidSurfaceSizesAndAFullAtlas)
{
    for (const float width : { 0.f, -3.f, 1e-5f, 1e30f, NAN, INFINITY }) {
        SCOPED_TRACE(width);
        SScene scene;
        for (u32 i = 0; i < 4; ++i) scene.Add(width, 1);
        scene.Blocks[0].PreLight = nullptr;
        // Four blocks of the least size, 4 x 4 with borders, fill 8 x 8 texels exactly. A fifth
        // one cannot fit, and the failed call must leave the earlier rectangles as they were.
        ASSERT_TRUE(scene.Alloc.AllocateBlocksSync(scene.Blocks, { FixedAtlas, Default, 8 }));
        ExpectApartWithBorders(scene);
        EXPECT_TRUE(std::isfinite(scene.Alloc.TexelByMeter));

        scene.Add(1, 1);
        const std::vector<SHmsAtlasRect> before = scene.GetRects();
        EXPECT_FALSE(scene.Alloc.AllocateBlocksSync(scene.Blocks, { FixedAtlas, Default, 8 }));
        EXPECT_EQ(scene.GetRects(), before);
    }
    SScene scene;
    scene.Add(1, 1);
    // An atlas of 2048 x 2048 has room for 512 x 512 blocks of 4 x 4 texels, so this is one too
    // many.
    const std::vector<SHmsLightMapBlock> tooMany(512 * 512 + 1, scene.Blocks[0]);
    EXPECT_FALSE(scene.Alloc.AllocateBlocksSync(tooMany, { FixedAtlas, Default, 2048 }));
}

TEST(LightMapAtlas, GrowsToFitItsSprites)
{
    SScene scene;
    const auto allocate = [&] { return scene.Alloc.AllocateBlocksSync(scene.Blocks, { FixedBlockSizes }); };
    scene.AddSprites(100, 100);
    ASSERT_TRUE(allocate());
    EXPECT_EQ(scene.Alloc.Size, (SHmsAtlasSize{ 102, 102 }));

    scene.AddSprites(28, 9);
    scene.AddSprites(0, 0);
    ASSERT_TRUE(allocate());
    // The second block lies below the first: 100 + 9 = 109 rows.
    EXPECT_EQ(scene.Alloc.Size, (SHmsAtlasSize{ 109, 109 }));
    // The transform leads from the centre of the first texel to the centre of the last one: 28
    // columns span 27 texels, starting at 0.5.
    EXPECT_EQ(scene.Constants[1].GetAllocTransform(),
              (GmScaleOffset2{ { 27.f / 109, 8.f / 109 }, { 0.5f / 109, 100.5f / 109 } }));
    EXPECT_FALSE(scene.Constants[2].GetAllocTransform()) << "it has none";

    scene.AddSprites(0x80000000, 2);
    EXPECT_FALSE(allocate());
    SScene tower;
    tower.AddSprites(1, 5000);
    ASSERT_TRUE(tower.Alloc.AllocateBlocksSync(tower.Blocks, { FixedBlockSizes }));
    EXPECT_EQ(tower.Alloc.Size, (SHmsAtlasSize{ 5000, 5000 }));
}
