#include "game/map_editor/variants/editor_puzzle.h"

#include "core/scoped_value.h"
#include "core/text/i18n.h"
#include "game/map/blocks/block_info_kinds.h"
#include "game/map/catalog/article.h"
#include "game/map/catalog/collection.h"
#include "game/map/document/challenge.h"
#include "game/map/grid/start_positions.h"
#include "game/map_editor/placement/placement.h"
#include "game/map_editor/placement/roads.h"
#include "game/map_editor/placement/terrain.h"

#include <algorithm>
#include <set>

MW_CLASS_TABLE(CGameCtnEditorPuzzle) = { .ClassId = 0x03110000, .Factory = MwNew<CGameCtnEditorPuzzle> };

SGameCtnEditorSetup CGameCtnEditorPuzzle::GetDefaultSetup() const
{
    SGameCtnEditorSetup setup = CGameCtnEditorFree::GetDefaultSetup();
    const auto starts = Challenge && Challenge->Grid ? GetStartPositions(*Challenge) : std::vector<SMapStartPosition>();
    if (starts.empty()) return setup;
    const CMapGrid& grid = *Challenge->Grid;
    GmNat3 start = starts[0].Coord;
    if (!grid.IsInSize(start)) { // an item that stands free
        const GmVec3& place = starts[0].Location.Transl;
        if (!grid.IsWorldPosInMap(place)) return setup;
        start = grid.WorldToCoord(place);
    }
    constexpr float kAngles[] = { 0, -kPi / 2, kPi, kPi / 2 };
    const SGameCtnGrid& cells = grid.GetCells();
    const GmNat3& size = Challenge->Size;
    const auto keepInside = [](u32 value, u32 count) { // the border of the map is nothing to look at
        return float(std::max(std::min(value, std::max(count, 3u) - 3), 2u));
    };
    setup.Coord = start;
    setup.Dir = starts[0].Dir;
    setup.Camera.Yaw = kAngles[setup.Dir % 4];
    setup.Camera.Target = { keepInside(setup.Coord.x, size.x) * cells.SquareSize,
                            cells.GroundY + float(setup.Coord.y) * cells.SquareHeight,
                            keepInside(setup.Coord.z, size.z) * cells.SquareSize };
    return setup;
}

// The stock. Clips and pillars come by themselves.

static bool IsCounted(const CGameCtnBlock& block)
{
    return block.Flags.Editable && !block.IsClip() && !block.Flags.IsPillar && !block.IsTerrain();
}

static CGameCtnArticle* FindStock(const CGameCtnEditorCommon& editor, const CGameCtnBlockInfo& model)
{
    return editor.Challenge->Collection->FindBlockInfoArticle(model.Ident);
}

void CGameCtnEditorPuzzle::OnBlockCounted(const CGameCtnBlock& block, bool isPlaced)
{
    CGameCtnArticle* const article =
        Kind == EMapEditor::Puzzle && IsCounted(block) ? FindStock(*this, *block.BlockInfo) : nullptr;
    if (!article) return;
    u32& left = article->NbAvailableCurrent;
    if (isPlaced && left > 0) --left;
    if (!isPlaced && left < article->NbAvailableMax) ++left;
    article->UpdateAmountString(true, true);
}

// The map tells how many there are of each: what stands already is of these.
void CGameCtnEditorPuzzle::BuildInterface()
{
    CGameCtnEditorFree::BuildInterface();
    for (const auto& block : Challenge->Blocks) OnBlockCounted(*block, true);
}

// A road that is there is only joined.
bool CGameCtnEditorPuzzle::IsOutOfStock(const CGameCtnBlockInfo& model, const GmNat3& from, const GmNat3& to) const
{
    if (Kind != EMapEditor::Puzzle || model.IsTerrain()) return false;
    if (!GetGrid(*this).IsInSize(from) || !GetGrid(*this).IsInSize(to)) return false; // nothing stands there
    u32 needed = 0;
    for (u32 x = std::min(from.x, to.x); x <= std::max(from.x, to.x); ++x)
        for (u32 z = std::min(from.z, to.z); z <= std::max(from.z, to.z); ++z) {
            const CGameCtnBlock* const there = GetGrid(*this).GetBlockAt({ x, to.y, z });
            needed += model.GetKind() != EBlockKind::Road || !there || !there->IsKind(EBlockKind::Road);
        }
    const CGameCtnArticle* const article = FindStock(*this, model);
    return article && needed > article->NbAvailableCurrent; // the parts of a macroblock are counted
}

SBlockPlacementCheck CGameCtnEditorPuzzle::CanPlaceBlock(CGameCtnBlockInfo& model, const GmNat3& cell, u32 dir,
                                                         bool noDestruction)
{
    SBlockPlacementCheck check = CGameCtnEditorFree::CanPlaceBlock(model, cell, dir, noDestruction);
    if (!Challenge || !Challenge->Grid || !IsOutOfStock(model, cell, cell)) return check;
    check.CanPlace = Refuse(&check.Reason, u"Out of stock!"); // it is still shown as it would stand
    check.Dir = dir;
    return check;
}

// Blocks.

