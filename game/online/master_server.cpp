#include "game/online/master_server.h"

#include "core/commands/clock.h"
#include "core/commands/cmd_buffer_core.h"
#include "core/commands/frame_moments.h"
#include "core/log.h"
#include "core/text/format.h"
#include "core/text/i18n.h"
#include "game/current_game.h"
#include "game/online/master_server_session.h"
#include "game/online/online_message.h"
#include "game/online/remote_buffer_pool.h"
#include "game/online/server_info.h"
#include "game/players/player_services.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/identity.h"
#include "game/scores/league_manager.h"
#include "game/scores/skill_score_computer.h"
#include "game/skin_ref.h"
#include "net/http/client.h"
#include "net/master/account_rules.h"
#include "net/master/errors.h"
#include "net/socket/address.h"
#include "platform/files.h"
#include "system/crypto/blowfish_key.h"

#include <algorithm>

MW_CLASS_TABLE(CGameMasterServer) = {
    .ClassId = 0x03006000,
    .Members = {
        FIELD(IsConnected, .Access = kRead),
        FIELD_AS(ReturnedError, LastError, .Access = kRead),
        FIELD(ReturnedIP, .Access = kRead),
        FIELD(SubscribeEMail, .Access = kRead),
        FIELD(SubscribePath, .Access = kRead),
        FIELD_AS(SubscribeNickName, OnlineProfile.NickName, .Access = kRead),
        VALUE(CFastStringInt, SubscribeNickNameNew, .Access = kRead, GET(GetNickNameToSend)),
        NODE(LeaguesManager, CGameLeagueManager, .Access = kRead),
        NODE(SubscribedGroupsManager, CGameLeagueManager, .Access = kRead),
        NODE(Pools, CGameRemoteBufferPool, .Access = kRead),
        VALUE(u32, InboxMessagesCount, .Access = kRead, GET(GetInboxMessagesCount)),
        VALUE(u32, OutboxMessagesCount, .Access = kRead, GET(GetOutboxMessagesCount)),
        FIELD(LiveUpdate_Needed, .Access = kRead),
        FIELD(LiveUpdate_Last, .Access = kRead),
        VALUE(u32, LiveUpdate_MinRefreshPeriodAsServer, .Access = kRead, GET(GetLiveUpdatePeriod)),
        METHOD(Connect, "Request", "SessionId"),
    },
};

constexpr size_t kMaxEntries = 10000, kMaxMessages = 1000;
constexpr s32 kTimedOut = 12002;

CGameMasterServer::CGameMasterServer()
    : LeaguesManager(new CGameLeagueManager), SubscribedGroupsManager(new CGameLeagueManager)
{
    constexpr u32 kHttps = 443;
    ServerSecurePort = kHttps;
    SubscribedGroupsManager->HoldsGroups = true;
    // GetConnectionAndGameParams, the first request, sends "1" in place of the player's session, so it may go
    // unencrypted.
    Routes[0].Session = "1";
    CurrentGame().MasterServer = this;
    CurrentGame().WorldZones = LeaguesManager.Get();
    SGameSkinRef::s_RecoverSignedChecksum = [](const CFastString& signedChecksum, u8 key, SSha256* checksum) {
        const CGameMasterServer* const server = CurrentGame().MasterServer.Get();
        return server && server->DecryptToken(signedChecksum, key, checksum);
    };
    SGameSkinRef::s_PlaysOnInternet = [] {
        const CGameMasterServer* const server = CurrentGame().MasterServer.Get();
        return server && server->IsOnlineAccount && server->IsPlayingOnline;
    };
    m_Update =
        &CMwCmdBufferCore::s_Instance->GetBuffer(kMomentReceive).AddFastCall(MwBind<&CGameMasterServer::Update>(*this));
}

CGameMasterServer::~CGameMasterServer()
{
    m_Update->Stop();
    CGameMasterServer::Shutdown();
    if (CurrentGame().MasterServer.Get() != this) return;
    SGameSkinRef::s_RecoverSignedChecksum = nullptr;
    SGameSkinRef::s_PlaysOnInternet = nullptr;
}

