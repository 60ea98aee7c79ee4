/*
 * Checks that the angles found for a direction and a side rebuild a rotation with these two and
 * their cross product as axes.
 */
#include "core/gm/gm_angles.h"

#include "tests/nearly.h"

TEST(YawPitchRoll, RotatesTheAxesOntoDirAndSide)
{
    // The signs in the second case lead to a pitch past half a turn, those in the third to such a
    // yaw and roll.
    const struct {
        GmVec3 Dir, Side;
    } cases[] = {
        { { 0, 0, 1 }, { 1, 0, 0 } },
        { { 0.48f, 0.6f, 0.64f }, { 0.8f, 0, -0.6f } },
        { { -0.48f, -0.6f, 0.64f }, { 0.36f, -0.8f, -0.48f } },
        { { 0.6f, 0, -0.8f }, { 0.48f, 0.8f, 0.36f } },
    };
    for (const auto& [dir, side] : cases) {
        const GmMat3 rotation = GetYawPitchRollFromDirSide(dir, side).GetRotation();
        EXPECT_NEARLY(rotation, GmMat3().SetFromAxes(side, Cross(dir, side), dir));
    }
    EXPECT_EQ(GetYawPitchRollFromDirSide({}, { 1, 0, 0 }).GetRotation(), GmMat3().Scale(0));
}
