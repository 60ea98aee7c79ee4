/*
 * Puts together the text of a shader program from sections that callers fill in any order. Begin()
 * clears the builder and must come first, as it sets the program that Build() writes to. AddLine()
 * appends to the section that CurrentSection names, while the semantic functions only note vertex
 * elements in an input and an output table. Build() turns these tables into declaration lines,
 * joins the sections in the order the kind of program needs and stores the result in the program's
 * Text.
 */
#include "plug/shading/gpu/program_text_builder.h"

#include "core/text/format.h"

namespace {

// Indexed by EPlugVertexUsage, so the rows must follow the order of that enumeration. The
// static_assert below checks their number but can't notice two rows that are swapped.
constexpr struct {
    const char *Name, *Semantic;
    u32 FloatCount; // 0: as many as the vertex format has
} kSemantics[] = {
    { "Position", "POSITION0", 4 },
    { "Position1", "POSITION1", 4 },
    { "PositionT", "POSITIONT0", 4 },
    { "BlendWeight", "BLENDWEIGHT0", 1 },
    { "BlendIndices", "BLENDINDICES0", 4 },
    { "Normal", "NORMAL0", 3 },
    { "Normal1", "NORMAL1", 3 },
    { "PointSize", "PSIZE0", 1 },
    { "Color0", "COLOR0", 4 },
    { "Color1", "COLOR1", 4 },
    { "TexCoord0", "TEXCOORD0", 0 },
    { "TexCoord1", "TEXCOORD1", 0 },
    { "TexCoord2", "TEXCOORD2", 0 },
    { "TexCoord3", "TEXCOORD3", 0 },
    { "TexCoord4", "TEXCOORD4", 0 },
    { "TexCoord5", "TEXCOORD5", 0 },
    { "TexCoord6", "TEXCOORD6", 0 },
    { "TexCoord7", "TEXCOORD7", 0 },
    { "TangentU", "TANGENT0", 3 },
    { "TangentU1", "TANGENT1", 3 },
    { "TangentV", "BINORMAL0", 3 },
    { "TangentV1", "BINORMAL1", 3 },
    { "Color2", "COLOR2", 4 },
};
static_assert(std::size(kSemantics) == u32(EPlugVertexUsage::Count));

// Ends every line with "\r\n", the last one too, so that the pieces can be joined without
// separators.
CFastString Lines(std::initializer_list<std::string_view> lines)
{
    CFastString text;
    for (std::string_view line : lines) text.append(line).append("\r\n");
    return text;
}

CFastString Structure(const CFastString& name, const CFastString& members)
{
    return Lines({ "struct " + name + " {" }) + members + Lines({ "};" });
}

// Closes the function whose opening brace the caller has written, and supplies the Output variable
// that the statements fill.
CFastString Body(const CFastString& outputType, const CFastString& statements)
{
    return Lines({ "\t" + outputType + " Output;" }) + statements + Lines({ "\treturn Output;", "};" });
}

} // namespace

void SGpuProgramTextBuilder::Begin(CPlugFileGPU& program, std::string_view version)
{
    const bool autoSemicolon = AutoSemicolon;
    *this = {};
    // The reset above would lose this setting, so it is carried over from the program before.
    AutoSemicolon = autoSemicolon;
    m_Program = &program;
    // In assembly the line is part of the code and Build() puts it first. Otherwise it is a
    // comment and goes to the end.
    m_VersionLine = Lines({ CFastString(IsAssembly()               ? "ps_"
                                        : program.IsPixelProgram() ? "// ps_"
                                                                   : "// vs_")
                                .append(version) });
}

SGpuProgramTextBuilder& SGpuProgramTextBuilder::AddLine(std::string_view line)
{
    // Relies on the order of the sections: those before kInput get neither a tab nor a semicolon.
    const bool isHlslCode = CurrentSection >= kInput && !IsAssembly();
    // A body line that ends in a brace is taken for the start or end of a block. "if (x) {" stays
    // as it is, while "y = 1" becomes "y = 1;".
    const bool isBrace = CurrentSection == kBody && (line.ends_with('{') || line.ends_with('}'));
    CFastString& text = m_Sections[CurrentSection];
    if (CurrentSection == kComments) text += "// ";
    if (isHlslCode && CurrentSection != kDeclarations) text += '\t';
    text += line;
    if (isHlslCode && AutoSemicolon && !line.empty() && !line.starts_with('#') && !isBrace) text += ';';
    text += "\r\n";
    return *this;
}

