#pragma once

#include "core/text/text.h"
#include "platform/sockets.h"

#include <map>

class CGameNetwork;
struct SNetServerConnection;

// Which players of a server own which logins. All players can read all logins. On the Internet, players prove that a
// login is theirs. Elsewhere, a login belongs to the address that has used it first. Until it becomes free (see
// CanUseLogin), everybody who comes from another address, even the same player, needs another login.
class CKnownLogins {
public:
    explicit CKnownLogins(const CGameNetwork& session) : m_Session(session) {}

    // true also if nobody owns the login, and always on the Internet, where players prove their logins
    bool MayBelongTo(const CFastString& login, const SSockAddr& address) const;
    // Returns whether the player may use its login now. `transferKey` stands in the record that the player has sent.
    bool CanUseLogin(const SNetServerConnection& player, u32 transferKey) const;
    // Reserves an id for the player: the one that this player had before if it is free, otherwise another one. Returns
    // 255 if all are taken.
    u8 TakeId(const CFastString& login, const SSockAddr& address) const;
    // To be called when the player's record has come, because a mere request reserves no login.
    void Keep(const SNetServerConnection& player);
    void OnDisconnected(const SNetServerConnection& player);
    // Lets the next player who comes with this login have it, from any address. Does nothing while a player with this
    // login is here.
    void ForgetAddress(const CFastString& login);

private:
    struct SLogin {
        u8 Id = 0; // the player's id in the session, by which scripts may know the player
        u32 Ip = 0;
        u32 LastSeen = 0; // in ms: when a player with this login last came or left
    };
    // Returns the owner of a login if the owner has another address than `address`, otherwise null. Always returns null
    // on the Internet, because players prove their logins there.
    const SLogin* FindOtherOwner(const CFastString& login, const SSockAddr& address) const;

    const CGameNetwork& m_Session;
    std::map<CFastString, SLogin> m_Logins;
};
