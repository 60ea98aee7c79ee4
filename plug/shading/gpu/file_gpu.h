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
// and each load sets them by its parameters and the quality of the device. Defines that begin with "DKvz" belong to the
// engine. Defines that begin with "DTwk" select variants of the text, such as one for a lower quality or without a
// sampler.
class CPlugFileGPU : public CPlugFileText, public CSystemFileWithFallback {
    MW_CLASS(CPlugFileGPU, CPlugFileText)

    bool ReadFromBuffer(CClassicBuffer& buffer) override;
    CMwNodRef<CMwNod> CreateFallback() const override; // returns a program without text
    void CollectDependencies(const CSystemFidParameters& source, CSystemFidParameters& used,
                             std::vector<SFidDependency>& files) override;

    virtual bool IsPixelProgram() const = 0;
    virtual std::string_view GetEntryPointName() const { return {}; }
    bool UsesEngineDefine(std::string_view name) const;
    bool DependsOnParam(std::string_view param) const; // whether an engine define in the text depends on `param`

    void SetDefine(std::string_view name, CFastString value);
    const CFastString* FindDefine(std::string_view name) const;
    // if the define is missing or no number, sets it to `fallbackToSet`
    u32 GetDefineNatural(std::string_view name, u32 fallbackToSet);
    void SetDefineNatural(std::string_view name, u32 value) { SetDefine(name, std::to_string(value)); }

    // Compiles the text. Without a renderer HLSL cannot be compiled, and only the directives of assembly are read.
    // Returns false, and keeps what was compiled before, if compiling fails. Watchers are told of a success.
    virtual bool Compile();
    bool EnsureCompiled() { return m_IsCompiled || Compile(); }

    struct SQualityVariant {
        CFastString Define;
        u32 BelowQuality; // the define is set on devices whose quality is lower than this
    };

    SGpuCompiledProgram Compiled;
    // true: a renderer has made the program for a shader that has none. The program is not saved with the shader.
    bool IsGeneratedFromFixedPipe = false;
    CFastArray<SGpuDefine> Defines; // in the order in which they were first set
    CFastArray<CFastString> EngineDefinesUsed, SkipMaps, Naturals;
    CFastArray<SQualityVariant> QualityVariants;
    // The program's text leaves the texture layers from this one on to the engine, by a define such as
    // "DKvzVGlobalSet_ExtraTexCoordStartAt5". -1: the text has no such define.
    s32 ExtraTexCoordStartAt = -1;

protected:
    struct SEngineDefine {
        std::string_view Name;
        std::string_view LoadParameter = {}; // a text that uses the define depends on this load parameter
    };
    virtual std::span<const SEngineDefine> GetEngineDefines() const = 0;
    virtual bool IsEngineDefine(std::string_view name) const;
    virtual void SetEngineDefinesFrom(CPlugParameterReader& parameters) = 0;
    virtual void CollectTweakDefines();

    // The words that follow `prefix` in the text, each up to the next separator.
    std::vector<std::string_view> FindWordsAfter(std::string_view prefix) const;
    // Returns 0 if the text does not use the parameter.
    s32 ReadUsedParamOrZero(CPlugParameterReader& parameters, std::string_view param) const;
    // Sets the define that depends on `param`, unless `value` is 0.
    void SetDefineFromIdParam(std::string_view param, s32 value);
    void TakeCompiled(SGpuCompiledProgram compiled);

private:
    // Puts "V" between `prefix` and `rest` for a vertex program, or "P" for a pixel program.
    CFastString WithStage(std::string_view prefix, std::string_view rest) const;
    void CollectEngineDefines();
    void ParseTweakDefine(std::string_view nameAfterPrefix);

    bool m_IsCompiled = false;
};

class CPlugFileGPUV : public CPlugFileGPU {
    MW_CLASS(CPlugFileGPUV, CPlugFileGPU)

    bool IsPixelProgram() const override { return false; }
    // Returns whether the program takes positions from its mesh. Returns false if it expands sprites, or is not
    // compiled. If it expands sprites, its fourth texture layer is the first one of the mesh.
    bool TakesPositions() const;
    u32 GetMeshFormatForSpriteExpand() const; // the vertex data that a program which expands sprites needs from a mesh
};

class CPlugFileGPUP : public CPlugFileGPU {
    MW_CLASS(CPlugFileGPUP, CPlugFileGPU)

    bool IsPixelProgram() const override { return true; }
};
