#include "hms/physics/coll_zone.h"

// Returns the kind of water at the x and z of `point`. Returns 0 (no water) if the grid has an unknown kind there, or
// if WaterPlanes has planes but none for this kind.
u32 CHmsCollZone::GetWaterKind(const GmVec3& point) const
{
    constexpr u32 kLastKind = 2;
    const u32 kind = WaterGrid.CellAt({ point.x, point.z });
    return kind <= kLastKind && (WaterPlanes.empty() || kind <= WaterPlanes.size()) ? kind : 0;
}

bool CHmsCollZone::IsInWater(const GmVec3& point, float radius, float* top) const
{
    const u32 kind = GetWaterKind(point);
    const bool hasPlane = kind != 0 && !WaterPlanes.empty();
    const float level = hasPlane ? -WaterPlanes[kind - 1].D : WaterTop;
    if (top) *top = level;
    const bool isBelowTop = kind != 0 && point.y - radius < level;
    if (!WaterGrid.Contains({ point.x, point.z })) return isBelowTop; // the open sea has no bottom
    const float bottom = hasPlane ? level - (WaterTop - GetWaterBottom(kind)) : GetWaterBottom(kind);
    return (isBelowTop && bottom < point.y + radius) || point.y < AlwaysWaterBelow;
}

float CHmsCollZone::GetWaterDepth(const GmVec3& point, float* top) const
{
    if (WaterGrid.Cells.empty()) return 0;
    const u32 kind = GetWaterKind(point);
    if (kind == 0 || !(GetWaterBottom(kind) < point.y && point.y < WaterTop)) return -1;
    if (top) *top = WaterTop;
    return WaterTop - point.y;
}
