#include "game/map_editor/selection/selection.h"

#include "game/map/blocks/block_info_kinds.h"
#include "game/map/document/box_volume.h"
#include "game/map_editor/placement/items.h"
#include "game/map_editor/placement/placement.h"
#include "game/map_editor/placement/terrain_units.h"
#include "game/map_editor/selection/outlines.h"

#include <algorithm>
#include <unordered_map>

namespace {

// Goes from a block to all that belongs to it, and selects or deselects their cells.
class CSelectionWalk {
public:
    CSelectionWalk(CGameCtnEditorCommon& editor, bool selects)
        : m_Editor(editor), m_Grid(GetGrid(editor.Map)), m_Selects(selects), m_Marks(editor.Challenge->Size)
    {
        for (const auto& [x, y, z] : editor.SelectedCoords) m_Marks.At(x, y, z) = 1;
        for (const auto& block : editor.Challenge->Blocks)
            for (const auto& unit : block->BlockUnits)
                if (const GmNat3 cell = unit->GetAbsoluteCoord();
                    !block->IsTerrain() && m_Grid.GetBlockAt(cell) != block)
                    m_Hidden.emplace(GetCellKey(cell), block.Get());
        if (selects) return;
        for (const GmNat3& cell : editor.SelectedCoords)
            m_LowestLevel = std::min(m_LowestLevel, GetLevel(cell.x, cell.z));
    }
    ~CSelectionWalk()
    {
        if (!m_Selects)
            std::erase_if(m_Editor.SelectedCoords,
                          [&](const GmNat3& cell) { return !m_Marks.At(cell.x, cell.y, cell.z); });
    }
    CSelectionWalk(const CSelectionWalk&) = delete;

    void SelectOrDeselectCell(const GmNat3& cell)
    {
        if (!m_Grid.IsInSize(cell) || IsSelected(cell) == m_Selects) return;
        CGameCtnBlock* const block = m_Grid.GetBlockAt(cell);
        if (!block) Mark(cell);
        Add(block, GetLevel(cell.x, cell.z));
        for (Continue(); !m_Open.empty(); Continue()) {
            const SStep step = m_Open.back();
            m_Open.pop_back();
            Visit(step);
        }
    }

private:
    // A value of SStep::Level: the step visits the pillar itself, not the block that it holds up.
    static constexpr s32 kPillar = -1;
    struct SStep {
        CGameCtnBlock* Block;
        s32 Level; // the walk spreads to all sides over ground whose GetLevel() is higher than this; or kPillar
    };

    bool IsSelected(const GmNat3& cell) { return m_Marks.At(cell.x, cell.y, cell.z); }
    s32 GetLevel(u32 x, u32 z) const
    {
        const CGameCtnZoneGenealogy* const ground = m_Grid.GetTerrainCell({ x, 0, z });
        return ground ? ground->GetLevel() : 0;
    }
    bool Mark(const GmNat3& cell)
    {
        if (!m_Grid.IsInSize(cell) || std::exchange(m_Marks.At(cell.x, cell.y, cell.z), u8(m_Selects)) == m_Selects)
            return false;
        if (m_Selects) m_Editor.SelectedCoords.push_back(cell);
        return true;
    }
    void Add(CGameCtnBlock* block, s32 level)
    {
        if (block) m_Next.push_back({ block, level });
    }
    // Moves the blocks that the last visit has found to the end of m_Open, so that they are visited next, in the order
    // in which they were found.
    void Continue()
    {
        m_Open.insert(m_Open.end(), m_Next.rbegin(), m_Next.rend());
        m_Next.clear();
    }

    void Visit(SStep step);
    void AddSharing(const GmNat3& cell, s32 level);
    void AddPillars(const CGameCtnBlock& block);
    void AddRectGroup(const CGameCtnBlock& piece, s32 level);
    void AddGround(const CGameCtnBlock& block, s32 level);
    void AddTerrain(const CGameCtnBlock& block, s32 level);

