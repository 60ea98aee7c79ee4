#pragma once

#include "game/map/document/challenge.h"
#include "game/map/grid/map_grid.h"
#include "game/map_editor/placement/edited_map.h"

inline CMapGrid& GetGrid(const CEditedMap& map) { return *map.Challenge->Grid; }
// Returns whether users cannot remove the ground that came with the map. In puzzles, they only draw ground that is in
// stock.
inline bool IsOriginalGroundFixed(const CEditedMap& map) { return map.Kind == CEditedMap::EMapEditor::Puzzle; }
// Returns whether the user must not change the block, because it came with the map. In the puzzle editor and the simple
// editor, users only change blocks of their own.
inline bool IsBlockFixed(const CEditedMap& map, const CGameCtnBlock& block)
{
    return map.IsPuzzleOrSimple() && !block.Flags.Editable;
}

inline bool IsWaypoint(const CGameCtnBlock& block)
{
    return block.BlockInfo && block.BlockInfo->WayPointType != EWayPointType::None;
}

// Whether a block can be placed. The reason is a sentence for the user, which some refusals lack.

struct SPlacementRequest {
    const CGameCtnBlockInfo& Model;
    GmNat3 Coord;
    u32 Dir = kNorth;
    bool NoDestruction = false;
    bool IgnoresBlocks = false; // blocks in the cells of the new block do not prevent the placement
};
bool Refuse(CFastStringInt* message, std::u16string_view reason); // translates `reason` into `message`; returns false
SBlockPlacementCheck CheckBlockPlacement(const CEditedMap& map, const SPlacementRequest& request);
bool CanPlaceBlockInRect(CEditedMap& map, CGameCtnBlockInfo& model, const GmNat3& from, const GmNat3& to, u32 dir);

// The cells below a unit that the unit's pillar fills: from `Bottom` up to the level below `End`. If `End` is not above
// `Bottom`, there are none.
struct SPillarColumn {
    GmNat3 Bottom;
    u32 End = 0;
    u32 Dir = kNorth;
};
SPillarColumn GetPillarColumn(const CMapGrid& grid, const CMapGrid::SPlacedVariant& placed, u32 unit);

// The stock of a puzzle: how many blocks of each model the player may still place. In other editors, nothing runs out.
// Returns whether too few are left to fill a rectangle.
bool IsOutOfStock(const CEditedMap& map, const CGameCtnBlockInfo& model, const GmNat3& from, const GmNat3& to);
bool IsFromStock(const CGameCtnBlock& block); // whether the player has placed the block
void UpdateStock(const CEditedMap& map, const CGameCtnBlock& block, bool isPlaced); // false: the block was removed
bool HasStockFor(const CEditedMap& map, const CGameCtnChallenge& solution);

// Placing.

// Returns a place in `cell` that leaves the variant and the look open: they are chosen when a block is placed there.
CGameCtnBlock::SPlace AnyVariantAt(const CEditedMap& map, const GmNat3& cell, u32 dir);
CGameCtnBlock::SPlace GetPlace(const CGameCtnBlock& block); // with the variant and the look that the block has
// Fills a rectangle on the level of the second corner: middle, edges and corners are pieces of their own. Returns false
// if the rectangle is thinner than two cells or leaves the map, or if the environment does not list `model`.
bool PlaceBlockRect(CEditedMap& map, CGameCtnBlockInfo& model, const GmNat3& from, const GmNat3& to, u32 dir);
// Removes the blocks in the cells that `model` would take up in `cell`. Returns false if none was removed.
bool RemoveOverlappedBlocks(CEditedMap& map, CGameCtnBlockInfo& model, const GmNat3& cell, u32 dir);
void ClearCells(CEditedMap& map, const CMapGrid::SPlacedVariant& placed); // makes room for a new block
// Places the pillars below a block. With `onlyBelowUnit`, only the unit of this index gets its pillar.
void PlacePillars(CEditedMap& map, CGameCtnBlockInfoVariantAir& variant, CGameCtnBlockSkin* skin,
                  const CGameCtnBlock::SPlace& place, u32 onlyBelowUnit = CGameCtnBlock::kNone);
