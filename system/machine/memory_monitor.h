#pragma once

#include "core/commands/cmd.h"
#include "core/text/text.h"
#include "platform/host_memory.h"

// Lets the engine's tools watch the program's memory, and make it scarce for a trial.
class CSystemMemoryMonitor : public CMwNod {
    MW_CLASS(CSystemMemoryMonitor, CMwNod)

    ~CSystemMemoryMonitor() override;

    void Start(); // calls Update in each frame, if the program has frames
    void Update();
    void LockBigMem(); // allocates 384 MiB; the next call frees them again
    bool HasBigBlock() const { return m_BigBlock != nullptr; }

    bool WantMemoryCheck = false, WantCheckpoint = false;
    float MemoryCheckPeriod = 5, CheckpointPeriod = 1; // seconds
    CFastString TotalBytesAllocatedStr, HighWaterCountStr, NewBytesBetweenCheckpointStr;
    u32 NbNewBetweenCheckpoint = 0; // stays 0, because the operating system does not count allocations
    u32 LogSizeToAnalyse = 2, CountToAnalyse = 15;
    u32 FragmentedBufferSizeMb = 16;

private:
    void NoEffect() {}
    CMwNod* GetNoNod() const { return nullptr; }
    void IgnoreNod(CMwNod*) {}
    void DetachFromFid(CMwNod* nod);
    CFastString GetAddress() const;
    void SetAddress(const CFastString& text);
    CMwNod* GetNodFromAddress() const;
    bool IsFragmentationTestOn() const { return !m_Fragments.empty(); }
    void SetFragmentationTestOn(bool isOn);

    CMwNodRef<CMwCmdFastCall> m_Cmd;
    u64 m_LastCheckpointTicks = 0;
    s64 m_TotalBytesAllocated = 0, m_HighWater = 0;
    u32 m_NodHandle = 0; // the handle of the object that NodFromAddress gives: see system/nod_handles.h
    std::vector<SHostBlock> m_Fragments;
    SHostBlock m_BigBlock;
};
