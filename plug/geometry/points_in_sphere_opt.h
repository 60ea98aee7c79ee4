#pragma once

#include "core/buffer.h"
#include "core/gm/gm.h"
#include "plug/plug.h"

// Ready-made sets of directions that are spread evenly, for code that samples light. They come from files that other
// tools make.
class CPlugPointsInSphereOpt : public CPlug {
    MW_CLASS(CPlugPointsInSphereOpt, CPlug)

    struct SSet {
        u32 PointCount = 0, FirstPoint = 0;
    };

    u32 GetMaxPointCount() const { return Sets.empty() ? 0 : Sets.back().PointCount; }
    // Returns the set whose size is nearest to `wantedCount`, among those whose size is a multiple of `countDivisor`.
    // If two are equally near, returns the smaller one. Returns no points if there is no such set.
    std::span<const GmVec3> GetPoints(u32 wantedCount, u32 countDivisor = 1) const;
    std::span<const GmVec3> FindSet(u32 count) const;

    CFastBuffer<SSet> Sets; // the smallest set first
    CFastBuffer<GmVec3> Points;
};

// A set of directions, divided into columns. Each column is spread as widely as the whole set.
struct SPointColumns {
    void Build(std::span<const GmVec3> points, u32 columnCount); // makes at least one column
    u32 RowsInColumn(u32 column) const { return u32(Grid.size()) / ColumnCount + (column < Grid.size() % ColumnCount); }

    u32 ColumnCount = 1;
    std::vector<u32> Grid;        // the indices of the points, row by row
    std::vector<u32> CellOfPoint; // for each point, its place in Grid
};
