/*
 * Turns a map's data into three things that a scene needs: a flat grid of water for collisions, a
 * closed mesh around the off zone, and boxes of fog. The public functions do not depend on each
 * other, and all of them stop early if the map has no grid. Water goes to the collision zone, and
 * the other two go to the volume manager of the scene's zone. Fog takes the longest path: blocks
 * are sorted into one layer per height, each layer merges its columns into boxes, and each box is
 * handed on with its style and the state of its six faces.
 */
#include "game/scene/stage/scene_grids.h"

#include "core/gm/gm_byte_grid.h"
#include "core/log.h"
#include "function/day_time.h"
#include "game/map/decoration/decoration.h"
#include "game/map/document/challenge.h"
#include "game/map/grid/map_grid.h"
#include "game/resources.h"
#include "game/scene/game_scene.h"
#include "hms/mgr_vis_volume.h"
#include "hms/physics/coll_zone.h"
#include "hms/zone.h"
#include "motion/weather/manager_weathers.h"
#include "plug/geometry/visuals/visual_quads.h"
#include "plug/physics/gm_surf_mesh.h"
#include "plug/shading/shader_apply.h"
#include "scene/scene3d.h"

#include <bit>
#include <map>

void BuildWaterGrid(const CGameCtnChallenge& map, CGameScene& scene)
{
    CHmsCollZone* const zone = scene.GetMgrCollision();
    if (!zone || !map.Grid) return;
    const CGameCtnCollection& collection = *map.Collection;
    const SCellGeometry& cells = map.Grid->GetCellGeometry();
    const bool hasOneHeight = !collection.IsWaterMultiHeight;
    SByteGrid2d& grid = zone->WaterGrid;
    grid.CellSize = { cells.SquareSize, cells.SquareSize };
    grid.Origin = {};
    grid.CountX = map.Size.x;
    grid.CountZ = map.Size.z;
    // Water at several heights does not fit into a flat grid. Then the default and all cells stay
    // 0, so that the grid reports no water at all.
    grid.Default = hasOneHeight && collection.IsWaterOutsidePlayField;
    grid.Cells.assign(size_t(map.Size.x) * map.Size.z, 0);
    // Only the lowest cell of each column is asked for its zone. Cells are stored row by row: with
    // 48 cells along x, the column at x = 5 and z = 2 has the index 2 * 48 + 5 = 101.
    for (u32 z = 0; hasOneHeight && z < map.Size.z; ++z)
        for (u32 x = 0; x < map.Size.x; ++x)
            if (const CGameCtnZone* const ground = map.Grid->GetZoneAt({ x, 0, z }))
                grid.Cells[size_t(z) * map.Size.x + x] = u8(ground->WaterType);
    // The upper side of the cell layer at `BaseHeight`, hence the + 1. With a base height of 1 and
    // cells 8 m high, the level is 16 m above the grid's floor, and a `WaterTop` of -1 puts the
    // surface at 15 m.
    const float level = float(map.Decoration->DecoSize->BaseHeight + 1) * cells.SquareHeight + cells.GridFloorY;
    zone->WaterTop = level + collection.WaterTop;
    zone->WaterBottomDeep = level + collection.WaterBottomDeep;
    zone->WaterBottomShallow = level + collection.WaterBottomShallow;
    zone->AlwaysWaterBelow = collection.CameraMinHeight;
    const CHmsZone* const shown = scene.GetZone();
    // Without tiles, an empty list is assigned, which also removes the planes of an earlier call.
    zone->WaterPlanes = shown && shown->MRTileH > 0 ? shown->WaterPlanes : std::vector<GmPlane>();
}

// The off zone, where players may not go, gets no mesh if the mesh would have more faces than this. Maps come from
// strangers, and a few boxes with gaps between them could need far more.
static constexpr u32 kMaxOffZoneFaces = 2'000'000; // an off zone that covers the whole largest map has 1.95 million

// Only the count is of interest here. The buffer has one byte per cell of the grid and is thrown
// away afterwards.
static u32 CountFaces(const SGameCtnBoxVolume::SGrid& grid)
{
    std::vector<u8> faces(grid.Bytes.size());
    return GmGridExposedFaces(faces, grid.Bytes, grid.Size);
}

