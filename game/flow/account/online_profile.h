#pragma once

#include "game/application/ctn_app.h"

#include <functional>

struct SGameStationDesc;

// Fetches what the master server keeps for the player beside the profile, for the current title.
CMwRoutine GetTitleInfosFromInternet(CGameCtnApp& app, std::function<bool()> isCancelled = {});
// Sends the description of a station of the player, which others see. Returns false if the master server did not take
// it, or if the player has cancelled.
CMwRoutineOf<bool> UpdateDrovaSphereStationInfos(CGameCtnApp& app, std::shared_ptr<SGameStationDesc> station);
