#pragma once

#include "core/nod.h"
#include "hms/placed_list.h"

// An object of a scene as the game counts it: players say by these ids what belongs to them.
class CGameMobil : public CMwNod {
    MW_CLASS(CGameMobil, CMwNod)

    CMwNodRef<CSceneMobil> SceneMobil;
    u32 GameMobilId = 0xFFFFFFFF; // none yet

private:
    friend class CGameScene;
    u32 m_ListIndex = kNoPlace; // in its scene
};
