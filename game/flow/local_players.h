#pragma once

#include "core/nod.h"

class CGameCtnApp;

// The players of a local game. On a split screen they are in the session instead of the player who started the game.
class CLocalPlayers {
public:
    explicit CLocalPlayers(CGameCtnApp& app);
    CLocalPlayers(const CLocalPlayers&) = delete;
    ~CLocalPlayers();

    void EnterSession(); // called for each map, and when another player takes a turn

private:
    CGameCtnApp& m_App;
};
