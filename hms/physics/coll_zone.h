#pragma once

#include "core/gm/gm_2d.h"
#include "core/gm/gm_box_tree.h"
#include "core/gm/gm_byte_grid.h"
#include "core/nod.h"
#include "hms/physics/coll_item.h"
#include "plug/physics/surface_id.h"

#include <optional>

// Which leaves a query may find.
struct SHmsCollFilter {
    enum ECategories : u32 { kStatic = 1, kContinuous = 2, kDiscrete = 4, kAll = 7 };

    u32 GroupMask = 0xFF;
    const SHmsCollItem* Owner = nullptr; // the query does not find this item
    u32 Categories = kAll;
    // By default, rays and sweeps pass through the walls around the space where players may not go
    // (ESurfaceId::OffZone). Bodies collide with these walls.
    SGmSurfFilter Surfaces = { .IgnoredSurfaceId = u8(ESurfaceId::OffZone) };
};

// How large one part of a zone is, such as the list of its static items.
struct SHmsCollZonePartSize {
    const char* Name;
    size_t Count, UsedBytes, ReservedBytes;
};

// The first hit of a query. If there is no hit, Time lies just beyond the end of the ray or the step.
struct SHmsCollHit : SGmSurfHit {
    explicit operator bool() const { return Surf; }
    SHmsCollItem* GetItem() const { return Surf ? SHmsCollLeaf::CastUnchecked(Surf)->Item : nullptr; }
};

struct SHmsCollProximity {
    float Distance;
    const SHmsCollLeaf* Leaf;
};

// A beam from one rectangle at Origin to another one at Origin + Displacement. Both rectangles lie across Displacement.
struct SHmsSightBeam {
    struct SLine {
        GmVec3 Start, End;
        bool IsBlocked;
    };
    GmVec3 Origin, Displacement;
    GmRect AtStart, AtEnd;
};

// The collision world of a scene. It flattens its items into leaves. A query picks leaves by their boxes, then the
// surfaces do the exact tests. Queries only find new items, and the new places of moved ones, after an update.
class CHmsCollZone : public CMwNod {
    MW_CLASS(CHmsCollZone, CMwNod)

    using Leaves = std::vector<const SHmsCollLeaf*>;
    using Contacts = CFastBuffer<SGmSurfContact>;

    void Init(u32 staticCapacity, u32 continuousCapacity, u32 discreteCapacity);
    SHmsCollItem* AddItem(std::shared_ptr<const GmSurf> surface, u32 kind, void* userData, EHmsCollCategory category,
                          u32 group, const GmIso4& location);
    void RemoveItem(SHmsCollItem* item); // destroys the item, so queries no longer find it
    const SHmsCollItem* GetSurroundingsItem() const { return m_SurroundingsItem; }

    void UpdateStatic();
    void UpdateNewStatic(); // like UpdateStatic(), but faster if few items are new; the others must not have moved
    void UpdateContinuous();
    u32 UpdateDiscrete(); // returns how many items are discrete, which means that they jump from place to place
    void UpdateAll();
    void UpdateItemLeaves(const SHmsCollItem& item); // moves the leaves of a discrete item
    std::span<const SHmsCollLeaf> GetLeaves(EHmsCollCategory category) const { return m_Lists[u32(category)].Leaves; }

    const GmBoxTree& GetStaticTree() const { return m_Lists[kStatic].Tree; }
    std::vector<SHmsCollZonePartSize> GetPartSizes() const;

    // The queries return the leaves that may be met. First come static ones, then the landscape around the map
    // (kSurroundingsKind), then continuous and discrete ones.
    Leaves QueryBox(const GmBoxAligned& box, const SHmsCollFilter& filter) const;
    Leaves QuerySweptBox(const GmBoxAligned& box, const GmVec3& displacement, const SHmsCollFilter& filter) const;
    Leaves QuerySegment(const SGmRay& segment, const SHmsCollFilter& filter) const;

