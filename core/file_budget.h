#pragma once

#include "platform/types.h"

#include <memory>

// Limits the memory that may be taken for the content of a file: unpacked, copied and decoded. The limit follows from
// the file's size, because files come from strangers, and a small one must not fill the memory. A file that needs more
// is not loaded.
class CFileBudget {
public:
    // A file may take 32 times its size, and 128 MiB more unless the caller gives another `baseBytes`.
    static constexpr u64 kDefaultBaseBytes = 128 << 20, kBytesPerFileByte = 32;
    static constexpr u32 kMaxObjects = 50000; // objects in one file, including the copies that are made of them

    explicit CFileBudget(u64 fileSize = 0, u64 baseBytes = kDefaultBaseBytes)
        : m_BytesLeft(baseBytes + kBytesPerFileByte * fileSize)
    {
    }
    static CFileBudget Unlimited()
    {
        CFileBudget budget(0, kNoLimit);
        budget.m_ObjectsLeft = ~u32(0);
        return budget;
    }

    // Makes the budget of a part, such as a file in an archive. Each part counts its own objects, but its bytes are
    // taken from `whole`. When nothing holds the part any longer, `whole` gets the bytes back, else a game that loads
    // and drops objects for hours would use up the budget.
    static std::shared_ptr<CFileBudget> MakePart(const std::shared_ptr<CFileBudget>& whole)
    {
        const auto giveBack = [whole](CFileBudget* part) {
            whole->Give(kNoLimit - part->m_BytesLeft);
            delete part;
        };
        const std::shared_ptr<CFileBudget> part(new CFileBudget(0, kNoLimit), giveBack);
        part->m_Whole = whole.get();
        return part;
    }

    bool Take(u64 bytes)
    {
        if (bytes > m_BytesLeft || (m_Whole && !m_Whole->Take(bytes))) return false;
        m_BytesLeft -= bytes;
        return true;
    }
    bool TakeObject() { return m_ObjectsLeft != 0 && m_ObjectsLeft-- != 0; }

private:
    static constexpr u64 kNoLimit = ~u64(0);

    void Give(u64 bytes)
    {
        for (CFileBudget* each = this; each; each = each->m_Whole) each->m_BytesLeft += bytes;
    }

    u64 m_BytesLeft;
    u32 m_ObjectsLeft = kMaxObjects;
    CFileBudget* m_Whole = nullptr;
};
