/*
 * Checks the text that SGpuProgramTextBuilder writes for a vertex program, a pixel program and an
 * assembly program, by comparing it whole with an expected text. Each test uses the builder in the
 * order it needs: Begin with a program and a version, then the semantics and lines, then Build,
 * which puts the result into program.Text. CurrentSection and AutoSemicolon act on the AddLine
 * calls that come after them, so they are set first. The HLSL tests also hand the program to
 * GetComplaints, which has to return an empty text if the parts fit together.
 */
#include "plug/shading/gpu/program_text_builder.h"

#include "plug/shading/gpu/file_hlsl.h"
#include "plug/shading/gpu/file_psh.h"
#include "tests/hlsl.h"

#include <gtest/gtest.h>

namespace {

using Builder = SGpuProgramTextBuilder;
using enum EPlugVertexUsage;

// The expected texts are written with "\n", but programs hold "\r\n". Pass only text without
// returns: "a\r\n" would become "a\r\r\n".
CFastString WithReturns(CFastString text)
{
    Replace(text, "\n", "\r\n", 0, kReplaceAll);
    return text;
}

} // namespace

// The semantics are added out of order on purpose: Uv, then BlendWeights, then Position. The
// expected structure begins with Position and ends with Uv, so the order of the calls must not
// show in the text.
TEST(GpuProgramText, BuilderWritesAVertexProgram)
{
    CPlugFileVHlsl program;
    Builder builder;
    builder.Begin(program, "2_0");
    // Layer 1 gives the semantic TEXCOORD1, and code 1 gives 1 + 1 floats, so the expected member
    // is "float2 Uv : TEXCOORD1".
    builder.SetTexCoordSemantic(Builder::kInputTable, 1, 1, "Uv");
    builder.AddSemantic(Builder::kInputTable, BlendWeights);
    builder.AddSemantic(Builder::kInputTable, Position);
    builder.AddSemantic(Builder::kOutputTable, Position);
    builder.SetTexCoordSemantic(Builder::kOutputTable, 0, 2);
    // layer 0 has three floats (code 2) so far, and gets four (code 3)
    builder.AddSemantic(Builder::kOutputTable, TexCoord0);
    // From here on "float Time" gets a semicolon, while comments, lines that begin with '#', empty
    // lines and lone braces must stay as they are.
    builder.AutoSemicolon = true;
    builder.CurrentSection = Builder::kComments;
    // The empty line must still come out as a comment, "// ", and not as a blank line.
    builder.AddLine("Scrolls").AddLine("");
    builder.CurrentSection = Builder::kPreamble;
    builder.AddLine("#define DSpeed 2");
    builder.CurrentSection = Builder::kDeclarations;
    builder.AddLine("float Time");
    builder.CurrentSection = Builder::kBody;
    // Lines of the body get one tab each, even the empty one, which becomes "\t\n". Braces do not
    // indent the lines between them any further.
    builder.AddLine("Output.Position = mul(v.Position, VisualPrCamera)").AddLine("").AddLine("#if 1").AddLine("{");
    builder.AddLine("Output.TexCoord0 = v.Uv.xyxy + Time*DSpeed").AddLine("}").AddLine("#endif");
    builder.Build();
    // With DAnimateInVisual, the parameter is called vToAnim and `v` is the animated copy. Without
    // it, `v` is the parameter itself. So the same body lines work in both branches.
    EXPECT_EQ(program.Text, WithReturns("// Scrolls\n"
                                        "// \n"
                                        "#define DSpeed 2\n"
                                        "#include <Common.VHlsl.txt>\n"
                                        "#ifdef DAnimateInVisual\n"
                                        "#include <AnimateInVisual.VHlsl.Inc.Txt>\n"
                                        "#else\n"
                                        "struct VS_INPUT {\n"
                                        "\tfloat4 Position : POSITION0;\n"
                                        "\tfloat1 BlendWeight : BLENDWEIGHT0;\n"
                                        "\tfloat2 Uv : TEXCOORD1;\n"
                                        "};\n"
                                        "#endif\n"
                                        "struct VS_OUTPUT {\n"
                                        "\tfloat4 Position : POSITION0;\n"
                                        "\tfloat4 TexCoord0 : TEXCOORD0;\n"
                                        "};\n"
                                        "float Time;\n"
                                        "#ifdef DAnimateInVisual\n"
                                        "VS_OUTPUT vsMain(const VS_INPUT vToAnim)\n"
                                        "{\n"
                                        "\tconst VS_OUTPUT_ANIM\tv = AnimateInVisual(vToAnim);\n"
                                        "#else\n"
                                        "VS_OUTPUT vsMain(const VS_INPUT v)\n"
                                        "{\n"
                                        "#endif\n"
                                        "\tVS_OUTPUT Output;\n"
                                        "\tOutput.Position = mul(v.Position, VisualPrCamera);\n"
                                        "\t\n"
                                        "\t#if 1\n"
                                        "\t{\n"
                                        "\tOutput.TexCoord0 = v.Uv.xyxy + Time*DSpeed;\n"
                                        "\t}\n"
                                        "\t#endif\n"
                                        "\treturn Output;\n"
                                        "};\n"
                                        "// vs_2_0\n"));
    EXPECT_EQ(GetComplaints(program), "");
    // The define selects the other branch of each #ifdef, which the call above does not reach.
    EXPECT_EQ(GetComplaints(program, "-DDAnimateInVisual"), "");
}

