#pragma once

#include "core/nod_link.h"
#include "game/application/flow.h"

#include <optional>

// Players who take turns on each map, as the one who made the game has set it up: so many runs for each, or as many as
// he gets done in his time. Whose turn it is, he is the current player. In other games there are no turns.
class CHotSeat {
public:
    explicit CHotSeat(CGameCtnApp& app);
    CHotSeat(const CHotSeat&) = delete;
    ~CHotSeat(); // who made the game sits here again

    CMwRoutineOf<bool> BeginTurn(); // false: the player goes on
    CMwRoutineOf<CGameFlow::SPlayed> Play(CMwRoutineOf<CGameFlow::SPlayed> run);
    bool IsTurnOver() const { return m_IsTurnOver; }

private:
    CGameCtnApp& m_App;
    const CMwNodRef<CGamePlayerProfile> m_Host;
    std::vector<CMwNodRef<CGamePlayerProfile>> m_Players; // none: no turns
    std::optional<u32> m_TurnTime;                        // ms; else the turns are counted
    size_t m_TurnCount = 0, m_Turn = 0;                   // on each map
    u32 m_TimeLeft = 0;                                   // ms
    bool m_IsTurnOver = false;
};
