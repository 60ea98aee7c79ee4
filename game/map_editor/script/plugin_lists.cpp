/*
 * Gives a script a steady view of the map for the length of one run. BeginRun copies blocks,
 * anchors and marked cells out of the editor, the script works on these copies, and EndRun writes
 * a changed custom selection back. Which copies are made depends on the members that the compiled
 * script mentions, found by Uses. Blocks handed out through FindBlockPath are kept in
 * m_KnownBlocks at fixed indices, which UpdateKnownBlocks brings up to date when a later run
 * begins.
 */
#include "game/map_editor/script/plugin_lists.h"

#include "core/members/member_path.h"
#include "game/map/blocks/anchored_object.h"
#include "game/map/blocks/waypoint_special_property.h"
#include "game/map/catalog/collection.h"
#include "game/map/document/challenge.h"
#include "game/map/grid/map_grid.h"
#include "game/map/macroblock/macro_block_info.h"
#include "game/map_editor/editor_common.h"
#include "game/map_editor/placement/macroblocks.h"
#include "game/map_editor/script/map_type_handler.h"
#include "game/map_editor/selection/outlines.h"
#include "script/script.h"

#include <algorithm>

static CMwNod* FindLists(CGameCtnEditorPluginScriptHandler& handler) { return handler.GetLists(); }

// clang-format off
MW_PART_TABLE(CListsForPluginScript, FindLists) = { 0x03A, {
    NODE(Blocks, CGameCtnBlock, .Access = kRead, .ElementName = "Block"),
    NODE(BlockModels, CGameCtnBlockInfo, .Access = kRead, .ElementName = "BlockModel"),
    NODE(TerrainBlockModels, CGameCtnBlockInfo, .Access = kRead, .ElementName = "TerrainBlockModel"),
    NODE(MacroblockModels, CGameCtnMacroBlockInfo, .Access = kRead, .ElementName = "MacroblockModel"),
    NODE(AnchorData, CGameCtnEditorScriptSpecialProperty, .Access = kRead, .ElementName = "AnchorData"),
    NODE(PendingEvents, CGameCtnEditorPluginScriptEvent, .Access = kRead, .ElementName = "Event"),
    FIELD(CustomSelectionCoords, .Access = kReadWrite | kAdd | kRemove, .ElementName = "CustomSelectionCoord"),
    FIELD(CustomSelectionRGB),
} };

// Named like the public list, but its getter leads to m_KnownBlocks. FindBlockPath puts it at the
// start of a path, so that the index after it counts in the list whose places stay fixed and not
// in Blocks, whose order may change.
constinit const SMwMemberInfo CListsForPluginScript::s_KnownBlocks =
    VALUE(CFastBuffer<CMwNodRef<CGameCtnBlock>>, Blocks, .Access = kRead, .Get = { [](CMwNod& handler, SMwParamValue& value) {
        const CListsForPluginScript* const lists = static_cast<Whole&>(handler).GetLists();
        value.Ptr = lists ? &lists->m_KnownBlocks : nullptr;
    } });
// clang-format on

CListsForPluginScript::CListsForPluginScript(CGameCtnEditorCommon& editor, const CScript& script)
    : m_Editor(&editor), m_Script(script), m_UsesAnchorData(Uses({ "AnchorData" })),
      m_UsesBlocks(m_UsesAnchorData || Uses({ "Blocks", "GetBlock", "GetStartLineBlock" })),
      m_UsesCustomSelection(Uses({ "CustomSelectionCoords", "CustomSelectionRGB", "HideCustomSelection" }))
{
    // Block models are gathered here once, while macroblock models can be gathered again later.
    // Uses can be called this early, and in the initialisers above, because m_Script is declared
    // before the flags.
    if (Uses({ "BlockModels", "TerrainBlockModels" })) RefreshBlockModels();
    RefreshMacroblockModels();
}

