#pragma once

#include "core/buffer.h"
#include "core/id.h"
#include "core/nod_link.h"

#include <algorithm>

enum class EZoneWaterType : u32 { None, Deep, Shallow };
template <> inline constexpr SMwEnum EnumOf<EZoneWaterType> = { "EZoneWaterType::", { "None", "Deep", "Shallow" } };

inline const CMwId kVoidZoneId("Void"); // the parent of the frontiers that lead from the void to flat ground

// Returns `nod`, which must be null or a block model of any kind, as a reference to a block model.
inline CMwNodRef<CGameCtnBlockInfo> AsBlockInfoUnchecked(CMwNod* nod)
{
    CMwNodRef<CGameCtnBlockInfo> blockInfo;
    blockInfo.SetNod(nod);
    return blockInfo;
}

// One kind of ground. The zones of an environment belong to its collection, which also links them to each other; maps
// name them by their ids.
class CGameCtnZone : public CMwNod {
    MW_CLASS(CGameCtnZone, CMwNod)

    CMwId* GetIdPtr() override { return &ZoneId; }

    virtual CMwNodRef<CGameCtnBlockInfo> GetBlockInfo() const { return {}; } // the block that covers the zone's ground
    // how many levels a frontier rises from its parent to its child; 0 for other zones
    virtual s32 GetHeightChange() const { return 0; }
    virtual s32 GetBlockYOffset() const { return 0; } // how many levels above the parent zone the zone's block begins
    u32 GetAbsHeightChange() const { return GetHeightChange() < 0 ? 0u - GetHeightChange() : GetHeightChange(); }

    static constexpr u32 kNoHeight = 0xFFFFFFFF;

    CMwId ZoneId, SurfaceId;
    float VisualTopGroundHeight = 0;
    EZoneWaterType WaterType = EZoneWaterType::None;
    bool IsLargeZone = false;
    u32 Height = kNoHeight;               // how many levels the zone's block model has
    u32 RaiseHeight = 0, LowerHeight = 0; // old frontiers: how far the ground rises or sinks there
    bool IsSetAside = false;              // the collection does not find this zone by its id
};

// Flat ground of one kind, with the models of its cover and of the clips, roads and pylons on it.
class CGameCtnZoneFlat : public CGameCtnZone {
    MW_CLASS(CGameCtnZoneFlat, CGameCtnZone)

    CGameCtnZoneFlat() { Height = 1; }
    CMwNodRef<CGameCtnBlockInfo> GetBlockInfo() const override;

    CMwNodRef<CGameCtnBlockInfoFlat> BlockInfoFlat;
    CMwNodRef<CGameCtnBlockInfoClip> BlockInfoClip;
    CMwNodRef<CGameCtnBlockInfoRoad> BlockInfoRoad;
    CMwNodRef<CGameCtnBlockInfoPylon> BlockInfoPylon;
    bool GroundOnly = false;
};

enum class EZoneFusionType : u32 { Included, Overlap };
template <> inline constexpr SMwEnum EnumOf<EZoneFusionType> = { "EZoneFusionType::", { "Included", "Overlap" } };

// Belongs to a frontier, and names another one. When the editor places the ground of the first, the ground of the other
// need not make way.
class CGameCtnZoneFusionInfo : public CMwNod {
    MW_CLASS(CGameCtnZoneFusionInfo, CMwNod)

    CMwId CompatibleZoneId;
    EZoneFusionType FusionType = EZoneFusionType::Included;
};

// The strip between two kinds of flat ground, the parent and the child. The child may lie on another level.
class CGameCtnZoneFrontier : public CGameCtnZone {
    MW_CLASS(CGameCtnZoneFrontier, CGameCtnZone)

    CGameCtnZoneFrontier() = default;
    CGameCtnZoneFrontier(CMwId zoneId, CMwId parentZoneId, CMwId childZoneId,
                         const CMwNodRef<CGameCtnBlockInfoFrontier>& blockInfo, u32 height, s32 heightChange,
                         s32 yOffset);
    CMwNodRef<CGameCtnBlockInfo> GetBlockInfo() const override;
    s32 GetHeightChange() const override { return ParentToChildHeightChange; }
    s32 GetBlockYOffset() const override { return BlockYOffsetFromParent; }
    bool IsFromVoid() const { return ParentZoneId == kVoidZoneId; }
    s32 GetPositiveHeightChange() const { return std::max(ParentToChildHeightChange, 0); }
    void SetHeightChange(s32 change);
    void OnArchiveRead() override;

    CMwNodRef<CGameCtnBlockInfoFrontier> BlockInfoFrontier;
    CMwId ParentZoneId, ChildZoneId;
    CMwNodLink<CGameCtnZoneFlat> ParentZone, ChildZone; // found by their ids when the collection is loaded
    s32 ParentToChildHeightChange = 0;
    s32 BlockYOffsetFromParent = 0;
    // True until a file has told ParentToChildHeightChange. If the file lacks it, OnArchiveRead computes it from
    // RaiseHeight or LowerHeight.
    bool IsLegacyHeightPending = true;
    bool FrontierParentBorder_AcceptPylons = false;
    bool FrontierChildBorder_AcceptPylons = false;
    bool FrontierTransitionMiddle_AcceptPylons = false;
    bool FrontierStraightMiddle_AcceptPylons = false;
    CFastBuffer<CMwNodRef<CGameCtnZoneFusionInfo>> CompatibleZones;
};
