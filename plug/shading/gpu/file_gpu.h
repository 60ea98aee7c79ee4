#pragma once

#include "plug/file/file_text.h"
#include "plug/shading/gpu/compiled_program.h"
#include "system/file_fallback.h"

class CPlugParameterReader;

struct SGpuDefine {
    CMwId Name;
    CFastString Value;
};

// The text of a vertex or pixel program. One file gives many programs: the text names the defines that it reacts to,
// and each load sets them by its parameters. Those that begin with "DKvz" are the engine's; those that begin with
// "DTwk" are the text's own variants: by quality, without a sampler, or with a number.
class CPlugFileGPU : public CPlugFileText, public CSystemFileWithFallback {
    MW_CLASS(CPlugFileGPU, CPlugFileText)

    bool ReadFromBuffer(CClassicBuffer& buffer) override;
    CMwNodRef<CMwNod> CreateFallback() const override; // a program without text
    void CollectDependencies(const CSystemFidParameters& source, CSystemFidParameters& used,
                             std::vector<SFidDependency>& files) override;

    virtual bool IsPixelProgram() const = 0;
    virtual std::string_view GetEntryPointName() const { return {}; }
    bool UsesEngineDefine(std::string_view name) const;
    bool DependsOnParam(std::string_view param) const; // on a named value of the load

    void SetDefine(std::string_view name, CFastString value);
    const CFastString* FindDefine(std::string_view name) const;
    u32 GetDefineNatural(std::string_view name, u32 fallback); // a define that is no number becomes the fallback
    void SetDefineNatural(std::string_view name, u32 value) { SetDefine(name, std::to_string(value)); }

    // Without a renderer HLSL is never compiled, and of assembly only the directives are read. A failure leaves what
    // was compiled before. Watchers hear of a success.
    virtual bool Compile();
    bool EnsureCompiled() { return m_IsCompiled || Compile(); }

    struct SQualityVariant {
        CFastString Define;
        u32 Quality; // defined below it
    };

    SGpuCompiledProgram Compiled;
    bool IsGeneratedFromFixedPipe = false; // stands in for a shader without programs, and is not saved with it
    CFastArray<SGpuDefine> Defines;        // in the order in which they were first set
    CFastArray<CFastString> EngineDefinesUsed, SkipMaps, Naturals;
    CFastArray<SQualityVariant> QualityVariants;
    s32 ExtraTexCoordStartAt = -1; // the first layer that the text leaves to the engine

protected:
    struct SEngineDefine {
        std::string_view Name;
        std::string_view Param = {}; // that a text with this name depends on
    };
    virtual std::span<const SEngineDefine> GetEngineDefines() const = 0;
    virtual bool IsEngineDefine(std::string_view name) const;
    virtual void SetEngineDefines(CPlugParameterReader& parameters) = 0;
    virtual void CollectTweakDefines();

    // What follows the prefix wherever it stands in the text, up to a separator.
    std::vector<std::string_view> FindWords(std::string_view prefix) const;
    s32 ReadParam(CPlugParameterReader& parameters, std::string_view param) const; // 0 when nothing depends on it
    void SetDefineFromIdParam(std::string_view param, s32 value);                  // 0 sets nothing
    void TakeCompiled(SGpuCompiledProgram compiled);

private:
    CFastString WithStage(std::string_view prefix, std::string_view rest) const; // a "V" or a "P" between them
    void CollectEngineDefines();
    void ParseTweakDefine(std::string_view variant);

    bool m_IsCompiled = false;
};

class CPlugFileGPUV : public CPlugFileGPU {
    MW_CLASS(CPlugFileGPUV, CPlugFileGPU)

    bool IsPixelProgram() const override { return false; }
    // A program that expands sprites takes no positions from its mesh, and has its layers from the fourth on.
    bool DeclaresUsage() const;
    u32 DeriveUsage() const; // what such a program needs of a mesh
};

class CPlugFileGPUP : public CPlugFileGPU {
    MW_CLASS(CPlugFileGPUP, CPlugFileGPU)

    bool IsPixelProgram() const override { return true; }
};
