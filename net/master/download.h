#pragma once

#include "net/master/transfer_queue.h"

struct SNetDownloadOptions {
    u32 Priority = 0; // smaller ones run first
    ENetHttpContext Context = {};
    u32 RangeStart = 0;         // where the file goes on
    bool AllowRedirect = false; // to another address
    bool RefuseText = false;    // a page in place of the file
    bool StopOnError = false;   // keeps what came, as when it is stopped
    bool Resumable = true;      // else it ends where it is stopped
    bool InParts = false;       // its owner takes what has come, some MB at a time
    u32 MaxSize = 64 << 20;     // of the whole: what is larger fails
    SWebLimits Limits = {};
};

// A file that comes from a web server, in several parts where it is interrupted, or from the disk.
class CNetMasterServerDownload : public CNetMasterTransfer {
public:
    using FCallback = std::function<void(CNetMasterServerDownload&)>;

    CNetMasterServerDownload(const SNetDownloadOptions& options, FCallback callback);

    bool CanResume() const { return HttpResult && HttpResult->AcceptsRanges; }
    void GetProgress(u32* received, u32* total) const;
    u32 GetElapsedTime() const; // while it ran, in ms

    SNetDownloadOptions Options;
    u32 RangeStart;               // all before it is here
    CFastString Data;             // from the first range start on
    u32 ExpectedSize = 0;         // of the whole, when known
    u64 LastModified = 0;         // as files count it
    bool IsFromOtherHost = false; // the server led there
    bool IsPost = false;
    CFastString PostBody;

private:
    ENetHttpContext GetContext() const override { return Options.Context; }
    bool IsInterruptible() const override { return !IsPost; } // a server must not see it twice
    bool IsResumable() const override { return Options.Resumable; }
    CNetHttpResult* Send(CNetHttpClient& client) override;
    bool TakeResult(CNetHttpResult& result) override;
    bool TakePart(CNetHttpResult& result);
    void HandOver(CNetHttpResult& result);
    bool TakeLocalFile(const CSystemFid& file) override;
    void TellOwner() override;

    const FCallback m_Callback;
    u32 m_StartTime = 0, m_EarlierTime = 0;
    bool m_HasPart = false;
};

// The log-in page of a hotel, for one, answers for every server, and a seller's for addresses that were given up.
bool IsWebPage(std::string_view content);
u64 GetAnswerTime(const CNetHttpResult& result); // when the answer last changed: now, when the server does not tell