// Ends all requests without calling OnSucceeded or OnFailed. Code that still looks at its request sees that it was
// cancelled.
void CGameMasterServer::Shutdown()
{
    for (const FRequest& request : std::exchange(m_Running, {})) {
        request->OnSucceeded = request->OnFailed = {};
        request->Read = nullptr;
        request->IsRunning = false;
        request->ErrorCode = kNetCancelled;
        request->ErrorMessage = GetErrorText(kNetCancelled);
    }
    EndSession();
    IsClosing = true;
    CNetMasterServer::Shutdown();
}

// Clears the data of the ended session, such as its keys and the player's online profile, because another player may
// sign in next. Then cancels the requests whose answers are still on their way.
void CGameMasterServer::EndSession(const CFastStringInt& reason)
{
    const bool wasConnected = IsConnected;
    IsEnabled = IsConnected = IsClosing = IsOnlineAccount = KnowsBannedChecksums = false;
    CurrentGame().IsConnectedToMasterServer = false;
    Session = "1";
    RequestCipher = nullptr;
    m_RenewalRefusal.clear();
    ClearKeys();
    ClearUsedTokens();
    OnlineProfile = {};
    SubscribeEMail.clear();
    WipeText(SubscribePassword);
    StartPage = {};
    Quenzars.reset();
    SubscribedGroupsManager->BeginUpdate();
    SubscribedGroupsManager->EndUpdate();
    SubscribedGroupsManager->ClearUpdateTime();
    if (auto* const account = GetSignedInOrCurrentAccount()) {
        if (!account->RememberOnlinePassword) account->SetPassword({});
        WipeText(account->ChatPassword);
        account->ChatDomain = account->ChatServerAddress = {};
    }
    SetSignedInProfile(nullptr);
    for (const FRequest& request : std::vector(m_Running)) request->Cancel();
    if (wasConnected) g_PlayerServices.OnSignedOut(reason);
}

CMwNodRef<CNetMasterServerRequest> CGameMasterServer::CreateRequest() const { return new CGameMasterServerRequest; }

bool CGameMasterServer::Refuse(s32 error)
{
    LastError = error;
    return false;
}

// Returns how long the attachments of a request take over a slow line, in ms.
static u32 GetUploadTime(const CGameMasterServerRequest& request)
{
    constexpr size_t kBytesPerMs = 4;
    size_t bytes = 0;
    for (const SNetMasterSubRequest& each : request.SubRequests)
        for (const CFastString& attachment : each.Attachments) bytes += attachment.size();
    return u32(bytes / kBytesPerMs);
}

// Sends a request. Unless its route (SNetMasterServerRoute) has a `Session` of its own, refuses to send it unencrypted
// to another machine, because it may hold a password or the player's session.
bool CGameMasterServer::Send(CGameMasterServerRequest& request, bool isCostCheck)
{
    const bool isFirst = request.Name == Routes[0].RequestName, isLast = request.Name == "Disconnect";
    if (!s_AreRequestsEnabled || (!IsEnabled && !isFirst) || (IsClosing && !isLast)) return Refuse(kNetNotConnected);
    if (!FindRoute(request.Name)) {
        SNetMasterServerRoute& own = AddRoute(request.Name);
        own.Secure = true;
        own.AuthMode = SNetMasterServerRoute::RequestsAndAttachments;
    }
    const SNetMasterServerRoute& route = *FindRoute(request.Name);
    const CFastString& server = route.Addr.empty() ? ServerAddr : route.Addr;
    if (server.empty()) return Refuse(kNetNoInternet);
    if (!route.Secure && route.Session.empty() && !IsThisMachine(server)) return Refuse(kNetNotConnected);

    request.Check = isCostCheck;
    request.IsAnswered = request.IsTooLate = false;
    if (request.TimeLeft == 0) request.TimeLeft = CNetHttpClient::s_Timeout + GetUploadTime(request);
    if (!ResendRequest(request)) return false;
    if (!std::exchange(request.IsRunning, true)) m_Running.push_back(&request);
    return true;
}

