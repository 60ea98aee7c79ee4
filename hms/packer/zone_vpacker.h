#pragma once

#include "core/gm/gm_cone.h"
#include "hms/light.h"
#include "hms/packer/cell.h"
#include "hms/packer/params.h"
#include "hms/packer/surfaces.h"
#include "hms/visual_id.h"

#include <unordered_set>

// A list of trees to draw, which queries fill. Each tree is in the list only once. The list is valid until the packer
// changes.
class CHmsVPackerOutput {
public:
    struct SRecord {
        CPlugTree* Tree;
        GmIso4 Location;
        CHmsCorpus* Corpus;
        u32 BatchEntryCountToDraw; // 0 if `Tree` is not the mesh of a batch
    };

    const std::vector<SRecord>& GetRecords() const { return m_Records; }
    bool AddIfNew(const SRecord& record); // returns false if the tree is there already
    void Clear();

private:
    std::vector<SRecord> m_Records;
    std::unordered_set<const CPlugTree*> m_Trees;
};

// Sorts the scenery of a zone and its static lights into cells, and merges what shares a shader in a cell: one mesh is
// drawn in place of hundreds. A corpus stays where it was added, even if its item moves.
class CHmsZoneVPacker : public GmLooseOctree, public CHmsVPackerVertexLighting, public CHmsVPackerSurfaces {
public:
    // Whether none, all or some of the items that were packed cast shadows. Unknown before the first item is packed.
    enum class EShadowCasters : u32 { None, All, Some, Unknown };
    struct SPickRecord {
        CHmsCorpus* Corpus;
        CPlugTree* Tree;
        GmIso4 Location;
        u32 BatchEntryIndex = kNoPlace; // if `Tree` is the mesh of a batch: which object of the batch
    };
    using BallLights = std::vector<CHmsVPackerCell::SLightBallLoc>;
    using SpotLights = std::vector<CHmsVPackerCell::SLightSpotLoc>;

    explicit CHmsZoneVPacker(const SHmsVPackerParams& params);
    ~CHmsZoneVPacker() override;

    void SetZone(CHmsZone& zone);
    CHmsZone* GetZone() const { return m_Zone; }
    void SetParams(const SHmsVPackerParams& params); // ignores CellCountExponents and GridBox: the grid stays
    // Keeps the present light map if CanComputeOnDevice() of the new one returns false.
    void SetLightMap(CHmsVPackerLightMap* lightMap);
    CHmsVPackerLightMap* GetLightMap() const { return m_LightMap.Get(); }
    // Replaces the grid, and sorts all that is packed here into the new one. At the finest level, there are
    // 1 << exponents.x cells along the x axis. Without `box`, the new grid lies just around the objects; if there are
    // none, the old one stays.
    void Build(const GmNat3& exponents, const GmBoxAligned* box = nullptr);

    // If an item has callback 0, which runs just before the item is drawn, the item is not packed and stops being
    // static.
    void AddCorpus(CHmsCorpus& corpus);
    void RemoveCorpus(CHmsCorpus& corpus);
    // Tells renderers whether to draw the objects of an item. Queries find hidden objects all the same.
    void SetSolidObjectsVisible(const CHmsItem& item, bool isVisible);
    void AddLight(CHmsCorpusLight& light); // ignores lights other than balls and spots
    void RemoveLight(const CHmsCorpusLight& light);

    std::vector<CHmsVPackerCell*> GetCells() const; // the cells of the grid, then the cell for what lies outside of it
    // Returns the packed objects of a corpus. GetKey, with the `Tree` of an object, tells its cell.
    std::span<const SHmsVPackerObject> GetObjects(const CHmsCorpus& corpus) const;
    SHmsVPackerUsageStats GetUsageStats() const;

    // Call UpdateLightMapUVs() when baked light has moved to another place in the light map, and
    // FillObjectIndexStream() when the SplitIndex of objects has changed. Both functions update the merged meshes that
    // show `solid`, or all merged meshes if `solid` is null.
    void UpdateLightMapUVs(const CPlugSolid* solid = nullptr);
    void FillObjectIndexStream(const CPlugSolid* solid = nullptr);
    // Sets the shader parameter ProbeSH_Order, which tells how the baked light of sprites is read: 1 if only its mean
    // is known (`hasOnlyMeanLight`), else 0.
    void SetProbeShOrder(bool hasOnlyMeanLight);

