#pragma once

#include "net/master/transfer_queue.h"

struct SNetCheckOptions {
    u32 Priority = 0;
    bool AllowRedirect = false, RefuseText = false;
    SWebRestrictions Restrictions = {};
};

// Asks whether a file at some address is newer than the local one.
class CNetMasterServerUptoDateCheck : public CNetMasterTransfer {
    MW_CLASS(CNetMasterServerUptoDateCheck, CMwNod)

    using FCallback = std::function<void(CNetMasterServerUptoDateCheck&)>;

    CNetMasterServerUptoDateCheck(u64 localTime, const SNetCheckOptions& options, FCallback callback);

    u64 LocalTime; // a file time; 0: there is no local file
    u64 RemoteTime = 0;
    bool UpToDate = false;

private:
    CNetHttpResult* Send(CNetHttpClient& client) override;
    bool TakeResultAndCheckFinished(CNetHttpResult& result) override;
    bool TakeLocalFile(const CSystemFid& file) override;
    void RunCallback() override;

    const FCallback m_Callback;
};
