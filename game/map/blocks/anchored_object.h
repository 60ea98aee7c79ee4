#pragma once

#include "core/gm/gm.h"
#include "core/nod_link.h"
#include "game/identifier.h"

#include <optional>

// An item on a map: free, or on an anchor of a block.
class CGameCtnAnchoredObject : public CMwNod {
    MW_CLASS(CGameCtnAnchoredObject, CMwNod)

    CGameCtnAnchoredObject() = default;
    ~CGameCtnAnchoredObject() override;

    // Returns where the item is. Until its map has placed it, that is the place in BlockLocation.
    GmVec3 GetPosition() const;
    GmVec3 GetOffsetInBlock() const { return LocationInBlock.Transl + RelativeOrAbsolutePosition; }
    GmIso4 GetLocationWithoutPivot() const;
    GmIso4 GetLocation() const;
    GmIso4 GetLocationAtPivot(u32 pivot) const; // location of the item's pivot with this number
    GmIso4 GetCubeCenterLocation() const;
    GmIso4 GetSpawnLocation() const;
    bool HasStartPoint() const;

    // Linked items form a group. A link is held by both of its items, and ends when either item is destroyed.
    static void Link(CGameCtnAnchoredObject& a, CGameCtnAnchoredObject& b);
    static void Unlink(CGameCtnAnchoredObject& a, CGameCtnAnchoredObject& b);
    const std::vector<CGameCtnAnchoredObject*>& GetLinkedObjects() const { return m_LinkedObjects; }
    static constexpr s32 kNoGroup = -1;
    // Puts the item into a group. Linked items that have no group join it as well, and so do those linked to them in
    // turn.
    void SetGroupIndex(s32 index);

    // The name and the number of an anchor: "Pole" and 2 if the anchor's tree is named "Anchor_Pole_2/...". Trees whose
    // names do not begin with "Anchor_" are no anchors.
    struct SAnchor {
        static constexpr u32 kAnyIndex = 0xFFFFFFFF; // only for searches
        CMwId Name;
        u32 Index = 0;
        bool operator==(const SAnchor&) const = default;
    };
    static std::optional<SAnchor> ParseAnchorTreeId(CMwId id);

    static constexpr GmNat3 kNoCell{ 0xFFFFFFFF, 0xFFFFFFFF, 0xFFFFFFFF };
    SGameCtnIdentifier Identifier; // identifier of ObjectInfo
    CMwNodRef<CGameCtnObjectInfo> ObjectInfo;
    GmNat3 BlockUnitCoord;
    float Yaw = 0, Pitch = 0, Roll = 0;
    CMwId AnchorTreeId;
    GmVec3 RelativeOrAbsolutePosition; // along the axes of the map: from the anchor, or from the origin for a free item
    u32 PivotIndex = 0;
    CMwNodRef<CGameWaypointSpecialProperty> WaypointSpecialProperty;
    // Where the block is, and where the anchor is from there, both along the axes of the map.
    GmIso4 BlockLocation, LocationInBlock;
    bool IsLocationInitialised = false;
    // Set if the item hangs on another one in an old file. The map then detaches the item from its block, and
    // RelativeOrAbsolutePosition becomes a position on the map.
    bool LinkMark = false;
    s32 GroupIndex = kNoGroup;

private:
    void ArchiveItem(CClassicArchive& archive);
    void ArchiveCell(CClassicArchive& archive);

    std::vector<CGameCtnAnchoredObject*> m_LinkedObjects;
};

// A place on a block where items can stand.
class CGameCtnAnchorPoint : public CMwNod {
    MW_CLASS(CGameCtnAnchorPoint, CMwNod)

    CMwId TreeId;
    CMwNodLink<CGameCtnBlock> Block;
    GmIso4 LocationInBlock;
};
