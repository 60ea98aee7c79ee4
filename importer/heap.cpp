// Converting a big mesh takes lists of many megabytes, one after the other. The host clears all memory that it hands
// out, which may take half of the time. So the lists lie close together in one place, on the host's large pages, and
// each takes what others have let go.

#include <algorithm>
#include <cstdlib>
#include <mutex>
#include <new>
#include <vector>

#include <sys/mman.h>

namespace {

constexpr size_t kLeastSize = 64 << 10, kGrain = 4 << 10; // of a list in there
constexpr size_t kKept = 16 << 20;                        // of a gap between lists
constexpr size_t kMaxBlocks = 2000;                       // their own list must not lie in there
constexpr size_t kRoom = size_t(256) << 30;               // of addresses: the host gives memory where it is used

class CListHeap {
public:
    void* Take(size_t size)
    {
        const std::lock_guard lock(m_Mutex);
        if (!m_Room) Open();
        size = (size + kGrain - 1) / kGrain * kGrain;
        const auto free =
            std::ranges::find_if(m_Blocks, [&](const SBlock& it) { return it.IsFree && it.Size >= size; });
        if (free == m_Blocks.end() || m_Blocks.size() > kMaxBlocks) return nullptr;
        char* const place = free->Start;
        const SBlock rest{ place + size, free->Size - size, true };
        *free = { place, size, false };
        if (rest.Size) m_Blocks.insert(free + 1, rest);
        return place;
    }
    bool Give(void* place)
    {
        if (!m_Room || place < m_Room || place >= m_Room + kRoom) return false;
        const std::lock_guard lock(m_Mutex);
        auto block = std::ranges::lower_bound(m_Blocks, static_cast<char*>(place), {}, &SBlock::Start);
        block->IsFree = true;
        if (block + 1 != m_Blocks.end() && block[1].IsFree) {
            block->Size += block[1].Size;
            m_Blocks.erase(block + 1);
        }
        if (block != m_Blocks.begin() && block[-1].IsFree) {
            block[-1].Size += block->Size;
            block = m_Blocks.erase(block) - 1;
        }
        // More than the next lists are likely to take goes back to the host.
        if (block->Size > kKept) madvise(block->Start + kKept, block->Size - kKept, MADV_DONTNEED);
        return true;
    }

private:
    struct SBlock {
        char* Start;
        size_t Size;
        bool IsFree;
    };
    void Open()
    {
        void* const room =
            mmap(nullptr, kRoom, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
        if (room == MAP_FAILED) return;
        madvise(room, kRoom, MADV_HUGEPAGE); // which a host may refuse
        m_Room = static_cast<char*>(room);
        m_Blocks.push_back({ m_Room, kRoom, true });
    }

    std::mutex m_Mutex;
    char* m_Room = nullptr;
    std::vector<SBlock> m_Blocks; // all of it, by their places
};

CListHeap& GetLists()
{
    alignas(CListHeap) static char s_Place[sizeof(CListHeap)];
    static CListHeap& s_Lists = *new (s_Place) CListHeap; // for what is let go at the very end, too
    return s_Lists;
}

} // namespace

void* operator new(size_t size)
{
    void* block = size >= kLeastSize ? GetLists().Take(size) : nullptr;
    if (!block) block = std::malloc(size ? size : 1);
    if (!block) throw std::bad_alloc();
    return block;
}

void operator delete(void* block) noexcept
{
    if (!GetLists().Give(block)) std::free(block);
}
void operator delete(void* block, size_t) noexcept { operator delete(block); }
