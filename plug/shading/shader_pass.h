#pragma once

#include "core/nod_link.h"
#include "plug/shading/blend.h"
#include "plug/shading/gpu/file_gpu.h"
#include "plug/shading/load_parameters.h"

// One pass in which a surface is drawn: the programs for its vertices and its pixels, and the values for these
// programs.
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
    // The vertex program or the pixel program of a pass. If a loaded program cannot be compiled, it is not used, but
    // its file and its values are kept for the next save.
    struct SStage {
        CMwNodRef<CSystemFid> Fid;
        CMwNodRef<CPlugFileGPU> Source;  // the program as it was set or loaded
        CMwNodRef<CPlugFileGPU> Program; // the compiled variant that is in use
        CFastBuffer<SGpuParam> Params;
        CFastBuffer<GmVec4> Constants;        // the value of each register
        CFastBuffer<GmVec4> OwnConstants;     // Constants before the weather changed them; empty if it has not
        CSystemFidParameters SkippedSamplers; // the samplers that SkipSamplers or the shader leaves out

        bool HasProgramOrFile() const { return Fid || Source; }
        bool IsSaved() const { return HasProgramOrFile() && !(Source && Source->IsGeneratedFromFixedPipe); }
    };
    enum EStage { kVertex, kPixel, kStageCount };

    ~CPlugShaderPass() override;
    void SetOwner(CPlugShader& shader, u32 index); // the shader then counts as changed when a program changes

    SPlugBlend GetBlend() const { return { Flags.BlendSrc, Flags.BlendDst }; }
    CPlugFileGPUV* GetVertexProgram() const { return static_cast<CPlugFileGPUV*>(Stages[kVertex].Program.Get()); }
    CPlugFileGPUP* GetPixelProgram() const { return static_cast<CPlugFileGPUP*>(Stages[kPixel].Program.Get()); }
    bool DependsOnParam(EStage stage, std::string_view param) const;
    // The values of the first program that has `param`, from that parameter's first register on. Empty if no program
    // has it. With `own`, these are the values before the weather changed them.
    std::span<GmVec4> FindConstantsFrom(std::string_view param, bool own = false);

    // If the program cannot be compiled, or is a vertex program where a pixel program belongs or the reverse, the old
    // one stays in use, and IsValid returns false from then on.
    void SetStageProgram(EStage stage, CPlugFileGPU* program);
    // Loads the programs without the samplers in SkipSamplers and `extraSkipNames`, and gives them their values.
    void ResolvePrograms(std::span<const CMwId> extraSkipNames);
    CMwNodRef<CPlugFileGPU> LoadProgram(CSystemFid& fid, std::span<const CMwId> extraSkipNames,
                                        CSystemFidParameters* skippedSamplers = nullptr) const;

    void OnArchiveRead() override;
    void CollectDependencies(const CSystemFidParameters& source, CSystemFidParameters& used,
                             std::vector<SFidDependency>& files) override;
    void OnWatchedNodEvent(const SEvent& event, CMwNod& program) override; // called when a program was compiled again

    SFlags Flags;
    SStage Stages[kStageCount];
    CFastArray<CMwNodRef<CPlugBitmapSampler>> VertexSamplers;
    CFastArray<CMwId> SkipSamplers; // the programs are loaded without these samplers

private:
    struct SGpuFx {
        CMwId Name;
        CFastBuffer<GmVec4> Values;
    };

    void OnBitFieldSet() { MarkOwnerChanged(); }
    void MarkOwnerChanged();
    bool IsValid() const { return !m_HasRefusedProgram; }
    void SetVertexShader(CPlugFileGPU* program) { SetVariantOf(kVertex, program); }
    void SetPixelShader(CPlugFileGPU* program) { SetVariantOf(kPixel, program); }
    void SetVariantOf(EStage stage, CPlugFileGPU* program);
    bool UseProgram(EStage stage, CPlugFileGPU* program);
    void UpdateStageConstants(EStage stage);
    void SyncVertexSamplers();
    void ApplyGpuFx(SStage& stage) const;

    void ReadBlend(CClassicArchive& archive, bool hasCullMode);
    void ReadPrograms(CClassicArchive& archive);
    void ReadConstants(CClassicArchive& archive, EStage stage);
    void ReadStages(CClassicArchive& archive);
    void CheckSkipSamplerCount(CClassicArchive& archive) const;
    void ArchiveStages(CClassicArchive& archive);
    void ArchiveStageProgram(CClassicArchive& archive, EStage stage);

    CMwNodLink<CPlugShader> m_Owner;
    std::vector<SGpuFx> m_GpuFxs;
    bool m_HasRefusedProgram = false;
};
