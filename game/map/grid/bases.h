#pragma once

#include "game/map/blocks/block.h"

// The bases of a map, of which teams take possession: conductors and generators that touch each other, with a generator
// at least. They are those of the last update.
class CMapBases {
public:
    static constexpr u32 kMaxCount = 15; // those found first
    static constexpr s32 kNoBase = -1;

    // Whether one of them has more than one generator.
    bool Update(const CGameCtnChallenge& map);

    struct SBase {
        std::vector<CMwNodRef<CGameCtnBlock>> Blocks;
        std::vector<CMwNodRef<CGameCtnChallengeTrafficElemDesc>> ElemDescs; // whose zone is one square of it
    };
    struct SMember {
        CMwNodRef<CGameCtnBlock> Block;
        s32 Base = kNoBase;
    };
    const std::vector<SBase>& GetBases() const { return m_Bases; }
    const std::vector<SMember>& GetWaypointBlocks() const { return m_WaypointBlocks; } // in a base or not
    const std::vector<SMember>& GetTurretGenerators() const { return m_TurretGenerators; }

    // The base that colours a block, counted from 1: blocks that are not in here have no colour. Free clips have that
    // of the block that they close.
    std::unordered_map<const CGameCtnBlock*, u8> GetColourIndexes(const CGameCtnChallenge& map) const;

private:
    using BasesOfBlocks = std::unordered_map<const CGameCtnBlock*, s32>;
    void SortWaypoints(const CGameCtnChallenge& map, const BasesOfBlocks& bases);
    void AttachElemDescs(const CGameCtnChallenge& map, const BasesOfBlocks& bases);

    std::vector<SBase> m_Bases;
    std::vector<SMember> m_WaypointBlocks, m_TurretGenerators;
};
