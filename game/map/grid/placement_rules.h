#pragma once

#include "game/map/grid/map_grid.h"

// Checks whether an editor may place a variant of a block in a cell and a direction. If not, `message` becomes the
// reason, a sentence for the user. Some refusals come without a reason: then `message` stays as it was.
class CPlacementRules {
public:
    CPlacementRules(const CMapGrid& grid, const CMapGrid::SPlacedVariant& placed) : m_Grid(grid), m_Placed(placed) {}

    // The checks, in the order in which an editor makes them.
    bool IsVariantBoxInMap() const;
    // Returns false if the block would not stand on the ground, above or below it, as its model needs. Also returns
    // false if the model wants other ground, unless the collection lists the ground as a replacement. The same
    // replacement must then lie below the whole block.
    bool CheckHeightsAndTerrain(CFastStringInt* message) const;
    bool CheckReplacement(bool keepsPrePlacedBlocks, CFastStringInt* message) const;
    bool CheckClips(bool allowAutoTerrain, CFastStringInt* message) const;
    bool CheckUnitClips(u32 unit, bool allowAutoTerrain, CFastStringInt* message) const;

    // Returns whether the clips around `existing` would still fit if a unit of `model` took its place.
    static bool KeepsNeighbourClips(const CMapGrid& grid, const CGameCtnBlockUnit& existing,
                                    const CGameCtnBlockUnitInfo& model, u32 dir);

private:
    struct SSide;
    GmNat3 GetUnitCell(u32 unit) const;
    const CGameCtnBlockInfoVariantGround* GetGroundVariant() const; // null for a variant in the air
    bool CheckGroundUnder(u32 unit, s32* replacement, CFastStringInt* message) const;
    bool CheckReplacedBlock(const CGameCtnBlockUnitInfo& unit, const CGameCtnBlock* block,
                            CFastStringInt* message) const;
    bool IsAtChangedGround(const SSide& side) const;
    bool CheckClassicClip(const SSide& side, CFastStringInt* message) const;
    bool IsClipBlocked(const SSide& side, const CGameCtnBlockInfoVariant& clipVariant) const;

    const CMapGrid& m_Grid;
    const CMapGrid::SPlacedVariant m_Placed;
};

// Returns the index of the first ground variant of `model` that fits the ground of the cell: the variant wants this
// ground, or another ground for which this one may stand in. Returns -1 if there is no such variant.
s32 FindGroundVariantForTerrain(const CMapGrid& grid, const CGameCtnBlockInfo& model, const GmNat3& cell);
