#include "game/session/web/web_resources.h"

#include "core/commands/clock.h"
#include "core/text/encode.h"
#include "core/text/format.h"
#include "core/text/i18n.h"
#include "core/text/xml_tree.h"
#include "game/application/ctn_app.h"
#include "game/application/links.h"
#include "game/online/master_server.h"
#include "game/session/downloads/web_requests.h"
#include "game/session/network.h"
#include "game/session/role.h"
#include "game/session/web/web_request.h"
#include "net/master/account_rules.h"
#include "net/socket/address.h"
#include "platform/text.h"
#include "plug/container/file_zip.h"
#include "system/engine.h"
#include "system/packs/data.h"
#include "system/paths.h"

#include <algorithm>

CGameWebResources::CGameWebResources(CMwNodRef<CGameDownloads> downloads) : Downloads(std::move(downloads))
{
    s_Web = this;
}
CGameWebResources::~CGameWebResources()
{
    // forgets the files, because they may lie in archives, which are destroyed with this object
    for (const auto& [url, desc] : m_LocalFiles) desc->SetFid(nullptr);
}

// Known documents and data.

void CGameWebResources::AddResource(CMwNodRef<CGameDrovaNetResource> resource)
{
    m_ByKey.insert_or_assign(FoldUrl(ToUtf8(resource->Key)), resource);
    m_ByUrl.insert_or_assign(FoldUrl(resource->Content.Url), resource);
}

CGameDrovaNetResource* CGameWebResources::FindResourceByKey(const CFastStringInt& key) const
{
    const auto found = m_ByKey.find(FoldUrl(ToUtf8(key)));
    return found == m_ByKey.end() ? nullptr : found->second.Get();
}

CGameDrovaNetResource* CGameWebResources::FindResourceByUrl(const CFastString& url) const
{
    const auto found = m_ByUrl.find(FoldUrl(url));
    const bool isStillThere = found != m_ByUrl.end() && IsSameUrl(found->second->Content.Url, url);
    return isStillThere ? found->second.Get() : nullptr;
}

CMwNodRef<CGameDrovaNetResource> CGameWebResources::GetPublicResource(const CFastString& url)
{
    CMwNodRef<CGameDrovaNetResource>& resource = m_PublicByUrl[FoldUrl(url)];
    if (!resource) resource = new CGameDrovaNetResource(FromUtf8(url), url);
    return resource;
}

void CGameWebResources::ForgetAccount()
{
    CancelRequests();
    m_ByKey.clear();
    m_ByUrl.clear();
    m_PublicByUrl.clear();
    m_MediaByUrl.clear();
    PageTimes.clear();
    m_TimedPage = kNoPageTime;
    m_PageStart.reset();
    InstallDrovalinkResourcePacks(true); // finds the load screens on this computer again, which were forgotten, too
}

// Forgets what is not in use: data at once, and documents when they are out of date, because they would be fetched
// again anyway.
void CGameWebResources::ForgetUnused()
{
    std::erase_if(m_MediaByUrl, [](const auto& each) { return each.second.Data->GetRefCount() == 1; });
    constexpr u32 kOnlyHere = 2;
    const u32 now = MwGetTime(EMwClock::Computer);
    for (const auto& [url, resource] : m_ByUrl)
        if (resource->GetRefCount() == kOnlyHere && resource->Content.ExpiryTime < now)
            resource->Content.Document = nullptr;
    std::erase_if(m_PublicByUrl, [now](const auto& each) {
        return each.second->GetRefCount() == 1 && each.second->Content.ExpiryTime < now;
    });
}

CSystemData* CGameWebResources::FindSystemData(const CFastString& url)
{
    const auto found = m_MediaByUrl.find(url);
    if (found == m_MediaByUrl.end()) return nullptr;
    found->second.IsUnused = false;
    return found->second.Data.Get();
}

