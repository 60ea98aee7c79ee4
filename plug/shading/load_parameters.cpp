/*
 * Decides which classes a kind of load parameter concerns, compares sets of flag changes, and
 * reads numbers from the parameters of a load while recording each read.
 */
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
    case SPlugParamSkipProgramSampler::kKind:
        return { kVertexProgram, kPixelProgram };
    case SPlugParamFuncShaders::kKind:
        return { kShader };
    case SPlugParamGpuFx::kKind:
        return { kShader, kPass };
    // Kinds without a list of their own, such as SPlugGpuParamDefineNatural, apply to all classes.
    default:
        return {};
    }
}

// Ignores those bits of RenderFlags and RenderFlags2 that replace no flag of a shader.
bool SPlugShaderFlagChanges::operator==(const SPlugShaderFlagChanges& other) const
{
    // Bits of VIdValue outside VIdMask do not count. With the mask 0x0F, the values 0x12 and 0xF2
    // are equal, as they differ only in 0xE0.
    return Override == other.Override && Override2 == other.Override2 && VIdMask == other.VIdMask &&
           (VIdMask & (VIdValue ^ other.VIdValue)) == 0 && ((RenderFlags ^ other.RenderFlags) & 0xC3F82600) == 0 &&
           ((RenderFlags2 ^ other.RenderFlags2) & 0x000400F0) == 0;
}

s32 CPlugParameterReader::ReadNumberOrZero(std::string_view name, std::vector<u32> classIds)
{
    using SParam_Id = CSystemFidParameters::SParam_Id;
    const CMwId id(name);
    const SParam_Id* found = m_Source.GetParam<SParam_Id>(id.Value);
    // A missing number is recorded as 0, so that setting it later counts as a change. One that is
    // found keeps its own classes, and `classIds` is ignored.
    m_Used.SetParam(found ? *found : SParam_Id(id, 0, std::move(classIds)));
    return found ? found->Value : 0;
}

s32 CPlugParameterReader::ReadShaderNumberOrZero(std::string_view name)
{
    return ReadNumberOrZero(name, GetLoadParameterClasses(SPlugGpuParamSkipSampler::kKind));
}
