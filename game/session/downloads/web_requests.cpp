/*
 * Starts a transfer on the master server object, waits for it frame by frame and turns the outcome
 * into a plain struct. A guard in each coroutine holds the transfer, so a cancelled request or a
 * destroyed coroutine also cancels it. FetchDocument may call itself with a changed request after
 * a redirect fails, while CheckDate tries once.
 */
#include "game/session/downloads/web_requests.h"

static constexpr u32 kMaxDocumentSize = 16 << 20;

namespace {

// Holds a download or a date check, and cancels it if the routine that waits for it ends earlier.
template <class T, void (CNetMasterServer::*Cancel)(T&)> class CWebTransferGuard {
public:
    explicit CWebTransferGuard(CMwNodLink<CNetMasterServer> server) : m_Server(server) {}
    CWebTransferGuard(const CWebTransferGuard&) = delete;
    ~CWebTransferGuard()
    {
        if (Transfer && m_Server && !Transfer->Finished) (m_Server.Get()->*Cancel)(*Transfer);
    }
    // Without a transfer, the reason is the server's last error, or kNetNotConnected if there is
    // no server either.
    s32 GetError() const { return Transfer ? Transfer->ErrorCode : m_Server ? m_Server->LastError : kNetNotConnected; }

    CMwNodRef<T> Transfer;

private:
    const CMwNodLink<CNetMasterServer> m_Server;
};

} // namespace

CMwRoutineOf<SGameWebDocument> FetchDocument(CMwNodLink<CNetMasterServer> server, SGameWebRequest request)
{
    CWebTransferGuard<CNetMasterServerDownload, &CNetMasterServer::CancelDownload> guard(server);
    request.Restrictions.NoPostToOtherSite = true; // what the player types into a form is for the form's site alone
    const SNetDownloadOptions options = { .Context = request.Context,
                                          .AllowRedirect = true,
                                          .MaxSize = kMaxDocumentSize,
                                          .Restrictions = request.Restrictions };
    if (server && request.Post)
        server->StartPost(&guard.Transfer, request.Url, *request.Post, options);
    else if (server)
        server->StartGet(&guard.Transfer, request.Url, options);
    // If no transfer was started, the loop is skipped. Cancellation is asked before Finished is
    // looked at again, so it wins over a transfer that ended in the same frame.
    while (guard.Transfer && !guard.Transfer->Finished) {
        co_await NextFrame();
        if (request.IsCancelled()) co_return SGameWebDocument{ .Error = kNetCancelled };
    }
    if (request.Restrictions.NoOtherHost && !request.Post && guard.GetError() != 0 && guard.Transfer &&
        !guard.Transfer->OtherHostUrl.empty()) {
        // Clearing this keeps the branch from being taken twice; the other host is now allowed,
        // but gets no cookies.
        request.Restrictions.NoOtherHost = false;
        request.Restrictions.NoCookies = true;
        co_return co_await FetchDocument(server, std::move(request));
    }
    constexpr s32 kRedirectRefused = 12156;
    if (request.Post && guard.GetError() == kRedirectRefused) { // the other site may still show a page
        // The next call is a GET, which may itself be repeated without cookies if NoOtherHost is
        // set: three requests at most.
        request.Post.reset();
        co_return co_await FetchDocument(server, std::move(request));
    }
    if (!guard.Transfer || guard.GetError() != 0) co_return SGameWebDocument{ .Error = guard.GetError() };
    co_return SGameWebDocument{ .Content = std::move(guard.Transfer->Data),
                                .Time = guard.Transfer->LastModified,
                                .OtherHostUrl = guard.Transfer->OtherHostUrl };
}

CMwRoutineOf<SGameWebDate> CheckDate(CMwNodLink<CNetMasterServer> server, SGameWebRequest request, u64 localTime)
{
    CWebTransferGuard<CNetMasterServerUptoDateCheck, &CNetMasterServer::CancelCheck> guard(server);
    if (server)
        server->StartUpToDateCheck(&guard.Transfer, localTime, request.Url,
                                   { .AllowRedirect = true, .Restrictions = request.Restrictions });
    while (guard.Transfer && !guard.Transfer->Finished) {
        co_await NextFrame();
        if (request.IsCancelled()) co_return SGameWebDate{ .Error = kNetCancelled };
    }
    // On failure IsUpToDateOrUnknown keeps its default, true, so only Error tells an unknown date
    // from a current file.
    if (!guard.Transfer || guard.GetError() != 0) co_return SGameWebDate{ .Error = guard.GetError() };
    co_return SGameWebDate{ .IsUpToDateOrUnknown = guard.Transfer->UpToDate, .Time = guard.Transfer->RemoteTime };
}
