/*
 * Runs web requests without blocking the frame. Open turns its arguments into an SWebRequest,
 * starts the transfer and puts a CNetHttpResult into Requests. From then on Poll, which the core
 * calls at its receive moment, takes each result through TakeAnswer, TakeBody and EndBody. These
 * steps return true once the result is finished, and Finish then removes it and calls OnFinished.
 * Connect must have succeeded before a request can start. Callbacks run inside Poll and may start
 * requests or delete the client, so Poll works on a copy of the list and touches no member after a
 * deletion.
 */
#include "net/http/client.h"

#include "core/commands/cmd_buffer_core.h"
#include "core/commands/frame_moments.h"
#include "core/compress.h"
#include "core/text/encode.h"
#include "core/text/format.h"
#include "net/socket/sockets.h"
#include "system/config/config.h"
#include "system/engine.h"
#include "system/paths.h"

#include <algorithm>

MW_CLASS_TABLE(CNetHttpClient) = {
    .ClassId = 0x12012000,
    .Members = {
        FIELD(Server),
        FIELD(Port),
        FIELD(UserName),
        FIELD(Password),
        FIELD(LastError, .Access = kRead),
        VALUE(bool, Connected, .Access = kRead, GET(IsConnected)),
        NODE(Requests, CNetHttpResult, .Access = kRead),
    },
};

// Error numbers. Players see them, and scripts can read them.
constexpr u32 kTimedOut = 12002, kHeaderNotFound = 12150, kInvalidAnswer = 12152, kNotAllowed = 12156,
              kNotDecoded = 12175;
// The greatest size of a packed answer in bytes, also after unpacking. Such an answer is kept whole until it is
// complete, and only then unpacked.
constexpr u32 kMaxPacked = 64 << 20;

// Takes the proxy settings once, so later changes of the configuration do not reach this client.
// Without a configuration no proxy login is used. Both commands are bound to this object, so the
// destructor has to stop them.
CNetHttpClient::CNetHttpClient()
{
    if (const CSystemConfig* const config = CSystemConfig::s_Instance) {
        m_UsesProxy = config->NetworkUseProxy;
        UserName = config->NetworkProxyLogin;
        Password = config->NetworkProxyPassword;
    }
    CMwCmdBufferCore& core = *CMwCmdBufferCore::s_Instance;
    m_RateCommand = &core.GetBuffer(kMomentHousekeeping).AddFastCall(MwBind<&CNetHttpClient::TrimRateWindow>(*this));
    m_PollCommand = &core.GetBuffer(kMomentReceive).AddFastCall(MwBind<&CNetHttpClient::Poll>(*this));
}

CNetHttpClient::~CNetHttpClient()
{
    // Comes first, because the callbacks that it runs may still use the client. The flag set after
    // it tells a Poll further up the call stack to return without touching members.
    CloseAll();
    if (m_IsGone) *m_IsGone = true;
    m_RateCommand->Stop();
    m_PollCommand->Stop();
}

bool CNetHttpClient::Connect(const CFastString& server, u32 port, ENetHttpContext context, bool isSecure)
{
    // Indexed by ENetHttpContext, so both must keep the same order.
    constexpr const char* kContexts[] = { "none", "browser", "tablet", "menu", "ingame" };
    // Ends the requests to the old server before Server changes, also if the new connection then
    // fails.
    CloseAll();
    Server = server;
    // Port 443 means https even without `isSecure`. So a port of -1 gives http on 80 or, with
    // `isSecure`, https on 443, while 8080 with `isSecure` gives https on 8080.
    m_IsSecure = isSecure || port == 443;
    Port = port != 0xFFFFFFFF ? port : m_IsSecure ? 443 : 80;
    m_UserAgent = Format("%s/%s (Windows; rv: %s; context: %s)", CSystemEngine::kProductName,
                         CSystemEngine::s_Version.c_str(), CSystemEngine::kBuildDate, kContexts[u32(context)]);
    if (server.empty())
        // The code that Windows gives for an invalid URL.
        LastError = "Failed in call to InternetConnect, Error: 12 005";
    else if (!HasWebLibrary())
        LastError = "Failed in call to InternetOpen, Error: 126"; // 126: the library for web requests is missing
    else
        m_IsConnected = true;
    return m_IsConnected;
}

// Finish removes the front result each time, so the loop ends as long as nothing is added. Finish
// leaves Status as it is, so OnFinished also runs for requests that were broken off.
void CNetHttpClient::CloseAll()
{
    m_IsConnected = false; // set first, so that callbacks cannot begin new requests
    while (!Requests.empty()) Finish(*Requests.front());
}

