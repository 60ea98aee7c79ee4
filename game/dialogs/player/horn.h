#pragma once

#include "game/application/ctn_app.h"

// A call for all vehicles, or each skin's own. A closed question changes nothing.
CMwRoutine MenuProfile_AskGeneralHorn(CGameCtnApp& app);
CMwRoutine MenuProfile_ChooseHorn(CGameCtnApp& app);

bool IsValidHornFile(CSystemFid& file);                  // a short sound, alone or in an archive that is no skin
void PlayHorn(const CGameCtnApp& app, CSystemFid& file); // only such a one
