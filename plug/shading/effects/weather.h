#pragma once

#include "core/buffer.h"
#include "plug/plug.h"

#include <array>

// How the wind moves trees that are drawn as sprites. Files do not hold these values.
class CPlugFxWindOnTreeSprite : public CPlug {
    MW_CLASS(CPlugFxWindOnTreeSprite, CPlug)

    std::array<float, 8> Params{ 0.03f, 0.8f, 0.3f, 1.3f, 0.95f, 50, 7, 0.125f };
};

class CPlugFxWindOnDecal : public CPlug {
    MW_CLASS(CPlugFxWindOnDecal, CPlug)

    std::array<float, 8> Params{ 0.1f, 0.5f, 0.5f, 1.88f, 0, 10, 1, 0.125f };
};

class CPlugFxLightning : public CPlug {
    MW_CLASS(CPlugFxLightning, CPlug)

    CMwNodRef<CMwNod> Node;
    CFastBuffer<CMwNodRef<CMwNod>> NodeList;
    std::array<float, 4> ParamsA{ 0.25f, 0.25f, 1, 3 };
    std::array<float, 4> ParamsC{ 2, 30, 0.5f, 1 };
    // Files do not store the values from here on.
    std::array<float, 2> ParamsB{};
    float ParamD = 3000;
    u32 ParamE = 8;
};
