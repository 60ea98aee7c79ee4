#pragma once

#include "core/nod_link.h"
#include "game/application/flow.h"

#include <optional>

// Players who take turns at this machine on each map. The player who made the game has chosen whether a player gets a
// number of runs, or as many runs as fit into a given time. The current profile is that of the player whose turn it is.
// Only games of kLocalHotSeat with at least two players have turns.
class CHotSeat {
public:
    explicit CHotSeat(CGameCtnApp& app);
    CHotSeat(const CHotSeat&) = delete;
    ~CHotSeat(); // makes the profile of the player who made the game current again

    CMwRoutineOf<bool> BeginTurnIfDue(); // returns true if a new turn has begun
    CMwRoutineOf<CGameFlow::SPlayed> PlayRun(CMwRoutineOf<CGameFlow::SPlayed> run);
    bool IsTurnOver() const { return m_IsTurnOver; }

private:
    CGameCtnApp& m_App;
    const CMwNodRef<CGamePlayerProfile> m_Host;
    std::vector<CMwNodRef<CGamePlayerProfile>> m_Players; // the players who take turns; empty if nobody does
    std::optional<u32> m_TurnTime;                        // in ms; without a time, a turn is one run
    size_t m_TurnsPerMap = 0, m_Turn = 0;                 // the number of turns on each map; the current turn
    u32 m_TimeLeft = 0;                                   // in ms: how long the current turn still lasts
    bool m_IsTurnOver = false;
};
