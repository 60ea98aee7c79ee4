#pragma once

#include "core/gm/gm.h"

// Maps the brightness of the scene to that of the screen. As on film, dark and bright parts keep their detail.
struct STmFilmCurve {
    static constexpr u32 kPresetCount = 4;
    static STmFilmCurve GetPreset(u32 index);

    float operator()(float brightness) const { return GetOutScale() * GetUnscaled(brightness); }
    // returns the factor that scales the curve, so that the brightness ln 2 in the scene becomes 0.5 on the screen
    float GetOutScale() const;

    // Returns the curve as the constants "A_B_BC_OutScale" and "DE_DF_EoverF" of GPU programs. The constants also
    // brighten the picture by `stops`, and take away its colours: none if `desaturation` is 0, all if it is 1.
    std::array<GmVec4, 2> GetShaderConstants(float stops, float desaturation) const;
    // for each value that a pixel can have: the brightness in the scene that leads to it
    std::array<float, 256> GetInverseLookup() const;

    float A, B, C, D, E, F;

private:
    float GetUnscaled(float x) const { return (x * (A * x + B * C) + D * E) / (x * (A * x + B) + D * F) - E / F; }
};
