// Changes what is packed already: where merged meshes find their baked light, the SplitIndex in their vertices, and the
// shaders that read the baked light of sprites.
#include "hms/item.h"
#include "hms/packer/zone_vpacker.h"
#include "plug/geometry/light_map_uvs.h"
#include "system/fid.h"

void CHmsZoneVPacker::UpdateLightMapUVs(const CPlugSolid* solid)
{
    MarkBatchesChanged(solid, [](const SHmsVPackerBatch& batch) { return GetBakedLightSampler(batch.GetShader()); });
    ClearPickCaches();
}

void CHmsZoneVPacker::FillObjectIndexStream(const CPlugSolid* solid)
{
    MarkBatchesChanged(solid, [](const SHmsVPackerBatch& batch) { return batch.HasSplitIndexInVertices(); });
}

template <class IsAffected> void CHmsZoneVPacker::MarkBatchesChanged(const CPlugSolid* solid, IsAffected isAffected)
{
    for (const auto& [corpus, packed] : m_Corpora)
        if (!solid || corpus->Item->GetSolid() == solid)
            for (const SHmsVPackerObject& object : packed.Objects)
                if (object.Batch && isAffected(*object.Batch)) object.Batch->MarkChanged();
}

void CHmsZoneVPacker::SetProbeShOrder(bool hasOnlyMeanLight)
{
    using SParam_Id = CSystemFidParameters::SParam_Id;
    const CMwId name("ProbeSH_Order");
    std::unordered_map<const CPlugShader*, CMwNodRef<CPlugShader>> variants;
    const auto getVariant = [&](CPlugShader& shader) -> CPlugShader& {
        if (!shader.Fid || !shader.FindSampler("PreLightGenSprite")) return shader;
        const auto [known, isNew] = variants.try_emplace(&shader, &shader);
        const SParam_Id* const order = isNew ? shader.Fid->Parameters.GetParam<SParam_Id>(name.Value) : nullptr;
        if (order && order->Value != s32(hasOnlyMeanLight)) {
            CSystemFidParameters parameters(true);
            parameters.SetParam(SParam_Id(name, hasOnlyMeanLight));
            if (const auto variant = ReloadShaderWithParams(shader, parameters)) known->second = variant;
        }
        return *known->second;
    };
    const auto update = [&](CPlugTree& tree) {
        CPlugShader* const shader = tree.GetShader();
        if (CPlugShader* const variant = shader ? &getVariant(*shader) : nullptr; variant != shader)
            // A tree without a shader of its own uses that of its material. It only gets its own if the shader has to
            // change, because from then on it no longer follows the material.
            tree.Shader = variant;
    };
    for (auto& [corpus, packed] : m_Corpora) {
        for (const auto& node : packed.LodNodes)
            for (CPlugTree* tree : node->Tree->GetHierarchy()) update(*tree);
        for (SHmsVPackerObject& object : packed.Objects) {
            update(*object.Tree);
            CPlugShader& variant = getVariant(*object.Shader);
            if (&variant == object.Shader.Get()) continue;
            object.Shader = &variant;
            if (object.Batch) object.Batch->SetShader(variant);
        }
    }
}
