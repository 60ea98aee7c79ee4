/*
 * Registers the two shader classes for sprites and sets what distinguishes them from an ordinary
 * shader: no lighting terms, the engine's sprite program in the first pass, and a point size and
 * colour in each vertex.
 */
#include "plug/shading/shader_sprite.h"

#include "core/archive.h"
#include "plug/engine.h"
#include "plug/geometry/visuals/vertex_format.h"
#include "plug/resource.h"
#include "plug/shading/gpu/file_gpu.h"

// clang-format off
MW_CLASS_TABLE(CPlugShaderSprite) = {
    .ClassId = 0x09068000,
    .Factory = MwNew<CPlugShaderSprite>,
};

MW_CLASS_TABLE(CPlugShaderSpritePath) = {
    .ClassId = 0x09069000,
    .Factory = MwNew<CPlugShaderSpritePath>,
    .Members = { NODE(FuncKeysPath, CFuncKeysPath) },
    .Chunks = {
        {0x000, kSaved, [](Self& shader, CClassicArchive& archive) { archive.DoNodRef(&shader.FuncKeysPath); }},
    },
};
// clang-format on

CPlugShaderSprite::CPlugShaderSprite()
{
    SLighting& use = Colors.Lighting;
    use.UseAmbient = use.UseDiffuse = use.UseSpecular = use.UseEmissive = false;
}

void CPlugShaderSprite::OnCreate()
{
    // Without an engine resource, the shader is left as it is.
    if (CPlugResource* const resource = CPlugEngine::GetResource())
        SetPassVertexShader(0, dynamic_cast<CPlugFileGPUV*>(resource->VHlslDefaultSprites.GetOrLoad()));
}

u32 CPlugShaderSprite::GetVertexRequirements() const
{
    // Both are required whatever the vertex program declares, on top of what the base class finds.
    return CPlugShaderApply::GetVertexRequirements() | VertexFormatBit(EPlugVertexUsage::PointSize) |
           VertexFormatBit(EPlugVertexUsage::Color0);
}
