/*
 * Compares sample offsets with fractions worked out by hand, and checks that the turned samples of
 * a grid cancel out, so that they do not shift the texel.
 */
#include "hms/lightmap/sub_sample.h"

#include <gtest/gtest.h>

TEST(SubSample, OffsetsAreSpreadAroundTheMiddle)
{
    EXPECT_EQ(SubSampleOffset({ 0, 2 }, { 3, 3 }), (GmVec2{ -1.f / 3, 1.f / 3 }));
    const GmVec2 corner = SubSampleOffsetRotated({ 0, 0 }, { 3, 3 });
    // The unturned corner is (-1/3, -1/3). Turning adds -1/9 to x and 1/9 to y.
    EXPECT_FLOAT_EQ(corner.x, -4.f / 9);
    EXPECT_FLOAT_EQ(corner.y, -2.f / 9);
    GmVec2 sum;
    for (u32 i = 0; i < 8; ++i) sum = sum + SubSampleOffsetRotated({ i % 4, i / 4 }, { 4, 2 });
    EXPECT_NEAR(sum.x, 0, 1e-6f);
    EXPECT_NEAR(sum.y, 0, 1e-6f);
}
