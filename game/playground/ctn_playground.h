#pragma once

#include "game/playground/playground.h"

// A game on a map, with the runs that its players compare themselves with. No code derives from this class or sets its
// members.
class CGameCtnPlayground : public CGamePlayground {
    MW_CLASS(CGameCtnPlayground, CGamePlayground)

    CMwNodRef<CGameCtnGhost> PlayerRecordedGhost, PlayerBestGhost, GuideGhost;
    CMwNodRef<CGameCtnChallengeScript> ChallengeScript; // the script of the map; always null

private:
    CGameScene* GetGameScene() const;
};
