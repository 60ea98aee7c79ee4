#pragma once

#include "game/map/blocks/block.h"

#include <deque>
#include <list>
#include <unordered_map>

// Blocks in the order in which they came, each one once.
class CBlockQueue {
public:
    bool Push(CGameCtnBlock& block);         // false when it is there already
    bool Remove(const CGameCtnBlock& block); // false when `block` is not in the queue
    bool Contains(const CGameCtnBlock& block) const { return m_Places.contains(&block); }
    CMwNodRef<CGameCtnBlock> Pop(); // null when empty
    bool IsEmpty() const { return m_Blocks.empty(); }
    auto begin() const { return m_Blocks.begin(); }
    auto end() const { return m_Blocks.end(); }

private:
    using Blocks = std::list<CMwNodRef<CGameCtnBlock>>;
    Blocks m_Blocks;
    std::unordered_map<const CGameCtnBlock*, Blocks::iterator> m_Places;
};

// The changes that the scene of a map has yet to show. When the game updates that scene, it first rebuilds blocks,
// except those that are also added or removed; then it adds blocks, removes blocks, and removes the queued mobils.
// Requests that cancel each other never reach the scene.
class CMapSceneQueues {
public:
    // Requests for blocks return whether they were added to a queue. A request that cancels another is not added.
    bool QueueBlockToAdd(CGameCtnBlock* block);
    bool QueueBlockToRemove(CGameCtnBlock* block);
    bool QueueBlockToRebuild(CGameCtnBlock* block);
    void QueueMobilToRemove(CSceneMobil& mobil);

    // Requests in their order. Null when none is left.
    CMwNodRef<CGameCtnBlock> PopBlockToAdd() { return m_BlocksToAdd.Pop(); }
    CMwNodRef<CGameCtnBlock> PopBlockToRemove() { return m_BlocksToRemove.Pop(); }
    CMwNodRef<CGameCtnBlock> PopBlockToRebuild() { return m_BlocksToRebuild.Pop(); }
    CSceneMobil* PeekMobilToUpdate() const;
    void PopMobilToUpdate();

    const CBlockQueue& GetBlocksToAdd() const { return m_BlocksToAdd; }
    const CBlockQueue& GetBlocksToRemove() const { return m_BlocksToRemove; }
    const CBlockQueue& GetBlocksToRebuild() const { return m_BlocksToRebuild; }

    bool WillShow(const CGameCtnBlock& block) const; // whether the scene shows the block once these queues are empty

private:
    CBlockQueue m_BlocksToAdd, m_BlocksToRemove, m_BlocksToRebuild;
    std::deque<CMwNodRef<CSceneMobil>> m_MobilsToRemove;
};