std::shared_ptr<const GmSurfMesh> BuildChallengeOffZone(CGameScene& scene, const CGameCtnChallenge& map,
                                                        CGameResources* resources)
{
    const CHmsZone* const zone = scene.GetZone();
    CHmsMgrVisVolume* const volumes = zone ? zone->VisVolumes.Get() : nullptr;
    // The old visual goes first, so that every early return below leaves nothing of the former map
    // on display.
    if (volumes) volumes->OffZoneVisual = nullptr;
    const SGameCtnBoxVolume& offZone = map.OutOfZoneVolume;
    if (offZone.Boxes.empty() || !map.Grid) return nullptr;
    const GmNat3 last = { map.Size.x - 1, map.Size.y - 1, map.Size.z - 1 };
    const SGameCtnBoxVolume::SGrid grid = offZone.Rasterize({}, last);
    // An empty raster is refused like one with too many faces. The check comes before the mesh is
    // built, because each face costs four vertices: the limit already allows 8 million of them.
    if (grid.Bytes.empty() || CountFaces(grid) > kMaxOffZoneFaces) {
        Log("[Map] The space beyond the play zone is divided too finely to be shown");
        return nullptr;
    }
    const SCellGeometry& cells = map.Grid->GetCellGeometry();
    const GmNat3& steps = offZone.Steps;
    const CMwNodRef<CPlugVisualQuads> quads = new CPlugVisualQuads;
    // One cell of the raster is one step, not one cell of the map. With 3 x 1 x 3 steps per cell
    // of 32 x 8 x 32 m, a step measures 10.67 x 8 x 10.67 m. A box from step 3 to step 8 in x and
    // z, one step high, has 6 * 6 * 2 + 4 * 6 = 96 faces.
    quads->AddCellFaces(
        grid.Bytes, grid.Size,
        { cells.SquareSize / float(steps.x), cells.SquareHeight / float(steps.y), cells.SquareSize / float(steps.z) },
        { 0, cells.GridFloorY, 0 }, { 1, 1, 1, 1 });

    const auto mesh = std::make_shared<GmSurfMesh>();
    for (const SPlugVisual3DVertex& vertex : quads->GetVertexArray()) mesh->Vertices.push_back(vertex.Pos);
    constexpr u8 kOffZoneSurface = 42;
    // Each quad has four vertices of its own, with 0 and 3 at opposite corners. The two triangles
    // pass their common edge in opposite directions, 1 to 2 and 2 to 1, so both face the same
    // side. The second quad gives 4, 5, 6 and 5, 7, 6.
    for (u32 first = 0; first < mesh->Vertices.size(); first += 4)
        for (const std::array<u32, 3>& corners : { std::array<u32, 3>{ 0, 1, 2 }, { 1, 3, 2 } }) {
            GmSurfMesh::STriangle& triangle = mesh->Triangles.emplace_back();
            for (u32 i = 0; i < 3; ++i) triangle.Vertices[i] = first + corners[i];
            triangle.SurfaceId = kOffZoneSurface;
        }
    mesh->Rebuild();

    // The mesh is complete here, so the caller gets it even if there is no manager that could show
    // it.
    if (!volumes) return mesh;
    if (resources) {
        volumes->OffZoneSurfaceShader = resources->OffZoneSurfaceShaderFid.GetOrLoad();
        volumes->OffZoneLayerShader = resources->OffZoneLayerShaderFid.GetOrLoad();
    }
    // Shaders from an earlier call still count if `resources` is null. Without a surface shader,
    // nothing is shown, but the mesh is returned all the same.
    if (volumes->OffZoneSurfaceShader) volumes->OffZoneVisual = quads.Get();
    return mesh;
}

namespace {

// The fog in one layer of the map's cells, which Merge turns into boxes.
class CFogLayer {
public:
    // The bits come in pairs for x, y and z, the lower side first; bit 3, the upper side in y, is
    // not used. A bit for a side in x or z means that the neighbour there has the same fog. `Open`
    // is set for each column with fog, so the `Faces` of such a column are never 0 once they have
    // been found.
    enum EFace : u8 { West = 1, East = 2, Open = 4, South = 16, North = 32 };
    struct SBox {
        const CPlugFogVolumeBox* Fog;
        u32 X, Z, EndX, EndZ;
        u8 Faces;
    };

