#include "plug/model/mesh/materials.h"

#include "plug/model/model_mesh.h"
#include "plug/shading/material.h"

#include <map>
#include <tuple>

void CompactMaterials(CPlugModelMesh& mesh) { CopyUsedMaterials(mesh, std::exchange(mesh.Materials, {})); }

void CompactMaterialsByLook(CPlugModelMesh& mesh)
{
    using Look = std::tuple<std::vector<CPlugShader*>, u32, bool, bool>;
    std::map<Look, CMwNodRef<CPlugMaterial>> materials; // the first material of each look
    for (auto& [name, material] : mesh.Materials) {
        if (!material) continue;
        const CPlugMaterial::SFlags& flags = material->Flags;
        const Look look{ material->GetAllShaders(), flags.SurfaceId, flags.IsVisible, flags.IsShadowCaster };
        // Materials without shaders are not merged, because they may look different on a computer that has the files of
        // their shaders.
        if (std::get<0>(look).empty()) continue;
        material = materials.try_emplace(look, material).first->second;
    }
    CompactMaterials(mesh);
}

void CopyUsedMaterials(CPlugModelMesh& mesh, std::span<const SPlugModelMeshMaterial> slots)
{
    // The new index of each slot; kNoMaterial if nothing uses the slot.
    std::vector<u32> newIndices(slots.size(), kNoMaterial);
    if (!mesh.Lines.empty() && !slots.empty()) newIndices[0] = 0; // lines have the first material
    mesh.ForEachMaterialIndex([&](u32 slot) { newIndices[slot] = 0; });

    // Slots with the same material object are joined. Slots without an object are joined by name, and those without a
    // name stay separate.
    std::map<std::pair<const CMwNod*, u32>, u32> places;
    for (u32 slot = 0; slot < slots.size(); ++slot) {
        u32& newIndex = newIndices[slot];
        if (newIndex == kNoMaterial) continue;
        const auto& [name, material] = slots[slot];
        newIndex = u32(mesh.Materials.size());
        if (material || name.IsAssigned())
            newIndex = places.try_emplace({ material.Nod(), material ? 0 : name.Value }, newIndex).first->second;
        if (newIndex == mesh.Materials.size()) mesh.Materials.push_back(slots[slot]);
    }
    bool isNew = false;
    for (u32 slot = 0; slot < slots.size(); ++slot)
        isNew |= newIndices[slot] != kNoMaterial && newIndices[slot] != slot;
    if (isNew) mesh.ForEachMaterialIndex([&](u32& slot) { slot = newIndices[slot]; });
}
