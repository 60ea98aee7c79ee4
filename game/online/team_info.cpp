/*
 * Lists the team's fields by name for the class system, and turns its logo data into a picture.
 */
#include "game/online/team_info.h"

#include "game/scores/logo.h"
#include "plug/file/file_img.h"
#include "system/packs/data.h"

MW_CLASS_TABLE(CGameNetTeamInfo) = {
    .ClassId = 0x03025000,
    .Members = {
        FIELD(Path),
        FIELD(Name),
        FIELD(Description),
        NODE(Logo, CSystemData),
        FIELD(MembersCount),
        FIELD(Wins),
        FIELD(Losses),
        FIELD(Draws),
        FIELD(Ranking),
        FIELD(MembersLogin),
        FIELD(MembersNickName),
    },
};

// Without the leading `::` the name would find this method itself, not the free function.
CPlugFileImg* CGameNetTeamInfo::GetLogoImage() const { return ::GetLogoImage(Logo.Get()); }
