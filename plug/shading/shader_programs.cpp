// The functions of CPlugShader that depend on the programs of its passes.
#include "plug/geometry/visuals/vertex_format.h"
#include "plug/shading/bitmap_apply.h"
#include "plug/shading/shader.h"
#include "plug/shading/shader_pass.h"

#include <algorithm>

namespace {

struct SProgramNeeds {
    u32 Format = VertexFormatBit(EPlugVertexUsage::Position);
    // False if a program expands sprites, has a RemovedUsage, or has texture layers that the engine provides.
    // FitSamplerLayersToPrograms then leaves the samplers as they are.
    bool AreLayersOfMesh = true;

    u32 GetLayerCount() const
    {
        u32 count = kMaxTexCoordLayers;
        while (count > 0 && GetTexCoordCode(Format, count - 1) == 0) --count;
        return count;
    }
};

SProgramNeeds GetProgramNeeds(const CPlugShader& shader)
{
    SProgramNeeds needs;
    for (const auto& pass : shader.Passes) {
        const CPlugFileGPUV* program = pass->GetVertexProgram();
        if (!program) continue;
        const u32 declared = program->Compiled.DeclaredUsage, removed = program->Compiled.RemovedUsage;
        if (!program->TakesPositions()) {
            needs = { shader.RenderFlags2.GeomExpand ? declared
                                                     : needs.Format | program->GetMeshFormatForSpriteExpand(),
                      false };
        } else if (removed) {
            needs = { (needs.Format | declared) & ~removed, false };
        } else {
            // If a program declares texture layer 7, the engine provides this layer, and also 6, 5 and so on, down to
            // the first one that the program does not declare. The mesh need not have these layers.
            needs.Format |= declared;
            for (u32 layer = kMaxTexCoordLayers; layer-- > 0 && GetTexCoordCode(declared, layer);)
                needs = { WithTexCoordCode(needs.Format, layer, 0), false };
        }
    }
    return needs;
}

u32 GetSampledLayerCount(const CPlugShader& shader)
{
    s32 highest = -1;
    for (const auto& sampler : shader.BitmapApply) highest = std::max(highest, sampler->TexCoordIndex);
    return u32(highest) + 1;
}

} // namespace

CPlugFileGPUV* CPlugShader::GetVertexProgram() const
{
    return Passes.empty() ? nullptr : Passes[0]->GetVertexProgram();
}
CPlugFileGPUP* CPlugShader::GetPixelProgram() const { return Passes.empty() ? nullptr : Passes[0]->GetPixelProgram(); }

void CPlugShader::SetPassVertexShader(u32 passIndex, CPlugFileGPUV* program)
{
    SetPassProgram(passIndex, false, program);
    FitSamplerLayersToPrograms();
}

void CPlugShader::SetPassPixelShader(u32 passIndex, CPlugFileGPUP* program)
{
    SetPassProgram(passIndex, true, program);
}

void CPlugShader::SetPassProgram(u32 passIndex, bool isPixelProgram, CPlugFileGPU* program)
{
    if (program && passIndex == Passes.size() && passIndex < 2) Passes.push_back(new CPlugShaderPass);
    if (passIndex >= Passes.size()) return;
    CPlugShaderPass& pass = *Passes[passIndex];
    pass.SetStageProgram(isPixelProgram ? pass.kPixel : pass.kVertex, program);
    if (std::ranges::none_of(pass.Stages, &CPlugShaderPass::SStage::HasProgramOrFile))
        Passes.erase(Passes.begin() + passIndex);
    for (u32 i = 0; i < Passes.size(); ++i) Passes[i]->SetOwner(*this, i);
    MarkChanged();
}

u32 CPlugShader::GetTexCoordCount() const
{
    return GetVertexProgram() ? GetProgramNeeds(*this).GetLayerCount() : GetSampledLayerCount(*this);
}

u32 CPlugShader::GetVertexRequirements() const
{
    u32 format = GetProgramNeeds(*this).Format;
    if (GetVertexProgram()) return format;
    // A sampler in a file may name a texture layer that no mesh can have.
    const u32 layerCount = std::min(GetTexCoordCount(), kMaxTexCoordLayers);
    for (u32 i = 0; i < layerCount; ++i) format = WithTexCoordCode(format, i, 1);
    if (std::ranges::any_of(BitmapApply, [](const auto& sampler) { return sampler->NeedsNormals(); }))
        format |= VertexFormatBit(EPlugVertexUsage::Normal);
    return format;
}

// If a sampler uses the highest texture layer of all samplers, or a layer beyond the programs' last one, it gets the
// programs' last layer.
void CPlugShader::FitSamplerLayersToPrograms()
{
    const SProgramNeeds needs = GetProgramNeeds(*this);
    if (!GetVertexProgram() || !needs.AreLayersOfMesh || LayerFlags.IgnoreLayerTexCoordIndex) return;
    const s32 last = s32(needs.GetLayerCount()) - 1, lastSampled = s32(GetSampledLayerCount(*this) - 1);
    for (const auto& sampler : BitmapApply)
        if (s32& layer = sampler->TexCoordIndex; layer >= 0 && (layer > last || layer == lastSampled)) layer = last;
}

bool CPlugShader::CanUseVisualBBox() const
{
    const u32 skinned = VertexFormatBit(EPlugVertexUsage::Position) | VertexFormatBit(EPlugVertexUsage::BlendIndices);
    return (GetVertexRequirements() & skinned) != skinned;
}

bool CPlugShader::UsesSpriteExpand() const { return GetVertexProgram() && !GetVertexProgram()->TakesPositions(); }

bool CPlugShader::HasGpuParam(std::string_view loadParam) const
{
    if (Passes.size() != 1 || (loadParam == "LightFromMap" && !VIdFlags.VIdLightGenP)) return false;
    const bool ofVertices = Passes[0]->DependsOnParam(CPlugShaderPass::kVertex, loadParam);
    const bool ofPixels = Passes[0]->DependsOnParam(CPlugShaderPass::kPixel, loadParam);
    if (loadParam == "PlaneDToAlpha" || loadParam == "VSelfIllum" || loadParam == "VSplitIndex") return ofVertices;
    return ofPixels && (ofVertices || loadParam == "DblSideBlackBack");
}

std::vector<std::span<GmVec4>> CPlugShader::CollectPassGpuParams(CMwId name) const
{
    std::vector<std::span<GmVec4>> values;
    for (const auto& pass : Passes)
        for (CPlugShaderPass::SStage& stage : pass->Stages)
            if (const SGpuParam* param = stage.Program ? stage.Program->Compiled.FindParam(name) : nullptr)
                values.push_back(std::span(stage.Constants).subspan(param->FirstValue, param->ValueCount));
    return values;
}

CPlugBitmapApply* CPlugShader::GetOpacityBitmapApply() const
{
    if (BitmapApply.empty()) return nullptr;
    const u32 index = GetPixelProgram() ? GetPixelProgram()->Compiled.OpacitySampler : 0;
    return BitmapApply[index < BitmapApply.size() ? index : 0].Get();
}
