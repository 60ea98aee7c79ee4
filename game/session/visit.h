#pragma once

#include "core/text/text.h"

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

    // Computers that were copied have the same login. Of two who meet, who comes later has another one until he leaves.
    // True: he may ask again.
    bool PartFromCopy();

    const CFastString Server;  // its login
    bool IsLoginTaken = false; // the server says so

private:
    CGameNetwork& m_Session;
    std::vector<u8> m_Own; // what his own server is like
    CFastString m_OwnLogin, m_LoginThere;
};
