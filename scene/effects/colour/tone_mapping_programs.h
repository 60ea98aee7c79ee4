/*
 * Holds the HLSL programs with which tone mapping measures brightness, adapts the exposure and
 * applies an exponential curve. The logarithm programs feed the two adapting ones, which write the
 * mean brightness, key value and scale into x, y and z of an exposure texel; kExponentialAuto
 * reads that z, and the next adaptation reads all three. The parameter names in the declarations
 * must stay equal to the strings that the C++ code sets, and the samplers follow the order of the
 * bitmaps in the table of passes.
 */
#pragma once

#include "scene/effects/fx_program.h"

// clang-format off
inline constexpr SFxProgram kExponential = {
    .Input = {"float2 TcCopy : TEXCOORD0"},
    .Output = {"float4 Color\t: COLOR0"},
    .Declarations = {"sampler2D MapCopy", "float2 UserScale_Gamma = fpart2(1, 1)"},
    .Body = {
        "fpart4\tCopy = tex2D(MapCopy, v.TcCopy)",
        "fpart\tUserScale\t= UserScale_Gamma.x",
        "fpart\tGamma\t\t= UserScale_Gamma.y",
        "Copy.rgb *= UserScale",
        "Output.Color.rgb = 1 - exp(-Copy.rgb)",
        "Output.Color.rgb = pow(abs(Output.Color.rgb), Gamma)",
        "Output.Color.a   = Copy.a",
        "//\tOutput.Color.rgb = Output.Color.rgb*0.001+CopyLumi",
        "//\tOutput.Color.rgb = Output.Color.rgb*0.001+LumiNew;",
        "//\tOutput.Color.rgb = Output.Color.rgb*0.001+LumiNew/(0.001+CopyLumi);",
    },
};
// Multiplies the user's scale by the measured one before the curve 1 - exp(-x), which starts at 0
// and approaches 1 for bright input. A user scale of 2, a measured scale of 0.5 and a colour of 1
// give x = 1 and so about 0.63. TcAutoScale selects the exposure texel for the camera's window.
inline constexpr SFxProgram kExponentialAuto = {
    .Input = {"float2 TcCopy : TEXCOORD0"},
    .Output = {"float4 Color\t: COLOR0"},
    .Declarations = {
        "sampler2D MapCopy",
        "sampler2D MapAvgLumi_KeyValue",
        "float2 UserScale_Gamma = fpart2(1, 1)",
        "float2 TcAutoScale=0",
    },
    .Body = {
        "fpart4\tCopy\t\t= tex2D(MapCopy, v.TcCopy)",
        "float\tAutoScale\t= tex2D(MapAvgLumi_KeyValue, TcAutoScale).z",
        "fpart\tUserScale\t= UserScale_Gamma.x",
        "fpart\tGamma\t\t= UserScale_Gamma.y",
        "Output.Color.rgb = 1 - exp(-UserScale*AutoScale*Copy.rgb)",
        "Output.Color.rgb = pow(abs(Output.Color.rgb), Gamma)",
        "Output.Color.a   = Copy.a",
        "//\tOutput.Color.rgb = Output.Color.rgb*0.001+CopyLumi",
        "//\tOutput.Color.rgb = Output.Color.rgb*0.001+LumiNew;",
    },
};
// Places four taps around each pixel's centre for kGetLogLumi, whose input array must have the
// same size. The offset is added after scaling, so it does not shrink with the camera's window.
// With 0.25 / 256 and a full window, neighbouring taps lie half a target texel apart.
inline constexpr SFxProgram kGetLogLumiVertices = {
    .IsPixel = false,
    .Version = "1_1",
    .Input = {"float2 TexCoord0 : TEXCOORD0"},
    .Output = {"float2 TcTaps[4] : TEXCOORD0"},
    .Position = "HPosition",
    .Declarations = {
        "const float4x4\tKvzVisualPrCamera\t: register(c0)",
        "const float4\t\tTcScale_Trans=float4(1,1,0,0)",
        "const float2\t\tQuarterPixelSize=float2(0,0)",
    },
    .Body = {
        "Output.HPosition = mul(v.Position, KvzVisualPrCamera)",
        "float2 TcScale = TcScale_Trans.xy",
        "float2 TcTrans = TcScale_Trans.zw",
        "Output.TcTaps[0] = v.TexCoord0*TcScale + TcTrans + float2(+QuarterPixelSize.x, +QuarterPixelSize.y)",
        "Output.TcTaps[1] = v.TexCoord0*TcScale + TcTrans + float2(-QuarterPixelSize.x, +QuarterPixelSize.y)",
        "Output.TcTaps[2] = v.TexCoord0*TcScale + TcTrans + float2(-QuarterPixelSize.x, -QuarterPixelSize.y)",
        "Output.TcTaps[3] = v.TexCoord0*TcScale + TcTrans + float2(+QuarterPixelSize.x, -QuarterPixelSize.y)",
    },
};
// Averages logarithms, which gives a geometric mean: brightnesses of 1, 1, 1 and 16 average to 2
// rather than 4.75, so a few bright spots weigh less. The clamp comes before log2, because one
// black pixel would otherwise give minus infinity and spoil the mean through all later
// downsampling.
inline constexpr SFxProgram kGetLogLumi = {
    .Input = {"float2 TcTaps[4]\t: TEXCOORD0"},
    .Output = {"float4 Color\t\t: COLOR0"},
    .Declarations = {"sampler2D MapCopy", "float4 LumiVect_Epsilon = fpart4(0.27, 0.67, 0.06, 1e-4)"},
    .Body = {
        "fpart3 LumiVect = LumiVect_Epsilon.xyz;",
        "float  Epsilon = LumiVect_Epsilon.w;",
        "float4 Sum = 0;",
        "for (int iTap=0; iTap<4; iTap++) {",
        "  float2 TcTap\t\t= v.TcTaps[iTap];",
        "  fpart4 Copy\t\t= clamp(tex2D(MapCopy, TcTap), Epsilon, 1e5);",
        "  fpart  CopyLumi\t= dot(Copy.rgb, LumiVect);",
        "  Sum += log2(CopyLumi);",
        "}",
        "Output.Color = Sum/4.f;",
    },
    .HasOwnSemicolons = true,
};
inline constexpr SFxProgram kAdapt = {
    .Output = {"float4 Color\t: COLOR0"},
    .Declarations = {
        "sampler2D MapLog2Lumi",
        "sampler2D MapAvgLumiToKeyValue",
        "sampler2D AvgLumi_KeyValue_AutoScale_Adapted_Prev",
        "float3\tAutoScaleMinMax_BlendSrcF = float3(0.01, 10, 0.1)",
        "float2\tTcAutoScale = 0",
    },
    .Body = {
        "float  AutoScaleMin\t= AutoScaleMinMax_BlendSrcF.x",
        "float  AutoScaleMax\t= AutoScaleMinMax_BlendSrcF.y",
        "float  BlendSrcF\t= AutoScaleMinMax_BlendSrcF.z",
        "float3 Prev_AL_KV_AS= tex2D(AvgLumi_KeyValue_AutoScale_Adapted_Prev, TcAutoScale).rgb",
        "float  Log2Lumi\t\t= tex2D(MapLog2Lumi, (0.5).xx).x",
        "float  AvgLumi\t\t= exp2(Log2Lumi)",
        "float  KeyValue\t\t= tex2D(MapAvgLumiToKeyValue, (AvgLumi).xx).x",
        "KeyValue = clamp(KeyValue, AutoScaleMin*AvgLumi, AutoScaleMax*AvgLumi)",
        "float2 Adapted_AL_KV = lerp(Prev_AL_KV_AS.xy, float2(AvgLumi, KeyValue), BlendSrcF)",
        "float  AutoScale = Adapted_AL_KV.y/Adapted_AL_KV.x",
        "Output.Color.xy  = Adapted_AL_KV",
        "Output.Color.z\t = AutoScale",
        "Output.Color.a   = 1",
    },
};
// Works like kAdapt, but the picture it measures already contains the former exposure, so the mean
// is divided by the former scale; without this the exposure would chase its own effect. A stored
// alpha of 6 / 14 becomes the logarithm -2 and the brightness 0.25, and a former scale of 2 turns
// that into 0.125. That scale must not be 0.
inline constexpr SFxProgram kAdaptFromLdr = {
    .Output = {"float4 Color\t: COLOR0"},
    .Declarations = {
        "sampler2D MapCopyLdrLog2",
        "sampler2D MapAvgLumiToKeyValue",
        "sampler2D AvgLumi_KeyValue_AutoScale_Adapted_Prev",
        "float3\tAutoScaleMinMax_BlendSrcF = float3(0.01, 10, 0.1)",
        "float2\tLog2LumiScaleTrans = float2(1,0)",
        "float2\tTcAutoScale = 0",
    },
    .Body = {
        "float  AutoScaleMin\t= AutoScaleMinMax_BlendSrcF.x",
        "float  AutoScaleMax\t= AutoScaleMinMax_BlendSrcF.y",
        "float  BlendSrcF\t= AutoScaleMinMax_BlendSrcF.z",
        "float3 Prev_AL_KV_AS= tex2D(AvgLumi_KeyValue_AutoScale_Adapted_Prev, TcAutoScale).rgb",
        "float  Log2Lumi\t\t= tex2D(MapCopyLdrLog2, (0.5).xx).a*Log2LumiScaleTrans.x + Log2LumiScaleTrans.y",
        "float  AvgLumi\t\t= exp2(Log2Lumi)/Prev_AL_KV_AS.z",
        "float  KeyValue\t\t= tex2D(MapAvgLumiToKeyValue, (AvgLumi).xx).x",
        "KeyValue = clamp(KeyValue, AutoScaleMin*AvgLumi, AutoScaleMax*AvgLumi)",
        "float2 Adapted_AL_KV = lerp(Prev_AL_KV_AS.xy, float2(AvgLumi, KeyValue), BlendSrcF)",
        "float  AutoScale = Adapted_AL_KV.y/Adapted_AL_KV.x",
        "Output.Color.xy  = Adapted_AL_KV",
        "Output.Color.z\t = AutoScale",
        "Output.Color.a   = 1",
    },
};
// Estimates HDR brightness from screen colours. The factor 255 / 256 plus half a texel puts the
// values 0 and 1 on the centres of the first and last of 256 lookup texels. Screen colours end at
// 1, so nearly white pixels are boosted: a channel average of 0.95 keeps the factor 1, 0.975 gives
// 5 and 1 gives 9. The logarithm goes into alpha, where the 8-bit target cuts off whatever falls
// outside 0..1, so black counts as -8.
inline constexpr SFxProgram kLogOfLdr = {
    .Input = {"float2 TcCopy\t: TEXCOORD0"},
    .Output = {"float4 Color\t: COLOR0"},
    .Declarations = {
        "sampler2D MapLdrCopyFirst",
        "sampler2D MapSrgbToHdr",
        "float4 LumiVect_Epsilon = fpart4(0.27, 0.67, 0.06, 1e-4)",
        "float2 ExposureAvg01_ST = float2(0,0)",
        "float2\tTcAutoScale = 0",
    },
    .Body = {
        "fpart3\tLumiVect\t= LumiVect_Epsilon.xyz;",
        "float\tEpsilon\t\t= LumiVect_Epsilon.w;",
        "fpart4\tCopyLdr\t\t= tex2D(MapLdrCopyFirst, v.TcCopy)",
        "float\tBoostSrcMin = 0.95f",
        "float\tBoostScale  = 8.00f",
        "float\tHdrScale\t= 1 + max(0,dot(CopyLdr.rgb,1.f/3)-BoostSrcMin)*BoostScale/(1-BoostSrcMin)",
        "float\tLdrScaleUV\t= 255.0f/256.f",
        "float\tLdrTransUV\t=   0.5f/256.f",
        "fpart3\tCopyHdr",
        "CopyHdr.r = tex2D(MapSrgbToHdr, (CopyLdr.r*LdrScaleUV + LdrTransUV).xx).x",
        "CopyHdr.g = tex2D(MapSrgbToHdr, (CopyLdr.g*LdrScaleUV + LdrTransUV).xx).x",
        "CopyHdr.b = tex2D(MapSrgbToHdr, (CopyLdr.b*LdrScaleUV + LdrTransUV).xx).x",
        "CopyHdr  *= HdrScale",
        "float\tCopyLumi\t= dot(CopyHdr, LumiVect)",
        "float\tAlpha\t\t= log2(max(Epsilon, CopyLumi))*ExposureAvg01_ST.x + ExposureAvg01_ST.y",
        "Output.Color.rgb = CopyLdr.rgb",
        "Output.Color.a   = Alpha",
    },
};
// clang-format on
