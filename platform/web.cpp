#include "platform/web.h"

#include "platform/library.h"

#include <algorithm>
#include <clocale>
#include <cstdlib>
#include <cstring>
#include <unordered_map>
#include <utility>

#include <arpa/inet.h>
#include <curl/curl.h>
#include <strings.h>
#include <sys/socket.h>

namespace {

struct SCurl {
    decltype(&curl_global_init) GlobalInit;
    decltype(&curl_easy_init) EasyInit;
    decltype(&curl_easy_setopt) EasySet;
    decltype(&curl_easy_getinfo) EasyGet;
    decltype(&curl_easy_cleanup) EasyCleanup;
    decltype(&curl_multi_init) MultiInit;
    decltype(&curl_multi_setopt) MultiSet;
    decltype(&curl_multi_add_handle) MultiAdd;
    decltype(&curl_multi_remove_handle) MultiRemove;
    decltype(&curl_multi_perform) MultiPerform;
    decltype(&curl_multi_poll) MultiPoll;
    decltype(&curl_multi_info_read) MultiRead;
    decltype(&curl_share_init) ShareInit;
    decltype(&curl_share_setopt) ShareSet;
    decltype(&curl_slist_append) ListAppend;
    decltype(&curl_slist_free_all) ListFree;
    decltype(&curl_getdate) GetDate;
    decltype(&curl_url) NewUrl;
    decltype(&curl_url_set) UrlSet;
    decltype(&curl_url_get) UrlGet;
    decltype(&curl_url_cleanup) UrlCleanup;
    decltype(&curl_free) Free;

