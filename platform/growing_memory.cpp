#include "platform/growing_memory.h"

#include <algorithm>
#include <bit>

#include <sys/mman.h>

constexpr size_t kLeastSize = 1 << 20;       // what stays untouched costs nothing
constexpr size_t kWorthLargePages = 8 << 20; // they come 500 times less often, but each is cleared whole

CHostGrowingMemory::~CHostGrowingMemory()
{
    if (m_Data) munmap(m_Data, m_Size);
}

bool CHostGrowingMemory::Grow(size_t size)
{
    size = std::bit_ceil(std::max(size, kLeastSize));
    void* const data = m_Data ? mremap(m_Data, m_Size, size, MREMAP_MAYMOVE)
                              : mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    if (data == MAP_FAILED) return false;
    if (size >= kWorthLargePages) madvise(data, size, MADV_HUGEPAGE);
    m_Data = static_cast<u8*>(data);
    m_Size = size;
    return true;
}
