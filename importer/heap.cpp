// Lists of a big mesh come and go by the hundred megabytes, and being given fresh memory for them takes as long as the
// conversion. So they lie on the host's large pages, and what they leave is used again, but never kept beside more than
// the program has needed at once. For programs that end with their work.

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <mutex>
#include <new>

#include <malloc.h>
#include <sys/mman.h>

namespace {

constexpr size_t kPage = size_t(2) << 20, kPageCount = 1 << 15; // what is not touched costs nothing

class CLargeBlocks {
public:
    void Open()
    {
        mallopt(M_MMAP_THRESHOLD, 2 * kPage); // smaller blocks stay in the heap
        mallopt(M_TRIM_THRESHOLD, 8 * kPage);
        void* const room = mmap(nullptr, (kPageCount + 1) * kPage, PROT_READ | PROT_WRITE,
                                MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
        if (room == MAP_FAILED) return; // as where memory is limited
        m_Start = reinterpret_cast<char*>((reinterpret_cast<uintptr_t>(room) + kPage - 1) / kPage * kPage);
        madvise(m_Start, kPageCount * kPage, MADV_HUGEPAGE); // mere advice, which a host may refuse
    }

    void* Take(size_t size)
    {
        const std::lock_guard lock(m_Lock);
        if (!m_Start) Open();
        const size_t count = (size + kPage - 1) / kPage, first = FindRoom(count);
        if (first == kPageCount) return nullptr;
        const size_t fresh = count - std::count(m_Pages + first, m_Pages + first + count, EPage::Kept);
        m_KeptCount -= count - fresh;
        std::fill_n(m_Pages + first, count, EPage::Used);
        m_Counts[first] = uint32_t(count);
        m_UsedCount += count;
        m_MaxUsedCount = std::max(m_MaxUsedCount, m_UsedCount);
        m_End = std::max(m_End, first + count);
        GiveBack();
        return m_Start + first * kPage;
    }

    bool Free(void* block)
    {
        const size_t offset = size_t(static_cast<char*>(block) - m_Start);
        if (offset >= kPageCount * kPage) return false;
        const std::lock_guard lock(m_Lock);
        const size_t first = offset / kPage, count = m_Counts[first];
        std::fill_n(m_Pages + first, count, EPage::Kept);
        m_KeptCount += count;
        m_UsedCount -= count;
        return true;
    }

private:
    enum class EPage : uint8_t { Fresh, Kept, Used };

    // The smallest gap that is large enough; the end is one.
    size_t FindRoom(size_t count) const
    {
        size_t best = m_Start && count <= kPageCount - m_End ? m_End : kPageCount, bestSize = kPageCount;
        for (size_t i = 0; i < m_End;) {
            const size_t end = size_t(std::find(m_Pages + i, m_Pages + m_End, EPage::Used) - m_Pages);
            if (const size_t size = end - i; size >= count && size < bestSize) best = i, bestSize = size;
            i = end + 1;
        }
        return best;
    }

    void GiveBack()
    {
        for (size_t i = m_End; i-- && m_UsedCount + m_KeptCount > m_MaxUsedCount;) {
            if (m_Pages[i] != EPage::Kept) continue;
            madvise(m_Start + i * kPage, kPage, MADV_DONTNEED);
            m_Pages[i] = EPage::Fresh;
            --m_KeptCount;
        }
    }

    std::mutex m_Lock;
    char* m_Start = nullptr;
    EPage m_Pages[kPageCount] = {};
    uint32_t m_Counts[kPageCount] = {}; // of the block that begins there
    size_t m_End = 0;                   // behind all that was ever used
    size_t m_UsedCount = 0, m_KeptCount = 0, m_MaxUsedCount = 0;
};

constinit CLargeBlocks s_LargeBlocks;

} // namespace

void* operator new(size_t size)
{
    void* block = size >= kPage ? s_LargeBlocks.Take(size) : nullptr;
    if (!block) block = std::malloc(size ? size : 1);
    if (!block) throw std::bad_alloc();
    return block;
}

void operator delete(void* block) noexcept
{
    if (!s_LargeBlocks.Free(block)) std::free(block);
}
void operator delete(void* block, size_t) noexcept { operator delete(block); }
