#include "plug/vehicle/vehicle_vis_quality.h"

#include "plug/geometry/visuals/vertex_stream.h"
#include "plug/geometry/visuals/visual.h"

SPlugVehicleZoneBinding FindTwoNearestZones(std::span<const GmVec3> points, const GmVec3& position)
{
    // The upper half of a key is a squared distance, the lower half the number of the zone. Keys can be compared as
    // plain numbers and without branches, which matters because bodies can have a hundred thousand vertices.
    constexpr u64 kNone = u64(std::bit_cast<u32>(std::numeric_limits<float>::max())) << 32;
    u64 best = kNone, second = kNone;
    for (u32 zone = 0; zone < points.size(); ++zone) {
        const u64 key = u64(std::bit_cast<u32>(SquaredLength(points[zone] - position))) << 32 | zone;
        second = std::min(second, std::max(best, key));
        best = std::min(best, key);
    }
    SPlugVehicleZoneBinding binding = { { u8(best), u8(second) } };
    const float d1 = std::bit_cast<float>(u32(best >> 32)), d2 = std::bit_cast<float>(u32(second >> 32));
    if (const float sum = d1 + d2; sum > 0 && sum < std::numeric_limits<float>::max()) {
        binding.Weights[0] = 1 - d1 / sum;
        binding.Weights[1] = 1 - d2 / sum;
    }
    return binding;
}

SPlugVehicleGlassGeometry SPlugVehicleVisQuality::GetGlassGeometry(const SPlugVehicleGlassPart& pane) const
{
    if (!Solid || pane.ShadedGeomIndex < 0) return {};
    const CPlugVisual& visual = *Solid->ShadedGeoms[u32(pane.ShadedGeomIndex)].Visual;
    return { visual.VertexStreams[0]->FindVertexData(EPlugVertexUsage::Position),
             visual.GetIndexArray().subspan(pane.FirstIndex, pane.IndexCount) };
}
