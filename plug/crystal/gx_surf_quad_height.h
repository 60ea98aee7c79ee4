#pragma once

#include "core/gm/gm.h"

// Heights above a quad. Curved quads of older crystals could have such heights, but files only tell whether a quad had
// them.
class GxSurfQuadHeight {
public:
    struct SPoint {
        float Height = 0, RowSlope = 0, ColumnSlope = 0; // the slopes along the point's row and column
        std::array<float, 4> Values = { 1, 1, 1, 1 };
    };
    struct SGrid {
        SPoint& At(u32 row, u32 column) { return Points[row * Columns + column]; }

        u32 Columns = 0, Rows = 0;
        std::vector<SPoint> Points;
    };

    void SetDefault(); // a low hill
    void ComputeSlopes();
    void Archive(CClassicArchive& archive);

    std::vector<SGrid> Grids;
};
