#pragma once

#include "system/file.h"

// A read or write of an open file that goes on beside the engine. The code that started it owns it. It may destroy it,
// and the memory given with it, at any time.
class CSystemFile::AsyncIOData {
public:
    enum EStatus { Pending, Done, Cancelled, Failed }; // Failed: also when some of the bytes are missing

    explicit AsyncIOData(std::shared_ptr<struct SAsyncJob> job);
    ~AsyncIOData();

    EStatus Status = Pending; // only changes while one of the two functions below runs

private:
    const std::shared_ptr<SAsyncJob> m_Job;
};

// Updates the Status of all operations that have finished. The engine calls this once per frame.
void PumpAsyncIOCompletions();
// Waits for `milliseconds`. Meanwhile, it updates the Status of operations as PumpAsyncIOCompletions does, and calls
// MwHighFreqTick.
void SleepAlertable(u32 milliseconds);