    explicit CFogLayer(const GmNat3& size) : m_SizeX(size.x), m_SizeZ(size.z), m_Columns(size_t(size.x) * size.z) {}
    // Does not check the place, which must be inside the layer. A second fog at the same place
    // replaces the first.
    void Set(u32 x, u32 z, const CPlugFogVolumeBox* fog) { At(x, z).Fog = fog; }

    // Empties the layer: each column goes into exactly one box and is cleared on the way.
    std::vector<SBox> Merge()
    {
        // All faces must be known before the first box is taken. TakeBox clears columns, and their
        // neighbours would then look as if they had no fog beside them.
        for (u32 z = 0; z < m_SizeZ; ++z)
            for (u32 x = 0; x < m_SizeX; ++x)
                if (SColumn& column = At(x, z); column.Fog) column.Faces = FindFaces(x, z);
        std::vector<SBox> boxes;
        // Because of this order, the first column found is the corner of its box with the lowest x
        // and z, so boxes only need to grow upwards.
        for (u32 z = 0; z < m_SizeZ; ++z)
            for (u32 x = 0; x < m_SizeX; ++x)
                if (At(x, z).Fog) boxes.push_back(TakeBox(x, z));
        return boxes;
    }

private:
    struct SColumn {
        const CPlugFogVolumeBox* Fog = nullptr;
        u8 Faces = 0;
    };
    SColumn& At(u32 x, u32 z) { return m_Columns[size_t(z) * m_SizeX + x]; }
    // Also false for columns that are empty or already taken, as their `Faces` are 0.
    bool HasFaces(u32 x, u32 z, u8 faces) { return At(x, z).Faces == faces; }

    // Fogs are compared by address, so two objects with equal values count as different. In a lone
    // row of three, the columns get 6, 7 and 5. As these differ, the row stays three boxes.
    u8 FindFaces(u32 x, u32 z)
    {
        const CPlugFogVolumeBox* const fog = At(x, z).Fog;
        u8 faces = Open;
        if (x > 0 && At(x - 1, z).Fog == fog) faces |= West;
        if (x + 1 < m_SizeX && At(x + 1, z).Fog == fog) faces |= East;
        if (z > 0 && At(x, z - 1).Fog == fog) faces |= South;
        if (z + 1 < m_SizeZ && At(x, z + 1).Fog == fog) faces |= North;
        return faces;
    }

    // Takes a box out of the grid: the column at `x` and `z`, and neighbours with the same fog and the same `Faces`.
    // The box only grows along x if `first` has the same fog on both sides in x. Then the next column has this fog,
    // too, and only its `Faces` must be compared. The same holds for z.
    SBox TakeBox(u32 x, u32 z)
    {
        const SColumn first = At(x, z);
        SBox box = { first.Fog, x, z, x + 1, z + 1, first.Faces };
        const auto isBetween = [&](u8 sides) { return (first.Faces & sides) == sides; };
        while (isBetween(West | East) && box.EndX < m_SizeX && HasFaces(box.EndX, z, first.Faces)) ++box.EndX;
        // The box has its full width by now and grows by whole rows only. In a square of 5 x 5
        // columns, the inner 3 x 3 have all neighbours and `Faces` of 55, and they become one box.
        // With four corners and four sides, that makes nine boxes.
        const auto isRowAlike = [&] {
            for (u32 each = x; each < box.EndX; ++each)
                if (!HasFaces(each, box.EndZ, first.Faces)) return false;
            return true;
        };
        while (isBetween(South | North) && box.EndZ < m_SizeZ && isRowAlike()) ++box.EndZ;
        for (u32 row = z; row < box.EndZ; ++row)
            for (u32 each = x; each < box.EndX; ++each) At(each, row) = {};
        return box;
    }

