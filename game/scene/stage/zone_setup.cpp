/*
 * Turns the size and the collection, decoration and mood of a map into settings of its scene. The
 * grid functions are plain arithmetic on blocks, and their results are converted to world units
 * before the vertex packer gets them. `SetUpPhysics` creates the managers first, then fills the
 * collision zone with the surroundings. `SetUpLightAndEffects` configures the default zone, the
 * effects, the water, the packer and the decals, most of which a dedicated server skips. Several
 * values go into static members, so they hold for every scene until the next map is set up.
 */
#include "game/scene/stage/zone_setup.h"

#include "function/shader_layer_uv.h"
#include "game/map/decoration/decoration.h"
#include "game/map/document/challenge.h"
#include "game/map/grid/map_grid.h"
#include "hms/item.h"
#include "hms/lightmap/light_map.h"
#include "hms/mgr_vis_dyna.h"
#include "hms/mgr_vis_volume.h"
#include "hms/packer/zone_vpacker.h"
#include "hms/physics/coll_zone.h"
#include "hms/zone.h"
#include "plug/anim/anim_file.h"
#include "plug/engine.h"
#include "plug/model/decorator.h"
#include "plug/physics/tree_surfaces.h"
#include "scene/characters/mgr_char_vis.h"
#include "scene/decals/decals_manager.h"
#include "scene/effects/colour/bloom_hdr.h"
#include "scene/effects/colour/tone_mapping.h"
#include "scene/environment/mgr_weather.h"
#include "scene/objects/mobil.h"
#include "scene/scene3d.h"
#include "scene/scene_phy.h"
#include "system/config/config.h"
#include "system/config/config_display.h"

#include <bit>
#include <cmath>

// Rounds up, at least to 1. Odd whole numbers become the next even one, because maps were always divided like this.
static u32 RoundUpwards(float count) { return u32(std::max(std::nearbyint(count + 0.5f), 1.f)); }

// Divides the map so that it is about four cells wide and deep. The cell size is fixed first,
// because the number of cells and the margins both follow from it.
SVertexPackerGrid GetVertexPackerGrid(const GmNat3& mapSize, const SCellGeometry& cells)
{
    SVertexPackerGrid grid;
    grid.CellSize.x = (mapSize.x + 5) / 4;
    grid.CellSize.z = (mapSize.z + 5) / 4;
    // The ratio of block width to block height turns the width of a cell into blocks of height,
    // and the half makes cells half as high as they are wide. With blocks of 32 by 8, a width of 9
    // gives 9 * 4 * 0.5 = 18 blocks, so 144 units high and 288 wide.
    grid.CellSize.y = RoundUpwards(float(grid.CellSize.x) * (cells.SquareSize / cells.SquareHeight) * 0.5f);
    for (u32 GmNat3::*axis : { &GmNat3::x, &GmNat3::y, &GmNat3::z }) {
        const u32 size = mapSize.*axis, cell = grid.CellSize.*axis;
        // Rounds (size + 2) / cell up, so that the cells cover at least two blocks more than the
        // map, then goes up to a power of two, as only the exponent is kept. For 32 blocks and
        // cells of 9 this is 42 / 9 = 4 cells, thus exponent 2.
        const u32 count = std::bit_ceil((size + cell + 1) / cell);
        grid.CellCountExponents.*axis = u32(std::countr_zero(count));
        // Half of the excess, rounded up. Four cells of 9 cover 36 blocks, 4 more than 32, which
        // gives 5 / 2 = 2. As the excess is at least 2, at least one block is left on either side.
        grid.Margins.*axis = (count * cell - size + 1) / 2;
    }
    return grid;
}

