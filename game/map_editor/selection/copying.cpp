// What stands on the selected cells becomes a macroblock, which the cursor then places.
#include "core/gm/gm_real.h"
#include "game/map/blocks/block_info_kinds.h"
#include "game/map/blocks/waypoint_special_property.h"
#include "game/map/macroblock/macro_block_info.h"
#include "game/map/object_info.h"
#include "game/map/terrain/genealogy_relations.h"
#include "game/map_editor/placement/items.h"
#include "game/map_editor/placement/macroblocks.h"
#include "game/map_editor/placement/placement.h"
#include "game/map_editor/placement/terrain.h"
#include "game/map_editor/selection/outlines.h"
#include "game/map_editor/selection/selection.h"
#include "game/map_editor/tools/map_extras.h"
#include "plug/character/char_phy_special_property.h"
#include "plug/traffic/spline_3d.h"
#include "plug/traffic/traffic_graph.h"
#include "system/archive_nod.h"

#include <algorithm>
#include <map>
#include <unordered_map>

namespace {

// Reads the selected part of a map into a new macroblock without changing the map. Run first finds
// the blocks and the common ground, then fixes the corner from which places in the copy are
// measured, and only then calls the Add methods, which all fill m_Copy. GetItems and HasSpot need
// only the selected cells, so a cut can use them without calling Run.
class CSelectionCapture {
public:
    explicit CSelectionCapture(const CGameCtnEditorCommon& editor, bool isCut = false)
        : m_Map(*editor.Challenge), m_Grid(*m_Map.Grid), m_Cells(editor.SelectedCoords),
          m_IsPuzzleOrSimple(editor.IsPuzzleOrSimple()), m_HasOnlyOwn(isCut && m_IsPuzzleOrSimple)
    {
        // The keys are a snapshot for quick lookup, while m_Cells refers to the editor's own list.
        // The selection must therefore stay as it is for as long as the object is used, or the two
        // disagree.
        for (const GmNat3& cell : m_Cells) m_Keys.insert(GetCellKey(cell));
    }
    // Makes the macroblock. Returns null if the selection has no blocks, and its ground is the same flat ground
    // everywhere.
    CMwNodRef<CGameCtnMacroBlockInfo> Run();
    std::vector<CGameCtnAnchoredObject*> GetItems() const;
    bool HasSpot(const SGameCtnAnimSlot& spot) const;

private:
    bool IsSelected(const GmNat3& cell) const { return m_Keys.contains(GetCellKey(cell)); }
    // The subtraction is unsigned and wraps for a cell that lies before the corner. A cast to s32
    // gives the true distance again: x 4 with a corner at x 5 becomes 0xFFFFFFFF, which is -1.
    GmNat3 FromCorner(const GmNat3& cell) const
    {
        return { cell.x - m_Corner.x, cell.y - m_Corner.y, cell.z - m_Corner.z };
    }
    std::vector<const CGameCtnBlock*> GetBlocks() const;
    void AddBlock(const CGameCtnBlock& block);
    void AddGround(std::span<const GmNat3> cells, const CGameCtnZoneGenealogy& base);
    std::vector<GmNat3> GetGroundBeside(const CGameCtnBlock& block, const CGameCtnZoneGenealogy& base) const;
    void AddItems();
    void AddLanes();
    void AddOffZone();

