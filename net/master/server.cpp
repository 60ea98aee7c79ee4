#include "net/master/server.h"

#include "core/text/i18n.h"
#include "net/master/host.h"
#include "system/config/config.h"
#include "system/crypto/blowfish_key.h"
#include "system/file_operations.h"
#include "system/packs/pack_desc.h"

#include <algorithm>
#include <numeric>

MW_CLASS_TABLE(CNetMasterServer) = {
    .ClassId = 0x12014000,
    .Members = {
        FIELD(ServerAddr),
        FIELD(ServerSecurePort),
        FIELD(ServerNonSecurePort),
        FIELD(ServerPath),
        FIELD(DummyProxyLogin),
        FIELD(DummyProxyPass),
        FIELD(DummyUseProxy),
        VALUE(CFastString, GameVersion, GET(GetGameVersion), SET(SetGameVersion)),
        FIELD(Login),
        VALUE(CFastString, Pass, GET(GetBlankedPassword), SET(SetPassword)),
    },
};

CNetMasterServer::CNetMasterServer()
    : m_DefaultHandler([this](CNetMasterServerRequest& request, const CFastString& name, const TiXmlElement& answer) {
          OnResponse(request, name, answer);
      })
{
    CRsaKey key;
    const CSystemEngine* const engine = CSystemEngine::s_Instance;
    if (engine) s_DefaultAddress = engine->GetSettings().ReadIniString("MasterServerAddress", s_DefaultAddress);
    if (engine && key.Import(engine->GetSettings().ReadIniString("MasterServerKey"), CRsaKey::PrivateKey))
        AddKey(std::move(key), kNeverExpires, 0);
    AddRoute("GetConnectionAndGameParams").Port = s_FirstRequestPort;
}

CNetMasterServer::~CNetMasterServer() { CNetMasterServer::Shutdown(); }

void CNetMasterServer::Shutdown()
{
    m_DefaultHandler = nullptr;
    // The pointers from GetLifeUntilShutdown() expire here. This tells callbacks that their transfers have ended.
    m_LifeUntilShutdown = std::make_shared<char>();
    m_Downloads.ClearWithoutCallbacks();
    m_Checks.ClearWithoutCallbacks();
    std::exchange(m_HttpClients, {}).clear();
}

void CNetMasterServer::ApplySystemConfig(const CSystemConfig* config)
{
    if (!config) return;
    if (!s_DefaultAddress.empty()) AddServer(s_DefaultAddress, s_DefaultPath);
    const CFastString &address = config->NetworkLastUsedMSAddress, &path = config->NetworkLastUsedMSPath;
    if (!address.empty()) AddServer(address, path); // the path may be empty, as that of the default server is
    SetServer(address, path);
}

void CNetMasterServer::SetServer(const CFastString& address, const CFastString& path)
{
    ServerAddr = address.empty() ? s_DefaultAddress : address;
    ServerPath = address.empty() ? s_DefaultPath : path;
}

void CNetMasterServer::AddServer(const CFastString& address, const CFastString& path)
{
    if (FindServer(address, path) == -1) Servers.push_back({ address, path });
}

s32 CNetMasterServer::FindServer(const CFastString& address, const CFastString& path) const
{
    const auto found = std::ranges::find_if(
        Servers, [&](const SNetMasterServerEntry& each) { return each.Address == address && each.Path == path; });
    return found == Servers.end() ? -1 : s32(found - Servers.begin());
}

s32 CNetMasterServer::FindLastUnmarkedServer() const
{
    const auto found =
        std::find_if(Servers.rbegin(), Servers.rend(), [](const auto& each) { return each.IsMarkedAsTried == 0; });
    return s32(Servers.rend() - found) - 1;
}

SNetMasterServerRoute& CNetMasterServer::AddRoute(CFastString requestName)
{
    Routes.emplace_back().RequestName = std::move(requestName);
    return Routes.back();
}

const SNetMasterServerRoute* CNetMasterServer::FindRoute(std::string_view requestName) const
{
    const auto found = std::ranges::find(Routes, requestName, &SNetMasterServerRoute::RequestName);
    return found == Routes.end() ? nullptr : &*found;
}

