#pragma once

#include "game/map_editor/editor_common.h"
#include "game/map_editor/placement/placement.h"

// Edits a variant of a block model on the map: its cubes, the clips that connect it to others, and the pylons that hold
// it up. After each change the block is placed anew. At the end it is removed from the map.
class CBlockEditor {
public:
    // places the model at Map.BlockEditorPreviewPlace
    CBlockEditor(CGameCtnEditorCommon& editor, CGameCtnBlockInfo& model);
    CBlockEditor(const CBlockEditor&) = delete;
    ~CBlockEditor();

    // Adds or removes what the place mode is for, such as a cube or a clip. Returns false if nothing has changed.
    bool ToggleByPlaceMode(const GmNat3& cell, u32 dir);
    bool HasCubeAt(const GmNat3& cell) const { return GetUnitAt(cell); }

    // In the place mode PylonColumns, places a test block on the top level of the map, if there is room. The test block
    // has the outline of the edited block and needs pylons on all sides, so that the user sees where pylons can pass
    // through the edited block.
    void PlacePylonTestBlock();
    bool RemovePylonTestBlock(); // returns false if there was no test block

    // The model that the user places: a clip, which is the end of a block, or a pylon.
    void ChooseNextClipOrPylon();
    using FModels = std::vector<CMwNodRef<CGameCtnBlockInfo>>;
    FModels ListClips() const; // sorted by name
    FModels ListPylons() const;

private:
    using FCells = std::vector<GmNat3>;
    GmNat3 GetCell(const CGameCtnBlockUnitInfo& unit) const;
    CGameCtnBlockUnitInfo* GetUnitAt(const GmNat3& cell) const; // null if the cell is not part of the block
    bool CanOccupy(const GmNat3& cell) const;
    bool Refuse(const char16_t* reason) const; // shows the reason, and returns false
    void PlaceEditedBlock();

    bool ToggleCubes(const GmNat3& cell);
    FCells GetCellsToggledWith(const GmNat3& cell) const;
    const char16_t* FindObstacle(const FCells& cells) const; // null if there is no obstacle
    void UpdateUndergroundAndClips();
    void StoreMapGroundInVariant();
    void WarnIfNoCubeAtOriginOrGround() const;

    bool ToggleClip(const GmNat3& cellBesideBlock, u32 dirToBlock);
    bool TogglePylon(const GmNat3& cell, u32 dirFromPylon);
    // Toggles whether pylons pass the column at the side opposite to `dirFromPylon`. Returns false if nothing has
    // changed.
    bool TogglePylonPassage(const GmNat3& cell, u32 dirFromPylon);

    CGameCtnEditorCommon& m_Editor;
    const CMwNodRef<CGameCtnBlockInfo> m_Model;
    const CMwNodRef<CGameCtnBlockInfoVariant> m_Variant;
    const GmNat3 m_Origin;
    CMwNodRef<CGameOutlineBox> m_BlockOutline;
    CMwNodLink<CGameCtnBlock> m_PylonTestBlock;
};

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

// Handles the number keys while a block model is edited; `numberKeyIndex` counts from 0. Each of the first four keys
// chooses a place mode or, if that mode is the current one, its next model. The fifth key opens the dialog in which the
// user makes the block's icon.
void UseBlockEditorKey(CGameCtnEditorCommon& editor, u32 numberKeyIndex);
