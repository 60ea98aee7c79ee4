/*
 * Keeps the moving models of a zone and their instances in two tables. AddModel prepares a copy of
 * a model once and counts its users, and AddInstance then takes the model's row and places an
 * instance with its lights in the zone. Rows and ids are plain indices that callers hold on to, so
 * entries in use do not move: freed ones are emptied and used again. The last functions are
 * independent of the tables and turn a model into a solid with a tree of its geometries and
 * lights.
 */
#include "hms/mgr_vis_dyna.h"

#include "hms/item.h"
#include "hms/packer/zone_vpacker.h"
#include "hms/view/viewport.h"
#include "hms/zone.h"
#include "plug/geometry/solid2_model.h"
#include "plug/geometry/tree_light.h"
#include "plug/shading/material.h"
#include "system/archive_nod.h"

MW_CLASS_TABLE(CHmsMgrVisDyna) = { .ClassId = 0x06016000 };

namespace {

std::unique_ptr<CHmsSolidVisCst_Dynamic> NewVisCst(EHmsVisKind kind)
{
    if (kind == EHmsVisKind::SkCar) return std::make_unique<CHmsSolidVisCst_SkCar>();
    if (kind == EHmsVisKind::BoBody) return std::make_unique<CHmsSolidVisCst_BoBody>();
    return std::make_unique<CHmsSolidVisCst_Dynamic>();
}

// Returns the first level whose threshold `value` reaches, or the last level if it reaches none. `thresholds` are in
// descending order. A `value` of 0 always gives level 0. Without thresholds, any other value gives ~0u.
u32 ChooseLod(std::span<const u32> thresholds, u32 value)
{
    if (value == 0) return 0;
    // With thresholds of 1000 and 300, a value of 1200 gives level 0, and both 500 and 100 give
    // level 1.
    for (u32 level = 0; level < thresholds.size(); ++level)
        if (value >= thresholds[level]) return level;
    return u32(thresholds.size()) - 1;
}

void RemoveLights(const SHmsDynaInstance& instance, CHmsZone& zone)
{
    for (const CMwNodRef<CHmsLight>& light : instance.VisCst->Visual.Lights) zone.RemoveCorpusLight(*light);
}

// Returns the tree to which a geometry must be added. `lodMask` has a bit for each level of detail that shows the
// geometry. If that is a single level, and one of the first three, returns the tree of this level in `mip`, and adds
// `mip` to `root`. Otherwise, or if there are no `distances`, returns `root`.
CPlugTree& GetLevelTree(CPlugTree& root, CPlugTreeVisualMip& mip, std::span<const float> distances, u32 lodMask)
{
    if (distances.empty() || !std::has_single_bit(lodMask) || lodMask > 4) return root;
    root.AddChild(&mip);
    const size_t level = size_t(std::countr_zero(lodMask));
    // Goes on from the levels that earlier geometries have made. Distances of 50 and 100 give
    // three levels, the last without limit. If there is just the distance 50 but the mask is 4,
    // levels 1 and 2 are both without limit.
    for (size_t i = mip.GetLevels().size(); i <= std::max(level, distances.size()); ++i)
        mip.AddLevel(new CPlugTree, i < distances.size() ? distances[i] : std::numeric_limits<float>::max());
    return *mip.GetLevels()[level];
}

} // namespace

CHmsMgrVisDyna::CHmsMgrVisDyna(CHmsZone& zone) : m_Zone(zone), m_Viewport(GetVisionViewport(0)) {}

CHmsMgrVisDyna::~CHmsMgrVisDyna()
{
    // Free places have no VisCst, so they must be skipped.
    for (const SHmsDynaInstance& instance : m_Instances)
        if (instance.Model) RemoveLights(instance, m_Zone);
}

// Given null, finds the first row that ReleaseUnusedModels has emptied.
u32 CHmsMgrVisDyna::FindRow(const CPlugSolid2Model* source) const
{
    for (u32 row = 0; row < m_Models.size(); ++row)
        if (m_Models[row].Source.Get() == source) return row;
    return kNoPlace;
}