// Also forgets what pages no longer use, because the pages of a server can name new pictures all evening. What has only
// just become unused stays, because the next page often shows the same pictures.
void CGameWebResources::AddSystemData(CSystemData& data)
{
    const u32 now = MwGetTime(EMwClock::Computer);
    if (now - m_LastMediaCheck >= 1000) {
        m_LastMediaCheck = now;
        for (auto each = m_MediaByUrl.begin(); each != m_MediaByUrl.end();) {
            SMedia& media = each->second;
            const bool wasUnused = std::exchange(media.IsUnused, media.Data->GetRefCount() == 1);
            each = wasUnused && media.IsUnused ? m_MediaByUrl.erase(each) : std::next(each);
        }
    }
    m_MediaByUrl[data.Url] = { &data };
}

void CGameWebResources::PausePageDownloads() { Downloads->PauseByTag(1000, 2000); }

// How long the player reads each site.

void CGameWebResources::StartPageTime(const CFastStringInt& siteHome)
{
    if (!siteHome.empty()) {
        const auto isSame = [&](const SGamePageTime& each) { return EqualsNoCase(each.SiteHome, siteHome); };
        m_TimedPage = size_t(std::ranges::find_if(PageTimes, isSame) - PageTimes.begin());
        if (m_TimedPage == PageTimes.size()) PageTimes.push_back({ siteHome });
    }
    if (m_TimedPage != kNoPageTime && !m_PageStart) m_PageStart = MwGetTime(EMwClock::Computer);
}

void CGameWebResources::StopPageTime()
{
    if (m_TimedPage >= PageTimes.size() || !m_PageStart) return;
    SGamePageTime& time = PageTimes[m_TimedPage];
    time.Seconds += (MwGetTime(EMwClock::Computer) - *m_PageStart) / 1000;
    time.IsUnsent = true;
    m_PageStart.reset();
}

void CGameWebResources::EndPageTime()
{
    StopPageTime();
    m_TimedPage = kNoPageTime;
}

// Requests for documents.

u32 GetExpiryTime(u32 seconds)
{
    constexpr u64 kNever = 0xFFFFFFFF;
    return u32(std::min(MwGetTime(EMwClock::Computer) + u64(seconds) * 1000, kNever));
}

SWebRestrictions GetRestrictionsOf(const CGameDrovaNetResource& document, const CFastString& url)
{
    return GetRestrictionsOf(document.Content.OtherHostUrl.empty() ? ParseHttpUrl(document.Content.Url).Server : "",
                             url);
}
SWebRestrictions GetRestrictionsOf(const CFastString& openerWebHost, const CFastString& url)
{
    return GetUntrustedUrlRestrictions(IsPrivateHost(openerWebHost),
                                       !openerWebHost.empty() && EqualsNoCase(openerWebHost, ParseHttpUrl(url).Server));
}

// Returns the limits for the first address of a request. In a game, a cut scene has named the address, so the limits
// for strangers apply. Elsewhere, the limits depend on the author who has named the address. Without an author, the
// player or the program has chosen the address: it may then lie in the player's own network, but no host on the
// Internet may redirect the request into that network.
static SWebRestrictions GetFirstRestrictions(const CGameWebResources& web, const SGameDrovalinkHost::SRequest& request)
{
    const CGameNetwork* const session = web.Downloads->App.Network.Get();
    if (request.Context == ENetHttpContext::InGame)
        return GetUntrustedUrlRestrictions(session && IsServerInLocalNetwork(*session));
    return request.OpenerWebHost ? GetRestrictionsOf(*request.OpenerWebHost, ToUtf8(request.Url))
                                 : SWebRestrictions{ .NoPrivateRedirect = true };
}

CGameWebRequest::CGameWebRequest(CGameWebResources& web, const SGameDrovalinkHost::SRequest& request)
    : Context(request.Context), MayOnlyShowPage(request.MayOnlyShowPage),
      Restrictions(GetFirstRestrictions(web, request)),
      Dialogs(request.HasDialogs ? web.Downloads->App.BasicDialogs : nullptr), Start(MwGetTime(EMwClock::Computer)),
      m_Web(web), m_CancelCount(web.GetCancelCount())
{
}

