/*
 * Turns the skin of an FBX model into a table with the same number of influences for each vertex.
 * Each cluster adds one bone to the mesh and competes for places at the vertices it lists. The
 * weights are scaled and written to the mesh only when all clusters are in, because a later
 * cluster can still push out an earlier one.
 */
#include "importer/readers/fbx/skin.h"

#include <algorithm>

namespace {

struct SInfluence {
    u32 Bone = 0;
    float Weight = 0;
};

std::vector<const SFbxObject*> GetDeformers(const SFbxObject& owner, std::string_view kind)
{
    std::vector<const SFbxObject*> deformers;
    for (const auto& [child, property] : owner.Children)
        if (child->Class == "Deformer" && (child->Record->GetText(1) == kind || child->Record->GetText(2) == kind))
            deformers.push_back(child);
    return deformers;
}

// Returns the object that holds the mesh of a model. Before FBX version 7 this is the model itself.
const SFbxObject& GetGeometry(const SFbxObject& model)
{
    const CFbxRecord* const mesh = CFbxScene::GetMesh(model);
    for (const auto& [child, property] : model.Children)
        if (child->Record == mesh) return *child;
    return model;
}

// Adds a cluster, which tells how strongly one bone moves each vertex. For each vertex, `influences` keeps the `count`
// bones that move it most strongly.
void AddCluster(const SFbxObject& cluster, u32 count, std::span<SInfluence> influences, CPlugModelMesh& mesh)
{
    const auto link =
        std::ranges::find(cluster.Children, "Model", [](const auto& child) { return child.Object->Class; });
    // Taken before the name is added, so it is the index of that name. A cluster without a linked
    // model still gets a number, with an empty name.
    const u32 bone = u32(mesh.InfluenceIds.size());
    mesh.InfluenceIds.push_back(link == cluster.Children.end() ? CMwId() : CMwId(link->Object->Name));
    const std::vector<s32> vertices = cluster.Record->ReadList<s32>("Indexes");
    const std::vector<float> weights = cluster.Record->ReadList<float>("Weights");
    for (size_t i = 0; i < std::min(vertices.size(), weights.size()); ++i) {
        // As u32, a negative index becomes huge, so one comparison rejects it too.
        if (u32(vertices[i]) >= mesh.GetVertexCount() || !std::isfinite(weights[i])) continue;
        SInfluence influence{ bone, weights[i] };
        // Keeps the places sorted: 0.4 put into 0.5, 0.3, 0.1 takes the place of 0.3, which takes
        // that of 0.1, and 0.1 drops out. A weight of 0 or less gets no place.
        for (SInfluence& place : influences.subspan(size_t(vertices[i]) * count, count))
            if (influence.Weight > place.Weight) std::swap(influence, place);
    }
}

} // namespace

bool ReadFbxSkin(const SFbxObject& model, u32 count, CPlugModelMesh& mesh)
{
    const std::vector<const SFbxObject*> skins = GetDeformers(GetGeometry(model), "Skin");
    std::vector<SInfluence> influences(skins.empty() ? 0 : size_t(mesh.GetVertexCount()) * count);
    for (const SFbxObject* skin : skins) {
        const CFbxRecord* const type = skin->Record->Find("SkinningType");
        if (type && type->GetText(0) != "Linear" && type->GetText(0) != "Rigid") return false;
        for (const SFbxObject* cluster : GetDeformers(*skin, "Cluster")) AddCluster(*cluster, count, influences, mesh);
    }
    if (mesh.InfluenceIds.empty()) return true;

    mesh.VertexInfluenceCount = count;
    for (size_t first = 0; first < influences.size(); first += count) {
        float sum = 0;
        for (u32 i = 0; i < count; ++i) sum += influences[first + i].Weight;
        for (u32 i = 0; i < count; ++i) {
            const auto [bone, weight] = influences[first + i];
            mesh.InfluenceIndices.push_back(bone);
            // After scaling, the last weight is what the others lack to 1, so it is left out: 0.6
            // and 0.2 become 0.75, which is stored, and 0.25. With a sum below 0.00001 the weights
            // stay unscaled, which avoids a division by 0.
            if (i + 1 < count) mesh.InfluenceWeights.push_back(sum >= 0.00001f ? weight / sum : weight);
        }
    }
    return true;
}
