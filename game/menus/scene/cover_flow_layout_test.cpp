/*
 * Checks the steps of the spring, then the bent row and the jump of an item with the default
 * layout, and at last every arrangement and kind of zoom with steps and durations of 0.
 */
#include "game/menus/scene/cover_flow_layout.h"

#include <gtest/gtest.h>

TEST(CoverFlowLayout, ApproachesLikeASpringAtEveryFrameRate)
{
    float value = 0;
    // The last step starts with 0.00439 left, where the lowest pull of 0.25 gives a step of 0.075:
    // more than is left, so the target itself is returned.
    for (const float expected : { 0.3f, 0.551f, 0.75202f, 0.90141f, 0.99561f, 1.0f }) {
        value = ApproachSpring(3, 0.1f, 1, value);
        EXPECT_NEAR(value, expected, 1e-5f);
    }
    const auto getArrival = [](float frames) {
        float at = 0, way = 0;
        // The exact comparison can end the loop because ApproachSpring returns `target` itself on
        // arrival. `at` adds up seconds, so 30 and 240 frames per second must give about the same
        // result.
        for (; way != 1; at += 1 / frames) way = ApproachSpring(3, 1 / frames, 1, way);
        return at;
    };
    EXPECT_NEAR(getArrival(30), getArrival(240), 0.02f);
}

TEST(CoverFlowLayout, LinearRowTurnsItemsOnBothSides)
{
    const CGameCoverFlowDesc::SLayout layout;
    const struct {
        // Distances 1 and 2 differ in X but not in Angle, as the turn is complete one cell from
        // the middle.
        float Distance, X, Angle;
    } cases[] = { { 0, 0, 0 }, { 1, -0.666f, -1.1f }, { 2, -0.999f, -1.1f }, { -1, 0.666f, 1.1f } };
    for (const auto& each : cases) {
        const GmIso4 place = GetCoverFlowLocation(CGameCoverFlowDesc::Linear, layout, { .XFromMiddle = each.Distance });
        EXPECT_NEAR(place.Transl.x, each.X, 1e-5f);
        EXPECT_TRUE(GmMat3(place).IsNearlyEqual(GmMat3().RotateY(each.Angle))) << each.Distance;
    }
    EXPECT_NEAR(GetExtraCameraDistance(4.0f / 3, 2), 0.667f, 0.001f);
    EXPECT_EQ(GetExtraCameraDistance(2, 2), 0);
}

TEST(CoverFlowLayout, BumpIsHighestHalfwayThrough)
{
    const CGameCoverFlowDesc::SLayout layout;
    const auto getHeight = [&](u32 ms) {
        const SCoverFlowZoom zoom = { SCoverFlowZoom::Bump,
                                      SCoverFlowZoom::GetProgress(layout, SCoverFlowZoom::Bump, ms) };
        return GetCoverFlowLocation(CGameCoverFlowDesc::Grid, layout, { .Zoom = zoom }).Transl.y;
    };
    // This relies on a default TransitionDuration1 of 300 ms: 150 ms are a Progress of 0.5, and at
    // 300 ms GetProgress returns 1, where the height is 0 again.
    EXPECT_NEAR(getHeight(150), layout.BumpY, 1e-6f);
    EXPECT_LT(getHeight(100), getHeight(150));
    EXPECT_LT(getHeight(200), getHeight(150));
    EXPECT_NEAR(getHeight(300), 0, 1e-6f);
}

// The layout must yield finite positions even if all steps and durations of a description are 0.
TEST(CoverFlowLayout, LocationsStayFiniteWithoutStepsOrDurations)
{
    const CGameCoverFlowDesc::SLayout nothing = { .StepX = 0,
                                                  .StepY = 0,
                                                  .StepZ0 = 0,
                                                  .StepZ1 = 0,
                                                  .TransitionDuration0 = 0,
                                                  .TransitionDuration1 = 0,
                                                  .TransitionDuration2 = 0 };
    for (u32 arrangement = 0; arrangement < CGameCoverFlowDesc::ArrangementCount; ++arrangement)
        for (const auto kind : { SCoverFlowZoom::In, SCoverFlowZoom::Bump, SCoverFlowZoom::Out, SCoverFlowZoom::None })
            for (const float x : { -3.0f, 0.0f, 2.0f }) {
                // With no time passed and durations of 0, this would be 0 / 0 if GetProgress did
                // not return 1 first.
                const SCoverFlowZoom zoom = { kind, SCoverFlowZoom::GetProgress(nothing, kind, 0) };
                const GmIso4 place = GetCoverFlowLocation(
                    arrangement, nothing, { .XFromMiddle = x, .YFromMiddle = x, .Focus = 0.5f, .Zoom = zoom });
                EXPECT_TRUE(std::isfinite(SquaredLength(place.Transl)) && place.IsOrthonormal())
                    << arrangement << ' ' << kind << ' ' << x;
            }
}
