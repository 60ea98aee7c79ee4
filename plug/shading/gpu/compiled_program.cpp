/*
 * Finds parameters and samplers by a linear search for the name, where the first match wins. A
 * returned SGpuParam points into Params, so it holds only until that array changes.
 */
#include "plug/shading/gpu/compiled_program.h"

#include <algorithm>

const SGpuParam* SGpuCompiledProgram::FindParam(CMwId name) const
{
    const auto found = std::ranges::find(Params, name, &SGpuParam::Name);
    return found == Params.end() ? nullptr : &*found;
}

s32 SGpuCompiledProgram::IndexOfSamplerDecl(CMwId name) const
{
    const auto found = std::ranges::find(SamplerDecls, name, &SSamplerDecl::Name);
    return found == SamplerDecls.end() ? -1 : s32(found - SamplerDecls.begin());
}
