/*
 * Measures the heap and hands out zeroed pages straight from the system, each block with its size,
 * which munmap needs.
 */
#include "platform/host_memory.h"

#include <malloc.h>
#include <sys/mman.h>

u64 GetHostAllocatedBytes()
{
    const struct mallinfo2 heap = mallinfo2();
    // Big blocks that malloc maps on their own are counted in hblkhd only.
    return heap.uordblks + heap.hblkhd;
}

void SHostBlockRelease::operator()(void* block) const { munmap(block, Size); }

SHostBlock TryAllocate(size_t size)
{
    void* const block = mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    return SHostBlock(block == MAP_FAILED ? nullptr : block, { size });
}
