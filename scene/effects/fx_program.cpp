/*
 * Turns the line lists of an SFxProgram into a pixel or vertex program file: each list goes into
 * its section of a text builder, and the builder's own Build comes last, once all lines and
 * semantics are in.
 */
#include "scene/effects/fx_program.h"

#include "plug/shading/gpu/file_hlsl.h"
#include "plug/shading/gpu/program_text_builder.h"

CMwNodRef<CPlugFileGPU> SFxProgram::Build() const
{
    using Builder = SGpuProgramTextBuilder;
    CMwNodRef<CPlugFileGPU> program;
    if (IsPixel)
        program = new CPlugFilePHlsl;
    else
        program = new CPlugFileVHlsl;

    Builder builder;
    builder.Begin(*program, Version);
    // Both builder settings are written on every call, so the semicolon setting for Functions does
    // not carry over to Body.
    const auto add = [&](Builder::ESection section, FLines lines, bool hasOwnSemicolons = false) {
        builder.CurrentSection = section;
        builder.AutoSemicolon = !hasOwnSemicolons;
        for (const char* line : lines) builder.AddLine(line);
    };
    add(Builder::kInput, Input);
    add(Builder::kOutput, Output);
    add(Builder::kDeclarations, Declarations);
    add(Builder::kDeclarations, Functions, true);
    add(Builder::kBody, Body, HasOwnSemicolons);
    if (!IsPixel && Position) {
        builder.AddSemantic(Builder::kInputTable, EPlugVertexUsage::Position);
        builder.AddSemantic(Builder::kOutputTable, EPlugVertexUsage::Position, Position);
    }
    builder.Build();
    return program;
}
