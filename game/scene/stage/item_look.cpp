/*
 * Turns the mesh of an item into a solid and wraps it in a new mobil. GetSolid keeps a solid that
 * it has built in info.Look, so that later mobils of the item come from the same model until the
 * mesh or the file parameters that concern materials change.
 */
#include "game/scene/stage/item_look.h"

#include "game/map/object_files.h"
#include "game/map/object_info.h"
#include "hms/item.h"
#include "hms/mgr_vis_dyna.h"
#include "plug/geometry/solid.h"
#include "plug/geometry/solid2_model.h"
#include "plug/shading/material.h"
#include "scene/objects/mobil.h"

static CMwNodRef<CPlugSolid> MakeSolid(const CGameCtnObjectInfo& info, const CPlugSolid2Model& model)
{
    // in m: up to this distance, an item with two levels of detail shows the finer one. The distance in its model is
    // not used, because importers write 1 there for all models.
    constexpr float kSwitchDistance = 24;
    std::vector<CMwNodRef<CPlugMaterial>> materials(model.Materials.begin(), model.Materials.end());
    if (materials.empty()) materials = LoadNamedMaterials(info, model.MaterialIds);
    std::vector<float> distances(model.LodDistances.begin(), model.LodDistances.end());
    // One distance means two levels. With more levels, the distances of the model are kept.
    if (distances.size() == 1) distances[0] = kSwitchDistance;
    return CHmsMgrVisDyna::BuildSolidFromModel(model, materials, distances);
}

static CPlugSolid* GetSolid(const CGameCtnObjectInfo& info)
{
    CMwNod* const model = GetItemMesh(info);
    if (auto* const solid = NodAs<CPlugSolid>(model)) return solid;
    const auto* const meshes = NodAs<CPlugSolid2Model>(model);
    if (!meshes) return nullptr;
    const CSystemFidParameters& current = CSystemFidParameters::GetCurrent();
    // The parameters can replace the files of materials, so a solid that was built under others
    // could show the wrong pictures.
    const bool isKnown =
        info.Look.SolidSource.Nod() == model && info.Look.Parameters.IsEquivalentTo(current, ClassIdOf<CPlugMaterial>);
    if (!isKnown) info.Look = { model, current, MakeSolid(info, *meshes) };
    return info.Look.Solid.Get();
}

CMwNodRef<CSceneMobil> BuildObjectInfoMobil(const CGameCtnObjectInfo& info)
{
    const CMwNodRef<CPlugSolid> solid = CPlugSolid::CreateFromModel(GetSolid(info));
    if (!solid) return {};
    const CMwNodRef<CSceneMobil> mobil = new CSceneMobil;
    mobil->SetSolid(solid.Get());
    mobil->Item->SetReflected(true);
    // AddAnchoredObjectMobil clears this again for items that are not ornaments.
    mobil->Item->SetVisionStatic(true);
    return mobil;
}
