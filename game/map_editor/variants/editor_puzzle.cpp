#include "game/map_editor/variants/editor_puzzle.h"

#include "core/scoped_value.h"
#include "core/text/i18n.h"
#include "game/map/blocks/block_info_kinds.h"
#include "game/map/catalog/article.h"
#include "game/map/catalog/collection.h"
#include "game/map/document/challenge.h"
#include "game/map/grid/start_positions.h"
#include "game/map_editor/placement/placement.h"

#include <algorithm>
#include <map>
#include <set>

MW_CLASS_TABLE(CGameCtnEditorPuzzle) = { .ClassId = 0x03110000, .Factory = MwNew<CGameCtnEditorPuzzle> };

SGameCtnEditorSetup CGameCtnEditorPuzzle::GetDefaultSetup() const
{
    SGameCtnEditorSetup setup = CGameCtnEditorFree::GetDefaultSetup();
    const auto starts = Challenge && Challenge->Grid ? GetStartPositions(*Challenge) : std::vector<SMapStartPosition>();
    if (starts.empty()) return setup;
    const CMapGrid& grid = *Challenge->Grid;
    GmNat3 start = starts[0].Coord;
    if (!grid.IsInSize(start)) { // the start is an item that belongs to no cell
        const GmVec3& place = starts[0].Location.Transl;
        if (!grid.IsWorldPosInMap(place)) return setup;
        start = grid.WorldToCoord(place);
    }
    constexpr float kAngles[] = { 0, -kPi / 2, kPi, kPi / 2 };
    const SCellGeometry& cells = grid.GetCellGeometry();
    const GmNat3& size = Challenge->Size;
    const auto keepInside = [](u32 value, u32 count) { // keeps the camera from looking at the border of the map
        return float(std::max(std::min(value, std::max(count, 3u) - 3), 2u));
    };
    setup.Coord = start;
    setup.Dir = starts[0].Dir;
    setup.Camera.Yaw = kAngles[setup.Dir % 4];
    setup.Camera.Target = { keepInside(setup.Coord.x, size.x) * cells.SquareSize,
                            cells.GridFloorY + float(setup.Coord.y) * cells.SquareHeight,
                            keepInside(setup.Coord.z, size.z) * cells.SquareSize };
    return setup;
}

// The stock: how many blocks of each model the player may still place. Ground does not count. Clips and pillars do not
// count, either, because the editor adds them by itself.

static bool IsCounted(const CGameCtnBlock& block)
{
    return block.Flags.Editable && !block.IsClip() && !block.Flags.IsPillar && !block.IsTerrain();
}

// Returns null if the player may place any number of these blocks.
static CGameCtnArticle* FindStock(const CGameCtnEditorCommon& editor, const CGameCtnBlockInfo& model)
{
    const bool isLimited = editor.Kind == CGameCtnEditorCommon::EMapEditor::Puzzle;
    return isLimited ? editor.Challenge->Collection->FindBlockInfoArticle(model.Ident) : nullptr;
}

void CGameCtnEditorPuzzle::OnBlockPlacedOrRemoved(const CGameCtnBlock& block, bool isPlaced)
{
    CGameCtnArticle* const article = IsCounted(block) ? FindStock(*this, *block.BlockInfo) : nullptr;
    if (!article) return;
    u32& left = article->NbAvailableCurrent;
    if (isPlaced && left > 0) --left;
    if (!isPlaced && left < article->NbAvailableMax) ++left;
    article->UpdateAmountString({ .Current = true, .Max = true });
}

// The map stores the full stock, so the blocks that the player has already placed are taken out of it here.
void CGameCtnEditorPuzzle::BuildInterface()
{
    CGameCtnEditorFree::BuildInterface();
    for (const auto& block : Challenge->Blocks) OnBlockPlacedOrRemoved(*block, true);
}

// Returns whether the stock is too small for a rectangle. Where a road is already, a new one is only joined and needs
// no block.
bool CGameCtnEditorPuzzle::IsOutOfStock(const CGameCtnBlockInfo& model, const GmNat3& from, const GmNat3& to) const
{
    if (Kind != EMapEditor::Puzzle || model.IsTerrain()) return false;
    // returns false outside the grid, because blocks are refused there for another reason than the stock
    if (!GetGrid(*this).IsInSize(from) || !GetGrid(*this).IsInSize(to)) return false;
    u32 needed = 0;
    for (u32 x = std::min(from.x, to.x); x <= std::max(from.x, to.x); ++x)
        for (u32 z = std::min(from.z, to.z); z <= std::max(from.z, to.z); ++z) {
            const CGameCtnBlock* const there = GetGrid(*this).GetBlockAt({ x, to.y, z });
            needed += model.GetKind() != EBlockKind::Road || !there || !there->IsKind(EBlockKind::Road);
        }
    const CGameCtnArticle* const article = FindStock(*this, model);
    // The model of a whole macroblock is never out of stock: CanPlaceMacroblock checks the stock of its blocks instead.
    return article && needed > article->NbAvailableCurrent;
}

