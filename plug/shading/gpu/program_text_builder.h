#pragma once

#include "plug/geometry/visuals/vertex_format.h"
#include "plug/shading/gpu/file_gpu.h"

// Writes the text of a small GPU program. The caller gives the members of its input and output structures, and the
// lines of each section. Build adds the frame around them.
class SGpuProgramTextBuilder {
public:
    enum ESection { kComments, kPreamble, kInput, kOutput, kDeclarations, kBody, kSectionCount };
    enum ESemanticTable { kInputTable, kOutputTable };

    void Begin(CPlugFileGPU& program, std::string_view version); // such as "2_0"
    SGpuProgramTextBuilder& AddLine(std::string_view line);
    // Adds a member to a structure. Without `name` it gets the name of its usage.
    void AddSemantic(ESemanticTable table, EPlugVertexUsage usage, std::string_view name = {});
    // Adds texture coordinates of `code` + 1 floats to a structure. `code` is 1, 2 or 3.
    void SetTexCoordSemantic(ESemanticTable table, u32 layer, u32 code, std::string_view name = {});
    void Build(); // replaces the program's text, but does not compile it

    ESection CurrentSection = kBody;
    bool AutoSemicolon = false;

private:
    struct SSemanticTable {
        u32 Format = 0;
        CFastString Names[u32(EPlugVertexUsage::Count)];
    };

    bool IsAssembly() const { return m_Program->GetEntryPointName().empty(); }
    void EmitSemanticLine(ESemanticTable table, EPlugVertexUsage usage);
    CFastString WriteVertexProgram() const;
    CFastString WritePixelProgram() const;

    CPlugFileGPU* m_Program = nullptr;
    CFastString m_VersionLine;
    CFastString m_Sections[kSectionCount];
    SSemanticTable m_Tables[2];
};
