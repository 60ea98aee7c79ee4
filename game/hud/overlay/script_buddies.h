#pragma once

#include "core/buffer.h"
#include "core/id.h"
#include "core/nod_link.h"
#include "core/text/text.h"
#include "net/socket/address_lookup.h"

#include <optional>

class CGameBuddy;
class CNetXmpp;
class CNetXmppSession;
enum EMwParamResult : int;

// Whether a friend is online, and what the friend is doing.
struct SBuddyPresence {
    bool IsOnline = false;
    CFastString Show;
    CFastStringInt Status;

    bool operator==(const SBuddyPresence&) const = default;
};

// One of the player's friends.
class CGameScriptBuddy : public CMwNod {
    MW_CLASS(CGameScriptBuddy, CMwNod)

    explicit CGameScriptBuddy(CGameBuddy& source);
    ~CGameScriptBuddy() override;
    CMwId* GetIdPtr() override { return &m_Id; }

    const CFastString& GetLogin() const;

    const CMwNodRef<CGameBuddy> Source; // what the master server tells of the friend
    CFastString ChatDomain;             // the domain in the friend's chat address; empty: that of the player
    SBuddyPresence Presence;

private:
    CFastStringInt GetName() const;
    CFastStringInt GetZonePath() const;

    CMwId m_Id; // the friend's login
};

class CGameScriptBuddiesEvent : public CMwNod {
    MW_CLASS(CGameScriptBuddiesEvent, CMwNod)

    enum class EType : u32 { Message, PresenceChange };

    CGameScriptBuddiesEvent(EType type, CGameScriptBuddy& buddy) : Type(type), m_Buddy(&buddy) {}

    EType Type;
    // Empty unless the event is a message. The type "error" means that the chat could not deliver a message of the
    // player, and has sent it back.
    CFastString SenderResource, MessageType;
    CFastStringInt MessageBody;
    SBuddyPresence Previous; // the friend's presence before it changed

private:
    CGameScriptBuddy* GetSender() const { return Type == EType::Message ? m_Buddy.Get() : nullptr; }
    CGameScriptBuddy* GetBuddy() const { return Type == EType::PresenceChange ? m_Buddy.Get() : nullptr; }

    const CMwNodRef<CGameScriptBuddy> m_Buddy;
};
template <>
inline constexpr SMwEnum EnumOf<CGameScriptBuddiesEvent::EType> = { "EType", { "Message", "PresenceChange" } };

// The friends of the signed-in player as the platform's scripts see them, and the chat with them. The chat is kept open
// while DesiredConnectionStatus is Online.
class CGameScriptBuddiesManager : public CMwNod {
    MW_CLASS(CGameScriptBuddiesManager, CMwNod)

    enum class EConnectionStatus : u32 { Offline, Online, Connecting };
    enum class EDesiredConnectionStatus : u32 { Offline, Online };

    explicit CGameScriptBuddiesManager(CNetXmpp& chat);
    ~CGameScriptBuddiesManager() override;

    void Update(u32 nowMs); // each frame, before the scripts run
    void EndFrame();        // each frame, after the scripts: clears PendingEvents, OnlineBuddies and OfflineBuddies
    void Shutdown();

    EDesiredConnectionStatus DesiredConnectionStatus = EDesiredConnectionStatus::Online;

private:
    struct SAccount {
        CFastString Login, Domain, Password, Server;
        bool operator==(const SAccount&) const = default;
    };
    static SAccount GetAccount();
    void CloseSession();
    void UpdateSession(u32 nowMs);
    void UpdateBuddies();
    void UpdatePresences();
    void TakeMessages();

    const CFastString& GetDomainOf(const CGameScriptBuddy& buddy) const;
    EMwParamResult SendMessage(CGameScriptBuddy* buddy, const CFastString& type, const CFastStringInt& body);
    EMwParamResult ChangePresence(const CFastString& show, const CFastStringInt& status);
    CGameScriptBuddy* GetBuddyFromLogin(const CFastString& login) const;

    const CMwNodRef<CNetXmpp> m_Chat;
    CNetXmppSession* m_Session = nullptr; // m_Chat owns it
    SAccount m_Account;                   // the account that the session is for
    SBuddyPresence m_OwnPresence;         // what scripts have told the friends; repeated after each login
    std::optional<u32> m_LastTry;         // the time of the last try to reach the chat server
    u32 m_TryCount = 0;                   // each try takes the next address of the chat server
    CNetAddressLookup m_Lookup;           // finds the address of the chat server
    u64 m_RosterStamp = 0;                // the version of the friend list that was last read from the session

    EConnectionStatus CurrentConnectionStatus = EConnectionStatus::Offline;
    CFastBuffer<CMwNodRef<CGameScriptBuddy>> Buddies, OnlineBuddies, OfflineBuddies;
    CFastBuffer<CMwNodRef<CGameScriptBuddiesEvent>> PendingEvents;
};
template <>
inline constexpr SMwEnum EnumOf<CGameScriptBuddiesManager::EConnectionStatus> = {
    "EConnectionStatus", { "Offline", "Online", "Connecting" }
};
template <>
inline constexpr SMwEnum EnumOf<CGameScriptBuddiesManager::EDesiredConnectionStatus> = { "EDesiredConnectionStatus",
                                                                                         { "Offline", "Online" } };