u32 CHmsMgrVisDyna::AddModel(CPlugSolid2Model& model)
{
    u32 row = FindRow(&model);
    if (row == kNoPlace) {
        // The materials are replaced below, so this works on a copy and leaves the caller's model
        // as it is.
        const CMwNodRef<CPlugSolid2Model> prepared = new CPlugSolid2Model;
        prepared->CopyFrom(model);
        ReloadMaterialsForZone(*prepared);
        // Takes an emptied row if there is one. Otherwise FindRow returns kNoPlace, which has to
        // be larger than the number of rows, and min gives the row after the last.
        row = std::min(FindRow(nullptr), u32(m_Models.size()));
        if (row == m_Models.size()) m_Models.emplace_back();
        m_Models[row] = { prepared, &model, EHmsVisKind(std::max(model.Kind, CPlugSolid2Model::kObject)) };
        if (m_Viewport) m_Viewport->OnMovingModelAdded(*prepared);
    }
    ++m_Models[row].RefCount;
    return row;
}

// Loads the materials again, with the parameters of this zone and its renderer.
void CHmsMgrVisDyna::ReloadMaterialsForZone(CPlugSolid2Model& model) const
{
    using SParam_Id = CSystemFidParameters::SParam_Id;
    const CHmsVPackerLightMap* lightMap = m_Zone.GetVertexPacker() ? m_Zone.GetVertexPacker()->GetLightMap() : nullptr;
    CSystemFidParameters parameters;
    if (!lightMap || !lightMap->CanComputeOnDevice(&m_Zone))
        parameters.SetParam(SParam_Id(CMwId("Skip_LightFromMap"), 1));
    parameters.SetParam(SParam_Id(CMwId("CubeReflect"), m_Viewport && m_Viewport->WantsCubeReflectVariant2 ? 2 : 1));

    for (CMwNodRef<CPlugMaterial>& material : model.Materials) {
        if (!material || !material->Fid) continue;
        // These objects live until the end of the loop body, so the parameters of the material, of
        // the zone and from above are in place while the material loads. They are destroyed in
        // reverse order before the next material.
        const CSystemFidParameters::CPush own(material->Fid->Parameters), ofZone(m_Zone.FidParameters), top(parameters);
        material = LoadNodRefFromFid<CPlugMaterial>(material->Fid->GetMaster());
    }
}

void CHmsMgrVisDyna::ReleaseModel(const CPlugSolid2Model& model)
{
    // The row stays filled even at a count of 0, so that adding the model again before
    // ReleaseUnusedModels needs no new copy.
    if (const u32 row = FindRow(&model); row != kNoPlace && m_Models[row].RefCount > 0) --m_Models[row].RefCount;
}

void CHmsMgrVisDyna::ReleaseUnusedModels()
{
    // Rows are emptied, not erased, because the instances and callers refer to later rows by
    // number.
    for (SHmsDynaModel& model : m_Models)
        if (model.RefCount == 0) model = {};
}

u32 CHmsMgrVisDyna::AddInstance(u32 row, const GmIso4& location, u32 lodValue, CHmsItem* item)
{
    if (row >= m_Models.size() || !m_Models[row].Source) return kNoPlace;
    // A new place goes through the free list too, so that the id is taken in the same way in both
    // cases.
    if (m_FreeInstances.empty()) {
        m_FreeInstances.push_back(u32(m_Instances.size()));
        m_Instances.emplace_back();
    }
    const u32 id = m_FreeInstances.back();
    m_FreeInstances.pop_back();

    SHmsDynaInstance& instance = m_Instances[id];
    instance.Model = m_Models[row].Prepared;
    instance.ModelRow = row;
    instance.Location = location;
    instance.VisCst = NewVisCst(m_Models[row].Kind);
    instance.VisCst->Visual = SHmsDynaVisual(*instance.Model);
    instance.VisCst->Visual.LodIndex = ChooseLod(instance.Model->LodVertexCounts, lodValue);
    // Has to come before CreateLights, which gives the item to the lights.
    if (!item) instance.OwnItem = item = new CHmsItem;
    instance.Item = item;
    CreateLights(instance);
    return id;
}

u32 CHmsMgrVisDyna::AddInstanceOfModel(const CPlugSolid2Model& model, const GmIso4& location, u32 lodValue,
                                       CHmsItem* item)
{
    return AddInstance(FindRow(&model), location, lodValue, item);
}

void CHmsMgrVisDyna::CreateLights(SHmsDynaInstance& instance) const
{
    SHmsDynaVisual& visual = instance.VisCst->Visual;
    for (const SHmsDynaLightRecord& record : visual.LightRecords) {
        // A record without a light description still gets a light, because SetInstanceLocation
        // relies on light i belonging to record i.
        CHmsLight& light = *visual.Lights.emplace_back(new CHmsLight);
        GxLight* const description = record.Light ? record.Light->GetLight() : nullptr;
        light.SetMainGxLight(description);
        if (description && description->GetLightKind() == GxLight::Frustum) light.BitmapProjector = record.Projector;
        light.ItemContainer = instance.Item;
        light.Activate();
        light.PlaceInZone(&m_Zone, GmIso4().SetMult(record.Location, instance.Location));
    }
}

