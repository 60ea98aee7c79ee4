#pragma once

#include "game/menus/dialogs.h"
#include "game/session/downloads/downloads.h"

// A locator is a small file with the web address of content. A newer version of the content may lie at this address.
// Further locators come in a list from the web.

// Fetches the list of locators if there is a newer one. `wait` is the caller's wait message, if any: if the player
// cancels it, the check ends.
CMwRoutine CheckLocatorDatabase(CMwNodRef<CGameDownloads> downloads, CGameDialogs::CAnswer wait = {});
// Looks for newer versions of content, asks which of them the player wants, and downloads these.
CMwRoutine AutoUpdatePackDescFromLocator(CMwNodRef<CGameDownloads> downloads);

using FPackDescs = std::vector<CMwNodRef<CSystemPackDesc>>;
// The dialog in which the player chooses which content to update. The menus set it; without it nothing is updated.
inline std::function<CMwRoutineOf<FPackDescs>(FPackDescs)> g_DialogPackDescSelect;
