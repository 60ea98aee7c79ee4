#pragma once

#include "core/gm/gm.h"

// Which brightness of a screen stands for one of the real world. As on film, dark and bright parts keep their detail.
struct STmFilmCurve {
    static constexpr u32 kPresetCount = 4;
    static STmFilmCurve GetPreset(u32 index);

    float operator()(float brightness) const { return GetOutScale() * GetUnscaled(brightness); }
    float GetOutScale() const; // by which a brightness of ln 2 becomes half of the screen's

    // "A_B_BC_OutScale" and "DE_DF_EoverF" of the programs, brightened by so many stops and greyed as far as told.
    std::array<GmVec4, 2> GetShaderConstants(float stops, float grey) const;
    std::array<float, 256> GetInverseLookup() const; // the brightness for each value that a pixel can have

    float A, B, C, D, E, F;

private:
    float GetUnscaled(float x) const { return (x * (A * x + B * C) + D * E) / (x * (A * x + B) + D * F) - E / F; }
};