    CURLM* Multi = nullptr;
    CURLSH* Cookies = nullptr; // shared by the requests
};

const SCurl* LoadCurl()
{
    static SCurl s_Curl = {};
    CHostLibrary library("libcurl.so.4");
    library.Find(s_Curl.GlobalInit, "curl_global_init");
    library.Find(s_Curl.EasyInit, "curl_easy_init");
    library.Find(s_Curl.EasySet, "curl_easy_setopt");
    library.Find(s_Curl.EasyGet, "curl_easy_getinfo");
    library.Find(s_Curl.EasyCleanup, "curl_easy_cleanup");
    library.Find(s_Curl.MultiInit, "curl_multi_init");
    library.Find(s_Curl.MultiSet, "curl_multi_setopt");
    library.Find(s_Curl.MultiAdd, "curl_multi_add_handle");
    library.Find(s_Curl.MultiRemove, "curl_multi_remove_handle");
    library.Find(s_Curl.MultiPerform, "curl_multi_perform");
    library.Find(s_Curl.MultiPoll, "curl_multi_poll");
    library.Find(s_Curl.MultiRead, "curl_multi_info_read");
    library.Find(s_Curl.ShareInit, "curl_share_init");
    library.Find(s_Curl.ShareSet, "curl_share_setopt");
    library.Find(s_Curl.ListAppend, "curl_slist_append");
    library.Find(s_Curl.ListFree, "curl_slist_free_all");
    library.Find(s_Curl.GetDate, "curl_getdate");
    library.Find(s_Curl.NewUrl, "curl_url");
    library.Find(s_Curl.UrlSet, "curl_url_set");
    library.Find(s_Curl.UrlGet, "curl_url_get");
    library.Find(s_Curl.UrlCleanup, "curl_url_cleanup");
    library.Find(s_Curl.Free, "curl_free");
    if (!library.IsWhole() || s_Curl.GlobalInit(CURL_GLOBAL_DEFAULT) != CURLE_OK) return nullptr;
    s_Curl.Multi = s_Curl.MultiInit();
    s_Curl.Cookies = s_Curl.ShareInit();
    if (!s_Curl.Multi || !s_Curl.Cookies) return nullptr;
    s_Curl.MultiSet(s_Curl.Multi, CURLMOPT_MAX_HOST_CONNECTIONS, 6L);
    s_Curl.ShareSet(s_Curl.Cookies, CURLSHOPT_SHARE, CURL_LOCK_DATA_COOKIE);
    return &s_Curl;
}

const SCurl* GetCurl()
{
    static const SCurl* const s_Curl = LoadCurl();
    return s_Curl;
}

// Makes the library read the names of servers as UTF-8. The library takes the encoding from the locale, which may know
// only ASCII.
class CUtf8Names {
public:
    CUtf8Names()
    {
        static const locale_t s_Utf8 = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
        if (s_Utf8) m_Former = uselocale(s_Utf8);
    }
    CUtf8Names(const CUtf8Names&) = delete;
    ~CUtf8Names() { uselocale(m_Former); }

private:
    locale_t m_Former = nullptr;
};

u32 ErrorNumber(CURLcode code, long verifyResult)
{
    switch (code) {
    case CURLE_OK:
    case CURLE_PARTIAL_FILE:
        return 0;
    case CURLE_COULDNT_RESOLVE_PROXY:
    case CURLE_COULDNT_RESOLVE_HOST:
        return 12007;
    case CURLE_COULDNT_CONNECT:
        return 12029;
    case CURLE_OPERATION_TIMEDOUT:
        return 12002;
    case CURLE_GOT_NOTHING:
    case CURLE_SEND_ERROR:
    case CURLE_RECV_ERROR:
        return 12031;
    case CURLE_UNSUPPORTED_PROTOCOL:
    case CURLE_WEIRD_SERVER_REPLY:
        return 12152;
    case CURLE_SSL_CONNECT_ERROR:
        return 12157;
    case CURLE_TOO_MANY_REDIRECTS:
        return 12156;
    case CURLE_SSL_CERTPROBLEM:
        return 12044;
    case CURLE_PEER_FAILED_VERIFICATION:
        if (verifyResult == 9 || verifyResult == 10) return 12037; // the certificate is not yet, or no longer, valid
        // 12038: the certificate is for another host; 12045: another fault, mostly an unknown issuer
        return verifyResult == 1 ? 12038 : 12045;
    default:
        return 12004;
    }
}

bool IsLoopback(const std::string& url)
{
    const size_t host = url.find("://") + 3;
    return url.compare(host, 4, "127.") == 0 || strncasecmp(url.c_str() + host, "localhost", 9) == 0;
}

// Returns the host of a URL as the library reads it, because an IP address can be written in many forms, such as
// 0x7F.1.
std::string GetHost(const SCurl& curl, const char* url)
{
    std::string host;
    CURLU* const parts = curl.NewUrl();
    char* text = nullptr;
    if (curl.UrlSet(parts, CURLUPART_URL, url, 0) == CURLUE_OK &&
        curl.UrlGet(parts, CURLUPART_HOST, &text, 0) == CURLUE_OK)
        host = text;
    curl.Free(text);
    curl.UrlCleanup(parts);
    return host;
}

// Returns the proxy that the environment names for this kind of URL, or an empty text. Does not look at `no_proxy`, the
// list of hosts that are reached without a proxy.
const char* FindProxy(const std::string& url)
{
    const bool isSecure = strncasecmp(url.c_str(), "https", 5) == 0;
    for (const char* name :
         { isSecure ? "https_proxy" : "http_proxy", isSecure ? "HTTPS_PROXY" : "http_proxy", "all_proxy", "ALL_PROXY" })
        if (const char* proxy = getenv(name); proxy && *proxy) return proxy;
    return "";
}

bool IsPrivateAddress(u32 address)
{
    constexpr struct {
        u32 Network;
        int Bits;
    } kNetworks[] = {
        { 0x00000000, 8 },  { 0x0A000000, 8 },  { 0x64400000, 10 }, { 0x7F000000, 8 },  { 0xA9FE0000, 16 },
        { 0xAC100000, 12 }, { 0xC0000000, 24 }, { 0xC0A80000, 16 }, { 0xC6120000, 15 }, { 0xE0000000, 3 },
    };
    return std::ranges::any_of(kNetworks,
                               [=](const auto& each) { return (address ^ each.Network) >> (32 - each.Bits) == 0; });
}

// An IPv6 address that stands for an IPv4 address is as private as that one.
bool IsPrivateAddress(const in6_addr& address)
{
    const auto* const bytes = address.s6_addr;
    const auto olderAt = [=](int at) {
        return u32(bytes[at]) << 24 | u32(bytes[at + 1]) << 16 | u32(bytes[at + 2]) << 8 | bytes[at + 3];
    };
    constexpr u8 kTranslated[12] = { 0x00, 0x64, 0xFF, 0x9B };
    if (IN6_IS_ADDR_V4MAPPED(&address) || std::equal(kTranslated, std::end(kTranslated), bytes))
        return IsPrivateAddress(olderAt(12));
    if (bytes[0] == 0x20 && bytes[1] == 0x02) return IsPrivateAddress(olderAt(2));
    return (bytes[0] & 0xE0) != 0x20; // any other IPv6 address is public if it begins with the bits 001
}

// Returns a host name in lower case, without the brackets of an IPv6 address and without a dot at its end, so that
// names can be compared.
std::string GetBareName(std::string host)
{
    if (host.starts_with('[') && host.ends_with(']')) host = host.substr(1, host.size() - 2);
    if (host.ends_with('.')) host.pop_back();
    std::ranges::transform(host, host.begin(), [](char c) { return c >= 'A' && c <= 'Z' ? char(c + 32) : c; });
    return host;
}

// Returns true for the same host, and if one lies below the other, such as "www.club.example" below "club.example".
bool AreOfOneSite(const std::string& host, const std::string& other)
{
    const std::string a = '.' + GetBareName(host), b = '.' + GetBareName(other);
    return a.ends_with(b) || b.ends_with(a);
}

// For each host name: true if all connections so far have led to private addresses. Once a connection has led to a
// public address, the value stays false, because the owner of the name may let it lead anywhere.
std::unordered_map<std::string, bool> s_AreInside;

class CCurlTransfer : public CWebTransfer {
public:
    CCurlTransfer(const SCurl& curl, SWebRequest request);
    ~CCurlTransfer() override;

