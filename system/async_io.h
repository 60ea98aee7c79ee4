#pragma once

#include "system/file.h"

// A read or write of an open file, done by another thread while the engine goes on. The code that started it may
// destroy this object at any time, and then the memory into which it reads. A write still goes on after that.
class CSystemFile::AsyncIOData {
public:
    enum EStatus { Pending, Done, Cancelled, Failed }; // Failed: also when some of the bytes are missing

    explicit AsyncIOData(std::shared_ptr<struct SAsyncJob> jobToStart);
    ~AsyncIOData();

    EStatus Status = Pending; // only changes in PumpAsyncIOCompletions and SleepAlertable

private:
    const std::shared_ptr<SAsyncJob> m_Job;
};

// Updates the Status of all operations that have finished. The engine calls this in each frame.
void PumpAsyncIOCompletions();
// Waits for `minMilliseconds`. Meanwhile, it updates the Status of operations as PumpAsyncIOCompletions does, and calls
// MwHighFreqTick.
void SleepAlertable(u32 minMilliseconds);
