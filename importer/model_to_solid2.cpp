/*
 * Gathers all meshes of a model tree into one flat list of geoms, each with a material index and a
 * mask of the levels of detail that show it. The walk over the nodes passes each LOD mesh to a
 * builder, which splits its meshes into parts, resolves their materials and turns them into
 * visuals. The skeleton has to be set before the first mesh, because skins look up their joints at
 * once. The light map comes last, because it needs the UVs of all visuals together. A step that
 * fails ends the conversion with null, while mere flaws become warnings.
 */
#include "importer/model_to_solid2.h"

#include "core/text/foreign_text.h"
#include "core/text/format.h"
#include "importer/import_run.h"
#include "importer/warnings.h"
#include "plug/anim/skel.h"
#include "plug/geometry/light_map_uvs.h"
#include "plug/model/conversion/flatten_model_tree.h"
#include "plug/model/conversion/instance_light_maps.h"
#include "plug/model/conversion/model_tree_copy.h"
#include "plug/model/mesh/cleaning.h"
#include "plug/model/mesh/influences.h"
#include "plug/model/mesh/library_material.h"
#include "plug/model/mesh/merging.h"
#include "plug/model/mesh/splitting_for_visuals.h"
#include "plug/model/mesh/visuals.h"
#include "plug/model/model_lod_mesh.h"
#include "plug/model/model_mesh.h"
#include "plug/shading/material.h"

#include <algorithm>

namespace {

// Returns what an artist can do if a material does not fit the mesh.
const char* GetAdvice(const CFastStringInt& fault)
{
    // The choice depends on the wording of the fault, so changing a message that contains
    // "UvLayers" also changes the advice.
    return fault.find(u"UvLayers") != fault.npos
               ? "add a second UV map, for the light, and unwrap all meshes together in it, so that nothing overlaps. "
                 "Export as FBX."
               : "give the mesh a material with a name such as \"_TDSN_Rock\", or with one that this command lists: "
                 "TavokImporter Object /MaterialList";
}

// Call AddLodMesh for each LOD mesh, then SetUpLightMap once. After either returns false, Model is
// incomplete and has to be dropped.
class CSolid2Builder {
public:
    CSolid2Builder(const SPlugModelConvertParams& params, std::span<const SLibraryMaterial> library,
                   CFastStringInt* error)
        : m_Params(params), m_Library(library), m_Error(error)
    {
    }

    bool AddLodMesh(const CPlugModelLodMesh& lodMesh, const GmIso4& location, const CFastString& node)
    {
        // With zero levels, `i + 1 < levelCount` is false at once, whereas `levelCount - 1` would
        // wrap around. Three levels give two distances, because the last level has no end.
        const u32 levelCount = u32(lodMesh.Levels.size());
        // The model has one list of distances, filled by the first LOD mesh with several levels. A
        // later one adds this message but does not fail: its meshes are still added.
        if (levelCount > 1 && !Model->LodDistances.empty())
            *m_Error += u"CPlugModelTree=>CPlugSolid2Model : Lod distance fusion not supported yet. TODO !";
        else
            for (u32 i = 0; i + 1 < levelCount; ++i) Model->LodDistances.push_back(lodMesh.Levels[i].Distance);
        // Level 0 gets mask 1, level 1 gets 2 and level 2 gets 4. A single level gets all bits, so
        // it shows at every distance. Null meshes are skipped.
        for (u32 i = 0; i < levelCount; ++i)
            for (const auto& [mesh, meshLocation] : lodMesh.Levels[i].Meshes)
                if (mesh &&
                    !AddMesh(*mesh, GmIso4(meshLocation).MultLeft(location), levelCount > 1 ? 1u << i : ~0u, node))
                    return false;
        return true;
    }

    bool SetUpLightMap()
    {
        // A geom stores just an index, and both lists count from 0, so with both filled the index
        // would be ambiguous.
        if (!Model->Materials.empty() && !Model->MaterialIds.empty()) {
            *m_Error += u"Materials of the engine and of the library do not mix in one model.";
            return false;
        }
        std::vector<SPlugVisualUvLayer> layers;
        std::vector<SPlugPreLight::SGeom> nearest;
        for (const auto& [visual, layer, lodMask, node] : m_LightMapped) {
            layers.push_back({ visual, layer });
            // Bit 0 is set for level 0 and for meshes with a single level. Coarser levels have
            // their UVs normalized too, but do not take part in the setup of PreLight.
            if (lodMask & 1) nearest.push_back({ visual, layer, {} });
        }
        // This has to measure the UVs before the next call scales them.
        NoteSpreadLightMapUvs();
        NormalizeLightMapUvs(layers);
        CFastString error;
        // Without a light-mapped visual in the nearest level, `emplace` is not reached and
        // PreLight stays empty, which counts as success.
        if (nearest.empty() || Model->PreLight.emplace().SetUp(nearest, &error)) return true;
        *m_Error += Widen(error);
        return false;
    }

