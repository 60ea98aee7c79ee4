#pragma once

#include "core/text/text.h"
#include "platform/sockets.h"

#include <map>

class CGameNetwork;
struct SNetServerConnection;

// Who has played on a server by which login. All players read all logins. On the Internet each has signed for his;
// elsewhere it stays with the address of who played first by it. Whoever comes from another one, even himself, needs
// another login.
class CKnownLogins {
public:
    explicit CKnownLogins(const CGameNetwork& session) : m_Session(session) {}

    bool BelongsTo(const CFastString& login, const SSockAddr& address) const;  // or to nobody yet
    bool MayPlayBy(const SNetServerConnection& player, u32 transferKey) const; // now; the key is in his record
    u8 TakeId(const CFastString& login, const SSockAddr& address) const;       // his former one, if it is free
    void Keep(const SNetServerConnection& player); // once his record has come; a mere request reserves no login
    void OnDisconnected(const SNetServerConnection& player);
    void ForgetAddress(const CFastString& login); // unless he is here: whoever comes next by it is he

private:
    struct SLogin {
        u8 Id = 0; // scripts keep players also by these
        u32 Ip = 0;
        u32 LastSeen = 0; // ms
    };
    // Who has played by it, from another address. Null: it is his own.
    const SLogin* FindOther(const CFastString& login, const SSockAddr& address) const;

    const CGameNetwork& m_Session;
    std::map<CFastString, SLogin> m_Logins;
};
