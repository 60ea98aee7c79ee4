#pragma once

#include "platform/types.h"

#include <memory>

// What a file may have made of its bytes, all in all: unpacked, copied, decoded. It follows from the file's size, for
// files come from strangers, and a small one must not fill the memory. One that asks for more is not loaded.
class CFileBudget {
public:
    static constexpr u64 kFloor = 128 << 20, kTimes = 32; // real files need far less
    static constexpr u32 kMaxObjects = 50000;             // with the copies that are made of them

    explicit CFileBudget(u64 fileSize = 0, u64 floor = kFloor) : m_Bytes(floor + kTimes * fileSize) {}
    static CFileBudget Unlimited()
    {
        CFileBudget budget(0, kAll);
        budget.m_Objects = ~u32(0);
        return budget;
    }

    // For a file in an archive. Objects are counted for each file; bytes are the archive's, until the last who holds
    // the part lets go of it: all evening long objects come and go.
    static std::shared_ptr<CFileBudget> MakePart(const std::shared_ptr<CFileBudget>& whole)
    {
        const auto giveBack = [whole](CFileBudget* part) {
            whole->Give(kAll - part->m_Bytes);
            delete part;
        };
        const std::shared_ptr<CFileBudget> part(new CFileBudget(0, kAll), giveBack);
        part->m_Whole = whole.get();
        return part;
    }

    bool Take(u64 bytes)
    {
        if (bytes > m_Bytes || (m_Whole && !m_Whole->Take(bytes))) return false;
        m_Bytes -= bytes;
        return true;
    }
    bool TakeObject() { return m_Objects != 0 && m_Objects-- != 0; }

private:
    static constexpr u64 kAll = ~u64(0);

    void Give(u64 bytes)
    {
        for (CFileBudget* each = this; each; each = each->m_Whole) each->m_Bytes += bytes;
    }

    u64 m_Bytes;
    u32 m_Objects = kMaxObjects;
    CFileBudget* m_Whole = nullptr;
};
