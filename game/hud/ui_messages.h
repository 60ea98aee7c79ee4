#pragma once

#include "platform/types.h"

#include <map>
#include <memory>
#include <vector>

class CGamePlaygroundUILayer;
struct SGameUIValues;

// What a player's screen shows, as bytes. Only the difference from the former message is sent.
struct SGameUIMessage {
    static constexpr u32 kMaxSize = 0x9FFFFF;

    std::vector<u8> Bytes;
    u32 Crc = 0;
};
using SGameUIMessageRef = std::shared_ptr<const SGameUIMessage>;

// Turns one message into the next: `Bytes` is the next message as a zlib stream, with the former message as its
// dictionary.
struct SGameUIDifference {
    static constexpr u32 kMaxSize = 0x100000;

    u32 FormerCrc = 0, Crc = 0;
    std::vector<u8> Bytes;
};

// The messages that a server sends in one frame. Each is made once for all players who see the same. Build and Compare
// return null if enough work was done in this frame: the next frame goes on with it.
class CGameUIMessages {
public:
    SGameUIMessageRef Build(SGameUIValues values, std::span<CGamePlaygroundUILayer* const> layers);
    // Returns a difference without bytes if it is too large to be sent.
    const SGameUIDifference* Compare(const SGameUIMessageRef& former, const SGameUIMessageRef& next);

private:
    bool IsEnough() const { return m_PackedSize >= 0x40000; }

    // The keys are the values and the last changes of the layers, which tell all messages apart.
    std::map<std::pair<std::vector<u8>, std::vector<u64>>, SGameUIMessageRef> m_Messages;
    std::map<std::pair<SGameUIMessageRef, SGameUIMessageRef>, SGameUIDifference> m_Differences;
    // the first object of each message, by checksum: equal messages of different frames are different objects
    std::map<u32, SGameUIMessageRef> m_Formers;
    size_t m_PackedSize = 0;
};
