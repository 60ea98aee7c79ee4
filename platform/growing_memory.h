#pragma once

#include "platform/types.h"

// Room for bytes that grows without their being copied: the host moves its pages. For hundreds of megabytes.
class CHostGrowingMemory {
public:
    CHostGrowingMemory() = default;
    CHostGrowingMemory(const CHostGrowingMemory&) = delete;
    CHostGrowingMemory& operator=(const CHostGrowingMemory&) = delete;
    ~CHostGrowingMemory();

    bool Reserve(size_t size) { return size <= m_Size || Grow(size); } // false when the host has no more
    u8* GetData() const { return m_Data; }

private:
    bool Grow(size_t size);

    u8* m_Data = nullptr;
    size_t m_Size = 0;
};
