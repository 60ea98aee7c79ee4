#pragma once

#include "core/nod_link.h"
#include "game/application/module.h"
#include "game/map/blocks/block.h"

#include <deque>
#include <unordered_map>
#include <unordered_set>

class CGameCtnChallenge;
class CGameScene;
class CTerrainSearchCache;
struct SMapExtrasChange;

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
    bool IsEmpty() const { return m_Cells.empty(); }

private:
    std::deque<GmNat3> m_Cells;
    CellKeys m_Known;
};

// Whether a block can be placed in a cell, and how.
struct SBlockPlacementCheck {
    bool CanPlace = false;
    CFastStringInt Reason = {}; // why the block cannot be placed
    u32 Dir = kNorth;           // the direction in which the block fits, which may differ from the wanted one
    bool IsGround = false;
    u32 VariantIndex = CGameCtnBlock::kNone;
};

// What can be cleared from a map at once. All leaves nothing but flat ground, and Selection empties the selected cells.
enum class ESweep { Blocks, Terrain, OffZone, Objects, All, Selection };

// The map that an editor changes, with the rules of this kind of editor. Places and removes blocks for users and
// scripts, with the ground that a block needs and with all changes that follow. The folder game/map_editor/placement/
// has more functions that do such work. They know neither the cursor nor the screen: the editor learns from `Changes`
// what it has to show.
class CEditedMap {
public:
    using EMapEditor = CGameEditorModule::EMapEditor;
    // `map` and `scene` are members of the editor. They may change, but must exist for as long as this object.
    CEditedMap(EMapEditor kind, const CMwNodRef<CGameCtnChallenge>& map, const CMwNodLink<CGameScene>& scene)
        : Challenge(map), GameScene(scene), Kind(kind)
    {
    }
    CEditedMap(const CEditedMap&) = delete;

    // Returns whether a block can be placed. FitBlock does so, too, but does not ask whether the block is in stock.
    SBlockPlacementCheck CanPlaceBlock(CGameCtnBlockInfo& model, const GmNat3& cell, u32 dir, bool noDestruction);
    SBlockPlacementCheck FitBlock(CGameCtnBlockInfo& model, const GmNat3& cell, u32 dir, bool noDestruction);
    // PlaceBlock does not ask CanPlaceBlock, so the caller has to. Otherwise the new block may remove others that it
    // must not replace.
    CGameCtnBlock* PlaceBlock(CGameCtnBlockInfo& model, const GmNat3& cell, u32 dir, bool noDestruction = false,
                              u32 mobilVariant = CGameCtnBlock::kNone); // kNone: any variant
    // Other blocks may be removed along with `block`. With `restoresOthers`, those of EBlockKind::Classic are then
    // placed again if they still fit, except for pillars. But `restoresOthers` does nothing if `block` is removed with
    // the whole rectangle that it belongs to.
    bool RemoveBlock(CGameCtnBlock& block, bool restoresOthers);
    // Places one block, with `withPillars` also its pillars, on the ground as it is. If `place` names no variant, the
    // block gets the one that fits.
    CGameCtnBlock* PlaceBlockAt(CGameCtnBlockInfo& model, CGameCtnBlockSkin* skin, const CGameCtnBlock::SPlace& place,
                                bool fixesNeighbours, bool withPillars);
    // PlaceBlockRaw and RemoveBlockRaw place and remove just one block and, if asked for, its pillars. The block's
    // neighbours only adapt to the change when FixTransitions is called, which `fixesNeighbours` does at once.
    CGameCtnBlock* PlaceBlockRaw(CGameCtnBlockInfo& model, CGameCtnBlockSkin* skin, const CGameCtnBlock::SPlace& place,
                                 bool withPillars);
    bool RemoveBlockRaw(CGameCtnBlock& block, bool fixesNeighbours, bool withPillarsBelow);
    // called for each block that is placed or removed; for clips, and for ground that undo changes, some calls are
    // missing
    void OnBlockPlacedOrRemoved(const CGameCtnBlock& block, bool isPlaced);
    bool Sweep(ESweep what, const std::vector<GmNat3>& selected); // returns whether the map has changed

