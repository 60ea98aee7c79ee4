#pragma once

#include "game/application/ctn_app.h"

struct SGameStationDesc;

// What the master server keeps for the player beside his profile as such.
CMwRoutine GetTitleInfosFromInternet(CGameCtnApp& app); // of the title that he has just begun
// The description of his station, which others see. False: he was told why not.
CMwRoutineOf<bool> UpdateDrovaSphereStationInfos(CGameCtnApp& app, std::shared_ptr<SGameStationDesc> station);