void CGameWebRequest::ShowWait()
{
    if (Dialogs) m_Wait.emplace(*Dialogs, Dialogs->DoThrobber({ m_Web, &CGameWebResources::CancelRequests }));
}

// Returns the text for a fault of a document. Null for all other errors, which CGameMasterServer knows.
static const char16_t* FindFault(s32 error)
{
    constexpr std::pair<s32, const char16_t*> kFaults[] = {
        { kNotAPageError, u"This is not a page for the game." },
        { kTooLargeError, u"The page is too large." },
        { SDrovaCode::Incomplete, u"The code is not complete." },
        { SDrovaCode::BadUrl, u"The code has an address that is not valid." },
        { SDrovaCode::BadFileName, u"The code has a file name that is not allowed." },
        { SDrovaCode::BadOfficialServer, u"The code has an official server that is not complete." },
        { SDrovaCode::BadUid, u"The code has a map without its uid." },
        { SDrovaCode::BadEMail, u"The code has an e-mail address that is not valid." },
    };
    const auto* const found = std::ranges::find(kFaults, error, [](const auto& fault) { return fault.first; });
    return found == std::end(kFaults) ? nullptr : found->second;
}

void CGameWebRequest::Fail(s32 error, CFastStringInt text)
{
    if (m_Error != 0) return;
    m_Error = error;
    const char16_t* const fault = FindFault(error);
    m_ErrorText = !text.empty() ? std::move(text)
                  : fault       ? TranslateMessage(fault)
                                : m_Web.Downloads->Server.GetErrorText(error);
}

void CGameWebRequest::ForgetDocument(CGameDrovaNetResource& resource)
{
    AddToRestoreList(resource);
    resource.TakeSnapshot();
    resource.Content.Document = nullptr;
    resource.Content.FileTime = 0;
    resource.Content.Kind = EDrovaNetKind::Unknown;
}

void CGameWebRequest::Restore()
{
    for (const auto& resource : std::exchange(m_ToRestore, {})) resource->RestoreSnapshot();
}

void CGameWebRequest::KeepNewContent()
{
    for (const auto& resource : std::exchange(m_ToRestore, {})) resource->DropSnapshot();
}

static void ReadPostData(CGameWebRequest& request, const SGameDrovalinkHost::SRequest& asked)
{
    constexpr s32 kNotOpened = 37, kNotRead = 46;
    if (!asked.IsPost) return;
    request.Post = ToUtf8(asked.PostData);
    if (!asked.IsPostDataFile) {
        if (!IsAsciiText(*request.Post)) request.Post->insert(0, kUtf8Mark);
        return;
    }
    const CSystemFid* const fid = CSystemEngine::s_Instance->GetFidByPath(asked.PostData);
    const std::unique_ptr<CClassicBuffer> file = fid ? fid->OpenForReading() : nullptr;
    if (!file) return request.Fail(kNotOpened);
    request.Post->resize(file->GetSize());
    if (!file->ReadAll(request.Post->data(), u32(request.Post->size()))) request.Fail(kNotRead);
}

static bool StartsWithOneOf(std::string_view text, std::initializer_list<std::string_view> starts)
{
    return std::ranges::any_of(starts, [&](auto start) { return EqualsNoCase(text.substr(0, start.size()), start); });
}
bool HasWebOrFileScheme(std::string_view text) { return StartsWithOneOf(text, { "http://", "https://", "file://" }); }

