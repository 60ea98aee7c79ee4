/*
 * Checks movement towards a target, the blending of poses, and intersections and distances of
 * simple shapes. The distance of two segments is compared with a brute-force search, the other
 * results with values worked out by hand. The tests share no state.
 */
#include "core/gm/gm_motion.h"

#include "core/gm/gm_distance.h"
#include "tests/nearly.h"

#include <random>

TEST(Motion, StopsAtItsTarget)
{
    float value = 0;
    GmApproach(&value, 1, 2, 0.75f);
    EXPECT_EQ(value, 1);
    const GmApproachParams params = { 10, 1, 5 };
    const struct {
        float From, To, Step, Result;
    } cases[] = { { 0, 0.05f, 1, 0.05f }, { 0, 10, 0.1f, 0.5f }, { 10, 0, 0.1f, 9.5f } };
    for (const auto& [from, to, step, result] : cases) {
        value = from;
        GmApproachProportional(&value, to, params, params, step);
        EXPECT_FLOAT_EQ(value, result);
    }
}

TEST(Motion, BlendsPosesTheShortWay)
{
    const GmTransQuat a = { GmQuat().SetRotY(0.5f), { 1, 0, 0 } };
    // `b` is `a` with all four signs reversed, which is the same rotation. Blending the plain
    // numbers would give 0.25 a - 0.75 a = -0.5 a, so the signs have to be aligned first.
    const GmTransQuat b = { { -a.Rot.w, -a.Rot.x, -a.Rot.y, -a.Rot.z }, { 3, 0, 0 } };
    GmTransQuat blended;
    const u16 first = 0;
    GmTransQuatBlendIndexed({ &a, 1 }, { &b, 1 }, { &first, 1 }, 0.75f, { &blended, 1 });
    EXPECT_TRUE(blended.Rot.IsNearlyEqual(a.Rot));
    EXPECT_EQ(blended.Trans, GmVec3({ 2.5f, 0, 0 }));
}

TEST(Distance, IntersectsTwoSpheresAndACircleWithAPlane)
{
    GmCircle circle;
    ASSERT_TRUE(GmSphereSphereIntersect({ {}, 1 }, { { 1, 0, 0 }, 1 }, &circle));
    EXPECT_FLOAT_EQ(circle.Radius, 0.8660254f);
    EXPECT_EQ(circle.Center, GmVec3({ 0.5f, 0, 0 }));
    EXPECT_FALSE(GmSphereSphereIntersect({ {}, 1 }, { { 2, 0, 0 }, 1 }, &circle));

    std::array<GmVec3, 2> points;
    // The plane y = 0 goes through the centre, so the points lie a diameter apart. The plane y = 1
    // below misses the circle, whose radius is 0.866.
    EXPECT_EQ(GmCirclePlaneIntersect(circle, { { 0, 1, 0 }, 0 }, points), 2u);
    EXPECT_FLOAT_EQ(Length(points[0] - points[1]), 2 * circle.Radius);
    EXPECT_EQ(GmCirclePlaneIntersect(circle, { { 0, 1, 0 }, -1 }, points), 0u);
}

// The expected distance is the least one from many points of the first segment to the second segment.
TEST(Distance, FindsTheLeastDistanceOfTwoSegments)
{
    std::mt19937 random(1);
    std::uniform_real_distribution<float> at(-2, 2);
    for (u32 i = 0; i < 1000; ++i) {
        GmSegment a = { { at(random), at(random), at(random) }, { at(random), at(random), at(random) }, 1 };
        GmSegment b = { { at(random), at(random), at(random) }, { at(random), at(random), at(random) }, 0.5f };
        if (!a.Dir.Normalize() || !b.Dir.Normalize()) continue;
        // Makes some pairs parallel, which have no single pair of closest points.
        if (i % 4 == 0) b.Dir = a.Dir;
        float least = 1e9f;
        for (s32 step = -200; step <= 200; ++step) {
            const GmVec3 point = a.Center + a.Dir * (float(step) / 200);
            least = std::min(least, Length(point - GmSegmentClosestPoint(b, point)));
        }
        const float distance = std::sqrt(GmSegmentSegmentDistanceSquared(a, b));
        // The samples are 0.005 apart, so one lies within 0.0025 of the closest point. The sampled
        // distance exceeds the true one by no more than that, and is smaller only through
        // rounding.
        EXPECT_LT(distance, least + 1e-5f);
        EXPECT_GT(distance, least - 0.006f);
    }
}
