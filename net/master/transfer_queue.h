#pragma once

#include "net/http/client.h"

class CNetMasterServer;
class CSystemFid;

// A request to a web server that waits for its turn in a queue.
class CNetMasterTransfer : public CMwNod {
public:
    // Sets where the next part comes from. Returns false, and sets ErrorCode, if `url` does not name a server by http
    // or https.
    bool SetUrl(std::string_view url);
    bool IsRunning() const { return HttpResult && !HttpResult->IsFinished(); }
    bool IsWaiting() const { return !Stopped && !Finished && !IsRunning(); }

    CFastString Server, Path; // for a local file, Path is the whole address
    u32 Port = 80;
    bool IsSecure = false;
    u32 Priority = 0; // transfers with smaller values run first
    bool AllowRedirect = false, RefuseText = false;
    SWebRestrictions Restrictions;
    s32 ErrorCode = 0;
    bool Finished = false; // done, failed or cancelled
    bool Stopped = false;  // the transfer was stopped, and has not been resumed
    CMwNodRef<CNetHttpResult> HttpResult;

protected:
    friend class CNetMasterTransferQueue;
    virtual ENetHttpContext GetContext() const { return {}; }
    virtual bool IsInterruptible() const { return false; } // whether more urgent transfers may interrupt it
    virtual bool IsResumableAfterStop() const { return false; }
    virtual CNetHttpResult* Send(CNetHttpClient& client) = 0;
    // Takes what has come of the answer. Returns false if a part is still missing, but can be requested later.
    virtual bool TakeResultAndCheckFinished(CNetHttpResult& result) = 0;
    virtual bool TakeLocalFile(const CSystemFid& file) = 0;
    virtual void RunCallback() = 0;

private:
    u32 m_StartNumber = 0; // of equally urgent transfers, the one that was started last is interrupted first
    bool m_IsInterrupted = false;
};

// A queue of transfers. The master server has one for downloads, and one for checks whether a file is up to date. A few
// transfers run at a time: the most urgent ones first, and equally urgent ones in order. A callback may start, stop and
// cancel transfers, or shut the master server down.
class CNetMasterTransferQueue {
public:
    CNetMasterTransferQueue(CNetMasterServer& server, const u32& maxRunning)
        : m_Server(server), m_MaxRunning(maxRunning)
    {
    }

    // Returns false if a web address is invalid. A local file is read at once; if that fails, the transfer has an
    // ErrorCode.
    bool Start(CNetMasterTransfer& transfer, const CFastString& url, bool mayBeLocal = true);
    void Stop(CNetMasterTransfer& transfer); // ends the transfer for good if it cannot be resumed
    bool Resume(CNetMasterTransfer& transfer);
    void Cancel(CNetMasterTransfer& transfer);
    void SetPriority(CNetMasterTransfer& transfer, u32 priority);
    void ClearWithoutCallbacks();

    // Returns how many running and waiting transfers stand before this one, or -1 if it is not in this queue. Counts
    // only those whose Priority is at least `minPriority`, or all if that is 0xFFFFFFFF.
    s32 GetWaitingRank(const CNetMasterTransfer& transfer, u32 minPriority) const;
    u32 CountRunningAndWaiting(u32 lowPriority, u32 highPriority) const;

private:
    using FTransfers = std::vector<CMwNodRef<CNetMasterTransfer>>;

    FTransfers::iterator Find(const CNetMasterTransfer& transfer);
    void Insert(CMwNodRef<CNetMasterTransfer> transfer);
    void StartWaitingTransfers();
    bool Launch(CNetMasterTransfer& transfer);
    void OnResult(CNetMasterTransfer& transfer, CNetHttpResult& result);
    void Interrupt(CNetMasterTransfer& transfer);
    void KeepStoppedOrFinish(CNetMasterTransfer& transfer);
    void Finish(CNetMasterTransfer& transfer);

    CNetMasterServer& m_Server;
    const u32& m_MaxRunning;
    FTransfers m_Transfers; // the waiting, running and stopped transfers, by priority
    u32 m_StartCount = 0;
};
