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

// Lets the player choose a profile, or without `chooses` create one, and makes it the current one. Returns true if the
// player wants a new profile instead, which the caller then lets the player create.
CMwRoutineOf<bool> ChooseOrCreateCurrentProfile(CGameCtnApp& app, bool chooses);
