/*
 * Checks how CPlugFilePsh turns directives, conditions and version lines into an
 * SGpuCompiledProgram, and which lines it reports as bad. Apart from one check of a program
 * without text, the tests go through the helper Compile(), which sets a define, captures the log
 * and returns the result. They count on there being no renderer: with one, a bad line would make
 * the program fail and the helper's EXPECT_TRUE with it.
 */
#include "plug/shading/gpu/file_psh.h"

#include "core/log.h"

#include <gtest/gtest.h>

namespace {

// Compiles a text with "DOn" defined. `badLines` gets the messages about bad lines.
SGpuCompiledProgram Compile(std::string text, std::string* badLines = nullptr)
{
    const CLogCapture log;
    CPlugFilePsh program;
    program.Text = std::move(text);
    program.SetDefine("DOn", "1");
    EXPECT_TRUE(program.Compile());
    // Callers that pass no string thereby also check that nothing was logged.
    if (badLines)
        *badLines = log.Text;
    else
        EXPECT_EQ(log.Text, "");
    return program.Compiled;
}

} // namespace

TEST(PixelAssembly, LoadDirectivesMustUseConsecutiveRegisters)
{
    std::string bad;
    // The lines differ in line ends, indentation, blanks and the case of the register letter, all
    // of which the reader accepts. The instruction at the end passes without a message.
    const SGpuCompiledProgram program = Compile("// Load(c0, FogRGB)\r\n  //Load( C1 , VisualPrCamera )\n\n"
                                                "// Load(c5, Time)\n// Load(c5, Time)\nmov r0, c0",
                                                &bad);
    ASSERT_EQ(program.Loads.size(), 3u);
    EXPECT_EQ(program.Loads[1].Constant, EGpuConstant::VisualPrCamera);
    // FogRGB takes c0, VisualPrCamera c1 to c4 and the first Time c5. The second Time asks for c5
    // again where c6 is due, so it is the bad line.
    EXPECT_EQ(program.GetRegisterAfterLoads(), 6u);
    // The program has no Fid, so the file name is missing from the message and a blank stands
    // before the colon.
    EXPECT_EQ(bad, "Bad line in pixel program : // Load(c5, Time)\n");
}

TEST(PixelAssembly, KnowsEveryConstant)
{
    for (u32 i = 0; i < u32(EGpuConstant::Count); ++i) {
        const EGpuConstant constant = EGpuConstant(i);
        // A first load may start at c2. If the name weren't recognised, Loads would be empty and
        // at(0) would throw.
        const SGpuCompiledProgram program = Compile("// Load(c2, " + std::string(GetGpuConstantName(constant)) + ")");
        EXPECT_EQ(program.Loads.at(0).Constant, constant);
        EXPECT_EQ(program.GetRegisterAfterLoads(),
                  2 + (HasVariableSize(constant) ? 0 : GetGpuConstantRegisterCount(constant)));
    }
}

TEST(PixelAssembly, ReadsConversionsAndDefaultsOfParameters)
{
    // In the first text VisualToWorld takes c0 to c2, so the parameter must use c3, and its
    // missing blue value stays 0. With ".RG" two of the three values count, and the other
    // components keep 0 and 1.
    const struct {
        const char *Text, *Name;
        u32 ComponentCount;
        SGpuParam::EConversion Conversion;
        GmVec4 Value;
    } cases[] = {
        { "// Load(c0, VisualToWorld)\n// LoadFx(RgbFogTint, c3.rgb, 1, 0.5)",
          "FogTint",
          3,
          SGpuParam::Rgb,
          { 1, 0.5f, 0, 1 } },
        { "// LoadFx(Fade, c0.a, 0.25)", "Fade", 4, SGpuParam::None, { 0, 0, 0, 0.25f } },
        { "// LoadFx(RgbaSky, c0, 1, 2, 3, 4, 5)", "Sky", 4, SGpuParam::Rgb, { 1, 2, 3, 4 } },
        { "// LoadFx(InvSize, c0.RG, 7, 8, 9)", "Size", 2, SGpuParam::Inverse, { 7, 8, 0, 1 } },
        { "// LoadFx(In01Mix, c0, 7, x, 9)", "Mix", 4, SGpuParam::In01, { 7, 0, 0, 1 } },
    };
    for (const auto& [text, name, componentCount, conversion, value] : cases) {
        SCOPED_TRACE(text);
        const SGpuCompiledProgram program = Compile(text);
        const SGpuParam* param = program.FindParam(CMwId(name));
        // Ends the test on a null pointer, which the next lines would dereference.
        ASSERT_TRUE(param);
        EXPECT_EQ(param->ComponentCount, componentCount);
        EXPECT_EQ(param->Conversion, conversion);
        EXPECT_EQ(program.ParamValues.at(param->FirstValue), value);
    }
}

