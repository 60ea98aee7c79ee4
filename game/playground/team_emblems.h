#pragma once

#include "core/nod_link.h"
#include "system/fid.h"

class CGameCtnApp;

// Puts the emblems that the server has chosen for its teams on the bases and poles of the map.
class CTeamEmblems {
public:
    void Update(const CGameCtnApp& app); // each frame

private:
    using FFiles = std::array<CMwNodRef<CSystemFid>, 3>; // an emblem for no team, then one for each team
    static FFiles GetCustomEmblems(const CGameCtnApp& app);

    CMwNodLink<CSceneMgrMapColoring> m_Colors; // shows m_ShownCustomEmblems; each map has a manager of its own
    FFiles m_ShownCustomEmblems;               // null files for teams without an own emblem
};
