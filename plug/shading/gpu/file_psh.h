#pragma once

#include "plug/shading/gpu/file_gpu.h"

// A pixel program in assembly. Its comments tell the engine which samplers and values it takes:
//   // Decl(t0, Diffuse, Opacity)
//   // Load(c0, FogRGB)
//   // LoadFx(RgbTint, c1.rgb, 1, 0.5, 0)
// They obey "#ifdef" and its like.
class CPlugFilePsh : public CPlugFileGPUP {
    MW_CLASS(CPlugFilePsh, CPlugFileGPUP)

    // Bad lines are logged. Without a compiler they are no failure: a pass that refused the program would lose it.
    bool Compile() override;

private:
    std::span<const SEngineDefine> GetEngineDefines() const override;
    bool IsEngineDefine(std::string_view name) const override;
    void SetEngineDefines(CPlugParameterReader& parameters) override;
};