    // The queries add trees to `output`, and enlarge `bounds` so that it contains these trees. QueryAll() clears
    // `output` and `bounds` first, the other queries only do so if `clearsOutput` is set. Only trees with a shader that
    // `filter` selects are found.
    void QueryAll(CHmsVPackerOutput& output, SHmsVIdFilter filter, GmBoxAligned* bounds = nullptr);
    void QueryBox(bool clearsOutput, CHmsVPackerOutput& output, const GmBoxAligned& box, SHmsVIdFilter filter,
                  GmBoxAligned* bounds = nullptr);
    void QueryCone(bool clearsOutput, CHmsVPackerOutput& output, const GmCone& cone, SHmsVIdFilter filter,
                   GmBoxAligned* bounds = nullptr);
    // Adds the lights that have all bits of `flags` and reach the box. `radius` says which of their radii counts.
    void QueryLights(BallLights& balls, SpotLights* spots, const GmBoxAligned& box, u32 flags,
                     CHmsCorpusLight::ERadius radius) const;

    // BuildPickList() lists what lies in the grid, BuildSurfaces() lists what has a place in the light map. Both lists
    // last until the scenery or the light map changes.
    void BuildPickList();
    void BuildSurfaces();
    void ClearPickCaches();
    std::vector<SPickRecord> PickList;
    GmBoxTree PickTree;
    // Returns false if there is no light map that has light, if BuildSurfaces() was not called before, or if no surface
    // is within `maxDistance`.
    bool GetLightMapColorAt(GmColor* color, const GmVec3& point, float maxDistance, GmVec3* position = nullptr) const;

    SHmsVIdFilter PackedItemFilter;
    bool MarksChangedCells = false; // whether new and removed objects and lights mark their cells in ChangedPart
    EShadowCasters ShadowCasters = EShadowCasters::Unknown, ShadowCastersInGrid = EShadowCasters::Unknown;
    GmBoxAligned ShadowCasterBox; // around all shadow casters with CastShadowGrp1 that were ever packed

private:
    // Either a node with a visual, which a FuncTree moves or a FuncVisual changes, or a node with levels of detail, of
    // which a FuncTree moves at least a part.
    struct SMovingNode {
        GmIso4 GetLocation(bool withOwn) const
        {
            return Tree->GetLocationToAncestor(FixedAncestor, withOwn).MultLeft(FixedAncestorLocation);
        }

        CMwNodRef<CPlugTree> Tree;
        // The lowest node above `Tree` that stands still, because neither this node nor any node above it has a
        // FuncTree. Null if there is none.
        const CPlugTree* FixedAncestor;
        GmIso4 FixedAncestorLocation; // the place of `FixedAncestor` in the world or, without it, that of the corpus
    };
    // The packer's cells point into these lists, which do not grow or shrink once they are collected.
    struct SPackedCorpus {
        u64 Order = 0;
        std::vector<SHmsVPackerObject> Objects;
        std::vector<std::unique_ptr<SHmsVPackerLodNode>> LodNodes;
        std::vector<SMovingNode> MovingNodes;
    };
    struct SPackedLight {
        u64 Order;
        CHmsCorpusLight* Light;
        GmBoxAligned InfluenceBox;
        GmOctreeKey Place;
    };
    class CCollector;
    struct SQuery;

    // Hides these functions of the octree from callers, because the functions know nothing of batches.
    using GmLooseOctree::Clear, GmLooseOctree::Remove;
    std::unique_ptr<GmOctreeCell> NewCell() const override { return std::make_unique<CHmsVPackerCell>(); }
    void OnCellCreated(GmOctreeCell& coarseCell) override;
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
    CMwNodRef<CHmsItem> m_BatchItem; // queries return the corpus of this item when they find a batch
    CMwNodRef<CHmsVPackerLightMap> m_LightMap;
    std::unordered_map<const CHmsCorpus*, SPackedCorpus> m_Corpora;
    std::vector<std::pair<CHmsCorpus*, const SPackedCorpus*>> m_MovingCorpora; // the corpora with parts that move
    std::unordered_map<const CHmsCorpusLight*, SPackedLight> m_Lights;
    u64 m_NextOrder = 0;
};