void CGameMasterServer::SetCustomServer(std::string_view requestName, std::string_view url)
{
    const auto known = std::ranges::find(Routes, requestName, &SNetMasterServerRoute::RequestName);
    SNetMasterServerRoute& route = known == Routes.end() ? AddRoute(CFastString(requestName)) : *known;
    const SHttpUrl parts = ParseHttpUrl(url);
    route.Addr = parts.Server;
    route.Path = parts.Path;
    route.Port = parts.Port;
    route.Secure = parts.IsSecure;
    route.UsePath = true;
    route.Session = "1";
    route.AuthMode = SNetMasterServerRoute::None;
}

bool CGameMasterServer::CheckRequest(CGameMasterServerRequest& request)
{
    CostCheckAnswer = {};
    return Send(request, true);
}

// Returns whether the server refuses the player's own session, for example because the player has signed in elsewhere.
// Only looks at requests that name no other player, because a refusal may also concern the player whom a request names.
static bool IsSessionRefused(const CGameMasterServerRequest& request)
{
    constexpr std::string_view kAboutHimself[] = {
        "Connect", "GetBuddies", "GetOnlineProfile", "GetSubscribedGroups", "GetTitlePlayerInfos", "Search"
    };
    return IsLoginRefused(request.ErrorCode) &&
           std::ranges::find(kAboutHimself, request.Name) != std::end(kAboutHimself);
}

// Also called if the request was never answered, or if the answer belongs to another request.
void CGameMasterServer::OnRequestFinished(CNetMasterServerRequest& finished)
{
    auto& request = static_cast<CGameMasterServerRequest&>(finished);
    const FRequest held(&request);
    const s32 error = request.IsTooLate ? kTimedOut : !request.HasError() && !request.IsAnswered ? kNetBadReply : 0;
    if (error != 0) {
        request.ErrorCode = error;
        request.ErrorMessage = GetErrorText(error);
    }
    LastError = request.ErrorCode;
    request.IsRunning = false;
    request.TimeLeft = 0;
    std::erase(m_Running, held);
    // LiveUpdate is sent again if it has failed, because otherwise a host would stay unlisted.
    LiveUpdate_Needed |= request.HasError() && request.Name == "LiveUpdate";
    const std::weak_ptr<const void> life = GetLifeUntilShutdown();
    request.NotifyEnded();
    if (life.expired() || !IsConnected || IsClosing || !IsSessionRefused(request)) return;
    if (!m_RenewalRefusal.empty()) return; // m_RenewalRefusal has the reason already
    const CFastStringInt reason = request.ErrorMessage.empty() ? GetErrorText(kNetNotConnected) : request.ErrorMessage;
    // A refusal ends neither the session of a dedicated server nor that of a running game. Without a session, a host
    // would let in anybody who claims to have a login, and would no longer be listed, and a player who has joined a
    // host would see nobody's skins. A host soon tries to sign in again, unless the sign-in itself was refused.
    if (CurrentGame().IsDedicatedServer)
        Log("The master server refuses the session: " + ToUtf8(reason));
    else if (!IsHostOrOnlineGuest())
        return EndSession(reason);
    if (request.Name != "Connect") return;
    m_RenewalRefusal = reason;
    if (GameSession) GameSession->OnSessionRenewalRefused(reason);
}

bool CGameMasterServer::IsHostOrOnlineGuest() const { return ServerInfo && !ServerInfo->IsIdle(); }

// Renews the keys in time. What the master server has signed, and the keys for it, are valid for some time only:
// without new ones, a server that runs for long would let nobody in any more. The answer also tells this machine's
// address: without it, nobody would find the server once its line has another address.
void CGameMasterServer::StaySignedIn()
{
    constexpr u32 kPause = 60'000, kAddressAge = 600'000, kDay = 86'400'000;
    const u32 now = CMwCmdBufferCore::s_Instance->Timer.NowMs, age = now - m_LastSignInAttempt;
    if (!m_RenewalRefusal.empty()) { // after a refused sign-in, only a dedicated server tries again, once a day
        if (!CurrentGame().IsDedicatedServer && !IsHostOrOnlineGuest())
            return EndSession(std::exchange(m_RenewalRefusal, {}));
        if (!CurrentGame().IsDedicatedServer || age < kDay) return;
    }
    const bool isHost = IsPlayingOnline && ServerInfo && ServerInfo->IsServer();
    const bool areKeysDue = IsTimeReached(now, m_KeysDue) || CurrentFileTime() >= m_KeysDueDate;
    if (areKeysDue ? age >= kPause : isHost && age >= kAddressAge) SignInAgain();
}

