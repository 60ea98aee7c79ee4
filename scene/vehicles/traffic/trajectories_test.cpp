/*
 * Builds trajectories over a sloping ground with a sheet of water above it, and compares their
 * poses with values worked out by hand. The fixture sets up the zone once per test, and Build
 * makes a lane from a few points that lie well above the ground, so a right height can only come
 * from the rays.
 */
#include "scene/vehicles/traffic/trajectories.h"

#include "hms/physics/coll_zone.h"
#include "plug/traffic/spline_3d.h"
#include "plug/traffic/traffic_graph.h"
#include "plug/traffic/traffic_shaped_trajectory.h"
#include "tests/collision_shapes.h"
#include "tests/nearly.h"

namespace {

struct TrafficTrajectories : testing::Test {
    TrafficTrajectories() // the ground is y = z / 2
    {
        GmIso4 slope;
        // The normal (0, 2, -1) is perpendicular to (0, 1, 2), so the ground rises by 1 for every
        // 2 along z.
        slope.SetFromUpDir({ 0, 2, -1 }, { 0, 0, 1 });
        Zone.AddItem(Floor(100), 0, nullptr, EHmsCollCategory::Static, SHmsCollItem::Build, slope);
        // The water lies between the lanes at y = 99 and the slope. If the rays stopped at it, the
        // cars would stand at y = 90.
        Zone.AddItem(Floor(100, ESurfaceId::Water), 0, nullptr, EHmsCollCategory::Static, SHmsCollItem::Build,
                     { {}, { 0, 90, 0 } });
        Zone.UpdateStatic();
    }
    auto Build(std::initializer_list<GmVec3> points, bool isForward = true)
    {
        const CMwNodRef<CPlugSpline3D> lane = new CPlugSpline3D;
        for (const GmVec3& point : points) lane->AddPoint(point);
        return BuildTrajectory(Zone, {}, *lane, isForward);
    }
    static GmVec3 Ahead(const CPlugTrafficShapedTrajectory::SPoint& point)
    {
        return GmVec3{ 0, 0, 1 }.RotateByQuat(point.Pose.Rot);
    }

    CHmsCollZone Zone;
};

} // namespace

TEST_F(TrafficTrajectories, FollowTheGround)
{
    for (const float direction : { 1.f, -1.f }) {
        const auto way = Build({ { 3, 99, 10 }, { 3, 99, 20 }, { 3, 99, 40 } }, direction > 0);
        ASSERT_TRUE(way);
        const auto& points = way->Points;
        ASSERT_GT(points.size(), 30u);
        EXPECT_FLOAT_EQ(points.front().Distance, 0);
        EXPECT_NEAR(points.back().Distance, 30, 1); // the last sample of a spline lies up to 1 m before its end
        EXPECT_NEAR(points.front().Pose.Trans.z, direction > 0 ? 10 : 40, 1);
        for (size_t i = 0; i < points.size(); ++i) {
            const GmVec3& place = points[i].Pose.Trans;
            EXPECT_NEAR(place.x, 3, 1e-3f);
            EXPECT_NEAR(place.y, place.z / 2, 1e-3f);
            // The slope direction (0, 1, 2) has the length 2.236, which gives 0.44721 and 0.89443.
            // The curve itself is level, so this also shows that the car tilts with the ground. A
            // backward car looks down the slope.
            EXPECT_LT(Distance(Ahead(points[i]), GmVec3{ 0, 0.44721f, 0.89443f } * direction), 1e-3f) << i;
            if (i) EXPECT_GT(points[i].Distance, points[i - 1].Distance);
        }
    }
}

TEST_F(TrafficTrajectories, ALoopTurnsSmoothlyThroughItsStart)
{
    for (const bool isForward : { true, false }) {
        const auto way = Build({ { 0, 99, 0 }, { 20, 99, 0 }, { 20, 99, 20 }, { 0, 99, 20 }, { 0, 99, 0 } }, isForward);
        ASSERT_TRUE(way);
        EXPECT_TRUE(way->Closed);
        const auto& points = way->Points;
        // The start of the curve is the first point of a forward way, but the last one of a
        // backward way, whose points are reversed. The indices of the neighbours wrap around the
        // end for the same reason.
        const size_t start = isForward ? 0 : points.size() - 1;
        const GmVec3 before = Ahead(points[(start + points.size() - 1) % points.size()]),
                     after = Ahead(points[(start + 1) % points.size()]);
        GmVec3 between = before + after;
        between.Normalize();
        EXPECT_LT(Distance(Ahead(points[start]), between), 0.05f);
    }
}

TEST_F(TrafficTrajectories, WithoutGroundACarStandsAtItsLane)
{
    EXPECT_FALSE(Build({ { 0, 0, 0 } }));
    const CHmsCollZone nothing;
    // In an empty zone the rays return their own starts. Their mean is the origin, and the car
    // stands upright.
    const GmTransQuat pose = FitToGround(nothing, {}, { 500, 7, 0 }, { 1, 0, 0 });
    EXPECT_NEARLY(pose.Trans, (GmVec3{ 500, 7, 0 }));
    EXPECT_NEARLY((GmVec3{ 0, 0, 1 }.RotateByQuat(pose.Rot)), (GmVec3{ 1, 0, 0 }));
    EXPECT_EQ(FitToGround(nothing, {}, { 500, 7, 0 }, {}), (GmTransQuat{ {}, { 500, 7, 0 } }));
}

TEST_F(TrafficTrajectories, LaneWithoutTrajectoryKeepsItsPlaceInTheList)
{
    CPlugTrafficGraph graph;
    for (const bool isForward : { true, false }) {
        CPlugTrafficFlowDescriptor* const flow = new CPlugTrafficFlowDescriptor;
        flow->DrivingDirection = isForward;
        CPlugSpline3D* const lane = new CPlugSpline3D;
        lane->AddPoint({ 0, 99, 0 });
        graph.AddSpline(lane, flow);
        if (isForward) continue; // the forward lane has a single point, so nobody can drive on it
        lane->AddPoint({ 0, 99, 10 });
    }
    const auto ways = BuildTrajectories(Zone, {}, graph);
    ASSERT_EQ(ways.size(), 2u);
    EXPECT_FALSE(ways[0]);
    // The second lane runs towards positive z but its flow is backward, so the car looks towards
    // negative z.
    EXPECT_LT(Ahead(ways[1]->Points[0]).z, 0);
}

// A lane that is too long gets no trajectory, because each metre costs time. The other lanes of the map still get
// theirs.
TEST_F(TrafficTrajectories, TooLongLanesGetNoTrajectory)
{
    CPlugTrafficGraph graph;
    // The first length is far above the limit of 300,000 for all lanes together. As a refused lane
    // uses up nothing, the 50 m of the second one still fit.
    for (const float length : { 1e7f, 50.f }) {
        const CMwNodRef<CPlugSpline3D> lane = new CPlugSpline3D;
        for (const float z : { 0.f, length }) lane->AddPoint({ 0, 0, z });
        graph.Splines.push_back(lane);
        graph.FlowDescriptors.push_back(new CPlugTrafficFlowDescriptor);
    }
    const auto ways = BuildTrajectories(Zone, {}, graph);
    ASSERT_EQ(ways.size(), 2u);
    EXPECT_FALSE(ways[0]);
    EXPECT_TRUE(ways[1]);
}
