#pragma once

#include "game/map/grid/map_grid.h"

// Whether an editor may place a variant of a block, as it is turned, and if not, why: a sentence for the user, which
// some refusals lack. Then the message stays as it was.
class CPlacementRules {
public:
    CPlacementRules(const CMapGrid& grid, const CMapGrid::SPlacedVariant& placed) : m_Grid(grid), m_Placed(placed) {}

    // In the order in which an editor asks.
    bool IsVariantBoxInMap() const;
    bool CheckHeightsAndTerrain(CFastStringInt* message) const; // the ground may have to be replaced, all in one way
    bool CheckReplacement(bool byUser, CFastStringInt* message) const;
    bool CheckClips(bool allowAutoTerrain, CFastStringInt* message) const;
    bool CheckUnitClips(u32 unit, bool allowAutoTerrain, CFastStringInt* message) const;

    // Whether another cell in the place of the unit would still meet the clips around it.
    static bool KeepsNeighbourClips(const CMapGrid& grid, const CGameCtnBlockUnit& existing,
                                    const CGameCtnBlockUnitInfo& model, u32 dir);

private:
    struct SSide;
    GmNat3 GetUnitCell(u32 unit) const;
    const CGameCtnBlockInfoVariantGround* GetGroundVariant() const; // null for one in the air
    bool FindReplacementUnder(u32 unit, s32* replacement, CFastStringInt* message) const;
    bool CheckReplacedBlock(const CGameCtnBlockUnitInfo& unit, const CGameCtnBlock* block,
                            CFastStringInt* message) const;
    bool IsAboveSlope(const SSide& side) const;
    bool CheckClassicClip(const SSide& side, CFastStringInt* message) const;
    bool IsClipOverriding(const SSide& side, const CGameCtnBlockInfoVariant& variant) const;

    const CMapGrid& m_Grid;
    const CMapGrid::SPlacedVariant m_Placed;
};

// The first ground variant of a model that fits on the ground of a cell, or on what can replace it; -1 for none.
s32 FindGroundVariantForTerrain(const CMapGrid& grid, const CGameCtnBlockInfo& model, const GmNat3& cell);