// Adds data about the player, such as the login, to the address of a document. `content` names a parameter for each
// piece of data that the document wants. The session is only added to addresses with https, and to those of this
// computer, because others could otherwise read it on the way.
static CFastString GetRequestAddress(const CGameDrovaNetResource::SContent& content, const CGameMasterServer& server)
{
    const SUrl url = UrlSplit(content.Url);
    const bool isPrivate = EqualsNoCase(url.SchemeWithSlashes, "https://") || IsThisMachine(url.Host);
    const std::pair<CFastString, CFastString> parameters[] = {
        { content.LoginParam, server.Login },
        { isPrivate ? content.SessionParam : CFastString(), server.Session },
        { content.NickNameParam, UrlEncode(server.OnlineProfile.NickName) },
        { content.LanguageParam, GetLanguagePrefix(CClassicI18n::s_Instance.GetLanguageCode()) },
    };
    CFastString address = content.Url;
    char separator = address.find('?') == address.npos ? '?' : '&';
    for (const auto& [name, value] : parameters)
        if (!name.empty()) address += std::exchange(separator, '&') + name + value;
    return address;
}

CMwRoutine DownloadDrovaNetResource(CGameWebResources* web, CGameWebRequest* request,
                                    CMwNodRef<CGameDrovaNetResource> resource, const CGameDrovaNetResource* includedBy)
{
    CGameMasterServer& server = web->Downloads->Server;
    CGameDrovaNetResource::SContent& content = resource->Content;
    const SGameWebDocument answer = co_await FetchDocument(
        &server, { GetRequestAddress(content, server), request->Context, includedBy ? std::nullopt : request->Post,
                   [request] { return request->IsCancelled(); },
                   includedBy ? GetRestrictionsOf(*includedBy, content.Url) : request->Restrictions });
    if (request->IsCancelled()) co_return;
    if (answer.Error != 0) co_return request->Fail(answer.Error);
    // Refuses a document that would take too much memory. Closing tags, and such characters in texts, count as well.
    const auto beginsPart = [](char c) { return c == '<' || c == '='; };
    if (std::ranges::count_if(answer.Content, beginsPart) > kMaxPageParts) co_return request->Fail(kTooLargeError);
    const auto document = std::make_shared<CXmlTree>();
    if (!document->LoadFromMemory(answer.Content) || !document->RootElement()) {
        const CFastString fault = Format("\nLine %d: %s", document->ErrorRow(), document->ErrorDesc());
        co_return request->Fail(kNotAPageError, TranslateMessage(FindFault(kNotAPageError)) + WidenLatin1(fault));
    }
    const TiXmlElement& root = *document->RootElement();
    const EDrovaNetKind kind = DrovaNetResourceKindFromName(root.ValueStr());
    if (kind == EDrovaNetKind::Unknown && !includedBy) co_return request->Fail(kNotAPageError);
    u32 seconds = 0;
    if (ParseNatural(XmlReadElementText(root.FirstChildElement("timeout")), &seconds))
        content.ExpiryTime = GetExpiryTime(seconds);
    content.Document = document;
    content.Kind = kind;
    content.FileTime = answer.Time;
    content.OtherHostUrl = answer.OtherHostUrl;
}

// Removes the document of a resource if it has to be fetched again: because it is out of date or was only a redirect,
// or because the request posts data.
static CMwRoutine CheckDocument(CGameWebResources* web, CGameWebRequest* request,
                                CMwNodRef<CGameDrovaNetResource> resource)
{
    CGameDrovaNetResource::SContent& content = resource->Content;
    bool isOld = request->Post || content.Kind == EDrovaNetKind::Redirect || content.ExpiryTime < request->Start;
    if (content.Document && !isOld && resource->CheckUpToDate && !content.Url.empty()) {
        CGameMasterServer& server = web->Downloads->Server;
        const SGameWebDate date = co_await CheckDate(&server,
                                                     { .Url = GetRequestAddress(content, server),
                                                       .IsCancelled = [request] { return request->IsCancelled(); },
                                                       .Restrictions = request->Restrictions },
                                                     content.FileTime);
        isOld = !date.IsUpToDateOrUnknown;
    }
    if (isOld && !request->IsCancelled()) request->ForgetDocument(*resource);
}