TEST(PixelAssembly, BadLinesAreLogged)
{
    // Each text is a single line, so #elif, #else and #endif fail for want of an open condition,
    // and "#if DOn" for want of "defined(...)".
    for (const std::string line :
         { "// LoadFx(Fade, c2.a, 0.25)", "// LoadFx(Fade, c0.gb)", "// LoadFx(Fade, c0.)", "// LoadFx(Fade, c0.rgbar)",
           "// LoadFx(", "// Load(c0, fogrgb)", "// Load(0, Time)", "// Decl(t8, Diffuse)",
           "// Decl(t0, Diffuse, Alpha)", "// Decl(t0)", "ps.x", "#ifdef", "#if DOn", "#elif defined(DOn)", "#else",
           "#endif" }) {
        std::string bad;
        EXPECT_TRUE(Compile(line, &bad).Loads.empty());
        EXPECT_EQ(bad, "Bad line in pixel program : " + line + "\n");
    }
    EXPECT_FALSE(CPlugFilePsh().Compile()) << "no text";
}

TEST(PixelAssembly, ConditionsChooseTheDirectives)
{
    // In the first text, each letter stands for a line that declares the sampler of this name. The second text names
    // the samplers that the compiled program has.
    const std::pair<const char*, const char*> cases[] = {
        { "#ifdef DOff,A,#else,B,#endif,C", "BC" },
        { "#IFDEF DOn,A,#else,B,#endif", "A" },
        { "#ifndef DOff,A,#endif", "A" },
        { "#if defined(DOff),A,#elif defined(DOn),B,#elif defined(DOn),C,#else,D,#endif", "B" },
        // The inner condition counts by itself, although the outer one fails.
        { "#ifdef DOff,A,#ifdef DOn,B,#endif,C,#endif", "B" },
    };
    for (const auto& [lines, expected] : cases) {
        std::string text, declared;
        // All letters declare t0. The reader accepts a repeated register and keeps the order, so
        // the joined names show which branches were read.
        for (const std::string& line : Split(lines, ",", false))
            text += (line[0] == '#' ? line : "// Decl(t0, " + line + ")") + "\n";
        // The range is a member of the returned temporary, which therefore lives until the loop
        // ends.
        for (const auto& declaration : Compile(text).SamplerDecls) declared += declaration.Name.GetText();
        EXPECT_EQ(declared, expected) << lines;
    }
}

TEST(PixelAssembly, ReadsItsVersionAndOpacitySampler)
{
    // The number is major * 256 + minor, so 1.0, read as 1.1, gives 257.
    EXPECT_EQ(Compile("ps.1.0").VersionIdMin, 257u);
    EXPECT_EQ(Compile("ps.1.4 // for the dependent read").VersionIdMin, 260u);
    EXPECT_EQ(Compile("ps_2_0").VersionIdMin, 512u);
    EXPECT_EQ(Compile("// Decl(T3, Leaves, Opacity)").OpacitySampler, 3u);
}
