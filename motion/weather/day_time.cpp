/*
 * Switches the trees of a mobil between their looks for night and day when the manager of weathers
 * calls SetLook(). CollectTrees() walks the solid and keeps links to the trees to switch, the
 * lamps and the stars. SetLook() uses only these lists, so they have to be collected again when
 * the scene is rebound. The stars are just handed out: the manager shows and hides them.
 */
#include "motion/weather/day_time.h"

#include "core/archive_fields.h"
#include "gx/light.h"
#include "hms/item.h"
#include "motion/weather/weather.h"
#include "plug/geometry/tree_light.h"
#include "plug/shading/material.h"
#include "system/archive_nod.h"

// clang-format off
MW_CLASS_TABLE(CMotionDayTime) = {
    .ClassId = 0x08055000,
    .Factory = MwNew<CMotionDayTime>,
    .Chunks = {
        {0x000, kSaved, [](Self& motion, CClassicArchive& archive) {
            DoUnusedNods(archive, 1);
            // The order in the file is that of ELook: night, then day.
            for (CMwNodRef<CSystemFid>& fid : motion.MaterialFids) archive.DoFid(&fid);
        }},
    },
};
// clang-format on

void CMotionDayTime::OnAddedToScene(SMotionScene& scene)
{
    CollectTrees(); // must come first, because the next line makes the manager call SetLook()
    CMotionManaged::OnAddedToScene(scene);
}

void CMotionDayTime::OnRemovedFromScene()
{
    ForgetTrees();
    CMotionManaged::OnRemovedFromScene();
}

CPlugTree* CMotionDayTime::GetStars() const { return m_Stars.Get(); }

void CMotionDayTime::ForgetTrees()
{
    m_Switched.clear();
    m_LampsWithNightFlares.clear();
    m_Stars = nullptr;
}

void CMotionDayTime::CollectTrees()
{
    // RebindScene() also comes here, so the lists are emptied first; otherwise trees would be
    // listed twice.
    ForgetTrees();
    CPlugTree* const root = m_Object ? m_Object->GetTree() : nullptr;
    if (!root) return;
    const CMwId stars("Stars");
    for (CPlugTree* tree : root->GetHierarchy()) {
        if (auto* const lamp = NodAs<CPlugTreeLight>(tree)) {
            m_LampsWithNightFlares.emplace_back(lamp);
            // SetLook() skips lamps without a light, so each lamp gets that of its PlugLight here.
            if (!lamp->Light) lamp->SetLight(lamp->PlugLight.Get());
        }
        if (tree->Name == stars) m_Stars = tree;
        if (tree->Material && HasTwoLooks(*tree->Material)) m_Switched.emplace_back(tree);
    }
    if (CHmsItem* item = m_Object->GetItem(); m_Stars) item->SetVIdFlags(item->VIdFlags | kVIdBackground);
}

bool CMotionDayTime::HasTwoLooks(const CPlugMaterial& material) const
{
    // Either file will do, because the tree may be wearing either material when it is collected.
    if (UsesFiles()) return IsLoadedFrom(material, MaterialFids[kNight]) || IsLoadedFrom(material, MaterialFids[kDay]);
    const s32 index = material.GetEntryIndexForDevice();
    if (index < 0) return false;
    const CPlugMaterial::SEntry& entry = material.GetShaderEntries()[size_t(index)];
    // An entry whose night shader is missing or the same as by day has nothing to switch.
    return entry.Night.Fid && entry.Night.Fid != entry.Day.Fid;
}

void CMotionDayTime::SetLook(ELook look)
{
    for (const CMwNodLink<CPlugTree>& tree : m_Switched)
        if (tree) SetMaterialLook(*tree, look);
    for (const CMwNodLink<CPlugTreeLight>& lamp : m_LampsWithNightFlares)
        if (lamp && lamp->Light) lamp->Light->Flags.DoSpecular = lamp->Light->Flags.HasLensFlare = look == kNight;
}

void CMotionDayTime::SetMaterialLook(CPlugTree& tree, ELook look) const
{
    CMwNodRef<CPlugMaterial> material = tree.Material;
    if (UsesFiles()) {
        material = MaterialFids[look] ? LoadNodRefFromFid<CPlugMaterial>(*MaterialFids[look]) : nullptr;
        // A tree without a material for this look is hidden but keeps its old one. It also stays
        // in m_Switched, so that the next look can show it again.
        tree.Flags.IsVisible = bool(material);
    } else if (material)
        material->SelectVariant(look == kNight);
    if (material) tree.SetMaterial(material.Get());
}
