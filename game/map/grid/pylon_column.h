#pragma once

#include "game/map/blocks/block.h"

// Pylons one above the other on an edge of a cell, from the ground up to the block that they carry.
class CGameCtnPylonColumn : public CMwNod {
    MW_CLASS(CGameCtnPylonColumn, CMwNod)

    CGameCtnPylonColumn() = default;
    // `bottom` is the lowest cell, `position` one of the 8 places on the sides of that cell.
    CGameCtnPylonColumn(CGameCtnBlockInfoPylon& model, const GmNat3& bottom, u32 position, u32 height);

    CMwNodRef<CGameCtnBlockInfoPylon> PylonBlockInfo;
    GmNat3 Bottom;
    u32 Position = 0; // one of the 8 places on a cell's sides; also the Dir of the PylonBlocks
    u32 Height = 0;
    std::vector<CMwNodRef<CGameCtnBlock>> PylonBlocks;

private:
    void AddPylonBlock(bool isGround, u32 slot, u32 level);
};
