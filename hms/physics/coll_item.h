#pragma once

#include "plug/physics/gm_surf_sweep.h"

#include <functional>

struct SHmsCollItem;
struct SHmsDynaItem;

enum class EHmsCollCategory : u8 {
    Static,
    Continuous, // objects that move during a step, from PrevLocation to Location
    Discrete,   // objects that jump from place to place
};

// One simple surface of an item, placed in the world. A leaf lasts until the zone updates the items of its category.
struct SHmsCollLeaf : SGmSurfPlaced {
    static constexpr u32 kNoPart = 0xFFFFFFFF;
    // Casts `placed`, which must be a leaf. All surfaces that a collision zone finds are leaves.
    static const SHmsCollLeaf* CastUnchecked(const SGmSurfPlaced* placed)
    {
        return static_cast<const SHmsCollLeaf*>(placed);
    }

    SHmsCollItem* Item = nullptr; // null once the item is removed
    u32 PartId = kNoPart;         // tells the parts of a compound instance apart, such as the wheels of a car
    // How far a leaf of a Continuous item moves during the step. The leaf's Location is where it starts.
    GmVec3 Displacement;
    GmBoxAligned Box; // around the leaf; for a Continuous item, around its places at the start and end of the step
};

// A contact as one of its two items sees it. Points and vectors are in the space of that item.
struct SHmsCollContactInfo {
    const SHmsCollLeaf *Leaf = nullptr, *OtherLeaf = nullptr;
    u8 SurfaceId = 0, OtherSurfaceId = 0;
    GmVec3 Normal;           // points towards this item
    GmVec3 PointA, PointB;   // PointA lies on the body whose step found the contact, PointB on what it touches
    GmVec3 RelativeVelocity; // of this item, seen from the other one: opposite to the normal while the items approach
    // The callback may change PushOut, which moves the item out of the other one, and may clear Accept, so that no body
    // gets an impulse. Both members only count if the rule for the two groups pushes bodies apart. PushOut only counts
    // for the body whose step found the contact.
    GmVec3 PushOut;
    bool Accept = false;
};

// An item of a collision zone: a surface at a place. The zone owns the item.
struct SHmsCollItem {
    // The groups decide what happens when two items touch: see kGroupRules in contact_response.cpp.
    enum EGroup : u32 {
        None,
        Detection,     // triggers and other items that only notice cars
        TrafficSimple, // cars of the traffic that nothing has hit
        Actor,         // all other cars, such as those of players
        Build,         // the solid parts of the map, and the landscape around it
        TrafficFull,   // cars of the traffic after a hit, and parts that have come off a car
        Actor2,        // characters that the computer moves
        ActorProxy,    // no item has this group
    };
    static constexpr u32 kMapItemKind = 2, kVehicleKind = 9;
    // Items of this kind are the landscape around the map. Queries that lie wholly inside the zone's WarpExclusionBox
    // do not find them.
    static constexpr u32 kSurroundingsKind = 19;

    SHmsCollItem() = default;
    SHmsCollItem(const SHmsCollItem&) = delete;
    ~SHmsCollItem();

    static constexpr u32 MaskOfGroup(u32 group) { return group >= 1 && group <= 8 ? 1u << (group - 1) : 0; }
    u32 GetGroupMask() const { return MaskOfGroup(m_Group); }
    u32 GetGroup() const { return m_Group; }
    void SetGroup(u32 group) { m_Group = group; }
    u32 GetKind() const { return m_Kind; }
    EHmsCollCategory GetCategory() const { return m_Category; }

    GmIso4 Location, PrevLocation;
    void* UserData = nullptr;
    SHmsDynaItem* DynaItem = nullptr; // the body that moves this item
    bool IsFlaggedForDisplay = false; // CSceneHelperMgrCollision can show only items with this flag; no code sets it
    bool FeelsSlightEdges = false;    // the item also feels edges between faces that are nearly in one plane
    // Called when the item touches another one, if the rule for their groups says so. The callback must neither add nor
    // remove items or bodies, nor call the zone's Update functions.
    std::function<void(u64 timeNs, float dt, SHmsCollContactInfo& contact)> ContactCallback;

private:
    friend class CHmsCollZone;
    std::shared_ptr<const GmSurf> m_Surface;
    u32 m_Kind = 0, m_Group = 0;
    EHmsCollCategory m_Category = EHmsCollCategory::Static;
    u32 m_Index = 0; // the item's index in its list of the zone
    u32 m_FirstLeaf = 0, m_LeafCount = 0;
    u32 m_TreeNode = 0; // the item's node in the tree of its list; only set for moving items that have leaves
};
