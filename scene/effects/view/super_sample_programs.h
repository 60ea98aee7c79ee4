/*
 * Pixel programs that build a picture from many samples and then scale the finished sum for
 * display. Each accumulating program limits a sample's colour to InputMax before it multiplies by
 * OutScale, so one extremely bright pixel cannot take over the sum. The resolve program applies no
 * such limit.
 */
#pragma once

#include "scene/effects/fx_program.h"

// clang-format off
inline constexpr SFxProgram::FLines kSampleClampMax = {
    "float4 SampleClampMax(float2 _Tc)",
    "{",
    "\tfloat4 Color = tex2D(MapColor, _Tc);",
    "#if 0",
    "\tfloat MaxRGB1 = max(Color.r, max(Color.g, max(Color.b, 1)));",
    "\tfloat ScaleMax = min(InputMax/MaxRGB1, 1);",
    "\tColor *= ScaleMax;",
    "#else",
    "\tColor.rgb = min(Color.rgb, InputMax);",
    "#endif",
    "\treturn Color;",
    "}",
};
// Leaves any addition to the blend state. The limit works on each channel alone and skips alpha:
// with InputMax 4, (8, 2, 1) becomes (4, 2, 1), so the hue can shift.
inline constexpr SFxProgram kAccumulateProgram = {
    .Input = {"float2 TcColor : TEXCOORD0"},
    .Output = {"float4 AccumDst: COLOR0"},
    .Declarations = {"sampler2D MapColor", "const float  InputMax = 6.5e4f", "const float  OutScale = 1.f"},
    .Functions = kSampleClampMax,
    .Body = {"Output.AccumDst = SampleClampMax(v.TcColor)*OutScale"},
};
// Adds without blending. The old sum is neither limited nor scaled again, and it must lie in
// another bitmap than the target.
inline constexpr SFxProgram kAccumulateWithSourceProgram = {
    .Input = {"float2 TcColor : TEXCOORD0"},
    .Output = {"float4 AccumDst: COLOR0"},
    .Declarations = {
        "sampler2D MapColor",
        "sampler2D MapAccumSrc",
        "const float  InputMax = 6.5e4f",
        "const float  OutScale = 1.f",
    },
    .Functions = kSampleClampMax,
    .Body = {
        "Output.AccumDst = SampleClampMax(v.TcColor)*OutScale",
        "float4 AccumSrc = tex2D(MapAccumSrc, v.TcColor)",
        "Output.AccumDst+= AccumSrc",
    },
};
// Nine weights are packed into three float4: iX=2, iY=1 gives iWeight 5, which is Weights[1][1].
// Each of the nine reads is limited before it is weighted.
inline constexpr SFxProgram kAccumulateFilteredProgram = {
    .Version = "3_0",
    .Input = {"float2 TcColor : TEXCOORD0"},
    .Output = {"float4 AccumDst: COLOR0"},
    .Declarations = {
        "sampler2D MapColor",
        "const float  InputMax = 6.5e4f",
        "const float  OutScale = 1.f",
        "const float4\tWeights[3]",
    },
    .Functions = kSampleClampMax,
    .Body = {
        "Output.AccumDst = 0;",
        "for (int iX=0; iX<3; iX++) {",
        "  for (int iY=0; iY<3; iY++) {",
        "    float2 Tc = v.TcColor;",
        "    Tc.x += (iX-1)*KvzRasterPos_SxyTwz_TexCoord.x;",
        "    Tc.y += (iY-1)*KvzRasterPos_SxyTwz_TexCoord.y;",
        "\tconst int iWeight = iX+iY*3;",
        "    Output.AccumDst += SampleClampMax(Tc)*Weights[iWeight/4][iWeight%4];",
        "  }",
        "}",
    },
    .HasOwnSemicolons = true,
};
// OutScale has one factor for each channel here, alpha included.
inline constexpr SFxProgram kResolveProgram = {
    .Input = {"float2 TcColor : TEXCOORD0"},
    .Output = {"float4 AccumDst: COLOR0"},
    .Declarations = {"sampler2D\t\tMapColor", "const float4\tOutScale = 1"},
    .Body = {"float4 Color = tex2D(MapColor, v.TcColor)", "Output.AccumDst = Color*OutScale"},
};
// clang-format on
