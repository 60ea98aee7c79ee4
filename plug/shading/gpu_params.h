#pragma once

#include "plug/shading/shader.h"

#include <algorithm>

// Sets the parameter `name` in each program of the shader that has it. Returns false if none has.
inline bool SetGpuParam(const CPlugShader& shader, std::string_view name, std::span<const GmVec4> values)
{
    const std::vector<std::span<GmVec4>> found = shader.CollectPassGpuParams(CMwId(name));
    for (const std::span<GmVec4> registers : found)
        std::copy_n(values.begin(), std::min(values.size(), registers.size()), registers.begin());
    return !found.empty();
}
inline bool SetGpuParam(const CPlugShader& shader, std::string_view name, const GmVec4& value)
{
    return SetGpuParam(shader, name, { &value, 1 });
}