SDecalGrid GetDecalGrid(const GmNat3& mapSize, const SCellGeometry& cells)
{
    // Cells are cubes, four blocks wide. Counts are rounded up, so a map of 33 blocks gets 36 / 4
    // = 9 cells, the last of which reaches beyond the map.
    const float size = 4 * cells.SquareSize;
    return { .CellSize = { size, size, size },
             .CellCountX = (mapSize.x + 3) / 4,
             .CellCountY = RoundUpwards(float(mapSize.y) * cells.SquareHeight / size),
             .CellCountZ = (mapSize.z + 3) / 4,
             .Origin = { 0, cells.GridFloorY, 0 } };
}

CHmsMgrVisDynaDecal2d::SGrid GetDynamicDecalGrid(const GmNat3& mapSize, const SCellGeometry& cells)
{
    const float size = 2 * cells.SquareSize;
    // A height of 32 * 8 = 256 makes 256 / 64 = 4 cells, since 4.5 is rounded to the even 4. A
    // quotient of 3 becomes 3.5 and then 4, one cell more than the map fills.
    const u32 height = RoundUpwards(float(mapSize.y) * cells.SquareHeight / size);
    return { .CellSize = { size, size, size },
             .CellCounts = { (mapSize.x + 1) / 2, height, (mapSize.z + 1) / 2 },
             .Origin = { 0, cells.GridFloorY, 0 } };
}

// Converts a position in blocks, counted from the map's corner, to one in the world.
static GmVec3 BlocksToWorld(const GmInt3& blocks, const SCellGeometry& cells)
{
    return { float(blocks.x) * cells.SquareSize, float(blocks.y) * cells.SquareHeight + cells.GridFloorY,
             float(blocks.z) * cells.SquareSize };
}

static SHmsVPackerParams GetPackerParams(const CGameCtnChallenge& map, CHmsLightMap* lightMap)
{
    const SCellGeometry& cells = map.Grid->GetCellGeometry();
    const SVertexPackerGrid grid = GetVertexPackerGrid(map.Size, cells);
    GmInt3 min, max;
    const auto set = [&](u32 GmNat3::*nat, s32 GmInt3::*axis) {
        // The cast has to come before the minus, because margins are unsigned. For 32 blocks the
        // cells run from -2 to -2 + (9 << 2) = 34.
        min.*axis = -s32(grid.Margins.*nat);
        max.*axis = min.*axis + s32(grid.CellSize.*nat << grid.CellCountExponents.*nat);
    };
    set(&GmNat3::x, &GmInt3::x), set(&GmNat3::y, &GmInt3::y), set(&GmNat3::z, &GmInt3::z);

    SHmsVPackerParams params;
    params.CellCountExponents = grid.CellCountExponents;
    params.CellSize = grid.CellSize;
    params.GridBox.SetMinMax(BlocksToWorld(min, cells), BlocksToWorld(max, cells));
    params.MapBox.SetMinMax(BlocksToWorld({}, cells),
                            BlocksToWorld({ s32(map.Size.x), s32(map.Size.y), s32(map.Size.z) }, cells));
    params.VertexLighting = map.Collection->VertexLighting;
    params.ColorVertexMin = map.Collection->ColorVertexMin;
    params.ColorVertexMax = map.Collection->ColorVertexMax;
    params.BackgroundIsLocallyLighted = map.Decoration->DecoMood->BackgroundIsLocallyLighted;
    params.LightMap = lightMap;
    return params;
}

