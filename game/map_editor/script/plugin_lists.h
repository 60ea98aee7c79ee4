#pragma once

#include "game/map_editor/script/plugin_handler.h"

#include <unordered_map>

// What the script of a plug-in reads of the map, as it was when its run began: what it holds stays valid while it
// changes the map. Lists are made only for scripts that use them, and anew only when the map has changed.
class CPluginLists : public CMwNod {
    MW_PART(CPluginLists, CGameCtnEditorPluginScriptHandler)

    CPluginLists(CGameCtnEditorCommon& editor, const CScript& script);
    void BeginRun(CGameCtnEditorPluginScriptHandler::FEvents events);
    void EndRun();
    void RefreshMacroblockModels(); // there are others now
    void ClearSelection();          // which its script has marked, and nobody else would remove
    bool FindBlockPath(CGameCtnBlock& block, SMwMemberPath* path);

private:
    bool Uses(std::initializer_list<std::string_view> members) const;
    void RefreshBlockModels();
    void RefreshAnchors(const CGameCtnChallenge& map);
    static const SMwMemberInfo s_KnownBlocks; // in no table, so that no script sees it

    CFastBuffer<CMwNodRef<CGameCtnBlock>> Blocks;
    CFastBuffer<CMwNodRef<CGameCtnBlockInfo>> BlockModels, TerrainBlockModels;
    CFastBuffer<CMwNodRef<CGameCtnMacroBlockInfo>> MacroblockModels;
    CFastBuffer<CMwNodRef<CGameCtnEditorScriptSpecialProperty>> AnchorData;
    CGameCtnEditorPluginScriptHandler::FEvents PendingEvents;
    CFastBuffer<GmNat3> CustomSelectionCoords;
    GmVec3 CustomSelectionRGB;

    const CMwNodLink<CGameCtnEditorCommon> m_Editor;
    const CScript& m_Script;
    const bool m_UsesAnchors, m_UsesBlocks, m_UsesSelection;
    CFastBuffer<CMwNodRef<CGameCtnAnchoredObject>> m_Items; // of the anchors
    CFastBuffer<CMwNodRef<CGameCtnBlock>> m_KnownBlocks;    // the list, then what the run has placed and looked at
    std::unordered_map<const CMwNod*, u32> m_BlockPlaces;   // among these; empty until somebody asks
};

bool IsBuildingKind(const CGameCtnBlockInfo& model); // of what users place, and not the ground
