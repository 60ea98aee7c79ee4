#pragma once

#include "core/nod_link.h"
#include "hms/placed_list.h"
#include "hms/solid_vis_cst.h"

struct SHmsDynaModel {
    CMwNodRef<CPlugSolid2Model> Prepared, Source; // both null if the entry is free
    EHmsVisKind Kind = EHmsVisKind::Dynamic;
    u32 RefCount = 0;
};

struct SHmsDynaInstance {
    CMwNodRef<CPlugSolid2Model> Model; // the zone's own copy of the model; null in an unused record
    GmIso4 Location;
    std::unique_ptr<CHmsSolidVisCst_Dynamic> VisCst;
    CMwNodLink<CHmsItem> Item;
    CMwNodRef<CHmsItem> OwnItem; // keeps `Item` alive if the caller gave none
    u32 ModelRow = kNoPlace;
};

// The moving models of a zone: vehicles, characters, props. Each model is prepared once for the zone, and shown by any
// number of instances, which bring the model's lights into the zone.
class CHmsMgrVisDyna : public CMwNod {
    MW_CLASS(CHmsMgrVisDyna, CMwNod)

    explicit CHmsMgrVisDyna(CHmsZone& zone);
    ~CHmsMgrVisDyna() override;

    u32 AddModel(CPlugSolid2Model& model);            // returns the row that AddInstance needs
    void ReleaseModel(const CPlugSolid2Model& model); // the model keeps its row until ReleaseUnusedModels is called
    void ReleaseUnusedModels();

    // Returns the id of the new instance, or kNoPlace if the model was not added. Ids of removed instances are used
    // again. An instance gets an item of its own if `item` is null.
    u32 AddInstance(u32 row, const GmIso4& location, u32 lodValue = 0, CHmsItem* item = nullptr);
    u32 AddInstanceOfModel(const CPlugSolid2Model& model, const GmIso4& location, u32 lodValue = 0,
                           CHmsItem* item = nullptr);
    void RemoveInstance(u32* id); // sets the caller's id to kNoPlace
    void SetInstanceLocation(u32 id, const GmIso4& location);
    SHmsDynaInstance* FindInstance(u32 id);

    const std::vector<SHmsDynaModel>& GetModels() const { return m_Models; }
    const std::vector<SHmsDynaInstance>& GetInstances() const { return m_Instances; }

    // Converts a model into trees, which share its visuals. The second form uses `materials` and `lodDistances` in
    // place of the model's own.
    static CMwNodRef<CPlugSolid> BuildSolidFromModel(const CPlugSolid2Model& model);
    static CMwNodRef<CPlugSolid> BuildSolidFromModel(const CPlugSolid2Model& model,
                                                     std::span<const CMwNodRef<CPlugMaterial>> materials,
                                                     std::span<const float> lodDistances);

    // the number of textures into which an item casts its shadow: for the item of the local player, and for all others
    u8 OwnAndOthersShadowTexCounts[2] = {};
    CMwNodLink<CHmsMgrVisDynaDecal2d> Decals2d; // for renderers: the marks that cars and shots leave

private:
    u32 FindRow(const CPlugSolid2Model* source) const;
    void ReloadMaterialsForZone(CPlugSolid2Model& model) const;
    void CreateLights(SHmsDynaInstance& instance) const;

    CHmsZone& m_Zone;
    const CMwNodLink<CHmsViewport> m_Viewport;
    std::vector<SHmsDynaModel> m_Models;
    std::vector<SHmsDynaInstance> m_Instances;
    std::vector<u32> m_FreeInstances;
};
