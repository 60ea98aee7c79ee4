#include "importer/model_to_solid2.h"

#include "plug/anim/skel.h"
#include "plug/geometry/light_map_uvs.h"
#include "plug/model/conversion/flatten_model_tree.h"
#include "plug/model/conversion/instance_light_maps.h"
#include "plug/model/conversion/model_tree_copy.h"
#include "plug/model/mesh/cleaning.h"
#include "plug/model/mesh/library_material.h"
#include "plug/model/mesh/merging.h"
#include "plug/model/mesh/splitting_for_visuals.h"
#include "plug/model/mesh/visuals.h"
#include "plug/model/model_lod_mesh.h"
#include "plug/model/model_mesh.h"

#include <algorithm>

namespace {

class CSolid2Builder {
public:
    CSolid2Builder(const SPlugModelConvertParams& params, std::span<const SLibraryMaterial> library,
                   CFastStringInt* error)
        : m_Params(params), m_Library(library), m_Error(error)
    {
    }

    bool AddLodMesh(const CPlugModelLodMesh& lodMesh, const GmIso4& location)
    {
        const u32 levelCount = u32(lodMesh.Levels.size());
        if (levelCount > 1 && !Model->LodDistances.empty())
            *m_Error += u"CPlugModelTree=>CPlugSolid2Model : Lod distance fusion not supported yet. TODO !";
        else
            for (u32 i = 0; i + 1 < levelCount; ++i) Model->LodDistances.push_back(lodMesh.Levels[i].Distance);
        for (u32 i = 0; i < levelCount; ++i)
            for (const auto& [mesh, meshLocation] : lodMesh.Levels[i].Meshes)
                if (mesh && !AddMesh(*mesh, GmIso4(meshLocation).MultLeft(location), levelCount > 1 ? 1u << i : ~0u))
                    return false;
        return true;
    }

    bool SetUpLightMap()
    {
        std::vector<SPlugVisualLayer> layers;
        std::vector<SPlugPreLight::SGeom> nearest;
        for (const auto& [visual, layer, lodMask] : m_LightMapped) {
            layers.push_back({ visual, layer });
            if (lodMask & 1) nearest.push_back({ visual, layer, {} });
        }
        NormalizeLightMapUvs(layers);
        CFastString error;
        if (nearest.empty() || Model->PreLight.emplace().SetUp(nearest, &error)) return true;
        *m_Error += Widen(error);
        return false;
    }

    const CMwNodRef<CPlugSolid2Model> Model = new CPlugSolid2Model;

private:
    bool AddMesh(const CPlugModelMesh& mesh, const GmIso4& location, u32 lodMask)
    {
        CMeshPartsForVisuals parts(mesh, m_Params.Tolerances, GetEnlargement(location));
        while (const auto part = parts.Next()) {
            if (!part->GetVertexCount()) continue; // all of its polygons were without area
            const SLibraryMaterial* const material = PrepareForLibraryMaterial(*part, m_Library, m_Error);
            if (!material) return false;
            const s32 materialIndex = AddMaterial(part->Materials[0].Name);
            const auto lightMap =
                std::ranges::find(material->UvLayers, EUvLayer::Lightmap, &SLibraryMaterial::SUvLayer::Kind);
            for (const auto& visual : BuildVisualsFromMesh(*part, m_Params)) {
                if (visual->GetSkin()) {
                    if (!BindSkin(*visual->GetSkin())) return false;
                } else {
                    visual->TransformByLocation(location);
                    visual->ComputeBBox();
                }
                Model->ShadedGeoms.push_back(
                    { .MaterialIndex = materialIndex, .LodMask = lodMask, .Visual = visual.Get() });
                if (lightMap != material->UvLayers.end())
                    m_LightMapped.push_back({ visual.Get(), lightMap->Flag, lodMask });
            }
        }
        return true;
    }

    s32 AddMaterial(CMwId name)
    {
        const auto found = std::ranges::find(Model->MaterialIds, name);
        const s32 index = s32(found - Model->MaterialIds.begin());
        if (found == Model->MaterialIds.end()) Model->MaterialIds.push_back(name);
        return index;
    }

    bool BindSkin(SPlugVisualSkin& skin)
    {
        for (auto& joint : skin.Joints) {
            joint.Index = Model->Skel ? Model->Skel->GetJointIndex(joint.Name) : kNoJoint;
            if (joint.Index != kNoJoint) continue;
            *m_Error += Widen("Influence not found in skel :" + joint.Name.GetText() + "\r\n");
            return false;
        }
        return true;
    }

    struct SLightMapped {
        CPlugVisual3D* Visual;
        u32 UvLayer, LodMask;
    };

    const SPlugModelConvertParams& m_Params;
    const std::span<const SLibraryMaterial> m_Library;
    CFastStringInt* const m_Error;
    std::vector<SLightMapped> m_LightMapped;
};

} // namespace

CMwNodRef<CPlugSolid2Model> ConvertModelTreeToSolid2Model(const CPlugModel& model,
                                                          const SPlugModelConvertParams& params,
                                                          std::span<const SLibraryMaterial> library,
                                                          CFastStringInt* error)
{
    CSolid2Builder builder(params, library, error);
    if (model.LinkedNod && model.LinkedNod->IsKindOf(ClassIdOf<CPlugSkel>))
        builder.Model->Skel.SetNod(model.LinkedNod.Get());
    if (!model.ModelTree) return builder.Model;

    CMwNodRef<CPlugModelTree> tree = CloneModelTreeWithInstances(*model.ModelTree);
    LayoutInstanceLightMapUvs(*tree);
    CFastStringInt ofDamageParts; // an item does without those that do not fit
    if (params.IsPrepareTree) tree = FlattenModelTree(*tree, params.DamagePartPrefix, &ofDamageParts);
    SPlugModelTreeIterator walk(*tree);
    while (CPlugModelTree* const node = walk.Next()) {
        if (params.IsPrepareTree && params.IsMergeLodMeshes) MergeNodeLodMeshes(*node, params.Tolerances);
        const GmIso4 nodeLocation = node->GetGlobalLocation();
        for (const auto& [lodMesh, location] : node->LodMeshes)
            if (!builder.AddLodMesh(*lodMesh, GmIso4(location).MultLeft(nodeLocation))) return {};
    }
    return builder.SetUpLightMap() ? builder.Model : nullptr;
}
