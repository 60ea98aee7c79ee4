#pragma once

#include "game/map/blocks/block.h"

// The bases of a map: groups of blocks to which the scene can give colours. A base consists of blocks that touch each
// other and whose models are conductors or generators, with at least one generator. UpdateAndFindExtraGenerator finds
// the bases, and the other functions return what it has found last.
class CMapBases {
public:
    static constexpr u32 kMaxCount = 15; // further bases are ignored
    static constexpr s32 kNoBase = -1;

    // Finds the bases. Returns true if a base has more than one generator.
    bool UpdateAndFindExtraGenerator(const CGameCtnChallenge& map);

    struct SBase {
        std::vector<CMwNodRef<CGameCtnBlock>> Blocks;
        // Objects of the traffic whose zone is a single square on this base.
        std::vector<CMwNodRef<CGameCtnChallengeTrafficElemDesc>> ElemDescs;
    };
    struct SWaypointBlock {
        CMwNodRef<CGameCtnBlock> Block;
        s32 Base = kNoBase;
    };
    const std::vector<SBase>& GetBases() const { return m_Bases; }
    // Waypoints, but not those that are only a start. Turret generators have a list of their own. `Base` is kNoBase for
    // blocks that belong to no base.
    const std::vector<SWaypointBlock>& GetWaypointBlocks() const { return m_WaypointBlocks; }
    const std::vector<SWaypointBlock>& GetTurretGenerators() const { return m_TurretGenerators; }

    // Returns for each block the number of its base, counted from 1. Blocks that belong to no base are left out. Free
    // clips have the same number as the block that they close.
    std::unordered_map<const CGameCtnBlock*, u8> GetBaseNumbers(const CGameCtnChallenge& map) const;

private:
    using BasesOfBlocks = std::unordered_map<const CGameCtnBlock*, s32>;
    void ListWaypoints(const CGameCtnChallenge& map, const BasesOfBlocks& bases);
    void AssignTrafficToBases(const CGameCtnChallenge& map, const BasesOfBlocks& bases);

    std::vector<SBase> m_Bases;
    std::vector<SWaypointBlock> m_WaypointBlocks, m_TurretGenerators;
};
