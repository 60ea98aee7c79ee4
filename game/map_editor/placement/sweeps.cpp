// Empties the edited map of blocks, shaped ground, items or the off-zone, or of all these. Can also empty only the
// selected cells.
#include "core/scoped_value.h"
#include "game/application/ctn_app.h"
#include "game/map/document/challenge.h"
#include "game/map/terrain/genealogy_relations.h"
#include "game/map_editor/placement/items.h"
#include "game/map_editor/placement/placement.h"
#include "game/map_editor/placement/terrain.h"
#include "game/map_editor/tools/map_extras.h"
#include "game/menus/dialogs.h"
#include "game/resources.h"
#include "game/scene/game_scene.h"
#include "game/scene/stage/map_stage.h"
#include "game/scene/stage/scene_grids.h"
#include "plug/physics/gm_surf_mesh.h"
#include "scene/decals/decals_manager.h"
#include "scene/decals/layer.h"
#include "scene/scene3d.h"

#include <algorithm>

// If the map has changed, tells the editor, and returns true. With `saves`, also makes an undo step and tells the
// plug-ins. Without `saves`, the caller is a plug-in, which knows of the change, or code that makes the step and tells
// the plug-ins later.
static bool Report(CGameCtnEditorCommon& editor, bool hasChanged, bool saves)
{
    const CScopedValue quiet(editor.Placement->SkipsPluginEvents, !saves);
    if (!hasChanged) return false;
    saves ? editor.CommitChange() : editor.OnMapModified();
    return true;
}

static bool ClearDecals(CGameCtnEditorCommon& editor)
{
    const bool hasDecals = !std::exchange(editor.Challenge->DecalsData, {}).empty();
    CGameScene* const scene = editor.GameScene.Get();
    if (!scene || !scene->Stage || !scene->Stage->Decals) return hasDecals;
    scene->Stage->Decals->ClearBitmapDecals();
    scene->ChallengeDecals_Models.clear();
    if (auto* const manager = scene->GetScene()->GetManager<CSceneDecalsManager>()) manager->DrawSync();
    return hasDecals;
}

bool CGameCtnEditorCommon::SweepBlocks(bool saves)
{
    bool hasRemoved = false;
    {
        const CMapExtrasRecorder decals(*this);
        hasRemoved = ClearDecals(*this);
    }
    {
        const CBlockLeftoversRemoval together(*this);
        const CMapGrid::CBlockRemovalBatch removals(GetGrid(*this));
        const auto blocks = Challenge->Blocks;
        for (size_t i = blocks.size(); i-- > 0;)
            if (!blocks[i]->IsTerrain()) hasRemoved |= RemoveBlockRaw(*blocks[i], false, false);
    }
    FixTransitions(*this);
    Report(*this, hasRemoved, saves);
    if (App && App->BasicDialogs) App->BasicDialogs->HideDialogs();
    return hasRemoved;
}

bool CGameCtnEditorCommon::SweepTerrain(bool saves)
{
    if (IsOriginalGroundFixed(*this)) return false;
    const CGameCtnCollection& collection = *Challenge->Collection;
    const CMapGrid& grid = GetGrid(*this);
    const CMwNodRef<CGameCtnZoneGenealogy> flat = new CGameCtnZoneGenealogy;
    TerrainTargets targets;
    for (u32 x = 0; x < Challenge->Size.x; ++x)
        for (u32 z = 0; z < Challenge->Size.z; ++z) {
            const CGameCtnZoneGenealogy* const column = grid.GetTerrainCell({ x, 0, z });
            if (!column || column->Zones.size() <= 1) continue;
            flat->BaseHeight = column->BaseHeight;
            targets.emplace(std::pair(x, z), flat);
        }
    if (targets.empty() || !collection.DefaultZoneVoidFrontier) return false;
    flat->AddZone(*collection.DefaultZoneVoidFrontier);
    flat->SetCurrentZone(collection.DefaultZone.Get(), 0, kNorth);
    {
        const CReplacedBlocksRestorer replaced(*this);
        if (!ApplyTerrainTargets(*this, targets)) return false;
        FixTransitions(*this);
    }
    return Report(*this, true, saves);
}

void OnOffZoneChanged(CGameCtnEditorCommon& editor)
{
    CGameScene* const scene = editor.GameScene.Get();
    if (scene && scene->Stage && editor.App)
        scene->Stage->OffZoneMesh = BuildChallengeOffZone(*scene, *editor.Challenge, editor.App->Resources.Get());
}

bool CGameCtnEditorCommon::SweepOffZone(bool saves)
{
    auto& boxes = Challenge->OutOfZoneVolume.Boxes;
    if (boxes.empty() || IsPuzzleOrSimple()) return false; // users of limited editors cannot change the off-zone
    boxes.clear();
    OnOffZoneChanged(*this);
    return Report(*this, true, saves);
}

bool CGameCtnEditorCommon::SweepObjects(bool saves)
{
    return !IsPuzzleOrSimple() && Report(*this, RemoveAllItems(*this) > 0, saves);
}

