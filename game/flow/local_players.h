#pragma once

#include "core/nod.h"

class CGameCtnApp;

// The players in the session of a local game. On a split screen, there is one for each chosen profile. Until this
// object is destroyed, they replace the session's usual `LocalPlayer`.
class CLocalPlayers {
public:
    explicit CLocalPlayers(CGameCtnApp& app);
    CLocalPlayers(const CLocalPlayers&) = delete;
    ~CLocalPlayers();

    void EnterSession(); // called for each map, and when another player takes a turn

private:
    CGameCtnApp& m_App;
};
