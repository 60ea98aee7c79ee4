#pragma once

#include "core/buffer.h"
#include "core/id.h"
#include "core/nod.h"
#include "game/map/cells.h"

#include <array>

// One cell of a block model: what meets its neighbours, what may hold it up, and the ground it stands on. Directions
// are the block's own, before a placed one is turned.
class CGameCtnBlockUnitInfo : public CMwNod {
    MW_CLASS(CGameCtnBlockUnitInfo, CMwNod)

    CGameCtnBlockUnitInfo() = default;
    CGameCtnBlockUnitInfo(const GmNat3& offset, u32 acceptPylons, u32 placePylons);
    CGameCtnBlockUnitInfo(const CGameCtnBlockUnitInfo& source); // without its ground and the directions of its clips

    CMwNodRef<CGameCtnBlockInfoClip> GetClip(u32 side) const; // null for none of the six sides
    void SetClip(u32 side, const CMwNodRef<CGameCtnBlockInfoClip>& clip);
    // What a block that is turned to a direction shows on a side of the world.
    CMwNodRef<CGameCtnBlockInfoClip> GetClipForDir(u32 side, u32 blockDir) const;
    CMwNodRef<CGameCtnBlockInfoPylon> GetPylonForDir(u32 side, u32 blockDir) const;
    CMwNodRef<CGameCtnBlockInfoPylon> GetFirstPylon() const;

    u32 AcceptPylons = 0, PlacePylons = 0; // two positions for each side, as bits
    bool Underground = false;
    CFastArray<CMwNodRef<CGameCtnBlockInfoClip>> Clips{ 4 }; // by direction, like all lists here
    CMwNodRef<CGameCtnBlockInfoClip> TopClip, BottomClip;
    CFastArray<CMwNodRef<CGameCtnBlockInfoPylon>> Pylons{ 4 };
    GmNat3 Offset; // of the cell within the block
    CMwId TerrainZoneId;
    u32 TerrainZoneIndex = 5; // the zone's piece, and its direction
    ECardinalDir TerrainZoneDir = kNorth;
    CMwNodRef<CGameCtnBlockInfo> ReplacementBlockInfo; // may take the block's place here
    EMultiDir ReplacementDir = EMultiDir::Same;
    u32 ReplacementIndex = 0; // its variant
    CMwId TerrainModifierId;
    bool UnitFlag = false; // placed blocks count these cells
    struct SSideParam {
        bool Enabled = true;
        s32 Value = 0;
    };
    std::array<SSideParam, 4> SideParams;
    CMwNodRef<CGameCtnBlockUnitInfo> OriginalBlockUnitInfo; // of a block that was made from a macroblock
    CMwNodRef<CGameCtnBlockInfo> PillarBlockInfo;           // drawn below the cell
    ECardinalDir PillarDir = kNorth, TopClipDir = kNorth, BottomClipDir = kNorth;

private:
    void SetOriginal(CGameCtnBlockUnitInfo* original);
    void RemoveClip(u32 side);
    void RemovePylon(u32 side);
};
