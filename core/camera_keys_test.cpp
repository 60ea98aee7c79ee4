/*
 * Checks that a camera key survives the way to a location and back, that orbital and free keys
 * give the same location, and how keys and lenses are interpolated. The random generator has a
 * fixed seed, so each run tests the same keys.
 */
#include "core/camera_keys.h"

#include "core/archive.h"
#include "tests/fixtures.h"
#include "tests/nearly.h"

#include <random>

TEST(CameraKeys, SetFromLocationRestoresTheKey)
{
    std::mt19937 random(1);
    std::uniform_real_distribution<float> turn(-3.1f, 3.1f), pitch(-1.56f, 1.56f);
    SCameraFreeKey key = { { 1, 2, 3 }, 0.3f, 0.5f, 0.4f };
    for (u32 i = 0; i < 10'000; ++i) {
        SCameraFreeKey back;
        back.SetFromLocation(key.GetLocation());
        EXPECT_EQ(back.Position, key.Position);
        // Near a pitch of 90 degrees, yaw and roll turn about almost the same axis, so small
        // rounding errors in the matrix become larger errors in the angles.
        const float tolerance = std::fabs(key.Pitch) < 1.5f ? 1e-4f : 0.01f;
        EXPECT_LT(Length(GmVec3{ back.Pitch, back.Yaw, back.Roll } - GmVec3{ key.Pitch, key.Yaw, key.Roll }), tolerance)
            << key.Pitch << ' ' << key.Yaw << ' ' << key.Roll;
        key = { { 1, 2, 3 }, pitch(random), turn(random), turn(random) };
    }
    key = { {}, kPi / 2, 0.7f, 0 };
    SCameraFreeKey down;
    down.SetFromLocation(key.GetLocation());
    EXPECT_NEAR(down.Pitch, key.Pitch, 0.01f);
    EXPECT_NEAR(down.Yaw, key.Yaw, 0.01f);
    EXPECT_EQ(down.Roll, 0);
}

TEST(CameraKeys, OrbitalKeysConvertToFreeKeysAndInterpolate)
{
    const SCameraOrbitalKey key = { 10, 0.5f, 0.3f, { 1, 2, 3 } };
    EXPECT_LT(Length(key.GetLocation().Transl - key.GetFreeKey().GetLocation().Transl), 1e-5f);
    EXPECT_TRUE(key.GetLocation().GmMat3::IsNearlyEqual(key.GetFreeKey().GetLocation()));
    SCameraOrbitalKey between;
    between.SetInterpolated({ 1, 3, 0, {} }, { 1, -3, 0, {} }, 0.25f);
    // From 3 to -3 the shorter way leads through pi and is 2 * pi - 6 = 0.2832 long. A quarter of
    // it, 0.0708, is added to 3.
    EXPECT_NEAR(between.Yaw, 3.0707963f, 1e-6f);
}

TEST(CameraKeys, InterpolationTakesDistancesThatOnlyOneLensSets)
{
    SCameraLens a, b, between;
    a.NearZ = 1;
    b.NearZ = 3;
    b.FarZ = 100;
    b.Fov = 50;
    between.SetInterpolated(a, b, 0.25f);
    // Fov is 90 - 0.25 * 40 = 80 and NearZ is 1 + 0.25 * 2 = 1.5. FarZ is taken whole from `b`,
    // not mixed with the -1 of `a`.
    EXPECT_EQ(between, (SCameraLens{ 80, 10, 0.02f, -1, 1.5f, 100 }));
}
