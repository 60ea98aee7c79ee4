#pragma once

#include "game/application/ctn_app.h"

class CGameMasterServerRequest;

// May the player do this, and does he want to? Where it costs something, or the master server has something to say, he
// is asked first; a run that counts online he always confirms. The request itself is still to be sent.
CMwRoutineOf<bool> CheckRequestAllowed(CGameCtnApp& app, CMwNodRef<CGameMasterServerRequest> request,
                                       bool isOfficialRun = false);
