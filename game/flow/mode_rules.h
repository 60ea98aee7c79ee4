#pragma once

#include "core/nod_link.h"
#include "game/application/flow.h"

#include <set>

// Rules of a script, for who plays on this machine.

CFastStringInt GetModeScriptName(const CGameCtnApp& app); // of what is played; empty: the game's own rules

// They last as long as the session: from its first map to its last, and between them.
class CModeRules {
public:
    explicit CModeRules(CGameCtnApp& app) : m_App(app) {}
    CModeRules(const CModeRules&) = delete;
    ~CModeRules();

    // On the current map, until the script wants another one or is over, or the player leaves. The
    // game's own rules hold without a script, for one that asks for no map, and on maps for races.
    CMwRoutineOf<CGameFlow::SPlayed> Play();

private:
    CMwRoutineOf<bool> Begin(); // false: there is no script
    bool IsPlayed() const;
    void GiveMap(); // to the script, which has asked for it

    CGameCtnApp& m_App;
    CMwNodLink<CGameCtnNetwork> m_Session; // that goes by them. Tools reach them there
    CMwNodRef<CGamePlaygroundScript> m_Rules;
    bool m_WantsMap = false;                                // the next one
    std::set<std::pair<const CSystemFid*, u32>> m_ReadRuns; // with their times
};