    std::string GetHeader(const char* name) const override;
    void End(CURLcode code);

private:
    template <class T> void Set(CURLoption option, T value) { m_Curl.EasySet(m_Handle, option, value); }
    static size_t OnHeader(char* data, size_t, size_t size, void* transfer);
    static size_t OnData(char* data, size_t, size_t size, void* transfer);
    const char* GetCurrentUrl() const; // where the request goes to, after the redirects so far
    bool HasSiteMoved() const;
    void Limit();
    bool IsPosting() const;                   // false after most redirects, which lead from a post to its answer
    bool Refuses(const std::string& address); // returns true if the request may not go there
    static curl_socket_t OnOpen(void* transfer, curlsocktype, curl_sockaddr* address);
    static int OnRequest(void* transfer, char* address, char*, int, int);

    const SCurl& m_Curl;
    const SWebRequest m_Request;
    CURL* const m_Handle;
    curl_slist* m_HeaderList = nullptr;
    std::vector<std::string> m_Answer; // the lines of the latest answer's head
    const std::string m_FirstHost = GetHost(m_Curl, m_Request.Url.c_str());
    bool m_HasProxy = false; // true: the environment names a proxy, to which the connections may lead
    bool m_WasOutside = false;
    bool m_IsUnanswered = false; // a request has gone out, and its answer has not begun
    u32 m_Refusal = 0;
};

CCurlTransfer::CCurlTransfer(const SCurl& curl, SWebRequest request)
    : m_Curl(curl), m_Request(std::move(request)), m_Handle(curl.EasyInit())
{
    Set(CURLOPT_URL, m_Request.Url.c_str());
    Set(CURLOPT_PRIVATE, this);
    Set(CURLOPT_NOSIGNAL, 1L);
    Set(CURLOPT_QUICK_EXIT, 1L); // ending a transfer does not wait until the address of its server is found
    // Without a folder of certificates, the library keeps those of its file in memory. Otherwise, it reads the file for
    // each connection, which takes some 25 ms.
    Set(CURLOPT_CAPATH, nullptr);
    Set(CURLOPT_CONNECTTIMEOUT, 60L);
    Set(CURLOPT_TCP_KEEPALIVE, 1L);
    Set(CURLOPT_LOW_SPEED_LIMIT, 1L);
    Set(CURLOPT_LOW_SPEED_TIME, 120L); // otherwise, a server that never answers would hold up other requests
    Set(CURLOPT_HTTP_VERSION, long(CURL_HTTP_VERSION_1_1));
    if (!m_Request.Restrictions.NoCookies) {
        Set(CURLOPT_SHARE, m_Curl.Cookies);
        Set(CURLOPT_COOKIEFILE, "");
    }
    Set(CURLOPT_USERAGENT, m_Request.UserAgent.c_str());
    Set(CURLOPT_FOLLOWLOCATION, long(m_Request.FollowsRedirects));
    Set(CURLOPT_MAXREDIRS, 10L);
    Set(CURLOPT_PROTOCOLS_STR, "http,https");
    Set(CURLOPT_REDIR_PROTOCOLS_STR, m_Request.Url.starts_with("https") ? "https" : "http,https");
    if (IsLoopback(m_Request.Url)) Set(CURLOPT_PROXY, "");
    if (!m_Request.ProxyUser.empty()) {
        Set(CURLOPT_PROXYUSERNAME, m_Request.ProxyUser.c_str());
        Set(CURLOPT_PROXYPASSWORD, m_Request.ProxyPassword.c_str());
    }
    if (m_Request.Method == SWebRequest::Head) Set(CURLOPT_NOBODY, 1L);
    if (m_Request.Method == SWebRequest::Post) {
        // A post gets a connection of its own. If a connection that was open before breaks, the library sends the
        // request again by itself, although the server may have carried it out. After a redirect, the library uses open
        // connections all the same, so OnRequest stops such a repetition.
        Set(CURLOPT_FRESH_CONNECT, 1L);
        Set(CURLOPT_FORBID_REUSE, 1L);
        Set(CURLOPT_POST, 1L);
        Set(CURLOPT_POSTFIELDSIZE_LARGE, curl_off_t(m_Request.Body.size()));
        Set(CURLOPT_POSTFIELDS, m_Request.Body.c_str());
    }
    // CURLOPT_RESUME_FROM is not used, because it fails if a server sends the whole file.
    if (m_Request.RangeStart != 0) Set(CURLOPT_RANGE, (std::to_string(m_Request.RangeStart) + "-").c_str());
    for (const std::string& header : m_Request.Headers) m_HeaderList = m_Curl.ListAppend(m_HeaderList, header.c_str());
    // Leaves out the header "Expect". With it, some servers answer a second later, or not at all.
    m_HeaderList = m_Curl.ListAppend(m_HeaderList, "Expect:");
    Set(CURLOPT_HTTPHEADER, m_HeaderList);
    Set(CURLOPT_HEADERFUNCTION, &CCurlTransfer::OnHeader);
    Set(CURLOPT_HEADERDATA, this);
    Set(CURLOPT_WRITEFUNCTION, &CCurlTransfer::OnData);
    Set(CURLOPT_WRITEDATA, this);
    Limit();
    m_Curl.MultiAdd(m_Curl.Multi, m_Handle);
}

CCurlTransfer::~CCurlTransfer()
{
    m_Curl.MultiRemove(m_Curl.Multi, m_Handle);
    m_Curl.EasyCleanup(m_Handle);
    m_Curl.ListFree(m_HeaderList);
}

const char* CCurlTransfer::GetCurrentUrl() const
{
    const char* url = "";
    m_Curl.EasyGet(m_Handle, CURLINFO_EFFECTIVE_URL, &url);
    return url;
}

// Returns true if the answer leads to the same page on another host, or to the same page by https.
bool CCurlTransfer::HasSiteMoved() const
{
    const std::string from = GetCurrentUrl(), to = GetHeader("Location");
    const auto getPage = [](const std::string& url) {
        return url.substr(std::min(url.find('/', url.find("://") + 3), url.size()));
    };
    return to.find("://") != to.npos && getPage(to) == getPage(from) &&
           (to.starts_with("https") != from.starts_with("https") ||
            GetHost(m_Curl, to.c_str()) != GetHost(m_Curl, from.c_str()));
}

// Sets up the checks of the request's Restrictions. Each connection is checked when it opens, and each request before
// it is sent, even on an open connection, so that neither names nor redirects lead around the restrictions.
void CCurlTransfer::Limit()
{
    const char* const proxy = IsLoopback(m_Request.Url) ? "" : FindProxy(m_Request.Url);
    m_HasProxy = *proxy;
    if (m_Request.Restrictions.NoOtherHost || m_Request.Restrictions.NoPrivateAddress) {
        Set(CURLOPT_PROXY, proxy);
        Set(CURLOPT_NOPROXY, "");
    }
    Set(CURLOPT_OPENSOCKETFUNCTION, &CCurlTransfer::OnOpen);
    Set(CURLOPT_OPENSOCKETDATA, this);
    Set(CURLOPT_PREREQFUNCTION, &CCurlTransfer::OnRequest);
    Set(CURLOPT_PREREQDATA, this);
}

bool CCurlTransfer::IsPosting() const
{
    const char* method = "";
    m_Curl.EasyGet(m_Handle, CURLINFO_EFFECTIVE_METHOD, &method);
    return strcmp(method, "POST") == 0;
}

bool CCurlTransfer::Refuses(const std::string& address)
{
    constexpr u32 kNoConnection = 12029, kNotAllowed = 12156;
    const std::string host = GetHost(m_Curl, GetCurrentUrl());
    const bool isInside = IsPrivateHost(m_HasProxy ? host : address);
    const bool isOtherHost = strcasecmp(host.c_str(), m_FirstHost.c_str()) != 0;
    m_WasOutside |= !isInside;
    if (isInside && (m_Request.Restrictions.NoPrivateAddress ||
                     (m_Request.Restrictions.NoPrivateRedirect && m_WasOutside && isOtherHost)))
        m_Refusal = kNoConnection;
    else if ((m_Request.Restrictions.NoOtherHost && isOtherHost) ||
             (m_Request.Restrictions.NoPostToOtherSite && IsPosting() && !AreOfOneSite(host, m_FirstHost)))
        m_Refusal = kNotAllowed;
    else {
        if (!m_HasProxy) s_AreInside.try_emplace(GetBareName(host), isInside).first->second &= isInside;
        return false;
    }
    return true;
}

curl_socket_t CCurlTransfer::OnOpen(void* transfer, curlsocktype, curl_sockaddr* address)
{
    char text[INET6_ADDRSTRLEN] = "";
    const void* const number = address->family == AF_INET6
                                   ? static_cast<void*>(&reinterpret_cast<sockaddr_in6&>(address->addr).sin6_addr)
                                   : &reinterpret_cast<sockaddr_in&>(address->addr).sin_addr;
    inet_ntop(address->family, number, text, sizeof text);
    if (static_cast<CCurlTransfer*>(transfer)->Refuses(text)) return CURL_SOCKET_BAD;
    return socket(address->family, address->socktype | SOCK_CLOEXEC, address->protocol);
}

int CCurlTransfer::OnRequest(void* transfer, char* address, char*, int, int)
{
    constexpr u32 kDisconnected = 12031;
    CCurlTransfer& self = *static_cast<CCurlTransfer*>(transfer);
    const bool isRepeated = std::exchange(self.m_IsUnanswered, true);
    if (isRepeated && self.IsPosting()) {
        self.m_Refusal = kDisconnected;
        return CURL_PREREQFUNC_ABORT;
    }
    return self.Refuses(address) ? CURL_PREREQFUNC_ABORT : CURL_PREREQFUNC_OK;
}

// Called for each line of the headers. If the request is redirected, each answer on the way has headers, but only those
// of the last answer set HttpStatus.
size_t CCurlTransfer::OnHeader(char* data, size_t, size_t size, void* transfer)
{
    CCurlTransfer& self = *static_cast<CCurlTransfer*>(transfer);
    std::string line(data, size);
    while (!line.empty() && (line.back() == '\r' || line.back() == '\n')) line.pop_back();
    if (line.starts_with("HTTP/")) {
        self.m_Answer.clear();
        self.m_IsUnanswered = false;
        self.HttpStatus = 0;
    }
    if (!line.empty()) return self.m_Answer.push_back(std::move(line)), size;
    long status = 0;
    self.m_Curl.EasyGet(self.m_Handle, CURLINFO_RESPONSE_CODE, &status);
    // After a redirect, the library usually fetches the new page without sending a post again, because a site that has
    // got the post answers so. A site that has moved has not got it.
    if (status == 301) self.Set(CURLOPT_POSTREDIR, self.HasSiteMoved() ? long(CURL_REDIR_POST_301) : 0L);
    const bool leadsOn = status / 100 == 3 && self.m_Request.FollowsRedirects && !self.GetHeader("Location").empty();
    if (status >= 200 && !leadsOn) self.HttpStatus = u32(status);
    return size;
}

size_t CCurlTransfer::OnData(char* data, size_t, size_t size, void* transfer)
{
    static_cast<CCurlTransfer*>(transfer)->Received.append(data, size);
    return size;
}

std::string CCurlTransfer::GetHeader(const char* name) const
{
    const std::string start = std::string(name) + ":";
    const auto line = std::ranges::find_if(
        m_Answer, [&](const std::string& text) { return strncasecmp(text.c_str(), start.c_str(), start.size()) == 0; });
    if (line == m_Answer.end()) return {};
    const size_t value = line->find_first_not_of(" \t", start.size());
    return value == line->npos ? "" : line->substr(value, line->find_last_not_of(" \t") + 1 - value);
}

void CCurlTransfer::End(CURLcode code)
{
    long verifyResult = 0;
    m_Curl.EasyGet(m_Handle, CURLINFO_SSL_VERIFYRESULT, &verifyResult);
    Error = code != CURLE_OK && m_Refusal != 0 ? m_Refusal : ErrorNumber(code, verifyResult);
    IsCutShort = code == CURLE_PARTIAL_FILE;
    const std::string url = GetCurrentUrl();
    if (strcasecmp(GetHost(m_Curl, url.c_str()).c_str(), m_FirstHost.c_str()) != 0)
        OtherHostUrl = url.substr(0, url.find('?'));
    HasEnded = true;
}

} // namespace

