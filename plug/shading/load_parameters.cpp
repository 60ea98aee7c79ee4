#include "plug/shading/load_parameters.h"

std::vector<u32> GetLoadParameterClasses(u8 kind)
{
    constexpr u32 kShader = ClassIdOf<CPlugShader>, kPass = ClassIdOf<CPlugShaderPass>,
                  kSampler = ClassIdOf<CPlugBitmapSampler>, kVertexProgram = ClassIdOf<CPlugFileVHlsl>,
                  kPixelProgram = ClassIdOf<CPlugFileGPUP>;
    switch (kind) {
    case SPlugParamBitmap::kKind:
        return { kShader, kSampler };
    case SPlugGpuParamSkipSampler::kKind:
        return { kShader, kPass, kVertexProgram, kPixelProgram };
    case SPlugParamShaderFlags::kKind:
        return { kShader, kPass, kVertexProgram };
    case SPlugGpuParamSkipInProgram::kKind:
        return { kVertexProgram, kPixelProgram };
    case SPlugParamFuncShaders::kKind:
        return { kShader };
    case SPlugParamGpuFx::kKind:
        return { kShader, kPass };
    default:
        return {};
    }
}

// Only the flags that can be replaced count.
bool SPlugShaderFlagChanges::operator==(const SPlugShaderFlagChanges& other) const
{
    return Override == other.Override && Override2 == other.Override2 && VIdMask == other.VIdMask &&
           (VIdMask & (VIdValue ^ other.VIdValue)) == 0 && ((RenderFlags ^ other.RenderFlags) & 0xC3F82600) == 0 &&
           ((RenderFlags2 ^ other.RenderFlags2) & 0x000400F0) == 0;
}
