/*
 * Holds the shader programs that join the pictures of two eyes, either on alternate lines or as an
 * even mix. For interlacing, the vertex program passes on one texture coordinate per eye, and the
 * pixel program uses the one that belongs to its line.
 */
#pragma once

#include "scene/effects/fx_program.h"

// clang-format off
inline constexpr SFxProgram kInterlaceVertexProgram = {
    .IsPixel = false,
    .Version = "3_0",
    .Input = {"float2 TexCoord0 : TEXCOORD0"},
    .Output = {"float2 TcLeft : TEXCOORD0", "float2 TcRight : TEXCOORD1"},
    .Declarations = {
        "const float4x4\tKvzVisualPrCamera",
        "const float4\t\tKvzSampler_W_H_0x5_1",
        "const float4\t\tKvzSamplerGetTexelHalfSize",
    },
    .Body = {
        "Output.Position = mul(v.Position, KvzVisualPrCamera)",
        "float2\tTc = float2(v.TexCoord0.x, 0.5*v.TexCoord0.y)",
        "Output.TcLeft \t= Tc",
        "Output.TcRight\t= Tc",
        "Output.TcLeft.x  += KvzSamplerGetTexelHalfSize.x",
        "Output.TcLeft.y  += KvzSamplerGetTexelHalfSize.y",
        "Output.TcRight.x += KvzSamplerGetTexelHalfSize.x",
    },
};
inline constexpr SFxProgram kInterlacePixelProgram = {
    .Version = "3_0",
    .Input = {"float2 TcLeft\t: TEXCOORD0", "float2 TcRight\t: TEXCOORD1", "float2 Pos\t\t: VPOS"},
    .Output = {"float4 Color\t: COLOR0"},
    .Declarations = {"sampler2D MapLeft", "sampler2D MapRight"},
    .Body = {
        "bool\tIsEven = frac(0.25+v.Pos.y*0.5)<0.5",
        "if (IsEven) {",
        "\tOutput.Color = tex2D(MapLeft, v.TcLeft)",
        "}",
        "else {",
        "\tOutput.Color = tex2D(MapRight, v.TcRight)",
        "}",
        "/////// Debug",
        "// Output.Color = Output.Color*0.001 + IsEven",
    },
};
// Both maps count half, so points that the eyes see in different places show up twice.
inline constexpr SFxProgram kDbgBlendPixelProgram = {
    .Input = {"float2 TcLeft\t: TEXCOORD0", "float2 TcRight : TEXCOORD1"},
    .Output = {"float4 Color\t: COLOR0"},
    .Declarations = {"sampler2D MapLeft", "sampler2D MapRight"},
    .Body = {
        "fpart4 Left = tex2D(MapLeft, v.TcLeft)",
        "fpart4 Right= tex2D(MapRight,v.TcRight)",
        "Output.Color = lerp(Left, Right, 0.5)",
    },
};
// clang-format on