// A code with fewer than 2 or more than 20 characters removes the header. "pt_BR" becomes
// "pt-BR,pt", the exact language before the general one; "jp" has no country part and becomes just
// "ja".
void CNetHttpClient::SetAcceptLanguage(std::string_view code)
{
    m_LanguageHeader.clear();
    if (code.size() < 2 || code.size() > 20) return;
    // The game calls some languages by their country.
    constexpr std::pair<std::string_view, std::string_view> kOwnCodes[] = { { "jp", "ja" },
                                                                            { "cz", "cs" },
                                                                            { "kr", "ko" } };
    CFastString known(code);
    for (const auto& [own, usual] : kOwnCodes)
        if (EqualsNoCase(code.substr(0, 2), own)) known.replace(0, 2, usual);
    m_LanguageHeader = "Accept-Language: ";
    if (code.size() > 2) m_LanguageHeader += known + ",";
    std::ranges::replace(m_LanguageHeader, '_', '-');
    m_LanguageHeader += known.substr(0, 2);
}

CNetHttpResult* CNetHttpClient::RequestGet(const CFastString& path, bool allowCache, bool allowRedirect,
                                           bool refuseText, u32 rangeStart)
{
    return Open(path, CNetHttpResult::EKind::Download, allowCache, {}, allowRedirect, refuseText, rangeStart);
}

CNetHttpResult* CNetHttpClient::RequestHead(const CFastString& path, bool allowCache, bool allowRedirect,
                                            bool refuseText)
{
    return Open(path, CNetHttpResult::EKind::Head, allowCache, {}, allowRedirect, refuseText);
}

CNetHttpResult* CNetHttpClient::RequestPost(const CFastString& path, CFastString data)
{
    // Passes false for `allowCache`, so that a post carries the no-cache headers.
    return Open(path, CNetHttpResult::EKind::Upload, false, std::move(data));
}

// The client's reference in Requests goes away in Finish, so a caller that wants to read the
// result later must hold its own. Nothing is reported before the next Poll or CloseAll, so
// callbacks can still be set after the return.
CNetHttpResult* CNetHttpClient::Open(const CFastString& path, CNetHttpResult::EKind kind, bool allowCache,
                                     CFastString data, bool allowRedirect, bool refuseText, u32 rangeStart)
{
    if (!m_IsConnected) {
        // Error 6 stands for a missing connection.
        LastError = "Failed in call to HttpOpenRequest, Error: 6";
        return nullptr;
    }
    // Encodes a copy: "with blank" is requested as "/with%20blank", while the Path of the result
    // keeps the caller's text.
    CFastString place = (path.starts_with('/') ? "" : "/") + path;
    UrlEncodeInPlace(place);
    SWebRequest request;
    request.Url = (m_IsSecure ? "https://" : "http://") + Server + ':' + std::to_string(Port) + place;
    request.Method = kind == CNetHttpResult::EKind::Upload ? SWebRequest::Post
                     : kind == CNetHttpResult::EKind::Head ? SWebRequest::Head
                                                           : SWebRequest::Get;
    request.UserAgent = m_UserAgent;
    if (!m_LanguageHeader.empty()) request.Headers.push_back(m_LanguageHeader);
    if (!allowCache) request.Headers.insert(request.Headers.end(), { "Pragma: no-cache", "Cache-Control: no-cache" });
    if (request.Method == SWebRequest::Post) request.Headers.emplace_back("Content-Type: application/binary");
    request.Body = std::move(data);
    request.RangeStart = rangeStart;
    request.FollowsRedirects = allowRedirect;
    request.Restrictions = Restrictions;
    // Without a proxy, UserName and Password are not passed on at all.
    if (m_UsesProxy) {
        request.ProxyUser = UserName;
        request.ProxyPassword = Password;
    }
    const CMwNodRef<CNetHttpResult> result(new CNetHttpResult);
    result->Server = Server;
    result->Path = path;
    result->Kind = kind;
    result->Status = CNetHttpResult::EStatus::Connecting;
    result->RangeStart = rangeStart;
    result->m_AllowRedirect = allowRedirect;
    result->m_RefuseText = refuseText;
    result->m_LastActivity = CMwCmdBufferCore::s_Instance->Timer.GetClockTimeMs();
    result->m_ClientUntilFinished = this;
    result->m_Transfer = StartWebTransfer(std::move(request));
    Requests.push_back(result);
    return result.Get();
}