bool CListsForPluginScript::Uses(std::initializer_list<std::string_view> members) const
{
    // The owner is compared too, so that a member of another class with the same name does not
    // switch a list on.
    return std::ranges::any_of(m_Script.Members, [&](const SMwMemberInfo* member) {
        return member->Owner == &ClassInfo && std::ranges::find(members, member->Name) != members.end();
    });
}

// Models.

bool IsPlaceableNonTerrain(const CGameCtnBlockInfo& model)
{
    const EBlockKind kind = model.GetKind();
    return kind == EBlockKind::Classic || kind == EBlockKind::Road || kind == EBlockKind::RectAsym;
}

void CListsForPluginScript::RefreshBlockModels()
{
    const CGameCtnCollection* const collection = m_Editor->Challenge ? m_Editor->Challenge->Collection.Get() : nullptr;
    for (u32 i = 0; collection && i < collection->ArticleBlockInfoList.size(); ++i) {
        const CMwNodRef<CGameCtnBlockInfo> model = collection->GetBlockInfo(i);
        // Both lists pass over missing and internal models, so a script cannot pick these from
        // them.
        if (!model || model->IsInternal) continue;
        if (IsPlaceableNonTerrain(*model)) BlockModels.push_back(model);
        if (model->IsTerrain()) TerrainBlockModels.push_back(model);
    }
}

void CListsForPluginScript::RefreshMacroblockModels()
{
    CGameCtnCollection* const collection =
        m_Editor && m_Editor->Challenge ? m_Editor->Challenge->Collection.Get() : nullptr;
    // Cleared before the checks, so that no models of a former collection remain when there is
    // none now.
    MacroblockModels.clear();
    if (!collection || !Uses({ "MacroblockModels" })) return;
    for (u32 i = 0; i < collection->ArticleMacroBlockInfoList.size(); ++i)
        if (const auto model = collection->GetMacroBlockInfo(i); model && IsMacroblockModelOffered(*collection, *model))
            MacroblockModels.push_back(model);
}

// A run of the script.

void CListsForPluginScript::BeginRun(CGameCtnEditorPluginScriptHandler::FEvents events)
{
    // Taken before the map is checked, so that the script gets its events even when there is no
    // map or grid.
    PendingEvents = std::move(events);
    const CGameCtnChallenge* const map = m_Editor ? m_Editor->Challenge.Get() : nullptr;
    if (!map || !map->Grid) return;
    // For a script that does not use blocks this stays false, which spares it the comparison and
    // the copy.
    const bool haveBlocksChanged = m_UsesBlocks && Blocks != map->Blocks;
    if (haveBlocksChanged) Blocks = map->Blocks;
    // A block given to the script in the last run may also have been removed in that run, with the
    // map's list the same as before. The count reveals this: with 3 places at the last update and
    // 4 now, the list is checked again.
    if (haveBlocksChanged || m_KnownBlocks.size() != m_UpdatedCount) UpdateKnownBlocks(*map->Grid);
    if (m_UsesAnchorData && (haveBlocksChanged || m_AllItems != map->AnchoredObjects)) RefreshAnchorData(*map);
    if (!m_UsesCustomSelection) return;
    const GmColor& color = m_Editor->CustomSelectionColor;
    CustomSelectionCoords = m_Editor->CustomSelectionCoords;
    CustomSelectionRGB = { color.r, color.g, color.b };
}

void CListsForPluginScript::RefreshAnchorData(const CGameCtnChallenge& map)
{
    // Kept for the comparison in BeginRun. The number given to each item is its index in this
    // list. Blocks must be up to date by now, because the loop over waypoint blocks below reads
    // it.
    m_AllItems = map.AnchoredObjects;
    AnchorData.clear();
    for (u32 i = 0; i < m_AllItems.size(); ++i)
        AnchorData.push_back(new CGameCtnEditorScriptSpecialProperty(*m_Editor, *m_AllItems[i], i));
    for (const auto& block : Blocks)
        if (block->BlockInfo && block->BlockInfo->WaypointSpecialProperty)
            AnchorData.push_back(new CGameCtnEditorScriptSpecialProperty(*m_Editor, *block));
}

