/*
 * Pixel programs that extract the glowing part of a picture and add a bloom bitmap back onto it.
 * The high pass multiplies each colour by a power of its mean brightness, so with an exponent of
 * 3, a mean of 0.5 keeps only about an eighth. Two final programs share their inputs and
 * constants, and differ in where they read the bloom and how they weaken it.
 */
#pragma once

#include "scene/effects/fx_program.h"

// clang-format off
inline constexpr SFxProgram kBloomHighPass = {
    .Input = {"float2 TcCopy : TEXCOORD0"},
    .Output = {"float4 High\t: COLOR0"},
    .Declarations = {"sampler2D MapCopy", "fpart HighExponent = 3.0f"},
    .Body = {
        "fpart4 Copy = tex2D(MapCopy, v.TcCopy)",
        "fpart  Lumi = dot(Copy, fpart3(1,1,1)/3.f)",
        "fpart  Scale = pow(saturate(Lumi+0.001f), HighExponent)",
        "Output.High  = Copy*Scale",
    },
};

inline constexpr SFxProgram::FLines kBloomFinalInput = {
    "float2 TcCopy : TEXCOORD0",
    "float2 TcBloom: TEXCOORD1",
};
// Shared by both final programs, although each reads only some of these constants.
inline constexpr SFxProgram::FLines kBloomFinalDeclarations = {
    "sampler2D MapCopy",
    "sampler2D MapBloom",
    "float4\tKvzRasterRenderSize_Inv",
    "fpart3 HdrExp_HdrRemapS_HdrRemapT = fpart3(0.5f,1.0f,0.0f)",
    "float4\tRadialRadius_Offset01_Intens = float4(1, 0.5, 0.5, 1)",
};
// The glow weakens as the picture gets brighter, so that bright areas don't wash out. With the
// default constants, a mean of 0.25 gives 1 - 0.5 = 0.5, and a mean of 1 gives 0.
inline constexpr SFxProgram kBloomFinal = {
    .Input = kBloomFinalInput,
    .Output = {"float4 Color\t: COLOR0"},
    .Declarations = kBloomFinalDeclarations,
    .Body = {
        "fpart4 Copy = tex2D(MapCopy, v.TcCopy)",
        "fpart3 Bloom= tex2D(MapBloom, v.TcBloom)",
        "fpart  CopyLumi\t\t= dot(Copy, fpart3(1,1,1)/3.f)",
        "fpart  cHdrExp\t\t= HdrExp_HdrRemapS_HdrRemapT.x",
        "fpart  cHdrRemapS\t= HdrExp_HdrRemapS_HdrRemapT.y",
        "fpart  cHdrRemapT\t= HdrExp_HdrRemapS_HdrRemapT.z",
        "fpart  FakeHdr01\t= 1-pow(CopyLumi, cHdrExp)",
        "fpart  FakeHdr\t\t= saturate(FakeHdr01*cHdrRemapS + cHdrRemapT)",
        "fpart  BloomIntens\t= FakeHdr",
        "Output.Color.rgb = Copy + Bloom*BloomIntens",
        "Output.Color.a   = Copy.a",
    },
};
// Each pixel reads the bloom where its line to the centre crosses the circle, which draws the
// colours there out into rays. They start at the circle, reach full strength 0.02 further out, and
// fall with the square of the distance: at 0.5 with Intens at 0.1, the factor is 0.4. The tiny
// addition to Dist avoids a division by 0 at the centre.
inline constexpr SFxProgram kBloomFinalRadial = {
    .Input = kBloomFinalInput,
    .Output = {"float4 Color\t: COLOR0"},
    .Declarations = kBloomFinalDeclarations,
    .Body = {
        "fpart4\tCopy = tex2D(MapCopy, v.TcCopy)",
        "const float\t\tRadius\t\t= RadialRadius_Offset01_Intens.x",
        "const float2\tOffset01\t= RadialRadius_Offset01_Intens.yz",
        "const float\t\tIntens\t\t= RadialRadius_Offset01_Intens.w",
        "float2\tTcBloom = v.TcCopy",
        "TcBloom-= Offset01",
        "TcBloom.x *= KvzRasterRenderSize_Inv.x*KvzRasterRenderSize_Inv.w",
        "float\tDist = length(TcBloom)+1.0e-6",
        "TcBloom = TcBloom/Dist*Radius",
        "TcBloom.x *= KvzRasterRenderSize_Inv.y*KvzRasterRenderSize_Inv.z",
        "TcBloom+= Offset01",
        "fpart3\tBloom= tex2D(MapBloom, TcBloom)",
        "fpart\tBloomIntens = saturate((Dist-Radius)/0.02)",
        "BloomIntens *= saturate(1/Dist/Dist*Intens)",
        "Output.Color.rgb = Copy + Bloom*BloomIntens",
        "Output.Color.a   = Copy.a",
        "// Debug",
        "// Output.Color.rgb = Output.Color.rgb*0.0001 + Copy*0.5 + 0.75*(1-saturate(512*abs(Dist-Radius)))",
    },
};
// clang-format on
