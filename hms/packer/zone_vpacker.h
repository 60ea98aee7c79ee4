#pragma once

#include "core/gm/gm_cone.h"
#include "hms/light.h"
#include "hms/packer/cell.h"
#include "hms/packer/params.h"
#include "hms/packer/surfaces.h"
#include "hms/visual_id.h"

#include <unordered_set>

// What queries found to draw, each tree once. It holds until the packer changes.
class CHmsVPackerOutput {
public:
    struct SRecord {
        CPlugTree* Tree;
        GmIso4 Location;
        CHmsCorpus* Corpus;
        u32 DrawnEntryCount; // of a batch
    };

    const std::vector<SRecord>& GetRecords() const { return m_Records; }
    bool Add(const SRecord& record); // false for a tree that is there
    void Clear();

private:
    std::vector<SRecord> m_Records;
    std::unordered_set<const CPlugTree*> m_Trees;
};

// Sorts the scenery of a zone and its static lights into cells, and merges what shares a shader in a cell: one mesh is
// drawn in place of hundreds. A corpus stays as it was added, however its item changes or moves.
class CHmsZoneVPacker : public GmLooseOctree, public CHmsVPackerVertexLighting, public CHmsVPackerSurfaces {
public:
    enum class EShadowCasters : u32 { None, All, Some, Unknown }; // among the items; unknown before the first
    struct SPickRecord {
        CHmsCorpus* Corpus;
        CPlugTree* Tree;
        GmIso4 Location;
        u32 Entry = kNoPlace; // of a batch
    };
    using BallLights = std::vector<CHmsVPackerCell::SLightBallLoc>;
    using SpotLights = std::vector<CHmsVPackerCell::SLightSpotLoc>;

    explicit CHmsZoneVPacker(const SHmsVPackerParams& params);
    ~CHmsZoneVPacker() override;

    void SetZone(CHmsZone& zone);
    CHmsZone* GetZone() const { return m_Zone; }
    void SetParams(const SHmsVPackerParams& params); // the grid stays
    const SHmsVPackerParams& GetParams() const { return m_Params; }
    void SetLightMap(CHmsVPackerLightMap* lightMap); // not one that the device cannot show
    CHmsVPackerLightMap* GetLightMap() const { return m_LightMap.Get(); }
    // A new grid for all that is here, by default just around the objects.
    void Build(const GmNat3& powers, const GmBoxAligned* box = nullptr);

    // An item with a callback for its updates is no scenery: it is told so instead.
    void AddCorpus(CHmsCorpus& corpus);
    void RemoveCorpus(CHmsCorpus& corpus);
    void SetSolidObjectsVisible(const CHmsItem& item, bool isVisible); // for renderers; queries name them all the same
    void AddLight(CHmsCorpusLight& light);                             // balls and spots only
    void RemoveLight(const CHmsCorpusLight& light);

    std::vector<CHmsVPackerCell*> GetCells() const; // those of the grid, then the outside one
    std::span<const SHmsVPackerObject> GetObjects(const CHmsCorpus& corpus) const; // GetKey tells the cell of a tree
    SHmsVPackerUsage GetUsage() const;

    // For whoever has changed where baked light lies, or the SplitIndex of objects: merged meshes take over what they
    // show of that solid, or of all.
    void UpdateLightMapUVs(const CPlugSolid* solid = nullptr);
    void FillObjectIndexStream(const CPlugSolid* solid = nullptr);
    void SetProbeShOrder(bool isFirst); // by which shaders read the light of probes, where they have the choice

    // The filter is for the shaders. The bounds grow by what is added to the output, and are cleared with it.
    void QueryAll(CHmsVPackerOutput& output, SHmsVIdFilter filter, GmBoxAligned* bounds = nullptr);
    void QueryBox(bool clearsOutput, CHmsVPackerOutput& output, const GmBoxAligned& box, SHmsVIdFilter filter,
                  GmBoxAligned* bounds = nullptr);
    void QueryCone(bool clearsOutput, CHmsVPackerOutput& output, const GmCone& cone, SHmsVIdFilter filter,
                   GmBoxAligned* bounds = nullptr);
    // Adds those that have all these bits among their flags, and come that near to the box.
    void QueryLights(BallLights& balls, SpotLights* spots, const GmBoxAligned& box, u32 flags,
                     CHmsCorpusLight::ERadius radius) const;

    // Of what lies in the grid, and of the light map's surfaces. Both last until corpora come or go.
    void BuildPickList();
    void BuildSurfaces();
    void ClearPickCaches();
    std::vector<SPickRecord> PickList;
    GmBoxTree PickTree;
    // False without a light map, or a surface that near.
    bool GetLightMapColorAt(GmColor* color, const GmVec3& point, float maxDistance, GmVec3* position = nullptr) const;

    SHmsVIdFilter ItemFilter;  // which are packed
    bool MarksChanges = false; // in the cells, for whoever computes light
    EShadowCasters ShadowCasters = EShadowCasters::Unknown, ShadowCastersInGrid = EShadowCasters::Unknown;
    GmBoxAligned ShadowCasterBox; // of the second group

private:
    // Cells point into these lists, which do not change once they are collected.
    struct SMovingNode { // also one with levels of detail
        GmIso4 GetLocation(bool withOwn) const { return Tree->GetLocationToAncestor(Holder, withOwn).MultLeft(Place); }

        CMwNodRef<CPlugTree> Tree;
        const CPlugTree* Holder; // above all that is moved; null: nothing is
        GmIso4 Place;            // of the holder, in the world
    };
    struct SPackedCorpus {
        u64 Order = 0;
        std::vector<SHmsVPackerObject> Objects;
        std::vector<std::unique_ptr<SHmsVPackerLodNode>> LodNodes;
        std::vector<SMovingNode> MovingNodes;
    };
    struct SPackedLight {
        u64 Order;
        CHmsCorpusLight* Light;
        GmBoxAligned Box;
        GmOctreeKey Place;
    };
    class CCollector;
    struct SQuery;

    using GmLooseOctree::Clear, GmLooseOctree::Remove; // they know nothing of batches
    std::unique_ptr<GmOctreeCell> NewCell() const override { return std::make_unique<CHmsVPackerCell>(); }
    void OnCellCreated(GmOctreeCell& cell) override;
    CHmsVPackerCell& CellAt(GmOctreeKey key) { return static_cast<CHmsVPackerCell&>(GetOrAddCell(key)); }

    void CollectObjects(CHmsCorpus& corpus, SPackedCorpus& packed);
    void AddCorpusObjects(SPackedCorpus& packed);
    CHmsVPackerCell& Insert(SHmsVPackerObject& object);
    void RemoveObject(SHmsVPackerObject& object);
    void QueryCells(SQuery query, bool clearsOutput);
    void QueryMovingNodes(SQuery& query) const;
    template <class IsAffected> void MarkBatchesChanged(const CPlugSolid* solid, IsAffected isAffected);
    CHmsCorpus* GetBatchCorpus() const;

    SHmsVPackerParams m_Params;
    CHmsZone* m_Zone = nullptr;
    CMwNodRef<CHmsItem> m_Item; // whose corpus the batches name
    CMwNodRef<CHmsVPackerLightMap> m_LightMap;
    std::unordered_map<const CHmsCorpus*, SPackedCorpus> m_Corpora;
    std::vector<std::pair<CHmsCorpus*, const SPackedCorpus*>> m_MovingCorpora; // with parts that move
    std::unordered_map<const CHmsCorpusLight*, SPackedLight> m_Lights;
    u64 m_NextOrder = 0;
};
