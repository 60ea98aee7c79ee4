#pragma once

#include "core/buffer.h"
#include "core/nod.h"

#include <array>

// Cuts the atlas of a light map into a regular grid, with a cell for each block of baked light.
class CHmsLightMapAlloc : public CMwNod {
    MW_CLASS(CHmsLightMapAlloc, CMwNod)

    void Init(u32 blockCount, u32 size, u32 outsideX = 0, u32 outsideY = 0);
    u32 GetAlignShift() const; // each cell starts at a multiple of 1 << GetAlignShift()

    u32 Width = 2048, Height = 2048; // in texels
    u32 Cols = 0, Rows = 0;
    u32 UsedBlockCount = 0; // no code counts the used blocks, so this stays 0
    std::array<u32, 2> OutsideBlockCount{};
    CFastBuffer<u32> CellX, CellW; // the start and width of each column
    CFastBuffer<u32> CellY, CellH; // the start and height of each row
};
