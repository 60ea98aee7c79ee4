#pragma once

#include "net/master/download.h"
#include "net/master/errors.h"
#include "net/master/request.h"
#include "net/master/up_to_date_check.h"
#include "system/crypto/digest.h"
#include "system/crypto/rsa_key.h"
#include "system/engine.h"

#include <unordered_set>

class CBlowfishKey;
class CNetMasterHost;
class CSystemConfig;
class CSystemPackDesc;

// Where and how requests with the name `RequestName` are sent. An empty `Addr` or `Session` and a `Port` of 0 stand for
// the usual values.
struct SNetMasterServerRoute {
    enum EAuth : u32 { None, Requests, RequestsAndAttachments }; // what is signed

    CFastString RequestName, Addr, Path;
    u32 Port = 0;
    bool UsePath = false; // Path replaces the usual one, even if it is empty
    bool RawUrl = false;  // does not add "/request.php" to the path
    bool Secure = false;
    EAuth AuthMode = None;
    CFastString Session;
};

struct SNetMasterServerEntry {
    CFastString Address, Path;
    u32 IsMarkedAsTried = 0;
};

// Connects the game with its master server, which knows accounts, titles, servers and rankings. Also fetches files from
// the web. The derived classes make the requests and read the answers.
class CNetMasterServer : public CMwNod {
    MW_CLASS(CNetMasterServer, CMwNod)

    CNetMasterServer();
    ~CNetMasterServer() override;
    virtual void Shutdown(); // ends all transfers at once, without calling back

    // Settings
    virtual void ApplySystemConfig(const CSystemConfig* config);
    // an empty `address` stands for the default server, with its path
    void SetServer(const CFastString& address, const CFastString& path);
    void AddServer(const CFastString& address, const CFastString& path);
    s32 FindServer(const CFastString& address, const CFastString& path) const;
    s32 FindLastUnmarkedServer() const;
    SNetMasterServerRoute& AddRoute(CFastString requestName);
    const SNetMasterServerRoute* FindRoute(std::string_view requestName) const;
    bool UsesProxy() const;
    u32 GetReceivingRate() const; // bytes a second

    // The account
    void SetCredentials(const CFastString& login, const CFastString& password, CFastString validationCode,
                        std::string_view privateAccountKey);
    void SetPassword(CFastString password);
    // `login` must be as NormalizeLogin() returns it, because the master server knows logins in this form.
    void SetLogin(const CFastString& login) { Login = m_AccountLogin = login; }
    const CFastString& GetLogin() const { return m_AccountLogin; }

    // A token is a checksum of 256 bits that the master server has signed. DecryptToken() can read a token any number
    // of times, until the key for it expires. The tokens that the master server has banned, the "used" ones, are
    // refused.
    void AddKey(CRsaKey key, u32 expiry, u8 id); // `expiry` is an engine time in ms
    const CRsaKey* FindKey(u8 id) const;
    void ClearKeys() { m_VerificationKeys.clear(); }
    bool DecryptToken(const CFastString& token, u8 keyId, SSha256* value) const;
    bool IsTokenUsed(const CFastString& token) const;
    bool AddUsedToken(const CFastString& bannedToken);
    void ClearUsedTokens() { m_UsedTokens.clear(); }

    // Requests. NewRequest only creates one. The functions that send requests return false or null if nothing was sent:
    // LastError then says why.
    CMwNodRef<CNetMasterServerRequest> NewRequest(CFastString name);
    bool SendRequests(CNetMasterServerRequest& request, bool onlyCheck, CNetMasterServerRequest::FHandler handler = {});
    bool ResendRequest(CNetMasterServerRequest& request, CNetMasterServerRequest::FHandler handler = {});
    CMwNodRef<CNetMasterServerRequest> SendRequestList(CFastString name, std::vector<SNetMasterSubRequest> requests,
                                                       CNetMasterServerRequest::FHandler handler = {});
    CFastString BuildEnvelope(std::span<const SNetMasterSubRequest> requests, const CFastString& session,
                              bool onlyCheck, SNetMasterServerRoute::EAuth authMode);

    // Files. The functions that start a download or a check return false, and no object, if the address is invalid. For
    // a local file the callback is called at once.
    using FDownload = CMwNodRef<CNetMasterServerDownload>;
    bool StartGet(FDownload* download, const CFastString& url, const SNetDownloadOptions& options,
                  CNetMasterServerDownload::FCallback callback = {});
    bool StartPost(FDownload* download, const CFastString& url, CFastString body, const SNetDownloadOptions& options,
                   CNetMasterServerDownload::FCallback callback = {});
    void StopDownload(CNetMasterServerDownload& download) { m_Downloads.Stop(download); }
    bool ResumeDownload(CNetMasterServerDownload& download) { return m_Downloads.Resume(download); }
    void CancelDownload(CNetMasterServerDownload& download) { m_Downloads.Cancel(download); }
    void SetDownloadPriority(CNetMasterServerDownload& download, u32 priority)
    {
        m_Downloads.SetPriority(download, priority);
    }
    s32 GetWaitingRank(const CNetMasterServerDownload& download, u32 minPriority = 0xFFFFFFFF) const
    {
        return m_Downloads.GetWaitingRank(download, minPriority);
    }
    u32 CountWaitingDownloads(u32 low, u32 high) const { return m_Downloads.CountRunningAndWaiting(low, high); }

