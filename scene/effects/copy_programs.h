/*
 * Holds the vertex and pixel program of a bitmap copy: the first scales and then shifts the
 * texture coordinates, the second multiplies the colour by Mat4 and can mark special values.
 */
#pragma once

#include "scene/effects/fx_program.h"

// clang-format off
inline constexpr SFxProgram kCopyVertexProgram = {
    .IsPixel = false,
    .Version = "3_0",
    .Input = {"float2 TcCopy\t: TEXCOORD0"},
    .Output = {"float2 TcCopy\t: TEXCOORD0"},
    .Declarations = {"const float4x4\tKvzVisualPrCamera", "const float4\t\tTcScaleTrans = float4(1,1,0,0)"},
    .Body = {
        "Output.Position = mul(v.Position, KvzVisualPrCamera)",
        "Output.TcCopy\t= v.TcCopy*TcScaleTrans.xy + TcScaleTrans.zw",
    },
};
// IsHdrStops judges the brightest channel after Mat4 and colours the ranges above 1, 3, 7, 15, 31
// and 63 in red, green, blue, yellow, magenta and cyan. Within a range the colour rises from
// black: 5 lies between 3 and 7 and gives green of (5-3)/4 = 0.5. Values up to 1 stay as they are.
// IsInf and IsNan show a mask of the affected channels; without IsInf, infinite colours blink
// black, switching four times per unit of KvzTime.x.
inline constexpr SFxProgram kCopyPixelProgram = {
    .Version = "3_0",
    .Input = {"float2 TcCopy\t: TEXCOORD0"},
    .Output = {"float4 Color\t: COLOR0"},
    .Declarations = {
        "sampler2D MapCopy",
        "const float4\t\t\tKvzTime",
        "const float4x4\t\t\tMat4 = float4x4(1,0,0,0, 0,1,0,0, 0,0,1,0, 0,0,0,1)",
        "static const float3\tLumiVect = float3(0.27,0.67,0.06)",
        "bool\t\t\t\t\tIsHdrStops\t\t: register(b0) = false",
        "bool\t\t\t\t\tIsInf\t\t\t: register(b1) = false",
        "bool\t\t\t\t\tIsNan\t\t\t: register(b2) = false",
    },
    .Body = {
        "Output.Color = mul(tex2D(MapCopy, v.TcCopy), Mat4);",
        "if (IsHdrStops) { ",
        "  float\tLumi = max(Output.Color.r, max(Output.Color.g, Output.Color.b));",
        "  if\t  (Lumi>63) {Output.Color.rgb = float3(0,1,1)*(Lumi-63)/64;}",
        "  else if (Lumi>31) {Output.Color.rgb = float3(1,0,1)*(Lumi-31)/32;}",
        "  else if (Lumi>15) {Output.Color.rgb = float3(1,1,0)*(Lumi-15)/16;}",
        "  else if (Lumi> 7) {Output.Color.rgb = float3(0,0,1)*(Lumi- 7)/ 8;}",
        "  else if (Lumi> 3) {Output.Color.rgb = float3(0,1,0)*(Lumi- 3)/ 4;}",
        "  else if (Lumi> 1) {Output.Color.rgb = float3(1,0,0)*(Lumi- 1)/ 2;}",
        "}",
        "if (IsInf) {Output.Color = isinf(Output.Color);}",
        "else if (any(isinf(Output.Color.rgb)) && (floor(KvzTime.x*4)%2)) {",
        "  Output.Color.rgb = 0;",
        "}",
        "if (IsNan) {Output.Color = isnan(Output.Color);}",
    },
    .HasOwnSemicolons = true,
};
// clang-format on
