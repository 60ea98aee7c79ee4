#pragma once

#include "hms/arrays.h"
#include "scene/decals/layer.h"

// The cells by which decals are sorted, so that a renderer draws only those in view.
struct SDecalGrid {
    GmVec3 CellSize{ 128, 128, 128 };
    u32 CellCountX = 16, CellCountY = 8, CellCountZ = 16;
    GmVec3 Origin{ -512, -512, -512 };

    // Returns the cell of a position. On each axis, a position less than one cell below the grid counts as in the first
    // cell. Any other position outside of the grid counts as in the last one.
    GmNat3 GetCell(const GmVec3& position) const;
    GmBoxAligned GetCellBox(const GmNat3& cell) const;
};

// Lists of decals from several sources, such as layers. The decals are drawn together, but stay in their own lists.
template <class T> using SDecalLists = std::vector<std::span<const T>>;

// Puts the decals that share a cell and a model into one array. Returns these arrays.
std::vector<CMwNodRef<CHmsDecalArray>> BuildDecalArrays(const SDecalLists<SPlugDecal2d>& lists, const SDecalGrid& grid);

// Builds, below `root`, a tree for each cell that has decals. The tree of a cell has a child for each bitmap, or
// several if there are too many sprites for one. In each child, the largest sprites come first. Returns the cells.
std::vector<GmNat3> BuildDecalSprites(CPlugTree& root, const SDecalLists<SDecalDrawItem>& lists,
                                      const SDecalGrid& grid);
