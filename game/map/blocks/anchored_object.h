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

    // Where it is. Its map places it; until then it stands where its block does.
    GmVec3 GetPosition() const;
    GmVec3 GetOffsetInBlock() const { return LocationInBlock.Transl + RelativeOrAbsolutePosition; }
    GmIso4 GetLocationWithoutPivot() const;
    GmIso4 GetLocation() const;
    GmIso4 GetLocationAtPivot(u32 pivot) const; // as if it stood on another one
    GmIso4 GetCubeCenterLocation() const;
    GmIso4 GetSpawnLocation() const;
    bool HasStartPoint() const;

    // Linked items make a group. Each link stands in both, and goes with either.
    static void Link(CGameCtnAnchoredObject& a, CGameCtnAnchoredObject& b);
    static void Unlink(CGameCtnAnchoredObject& a, CGameCtnAnchoredObject& b);
    const std::vector<CGameCtnAnchoredObject*>& GetLinkedObjects() const { return m_LinkedObjects; }
    static constexpr s32 kNoGroup = -1;
    void SetGroupIndex(s32 index); // also of all that it leads to and that have none

    // An anchor has its name and a number in the name of its tree: "Anchor_Pole_2/...". Null for other trees.
    struct SAnchor {
        CMwId Name;
        u32 Index = 0;
        bool operator==(const SAnchor&) const = default;
    };
    static std::optional<SAnchor> ParseAnchorTreeId(CMwId id);

    static constexpr GmNat3 kNoCell{ 0xFFFFFFFF, 0xFFFFFFFF, 0xFFFFFFFF };
    SGameCtnIdentifier Identifier; // of its description
    CMwNodRef<CGameCtnObjectInfo> ObjectInfo;
    GmNat3 BlockUnitCoord;
    float Yaw = 0, Pitch = 0, Roll = 0;
    CMwId AnchorTreeId;
    GmVec3 RelativeOrAbsolutePosition; // from the anchor, when there is one
    u32 PivotIndex = 0;
    CMwNodRef<CGameWaypointSpecialProperty> WaypointSpecialProperty;
    GmIso4 BlockLocation, LocationInBlock; // of the anchor
    bool IsLocationInitialised = false;
    bool LinkMark = false; // from a file whose items all had absolute positions
    s32 GroupIndex = kNoGroup;

private:
    void ArchivePlace(CClassicArchive& archive);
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
