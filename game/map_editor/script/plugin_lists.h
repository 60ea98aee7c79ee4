#pragma once

#include "game/map_editor/script/plugin_handler.h"

#include <unordered_map>

class CMapGrid;

// Lists that a script reads, such as that of the map's blocks, as they were when the present run began, so that objects
// stay valid while the script changes the map. Most lists are filled only for scripts that use them. The lists of
// blocks and anchors are filled anew only when the map has changed.
class CListsForPluginScript : public CMwNod {
    MW_PART(CListsForPluginScript, CGameCtnEditorPluginScriptHandler)

    CListsForPluginScript(CGameCtnEditorCommon& editor, const CScript& script);
    void BeginRun(CGameCtnEditorPluginScriptHandler::FEvents events);
    void EndRun();
    void RefreshMacroblockModels(); // to be called when macroblocks were saved, downloaded or deleted
    void ClearCustomSelection();    // to be called when the script ends: unmarks the cells that were marked for it
    bool FindBlockPath(CGameCtnBlock& block, SMwMemberPath* path);

private:
    bool Uses(std::initializer_list<std::string_view> members) const;
    void RefreshBlockModels();
    void RefreshAnchorData(const CGameCtnChallenge& map);
    void UpdateKnownBlocks(const CMapGrid& grid);
    static const SMwMemberInfo s_KnownBlocks; // in no member table, so that no script sees it

    CFastBuffer<CMwNodRef<CGameCtnBlock>> Blocks;
    CFastBuffer<CMwNodRef<CGameCtnBlockInfo>> BlockModels, TerrainBlockModels;
    CFastBuffer<CMwNodRef<CGameCtnMacroBlockInfo>> MacroblockModels;
    CFastBuffer<CMwNodRef<CGameCtnEditorScriptSpecialProperty>> AnchorData;
    CGameCtnEditorPluginScriptHandler::FEvents PendingEvents;
    CFastBuffer<GmNat3> CustomSelectionCoords;
    GmVec3 CustomSelectionRGB;

    const CMwNodLink<CGameCtnEditorCommon> m_Editor;
    const CScript& m_Script;
    const bool m_UsesAnchorData, m_UsesBlocks, m_UsesCustomSelection;
    bool m_HasMarked = false; // whether the script has changed the marked cells or their colour
    CFastBuffer<CMwNodRef<CGameCtnAnchoredObject>> m_AllItems; // the items in AnchorData
    // The blocks that methods such as GetBlock have given to the script. The script knows each by its place in this
    // list, so the places never change. When a run begins, removed blocks become null. But if a block of the same model
    // stands in the same cell then, for example after an undo, it takes the place of the removed one.
    CFastBuffer<CMwNodRef<CGameCtnBlock>> m_KnownBlocks;
    size_t m_UpdatedCount = 0;                            // the size of m_KnownBlocks when UpdateKnownBlocks last ran
    std::unordered_map<const CMwNod*, u32> m_BlockPlaces; // indices in m_KnownBlocks
};

bool IsPlaceableNonTerrain(const CGameCtnBlockInfo& model); // a block that users place, other than ground
