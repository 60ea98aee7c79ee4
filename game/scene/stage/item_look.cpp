#include "game/scene/stage/item_look.h"

#include "game/map/object_info.h"
#include "hms/item.h"
#include "hms/mgr_vis_dyna.h"
#include "plug/geometry/solid.h"
#include "plug/geometry/solid2_model.h"
#include "plug/physics/map_object_models.h"
#include "plug/shading/block_shading_resource.h"
#include "plug/shading/material.h"
#include "scene/objects/mobil.h"
#include "system/engine.h"

// An importer writes names: of a file of the item's collection, or of a template with textures that lie beside the
// item.
static std::vector<CMwNodRef<CPlugMaterial>> LoadMaterials(const CGameCtnObjectInfo& info, std::span<const CMwId> names)
{
    CMwNodRef<CPlugBlockShadingResource> resource = CPlugBlockShadingResource::Get();
    if (!resource) resource = new CPlugBlockShadingResource;
    CSystemFids* const own = info.Fid ? info.Fid->Folder : nullptr;
    CSystemFids* const data = CSystemEngine::s_Instance ? CSystemEngine::s_Instance->GetDataFolder() : nullptr;
    CSystemFids* const folders[] = {
        own ? own->GetFolderByPath(u"Texture") : nullptr,
        data ? data->GetFolderByPath(Widen(GetCollectionName(info.Ident.Collection)) + u"\\Media\\Material") : nullptr,
    };
    const SLibraryMaterial library[] = { resource->GetTextureSet() };
    std::vector<CMwNodRef<CPlugMaterial>> materials;
    for (const CMwId name : names)
        materials.push_back(CreateMaterialFromLibrary(library, resource->GetImageSlots(), name, folders));
    return materials;
}

static CMwNodRef<CPlugSolid> MakeSolid(const CGameCtnObjectInfo& info, const CPlugSolid2Model& model)
{
    constexpr float kSwitchDistance = 24; // importers write 1, which is none
    std::vector<CMwNodRef<CPlugMaterial>> materials(model.Materials.begin(), model.Materials.end());
    if (materials.empty()) materials = LoadMaterials(info, model.MaterialIds);
    std::vector<float> distances(model.LodDistances.begin(), model.LodDistances.end());
    if (distances.size() == 1) distances[0] = kSwitchDistance;
    return CHmsMgrVisDyna::BuildSolidFromModel(model, materials, distances);
}

static CPlugSolid* GetSolid(const CGameCtnObjectInfo& info)
{
    CMwNod* model = info.VisModelStatic.Get();
    if (model && model->IsKindOf(ClassIdOf<CPlugMapObjectVisModel>))
        model = static_cast<CPlugMapObjectVisModel*>(model)->Solid.Get();
    if (model && model->IsKindOf(ClassIdOf<CPlugSolid>)) return static_cast<CPlugSolid*>(model);
    if (!model || !model->IsKindOf(ClassIdOf<CPlugSolid2Model>)) return nullptr;
    if (info.Look.Model.Nod() != model)
        info.Look = { model, MakeSolid(info, static_cast<const CPlugSolid2Model&>(*model)) };
    return info.Look.Solid.Get();
}

CMwNodRef<CSceneMobil> BuildObjectInfoMobil(const CGameCtnObjectInfo& info)
{
    const CMwNodRef<CPlugSolid> solid = CPlugSolid::CreateFromModel(GetSolid(info));
    if (!solid) return {};
    const CMwNodRef<CSceneMobil> mobil = new CSceneMobil;
    mobil->SetSolid(solid.Get());
    mobil->Item->SetReflected(true);
    mobil->Item->SetVisionStatic(true);
    return mobil;
}
