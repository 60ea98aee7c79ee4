/*
 * Gives scripts the signed-in player's friends and carries the chat with them. Update works in a
 * fixed order: the session with the chat server, the list of friends, their presences, the online
 * and offline lists, then the received messages. The steps share m_Session, Buddies and the
 * ChatDomain of each friend, and leave what happened in PendingEvents for the scripts. EndFrame
 * must run between two calls of Update, because Update appends to the lists that EndFrame clears.
 * Calls from scripts use the same session, and sending is refused unless the status is Online.
 */
#include "game/hud/overlay/script_buddies.h"

#include "core/members/member_path.h"
#include "core/members/member_tags.h"
#include "game/current_game.h"
#include "game/players/buddy.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/identity.h"
#include "net/chat/xmpp.h"
#include "net/socket/address.h"

#include <algorithm>
#include <unordered_map>

// clang-format off
MW_CLASS_TABLE(CGameScriptBuddy) = {
    .ClassId = 0x0317C000,
    .MemberTags = kForScripts | kUserText,
    .Members = {
        VALUE(CFastString, Login, .Access = kRead, GET(GetLogin)),
        VALUE(CFastStringInt, Name, .Access = kRead, GET(GetName)),
        VALUE(CFastStringInt, ZonePath, .Access = kRead, GET(GetZonePath)),
        FIELD_AS(IsOnline, Presence.IsOnline, .Access = kRead),
        FIELD_AS(PresenceShow, Presence.Show, .Access = kRead),
        FIELD_AS(PresenceStatus, Presence.Status, .Access = kRead),
    },
};

// Sender and Buddy are two views of one reference. The getters look at Type, so Buddy is null for
// a message and Sender is null for a presence change.
MW_CLASS_TABLE(CGameScriptBuddiesEvent) = {
    .ClassId = 0x0317D000,
    .MemberTags = kForScripts | kUserText,
    .Members = {
        FIELD(Type, .Access = kRead),
        VALUE(CGameScriptBuddy*, Sender, .Access = kRead, GET(GetSender)),
        FIELD(SenderResource, .Access = kRead),
        FIELD(MessageType, .Access = kRead),
        FIELD(MessageBody, .Access = kRead),
        VALUE(CGameScriptBuddy*, Buddy, .Access = kRead, GET(GetBuddy)),
        FIELD_AS(PreviousIsOnline, Previous.IsOnline, .Access = kRead),
        FIELD_AS(PreviousShow, Previous.Show, .Access = kRead),
        FIELD_AS(PreviousStatus, Previous.Status, .Access = kRead),
    },
};

// DesiredConnectionStatus is the one field here that scripts may write. A new value takes effect
// in the next Update, where UpdateSession reads it.
MW_CLASS_TABLE(CGameScriptBuddiesManager) = {
    .ClassId = 0x0317B000,
    .MemberTags = kForScripts,
    .Members = {
        FIELD(CurrentConnectionStatus, .Access = kRead),
        FIELD(DesiredConnectionStatus, .Access = kReadWrite),
        METHOD(SendMessage, "Buddy", "Type", "Body"),
        METHOD(ChangePresence, "Show", "Status"),
        METHOD(GetBuddyFromLogin, "Buddy", "Login"),
        NODE(Buddies, CGameScriptBuddy, .Access = kRead),
        NODE(OnlineBuddies, CGameScriptBuddy, .Access = kRead),
        NODE(OfflineBuddies, CGameScriptBuddy, .Access = kRead),
        NODE(PendingEvents, CGameScriptBuddiesEvent, .Access = kRead),
    },
};
// clang-format on

CGameScriptBuddy::CGameScriptBuddy(CGameBuddy& source) : Source(&source), m_Id(source.Login.c_str()) {}
CGameScriptBuddy::~CGameScriptBuddy() = default;
const CFastString& CGameScriptBuddy::GetLogin() const { return Source->Login; }
// Read through Source at each call, so a new nickname shows without a new CGameScriptBuddy.
CFastStringInt CGameScriptBuddy::GetName() const { return Source->NickName; }
CFastStringInt CGameScriptBuddy::GetZonePath() const { return Source->Path; }

CGameScriptBuddiesManager::CGameScriptBuddiesManager(CNetXmpp& chat) : m_Chat(&chat) {}
CGameScriptBuddiesManager::~CGameScriptBuddiesManager() { Shutdown(); }

// May run more than once, since the destructor calls it too: without a session and with empty
// lists there is nothing left to do.
void CGameScriptBuddiesManager::Shutdown()
{
    CloseSession();
    EndFrame();
    Buddies.clear();
}

void CGameScriptBuddiesManager::Update(u32 nowMs)
{
    UpdateSession(nowMs);
    // Must come before UpdatePresences: a changed list resets m_RosterStamp, which makes that
    // method fill in the new entries in the same frame.
    UpdateBuddies();
    UpdatePresences();
    for (const auto& buddy : Buddies) (buddy->Presence.IsOnline ? OnlineBuddies : OfflineBuddies).push_back(buddy);
    // Comes last, because the check of the sender needs the ChatDomain that UpdatePresences
    // stores. Presence changes therefore stand before messages in PendingEvents.
    TakeMessages();
}

