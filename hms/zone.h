#pragma once

#include "core/buffer_cat.h"
#include "core/nod_link.h"
#include "gx/fog.h"
#include "hms/corpus.h"
#include "hms/light.h"
#include "hms/lighting_state.h"
#include "hms/visual_id.h"
#include "system/fid_parameters.h"

class CHmsLightProbePartition;
class CHmsParticleNode;
class CHmsZoneVPacker;
class SHmsGeomBatchSet;
struct SHmsVPackerParams;

// A space in which things are seen, lit and heard, with the lists that renderers walk. The zone does not keep its
// items, lights, sounds and cameras alive. Either side may be destroyed first, and then removes the links between them.
class CHmsZone : public CMwNod {
    MW_CLASS(CHmsZone, CMwNod)

    CHmsZone();
    ~CHmsZone() override;
    void CollectDependencies(const CSystemFidParameters& source, CSystemFidParameters& used,
                             std::vector<SFidDependency>&) override;

    // Does nothing if the item has no solid, or if it is in this zone or in two others already. With
    // `isOnlyInAttachedCorpora`, the zone lists the item's corpus only in AttachedCorpora.
    void AddItem(CHmsItem& item, const GmIso4& location, bool isOnlyInAttachedCorpora = false);
    void RemoveItem(CHmsItem& item);

    // A zone lists only one ambient light: the one that was added last.
    void AddCorpusLight(CHmsLight& light, const GmIso4& location);
    void RemoveCorpusLight(CHmsLight& light);

    void AddSound(CHmsSoundSource& source);
    void RemoveSound(CHmsSoundSource& source);

    // Gives the zone a new vertex packer. The packer gets the scenery and the static lights that are here now, and
    // later those that are added. If the zone has a packer but no scenery, that packer stays and keeps its grid, but
    // takes over the other parameters.
    void SetupVertexPacker(const SHmsVPackerParams& params);
    void DeleteVertexPacker();
    CHmsZoneVPacker* GetVertexPacker() const { return m_VertexPacker.get(); }
    void PreparePackerPicking();
    std::vector<CHmsCorpus*> GetStaticCorpora();

    CHmsMgrVisDyna& GetMgrVisDyna();
    CHmsLightProbePartition& GetLightProbePartition();
    void SetParticleNode(CHmsParticleNode* node); // refuses a node that belongs to another zone
    CHmsParticleNode* GetParticleNode() const;

    // For models that are drawn many times, see SHmsGeomBatchSet. AddBatchModel() returns the tree that draws all
    // instances of the model. Instances have to be added anew in each frame.
    CPlugTree& AddBatchModel(CPlugSolid2Model& model);
    void RemoveBatchModel(const CPlugSolid2Model& model);
    bool AppendBatchInstance(const CPlugSolid2Model& model, const GmIso4& location, const GmVec4& color);
    void HideEmptyBatches(); // to be called once all instances of the frame have been added

    // A `height` above 0 makes the zone list the water surfaces of its corpora in WaterPlanes, also those of corpora
    // that are already in the zone.
    void SetMRTileH(float height);
    void SetMRNormal(GmVec3 normal);
    void UpdateTime(u32 now, float dt); // to be called once a frame; `now` is in ms, `dt` in seconds
    virtual bool ApplyZoneScale(GmVec3&) const { return false; }

    bool IsVisible = true;
    CFastBufferCat<CMwNodRef<CHmsCorpus>> CorpusCats{ kCategoryCount };
    std::vector<CMwNodRef<CHmsCorpus>> AttachedCorpora;
    CFastBufferCat<CHmsCorpusLight*> CorpusLights{ GxLight::Spot + 1 }; // sorted by the kinds of their lights
    u32 CompanionLightCount = 0;
    CFastBuffer<CHmsSoundSource*> Sounds;

