#pragma once

#include "platform/types.h"

#include <deque>

enum class ENetChannel : u8 { Tcp = 1, Udp = 2 };

// Adds up the bytes that were sent or received lately. The owner of this object calls Expire to drop the older bytes
// from the sum.
class CNetTransferInfoQueue {
public:
    void Push(u32 size, ENetChannel channel, u32 now);
    void Expire(u32 oldest);
    u32 GetTotal() const { return m_Tcp + m_Udp; }
    u32 GetTotal(ENetChannel channel) const { return channel == ENetChannel::Tcp ? m_Tcp : m_Udp; }

private:
    struct SEntry {
        u32 Size, Time;
        ENetChannel Channel;
    };
    u32& TotalOf(ENetChannel channel) { return channel == ENetChannel::Tcp ? m_Tcp : m_Udp; }

    std::deque<SEntry> m_Entries;
    u32 m_Tcp = 0, m_Udp = 0;
};