bool CGameCtnEditorCommon::SuperSweep(bool saves)
{
    const bool blocks = SweepBlocks(false), terrain = SweepTerrain(false), offZone = SweepOffZone(false);
    const bool objects = SweepObjects(false);
    return Report(*this, blocks || terrain || offZone || objects, saves);
}

// Emptying the selected cells.

CMwNodRef<CGameCtnZoneGenealogy> GetCommonGround(const CMapGrid& grid, std::span<const GmNat3> cells)
{
    CMwNodRef<CGameCtnZoneGenealogy> base;
    size_t depth = 0;
    for (const GmNat3& cell : cells) {
        const CGameCtnZoneGenealogy* const column = grid.GetTerrainCell(cell);
        if (!column || column->Zones.empty()) continue;
        if (!base) {
            base = new CGameCtnZoneGenealogy;
            base->CopyZonesFrom(*column);
            depth = column->Zones.size();
        }
        const size_t full = column->Zones.size() - (column->IsCurrentFlat() ? 0 : 1);
        depth = std::min({ depth, full, size_t(GetCommonPrefixLength(*base, *column)) });
    }
    if (!base) return {};
    while (base->Zones.size() > std::max<size_t>(depth, 1)) base->RemoveLastZone();
    base->SetCurrentZone(base->GetLastZone()->ChildZone.Get(), 0, kNorth);
    return base;
}

CMwNodRef<CGameCtnAutoTerrain> MakeAutoTerrain(const CGameCtnZoneGenealogy& column, const CGameCtnZoneGenealogy& common,
                                               const GmInt3& offset)
{
    CGameCtnZoneGenealogy::SIds ids = column.GetIdsToSave();
    ids.ZoneIds = { CGameCtnCollection::MakeVoidFrontierId(common.GetLastZone()->ChildZoneId) };
    for (size_t i = common.Zones.size(); i < column.Zones.size(); ++i) ids.ZoneIds.push_back(column.Zones[i]->ZoneId);
    const CMwNodRef<CGameCtnAutoTerrain> terrain = new CGameCtnAutoTerrain;
    terrain->Offset = offset;
    terrain->Genealogy = new CGameCtnZoneGenealogy;
    terrain->Genealogy->SetIds(std::move(ids));
    return terrain;
}

static bool RemoveOffZoneInCells(CGameCtnEditorCommon& editor, std::span<const GmNat3> cells)
{
    SGameCtnBoxVolume& volume = editor.Challenge->OutOfZoneVolume;
    const GmNat3 &size = editor.Challenge->Size, steps = volume.Steps;
    SGameCtnBoxVolume::SGrid marks = volume.Rasterize({}, { size.x - 1, size.y - 1, size.z - 1 });
    if (volume.Boxes.empty() || marks.Bytes.empty()) return false;
    bool hasChanged = false;
    for (const GmNat3& cell : cells) {
        if (!GetGrid(editor).IsInSize(cell)) continue;
        const GmNat3 min{ cell.x * steps.x, cell.y * steps.y, cell.z * steps.z };
        for (u32 x = 0; x < steps.x; ++x)
            for (u32 y = 0; y < steps.y; ++y)
                for (u32 z = 0; z < steps.z; ++z)
                    hasChanged |= std::exchange(marks.At(min.x + x, min.y + y, min.z + z), u8(0)) != 0;
    }
    if (!hasChanged) return false;
    volume.ExtractBoxes(std::move(marks), steps, {});
    OnOffZoneChanged(editor);
    return true;
}

bool CGameCtnEditorCommon::SweepSelection(bool saves)
{
    const std::vector<GmNat3> cells = SelectedCoords;
    CMapGrid& grid = GetGrid(*this);
    const bool hasTerrain = !IsOriginalGroundFixed(*this) &&
                            std::ranges::any_of(cells, [&](const GmNat3& cell) { return grid.HasGroundSurface(cell); });
    const CMwNodRef<CGameCtnZoneGenealogy> ground = hasTerrain ? GetCommonGround(grid, cells) : nullptr;
    bool hasChanged = false;
    {
        const CBlockLeftoversRemoval together(*this);
        const CMapGrid::CBlockRemovalBatch removals(grid);
        constexpr u32 kMaxSharing = 16;      // how many blocks a pass removes from one cell at most
        for (int pass = 0; pass < 2; ++pass) // the second pass removes blocks that came back during the first
            for (const GmNat3& cell : cells)
                for (u32 i = 0; i < kMaxSharing; ++i) {
                    CGameCtnBlock* const block = grid.GetBlockAt(cell);
                    if (!block || block->IsTerrain() || !RemoveBlock(*block, false)) break;
                    hasChanged = true;
                }
    }
    hasChanged |= !IsPuzzleOrSimple() && RemoveOffZoneInCells(*this, cells);
    const auto isRaised = [&](const GmNat3& cell) {
        const CGameCtnZoneGenealogy* const column = grid.GetTerrainCell(cell);
        return column && !IsSameGenealogy(*column, *ground);
    };
    if (ground && std::ranges::any_of(cells, isRaised)) {
        hasChanged |= TerraformCells(*this, cells, *ground);
        FixTransitions(*this);
    }
    return Report(*this, hasChanged, saves);
}
