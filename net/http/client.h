#pragma once

#include "core/buffer.h"
#include "net/form/transfer_rate.h"
#include "net/http/result.h"
#include "platform/web.h"

class CMwCmdFastCall;

// The part of the game that sends a request. The server finds it in the user agent.
enum class ENetHttpContext : u32 { None, Browser, Tablet, Menu, InGame };

// Sends requests to one web server, several at the same time. Answers are taken in each frame; only WaitForRequests
// waits for them.
class CNetHttpClient : public CMwNod {
    MW_CLASS(CNetHttpClient, CMwNod)

    CNetHttpClient();
    ~CNetHttpClient() override;

    // Sets the server, but sends nothing yet. A `port` of -1 stands for the usual one. Returns false if `server` is
    // empty, or if this machine cannot make web requests.
    bool Connect(const CFastString& server, u32 port, ENetHttpContext context = {}, bool isSecure = false);
    void CloseAll();
    void SetAcceptLanguage(std::string_view code); // "en_US"

    // The Request functions return null if the client is not connected. The client keeps a result alive until it is
    // finished.
    CNetHttpResult* RequestGet(const CFastString& path, bool allowCache = true, bool allowRedirect = true,
                               bool refuseText = false, u32 rangeStart = 0);
    CNetHttpResult* RequestHead(const CFastString& path, bool allowCache = true, bool allowRedirect = true,
                                bool refuseText = false);
    CNetHttpResult* RequestPost(const CFastString& path, CFastString data);

    void Poll();
    void WaitForRequests(u32 timeoutMs);
    u32 GetReceivingRate() const { return m_Rate.GetTotal() / 5; } // bytes per second, over the last five seconds

    static inline u32 s_Timeout = 30000;       // ms without new data, once an answer has begun
    static inline size_t s_PartSize = 4 << 20; // bytes after which OnPart is called

    CFastString Server;
    u32 Port = 80;
    CFastString UserName, Password; // the login for a proxy
    CFastString LastError;
    SWebRestrictions Restrictions; // apply to the requests that begin from now on

private:
    friend CNetHttpResult;
    CNetHttpResult* Open(const CFastString& path, CNetHttpResult::EKind kind, bool allowCache, CFastString data = {},
                         bool allowRedirect = true, bool refuseText = false, u32 rangeStart = 0);
    bool PollRequest(CNetHttpResult& result); // returns true when the request is finished
    bool TakeAnswer(CNetHttpResult& result);
    bool TakeRange(CNetHttpResult& result);
    bool TakeBody(CNetHttpResult& result);
    bool EndBody(CNetHttpResult& result);
    bool Fail(CNetHttpResult& result, u32 error, const char* text, bool withCode = false);
    void Finish(CNetHttpResult& result);
    void TrimRateWindow();
    bool IsConnected() const { return m_IsConnected; }

    CFastBuffer<CMwNodRef<CNetHttpResult>> Requests;
    bool m_UsesProxy = false, m_IsConnected = false, m_IsSecure = false, m_IsPolling = false;
    bool* m_IsGone = nullptr; // set to true if a callback deletes the client during Poll
    CFastString m_LanguageHeader, m_UserAgent;
    CNetTransferInfoQueue m_Rate;
    CMwNodRef<CMwCmdFastCall> m_PollCommand, m_RateCommand;
};

// Returns the restrictions for a request to a web address that anybody may have named: a player, a server, a page or a
// file. `mayBePrivate` is for authors in the player's own network: only then may the address be a private one (see
// IsPrivateHost). A host on the Internet may never redirect the request to a private address. `isAuthorsHost` is for
// addresses on the author's own host: the request then uses cookies, and must not be redirected to another host.
constexpr SWebRestrictions GetUntrustedUrlRestrictions(bool mayBePrivate, bool isAuthorsHost = false)
{
    return { .NoCookies = !isAuthorsHost,
             .NoOtherHost = isAuthorsHost,
             .NoPrivateAddress = !mayBePrivate,
             .NoPrivateRedirect = true };
}

struct SHttpUrl {
    CFastString Server, Path; // empty if the URL is neither http nor https
    u32 Port = 80;
    bool IsSecure = false;
};
SHttpUrl ParseHttpUrl(std::string_view url);
// Returns an address as people see it. It names the host that is asked, without the text that may stand before it, as
// in "http://club.example@other.example/". In the host's name, letters beyond ASCII are encoded, because some of them
// look like other letters or like "/". Each "$" becomes "%24", because it would begin a code for the text's look. The
// result is only for people: the beginning of a very long name is left out.
CFastStringInt GetShownUrl(const CFastStringInt& url);

bool NetHttpAttemptConnect();
// Returns whether the server of `url` can be reached; with a proxy, always true. Looks up its name, then waits up to 5
// s for a connection.
bool NetHttpCheckConnection(const CFastString& url, u32* error);