    const CGameCtnChallenge& m_Map;
    const CMapGrid& m_Grid;
    const std::vector<GmNat3>& m_Cells;
    // m_HasOnlyOwn: leaves out blocks that came with the map, because the cut does not remove them.
    const bool m_IsPuzzleOrSimple, m_HasOnlyOwn;
    CellKeys m_Keys;
    // Has no meaning until Run has set it. The Add methods and FromCorner depend on it.
    GmNat3 m_Corner;
    const CMwNodRef<CGameCtnMacroBlockInfo> m_Copy = new CGameCtnMacroBlockInfo;
};

// Returns the selected blocks other than ground, each once, in the order of the map. Clips are left out, because the
// editor adds them by itself.
std::vector<const CGameCtnBlock*> CSelectionCapture::GetBlocks() const
{
    std::vector<const CGameCtnBlock*> blocks;
    // One selected unit is enough to take the whole block, even if its other units lie outside the
    // selection.
    for (const auto& block : m_Map.Blocks)
        if (!block->IsTerrain() && !block->IsClip() && block->BlockInfo && (block->Flags.Editable || !m_HasOnlyOwn) &&
            std::ranges::any_of(block->BlockUnits,
                                [&](const auto& unit) { return IsSelected(unit->GetAbsoluteCoord()); }))
            blocks.push_back(block.Get());
    return blocks;
}

// Clones the nod, so that a later change to the property in the macroblock does not reach the
// block or item on the map, or the other way round. Null stays null.
template <class T> CMwNodRef<T> CopyOf(const CMwNodRef<T>& nod)
{
    return nod ? CloneNodViaArchive(*nod) : CMwNodRef<T>();
}

void CSelectionCapture::AddBlock(const CGameCtnBlock& block)
{
    m_Copy->Blocks.push_back({ .Ident = block.BlockInfo->Ident,
                               .Coord = FromCorner(block.Coord),
                               .Dir = block.Dir,
                               .MobilIndex = block.Flags.MobilIndex,
                               .MobilVariantIndex = block.Flags.MobilVariantIndex,
                               .VariantIndex = block.Flags.VariantIndex,
                               .IsGround = block.Flags.IsGround,
                               .WaypointProperty = CopyOf(block.WaypointSpecialProperty),
                               .CharPhyProperty = CopyOf(block.CharPhySpecialProperty) });
    // Skins and the lists of event cards are kept beside the blocks, not in them. The cell of a
    // unit, measured from the corner, ties each of them to its block. A card list whose unit does
    // not exist is left out.
    if (block.Skin) m_Copy->Skins.push_back({ block.Skin, FromCorner(block.BlockUnits[0]->GetAbsoluteCoord()) });
    for (const CGameCtnBlock::SUnitCards& list : block.IdentifierLists)
        if (const CGameCtnBlockUnit* const unit = block.GetUnit(list.UnitIndex))
            m_Copy->UnitIdentifierLists.push_back({ list.EventCards, FromCorner(unit->GetAbsoluteCoord()) });
}

void CSelectionCapture::AddGround(std::span<const GmNat3> cells, const CGameCtnZoneGenealogy& base)
{
    // Ground is stored per column, so selected cells above one another and neighbours that were
    // found twice give one entry. Sorting by x and then z makes the order in the copy independent
    // of the order of selection.
    std::map<std::pair<u32, u32>, const CGameCtnZoneGenealogy*> columns;
    for (const GmNat3& cell : cells) columns.emplace(std::pair(cell.x, cell.z), m_Grid.GetTerrainCell(cell));
    for (const auto& [place, column] : columns)
        m_Copy->AutoTerrains.push_back(
            MakeAutoTerrain(*column, base, { s32(place.first - m_Corner.x), 0, s32(place.second - m_Corner.z) }));
    // The entries themselves have height 0, and this offset holds the height for all of them. With
    // a base height of 9 and a corner at y 8 it is 1. It is negative if the corner lies above the
    // ground.
    m_Copy->AutoTerrainHeightOffset = base.GetLastHeight() - s32(m_Corner.y);
}

// Returns the unselected cells of flat ground beside a block where others can connect to it.
std::vector<GmNat3> CSelectionCapture::GetGroundBeside(const CGameCtnBlock& block,
                                                       const CGameCtnZoneGenealogy& base) const
{
    std::vector<GmNat3> cells;
    const CGameCtnBlockInfoVariant* const variant = block.GetVariant();
    for (u32 unit = 0; variant && unit < variant->BlockUnitInfos.size(); ++unit)
        for (u32 side = 0; side < 4; ++side) {
            const CMapGrid::ClipRef clip = variant->BlockUnitInfos[unit]->GetClip(side);
            // Clips are stored for the unturned block. The side is therefore turned by the block's
            // direction before the step to the neighbouring cell.
            const GmNat3 next =
                MoveBySide(CMapGrid::GetUnitCell(*variant, unit, block.Coord, block.Dir), AddCardinal(side, block.Dir));
            // Cells outside the map are dropped here, before their column is looked up. Selected
            // cells are skipped because Run has them in its list already.
            if (!clip || clip->IsFreeClip() || !m_Grid.IsInSize(next) || IsSelected(next)) continue;
            const CGameCtnZoneGenealogy* const column = m_Grid.GetTerrainCell(next);
            // The column must begin with all the zones of the base. For a base of zones A, B, a
            // column A, B, C passes, but A, C shares only one zone and is refused.
            if (m_Grid.HasGroundSurface(next) && column->IsCurrentFlat() &&
                GetCommonPrefixLength(base, *column) >= base.Zones.size())
                cells.push_back(next);
        }
    return cells;
}

// Returns whether a place for an animation lies in a selected cell, or in the cell above one.
bool CSelectionCapture::HasSpot(const SGameCtnAnimSlot& spot) const
{
    const GmVec3 position{ spot.YawAndPosition[1], spot.YawAndPosition[2], spot.YawAndPosition[3] };
    // Has to come before the conversion to a cell, since a place for an animation can lie outside
    // the map.
    if (!m_Grid.IsWorldPosInMap(position)) return false;
    const GmNat3 cell = m_Grid.WorldToCoord(position);
    return IsSelected(cell) || IsSelected(MoveBySide(cell, kDown));
}

std::vector<CGameCtnAnchoredObject*> CSelectionCapture::GetItems() const
{
    std::vector<CGameCtnAnchoredObject*> items;
    // Items for which GetItemCell finds no cell are never selected. The result is a list of its
    // own, so a caller may remove items from the map while going through it.
    for (const auto& item : m_Map.AnchoredObjects)
        if (const auto cell = GetItemCell(m_Grid, *item); cell && IsSelected(*cell)) items.push_back(item.Get());
    return items;
}

void CSelectionCapture::AddItems()
{
    const GmVec3 corner = m_Grid.GetCellGeometry().BlockLocation(m_Corner, kNorth, { 1, 1, 1 }).Transl;
    const std::vector<CGameCtnAnchoredObject*> items = GetItems();
    std::unordered_map<const CGameCtnAnchoredObject*, u32> places;
    for (const CGameCtnAnchoredObject* item : items) {
        const GmNat3 cell = FromCorner(item->BlockUnitCoord);
        // A free item belongs to no cell, so the difference computed above is meaningless for it
        // and is not stored. Its position is still measured from the corner.
        const bool isFree = item->BlockUnitCoord == CGameCtnAnchoredObject::kNoCell;
        const u32 place = u32(m_Copy->Items.size());
        m_Copy->Items.push_back({ .Ident = item->Identifier,
                                  .BlockCoord = isFree ? CGameCtnMacroBlockInfo::kNoBlockCoord
                                                       : GmInt3{ s32(cell.x), s32(cell.y), s32(cell.z) },
                                  .AnchorTreeId = item->AnchorTreeId,
                                  .Position = item->GetPosition() - corner,
                                  .Yaw = item->Yaw,
                                  .Pitch = item->Pitch,
                                  .Roll = item->Roll,
                                  .PivotIndex = item->PivotIndex,
                                  .WaypointProperty = CopyOf(item->WaypointSpecialProperty) });
        // A link is noted only when its other end is in the copy already. If items 0 and 1 name
        // each other, nothing happens at item 0, and item 1 adds the pair (0, 1) once. Links to
        // items outside the selection are lost. For this to work, the item itself is entered in
        // `places` only after the loop.
        for (const CGameCtnAnchoredObject* other : item->GetLinkedObjects())
            if (const auto known = places.find(other); known != places.end())
                m_Copy->ItemLinks.push_back({ known->second, place });
        places.emplace(item, place);
    }
}

// Each part of a lane that has two points or more in the selection becomes a lane of the copy.
void CSelectionCapture::AddLanes()
{
    if (!m_Map.Traffic.Graph) return;
    const GmVec3 corner = m_Grid.CoordToWorldCorner(m_Corner);
    for (const auto& lane : m_Map.Traffic.Graph->Splines) {
        CMwNodRef<CPlugSpline3D> part;
        for (u32 i = 0; i < lane->GetPointCount(); ++i) {
            const GmVec3 point = lane->GetPoint(i);
            if (!m_Grid.IsWorldPosInMap(point) || !IsSelected(m_Grid.WorldToCoord(point))) {
                // A point outside the selection ends the current part, and the next point inside
                // starts a new one. Six points of which only the third lies outside give two
                // lanes, with two and three points.
                part = {};
                continue;
            }
            if (!part) m_Copy->TrafficPathSplines.push_back(part = new CPlugSpline3D);
            part->AddPoint(point - corner);
        }
    }
    // How long a part becomes is known only at its end, so parts are added at their first point
    // and those with a single point are removed here.
    std::erase_if(m_Copy->TrafficPathSplines, [](const auto& part) { return part->GetPointCount() < 2; });
}

void CSelectionCapture::AddOffZone()
{
    const SGameCtnBoxVolume& volume = m_Map.OutOfZoneVolume;
    const GmNat3 &size = m_Map.Size, steps = volume.Steps;
    m_Copy->OutOfZoneVolume.Steps = steps;
    m_Copy->OutOfZoneOrigin = m_Corner;
    if (volume.Boxes.empty()) return;
    // The boxes are turned into a grid finer than the cells, because a box may cover only part of
    // the selection. With 3 steps per cell along x, the cell at x 2 covers the columns 6, 7 and 8.
    SGameCtnBoxVolume::SGrid all = volume.Rasterize({}, { size.x - 1, size.y - 1, size.z - 1 });
    if (all.Bytes.empty()) return;
    SGameCtnBoxVolume::SGrid selected(all.Size);
    for (const GmNat3& cell : m_Cells)
        for (u32 x = cell.x * steps.x; x < (cell.x + 1) * steps.x; ++x)
            for (u32 y = cell.y * steps.y; y < (cell.y + 1) * steps.y; ++y)
                for (u32 z = cell.z * steps.z; z < (cell.z + 1) * steps.z; ++z) selected.At(x, y, z) = all.At(x, y, z);
    // The grid has the size of the whole map and no corner was subtracted. The origin stored above
    // tells where the copy begins.
    m_Copy->OutOfZoneVolume.ExtractBoxes(std::move(selected), steps, {});
}

CMwNodRef<CGameCtnMacroBlockInfo> CSelectionCapture::Run()
{
    std::vector<GmNat3> grounds;
    for (const GmNat3& cell : m_Cells)
        if (m_Grid.HasGroundSurface(cell)) grounds.push_back(cell);
    const CMwNodRef<CGameCtnZoneGenealogy> base = GetCommonGround(m_Grid, grounds);
    const std::vector<const CGameCtnBlock*> blocks = GetBlocks();
    // The base is read without a check. This works without any ground cells, because the test then
    // never runs, but GetCommonGround must return a base whenever there are some.
    const bool isShaped = std::ranges::any_of(
        grounds, [&](const GmNat3& cell) { return m_Grid.GetTerrainCell(cell)->Zones.size() > base->Zones.size(); });
    if (blocks.empty() && !isShaped) return {};

    // Starts at the greatest values, so that the first cell replaces all three.
    m_Corner = { 0xFFFFFFFF, 0xFFFFFFFF, 0xFFFFFFFF };
    const auto add = [&](const GmNat3& cell) {
        m_Corner = { std::min(m_Corner.x, cell.x), std::min(m_Corner.y, cell.y), std::min(m_Corner.z, cell.z) };
    };
    // If there are blocks, they alone decide the corner, and ground may lie before it. AddGround
    // allows for this with signed places.
    for (const CGameCtnBlock* block : blocks) add(block->Coord);
    if (blocks.empty()) std::ranges::for_each(grounds, add);

    m_Copy->Name = u"Macroblock_CurrentSelection";
    m_Copy->Ident = { CMwId("Macroblock_CurrentSelection"), m_Map.Collection->CollectionId, {} };
    m_Copy->PageName = "Default/";
    m_Copy->MapCustomContents = m_Map.CustomContents;
    m_Copy->CatalogPosition = 0xFFFFFFFF; // sorts the copy behind all other macroblocks
    for (const CGameCtnBlock* block : blocks) AddBlock(*block);
    // The ground beside blocks joins the list after the corner is fixed and so cannot move it. It
    // must be there before AddGround, which runs once for all cells.
    for (const CGameCtnBlock* block : blocks)
        if (base && block->Flags.IsGround)
            for (const GmNat3& cell : GetGroundBeside(*block, *base)) grounds.push_back(cell);
    if (base) AddGround(grounds, *base);
    if (m_IsPuzzleOrSimple) return m_Copy; // users of the puzzle and simple editors build only blocks and ground
    for (const SGameCtnAnimSlot& spot : m_Map.AnimSlots)
        if (HasSpot(spot)) m_Copy->AddAnimationSlot(spot, m_Grid.CoordToWorldCorner(m_Corner));
    AddItems();
    AddLanes();
    AddOffZone();
    return m_Copy;
}

// Makes a macroblock of the selection. First selects its cells again, because blocks that were placed there since must
// be selected as a whole.
bool Capture(CGameCtnEditorCommon& editor, bool isCut)
{
    if (editor.GetModes().Place != EPlaceMode::CopyPaste) return false;
    // The old cells are taken out first, so the call starts from an empty selection and fills it
    // anew.
    SelectOrDeselectCells(editor, std::exchange(editor.SelectedCoords, {}), true);
    const CMwNodRef<CGameCtnMacroBlockInfo> copy = CSelectionCapture(editor, isCut).Run();
    if (!copy || !IsMacroblockModelOffered(*editor.Challenge->Collection, *copy)) {
        editor.ShowMessage(u"No valid blocks selected for the creation of a Macroblock.");
        return false;
    }
    editor.SelectCopyPasteMacroblock(copy.Get());
    editor.SetEditMode(EEditMode::Place, false);
    return true;
}

} // namespace

