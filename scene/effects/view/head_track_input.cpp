#include "scene/effects/view/head_track_input.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

// The memory that this program shares with the program that tracks the head. Both must use the same layout.
struct CHeadTrackInput::SBlock {
    u32 HasSample; // 1: the program that tracks the head has written a sample; 0: CHeadTrackInput has read it
    u32 Command;   // what CHeadTrackInput tells the program that tracks the head
    u32 Unused;
    std::array<float, 7> Values; // Pos, ScreenSize, ZOffset and WorldScale of SFxHead
};

CHeadTrackInput::~CHeadTrackInput()
{
    if (m_Block) munmap(m_Block, sizeof(SBlock));
}

bool CHeadTrackInput::Open(const char* name)
{
    if (m_Block) return true;
    const int file = shm_open(name, O_RDWR, 0);
    if (file < 0) return false;
    struct stat status;
    if (fstat(file, &status) == 0 && status.st_size >= s64(sizeof(SBlock))) {
        void* const block = mmap(nullptr, sizeof(SBlock), PROT_READ | PROT_WRITE, MAP_SHARED, file, 0);
        if (block != MAP_FAILED) m_Block = static_cast<SBlock*>(block);
    }
    close(file);
    return m_Block;
}

bool CHeadTrackInput::Take(SFxHead* head, u32 command)
{
    if (!m_Block) return false;
    const std::atomic_ref<u32> hasSample(m_Block->HasSample);
    if (hasSample.load(std::memory_order_acquire) != 1) return false;
    const std::array<float, 7> values = m_Block->Values;
    m_Block->Command = command;
    hasSample.exchange(0);

    const auto [x, y, z, width, height, offset, scale] = values;
    const bool isSound = std::ranges::all_of(values, [](float value) { return std::isfinite(value); });
    if (isSound && width > 0 && height > 0) *head = { { x, y, z }, { width, height }, offset, scale };
    return true;
}
