/*
 * Tests the lists of lights by reading the packed tables back as a shader would. Each test feeds
 * small images of strengths to AddLights, calls Build, and compares what Decode finds, or the raw
 * tables. Decode sorts its result, so the tests compare which lights remain, not how strong they
 * are.
 */
#include "hms/lightmap/light_lists.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

namespace {

using SLights = std::vector<u16>;

CMwNodRef<CPlugFileImg> Strengths(u32 width, u32 height, const std::vector<u32>& argb)
{
    const CMwNodRef<CPlugFileImg> image = new CPlugFileImg;
    image->SetPixels({ EPlugImgFormat::Bgra, 4, width, height }, {});
    for (u32 i = 0; i < argb.size(); ++i) image->SetPixel(i % width, i / width, argb[i]);
    return image;
}

// Reads a list as a shader does. The numbers of the lights ascend until the last one, which is no higher than the
// number before it.
SLights Decode(const CHmsLightLists::SPacked& lists, u32 x, u32 y)
{
    // The low byte is the column and the next one the row, so page, row and column together form
    // an index into `Lists`.
    const u32 place = lists.Places->GetPixel(x, y) & 0xFFFF;
    const u32 page = lists.PageCount == 1 ? 0 : lists.PageNumbers->GetPixel(x, y) & 0xFF;
    SLights lights;
    if (place == 0xFFFF) return lights;
    const u16* at = &lists.Lists[(page << 16) + (place >> 8 << 8) + (place & 0xFF)];
    // For 10, 11, 20, 12 the loop takes 10, 11 and 20 and stops in front of 12, which the next
    // line adds.
    for (lights = { at[0] }; at[1] > at[0]; ++at) lights.push_back(at[1]);
    // The two numbers are equal only in a list of a single light, which must not be counted twice.
    if (at[1] != at[0]) lights.push_back(at[1]);
    std::ranges::sort(lights);
    return lights;
}

} // namespace

TEST(LightLists, AStrongerLightTakesTheWeakestOnesPlace)
{
    CHmsLightLists lists(1, 1, 4);
    // Red, green, blue and alpha belong to lights 10 to 13, so light 13 is the weakest with 50.
    lists.AddLights(*Strengths(1, 1, { 50u << 24 | 200 << 16 | 150 << 8 | 100 }), 10, 4);
    // Light 20 pushes out light 13. The other three channels are 0 and add nothing.
    lists.AddLights(*Strengths(1, 1, { 120 << 16 }), 20, 4);
    EXPECT_EQ(Decode(lists.Build(), 0, 0), (SLights{ 10, 11, 12, 20 }));
    // this light is no stronger than the weakest one in the list
    lists.AddLights(*Strengths(1, 1, { 100 << 16 }), 30, 4);
    EXPECT_EQ(Decode(lists.Build(), 0, 0), (SLights{ 10, 11, 12, 20 }));
    // The weakest light is now number 12 with 100, so 110 takes its place.
    lists.AddLights(*Strengths(1, 1, { 110 << 16 }), 40, 1);
    EXPECT_EQ(Decode(lists.Build(), 0, 0), (SLights{ 10, 11, 20, 40 }));
}

TEST(LightLists, EqualListsAreStoredOnce)
{
    CHmsLightLists lists(4, 1);
    // The first two texels have lights 0 and 1 in opposite order of strength, the third has none,
    // and the last has only light 1.
    lists.AddLights(*Strengths(4, 1, { 9 << 16 | 5 << 8, 5 << 16 | 9 << 8, 0, 7 << 8 }), 0, 2);
    const CHmsLightLists::SPacked result = lists.Build();
    EXPECT_EQ(result.Places->GetPixel(0, 0), result.Places->GetPixel(1, 0));
    EXPECT_EQ(result.Places->GetPixel(2, 0) & 0xFFFF, 0xFFFFu);
    // Lights 0 and 1 are stored as 1, 0 and the single light as 1, 1. The last 0 is padding.
    EXPECT_EQ(SLights(result.Lists.begin(), result.Lists.begin() + 5), (SLights{ 1, 0, 1, 1, 0 }));
    EXPECT_EQ(result.Lists.size(), 65536u);
    EXPECT_EQ(result.PageNumbers->Layout().Width, 1u);
}

TEST(LightLists, TheStrongestEightOfManyRemain)
{
    // About 13 of the 40 lights reach each texel, so most lists are full and differ. Up to 160 *
    // 160 * 8 = 204,800 numbers need more than one page of 65,536.
    constexpr u32 kSide = 160, kLightCount = 40;
    std::mt19937 random(7);
    CHmsLightLists lists(kSide, kSide);
    std::vector<std::vector<std::pair<int, u16>>> all(kSide * kSide); // negated strengths, so the strongest come first
    for (u32 first = 0; first < kLightCount; first += 4) {
        std::vector<u32> image(kSide * kSide);
        for (size_t i = 0; i < image.size(); ++i)
            for (const u32 shift : { 16, 8, 0, 24 }) {
                const u32 strength = random() % 3 == 0 ? random() % 256 : 0;
                image[i] |= strength << shift;
                const u32 light = first + (shift == 16 ? 0 : shift == 8 ? 1 : shift == 0 ? 2 : 3);
                if (strength) all[i].emplace_back(-int(strength), u16(light));
            }
        lists.AddLights(*Strengths(kSide, kSide, image), first, 4);
    }
    const CHmsLightLists::SPacked result = lists.Build();
    EXPECT_GT(result.PageCount, 1u);
    for (u32 i = 0; i < all.size(); ++i) {
        // Among equal strengths the lower number comes first. This agrees with AddLights, which
        // gets the lights in ascending order and keeps the earlier one in front.
        std::ranges::sort(all[i]);
        SLights expected;
        for (const auto& [strength, light] : all[i])
            if (expected.size() < 8) expected.push_back(light);
        std::ranges::sort(expected);
        ASSERT_EQ(Decode(result, i % kSide, i / kSide), expected) << i;
    }
}
