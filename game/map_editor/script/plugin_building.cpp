/*
 * Lets scripts build on the map, and checks the cells and models they name before anything is
 * changed. Signed coordinates first become cells of the map, or none, and block models go through
 * Prepare. The functions that place something ask their own Can function first, so a script need
 * not do so. Changes to blocks, roads, ground and macroblocks then pass through Report, which
 * notes them for the next undo step and tells the editor.
 */
#include "game/map_editor/script/plugin_building.h"

#include "core/members/member_path.h"
#include "game/map_editor/block_editor/block_editor.h"
#include "game/map_editor/cursor/targets.h"
#include "game/map_editor/placement/macroblocks.h"
#include "game/map_editor/placement/placement.h"
#include "game/map_editor/placement/roads.h"
#include "game/map_editor/placement/terrain.h"
#include "game/map_editor/script/script_saves.h"
#include "game/map_editor/selection/selection.h"

static CMwNod* FindBuilding(CGameCtnEditorPluginScriptHandler& handler) { return handler.GetBuilding(); }

// clang-format off
#define CALL(name, function, ...) \
    ROW(name, EMwParam::Proc, .Access = kWrite, .Call = CallOf<&Self::function>(&Self::function), .ArgNames = {__VA_ARGS__})

// The variants with and without _NoDestruction share one template and differ only in its argument.
// Where a call returns something, the first text names the result, and the others follow the order
// of the parameters.
MW_PART_TABLE(CPluginBuilding, FindBuilding) = { 0x025, {
    CALL(CanPlaceBlock, CanPlaceBlock<false>, "PlacedOk", "BlockModel", "Coord", "Dir", "OnGround", "VariantIndex"),
    CALL(PlaceBlock, PlaceBlock<false>, "PlacedOk", "BlockModel", "Coord", "Dir"),
    CALL(CanPlaceBlock_NoDestruction, CanPlaceBlock<true>, "PlacedOk", "BlockModel", "Coord", "Dir", "OnGround", "VariantIndex"),
    CALL(PlaceBlock_NoDestruction, PlaceBlock<true>, "PlacedOk", "BlockModel", "Coord", "Dir"),
    METHOD(CanPlaceRoadBlocks, "PlacedOk", "BlockModel", "StartCoord", "EndCoord"),
    METHOD(PlaceRoadBlocks, "PlacedOk", "BlockModel", "StartCoord", "EndCoord"),
    METHOD(CanPlaceTerrainBlocks, "PlacedOk", "BlockModel", "StartCoord", "EndCoord"),
    CALL(PlaceTerrainBlocks, PlaceTerrainBlocks<false>, "PlacedOk", "BlockModel", "StartCoord", "EndCoord"),
    CALL(PlaceTerrainBlocks_NoDestruction, PlaceTerrainBlocks<true>, "PlacedOk", "BlockModel", "StartCoord", "EndCoord"),
    CALL(CanPlaceMacroblock, CanPlaceMacroblock<false>, "PlacedOk", "BlockModel", "Coord", "Dir"),
    CALL(PlaceMacroblock, PlaceMacroblock<false>, "PlacedOk", "BlockModel", "Coord", "Dir"),
    CALL(CanPlaceMacroblock_NoDestruction, CanPlaceMacroblock<true>, "PlacedOk", "BlockModel", "Coord", "Dir"),
    CALL(PlaceMacroblock_NoDestruction, PlaceMacroblock<true>, "PlacedOk", "BlockModel", "Coord", "Dir"),
    METHOD(GetBlock, "Block", "Coord"),
    METHOD(RemoveBlock, "RemovedOk", "Coord"),
    METHOD(RemoveTerrainBlocks, "RemovedOk", "StartCoord", "EndCoord"),
    METHOD(GetBlockGroundHeight, "CoordY", "BlockModel", "CoordX", "CoordZ", "Dir"),
    METHOD(GetStartLineBlock, "StartLineBlock"),
    METHOD(CopyPaste_AddOrSubSelection, "StartCoord", "EndCoord"),
    METHOD(CopyPaste_Symmetrize, "SymmetrizedOk"),
    METHOD(SaveMacroblock, "MacroblockModel"),
} };
// clang-format on

// Checks of the cells and models that scripts name, and reports of changes.

std::optional<GmNat3> CPluginBuilding::GetCellRaisedIntoMap(const GmInt3& cell) const
{
    // Negative x and z become huge numbers in these casts, so the result counts only together with
    // the sign tests below. Only y is raised: (3, -2, 5) becomes (3, 0, 5), while (-1, 4, 5) gives
    // none.
    const GmNat3 ground{ u32(cell.x), u32(std::max(cell.y, 0)), u32(cell.z) };
    const bool hasMap = m_Editor && m_Editor->Challenge && m_Editor->Challenge->Grid;
    // A cell is returned only if the editor, its map and the grid exist. Callers that have got one
    // therefore use m_Editor without a further test.
    const bool isInMap = hasMap && cell.x >= 0 && cell.z >= 0 && GetGrid(m_Editor->Map).IsInSize(ground);
    return isInMap ? std::optional(ground) : std::nullopt;
}

