/*
 * Lets scripts read a score's player, ladder registration and ladder score; only the value that
 * ranks the players is writable.
 */
#include "game/session/mode_script/score.h"

MW_CLASS_TABLE(CGamePlaygroundScore) = {
    .ClassId = 0x03111000,
    .MemberTags = kForScripts,
    .Members = {
        VALUE(CGamePlayerInfo*, User, .Access = kRead, GET(GetUser)),
        FIELD(IsRegisteredForLadderMatch, .Access = kRead),
        VALUE(float, LadderScore, .Access = kRead, GET(GetLadderScore)),
        FIELD(LadderRankSortValue, .Access = kReadWrite),
    },
};
