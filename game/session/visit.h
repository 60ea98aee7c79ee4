#pragma once

#include "core/text/text.h"
#include "net/socket/address.h"

class CGameNetServerInfo;
class CGameNetwork;

// The player is on somebody's server. What that tells is written over the record of his own one, and it sets the game
// clock. With the end of the visit both are his again.
class CGameVisit {
public:
    CGameVisit(CGameNetwork& session, const CGameNetServerInfo& server);
    CGameVisit(const CGameVisit&) = delete;
    ~CGameVisit();

    void TellMasterServer(); // where he is: his friends may follow

    // Somebody has his login there: a copy of his computer, or he himself at another address, which nothing proves. So
    // he has another one until he leaves. True: he may ask again.
    bool TakeAnotherLogin();
    void OnSentAway(const CFastString& reason);

    const CFastString Server;   // its login
    bool IsLoginProven = false; // the server has asked for that

private:
    CGameNetwork& m_Session;
    std::vector<u8> m_Own; // what his own server is like
    CFastString m_OwnLogin, m_LoginThere;
    SSockAddr m_Place; // where he plays
    bool m_IsLoginTaken = false;
    u32 m_OtherLogins = 0;
};
