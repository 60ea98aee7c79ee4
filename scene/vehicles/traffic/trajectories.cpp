/*
 * Turns the lanes of a traffic graph into rows of poses that lie on the ground. BuildTrajectories
 * hands each usable lane to BuildTrajectory, which samples the curve and calls FitToGround for
 * each sample, and FitToGround casts one ray per wheel. The list that comes out has one entry per
 * spline of the graph, null where there is no trajectory, so one index works for both.
 */
#include "scene/vehicles/traffic/trajectories.h"

#include "hms/physics/coll_zone.h"
#include "plug/physics/surface_id.h"
#include "plug/traffic/spline_3d.h"
#include "plug/traffic/traffic_graph.h"
#include "plug/traffic/traffic_shaped_trajectory.h"

static GmVec3 FindGround(const CHmsCollZone& zone, const SGmRay& probe)
{
    // Water is ignored, so that a car stands on the bed below it and not on its surface.
    const SHmsCollFilter ground = { .GroupMask = SHmsCollItem::MaskOfGroup(SHmsCollItem::Build),
                                    .Surfaces = { .IgnoredSurfaceId = u8(ESurfaceId::Water) } };
    const SHmsCollHit hit = zone.FindFirstContact(ground, probe);
    // `Time` is a fraction of the ray: if the ray is 1024 long, 0.25 means 256 below its start.
    // Without a hit, the wheel stays at the height of the lane.
    return hit ? probe.Origin + probe.Displacement * hit.Time : probe.Origin;
}

GmTransQuat FitToGround(const CHmsCollZone& zone, const STrafficProbes& probes, const GmVec3& origin,
                        const GmVec3& direction)
{
    const bool hasDirection = !PointsAreNearlyEqual(direction, {});
    const GmVec3 ahead = hasDirection ? direction : GmVec3{ 0, 0, 1 }, aside = { ahead.z, 0, -ahead.x };
    std::array<GmVec3, 4> ground;
    for (size_t i = 0; i < ground.size(); ++i) {
        const GmVec3& wheel = probes.Wheels[i];
        ground[i] = FindGround(zone, { origin + ahead * wheel.z + aside * wheel.x, probes.Ray });
    }
    GmTransQuat pose;
    pose.Trans = (ground[0] + ground[1] + ground[2] + ground[3]) * 0.25f;
    if (!hasDirection) return pose;

    // These are the diagonals between the wheels. On level ground, with the default probes and a
    // car that looks along z, they are (-2, 0, 3) and (2, 0, 3). Their cross product (0, 12, 0)
    // points up; in the other order it would point down.
    GmVec3 up = Cross(ground[1] - ground[2], ground[0] - ground[3]);
    if (!up.Normalize()) up = { 0, 1, 0 };
    pose.Rot.SetFromMat3(GmMat3().SetFromUpDir(up, direction));
    return pose;
}

CMwNodRef<CPlugTrafficShapedTrajectory> BuildTrajectory(const CHmsCollZone& zone, const STrafficProbes& probes,
                                                        CPlugSpline3D& lane, bool isForward)
{
    lane.UpdateSamples();
    const std::span<const CFuncKeysTrans::SSample> samples = lane.GetSamples();
    const size_t count = samples.size();
    // The first point takes its rotation from points[1] below, so there must be at least two
    // samples.
    if (count < 2) return {};

    const CMwNodRef<CPlugTrafficShapedTrajectory> trajectory = new CPlugTrafficShapedTrajectory;
    trajectory->Closed = lane.IsClosed();
    auto& points = trajectory->Points;
    u32 hint = 0;
    for (const CFuncKeysTrans::SSample& sample : samples) {
        const auto [position, velocity, _] = lane.GetKeys().Evaluate(sample.Time, EFuncTransInterp::Cubic, &hint);
        GmVec3 direction = isForward ? velocity : -velocity;
        direction.Normalize();
        // Samples at 0, 10 and 30 get the distances 30, 20 and 0 on a backward lane. Reversing the
        // points at the end makes the distances rise again.
        const float distance = isForward ? sample.Distance : samples.back().Distance - sample.Distance;
        points.push_back({ distance, FitToGround(zone, probes, position, direction) });
    }

    // The curve has no useful direction at its start. So the first point gets the rotation of the next one or, on a
    // closed lane, one halfway between those of its two neighbours.
    const GmQuat &next = points[1].Pose.Rot, &last = points.back().Pose.Rot;
    points[0].Pose.Rot = trajectory->Closed ? GmQuat().Slerp(last, next, 0.5f) : next;
    if (!isForward) std::ranges::reverse(points);
    return trajectory;
}

std::vector<CMwNodRef<CPlugTrafficShapedTrajectory>>
BuildTrajectories(const CHmsCollZone& zone, const STrafficProbes& probes, const CPlugTrafficGraph& graph)
{
    // Each metre of a lane must be fitted to the ground, and a stranger's map may have lanes of any length. So the
    // length of all lanes together is limited.
    float distanceLeft = 300'000;
    const auto hasRoomFor = [&](const CPlugSpline3D& lane) {
        const float distance = lane.GetPolylineLength();
        return distance <= distanceLeft && (distanceLeft -= distance, true);
    };
    std::vector<CMwNodRef<CPlugTrafficShapedTrajectory>> trajectories;
    for (size_t i = 0; i < graph.Splines.size(); ++i) {
        const CPlugTrafficFlowDescriptor* const flow =
            i < graph.FlowDescriptors.size() ? graph.FlowDescriptors[i].Get() : nullptr;
        // hasRoomFor comes last because it takes the length of the lane off what is left. A lane
        // without a flow must not use that up.
        trajectories.push_back(graph.Splines[i] && flow && hasRoomFor(*graph.Splines[i])
                                   ? BuildTrajectory(zone, probes, *graph.Splines[i], flow->DrivingDirection)
                                   : nullptr);
    }
    return trajectories;
}
