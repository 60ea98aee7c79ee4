#pragma once

#include "net/form/transfer_rate.h"

#include <functional>
#include <map>
#include <optional>
#include <vector>

// Called when bytes of a message have been sent, or a datagram of it was dropped.
using FNetSent = std::function<void(u32 bytes, ENetChannel channel)>;

struct SNetWaiting {
    size_t Bytes = 0;
    u32 Since = 0; // real time when the oldest message joined the queue
};

// The messages that wait to be sent by TCP. The smallest priority goes first, but each message that joins moves those
// before it up by one, so that none waits for ever. The message that is being sent is never overtaken.
class CNetSendQueue {
public:
    struct SEntry {
        std::vector<u8> Bytes;
        FNetSent OnBytesSent;
        u32 JoinTime = 0; // the real time at which the message came into the queue
        size_t Sent = 0;
    };

    void Push(u32 priority, std::vector<u8> bytes, FNetSent onBytesSent, u32 now = 0);
    SEntry* GetFirst() { return m_First ? &*m_First : nullptr; }
    void PopFirst();
    void Clear();
    u32 GetCount() const { return u32(m_RestByAgedPriority.size()) + m_First.has_value(); }
    size_t GetMemorySize() const { return m_MemorySize; }
    SNetWaiting GetWaiting() const;

private:
    static size_t SizeOf(const SEntry& entry) { return sizeof entry + entry.Bytes.size(); }

    std::optional<SEntry> m_First;
    // sorted by priority plus the value that m_JoinCount had when the entry was pushed, so that no entry waits for ever
    std::multimap<u64, SEntry> m_RestByAgedPriority;
    u64 m_JoinCount = 0;
    size_t m_MemorySize = 0;
};
