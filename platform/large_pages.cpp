// Large lists lie on the host's large pages: with small ones, converting a big mesh spends more time on being given
// its memory than on the mesh.

#include <cstdint>
#include <cstdlib>
#include <new>

#include <sys/mman.h>

void* operator new(size_t size)
{
    constexpr uintptr_t kPage = 0x1000, kLargePage = 0x200000;
    void* const block = std::malloc(size ? size : 1);
    if (!block) throw std::bad_alloc();
    if (size >= kLargePage) { // mere advice, which a host may refuse
        const uintptr_t start = reinterpret_cast<uintptr_t>(block), page = start / kPage * kPage;
        madvise(reinterpret_cast<void*>(page), start + size - page, MADV_HUGEPAGE);
    }
    return block;
}

void operator delete(void* block) noexcept { std::free(block); }
void operator delete(void* block, size_t) noexcept { std::free(block); }