    CGameCtnEditorCommon& m_Editor;
    const CMapGrid& m_Grid;
    const bool m_Selects;
    SGameCtnBoxVolume::SGrid m_Marks;                      // the selection, by cells
    std::unordered_multimap<u64, CGameCtnBlock*> m_Hidden; // by cell: non-ground blocks that GetBlockAt does not return
    // the lowest ground level of the selected cells, before this walk deselects any
    s32 m_LowestLevel = std::numeric_limits<s32>::max();
    CellKeys m_RectGroups; // the rectangles of blocks (SRectGroup) that the walk has visited, by their corners
    std::vector<SStep> m_Open, m_Next;
};

void CSelectionWalk::Visit(SStep step)
{
    CGameCtnBlock* block = step.Block;
    if (step.Level != kPillar && block->Flags.IsPillar && !block->BlockUnits.empty())
        if (const CGameCtnBlockUnit* const owner = FindColumnOwner(m_Grid, *block->BlockUnits[0])) block = owner->Block;
    bool hasChanged = false;
    for (const auto& unit : block->BlockUnits) {
        const GmNat3 cell = unit->GetAbsoluteCoord();
        if (!Mark(cell)) continue;
        hasChanged = true;
        AddSharing(cell, step.Level);
    }
    if (!hasChanged || block->Flags.IsPillar) return;
    AddPillars(*block);
    if (block->IsKind(EBlockKind::RectAsym)) AddRectGroup(*block, step.Level);
    if (block->IsTerrain())
        AddTerrain(*block, step.Level);
    else if (block->Flags.IsGround)
        AddGround(*block, step.Level);
}

void CSelectionWalk::AddSharing(const GmNat3& cell, s32 level)
{
    const auto [first, last] = m_Hidden.equal_range(GetCellKey(cell));
    if (first != last) Add(m_Grid.GetBlockAt(cell), level);
    for (auto hidden = first; hidden != last; ++hidden) Add(hidden->second, level);
}

void CSelectionWalk::AddPillars(const CGameCtnBlock& block)
{
    const CGameCtnBlockInfoVariant* const variant = block.GetVariant();
    for (u32 unit = 0; variant && unit < variant->BlockUnitInfos.size(); ++unit) {
        if (!variant->BlockUnitInfos[unit]->PillarBlockInfo) continue;
        const auto [bottom, end, dir] = GetPillarColumn(m_Grid, { *variant, block.Coord, block.Dir }, unit);
        for (u32 y = end; y > bottom.y; --y) {
            CGameCtnBlock* const pillar = m_Grid.GetBlockAt({ bottom.x, y - 1, bottom.z });
            if (pillar && pillar->Flags.IsPillar) Add(pillar, kPillar);
        }
    }
}

void CSelectionWalk::AddRectGroup(const CGameCtnBlock& piece, s32 level)
{
    const std::optional<SRectGroup> group = GetRectGroupBounds(m_Grid, piece);
    if (!group || !m_RectGroups.insert(GetCellKey({ group->Min.x, piece.Coord.y, group->Min.z })).second) return;
    for (u32 x = group->Min.x; x <= group->Max.x; ++x)
        for (u32 z = group->Min.z; z <= group->Max.z; ++z) Add(m_Grid.GetBlockAt({ x, piece.Coord.y, z }), level);
}

// Adds the ground that belongs to a block, below it and beside its clips. If a clip block stands beside such a clip,
// the clip block is added instead of the ground.
void CSelectionWalk::AddGround(const CGameCtnBlock& block, s32 level)
{
    const CGameCtnBlockInfoVariantGround* const variant = block.BlockInfo->GetVariantGround(block.Flags.VariantIndex);
    if (!variant) return;
    const SGroundPlacement placed{ *variant, block.Coord, block.Dir };
    for (const auto& terrain : variant->AutoTerrains) {
        const auto [unit, side] = variant->FindClipForAutoTerrain(*terrain);
        if (unit != CGameCtnBlockInfoVariant::kNone) {
            CGameCtnBlock* const clip = m_Grid.GetBlockAt(MoveBySide(
                CMapGrid::GetUnitCell(*variant, unit, block.Coord, block.Dir), AddCardinal(side, block.Dir)));
            if (clip && clip->IsClip()) {
                Add(clip, level);
                continue;
            }
        }
        const GmNat3 column = GetTerrainUnitColumn(placed, *terrain);
        Add(m_Grid.GetTerrainBlockAt(column.x, column.z), GetLevel(column.x, column.z));
    }
}

// Follows a hill from piece to piece, but does not spread over the flat ground that the user has pointed at.
// Deselecting a piece of a hill deselects the whole hill, as long as lower ground is selected, too.
void CSelectionWalk::AddTerrain(const CGameCtnBlock& block, s32 level)
{
    if (CGameCtnBlock* const above = m_Grid.GetBlockAt(block.Coord); above != &block) Add(above, level);
    const CGameCtnZoneGenealogy* const ground = m_Grid.GetTerrainCell(block.Coord);
    if (!ground) return;
    const s32 ownLevel = ground->GetLevel();
    const auto continuesTo = [&](u32 dir) {
        CGameCtnZoneGenealogy neighbour;
        if (ground->IsCurrentFlat()) return false;
        m_Editor.Challenge->Collection->GetNeighbourGenealogy(*ground, CardinalToEightWay(dir), neighbour);
        return neighbour.Zones.size() >= ground->Zones.size();
    };
    const auto isTakenAlong = [&](const GmNat3& cell) {
        const s32 there = GetLevel(cell.x, cell.z);
        return !m_Selects && m_LowestLevel < ownLevel &&
               (m_LowestLevel < there || (m_LowestLevel == there && there % 2 != 0));
    };
    for (u32 dir = 0; dir < 4; ++dir) {
        const GmNat3 cell = MoveBySide(block.Coord, dir);
        CGameCtnBlock* const next = m_Grid.IsInSize(cell) ? m_Grid.GetTerrainBlockAt(cell.x, cell.z) : nullptr;
        if (next && (level < ownLevel || isTakenAlong(cell) || continuesTo(dir))) Add(next, level);
    }
}

using SBox = SGameCtnBoxVolume::SBox;
// Returns whether a cell lies in the box, or shares a whole side with a cell of the box.
bool IsTouching(const SBox& box, const GmNat3& cell)
{
    u32 beside = 0;
    for (u32 GmNat3::*axis : kCellAxes) {
        const u32 min = box.Min.*axis, max = box.Max.*axis, at = cell.*axis;
        if (at + 1 < min || at > max + 1) return false;
        beside += at < min || at > max;
    }
    return beside <= 1;
}

} // namespace

