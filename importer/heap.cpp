// Converting a big mesh takes lists of many megabytes, one after the other. The host clears all memory that it hands
// out, which may take half of the time. So the lists lie close together in one place, on the host's large pages, and
// each takes what others have let go.

#include <algorithm>
#include <array>
#include <cstdlib>
#include <memory_resource>
#include <mutex>
#include <new>
#include <vector>

#include <sys/mman.h>

namespace {

constexpr size_t kLeastSize = 16 << 10, kGrain = 4 << 10; // of a list in there
constexpr size_t kKept = 12 << 20;                        // of the gaps between lists
constexpr size_t kMaxBlocks = 4000;                       // to look through for a gap
constexpr size_t kLarge = 6 << 20;                        // of a list: those of a visual are smaller
constexpr size_t kLargePage = 2 << 20;                    // of the host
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
        if (free == m_Blocks.end() || m_Blocks.size() == kMaxBlocks) return nullptr;
        char* const place = free->Start;
        const SBlock rest{ place + size, free->Size - size, true, free->Used - std::min(free->Used, size) };
        *free = { place, size, false, size };
        if (rest.Size) m_Blocks.insert(free + 1, rest);
        if (size >= kLarge) GiveBack(0, kGrain); // it would stand beside gaps that are too small for it
        return place;
    }
    bool Give(void* place)
    {
        if (!m_Room || place < m_Room || place >= m_Room + kRoom) return false;
        const std::lock_guard lock(m_Mutex);
        auto block = std::ranges::lower_bound(m_Blocks, static_cast<char*>(place), {}, &SBlock::Start);
        block->IsFree = true;
        if (block + 1 != m_Blocks.end() && block[1].IsFree) Join(block);
        if (block != m_Blocks.begin() && block[-1].IsFree) Join(block - 1);
        GiveBack(kKept, kLargePage);
        return true;
    }

private:
    struct SBlock {
        char* Start;
        size_t Size;
        bool IsFree;
        size_t Used; // so much of its beginning may have memory
    };
    void Join(std::pmr::vector<SBlock>::iterator block) // with the next one
    {
        block->Used = block[1].Used ? block->Size + block[1].Used : block->Used;
        block->Size += block[1].Size;
        m_Blocks.erase(block + 1);
    }
    // What gaps keep beyond that, in whole pages: large ones are cheaper to get again.
    void GiveBack(size_t left, size_t page)
    {
        for (SBlock& block : m_Blocks) {
            if (!block.IsFree) continue;
            const size_t first = reinterpret_cast<size_t>(block.Start), end = first + block.Used;
            const size_t from = (first + std::min(block.Used, left) + page - 1) / page * page;
            if (from + page <= end) {
                madvise(reinterpret_cast<void*>(from), (end - from) / page * page, MADV_DONTNEED);
                block.Used = from - first;
            }
            left -= std::min(block.Used, left);
        }
    }
    void Open()
    {
        void* const room =
            mmap(nullptr, kRoom, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
        if (room == MAP_FAILED) return;
        m_Blocks.reserve(kMaxBlocks);
        madvise(room, kRoom, MADV_HUGEPAGE); // which a host may refuse
        m_Room = static_cast<char*>(room);
        m_Blocks.push_back({ m_Room, kRoom, true, 0 });
    }

    std::mutex m_Mutex;
    char* m_Room = nullptr;
    std::array<SBlock, kMaxBlocks> m_RoomOfBlocks; // their own list must not lie in there
    std::pmr::monotonic_buffer_resource m_Resource{ m_RoomOfBlocks.data(), sizeof m_RoomOfBlocks };
    std::pmr::vector<SBlock> m_Blocks{ &m_Resource }; // all of it, by their places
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
