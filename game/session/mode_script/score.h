#pragma once

#include "core/nod_link.h"
#include "game/players/player_info.h"

// The score that a mode's script keeps for one player, also for the ladder.
class CGamePlaygroundScore : public CMwNod {
    MW_CLASS(CGamePlaygroundScore, CMwNod)

    // A script that keeps a score finds it again by this id, even if other players have left.
    CMwId* GetIdPtr() override { return User ? static_cast<CMwNod&>(*User).GetIdPtr() : nullptr; }

    CMwNodLink<CGamePlayerInfo> User;
    bool IsRegisteredForLadderMatch = false; // set by game/session/tools/ladder_match.cpp
    s32 LadderRankSortValue = 0;             // players are ranked by this number, the lowest first; 0: not ranked

private:
    CGamePlayerInfo* GetUser() const { return User.Get(); }
    float GetLadderScore() const { return User ? User->Ladder.LadderScore : 0; }
};
