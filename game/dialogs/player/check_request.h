#pragma once

#include "game/application/ctn_app.h"

class CGameMasterServerRequest;

// Asks the master server whether the player may do what `request` is for. If the request costs something, or the master
// server has a message about it, the player is asked as well; on a dedicated server, the answer is then no. An official
// run is confirmed by the player even if it is free. The caller still has to send the request itself.
CMwRoutineOf<bool> CheckRequestAllowed(CGameCtnApp& app, CMwNodRef<CGameMasterServerRequest> request,
                                       bool confirmsOfficialRun = false);
