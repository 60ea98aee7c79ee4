#pragma once

#include "game/clips/block.h"

class CGameGhost;

// Shows a recorded run.
class CGameCtnMediaBlockGhost : public CGameCtnMediaBlockRange<> {
    MW_CLASS(CGameCtnMediaBlockGhost, CGameCtnMediaBlock)

    CGameMobil* GetSceneGhost() const { return nullptr; } // XXX

    CMwNodRef<CGameGhost> GhostModel;
    float StartOffset = 0; // what of the run is seen at the start, in seconds
    bool NoDamage = false, NoLight = false, ForceTeamColor = false;
    bool SkinFlag = false;
    bool HideWhenInactive = true;
};
