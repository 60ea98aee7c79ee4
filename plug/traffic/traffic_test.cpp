/*
 * Tests how traffic objects are stored, how a graph keeps its lanes and flows together, and how a
 * pose is found along a lane. The storage tests write chunks word by word, load them into new
 * objects and compare the members or the bytes saved again. The graph and trajectory tests mostly
 * build their objects in memory and query them.
 */
#include "plug/traffic/spline_3d.h"
#include "plug/traffic/traffic_graph.h"
#include "plug/traffic/traffic_object_params.h"
#include "plug/traffic/traffic_shaped_trajectory.h"
#include "plug/traffic/traffic_squares.h"
#include "tests/chunk_words.h"
#include "tests/fixtures.h"
#include "tests/members.h"
#include "tests/nearly.h"

TEST(Traffic, MembersAreSavedAndLoaded)
{
    ExpectMembersSurviveFile(CPlugTrafficFlowDescriptor::ClassInfo);
    ExpectMembersSurviveFile(CPlugTrafficObjectParams::ClassInfo);
    ExpectMembersSurviveFile(CPlugTrafficPathSquares::ClassInfo);
    // The chunk of a zone holds only its id, squares and grid measures, so the members listed here
    // do not come back from a file.
    ExpectMembersSurviveFile(CPlugTrafficZoneSquares::ClassInfo,
                             { "MinSpeed", "MaxSpeed", "MinSpeedDistance", "MaxSpeedDistance", "Acceleration",
                               "CurrentYaw", "CurrentPitch", "PitchSpeed", "YawSpeed" });
}

TEST(Traffic, OldChunksLoad)
{
    // Builds a chunk whose first 16 words differ only in the version. After the 9, which is the
    // model, come an identity matrix and the offset (0, 5, 0); `rest` follows them.
    const auto withOffset = [](u32 version, std::vector<SWord> rest) {
        rest.insert(rest.begin(), { version, 2.f, 1, 9, 1.f, 0, 0, 0, 1.f, 0, 0, 0, 1.f, 0, 5.f, 0 });
        return MakeStoredObject(0x090D1001, rest);
    };
    // The word 8 after the offset shows what each version reads: version 2 leaves PointDelay at 0,
    // version 4 takes the 8 for it, and version 5 also reads an acceleration of 3 in place of the
    // default 15.
    const CMwClassInfo& params = CPlugTrafficObjectParams::ClassInfo;
    const struct {
        const CMwClassInfo& Class;
        std::vector<u8> Chunk;
        const char* Members;
    } cases[] = {
        { CPlugTrafficFlowDescriptor::ClassInfo, MakeStoredObject(0x090DE000, { 0, 7.f, 0.5f, 0 }),
          "InitialRandSeed=42 MinVehiclesSpacing=2 Speed=7 Density=0.5 DrivingDirection=0" },
        { CPlugTrafficPathSquares::ClassInfo, MakeStoredObject(0x090D0001, { 0, 3, -1, 1, 4, 5, 6, 0, 0, 0, 0, 0 }),
          "Squares[0].z=6" },
        { params, MakeStoredObject(0x090D1000, { 2.f, 1 }), "DefaultSpeed=2 TrafficPathType=1 TrafficModel=0" },
        { params, withOffset(2, { 8 }), "TrafficModel=9 PointDelay=0" },
        { params, withOffset(4, { 8 }), "PointDelay=8 DefaultAcceleration=15 DefaultDecceleration=30" },
        { params, withOffset(5, { 8, 3.f }), "DefaultAcceleration=3 DefaultDecceleration=30" },
    };
    for (const auto& [info, chunk, members] : cases) {
        // Each case needs a new object, because members that the chunk lacks must show their
        // defaults.
        const CMwNodRef<CMwNod> nod = info.Factory();
        ASSERT_TRUE(Load(*nod, chunk)) << members;
        ExpectMembers(*nod, members);
    }
}

TEST(TrafficSquares, SquareSizeAndOffsetAreSavedAndLoaded)
{
    // The words 3 and 12 belong to the id, 1 is the number of squares, and 4, 5, 6 is the one
    // square. The square size and the ground height follow.
    const std::vector<u8> file = MakeStoredObject(0x090D2000, { 3, 12, 1, 4, 5, 6, 32.f, 8.f, 32.f, -72.f });
    CPlugTrafficZoneSquares zone;
    ASSERT_TRUE(Load(zone, file));
    EXPECT_EQ(zone.SquareSize, GmVec3(32, 8, 32));
    EXPECT_EQ(zone.GroundY, -72);
    EXPECT_EQ(Member<CFastString>(zone, "Name"), "#12");
    EXPECT_EQ(Save(zone), file);
}

static CPlugSpline3D* NewLane(std::initializer_list<GmVec3> points)
{
    CPlugSpline3D* const lane = new CPlugSpline3D;
    for (const GmVec3& point : points) lane->AddPoint(point);
    return lane;
}

