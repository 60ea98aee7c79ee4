#pragma once

#include "game/application/flow.h"

// Rules of a script, for who plays on this machine.

CFastStringInt GetModeScriptName(const CGameCtnApp& app); // of what is played; empty: the game's own rules

// Until the script ends the game, or the player.
CMwRoutineOf<CGameFlow::SPlayed> PlayByScript(CGameCtnApp& app);

// Several players before one screen: they are in the session in place of the one who started the game.
class CSplitScreenPlayers {
public:
    explicit CSplitScreenPlayers(CGameCtnApp& app);
    CSplitScreenPlayers(const CSplitScreenPlayers&) = delete;
    ~CSplitScreenPlayers();

private:
    CGameCtnApp& m_App;
    std::vector<CMwNodRef<CGamePlayerInfo>> m_Players;
};
