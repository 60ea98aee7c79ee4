#pragma once

#include "game/application/maps/undo_stack.h"
#include "game/map/document/challenge.h"
#include "game/map/grid/map_grid.h"
#include "game/map_editor/editor_common.h"

#include <deque>
#include <unordered_set>

using CellKeys = std::unordered_set<u64>;
inline u64 GetCellKey(const GmNat3& cell) { return (u64(cell.x) << 20 | cell.y) << 20 | cell.z; }

// Cells whose blocks may not fit their neighbours any more, each once, in the order in which they came.
class CDirtyCells {
public:
    void Add(const GmNat3& cell)
    {
        if (m_Known.insert(GetCellKey(cell)).second) m_Cells.push_back(cell);
    }
    std::optional<GmNat3> Pop();

private:
    std::deque<GmNat3> m_Cells;
    CellKeys m_Known;
};

class CTerrainSearchCache;

// What the functions that place and remove blocks share, for example the cells whose blocks still have to adapt to
// their neighbours.
struct SPlacementState {
    struct SMemo { // the last question whether a block can be placed, and its answer
        CMwNodLink<CGameCtnBlockInfo> Model;
        GmNat3 Coord;
        u32 Dir = kNorth;
        SBlockPlacementCheck Answer;
    } Memo;

    // what searches for fitting ground have computed, so that the next ones are faster
    std::shared_ptr<CTerrainSearchCache> TerrainSearchCache;
    CDirtyCells DirtyCells;
    CDirtyCells ClipCells; // cells that may need a clip, but no other change
    // FixTransitions does nothing while this is true: it is running already, or is called later, after a larger change
    bool SkipsFixTransitions = false;
    bool HaveWaypointsChanged = false;
    // WasWarnedOfExtraGenerators: the user was told that a base has several generators; CMapBases explains bases
    bool HaveBasesChanged = false, WasWarnedOfExtraGenerators = false;
    bool SkipsPluginEvents = false; // plug-ins get no event when the map changes
    bool PlacesRoadsOverSameRoads = false;

    // Classic blocks that have to make way for a change wait in ReplaceQueue, and come back after it where they still
    // fit: see CReplacedBlocksRestorer.
    enum class EReplaceQueue { Idle, AfterFirst, Collecting, Replaying } ReplaceState = EReplaceQueue::Idle;
    std::vector<CMwNodRef<CGameCtnBlock>> ReplaceQueue;

    // The place and the variant of BlockEditor_PreviewBlock, which shows the block model that the user edits. The rules
    // for placing blocks do not apply to this block.
    CGameCtnBlock::SPlace BlockEditorPreviewPlace;
    bool IsInternal = false; // the editor itself places a block, whatever the rules say

    CellKeys* CellsLosingItemsAndLanes = nullptr;                   // see CBlockLeftoversRemoval
    SGameCtnChallengeUndoStack::FMapExtrasChanges MapExtrasChanges; // for the next undo step: see CMapExtrasRecorder
    bool IsRecordingMapExtras = false;                              // a CMapExtrasRecorder, or undo, is under way
    u32 ShownRoadHintCount = 0;                                     // how often the user was told how to draw a road
};