// If a callback calls Poll again, the inner call returns at once, so that no result is handled
// twice at the same time.
void CNetHttpClient::Poll()
{
    if (std::exchange(m_IsPolling, true)) return;
    if (!Requests.empty()) PerformWebTransfers();
    bool isGone = false;
    // Points to a local variable, which outlives the client if a callback deletes it. It must be
    // null again before Poll returns.
    m_IsGone = &isGone;
    // Walks over a copy, because Finish and the callbacks change Requests. The copy also keeps
    // each result alive during the loop.
    for (const CMwNodRef<CNetHttpResult>& result : CFastBuffer<CMwNodRef<CNetHttpResult>>(Requests)) {
        if (result->IsFinished()) continue;
        if (PollRequest(*result))
            Finish(*result);
        else if (result->OnPart && result->Body.size() >= s_PartSize && !result->IsEncoded())
            result->OnPart(*result);
        if (isGone) return; // a callback has deleted the client
    }
    m_IsGone = nullptr;
    m_IsPolling = false;
}

// Goes through as many stages as the data allows, so a short answer can begin and end in one call.
// HasEnded is acted on last, after the bytes that came with the end have been taken.
bool CNetHttpClient::PollRequest(CNetHttpResult& result)
{
    using enum CNetHttpResult::EStatus;
    const CWebTransfer& transfer = *result.m_Transfer;
    const u32 now = CMwCmdBufferCore::s_Instance->Timer.GetClockTimeMs();
    if (result.Status == Connecting) result.Status = Request;
    if (result.Status == Request && transfer.HttpStatus != 0) {
        result.m_LastActivity = now;
        if (TakeAnswer(result)) return true;
    }
    // New bytes restart the timeout. The unsigned difference stays right when the clock wraps
    // around: 5 - 4294967290 gives 11.
    if (result.Status == Downloading) {
        if (!transfer.Received.empty()) result.m_LastActivity = now;
        if (TakeBody(result)) return true;
        // s_Timeout is not applied before the answer begins, because a server may need long to prepare it.
        if (!transfer.HasEnded && now - result.m_LastActivity > s_Timeout)
            return Fail(result, kTimedOut, "Request timeout.");
    }
    if (!transfer.HasEnded) return false;
    // Copied before the error check, so that the result also has it when the transfer ended with
    // an error.
    result.OtherHostUrl = transfer.OtherHostUrl;
    if (transfer.Error != 0) return Fail(result, transfer.Error, "Failed in async operation, Error: ", true);
    return EndBody(result);
}

// MaxSize limits the whole file, so the bytes before RangeStart count too: a start of 4 and a body
// of 6 need a MaxSize of 10. The sum is made in 64 bits, so two large 32-bit numbers cannot wrap.
static bool HasRoomFor(const CNetHttpResult& result, u64 bodySize)
{
    return result.RangeStart + bodySize <= result.MaxSize;
}

// Judges the status and the headers before any byte of the body is taken, so a refused answer
// leaves Body empty. The order matters: TakeRange may change RangeStart, and the later checks of
// the size and the encoding use the new value.
bool CNetHttpClient::TakeAnswer(CNetHttpResult& result)
{
    const CWebTransfer& transfer = *result.m_Transfer;
    const u32 status = transfer.HttpStatus;
    result.Status = CNetHttpResult::EStatus::Downloading;
    result.HttpStatus = 100;
    if (status / 100 == 3 && !result.m_AllowRedirect) return Fail(result, kNotAllowed, "Redirect not allowed.");
    if (status == 401 || status == 407) return Fail(result, status, "Proxy Error: ", true);
    // 206 is accepted only if a part was asked for. A 200 is accepted then too, and TakeRange
    // finds out that the whole file is coming.
    if (status != 200 && (status != 206 || result.RangeStart == 0))
        return Fail(result, status, "Request unknown Error: ", true);
    result.AcceptsRanges = result.RangeStart != 0 || transfer.GetHeader("Accept-Ranges") == "bytes";
    if (result.RangeStart != 0 && TakeRange(result)) return true;

    result.ContentType = transfer.GetHeader("Content-Type");
    if (result.m_RefuseText && EqualsNoCase(std::string_view(result.ContentType).substr(0, 5), "text/"))
        return Fail(result, kNotAllowed, "No text allowed.");
    result.ContentEncoding = transfer.GetHeader("Content-Encoding");
    // Must come before the check of Content-Length, which uses the lowered limit, as TakeBody and
    // EndBody do later.
    if (result.IsEncoded()) result.MaxSize = std::min(result.MaxSize, kMaxPacked);
    const CFastString length = transfer.GetHeader("Content-Length");
    // Refuses lengths that do not fit into 32 bits. Between two numbers of ten digits, comparing
    // the text gives the same order as comparing the values, so "4294967296" is refused.
    if (length.size() > 10 || (length.size() == 10 && length > "4294967295"))
        return Fail(result, kInvalidAnswer, "Answer too long.");
    ParseNatural(length, &result.ExpectedSize);
    // A HEAD answer may state a length but brings no body, so the limit does not apply to it.
    if (result.Kind != CNetHttpResult::EKind::Head && !HasRoomFor(result, result.ExpectedSize))
        return Fail(result, kInvalidAnswer, "Answer too long.");
    // A packed stream cannot be unpacked from its middle. If the server sends the whole file
    // instead, RangeStart is 0 by now and the packed answer is accepted.
    if (result.RangeStart != 0 && result.IsEncoded())
        return Fail(result, kNotDecoded, "Failed in call to Gzip_Decompress");

    const u32 modified = ParseWebDate(transfer.GetHeader("Last-Modified"));
    if (modified != 0) PackedTimeFromUnixSeconds(result.LastModified, modified);
    // A HEAD request ends here, without waiting for the end of the transfer. It fails if there is
    // no date, while for other requests the date is optional.
    if (result.Kind != CNetHttpResult::EKind::Head) return false;
    if (modified == 0)
        return Fail(result, kHeaderNotFound,
                    "Failed in call to HttpQueryInfo for HTTP query last modified, Error: ", true);
    result.Status = CNetHttpResult::EStatus::Done;
    return true;
}

