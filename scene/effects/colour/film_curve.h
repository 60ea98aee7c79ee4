#pragma once

#include "core/gm/gm.h"

// Maps the brightness of the scene to that of the screen. As on film, dark and bright parts keep their detail.
struct STmFilmCurve {
    static constexpr u32 kPresetCount = 4;
    static STmFilmCurve GetPreset(u32 index);

    float operator()(float brightness) const { return GetOutScale() * GetUnscaled(brightness); }
    float GetOutScale() const; // returns the factor for the results, with which a brightness of ln 2 becomes 0.5

    // Returns "A_B_BC_OutScale" and "DE_DF_EoverF" for the programs. The picture is brightened by `stops`, and the more
    // `desaturation` is, up to 1, the greyer it becomes.
    std::array<GmVec4, 2> GetShaderConstants(float stops, float desaturation) const;
    // for each value that a pixel can have: the brightness in the scene that leads to it
    std::array<float, 256> GetInverseLookup() const;

    float A, B, C, D, E, F;

private:
    float GetUnscaled(float x) const { return (x * (A * x + B * C) + D * E) / (x * (A * x + B) + D * F) - E / F; }
};
