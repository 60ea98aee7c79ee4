// The camera that takes the picture of a map, unless the author has chosen another.
#include "core/gm/gm_real.h"
#include "game/map/document/challenge.h"
#include "game/map/grid/map_grid.h"

// Puts the camera at 45 degrees above the target. It stands back by distance / 2 on both x and z,
// about 0.707 * distance along the ground, which equals its height. Fields other than the angles
// and the position keep their values.
SGameCtnThumbnailCamera CMapGrid::LookAt(const GmVec3& target, SGameCtnThumbnailCamera camera) const
{
    const float distance = m_CellGeometry.SquareHeight * float(m_Size.y) * 0.8f;
    camera.Pitch = camera.Yaw = kPi / 4;
    camera.Position = target + GmVec3{ -distance / 2, std::sin(kPi / 4) * distance, -distance / 2 };
    return camera;
}

SGameCtnThumbnailCamera CMapGrid::GetDefaultThumbnailCamera(const SGameCtnThumbnailCamera& camera) const
{
    const float size = m_CellGeometry.SquareSize;
    return LookAt({ float(m_Size.x) * size / 2, 0, float(m_Size.z) * size / 2 }, camera);
}

SGameCtnThumbnailCamera CMapGrid::GetThumbnailCameraOnBlocks(const SGameCtnThumbnailCamera& camera) const
{
    // Starts inside out, with the minimum at the map's size and the maximum at 0, so the first
    // block sets both.
    SBlockBox all{ { s32(m_Size.x), s32(m_Size.y), s32(m_Size.z) }, {} };
    bool isAny = false;
    for (const auto& block : m_Map.Blocks) {
        if (!block->IsKind(EBlockKind::Classic)) continue;
        isAny = true;
        const SBlockBox box = block->GetPlacedBox();
        all.Add(box.Min);
        all.Add(box.Max);
    }
    if (!isAny) return GetDefaultThumbnailCamera(camera);
    const auto& [min, max] = all;
    // The last cell is part of the box, hence the + 1: cells 0 to 1 have their middle at 1, the
    // border between them.
    const auto getMiddle = [](s32 first, s32 last) { return (float(first) + float(last) + 1) / 2; };
    // The floor of level m_GroundLevel - 1 is at height 0.
    return LookAt({ getMiddle(min.x, max.x) * m_CellGeometry.SquareSize,
                    (getMiddle(min.y, max.y) - float(m_GroundLevel - 1)) * m_CellGeometry.SquareHeight,
                    getMiddle(min.z, max.z) * m_CellGeometry.SquareSize },
                  camera);
}

bool CMapGrid::IsDefaultThumbnailCamera(const SGameCtnThumbnailCamera& camera) const
{
    const SGameCtnThumbnailCamera standard = GetDefaultThumbnailCamera();
    return camera.Position.IsNearlyEqual(standard.Position) && RealsAreNearlyEqual(camera.Yaw, standard.Yaw) &&
           RealsAreNearlyEqual(camera.Pitch, standard.Pitch);
}
