#pragma once

#include "core/buffer.h"
#include "core/id.h"
#include "core/nod.h"
#include "game/map/cells.h"

#include <array>

// One cell of a block model: the clips that meet its neighbours, the pylons that may hold it up, and the ground it
// stands on. Directions are those of the model, before a placed block is turned.
class CGameCtnBlockUnitInfo : public CMwNod {
    MW_CLASS(CGameCtnBlockUnitInfo, CMwNod)

    CGameCtnBlockUnitInfo() = default;
    CGameCtnBlockUnitInfo(const GmNat3& offset, u32 acceptPylons, u32 placePylons);
    // Copies all but the ground, TerrainModifierId, UnitFlag, SideParams, TopClipDir and BottomClipDir.
    CGameCtnBlockUnitInfo(const CGameCtnBlockUnitInfo& source);

    CMwNodRef<CGameCtnBlockInfoClip> GetClip(u32 side) const; // null if the side has no clip or does not exist
    void SetClip(u32 side, const CMwNodRef<CGameCtnBlockInfoClip>& clip);
    // GetClipForDir and GetPylonForDir return what a block that is turned to `blockDir` has on a side of the world.
    CMwNodRef<CGameCtnBlockInfoClip> GetClipForDir(u32 side, u32 blockDir) const;
    CMwNodRef<CGameCtnBlockInfoPylon> GetPylonForDir(u32 side, u32 blockDir) const;
    CMwNodRef<CGameCtnBlockInfoPylon> GetFirstPylon() const;

    u32 AcceptPylons = 0, PlacePylons = 0; // two positions for each side, as bits
    bool Underground = false;
    CFastArray<CMwNodRef<CGameCtnBlockInfoClip>> Clips{ 4 }; // one entry for each direction, as in all lists here
    CMwNodRef<CGameCtnBlockInfoClip> TopClip, BottomClip;
    CFastArray<CMwNodRef<CGameCtnBlockInfoPylon>> Pylons{ 4 };
    GmNat3 Offset; // where the cell lies within the block
    CMwId TerrainZoneId;
    u32 TerrainZoneIndex = 5; // the piece of ground, by its number in the zone's block model
    ECardinalDir TerrainZoneDir = kNorth;
    CMwNodRef<CGameCtnBlockInfo> ReplacementBlockInfo; // the block in this cell that the new block must replace
    EAllowedDirs ReplacementDir = EAllowedDirs::Same;
    u32 ReplacementIndex = 0; // the variant of ReplacementBlockInfo
    CMwId TerrainModifierId;
    bool UnitFlag = false; // true: authors of maps can choose a deck of event cards for a block with this cell
    struct SSideParam {
        bool Enabled = true;
        s32 Value = 0;
    };
    std::array<SSideParam, 4> SideParams;
    CMwNodRef<CGameCtnBlockUnitInfo> OriginalBlockUnitInfo; // for roads in a macroblock: a copy of the road's own cell
    CMwNodRef<CGameCtnBlockInfo> PillarBlockInfo;           // the pillar that stands below the cell
    ECardinalDir PillarDir = kNorth, TopClipDir = kNorth, BottomClipDir = kNorth;

private:
    void SetOriginal(CGameCtnBlockUnitInfo* original);
    void RemoveClip(u32 side);
    void RemovePylon(u32 side);
};
