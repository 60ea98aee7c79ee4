#pragma once

#include "game/application/ctn_app.h"

#include <functional>

struct SGameStationDesc;

// Makes the parts of the player's profile that belong to the current title the same here and on the master server.
CMwRoutine GetTitleInfosFromInternet(CGameCtnApp& app, std::function<bool()> isCancelled = {});
// Tells the master server which title a station of the player has. If the player is not signed in, notes the station
// for the next sign-in. Returns false if the master server did not take it, or if the player has cancelled.
CMwRoutineOf<bool> UpdateDrovaSphereStationInfos(CGameCtnApp& app, std::shared_ptr<SGameStationDesc> stationToSend);
