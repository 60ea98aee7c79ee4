/*
 * Hands out player ids and takes them back in two steps: ReleaseId parks an id in ReleasedIds, and
 * FlushReleasedIds lets TakeId give it out again. The marks in m_IsTaken outlast SetRange, so a
 * new range leaves out ids that are still in use.
 */
#include "game/players/player_ids.h"

#include <algorithm>

void SNetPlayerIdPool::SetRange(u8 first, u8 last)
{
    RangeFirst = first;
    RangeLast = last;
    FreeIds.clear();
    ReleasedIds.clear();
    if (first == kNone) return;
    for (u32 id = first; id <= last && id < kFirstReservedId; ++id)
        if (!m_IsTaken[id]) FreeIds.push_back(u8(id));
}

void SNetPlayerIdPool::GetUpperRange(u8* firstAboveRange, u8* lastAboveRange) const
{
    const bool isLeft = RangeFirst == kNone || RangeLast < kLastOffered;
    *firstAboveRange = !isLeft ? kNone : RangeFirst == kNone ? 0 : RangeLast + 1;
    *lastAboveRange = isLeft ? kLastOffered : kNone;
}

u8 SNetPlayerIdPool::TakeId(u8 preferred)
{
    if (FreeIds.empty()) return kNone;
    auto taken = std::ranges::find(FreeIds, preferred);
    // If the preferred id is not free, the last entry is taken, which is the highest one after
    // SetRange.
    if (taken == FreeIds.end()) --taken;
    const u8 id = *taken;
    FreeIds.erase(taken);
    m_IsTaken[id] = true;
    return id;
}

void SNetPlayerIdPool::SetIdPlayer(u8 id, const CGameNetPlayerInfo& player)
{
    IdPlayers[id] = &player;
    if (IsIdTaken(id)) return;
    // TakeId marks the ids that it gives as taken. An id from elsewhere, such as another machine, is marked here.
    m_IsTaken[id] = true;
    std::erase(FreeIds, id);
    std::erase(ReleasedIds, id);
}

void SNetPlayerIdPool::ReleaseId(u8 id, const CGameNetPlayerInfo* player)
{
    if (IdPlayers[id] != player) return;
    IdPlayers[id] = nullptr;
    if (id >= kFirstReservedId || !m_IsTaken[id]) return;
    m_IsTaken[id] = false;
    if (IsInRange(id)) ReleasedIds.push_back(id);
}

void SNetPlayerIdPool::FlushReleasedIds()
{
    // Ids released as 4, then 9, go to the front as 9, 4. TakeId takes from the back, so 4 is
    // reused before 9.
    FreeIds.insert(FreeIds.begin(), ReleasedIds.rbegin(), ReleasedIds.rend());
    ReleasedIds.clear();
}
