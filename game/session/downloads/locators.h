#pragma once

#include "game/menus/dialogs.h"
#include "game/session/downloads/downloads.h"

// Content that came with an address may have a newer version there. A list of such addresses is fetched, too.

// The wait message of the caller, if any: answered, it ends the check.
CMwRoutine CheckLocatorDatabase(CMwNodRef<CGameDownloads> downloads, CGameDialogs::CAnswer wait = {});
// Asks which of the newer versions the player wants.
CMwRoutine AutoUpdatePackDescFromLocator(CMwNodRef<CGameDownloads> downloads);

using FPackDescs = std::vector<CMwNodRef<CSystemPackDesc>>;
// A dialog of the menus; without it nothing is chosen.
inline std::function<CMwRoutineOf<FPackDescs>(FPackDescs)> s_DialogPackDescSelect;