    const CMwNodRef<CGameCtnChallenge>& Challenge; // the map of the editor, null if it has none
    const CMwNodLink<CGameScene>& GameScene;       // the scene of the editor, null if it has none

    // Rules.
    const EMapEditor Kind;
    bool IsPuzzleOrSimple() const { return Kind == EMapEditor::Puzzle || Kind == EMapEditor::Simple; }
    bool HackMixMapping = false; // blocks can be placed anywhere, also in the cells of others
    bool HackForceTerrainBulldozeForbidden = false;
    bool PlacesRoadsOverSameRoads = false;

    // What has changed since the last call of CGameCtnEditorCommon::OnMapModified, which shows the changes.
    struct SChanges {
        // The hashes of all placed blocks, minus those of all removed ones. So this is 0 again when the same blocks
        // stand on the map as before. Clips do not count, because they follow from the other blocks.
        u64 Blocks = 0;
        u32 Others = 0; // how often something beside the blocks has changed, such as items, lanes or skins
        bool Waypoints = false, Bases = false, Ground = false, OffZone = false;
    } Changes;
    // Returns whether the map differs from what it was when `before` was copied from `Changes` or, without `before`,
    // when the last changes were shown. It need not differ after blocks were placed and removed: for example, a block
    // that had to make way for new ground may have come back with its own ground.
    bool HasChanged(const SChanges& before) const
    {
        return Changes.Blocks != before.Blocks || Changes.Others != before.Others || Changes.OffZone != before.OffZone;
    }
    bool HasChanged() const { return HasChanged(SChanges()); }
    SMwBoundMethod<void, std::u16string_view, bool> OnMessage; // shows a message to the user
    void ShowMessage(std::u16string_view text, bool needsTranslation = true) const
    {
        if (OnMessage.Function) OnMessage(text, needsTranslation);
    }

    struct SMemo { // the last question whether a block can be placed, and its answer
        CMwNodLink<CGameCtnBlockInfo> Model;
        GmNat3 Coord;
        u32 Dir = kNorth;
        bool NoDestruction = false;
        SBlockPlacementCheck Answer;
    } Memo;

    // what searches for fitting ground have computed, so that the next ones are faster
    mutable std::shared_ptr<CTerrainSearchCache> TerrainSearchCache;
    CDirtyCells DirtyCells;
    CDirtyCells ClipCells; // cells that may need a clip, but no other change
    // For each cell around the present change, whether its block has to fit its neighbours: see NoteWhatFits. A block
    // that did not fit them before the change may stay. It may have been built with HackMixMapping.
    std::unordered_map<u64, bool> MustFit;
    // FixTransitions does nothing while this is true: it is running already, or is called later, after a larger change
    bool SkipsFixTransitions = false;

    // Classic blocks that have to make way for a change wait in ReplaceQueue, and come back after it where they still
    // fit: see CReplacedBlocksRestorer.
    enum class EReplaceQueue { Idle, AfterFirst, Collecting, Replaying } ReplaceState = EReplaceQueue::Idle;
    std::vector<CMwNodRef<CGameCtnBlock>> ReplaceQueue;

    // The block that shows the model which the user edits, its model, and its place and variant. The rules for placing
    // blocks do not apply to this block.
    CMwNodLink<CGameCtnBlock> BlockEditor_PreviewBlock;
    CMwNodRef<CGameCtnBlockInfo> BlockEditor_PreviewBlockInfo;
    CGameCtnBlock::SPlace BlockEditorPreviewPlace;

    CellKeys* CellsLosingItemsAndLanes = nullptr;                          // see CBlockLeftoversRemoval
    std::vector<std::shared_ptr<const SMapExtrasChange>> MapExtrasChanges; // for the next undo step: CMapExtrasRecorder
    bool IsRecordingMapExtras = false; // a CMapExtrasRecorder, or undo, is under way
    u32 ShownRoadHintCount = 0;        // how often the user was told how to draw a road
};
