/*
 * Samples the number of allocated bytes at intervals, publishes the figures as text, and takes
 * large blocks of memory on request so that it becomes scarce or fragmented. The class table
 * exposes settings, results and actions to tools by name, and its getters and setters lead to the
 * private methods below. Start hands Update to the command buffer. Update reads the settings again
 * in each call, so a changed setting needs no restart. The blocks of both trials are held in
 * members, and so stay taken until the trial is switched off or the monitor is destroyed.
 */
#include "system/machine/memory_monitor.h"

#include "core/commands/cmd_buffer_core.h"
#include "core/commands/frame_moments.h"
#include "core/text/format.h"
#include "system/fid.h"
#include "system/nod_handles.h"

#include <algorithm>

// An action for a debugging viewer that this program does not have. The action does nothing, but its row keeps the ids
// of the other members as they were.
#define VIEWER_ACTION(name)                                                                                            \
    ROW(name, EMwParam::Action, .Access = kWrite, .Call = CallOf<&Self::NoEffect>(&Self::NoEffect))

MW_CLASS_TABLE(CSystemMemoryMonitor) = {
    .ClassId = 0x0B006000,
    .Factory = MwNew<CSystemMemoryMonitor>,
    .Members = {
        FIELD(WantMemoryCheck),
        FIELD(MemoryCheckPeriod),
        FIELD(WantCheckpoint),
        FIELD(CheckpointPeriod),
        FIELD(TotalBytesAllocatedStr),
        FIELD(HighWaterCountStr),
        FIELD(NbNewBetweenCheckpoint),
        FIELD(NewBytesBetweenCheckpointStr),
        VIEWER_ACTION(ShowBlockAction),
        VIEWER_ACTION(ShowBlocksHistogram),
        VIEWER_ACTION(ShowBlocksTopHigh),
        VIEWER_ACTION(LogMemoryUsage),
        VIEWER_ACTION(LogMemoryFragmentation),
        VALUE(CMwNod*, LogFid, GET(GetNoNod), SET(IgnoreNod)),
        VALUE(CMwNod*, DetachFromFid, GET(GetNoNod), SET(DetachFromFid)),
        VALUE(CFastString, Address, GET(GetAddress), SET(SetAddress)),
        VALUE(CMwNod*, NodFromAddress, .Access = kRead, GET(GetNodFromAddress)),
        VIEWER_ACTION(AnalyseHistogram),
        FIELD(LogSizeToAnalyse),
        FIELD(CountToAnalyse),
        VIEWER_ACTION(LogNoDbgInfo),
        VALUE(bool, FragmentedTest, GET(IsFragmentationTestOn), SET(SetFragmentationTestOn)),
        FIELD(FragmentedBufferSizeMb),
        ACTION(LockBigMem),
    },
};

constexpr u64 kMiB = 0x100000;

CSystemMemoryMonitor::~CSystemMemoryMonitor()
{
    // The command is bound to this object, so it has to stop before the members go. It is null if
    // Start found no command buffer or was not called.
    if (m_Cmd) m_Cmd->Stop();
}

void CSystemMemoryMonitor::Start()
{
    // A second call keeps the command that already runs. A call without a command buffer changes
    // nothing, so Start can be called again later.
    if (m_Cmd || !CMwCmdBufferCore::s_Instance) return;
    m_Cmd = new CMwCmdFastCall(MwBind<&Self::Update>(*this));
    m_Cmd->SelectBuffer(kMomentHousekeeping);
    m_Cmd->Start();
}

void CSystemMemoryMonitor::Update()
{
    const u64 now = GetPerfTicks();
    // While checkpoints are off, the time of the last one stands still. The first Update after
    // switching them on therefore samples at once if more than the period has passed since then.
    if (!WantCheckpoint || TicksToSeconds(now - m_LastCheckpointTicks) <= CheckpointPeriod) return;
    m_LastCheckpointTicks = now;
    // The first sample is compared with 0, so its difference is the whole amount allocated so far.
    const s64 before = std::exchange(m_TotalBytesAllocated, s64(GetHostAllocatedBytes()));
    // The maximum of the samples only: a peak between two checkpoints is not seen.
    m_HighWater = std::max(m_HighWater, m_TotalBytesAllocated);
    // Grouped is given the magnitude, with the sign put in front, because memory can shrink
    // between samples: from 5000 to 3500 bytes the difference is -1500, written as a minus and the
    // digits of 1500.
    const auto textOf = [](s64 bytes) { return (bytes < 0 ? "-" : "") + Grouped(u64(std::abs(bytes))); };
    TotalBytesAllocatedStr = textOf(m_TotalBytesAllocated);
    HighWaterCountStr = textOf(m_HighWater);
    NewBytesBetweenCheckpointStr = textOf(m_TotalBytesAllocated - before);
}

// If the allocation fails, the member stays empty, so the next call tries again instead of
// freeing.
void CSystemMemoryMonitor::LockBigMem() { m_BigBlock = m_BigBlock ? SHostBlock() : TryAllocate(384 * kMiB); }

void CSystemMemoryMonitor::DetachFromFid(CMwNod* nod)
{
    if (nod && nod->Fid) nod->Fid->UnlinkNod();
}

CFastString CSystemMemoryMonitor::GetAddress() const { return Format("0x%08X", m_NodHandle); }

void CSystemMemoryMonitor::SetAddress(const CFastString& text)
{
    // "0x1F" is read in base 16 and "31" in base 10, and both give handle 31. The prefix must be
    // in lower case and have a digit after it. Text that cannot be parsed resets the handle to 0.
    const bool isHex = text.size() > 2 && text.starts_with("0x");
    if (!ParseNatural(text.substr(isHex ? 2 : 0), &m_NodHandle, isHex ? 16 : 10)) m_NodHandle = 0;
}

CMwNod* CSystemMemoryMonitor::GetNodFromAddress() const { return FindNodByHandle(m_NodHandle); }

// Leaves holes in the memory, as a test: takes blocks of it, and gives every second one back. If `isOn` is false, gives
// back all blocks.
void CSystemMemoryMonitor::SetFragmentationTestOn(bool isOn)
{
    // The old blocks go first in both cases, so switching the test on twice starts it afresh.
    m_Fragments.clear();
    if (!isOn) return;
    constexpr u32 kLimitMiB = 4608;
    // A size of 0 counts as 1, which keeps the division below valid.
    const u32 sizeMiB = std::max(FragmentedBufferSizeMb, 1u);
    std::vector<SHostBlock> blocks;
    // With 16 MiB blocks the limit is 4608 / 16 = 288 blocks. A size above 4608 gives a limit of
    // 0, so nothing is taken and the test still reads as off.
    while (blocks.size() < kLimitMiB / sizeMiB) {
        SHostBlock block = TryAllocate(sizeMiB * kMiB);
        if (!block) break;
        blocks.push_back(std::move(block));
    }
    std::sort(blocks.begin(), blocks.end());
    // Keeps the blocks at 0, 2, 4 and so on in sorted order. The others are freed when `blocks`
    // goes out of scope: of 288 blocks, 144 stay.
    for (size_t i = 0; i < blocks.size(); i += 2) m_Fragments.push_back(std::move(blocks[i]));
}