bool HasWebLibrary() { return GetCurl(); }

std::unique_ptr<CWebTransfer> StartWebTransfer(SWebRequest request)
{
    const SCurl* const curl = GetCurl();
    return curl ? std::make_unique<CCurlTransfer>(*curl, std::move(request)) : nullptr;
}

void PerformWebTransfers(int waitMs)
{
    const SCurl* const curl = GetCurl();
    if (!curl) return;
    int count = 0;
    if (waitMs > 0) curl->MultiPoll(curl->Multi, nullptr, 0, waitMs, nullptr);
    {
        const CUtf8Names names;
        curl->MultiPerform(curl->Multi, &count);
    }
    while (const CURLMsg* message = curl->MultiRead(curl->Multi, &count)) {
        if (message->msg != CURLMSG_DONE) continue;
        CCurlTransfer* transfer = nullptr;
        curl->EasyGet(message->easy_handle, CURLINFO_PRIVATE, &transfer);
        transfer->End(message->data.result);
    }
}

// Deletes the cookies that requests share. Only a request that shares them can do this.
void ForgetWebCookies()
{
    const SCurl* const curl = GetCurl();
    if (!curl) return;
    CURL* const handle = curl->EasyInit();
    curl->EasySet(handle, CURLOPT_SHARE, curl->Cookies);
    curl->EasySet(handle, CURLOPT_COOKIELIST, "ALL");
    curl->EasyCleanup(handle);
}

bool IsPrivateHost(const std::string& host)
{
    const std::string name = GetBareName(host);
    if (('.' + name).ends_with(".localhost")) return true;
    in_addr address;
    in6_addr longAddress;
    if (inet_aton(name.c_str(), &address)) return IsPrivateAddress(ntohl(address.s_addr));
    if (inet_pton(AF_INET6, name.c_str(), &longAddress) == 1) return IsPrivateAddress(longAddress);
    const auto known = s_AreInside.find(name);
    return known != s_AreInside.end() && known->second;
}

u32 ParseWebDate(const std::string& text)
{
    const time_t seconds = GetCurl() ? GetCurl()->GetDate(text.c_str(), nullptr) : 0;
    return seconds > 0 && seconds <= 0xFFFFFFFF ? u32(seconds) : 0;
}