SHmsDynaInstance* CHmsMgrVisDyna::FindInstance(u32 id)
{
    return id < m_Instances.size() && m_Instances[id].Model ? &m_Instances[id] : nullptr;
}

void CHmsMgrVisDyna::RemoveInstance(u32* id)
{
    // The caller's id is cleared first, so removing it a second time does nothing.
    const u32 removed = std::exchange(*id, kNoPlace);
    SHmsDynaInstance* const instance = FindInstance(removed);
    if (!instance) return;
    // The lights are reached through VisCst, so they have to leave the zone before the instance is
    // emptied.
    RemoveLights(*instance, m_Zone);
    *instance = {};
    m_FreeInstances.push_back(removed);
    // The table can shrink only at its end, because the ids of other instances must not change. If
    // 1 and 2 are free and 3, the last, is removed, all three places go and just 0 remains. Their
    // ids must then leave the free list too, or AddInstance would use a place past the end.
    if (removed + 1 < m_Instances.size()) return;
    while (!m_Instances.empty() && !m_Instances.back().Model) m_Instances.pop_back();
    std::erase_if(m_FreeInstances, [this](u32 free) { return free >= m_Instances.size(); });
}

void CHmsMgrVisDyna::SetInstanceLocation(u32 id, const GmIso4& location)
{
    SHmsDynaInstance* const instance = FindInstance(id);
    if (!instance) return;
    instance->Location = location;
    const SHmsDynaVisual& visual = instance->VisCst->Visual;
    for (size_t i = 0; i < visual.Lights.size(); ++i)
        visual.Lights[i]->SetTargetLocation(GmIso4().SetMult(visual.LightRecords[i].Location, location));
}

CMwNodRef<CPlugSolid> CHmsMgrVisDyna::BuildSolidFromModel(const CPlugSolid2Model& model)
{
    return BuildSolidFromModel(model, model.Materials, model.LodDistances);
}

CMwNodRef<CPlugSolid> CHmsMgrVisDyna::BuildSolidFromModel(const CPlugSolid2Model& model,
                                                          std::span<const CMwNodRef<CPlugMaterial>> materials,
                                                          std::span<const float> lodDistances)
{
    const auto newTree = [&] {
        const CMwNodRef<CPlugTree> tree = new CPlugTree;
        tree->Flags.IsCustomBBox = model.Flags.HasCustomBox;
        if (model.Flags.HasCustomBox) tree->BBox = model.CustomBox;
        return tree;
    };
    const CMwNodRef<CPlugTree> root = newTree();
    const CMwNodRef<CPlugTreeVisualMip> mip = new CPlugTreeVisualMip;
    for (const CPlugSolid2Model::SShadedGeom& geom : model.ShadedGeoms) {
        const CMwNodRef<CPlugTree> tree = newTree();
        // If the model cannot hide geometries, the geometry's own setting is ignored.
        tree->Flags.IsVisible = tree->Flags.IsShadowCaster = geom.IsVisible || !model.Flags.CanHideGeoms;
        // A negative index becomes a huge number here and so gives no material, like one past the
        // end.
        const size_t material = size_t(geom.MaterialIndex);
        tree->SetVisual(geom.Visual.Get(), nullptr, material < materials.size() ? materials[material].Get() : nullptr);
        GetLevelTree(*root, *mip, lodDistances, geom.LodMask).AddChild(tree.Get());
    }
    // The lights hang from the root and not from a level, so they do not depend on the level of
    // detail.
    for (const CPlugSolid2Model::SLight& light : model.Lights) {
        const CMwNodRef<CPlugTreeLight> tree = new CPlugTreeLight;
        tree->Flags.IsShadowCaster = false;
        tree->SetLocation(light.Location);
        tree->SetLight(light.Light.Get());
        root->AddChild(tree.Get());
    }

    const CMwNodRef<CPlugSolid> solid = new CPlugSolid;
    solid->SetTree(root.Get());
    solid->LodDistances.assign(lodDistances.begin(), lodDistances.end());
    solid->PreLight = model.PreLight;
    solid->ImportTime = model.ImportTime;
    return solid;
}
