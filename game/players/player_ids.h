#pragma once

#include "platform/types.h"

#include <array>
#include <vector>

class CGameNetPlayerInfo;

// The numbers by which the machines of a session know its players. The server hands them out, and leaves a range to
// relays. A new connection takes a number, and then a player's record takes it over. From then on, only the record can
// give the number back.
class SNetPlayerIdPool {
public:
    static constexpr u8 kNone = 255, kLastOffered = 250;

    void SetRange(u8 first, u8 last);
    void SetDefaultRange() { SetRange(0, kLastOffered); }
    void ClearRange() { SetRange(kNone, kNone); }
    u32 GetRangeSize() const { return RangeFirst == kNone || RangeLast < RangeFirst ? 0 : RangeLast - RangeFirst + 1; }
    void GetUpperRange(u8* firstAboveRange, u8* lastAboveRange) const; // the range of ids that are left for relays
    bool IsInRange(u8 id) const { return RangeFirst <= id && id <= RangeLast; }

    u8 TakeId(u8 preferred = kNone); // returns kNone if no id is free
    void SetIdPlayer(u8 id, const CGameNetPlayerInfo& player);
    // Gives the id back if `player` holds it. Without `player`, gives it back unless a player's record holds it.
    void ReleaseId(u8 id, const CGameNetPlayerInfo* player = nullptr);
    void FlushReleasedIds(); // makes released ids free again; TakeId returns them last, unless `preferred` names one
    bool IsIdTaken(u8 id) const { return id >= kFirstReservedId || m_IsTaken[id]; }
    bool HasIdPlayer(u8 id) const { return IdPlayers[id] != nullptr; }

private:
    static constexpr u8 kFirstReservedId = 253;

    u8 RangeFirst = kNone, RangeLast = kNone;
    std::vector<u8> FreeIds, ReleasedIds;
    std::array<bool, kFirstReservedId> m_IsTaken = {};
    std::array<const CGameNetPlayerInfo*, 256> IdPlayers = {};
};
inline SNetPlayerIdPool g_PlayerIds;
