#pragma once

#include "core/nod_link.h"
#include "game/players/player_info.h"

// What a mode's script counts for one player, and tells the ladder of him.
class CGamePlaygroundScore : public CMwNod {
    MW_CLASS(CGamePlaygroundScore, CMwNod)

    CMwNodLink<CGamePlayerInfo> User;
    bool IsRegisteredForLadderMatch = false; // set by whoever has the match
    s32 LadderRankSortValue = 0;             // the lowest wins; 0: not ranked

private:
    CGamePlayerInfo* GetUser() const { return User.Get(); }
    float GetLadderScore() const { return User ? User->Ladder.LadderScore : 0; }
};
