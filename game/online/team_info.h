#pragma once

#include "core/buffer.h"
#include "core/nod.h"
#include "core/text/text.h"

class CPlugFileImg;
class CSystemData;

// A team of players, which a card can show. No code creates one.
class CGameNetTeamInfo : public CMwNod {
    MW_CLASS(CGameNetTeamInfo, CMwNod)

    CPlugFileImg* GetLogoImage() const; // null if there is no logo, or if it has not arrived yet

    CFastStringInt Path, Name, Description; // the path's parts are parted by '|'
    CFastString HomeUrl;
    CMwNodRef<CSystemData> Logo;
    u32 MembersCount = 0, Wins = 0, Losses = 0, Draws = 0;
    u32 Ranking = 0; // 0 if the team has no rank
    CFastBuffer<CFastString> MembersLogin;
    CFastBuffer<CFastStringInt> MembersNickName; // the nicknames of the players in MembersLogin, in the same order
};