bool CNetMasterServer::UsesProxy() const
{
    return CSystemConfig::s_Instance && CSystemConfig::s_Instance->NetworkUseProxy;
}

u32 CNetMasterServer::GetReceivingRate() const
{
    return std::accumulate(m_HttpClients.begin(), m_HttpClients.end(), 0u,
                           [](u32 sum, const SWebServer& each) { return sum + each.Client->GetReceivingRate(); });
}

CNetHttpClient* CNetMasterServer::GetHttpClient(const CFastString& server, u32 port, ENetHttpContext context,
                                                bool isSecure)
{
    const auto known = std::ranges::find_if(m_HttpClients, [&](const SWebServer& each) {
        return EqualsNoCase(each.Server, server) && each.Port == port && each.Context == context &&
               each.IsSecure == isSecure;
    });
    if (known != m_HttpClients.end()) return known->Client.Get();
    const CMwNodRef<CNetHttpClient> client(new CNetHttpClient);
    client->SetAcceptLanguage(CClassicI18n::s_Instance.GetLanguageCode());
    if (!client->Connect(server, port, context, isSecure)) return nullptr;
    m_HttpClients.push_back({ server, port, context, isSecure, client });
    return client.Get();
}

// Starts a transfer. `*owner` is set first, because the callback for a local file is called at once.
template <class T>
static bool Start(CNetMasterTransferQueue& queue, CMwNodRef<T>* owner, T* transfer, const CFastString& url,
                  bool mayBeLocal = true)
{
    const CMwNodRef<T> held = *owner = transfer;
    if (queue.Start(*held, url, mayBeLocal)) return true;
    *owner = nullptr;
    return false;
}

bool CNetMasterServer::StartGet(FDownload* download, const CFastString& url, const SNetDownloadOptions& options,
                                CNetMasterServerDownload::FCallback callback)
{
    return Start(m_Downloads, download, new CNetMasterServerDownload(options, std::move(callback)), url);
}

bool CNetMasterServer::StartPost(FDownload* download, const CFastString& url, CFastString body,
                                 const SNetDownloadOptions& options, CNetMasterServerDownload::FCallback callback)
{
    auto* const post = new CNetMasterServerDownload(options, std::move(callback));
    post->IsPost = true;
    post->PostBody = std::move(body);
    return Start(m_Downloads, download, post, url, false);
}

bool CNetMasterServer::StartUpToDateCheck(FCheck* check, u64 localTime, const CFastString& url,
                                          const SNetCheckOptions& options,
                                          CNetMasterServerUptoDateCheck::FCallback callback)
{
    return Start(m_Checks, check, new CNetMasterServerUptoDateCheck(localTime, options, std::move(callback)), url);
}

bool CNetMasterServer::CheckFileUpToDate(FCheck* check, const CSystemFid* fid, const CFastString& url,
                                         const SNetCheckOptions& options,
                                         CNetMasterServerUptoDateCheck::FCallback callback)
{
    u64 localTime = 0;
    if (fid) GetFileLastWriteTime(fid->GetFullFileName(), &localTime);
    return StartUpToDateCheck(check, localTime, url, options, std::move(callback));
}

bool CNetMasterServer::CheckPackUpToDate(FCheck* check, const CSystemPackDesc& desc, const SNetCheckOptions& options,
                                         CNetMasterServerUptoDateCheck::FCallback callback)
{
    return CheckFileUpToDate(check, desc.GetFid(), desc.Url, options, std::move(callback));
}

CMwNodRef<CNetMasterHost> CNetMasterServer::CreateHost() const { return new CNetMasterHost; }
CMwNodRef<CNetMasterServerRequest> CNetMasterServer::CreateRequest() const { return new CNetMasterServerRequest; }

CFastString StripUrlQuery(std::string_view url) { return CFastString(url.substr(0, url.find('?'))); }

CFastString GetUrlFolder(std::string_view url)
{
    CFastString folder = StripUrlQuery(url);
    const size_t scheme = folder.find("://"), last = folder.rfind('/');
    if (last == folder.npos) return {};
    const size_t shortest = scheme == folder.npos ? 2 : scheme + 3;
    if (last > shortest) folder.resize(last + 1);
    return folder;
}