// Sets `result.RangeStart` to the place in the file where the answer begins. This is 0 if the server cannot send a part
// of a file, and so sends the whole file. Returns true if the request has failed.
bool CNetHttpClient::TakeRange(CNetHttpResult& result)
{
    const CFastString range = result.m_Transfer->GetHeader("Content-Range"); // "bytes 500-999/1000"
    u32 start = 0;
    // The 6 skips "bytes ", so the example gives "500". A 200 without this header leaves `start`
    // at 0, which stands for the whole file.
    if (range.size() > 6)
        ParseNatural(std::string_view(range).substr(6, range.find('-') - 6), &start);
    else if (result.m_Transfer->HttpStatus == 206)
        return Fail(result, kHeaderNotFound,
                    "Failed in call to HttpQueryInfo for HTTP query content range, Error: ", true);
    // A later start would leave a gap: with 4 asked and 1600 sent, bytes 4 to 1599 would be
    // missing. An earlier start is accepted, and RangeStart then tells the caller where the body
    // belongs.
    if (start > result.RangeStart) {
        Fail(result, 2, "Unable to restart download at range: ");
        LastError += Grouped(start);
        return true;
    }
    result.RangeStart = start;
    return false;
}

// Checks the limit before appending, so Body does not grow beyond it even if the server has stated
// no length. The exchange empties Received, so the next poll sees only new bytes.
bool CNetHttpClient::TakeBody(CNetHttpResult& result)
{
    CFastString& received = result.m_Transfer->Received;
    if (received.empty()) return false;
    if (!HasRoomFor(result, result.Body.size() + received.size()))
        return Fail(result, kInvalidAnswer, "Answer too long.");
    m_Rate.Push(u32(received.size()), ENetChannel::Tcp, CMwCmdBufferCore::s_Instance->Timer.GetClockTimeMs());
    if (result.Body.empty())
        result.Body = std::exchange(received, {});
    else
        result.Body += std::exchange(received, {});
    return false;
}

// Content-Length counts packed bytes, so the sizes are compared before unpacking. An answer that
// is cut short gets the status Error, but this sets neither HttpError nor LastError, and the bytes
// that came stay in Body. If unpacking fails, Body also stays as it arrived.
bool CNetHttpClient::EndBody(CNetHttpResult& result)
{
    const bool isCutShort = result.m_Transfer->IsCutShort || result.Body.size() < result.ExpectedSize;
    result.Status = isCutShort ? CNetHttpResult::EStatus::Error : CNetHttpResult::EStatus::Done;
    if (isCutShort || !result.IsEncoded()) return true;
    std::vector<u8> decoded;
    const std::span<const u8> body(reinterpret_cast<const u8*>(result.Body.data()), result.Body.size());
    if (!Inflate(body, &decoded, result.MaxSize, EZlib::Gzip))
        return Fail(result, kNotDecoded, "Failed in call to Gzip_Decompress");
    result.Body.assign(decoded.begin(), decoded.end());
    return true;
}

// Returns true, the value for a finished result, so that each step can end with a return of Fail.
// LastError belongs to the client, so with several requests the latest failure overwrites it.
// Grouped writes 12029 as "12 029".
bool CNetHttpClient::Fail(CNetHttpResult& result, u32 error, const char* text, bool withCode)
{
    result.Status = CNetHttpResult::EStatus::Error;
    result.HttpError = error;
    LastError = text;
    if (withCode) LastError += Grouped(error);
    return true;
}

