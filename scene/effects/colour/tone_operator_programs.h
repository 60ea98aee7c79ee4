/*
 * Holds the GPU program texts that measure brightness, sort it into a histogram, build running
 * sums and turn these sums into a picture. Three vertex programs work on points instead of a
 * full-screen picture: they look up a texel and pass its value on as a position or a colour, so
 * one point stands for one texel of the source. The other programs run once for each pixel and
 * read the results of earlier passes. Parameters such as TcTrans and ValueToAdd are set by name
 * from C++, so a new name must be changed on both sides.
 */
#pragma once

#include "scene/effects/fx_program.h"

// clang-format off
inline constexpr SFxProgram kGetLumiProgram = {
    .Input = {"float2 TcCopy\t: TEXCOORD0"},
    .Output = {"float4 Color\t: COLOR0"},
    .Declarations = {"sampler2D MapCopy", "float3 LumiVect = fpart3(0.27, 0.67, 0.06)"},
    .Body = {
        "fpart4 Copy = tex2D(MapCopy, v.TcCopy)",
        "fpart  CopyLumi  = dot(Copy.rgb, LumiVect)",
        "Output.Color.rgb = CopyLumi",
        "Output.Color.a   = Copy.a",
    },
};
// All points land on the same position, so blending decides what remains of them. The texture is
// read in the vertex program, which needs shader model 3. Position is null because the body writes
// HPosition itself.
inline constexpr SFxProgram kLumiRangeVertexProgram = {
    .IsPixel = false,
    .Version = "3_0",
    .Input = {"float2 TcInput\t\t: TEXCOORD0"},
    .Output = {"float4\tHPosition\t: POSITION", "float \tPointSize\t: PSIZE", "float\tLumi\t\t: COLOR0"},
    .Position = nullptr,
    .Declarations = {"sampler2D\t\t\tMapInputLumi"},
    .Body = {
        "Output.Lumi = tex2Dlod(MapInputLumi, float4(v.TcInput,0,0)).x",
        "Output.HPosition.x\t= 0.0",
        "Output.HPosition.y\t= 0.0",
        "Output.HPosition.z\t= 0.5",
        "Output.HPosition.w\t= 1.0",
        "Output.PointSize\t= 1",
    },
};
// Writes the brightness to all four channels, so that the colour channels and the alpha channel
// can be blended by different rules.
inline constexpr SFxProgram kLumiRangeProgram = {
    .Version = "3_0",
    .Input = {"float\tLumi\t: COLOR0"},
    .Output = {"float4 Color\t: COLOR0"},
    .Body = {"Output.Color = v.Lumi"},
};
// Turns the brightness of a texel into a horizontal position, so that points of similar brightness
// meet in the same bin. Without sRGB the bin is the place between the smallest (r) and largest (a)
// value of MapLumiMinMax; in log space a range of 0.25 to 4 puts brightness 1 at (0+2)/(2+2) =
// 0.5. Epsi keeps log2 away from 0. With Is_sRGB the range and UseLogSpace are ignored: the value
// is clamped to 0..1 and encoded as sRGB. The final saturate puts outliers into the first or last
// bin instead of losing them.
inline constexpr SFxProgram kHistogramVertexProgram = {
    .IsPixel = false,
    .Version = "3_0",
    .Input = {"float2 TcInput\t\t: TEXCOORD0"},
    .Output = {"float4\tHPosition\t: POSITION", "float \tPointSize\t: PSIZE"},
    .Position = nullptr,
    .Declarations = {
        "sampler2D\t\t\tMapInputLumi",
        "sampler2D\t\t\tMapLumiMinMax",
        "const float2\t\tBin01_ScaleTrans_Raster = float2(2, -1)",
        "bool\t\t\t\tUseLogSpace : register(b0) = true",
        "bool\t\t\t\tIs_sRGB\t\t: register(b1) = false",
    },
    .Body = {
        "float\t\tLumi\t\t= tex2Dlod(MapInputLumi, float4(v.TcInput,0,0)).x;",
        "float2\t\tLumiMinMax\t= tex2Dlod(MapLumiMinMax, float4(0.5,0.5,0,0)).ra;",
        "float\t\tLumiMin\t\t= LumiMinMax.x;",
        "float\t\tLumiMax\t\t= LumiMinMax.y;",
        "float\t\tBinIn01;",
        "if (Is_sRGB) {",
        "//  BinIn01 = GetSrgbFromLinearCompHQ(saturate(Lumi));",
        "  float c = saturate(Lumi);",
        "  if (c <= 0.0031308f) {",
        "    BinIn01 = 12.92f * c;",
        "  }",
        "  else {",
        "    BinIn01 = 1.055f * pow(c, 0.4166667f) - 0.055f; /* 0.4166667f = 1/2.4 */",
        "  }",
        "}",
        "else",
        "{",
        "  if (UseLogSpace) {",
        "    const float Epsi = 1e-4;",
        "    Lumi\t\t= log2(max(Epsi,Lumi));",
        "    LumiMin\t= log2(max(Epsi,LumiMin));",
        "    LumiMax\t= log2(max(Epsi,LumiMax));",
        "  }",
        "  BinIn01 = (Lumi-LumiMin)/(LumiMax-LumiMin);",
        "}",
        "Output.HPosition.x\t= saturate(BinIn01);",
        "Output.HPosition.x *= Bin01_ScaleTrans_Raster.x;",
        "Output.HPosition.x += Bin01_ScaleTrans_Raster.y;",
        "Output.HPosition.y\t= 0.0;",
        "Output.HPosition.z\t= 0.5;",
        "Output.HPosition.w\t= 1.0;",
        "Output.PointSize\t= 1;",
    },
    .HasOwnSemicolons = true,
};
// Each point adds ValueToAdd to its bin through additive blending. With 1 the bins hold plain
// counts, with 1 divided by the number of points they hold shares.
inline constexpr SFxProgram kHistogramProgram = {
    .Version = "3_0",
    .Output = {"float4 Color\t: COLOR0"},
    .Declarations = {"const float\tValueToAdd = 1"},
    .Body = {"Output.Color = ValueToAdd"},
};
// Reads the count of one bin and sends it to a position that is the same for all bins, as
// kLumiRangeVertexProgram does with brightness.
inline constexpr SFxProgram kHistogramMaxVertexProgram = {
    .IsPixel = false,
    .Version = "3_0",
    .Input = {"float2 TcInput\t\t: TEXCOORD0"},
    .Output = {"float4\tHPosition\t: POSITION", "float\tCount\t\t: COLOR0", "float \tPointSize\t: PSIZE"},
    .Position = nullptr,
    .Declarations = {"sampler2D\t\t\tMapHistogram"},
    .Body = {
        "Output.HPosition.x\t= 0.0",
        "Output.HPosition.y\t= 0.0",
        "Output.HPosition.z\t= 0.5",
        "Output.HPosition.w\t= 1.0",
        "Output.Count\t\t= tex2Dlod(MapHistogram, float4(v.TcInput,0,0)).x",
        "Output.PointSize\t= 1",
    },
};
// Passes the count through unchanged, in all four channels.
inline constexpr SFxProgram kHistogramMaxProgram = {
    .Version = "3_0",
    .Input = {"float\tCount\t\t: COLOR0"},
    .Output = {"float4 Color\t: COLOR0"},
    .Body = {"Output.Color = v.Count"},
};
// One step of a running sum: adds the value found at the offset TcTrans to the texel's own. The
// source must read 0 outside its borders, or values at the edge would be added again.
inline constexpr SFxProgram kHistogramSumProgram = {
    .Input = {"float2 TcSrc\t: TEXCOORD0"},
    .Output = {"float4 Color\t: COLOR0"},
    .Declarations = {"sampler2D MapHistogram", "float2 TcTrans = float2(0,0)"},
    .Body = {
        "float\tHisto\t\t= tex2D(MapHistogram, v.TcSrc).x",
        "float\tHistoLeft\t= tex2D(MapHistogram, v.TcSrc+TcTrans).x",
        "Output.Color = HistoLeft+Histo",
    },
};
// Replaces a pixel's brightness by the share of points that are as dark or darker: if
// MapHistogramSat holds 0.75 at its bin, the new brightness is 0.75. Multiplying the colour by
// NewLumi/Lumi keeps its hue. The bin must be found with the same range and the same UseLogSpace
// as in kHistogramVertexProgram. In log space exp2 brings back the clamped brightness, which is
// about 1e-4 or more, so black pixels don't divide by 0.
inline constexpr SFxProgram kEqualizeHistogramProgram = {
    .Version = "3_0",
    .Input = {"float2 TcSrc\t: TEXCOORD0"},
    .Output = {"float4 Color\t: COLOR0"},
    .Declarations = {
        "sampler2D MapCopy",
        "sampler2D MapLumiMinMax",
        "sampler2D MapHistogramSat",
        "float3 LumiVect = fpart3(0.27, 0.67, 0.06)",
        "bool\tUseLogSpace : register(b0) = true",
    },
    .Body = {
        "fpart4\tCopy\t\t= tex2D(MapCopy, v.TcSrc)",
        "fpart\tLumi\t\t= dot(Copy.rgb, LumiVect)",
        "fpart2\tLumiMinMax\t= tex2D(MapLumiMinMax, float2(0.5,0.5)).ra;",
        "fpart\tLumiMin\t\t= LumiMinMax.x;",
        "fpart\tLumiMax\t\t= LumiMinMax.y;",
        "if (UseLogSpace) {",
        "  const float Epsi = 1e-4;",
        "  Lumi\t\t= log2(max(Epsi,Lumi));",
        "  LumiMin\t= log2(max(Epsi,LumiMin));",
        "  LumiMax\t= log2(max(Epsi,LumiMax));",
        "}",
        "float\tNewLumi\t\t= tex2D(MapHistogramSat, (Lumi-LumiMin)/(LumiMax-LumiMin)).x",
        "if (UseLogSpace) {",
        "  Lumi\t\t= exp2(Lumi);",
        "}",
        "Output.Color = Copy*NewLumi/Lumi",
    },
};
// Scales brightness so that the average lands on the key value: with an average of 0.5 and a key
// of 0.18, a brightness of 1 becomes 0.36.
inline constexpr SFxProgram kExposedLumiProgram = {
    .Input = {"float2 TcCopy\t: TEXCOORD0"},
    .Output = {"float4 Color\t: COLOR0"},
    .Declarations = {
        "sampler2D MapCopy",
        "sampler2D MapAvgLumi_KeyValue",
        "float3 LumiVect = fpart3(0.27, 0.67, 0.06)",
    },
    .Body = {
        "fpart4\tCopy\t\t= tex2D(MapCopy, v.TcCopy)",
        "float\tCopyLumi\t= dot(Copy.rgb, LumiVect)",
        "float2\tAvgLumi_KeyValue = tex2D(MapAvgLumi_KeyValue, v.TcCopy).xy",
        "float\tAvgLumi\t\t= AvgLumi_KeyValue.x",
        "float\tKeyValue\t= AvgLumi_KeyValue.y",
        "Output.Color.rgb = KeyValue*CopyLumi/AvgLumi",
        "Output.Color.a   = Copy.a",
    },
};
// The step of kHistogramSumProgram for brightness; TcTrans can point left or up, so the same
// program serves rows and columns.
inline constexpr SFxProgram kLumiSum2Program = {
    .Input = {"float2 TcSrc\t: TEXCOORD0"},
    .Output = {"float4 Color\t: COLOR0"},
    .Declarations = {"sampler2D MapLumiScaled", "float2 TcTrans = float2(0,0)"},
    .Body = {
        "float\tLumi\t\t= tex2D(MapLumiScaled, v.TcSrc).x",
        "float\tLumiLeft\t= tex2D(MapLumiScaled, v.TcSrc+TcTrans).x",
        "Output.Color = LumiLeft+Lumi",
    },
};
// Adds four values that lie TcTrans apart. If they already are sums of 4 texels each, the result
// covers 16, so one pass does the work of two passes with kLumiSum2Program.
inline constexpr SFxProgram kLumiSum4Program = {
    .Input = {"float2 TcSrc\t: TEXCOORD0"},
    .Output = {"float4 Color\t: COLOR0"},
    .Declarations = {"sampler2D MapLumiScaled", "float2 TcTrans = float2(0,0)"},
    .Body = {
        "float2\tTcSrc\t= v.TcSrc;",
        "float\tLumi\t= tex2D(MapLumiScaled, TcSrc).x;",
        "for (int i=0; i<3; i++) {",
        "\tTcSrc += TcTrans;",
        "\tLumi += tex2D(MapLumiScaled, TcSrc).x;",
        "}",
        "Output.Color = Lumi;",
    },
    .HasOwnSemicolons = true,
};
// Gets the sum over a box from four running sums: the lower right corner, minus the part to the
// left, minus the part above, plus the part that was taken away twice. For the rows 1 2 and 3 4
// the running sums are 1 3 and 4 10, and the last texel comes back as 10-4-3+1 = 4. _InvBoxSurface
// turns the sum into a mean.
inline constexpr SFxProgram kShowLumiProgram = {
    .Version = "3_0",
    .Input = {"float2 TcSrc\t: TEXCOORD0"},
    .Output = {"float4 Color\t: COLOR0"},
    .Declarations = {
        "sampler2D MapLumiSat",
        "float4 BoxTcPos_BoxTcNeg = float4(0.1,0.1, -0.1,-0.1)",
        "float\t_InvBoxSurface = 1",
    },
    .Body = {
        "float\tSatA\t\t= tex2D(MapLumiSat, v.TcSrc + BoxTcPos_BoxTcNeg.xy).x",
        "float\tSatB\t\t= tex2D(MapLumiSat, v.TcSrc + BoxTcPos_BoxTcNeg.zy).x",
        "float\tSatC\t\t= tex2D(MapLumiSat, v.TcSrc + BoxTcPos_BoxTcNeg.xw).x",
        "float\tSatD\t\t= tex2D(MapLumiSat, v.TcSrc + BoxTcPos_BoxTcNeg.zw).x",
        "Output.Color = (SatA-SatB-SatC+SatD)*_InvBoxSurface",
    },
};
// clang-format on
