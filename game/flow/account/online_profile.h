#pragma once

#include "game/application/ctn_app.h"

#include <functional>

struct SGameStationDesc;

// What the master server keeps for the player beside his profile as such.
// Of the title that he has just begun.
CMwRoutine GetTitleInfosFromInternet(CGameCtnApp& app, std::function<bool()> isCancelled = {});
// The description of his station, which others see. False: he was told why not.
CMwRoutineOf<bool> UpdateDrovaSphereStationInfos(CGameCtnApp& app, std::shared_ptr<SGameStationDesc> station);
