#pragma once

#include "game/map_editor/script/plugin_handler.h"

#include <optional>
#include <unordered_map>

// Builds on the map for a script. Calls for cells outside the map change nothing. But calls for ground, and the end of
// a selection, may name a cell below the map: the lowest cell of its column then counts instead.
class CPluginBuilding : public CMwNod {
    MW_PART(CPluginBuilding, CGameCtnEditorPluginScriptHandler)

    explicit CPluginBuilding(CGameCtnEditorCommon& editor) : m_Editor(&editor) {}

    bool HasChangedSinceUndoStep = false; // true: the script has built or removed something since its last undo step

private:
    // Turn the coordinates that a script gives into cells of the map, or into none if they lie outside the map. GetCell
    // and GetBox are for blocks, which cannot stand on the lowest level, so they return none there.
    // GetCellRaisedIntoMap and GetBoxRaisedIntoMap take the lowest cell of a column for whatever lies deeper.
    std::optional<GmNat3> GetCell(const GmInt3& cell) const;
    std::optional<GmNat3> GetCellRaisedIntoMap(const GmInt3& cell) const;
    struct SBox {
        GmNat3 Start, End;
    };
    std::optional<SBox> GetBox(const GmInt3& start, const GmInt3& end) const;
    std::optional<SBox> GetBoxRaisedIntoMap(const GmInt3& start, const GmInt3& end) const;
    // finds the ground that blocks of this model need, before the first is placed; returns false if there is no model,
    // or no map
    bool Prepare(CGameCtnBlockInfo* model);
    // If a call of the script has changed the map, sets HasChangedSinceUndoStep, and tells the editor that the map was
    // modified. Returns `isDone`.
    bool Report(bool isDone);

    template <bool noDestruction>
    bool CanPlaceBlock(CGameCtnBlockInfo* model, GmInt3 coord, ECardinalDir dir, bool& onGround, u32& variant);
    template <bool noDestruction> bool PlaceBlock(CGameCtnBlockInfo* model, GmInt3 coord, ECardinalDir dir);
    bool CanPlaceRoadBlocks(CGameCtnBlockInfo* model, GmInt3 start, GmInt3 end);
    bool PlaceRoadBlocks(CGameCtnBlockInfo* model, GmInt3 start, GmInt3 end);
    bool CanPlaceTerrainBlocks(CGameCtnBlockInfo* model, GmInt3 start, GmInt3 end);
    template <bool noDestruction> bool PlaceTerrainBlocks(CGameCtnBlockInfo* model, GmInt3 start, GmInt3 end);
    template <bool noDestruction>
    bool CanPlaceMacroblock(CGameCtnMacroBlockInfo* model, GmInt3 coord, ECardinalDir dir);
    template <bool noDestruction> bool PlaceMacroblock(CGameCtnMacroBlockInfo* model, GmInt3 coord, ECardinalDir dir);
    CGameCtnBlock* GetBlock(GmInt3 coord) const;
    bool RemoveBlock(GmInt3 coord);
    bool RemoveTerrainBlocks(GmInt3 start, GmInt3 end);
    u32 GetBlockGroundHeight(CGameCtnBlockInfo* model, s32 x, s32 z, ECardinalDir dir);
    CGameCtnBlock* GetStartLineBlock() const;
    void CopyPaste_AddOrSubSelection(GmInt3 start, GmInt3 end);
    bool CopyPaste_Symmetrize();
    void SaveMacroblock(CGameCtnMacroBlockInfo* model);

    const CMwNodLink<CGameCtnEditorCommon> m_Editor;
    std::unordered_map<const CMwNod*, CMwNodRef<CGameCtnBlockInfo>> m_Prepared;
};