    const u32 m_SizeX, m_SizeZ;
    std::vector<SColumn> m_Columns; // x runs fastest
};

// Keeps the exact bits of the floats, so nothing is rounded: 1.0f is stored as 0x3F800000.
CHmsMgrVisVolume::SStyle StyleOf(const SFogMatter& matter, u32 key)
{
    const GmColor& color = matter.ColorLinear;
    return { { std::bit_cast<u32>(matter.Density), std::bit_cast<u32>(color.r), std::bit_cast<u32>(color.g),
               std::bit_cast<u32>(color.b) },
             key };
}

// The list is empty if the scene has no weather manager, or if the manager has no day time.
std::vector<CHmsMgrVisVolume::SStyle> GetStylesOfWeather(const CGameScene& scene)
{
    const auto* const weathers =
        static_cast<CMotionManagerWeathers*>(scene.GetScene()->FindMotionManager(ClassIdOf<CMotionManagerWeathers>));
    const CFuncDayTime* const day = weathers ? weathers->GetFuncDayTime().Get() : nullptr;
    std::vector<CHmsMgrVisVolume::SStyle> styles;
    for (u32 i = 0; day && i < day->FogMatterCount; ++i)
        styles.push_back(StyleOf(day->FogMatters[i], day->FogMatters[i].Id.Value));
    return styles;
}

} // namespace

void BuildBlockVisVolumes(CGameScene& scene, const CGameCtnChallenge& map, bool evenIfFogIsUnchanged)
{
    const CHmsZone* const zone = scene.GetZone();
    CHmsMgrVisVolume* const volumes = zone ? zone->VisVolumes.Get() : nullptr;
    // The styles of the weather are read anew only below this line. If nothing but the weather has
    // changed, the caller must therefore pass `evenIfFogIsUnchanged`.
    if (!volumes || !(volumes->AreVolumesOutdated || evenIfFogIsUnchanged) || !map.Grid) return;
    volumes->AreVolumesOutdated = false;
    volumes->ClearVolumes();
    volumes->Styles = GetStylesOfWeather(scene);

    std::map<u32, CFogLayer> layers;
    // A layer is created when the first fog at its height turns up. Fog is not merged across
    // heights, so two blocks on top of each other give two boxes. The size check protects `Set`,
    // which writes without one.
    for (const CMwNodRef<CGameCtnBlock>& block : map.Blocks)
        if (block->BlockInfo && block->BlockInfo->FogVolumeBox && map.Grid->IsInSize(block->Coord))
            layers.try_emplace(block->Coord.y, map.Size)
                .first->second.Set(block->Coord.x, block->Coord.z, block->BlockInfo->FogVolumeBox.Get());

    const SCellGeometry& cells = map.Grid->GetCellGeometry();
    for (auto& [y, layer] : layers)
        for (const CFogLayer::SBox& merged : layer.Merge()) {
            const CPlugFogVolumeBox& fog = *merged.Fog;
            const float floor = float(y) * cells.SquareHeight + cells.GridFloorY;
            GmBoxAligned box;
            // `EndX` and `EndZ` lie one past the last column, so they give the far side directly:
            // columns 1 to 3 have an end of 4 and reach from 32 to 128 m if squares measure 32 m.
            box.SetMinMax(
                { float(merged.X) * cells.SquareSize, floor + fog.OffsetMinY, float(merged.Z) * cells.SquareSize },
                { float(merged.EndX) * cells.SquareSize, floor + fog.OffsetMaxY,
                  float(merged.EndZ) * cells.SquareSize });
            // The shift is done before the `&`. Faces of 7 give 1, 1, 0 for the lower sides in x,
            // y and z, and 1, 0, 0 for the upper ones.
            const auto face = [&](u32 bit) { return float(merged.Faces >> bit & 1); };
            const CHmsMgrVisVolume::SStyle own =
                fog.Matter ? StyleOf(fog.Matter->Matter, CHmsMgrVisVolume::kNoStyle) : CHmsMgrVisVolume::SStyle();
            // `own` ends with this pass of the loop, so the pointer to it is only good during the
            // call.
            volumes->AddVolume(box, { fog.Matter ? &own : nullptr, fog.MatterId.Value }, { face(0), face(2), face(4) },
                               { face(1), face(3), face(5) });
        }
}
