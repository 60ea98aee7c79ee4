#pragma once

#include "core/buffer.h"
#include "net/form/transfer_rate.h"
#include "net/http/result.h"
#include "platform/web.h"

class CMwCmdFastCall;

// What of the game a request is for; the server is told.
enum class ENetHttpContext : u32 { None, Browser, Tablet, Menu, InGame };

// Talks to one web server, with any number of requests at once. Nothing waits: each frame takes in what has come.
class CNetHttpClient : public CMwNod {
    MW_CLASS(CNetHttpClient, CMwNod)

    CNetHttpClient();
    ~CNetHttpClient() override;

    // Nothing is sent yet. A port of -1 is the usual one.
    bool Connect(const CFastString& server, u32 port, ENetHttpContext context = {}, bool isSecure = false);
    void CloseAll();
    void SetAcceptLanguage(std::string_view code); // "en_US"

    // The client holds each until it is finished; null when the client is not connected.
    CNetHttpResult* RequestGet(const CFastString& path, bool allowCache = true, bool allowRedirect = true,
                               bool refuseText = false, u32 rangeStart = 0);
    CNetHttpResult* RequestHead(const CFastString& path, bool allowCache = true, bool allowRedirect = true,
                                bool refuseText = false);
    CNetHttpResult* RequestPost(const CFastString& path, CFastString data);

    void Poll();
    void WaitForRequests(u32 timeoutMs);
    u32 GetReceivingRate() const { return m_Rate.GetTotal() / 5; } // bytes a second, of the last five

    static inline u32 s_Timeout = 30000;       // ms without any progress once an answer has begun
    static inline size_t s_PartSize = 4 << 20; // of what is handed over before the end

    CFastString Server;
    u32 Port = 80;
    CFastString UserName, Password; // for a proxy
    CFastString LastError;
    SWebLimits Limits; // of its requests from now on

private:
    friend CNetHttpResult;
    CNetHttpResult* Open(const CFastString& path, CNetHttpResult::EKind kind, bool allowCache, CFastString data = {},
                         bool allowRedirect = true, bool refuseText = false, u32 rangeStart = 0);
    bool PollRequest(CNetHttpResult& result); // true when it is finished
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
    bool* m_IsGone = nullptr; // set where the client is deleted by what it calls
    CFastString m_Language, m_UserAgent;
    CNetTransferInfoQueue m_Rate;
    CMwNodRef<CMwCmdFastCall> m_PollCommand, m_RateCommand;
};

// For addresses that players, servers, pages and files name. Who is in a private network himself may name some there,
// but whoever owns a public one may not lead there. What he keeps on his own host is his.
constexpr SWebLimits GetStrangerLimits(bool isNeighbour, bool isOwnHost = false)
{
    return { .NoCookies = !isOwnHost, .NoOtherHost = isOwnHost, .NoPrivateAddress = !isNeighbour, .NoWayInside = true };
}

struct SHttpUrl {
    CFastString Server, Path; // empty when it is not one of the web
    u32 Port = 80;
    bool IsSecure = false;
};
SHttpUrl ParseHttpUrl(std::string_view url);

bool NetHttpAttemptConnect();
bool NetHttpCheckConnection(const CFastString& url, u32* error); // waits 5 s at most
