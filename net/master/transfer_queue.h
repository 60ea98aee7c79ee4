#pragma once

#include "net/http/client.h"

class CNetMasterServer;
class CSystemFid;

// Something to ask a web server for when its turn comes.
class CNetMasterTransfer : public CMwNod {
public:
    bool SetUrl(std::string_view url); // false, and an error, when it is none of the web; for the next part
    bool IsRunning() const { return HttpResult && !HttpResult->IsFinished(); }
    bool IsWaiting() const { return !Stopped && !Finished && !IsRunning(); }

    CFastString Server, Path; // of a local file the path is the whole address
    u32 Port = 80;
    bool IsSecure = false;
    u32 Priority = 0; // smaller ones run first
    bool AllowRedirect = false, RefuseText = false;
    SWebLimits Limits;
    s32 ErrorCode = 0;
    bool Finished = false; // done, failed or cancelled
    bool Stopped = false;  // until it is resumed
    CMwNodRef<CNetHttpResult> HttpResult;

protected:
    friend class CNetMasterTransferQueue;
    virtual ENetHttpContext GetContext() const { return {}; }
    virtual bool IsInterruptible() const { return false; } // by more urgent ones
    virtual bool IsResumable() const { return false; }
    virtual CNetHttpResult* Send(CNetHttpClient& client) = 0;
    virtual bool TakeResult(CNetHttpResult& result) = 0; // false: the rest can still be asked for
    virtual bool TakeLocalFile(const CSystemFid& file) = 0;
    virtual void TellOwner() = 0;

private:
    u32 m_Turn = 0; // the later, the sooner it makes room for others
    bool m_IsInterrupted = false;
};

// The transfers of one kind: a few run at a time, the most urgent ones first and equal ones in order. Owners may start,
// stop and cancel others, or shut the master server down, when they are told of one.
class CNetMasterTransferQueue {
public:
    CNetMasterTransferQueue(CNetMasterServer& server, const u32& maxRunning)
        : m_Server(server), m_MaxRunning(maxRunning)
    {
    }

    // False for an address that is none. A local file is there at once.
    bool Start(CNetMasterTransfer& transfer, const CFastString& url, bool mayBeLocal = true);
    void Stop(CNetMasterTransfer& transfer); // for good when it cannot be resumed
    bool Resume(CNetMasterTransfer& transfer);
    void Cancel(CNetMasterTransfer& transfer);
    void SetPriority(CNetMasterTransfer& transfer, u32 priority);
    void Clear(); // nobody is told

    s32 GetWaitingRank(const CNetMasterTransfer& transfer, u32 minPriority) const; // -1: it is not here
    u32 CountWaiting(u32 lowPriority, u32 highPriority) const;

private:
    using FTransfers = std::vector<CMwNodRef<CNetMasterTransfer>>;

    FTransfers::iterator Find(const CNetMasterTransfer& transfer);
    void Insert(CMwNodRef<CNetMasterTransfer> transfer);
    void Pump();
    bool Launch(CNetMasterTransfer& transfer);
    void OnResult(CNetMasterTransfer& transfer, CNetHttpResult& result);
    void Interrupt(CNetMasterTransfer& transfer);
    void Pause(CNetMasterTransfer& transfer);
    void Finish(CNetMasterTransfer& transfer);

    CNetMasterServer& m_Server;
    const u32& m_MaxRunning;
    FTransfers m_Transfers; // waiting, running and stopped, by priority
    u32 m_Turns = 0;
};
