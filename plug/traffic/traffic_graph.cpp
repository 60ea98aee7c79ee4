/*
 * Keeps the lanes and their flows in two lists that belong together by index. The lists are stored
 * separately, so OnArchiveRead rebuilds them after loading through AddSpline, which adds to both
 * or to neither. RemoveSpline takes the same index out of both, and FindSplineByEndPoint looks
 * only at lanes that have points.
 */
#include "plug/traffic/traffic_graph.h"

#include "core/gm/gm_distance.h"
#include "plug/physics/strict_version.h"
#include "plug/traffic/spline_3d.h"

// clang-format off
MW_CLASS_TABLE(CPlugTrafficFlowDescriptor) = {
    .ClassId = 0x090DE000,
    .Factory = MwNew<CPlugTrafficFlowDescriptor>,
    .Members = {
        FIELD(InitialRandSeed),
        FIELD(InitialOffset),
        FIELD(Speed),
        FIELD(Density),
        FIELD(MinVehiclesSpacing),
        FIELD(DrivingDirection),
    },
    .Chunks = {
        {0x000, kSaved, [](Self& flow, CClassicArchive& archive) {
            const u32 version = DoKnownVersion(archive, 1);
            // These three fields come first in version 1, ahead of the older ones. A version 0
            // file leaves them at their present values.
            if (version >= 1) DoFields(archive, flow.InitialRandSeed, flow.InitialOffset, flow.MinVehiclesSpacing);
            DoFields(archive, flow.Speed, flow.Density, flow.DrivingDirection);
        }},
    },
};

MW_CLASS_TABLE(CPlugTrafficGraph) = {
    .ClassId = 0x090DF000,
    .Factory = MwNew<CPlugTrafficGraph>,
    .Members = {
        NODE(Splines, CPlugSpline3D),
        NODE(FlowDescriptors, CPlugTrafficFlowDescriptor),
    },
    .Chunks = {
        {0x000, kSaved, [](Self& graph, CClassicArchive& archive) {
            DoKnownVersion(archive, 0);
            archive.DoNodList(&graph.Splines);
            archive.DoNodList(&graph.FlowDescriptors);
        }},
    },
};
// clang-format on

static bool IsUsable(const CMwNodRef<CPlugSpline3D>& spline) { return spline && spline->GetPointCount() > 0; }

// Removes lanes that cannot be used, so that a map opens even if its traffic is damaged.
void CPlugTrafficGraph::OnArchiveRead()
{
    // Both lists are emptied first, so that AddSpline can fill them again from the start.
    const auto splines = std::exchange(Splines, {});
    auto flows = std::exchange(FlowDescriptors, {});
    // Surplus flows are cut off and absent ones become null, to be replaced by default flows. With
    // three lanes, the second without points, and one flow, two lanes remain: the first with its
    // flow, the third with a new one.
    flows.resize(splines.size());
    for (size_t i = 0; i < splines.size(); ++i)
        if (IsUsable(splines[i]))
            AddSpline(splines[i].Get(), flows[i] ? flows[i].Get() : new CPlugTrafficFlowDescriptor);
}

void CPlugTrafficGraph::AddSpline(CPlugSpline3D* spline, CPlugTrafficFlowDescriptor* flow)
{
    if (!spline || !flow) return;
    Splines.emplace_back(spline);
    FlowDescriptors.emplace_back(flow);
}

void CPlugTrafficGraph::RemoveSpline(u32 index)
{
    // Each list has its own check, because both are public and may differ in length.
    if (index < Splines.size()) Splines.erase(Splines.begin() + index);
    if (index < FlowDescriptors.size()) FlowDescriptors.erase(FlowDescriptors.begin() + index);
}

s32 CPlugTrafficGraph::FindSplineByEndPoint(const GmVec3& point, bool* isAtStart) const
{
    constexpr float kTolerance = 0.002f;
    for (u32 i = 0; i < Splines.size(); ++i) {
        if (!IsUsable(Splines[i])) continue;
        const CPlugSpline3D& spline = *Splines[i];
        // On a closed lane both ends match, and the start wins.
        const bool isFirst = PointsAreNearlyEqual(point, spline.GetPoint(0), kTolerance);
        if (!isFirst && !PointsAreNearlyEqual(point, spline.GetPoint(spline.GetPointCount() - 1), kTolerance)) continue;
        *isAtStart = isFirst;
        return s32(i);
    }
    // `isAtStart` is left unwritten here, so callers must look at the index first.
    return -1;
}
