// The stock of a puzzle: how many blocks of each model the player may still place. In other editors, nothing runs out.
#include "game/map/catalog/article.h"
#include "game/map/catalog/collection.h"
#include "game/map_editor/placement/placement.h"

#include <algorithm>
#include <map>

// Ground does not count. Clips and pillars do not count, either, because the editor adds them by itself.
bool IsFromStock(const CGameCtnBlock& block)
{
    return block.Flags.Editable && !block.IsClip() && !block.Flags.IsPillar && !block.IsTerrain();
}

// Returns null if the player may place any number of these blocks.
static CGameCtnArticle* FindStock(const CEditedMap& map, const CGameCtnBlockInfo& model)
{
    const bool isLimited = map.Kind == CEditedMap::EMapEditor::Puzzle;
    return isLimited ? map.Challenge->Collection->FindBlockInfoArticle(model.Ident) : nullptr;
}

void UpdateStock(const CEditedMap& map, const CGameCtnBlock& block, bool isPlaced)
{
    CGameCtnArticle* const article = IsFromStock(block) ? FindStock(map, *block.BlockInfo) : nullptr;
    if (!article) return;
    u32& left = article->NbAvailableCurrent;
    if (isPlaced && left > 0) --left;
    if (!isPlaced && left < article->NbAvailableMax) ++left;
    article->UpdateAmountString({ .Current = true, .Max = true });
}

// Where a road is already, a new one is only joined and needs no block.
bool IsOutOfStock(const CEditedMap& map, const CGameCtnBlockInfo& model, const GmNat3& from, const GmNat3& to)
{
    const CMapGrid& grid = GetGrid(map);
    // The model of a whole macroblock is never out of stock: CanPlaceMacroblock checks the stock of its blocks instead.
    const CGameCtnArticle* const article = model.IsTerrain() ? nullptr : FindStock(map, model);
    // returns false outside the grid, because blocks are refused there for another reason than the stock
    if (!article || !grid.IsInSize(from) || !grid.IsInSize(to)) return false;
    u32 needed = 0;
    for (u32 x = std::min(from.x, to.x); x <= std::max(from.x, to.x); ++x)
        for (u32 z = std::min(from.z, to.z); z <= std::max(from.z, to.z); ++z) {
            const CGameCtnBlock* const there = grid.GetBlockAt({ x, to.y, z });
            needed += model.GetKind() != EBlockKind::Road || !there || !there->IsKind(EBlockKind::Road);
        }
    return needed > article->NbAvailableCurrent;
}

bool HasStockFor(const CEditedMap& map, const CGameCtnChallenge& solution)
{
    std::map<const CGameCtnArticle*, u32> used;
    for (const auto& block : solution.Blocks)
        if (IsFromStock(*block)) ++used[FindStock(map, *block->BlockInfo)];
    return std::ranges::all_of(
        used, [](const auto& each) { return !each.first || each.second <= each.first->NbAvailableMax; });
}