    using FCheck = CMwNodRef<CNetMasterServerUptoDateCheck>;
    bool StartUpToDateCheck(FCheck* check, u64 localTime, const CFastString& url, const SNetCheckOptions& options,
                            CNetMasterServerUptoDateCheck::FCallback callback = {});
    bool CheckFileUpToDate(FCheck* check, const CSystemFid* fid, const CFastString& url,
                           const SNetCheckOptions& options, CNetMasterServerUptoDateCheck::FCallback callback = {});
    bool CheckPackUpToDate(FCheck* check, const CSystemPackDesc& desc, const SNetCheckOptions& options,
                           CNetMasterServerUptoDateCheck::FCallback callback = {});
    void CancelCheck(CNetMasterServerUptoDateCheck& check) { m_Checks.Cancel(check); }

    // Functions that the game can override.
    virtual CMwNodRef<CNetMasterHost> CreateHost() const;
    virtual CMwNodRef<CNetMasterServerRequest> CreateRequest() const;
    virtual bool PreHandleResponse(CNetMasterServerRequest&, const CFastString& /*name*/, const TiXmlElement&)
    {
        return false;
    }
    virtual void HandleContent(CNetMasterServerRequest&, const CFastString& /*name*/, const TiXmlElement&) {}
    virtual void HandleError(CNetMasterServerRequest& request, const CFastString& name, const TiXmlElement& error);
    virtual s32 ParseError(const TiXmlElement& error, CFastStringInt* message) const;
    virtual void AfterResponse(CNetMasterServerRequest&) {}
    virtual void OnRequestFinished(CNetMasterServerRequest&) {}
    virtual CFastStringInt GetErrorText(s32 code) const { return GetNetMasterErrorText(code); }

    // GetHttpClient returns the client for a server and a purpose, or null if CNetHttpClient::Connect fails. The
    // pointer that GetLifeUntilShutdown returns expires when Shutdown ends all transfers.
    CNetHttpClient* GetHttpClient(const CFastString& server, u32 port, ENetHttpContext context = {},
                                  bool isSecure = false);
    std::weak_ptr<const void> GetLifeUntilShutdown() const { return m_LifeUntilShutdown; }

    // The application may set the default server. The master server tells s_MaxDownloads, s_MaxUpToDateChecks and
    // s_UsesSha256 when the game connects.
    static inline CFastString s_DefaultAddress, s_DefaultPath;
    static inline u32 s_FirstRequestPort = 80; // only for the first request, GetConnectionAndGameParams
    static inline u32 s_MaxDownloads = 10, s_MaxUpToDateChecks = 10;
    static inline bool s_UsesSha256 = false; // signatures use SHA-256 instead of MD5

    static constexpr u32 kUsualWebPort = 0xFFFFFFFF, kNeverExpires = 0xFFFFFFFF;

    CFastString ServerAddr, ServerPath = "/online_game";
    u32 ServerSecurePort = kUsualWebPort, ServerNonSecurePort = kUsualWebPort;
    s32 LastError = 0;
    CFastString Login, Pass, Session, Title, Network, TitleNetwork;
    CFastString AccountTextCiphered, LoginSignature;
    CRsaKey AccountKey;                          // the key of the player's account
    std::unique_ptr<CBlowfishKey> RequestCipher; // signs requests if their SNetMasterServerRoute asks for it
    std::vector<SNetMasterServerEntry> Servers;
    std::vector<SNetMasterServerRoute> Routes;

private:
    struct SVerificationKey {
        CRsaKey Key;
        u32 Expiry;
        u8 Id;
    };
    struct SWebServer {
        CFastString Server;
        u32 Port;
        ENetHttpContext Context;
        bool IsSecure;
        CMwNodRef<CNetHttpClient> Client;
    };

    CFastString GetBlankedPassword() const { return {}; }
    CFastString GetGameVersion() const { return CSystemEngine::s_Version; }
    void SetGameVersion(const CFastString& version) { CSystemEngine::s_Version = version; }
    CFastString Sign(const CFastString& requestsXml, const CFastString& attachments);
    void OnHttpResult(CNetMasterServerRequest& request, CNetHttpResult& result);
    void DispatchResponse(CNetMasterServerRequest& request);
    void OnResponse(CNetMasterServerRequest& request, const CFastString& name, const TiXmlElement& answer);

    u32 m_EnvelopeCounter = 0;
    CFastString m_AccountLogin; // a copy, because tools can change Login
    std::vector<SVerificationKey> m_VerificationKeys;
    std::unordered_set<CFastString> m_UsedTokens; // the bytes of the tokens that the master server has banned
    CNetMasterServerRequest::FHandler m_DefaultHandler;
    std::vector<SWebServer> m_HttpClients;
    CNetMasterTransferQueue m_Downloads{ *this, s_MaxDownloads }, m_Checks{ *this, s_MaxUpToDateChecks };
    std::shared_ptr<const void> m_LifeUntilShutdown = std::make_shared<char>();
    bool DummyUseProxy = false; // not used: the proxy's settings are in CSystemConfig
    CFastString DummyProxyLogin, DummyProxyPass;
};

CFastString StripUrlQuery(std::string_view url);
CFastString GetUrlFolder(std::string_view url); // includes the last '/'