void CGameScriptBuddiesManager::EndFrame()
{
    OnlineBuddies.clear();
    OfflineBuddies.clear();
    PendingEvents.clear();
}

// The connection to the chat server

CGameScriptBuddiesManager::SAccount CGameScriptBuddiesManager::GetAccount()
{
    const auto* const account = GetSignedInOrCurrentAccount();
    if (!account) return {};
    SAccount chat{ account->OnlineLogin, account->ChatDomain, account->ChatPassword, account->ChatServerAddress };
    // An account counts only with all four parts. Callers can thus test Login alone to learn
    // whether there is a usable account.
    const bool isWhole = !chat.Login.empty() && !chat.Domain.empty() && !chat.Password.empty() && !chat.Server.empty();
    return isWhole ? chat : SAccount();
}

void CGameScriptBuddiesManager::CloseSession()
{
    if (m_Session) m_Chat->CloseSession(std::exchange(m_Session, nullptr));
    // Changes together with m_Session, because the methods for scripts test this status, not the
    // pointer, before they use the session.
    CurrentConnectionStatus = EConnectionStatus::Offline;
}

void CGameScriptBuddiesManager::UpdateSession(u32 nowMs)
{
    constexpr u16 kPort = 5222;
    constexpr u32 kPause = 10000; // ms between two tries to reach the chat server
    const SAccount account = GetAccount();
    CFastString error;
    if (DesiredConnectionStatus == EDesiredConnectionStatus::Offline) {
        m_Lookup.Forget();
        // With m_Session null, the status becomes Offline further down in this call, and
        // UpdatePresences then marks each friend as offline.
        if (m_Session) std::exchange(m_Session, nullptr)->Disconnect();
    } else if (m_Session && (m_Session->GetError(&error) || account != m_Account))
        CloseSession();
    const bool isWanted = DesiredConnectionStatus == EDesiredConnectionStatus::Online && !account.Login.empty();
    // The unsigned difference stays right when the clock wraps: a last try at 0xFFFFFFF0 and a
    // time of 0x10 give 32 ms. The pause still holds at 10000 ms and is over at 10001. Before the
    // first try there is no pause.
    const bool isPause = m_Lookup.IsRunning() || (m_LastTry && nowMs - *m_LastTry <= kPause);
    // A changed account does not wait for the pause or for a lookup that was started for the
    // former account.
    if (!m_Session && isWanted && (!isPause || account != m_Account)) {
        m_LastTry = nowMs;
        // The presence of one player must not be sent in the name of another. A new password or
        // server alone keeps it.
        if (account.Login != m_Account.Login) m_OwnPresence = {};
        m_Account = account;
        m_Lookup.Start(account.Server, m_TryCount++);
    }
    // The result is taken even if it is no longer wanted, so a lookup that ends after the player
    // has signed out opens nothing. An Ip of 0 opens nothing either, and the next try waits for
    // the pause.
    if (const std::optional<SSockAddr> address = m_Lookup.TakeResult(); address && address->Ip != 0 && isWanted)
        m_Session = m_Chat->OpenSession({ .User = account.Login,
                                          .Server = account.Domain,
                                          .Password = account.Password,
                                          .Language = "en",
                                          .ServerAddress = { address->Ip, kPort } });
    const EConnectionStatus former = CurrentConnectionStatus;
    // The lookup is tested first, because there is no session yet while it runs. In the pause
    // after a failed try the status is Offline.
    CurrentConnectionStatus = m_Lookup.IsRunning()       ? EConnectionStatus::Connecting
                              : !m_Session               ? EConnectionStatus::Offline
                              : m_Session->IsConnected() ? EConnectionStatus::Online
                                                         : EConnectionStatus::Connecting;
    // Until the player has sent a presence, the server tells nothing of the friends, and delivers no messages.
    if (CurrentConnectionStatus == EConnectionStatus::Online && former != EConnectionStatus::Online)
        m_Session->SendPresence(m_OwnPresence.Show, m_OwnPresence.Status);
}

// The friends

void CGameScriptBuddiesManager::UpdateBuddies()
{
    const auto* const account = GetSignedInOrCurrentAccount();
    const std::vector<CMwNodRef<CGameBuddy>> none, &sources = account ? account->GetBuddies() : none;
    const auto sourceOf = [](const CMwNodRef<CGameScriptBuddy>& buddy) -> auto& { return buddy->Source; };
    // Compares by object and by order, so a mere change of order also rebuilds the list.
    if (std::ranges::equal(Buddies, sources, {}, sourceOf)) return;
    std::unordered_map<const CGameBuddy*, CMwNodRef<CGameScriptBuddy>> known;
    for (const auto& buddy : Buddies) known[buddy->Source.Get()] = buddy;
    Buddies.clear();
    for (const CMwNodRef<CGameBuddy>& source : sources) {
        // The entry is null for a new friend. A known friend keeps its object, and with it the
        // presence and ChatDomain, so a rebuilt list does not report friends as newly online.
        CMwNodRef<CGameScriptBuddy>& buddy = known[source.Get()];
        Buddies.push_back(buddy ? buddy : new CGameScriptBuddy(*source));
    }
    // Even an empty roster has the stamp 1, so 0 makes UpdatePresences read the roster again.
    m_RosterStamp = 0;
}

