#pragma once

#include "core/gm/gm.h"

// How colours are changed. The defaults change nothing.
struct SSceneFxColorParams {
    float InverseRGB = 0;
    float Hue = 0; // as a part of a full turn
    float Saturation = 0, Brightness = 0, Contrast = 0;
    GmColor Modulate{ 1, 1, 1 };
    GmColor Blend{ 1, 1, 1 };
    float BlendAlpha = 0;

    // AddFromIdentity adds a share of the source's changes. BlendFromIdentity does the same, but first resets this
    // object to no changes.
    SSceneFxColorParams& BlendFromIdentity(const SSceneFxColorParams& source, float share);
    SSceneFxColorParams& AddFromIdentity(const SSceneFxColorParams& source, float share);
    void Clamp();
    void Archive(CClassicArchive& archive);
    bool operator==(const SSceneFxColorParams&) const = default;
};

// SSceneFxColorParams in the form that a shader needs. Each row computes one component from the three old ones and 1.
// Contrast holds the powers to which the results are raised.
struct SFxColorTransform {
    GmVec4 Rows[3], Contrast;
};
SFxColorTransform ComputeColorTransform(const SSceneFxColorParams& params, float intensity);