bool CopySelection(CGameCtnEditorCommon& editor) { return Capture(editor, false); }

void CutSelection(CGameCtnEditorCommon& editor)
{
    // The copy has to be made first, because it is read from the blocks and items that are removed
    // below. If it fails, nothing is removed.
    if (!Capture(editor, true)) return;
    // Items, places for animations and traffic lanes are cut, too. In the puzzle and simple editors they stay, because
    // the user cannot have placed any.
    const bool isWholeMap = !editor.IsPuzzleOrSimple();
    // Made only after Capture, which may have added cells to the selection. It serves just to find
    // items and places for animations, so it does not need to know that this is a cut.
    const CSelectionCapture selection(editor);
    const CEditedMap::SChanges before = editor.Map.Changes;
    if (isWholeMap) {
        for (const CGameCtnAnchoredObject* item : selection.GetItems()) RemoveAnchoredObject(editor.Map, item, false);
        const CMapExtrasRecorder loose(editor.Map);
        std::erase_if(editor.Challenge->AnimSlots, [&](const auto& spot) { return selection.HasSpot(spot); });
    }
    {
        // also removes the lanes on the ground of these cells, because the copy has them
        const CBlockLeftoversRemoval together(editor.Map);
        // The cells are entered after `together` is made and before the sweep. The braces end its
        // life before the selection is cleared and the change is committed.
        if (isWholeMap)
            for (const GmNat3& cell : editor.SelectedCoords)
                editor.Map.CellsLosingItemsAndLanes->insert(GetCellKey(cell));
        editor.Map.Sweep(ESweep::Selection, editor.SelectedCoords);
    }
    // `selection` refers to this very list, so its last use must come before this line.
    editor.SelectedCoords.clear();
    OutlineSelectionOrPickableBlocks(editor);
    // Compared with the state from before the first removal, so that a cut which removed nothing
    // commits no change.
    if (editor.Map.HasChanged(before)) editor.CommitChange();
}

bool MirrorCopy(CGameCtnEditorCommon& editor)
{
    CGameCtnMacroBlockInfo* const copy = editor.CopyPasteMacroBlockInfo.Get();
    if (!copy) return editor.ShowMessage(u"Select a Macroblock first"), false;
    // The mirrored macroblock is a separate object and replaces the current one only after both
    // checks. If one of them fails, the user keeps the copy as it was.
    const CMwNodRef<CGameCtnMacroBlockInfo> mirrored = copy->CreateSymmetrical();
    if (!mirrored) return editor.ShowMessage(u"Some blocks in this Macroblock cannot be symmetrised."), false;
    if (!IsMacroblockModelOffered(*editor.Challenge->Collection, *mirrored)) return false;
    editor.SelectCopyPasteMacroblock(mirrored.Get());
    return true;
}
