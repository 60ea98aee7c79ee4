// Converting a big mesh takes lists of many megabytes, one after the other. The operating system clears all memory that
// it hands out, which may take half of the time. So this heap keeps the lists close together in one place, on large
// pages, and each list takes the memory that others have let go.

#include <algorithm>
#include <array>
#include <cstdlib>
#include <memory_resource>
#include <mutex>
#include <new>
#include <vector>

#include <sys/mman.h>

namespace {

// In bytes: this heap only takes lists of at least kLeastSize, and rounds their sizes up to multiples of kGrain.
constexpr size_t kLeastSize = 16 << 10, kGrain = 4 << 10;
constexpr size_t kMaxBlocks = 4000;         // the most blocks, so that the search for a gap stays short
constexpr size_t kLargePage = 2 << 20;      // the size of the operating system's large pages
constexpr size_t kRoom = size_t(256) << 30; // the size of the address range: memory is only taken where it is used

char* LargePageBelow(char* place) { return place - reinterpret_cast<size_t>(place) % kLargePage; }

class CListHeap {
public:
    void* Take(size_t size)
    {
        const std::lock_guard lock(m_Mutex);
        if (!m_Room) Open();
        size = (size + kGrain - 1) / kGrain * kGrain;
        const auto block =
            std::ranges::find_if(m_Blocks, [&](const SBlock& it) { return it.IsFree && it.Size >= size; });
        if (block == m_Blocks.end() || m_Blocks.size() == kMaxBlocks) return nullptr;
        const SBlock gap = *block;
        *block = { gap.Start, size, false, size };
        const SBlock rest{ gap.Start + size, gap.Size - size, true, gap.Used - std::min(gap.Used, size) };
        if (rest.Size) m_Blocks.insert(block + 1, rest);
        if (gap.Used < size) MoveMemoryTo(gap.Start + gap.Used, rest.Start);
        return gap.Start;
    }
    bool Give(void* place)
    {
        if (!m_Room || place < m_Room || place >= m_Room + kRoom) return false;
        const std::lock_guard lock(m_Mutex);
        auto block = std::ranges::lower_bound(m_Blocks, static_cast<char*>(place), {}, &SBlock::Start);
        block->IsFree = true;
        if (block + 1 != m_Blocks.end() && block[1].IsFree) Join(block);
        if (block != m_Blocks.begin() && block[-1].IsFree) Join(block - 1);
        return true;
    }

private:
    struct SBlock {
        char* Start;
        size_t Size;
        bool IsFree;
        size_t Used; // the first `Used` bytes count as having memory from the operating system already
    };
    void Join(std::pmr::vector<SBlock>::iterator block) // joins a block with the next one
    {
        block->Used = block[1].Used ? block->Size + block[1].Used : block->Used;
        block->Size += block[1].Size;
        m_Blocks.erase(block + 1);
    }
    // Moves large pages from gaps to a new list. If the gaps have none, the operating system gives new ones.
    void MoveMemoryTo(char* place, char* end)
    {
        place = LargePageBelow(place + kLargePage - 1);
        for (SBlock& gap : m_Blocks)
            while (gap.IsFree && place + kLargePage <= end) {
                char* const page = LargePageBelow(gap.Start + gap.Used) - kLargePage;
                if (page < gap.Start) break;
                gap.Used = page - gap.Start;
                if (mremap(page, kLargePage, kLargePage, MREMAP_MAYMOVE | MREMAP_FIXED | MREMAP_DONTUNMAP, place) ==
                    MAP_FAILED)
                    return;
                place += kLargePage;
            }
    }
    void Open()
    {
        void* const room =
            mmap(nullptr, kRoom, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
        if (room == MAP_FAILED) return;
        m_Blocks.reserve(kMaxBlocks);
        madvise(room, kRoom, MADV_HUGEPAGE); // asks for large pages, which the operating system may refuse
        m_Room = static_cast<char*>(room);
        m_Blocks.push_back({ m_Room, kRoom, true, 0 });
    }

    std::mutex m_Mutex;
    char* m_Room = nullptr;
    std::array<SBlock, kMaxBlocks> m_RoomOfBlocks; // holds m_Blocks, because `operator new` would call this heap again
    std::pmr::monotonic_buffer_resource m_Resource{ m_RoomOfBlocks.data(), sizeof m_RoomOfBlocks };
    std::pmr::vector<SBlock> m_Blocks{ &m_Resource }; // sorted by their places; together they cover all of m_Room
};

CListHeap& GetLists()
{
    alignas(CListHeap) static char s_Place[sizeof(CListHeap)];
    // The heap is never destroyed, because some memory is let go at the very end.
    static CListHeap& s_Lists = *new (s_Place) CListHeap;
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
