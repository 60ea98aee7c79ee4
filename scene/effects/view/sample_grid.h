#pragma once

#include "gx/filter.h"
#include "hms/view/view_rect.h"

// The samples of a pixel: in which cells of a grid they lie, and in which order they are taken.
struct SFxSampleGrid {
    static constexpr u32 kMaxPerAxis = 64;

    explicit SFxSampleGrid(SHmsNat2 size = { 1, 1 });
    u32 GetCount() const { return Size.GetArea(); }

    SHmsNat2 Size;
    std::vector<SHmsNat2> Cells; // in the order of the samples; in a square grid, successive ones mostly lie far apart
};

// How much the samples of a pixel and of its eight neighbours add to this pixel.
struct SFxSampleFilter {
    SFxSampleFilter() = default;
    SFxSampleFilter(const SFxSampleGrid& grid, EGxFilter kind, const SGxFilterParams& params);
    // Returns how much the samples in the cell `cell` of 3 x 3 neighbouring pixels add to the middle pixel, row by row.
    // Over all cells, these weights add up to 1.
    std::array<float, 9> GetWeightsOf3x3Pixels(SHmsNat2 cell) const;

    std::vector<float> Across, Down;
};