CGameCtnBlock* CGameCtnEditorPuzzle::PlaceBlockAt(CGameCtnBlockInfo& model, CGameCtnBlockSkin* skin,
                                                  const CGameCtnBlock::SPlace& place, bool fixesNeighbours,
                                                  bool withPillars)
{
    const CGameCtnBlock* const there = GetGrid(*this).GetBlockAt(place.Coord);
    const bool isRoad = model.GetKind() == EBlockKind::Road && there && there->IsKind(EBlockKind::Road);
    const bool isShared = Placement->CrossesRoads; // with others of a copy
    if (!model.IsTerrain() && !isRoad && !isShared) RemoveOverlappedBlocks(*this, model, place.Coord, place.Dir);
    if (place.Editable && !model.IsPillar && IsOutOfStock(model, place.Coord, place.Coord)) return nullptr;
    return CGameCtnEditorFree::PlaceBlockAt(model, skin, place, fixesNeighbours, withPillars);
}

bool CGameCtnEditorPuzzle::RemoveBlock(CGameCtnBlock& block, bool records)
{
    return block.Flags.Editable && CGameCtnEditorFree::RemoveBlock(block, records);
}

bool CGameCtnEditorPuzzle::SweepBlocks(bool saves)
{
    std::vector<CMwNodRef<CGameCtnBlock>> blocks;
    std::ranges::copy_if(Challenge->Blocks, std::back_inserter(blocks),
                         [](const auto& block) { return IsCounted(*block); });
    bool hasRemoved = false;
    {
        const CRemovedTogether together(*this);
        for (const auto& block : blocks) hasRemoved |= GetGrid(*this).HasBlock(*block) && RemoveBlock(*block, false);
    }
    const CScopedValue quiet(Placement->IsQuiet, !saves); // as the other sweeps
    if (hasRemoved) saves ? KeepChange() : OnMapModified();
    return hasRemoved;
}

// What stood there before anybody solved it. Roads turn where they are joined.
static auto ListGivenBlocks(const CGameCtnChallenge& map)
{
    std::multiset<std::tuple<u32, u32, u32, u32, u32>> given;
    for (const auto& block : map.Blocks)
        if (!block->Flags.Editable && !block->IsTerrain() && !block->IsClip() && !block->Flags.IsPillar)
            given.emplace(block->Coord.x, block->Coord.y, block->Coord.z,
                          block->IsKind(EBlockKind::Road) ? 0 : u32(block->Dir), block->Identifier.Id.Value);
    return given;
}

bool CGameCtnEditorPuzzle::LoadBlocksFromMap(CGameCtnChallenge& map)
{
    map.Collection = Challenge->Collection; // which stay in use, as the decoration does
    map.Decoration = Challenge->Decoration;
    map.InitChallenge({}, false);
    const bool isSame = map.Grid && ListGivenBlocks(map) == ListGivenBlocks(*Challenge);
    if (isSame) TakeBlocks(map);
    map.Decoration = {};
    return isSame;
}

// As its solver has left it: nothing else takes ground back that he has drawn since.
static void TakeGround(CGameCtnEditorCommon& editor, const CGameCtnChallenge& map)
{
    TerrainTargets targets;
    for (u32 x = 0; x < map.Size.x; ++x)
        for (u32 z = 0; z < map.Size.z; ++z)
            if (const CMwNodRef<CGameCtnZoneGenealogy> ground = map.Grid->GetTerrainCell({ x, 0, z }))
                targets.emplace(std::pair(x, z), ground);
    ApplyTerrainTargets(editor, targets);
}

void CGameCtnEditorPuzzle::TakeBlocks(const CGameCtnChallenge& map)
{
    SweepBlocks(false);
    TakeGround(*this, map);
    const CMapGrid& grid = GetGrid(*this);
    for (const auto& block : map.Blocks) {
        if (!IsCounted(*block) || block->BlockInfo->IsPillar) continue;
        const bool isShared = std::ranges::any_of(block->BlockUnits, [&](const auto& unit) {
            const CGameCtnBlock* const there = grid.GetBlockAt(unit->GetAbsoluteCoord());
            return there && IsCounted(*there); // another one of the solution
        });
        const CScopedValue mixes(HackMixMapping, HackMixMapping || isShared);
        const CScopedValue crosses(Placement->CrossesRoads, isShared);
        if (!CanPlaceBlock(*block->BlockInfo, block->Coord, block->Dir, false).CanPlace) continue;
        CGameCtnBlock::SPlace place = AnyVariantAt(*this, block->Coord, block->Dir);
        place.MobilIndex = block->Flags.MobilIndex;
        if (isShared) { // nothing else tells
            place.VariantIndex = block->Flags.VariantIndex;
            place.IsGround = block->Flags.IsGround;
        }
        if (!PlaceBlockAt(*block->BlockInfo, block->Skin.Get(), place, false, false)) continue;
        for (u32 side = 0; block->IsKind(EBlockKind::Road) && side < 4; ++side) {
            const CGameCtnBlock* const next = grid.GetBlockAt(MoveBySide(block->Coord, side));
            if (next && next->IsKind(EBlockKind::Road) && !next->Flags.Editable)
                ConnectRoads(*this, block->Coord, side);
        }
    }
    FixTransitions(*this);
    KeepChange();
}
