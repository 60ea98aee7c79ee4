#pragma once

#include "platform/types.h"

// What a file may have made of its bytes, all in all: unpacked, copied, decoded. It follows from the file's size, for
// files come from strangers, and a small one must not fill the memory. One that asks for more counts as damaged.
class CFileBudget {
public:
    static constexpr u64 kFloor = 128 << 20, kTimes = 32; // real files need far less
    static constexpr u32 kMaxObjects = 50000;             // with the copies that are made of them

    explicit CFileBudget(u64 fileSize = 0, u64 floor = kFloor) : m_Bytes(floor + kTimes * fileSize) {}
    static CFileBudget Unlimited()
    {
        CFileBudget budget(0, ~u64(0));
        budget.m_Objects = ~u32(0);
        return budget;
    }

    u64 GetBytesLeft() const { return m_Bytes; }
    bool Take(u64 bytes) { return bytes <= m_Bytes && (m_Bytes -= bytes, true); }
    void Give(u64 bytes) // back: what they were taken for has gone, with its objects
    {
        m_Bytes += bytes;
        m_Objects = kMaxObjects;
    }
    bool TakeObject() { return m_Objects != 0 && m_Objects-- != 0; }

private:
    u64 m_Bytes;
    u32 m_Objects = kMaxObjects;
};
