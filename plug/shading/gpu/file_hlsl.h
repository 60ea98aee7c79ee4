#pragma once

#include "plug/shading/gpu/file_gpu.h"

// A vertex program in HLSL. Its text may contain names that the engine defines as code, such as the code for shadows or
// baked light.
class CPlugFileVHlsl : public CPlugFileGPUV {
    MW_CLASS(CPlugFileVHlsl, CPlugFileGPUV)

    // Whether baked light is scaled by the vertices' second colour. The code that chooses the vertex lighting sets this
    // value.
    static inline bool s_ModulatesPreLight = true;

    std::string_view GetEntryPointName() const override { return "vsMain"; }

    // the vertex inputs whose texture layer can be chosen when the program is loaded
    CFastArray<CFastString> InputUsages;

private:
    std::span<const SEngineDefine> GetEngineDefines() const override;
    void CollectTweakDefines() override;
    void SetEngineDefinesFrom(CPlugParameterReader& parameters) override;
    void SetTransTreeMipDefine(CPlugParameterReader& parameters);
    void SetShadowDefines(u32 shadow);
    void SetProjectorDefines(u32 projector);
    void SetVertexPreLightDefines();
    void SetInputLayerDefine(u32 choice);
};

// A pixel program in HLSL. Its text may contain names that the engine defines as code for projectors and water.
class CPlugFilePHlsl : public CPlugFileGPUP {
    MW_CLASS(CPlugFilePHlsl, CPlugFileGPUP)

    std::string_view GetEntryPointName() const override { return "psMain"; }

private:
    std::span<const SEngineDefine> GetEngineDefines() const override;
    void SetEngineDefinesFrom(CPlugParameterReader& parameters) override;
    void SetProjectorDefines(u32 projector);
};

// Joins the lines to the body of a macro.
CFastString GpuMacroLines(std::initializer_list<std::string_view> lines);
// The value of the define that tells a program how it gets its shadows. With `count3` the program can take up to three
// maps.
CFastString ShadowCountDefineText(u32 shadow, bool count3);
