#pragma once

#include "game/application/ctn_app.h"

// Lets the player choose one horn for all vehicles, or go back to the horns of their skins. If the player closes the
// question, nothing changes.
CMwRoutine MenuProfile_AskGeneralHorn(CGameCtnApp& app);
CMwRoutine MenuProfile_ChooseHorn(CGameCtnApp& app); // lets the player choose the horn for all vehicles

// Returns true for a short mono sound, and for an archive that has one named "Horn" and is no skin.
bool IsValidHornFile(CSystemFid& file);
void PlayHorn(const CGameCtnApp& app, CSystemFid& file); // does nothing if the file is no valid horn
