#pragma once

#include "plug/shading/gpu/file_gpu.h"

// A pixel program in assembly. Its comments tell the engine which samplers and values it takes:
//   // Decl(t0, Diffuse, Opacity)
//   // Load(c0, FogRGB)
//   // LoadFx(RgbTint, c1.rgb, 1, 0.5, 0)
// These comments obey "#ifdef" and the like.
class CPlugFilePsh : public CPlugFileGPUP {
    MW_CLASS(CPlugFilePsh, CPlugFileGPUP)

    // Logs directives with errors. Returns false for a program without text. Returns true for any other program if
    // there is no renderer, because a pass of a shader would otherwise refuse the program.
    bool Compile() override;

private:
    std::span<const SEngineDefine> GetEngineDefines() const override;
    bool IsEngineDefine(std::string_view name) const override;
    void SetEngineDefinesFrom(CPlugParameterReader& parameters) override;
};
