#pragma once

#include "core/buffer.h"
#include "core/gm/gm.h"
#include "core/id.h"
#include "plug/plug.h"
#include "plug/shading/blend.h"

// One drawing of a surface: the programs for its vertices and its pixels, and the values they are given.
class CPlugShaderPass : public CPlug {
    MW_CLASS(CPlugShaderPass, CPlug)

    enum ECullMode : u32 { Default, InverseCulling, DblSidedLighting };

    struct SFlags {
        EGxBlendFactor BlendSrc : 4 = EGxBlendFactor::One;
        EGxBlendFactor BlendDst : 4 = EGxBlendFactor::Zero;
        ECullMode CullMode : 2 = Default;
        u32 iPass : 8 = 0; // the place among the shader's passes
        u32 Unstored : 14 = 0;
    };
    struct SParam {
        CMwId Name;
        u32 ComponentCount = 0, ColumnCount = 0;
        u32 RegisterCount = 0, FirstRegister = 0;
    };
    // A program is known by its file; one that is part of the shader is stored with it.
    struct SStage {
        CMwNodRef<CSystemFid> Fid;
        CMwNodRef<CPlugFileGPU> Program;
        CFastBuffer<SParam> Params;
        CFastBuffer<GmVec4> Constants; // by register

        bool HasProgram() const { return Fid || Program; }
    };
    enum { kVertex, kPixel, kStageCount };

    SPlugBlend GetBlend() const { return { Flags.BlendSrc, Flags.BlendDst }; }
    // What a program is given from the first register of that parameter on; empty when none has it.
    std::span<GmVec4> FindConstants(std::string_view param);

    SFlags Flags;
    SStage Stages[kStageCount];
    CFastArray<CMwNodRef<CPlugBitmapSampler>> VertexSamplers;
    CFastArray<CMwId> SkipSamplers; // the programs are loaded without these

private:
    // Nothing here compiles programs, so a pass that has any is not ready for use.
    bool IsValid() const { return !Stages[kVertex].HasProgram() && !Stages[kPixel].HasProgram(); }
    void ReadBlend(CClassicArchive& archive, bool hasCullMode);
    void ReadPrograms(CClassicArchive& archive);
    void ReadStages(CClassicArchive& archive);
    void ArchiveStages(CClassicArchive& archive);
};
