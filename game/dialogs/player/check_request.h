#pragma once

#include "game/application/ctn_app.h"

class CGameMasterServerRequest;

// Asks the master server whether the player may do what `request` is for. If this costs something, or if the master
// server has a message about it, the player has to agree as well. On a dedicated server, nobody can agree, so the
// answer is then no. With `confirmsOfficialRun`, the player also has to agree if the request is free, because the next
// run will count online. The caller still has to send the request itself.
CMwRoutineOf<bool> CheckRequestAllowed(CGameCtnApp& app, CMwNodRef<CGameMasterServerRequest> request,
                                       bool confirmsOfficialRun = false);