void CGameMasterServer::Update()
{
    // In ms. A longer frame counts as one of this length towards the time limit of a request, because the answer may
    // have come while the program was busy.
    constexpr u32 kLongestFrame = 1000;
    const CMwTimer& timer = CMwCmdBufferCore::s_Instance->Timer;
    const std::weak_ptr<const void> life = GetLifeUntilShutdown();
    for (const FRequest& request : std::vector(m_Running)) {
        if (request->HttpResult->Status == CNetHttpResult::EStatus::Downloading) continue;
        request->TimeLeft -= std::min({ request->TimeLeft, timer.StepMs, kLongestFrame });
        if (request->TimeLeft != 0) continue;
        request->IsTooLate = true;
        request->Cancel();
        if (life.expired()) return;
    }
    const bool isDue = LiveUpdate_Last == 0 || timer.NowMs - LiveUpdate_Last >= GetLiveUpdatePeriod();
    if (LiveUpdate_Needed && IsConnected && isDue) SendLiveUpdate();
    // StaySignedIn is not called while requests are on their way, because it may change the keys that sign them
    if (IsConnected && m_Running.empty()) StaySignedIn();
}

static bool IsTooLong(const TiXmlElement& element)
{
    size_t count = 0;
    for (const TiXmlElement* child = element.FirstChildElement(); child; child = child->NextSiblingElement())
        if (++count > kMaxEntries || IsTooLong(*child)) return true;
    return false;
}

void CGameMasterServer::HandleContent(CNetMasterServerRequest& answered, const CFastString& name,
                                      const TiXmlElement& content)
{
    auto& request = static_cast<CGameMasterServerRequest&>(answered);
    if (request.IsAnswered || !EqualsNoCase(name, request.Name) || IsTooLong(content)) return;
    request.IsAnswered = true;
    // Only a server that gets the player's session may bring news: its route has no `Session` of its own. Answers over
    // the other routes may come unencrypted, or from a server that somebody else runs.
    if (const auto* const route = FindRoute(request.Name); route && route->Session.empty())
        ReadUnrequestedData(content);
    const CGameMasterAnswer answer(*this, request, content);
    if (request.Check)
        ReadCostCheckAnswer(answer);
    else if (request.Read)
        request.Read(answer);
}

// Reads the news that an answer of the master server may contain beside what was asked for: messages, money, a page,
// and the dates of the newest scores and of the script that computes skill points.
void CGameMasterServer::ReadUnrequestedData(const TiXmlElement& content)
{
    if (const TiXmlElement* const mail = content.FirstChildElement("mail")) ReadMessages(*mail);
    if (const TiXmlElement* const money = content.FirstChildElement("money"))
        if (u32 amount = 0; ParseNatural(XmlReadElementText(money), &amount)) {
            Quenzars = amount;
            if (auto* const account = GetSignedInOrCurrentAccount()) account->OnlineQuenzars = amount;
        }
    if (const TiXmlElement* const page = content.FirstChildElement("page")) {
        const CXmlShortNameChildFields fields(*page);
        u32 number = 0;
        StartPage.Url = fields.TextInt("u");
        StartPage.PageNumber = ParseNatural(fields.Text("n"), &number) ? std::optional(number) : std::nullopt;
    }
    const TiXmlElement* const dates = content.FirstChildElement("dates");
    if (!dates) return;
    const CXmlShortNameChildFields fields(*dates);
    ParsePackedTimeDigits(SoloScoresTime, fields.Text("so"));
    ParsePackedTimeDigits(LadderScoresTime, fields.Text("la"));
    SPackedDateTime script;
    if (SkillScores && ParsePackedTimeDigits(script, fields.Text("sk"))) SkillScores->OfferScriptTime(script);
}

