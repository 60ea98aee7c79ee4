#pragma once

#include "core/nod_link.h"
#include "hms/placed_list.h"
#include "hms/solid_vis_cst.h"

struct SHmsDynaModel {
    CMwNodRef<CPlugSolid2Model> Prepared, Source; // both null in a free row
    EHmsVisKind Kind = EHmsVisKind::Dynamic;
    u32 RefCount = 0;
};

struct SHmsDynaInstance {
    CMwNodRef<CPlugSolid2Model> Model; // the prepared one; null in an empty record
    GmIso4 Location;
    std::unique_ptr<CHmsSolidVisCst_Dynamic> VisCst;
    CMwNodLink<CHmsItem> Item;
    CMwNodRef<CHmsItem> OwnItem; // the same, when none was given
    u32 ModelRow = kNoPlace;
};

// The moving models of a zone: vehicles, characters, props. Each is prepared once for the zone, and shown by any
// number of instances, which bring its lights into the zone.
class CHmsMgrVisDyna : public CMwNod {
    MW_CLASS(CHmsMgrVisDyna, CMwNod)

    CHmsMgrVisDyna(CHmsZone& zone, CHmsViewport* viewport) : m_Zone(zone), m_Viewport(viewport) {}
    ~CHmsMgrVisDyna() override;

    u32 AddModel(CPlugSolid2Model& model);            // its row
    void ReleaseModel(const CPlugSolid2Model& model); // the row stays until the unused ones are released
    void ReleaseUnusedModels();

    // The instance's id, which is given again once it is removed. No place for a model that was not added.
    u32 AddInstance(u32 row, const GmIso4& location, u32 lodValue = 0, CHmsItem* item = nullptr);
    u32 AddInstanceOfModel(const CPlugSolid2Model& model, const GmIso4& location, u32 lodValue = 0,
                           CHmsItem* item = nullptr);
    void RemoveInstance(u32* id); // which then names no place
    void SetInstanceLocation(u32 id, const GmIso4& location);
    SHmsDynaInstance* FindInstance(u32 id);

    const std::vector<SHmsDynaModel>& GetModels() const { return m_Models; }
    const std::vector<SHmsDynaInstance>& GetInstances() const { return m_Instances; }

    // For whoever needs the model as trees. They share its visuals. What is given takes the place of the model's own.
    static CMwNodRef<CPlugSolid> BuildSolidFromModel(const CPlugSolid2Model& model);
    static CMwNodRef<CPlugSolid> BuildSolidFromModel(const CPlugSolid2Model& model,
                                                     std::span<const CMwNodRef<CPlugMaterial>> materials,
                                                     std::span<const float> lodDistances);

    // For renderers.
    u8 ShadowTexCounts[2] = {};
    CMwNodLink<CHmsMgrVisDynaDecal2d> Decals2d; // that cars and shots leave

private:
    u32 FindRow(const CPlugSolid2Model* source) const;
    void ReloadMaterials(CPlugSolid2Model& model) const;
    void CreateLights(SHmsDynaInstance& instance) const;

    CHmsZone& m_Zone;
    CHmsViewport* const m_Viewport;
    std::vector<SHmsDynaModel> m_Models;
    std::vector<SHmsDynaInstance> m_Instances;
    std::vector<u32> m_FreeInstances;
};
