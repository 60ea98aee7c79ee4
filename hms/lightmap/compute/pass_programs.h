#pragma once

#include "plug/shading/shader_apply.h"

class CPlugFilePHlsl;
class CPlugFileVHlsl;

// The small programs by which whole targets are combined. A texel that is lit by several samples has their sum, and
// their number in its alpha.
enum class EHmsImageProgram : u32 {
    Copy,
    CopyToSrgb,
    SumDirections, // of three targets
    SumDirectionsToSrgb,
    Normalise,    // by the alpha
    LightWeights, // the share of the light that reaches a texel
    Harmonics,    // one coefficient everywhere
};

// The three directions are averaged by 1/3, or by its root.
void WriteImageProgram(CPlugFilePHlsl& program, EHmsImageProgram kind, bool divisorIsThree = true);
void WriteHarmonicsProgram(CPlugFileVHlsl& program);
CMwNodRef<CPlugShaderApply> MakeImageShader(EHmsImageProgram kind, std::span<const CMwNodRef<CPlugBitmap>> images,
                                            bool divisorIsThree = true);
