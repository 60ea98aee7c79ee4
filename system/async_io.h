#pragma once

#include "system/file.h"

// A read or write of an open file that goes on beside the engine. Whoever started it owns it and may drop it, and
// the memory given with it, at any time.
class CSystemFile::AsyncIOData {
public:
    enum EStatus { Pending, Done, Cancelled, Failed }; // failed also when bytes are missing

    explicit AsyncIOData(std::shared_ptr<struct SAsyncJob> job);
    ~AsyncIOData();

    EStatus Status = Pending; // changes while the engine pumps, never else

private:
    const std::shared_ptr<SAsyncJob> m_Job;
};

// Tells the owners what has finished; the engine does this once per frame.
void PumpAsyncIOCompletions();
// Waits that long and tells them meanwhile.
void SleepAlertable(u32 milliseconds);