void SelectOrDeselectBoxByEditMode(CGameCtnEditorCommon& editor, const GmNat3& from, const GmNat3& to)
{
    if (!editor.GetModes().IsSelecting()) return;
    const bool selects = editor.GetModes().Edit == EEditMode::SelectionAdd;
    const auto& selected = editor.SelectedCoords;
    const GmNat3& size = editor.Challenge->Size;
    SBox box;
    for (u32 GmNat3::*axis : kCellAxes) {
        box.Min.*axis = std::min(from.*axis, to.*axis);
        box.Max.*axis = std::min(std::max(from.*axis, to.*axis), size.*axis - 1);
    }
    if (selects && !selected.empty() &&
        std::ranges::none_of(selected, [&](const GmNat3& cell) { return IsTouching(box, cell); }))
        return editor.ShowMessage(u"You need to select blocks bound to your current selection.");
    {
        CSelectionWalk walk(editor, selects);
        GmNat3 cell;
        for (cell.x = box.Min.x; cell.x <= box.Max.x; ++cell.x)
            for (cell.y = box.Min.y; cell.y <= box.Max.y; ++cell.y)
                for (cell.z = box.Min.z; cell.z <= box.Max.z; ++cell.z) walk.SelectOrDeselectCell(cell);
    }
    OutlineSelectionOrPickableBlocks(editor);
}

void SelectOrDeselectCells(CGameCtnEditorCommon& editor, std::span<const GmNat3> cells, bool selects)
{
    CSelectionWalk walk(editor, selects);
    for (const GmNat3& cell : cells) walk.SelectOrDeselectCell(cell);
}

void SelectAll(CGameCtnEditorCommon& editor)
{
    const CGameCtnChallenge& map = *editor.Challenge;
    const CMapGrid& grid = GetGrid(editor.Map);
    const GmNat3& size = map.Size;
    SGameCtnBoxVolume::SGrid marks(size);
    editor.SelectedCoords.clear();
    const auto add = [&](const GmNat3& cell) {
        if (grid.IsInSize(cell) && !std::exchange(marks.At(cell.x, cell.y, cell.z), u8(1)))
            editor.SelectedCoords.push_back(cell);
    };
    for (const auto& block : map.Blocks) {
        const CGameCtnZoneGenealogy* const ground = block->IsTerrain() ? grid.GetTerrainCell(block->Coord) : nullptr;
        // Skips ground that a block covers, and ground that is flat as on an empty map.
        if (ground && (block->IsCovered || ground->IsSingleFlat())) continue;
        for (const auto& unit : block->BlockUnits) add(unit->GetAbsoluteCoord());
    }
    for (const auto& item : map.AnchoredObjects)
        if (const auto cell = GetItemCell(grid, *item)) add(*cell);
    const SGameCtnBoxVolume& offZone = map.OutOfZoneVolume;
    for (const auto& [min, max] : offZone.Boxes) {
        const GmNat3 first = offZone.GetCellOfCorner(min).Cell, last = offZone.GetCellOfCorner(max).Cell;
        for (u32 x = first.x; x <= std::min(last.x, size.x - 1); ++x)
            for (u32 y = first.y; y <= std::min(last.y, size.y - 1); ++y)
                for (u32 z = first.z; z <= std::min(last.z, size.z - 1); ++z) add({ x, y, z });
    }
    OutlineSelectionOrPickableBlocks(editor);
}

void ResetSelection(CGameCtnEditorCommon& editor)
{
    editor.SelectedCoords.clear();
    editor.SelectCopyPasteMacroblock(nullptr);
    editor.SetEditMode(EEditMode::SelectionAdd, false);
    OutlineSelectionOrPickableBlocks(editor);
}