SBlockPlacementCheck CGameCtnEditorPuzzle::CanPlaceBlock(CGameCtnBlockInfo& model, const GmNat3& cell, u32 dir,
                                                         bool noDestruction)
{
    SBlockPlacementCheck check = CGameCtnEditorFree::CanPlaceBlock(model, cell, dir, noDestruction);
    if (!Challenge || !Challenge->Grid || !IsOutOfStock(model, cell, cell)) return check;
    // The block is refused, but `check` keeps its variant, which the cursor still shows.
    check.CanPlace = Refuse(&check.Reason, u"Out of stock!");
    check.Dir = dir;
    return check;
}

// Placing and removing the player's blocks, and loading solutions.

CGameCtnBlock* CGameCtnEditorPuzzle::PlaceBlockAt(CGameCtnBlockInfo& model, CGameCtnBlockSkin* skin,
                                                  const CGameCtnBlock::SPlace& place, bool fixesNeighbours,
                                                  bool withPillars)
{
    if (place.Editable && !model.IsPillar && IsOutOfStock(model, place.Coord, place.Coord)) return nullptr;
    return CGameCtnEditorFree::PlaceBlockAt(model, skin, place, fixesNeighbours, withPillars);
}

bool CGameCtnEditorPuzzle::RemoveBlock(CGameCtnBlock& block, bool restoresOthers)
{
    return block.Flags.Editable && CGameCtnEditorFree::RemoveBlock(block, restoresOthers);
}

bool CGameCtnEditorPuzzle::SweepBlocks(bool saves)
{
    std::vector<CMwNodRef<CGameCtnBlock>> blocks;
    std::ranges::copy_if(Challenge->Blocks, std::back_inserter(blocks),
                         [](const auto& block) { return IsCounted(*block); });
    bool hasRemoved = false;
    {
        const CBlockLeftoversRemoval together(*this);
        for (const auto& block : blocks) hasRemoved |= GetGrid(*this).HasBlock(*block) && RemoveBlock(*block, false);
    }
    // Without `saves`, plug-ins are not told here that the map has changed: the caller is a plug-in itself, or code
    // that reports the change later.
    const CScopedValue quiet(Placement->SkipsPluginEvents, !saves);
    if (hasRemoved) saves ? CommitChange() : OnMapModified();
    return hasRemoved;
}

// Lists the blocks that came with the puzzle. The direction of roads does not count, because they turn where they are
// joined.
static auto ListGivenBlocks(const CGameCtnChallenge& map)
{
    std::multiset<std::tuple<u32, u32, u32, u32, u32>> given;
    for (const auto& block : map.Blocks)
        if (!block->Flags.Editable && !block->IsTerrain() && !block->IsClip() && !block->Flags.IsPillar)
            given.emplace(block->Coord.x, block->Coord.y, block->Coord.z,
                          block->IsKind(EBlockKind::Road) ? 0 : u32(block->Dir), block->Identifier.Id.Value);
    return given;
}

static bool HasStockFor(const CGameCtnEditorCommon& editor, const CGameCtnChallenge& map)
{
    std::map<const CGameCtnArticle*, u32> used;
    for (const auto& block : map.Blocks)
        if (IsCounted(*block)) ++used[FindStock(editor, *block->BlockInfo)];
    return std::ranges::all_of(
        used, [](const auto& each) { return !each.first || each.second <= each.first->NbAvailableMax; });
}

bool CGameCtnEditorPuzzle::LoadBlocksFromMap(CGameCtnChallenge& map)
{
    map.Collection = Challenge->Collection; // the map gets the environment and the decoration of the puzzle
    map.Decoration = Challenge->Decoration;
    map.InitChallenge({}, false);
    const bool isSolution = map.Grid && ListGivenBlocks(map) == ListGivenBlocks(*Challenge) && HasStockFor(*this, map);
    if (isSolution) {
        RestoreBlocks(*this, map);
        CommitChange();
    }
    map.Decoration = {};
    return isSolution;
}
