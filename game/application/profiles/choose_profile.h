#pragma once

#include "game/application/ctn_app.h"

// Who plays? Without an answer there is no profile. New ones are saved at once.

struct SChosenProfile {
    CMwNodRef<CGamePlayerProfile> Profile = {};
    bool WantsNewOne = false, WantsToReconnect = false;
};
CMwRoutineOf<SChosenProfile> ChooseOrCreateProfileDialog(CGameCtnApp& app, CGameCtnApp::SProfileQuestion question);

CMwRoutineOf<CMwNodRef<CGamePlayerProfile>> CreateProfileDialog(CGameCtnApp& app);

// Makes him the current player. True: he wants a new profile first.
CMwRoutineOf<bool> ChooseOrCreateCurrentProfile(CGameCtnApp& app, bool chooses);
