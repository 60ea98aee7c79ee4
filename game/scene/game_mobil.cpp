/*
 * Describes `CGameMobil` to the class system, with two named members.
 */
#include "game/scene/game_mobil.h"

MW_CLASS_TABLE(CGameMobil) = {
    .ClassId = 0x03007000,
    .Factory = MwNew<CGameMobil>,
    .Members = {
        NODE(SceneMobil, CSceneMobil),
        FIELD(GameMobilId),
    },
};