CGameCtnBlock* PlacePreviewBlock(CEditedMap& map);
bool RemovePreviewBlock(CEditedMap& map); // keeps the block's model, BlockEditor_PreviewBlockInfo

// Removing.

// Brings back the block that the removed block `former` had replaced in the cell of `unit`.
void RestoreReplacedBlock(CEditedMap& map, const CGameCtnBlock& former, const CGameCtnBlockUnit& unit);

// FindSupportedUnit returns the unit that the pillar `unit` holds up. FindColumnOwner returns the unit at the top of a
// column. On its way up, it passes pillars, and units that have replaced a part of a pillar. If `unit` is neither of
// these, FindColumnOwner returns `unit`. Both functions return null if a pillar holds up nothing.
CGameCtnBlockUnit* FindSupportedUnit(const CMapGrid& grid, const CGameCtnBlockUnit& unit);
CGameCtnBlockUnit* FindColumnOwner(const CMapGrid& grid, CGameCtnBlockUnit& unit);
// The cells of a rectangle of blocks, and those below it down to the ground. GetRectGroupBounds returns none if the
// rectangle that `piece` belongs to lacks an edge.
struct SRectGroup {
    GmNat3 Min, Max;
};
std::optional<SRectGroup> GetRectGroupBounds(const CMapGrid& grid, const CGameCtnBlock& piece);
// Removes the items that hang on removed blocks, and the lanes in their cells, except in puzzles. If one
// CBlockLeftoversRemoval exists within another, the outer one does so at its end for both.
class CBlockLeftoversRemoval {
public:
    explicit CBlockLeftoversRemoval(CEditedMap& map);
    ~CBlockLeftoversRemoval();
    CBlockLeftoversRemoval(const CBlockLeftoversRemoval&) = delete;

private:
    CEditedMap& m_Map;
    CellKeys m_Cells;
};
// Notes the cells whose items and lanes go together with `block`, and the neighbours that have to adapt. Must be called
// before the block is removed, while CellsLosingItemsAndLanes is set.
void MarkCellsBeforeRemoval(CEditedMap& map, const CGameCtnBlock& block);

// Gives the map the blocks and the ground of `state`, whose Grid must exist. Returns true if the course has changed.
bool RestoreBlocks(CEditedMap& map, const CGameCtnChallenge& state);

// The blocks beside a change are adapted in two steps: MarkBlockDirty and MarkClipsDirty note their cells;
// FixTransitions gives them the clips and the shapes of roads that fit, and removes blocks that do not fit any more.
void MarkBlockDirty(CEditedMap& map, const CGameCtnBlock& block, bool isPlaced);
// Called before a change in `cell`: notes whether the blocks there and beside it fit their neighbours. FixTransitions
// only removes those that did.
void NoteWhatFits(CEditedMap& map, const GmNat3& cell);
// like MarkBlockDirty, but FixTransitions then only places clips there, and changes no other blocks
void MarkClipsDirty(CEditedMap& map, const CGameCtnBlock& block);
void FixTransitions(CEditedMap& map);
bool ReplaceRoadForSide(CEditedMap& map, const GmNat3& cell, u32 side, bool isOpen = true);

// Remembers the classic blocks that are removed while the object lives, with `skipsFirst` all but the first. When the
// object ends, the remembered blocks come back where they still fit. An object within the life of another one does
// nothing.
class CReplacedBlocksRestorer {
public:
    explicit CReplacedBlocksRestorer(CEditedMap& map, bool skipsFirst = false);
    ~CReplacedBlocksRestorer();
    CReplacedBlocksRestorer(const CReplacedBlocksRestorer&) = delete;

private:
    // Null if another CReplacedBlocksRestorer is active, which then restores the blocks.
    CEditedMap* const m_Map;
    // Delays the removal of items and lanes, because those on blocks that come back must stay.
    std::optional<CBlockLeftoversRemoval> m_DelayedRemoval;
};
