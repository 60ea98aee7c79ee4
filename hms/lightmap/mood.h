#pragma once

#include "core/nod.h"

// How renderers turn the texels of any light map into light. The mood that was created or loaded last has set these
// values.
struct SHmsLightMapShadeConstants {
    float Scale = 1, Param = 1;
    float LightMapBypass = 0; // 1: the light map has no effect
    float Offset = 0;
    float MaxHDR = 0;

    bool operator==(const SHmsLightMapShadeConstants&) const = default;
};

// The values of a light map that go with the time of day and the weather.
class CHmsLightMapMood : public CMwNod {
    MW_CLASS(CHmsLightMapMood, CMwNod)

    CHmsLightMapMood() { PublishShadeConstants(); }
    void OnArchiveRead() override { PublishShadeConstants(); }

    void PublishShadeConstants() const;
    static inline SHmsLightMapShadeConstants s_ShadeConstants;

    float LAmbOccPower = 2, LDirOccPower = 2;
    float ShadeOffset = 0.35f, ShadeTop = 1; // how bright the darkest and the brightest texel are shown
    float ShadeParam = 1;
    bool ShadeBypass = false;
    float MaxHDR = 3;
    float BounceScale = 1;
    float PeelValue = 1; // the factor for the sky's light in the first bounce
    bool PeelSwitch = true;
    float AuxValue0 = 1, AuxValue1 = 0, AuxValue2 = 0; // files keep them, but no code uses them
};
