#pragma once

#include "plug/shading/shader_apply.h"

class CPlugFilePHlsl;
class CPlugFileVHlsl;

// The small programs that are run over whole targets. A texel that is lit by several samples has their sum. Its alpha
// tells how much of the texel the scenery covers.
enum class EHmsImageProgram : u32 {
    Copy,
    CopyToSrgb,
    SumDirections, // adds the images that a light map has for three directions, and divides by 3 or the root of 3
    SumDirectionsToSrgb,
    Normalise,    // divides the colour by the alpha
    LightWeights, // the square root of the share of a light that reaches a texel
    Harmonics,    // fills the target with one colour, the constant AmbientCoefSH
};

// The sum of the targets for the three directions is divided by 3 if `averagesDirections`, otherwise by the root of 3.
void WriteImageProgram(CPlugFilePHlsl& program, EHmsImageProgram kind, bool averagesDirections = true);
void WriteHarmonicsVertexProgram(CPlugFileVHlsl& program);
CMwNodRef<CPlugShaderApply> MakeImageShader(EHmsImageProgram kind, std::span<const CMwNodRef<CPlugBitmap>> images,
                                            bool averagesDirections = true);