inline CMapGrid& GetGrid(const CGameCtnEditorCommon& editor) { return *editor.Challenge->Grid; }
u32 GetCursorDir(const CGameCtnEditorCommon& editor);
// Returns whether users cannot remove the ground that came with the map. In puzzles, they only draw ground that is in
// stock.
inline bool IsOriginalGroundFixed(const CGameCtnEditorCommon& editor)
{
    return editor.Kind == CGameCtnEditorCommon::EMapEditor::Puzzle;
}
// Returns whether the user must not change the block, because it came with the map. In the puzzle editor and the simple
// editor, users only change blocks of their own.
inline bool IsBlockFixed(const CGameCtnEditorCommon& editor, const CGameCtnBlock& block)
{
    return editor.IsPuzzleOrSimple() && !block.Flags.Editable;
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
SBlockPlacementCheck CheckBlockPlacement(const CGameCtnEditorCommon& editor, const SPlacementRequest& request);
bool CanPlaceBlockInRect(CGameCtnEditorCommon& editor, CGameCtnBlockInfo& model, const GmNat3& from, const GmNat3& to);

// The cells below a unit that the unit's pillar fills: from `Bottom` up to the level below `End`. If `End` is not above
// `Bottom`, there are none.
struct SPillarColumn {
    GmNat3 Bottom;
    u32 End = 0;
    u32 Dir = kNorth;
};
SPillarColumn GetPillarColumn(const CMapGrid& grid, const CMapGrid::SPlacedVariant& placed, u32 unit);

// Placing.

// Returns a place in `cell` that leaves the variant and the look open: they are chosen when a block is placed there.
CGameCtnBlock::SPlace AnyVariantAt(const CGameCtnEditorCommon& editor, const GmNat3& cell, u32 dir);
// Fills a rectangle on the level of the second corner: middle, edges and corners are pieces of their own. Returns false
// if the rectangle is thinner than two cells or leaves the map, or if the environment does not list `model`.
bool PlaceBlockRect(CGameCtnEditorCommon& editor, CGameCtnBlockInfo& model, const GmNat3& from, const GmNat3& to);
// Removes the blocks in the cells that `model` would take up in `cell`. Returns false if none was removed.
bool RemoveOverlappedBlocks(CGameCtnEditorCommon& editor, CGameCtnBlockInfo& model, const GmNat3& cell, u32 dir);
void ClearCells(CGameCtnEditorCommon& editor, const CMapGrid::SPlacedVariant& placed); // makes room for a new block
CGameCtnBlock* PlacePreviewBlock(CGameCtnEditorCommon& editor);
bool RemovePreviewBlock(CGameCtnEditorCommon& editor); // keeps the block's model, BlockEditor_PreviewBlockInfo
// Takes BlockEditor_PreviewBlock off the map for as long as this object exists, because changes of the ground, and
// undo, must not treat it as a part of the map.
class CPreviewHider {
public:
    explicit CPreviewHider(CGameCtnEditorCommon& editor);
    ~CPreviewHider();
    CPreviewHider(const CPreviewHider&) = delete;

private:
    CGameCtnEditorCommon& m_Editor;
    bool m_WasThere, m_HadPylonTestBlock;
};

// Removing.

// Brings back the block that the removed block `former` had replaced in the cell of `unit`.
void RestoreReplacedBlock(CGameCtnEditorCommon& editor, const CGameCtnBlock& former, const CGameCtnBlockUnit& unit);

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
    explicit CBlockLeftoversRemoval(CGameCtnEditorCommon& editor);
    ~CBlockLeftoversRemoval();
    CBlockLeftoversRemoval(const CBlockLeftoversRemoval&) = delete;

private:
    CGameCtnEditorCommon& m_Editor;
    CellKeys m_Cells;
};
// Notes the cells whose items and lanes go together with `block`, and the neighbours that have to adapt. Must be called
// before the block is removed, while CellsLosingItemsAndLanes is set.
void MarkCellsBeforeRemoval(CGameCtnEditorCommon& editor, const CGameCtnBlock& block);

void OnOffZoneChanged(CGameCtnEditorCommon& editor); // shows the map's off-zone anew in the game scene

// Gives the map the blocks and the ground of `state`, whose Grid must exist. Returns true if the course has changed.
bool RestoreBlocks(CGameCtnEditorCommon& editor, const CGameCtnChallenge& state);

// The blocks beside a change are adapted in two steps: MarkBlockDirty and MarkClipsDirty note their cells;
// FixTransitions gives them the clips and the shapes of roads that fit, and removes blocks that do not fit.
void MarkBlockDirty(CGameCtnEditorCommon& editor, const CGameCtnBlock& block, bool isPlaced);
// like MarkBlockDirty, but FixTransitions then only places clips there, and changes no other blocks
void MarkClipsDirty(CGameCtnEditorCommon& editor, const CGameCtnBlock& block);
void FixTransitions(CGameCtnEditorCommon& editor);
bool ReplaceRoadForSide(CGameCtnEditorCommon& editor, const GmNat3& cell, u32 side, bool isOpen = true);

// Remembers the classic blocks that are removed while the object lives, with `skipsFirst` all but the first. When the
// object ends, the remembered blocks come back where they still fit. An object within the life of another one does
// nothing.
class CReplacedBlocksRestorer {
public:
    explicit CReplacedBlocksRestorer(CGameCtnEditorCommon& editor, bool skipsFirst = false);
    ~CReplacedBlocksRestorer();
    CReplacedBlocksRestorer(const CReplacedBlocksRestorer&) = delete;

private:
    // Null if another CReplacedBlocksRestorer is active, which then restores the blocks.
    CGameCtnEditorCommon* const m_Editor;
    // Delays the removal of items and lanes, because those on blocks that come back must stay.
    std::optional<CBlockLeftoversRemoval> m_DelayedRemoval;
};