static CMwRoutine OpenResource(CGameWebResources* web, CGameWebRequest* request,
                               CMwNodRef<CGameDrovaNetResource> resource)
{
    // Checks whether the document is out of date, unless the master server has just sent it.
    if (!resource->HasSnapshot() || !resource->Content.Document) co_await CheckDocument(web, request, resource);
    if (!request->IsOver() && !resource->Content.Document) co_await DownloadDrovaNetResource(web, request, resource);
    if (request->IsOver()) co_return;
    if (resource->Content.Kind == EDrovaNetKind::Page) co_await CompletePage(web, request, resource);
    if (resource->Content.Kind == EDrovaNetKind::DrovaCode) co_await RunDrovaCode(web, request, resource);
}

CMwRoutineOf<SGameDrovalinkHost::SDocument> CGameWebResources::GetDrovaNetResource(SRequest asked)
{
    constexpr int kMaxRedirections = 10;
    const auto held = Hold(this);
    ForgetUnused();
    CGameWebRequest request(*this, asked);
    ReadPostData(request, asked);
    request.ShowWait();
    StopPageTime();
    PausePageDownloads();
    CMwNodRef<CGameDrovaNetResource> resource;
    CFastString address = ToUtf8(asked.Url);
    SHttpUrl receiver; // the first web address that gets what the player has typed into a form
    for (int redirections = 0; !request.IsOver(); ++redirections) {
        NormalizeUrlString(address);
        if (StartsWithOneOf(address, { "drovasphere://", "#" })) {
            if (!asked.MayOnlyShowPage) Downloads->App.LinkHandler->SetCmdLineUrl(address);
            co_return SDocument{};
        }
        if (!HasWebOrFileScheme(address) && Downloads->Server.HasFeature("Drovalinks")) {
            resource = co_await ResolveAndPayForDrovalink(this, &request, FromUtf8(address));
        } else {
            if (!HasWebOrFileScheme(address)) address.insert(0, "http://");
            resource = FindResourceByUrl(address);
            if (!resource) resource = new CGameDrovaNetResource(FromUtf8(address), address);
            // the permission to install only counts for a document that is opened by its short name, not by its address
            resource->InstallAllowed = false;
        }
        // What the player sends to a host does not go on to another one. It does not go on from https to http either,
        // because others could read it on the way.
        const SHttpUrl next = ParseHttpUrl(resource->Content.Url);
        if (receiver.Server.empty()) receiver = next;
        if (!EqualsNoCase(next.Server, receiver.Server) || next.IsSecure < receiver.IsSecure) request.Post.reset();
        if (!request.IsOver()) co_await OpenResource(this, &request, resource);
        if (request.IsOver() || resource->Content.Kind != EDrovaNetKind::Redirect) break;
        address = XmlReadElementText(resource->Content.Document->FirstChildElement("redirect"));
        const SWebRestrictions restrictions = GetRestrictionsOf(*resource, address);
        request.Restrictions.NoPrivateAddress |= restrictions.NoPrivateAddress;
        request.Restrictions.NoCookies |= restrictions.NoCookies;
        request.Restore();
        if (address.empty()) request.Fail(kNotAPageError);
        if (redirections == kMaxRedirections) request.Fail(kNotAPageError, TranslateMessage(u"Too many redirections."));
    }
    request.HideWait();
    if (!request.IsOver()) {
        request.KeepNewContent();
        if (request.Post && FindResourceByUrl(resource->Content.Url) != resource.Get()) resource->CheckUpToDate = false;
        AddResource(resource);
        co_return SDocument{ resource->Content.Kind == EDrovaNetKind::Page ? resource : nullptr };
    }
    request.Restore();
    if (request.IsCancelled()) co_return SDocument{};
    // A message would replace a question that the player has not answered yet.
    if (request.Dialogs && (!request.Dialogs->IsDialogShown() || request.Dialogs->IsWaitShown()))
        co_await ShowMessage(request.Dialogs,
                             TranslateMessage(u"Cannot retrieve the Drovalink:\n") + request.GetErrorText());
    co_return SDocument{ .HasFailed = true };
}