// `held` keeps the result alive after it has left Requests. OnFinished is taken out before the
// call, so that it runs only once and lets go of what it has captured. The call comes last,
// because it may delete the client.
void CNetHttpClient::Finish(CNetHttpResult& result)
{
    const CMwNodRef<CNetHttpResult> held(&result);
    result.m_Transfer = nullptr;
    result.m_ClientUntilFinished = nullptr;
    std::erase(Requests, held);
    if (const auto onFinished = std::exchange(result.OnFinished, {})) onFinished(result);
}

// Polls at least once, even with a timeout of 0, and also waits for requests that callbacks start
// meanwhile. Requests still open at the timeout are not broken off; a later Poll goes on with
// them.
void CNetHttpClient::WaitForRequests(u32 timeoutMs)
{
    constexpr int kWait = 30;
    const u64 start = GetPerfTicks(); // real time, because the engine's clock may stand still
    for (Poll(); !Requests.empty() && TicksToSeconds(GetPerfTicks() - start) * 1000 < float(timeoutMs); Poll()) {
        PerformWebTransfers(kWait);
        MwHighFreqTick(1);
    }
}

// The minimum keeps the subtraction from going below 0 in the first five seconds: 3000 gives 0,
// and 12000 gives 7000. GetReceivingRate divides by 5, so it must change together with `kWindow`.
void CNetHttpClient::TrimRateWindow()
{
    constexpr u32 kWindow = 5000;
    const u32 now = CMwCmdBufferCore::s_Instance->Timer.NowMs;
    m_Rate.Expire(now - std::min(now, kWindow));
}

// For other schemes Server stays empty, which GetShownUrl uses as its test for a web address. A
// URL without a port gets 443 or 80 by its scheme.
SHttpUrl ParseHttpUrl(std::string_view url)
{
    const SUrl parts = UrlSplit(url);
    const bool isSecure = EqualsNoCase(parts.SchemeWithSlashes, "https://");
    if (!isSecure && !EqualsNoCase(parts.SchemeWithSlashes, "http://")) return {};
    return { parts.Host, parts.Path, parts.Port ? parts.Port : isSecure ? 443 : 80, isSecure };
}

CFastStringInt GetShownUrl(const CFastStringInt& url)
{
    CFastString text = ToUtf8(url);
    if (!ParseHttpUrl(text).Server.empty()) {
        SUrl parts = UrlSplit(text);
        // Encoded before the length is measured, because encoding makes the name longer. A name of
        // 70 characters then loses its first 10 and gets "..." in their place.
        UrlEncodeInPlace(parts.Host);
        // Screens cut long lines at their end, but the end of a host's name tells whose it is.
        constexpr size_t kLongest = 60;
        if (parts.Host.size() > kLongest) parts.Host.replace(0, parts.Host.size() - kLongest, "...");
        const CFastString port = parts.Port ? ':' + std::to_string(parts.Port) : "";
        text = parts.SchemeWithSlashes + parts.Host + port + parts.Path;
    }
    // Comes last, so that it covers the host, the path and also addresses that are not http.
    Replace(text, "$", "%24", 0, kReplaceAll);
    return FromUtf8(text);
}

// Looks only for a route and asks no server.
bool NetHttpAttemptConnect() { return HasDefaultRoute(); }

// Opens a TCP connection but sends no request, so a web server that answers with errors still
// counts as reachable. If the name has several addresses, just the first is tried.
bool NetHttpCheckConnection(const CFastString& url, u32* error)
{
    constexpr int kWait = 5000;
    constexpr u32 kUnknownName = 12007, kNoConnection = 12029;
    *error = 0;
    if (const CSystemConfig* const config = CSystemConfig::s_Instance; config && config->NetworkUseProxy) return true;
    const SHttpUrl parts = ParseHttpUrl(url);
    const std::vector<u32> addresses = ResolveHostName(parts.Server);
    if (addresses.empty()) return *error = kUnknownName, false;
    CHostSocket socket;
    u32 failure = 0;
    // An attempt that is done may still have failed, so `failure` is checked as well.
    const bool isOpen = socket.Open(CHostSocket::Stream) == 0 &&
                        socket.Connect({ addresses.front(), u16(parts.Port) }) == 0 &&
                        socket.IsConnectDone(&failure, kWait) && failure == 0;
    if (!isOpen) *error = kNoConnection;
    return isOpen;
}