void SGpuProgramTextBuilder::AddSemantic(ESemanticTable table, EPlugVertexUsage usage, std::string_view name)
{
    m_Tables[table].Format |= VertexFormatBit(usage);
    m_Tables[table].Names[u32(usage)] = name;
}

void SGpuProgramTextBuilder::SetTexCoordSemantic(ESemanticTable table, u32 layer, u32 code, std::string_view name)
{
    // A texture coordinate has a code for its size in the format, so the single bit that
    // AddSemantic() sets wouldn't say enough.
    m_Tables[table].Format = WithTexCoordCode(m_Tables[table].Format, layer, code);
    m_Tables[table].Names[u32(TexCoordUsage(layer))] = name;
}

void SGpuProgramTextBuilder::EmitSemanticLine(ESemanticTable table, EPlugVertexUsage usage)
{
    const u32 size = VertexElementSize(m_Tables[table].Format, usage);
    // A size of 0 means that the table doesn't contain this element.
    if (size == 0) return;
    const auto& [defaultName, semantic, floatCount] = kSemantics[u32(usage)];
    const CFastString& name = m_Tables[table].Names[u32(usage)];
    // AddLine() works from these two members, so they are set first. They keep their new values
    // afterwards, and Begin() carries AutoSemicolon on to the next program.
    AutoSemicolon = true;
    CurrentSection = table == kInputTable ? kInput : kOutput;
    // Where the table gives no count, the size in bytes decides: 8 bytes for TexCoord0 give
    // "float2 TexCoord0 : TEXCOORD0".
    AddLine(Format("float%u %s : %s", floatCount ? floatCount : size / u32(sizeof(float)),
                   name.empty() ? defaultName : name.c_str(), semantic));
}

void SGpuProgramTextBuilder::Build()
{
    for (ESemanticTable table : { kInputTable, kOutputTable }) {
        for (u32 usage = 0; usage < u32(EPlugVertexUsage::Count); ++usage)
            EmitSemanticLine(table, EPlugVertexUsage(usage));
        // The lines are now in the sections, so a table left filled would declare its elements
        // twice if Build() ran again.
        m_Tables[table] = {};
    }
    if (IsAssembly())
        m_Program->Text =
            m_VersionLine + m_Sections[kDeclarations] + "\r\n" + m_Sections[kInput] + "\r\n" + m_Sections[kBody];
    else
        m_Program->Text = m_Sections[kComments] + m_Sections[kPreamble] +
                          (m_Program->IsPixelProgram() ? WritePixelProgram() : WriteVertexProgram()) + m_VersionLine;
}

// Writes the text of a vertex program. If DAnimateInVisual is defined, the program animates the vertices before its
// body uses them.
CFastString SGpuProgramTextBuilder::WriteVertexProgram() const
{
    // With DAnimateInVisual the "#else" skips VS_INPUT, so the included file has to declare it.
    // Both heads of vsMain name the vertex `v`, which lets the same body serve either way. Each
    // also holds its own opening brace, of which the preprocessor keeps one.
    return Lines({ "#include <Common.VHlsl.txt>", "#ifdef DAnimateInVisual", "#include <AnimateInVisual.VHlsl.Inc.Txt>",
                   "#else" }) +
           Structure("VS_INPUT", m_Sections[kInput]) + Lines({ "#endif" }) +
           Structure("VS_OUTPUT", m_Sections[kOutput]) + m_Sections[kDeclarations] +
           Lines({ "#ifdef DAnimateInVisual", "VS_OUTPUT vsMain(const VS_INPUT vToAnim)", "{",
                   "\tconst VS_OUTPUT_ANIM\tv = AnimateInVisual(vToAnim);", "#else",
                   "VS_OUTPUT vsMain(const VS_INPUT v)", "{", "#endif" }) +
           Body("VS_OUTPUT", m_Sections[kBody]);
}

CFastString SGpuProgramTextBuilder::WritePixelProgram() const
{
    // Without input lines the structure and the parameter `v` are both left out. Build() has
    // emitted the input table by now, so elements noted there count as well.
    const bool hasInput = !m_Sections[kInput].empty();
    return Lines({ "#include <Common.PHlsl.txt>" }) + (hasInput ? Structure("PS_INPUT", m_Sections[kInput]) : "") +
           Structure("PS_OUTPUT", m_Sections[kOutput]) + m_Sections[kDeclarations] +
           Lines({ hasInput ? "PS_OUTPUT psMain(const PS_INPUT v)" : "PS_OUTPUT psMain()", "{" }) +
           Body("PS_OUTPUT", m_Sections[kBody]);
}
