#pragma once

#include "core/buffer.h"
#include "core/id.h"
#include "curve/func.h"

// Several functions for one shader.
class CFuncShaders : public CFuncShader {
    MW_CLASS(CFuncShaders, CFuncShader)

    void AddFunc(CFuncShader* func); // ignores functions that are in the list already, and lists of functions

    CFuncStateRef NewCache(CPlugShader& shader) const override;
    void Apply(float x, CPlugShader& shader, CFuncStateRef& cache) override;
    void Update(u32 timeMs, CPlugShader& shader, CFuncStateRef& cache) override;
    void Restore(CPlugShader& shader, CFuncStateRef& cache) override;
    void OnShaderLoaded(CPlugShader& shader) override;

    CFastArray<CMwNodRef<CFuncShader>>* GetFuncs() override { return &FuncShaders; }

    CFastArray<CMwNodRef<CFuncShader>> FuncShaders;

private:
    template <class F> void ForEach(CFuncStateRef& cache, F call);
};

enum class EFuncMapFx : u32 { SelfIllumLuminance, LightMapIntensity };
template <>
inline constexpr SMwEnum EnumOf<EFuncMapFx> = { "CFuncShaderFxFactor::EMapFx",
                                                { "SelfIllumLuminance", "LightMapIntensity" } };
enum class EFuncFxFactorType : u32 { Linear, Smooth, RefreshGlow };
template <>
inline constexpr SMwEnum EnumOf<EFuncFxFactorType> = { "CFuncShaderFxFactor::EFctType",
                                                       { "Linear", "Smooth", "Refresh glow" } };

// Tells renderers how strong the effect MapFx is, such as the light that a surface gives off by itself. No code here
// uses it.
class CFuncShaderFxFactor : public CFuncShader {
    MW_CLASS(CFuncShaderFxFactor, CFuncShader)

    void Apply(float, CPlugShader&, CFuncStateRef&) override {}

    EFuncMapFx MapFx = EFuncMapFx::SelfIllumLuminance;
    EFuncFxFactorType Type = EFuncFxFactorType::Smooth;
    float Base = 0, Amplitude = 1, Offset = 0;

private:
    void ArchiveFactor(CClassicArchive& archive);
};

// Moves bones: gives their places over time to the shader's GPU programs.
class CFuncShaderTweakKeysTranss : public CFuncShader {
    MW_CLASS(CFuncShaderTweakKeysTranss, CFuncShader)

    void Apply(float x, CPlugShader& shader, CFuncStateRef& cache) override;

    CFastArray<CMwNodRef<CFuncKeysTrans>> KeysTranss; // one for each bone
};