    void FindContacts(const SHmsCollFilter& filter, const SGmRay& segment, SGmSurfHitSet* hits) const;
    SHmsCollHit FindFirstContact(const SHmsCollFilter& filter, const SGmRay& segment) const;
    std::vector<SHmsCollHit> FindFirstContacts(const SHmsCollFilter& filter, std::span<const SGmRay> segments) const;
    void FindSurfaceContacts(const SHmsCollFilter& filter, const SGmSurfMoving& moving, SGmSurfHitSet* hits) const;
    SHmsCollHit FindFirstSurfaceContact(const SHmsCollFilter& filter, const SGmSurfMoving& moving) const;
    // CollectOverlaps and CollideDiscreteItem append to `contacts`.
    bool CollectOverlaps(const SHmsCollFilter& filter, const SGmSurfPlaced& placed, Contacts* contacts) const;
    void CollideDiscreteItem(const SHmsCollItem& item, u32 groupMask, Contacts* contacts) const;
    // SweepContinuous() returns the leaves of Continuous items that are spheres or multi-spheres, up to `maxDistance`
    // from the segment. SweepSphere() returns the nearest one of them.
    std::vector<SHmsCollProximity> SweepContinuous(const SHmsCollFilter& filter, const GmSegment& segment,
                                                   float maxDistance) const;
    std::optional<SHmsCollProximity> SweepSphere(const SHmsCollFilter& filter, const GmSegment& segment,
                                                 float maxDistance) const;
    // Returns which share of five lines through the beam is free. Adds the lines to `lines`, if given.
    float GetVisibleFraction(const SHmsSightBeam& beam, u32 groupMask, const SHmsCollItem* owner,
                             std::vector<SHmsSightBeam::SLine>* lines = nullptr) const;

    bool HasWaterAt(const GmVec3& point) const { return GetWaterKind(point) != 0; }
    bool IsInWater(const GmVec3& point, float radius, float* top = nullptr) const;
    float GetWaterDepth(const GmVec3& point, float* top = nullptr) const; // -1 outside of water; 0 without WaterGrid

    SByteGrid2d WaterGrid; // the kind of water in each cell: 0 none, 1 deep, 2 shallow
    float WaterTop = 0, WaterBottomDeep = 0, WaterBottomShallow = 0;
    // Below this height, IsInWater() finds water everywhere in the grid.
    float AlwaysWaterBelow = std::numeric_limits<float>::lowest();
    // If there are planes, IsInWater() takes the top of the water from WaterPlanes[kind - 1], not from WaterTop. A kind
    // without a plane is no water then.
    std::vector<GmPlane> WaterPlanes;
    GmVec3 WarpExclusionBoxCenter, WarpExclusionBoxHalf{ 0.5f, 0.5f, 0.5f };

private:
    // One list for each category, and one for items of the kind kSurroundingsKind.
    enum EList { kStatic, kContinuous, kDiscrete, kSurroundings, kListCount };
    struct SList {
        std::vector<std::unique_ptr<SHmsCollItem>> Items;
        std::vector<SHmsCollLeaf> Leaves; // grouped by item
        GmBoxTree Tree;                   // holds static leaves, or the first leaf of each moving item
    };
    static EList ListOf(const SHmsCollItem& item);
    void BuildLeaves(EList list);
    void AddLeaves(EList list, SHmsCollItem& item);
    std::vector<GmBoxTreeItem> GetStaticBoxes(size_t firstLeaf) const;
    void BuildTreeOfItems(EList list);
    GmBoxAligned GetBoxInTree(EList list, const SHmsCollItem& item) const;
    template <class F> static void ForEachMovingLeaf(const SList& list, const GmBoxAligned& bounds, const F& use);
    template <class F>
    void ForEachCandidate(const GmBoxAligned& box, const GmVec3& displacement, const SHmsCollFilter& filter,
                          const F& use) const;

    u32 GetWaterKind(const GmVec3& point) const;
    float GetWaterBottom(u32 kind) const { return kind == 1 ? WaterBottomDeep : WaterBottomShallow; }

    template <EList list> u32 CountItems() const { return u32(m_Lists[list].Items.size()); }
    template <EList list> u32 CountLeaves() const { return u32(m_Lists[list].Leaves.size()); }
    template <bool withReserves> u32 CountBytes() const;

    SList m_Lists[kListCount];
    // The item that was added to the list kSurroundings last; only this one has leaves.
    SHmsCollItem* m_SurroundingsItem = nullptr;
    size_t m_KnownStaticCount = 0;  // how many static items are in the list of leaves; the items behind them are new
    u32 m_NewStaticUpdateCount = 0; // calls of UpdateNewStatic() since the tree was built
};