void CGameMasterServer::ReadMessages(const TiXmlElement& mail)
{
    auto* const account = GetSignedInOrCurrentAccount();
    if (!account) return;
    for (auto* entry = mail.FirstChildElement("i"); entry; entry = entry->NextSiblingElement("i")) {
        const CXmlShortNameChildFields fields(*entry);
        const CMwNodRef<CGameNetOnlineMessage> message(new CGameNetOnlineMessage);
        message->SenderLogin = NormalizeLogin(fields.Text("f"), false);
        // Without a connection, ReceiverLogin stays empty: the mail is for the player who is signing in.
        if (IsConnected) message->ReceiverLogin = GetLogin();
        message->Subject = fields.TextInt("s");
        message->Message = fields.TextInt("t");
        message->Donation = fields.Number("q");
        ParsePackedTimeDigits(message->Date, fields.Text("d"));
        account->InboxMessages.push_back(message);
    }
    auto& inbox = account->InboxMessages;
    if (inbox.size() > kMaxMessages) inbox.erase(inbox.begin(), inbox.end() - kMaxMessages);
    if (GameSession && mail.FirstChildElement("i")) GameSession->OnNewMessages();
}

void CGameMasterServer::ReadCostCheckAnswer(const CGameMasterAnswer& answer)
{
    CostCheckAnswer = { answer.Flag("a"), answer.Number("c"), answer.Number("b"), answer.TextInt("t"),
                        answer.TextInt("m") };
    for (const TiXmlElement* const entry : answer.List("d")) {
        const CXmlShortNameChildFields detail(*entry);
        CostCheckAnswer.Details.push_back({ detail.TextInt("t"), detail.Number("q") });
    }
}

CFastStringInt CGameMasterServer::GetErrorText(s32 code) const
{
    constexpr s32 kNoBuddies = 137;
    if (code == kNoBuddies) return CFastStringInt(CClassicI18n::s_Instance.Translate(u"Buddies are not available."));
    return CNetMasterServer::GetErrorText(code);
}

const SGameNamedValue* CGameMasterServer::FindLinkEntry(std::string_view name) const
{
    const SGameNamedValue* const value = m_NamedValues.Find(name);
    return value && !value->Text.empty() ? value : nullptr;
}

CGameRemoteBufferPool* CGameMasterServer::GetRemotePool(std::string_view name) const
{
    const auto isIt = [&](const auto& pool) { return pool->DataInfo->GetIdName() == name; };
    const auto found = std::ranges::find_if(Pools, isIt);
    return found == Pools.end() ? nullptr : found->Get();
}

void CGameMasterServer::ResetPools()
{
    for (const auto& pool : Pools) pool->DeleteAllBuffers();
}

u32 CGameMasterServer::GetInboxMessagesCount() const
{
    const auto* const account = GetSignedInOrCurrentAccount();
    return account ? u32(account->InboxMessages.size()) : 0;
}

u32 CGameMasterServer::GetOutboxMessagesCount() const
{
    const auto* const account = GetSignedInOrCurrentAccount();
    return account ? u32(account->OutboxMessages.size()) : 0;
}

static CMwRoutineOf<SGameMasterResult> Ask(CMwNodLink<CGameMasterServer> server,
                                           CMwNodRef<CGameMasterServerRequest> request, bool isCostCheck)
{
    if (!server || !request || !(isCostCheck ? server->CheckRequest(*request) : server->SendRequest(*request))) {
        const s32 error = server && request ? server->LastError : kNetNotConnected;
        co_return { error, server ? server->GetErrorText(error) : GetNetMasterErrorText(error) };
    }
    struct SCancel {
        CGameMasterServerRequest& Request;
        ~SCancel() { Request.Cancel(); }
    } const cancel{ *request };
    while (request->IsRunning) co_await NextFrame();
    co_return { request->ErrorCode, request->ErrorMessage };
}

CMwRoutineOf<SGameMasterResult> AskMasterServer(CMwNodRef<CGameMasterServerRequest> request, bool isCostCheck)
{
    return Ask(CurrentGame().MasterServer, std::move(request), isCostCheck);
}

bool IsOfferedOnline(std::string_view feature)
{
    const CGameMasterServer* const server = CurrentGame().MasterServer.Get();
    return server && server->HasFeature(feature);
}
