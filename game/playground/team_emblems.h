#pragma once

#include "core/nod_link.h"
#include "system/fid.h"

class CGameCtnApp;

// The emblems of the teams that play, on the bases of their map. A team without one has that of its colour.
class CTeamEmblems {
public:
    void Update(const CGameCtnApp& app); // each frame

private:
    using FFiles = std::array<CMwNodRef<CSystemFid>, 3>; // of nobody, and of both teams
    static FFiles GetOwnFiles(const CGameCtnApp& app);

    std::optional<FFiles> m_Shown; // null: for those without one
};
