#pragma once

#include "game/application/ctn_app.h"

// Dialogs in which a player chooses or creates a profile. If the player cancels, they return none. New profiles are
// saved at once.

struct SChosenProfile {
    CMwNodRef<CGamePlayerProfile> Profile = {};
    bool WantsNewOne = false, WantsToReconnect = false;
};
CMwRoutineOf<SChosenProfile> ChooseOrCreateProfileDialog(CGameCtnApp& app, CGameCtnApp::SProfileQuestion question);

CMwRoutineOf<CMwNodRef<CGamePlayerProfile>> CreateProfileDialog(CGameCtnApp& app);

// Makes the chosen profile the current one. Returns true if the player wants to create a new profile first.
CMwRoutineOf<bool> ChooseOrCreateCurrentProfile(CGameCtnApp& app, bool chooses);
