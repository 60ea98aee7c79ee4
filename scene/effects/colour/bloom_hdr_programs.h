/*
 * Pixel programs that pick out the source of the streaks, spread it along a line, and add glow and
 * streaks together. The combine program shrinks colours whose largest component exceeds 64 times
 * the summed intensities, scaling all three components alike to keep the hue. With intensities of
 * 0.04, the limit is 2.56, so a component of 5.12 is halved.
 */
#pragma once

#include "scene/effects/fx_program.h"

// clang-format off
inline constexpr SFxProgram kBloomCombine = {
    .Input = {"float2 TcCopy\t: TEXCOORD0"},
    .Output = {"float4 Color\t: COLOR0"},
    .Declarations = {
        "sampler2D MapBloom",
        "sampler2D MapStreaks",
        "const float2 OutToInLog2_MinIntens = float2(log2(1/0.04), 0)",
    },
    .Body = {
        "const float OutToInLog2 = OutToInLog2_MinIntens.x;",
        "const float\tMinIntens\t= OutToInLog2_MinIntens.y;",
        "float4\tBloom = tex2D(MapBloom, v.TcCopy);",
        "float3\tStreaks = tex2D(MapStreaks, v.TcCopy).rgb;",
        "float3\tSum = (Bloom.rgb + Streaks)*saturate(lerp(1, MinIntens, Bloom.a));",
        "float\tSumMax = max(Sum.r, max(Sum.g, Sum.b));",
        "float\tLog2Max = log2(1e-4+SumMax);",
        "float\tLog2Sum = Log2Max+OutToInLog2+1;",
        "const float\tLog2SumMax = 7.0;",
        "float\tScale = exp2(min(0,Log2SumMax-Log2Sum));",
        "Output.Color = float4(Sum*Scale, 1);",
    },
    .HasOwnSemicolons = true,
};
// The offset is negative when a threshold is set, so max cuts darker pixels to 0 instead of
// letting them darken the streaks.
inline constexpr SFxProgram kBloomStreakSource = {
    .Input = {"float2 TcSrc\t: TEXCOORD0"},
    .Output = {"float4 Color\t: COLOR0"},
    .Declarations = {"sampler2D MapSrc", "float2 Scale_Trans = float2(1,0)"},
    .Body = {"Output.Color = max(0,tex2D(MapSrc, v.TcSrc)*Scale_Trans.x + Scale_Trans.y);"},
    .HasOwnSemicolons = true,
};
// The array and the loop must match the eight entries of GetFxStreakTaps, where xy is the offset
// and z the weight.
inline constexpr SFxProgram kBloomStreakBlur = {
    .Input = {"float2 TcSrc\t: TEXCOORD0"},
    .Output = {"float4 Color\t: COLOR0"},
    .Declarations = {"sampler2D MapSrc", "float3 SampleOffset_Weights[8]"},
    .Body = {
        "Output.Color = 0;",
        "for (int i=0; i<8; i++) {",
        "  Output.Color += tex2D(MapSrc, v.TcSrc+SampleOffset_Weights[i].xy)*SampleOffset_Weights[i].z;",
        "}",
    },
    .HasOwnSemicolons = true,
};
// clang-format on
