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

class CTerrainNodes;

// What operations on the edited map remember from one to the next.
struct SMapPlacement {
    struct SMemo { // the last question whether a block can be placed
        CMwNodLink<CGameCtnBlockInfo> Model;
        GmNat3 Coord;
        u32 Dir = kNorth;
        SBlockPlacementCheck Answer;
    } Memo;

    std::shared_ptr<CTerrainNodes> TerrainNodes; // of the searches for ground
    CDirtyCells DirtyCells;
    CDirtyCells ClipCells; // where only clips may not fit any more: as in a map that was loaded
    bool IsFixing = false; // or waits until somebody else has finished
    bool HaveWaypointsChanged = false;
    bool HaveBasesChanged = false, IsBaseWrong = false; // the latter was told
    bool IsQuiet = false;                               // plug-ins are not told what changes
    bool CrossesRoads = false;                          // those that shared a cell do so again

    // Blocks that an operation removes come back after it where they still fit.
    enum class EReplaceQueue { Idle, AfterFirst, Collecting, Replaying } ReplaceState = EReplaceQueue::Idle;
    std::vector<CMwNodRef<CGameCtnBlock>> ReplaceQueue;

    // The model of a block that is edited stands here, in this variant, whatever the rules say.
    CGameCtnBlock::SPlace PreviewPlace;
    bool IsInternal = false; // the editor puts back what it has taken away itself

    CellKeys* RemovedTogether = nullptr;               // see CRemovedTogether
    SGameCtnChallengeUndoStack::FChanges LooseChanges; // since the last step: game/map_editor/tools/loose_parts.h
    bool IsLooseChange = false;                        // within one
    u32 RoadHints = 0;                                 // that the user has been given
};

inline CMapGrid& GetGrid(const CGameCtnEditorCommon& editor) { return *editor.Challenge->Grid; }
u32 GetCursorDir(const CGameCtnEditorCommon& editor);
// Who solves a puzzle has its ground as it came, and what its stock adds to that.
inline bool IsGroundFixed(const CGameCtnEditorCommon& editor)
{
    return editor.Kind == CGameCtnEditorCommon::EMapEditor::Puzzle;
}
// Whether the block came with the map, in an editor whose user may only add to that.
inline bool IsGiven(const CGameCtnEditorCommon& editor, const CGameCtnBlock& block)
{
    return editor.IsLimited() && !block.Flags.Editable;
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
    bool IgnoresBlocks = false; // that stand there
};
bool Refuse(CFastStringInt* message, std::u16string_view reason); // which is translated; false
SBlockPlacementCheck CheckBlockPlacement(const CGameCtnEditorCommon& editor, const SPlacementRequest& request);
bool CanPlaceBlockInRect(CGameCtnEditorCommon& editor, CGameCtnBlockInfo& model, const GmNat3& from, const GmNat3& to);

// The cells below a unit that its pillar fills. None when the end is not above the bottom.
struct SPillarColumn {
    GmNat3 Bottom;
    u32 End = 0;
    u32 Dir = kNorth;
};
SPillarColumn GetPillarColumn(const CMapGrid& grid, const CMapGrid::SPlacedVariant& placed, u32 unit);

// Placing.

// As the check chooses its variant, and with any look.
CGameCtnBlock::SPlace AnyVariantAt(const CGameCtnEditorCommon& editor, const GmNat3& cell, u32 dir);
// Fills a rectangle on the level of the second corner: middle, edges and corners are pieces of their own. False for
// one that is thinner than two cells.
bool PlaceBlockRect(CGameCtnEditorCommon& editor, CGameCtnBlockInfo& model, const GmNat3& from, const GmNat3& to);
// What stands in the cells of a block that the user is about to place. False when there was nothing to remove.
bool RemoveOverlappedBlocks(CGameCtnEditorCommon& editor, CGameCtnBlockInfo& model, const GmNat3& cell, u32 dir);
void ClearCells(CGameCtnEditorCommon& editor, const CMapGrid::SPlacedVariant& placed); // for it
CGameCtnBlock* PlacePreviewBlock(CGameCtnEditorCommon& editor);
bool RemovePreviewBlock(CGameCtnEditorCommon& editor); // its model stays
// The block that is being edited stands on the map for its user alone: not while this lives.
class CWithoutPreview {
public:
    explicit CWithoutPreview(CGameCtnEditorCommon& editor);
    ~CWithoutPreview();
    CWithoutPreview(const CWithoutPreview&) = delete;

private:
    CGameCtnEditorCommon& m_Editor;
    bool m_WasThere, m_HadFootprint;
};

// Removing.

// What a block that is gone stood in for, in the cell of one of its units.
void RestoreReplacedBlock(CGameCtnEditorCommon& editor, const CGameCtnBlock& former, const CGameCtnBlockUnit& unit);

// The unit above that a pillar, or a block that a pillar passes, belongs to. Null for none.
CGameCtnBlockUnit* FindSupportedUnit(const CMapGrid& grid, const CGameCtnBlockUnit& unit);
CGameCtnBlockUnit* FindColumnOwner(const CMapGrid& grid, CGameCtnBlockUnit& unit);
// Both corners of the rectangle that a piece belongs to, from the ground up. None when it has not all its edges.
struct SRectGroup {
    GmNat3 Min, Max;
};
std::optional<SRectGroup> GetRectGroupBounds(const CMapGrid& grid, const CGameCtnBlock& piece);
// Items and lanes go with the cells of blocks that are removed: all together, when the first of these ends.
class CRemovedTogether {
public:
    explicit CRemovedTogether(CGameCtnEditorCommon& editor);
    ~CRemovedTogether();
    CRemovedTogether(const CRemovedTogether&) = delete;

private:
    CGameCtnEditorCommon& m_Editor;
    CellKeys m_Cells;
};
void MarkBlockRemoved(CGameCtnEditorCommon& editor, const CGameCtnBlock& block); // within one; before it goes

void OnOffZoneChanged(CGameCtnEditorCommon& editor); // the game scene shows it

// Neighbours. Placing and removing mark the cells; fixing gives them the clips and the shapes of roads that fit.
void MarkBlockDirty(CGameCtnEditorCommon& editor, const CGameCtnBlock& block, bool isPlaced);
void MarkClipsDirty(CGameCtnEditorCommon& editor, const CGameCtnBlock& block); // whose neighbours stay otherwise
void FixTransitions(CGameCtnEditorCommon& editor);
// Gives the map the blocks and the ground of another state, whose grid has to be there. Returns true if the course has
// changed.
bool RestoreBlocks(CGameCtnEditorCommon& editor, const CGameCtnChallenge& state);
bool ReplaceRoadForSide(CGameCtnEditorCommon& editor, const GmNat3& cell, u32 side, bool isOpen = true);

// While it lives, blocks that are removed are remembered. Those that still fit come back with its end. One within
// another does nothing.
class CReplacedBlocks {
public:
    explicit CReplacedBlocks(CGameCtnEditorCommon& editor, bool isAfterFirst = false);
    ~CReplacedBlocks();
    CReplacedBlocks(const CReplacedBlocks&) = delete;

private:
    CGameCtnEditorCommon* const m_Editor;       // null: within another
    std::optional<CRemovedTogether> m_Together; // what is on those that come back stays
};
