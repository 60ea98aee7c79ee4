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

// A space in which things are seen, lit and heard, with the lists that renderers walk. It holds neither items nor
// lights, sounds or cameras: either side may end first, and takes its links with it.
class CHmsZone : public CMwNod {
    MW_CLASS(CHmsZone, CMwNod)

    CHmsZone();
    ~CHmsZone() override;
    void CollectDependencies(const CSystemFidParameters& source, CSystemFidParameters& used,
                             std::vector<SFidDependency>&) override;

    // Nothing happens to an item without a solid, or to one that is here or in two other zones. An attached one only
    // has a place: no list but that of the attached ones names it.
    void AddItem(CHmsItem& item, const GmIso4& location, bool isAttached = false);
    void RemoveItem(CHmsItem& item);

    // Of the ambient lights only the newest is listed.
    void AddCorpusLight(CHmsLight& light, const GmIso4& location);
    void RemoveCorpusLight(CHmsLight& light);

    void AddSound(CHmsSoundSource& source);
    void RemoveSound(CHmsSoundSource& source);

    // The packer gets the scenery and the static lights, now and as they come. With scenery, a new one is made.
    void SetupVertexPacker(const SHmsVPackerParams& params);
    void DeleteVertexPacker();
    CHmsZoneVPacker* GetVertexPacker() const { return m_VertexPacker.get(); }
    void PreparePackerPicking();
    std::vector<CHmsCorpus*> GetStaticCorpora();

    CHmsMgrVisDyna& GetMgrVisDyna();
    CHmsLightProbePartition& GetLightProbePartition();
    void SetParticleNode(CHmsParticleNode* node); // not one of another zone
    CHmsParticleNode* GetParticleNode() const;

    // See SHmsGeomBatchSet. Each frame begins without instances.
    CPlugTree& AddBatchModel(CPlugSolid2Model& model);
    void RemoveBatchModel(const CPlugSolid2Model& model);
    bool AppendBatchInstance(const CPlugSolid2Model& model, const GmIso4& location, const GmVec4& color);
    void HideEmptyBatches(); // after the frame's last instance

    void SetMRTileH(float height); // the first one that counts finds the water of the corpora that are there
    void SetMRNormal(GmVec3 normal);
    void UpdateTime(u32 now, float dt); // once a frame, in ms and seconds
    virtual bool ApplyZoneScale(GmVec3&) const { return false; }

    bool IsVisible = true;
    CFastBufferCat<CMwNodRef<CHmsCorpus>> CorpusCats{ kCategoryCount };
    std::vector<CMwNodRef<CHmsCorpus>> AttachedCorpora;
    CFastBufferCat<CHmsCorpusLight*> CorpusLights{ GxLight::Spot + 1 }; // by the kinds of their lights
    u32 CompanionLightCount = 0;
    CFastBuffer<CHmsSoundSource*> Sounds;

    // The corpora that ask for passes of their own.
    std::vector<CHmsCorpus*> PortalCorpora; // also those that carry a zone
    std::vector<CHmsCorpus*> ReflectedCorpora, SurfaceMappedCorpora;
    std::vector<CHmsCorpus*> LightFromMapCorpora, LightOccCorpora, HemisphereCorpora, VehicleCorpora; // if they move

    SGxFogDesc FogDesc;
    CMwNodRef<GxFog> Fog = new GxFog;
    SHmsLightingState LightingState;
    float LocalLightScale = 1;
    SHmsVIdFilter ItemFilter, StaticFilter;
    CFastBuffer<CMwNodRef<CHmsPrecalcRender>> PrecalcRenders;
    CFastBuffer<CMwNodLink<CHmsLightArray>> DynamicLightArrays;
    CFastBuffer<CMwNodLink<CHmsDecalArray>> DynamicDecalArrays, StaticDecalArrays;
    CMwNodRef<CPlugBitmap> BitmapWaterFog, BitmapCubeReflectHardSpecA, BitmapCubeReflectHdrAlpha2;

    // The mirror, which is the water unless a plane is forced.
    bool MRIsForced = false, MRMaskWater = false;
    float MRTileH = -1;
    GmVec3 MRPoint, MRNormal{ 0, 1, 0 };
    std::vector<GmPlane> WaterPlanes; // they stay when their corpora go

    CMwNodRef<class CHmsMgrVisVolume> VisVolumes; // given by the game
    CSystemFidParameters FidParameters;           // for what the zone loads
    s32 IsNight = 0;
    CMwNodLink<CSceneSector> UserData; // whose zone it is
    CMwNodLink<CHmsCorpus> GeomInstancingCorpus;

protected:
    friend CHmsItem;
    virtual CHmsCorpus* NewCorpus() const { return new CHmsCorpus; }
    virtual void AddCorpus(CHmsCorpus& corpus);
    virtual void RemoveCorpus(CHmsCorpus& corpus);
    virtual void OnCorpusVisibilityChanged(CHmsCorpus&) {}
    virtual void Classify(CHmsCorpus& corpus); // for the special passes, by what its item is now

private:
    friend CHmsPoc;
    friend CHmsLight;
    void ChangeCorpusCategory(CHmsCorpus& corpus, EHmsCategory category);
    void SetSpecialLists(CHmsCorpus& corpus, const CHmsItem* item);
    void RegisterWaterPlane(const CHmsCorpus& corpus);
    void ListByKind(CHmsCorpusLight& corpusLight);
    void Unlist(CHmsCorpusLight& corpusLight);

    void SetFogFormula(EGxFogFormula formula) { FogDesc.Formula = std::min(formula, EGxFogFormula::Linear); }
    void SetFogSpace(EGxFogSpace space) { FogDesc.Space = std::min(space, EGxFogSpace::World); }

    GmNat3 GetPackerPowers() const;
    void SetPackerPower(u32 GmNat3::*axis, u32 power);
    void VPackerForceBBoxUpdate();
    void VPackerLogUsageStats() {} // tools may ask for it

    std::unique_ptr<CHmsZoneVPacker> m_VertexPacker;
    std::unique_ptr<CHmsMgrVisDyna> m_MgrVisDyna;
    std::unique_ptr<CHmsLightProbePartition> m_LightProbePartition;
    std::unique_ptr<SHmsGeomBatchSet> m_GeomBatches;
    CMwNodRef<CHmsParticleNode> m_ParticleNode;

    // Whoever names this zone, listed or not.
    std::vector<CHmsPoc*> m_Pocs;
    std::vector<CHmsCorpusLight*> m_AllCorpusLights;
};
