#pragma once

#include "core/nod.h"

class CGameCtnApp;

// Who plays a local game: the one who has started it, or several before one screen, who are in the session in his
// place.
class CLocalPlayers {
public:
    explicit CLocalPlayers(CGameCtnApp& app);
    CLocalPlayers(const CLocalPlayers&) = delete;
    ~CLocalPlayers();

    void EnterSession(); // for each map, and when another one takes his turn

private:
    CGameCtnApp& m_App;
};
