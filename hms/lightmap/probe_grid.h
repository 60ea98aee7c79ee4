#pragma once

#include "core/buffer.h"
#include "core/nod.h"
#include "core/text/text.h"

#include <array>

// The light at the points of a regular grid, as spherical harmonics. No code here uses it, or knows what the frame and
// the options mean.
class CHmsLightProbeGrid : public CMwNod {
    MW_CLASS(CHmsLightProbeGrid, CMwNod)

    CFastString Name;
    u32 CountX = 0, CountY = 0, CountZ = 0;
    std::array<float, 12> Frame{};
    u32 ShOrder = 3;
    u32 FloatsPerProbe = 27; // three colour channels for each of ShOrder squared coefficients
    u32 ProbeCount = 0;
    CFastBuffer<float> Coefs;
    s32 Option0 = 32;
    u32 Option1 = 2;
    float Option2 = 0.2f, Option3 = 50000;

private:
    void ReadThirdOrderProbes(CClassicArchive& archive);
};
