/*
 * Finds the models that a macroblock's blocks and items name, and lets go of them again.
 * Connecting is all or nothing: the first model that is not found undoes the whole connection. The
 * macroblock holds only plain pointers to the models, so it watches each model and the collection,
 * and disconnects when one of them is destroyed.
 */
#include "game/current_game.h"
#include "game/map/blocks/block_info.h"
#include "game/map/catalog/catalog.h"
#include "game/map/catalog/collection.h"
#include "game/map/macroblock/macro_block_info.h"
#include "game/map/object_info.h"

// Disconnects the macroblock when `model` is destroyed.
void CGameCtnMacroBlockInfo::DisconnectWhenGone(CMwNod& model)
{
    // Blocks often share a model; try_emplace keeps the first watch and adds no second one.
    m_UsedModels.try_emplace(&model, MwBind<&Self::OnModelEnds, CMwNod*>(*this), &model);
}

void CGameCtnMacroBlockInfo::Disconnect()
{
    for (SBlock& block : Blocks) block.BlockInfo = nullptr;
    for (SItem& item : Items) item.ObjectInfo = nullptr;
    DecalSet.ReleaseDecals();
    Connected = Initialized = false;
    m_Collection = nullptr;
    m_UsedModels.clear();
}

bool CGameCtnCollection::ConnectMacroBlock(CGameCtnMacroBlockInfo& macroBlock)
{
    // Drops the pointers and watches of an earlier connection, which may belong to another
    // collection.
    macroBlock.Disconnect();
    const auto connect = [&](auto*& place, const auto& model) {
        if (!model) return macroBlock.Disconnect(), false;
        place = model.Get();
        macroBlock.DisconnectWhenGone(*model);
        return true;
    };
    const CGameCtnCatalog* const catalog = CurrentGame().Catalog.Get();
    // These references keep the block models alive until PrepareBlockInfos has handled them all in
    // one call.
    std::vector<CMwNodRef<CGameCtnBlockInfo>> models;
    for (CGameCtnMacroBlockInfo::SBlock& block : macroBlock.Blocks)
        if (!connect(block.BlockInfo, models.emplace_back(FindBlockInfo(block.Ident)))) return false;
    PrepareBlockInfos(models);
    for (CGameCtnMacroBlockInfo::SItem& item : macroBlock.Items)
        if (!connect(item.ObjectInfo, catalog ? catalog->FindObjectInfo(item.Ident) : nullptr)) return false;
    if (FolderDecalModels) macroBlock.DecalSet.GetDecals(*FolderDecalModels);
    macroBlock.DisconnectWhenGone(*this);
    macroBlock.m_Collection = this;
    return macroBlock.Connected = true;
}

void CGameCtnCollection::DisconnectMacroBlocks()
{
    for (u32 i = 0; i < ArticleMacroBlockInfoList.size(); ++i)
        if (const auto macroBlock = GetMacroBlockInfo(i, true); macroBlock && macroBlock->Connected)
            macroBlock->Disconnect();
}