std::optional<GmNat3> CPluginBuilding::GetCell(const GmInt3& cell) const
{
    return cell.y >= 1 ? GetCellRaisedIntoMap(cell) : std::nullopt;
}

std::optional<CPluginBuilding::SBox> CPluginBuilding::GetBox(const GmInt3& start, const GmInt3& end) const
{
    return start.y >= 1 && end.y >= 1 ? GetBoxRaisedIntoMap(start, end) : std::nullopt;
}

std::optional<CPluginBuilding::SBox> CPluginBuilding::GetBoxRaisedIntoMap(const GmInt3& start, const GmInt3& end) const
{
    // The corners keep the order in which the script names them. They are not sorted here, so
    // Start may be the greater one.
    const std::optional<GmNat3> first = GetCellRaisedIntoMap(start), last = GetCellRaisedIntoMap(end);
    return first && last ? std::optional(SBox{ *first, *last }) : std::nullopt;
}

bool CPluginBuilding::Prepare(CGameCtnBlockInfo* model)
{
    if (!model || !m_Editor || !m_Editor->Challenge || !m_Editor->Challenge->Collection) return false;
    // The emplace succeeds only for a model that is not yet in m_Prepared, so each model is
    // prepared once in the life of this object.
    if (m_Prepared.emplace(model, model).second) m_Editor->Challenge->Collection->PrepareBlockInfo(model);
    return true;
}

bool CPluginBuilding::Report(bool isDone)
{
    // The caller has made its change while computing `isDone`, so HasChanged is asked afterwards.
    // It is asked even if `isDone` is false, so that a change is noted also when the call as a
    // whole did not succeed.
    if (m_Editor->Map.HasChanged()) {
        HasChangedSinceUndoStep = true;
        m_Editor->OnMapModified();
    }
    return isDone;
}

// Blocks.

template <bool noDestruction>
bool CPluginBuilding::CanPlaceBlock(CGameCtnBlockInfo* model, GmInt3 coord, ECardinalDir dir, bool& onGround,
                                    u32& variant)
{
    const std::optional<GmNat3> cell = GetCell(coord);
    if (!cell || !Prepare(model)) return false;
    const SBlockPlacementCheck check = m_Editor->Map.CanPlaceBlock(*model, *cell, dir, noDestruction);
    onGround = check.IsGround;
    variant = check.VariantIndex;
    return check.CanPlace;
}

template <bool noDestruction> bool CPluginBuilding::PlaceBlock(CGameCtnBlockInfo* model, GmInt3 coord, ECardinalDir dir)
{
    bool onGround;
    u32 variant;
    if (!CanPlaceBlock<noDestruction>(model, coord, dir, onGround, variant)) return false;
    // The optional creates the hider for terrain models only, yet keeps it until the function
    // returns, which is after the block has been placed and reported.
    std::optional<CPreviewHider> withoutPreview;
    if (model->IsTerrain()) withoutPreview.emplace(*m_Editor);
    // The cell needs no test here, because CanPlaceBlock has just accepted the same coordinates.
    return Report(m_Editor->Map.PlaceBlock(*model, *GetCell(coord), dir, noDestruction));
}

CGameCtnBlock* CPluginBuilding::GetBlock(GmInt3 coord) const
{
    const std::optional<GmNat3> cell = GetCell(coord);
    return cell ? GetGrid(m_Editor->Map).GetBlockAt(*cell) : nullptr;
}

bool CPluginBuilding::RemoveBlock(GmInt3 coord)
{
    const CMwNodRef<CGameCtnBlock> block = GetBlock(coord);
    return block && Report(m_Editor->Map.RemoveBlock(*block, true));
}

CGameCtnBlock* CPluginBuilding::GetStartLineBlock() const
{
    return m_Editor && m_Editor->Challenge ? m_Editor->Challenge->GetFirstStartBlock() : nullptr;
}

u32 CPluginBuilding::GetBlockGroundHeight(CGameCtnBlockInfo* model, s32 x, s32 z, ECardinalDir dir)
{
    // The height is given as 0, so only the column has to lie in the map. Outside it the script
    // gets kNone.
    const std::optional<GmNat3> cell = GetCellRaisedIntoMap({ x, 0, z });
    if (!cell) return CGameCtnBlock::kNone;
    Prepare(model);
    // Without the :: the name would mean this member, which hides the global function. The same
    // holds for the other calls below that are written with it.
    return ::GetBlockGroundHeight(*m_Editor, model, *cell, dir);
}