void CListsForPluginScript::EndRun()
{
    PendingEvents.clear();
    if (!m_UsesCustomSelection || !m_Editor || !m_Editor->Challenge || !m_Editor->Challenge->Grid) return;
    const GmColor color{ CustomSelectionRGB.x, CustomSelectionRGB.y, CustomSelectionRGB.z };
    // A script that has left the selection as it was returns here, so m_HasMarked stays false and
    // ClearCustomSelection can tell it from one that made marks.
    if (m_Editor->CustomSelectionCoords == CustomSelectionCoords && m_Editor->CustomSelectionColor == color) return;
    m_HasMarked = true;
    m_Editor->CustomSelectionCoords = CustomSelectionCoords;
    m_Editor->CustomSelectionColor = color;
    ::ShowCustomSelection(*m_Editor);
}

void CListsForPluginScript::ClearCustomSelection()
{
    if (!m_UsesCustomSelection || !m_Editor) return;
    // The marks stay if they may be those of another script that is still open, or if the user has made them for it.
    const auto needsMarks = [this](const auto& script) {
        const CListsForPluginScript* const lists = script ? script->GetLists() : nullptr;
        // If this script has made marks, another one keeps them only by having made marks too. If
        // it has not, it is enough that the other one uses the selection.
        return lists && lists != this && (m_HasMarked ? lists->m_HasMarked : lists->m_UsesCustomSelection);
    };
    if (m_Editor->CustomSelectionCoords.empty() && m_Editor->ShowsCustomSelection) return;
    if (!needsMarks(m_Editor->EditorMapType) && std::ranges::none_of(m_Editor->EditorPlugins, needsMarks)) {
        m_Editor->CustomSelectionCoords.clear();
        m_Editor->CustomSelectionColor = CGameCtnEditorCommon::kMarkColor;
    }
    m_Editor->ShowsCustomSelection = true; // shows marked cells again, because the script may have hidden them
    if (m_Editor->Challenge && m_Editor->Challenge->Grid) ::ShowCustomSelection(*m_Editor);
}

void CListsForPluginScript::UpdateKnownBlocks(const CMapGrid& grid)
{
    // The keys are plain pointers that keep no block alive. Built anew, the map holds no key of a
    // released block, whose address a new block could get.
    m_BlockPlaces.clear();
    for (u32 i = 0; i < m_KnownBlocks.size(); ++i) {
        CMwNodRef<CGameCtnBlock>& block = m_KnownBlocks[i];
        if (!block) continue;
        if (!grid.HasBlock(*block)) {
            const auto [x, y, z] = block->Coord;
            // Terrain is looked up by column, without a height, so the comparison of Coord below
            // also makes sure that the height is the same.
            CGameCtnBlock* const now = block->IsTerrain() ? grid.GetTerrainBlockAt(x, z) : grid.GetBlockAt({ x, y, z });
            const bool isNext = now && now->BlockInfo == block->BlockInfo && now->Coord == block->Coord;
            block = isNext ? now : nullptr;
        }
        // If two places hold the same block, emplace keeps the lower one. This happens when an
        // undo puts a block back and the script asks for it before place 2 is updated: it gets
        // place 5, and from the next run on both places lead to it.
        if (block) m_BlockPlaces.emplace(block.Get(), i);
    }
    m_UpdatedCount = m_KnownBlocks.size();
}

bool CListsForPluginScript::FindBlockPath(CGameCtnBlock& block, SMwMemberPath* path)
{
    // A block that is already known keeps its index. A new one gets the next: with 4 places in use
    // it is 4, and the block is then appended at just that place.
    const auto [place, isNew] = m_BlockPlaces.emplace(&block, u32(m_KnownBlocks.size()));
    if (isNew) m_KnownBlocks.emplace_back(&block);
    path->Push(s_KnownBlocks);
    path->PushIndex(place->second);
    return true;
}
