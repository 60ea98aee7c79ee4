// Converting a big mesh takes lists of many megabytes. They lie on the host's large pages: with small ones, half of the
// time goes into being given memory.

#include <atomic>
#include <cstdint>
#include <cstdlib>
#include <new>

#include <malloc.h>
#include <sys/mman.h>
#include <unistd.h>

static constexpr size_t kLargePage = 2 << 20, kHeapStep = 16 << 20;

[[gnu::constructor]] static void PrepareHeap()
{
    mallopt(M_MMAP_THRESHOLD, kLargePage);
    mallopt(M_TOP_PAD, kHeapStep);
    mallopt(M_TRIM_THRESHOLD, 2 * kHeapStep);
}

// They lie in a heap that grows by large pages, too; the advice is for its end, where these are fresh.
static void* TakeSmallBlock(size_t size)
{
    static std::atomic<char*> s_HeapEnd = nullptr;
    void* const block = std::malloc(size ? size : 1);
    char* const end = static_cast<char*>(sbrk(0));
    if (end != s_HeapEnd) {
        s_HeapEnd = end;
        char* const start =
            reinterpret_cast<char*>(reinterpret_cast<uintptr_t>(end - kHeapStep) / kLargePage * kLargePage);
        madvise(start, size_t(end - start), MADV_HUGEPAGE); // which a host may refuse
    }
    return block;
}

static void* TakeLargeBlock(size_t size)
{
    void* const block = std::aligned_alloc(kLargePage, size);
    if (block) madvise(block, size, MADV_HUGEPAGE);
    return block;
}

void* operator new(size_t size)
{
    void* const block = size < kLargePage ? TakeSmallBlock(size) : TakeLargeBlock(size);
    if (!block) throw std::bad_alloc();
    return block;
}

void operator delete(void* block) noexcept { std::free(block); }
void operator delete(void* block, size_t) noexcept { std::free(block); }
