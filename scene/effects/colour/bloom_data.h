#pragma once

#include "core/nod.h"

// How a bloom looks.
class CSceneFxBloomData : public CMwNod {
    MW_CLASS(CSceneFxBloomData, CMwNod)

    void SetHighInvExponent(float value);
    void SetLerp(const CSceneFxBloomData& a, const CSceneFxBloomData& b, float t);

    float HighInvExponent = 0.33f; // the larger, the darker a colour may be that still glows
    float FakeHdrExponent = 0.5f;  // the smaller, the weaker the glow is over bright colours
    float FakeHdrMin = 0;          // how much of the glow still shows on top of the brightest colours, from 0 to 1
};
