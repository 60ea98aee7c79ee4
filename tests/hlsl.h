/*
 * Examines shader programs without a graphics device. GetComplaints writes a program and small
 * substitutes for its include files to a temporary folder, and runs glslangValidator there.
 * FindConstants only searches the text with a regular expression, and reserves values for each
 * constant it finds.
 */
#pragma once

#include "core/text/text.h"
#include "plug/shading/gpu/file_gpu.h"
#include "tests/temporary_folder.h"

#include <regex>

// Returns the errors that an HLSL compiler finds in the program, or an empty text.
inline std::string GetComplaints(const CPlugFileGPU& program, const std::string& options = "")
{
    const CTemporaryFolder folder;
    CFastString text = program.Text;
    Replace(text, "#include <", "#include \"", 0, kReplaceAll); // the compiler finds no files in angle brackets
    // The pattern includes the end of the file name and of the line, so that other closing
    // brackets, such as those of comparisons, stay. It fits both .txt and .Txt, but only before a
    // carriage return and a line feed.
    Replace(text, "xt>\r\n", "xt\"\r\n", 0, kReplaceAll);
    folder.Write("program.hlsl", text);
    folder.Write("Common.VHlsl.txt", "float4x4 VisualPrCamera;\n");
    folder.Write("Common.PHlsl.txt", "#define fpart half\n#define fpart2 half2\n#define fpart3 half3\n"
                                     "#define fpart4 half4\nfloat4 KvzRasterPos_SxyTwz_TexCoord;\n"
                                     "float3 GetSrgbFromLinearLQ(float3 c) { return sqrt(c); }\n");
    folder.Write("AnimateInVisual.VHlsl.Inc.Txt",
                 "struct VS_INPUT { float4 Position : POSITION0; };\n"
                 "struct VS_OUTPUT_ANIM { float4 Position; float2 Uv; };\n"
                 "VS_OUTPUT_ANIM AnimateInVisual(VS_INPUT v) { return (VS_OUTPUT_ANIM)0; }\n");
    const std::string command = "cd '" + folder.Host.native() +
                                "' && glslangValidator -D -V --hlsl-dx9-compatible -S " +
                                (program.IsPixelProgram() ? "frag" : "vert") + " -e " +
                                std::string(program.GetEntryPointName()) + " " + options + " program.hlsl >said 2>&1";
    // The prefix keeps the result from being empty if the command fails without a message. A
    // missing compiler also counts as a refusal, because the shell then returns an error.
    return std::system(command.c_str()) == 0 ? "" : "refused: " + folder.Read("said");
}

// Stands in for a renderer's compiler, but only finds out which constants a program takes.
inline bool FindConstants(const CPlugFileGPU& file, SGpuCompiledProgram* result)
{
    static const std::regex s_Constant(
        "(?:^|\n)(?:const )?(?:bool|float|fpart)\\d?(x\\d)?\\s+(\\w+)(?:\\[(\\d)\\])?\\s*(?=[=;:])");
    for (std::sregex_iterator found(file.Text.begin(), file.Text.end(), s_Constant), end; found != end; ++found) {
        const u32 count = (*found)[1].matched ? 4 : (*found)[3].matched ? u32(std::stoul((*found)[3])) : 1;
        result->Params.push_back({ .Name = CMwId((*found)[2].str()),
                                   .ComponentCount = 4,
                                   .ColumnCount = 1,
                                   .ValueCount = count,
                                   .FirstValue = u32(result->ParamValues.size()) });
        // Grows only after FirstValue took the old size. For float4x4 M and then float4 V[3], the
        // counts are 4 and 3, the first values are 0 and 4, and the size ends at 7.
        result->ParamValues.resize(result->ParamValues.size() + count);
    }
    return true;
}