TEST(TrafficGraph, LoadingDropsEmptyLanesAndAddsMissingFlows)
{
    CPlugTrafficGraph graph, loaded;
    // The empty lane lies in the middle, so the lane at x = 3 has to move from index 2 to 1. One
    // flow for three lanes leaves this lane without its own.
    graph.Splines = { NewLane({ { 1, 0, 0 } }), NewLane({}), NewLane({ { 3, 0, 0 } }) };
    graph.FlowDescriptors = { new CPlugTrafficFlowDescriptor };
    graph.FlowDescriptors[0]->Speed = 7;
    ASSERT_TRUE(Load(loaded, Save(graph)));
    ASSERT_EQ(loaded.Splines.size(), 2u);
    ASSERT_EQ(loaded.FlowDescriptors.size(), 2u);
    EXPECT_EQ(loaded.Splines[1]->GetPoint(0).x, 3);
    EXPECT_EQ(loaded.FlowDescriptors[0]->Speed, 7);
    // 50 is the default speed, so the added flow is a new one and no copy of the first, which has
    // 7.
    EXPECT_EQ(loaded.FlowDescriptors[1]->Speed, 50);
}

TEST(TrafficGraph, FindsALaneByItsEnds)
{
    CPlugTrafficGraph graph;
    graph.AddSpline(NewLane({ { 0, 0, 0 }, { 5, 0, 0 }, { 1, 0, 0 } }), new CPlugTrafficFlowDescriptor);
    // Adding a lane that the graph already has must change nothing; the next lane still gets index
    // 1.
    graph.AddSpline(graph.Splines[0].Get(), nullptr);
    graph.AddSpline(NewLane({ { 1, 0, 0 }, { 100, 0, 0 } }), new CPlugTrafficFlowDescriptor);
    const auto find = [&](float x) {
        bool isAtStart = false;
        const s32 lane = graph.FindSplineByEndPoint({ x, 0, 0 }, &isAtStart);
        return std::pair(lane, isAtStart);
    };
    // Near the origin the tolerance is about 0.002, so 0.0019 finds the start and 0.0021 finds
    // nothing.
    EXPECT_EQ(find(0.0019f), std::pair(0, true));
    EXPECT_EQ(find(0.0021f).first, -1);
    // The first lane passes x = 5, but only in its middle, which is not an end.
    EXPECT_EQ(find(5).first, -1);
    // Lane 0 ends where lane 1 starts. The lane with the lower index wins.
    EXPECT_EQ(find(1), std::pair(0, false));
    // The lane ends at x = 100. A point 0.19 m away still counts as its end, because the tolerance grows with the
    // coordinates.
    EXPECT_EQ(find(100.19f), std::pair(1, false));
    // Removing a lane also removes its flow, and lane 1 becomes lane 0, now found by its start.
    graph.RemoveSpline(0);
    EXPECT_EQ(find(1), std::pair(0, true));
    EXPECT_EQ(graph.FlowDescriptors.size(), 1u);
}

TEST(TrafficTrajectory, GivesThePoseAtAnyDistanceFromAnyCursor)
{
    CPlugTrafficShapedTrajectory way;
    // The cursor points past the end of an empty lane, which must give the default pose.
    u32 cursor = 5;
    EXPECT_EQ(way.GetLocationAt(1, &cursor), GmTransQuat());
    // A quaternion and its negative are the same rotation. Halfway from no turn to `negated` must
    // therefore be a turn by 0.5; blending without regard to the sign would miss it.
    const GmQuat turned = GmQuat().SetRotY(1), negated{ -turned.w, 0, -turned.y, 0 };
    way.Points = { { 0, { {}, { 0, 0, 0 } } }, { 10, { negated, { 10, 0, 0 } } }, { 20, { {}, { 10, 0, 8 } } } };
    EXPECT_NEARLY(way.GetLocationAt(5, &cursor).Rot, GmQuat().SetRotY(0.5f));
    EXPECT_EQ(way.GetLocationAt(25, &cursor).Trans, GmVec3(10, 0, 8));

    way.Closed = true;
    // The last two points are 20 - 10 = 10 apart, so the way back adds 10 to 20. Distance 25 is
    // then halfway back, at (5, 0, 4).
    EXPECT_EQ(way.GetLength(), 30);
    const std::pair<float, GmVec3> cases[] = {
        { -1, {} },          { 0, {} },    { 10, { 10, 0, 0 } }, { 15, { 10, 0, 4 } },
        { 25, { 5, 0, 4 } }, { 1e9f, {} }, { NAN, {} },
    };
    // With three points, the cursors 3 and ~0 are out of range, yet must give the same pose as the
    // others.
    for (const auto& [distance, position] : cases)
        for (u32 anyCursor : { 0u, 1u, 2u, 3u, ~0u })
            EXPECT_EQ(way.GetLocationAt(distance, &anyCursor).Trans, position) << distance;

    // Two points now share distance 0. Dividing by the gap between them would give NaN instead of
    // the first position.
    way.Points[1].Distance = 0;
    EXPECT_EQ(way.GetLocationAt(0, &cursor).Trans, GmVec3());
}