// Adds the objects whose names begin with "Warp" to the collision zone. These objects continue the landscape where the
// map ends.
static void AddSurroundings(const CScene3d& scene, const CGameCtnChallenge& map, CHmsCollZone& zone)
{
    const CSystemConfig* const config = CSystemConfig::s_Instance;
    std::vector<SPlugPlacedTree> trees;
    for (const CMwNodRef<CSceneMobil>& mobil : scene.Mobils) {
        if (!mobil->GetTree() || !mobil->Id.GetText(true).starts_with("Warp")) continue;
        // Without a decorator or a configuration the object keeps its looks, but it still becomes
        // background and takes part in collisions.
        if (const auto& decorator = map.Decoration->DecoratorSolidWarp; decorator && config)
            decorator->Apply(*mobil->GetSolid(), config->SkBackgroundQuality < 2 ? 0 : 2);
        mobil->Item->SetVIdFlags(WithVId(mobil->Item->VIdFlags, kVIdBackground, true));
        trees.push_back({ mobil->GetTree(), mobil->CSceneObject::GetLocation() });
    }
    // The surfaces of these trees go into the zone as a single static item. If there are none,
    // nothing is added.
    if (const auto surface = BuildSurfacesOfTrees(trees))
        zone.AddItem(surface, SHmsCollItem::kSurroundingsKind, nullptr, EHmsCollCategory::Static, SHmsCollItem::Build,
                     {});
}

void SetUpPhysics(CScene3d& scene, const CGameCtnChallenge& map)
{
    constexpr float kReach = 800;
    CScenePhy& physics = *scene.ScenePhy;
    // If there is a manager for dynamics already, just the collision zone is created, otherwise
    // the whole set. `MgrCollision` must exist after this line, because it is dereferenced below.
    physics.MgrDynamics ? physics.CreateManager(ClassIdOf<CHmsCollZone>) : physics.CreateManagers();
    for (const u32 manager : { ClassIdOf<CSceneMgrVehicleVis>, ClassIdOf<CSceneMgrAnim>, ClassIdOf<CSceneMgrCharVis>,
                               ClassIdOf<CSceneMgrBulletVis> })
        scene.CreateManager(manager);
    // the library holds the animations of the map's items
    scene.GetManager<CSceneMgrCharVis>()->SetCinematicLibrary(physics.AnimFile.Get());
    CHmsCollZone& zone = *physics.MgrCollision;
    const float size = map.Grid->GetCellGeometry().SquareSize;
    GmBoxAligned box;
    // The height does not depend on the map: the box reaches 800 above and below zero. A map of 32
    // by 32 blocks, each 32 wide, has its center at (512, 0, 512) and half sizes of (512, 800,
    // 512).
    box.SetMinMax({ 0, -kReach, 0 }, { float(map.Size.x) * size, kReach, float(map.Size.z) * size });
    zone.WarpExclusionBoxCenter = box.Center;
    zone.WarpExclusionBoxHalf = box.HalfDiag;
    AddSurroundings(scene, map, zone);
}

// Effects are looked up after `RefreshFx`, and one that the scene lacks is skipped. Intensities
// and settings are static and must be written before the effect is told to apply them, while
// curves are handed to this scene's own effect.
static void SetUpEffects(CScene3d& scene, CGameCtnDecorationMood& mood)
{
    scene.RefreshFx();
    if (auto* const bloom = static_cast<CSceneFxBloomHdr*>(scene.GetSceneFx(ClassIdOf<CSceneFxBloomHdr>))) {
        CSceneFxBloomHdr::s_BloomIntensity = mood.Tech3Bloom.x;
        CSceneFxBloomHdr::s_StreaksIntensity = mood.Tech3Bloom.y;
        CSceneFxBloomHdr::s_StreaksAttenuation = mood.Tech3Bloom.z;
        bloom->ApplyStaticIntensities();
        bloom->SetIntensityCurve(mood.FxBloom_FidFuncIntensAtHdrNorm.Get());
    }
    if (auto* const tones = static_cast<CSceneFxToneMapping*>(scene.GetSceneFx(ClassIdOf<CSceneFxToneMapping>))) {
        // The mood packs four values into one vector: key value, least exposure, greatest exposure
        // and half-life, in the order x, y, z, w. This is not the order of the fields below.
        const GmVec4& exposure = mood.Tech3ToneMapAutoExp;
        CSceneFxToneMapping::s_Settings = { .KeyValue = exposure.x,
                                            .HalfLife = exposure.w,
                                            .ExposureMin = exposure.y,
                                            .ExposureMax = exposure.z,
                                            .FilmCurve = u32(mood.ToneMapFilmCurve) };
        tones->ApplyStaticSettings();
        tones->SetKeyValueCurve(mood.ToneMapAutoExp_FidAvgLumiToKeyValue.GetOrLoad());
    }
}