TEST(GpuProgramText, BuilderWritesAPixelProgram)
{
    CPlugFilePHlsl program;
    Builder builder;
    // Both runs share one builder and one program, so this also checks that Begin forgets the
    // semantics and lines of the run before. Otherwise PS_INPUT would still turn up in the second
    // text.
    const auto build = [&](bool hasInput) {
        builder.Begin(program, "3_0");
        // No name is given, so the member must be called TexCoord0, after its usage. The body
        // relies on that name.
        if (hasInput) builder.SetTexCoordSemantic(Builder::kInputTable, 0, 1);
        builder.AddSemantic(Builder::kOutputTable, Color0);
        builder.AutoSemicolon = true;
        builder.CurrentSection = Builder::kDeclarations;
        builder.AddLine("sampler2D Map");
        builder.CurrentSection = Builder::kBody;
        builder.AddLine("Output.Color0 = (fpart4)tex2D(Map, v.TexCoord0)").Build();
    };
    build(true);
    EXPECT_EQ(program.Text, WithReturns("#include <Common.PHlsl.txt>\n"
                                        "struct PS_INPUT {\n"
                                        "\tfloat2 TexCoord0 : TEXCOORD0;\n"
                                        "};\n"
                                        "struct PS_OUTPUT {\n"
                                        "\tfloat4 Color0 : COLOR0;\n"
                                        "};\n"
                                        "sampler2D Map;\n"
                                        "PS_OUTPUT psMain(const PS_INPUT v)\n"
                                        "{\n"
                                        "\tPS_OUTPUT Output;\n"
                                        "\tOutput.Color0 = (fpart4)tex2D(Map, v.TexCoord0);\n"
                                        "\treturn Output;\n"
                                        "};\n"
                                        "// ps_3_0\n"));
    EXPECT_EQ(GetComplaints(program), "");

    // Without any input semantic there must be no input structure, and psMain must take no
    // parameter.
    build(false);
    EXPECT_EQ(program.Text.find("PS_INPUT"), CFastString::npos);
    EXPECT_NE(program.Text.find("PS_OUTPUT psMain()\r\n"), CFastString::npos);
    // This also proves that GetComplaints does report errors, so the empty result expected above
    // means something.
    EXPECT_NE(GetComplaints(program).find("'v'"), std::string::npos) << "the body reads an input that is not there";
}

TEST(GpuProgramText, BuilderWritesAssembly)
{
    CPlugFilePsh program;
    Builder builder;
    builder.Begin(program, "1_4");
    builder.AutoSemicolon = true;
    // The sections are filled in the order body, input, declarations, but must be written as
    // declarations, input, body. The first element spells out std::pair, because the type of the
    // list is deduced from it and the plain braces after it take that type.
    for (const auto& [section, line] : { std::pair(Builder::kComments, "not written"),
                                         { Builder::kBody, "mov r0, r1" },
                                         { Builder::kInput, "texld r1, t0" },
                                         { Builder::kDeclarations, "// Decl(t0, Diffuse)" } }) {
        builder.CurrentSection = section;
        builder.AddLine(line);
    }
    builder.Build();
    // In assembly the version is the first line instead of a comment at the end. A blank line
    // separates the sections, comments are left out, and AutoSemicolon adds nothing.
    EXPECT_EQ(program.Text, WithReturns("ps_1_4\n// Decl(t0, Diffuse)\n\ntexld r1, t0\n\nmov r0, r1\n"));
}
