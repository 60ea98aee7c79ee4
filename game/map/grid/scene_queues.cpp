/*
 * Keeps the order of blocks in a list and finds their places through a map, so a block can leave
 * the middle of a queue without a search. The queues for adding and removing cancel each other: a
 * block is never in both.
 */
#include "game/map/grid/scene_queues.h"

#include "scene/objects/mobil.h"

bool CBlockQueue::Push(CGameCtnBlock& block)
{
    if (Contains(block)) return false;
    m_Places.emplace(&block, m_Blocks.emplace(m_Blocks.end(), &block));
    return true;
}

bool CBlockQueue::Remove(const CGameCtnBlock& block)
{
    const auto found = m_Places.find(&block);
    if (found == m_Places.end()) return false;
    // Copied first, because erasing from m_Places invalidates `found`.
    const auto place = found->second;
    m_Places.erase(found);
    m_Blocks.erase(place); // this may destroy the block
    return true;
}

CMwNodRef<CGameCtnBlock> CBlockQueue::Pop()
{
    if (IsEmpty()) return {};
    // Keeps the block alive while Remove drops the queue's reference.
    const CMwNodRef<CGameCtnBlock> block = m_Blocks.front();
    Remove(*block);
    return block;
}

bool CMapSceneQueues::WillShow(const CGameCtnBlock& block) const
{
    return m_BlocksToAdd.Contains(block) || (block.SceneIndex != -1 && !m_BlocksToRemove.Contains(block));
}

bool CMapSceneQueues::QueueBlockToAdd(CGameCtnBlock* block)
{
    // Cancelling a pending removal is enough: the block is still in the scene. The result is then
    // false.
    return block && !block->IsCovered && !WillShow(*block) && !m_BlocksToRemove.Remove(*block) &&
           m_BlocksToAdd.Push(*block);
}

bool CMapSceneQueues::QueueBlockToRemove(CGameCtnBlock* block)
{
    return block && WillShow(*block) && !m_BlocksToAdd.Remove(*block) && m_BlocksToRemove.Push(*block);
}

bool CMapSceneQueues::QueueBlockToRebuild(CGameCtnBlock* block)
{
    // Only a block that is already in the scene can be rebuilt.
    return block && block->SceneIndex != -1 && m_BlocksToRebuild.Push(*block);
}

void CMapSceneQueues::QueueMobilToRemove(CSceneMobil& mobil) { m_MobilsToRemove.emplace_back(&mobil); }

CSceneMobil* CMapSceneQueues::PeekMobilToUpdate() const
{
    return m_MobilsToRemove.empty() ? nullptr : m_MobilsToRemove.front().Get();
}

void CMapSceneQueues::PopMobilToUpdate()
{
    if (!m_MobilsToRemove.empty()) m_MobilsToRemove.pop_front();
}
