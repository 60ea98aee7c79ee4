#pragma once

#include "platform/types.h"

#include <map>
#include <memory>
#include <vector>

class CGamePlaygroundUILayer;
struct SGameUIValues;

// What a player's screen shows, as bytes. The server sends only how a snapshot differs from the last one that it has
// sent to this player.
struct SGameUISnapshot {
    static constexpr u32 kMaxSize = 0x9FFFFF;

    std::vector<u8> UnpackedBytes;
    u32 Crc = 0;
};
using SGameUISnapshotRef = std::shared_ptr<const SGameUISnapshot>;

// Turns one snapshot into the next: `Bytes` is the next one as a zlib stream, with the former one as its dictionary.
struct SGameUIDifference {
    static constexpr u32 kMaxSize = 0x100000;

    u32 FormerCrc = 0, Crc = 0;
    std::vector<u8> Bytes;
};

// The snapshots that a server makes in one frame, and how they differ from those that the players already have. Each
// snapshot and each difference is made once for all players who need it. Once enough work was done in this frame,
// BuildIfBudgetAllows and CompareIfBudgetAllows return null for what is not made yet. The caller then asks again in the
// next frame.
class CGameUISnapshots {
public:
    SGameUISnapshotRef BuildIfBudgetAllows(SGameUIValues values, std::span<CGamePlaygroundUILayer* const> layers);
    // Returns a difference without bytes if it is too large to be sent.
    const SGameUIDifference* CompareIfBudgetAllows(const SGameUISnapshotRef& former, const SGameUISnapshotRef& next);

private:
    bool IsFrameBudgetSpent() const { return m_SizeBeforePacking >= 0x40000; }

    // Each key holds the SGameUIValues as bytes, and GetLastChange of each layer. Equal keys mean equal snapshots.
    std::map<std::pair<std::vector<u8>, std::vector<u64>>, SGameUISnapshotRef> m_Snapshots;
    std::map<std::pair<SGameUISnapshotRef, SGameUISnapshotRef>, SGameUIDifference> m_Differences;
    // Players who have seen the same may have equal snapshots in different objects. CompareIfBudgetAllows then uses the
    // first of these objects for all of them, so that each difference is packed only once. m_Formers finds this object
    // by its checksum.
    std::map<u32, SGameUISnapshotRef> m_Formers;
    size_t m_SizeBeforePacking = 0;
};
