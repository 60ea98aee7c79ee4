/*
 * Checks the transforms that solid constants compute and the exact register components in which
 * they are stored.
 */
#include "hms/solid_vis_cst.h"

#include <gtest/gtest.h>

TEST(SolidVisCst, MapsTheSolidsRectangleOntoItsPlaceInTheAtlas)
{
    CHmsSolidVisCst_Static constants;
    constants.LightMapRect = { 128, 64, 256, 128 };
    constants.SetLightMapTransformFromRect({ 1024, 512 }, { 0.25f, 0.5f, 0.75f, 1 });
    // The rectangle is 0.5 wide and its place covers 256 / 1024 = 0.25 of the atlas, hence the
    // scale 0.5. The x offset is 128 / 1024 - 0.25 * 0.5 = 0.
    EXPECT_EQ(constants.GetLightMapTransform(), (GmScaleOffset2{ { 0.5f, 0.5f }, { 0, -0.125f } }));
    EXPECT_EQ(constants.FindConstant(EGpuConstant(227))[1], (GmVec4{ 0, 0.5f, 0, -0.125f }));
    EXPECT_FALSE(constants.GetLightMapTransform(EHmsLightMapSet::Second));

    // The solid's rectangle has no width, so that every x is mapped to the left edge of LightMapRect.
    constants.SetLightMapTransformFromRect({ 1024, 512 }, { 0.25f, 0.5f, 0.25f, 1 }, EHmsLightMapSet::Second);
    // Only x collapses: its scale is 0 and its offset is 128 / 1024 = 0.125, while y is as before.
    EXPECT_EQ(constants.GetLightMapTransform(EHmsLightMapSet::Second),
              (GmScaleOffset2{ { 0, 0.5f }, { 0.125f, -0.125f } }));
    EXPECT_EQ(constants.FindConstant(EGpuConstant(238)).size(), 2u);
}

TEST(SolidVisCst, SpritesGetTheirOffsetsExchanged)
{
    CHmsSolidVisCst_Static constants;
    EXPECT_FALSE(constants.GetAllocTransform());
    const GmScaleOffset2 transform = { { 1, 2 }, { 3, 4 } };
    constants.SetAllocTransform(transform);
    // Reading the raw register catches a swap that a matching mistake in setter and getter would
    // hide.
    EXPECT_EQ(constants.GetOrAddConstant(EGpuConstant(240))[0], (GmVec4{ 1, 2, 4, 3 }));
    EXPECT_EQ(constants.GetAllocTransform(), transform);
}
