// How the blocks of a map come into its grid, and how its baked blocks are made anew.
#include "core/log.h"
#include "game/map/blocks/block_info_kinds.h"
#include "game/map/catalog/article.h"
#include "game/map/document/challenge.h"
#include "game/map/grid/map_grid.h"
#include "system/load_progress.h"

#include <algorithm>

// Old files store the level just below the highest cell of a piece of terrain. Moves the block to the level of its
// lowest cell.
static void MoveOldTerrain(CGameCtnBlock& block)
{
    if (!std::exchange(block.IsOldFormat, false) || !block.IsTerrain()) return;
    const CGameCtnBlockInfo& model = *block.BlockInfo;
    const u32 levels = u32(model.VariantBaseGround->BlockUnitInfos.size());
    ++block.Coord.y;
    if (block.IsKind(EBlockKind::Flat) && levels > 1) block.Coord.y -= levels - 1;
    if (block.IsKind(EBlockKind::Frontier) && model.ZoneLink) block.Coord.y -= model.ZoneLink->GetAbsHeightChange();
}

void CMapGrid::ResolveBlockModels()
{
    std::unordered_map<u64, CMwNodRef<CGameCtnBlockInfo>> models; // by id and collection, without the author
    const auto resolve = [&](CGameCtnBlock& block) {
        if (!block.BlockInfo) {
            const SGameCtnIdentifier& ident = block.Identifier;
            const auto [found, isNew] = models.try_emplace(u64(ident.Id.Value) << 32 | ident.Collection.Value);
            if (isNew) found->second = m_Collection->FindBlockInfo(ident);
            if (isNew && !found->second) Log("[Map] Missing block \"" + ident.Id.GetText() + '"');
            if (!found->second) return false;
            block.SetBlockModel(found->second.Get());
        }
        MoveOldTerrain(block);
        return true;
    };
    auto& blocks = m_Map.Blocks;
    for (size_t i = 0; i < blocks.size();) {
        if (resolve(*blocks[i])) {
            ++i;
            continue;
        }
        m_Map.MarkIncomplete(); // a block without a usable model is taken from the map, which is then incomplete
        blocks[i] = blocks.back();
        blocks.pop_back();
    }
    for (const auto& block : m_Map.BakedBlocks) resolve(*block);
}

void CMapGrid::PrepareBlockModels() const
{
    std::vector models{ m_Collection->DefaultZone->GetBlockInfo() };
    for (const auto& zone : m_Collection->CompleteZoneList) {
        const auto* const flat = NodAs<CGameCtnZoneFlat>(zone.Get());
        if (!flat) continue;
        models.push_back(AsBlockInfoUnchecked(flat->BlockInfoClip.Nod()));
        models.push_back(AsBlockInfoUnchecked(flat->BlockInfoPylon.Nod()));
    }
    const auto& articles = m_Collection->ArticleBlockInfoList;
    for (u32 i = 0; i < articles.size(); ++i)
        if (articles[i]->IsCollectorOfClass(ClassIdOf<CGameCtnBlockInfoPylon>))
            models.push_back(m_Collection->GetBlockInfo(i));
    for (const auto* blocks : { &m_Map.Blocks, &m_Map.BakedBlocks })
        for (const auto& block : *blocks) models.push_back(block->BlockInfo);
    m_Collection->PrepareBlockInfos(models);
}

// Adds and shows the blocks for which `isChosen` returns true. Blocks that do not fit leave the map's list.
template <class F> void CMapGrid::AddBlocksToGridWhere(EUpdates updates, F isChosen)
{
    std::erase_if(m_Map.Blocks, [&](const auto& block) {
        if (!isChosen(*block)) return false;
        if (!AddBlock(*block, updates)) {
            m_Map.MarkIncomplete();
            return true;
        }
        Scene.QueueBlockToAdd(block.Get());
        AddLoadProgress(kProgressPerBlock);
        return false;
    });
}

void CMapGrid::AddTerrainBlocks(EUpdates updates)
{
    AddBlocksToGridWhere(updates, [](const CGameCtnBlock& block) { return block.IsTerrain(); });
}

void CMapGrid::AddNonTerrainBlocksToGrid(EUpdates updates)
{
    AddBlocksToGridWhere(updates, [](const CGameCtnBlock& block) { return !block.IsTerrain(); });
}

void CMapGrid::AddBakedTerrain()
{
    for (const auto& block : m_Map.BakedBlocks) {
        if (!block->IsTerrain() || GetTerrainBlockAt(block->Coord.x, block->Coord.z)) continue;
        if (!AddBlock(*block, EUpdates::None)) continue;
        m_Map.Blocks.push_back(block);
        Scene.QueueBlockToAdd(block.Get());
    }
}

void CMapGrid::FillDefaultGround()
{
    const CMwNodRef<CGameCtnBlockInfo> model = m_Collection->DefaultZone->GetBlockInfo();
    if (!model) return;
    for (u32 x = 0; x < m_Size.x; ++x)
        for (u32 z = 0; z < m_Size.z; ++z) {
            if (GetTerrainBlockAt(x, z)) continue;
            CreateBlock(
                *model,
                { .Coord = { x, u32(m_GroundLevel), z }, .MobilVariantIndex = kAnyMobilVariant, .IsGround = true });
            AddLoadProgress(kProgressPerBlock);
        }
}

void CMapGrid::PrepareFormerStateToCompare(CGameCtnChallenge& state, const CGameCtnChallenge& map)
{
    state.Collection = map.Collection;
    state.Decoration = map.Decoration;
    state.Size = map.Size;
    state.Grid = std::make_shared<CMapGrid>(state);
    state.Decoration = {}; // otherwise the destructor of `state` would reset the decoration, which `map` still uses
    state.Grid->ResolveBlockModels();
    state.Grid->InitTerrainCells();
    state.Grid->AddTerrainBlocks(EUpdates::None);
}

void CMapGrid::RebuildBakedBlocks() const
{
    auto& baked = m_Map.BakedBlocks;
    const auto add = [&](CGameCtnBlock* block) {
        // Blocks may stand one cell outside the map. Leaves out blocks whose cells do not fit into the bytes of a file.
        const auto [x, y, z] = block->Coord;
        if (std::max({ x + 1, y, z + 1 }) <= 255) baked.emplace_back(block);
    };
    baked.clear();
    m_Map.BakedClips.clear();
    for (const auto& block : m_Map.Blocks) {
        if (m_Map.IsBlockKeptWhenBaked(*block)) continue;
        add(block.Get());
        if (!block->IsKind(EBlockKind::Clip)) continue;
        SGameCtnBakedClipSides& record = m_Map.BakedClips.emplace_back();
        record.Coord = block->Coord;
        for (u32 side = 0; side < 4 && !block->BlockUnits.empty(); ++side)
            if (const ClipRef clip = block->BlockUnits[0]->GetClip(side)) record.Sides[side] = clip->Ident;
    }
    for (CGameCtnBlock* clip : m_FreeClips.GetAll())
        if (Scene.WillShow(*clip)) add(clip);
    for (const auto& column : GetPylonColumns())
        for (const auto& block : column->PylonBlocks) add(block.Get());
}
