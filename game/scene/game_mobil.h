#pragma once

#include "core/nod.h"
#include "hms/placed_list.h"

// An object of a game scene. Cameras, for one, name the object that they follow by its id.
class CGameMobil : public CMwNod {
    MW_CLASS(CGameMobil, CMwNod)

    CMwNodRef<CSceneMobil> SceneMobil;
    u32 GameMobilId = 0xFFFFFFFF; // no id yet

private:
    friend class CGameScene;
    u32 m_ListIndex = kNoPlace; // the index in the scene's `GameMobils`
};
