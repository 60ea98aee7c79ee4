#pragma once

#include "game/map/blocks/block.h"

// Pylons one above the other on an edge of a cell, from the ground up to the block that they carry.
class CGameCtnPylonColumn : public CMwNod {
    MW_CLASS(CGameCtnPylonColumn, CMwNod)

    CGameCtnPylonColumn() = default;
    // The lowest cell, and the position around it.
    CGameCtnPylonColumn(CGameCtnBlockInfoPylon& model, const GmNat3& bottom, u32 position, u32 height);

    CMwNodRef<CGameCtnBlockInfoPylon> PylonBlockInfo;
    GmNat3 Bottom;
    u32 Position = 0; // also the direction of its blocks
    u32 Height = 0;
    std::vector<CMwNodRef<CGameCtnBlock>> PylonBlocks;

private:
    void AddPylonBlock(bool isGround, u32 slot, u32 level);
};
