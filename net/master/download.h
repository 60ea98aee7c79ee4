#pragma once

#include "net/master/transfer_queue.h"

struct SNetDownloadOptions {
    u32 Priority = 0; // downloads with a smaller number run first
    ENetHttpContext Context = {};
    u32 RangeStart = 0;         // where in the file the download begins
    bool AllowRedirect = false; // allows the server to redirect the download to another address
    bool RefuseText = false;    // fails if the server sends text, such as a page in place of the file
    bool StopOnError = false;   // most errors end the download as if it had been stopped: what has come is kept
    bool Resumable = true;      // false: a download that was stopped cannot go on
    bool HandOverParts = false; // the callback gets the file in parts of some MB, as they arrive
    u32 MaxSize = 64 << 20;     // the download fails if the whole file has more bytes
    SWebRestrictions Restrictions = {};
};

// The download of a file from a web server, in several parts if it is interrupted. Also reads local files.
class CNetMasterServerDownload : public CNetMasterTransfer {
public:
    using FCallback = std::function<void(CNetMasterServerDownload&)>;

    CNetMasterServerDownload(const SNetDownloadOptions& options, FCallback callback);

    bool CanResume() const { return HttpResult && HttpResult->AcceptsRanges; }
    void GetProgress(u32* received, u32* total) const;
    u32 GetTransferTime() const; // how long the download has run, in ms

    SNetDownloadOptions Options;
    u32 RangeStart;       // the place in the file where the next request begins
    CFastString Data;     // the file from Options.RangeStart to RangeStart, without what the callback has taken
    u32 ExpectedSize = 0; // the size of the whole file; 0 while it is unknown
    u64 LastModified = 0; // a file time
    // Where an answer came from, if a redirect led to another host; otherwise empty.
    CFastString OtherHostUrl;
    bool IsPost = false;
    CFastString PostBody;

private:
    ENetHttpContext GetContext() const override { return Options.Context; }
    bool IsInterruptible() const override { return !IsPost; } // a server must not get a post twice
    bool IsResumableAfterStop() const override { return Options.Resumable; }
    CNetHttpResult* Send(CNetHttpClient& client) override;
    bool TakeResultAndCheckFinished(CNetHttpResult& result) override;
    bool TryToAddPart(CNetHttpResult& result);
    void HandOver(CNetHttpResult& result);
    bool TakeLocalFile(const CSystemFid& file) override;
    void RunCallback() override;

    const FCallback m_Callback;
    u32 m_StartTime = 0, m_EarlierTime = 0;
    bool m_HasAddedPart = false;
};

// Returns whether `content` begins like a web page. Servers may send one in place of a file. For example, a hotel's
// network answers requests to any server with its login page, and an address that was given up may lead to a page that
// offers it for sale.
bool IsWebPage(std::string_view content);
// Returns when the file in the answer last changed, or the present time if the server does not tell.
u64 GetLastChangeTimeOrNow(const CNetHttpResult& result);
