#pragma once

#include "game/application/ctn_app.h"

// Lets the player choose one horn for all vehicles, or go back to the horns of their skins. If the player closes the
// question, nothing changes.
CMwRoutine MenuProfile_AskGeneralHorn(CGameCtnApp& app);
CMwRoutine MenuProfile_ChooseHorn(CGameCtnApp& app);

bool IsValidHornFile(CSystemFid& file);                  // a short mono sound, alone or in an archive that is no skin
void PlayHorn(const CGameCtnApp& app, CSystemFid& file); // does nothing if the file is no valid horn