static void SetUpWater(CHmsZone& zone, const CGameCtnChallenge& map)
{
    const SCellGeometry& cells = map.Grid->GetCellGeometry();
    const CGameCtnCollection& collection = *map.Collection;
    // The water level is measured from the upper side of the base layer, hence the + 1. With a
    // base height of 8 and blocks 8 high it is 72 above the grid's floor, plus `WaterTop`.
    zone.MRPoint.y =
        float(map.Decoration->DecoSize->BaseHeight + 1) * cells.SquareHeight + cells.GridFloorY + collection.WaterTop;
    zone.SetMRTileH(collection.IsWaterMultiHeight ? cells.SquareHeight : -1);
}

static void SetUpDecals(CScene3d& scene, const CGameCtnChallenge& map)
{
    scene.DeleteManager(ClassIdOf<CSceneDecalsManager>); // else CreateManager would return the manager of a former map
    const SCellGeometry& cells = map.Grid->GetCellGeometry();
    auto& decals = static_cast<CSceneDecalsManager&>(*scene.CreateManager(ClassIdOf<CSceneDecalsManager>));
    decals.SetGrid(GetDecalGrid(map.Size, cells));
    decals.MapBlockSize = { cells.SquareSize, cells.SquareHeight, cells.SquareSize };
}

void SetUpLightAndEffects(CScene3d& scene, const CGameCtnChallenge& map, CHmsLightMap* lightMap)
{
    CHmsZone& zone = *scene.GetDefaultZone();
    CGameCtnCollection& collection = *map.Collection;
    CGameCtnDecorationMood& mood = *map.Decoration->DecoMood;
    zone.FidParameters = map.Decoration->LoadParameters;
    zone.IsNight = mood.IsNight;
    if (!zone.VisVolumes) zone.VisVolumes = new CHmsMgrVisVolume;
    // A dedicated server leaves with just the parameters, the night flag and the volumes. Whatever
    // it needs from this function has to be set above this line.
    if (CPlugEngine::s_IsDedicatedServer) return;

    CHmsMgrVisDyna& moving = zone.GetMgrVisDyna();
    moving.OwnAndOthersShadowTexCounts[0] = u8(mood.ShadowCountCarHuman);
    moving.OwnAndOthersShadowTexCounts[1] = u8(mood.ShadowCountCarOpponent);
    const GmVec3& tunnel = collection.Tech3TunnelSpecularExpScaleMax;
    CGameCtnCollection::s_TunnelSpecularExpScaleMax = { tunnel.x, tunnel.y, tunnel.z, 1 };
    mood.PublishSpecular();
    zone.LightingState.EnvValues[25] = collection.WaterFogMaxDepth;
    zone.LightingState.EnvValues[26] = collection.WaterFogClampAboveDist;
    zone.LightingState.EnvLayerUV = collection.FidFuncShaderCloudsX2.GetOrLoad();
    zone.LightingState.EnvBitmap = collection.FidPlugBitmapCloudsX2.GetOrLoad();
    SetUpEffects(scene, mood);

    // Without a default zone there is no water level to set and no vertex packer, but the decals
    // below are still set up.
    if (collection.DefaultZone) {
        zone.LocalLightScale = mood.LocalLightScale;
        SetUpWater(zone, map);
        // The light map gets its modes before the packer's parameters pass it on. If it is null,
        // the packer is set up with null.
        if (lightMap) {
            lightMap->SetOutsideBlockMode(u32(collection.LightMapMapper));
            lightMap->SetAreTargetsSized(true);
        }
        zone.SetupVertexPacker(GetPackerParams(map, lightMap));
    }
    SetUpDecals(scene, map);
}