// Roads.

bool CPluginBuilding::CanPlaceRoadBlocks(CGameCtnBlockInfo* model, GmInt3 start, GmInt3 end)
{
    const std::optional<SBox> box = GetBox(start, end);
    // Prepare refuses a null model, so it has to come before the call of GetKind.
    if (!box || !Prepare(model) || model->GetKind() != EBlockKind::Road) return false;
    // The script gives no direction for roads, so that of the cursor is used, here and in
    // PlaceRoadBlocks.
    return ::CanPlaceRoadBlocks(m_Editor->Map, *model, box->Start, box->End, m_Editor->GetCursorDir());
}

bool CPluginBuilding::PlaceRoadBlocks(CGameCtnBlockInfo* model, GmInt3 start, GmInt3 end)
{
    if (!CanPlaceRoadBlocks(model, start, end)) return false;
    const SBox box = *GetBox(start, end);
    return Report(::PlaceRoadBlocks(m_Editor->Map, *model, box.Start, box.End, m_Editor->GetCursorDir()));
}

// Ground.

bool CPluginBuilding::CanPlaceTerrainBlocks(CGameCtnBlockInfo* model, GmInt3 start, GmInt3 end)
{
    constexpr bool kRefusesLinesOfLargeZones = true;
    // The raised box lets scripts name ground below the map: a box from height -3 to 2 is taken
    // from 0 to 2.
    const std::optional<SBox> box = GetBoxRaisedIntoMap(start, end);
    return box && Prepare(model) && model->GetKind() == EBlockKind::Frontier &&
           ::CanPlaceTerrainBlocks(m_Editor->Map, *model, box->Start, box->End, kRefusesLinesOfLargeZones);
}

template <bool noDestruction>
bool CPluginBuilding::PlaceTerrainBlocks(CGameCtnBlockInfo* model, GmInt3 start, GmInt3 end)
{
    if (!CanPlaceTerrainBlocks(model, start, end)) return false;
    const SBox box = *GetBoxRaisedIntoMap(start, end);
    // Created only after the checks have passed, and destroyed after Report has returned, so the
    // editor hears of the change before the hider ends.
    const CPreviewHider withoutPreview(*m_Editor);
    return Report(::PlaceTerrainBlocks(m_Editor->Map, *model, box.Start, box.End, noDestruction).IsAsWanted);
}

bool CPluginBuilding::RemoveTerrainBlocks(GmInt3 start, GmInt3 end)
{
    const std::optional<SBox> box = GetBoxRaisedIntoMap(start, end);
    // The box is tested first, since it also stands for the existence of the map that the second
    // check reads.
    if (!box || !CanRemoveTerrainBlocks(m_Editor->Map, box->Start, box->End)) return false;
    const CPreviewHider withoutPreview(*m_Editor);
    return Report(::RemoveTerrainBlocks(m_Editor->Map, box->Start, box->End).IsAsWanted);
}

// Macroblocks.

template <bool noDestruction>
bool CPluginBuilding::CanPlaceMacroblock(CGameCtnMacroBlockInfo* model, GmInt3 coord, ECardinalDir dir)
{
    const std::optional<GmNat3> cell = GetCell(coord);
    // Macroblocks do not go through Prepare, so a null model has to be refused here.
    return cell && model && ::CanPlaceMacroblock(m_Editor->Map, *model, *cell, dir, noDestruction).CanPlace;
}

template <bool noDestruction>
bool CPluginBuilding::PlaceMacroblock(CGameCtnMacroBlockInfo* model, GmInt3 coord, ECardinalDir dir)
{
    // The order protects the second operand: the cell is dereferenced, and the map changed, only
    // after the check has passed.
    return CanPlaceMacroblock<noDestruction>(model, coord, dir) &&
           Report(::PlaceMacroblock(m_Editor->Map, *model, *GetCell(coord), dir, noDestruction));
}

void CPluginBuilding::SaveMacroblock(CGameCtnMacroBlockInfo* model)
{
    if (m_Editor && model) AskSaveMacroblockFromScript(*m_Editor, *model);
}

// Selecting what is to be copied.

void CPluginBuilding::CopyPaste_AddOrSubSelection(GmInt3 start, GmInt3 end)
{
    const std::optional<SBox> box = GetBoxRaisedIntoMap(start, end);
    // The height of the start is tested as the script gave it, because the raised box no longer
    // shows whether it lay too low. From 1 to -4 the heights 1 and 0 are selected, but a start at
    // 0 selects nothing.
    if (box && start.y >= 1) SelectOrDeselectBoxByEditMode(*m_Editor, box->Start, box->End);
}

bool CPluginBuilding::CopyPaste_Symmetrize() { return m_Editor && m_Editor->Challenge && MirrorCopy(*m_Editor); }
