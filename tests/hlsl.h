#pragma once

#include "plug/shading/gpu/file_gpu.h"
#include "tests/temporary_folder.h"

#include <cstdlib>

// What a compiler of HLSL holds against the program; empty when it takes it.
inline std::string GetComplaints(const CPlugFileGPU& program, const std::string& options = "")
{
    const CTemporaryFolder folder;
    CFastString text = program.Text;
    Replace(text, "#include <", "#include \"", 0, kAll); // it finds no others
    Replace(text, "xt>\r\n", "xt\"\r\n", 0, kAll);
    folder.Write("program.hlsl", text);
    folder.Write("Common.VHlsl.txt", "float4x4 VisualPrCamera;\n");
    folder.Write("Common.PHlsl.txt", "#define fpart4 half4\n"
                                     "float3 GetSrgbFromLinearLQ(float3 c) { return sqrt(c); }\n");
    folder.Write("AnimateInVisual.VHlsl.Inc.Txt",
                 "struct VS_INPUT { float4 Position : POSITION0; };\n"
                 "struct VS_OUTPUT_ANIM { float4 Position; float2 Uv; };\n"
                 "VS_OUTPUT_ANIM AnimateInVisual(VS_INPUT v) { return (VS_OUTPUT_ANIM)0; }\n");
    const std::string command = "cd '" + folder.Host.native() +
                                "' && glslangValidator -D -V --hlsl-dx9-compatible -S " +
                                (program.IsPixelProgram() ? "frag" : "vert") + " -e " +
                                std::string(program.GetEntryPointName()) + " " + options + " program.hlsl >said 2>&1";
    return std::system(command.c_str()) == 0 ? "" : "refused: " + folder.Read("said");
}
