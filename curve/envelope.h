#pragma once

#include "curve/func.h"

enum class EFuncModulation : u32 { Cos, Sin };
template <> inline constexpr SMwEnum EnumOf<EFuncModulation> = { "Modulation", { "Cos", "Sin" } };

// A value that changes between four keys, and may oscillate, such as the size of a particle over its life.
class CFuncEnvelope : public CFunc {
    MW_CLASS(CFuncEnvelope, CFunc)

    float Evaluate(float time) const; // `time` goes from 0 to 1

    float KeyFrameValue0 = 0, KeyFrameValue1 = 0, KeyFrameValue2 = 0, KeyFrameValue3 = 0;
    float KeyFramePos1 = 0.2f, KeyFramePos2 = 0.8f;
    float Frequency = 0, Amplitude = 0;
    EFuncModulation ModFunc = EFuncModulation::Cos;
};