    // Corpora that need render passes of their own, by the kind of pass.
    std::vector<CHmsCorpus*> PortalCorpora; // corpora whose items have portals or a `ChildZone`
    std::vector<CHmsCorpus*> ReflectedCorpora, SurfaceMappedCorpora;
    // Lists that only contain corpora that may move.
    std::vector<CHmsCorpus*> LightFromMapCorpora, LightOccCorpora, HemisphereCorpora, VehicleCorpora;

    SGxFogDesc FogDesc;
    CMwNodRef<GxFog> Fog = new GxFog;
    SHmsLightingState LightingState;
    float LocalLightScale = 1;
    SHmsVIdFilter ItemFilter, StaticFilter;
    CFastBuffer<CMwNodRef<CHmsPrecalcRender>> PrecalcRenders;
    CFastBuffer<CMwNodLink<CHmsLightArray>> DynamicLightArrays;
    CFastBuffer<CMwNodLink<CHmsDecalArray>> DynamicDecalArrays, StaticDecalArrays;
    CMwNodRef<CPlugBitmap> BitmapWaterFog, BitmapCubeReflectHardSpecA, BitmapCubeReflectHdrAlpha2;

    // The plane that mirrors the zone: on a map, the surface of the water. Files only hold it if MRIsForced is set.
    bool MRIsForced = false, MRMaskWater = false;
    float MRTileH = -1;
    GmVec3 MRPoint, MRNormal{ 0, 1, 0 };
    std::vector<GmPlane> WaterPlanes; // the water surfaces so far; a plane stays when its corpus leaves the zone

    CMwNodRef<class CHmsMgrVisVolume> VisVolumes;   // created by the game, not by the zone
    CMwNodRef<class CHmsMgrVisEnvMap> MgrVisEnvMap; // null unless a renderer sets it
    CSystemFidParameters FidParameters;             // for loading the materials of moving models
    s32 IsNight = 0;
    CMwNodLink<CSceneSector> UserData; // the sector that this zone belongs to
    CMwNodLink<CHmsCorpus> GeomInstancingCorpus;

protected:
    friend CHmsItem;
    virtual CHmsCorpus* NewCorpus() const { return new CHmsCorpus; }
    virtual void AddCorpus(CHmsCorpus& corpus);
    virtual void RemoveCorpus(CHmsCorpus& corpus);
    virtual void OnCorpusVisibilityChanged(CHmsCorpus&) {}
    // updates the lists of corpora that ask for passes of their own
    virtual void UpdateRenderPassLists(CHmsCorpus& corpus);

private:
    friend CHmsPoc;
    friend CHmsLight;
    void ChangeCorpusCategory(CHmsCorpus& corpus, EHmsCategory category);
    void SetRenderPassLists(CHmsCorpus& corpus, const CHmsItem* item);
    void RegisterWaterPlane(const CHmsCorpus& corpus);
    void ListByKind(CHmsCorpusLight& corpusLight);
    void UnlistByKind(CHmsCorpusLight& corpusLight);

    void SetFogFormula(EGxFogFormula formula) { FogDesc.Formula = std::min(formula, EGxFogFormula::Linear); }
    void SetFogSpace(EGxFogSpace space) { FogDesc.Space = std::min(space, EGxFogSpace::World); }

    GmNat3 GetPackerCellCountExponents() const;
    void SetPackerCellCountExponent(u32 GmNat3::*axis, u32 exponent);
    void VPackerForceBBoxUpdate();
    void VPackerLogUsageStats() {} // does nothing, but tools may call it

    std::unique_ptr<CHmsZoneVPacker> m_VertexPacker;
    std::unique_ptr<CHmsMgrVisDyna> m_MgrVisDyna;
    std::unique_ptr<CHmsLightProbePartition> m_LightProbePartition;
    std::unique_ptr<SHmsGeomBatchSet> m_GeomBatches;
    CMwNodRef<CHmsParticleNode> m_ParticleNode;

    std::vector<CHmsPoc*> m_PocsExceptLights;        // the cameras, ears and sounds that refer to this zone
    std::vector<CHmsCorpusLight*> m_AllCorpusLights; // all lights, also those that CorpusLights does not list
};