    const CMwNodRef<CPlugSolid2Model> Model = new CPlugSolid2Model;

private:
    // Always returns false, so that callers can return its result directly. The caller's error
    // gets the bare reason, and the warning gets the advice as well.
    bool Fail(const CFastStringInt& why, const CFastString& advice = {})
    {
        *m_Error += why;
        Warn(ToUtf8(why) + (advice.empty() ? "" : ": ") + advice);
        NoteFault(advice); // tells the same for all files, whatever their materials are called
        return false;
    }

    bool AddMesh(CPlugModelMesh& mesh, const GmIso4& location, u32 lodMask, const CFastString& node)
    {
        if (const char* why = FindInfluenceCountFault(mesh)) return Fail(Widen(why));
        CMeshPartsForVisuals parts(mesh, m_Params, GetScaleInModel(location));
        while (const auto part = parts.Next()) {
            if (!part->GetVertexCount()) { // all polygons of the part were without area
                Warn(kNothingToShow);
                continue;
            }
            // The first material decides for the whole part. One that is just a name has no nod
            // and is looked up in the library.
            CPlugMaterial* const engineMaterial = part->Materials.empty() ? nullptr : part->Materials[0].Material.Get();
            // Skipped before UseMaterial, so that a material that shows nothing leaves no entry in
            // Model->Materials.
            if (engineMaterial && !engineMaterial->Flags.IsVisible && !engineMaterial->Flags.IsShadowCaster) continue;
            SMaterialUse use;
            CFastStringInt error;
            if (!(engineMaterial ? UseMaterial(*part, *engineMaterial, use, &error)
                                 : UseLibraryMaterial(*part, use, &error))) {
                const CFastString name = part->Materials.empty() ? "" : part->Materials[0].Name.GetText();
                // Has to exist before Fail issues its warning, so that the warning can name the
                // material.
                const CWarningPlace place("material \"" + name + "\"");
                return Fail(error, GetAdvice(error));
            }
            for (const auto& visual : BuildVisualsOfOneKind(*part, m_Params)) {
                // A skinned visual is bound to joints and keeps its coordinates. For the others
                // the location is baked into the vertices, since the geom is stored without one.
                if (visual->GetSkin()) {
                    if (!BindSkin(*visual->GetSkin())) return false;
                } else
                    visual->TransformByLocation(location);
                // Has to follow the transformation, or the box would describe the old place.
                visual->ComputeBBox();
                Model->ShadedGeoms.push_back(
                    { .MaterialIndex = use.Index, .LodMask = lodMask, .Visual = visual.Get() });
                if (use.LightMapLayer >= 0)
                    m_LightMapped.push_back({ visual.Get(), u32(use.LightMapLayer), lodMask, node });
            }
        }
        return true;
    }

    struct SMaterialUse {
        // Index into Model->Materials or Model->MaterialIds, depending on which of the two methods
        // below filled it.
        s32 Index = -1;
        s32 LightMapLayer = -1; // -1: the material has no light map
    };
    bool UseLibraryMaterial(CPlugModelMesh& part, SMaterialUse& use, CFastStringInt* error)
    {
        const SLibraryMaterial* const material = PrepareForLibraryMaterial(part, m_Library, error);
        if (!material) return false;
        // The list keeps the name from the mesh, not that of the library entry: "_TDSN_Rock" may
        // match the entry "TDSN" but is stored as it is. Two names that match one entry thus get
        // two indices.
        use.Index = FindOrAdd(Model->MaterialIds, part.Materials[0].Name);
        const auto lightMap =
            std::ranges::find(material->UvLayers, EUvLayer::Lightmap, &SLibraryMaterial::SUvLayer::Kind);
        if (lightMap != material->UvLayers.end()) use.LightMapLayer = lightMap->Flag;
        return true;
    }
    bool UseMaterial(CPlugModelMesh& part, CPlugMaterial& material, SMaterialUse& use, CFastStringInt* error)
    {
        if (!PrepareForMaterial(part, material, error)) return false;
        use.Index = FindOrAdd(Model->Materials, CMwNodRef<CPlugMaterial>(&material));
        // A material without a shader, or a shader without a light map layer, leaves the layer at
        // -1.
        if (const CPlugShader* shader = material.GetShader())
            use.LightMapLayer = GetShaderLightMapUvLayer(*shader).value_or(-1);
        return true;
    }

