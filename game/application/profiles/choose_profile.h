#pragma once

#include "game/application/ctn_app.h"

// Dialogs in which a player chooses or creates a profile. If the player cancels, the dialogs return no profile. New
// profiles are saved at once.

struct SChosenProfile {
    CMwNodRef<CGamePlayerProfile> Profile = {};
    bool WantsNewOne = false, WantsOtherAccount = false;
};
CMwRoutineOf<SChosenProfile> ChooseOrCreateProfileDialog(CGameCtnApp& app, CGameCtnApp::SProfileQuestion question);

CMwRoutineOf<CMwNodRef<CGamePlayerProfile>> CreateProfileDialog(CGameCtnApp& app);

// Lets the player choose a profile, or create one if `choosesExisting` is false, and makes it the current one. Returns
// true if the player was to choose, but wants a new profile. No profile has been created then.
CMwRoutineOf<bool> ChooseOrCreateCurrentProfile(CGameCtnApp& app, bool choosesExisting);
