#pragma once

#include "core/gm/gm.h"

// How colours are changed. At first, not at all.
struct SSceneFxColorParams {
    float InverseRGB = 0;
    float Hue = 0; // of a turn
    float Saturation = 0, Brightness = 0, Contrast = 0;
    GmColor Modulate{ 1, 1, 1 };
    GmColor Blend{ 1, 1, 1 };
    float BlendAlpha = 0;

    // The identity, and on top of it a share of the source's changes.
    SSceneFxColorParams& BlendFromIdentity(const SSceneFxColorParams& source, float share);
    SSceneFxColorParams& AddFromIdentity(const SSceneFxColorParams& source, float share);
    void Clamp();
    void Archive(CClassicArchive& archive);
    bool operator==(const SSceneFxColorParams&) const = default;
};

// The same for a shader: each row gives a component, of the three and 1; then the powers that they are raised to.
struct SFxColorTransform {
    GmVec4 Rows[3], Contrast;
};
SFxColorTransform ComputeColorTransform(const SSceneFxColorParams& params, float intensity);