    template <class T> static s32 FindOrAdd(CFastBuffer<T>& list, const T& element)
    {
        const auto found = std::ranges::find(list, element);
        // Taken before push_back, which may invalidate `found`. For a missing element it equals
        // the old size, which is where the element is then added: in a list of two it gets index
        // 2.
        const s32 index = s32(found - list.begin());
        if (found == list.end()) list.push_back(element);
        return index;
    }

    // Replaces each joint's index with that of the joint of the same name in the skeleton. Without
    // a skeleton the first joint already fails, while a skin without joints passes.
    bool BindSkin(SPlugVisualSkin& skin)
    {
        for (auto& joint : skin.Joints) {
            joint.Index = Model->Skel ? Model->Skel->GetJointIndex(joint.Name) : kNoJoint;
            if (joint.Index != kNoJoint) continue;
            return Fail(FormatArgs("Influence not found in skel :%1\r\n", { FromUtf8OrLatin1(joint.Name.GetText()) }));
        }
        return true;
    }

    struct SLightMapped {
        // Not owned: the visual lives on through its entry in Model->ShadedGeoms.
        CPlugVisual3D* Visual;
        u32 UvLayer, LodMask;
        CFastString Node; // as warnings name it
    };

    // All nodes share one light map, so all UVs are shrunk until they fit in its square. Warns of nodes whose UVs
    // shrink those of another node to less than half, because they cover the square several times.
    void NoteSpreadLightMapUvs() const
    {
        std::vector<float> ends; // for each element of m_LightMapped, how far its UVs reach
        for (const SLightMapped& mapped : m_LightMapped) {
            // Starting from 0 ignores negative coordinates and gives 0 to a visual that lacks the
            // layer.
            float& end = ends.emplace_back(0.f);
            if (const auto uvs = mapped.Visual->FindVertexData<GmVec2>(TexCoordUsage(mapped.UvLayer)))
                for (const GmVec2& uv : uvs) end = std::max({ end, uv.x, uv.y });
        }
        // If even the smallest reach exceeds 1, no visual fits in the square and none is singled
        // out. Reaches of 1 and 3 lead to a warning for the second, but 1.5 and 3 lead to none.
        if (ends.empty() || std::ranges::min(ends) > 1) return;
        for (size_t i = 0; i < ends.size(); ++i) {
            if (ends[i] <= 2) continue;
            const CWarningPlace place(m_LightMapped[i].Node);
            WarnOfFlaw("Its second UV map is larger than the square, so the light of the whole item gets coarse: "
                       "unwrap all nodes together in their second UV maps.");
        }
    }

    // This reference and the span below do not own their data, so the caller's parameters and
    // library have to outlive the builder.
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
    // A linked nod of another class is ignored, and skinned meshes then fail for want of a
    // skeleton.
    if (model.LinkedNod && model.LinkedNod->IsKindOf(ClassIdOf<CPlugSkel>))
        builder.Model->Skel.SetNod(model.LinkedNod.Get());
    // A model without a tree is no error: the result is an empty model, not null.
    if (!model.ModelTree) return builder.Model;

    CMwNodRef<CPlugModelTree> tree = CloneTreeAndEmptyUsedUpModel(model, params);
    LayoutInstanceLightMapUvs(*tree);
    // A warning about damaged parts that do not fit the intact ones, so that the model shows both.
    CFastStringInt ofDamageParts;
    if (params.IsPrepareTree) tree = FlattenModelTree(*tree, params.DamagePartPrefix, &ofDamageParts);
    Warn(ofDamageParts);
    // Created after flattening, which may have replaced the tree.
    SPlugModelTreeIterator walk(*tree);
    while (CPlugModelTree* const node = walk.Next()) {
        // Comes before the loop below, because merging changes the list that the loop runs over.
        if (params.IsPrepareTree && params.IsMergeLodMeshes) MergeNodeLodMeshes(*node, params.Tolerances);
        // Meshes of the root itself come from nodes named "_LOD0" and so on, so the warning speaks of levels of detail.
        const CWarningPlace place(node == tree.Get() ? "levels of detail" : "node \"" + node->Id.GetText() + "\"");
        // The result has no hierarchy, so the locations of all parents have to go into the
        // vertices.
        const GmIso4 nodeLocation = node->GetGlobalLocation();
        for (const auto& [lodMesh, location] : node->LodMeshes)
            if (!builder.AddLodMesh(*lodMesh, GmIso4(location).MultLeft(nodeLocation), place.Place)) return {};
        // Releases the source meshes node by node, so that they need not all stay in memory beside
        // the finished visuals. It has to wait for the loop above, whose references point into
        // this list.
        if (params.IsModelUsedUp) node->LodMeshes.clear();
    }
    return builder.SetUpLightMap() ? builder.Model : nullptr;
}