void CGameScriptBuddiesManager::UpdatePresences()
{
    static const std::vector<SNetXmppRosterItem> s_None;
    const std::vector<SNetXmppRosterItem>& roster = m_Session ? m_Session->GetRoster() : s_None;
    u64 stamp = 1;
    // Mixes the change counts in order: two items with the counts 2 and 5 give 1 * 31 + 2 = 33,
    // then 33 * 31 + 5 = 1028. Any other count for one of them gives another stamp.
    for (const SNetXmppRosterItem& item : roster) stamp = stamp * 31 + item.ChangeCount;
    if (std::exchange(m_RosterStamp, stamp) == stamp) return;
    std::unordered_map<std::string_view, const SNetXmppRosterItem*> byLogin;
    // The first item wins if two have the same Node. The keys are views into the roster, so the
    // map must not outlive it.
    for (const SNetXmppRosterItem& item : roster) byLogin.emplace(item.Node, &item);
    for (const auto& buddy : Buddies) {
        const auto found = byLogin.find(buddy->GetLogin());
        SBuddyPresence presence;
        if (found != byLogin.end()) {
            buddy->ChatDomain = found->second->Domain;
            const std::vector<SNetXmppResource>& places = found->second->Resources;
            // The first resource speaks for the friend, even if there are several. Without a
            // resource, or without a roster item, the friend is offline.
            if (!places.empty()) presence = { true, places[0].Show, places[0].Status };
        }
        if (presence == buddy->Presence) continue;
        // The friend gets the new presence and the event the former one, so a script can compare
        // the two.
        PendingEvents.emplace_back(new CGameScriptBuddiesEvent(CGameScriptBuddiesEvent::EType::PresenceChange, *buddy))
            ->Previous = std::exchange(buddy->Presence, presence);
    }
}

// Returns the chat server of a friend. The same login on another chat server belongs to somebody else.
const CFastString& CGameScriptBuddiesManager::GetDomainOf(const CGameScriptBuddy& buddy) const
{
    return buddy.ChatDomain.empty() ? m_Account.Domain : buddy.ChatDomain;
}

// Turns messages from friends into events. Messages from strangers are dropped.
void CGameScriptBuddiesManager::TakeMessages()
{
    SNetXmppMessage message;
    while (m_Session && m_Session->PopMessage(&message)) {
        SNetXmppJid sender;
        SplitJid(message.From, &sender);
        CGameScriptBuddy* const buddy = GetBuddyFromLogin(sender.Node);
        // Needs both the login and the domain to match; the case of the domain does not matter.
        if (!buddy || !EqualsNoCase(sender.Domain, GetDomainOf(*buddy))) continue;
        auto& event =
            *PendingEvents.emplace_back(new CGameScriptBuddiesEvent(CGameScriptBuddiesEvent::EType::Message, *buddy));
        event.SenderResource = sender.Resource;
        event.MessageType = message.Type;
        event.MessageBody = message.Body;
    }
}

// What scripts call

static EMwParamResult Refuse(const char* why)
{
    MwMethodErrorText = why;
    return kParamFailed;
}

EMwParamResult CGameScriptBuddiesManager::SendMessage(CGameScriptBuddy* buddy, const CFastString& type,
                                                      const CFastStringInt& body)
{
    if (!buddy) return Refuse("Parameter is not a CGameScriptBuddy.");
    // Online also implies that m_Session is set, because UpdateSession gives this status only to a
    // connected session.
    if (CurrentConnectionStatus != EConnectionStatus::Online) return Refuse("Not online");
    m_Session->SendMessage(MakeJid(buddy->GetLogin(), GetDomainOf(*buddy)), type, body);
    return kParamDone;
}

EMwParamResult CGameScriptBuddiesManager::ChangePresence(const CFastString& show, const CFastStringInt& status)
{
    if (CurrentConnectionStatus != EConnectionStatus::Online) return Refuse("Not online");
    // Kept so that UpdateSession can send it again after a reconnect. A call that is refused above
    // leaves the former presence in place.
    m_OwnPresence = { true, show, status };
    m_Session->SendPresence(show, status);
    return kParamDone;
}

CGameScriptBuddy* CGameScriptBuddiesManager::GetBuddyFromLogin(const CFastString& login) const
{
    const auto found = std::ranges::find(
        Buddies, login, [](const auto& buddy) -> auto& { return buddy->GetLogin(); });
    // Null tells a script that there is no such friend, and makes TakeMessages drop the message.
    return found == Buddies.end() ? nullptr : found->Get();
}
