// Which blocks stand in the way when the ground of a column is to change.
#include "game/map/blocks/block_info_kinds.h"
#include "game/map/grid/map_grid.h"
#include "game/map/terrain/genealogy_relations.h"

#include <algorithm>

// The list holds occupied cells only, ground blocks included, and can name a cell twice because
// the steps overlap. If the column has no genealogy yet or `ground` is null, every occupied cell
// from level 1 up is listed; if both genealogies are the same, none is.
std::vector<GmNat3> CMapGrid::CollectTerrainChangeCells(u32 x, u32 z, const CGameCtnZoneGenealogy* ground) const
{
    std::vector<GmNat3> cells;
    const s32 end = s32(m_Columns.GetHeight(x, z));
    const auto add = [&](s32 y) {
        const GmNat3 cell{ x, u32(y), z };
        if (y >= 0 && y < end && GetBlockAt(cell)) cells.push_back(cell);
    };
    const CGameCtnZoneGenealogy* const former = GetTerrainCell({ x, 0, z });
    if (!former || !ground) {
        for (s32 y = 1; y < end; ++y) add(y);
        return cells;
    }
    if (IsSameGenealogy(*former, *ground)) return cells;

    // A height of 3 gives level 2. A height of 0 or less gives -1, which `add` drops.
    const auto getLevelBelow = [](s32 height) { return std::max(height, 0) - 1; };
    const s32 newBottom = getLevelBelow(ground->BottomHeight), oldBottom = getLevelBelow(former->BottomHeight);
    if (newBottom != oldBottom) {
        const s32 lowest = std::min(newBottom, oldBottom);
        // Bottom heights 2 and 3 give the levels 1 and 2, so the cells at 2 and 1 are tried.
        // Starting at `end` does no harm, since `add` refuses it.
        for (s32 y = std::min(std::max(newBottom, oldBottom), end); y >= (lowest == 0 ? 1 : std::max(lowest, 0)); --y)
            add(y);
    }
    const bool isSamePiece = former->CurrentZone == ground->CurrentZone &&
                             former->CurrentIndex == ground->CurrentIndex && former->Dir == ground->Dir;
    const auto& heights = former->ZoneHeights;
    if (former->IsCurrentFrontier() && !isSamePiece && heights.size() >= 2) {
        const s32 parent = heights[heights.size() - 2];
        // Zone heights that end in 2, 3 add level 2, and those that end in 2, 1 add level 1.
        add(heights.back() < parent ? parent - 1 : parent);
    }
    const s32 newTop = getLevelBelow(ground->TopHeight), oldTop = getLevelBelow(former->TopHeight);
    add(oldTop);
    add(newTop);
    // Above the old top, a block counts if the new ground reaches its level, or at whatever height
    // if it is a pillar or has pillar units.
    for (s32 y = oldTop + 1; y < end; ++y) {
        const CGameCtnBlock* const block = GetBlockAt({ x, u32(y), z });
        const CGameCtnBlockInfoVariant* const variant = block ? block->GetVariant() : nullptr;
        if (y <= newTop || (block && block->Flags.IsPillar) || (variant && variant->HasPillarUnits())) add(y);
    }
    return cells;
}

// The block beyond `side` connects to the cell by a clip. Returns whether this clip still fits once the cell has
// `ground` and, unless it is null, `newBlock` is placed.
bool CMapGrid::KeepsClip(const GmNat3& cell, u32 side, const CGameCtnZoneGenealogy& ground,
                         const SPlacedVariant* newBlock) const
{
    // A unit must exist beyond `side`; IsTerrainChangeBlocked calls this only after finding one
    // with a clip.
    const GmNat3 neighbour = MoveBySide(cell, side);
    const CGameCtnBlockUnit& unit = *GetBlockUnitAt(neighbour);
    if (newBlock) {
        const auto& [variant, coord, dir] = *newBlock;
        GmNat3 size = variant.Size;
        if (dir % 2 == 1) std::swap(size.x, size.z);
        // Turning the offset back by the block's direction gives the cell in the variant's own,
        // unturned coordinates. A negative component means that the cell lies outside the new
        // block.
        const GmInt3 offset = RotateUnitOffset({ s32(cell.x - coord.x), s32(cell.y - coord.y), s32(cell.z - coord.z) },
                                               size, (0 - dir) % 4);
        const CGameCtnBlockUnitInfo* const model =
            std::min({ offset.x, offset.y, offset.z }) < 0
                ? nullptr
                : variant.FindUnitAt({ u32(offset.x), u32(offset.y), u32(offset.z) });
        if (model) {
            const ClipRef clip = model->GetClipForDir(side, dir);
            // Where the new block covers the cell, its own clip alone decides, and a side without
            // a clip does not fit.
            return clip && clip->IsCompatibleClip(unit.GetClip(OppositeSide(side)).Get());
        }
    }
    const bool isOnGround =
        unit.Block->Flags.IsGround && unit.GetSideStatus(OppositeSide(side)) == CGameCtnBlockInfoVariant::kOnGround;
    const bool isFlat = ground.IsCurrentFlat() && ground.GetLastHeight() == s32(neighbour.y);
    // With no new block in the cell, a connection made on the ground needs flat ground at the
    // neighbour's level, and one made off the ground needs that not to be so.
    return isOnGround == isFlat && GetHeightClassAt(cell) != EHeightRelation::Inside;
}

bool CMapGrid::IsTerrainChangeBlocked(u32 x, u32 z, const CGameCtnZoneGenealogy& ground,
                                      const SPlacedVariant* newBlock) const
{
    for (const GmNat3& cell : CollectTerrainChangeCells(x, z, &ground)) {
        const CGameCtnBlock& block = *GetBlockAt(cell);
        if (block.IsKind(EBlockKind::Classic) || block.IsKind(EBlockKind::Road)) return true;
        if (!block.IsKind(EBlockKind::Clip)) continue;
        for (u32 side = 0; side < 4; ++side) {
            const CGameCtnBlockUnit* const unit = GetBlockUnitAt(MoveBySide(cell, side));
            if (!unit || !unit->GetClip(OppositeSide(side)) || unit->Block->IsClip()) continue;
            // The first connected neighbour that is neither a clip nor classic ends the search for
            // this cell, so its remaining sides are not tried.
            if (!unit->Block->IsKind(EBlockKind::Classic)) break;
            if (!KeepsClip(cell, side, ground, newBlock)) return true;
        }
    }
    return false;
}
