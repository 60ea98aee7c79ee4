#pragma once

#include "hms/arrays.h"
#include "scene/decals/layer.h"

// The cells by which decals are sorted, so that a renderer draws only those in view.
struct SDecalGrid {
    GmVec3 CellSize{ 128, 128, 128 };
    u32 CellCountX = 16, CellCountY = 8, CellCountZ = 16;
    GmVec3 Origin{ -512, -512, -512 };

    // On each axis, places outside of the grid belong to the last cell, even those below the grid. Only places less
    // than one cell below it belong to the first cell.
    GmNat3 GetCell(const GmVec3& position) const;
    GmBoxAligned GetCellBox(const GmNat3& cell) const;
};

// Decals from many owners, one list after the other.
template <class T> using SDecalLists = std::vector<std::span<const T>>;

// Returns one array for each cell and model.
std::vector<CMwNodRef<CHmsDecalArray>> BuildDecalArrays(const SDecalLists<SPlugDecal2d>& lists, const SDecalGrid& grid);

// Builds, below `root`, a tree for each cell that has decals. It contains at least one tree for each bitmap, with the
// largest sprites first. Returns the cells.
std::vector<GmNat3> BuildDecalSprites(CPlugTree& root, const SDecalLists<SDecalDrawItem>& lists,
                                      const SDecalGrid& grid);
