#pragma once

#include "core/text/text.h"
#include "net/socket/address.h"

class CGameNetServerInfo;
class CGameNetwork;

// A visit to somebody else's server. That server overwrites the record of the player's own server, and sets the game
// clock. The end of the visit restores the record, and starts the clock anew.
class CGameVisit {
public:
    CGameVisit(CGameNetwork& session, const CGameNetServerInfo& server);
    CGameVisit(const CGameVisit&) = delete;
    ~CGameVisit();

    void TellWherePlayerIs(); // tells the master server, so that friends can follow the player

    // Gives the player another login until the visit ends, if the server has refused the former one because it is
    // taken: for example by the same player at another address, or by a copy of the profile. Returns true if the player
    // can ask to join again.
    bool TakeSubstituteLogin();
    void OnSentAway(const CFastString& reason);

    const CFastString ServerLogin;  // the login of the other server
    bool HasSentLoginProof = false; // the player has answered the server's request to prove the login

private:
    CGameNetwork& m_Session;
    // the record of the player's own server as it was before the visit, because the other server overwrites it
    std::vector<u8> m_OwnServerState;
    CFastString m_OwnLogin, m_LoginThere;
    SSockAddr m_LocalAddressOnConnection; // the address of this machine on the connection to the server
    bool m_IsLoginTaken = false;
    u32 m_SubstituteLoginCount = 0;
};
