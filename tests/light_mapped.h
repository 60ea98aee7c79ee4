#pragma once

#include "plug/shading/shader_apply.h"

// Returns a shader for surfaces with baked light. The only sampler of the shader is called `samplerName`.
inline CMwNodRef<CPlugShaderApply> MakeLightMappedShader(s32 layer = 0, const char* samplerName = "PreLightGen")
{
    CMwNodRef<CPlugShaderApply> shader(new CPlugShaderApply);
    shader->AddBitmapApply(new CPlugBitmap, CPlugBitmapApply::Modulate, layer)->Name = CMwId(samplerName);
    shader->VIdFlags.VIdLightGenP = true;
    return shader;
}
