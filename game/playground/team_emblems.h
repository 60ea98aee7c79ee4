#pragma once

#include "core/nod_link.h"
#include "system/fid.h"

#include <optional>

class CGameCtnApp;

// Shows the emblems of the teams on the bases of the map. A team without an emblem gets the usual blue or red one.
class CTeamEmblems {
public:
    void Update(const CGameCtnApp& app); // each frame

private:
    using FFiles = std::array<CMwNodRef<CSystemFid>, 3>; // an emblem for no team, then one for each team
    static FFiles GetCustomEmblems(const CGameCtnApp& app);

    std::optional<FFiles> m_ShownCustomEmblems; // null files for teams without an own emblem
};
